/*
 * Ties hearing, defining and looking up selected words to the active page. The lambdas entered
 * here ask the window for its page and selection when they are called, so a change of document
 * needs no new registration. They hold the window by reference, and it must outlive them.
 */
#include "frame/Lookups.h"

#include "kit/Icons.h"
#include "libraryui/SpokenWords.h"
#include "libraryui/WebProviders.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "views/PageDocument.h"

namespace lm
{

namespace
{

CLMHtmlView* findPage(const MainWindow& window)
{
    // Null both when no document is active and when the active one has no page.
    const auto* const document = dynamic_cast<const PageDocument*>(window.documents().active());
    return document ? document->GetPage() : nullptr;
}

QString selection(const MainWindow& window)
{
    const CLMHtmlView* const page = findPage(window);
    return page ? page->GetHitInfo().m_selectedText.trimmed() : QString();
}

/// The engine knows it before the page tells what is selected: for keys that follow at once.
bool hasSelection(const MainWindow& window)
{
    const CLMHtmlView* const page = findPage(window);
    return page && (page->hasSelection() || !selection(window).isEmpty());
}

void defineSelection(MainWindow& window)
{
    // Needs a page: hasSelection(), this command's condition, is false without one.
    CLMHtmlView* const page = findPage(window);
    // The hit is read in here, not before, since its text may come later than the engine's
    // selection.
    page->AfterKeys([&window, page] {
        const CLMHtmlHitInfo& hit = page->GetHitInfo();
        const QString word = hit.GetDictionaryForm(hit.m_selectedText.trimmed());
        if (!word.isEmpty())
            window.ShowQuickDefine(QCursor::pos(), MakeQuickDefineUrl(word.toStdString()));
    });
}

} // namespace

bool enterWebLookups(MainWindow& window)
{
    return EnterWebProviders(window, [&window] { return selection(window); });
}

void addLookups(MainWindow& window)
{
    window.commands().add(
        pronounceSelectionCommand, icon("pronounce"), MainWindow::tr("Pronounce Selection"),
        {[&window] { Pronounce(selection(window)); }, [&window] { return CanPronounce(selection(window)); }});
    // Unlike pronouncing, this doesn't wait for the selected text itself.
    window.commands().add(defineSelectionCommand, icon("define"), MainWindow::tr("Quick Define"),
                          {[&window] { defineSelection(window); }, [&window] { return hasSelection(window); }});
    enterWebLookups(window);
}

} // namespace lm
