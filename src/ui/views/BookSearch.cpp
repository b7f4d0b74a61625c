/*
 * Takes a search from the reader's words to a window of results. SearchWord fills a request for
 * SearchBooks, which turns away one without books, has PrepareSearch read it by the verse
 * numbering of a Bible, and then either shows the text of ExplainSearchError or runs the query.
 * The functions at the end gather book ids that a request can carry. Library, book map and query
 * come from the global services.
 */
#include "views/BookSearch.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "views/PageDocument.h"

namespace lm
{

namespace
{

QString adviceFor(SearchError error)
{
    switch (error) {
    case SearchError::InvalidWord:
        return MainWindow::tr("Words have letters and digits; * and ? stand for any. A phrase has no operators. "
                              "Topics can't be searched for Greek or Hebrew words.");
    case SearchError::BracketOrder:
        return MainWindow::tr("Each opening bracket needs a closing one: (faith OR hope) AND love");
    case SearchError::WordOrder:
        return MainWindow::tr("AND, OR, NOT and XOR stand between two words: faith NOT works");
    case SearchError::ReferenceRange:
        return MainWindow::tr("Write passages like this: John 3:16-18; Romans 8");
    case SearchError::EmptyQuery:
        return MainWindow::tr("Type what to look for.");
    case SearchError::None:
        break;
    }
    return {};
}

} // namespace

QString ExplainSearchError(SearchError error, const CLMSearchParams& request)
{
    const CLMBookMap& map = *LM::services().m_bookMap;
    // The references come before the scope, and the first list with a passage that the map lacks
    // is named. Errors other than ReferenceRange get the general advice, even if passages are
    // missing.
    for (const std::vector<BCVRange>& passages : {request.GetReferences(), request.GetScope()})
        if (const auto missing = findMissing(passages, map); error == SearchError::ReferenceRange && !missing.empty())
            return MainWindow::tr("There is no %1.").arg(QString::fromStdString(FormatBCVRanges(map, missing)));
    // Without what the text says about the help.
    return GetSearchErrorText(error).section(u'\n', 0, 0) + u' ' + adviceFor(error);
}

SearchError PrepareSearch(CLMSearchParams& request)
{
    const LM::CLMGlobalObjects& services = LM::services();
    // A request that carries its numbering keeps it, even if the reader is at another Bible by
    // now.
    if (const std::string numbering = request.numbering; !numbering.empty()) // it was asked before
        return request.Prepare(*services.m_bookMap, numbering);
    std::string numbering = GetReadersNumbering();
    std::vector<std::string> searched;
    for (const BookId id : request.books)
        if (const LMLibrary::BookPtr book = services.m_library->FindBook(id);
            book && book->CATEGORY == ebcBibles && !book->TRANSLATION.isEmpty())
            searched.push_back(book->TRANSLATION.toStdString());
    // With A and B searched and the reader at C, A counts; with the reader at B, B stays. If no
    // Bible with a TRANSLATION was found, the reader's numbering is used.
    if (!searched.empty() && !std::ranges::count(searched, numbering))
        numbering = searched.front();
    return request.Prepare(*services.m_bookMap, numbering);
}

bool SearchBooks(CLMSearchParams request, const QString& query)
{
    const LM::CLMGlobalObjects& services = LM::services();
    if (request.books.empty()) {
        ShowMessageTaskDialog(MainWindow::get(),
                              MainWindow::tr("Add a Bible to your library, or search in a window that shows a book."),
                              MainWindow::tr("There is no book to search in"), OkButton, TaskIcon::information);
        return false;
    }
    // The query is used only here, so the request must take it in before it is prepared.
    request.AdjustDiacritics(query);
    if (const SearchError error = PrepareSearch(request); error != SearchError::None) {
        ShowAppTaskDialogWithContent(MainWindow::get(), QStringLiteral("InvalidSearchString"),
                                     ExplainSearchError(error, request));
        return false;
    }
    return services.m_query->RunSearch(request) != nullptr;
}

// The request is built from the range alone; the word travels beside it as the query.
void SearchWord(const QString& word, std::vector<BookId> books, const QString& range)
{
    CLMSearchParams request(range);
    request.kind = SearchKind::Phrase;
    request.books = std::move(books);
    request.origin = SearchOrigin::ReadingView;
    SearchBooks(std::move(request), word);
}

std::vector<BookId> GetDefaultBible()
{
    const LMLibrary::BookPtr bible = FindDefaultBible(*LM::services().m_library);
    return bible ? std::vector{bible->BOOKID} : std::vector<BookId>();
}

std::vector<BookId> GetActiveBooks()
{
    // Null without an active window as well as for one that is no PageDocument.
    const auto* const document = dynamic_cast<const PageDocument*>(GetActiveDocument());
    return document ? document->GetSearchedBooks() : GetDefaultBible();
}

std::vector<BookId> GetOpenBooks()
{
    std::vector<BookId> books;
    // A book open in two windows is listed twice. GetBookId is asked first because CLMBookDoc
    // dereferences it in GetSearchedBooks.
    for (const CLMDocBase* const document : MainWindow::get()->documents().all())
        if (const auto* const page = dynamic_cast<const PageDocument*>(document); page && page->GetBookId())
            std::ranges::copy(page->GetSearchedBooks(), std::back_inserter(books));
    return books;
}

} // namespace lm
