/*
 * Enters into the main window the commands of book pages and the kinds of documents that it can
 * open. addBookViews is the way in: it adds the commands first, then one entry for each kind of
 * document, with a function that makes the document when it is wanted. No document is made while
 * the entries are added. The display commands share their state through CLMSettings: they write a
 * choice there and then have the open views show it, and their check marks are read from the same
 * place. Commands are known by their numbers, so these must not clash.
 */
#include "views/Views.h"

#include "books/ContentFormat.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/Icons.h"
#include "kit/SlippedKeys.h"
#include "kit/Theme.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/HighlightColors.h"
#include "views/AnnotLibDoc.h"
#include "views/BookDoc.h"
#include "views/DrpDoc.h"
#include "views/HtmlEditor.h"
#include "views/UserBookDoc.h"
#include "views/bookmarks/BookmarksDoc.h"
#include "views/online/OnlineDoc.h"
#include "views/online/RssDoc.h"
#include "views/parallel/GospelDoc.h"
#include "views/parallel/ParaDoc.h"
#include "web/HtmlView.h"
#include "web/Printer.h"

namespace lm
{

namespace
{

/// Commands that only documents answer.
void addPageCommands(Commands& commands)
{
    // The empty fourth argument means that no function to run is given with these commands. A
    // command without a key of its own has the empty default.
    const auto add = [&commands](int command, const QIcon& icon, const QString& text, const QKeySequence& key = {}) {
        commands.add(command, icon, text, {}, key);
    };
    // The standard keys, such as QKeySequence::Back, take the platform's own binding, so they
    // differ between systems. Combinations like Ctrl+E are the same number everywhere, though Qt
    // maps CTRL to the Command key on macOS.
    add(backCommand, icon("back"), QObject::tr("Back"), QKeySequence::Back);
    add(forwardCommand, icon("forward"), QObject::tr("Forward"), QKeySequence::Forward);
    add(copyCommand, icon("copy"), QObject::tr("Copy"), QKeySequence::Copy);
    add(enhancedCopyCommand, {}, QObject::tr("Enhanced Copy"), Qt::CTRL | Qt::Key_E);
    // This command and the next have the same text but different numbers, so a document can answer
    // them differently. The same holds for the two that send passages and the two for Quick
    // Define. Never look up a command by its text.
    add(copyPassageCommand, icon("copy-passage"), QObject::tr("Copy Passage..."));
    add(copyVersesCommand, icon("copy-passage"), QObject::tr("Copy Passage..."));
    add(sendPassageCommand, {}, QObject::tr("Send Passage..."));
    add(sendVersesCommand, {}, QObject::tr("Send Passage..."));
    add(selectAllCommand, {}, QObject::tr("Select All"), QKeySequence::SelectAll);
    add(printCommand, icon("print"), QObject::tr("Print..."), QKeySequence::Print);
    add(enhancedPrintCommand, {}, QObject::tr("Enhanced Print..."));
    add(sendDocumentCommand, icon("mail"), QObject::tr("Send Document..."));
    add(printPreviewCommand, icon("print-preview"), QObject::tr("Print Preview"));
    add(openLinkCommand, {}, QObject::tr("Open link in browser"));
    add(addWebPageCommand, icon("globe"), QObject::tr("Add to web pages folder"));
    add(searchForCommand, icon("search"), QObject::tr("Search for"));
    add(searchOldTestamentCommand, {}, QObject::tr("Search in OT"));
    add(searchNewTestamentCommand, {}, QObject::tr("Search in NT"));
    add(searchBibleCommand, {}, QObject::tr("Search whole Bible"));
    add(pronounceWordCommand, icon("pronounce"), QObject::tr("Pronounce"));
    add(quickDefineWordCommand, {}, QObject::tr("Quick Define"));
    add(quickDefineCommand, icon("define"), QObject::tr("Quick Define"));
    add(webDefineCommand, {}, QObject::tr("Web Define"));
    add(morphologyCommand, {}, QObject::tr("Morphological Information"));

    add(previousChapterCommand, icon("chapter-previous"), QObject::tr("Previous Chapter"), Qt::CTRL | Qt::Key_PageUp);
    add(nextChapterCommand, icon("chapter-next"), QObject::tr("Next Chapter"), Qt::CTRL | Qt::Key_PageDown);
    add(previousSectionCommand, icon("section-previous"), QObject::tr("Previous Section"), Qt::CTRL | Qt::Key_Up);
    add(nextSectionCommand, icon("section-next"), QObject::tr("Next Section"), Qt::CTRL | Qt::Key_Down);
    // Holding the key down goes on stepping through places, chapters or sections. The loop looks
    // up the actions by number, so it must stay below the lines that add them.
    for (const int step : {backCommand, forwardCommand, previousChapterCommand, nextChapterCommand,
                           previousSectionCommand, nextSectionCommand})
        commands.action(step)->setAutoRepeat(true);
    add(toggleContentsCommand, icon("toc"), QObject::tr("Toggle TOC"));
    add(toggleSyncCommand, icon("sync"), QObject::tr("Toggle Sync"));
    add(syncVerseCommand, {}, QObject::tr("Sync"));
    add(sourceBookCommand, icon("source"), QObject::tr("Go To Source Book"));

    add(addNoteCommand, icon("note-add"), QObject::tr("Add Annotation"), Qt::Key_F4);
    // Connected to the action itself, so it runs however the command is triggered, by F4, a menu
    // or a button, besides what the document does.
    QObject::connect(commands.action(addNoteCommand), &QAction::triggered, &SlippedKeys::meanOnce);
    add(noteBarCommand, icon("notes"), QObject::tr("Annotations"));
    add(addBookmarkCommand, icon("bookmark"), QObject::tr("Add Bookmark"));
    add(editBookmarkCommand, {}, QObject::tr("Edit Bookmark"));
    add(removeBookmarkCommand, {}, QObject::tr("Delete Bookmark"));
    add(highlightCommand, icon("highlight"), QObject::tr("Highlight Selection"));
    add(deleteHighlightCommand, icon("highlight-delete"), QObject::tr("Delete Highlight"));
    // One command for each colour of the table, with the number, name and colour taken from there,
    // so a colour added to the table gets its command without a change here. The icon is drawn
    // from the colour value and not loaded by name.
    for (const HighlightColor& color : highlightColors())
        commands.add(color.command, QObject::tr(color.name))->setIcon(highlightIcon(color.color));

    add(markReadCommand, icon("day-read"), QObject::tr("Mark As Read"));
    add(verticalLayoutCommand, icon("tile-vertical"), QObject::tr("Vertical View"));
    add(horizontalLayoutCommand, icon("tile-horizontal"), QObject::tr("Horizontal View"));
    add(editParallelBookCommand, icon("edit"), QObject::tr("Edit parallel book"));
    add(parallelViewCommand, icon("parallel"), QObject::tr("Parallel View"));
    add(editItemCommand, icon("edit"), QObject::tr("Edit Item"));
    add(addItemCommand, icon("add"), QObject::tr("Add Item"), Qt::Key_Insert);
    add(removeItemCommand, icon("remove"), QObject::tr("Remove Item"));

    add(openArticleCommand, {}, QObject::tr("Open article"));
    add(openFullArticleCommand, icon("globe"), QObject::tr("Open full article"));
    add(removeArticleCommand, icon("delete"), QObject::tr("Remove article"));
    add(removeAllArticlesCommand, {}, QObject::tr("Remove all articles"));

    // The commands for a list of bookmarks. They have numbers of their own although "Delete
    // Bookmark" is also the text of a page command, as they act on the listed entry and not on a
    // mark in a page.
    add(goToListedCommand, icon("source"), QObject::tr("Go to Bookmark"));
    add(editListedCommand, icon("edit"), QObject::tr("Edit Bookmark..."));
    add(deleteListedCommand, icon("delete"), QObject::tr("Delete Bookmark"));
    add(categoriesCommand, icon("bookmarks"), QObject::tr("Categories..."));
}

/// The choices of how books are displayed, one command each. They hold for all windows.
void addDisplayCommands(Commands& commands, const CContentOptions& options,
                        CLMSetting<std::int32_t> CLMSettings::*setting)
{
    // The number of an entry serves twice: as the number of its command and as the value kept in
    // the setting. So choosing an entry checks it and unchecks the others of the same setting,
    // with no further bookkeeping. `setting` points to a member, which lets one function serve
    // font face, font size and layout. The lambdas copy the number because the options belong to a
    // local object of addBookViews and are gone when a command runs.
    for (const CContentOptions::Entry& entry : options.GetOptions())
        commands.add(
            entry.number, QString::fromStdString(entry.name),
            {.run =
                 [setting, number = entry.number] {
                     (*CLMSettings::Instance()).*setting = number;
                     // The setting has to be written before this and the refresh, or the views
                     // would be shown with the old choice.
                     CLMHtmlView::ShowNewStyles();
                     RefreshAllDocumentViews();
                 },
             .isChecked = [setting, number = entry.number] { return (*CLMSettings::Instance()).*setting == number; }});
}

/// What the reader has from elsewhere.
void addOnlineViews(MainWindow& window)
{
    // The kinds of online views may be open in several windows at a time.
    window.documents().add({.type = dtOnlinePage,
                            .name = "online.lanternist",
                            .title = QObject::tr("Web Page"),
                            .icon = icon("globe"),
                            .severalWindows = true,
                            .create = [] { return std::make_unique<CLMSimpleOnlineDoc>(); }});
    window.documents().add({.type = dtOnlineBible,
                            .name = "bibleonline.lanternist",
                            .title = QObject::tr("Bible on the Web"),
                            .icon = icon("globe"),
                            .severalWindows = true,
                            .create = [] { return std::make_unique<CLMBibleOnlineDoc>(); }});
    // PDF books are entered under two names. Only the one that starts with a dot gets a file
    // filter: for "pdf.lanternist" the first character is 'p' and the filter stays empty, for
    // ".pdf" it is set. So the filter is there once and not twice.
    for (const char* const name : {"pdf.lanternist", ".pdf"})
        window.documents().add({.type = dtPdf,
                                .name = name,
                                .title = QObject::tr("PDF Book"),
                                .icon = icon("book"),
                                .severalWindows = true,
                                .create = [] { return std::make_unique<CLMPdfDoc>(); },
                                .fileFilter = *name == '.' ? QObject::tr("PDF files (*.pdf)") : QString()});
    // The path of the user data is asked for when a feed is opened, not when this entry is added.
    window.documents().add(
        {.type = dtRss,
         .name = "rss.lanternist",
         .title = QObject::tr("Feed"),
         .icon = icon("feed"),
         .severalWindows = true,
         .create = [] { return std::make_unique<CLMRssReportDoc>(LM::services().m_paths.GetUserDataFile()); }});
}

} // namespace

void addBookViews(MainWindow& window)
{
    addPageCommands(window.commands());
    // The lambda keeps a reference to the window, so the window must outlive its commands.
    window.commands().add(printSetupCommand, QObject::tr("Print Setup..."), {[&window] { setUpPaper(&window); }});
    addEditorCommands(window.commands());
    // Needed only while the commands are being added; the three calls below read their options
    // from it at once.
    const CLMContentFormat format;
    addDisplayCommands(window.commands(), format.GetFontFaceOptions(), &CLMSettings::m_bookfontface);
    addDisplayCommands(window.commands(), format.GetFontSizeOptions(), &CLMSettings::m_bookfontsize);
    addDisplayCommands(window.commands(), format.GetLayoutOptions(), &CLMSettings::m_bookbibleview);
    // Gives a reference to the stored value, so that one lambda serves both to flip it and to read
    // it for the check mark. The written return type is needed: without it the lambda would return
    // a copy, which can't be assigned to.
    const auto showsNumbers = []() -> bool& { return CLMSettings::Instance()->m_strongsnumbers.m_value; };
    window.commands().add(strongsNumbersCommand, QObject::tr("Strong's Numbers"),
                          {.run =
                               [showsNumbers] {
                                   // Unlike the display choices above, this only has the styles
                                   // shown anew and doesn't refresh the documents.
                                   showsNumbers() = !showsNumbers();
                                   CLMHtmlView::ShowNewStyles();
                               },
                           .isChecked = showsNumbers});

    // The filter is put together right here from the patterns of the book factory, so the factory
    // must exist before addBookViews is called. Patterns "*.a" and "*.b" would give "Books (*.a
    // *.b)", the form that Qt's file dialogs read. The book cache is needed only later, when a
    // book is opened.
    window.documents().add(
        {.type = dtBook,
         .title = QObject::tr("Book"),
         .icon = icon("book"),
         .severalWindows = true,
         .create = [] { return std::make_unique<CLMBookDoc>(*LM::services().m_bookCache); },
         .fileFilter = QObject::tr("Books (%1)").arg(LM::services().m_bookFactory->GetNamePatterns().join(u' '))});
    // severalWindows isn't set, so its default holds, as it does for the parallel views, the
    // bookmarks and the annotation library.
    window.documents().add({.type = dtReadingPlan,
                            .name = "drp.lanternist",
                            .title = QObject::tr("Daily Reading Plans"),
                            .icon = icon("reading"),
                            .create = [] { return std::make_unique<CLMDrpDoc>(LM::services()); }});
    // Here the name is a file ending, and the filter must name the same one.
    window.documents().add({.type = dtParallel,
                            .name = ".lmp",
                            .title = QObject::tr("Parallel View"),
                            .icon = icon("parallel"),
                            .create = [] { return std::make_unique<CLMParaDoc>(); },
                            .fileFilter = QObject::tr("Parallel books (*.lmp)")});
    window.documents().add({.type = dtGospels,
                            .name = "gospel.lanternist",
                            .title = QObject::tr("Parallel Gospels"),
                            .icon = icon("gospels"),
                            .create = [] { return std::make_unique<CLMGospelDoc>(); }});
    // Shares the type dtBook with the entry for books above and differs from it by its name, so
    // the type alone doesn't identify an entry.
    window.documents().add({.type = dtBook,
                            .name = ".udf",
                            .title = QObject::tr("User Book"),
                            .icon = icon("book"),
                            .severalWindows = true,
                            .create = [] { return std::make_unique<CLMUserBookDoc>(*LM::services().m_bookCache); }});
    window.documents().add({.type = dtBookmarks,
                            .name = "bookmarks.lanternist",
                            .title = QObject::tr("Bookmarks and Highlights"),
                            .icon = icon("bookmarks"),
                            .create = [] {
                                // Looked up when the window is opened. The annotation store and
                                // the library must both be there by then.
                                const LM::CLMGlobalObjects& services = LM::services();
                                return std::make_unique<CLMBookmarksDoc>(*services.m_annotations, *services.m_library);
                            }});
    window.documents().add({.type = dtAnnotationLibrary,
                            .name = "annotlib.lanternist",
                            .title = QObject::tr("Annotation Library"),
                            .icon = icon("note-library"),
                            .create = [] { return std::make_unique<CLMAnnotLibDoc>(); }});
    addOnlineViews(window);
}

} // namespace lm
