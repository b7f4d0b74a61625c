// The commands and menus of a window in which a book is read.

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ScreenReader.h"
#include "kit/TypedAhead.h"
#include "libraryui/LibraryCommands.h"
#include "locations/LocationKinds.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "userdata/HighlightColors.h"
#include "views/BookDoc.h"
#include "views/BookWindow.h"
#include "views/HtmlEditorPane.h"
#include "views/Menus.h"

#include <QApplication>
#include <QMenu>

using namespace lm;

namespace
{

/// Back has led from the book to that window. Forward leads to the book again, unless he has gone on in the window.
void leadForward(CLMDocBase& window, QPointer<CLMBookDoc> book)
{
    MainWindow& program = *MainWindow::get();
    const auto commands = std::make_shared<CommandMap>(window.GetCommands());
    Command& forward = (*commands)[forwardCommand];
    const Command own = forward.run ? forward : Command{.run = [] {}, .isEnabled = [] { return false; }};
    const auto isThere = [&window, book, url = window.GetURL()] { return book && window.GetURL() == url; };
    forward = {.run =
                   [=, &program, &window] {
                       if (!isThere())
                           return own.run();
                       program.documents().activate(book);
                       book->ComeFrom(&window);
                   },
               .isEnabled = [=] { return isThere() || !own.isEnabled || own.isEnabled(); }};
    program.commands().setDocument(commands.get());
    // Whichever window becomes the active one next brings its own.
    QObject::connect(
        &program.documents(), &Documents::activated, &program, [commands] {}, Qt::SingleShotConnection);
}

} // namespace

void CLMBookDoc::AddMoveCommands()
{
    const auto move = [this](void (CLMView::*go)()) {
        return Command{[this, go] {
            if (!m_window->isAncestorOf(QApplication::focusWidget())) // there he hears nothing else of it
                m_view->SayNextPage();
            (m_view->*go)();
        }};
    };
    AddCommand(previousSectionCommand, move(&CLMView::GoPreviousSection));
    AddCommand(nextSectionCommand, move(&CLMView::GoNextSection));
    AddCommand(previousChapterCommand, move(&CLMView::GoPreviousChapter));
    AddCommand(nextChapterCommand, move(&CLMView::GoNextChapter));
    AddCommand(backCommand,
               {.run = [this] { GoBack(); }, .isEnabled = [this] { return IsWhereLinkLed() || m_view->CanGoBack(); }});
    AddCommand(forwardCommand,
               {.run = [this] { m_view->GoForward(); }, .isEnabled = [this] { return m_view->CanGoForward(); }});
    AddCommand(toggleContentsCommand, m_window->contentsCommand());
    AddSyncCommand();
    AddCommand(syncVerseCommand, {.run =
                                      [this] {
                                          m_view->GoToSection(m_menuVerse);
                                          TakeOthersAlong();
                                      },
                                  .isEnabled = [this] { return m_menuVerse >= 0; }});
    AddCommand(parallelViewCommand, {.run = [this] { ShowSideBySide(); },
                                     .isEnabled = [this] { return m_view->GetVerseRange(m_menuVerse).start.b != 0; }});
}

void CLMBookDoc::ComeFrom(CLMDocBase* window)
{
    if (window == this) {
        m_stepFromNote = m_view->GetStep();
        return;
    }
    m_origin = window;
    m_originStep = m_view->GetStep();
    RefreshCommands();
}

void CLMBookDoc::GoBack()
{
    if (!IsWhereLinkLed()) {
        const bool isFromNote = m_stepFromNote == m_view->GetStep();
        m_view->GoBack();
        if (isFromNote) {
            m_stepFromNote = 0;
            if (m_window->IsNotesVisible())
                giveKeys(*m_window->notes()); // there he writes on
        }
        return;
    }
    CLMDocBase* const window = m_origin;
    m_origin = nullptr; // the next time Back goes on in this book
    MainWindow::get()->documents().activate(window);
    leadForward(*window, this);
}

/// The verse of the menu in the parallel view, which opens for it.
void CLMBookDoc::ShowSideBySide()
{
    const BCV verse = m_view->GetVerseRange(m_menuVerse).start;
    if (CLMDocBase* const parallel = OpenParallelView())
        parallel->OnSync(std::make_shared<CLMParallelLocation>(verse), true);
}

/// The engine knows it before the page tells what is selected: for a key that follows at once.
bool CLMBookDoc::HasSelection() const
{
    return m_view->hasSelection() || m_view->HtmlHasTextSelection();
}

void CLMBookDoc::AddMarkCommands()
{
    const auto highlight = [this] {
        const QString colour = GetHighlightColorName(CLMSettings::Instance()->m_highlightColor);
        if (!HasSelection())
            return say(tr("%1, for the next highlight").arg(colour));
        m_view->AfterKeys([this, colour] {
            m_view->CallPageScript("HighlightSelection", {}, [colour](const QVariant& isStored) {
                if (isStored.toBool())
                    say(tr("highlighted in %1").arg(colour));
            });
        });
    };
    const auto deleteHighlight = [this] {
        m_view->AfterKeys([this] {
            m_view->CallPageScript("UnhighlightSelection", {}, [](const QVariant& isStored) {
                if (isStored.toBool())
                    say(tr("highlight deleted"));
            });
        });
    };
    AddCommand(highlightCommand, {.run = highlight, .isEnabled = [this] { return HasSelection(); }});
    AddCommand(deleteHighlightCommand,
               {.run = deleteHighlight, .isEnabled = [this] { return m_view->CanDeleteHighlight(); }});
    for (const HighlightColor& color : highlightColors())
        AddCommand(
            color.command,
            {.run =
                 [highlight, chosen = color.color] {
                     CLMSettings::Instance()->m_highlightColor = chosen;
                     highlight();
                 },
             .isChecked = [chosen = color.color] { return CLMSettings::Instance()->m_highlightColor == chosen; }});

    const auto isOverBookmark = [this] { return m_view->GetHitInfo().m_bOverBookmark; };
    const auto addBookmark = [this] {
        // What is typed behind its key is the name, though the page opens the dialog when it has time.
        constexpr int longestWait = 3'000; // in milliseconds
        if (TypedAhead::isByKeys())
            TypedAhead::hold(m_view, longestWait);
        const auto handOn = [this](const QVariant&) { TypedAhead::release(m_view); }; // there may be no dialog
        if (!m_view->HasClicked())
            return m_view->CallPageScript("sidebarclicked", {}, handOn);
        const std::string verse = GetBook()->GetStructure()->GetAnchor(m_view->GetClickedSection());
        m_view->CallPageScript("bookmarkClickedVerse", {QString::fromStdString(verse)}, handOn);
    };
    AddCommand(addBookmarkCommand, {[this, addBookmark] { m_view->AfterKeys(addBookmark); }});
    AddCommand(editBookmarkCommand, {.run = [this] { m_view->EditBookmark(m_view->GetHitInfo().m_bookmarkId); },
                                     .isEnabled = isOverBookmark});
    AddCommand(removeBookmarkCommand, {.run = [this] { m_view->DeleteBookmark(m_view->GetHitInfo().m_bookmarkId); },
                                       .isEnabled = isOverBookmark});
}

void CLMBookDoc::ShowVerseMenu(std::int32_t key)
{
    m_menuVerse = key;
    // Opened by key, it belongs into the text, wherever the pointer is.
    const bool isPointed = m_view->rect().contains(m_view->mapFromGlobal(QCursor::pos()));
    const QPoint place = isPointed ? QCursor::pos() : m_view->mapToGlobal(m_view->rect().center());
    ShowMenu(place, [this](QMenu& menu) {
        // In the text of the verse, a word may be what the reader wants to know more about.
        if (!m_view->GetHitInfo().m_word.isEmpty()) {
            BuildWordMenu(menu, {parallelViewCommand, syncVerseCommand, 0, addNoteCommand, addBookmarkCommand, 0});
        } else {
            BuildVerseMenu(menu);
        }
        return true;
    });
}

void CLMBookDoc::BuildVerseMenu(QMenu& menu) const
{
    addCommands(menu, {copyCommand, enhancedCopyCommand, copyVersesCommand, sendVersesCommand, 0, parallelViewCommand,
                       syncVerseCommand, 0, addNoteCommand});
    if (m_view->GetHitInfo().m_bOverBookmark)
        addCommands(menu, {editBookmarkCommand, removeBookmarkCommand});
    else
        addCommands(menu, {addBookmarkCommand});
    addCommands(menu, {0, highlightCommand});
    AddHighlightChanges(menu);
}

/// Where the screen is too low for all of it, what stands last is out of sight.
void CLMBookDoc::BuildWordMenu(QMenu& menu, std::initializer_list<int> ofVerse) const
{
    const CLMHtmlHitInfo& hit = m_view->GetHitInfo();
    const bool isBible = GetBookType() == ebcBibles;
    if (isBible)
        addWordSearches(menu, *m_view);
    else
        addWordCommands(menu, *m_view, {searchForCommand});
    addWordCommands(menu, *m_view, {pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
    if (isBible && !hit.m_morphology.isEmpty() && !hit.m_lemma.isEmpty())
        addCommands(menu, {morphologyCommand});
    addWebSearchMenu(menu, *m_view);

    addCommands(menu, {0, copyCommand});
    if (isBible)
        addCommands(menu, {copyPassageCommand});
    addCommands(menu, {enhancedCopyCommand, selectAllCommand});
    addCommands(menu, {isBible ? sendPassageCommand : sendDocumentCommand, 0, highlightCommand});
    AddHighlightChanges(menu);
    menu.addSeparator();
    if (hit.m_bOverBookmark)
        addCommands(menu, {editBookmarkCommand, removeBookmarkCommand, 0});
    addCommands(menu, ofVerse);
    addDisplayMenus(menu, isBible ? fontMenus | layoutMenu : fontMenus);
}

/// Without a selection, for the highlight on which the menu was opened, and not for that with the caret.
void CLMBookDoc::AddHighlightChanges(QMenu& menu) const
{
    const CLMHtmlHitInfo& hit = m_view->GetHitInfo();
    const QMenu* const colours = addColourMenu(menu);
    const QAction& command = *MainWindow::get()->commands().action(deleteHighlightCommand);
    if (m_view->HtmlHasTextSelection())
        return addCommands(menu, {deleteHighlightCommand});
    if (hit.m_firstHighlightedWord < 1)
        return menu.addAction(command.icon(), command.text())->setEnabled(false);
    // The command has made it the colour of the next highlight by then.
    connect(colours, &QMenu::triggered, m_view,
            [view = m_view, first = hit.m_firstHighlightedWord, last = hit.m_lastHighlightedWord] {
                view->RecolorHighlight(first, last);
                say(tr("highlighted in %1").arg(GetHighlightColorName(view->GetHighlightColor())));
            });
    connect(menu.addAction(command.icon(), command.text()), &QAction::triggered, m_view,
            [view = m_view, first = hit.m_firstHighlightedWord, last = hit.m_lastHighlightedWord] {
                view->CallPageScript("UnhighlightSelection", {first, last});
                say(tr("highlight deleted"));
            });
}

bool CLMBookDoc::BuildContextMenu(QMenu& menu)
{
    // In a Bible they belong to a verse.
    if (GetBookType() == ebcBibles)
        BuildWordMenu(menu);
    else
        BuildWordMenu(menu, {addNoteCommand, addBookmarkCommand, 0});
    return true;
}

bool CLMBookDoc::BuildTaskMenu(QMenu& menu)
{
    const bool isBible = GetBookType() == ebcBibles;
    if (isBible)
        addTasks(menu, tr("View Tasks"),
                 {selectAllCommand, 0, copyCommand, copyPassageCommand, enhancedCopyCommand, 0, printCommand,
                  enhancedPrintCommand});
    else
        addTasks(menu, tr("View Tasks"),
                 {selectAllCommand, 0, copyCommand, enhancedCopyCommand, 0, printCommand, enhancedPrintCommand});
    addPageTasks(menu, *m_view, isBible);
    return true;
}
