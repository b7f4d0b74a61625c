/*
 * Enters the program-wide commands, such as those for files, help, study views, tiling and notes,
 * each with its caption and what it runs. addFrameCommands is called once the window has its
 * commands, and the helpers above it do the work when a command is run. They keep no state of
 * their own: each run asks the window anew for its documents and tabs. The commands hold the
 * window by reference, so it must outlive them.
 */
#include "frame/FrameCommands.h"

#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "frame/AboutDlg.h"
#include "frame/BookSyncDialog.h"
#include "frame/NotesBackup.h"
#include "frame/StudyOpenDlg.h"
#include "frame/StudySaveDlg.h"
#include "kit/Help.h"
#include "kit/Icons.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "kit/TypedAhead.h"
#include "libraryui/LibraryCommands.h"
#include "libraryui/plans/ReadingPlans.h"
#include "locations/BookLocation.h"
#include "locations/GospelLocation.h"
#include "locations/MediaLocation.h"
#include "pages/PictureExtractor.h"
#include "searchui/Search.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"

#include <QFileDialog>
#include <QStatusBar>
#include <QTimer>

#include <optional>

namespace lm
{

namespace
{

/// Of a window beside or below others, in which one can still read.
constexpr int leastWidth = 240;
constexpr int leastHeight = 160;

void openFile(MainWindow& window)
{
    // Kinds of document without a file filter are left out. Qt takes the filters as one string
    // parted by two semicolons, and offers the first of them at the start, so "All files" stands
    // last.
    QStringList filters;
    for (const DocumentKind& kind : window.documents().kinds())
        if (!kind.fileFilter.isEmpty())
            filters += kind.fileFilter;
    filters += MainWindow::tr("All files (*)");
    OpenChosenFiles(QFileDialog::getOpenFileNames(&window, MainWindow::tr("Open"), {}, filters.join(";;")));
}

void openStudyView(MainWindow& window)
{
    CLMStudyOpenDlg dialog(window);
    // The searches are saved only once a study view is chosen, and before Apply changes the
    // windows. If saving them fails, all windows stay as they are.
    if (dialog.exec() != QDialog::Accepted || !dialog.GetStudyView() || !saveSearches(window))
        return;
    // Apply gathers its problems rather than stopping the command, so that the user gets them in
    // one message, with a blank line between them.
    QStringList problems;
    dialog.GetStudyView()->Apply(window, problems);
    if (!problems.isEmpty())
        ShowMessageTaskDialog(&window, problems.join(QStringLiteral("\n\n")),
                              MainWindow::tr("Not everything can be opened"), OkButton, TaskIcon::warning);
}

void saveStudyView(MainWindow& window)
{
    CLMStudySaveDlg dialog(window);
    if (dialog.exec() != QDialog::Accepted)
        return;
    // The searches come first: if they can't be saved, Save isn't tried, and the same message
    // covers both failures.
    if (saveSearches(window) && dialog.GetStudyView().Save())
        say(MainWindow::tr("saved"));
    else
        ShowMessageTaskDialog(&window, ExplainUserArchive(), MainWindow::tr("The study view was not saved"), OkButton,
                              TaskIcon::error);
}

/// Windows among the tabs get groups of their own. Those for which there is no room stand behind the one before them:
/// tiled again in another way, it's still those that the reader had before him that he sees, and all keep their order.
void tile(MainWindow& window, bool onTopOfEachOther)
{
    std::optional<ManyWindows> moving(std::in_place); // the keys pass through each
    CLMTabClientWnd& tabs = window.tabs();
    // What is active, the order of recent use and the widget with the focus are noted before any
    // tab moves, as moving tabs changes them. They are given back at the end.
    CLMDocBase* const active = window.documents().active();
    const std::vector<CLMDocBase*> recent = window.documents().recent();
    QWidget* const focus = active ? active->GetMainView()->focusWidget() : nullptr;
    std::vector<QWidget*> pages;
    for (const CLMDocBase* const document : window.documentsInOrder())
        if (!window.dockId(document))
            pages.push_back(document->GetMainView());
    // Whole windows only: tabs 1000 pixels wide have room for 1000 / 240 = 4 side by side, and 700
    // pixels of height for 700 / 160 = 4 above each other. A single page goes on even where room
    // is 0, since it needs no dividing.
    const std::size_t room = onTopOfEachOther ? tabs.height() / leastHeight : tabs.width() / leastWidth;
    if (room < 2 && pages.size() > 1)
        return sayInStatusBar(window,
                              MainWindow::tr("There is no room to tile windows: close a pane, or enlarge the window."));
    window.statusBar()->clearMessage(); // there may have been none the other way
    // Picks the pages that get a group. Those visible now come first, the rest fill up the room,
    // and the sort puts the chosen back into tab order. With pages A to E, B and D visible and
    // room for 3, the partition gives B D A C E, the cut leaves B D A, and the sort makes it A B
    // D.
    std::vector<QWidget*> seen = pages;
    std::ranges::stable_partition(seen, &QWidget::isVisible);
    seen.resize(std::min(std::max<std::size_t>(room, 1), seen.size()));
    std::ranges::sort(seen, {}, [&](QWidget* page) { return std::ranges::find(pages, page); });
    tabs.SetHorizSplit(onTopOfEachOther);
    // All tabs go back into one group first, so that the loop can deal them out from the left. In
    // the example A stays, B opens a second group, C goes behind B, D opens a third, and E goes
    // behind D. Pages before the first chosen one stay in the first group with it. Without pages
    // the loop doesn't run, so front() isn't asked of an empty list.
    tabs.JoinWorkspaces();
    for (QWidget* const page : pages)
        if (page != seen.front() && std::ranges::find(seen, page) != seen.end())
            tabs.MoveToNewWorkspace(page, tabs.GetWorkspaceCount());
        else if (tabs.GetWorkspaceCount() > 1)
            tabs.MoveToWorkspace(page, tabs.GetWorkspaceCount() - 1);
    // A page moved in behind may have come to the front of its group, so each chosen page is made
    // current again.
    for (QWidget* const page : seen)
        tabs.SetCurrentTab(page);
    // Moving tabs takes the keys from it, and from its window.
    window.documents().recall(recent);
    // Activated after the recall, so that the window the reader was in has the last word. If
    // nothing in it had the focus, its main view gets the keys.
    if (active) {
        window.documents().activate(active);
        giveKeys(*(focus ? focus : active->GetMainView()));
    }
    // Ended before the titles are read out, not at the end of the function. The early return above
    // ends it too, by leaving the scope.
    moving.reset();
    QStringList titles;
    for (const QWidget* const page : seen)
        titles += page->windowTitle();
    sayAtPause((onTopOfEachOther ? MainWindow::tr("One above the other: %1") : MainWindow::tr("Side by side: %1"))
                   .arg(titles.join(", ")));
}

/// What the place itself links to, or else the illustration of the passage.
void showIllustration(MainWindow& window)
{
    const auto* const book = dynamic_cast<const CLMBookDoc*>(window.documents().active());
    if (!book)
        return;
    const std::shared_ptr<CLMBookLocation> place = book->GetLocation();
    const auto picture = FindPictureOfSection(*LM::services().m_bookCache, place->GetBookId(), place->GetSection());
    // A map goes to the map's own pane, another picture to that for images. Where the section has
    // no picture, the address of the place itself is shown as an image.
    if (picture && picture->GetMediaType() == emtMap)
        window.ShowMediaUrl(picture->GetURL());
    else
        window.ShowImageUrl(picture ? picture->GetURL() : place->GetURL());
}

void openGospelHarmony()
{
    // The history gets an event only if the window did open.
    if (OpenDocumentByType(dtGospels, nullptr))
        LM::services().m_history->AddEvent(
            {.m_lType = htOpenGospels, .m_location = std::make_shared<CLMGospelLocation>(CLMGospelPair())});
}

/// Null when the reader sees no window of that kind.
CLMDocBase* findWindow(const MainWindow& window, _DocType type)
{
    const std::vector<CLMDocBase*>& all = window.documents().all();
    // A window that exists but is out of sight, as behind another tab, doesn't count. windowSwitch
    // then calls open for it instead of closing it.
    const auto found = std::ranges::find_if(all, [type](const CLMDocBase* document) {
        return document->GetDocumentKind() == type && isInSight(*document->GetMainView());
    });
    return found == all.end() ? nullptr : *found;
}

/// Closes the window of that kind, or brings it to sight.
Command windowSwitch(MainWindow& window, _DocType type, const std::function<void()>& open)
{
    return {.run =
                [&window, type, open] {
                    // Run by keys on a window that is in sight but not active, the command first
                    // goes there, and only a second run closes it. By the pointer it closes at
                    // once.
                    CLMDocBase* const shown = findWindow(window, type);
                    if (shown && shown != window.documents().active() && TypedAhead::isByKeys())
                        window.documents().activate(shown); // he has no other way there
                    else if (shown)
                        window.documents().close(shown);
                    else
                        open();
                },
            .isChecked = [&window, type] { return findWindow(window, type) != nullptr; }};
}

template <class Dialog>
Command dialogCommand(MainWindow& window)
{
    // Each run makes a new dialog, which is gone when exec returns. Its result isn't used.
    return {[&window] { Dialog(&window).exec(); }};
}

/// The ribbon's button opens its menu itself. Each command ends a visit to the ribbon, and closes its menus first.
void listWindowsByKey(MainWindow& window)
{
    // The timer of 0 puts the menu off until control is back in the event loop, after the ribbon
    // has closed its own menus. An empty menu gives a null action from value(0), and so no entry
    // is marked.
    QTimer::singleShot(0, &window, [&window] {
        QMenu* const menu = window.commands().action(windowListCommand)->menu();
        menu->popup(window.tabs().mapToGlobal(QPoint()));
        menu->setActiveAction(menu->actions().value(0));
    });
}

} // namespace

void addFrameCommands(MainWindow& window)
{
    const auto tr = [](const char* text) { return MainWindow::tr(text); };
    // The window list needs any document at all. Tiling needs a current tab, since it leaves
    // docked windows where they are.
    const auto hasWindows = [&window] { return !window.documents().all().empty(); };
    const auto hasTabs = [&window] { return window.tabs().GetCurrentTab() != nullptr; };
    Commands& commands = window.commands();

    commands.add(openFileCommand, tr("Open..."), {[&window] { openFile(window); }}, QKeySequence::Open);
    // The closing is handed over as a function, not called here, so that SlippedKeys can decide
    // whether it runs. Help, which also has a standard key, goes the same way.
    const auto exit = [&window] { SlippedKeys::closeUnlessWriting([&window] { window.close(); }); };
    commands.add(exitCommand, tr("Exit"), {exit}, QKeySequence::Quit);
    const auto help = [&window] { SlippedKeys::actUnlessWriting([&window] { ShowHelpContents(&window); }); };
    commands.add(helpCommand, icon("help"), tr("Help Contents"), {help}, QKeySequence::HelpContents);
    commands.add(helpIndexCommand, tr("Help Index"), {[&window] { ShowHelpIndex(&window); }});
    commands.add(aboutCommand, tr("About..."), dialogCommand<CLMAboutDlg>(window));
    commands.add(aboutProgramCommand, tr("About Lanternist..."), dialogCommand<CLMAboutDlg>(window));

    commands.add(openStudyViewCommand, icon("studyview-open"), tr("Open Study View"),
                 {[&window] { openStudyView(window); }});
    commands.add(saveStudyViewCommand, icon("studyview-save"), tr("Save Study View"),
                 {[&window] { saveStudyView(window); }});
    commands.add(windowListCommand, icon("window-list"), tr("Window List"),
                 {[&window] { listWindowsByKey(window); }, hasWindows});
    commands.add(tileVerticallyCommand, icon("tile-vertical"), tr("Tile Vertically"),
                 {[&window] { tile(window, false); }, hasTabs});
    commands.add(tileHorizontallyCommand, icon("tile-horizontal"), tr("Tile Horizontally"),
                 {[&window] { tile(window, true); }, hasTabs});
    commands.add(illustrationCommand, icon("illustration"), tr("Show Illustration"),
                 {[&window] { showIllustration(window); },
                  [&window] { return dynamic_cast<const CLMBookDoc*>(window.documents().active()) != nullptr; }});
    commands.add(noteLibraryCommand, icon("note-library"), tr("Annotation Library"),
                 windowSwitch(window, dtAnnotationLibrary, [] { OpenDocumentByType(dtAnnotationLibrary, nullptr); }));
    commands.add(bookSyncCommand, icon("sync"), tr("Global Synchronization Settings"),
                 dialogCommand<CLMBookSyncDialog>(window));
    commands.add(refreshBooksCommand, tr("Refresh all book views"), {RefreshAllDocumentViews}, QKeySequence::Refresh);

    // Not a windowSwitch: running it again while the window is in sight asks to open it once more
    // and doesn't close it, though the check mark follows the window in the same way.
    commands.add(bookmarksCommand, icon("bookmarks"), tr("Bookmarks and Highlights"),
                 {.run = [] { OpenDocumentByType(dtBookmarks, nullptr); },
                  .isChecked = [&window] { return findWindow(window, dtBookmarks) != nullptr; }});
    commands.add(parallelWindowCommand, icon("parallel"), tr("Parallel View"),
                 windowSwitch(window, dtParallel, OpenParallelView));
    commands.add(gospelsCommand, icon("gospels"), tr("Parallel Gospels"),
                 windowSwitch(window, dtGospels, openGospelHarmony));
    commands.add(dailyReadingCommand, icon("reading"), tr("Daily Reading"),
                 windowSwitch(window, dtReadingPlan, OpenActiveReadingPlan));
    commands.add(readingPlanCommand, icon("reading-settings"), tr("Configure DRP"),
                 {[&window] { ShowActivePlanProperties(&window); }});
    commands.add(backupNotesCommand, icon("backup"), tr("Backup Annotations"), {[&window] { backUpNotes(window); }});
    commands.add(restoreNotesCommand, icon("restore"), tr("Restore Annotations"),
                 {[&window] { restoreNotes(window); }});
}

} // namespace lm
