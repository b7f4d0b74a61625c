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

const CLMHtmlView* findPage(const MainWindow& window)
{
    const auto* const document = dynamic_cast<const PageDocument*>(window.documents().active());
    return document ? document->GetPage() : nullptr;
}

QString selection(const MainWindow& window)
{
    const CLMHtmlView* const page = findPage(window);
    return page ? page->GetHitInfo().m_selectedText.trimmed() : QString();
}

void defineSelection(MainWindow& window)
{
    const QString word = findPage(window)->GetHitInfo().GetDictionaryForm(selection(window));
    window.ShowQuickDefine(QCursor::pos(), MakeQuickDefineUrl(word.toStdString()));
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
    window.commands().add(defineSelectionCommand, icon("define"), MainWindow::tr("Quick Define"),
                          {[&window] { defineSelection(window); }, [&window] { return !selection(window).isEmpty(); }});
    enterWebLookups(window);
}

} // namespace lm
