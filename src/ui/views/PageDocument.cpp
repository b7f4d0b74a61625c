/*
 * Joins a web page to the window, the menus and the commands around it. The constructor connects
 * the page's signals and registers the commands as pairs of lambdas, one that runs and one that
 * says whether it may. Those lambdas ask the page for its selection, its history or what was last
 * hit when they are called, so RefreshCommands() has to follow whatever changes the answers.
 * Commands that go by GetPage() follow the reader into another page if a derived class names one,
 * while those on m_page stay with the document's own.
 */
#include "views/PageDocument.h"

#include "kit/Icons.h"
#include "kit/ShellOpen.h"
#include "kit/SlippedKeys.h"
#include "libraryui/SpokenWords.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "markup/PageFrames.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"
#include "views/BookSearch.h"
#include "views/ContentsWindow.h"
#include "views/Links.h"
#include "views/Menus.h"
#include "views/Passages.h"
#include "web/WebScheme.h"

#include <QMenu>
#include <QStatusBar>
#include <QWebEngineContextMenuRequest>
#include <QWebEngineHistory>
#include <QWebEngineSettings>

using namespace lm;

PageDocument::PageDocument(QWidget* window, CLMHtmlView* page)
    : CLMDocBase(window)
    , m_page(page)
{
    // Else each page that follows another window would make its own the active one.
    page->settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    // The lambdas registered here call virtual methods such as GetPage() and HasText() only when
    // they run, and so reach the overrides of a derived class. Called directly from this
    // constructor, the same methods would be those of PageDocument, as the derived part doesn't
    // exist yet.
    AddPageCommands();
    AddWordCommands();
    AddWordSearches();
    connect(page, &CLMHtmlView::contextMenuRequested, this, [this](const QPoint& position) {
        ShowMenu(position, [this](QMenu& menu) {
            if (isOutsideAddress(m_page->GetHitInfo().m_link))
                addCommands(menu, {openLinkCommand, 0});
            // The request can be null. Then isPicture is false, and the test below stops before it
            // uses the pointer.
            const QWebEngineContextMenuRequest* const there = m_page->lastContextMenuRequest();
            const bool isPicture = there && there->mediaType() == QWebEngineContextMenuRequest::MediaTypeImage;
            if (isPicture && !there->isContentEditable()) { // a writer's click has selected it
                menu.addAction(icon("copy"), tr("Copy Picture"), m_page,
                               [this] { m_page->triggerPageAction(QWebEnginePage::CopyImageToClipboard); });
                menu.addSeparator();
            }
            // This answer decides whether the menu appears at all: on false, ShowMenu() deletes it
            // together with the entries added above.
            return BuildContextMenu(menu);
        });
    });
    connect(page, &CLMHtmlView::linkHovered, this, [this](const QString& address) {
        const std::string link = address.toStdString();
        // A link that can't be converted is described as it stands. A document without a book
        // passes an empty BookId.
        const std::string url = ConvertBookLinkToUrl(link, GetBookId().value_or(BookId())).value_or(link);
        MainWindow::get()->statusBar()->showMessage(address.isEmpty() ? QString() : DescribeLink(url));
    });
    // In a window of another kind the cast gives null, and nobody is told there about typing in
    // vain.
    if (auto* const contents = dynamic_cast<ContentsWindow*>(window)) {
        connect(contents, &ContentsWindow::typedInVain, page, &CLMHtmlView::AnswerTypist);
        connect(page, &CLMHtmlView::typedInVain, this, [this, contents] {
            contents->TellOfPlace(SlippedKeys::hasLostText()
                                      ? CLMBookDoc::TellOfClosedText(this)
                                      : tr("This text can only be read.") + u' ' + FindWhereToWrite());
            m_isTellingWhereToWrite = true;
        });
        connect(&MainWindow::get()->documents(), &Documents::activated, contents,
                [this, contents](const CLMDocBase* document) {
                    // The flag is tested last and cleared in the same step. After typing in vain
                    // here, activating this same document changes nothing, activating a second one
                    // takes the message back, and activating a third leaves alone whatever the
                    // window says by then.
                    if (document != this && std::exchange(m_isTellingWhereToWrite, false))
                        contents->TellOfPlace({}); // he may have done it since
                });
    }
    // A new selection decides whether Copy is enabled, and a loaded page whether Back and Forward
    // are.
    connect(page, &CLMHtmlView::selectionSettled, this, &PageDocument::RefreshCommands);
    connect(page, &CLMHtmlView::loadFinished, this, &PageDocument::RefreshCommands);
}

QString PageDocument::FindWhereToWrite()
{
    return CLMBookDoc::FindWhereToWrite(this);
}

void PageDocument::ShowMenu(const QPoint& position, const std::function<bool(QMenu&)>& build)
{
    MainWindow* const window = MainWindow::get();
    // Comes before `build`, so that the entries are made and enabled for this document and not for
    // the one that was active before the click.
    window->documents().activate(this);
    auto* const menu = new QMenu(GetMainView());
    // popup() returns while the menu is still open, so the menu can't live on the stack and has to
    // delete itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (!build(*menu)) {
        // A menu that was never shown never closes, so WA_DeleteOnClose wouldn't free it.
        delete menu;
        return;
    }
    RefreshCommands();
    menu->popup(position);
}

void PageDocument::RefreshCommands() const
{
    // Page signals lead here too, and without a main window there is nothing to refresh.
    if (MainWindow* const window = MainWindow::get())
        window->commands().refresh();
}

void PageDocument::Retrace(const QWebEngineHistoryItem& place)
{
    // The address comes from the history item because goToItem() only starts the load: just after
    // it, the page may still give the address it is leaving.
    const std::string url = fromWebAddress(place.url());
    m_page->history()->goToItem(place);
    FollowPage(url);
}

void PageDocument::LeadNotesToBooks()
{
    // Call this only for a document whose main view is a ContentsWindow, as the result of the cast
    // is used without a check.
    auto* const window = dynamic_cast<ContentsWindow*>(GetMainView());
    // What was said about a place no longer holds once the page loads another.
    connect(m_page, &CLMHtmlView::loadStarted, window, [window] { window->TellOfPlace({}); });
    AddCommand(addNoteCommand, {[this, window] {
                   m_page->AfterKeys([this, window] {
                       // Takes back the refusal of an earlier try, which would otherwise stay when
                       // this one succeeds.
                       window->TellOfPlace({});
                       // A copy, so that it stays the same whatever the page's hit information
                       // becomes while the link opens.
                       const std::string verse = m_page->GetHitInfo().m_verse;
                       if (verse.empty() || verse.front() == '#')
                           return window->TellOfPlace(tr("There is no verse here to write about."));
                       // The verse is opened in its book before the note is begun, since the note
                       // belongs there and not in this window.
                       OpenLinkFromBookView(this, verse);
                       CLMBookDoc::WriteNoteFrom(this);
                   });
               }});
}

void PageDocument::AddPageCommands()
{
    // isEnabled also keeps Retrace() from being given a history item that doesn't exist.
    AddCommand(backCommand, {.run = [this] { Retrace(m_page->history()->backItem()); },
                             .isEnabled = [this] { return m_page->history()->canGoBack(); }});
    AddCommand(forwardCommand, {.run = [this] { Retrace(m_page->history()->forwardItem()); },
                                .isEnabled = [this] { return m_page->history()->canGoForward(); }});
    AddCommand(copyCommand, {.run = [this] { GetPage()->CopySelection(); },
                             .isEnabled = [this] { return GetPage()->HtmlHasTextSelection(); }});
    const auto hasText = [this] { return HasText(); };
    AddCommand(sendDocumentCommand,
               {.run =
                    [this] {
                        // Has to come before the script collects the text, or the letter would
                        // lack what is added for it.
                        CompletePage();
                        // The script answers later through the callback, so the mail is made there
                        // and not after this call.
                        m_page->AskPageScript("getTextToSend", {GetPaperTitle()}, [this](const QVariant& html) {
                            mailPage(makePage(m_page->CleanCopy(html.toString().toStdString())));
                        });
                    },
                .isEnabled = hasText});
    AddCommand(selectAllCommand, {.run = [this] {
                   GetPage()->SelectAll();
                   // Copy becomes available with the selection just made.
                   RefreshCommands();
               }});
    // Takes Print or PrintPreview as a pointer to member, so that both prepare the page and choose
    // its title alike. With a paper title of "John 3:16", a page other than m_page is headed
    // "Annotation on John 3:16".
    const auto print = [this](auto onPaper) {
        CompletePage();
        CLMHtmlView* const page = GetPageToPrint();
        // The note in which the reader writes is a page of its own.
        const QString title = page == m_page ? GetPaperTitle() : tr("Annotation on %1").arg(GetPaperTitle());
        (page->*onPaper)(title, GetPaperSource());
    };
    AddCommand(printCommand, {.run = [print] { print(&CLMHtmlView::Print); }, .isEnabled = hasText});
    AddCommand(printPreviewCommand, {.run = [print] { print(&CLMHtmlView::PrintPreview); }, .isEnabled = hasText});
    // ShellOpen() gets the link unchanged. It is isEnabled that holds back links for which
    // isOutsideAddress() is false.
    AddCommand(openLinkCommand, {.run = [this] { ShellOpen(GetPage()->GetHitInfo().m_link); },
                                 .isEnabled = [this] { return isOutsideAddress(GetPage()->GetHitInfo().m_link); }});
}

void PageDocument::AddWordCommands()
{
    AddCommand(pronounceWordCommand, {.run = [this] { Pronounce(GetPage()->GetHitInfo().m_word); },
                                      .isEnabled = [this] { return CanPronounce(GetPage()->GetHitInfo().m_word); }});
    // One command under two ids, so that both look up the same word in the same way.
    const Command quickDefine{.run =
                                  [this] {
                                      const CLMHtmlHitInfo& hit = GetPage()->GetHitInfo();
                                      // The dictionary form is what gets looked up, while
                                      // isEnabled goes by the word as it stands on the page.
                                      const QString& word = hit.GetDictionaryForm(hit.m_word);
                                      MainWindow::get()->ShowQuickDefine(
                                          QCursor::pos(), MakeQuickDefineUrl(word.toStdString(), hit.m_strongsNumber));
                                  },
                              .isEnabled = [this] { return !GetPage()->GetHitInfo().m_word.isEmpty(); }};
    AddCommand(quickDefineCommand, quickDefine);
    AddCommand(quickDefineWordCommand, quickDefine);
    AddCommand(morphologyCommand, {.run = [this] {
                   const CLMHtmlHitInfo& hit = GetPage()->GetHitInfo();
                   MainWindow::get()->ShowMorphology(QCursor::pos(),
                                                     MakeMorphoUrl(hit.m_inflected, hit.m_morphology, hit.m_lemma));
               }});
}

void PageDocument::AddWordSearches()
{
    // The lambdas keep `range` as a bare pointer, so it has to be a string that outlives the
    // document, like the constants below. GetSearchedBooks() is asked at each search and not here,
    // which lets an override answer for the books of the moment.
    const auto add = [this](int command, const char* range) {
        AddCommand(command,
                   {.run = [this, range] { SearchWord(m_page->GetHitInfo().m_word, GetSearchedBooks(), range); },
                    .isEnabled = [this] { return !m_page->GetHitInfo().m_word.isEmpty(); }});
    };
    // This command and the next search the same range and differ only in their ids.
    add(searchForCommand, wholeBible);
    add(searchBibleCommand, wholeBible);
    add(searchOldTestamentCommand, oldTestament);
    add(searchNewTestamentCommand, newTestament);
}

std::vector<BookId> PageDocument::GetSearchedBooks() const
{
    return GetDefaultBible();
}
