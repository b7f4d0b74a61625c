/*
 * Builds the form for searches in chosen books and turns it into a request that is ready to run.
 * The constructor makes the fields, lets LoadHistory put an earlier request into them through
 * Restore, and then brings back the remembered scope if it was stored with the same books. From
 * then on scope and ticks follow each other: ChooseScope ticks what a scope means, and a tick by
 * hand changes the scope. On accept, FillIn and CollectBookIds write the form into m_request,
 * SearchForm checks it, and the scope goes into the user archive.
 */
#include "searchui/SearchDialog.h"

#include "core/AppPaths.h"
#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "libraryui/LibrarySelectCtrl.h"
#include "searchui/PassageOptions.h"
#include "searchui/SearchServices.h"
#include "searchui/WordListPanel.h"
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

// The values are the rows of m_scope, so both need the same order. They are also stored as numbers
// in the scope entry: after a reordering, old entries would mean another scope.
enum Scope { activeBook, openedBooks, allBooks, selectedBooks };

std::string scopeEntry()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("search.scope"));
}

// Puts a blank before each number: 12 and 40 become " 12 40", and an empty list becomes empty
// text.
template <typename Number>
std::string listed(const std::vector<Number>& numbers)
{
    std::string text;
    for (const Number number : numbers)
        text += ' ' + std::to_string(number);
    return text;
}

// The way back from listed(). The leading blank would give an empty part, which is skipped; a part
// that can't be read as a number becomes 0.
template <typename Number>
std::vector<Number> numbersIn(const std::string& text)
{
    std::vector<Number> numbers;
    for (const QString& number : QString::fromStdString(text).split(u' ', Qt::SkipEmptyParts))
        numbers.emplace_back(number.toInt());
    return numbers;
}

/// What was chosen, with the books that it meant then: another one may be active today, and others may have come.
std::string remembered(Scope scope, const std::vector<BookId>& books)
{
    return std::to_string(scope) + ':' + listed(books);
}

// Apart from the scope entry, so that a search in all books leaves the last selection as it was.
std::string selectionEntry()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("search.books"));
}

/// The folders among them.
std::string selectedFoldersEntry()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("search.folders"));
}

/// What was last searched as "Selected Books".
template <typename Number>
std::vector<Number> lastSelection(const std::string& entry)
{
    return numbersIn<Number>(ReadUserArchiveText(entry).value_or(std::string()));
}

bool isFromThisDialog(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::Dialog;
}

// Wider than isFromThisDialog, because LoadHistory drops what the filter refuses before it looks
// for the id to begin with. A request from the ribbon could otherwise not be found again here.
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
    // Restore has left "Selected Books" with the books of the request. If the entry reads "2: 12
    // 40" and the request has just 12 and 40, it was a search in all books, and choosing that
    // scope anew also takes in a book 55 that has come since.
    for (const Scope scope : {activeBook, openedBooks, allBooks}) {
        if (m_request.books.empty() || ReadUserArchiveText(scopeEntry()) != remembered(scope, m_request.books))
            continue;
        ChooseScope(scope);
        // ChooseScope leaves the ticks alone when a scope has no books, so the list still shows
        // those of the request, and this scope searches them.
        if (CollectBookIds().empty()) // no book may be active
            m_scope->setCurrentIndex(selectedBooks);
    }
    const std::string last = ReadUserArchiveText(scopeEntry()).value_or(std::string());
    // An entry such as "3: 12 40/ 7" has the folders behind the slash. The slash belongs to the
    // comparison: without it, a request for book 4 would also match an entry that begins with book
    // 40.
    if (const std::string selection = remembered(selectedBooks, m_request.books) + '/'; last.starts_with(selection))
        TickBooks(m_request.books, numbersIn<std::uint32_t>(last.substr(selection.size())));
}

CLMSearchDialog::CLMSearchDialog(QWidget* parent, const SearchServices& services, const QString& title,
                                 Choice isOfThisKind, std::optional<std::int32_t> first)
    : SearchForm(parent, services, title, QStringLiteral("search"))
    , m_isWithin(first.has_value())
    , m_selection(lastSelection<BookId>(selectionEntry()))
    , m_selectedFolders(lastSelection<std::uint32_t>(selectedFoldersEntry()))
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
    // All fields have to exist by now: Restore writes into them, and FollowSearchType reaches for
    // both groups of options and the problem line. AddButtons follows, since it connects just the
    // boxes that it finds in the form.
    LoadHistory(isOfThisKind, first);
    AddButtons(helpTopic);
}

// --- The form

QWidget* CLMSearchDialog::MakeQueryFields()
{
    m_type = makeChoice({tr("Text Expression"), tr("Phrase"), tr("Verse Reference"), tr("Text in Titles")});
    // The rows stand for the values of SearchKind and of Scope; both are cast from the index, so a
    // new row needs its value at the same place.
    m_scope = makeChoice({tr("Active Book"), tr("Opened Books"), tr("All Books"), tr("Selected Books")});
    connect(m_type, &QComboBox::currentIndexChanged, this, &CLMSearchDialog::FollowSearchType);
    // Unlike currentIndexChanged, activated comes from the user's choice alone. Code can therefore
    // set the index without having the list of books ticked anew.
    connect(m_scope, &QComboBox::activated, this, &CLMSearchDialog::ChooseScope);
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
    QCheckBox* const matchCase = MakeOption(&CLMSearchParams::caseSensitive);
    // Word forms and synonyms depend on this box. AllowOptions sets the box itself again, but an
    // unchanged state sends no signal, so this doesn't go round in circles.
    connect(matchCase, &QCheckBox::toggled, this, [this] { AllowOptions(SearchKind(m_type->currentIndex())); });
    m_wordOptions = new QGroupBox(tr("Word Parameters"), this);
    QFormLayout* const form = makeForm();
    form->addRow(matchCase);
    form->addRow(MakeOption(&CLMSearchParams::wordForms));
    form->addRow(MakeOption(&CLMSearchParams::synonyms));
    m_wordOptions->setLayout(form);
    return m_wordOptions;
}

QGroupBox* CLMSearchDialog::MakeBibleOptions()
{
    QCheckBox* const jesusWords = MakeOption(&CLMSearchParams::jesusWords);
    m_passages = new PassageOptions({{QT_TRANSLATE_NOOP("lm::PassageOptions", "All Books"), wholeBible},
                                     {QT_TRANSLATE_NOOP("lm::PassageOptions", "Old Testament"), oldTestament},
                                     {QT_TRANSLATE_NOOP("lm::PassageOptions", "New Testament"), newTestament}},
                                    this);
    // In front of the others, so the rows of the passages move down by one, and the numbers below
    // count it. Row 3 is taken before row 1 because each call puts its field directly behind this
    // box: the keys go from the box to row 1, then to row 3.
    m_passages->form()->insertRow(0, jesusWords);
    // The keyboard goes down the rows, whatever was made first.
    for (const int row : {3, 1})
        setTabOrder(jesusWords, m_passages->form()->itemAt(row, QFormLayout::FieldRole)->widget());
    return m_passages;
}

QWidget* CLMSearchDialog::MakeBookPages()
{
    m_books = new CLMLibrarySelectCtrl(m_services.library);
    m_books->setMinimumSize(280, 160);
    m_books->setObjectName(QStringLiteral("page"));
    // Whoever ticks books wants them searched, and who ticks all of them also those that come later.
    connect(m_books, &QTreeWidget::itemChanged, this, [this] {
        // Sets just the index. ChooseScope would tick the books of the scope, and with "Selected
        // Books" bring back the old selection over the tick that was just made.
        m_scope->setCurrentIndex(m_books->IsAllChecked() ? allBooks : selectedBooks);
        if (m_scope->currentIndex() != selectedBooks)
            return;
        m_selection = m_books->GetCheckedBooks();
        m_selectedFolders = m_books->GetCheckedFolders();
    });
    auto* const pages = new QTabWidget;
    pages->addTab(m_books, tr("Book &List"));
    // Makes the word list that findChild looks for below, so it has to come before that
    // connection.
    AddInputAids(*pages);
    // The list of books lies behind then.
    connect(pages->findChild<CLMWordListDialog*>(), &CLMWordListDialog::wordTaken, this, [this](BookId book) {
        // A word taken from a book adds this book to the ticks. Signals aren't blocked as in
        // TickBooks, so a changed item reaches the handler above, and scope and selection follow.
        std::vector<BookId> books = m_books->GetCheckedBooks();
        books.push_back(book);
        m_books->SetCheckedBooks(books);
    });
    return pages;
}

void CLMSearchDialog::FollowSearchType()
{
    const auto kind = static_cast<SearchKind>(m_type->currentIndex());
    const bool isText = kind == SearchKind::Text || kind == SearchKind::Phrase;
    AllowOptions(kind);
    m_wordOptions->setEnabled(kind != SearchKind::References);
    m_passages->setEnabled(isText);
    // SearchForm::FillIn asks the passages even while they are disabled. A range left standing
    // there would still go into a search for references or titles.
    if (!isText)
        m_passages->Reset();
    m_problem->hide();
}

// --- From a request into the form and back

void CLMSearchDialog::LookFor(const QString& words)
{
    // He has the place before him, and remembers how it goes on. The search before was for something else.
    ChooseScope(activeBook);
    // Several words, such as "in the beginning", are looked for as a phrase; a single word leaves
    // the type as it is.
    if (words.contains(u' '))
        m_type->setCurrentIndex(int(SearchKind::Phrase));
    m_query->setEditText(words);
    m_query->lineEdit()->selectAll();
}

void CLMSearchDialog::Restore(const CLMSearchParams& request)
{
    m_request = request;
    // The type comes before the options: a tick at "Match Case" runs AllowOptions for the type
    // that is shown, and under "Verse Reference" that would take the tick away again. Kinds beyond
    // the four rows are shown as text.
    m_type->setCurrentIndex(static_cast<int>(request.kind) <= static_cast<int>(SearchKind::Titles)
                                ? static_cast<int>(request.kind)
                                : static_cast<int>(SearchKind::Text));
    SearchForm::Restore(request);
    TickBooks(request.books);
    m_scope->setCurrentIndex(selectedBooks);
    if (request.books.empty())
        ChooseScope(activeBook);
    // No active book can be searched, or none of the books of the request could be ticked.
    if (CollectBookIds().empty())
        ChooseScope(allBooks);
    // Called here as well, because an index that stays the same sends no signal, and the options
    // just restored may not suit the type.
    FollowSearchType();
}

/// The list of books tells what will be searched.
void CLMSearchDialog::ChooseScope(int scope)
{
    // Has to come first, since CollectBookIds reads the scope from this field.
    m_scope->setCurrentIndex(scope);
    const bool isSelection = scope == selectedBooks;
    // For "Selected Books" the list can't be asked, as it still shows the scope before. With 12
    // and 40 ticked by hand, going to "All Books" and back ticks 12 and 40 again. A scope without
    // books leaves the ticks as they are.
    if (const std::vector<BookId> books = isSelection ? m_selection : CollectBookIds(); !books.empty())
        TickBooks(books, isSelection ? m_selectedFolders : std::vector<std::uint32_t>());
}

/// The reader's own ticks are remembered, these aren't.
void CLMSearchDialog::TickBooks(const std::vector<BookId>& books, const std::vector<std::uint32_t>& folders)
{
    // Otherwise each tick set here would count as the reader's: the handler in MakeBookPages would
    // change the scope and write over m_selection.
    const QSignalBlocker isNoChoice(m_books);
    m_books->SetCheckedBooks(books);
    m_books->CompleteFolders(folders);
}

// Ticked books are taken as they are. For the other scopes it goes through the library, so an open
// book that isn't in the library is left out.
std::vector<BookId> CLMSearchDialog::CollectBookIds() const
{
    const int scope = m_scope->currentIndex();
    if (scope == selectedBooks)
        return m_books->GetCheckedBooks();
    const std::vector<BookId> wanted = scope == activeBook ? GetActiveBooks() : GetOpenBooks();
    std::vector<BookId> books;
    for (const LMLibrary::BookPtr& book : m_services.library.GetBooks()) {
        const BookId id = book->BOOKID;
        const bool isWanted = scope == allBooks || std::ranges::count(wanted, id);
        // Number 0 means the notes.
        if (id != 0 && isWanted && CLMLibrarySelectCtrl::IsSearchable(book->CATEGORY))
            books.push_back(id);
    }
    return books;
}

void CLMSearchDialog::FillIn(CLMSearchParams& request) const
{
    request.origin = SearchOrigin::Dialog;
    request.kind = static_cast<SearchKind>(m_type->currentIndex());
    // This form has no boxes for these two, and a request from the history may bring them along in
    // m_request.
    request.diacritics = false;
    request.lemma = false;
    SearchForm::FillIn(request);
}

void CLMSearchDialog::accept()
{
    FillIn(m_request);
    m_request.books = CollectBookIds(); // they decide how passages are counted
    if (RefuseRequest())
        return;
    if (m_request.books.empty()) {
        ShowAppTaskDialog(this, QStringLiteral("SearchRequiresBook"));
        return;
    }
    AcceptRequest();
    // A search within results has the books of those results, which say nothing about the scope
    // that the reader wants next time.
    if (m_isWithin)
        return;
    const StoredSoon soon; // he waits for what is found
    // Made after AcceptRequest, which has sorted the books as in the library. The constructor
    // compares this text with the books of the request, and there their order counts.
    const std::string scope = remembered(Scope(m_scope->currentIndex()), m_request.books);
    if (m_scope->currentIndex() != selectedBooks) {
        WriteUserArchiveEntry(scopeEntry(), scope);
        return;
    }
    WriteUserArchiveEntry(scopeEntry(), scope + '/' + listed(m_books->GetCheckedFolders()));
    // The reader's own ticks, which may differ from the books searched: those that Restore ticked
    // from an earlier request stand in the scope entry alone.
    WriteUserArchiveEntry(selectionEntry(), listed(m_selection));
    WriteUserArchiveEntry(selectedFoldersEntry(), listed(m_selectedFolders));
}

// Goes past the public constructor, so the remembered scope isn't applied and the books of the
// request stay ticked. With an id given, accept doesn't store a scope either. What narrows the
// search is the query handed to LookWithin.
CLMSearchInFoundDialog::CLMSearchInFoundDialog(QWidget* parent, const SearchServices& services, std::int32_t request)
    : CLMSearchDialog(parent, services, tr("Search in Search Results"), isForBooks, request)
{
}
