/*
 * Offers the reader's web dictionaries and search engines as commands and menus, and opens the
 * chosen one with the current term. A provider is known by its command number: the first number of
 * its kind plus its place in the list. EnterWebProviders and the menu builders hand these numbers
 * out, and lookUp turns one back into a provider and its address. The lists are read from the
 * settings at each use, so after a change EnterWebProviders must run again to renew the captions.
 */
#include "libraryui/WebProviders.h"

#include "core/Settings.h"
#include "libraryui/SiteIcons.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"

#include <QMenu>
#include <QUrl>

namespace
{

using Provider = CLMInternetSettings::CLMDictionary;

/// One of the two lists, as the preferences have it by now.
struct Kind {
    int firstCommand;
    std::vector<Provider> CLMInternetSettings::*list;
    const char* prompt;

    const std::vector<Provider>& providers() const { return CLMSettings::Instance()->m_webdefine.*list; }
};
// Menu entries and commands keep references to these two, so they must outlive them all.
const Kind definitions{firstWebDefineCommand, &CLMInternetSettings::m_dictionaries, QT_TR_NOOP("Quick Define in %1")};
const Kind searches{firstWebSearchCommand, &CLMInternetSettings::m_searchengines, QT_TR_NOOP("Search in %1")};

void lookUp(const Kind& kind, const QString& term, int command)
{
    const int number = command - kind.firstCommand;
    // A command entered for a longer list can outlast its provider, hence the test of the upper
    // end.
    if (term.isEmpty() || number < 0 || number >= int(kind.providers().size()))
        return;
    QByteArray url = QByteArray::fromStdString(kind.providers()[number].urlpattern);
    // The encoding keeps signs in the term from acting as part of the address: "a b&c" becomes
    // "a%20b%26c".
    url.replace("%term%", QUrl::toPercentEncoding(term));
    OpenWebPage(QString::fromUtf8(url));
    lm::MainWindow* const window = lm::MainWindow::get();
    const std::string address = url.toStdString();
    FetchFavicon(address, window,
                 [=] { window->commands().action(command)->setIcon(LoadFaviconIcon(GetUrlHostName(address))); });
}

/// "&" in a caption would underline the next letter.
QString captionOf(const Provider& provider)
{
    return QString(provider.title).replace(u'&', QStringLiteral("&&"));
}

void buildMenu(QMenu& menu, const Kind& kind, const LookupTerm& term)
{
    int command = kind.firstCommand;
    for (const Provider& provider : kind.providers()) {
        QAction* const item = menu.addAction(LoadFaviconIcon(GetUrlHostName(provider.urlpattern)), captionOf(provider),
                                             [&kind, term, command] { lookUp(kind, term(), command); });
        ++command;
        // In the task pane the entries stay while the reader selects something.
        const auto update = [item, term] { item->setEnabled(!term().isEmpty()); };
        // With the item as context, the connection ends when the item is deleted.
        QObject::connect(&lm::MainWindow::get()->commands(), &lm::Commands::updated, item, update);
        update();
    }
    menu.setEnabled(!kind.providers().empty());
}

bool enter(lm::Commands& commands, const Kind& kind, const LookupTerm& term)
{
    bool isChanged = false;
    int command = kind.firstCommand;
    for (const Provider& provider : kind.providers()) {
        // The old caption has to be compared before the action is entered anew.
        isChanged |= commands.action(command)->text() != captionOf(provider);
        QAction* const action = commands.add(
            command, LoadFaviconIcon(GetUrlHostName(provider.urlpattern)), captionOf(provider),
            {[&kind, term, command] { lookUp(kind, term(), command); }, [term] { return !term().isEmpty(); }});
        action->setStatusTip(QObject::tr(kind.prompt).arg(provider.title));
        ++command;
    }
    // Those that the reader has taken out.
    for (; !commands.action(command)->text().isEmpty(); ++command) {
        // With five entered before and three now, this clears the fourth and fifth; the sixth has
        // no text and ends the loop.
        commands.action(command)->setText({});
        isChanged = true;
    }
    return isChanged;
}

} // namespace

QStringList GetQuickDefineTitles()
{
    QStringList titles;
    for (const Provider& provider : definitions.providers())
        titles += provider.title;
    return titles;
}

void QuickDefineTerm(const QString& term, int command)
{
    lookUp(definitions, term, command);
}

void WebSearchTerm(const QString& term, int command)
{
    lookUp(searches, term, command);
}

void BuildQuickDefineMenu(QMenu& menu, const LookupTerm& term)
{
    buildMenu(menu, definitions, term);
}

void BuildWebSearchMenu(QMenu& menu, const LookupTerm& term)
{
    buildMenu(menu, searches, term);
}

bool EnterWebProviders(lm::MainWindow& window, const LookupTerm& term)
{
    // Kept in a variable so that both lists are entered; joining the two calls directly with ||
    // would skip the second after a change in the first.
    const bool areDefinitionsNew = enter(window.commands(), definitions, term);
    return enter(window.commands(), searches, term) || areDefinitionsNew;
}
