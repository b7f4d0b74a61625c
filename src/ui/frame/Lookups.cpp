#include "frame/Lookups.h"

#include "kit/Icons.h"
#include "libraryui/SpokenWords.h"
#include "libraryui/WebProviders.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "web/HtmlView.h"

namespace lm
{

namespace
{

QString selection(const MainWindow& window)
{
    const auto* const page = FindDocView<CLMHtmlView>(window.documents().active());
    return page ? page->GetHitInfo().m_selectedText.trimmed() : QString();
}

void defineSelection(MainWindow& window)
{
    const auto* const page = FindDocView<CLMHtmlView>(window.documents().active());
    const QString word = page->GetHitInfo().GetDictionaryForm(selection(window));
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
