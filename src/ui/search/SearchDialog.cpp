#include "searchui/SearchDialog.h"

#include "core/GlobalObjects.h"
#include "kit/HistoryBox.h"
#include "kit/Icons.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "libraryui/LibrarySelectCtrl.h"
#include "searchui/SearchServices.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"
#include "views/BookSearch.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>

using namespace lm;

namespace
{

constexpr int helpTopic = 178;
constexpr QSize firstSize{640, 540};
constexpr std::size_t historyLength = 20;

enum Scope { activeBook, openedBooks, allBooks, selectedBooks };

struct Operator {
    const char* caption; ///< null for a separator
    const char* text;
};
constexpr Operator operators[] = {
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "AND ( && )"), " AND "},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "OR ( | )"), " OR "},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "NOT ( ! )"), " NOT "},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "XOR ( X )"), " XOR "},
    {nullptr, nullptr},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "* ( Match 0 or more characters )"), "*"},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "? ( Match 1 and only 1 characters )"), "?"},
    {"(", " ( "},
    {")", " ) "},
};

struct NamedRange {
    const char* name;
    const char* range;
};
constexpr NamedRange namedRanges[] = {
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "All Books"), wholeBible},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "Old Testament"), oldTestament},
    {QT_TRANSLATE_NOOP("CLMSearchDialog", "New Testament"), newTestament},
};

bool isFromThisDialog(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::Dialog;
}

std::int32_t now()
{
    return static_cast<std::int32_t>(QDateTime::currentSecsSinceEpoch());
}

QComboBox* makeChoice(const QStringList& items)
{
    auto* const choice = new QComboBox;
    choice->addItems(items);
    return choice;
}

QGroupBox* makeGroup(const QString& title, QWidget* parent)
{
    auto* const group = new QGroupBox(title, parent);
    QFormLayout* const form = makeForm();
    group->setLayout(form);
    return group;
}

QFormLayout* formOf(QGroupBox* group)
{
    return static_cast<QFormLayout*>(group->layout());
}

/// For rows of several fields, which bring no label of their own.
QLabel* makeLabel(const QString& text, QWidget* field)
{
    auto* const label = new QLabel(text);
    label->setBuddy(field);
    return label;
}

} // namespace

/// What is wrong with a field, below it. Hidden until there is something to say.
class lm::ProblemLine : public QWidget
{
public:
    ProblemLine()
        : m_text(new QLabel)
    {
        auto* const sign = new QLabel;
        sign->setPixmap(
            icon(QStringLiteral("warning")).pixmap(QSize(look::smallIcon, look::smallIcon), devicePixelRatio()));
        m_text->setWordWrap(true);
        auto* const layout = new QHBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(sign, 0, Qt::AlignTop);
        layout->addWidget(m_text, 1);
        hide();
    }
    void tell(const QString& text)
    {
        m_text->setText(text);
        show();
    }

private:
    QLabel* m_text;
};

CLMSearchDialog::CLMSearchDialog(QWidget* parent, const SearchServices& services)
    : CLMSearchDialog(parent, services, isFromThisDialog, {})
{
}

CLMSearchDialog::CLMSearchDialog(QWidget* parent, const SearchServices& services,
                                 bool (*isOfThisKind)(const CLMSearchParams&), std::optional<std::int32_t> first)
    : CLMVistaDialog(parent)
    , m_services(services)
{
    setWindowTitle(tr("Search Books"));
    SetMainInstruction(tr("Search Books"));
    SetMainIcon(QStringLiteral("search"));
    body()->addWidget(MakeQueryFields());
    auto* const options = new QVBoxLayout;
    options->addWidget(MakeWordOptions());
    options->addWidget(MakeBibleOptions());
    options->addStretch(1);
    auto* const columns = new QHBoxLayout;
    columns->setSpacing(look::margin);
    columns->addLayout(options, 1);
    columns->addWidget(MakeBookList(), 1);
    body()->addLayout(columns, 1);
    resize(firstSize);
    addButton(tr("Search"), Accepted)->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    setHelpTopic(helpTopic);

    m_history = services.store.LoadAllParams();
    std::erase_if(m_history, [=](const CLMSearchParams& request) { return !isOfThisKind(request); });
    std::ranges::reverse(m_history);
    FillHistoryCombo();
    const auto start = std::ranges::find(m_history, first, &CLMSearchParams::id);
    if (start != m_history.end())
        Restore(*start);
    else if (!m_history.empty())
        Restore(m_history.front());
    else
        m_scope->setCurrentIndex(CollectBookIds().empty() ? allBooks : activeBook);
    m_query->setFocus();
    m_query->lineEdit()->selectAll();
}

// --- The form

QWidget* CLMSearchDialog::MakeQueryFields()
{
    m_query = new HistoryBox;
    m_query->setMinimumContentsLength(40);
    m_query->lineEdit()->setPlaceholderText(tr("(faith OR hope) NOT love"));
    m_queryProblem = new ProblemLine;
    connect(m_query, &QComboBox::activated, this, [this](int entry) { Restore(m_history[entry]); });
    connect(m_query, &QComboBox::editTextChanged, m_queryProblem, &QWidget::hide);

    auto* const operatorButton = new QPushButton(tr("&Operator"));
    operatorButton->setAutoDefault(false);
    auto* const menu = new QMenu(operatorButton);
    for (const Operator& choice : operators) {
        if (choice.caption)
            menu->addAction(tr(choice.caption), this, [this, text = choice.text] { AppendText(text); });
        else
            menu->addSeparator();
    }
    operatorButton->setMenu(menu);

    m_type = makeChoice({tr("Text Expression"), tr("Phrase"), tr("Verse Reference"), tr("Text in Titles")});
    m_scope = makeChoice({tr("Active Book"), tr("Opened Books"), tr("All Books"), tr("Selected Books")});
    connect(m_type, &QComboBox::currentIndexChanged, this, &CLMSearchDialog::FollowSearchType);

    auto* const query = new QHBoxLayout;
    query->addWidget(m_query, 1);
    query->addWidget(operatorButton);
    auto* const where = new QHBoxLayout;
    where->addWidget(m_type, 1);
    where->addSpacing(look::gap);
    where->addWidget(makeLabel(tr("&In:"), m_scope));
    where->addWidget(m_scope, 1);

    auto* const fields = new CLMVistaChildDialog;
    fields->form()->addRow(makeLabel(tr("&Find:"), m_query), query);
    fields->form()->addRow(QString(), m_queryProblem);
    fields->form()->addRow(makeLabel(tr("Search &Type:"), m_type), where);
    return fields;
}

QGroupBox* CLMSearchDialog::MakeWordOptions()
{
    m_matchCase = new QCheckBox(tr("Match &Case"));
    m_wordForms = new QCheckBox(tr("Enhanced &Word Form Search"));
    m_synonyms = new QCheckBox(tr("T&hesaurus Search"));
    m_wordForms->setToolTip(tr("Finds other forms of the words, too: love, loved, loving"));
    m_synonyms->setToolTip(tr("Finds words of the same meaning, too"));
    connect(m_matchCase, &QCheckBox::toggled, this, &CLMSearchDialog::FollowMatchCase);
    m_wordOptions = makeGroup(tr("Word Parameters"), this);
    for (QCheckBox* const box : {m_matchCase, m_wordForms, m_synonyms})
        formOf(m_wordOptions)->addRow(box);
    return m_wordOptions;
}

QGroupBox* CLMSearchDialog::MakeBibleOptions()
{
    m_jesusWords = new QCheckBox(tr("&Jesus Words Only"));
    m_range = new HistoryBox;
    for (const NamedRange& range : namedRanges)
        m_range->addItem(tr(range.name));
    m_rangeProblem = new ProblemLine;
    connect(m_range, &QComboBox::editTextChanged, m_rangeProblem, &QWidget::hide);
    m_proximity = makeChoice({tr("Words In Verse"), tr("Words In Chapter"), tr("Words In Book")});
    m_bibleOptions = makeGroup(tr("Bible Search Parameters"), this);
    formOf(m_bibleOptions)->addRow(m_jesusWords);
    formOf(m_bibleOptions)->addRow(tr("Search I&n:"), m_range);
    formOf(m_bibleOptions)->addRow(QString(), m_rangeProblem);
    formOf(m_bibleOptions)->addRow(tr("&Match:"), m_proximity);
    return m_bibleOptions;
}

QGroupBox* CLMSearchDialog::MakeBookList()
{
    auto* const group = new QGroupBox(tr("Book List"), this);
    auto* const layout = new QVBoxLayout(group);
    layout->setContentsMargins({});
    m_books = new CLMLibrarySelectCtrl(m_services.library);
    m_books->setMinimumSize(280, 160);
    layout->addWidget(m_books);
    // Whoever ticks books wants them searched.
    connect(m_books, &QTreeWidget::itemChanged, this, [this] { m_scope->setCurrentIndex(selectedBooks); });
    return group;
}

/// Letter case has no say in the forms of a word.
void CLMSearchDialog::FollowMatchCase()
{
    const bool hasForms = m_type->currentIndex() == int(SearchKind::Text) && !m_matchCase->isChecked();
    for (QCheckBox* const box : {m_wordForms, m_synonyms}) {
        box->setEnabled(hasForms);
        if (!hasForms)
            box->setChecked(false);
    }
}

void CLMSearchDialog::FollowSearchType()
{
    const auto kind = static_cast<SearchKind>(m_type->currentIndex());
    const bool hasWords = kind != SearchKind::References;
    const bool isText = kind == SearchKind::Text || kind == SearchKind::Phrase;
    m_wordOptions->setEnabled(hasWords);
    if (!hasWords)
        m_matchCase->setChecked(false);
    FollowMatchCase();
    m_bibleOptions->setEnabled(isText);
    if (!isText) {
        m_jesusWords->setChecked(false);
        m_range->setCurrentIndex(0);
        m_proximity->setCurrentIndex(0);
    }
    m_queryProblem->hide();
}

void CLMSearchDialog::InsertChar(QChar c)
{
    m_query->lineEdit()->insert(c);
}

void CLMSearchDialog::AppendText(const QString& text)
{
    QLineEdit& field = *m_query->lineEdit();
    field.end(false);
    field.insert(text);
    field.setFocus();
}

// --- From a request into the form and back

void CLMSearchDialog::FillHistoryCombo()
{
    for (std::size_t i = 0; i < std::min(m_history.size(), historyLength); ++i)
        m_query->addItem(m_history[i].GetSearchString());
    m_query->clearEditText();
}

void CLMSearchDialog::Restore(const CLMSearchParams& request)
{
    m_request = request;
    m_type->setCurrentIndex(static_cast<int>(request.kind) <= static_cast<int>(SearchKind::Titles)
                                ? static_cast<int>(request.kind)
                                : static_cast<int>(SearchKind::Text));
    m_query->setEditText(request.GetSearchString());
    m_matchCase->setChecked(request.caseSensitive);
    m_wordForms->setChecked(request.wordForms);
    m_synonyms->setChecked(request.synonyms);
    m_jesusWords->setChecked(request.jesusWords);
    const auto named = std::ranges::find_if(
        namedRanges, [&](const NamedRange& range) { return request.range == QLatin1String(range.range); });
    m_range->setEditText(named == std::end(namedRanges) ? request.range : tr(named->name));
    m_proximity->setCurrentIndex(static_cast<int>(request.proximity));
    m_books->SetCheckedBooks(request.books);
    m_scope->setCurrentIndex(selectedBooks);
    FollowSearchType();
}

std::vector<BookId> CLMSearchDialog::CollectBookIds() const
{
    const int scope = m_scope->currentIndex();
    if (scope == selectedBooks)
        return m_books->GetCheckedBooks();
    const CLMDocBase* const document = GetActiveDocument();
    const std::vector<BookId> active =
        document && document->GetBookId() ? std::vector{*document->GetBookId()} : GetActiveBooks();
    const CLMSyncObject& windows = *LM::CLMGlobalObjects::Get()->m_syncObject;
    std::vector<BookId> books;
    for (const LMLibrary::BookPtr& book : m_services.library.GetBooks()) {
        const BookId id(book->BOOKID);
        const bool isWanted = scope == activeBook ? std::ranges::find(active, id) != active.end()
                                                  : scope == allBooks || windows.IsBookOpen(id);
        if (isWanted && CLMLibrarySelectCtrl::IsSearchable(book->CATEGORY))
            books.push_back(id);
    }
    return books;
}

QString CLMSearchDialog::GetRangeText() const
{
    const QString text = m_range->currentText().trimmed();
    if (text.isEmpty())
        return wholeBible;
    for (const NamedRange& range : namedRanges)
        if (text.compare(tr(range.name), Qt::CaseInsensitive) == 0)
            return range.range;
    return text;
}

/// Says beside the field what is wrong with it. False when nothing is.
bool CLMSearchDialog::Refuse(SearchError error)
{
    if (error == SearchError::None)
        return false;
    const bool isRange = error == SearchError::ReferenceRange && m_request.kind != SearchKind::References;
    (isRange ? m_rangeProblem : m_queryProblem)->tell(ExplainSearchError(error));
    (isRange ? m_range : m_query)->setFocus();
    return true;
}

void CLMSearchDialog::accept()
{
    m_request.origin = SearchOrigin::Dialog;
    m_request.kind = static_cast<SearchKind>(m_type->currentIndex());
    m_request.AdjustDiacritics(m_query->currentText());
    m_request.caseSensitive = m_matchCase->isChecked();
    m_request.wordForms = m_wordForms->isChecked();
    m_request.synonyms = m_synonyms->isChecked();
    m_request.diacritics = false;
    m_request.lemma = false;
    m_request.jesusWords = m_jesusWords->isChecked();
    m_request.range = GetRangeText();
    m_request.proximity = static_cast<SearchProximity>(m_proximity->currentIndex());
    if (Refuse(m_request.Prepare(m_services.bookMap)))
        return;
    m_request.books = CollectBookIds();
    if (m_request.books.empty()) {
        ShowAppTaskDialog(this, QStringLiteral("SearchRequiresBook"));
        return;
    }

    m_request.id = m_request.lastTime = now();
    // A search that is repeated has one entry in the history.
    if (const auto known = std::ranges::find(m_history, m_request); known != m_history.end()) {
        m_services.store.TouchParams(known->id, m_request.lastTime);
        m_request.id = known->id;
    }
    CLMVistaDialog::accept();
}

// --- CLMSearchInFoundDialog

CLMSearchInFoundDialog::CLMSearchInFoundDialog(QWidget* parent, const SearchServices& services, std::int32_t request)
    : CLMSearchDialog(parent, services, CanShow, request)
{
    setWindowTitle(tr("Search in Search Results"));
    SetMainInstruction(tr("Search in Search Results"));
}

bool CLMSearchInFoundDialog::CanShow(const CLMSearchParams& request)
{
    switch (request.origin) {
    case SearchOrigin::ReadingView:
    case SearchOrigin::Dialog:
    case SearchOrigin::Ribbon:
    case SearchOrigin::TaskPanel:
        return true;
    default:
        return false;
    }
}
