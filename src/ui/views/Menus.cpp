/*
 * Builds the menus and tool bars of documents from the main window's shared commands. Menus take
 * the shared actions themselves, or make items with captions of their own that pass the click on
 * and follow the action's state. Look-ups on the web get a function for the term, which asks the
 * page only when a provider is chosen. Tool bars have separate buttons, because theirs must act on
 * their own document, which is made the active one before the command runs.
 */
#include "views/Menus.h"

#include "books/ContentFormat.h"
#include "libraryui/WebProviders.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "userdata/HighlightColors.h"
#include "web/HtmlView.h"

#include <QMenu>
#include <QPointer>
#include <QToolBar>
#include <QUrl>

namespace lm
{

namespace
{

Commands& allCommands()
{
    return MainWindow::get()->commands();
}

QString word(const CLMHtmlHitInfo& hit)
{
    return hit.m_word;
}

QString selection(const CLMHtmlHitInfo& hit)
{
    return hit.m_selectedText;
}

QString selectionOrWord(const CLMHtmlHitInfo& hit)
{
    return hit.m_selectedText.isEmpty() ? hit.m_word : hit.m_selectedText;
}

/// What the page has of it by the time something is chosen.
LookupTerm termOf(const CLMHtmlView& page, QString (*getTerm)(const CLMHtmlHitInfo&))
{
    // The page may be closed while the menu is still there; the guarded pointer then yields an
    // empty term.
    return [page = QPointer(&page), getTerm] { return page ? getTerm(page->GetHitInfo()) : QString(); };
}

/// The command's name, with the word that it is for.
QString wordCaption(const CLMHtmlView& page, int command)
{
    const QString name = allCommands().action(command)->text();
    const QString term = page.GetHitInfo().m_word;
    // A command named Define over the word grace reads Define "grace"; with no word under the
    // pointer the name stands alone.
    return term.isEmpty() ? name : QStringLiteral("%1 \"%2\"").arg(name, term);
}

// The submenu is returned so that callers can add to it, as addDisplayMenus() does for the
// layouts.
QMenu* addOptions(QMenu& menu, const QString& title, const CContentOptions& options)
{
    QMenu* const choices = menu.addMenu(title);
    for (const CContentOptions::Entry& entry : options.GetOptions())
        choices->addAction(allCommands().action(entry.number));
    return choices;
}

} // namespace

void addCommands(QMenu& menu, CommandList commands)
{
    for (const int command : commands) {
        // Both 0 and a number without an action become a separator. An action with an empty text
        // is one that nothing has entered, and is left out.
        QAction* const action = command ? allCommands().action(command) : nullptr;
        if (!action)
            menu.addSeparator();
        else if (!action->text().isEmpty())
            menu.addAction(action);
    }
}

// Unlike addCommands() this knows no separators: each number must have an action, since it is used
// without a check, so 0 doesn't belong in the list.
void addWordCommands(QMenu& menu, const CLMHtmlView& page, CommandList commands)
{
    for (const int command : commands) {
        const QAction* const action = allCommands().action(command);
        if (action->text().isEmpty())
            continue;
        const QString text = wordCaption(page, command);
        if (command == webDefineCommand) {
            QMenu* const providers = menu.addMenu(action->icon(), text);
            BuildQuickDefineMenu(*providers, termOf(page, word));
            // The menu may already have been disabled while it was built, for want of providers,
            // and a word under the pointer must not enable it again.
            providers->setEnabled(providers->isEnabled() && !page.GetHitInfo().m_word.isEmpty());
            continue;
        }
        // The caption names the word, so the item can't be the shared action itself, whose text
        // other menus show as well.
        QAction* const item = menu.addAction(action->icon(), text);
        QObject::connect(item, &QAction::triggered, action, &QAction::trigger);
        // Its rule is asked again while the menu opens.
        const auto update = [item, action] { item->setEnabled(action->isEnabled()); };
        // The item is the receiver, so the connection ends with it and the shared action never
        // updates an item that is gone.
        QObject::connect(action, &QAction::changed, item, update);
        update();
    }
}

void addWordSearches(QMenu& menu, const CLMHtmlView& page)
{
    addWordCommands(menu, page, {searchForCommand});
    QMenu* const ranges = menu.addMenu(QObject::tr("Search in"));
    addCommands(*ranges, {searchOldTestamentCommand, searchNewTestamentCommand, searchBibleCommand});
    // If none of the three commands has been entered, the submenu is empty and its entry is
    // hidden.
    ranges->menuAction()->setVisible(!ranges->isEmpty());
    ranges->setEnabled(!page.GetHitInfo().m_word.isEmpty());
}

void addDisplayMenus(QMenu& menu, unsigned which)
{
    const CLMContentFormat format;
    // The values are bits: 1 gives the font menus, 2 the layouts and 3 both.
    if (which & fontMenus) {
        addOptions(menu, QObject::tr("Font Type"), format.GetFontFaceOptions());
        addOptions(menu, QObject::tr("Font Size"), format.GetFontSizeOptions());
    }
    if (which & layoutMenu)
        addCommands(*addOptions(menu, QObject::tr("Bible View"), format.GetLayoutOptions()),
                    {0, strongsNumbersCommand});
}

QMenu* addColourMenu(QMenu& menu)
{
    QMenu* const colours = menu.addMenu(QObject::tr("Highlight Color"));
    for (const HighlightColor& color : highlightColors())
        colours->addAction(allCommands().action(color.command));
    return colours;
}

void addWebSearchMenu(QMenu& menu, const CLMHtmlView& page)
{
    QMenu* const providers = menu.addMenu(QObject::tr("Search In Internet"));
    BuildWebSearchMenu(*providers, termOf(page, selectionOrWord));
    // What is selected goes before the word, and the menu is enabled only if one of them is there.
    providers->setEnabled(providers->isEnabled() && !selectionOrWord(page.GetHitInfo()).isEmpty());
}

void addTasks(QMenu& menu, const QString& title, CommandList commands)
{
    addCommands(*menu.addMenu(title), commands);
}

void addPageTasks(QMenu& menu, const CLMHtmlView& page, bool isBible)
{
    addTasks(menu, QObject::tr("Search Tasks"), {112, 32849, 0, 726});
    QMenu* const online = menu.addMenu(QObject::tr("Online Tasks"));
    // On its way to the tasks the pointer has left the word.
    BuildQuickDefineMenu(*online->addMenu(QObject::tr("Web Define")), termOf(page, selection));
    BuildWebSearchMenu(*online->addMenu(QObject::tr("Web Search")), termOf(page, selection));
    // Only Bibles get the task for number 32813 and the sending of a passage.
    if (isBible)
        addTasks(menu, QObject::tr("Media Tasks"), {725, 0, 32813, 0, sendDocumentCommand, sendPassageCommand});
    else
        addTasks(menu, QObject::tr("Media Tasks"), {725, 0, sendDocumentCommand});
}

void fillToolBar(QToolBar& bar, CLMDocBase& document, CommandList commands)
{
    Commands& all = allCommands();
    for (const int id : commands) {
        if (!id) {
            bar.addSeparator();
            continue;
        }
        const QAction* const shared = all.action(id);
        QAction* const action = bar.addAction(shared->icon(), shared->text());
        action->setToolTip(shared->toolTip());
        // The update below keeps a reference to this entry, so the document must have a command
        // for each number, and the entry must stay in place as long as the button lives.
        const Command& command = document.GetCommands().at(id);
        // Activating comes first, because the command runs through the shared list and would
        // otherwise reach whichever document was active before.
        QObject::connect(action, &QAction::triggered, &document, [&document, &all, id] {
            MainWindow::get()->documents().activate(&document);
            all.run(id);
        });
        // A command without a rule counts as enabled, and one without isChecked gets a plain
        // button that can't be checked.
        const auto update = [action, &command] {
            action->setEnabled(!command.isEnabled || command.isEnabled());
            action->setCheckable(bool(command.isChecked));
            action->setChecked(command.isChecked && command.isChecked());
        };
        QObject::connect(&all, &Commands::updated, action, update);
        update();
    }
}

bool isOutsideAddress(const QString& address)
{
    const QString scheme = QUrl(address).scheme();
    return scheme == u"http" || scheme == u"https" || scheme == u"ftp" || scheme == u"mailto";
}

} // namespace lm
