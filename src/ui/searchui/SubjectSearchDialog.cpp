/*
 * Lets the reader choose one subject book and a query, and turns them into a search request. The
 * constructor fills the list of books before it loads the history, since Restore() looks for an
 * earlier request's book in that list. On accept(), FillIn() starts the request afresh, then the
 * book and the Bible are added, and AcceptRequest() gets it unless RefuseRequest() holds it back.
 * The second class differs only in its title and in the request it starts with.
 */
#include "searchui/SubjectSearchDialog.h"

#include "books/DefaultBooks.h"
#include "libraryui/BookNames.h"
#include "searchui/SearchServices.h"
#include "views/BookSearch.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>

using namespace lm;

namespace
{

constexpr int helpTopic = 656;

// Matches the origin that FillIn() sets, so the history holds searches of this form.
bool isForSubjects(const CLMSearchParams& request)
{
    return request.origin == SearchOrigin::SubjectDialog;
}

} // namespace

CLMSimplSubjScriptureSearchDlg::CLMSimplSubjScriptureSearchDlg(QWidget* parent, const SearchServices& services)
    : CLMSimplSubjScriptureSearchDlg(parent, services, tr("Subject Scripture Search"), {})
{
}

CLMSimplSubjScriptureSearchDlg::CLMSimplSubjScriptureSearchDlg(QWidget* parent, const SearchServices& services,
                                                               const QString& title, std::optional<std::int32_t> first)
    : SearchForm(parent, services, title, QStringLiteral("search"))
    , m_book(new QComboBox)
{
    AddQuery(*form());
    for (const NamedBook& book : listByName(GetBooks(services.library)))
        m_book->addItem(book.name, int(book.id));
    form()->addRow(tr("&In:"), m_book);
    form()->addRow(QString(), MakeOption(&CLMSearchParams::caseSensitive));

    // findData() gives -1 for a book that isn't in the list; the first entry is then chosen
    // instead.
    if (const LMLibrary::BookPtr proposed = FindDefaultTopicalBook(services.library))
        m_book->setCurrentIndex(std::max(m_book->findData(int(proposed->BOOKID)), 0));
    LoadHistory(isForSubjects, first);
    AddButtons(helpTopic);
}

std::vector<LMLibrary::BookPtr> CLMSimplSubjScriptureSearchDlg::GetBooks(LMLibrary::CLibrary& library)
{
    std::vector<LMLibrary::BookPtr> books;
    for (const std::int32_t id : GetTopicalBookIds(library))
        books.push_back(library.FindBook(BookId(id)));
    if (books.empty())
        books.push_back(FindDefaultTopicalBook(library));
    // Null entries are dropped last, whichever lookup they came from, because the constructor
    // reads the id and name of each book.
    std::erase(books, nullptr);
    return books;
}

void CLMSimplSubjScriptureSearchDlg::Restore(const CLMSearchParams& request)
{
    SearchForm::Restore(request);
    // Only the first book counts, as the form holds just one. If the request has none, or one that
    // isn't listed, the present choice stays.
    const int book = request.books.empty() ? -1 : m_book->findData(std::int32_t(request.books.front()));
    if (book >= 0)
        m_book->setCurrentIndex(book);
}

void CLMSimplSubjScriptureSearchDlg::FillIn(CLMSearchParams& request) const
{
    // This replaces the whole request, so it must come before the base class adds what the form
    // holds.
    request = CLMSearchParams(wholeBible);
    request.origin = SearchOrigin::SubjectDialog;
    request.kind = SearchKind::Subject;
    SearchForm::FillIn(request);
}

void CLMSimplSubjScriptureSearchDlg::accept()
{
    FillIn(m_request);
    // Set after FillIn(), which would wipe out books and Bible along with the rest.
    m_request.books = {BookId(m_book->currentData().toInt())};
    m_request.bibles = GetDefaultBible();
    if (!RefuseRequest())
        AcceptRequest();
}

CLMSimplSubjScriptureSearchInFoundDlg::CLMSimplSubjScriptureSearchInFoundDlg(QWidget* parent,
                                                                             const SearchServices& services,
                                                                             std::int32_t request)
    : CLMSimplSubjScriptureSearchDlg(parent, services, tr("Subject Scripture Search in Search Results"), request)
{
}
