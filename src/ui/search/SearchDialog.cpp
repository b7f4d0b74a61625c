/*
 * Builds the form for searches in several books, and carries a request into its fields and back.
 * Restore fills the fields from a request; accept reads them into m_request, has it checked, and
 * adds the books last. In between, FollowSearchType and FollowMatchCase switch off and clear the
 * options that don't go with the chosen type. The combo boxes are read by index, so their entries
 * must keep the order of SearchKind and Scope.
 */
#include "searchui/SearchDialog.h"

#include "core/GlobalObjects.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "libraryui/LibrarySelectCtrl.h"
#include "searchui/PassageOptions.h"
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
#include <QTabWidget>

using namespace lm;

namespace
{

constexpr int helpTopic = 178;
constexpr QSize firstSize{720, 540};

// These are the indexes of the entries in m_scope, so a new scope has to be put at the same place
// in both.
enum Scope { activeBook, openedBooks, allBooks, selectedBooks };

bool isFromThisDialog(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::Dialog;
}

// Picks the requests that can be searched again in their results. A new origin is left out until
// it is listed here.
bool isForBooks(const CLMSearchParams& request)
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

} // namespace

CLMSearchDialog::CLMSearchDialog(QWidget* parent, const SearchServices& services)
    : CLMSearchDialog(parent, services, tr("Search Books"), isFromThisDialog, {})
{
}

CLMSearchDialog::CLMSearchDialog(QWidget* parent, const SearchServices& services, const QString& title,
                                 Choice isOfThisKind, std::optional<std::int32_t> first)
    : SearchForm(parent, services, title, QStringLiteral("search"))
{
    body()->addWidget(MakeQueryFields());
    auto* const options = new QVBoxLayout;
    options->addWidget(MakeWordOptions());
    options->addWidget(MakeBibleOptions());
    options->addStretch(1);
    auto* const columns = new QHBoxLayout;
    columns->setSpacing(look::margin);
    columns->addLayout(options, 1);
    columns->addWidget(MakeBookPages(), 1);
    body()->addLayout(columns, 1);
    resize(firstSize);
    // While the scope stands at its first entry, CollectBookIds looks for the active book. If that
    // yields nothing searchable, the form begins with all books instead of a choice that accept
    // would turn down.
    if (!LoadHistory(isOfThisKind, first))
        m_scope->setCurrentIndex(CollectBookIds().empty() ? allBooks : activeBook);
    AddButtons(helpTopic);
}

// --- The form

QWidget* CLMSearchDialog::MakeQueryFields()
{
    m_type = makeChoice({tr("Text Expression"), tr("Phrase"), tr("Verse Reference"), tr("Text in Titles")});
    m_scope = makeChoice({tr("Active Book"), tr("Opened Books"), tr("All Books"), tr("Selected Books")});
    // Connected only after the entries are in. Filling a combo box can change its index, and
    // FollowSearchType would then use check boxes that are made later.
    connect(m_type, &QComboBox::currentIndexChanged, this, &CLMSearchDialog::FollowSearchType);
    auto* const where = new QHBoxLayout;
    where->addWidget(m_type, 1);
    where->addSpacing(look::gap);
    where->addWidget(makeLabel(tr("&In:"), m_scope));
    where->addWidget(m_scope, 1);

    auto* const fields = new CLMVistaChildDialog;
    AddQuery(*fields->form());
    m_query->lineEdit()->setPlaceholderText(tr("(faith OR hope) NOT love"));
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
    m_wordOptions = new QGroupBox(tr("Word Parameters"), this);
    QFormLayout* const form = makeForm();
    for (QCheckBox* const box : {m_matchCase, m_wordForms, m_synonyms})
        form->addRow(box);
    m_wordOptions->setLayout(form);
    return m_wordOptions;
}

QGroupBox* CLMSearchDialog::MakeBibleOptions()
{
    m_jesusWords = new QCheckBox(tr("&Jesus Words Only"));
    m_passages = new PassageOptions({{QT_TRANSLATE_NOOP("lm::PassageOptions", "All Books"), wholeBible},
                                     {QT_TRANSLATE_NOOP("lm::PassageOptions", "Old Testament"), oldTestament},
                                     {QT_TRANSLATE_NOOP("lm::PassageOptions", "New Testament"), newTestament}},
                                    this);
    // As row 0 it moves the other rows down by one, and the row numbers below count from there.
    // Each setTabOrder call puts its widget right behind the check box, so taking 3 before 1 gives
    // the order check box, row 1, row 3.
    m_passages->form()->insertRow(0, m_jesusWords);
    // The keyboard goes down the rows, whatever was made first.
    for (const int row : {3, 1})
        setTabOrder(m_jesusWords, m_passages->form()->itemAt(row, QFormLayout::FieldRole)->widget());
    return m_passages;
}

QWidget* CLMSearchDialog::MakeBookPages()
{
    m_books = new CLMLibrarySelectCtrl(m_services.library);
    m_books->setMinimumSize(280, 160);
    m_books->setObjectName(QStringLiteral("page"));
    // Whoever ticks books wants them searched.
    connect(m_books, &QTreeWidget::itemChanged, this, [this] { m_scope->setCurrentIndex(selectedBooks); });
    auto* const pages = new QTabWidget;
    pages->addTab(m_books, tr("Book &List"));
    AddInputAids(*pages);
    return pages;
}

/// Letter case has no say in the forms of a word.
void CLMSearchDialog::FollowMatchCase()
{
    // Only a text expression without letter case keeps both boxes. A tick cleared here doesn't
    // come back when letter case is switched off again.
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
    // The two flags differ for titles: these keep the word options, but lose the passages and the
    // words of Jesus. A verse reference loses both groups, while text and phrase keep both.
    const bool hasWords = kind != SearchKind::References;
    const bool isText = kind == SearchKind::Text || kind == SearchKind::Phrase;
    m_wordOptions->setEnabled(hasWords);
    if (!hasWords)
        m_matchCase->setChecked(false);
    // Called directly, because clearing letter case sends no signal when it was clear already, and
    // the type alone can decide about word forms.
    FollowMatchCase();
    m_passages->setEnabled(isText);
    if (!isText) {
        m_jesusWords->setChecked(false);
        m_passages->Reset();
    }
    m_problem->hide();
}

// --- From a request into the form and back

void CLMSearchDialog::Restore(const CLMSearchParams& request)
{
    // The whole request is kept, so parts that have no field in the form survive until accept
    // overwrites them or sends them on.
    m_request = request;
    // Kinds beyond Titles have no entry in the combo box and are shown as a text expression.
    m_type->setCurrentIndex(static_cast<int>(request.kind) <= static_cast<int>(SearchKind::Titles)
                                ? static_cast<int>(request.kind)
                                : static_cast<int>(SearchKind::Text));
    m_query->setEditText(request.GetSearchString());
    m_matchCase->setChecked(request.caseSensitive);
    m_wordForms->setChecked(request.wordForms);
    m_synonyms->setChecked(request.synonyms);
    m_jesusWords->setChecked(request.jesusWords);
    m_passages->Restore(request);
    m_books->SetCheckedBooks(request.books);
    // Ticking books selects this scope too, but only if a tick really changes. A request with the
    // same books as before needs it set here.
    m_scope->setCurrentIndex(selectedBooks);
    // Has to come last: setting the type sends no signal when the index stays the same, and the
    // boxes were filled after it. A request with both letter case and word forms ends up without
    // the word forms.
    FollowSearchType();
}

std::vector<BookId> CLMSearchDialog::CollectBookIds() const
{
    const int scope = m_scope->currentIndex();
    if (scope == selectedBooks)
        return m_books->GetCheckedBooks();
    const CLMDocBase* const document = GetActiveDocument();
    // A document that belongs to a book goes first; otherwise the books reported as active are
    // taken.
    const std::vector<BookId> active =
        document && document->GetBookId() ? std::vector{*document->GetBookId()} : GetActiveBooks();
    const CLMSyncObject& windows = *LM::CLMGlobalObjects::Get()->m_syncObject;
    std::vector<BookId> books;
    for (const LMLibrary::BookPtr& book : m_services.library.GetBooks()) {
        const BookId id(book->BOOKID);
        // The result follows the order of the library, and an active book that the library doesn't
        // list is dropped. Books of a category that can't be searched are left out in all three
        // scopes handled here; ticked books were returned above without that test.
        const bool isWanted = scope == activeBook ? std::ranges::find(active, id) != active.end()
                                                  : scope == allBooks || windows.IsBookOpen(id);
        if (isWanted && CLMLibrarySelectCtrl::IsSearchable(book->CATEGORY))
            books.push_back(id);
    }
    return books;
}

void CLMSearchDialog::accept()
{
    m_request.origin = SearchOrigin::Dialog;
    m_request.kind = static_cast<SearchKind>(m_type->currentIndex());
    m_request.AdjustDiacritics(m_query->currentText());
    m_request.caseSensitive = m_matchCase->isChecked();
    m_request.wordForms = m_wordForms->isChecked();
    m_request.synonyms = m_synonyms->isChecked();
    // The form has no fields for these two, so values from a restored request must not carry over
    // into the new one.
    m_request.diacritics = false;
    m_request.lemma = false;
    m_request.jesusWords = m_jesusWords->isChecked();
    m_passages->FillIn(m_request);
    if (RefuseRequest())
        return;
    m_request.books = CollectBookIds();
    // Possible with no book ticked or none open. Returning before AcceptRequest leaves the user in
    // the form to choose others.
    if (m_request.books.empty()) {
        ShowAppTaskDialog(this, QStringLiteral("SearchRequiresBook"));
        return;
    }
    AcceptRequest();
}

// Passes the request on as the entry to begin with. The inherited accept marks the new search as
// coming from the dialog, as it does for the plain form.
CLMSearchInFoundDialog::CLMSearchInFoundDialog(QWidget* parent, const SearchServices& services, std::int32_t request)
    : CLMSearchDialog(parent, services, tr("Search in Search Results"), isForBooks, request)
{
}
