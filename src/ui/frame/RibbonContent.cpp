/*
 * Builds the ribbon, its File menu and the dialog that customizes both keys and quick access, all
 * from tables of command numbers. makeRibbon enters the commands of the find box, then addTabs
 * makes a page for each tab in the tables, and PageBuilder fills a page when it is seen. A command
 * whose action has no text counts as absent, and the menus and pages are made without it. So a
 * command has to be in the table of commands before the part that lists it is built. Context tabs
 * come and go whenever Commands::updated is emitted.
 */
#include "frame/RibbonContent.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "frame/CustomizeDialog.h"
#include "frame/DisplayGalleries.h"
#include "frame/QuickFindBox.h"
#include "kit/DoubleClicks.h"
#include "kit/Icons.h"
#include "kit/MenuSearch.h"
#include "kit/PartNames.h"
#include "kit/Ribbon.h"
#include "kit/Theme.h"
#include "library/Library.h"
#include "libraryui/WebProviders.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "studytools/WorkbookDialogs.h"
#include "userdata/HighlightColors.h"
#include "views/FontControls.h"
#include "views/HtmlEditor.h"
#include "views/UserBookDoc.h"

#include <QMenu>

#include <algorithm>
#include <set>

namespace lm
{

namespace
{

using CommandIds = std::vector<int>; ///< 0 is a separator

// One entry of a group. For a gallery, command is the number of the gallery and not of a command.
// Separators, rows and fonts leave it at 0, which the functions below read as no command.
struct Control {
    enum Kind {
        large,
        small,
        check,
        separator,
        gallery,
        row, ///< what follows stands side by side, without text
        fonts,
    };

    Kind kind;
    int command = 0;
    CommandIds menu = {}; ///< makes a split button
};

// The title is kept untranslated, marked by QT_TR_NOOP, and goes through MainWindow::tr when the
// page is built.
struct Group {
    const char* title;
    std::vector<Control> controls;
    // With 0 the group has no such button.
    int options = 0; ///< the command of the small button beside the title
};

// It is copied into the function that fills its page later, so it owns its groups. The titles are
// string literals, so copying the pointer is enough.
struct Tab {
    const char* title;
    std::vector<Group> groups;
};

/// A tab for one kind of document.
struct ContextTab {
    Tab tab;
    QColor color;
    /// Whether it is at hand; the document may be null.
    bool (*isWanted)(const CLMDocBase* active);
};

/// A button for each service on the web.
std::vector<Control> webLookups(int firstCommand, std::size_t count)
{
    std::vector<Control> controls;
    // The numbers run on from firstCommand: a count of 3 gives firstCommand, firstCommand + 1 and
    // firstCommand + 2. With a count of 0 the group has no controls, and PageBuilder::isThere
    // leaves it out.
    for (std::size_t i = 0; i < count; ++i)
        controls.push_back({Control::small, firstCommand + static_cast<int>(i)});
    return controls;
}

// In the order of highlightColors(). The menu of the highlight button and the small buttons of the
// context tab both come from here, so they offer the same colors.
CommandIds highlightColorCommands()
{
    CommandIds commands;
    for (const HighlightColor& color : highlightColors())
        commands.push_back(color.command);
    return commands;
}

// Made anew at each call, with the web services and colors of that moment. The dialog calls it
// again when it opens, while a page keeps the copy that it got in addTabs. A command may stand in
// several places, such as findBookCommand under Library and under Search.
std::vector<Tab> tabs()
{
    using enum Control::Kind;
    // The sizes of these two lists settle how many lookup buttons the Dictionaries and Search tabs
    // get.
    const CLMInternetSettings& web = CLMSettings::Instance()->m_webdefine;
    return {
        {QT_TR_NOOP("Home"),
         {{QT_TR_NOOP("Navigation"), {{large, backCommand}, {large, forwardCommand}}},
          {QT_TR_NOOP("Copy"),
           {{large,
             copyCommand,
             {copyCommand, 0, enhancedCopyCommand, copyOptionsCommand, 0, copyPassageCommand, 0, selectAllCommand}},
            {large, copyPassageCommand}},
           defaultBooksCommand},
          {QT_TR_NOOP("Print"),
           {{large, printCommand, {printCommand, enhancedPrintCommand, 0, printSetupCommand, 0, printPreviewCommand}},
            {large, printPreviewCommand}}},
          {QT_TR_NOOP("E-Mail"), {{large, sendDocumentCommand}}},
          {QT_TR_NOOP("Media"), {{large, pronounceSelectionCommand}, {large, illustrationCommand}}},
          {QT_TR_NOOP("View format"), {{gallery, fontSizeGallery}, {gallery, fontFaceGallery}}}}},

        {QT_TR_NOOP("Windows"),
         {{QT_TR_NOOP("Study View"),
           {{small, defaultLayoutCommand},
            {small, bibleLayoutCommand},
            {small, commentaryLayoutCommand},
            {small, topicalLayoutCommand},
            {small, genericLayoutCommand},
            {small, hidePanesCommand},
            {separator},
            {large, openStudyViewCommand},
            {large, saveStudyViewCommand}}},
          {QT_TR_NOOP("Information Panes"),
           {{check, libraryBox},
            {check, searchesBox},
            {check, informationBox},
            {check, picturesBox},
            {check, mapsBox},
            {check, commentariesBox},
            {check, tasksBox},
            {check, indexBox},
            {check, topicsBox},
            {check, historyBox}},
           preferencesCommand},
          {QT_TR_NOOP("Windows"),
           {{large, closeAllCommand},
            {large, windowListCommand},
            {large, tileVerticallyCommand},
            {large, tileHorizontallyCommand},
            {large, dockCommand}}}}},

        {QT_TR_NOOP("Library"),
         {{QT_TR_NOOP("Library Manager"),
           {{large, libraryCommand, {libraryCommand, 0, findBookCommand}},
            {large, findBookCommand},
            {large, newUserBookCommand},
            {large, downloadBooksCommand}}},
          {QT_TR_NOOP("Import"), {{large, importBooksCommand}, {large, importSummaryCommand}}},
          {QT_TR_NOOP("Workbooks"), {{large, workbookCommand}}},
          {QT_TR_NOOP("Book Synchronization"), {{large, bookSyncCommand}}}}},

        {QT_TR_NOOP("Bibles"),
         {{QT_TR_NOOP("Side by Side"),
           {{large, parallelWindowCommand, {parallelWindowCommand, 0, parallelSettingsCommand}},
            {large, gospelsCommand}}},
          {QT_TR_NOOP("Daily Reading"), {{large, readingPlanCommand}, {large, dailyReadingCommand}}},
          {QT_TR_NOOP("Bible View Styles"), {{gallery, bibleViewGallery}}}}},

        {QT_TR_NOOP("Dictionaries"),
         {{QT_TR_NOOP("Quick Define"),
           {{large, defineSelectionCommand, {defineSelectionCommand, 0, preferencesCommand}}}},
          {QT_TR_NOOP("Online"), webLookups(firstWebDefineCommand, web.m_dictionaries.size()), preferencesCommand}}},

        {QT_TR_NOOP("Search"),
         {{QT_TR_NOOP("Quick Find"),
           {{large, findInBookCommand},
            {check, wholePhraseCommand},
            {check, caseSensitiveCommand},
            {check, jesusWordsCommand}}},
          {QT_TR_NOOP("Search"),
           {{large, searchBooksCommand},
            {large, greekSearchCommand},
            {large, searchNotesCommand},
            {large, findBookCommand},
            {large, verseFinderCommand},
            {large, savedSearchesCommand},
            {large, saveResultsCommand},
            {large, copyResultsCommand},
            {large, printResultsCommand},
            {large, subjectSearchCommand}}},
          {QT_TR_NOOP("Internet"), webLookups(firstWebSearchCommand, web.m_searchengines.size())}}},

        {QT_TR_NOOP("Annotations"),
         {{QT_TR_NOOP("Annotations"),
           {{large, noteBarCommand, {addNoteCommand, noteBarCommand}},
            {large, addNoteCommand},
            {large, noteLibraryCommand},
            {large, searchNotesCommand},
            {large, backupNotesCommand},
            {large, restoreNotesCommand},
            {large, importNotesCommand}}},
          {QT_TR_NOOP("Bookmarks and Highlights"),
           {{large, bookmarksCommand},
            {large, highlightCommand, highlightColorCommands()},
            {large, deleteHighlightCommand}}}}},
    };
}

// The menu of the highlight button, spread out as one small button for each color.
std::vector<Control> highlightColorButtons()
{
    std::vector<Control> controls;
    for (const int command : highlightColorCommands())
        controls.push_back({Control::small, command});
    return controls;
}

// The tests at the end of each entry are plain function pointers, so they can capture nothing and
// must judge by the document alone.
std::vector<ContextTab> contextTabs()
{
    using enum Control::Kind;
    return {
        {{QT_TR_NOOP("Bookmarks and Highlights"),
          {{QT_TR_NOOP("Bookmarks"),
            {{large, goToListedCommand},
             {large, editListedCommand},
             {large, deleteListedCommand},
             {separator},
             {large, categoriesCommand}}},
           {QT_TR_NOOP("Highlights"), highlightColorButtons()}}},
         "#e0a030",
         [](const CLMDocBase* active) { return active && active->GetDocumentKind() == dtBookmarks; }},
        {{QT_TR_NOOP("Edit"),
          {{QT_TR_NOOP("General"), {{large, saveCommand}, {large, undoCommand}, {large, redoCommand}}},
           {QT_TR_NOOP("Clipboard"),
            {{large, pasteCommand, {pasteCommand, pastePassageCommand}},
             {small, cutCommand},
             {small, copyTextCommand},
             {small, deleteTextCommand}}},
           {QT_TR_NOOP("Font"),
            {{row},
             {fonts},
             {row},
             {small, boldCommand},
             {small, italicCommand},
             {small, underlineCommand},
             {small, strikethroughCommand},
             {small, largerFontCommand},
             {small, smallerFontCommand},
             {row},
             {small, textColorCommand},
             {small, backColorCommand}}},
           {QT_TR_NOOP("Paragraph"),
            {{row},
             {small, alignLeftCommand},
             {small, alignCenterCommand},
             {small, alignRightCommand},
             {row},
             {small, bulletsCommand},
             {small, numberingCommand}}},
           {QT_TR_NOOP("Hyperlink"),
            {{large, linkCommand},
             {large, verseLinkCommand},
             {small, mediaLinkCommand},
             {small, mapLinkCommand},
             {small, unlinkCommand}}}}},
         "#5a8f3c",
         [](const CLMDocBase* active) {
             // The cast gives null for a null document as well as for one of another kind. Marked
             // words are enough to show the tab while the text is only read, because choosing a
             // color then runs editItemCommand first.
             const auto* const own = dynamic_cast<const CLMUserBookDoc*>(active);
             return findActiveEditor(active) || (own && own->HasMarkedWords());
         }},
    };
}

// The order of the File menu. In the dialog this group comes first, so a command that is here and
// on a tab, such as printCommand, is listed under File.
const CommandIds fileCommands{libraryCommand,
                              openFileCommand,
                              0,
                              printCommand,
                              printSetupCommand,
                              printPreviewCommand,
                              0,
                              closeAllCommand,
                              closeCommand,
                              0,
                              preferencesCommand,
                              customizeCommand,
                              0,
                              automaticImportCommand,
                              0,
                              aboutProgramCommand,
                              0,
                              exitCommand};
// The ribbon starts from this list and the dialog gets the same one. It has no 0 in it, which
// matters in customize.
const CommandIds firstQuickAccess{libraryCommand, backCommand, forwardCommand};

/// What is in the table of commands, without separators that separate nothing.
QList<QAction*> actionsOf(MainWindow& window, const CommandIds& commands, QObject* parent)
{
    QList<QAction*> actions;
    // A separator is held back until a command follows that is really there. So none stands first
    // or last, and several in a row become one. From 5, 0, 6, 0, 7 with 6 absent come 5, one
    // separator and 7.
    bool isSeparated = false;
    for (const int id : commands) {
        if (!id) {
            // Before the first command a separator is forgotten.
            isSeparated = !actions.isEmpty();
            continue;
        }
        QAction* const action = window.commands().action(id);
        // The table has to give an action for every number asked for, as there is no test for
        // null. This test comes before the held separator is used up, so an absent command does
        // not spend it.
        if (action->text().isEmpty())
            continue;
        if (std::exchange(isSeparated, false)) {
            // Only separators are made here, and they belong to parent. The other actions are
            // those of the table itself.
            actions += new QAction(parent);
            actions.back()->setSeparator(true);
        }
        actions += action;
    }
    return actions;
}

/// Null where it would offer nothing but the button's own command.
QMenu* makeMenu(MainWindow& window, const CommandIds& commands, int command, QWidget* parent)
{
    // The menu must exist before its actions are gathered, since it becomes the parent of the
    // separators.
    auto* const menu = new QMenu(parent);
    menu->addActions(actionsOf(window, commands, menu));
    const QList<QAction*> actions = menu->actions();
    // An empty list passes no action, so a control without a menu of its own gets null. The paste
    // button, with pasteCommand and pastePassageCommand, gets a menu only if the second is in the
    // table.
    const bool offersMore = std::ranges::any_of(actions, [&](const QAction* action) {
        return !action->isSeparator() && action != window.commands().action(command);
    });
    if (offersMore)
        return menu;
    // This takes the separators along, but not the actions of the commands, which the menu only
    // lists.
    delete menu;
    return nullptr;
}

/// Filled when it opens, with what fits by then.
template <class Fill>
QMenu* makeChangingMenu(QWidget* parent, Fill fill)
{
    auto* const menu = new QMenu(parent);
    // The menu holds nothing until it is opened. With parent as the context, the connection ends
    // when parent is destroyed.
    QObject::connect(menu, &QMenu::aboutToShow, parent, [menu, fill] {
        // QMenu::clear deletes the actions that the menu owns and no other widget shows. So what
        // fill adds should belong to the menu; then old entries do not pile up from one opening to
        // the next.
        menu->clear();
        fill(*menu);
    });
    return menu;
}

// First the documents, then the open workbooks, which are found among the children of the window,
// and at the end the command that closes all.
void listWindows(MainWindow& window, QMenu& menu)
{
    for (CLMDocBase* const document : window.documentsInOrder()) {
        // In the text of a menu a single & marks the key of the entry, so it is doubled: "Q&A" is
        // written as "Q&&A" and shown as "Q&A". As the document is the context of the connection,
        // an entry does nothing once its document is gone.
        QAction* const action =
            menu.addAction(document->GetIcon(), QString(document->GetTitle()).replace(u'&', QStringLiteral("&&")),
                           document, [&window, document] { window.documents().activate(document); });
        if (document == window.documents().active())
            action->setFont(look::strong()); // its icon hides a check mark
        // A document may have no book, and the library may not find the one it names. Then the
        // search in menus has only the title to go by. It gets the title with each & as it is, not
        // doubled.
        const auto id = document->GetBookId();
        const LMLibrary::BookPtr book = id ? LM::services().m_library->FindBook(*id) : nullptr;
        action->setProperty(MenuSearch::names, document->GetTitle() + u' ' + (book ? book->TITLE : QString()));
    }
    for (const auto* const workbook : window.findChildren<CLMWorkbookDialog*>()) {
        const QString title = workbook->windowTitle();
        // The path is copied into the entry, which therefore does not reach for the dialog when it
        // is chosen.
        menu.addAction(icon(QStringLiteral("workbook")), QString(title).replace(u'&', QStringLiteral("&&")), workbook,
                       [&window, path = workbook->GetPath()] { OpenWorkbook(&window, path); })
            ->setProperty(MenuSearch::names, title);
    }
    menu.addSeparator();
    menu.addAction(window.commands().action(closeAllCommand));
}

// The places on offer depend on whether the active document has a dock id. undockAllCommand is in
// both lists. The separators get the menu as parent, so that the next clearing removes them.
void listDockPlaces(MainWindow& window, QMenu& menu)
{
    const CommandIds docked{closeDockedCommand, 0, attachCommand, undockAllCommand};
    const CommandIds inTabs{closeCommand,      0, detachCommand,   0, dockLeftCommand, dockRightCommand, dockTopCommand,
                            dockBottomCommand, 0, undockAllCommand};
    const bool isDocked = window.dockId(window.documents().active());
    menu.addActions(actionsOf(window, isDocked ? docked : inTabs, &menu));
}

/// Puts the commands of a tab on its page.
class PageBuilder
{
public:
    // Holds nothing but a reference to the window, so one can be made for a single call. Functions
    // that run later must not capture this, because the builder is gone by then.
    explicit PageBuilder(MainWindow& window)
        : m_window(window)
    {
    }

    // One control that is there is enough. Rows and separators do not count, so a group with
    // nothing else is left out together with its title.
    bool isThere(const Group& group)
    {
        return std::ranges::any_of(group.controls, [this](const Control& control) { return isThere(control); });
    }

    void fill(RibbonPage& page, const Tab& tab)
    {
        for (const Group& group : tab.groups) {
            if (!isThere(group))
                continue;
            // Without an options command in the table, the group gets null and stays without the
            // small button.
            QAction* const options = group.options ? action(group.options) : nullptr;
            RibbonGroup* const added =
                page.addGroup(MainWindow::tr(group.title), options && !options->text().isEmpty() ? options : nullptr);
            for (const Control& control : group.controls)
                add(*added, control);
        }
        // The refresh comes last, when the new controls are on the page and addFonts has connected
        // its own to Commands::updated.
        m_window.commands().refresh();
    }

private:
    QAction* action(int command) { return m_window.commands().action(command); }

    // Galleries and fonts have no command in the table, so they count as there without a look at
    // it. Rows and separators are turned down before their command 0 could be looked up.
    bool isThere(const Control& control)
    {
        const bool needsNoCommand = control.kind == Control::gallery || control.kind == Control::fonts;
        return needsNoCommand || (control.kind != Control::row && control.kind != Control::separator &&
                                  !action(control.command)->text().isEmpty());
    }

    void add(RibbonGroup& group, const Control& control)
    {
        // Separators and rows are dealt with before isThere is asked, as it says no to both and
        // they would be lost.
        if (control.kind == Control::separator)
            return group.addSeparator();
        if (control.kind == Control::row)
            return group.startRow();
        if (!isThere(control))
            return;
        if (control.kind == Control::fonts)
            return addFonts(group);
        if (control.kind == Control::gallery)
            return addDisplayGallery(m_window, group, control.command);
        if (control.kind == Control::check)
            return group.addCheckBox(action(control.command));
        // Who double-clicks everything wants the text once.
        action(control.command)->setProperty(DoubleClicks::isOneClick, control.command == pasteCommand);
        // Only large and small are left at this point, since the other kinds have returned above.
        group.addButton(action(control.command), makeMenuOf(control, group),
                        control.kind == Control::large ? RibbonButton::large : RibbonButton::small);
    }

    QMenu* makeMenuOf(const Control& control, RibbonGroup& group)
    {
        // The dock button and the two color buttons have no menu in the tables; theirs are made
        // here. For the others makeMenu decides, and null gives a button without a menu.
        const int command = control.command;
        // The window is captured and not this, because the menu opens long after the builder that
        // made it is gone. The places are listed at each opening, so they fit the document that is
        // active by then.
        if (command == dockCommand)
            return makeChangingMenu(&group, [&window = m_window](QMenu& menu) { listDockPlaces(window, menu); });
        if (command == textColorCommand || command == backColorCommand)
            return makeColorMenu(&group, [&window = m_window, command](const QColor& color) {
                if (!findActiveEditor(window.documents().active())) // the words are marked in a text that is only shown
                    window.commands().run(editItemCommand);
                // The editor is asked for again, as the command above may have brought one. If
                // there is still none, the chosen color changes nothing.
                if (HtmlEditor* const editor = findActiveEditor(window.documents().active()))
                    editor->SetColor(command, color);
            });
        return makeMenu(m_window, control.menu, command, &group);
    }

    void addFonts(RibbonGroup& group)
    {
        // Both connections below have the controls as their context, so they end with them.
        auto* const controls = new FontControls;
        group.addWidget(controls);
        QObject::connect(controls, &FontControls::left, controls, [&window = m_window] {
            closePopups();
            window.leaveRibbon();
        });
        QObject::connect(&m_window.commands(), &Commands::updated, controls, [&window = m_window, controls] {
            // Looked up at each update, so the controls follow whichever editor is active. They
            // get null when no text is being edited, and must not go on using the editor before.
            const HtmlEditor* const editor = findActiveEditor(window.documents().active());
            controls->Follow(editor ? &editor->GetEditing() : nullptr);
        });
    }

    MainWindow& m_window;
};

// The tab is copied into the function, because the tables that addTabs walks through are gone
// before the page is seen. The window is held by reference and must outlive the page.
void fillWhenSeen(RibbonPage& page, const Tab& tab, MainWindow& window)
{
    page.fillWhenSeen([&window, tab](RibbonPage& seen) { PageBuilder(window).fill(seen, tab); });
}

void addTabs(Ribbon& ribbon, MainWindow& window)
{
    // A tab gets no page if none of its groups has anything to offer. This is settled here and not
    // when the page is seen, so a command entered later can still fill a tab but not bring back
    // one that was left out.
    for (const Tab& tab : tabs())
        if (std::ranges::any_of(tab.groups, [&](const Group& group) { return PageBuilder(window).isThere(group); }))
            fillWhenSeen(*ribbon.addTab(MainWindow::tr(tab.title)), tab, window);
    // Each context tab gets its page at once, whatever is in the table; updates then show or hide
    // it.
    for (const ContextTab& context : contextTabs()) {
        RibbonPage* const page = ribbon.addContextTab(MainWindow::tr(context.tab.title), context.color);
        fillWhenSeen(*page, context.tab, window);
        // The pointer isWanted is copied, since context ends with the loop. When no document is
        // active the test gets null, which both tests allow for. The page is the context here, so
        // the connection ends with it.
        QObject::connect(&window.commands(), &Commands::updated, page,
                         [&window, &ribbon, page, isWanted = context.isWanted] {
                             ribbon.showContextTab(page, isWanted(window.documents().active()));
                         });
    }
}

/// All that menu and ribbon offer, each command once, where it comes first.
std::vector<CommandGroup> commandGroups(MainWindow& window)
{
    // With 0 entered from the start, separators, rows and the font controls are passed over like
    // commands already listed.
    std::set<int> seen{0};
    std::vector<CommandGroup> groups;
    // Adds to the last group, so one must have been entered before the first call.
    const auto add = [&](const CommandIds& commands) {
        for (const int id : commands)
            if (seen.insert(id).second && !window.commands().action(id)->text().isEmpty())
                groups.back().commands.push_back(id);
    };
    const auto addTab = [&](const Tab& tab) {
        // The group is entered before its commands are known, so it stays in the list even if all
        // of them were listed earlier.
        groups.push_back({MainWindow::tr(tab.title)});
        for (const Group& group : tab.groups) {
            for (const Control& control : group.controls)
                if (control.kind != Control::gallery) {
                    // A gallery is skipped above because its number is not that of a command. The
                    // button comes before its menu, so a command that only a menu offers follows
                    // the button it belongs to.
                    add({control.command});
                    add(control.menu);
                }
        }
    };
    // File goes first, and the tabs follow in the order of the ribbon, since the first place where
    // a command turns up is the one that keeps it.
    groups.push_back({MainWindow::tr("File")});
    add(fileCommands);
    for (const Tab& tab : tabs())
        addTab(tab);
    for (const ContextTab& context : contextTabs())
        addTab(context.tab);
    // What else the tool bars, tabs and menus of windows offer can have a key, too, and so can the find box.
    groups.push_back({MainWindow::tr("Window")});
    add({quickFindCommand, toggleContentsCommand, toggleSyncCommand, detachCommand, dockLeftCommand, dockRightCommand,
         dockTopCommand, dockBottomCommand, attachCommand, undockAllCommand, addItemCommand, editItemCommand,
         removeItemCommand, editParallelBookCommand, verticalLayoutCommand, horizontalLayoutCommand, markReadCommand,
         addBookmarkCommand});
    return groups;
}

// Runs until the dialog is closed. If it is not accepted, keys and quick access stay as they were.
void customize(MainWindow& window, Ribbon& ribbon)
{
    // The window is the parent for separators, but firstQuickAccess has none, so nothing is left
    // behind on the window each time the dialog is opened.
    CustomizeDialog dialog(window, commandGroups(window), actionsOf(window, firstQuickAccess, &window),
                           ribbon.quickAccess());
    if (dialog.exec() != QDialog::Accepted)
        return;
    // The keys must be set first, because the call after this one stores them together with the
    // quick access.
    window.commands().setChosenKeys(dialog.keys());
    ribbon.setQuickAccess(dialog.quickAccess()); // stores both
}

} // namespace

// The ribbon belongs to the window. The window's own commands should be in the table by now, as
// the tabs, the File menu and the help menu are put together here from what it holds.
Ribbon* makeRibbon(MainWindow& window)
{
    // Made before the tabs, because its constructor enters the commands for finding and the
    // options of searches. The Search tab looks for these when addTabs decides what to show.
    auto* const finder = new QuickFindBox(window.commands());
    auto* const ribbon = new Ribbon(&window);
    // This menu hangs on the action itself. The table gives the window list no menu, so makeMenuOf
    // has none for its button.
    window.commands().action(windowListCommand)->setMenu(makeChangingMenu(ribbon, [&window](QMenu& menu) {
        listWindows(window, menu);
    }));
    addTabs(*ribbon, window);
    auto* const file = new QMenu(ribbon);
    // It needs the ribbon, so it comes after that is made, and before the File menu, where
    // actionsOf would otherwise leave it out for want of a text.
    QAction* const change = window.commands().add(customizeCommand, MainWindow::tr("Customize..."),
                                                  {[&window, ribbon] { customize(window, *ribbon); }});
    ribbon->addAction(change);
    file->addActions(actionsOf(window, fileCommands, file));
    ribbon->setMenu(MainWindow::tr("File"), file);
    ribbon->setQuickAccess(actionsOf(window, firstQuickAccess, ribbon));
    ribbon->addField(finder, 130, 240);
    // The find box is made without a parent, so this has to wait until addField has given it one.
    nameParts(*finder->parentWidget());
    // The check mark asks the ribbon each time instead of keeping a state of its own, so it is
    // right even if the ribbon was folded in another way.
    QAction* const fold = window.commands().add(foldRibbonCommand, MainWindow::tr("Fold Ribbon"),
                                                {.run = [ribbon] { ribbon->setFolded(!ribbon->isFolded()); },
                                                 .isChecked = [ribbon] { return ribbon->isFolded(); }},
                                                Qt::CTRL | Qt::Key_F1);
    fold->setIcon(icon(QStringLiteral("arrow-up"), QStringLiteral("arrow-down")));
    ribbon->addCorner(fold);
    // The help button gets its menu only if the index or aboutCommand is in the table; with
    // helpCommand alone makeMenu returns null.
    ribbon->addCorner(window.commands().action(helpCommand),
                      makeMenu(window, {helpCommand, helpIndexCommand, 0, aboutCommand}, helpCommand, ribbon));
    return ribbon;
}

} // namespace lm
