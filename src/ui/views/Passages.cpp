/*
 * Turns a choice of Bibles into their ids, has one page built of the passages from them, and hands
 * that page on to be copied, printed or mailed. BuildSelectedPassages does the collecting and
 * building and tells the user what is missing; copying and sending both begin with it and pass its
 * result on. A null page is thus an ordinary result, which the functions at the end take and
 * answer with false. The services are looked up on each call, so nothing is kept here in between.
 */
#include "views/Passages.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ProgressWnd.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "locations/ReferenceFormatter.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/MapiMail.h"
#include "web/OfflineDocument.h"

using LM::CLMGlobalObjects;

namespace
{

CLMPassagePages passagePages()
{
    const CLMGlobalObjects& objects = LM::services();
    return {*objects.m_library, *objects.m_bookCache, *objects.m_bookMap, *objects.m_annotations};
}

// Asks the open documents for their books and keeps the Bibles, in the order of the documents. One
// that is open twice counts once: ids 5, 7 and 5 give 5 and 7.
std::vector<lm::BookId> collectOpenBibles(LMLibrary::CLibrary& library)
{
    std::vector<lm::BookId> bibles;
    for (const CLMDocBase* document : lm::MainWindow::get()->documents().all()) {
        const std::optional<lm::BookId> id = document->GetBookId();
        const LMLibrary::BookPtr book = id ? library.FindBook(*id) : nullptr;
        // Without an id this is true, as an empty optional equals nothing in the list. The book is
        // null then, so the id isn't read below.
        const bool isNew = std::find(bibles.begin(), bibles.end(), id) == bibles.end();
        if (book && book->CATEGORY == ebcBibles && isNew)
            bibles.push_back(*id);
    }
    return bibles;
}

// The list may be empty, such as when no Bible is open or ticked, and goes to the page builder
// like any other.
std::vector<lm::BookId> collectBooks(PassageSource source)
{
    LMLibrary::CLibrary& library = *LM::services().m_library;
    std::vector<lm::BookId> books;
    switch (source) {
    case PassageSource::currentBook:
        if (const LMLibrary::BookPtr book = lm::findPassageBook())
            books.emplace_back(book->BOOKID);
        break;
    case PassageSource::allBibles:
        for (const LMLibrary::BookPtr& bible : library.FindBooksByCategory(ebcBibles))
            books.emplace_back(bible->BOOKID);
        break;
    case PassageSource::allOpenBibles:
        return collectOpenBibles(library);
    case PassageSource::bibleList:
        // An entry may stay in the settings with its flag off, so being listed isn't enough.
        for (const auto& [id, isChosen] : CLMSettings::Instance()->m_booksettings.m_passagebibles)
            if (isChosen)
                books.emplace_back(id);
        break;
    }
    return books;
}

} // namespace

// Of the document in front only a commentary counts. Anything else, even a Bible, leads to the
// reader's Bible, and to the default one if there is none.
LMLibrary::BookPtr lm::findPassageBook()
{
    LMLibrary::CLibrary& library = *LM::services().m_library;
    const CLMDocBase* const document = GetActiveDocument();
    const std::optional<BookId> id = document ? document->GetBookId() : std::nullopt;
    if (const LMLibrary::BookPtr book = id ? library.FindBook(*id) : nullptr; book && book->CATEGORY == ebcCommentaries)
        return book;
    const LMLibrary::BookPtr bible = FindReadersBible();
    return bible ? bible : FindDefaultBible(library);
}

CLMMemBufPtr BuildSelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action,
                                   PassageSource source)
{
    CLMMemBufPtr page;
    std::vector<BCVRange> missing;
    // Outlives the block below, which destroys the progress before a message can open.
    bool isCancelled = false;
    {
        lm::LateProgress progress(lm::MainWindow::get(), QObject::tr("Reading books"));
        page = passagePages().BuildPassagePageForAction(passages, collectBooks(source), action, &progress, &missing);
        isCancelled = progress.isCancelled();
    }
    // Whoever cancelled isn't told that the Bibles lack the verses.
    if (!page && !isCancelled)
        ShowMessageTaskDialog(lm::MainWindow::get(), QObject::tr("Choose other verses or another Bible."),
                              QObject::tr("The chosen Bibles don't have these verses"), OkButton,
                              lm::TaskIcon::information);
    // Of three passages with one missing, the page is still returned, and the message names that
    // one.
    if (page && !missing.empty()) {
        QStringList names;
        for (const BCVRange& passage : missing)
            names += QString::fromStdString(FormatBCVRange(*LM::services().m_bookMap, passage));
        ShowMessageTaskDialog(lm::MainWindow::get(), QObject::tr("You get the other passages without it."),
                              QObject::tr("The chosen Bibles don't have %1").arg(names.join("; ")), OkButton,
                              lm::TaskIcon::information);
    }
    return page;
}

// Any action but Print ends in a copy.
bool CopySelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action, PassageSource source)
{
    const CLMMemBufPtr page = BuildSelectedPassages(passages, action, source);
    return action == CLMPassagePages::Action::Print ? lm::printPage(page) : lm::copyPage(page);
}

bool SendSelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action, PassageSource source)
{
    return lm::mailPage(BuildSelectedPassages(passages, action, source));
}

CLMMemBufPtr BuildPassageHtml(const BCVRange& passage, lm::BookId book)
{
    return passagePages().BuildPassageHtml(passage, book);
}

CLMMemBufPtr BuildSelectionPassageHtml(const std::string& html, lm::BookId book, const std::string& place)
{
    return passagePages().BuildSelectionPassageHtml(html, book, place);
}

bool lm::copyPage(const CLMMemBufPtr& page)
{
    if (!page)
        return false;
    // Shared with the queue, because the state is read here after the wait.
    const auto task = std::make_shared<CLMMSHtmlTask>(CLMMSHtmlTask::taskCopy, page);
    CLMMSHtmlQueue& queue = *LM::services().m_htmlQueue;
    queue.Enqueue(task);
    LateProgress progress(MainWindow::get(), QObject::tr("Copying"));
    queue.Wait(*task, progress, QObject::tr("Making the text ready for other programs"));
    // Only a finished task is announced; the result just tells that there was a page.
    if (task->m_state == CLMMSHtmlTask::done)
        lm::say(QObject::tr("copied"));
    return true;
}

// The task is queued and not waited for, so true doesn't mean that it has been printed.
bool lm::printPage(const CLMMemBufPtr& page)
{
    if (page)
        LM::services().m_htmlQueue->Enqueue(std::make_shared<CLMMSHtmlTask>(CLMMSHtmlTask::taskPrint, page));
    return page != nullptr;
}

// The page is checked first, so that no mail is begun without one.
bool lm::mailPage(const CLMMemBufPtr& page)
{
    return page && CLMMapiMail(MainWindow::get()).SendHtml(page);
}
