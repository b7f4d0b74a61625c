#include "views/Passages.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ProgressWnd.h"
#include "kit/TaskDialog.h"
#include "library/Library.h"
#include "markup/PageFrames.h"
#include "shell/MainWindow.h"
#include "views/MapiMail.h"
#include "web/OfflineDocument.h"

#include <QElapsedTimer>

using LM::CLMGlobalObjects;

namespace
{

/// Most work is done before a window could be read.
class LateProgress : public ILMProgressHandler
{
public:
    LateProgress() { m_time.start(); }

    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float percentage, const std::string& text) override
    {
        constexpr int moment = 300;
        if (!m_window && m_time.elapsed() < moment)
            return true;
        if (!m_window)
            m_window.emplace(lm::MainWindow::get(), QObject::tr("Reading books"));
        m_isCancelled = !m_window->OnProgress(percentage, text);
        return !m_isCancelled;
    }
    bool isCancelled() const { return m_isCancelled; }

private:
    bool m_isCancelled = false;
    QElapsedTimer m_time;
    std::optional<CProgressWnd> m_window;
};

CLMPassagePages passagePages()
{
    const CLMGlobalObjects& objects = *CLMGlobalObjects::Get();
    return {*objects.m_library, *objects.m_bookCache, *objects.m_bookMap, *objects.m_annotations};
}

std::vector<lm::BookId> collectOpenBibles(LMLibrary::CLibrary& library)
{
    std::vector<lm::BookId> bibles;
    for (const CLMDocBase* document : lm::MainWindow::get()->documents().all()) {
        const std::optional<lm::BookId> id = document->GetBookId();
        const LMLibrary::BookPtr book = id ? library.FindBook(*id) : nullptr;
        const bool isNew = std::find(bibles.begin(), bibles.end(), id) == bibles.end();
        if (book && book->CATEGORY == ebcBibles && isNew)
            bibles.push_back(*id);
    }
    return bibles;
}

std::vector<lm::BookId> collectBooks(PassageSource source)
{
    LMLibrary::CLibrary& library = *CLMGlobalObjects::Get()->m_library;
    std::vector<lm::BookId> books;
    switch (source) {
    case PassageSource::currentBook:
        if (const CLMDocBase* document = lm::MainWindow::get()->documents().active(); document && document->GetBookId())
            books.push_back(*document->GetBookId());
        break;
    case PassageSource::allBibles:
        for (const LMLibrary::BookPtr& bible : library.FindBooksByCategory(ebcBibles))
            books.emplace_back(bible->BOOKID);
        break;
    case PassageSource::allOpenBibles:
        return collectOpenBibles(library);
    case PassageSource::bibleList:
        for (const auto& [id, isChosen] : CLMSettings::Instance()->m_booksettings.m_passagebibles)
            if (isChosen)
                books.emplace_back(id);
        break;
    }
    return books;
}

CLMMemBufPtr buildPassagePage(const std::vector<BCVRange>& passages, CLMPassagePages::Action action,
                              PassageSource source)
{
    CLMMemBufPtr page;
    bool isCancelled = false;
    {
        LateProgress progress;
        page = passagePages().BuildPassagePageForAction(passages, collectBooks(source), action, &progress);
        isCancelled = progress.isCancelled();
    }
    if (!page && !isCancelled)
        ShowMessageTaskDialog(lm::MainWindow::get(), QObject::tr("Choose other verses or another Bible."),
                              QObject::tr("The chosen Bibles don't have these verses"), OkButton,
                              lm::TaskIcon::information);
    return page;
}

bool enqueue(CLMMSHtmlTask::Kind kind, const CLMMemBufPtr& page)
{
    if (page)
        CLMGlobalObjects::Get()->m_htmlQueue->Enqueue(std::make_shared<CLMMSHtmlTask>(kind, page));
    return page != nullptr;
}

} // namespace

bool CopySelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action, PassageSource source)
{
    const CLMMemBufPtr page = buildPassagePage(passages, action, source);
    return action == CLMPassagePages::Action::Print ? lm::printPage(page) : lm::copyPage(page);
}

bool SendSelectedPassages(const std::vector<BCVRange>& passages, CLMPassagePages::Action action, PassageSource source)
{
    return lm::mailPage(buildPassagePage(passages, action, source));
}

bool CopyHtmlToClipboard(const CLMMemBufPtr& html)
{
    const CLMMemBufPtr page = LoadHtmlPageHead();
    page->Append(html);
    page->Append(MakeHtmlPageTail());
    return lm::copyPage(page);
}

CLMMemBufPtr BuildPassageHtml(const BCVRange& passage, lm::BookId book)
{
    return passagePages().BuildPassageHtml(passage, book);
}

CLMMemBufPtr BuildSelectionPassageHtml(const std::string& html, lm::BookId book)
{
    return passagePages().BuildSelectionPassageHtml(html, book);
}

bool lm::copyPage(const CLMMemBufPtr& page)
{
    return enqueue(CLMMSHtmlTask::taskCopy, page);
}

bool lm::printPage(const CLMMemBufPtr& page)
{
    return enqueue(CLMMSHtmlTask::taskPrint, page);
}

bool lm::mailPage(const CLMMemBufPtr& page)
{
    return page && CLMMapiMail(MainWindow::get()).SendHtml(page);
}
