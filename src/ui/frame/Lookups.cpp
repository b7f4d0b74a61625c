#include "frame/Lookups.h"

#include "books/sounds/Pronunciation.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "frame/FrameCommands.h"
#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "web/HtmlView.h"

#include <QFileInfo>
#include <QUrl>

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

void addWebServices(MainWindow& window, int firstCommand,
                    const std::vector<CLMInternetSettings::CLMDictionary>& services)
{
    int command = firstCommand;
    for (const CLMInternetSettings::CLMDictionary& service : services) {
        const auto lookUp = [&window, pattern = service.urlpattern] {
            const QByteArray term = QUrl::toPercentEncoding(selection(window));
            ShellOpen(QString::fromUtf8(QByteArray::fromStdString(pattern).replace("%term%", term)));
        };
        window.commands()
            .add(command++, service.title, {lookUp, [&window] { return !selection(window).isEmpty(); }})
            ->setIcon(icon(QStringLiteral("globe")));
    }
}

} // namespace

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
    const CLMInternetSettings& chosen = CLMSettings::Instance()->m_webdefine;
    addWebServices(window, firstWebDefineCommand, chosen.m_dictionaries);
    addWebServices(window, firstWebSearchCommand, chosen.m_searchengines);
}

} // namespace lm
