/*
 * Turns the dictionaries and search engines of the settings into commands. These are numbered in
 * the order of their lists, so the third dictionary gets 10002. The selection is read when a
 * command is run or its state is asked for, not when it is entered.
 */
#include "frame/WebLookups.h"

#include "core/Settings.h"
#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "shell/MainWindow.h"
#include "web/HtmlView.h"

#include <QUrl>

namespace lm
{

namespace
{

QString selection(const MainWindow& window)
{
    // Without a page in the active window the text is empty, which disables the commands.
    const auto* const page = FindDocView<CLMHtmlView>(window.documents().active());
    return page ? page->GetHitInfo().m_selectedText.trimmed() : QString();
}

void add(MainWindow& window, int firstCommand, const std::vector<CLMInternetSettings::CLMDictionary>& services)
{
    int command = firstCommand;
    for (const CLMInternetSettings::CLMDictionary& service : services) {
        // The pattern is copied, for the command outlives the loop and perhaps the list in the
        // settings. The window is held by reference and has to outlive its commands.
        const auto lookUp = [&window, pattern = service.urlpattern] {
            // "light & life" becomes "light%20%26%20life", so that the ampersand can't begin
            // another parameter of the address.
            const QByteArray term = QUrl::toPercentEncoding(selection(window));
            ShellOpen(QString::fromUtf8(QByteArray::fromStdString(pattern).replace("%term%", term)));
        };
        window.commands()
            .add(command++, service.title, {lookUp, [&window] { return !selection(window).isEmpty(); }})
            ->setIcon(icon(QStringLiteral("globe")));
    }
}

} // namespace

void addWebLookups(MainWindow& window)
{
    const CLMInternetSettings& chosen = CLMSettings::Instance()->m_webdefine;
    add(window, firstWebDefineCommand, chosen.m_dictionaries);
    add(window, firstWebSearchCommand, chosen.m_searchengines);
}

} // namespace lm
