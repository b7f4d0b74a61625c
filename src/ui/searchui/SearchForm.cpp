/*
 * Holds what the search forms have in common: the query with its operators, the options, the
 * history, and the aids that type into the fields. A derived constructor calls AddQuery, makes its
 * own fields, then calls LoadHistory, which fills them through Restore, and AddButtons last. While
 * the form is open, each change of a box runs ReadQuery, which fills a passing request and shows
 * how it is read. On accept, the form fills m_request, RefuseRequest checks it, and AcceptRequest
 * gives it its id and closes the form.
 */
#include "searchui/SearchForm.h"

#include "kit/HistoryBox.h"
#include "kit/ProblemLine.h"
#include "locations/ReferenceFormatter.h"
#include "searchui/KeyboardPanel.h"
#include "searchui/PassageOptions.h"
#include "searchui/QueryReading.h"
#include "searchui/ResultModel.h"
#include "searchui/SearchServices.h"
#include "searchui/WordListPanel.h"
#include "shell/OpenDocument.h"
#include "views/BookSearch.h"

#include <QApplication>
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QStandardItemModel>
#include <QTabWidget>

#include <ranges>

namespace lm
{

namespace
{

// Limits the list that drops down, not m_history: a request further back can still be opened by
// its id.
constexpr std::size_t historyLength = 20;

struct OptionText {
    bool CLMSearchParams::*option;
    const char* caption;
    const char* explanation;
};
// MakeOption uses the row it finds without a check, so an option needs its row here before a form
// can have a box for it.
constexpr OptionText optionTexts[] = {
    {&CLMSearchParams::caseSensitive, QT_TR_NOOP("Match &Case"), nullptr},
    {&CLMSearchParams::wordForms, QT_TR_NOOP("Enhanced &Word Form Search"),
     QT_TR_NOOP("Finds other forms of the words, too: love, loved, loving")},
    {&CLMSearchParams::synonyms, QT_TR_NOOP("T&hesaurus Search"), QT_TR_NOOP("Finds words of the same meaning, too")},
    {&CLMSearchParams::jesusWords, QT_TR_NOOP("&Jesus Words Only"),
     QT_TR_NOOP("Finds nothing in Bibles that don't mark them")},
    {&CLMSearchParams::lemma, QT_TR_NOOP("Search &Lemma"), QT_TR_NOOP("Greek words stand for all their forms")},
    {&CLMSearchParams::diacritics, QT_TR_NOOP("E&xact diacritical marks"), nullptr},
};

struct Operator {
    const char* caption; ///< null for a separator
    const char* text;
};
// The blanks keep an operator apart from the words around it. The two wildcards have none, because
// they belong to the word they are typed at: "lov" becomes "lov*".
constexpr Operator operators[] = {
    {QT_TRANSLATE_NOOP("lm::SearchForm", "AND ( && )"), " AND "},
    {QT_TRANSLATE_NOOP("lm::SearchForm", "OR ( | )"), " OR "},
    {QT_TRANSLATE_NOOP("lm::SearchForm", "NOT ( ! )"), " NOT "},
    {QT_TRANSLATE_NOOP("lm::SearchForm", "XOR ( X )"), " XOR "},
    {nullptr, nullptr},
    {QT_TRANSLATE_NOOP("lm::SearchForm", "* ( Match 0 or more characters )"), "*"},
    {QT_TRANSLATE_NOOP("lm::SearchForm", "? ( Match 1 and only 1 characters )"), "?"},
    {"(", " ( "},
    {")", " ) "},
};

/// In the list it says where it looked. The field gets its words alone.
class EarlierSearch : public QStandardItem
{
public:
    EarlierSearch(const QString& words, const QString& place)
        : QStandardItem(words + place)
        , m_words(words)
    {
    }

    // An editable combo box fills its field from the edit role, while the list shows the display
    // role. QStandardItem itself would answer both with the same text.
    QVariant data(int role) const override { return role == Qt::EditRole ? m_words : QStandardItem::data(role); }

private:
    QString m_words;
};

} // namespace

SearchForm::SearchForm(QWidget* parent, const SearchServices& services, const QString& title, const QString& icon)
    : CLMVistaDialog(parent)
    , m_services(services)
{
    setWindowTitle(title);
    SetMainInstruction(title);
    SetMainIcon(icon);
}

/// The focus leaves the fields when little of the form is left to hear of it.
SearchForm::~SearchForm()
{
    // The connection made in AddInputAids would otherwise last until the destructor of QObject. By
    // then the members that FollowFocus uses are gone, while the child widgets may still pass the
    // focus on.
    disconnect(qApp, nullptr, this, nullptr);
}

void SearchForm::AddQuery(QFormLayout& form)
{
    m_query = new HistoryBox;
    m_query->setMinimumContentsLength(28);
    // The aids have a field to write into even before the focus has been in one.
    m_lastField = m_query->lineEdit();
    connect(m_lastField, &QLineEdit::selectionChanged, this, &SearchForm::RememberSelection);
    m_reading = new ReadingLine;
    m_reading->setWordWrap(true);
    m_problem = new ProblemLine;
    // The rows are the first entries of m_history in the same order, so the row is the index.
    // m_history must not be changed once the list is filled.
    connect(m_query, &QComboBox::activated, this, [this](int entry) { Restore(m_history[entry]); });
    connect(m_query, &QComboBox::editTextChanged, m_problem, &QWidget::hide);

    auto* const operatorButton = new QPushButton(tr("&Operator"));
    // Push buttons in a dialog are auto-default, and Enter could then open this menu in place of
    // starting the search.
    operatorButton->setAutoDefault(false);
    auto* const menu = new QMenu(operatorButton);
    for (const Operator& choice : operators) {
        if (choice.caption)
            menu->addAction(tr(choice.caption), this, [this, text = choice.text] { AppendText(text); });
        else
            menu->addSeparator();
    }
    operatorButton->setMenu(menu);
    operatorButton->setProperty("opensMenu", true); // room for the arrow

    auto* const row = new QHBoxLayout;
    row->addWidget(m_query, 1);
    row->addWidget(operatorButton);
    form.addRow(makeLabel(tr("&Find:"), m_query), row);
    form.addRow(QString(), m_reading);
    form.addRow(QString(), m_problem);
}

void SearchForm::ShowReading()
{
    // Finds just the boxes that are already in the form; one that is added later would change
    // nothing in the reading.
    for (const QComboBox* const box : findChildren<QComboBox*>())
        connect(box, &QComboBox::currentTextChanged, this, &SearchForm::ReadQuery);
    for (const QCheckBox* const box : findChildren<QCheckBox*>()) {
        connect(box, &QCheckBox::toggled, this, &SearchForm::ReadQuery);
        connect(box, &QCheckBox::toggled, m_problem, &QWidget::hide);
    }
    ReadQuery();
}

void SearchForm::ReadQuery()
{
    // A request of its own, so that m_request stays untouched until the form is accepted. It has
    // no books, as FillIn leaves those out.
    CLMSearchParams request;
    FillIn(request);
    const bool isFine = PrepareSearch(request) == SearchError::None;
    m_reading->tell(isFine ? request : CLMSearchParams());
    m_passage = readPassage(request, m_services.books);
    // The button comes with AddButtons; before that there is only the reading to update.
    if (!m_goThere)
        return;
    m_goThere->setText(tr("&Go to %1").arg(QString::fromStdString(FormatBCVRange(m_services.bookMap, m_passage))));
    m_goThere->setVisible(!m_passage.IsEmpty());
}

void SearchForm::LookWithin(const QString& query)
{
    m_within = query;
    // FillIn passes m_within on, so the reading has to be made again.
    ReadQuery();
}

void SearchForm::AddButtons(int helpTopic)
{
    // Closes the form as Cancel does: who goes to a passage has no search to run.
    m_goThere = addButton({}, Rejected);
    m_goThere->setAutoDefault(false);
    connect(m_goThere, &QPushButton::clicked, this, [this] { GoToReference(CLMBookReference(m_passage)); });
    addButton(tr("Search"), Accepted)->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(helpTopic);
    // After the button was made, because the first reading sets its text and hides it when the
    // query is no passage.
    ShowReading();
    m_query->setFocus();
    m_query->lineEdit()->selectAll();
}

/// A field that loses the keyboard loses its selection too, though that is what an aid writes over.
void SearchForm::RememberSelection()
{
    const QLineEdit& field = *m_query->lineEdit();
    // When the field gives up its selection, it has already lost the focus, and the stored one
    // stays. Without a selection the length is 0, which SelectAgain takes for none.
    if (m_query->hasFocus())
        m_selection = {field.selectionStart(), field.selectionLength()};
}

/// False when nothing was selected.
bool SearchForm::SelectAgain()
{
    // Taken out as it is read, so it serves once. Of two characters from the keyboard, the first
    // replaces the selected text and the second goes behind the first.
    const auto [start, length] = std::exchange(m_selection, {});
    if (length > 0)
        m_query->lineEdit()->setSelection(start, length);
    return length > 0;
}

void SearchForm::InsertChar(QChar c)
{
    // Only the selection of the query is remembered; in another field the character goes to where
    // its cursor is.
    if (m_lastField == m_query->lineEdit())
        SelectAgain();
    m_lastField->insert(c);
}

void SearchForm::DeleteChar()
{
    if (m_lastField == m_query->lineEdit())
        SelectAgain();
    // Deletes the selection if there is one, else the character before the cursor.
    m_lastField->backspace();
}

void SearchForm::AddWord(const QString& word)
{
    // With "love" selected in "faith love", the word "hope" makes "faith hope". With nothing
    // selected it goes to the end, behind a blank.
    if (!SelectAgain())
        return AppendText(u' ' + word);
    m_query->lineEdit()->insert(word);
    m_query->setFocus();
}

QCheckBox* SearchForm::MakeOption(Option option)
{
    const OptionText& text = *std::ranges::find(optionTexts, option, &OptionText::option);
    auto* const box = new QCheckBox(tr(text.caption));
    if (text.explanation)
        box->setToolTip(tr(text.explanation));
    // Restore and FillIn go through this list, so an option without a box is left in the request
    // as it was.
    m_options.emplace_back(option, box);
    return box;
}

bool SearchForm::AllowOption(Option option, bool isAllowed)
{
    const auto found = std::ranges::find(m_options, option, &std::pair<Option, QCheckBox*>::first);
    if (found == m_options.end())
        return false;
    found->second->setEnabled(isAllowed);
    // The tick is lost, not put aside: when the option is allowed again, its box stays empty.
    found->second->setChecked(isAllowed && found->second->isChecked());
    return found->second->isChecked();
}

void SearchForm::AllowOptions(SearchKind kind)
{
    // Asked first, because the answer decides on the next two. A text search with "Match Case"
    // thus loses word forms and synonyms; a phrase can have letter case and the words of Jesus.
    const bool hasCase = AllowOption(&CLMSearchParams::caseSensitive, kind != SearchKind::References);
    // Letter case has no say in the forms of a word.
    AllowOption(&CLMSearchParams::wordForms, kind == SearchKind::Text && !hasCase);
    AllowOption(&CLMSearchParams::synonyms, kind == SearchKind::Text && !hasCase);
    AllowOption(&CLMSearchParams::jesusWords, kind == SearchKind::Text || kind == SearchKind::Phrase);
}

void SearchForm::Restore(const CLMSearchParams& request)
{
    m_query->setEditText(request.GetSearchString());
    for (const auto& [option, box] : m_options)
        box->setChecked(request.*option);
    if (m_passages)
        m_passages->Restore(request);
    // The form has no field for the numbering, so it is kept here together with the range it
    // belongs to.
    m_restored = {request.range, request.numbering};
}

void SearchForm::FillIn(CLMSearchParams& request) const
{
    request.AdjustDiacritics(m_query->currentText());
    request.within = m_within;
    for (const auto& [option, box] : m_options)
        request.*option = box->isChecked();
    if (m_passages)
        m_passages->FillIn(request);
    const auto& [range, numbering] = m_restored;
    // The old numbering holds only while the range still reads as it was restored. Once the reader
    // changes the range, it is dropped; hence the passages have to be filled in before this.
    request.numbering = !range.isEmpty() && request.range == range ? numbering : std::string();
}

void SearchForm::AddInputAids(QTabWidget& pages, const LMLibrary::BookPtr& greekBook)
{
    m_aids = &pages;
    pages.addTab(new CLMWordListDialog(m_services, *this, greekBook), tr("Wor&d List"));
    auto* const keyboard = new CLMKeyboardDialog_(*this);
    pages.addTab(keyboard, tr("&Keyboard"));
    if (greekBook)
        keyboard->SetScript(Script::greek);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { FollowFocus(now); });
}

/// The fields of the aids themselves don't count. Tab selects all of the query: of one that the reader puts together,
/// that isn't his choice, and the next word belongs behind it.
void SearchForm::FollowFocus(QWidget* widget)
{
    RememberSelection();
    // A query from the history counts as unmodified and may be replaced as a whole by the next
    // word. In one that was typed or put together, "faith AND", the word is to follow.
    if (m_query->hasFocus() && m_query->lineEdit()->isModified())
        m_selection = {};
    const auto* const box = qobject_cast<QComboBox*>(widget);
    // Just editable combo boxes of this form count, outside the aids. Otherwise the field stays,
    // so a click on a key of the keyboard doesn't lose the place to write to.
    if (QLineEdit* const field = box ? box->lineEdit() : nullptr;
        field && isAncestorOf(field) && !m_aids->isAncestorOf(field))
        m_lastField = field;
}

void SearchForm::AppendText(const QString& text)
{
    QLineEdit& field = *m_query->lineEdit();
    // The text is about to change, and a start and length from before would mark the wrong part.
    m_selection = {};
    field.end(false);
    // " AND " behind "faith" gives "faith AND "; in an empty field the outer blanks are dropped.
    field.insert(field.text().isEmpty() ? text.trimmed() : text);
    field.setFocus();
}

void SearchForm::LoadHistory(Choice isOfThisKind, std::optional<std::int32_t> first)
{
    m_history = m_services.store.LoadAllParams();
    std::erase_if(m_history, [=](const CLMSearchParams& request) { return !isOfThisKind(request); });
    // The store gives the oldest first. From here on, the first match in m_history is the newest.
    std::ranges::reverse(m_history);
    // A copy, since PrepareSearch may change it, and m_history is what EnterRequest compares with
    // later.
    for (CLMSearchParams request : m_history | std::views::take(historyLength)) {
        PrepareSearch(request);
        qobject_cast<QStandardItemModel*>(m_query->model())
            ->appendRow(new EarlierSearch(request.GetSearchString(), readOutPlace(request, m_services.library)));
    }
    m_query->clearEditText();
    // Without `first` nothing matches, because an empty optional equals no id. Restore is virtual:
    // called from a constructor, it reaches the version of the class under construction, so the
    // class that overrides it has to call LoadHistory itself.
    const auto start = std::ranges::find(m_history, first, &CLMSearchParams::id);
    if (start != m_history.end())
        return Restore(*start);
    // One within other results had the books of those.
    const auto own = std::ranges::find(m_history, QString(), &CLMSearchParams::within);
    CLMSearchParams last = own == m_history.end() ? CLMSearchParams() : *own;
    last.range.clear();
    last.proximity = SearchProximity::Section;
    last.jesusWords = false;
    // A verse reference makes no sense as words to look for, so the query is emptied. The words of
    // a search in titles stay.
    if (last.kind == SearchKind::References)
        last.AdjustDiacritics({});
    if (last.kind == SearchKind::References || last.kind == SearchKind::Titles)
        last.kind = SearchKind::Text;
    Restore(last);
}

bool SearchForm::RefuseRequest()
{
    const SearchError error = PrepareSearch(m_request);
    if (error == SearchError::None)
        return false;
    // When references are searched, the faulty one is the query itself, so the message belongs
    // there; the same goes for forms without passages.
    if (error == SearchError::ReferenceRange && m_request.kind != SearchKind::References && m_passages) {
        m_passages->Refuse(ExplainSearchError(error, m_request));
    } else {
        m_query->setFocus();
        m_problem->tell({}); // who listens hears it each time, and behind the field
        m_problem->tell(ExplainSearchError(error, m_request));
    }
    return true;
}

void SearchForm::EnterRequest()
{
    sortAsInLibrary(m_request.books, m_services.library); // the first that has something is shown first
    const auto known = std::ranges::find(m_history, m_request);
    // m_request still has the id of the entry it was restored from. A changed query must not keep
    // it, so it gets -1 unless an equal request is known.
    m_request.id = known == m_history.end() ? -1 : known->id;
}

void SearchForm::AcceptRequest()
{
    EnterRequest();
    // Names the base class, because accept of a derived form calls this method and would otherwise
    // run again.
    CLMVistaDialog::accept();
}

QLabel* makeLabel(const QString& text, QWidget* field)
{
    auto* const label = new QLabel(text);
    // QFormLayout sets no buddy when the row is a layout, and without one the underlined letter of
    // the label would lead nowhere.
    label->setBuddy(field);
    return label;
}

QLayout* atLeft(QPushButton* button)
{
    auto* const row = new QHBoxLayout;
    row->addWidget(button);
    row->addStretch(1);
    return row;
}

QComboBox* makeChoice(const QStringList& items)
{
    auto* const choice = new QComboBox;
    // The first item becomes current here, so a slot connected by the caller afterwards doesn't
    // hear of it.
    choice->addItems(items);
    return choice;
}

} // namespace lm
