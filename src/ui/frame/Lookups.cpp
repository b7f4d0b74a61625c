#include "frame/Lookups.h"

#include "books/sounds/Pronunciation.h"
#include "core/GlobalObjects.h"
#include "frame/FrameCommands.h"
#include "kit/Icons.h"
#include "libraryui/WebProviders.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "web/HtmlView.h"

#include <QFileInfo>

namespace lm
{

namespace
{

QString selection(const MainWindow& window)
{
    const auto* const page = FindDocView<CLMHtmlView>(window.documents().active());
    return page ? page->GetHitInfo().m_selectedText.trimmed() : QString();
}

CLMMemBufPtr recording(const MainWindow& window)
{
    const QString word = selection(window);
    CLMPronunciationDatabase* const words = LM::CLMGlobalObjects::Get()->m_pronunciations.get();
    return words && !word.isEmpty() ? words->GetWave(word.toStdString()) : nullptr;
}

} // namespace

bool enterWebLookups(MainWindow& window)
{
    return EnterWebProviders(window, [&window] { return selection(window); });
}

void addLookups(MainWindow& window)
{
    // Recordings come with some installations only.
    if (QFileInfo::exists(LM::CLMGlobalObjects::Get()->m_paths.GetPronunciationFile()))
        window.commands().add(
            pronounceSelectionCommand, icon("pronounce"), MainWindow::tr("Pronounce Selection"),
            {[&window] { PlayPronunciation(recording(window)); }, [&window] { return recording(window) != nullptr; }});
    window.commands().add(
        defineSelectionCommand, icon("define"), MainWindow::tr("Quick Define"),
        {[&window] { window.ShowQuickDefine(QCursor::pos(), MakeQuickDefineUrl(selection(window).toStdString())); },
         [&window] { return !selection(window).isEmpty(); }});
    enterWebLookups(window);
}

} // namespace lm
