/*
 * Runs the windows for web pages, for PDF files and for Bibles on the web. All three lead to
 * ShowAddress, which skips an address that is already open, gives a window without a book a
 * provisional title and sends the browser there. The PDF window adds a watch on the file, paging
 * by key presses and printing of the file itself. The Bible window overrides OnSync, which the
 * plain web window leaves empty, and builds an address from its pattern for each verse it is told
 * of.
 */
#include "views/online/OnlineDoc.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "libraryui/LibraryCommands.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/Download.h"
#include "views/Links.h"
#include "views/Menus.h"
#include "views/online/OnlineView.h"
#include "web/Printer.h"

#include <QFileInfo>
#include <QKeyEvent>
#include <QPointer>
#include <QTemporaryDir>
#include <QTimer>

using namespace lm;

namespace
{

/// What a window shows without asking anybody: no other program, and nothing of the reader's.
bool isForWindow(const std::string& url)
{
    // An address without a scheme, the empty one included, gives an empty scheme and so false.
    const QString scheme = QUrl(QString::fromStdString(url)).scheme();
    return scheme == u"http" || scheme == u"https" || scheme == u"file";
}

} // namespace

// --- pages of the web

CLMSimpleOnlineDoc::CLMSimpleOnlineDoc()
    : CLMSimpleOnlineDoc(new OnlineWindow)
{
}

// The window comes in as a parameter because the base class needs it and its page before m_window
// is set.
CLMSimpleOnlineDoc::CLMSimpleOnlineDoc(OnlineWindow* window)
    : PageDocument(window, window->page())
    , m_window(window)
{
    CLMSimpleOnlineView* const page = window->page();
    // Asked anew at each use, so the commands work on the page that is open then and not on the
    // first one.
    const auto address = [this] { return QString::fromStdString(GetURL()); };
    AddCommand(addWebPageCommand, {.run = [address, page] { AddWebPage(MainWindow::get(), address(), page->title()); },
                                   .isEnabled = [address] { return isOutsideAddress(address()); }});
    AddCommand(refreshBooksCommand, {.run = [page] { page->reload(); }});
    // When a page wants a new window, a document of its own is opened and its view handed back to
    // take the content.
    page->SetWindowMaker([]() -> CLMSimpleOnlineView* {
        CLMDocBase* const document = OpenDocumentFile(GetDocTypePseudoName(dtOnlinePage));
        return FindDocView<CLMSimpleOnlineView>(document);
    });
    connect(page, &QWebEngineView::titleChanged, this, [this](const QString& title) {
        // A book keeps its title from the library; other windows take that of the page, once it
        // has one.
        if (!GetBookId() && !title.isEmpty())
            SetTitle(title);
    });
    connect(page, &CLMHtmlView::linkClicked, this, &FollowLinkFromOutside);
    connect(page, &CLMHtmlView::linkRested, this, [this](const QString& address) {
        if (const std::string target = GetLinkTarget(address); IsPlaceInBooks(target))
            ShowLinkHoverInfo(this, target);
    });
}

void CLMSimpleOnlineDoc::SetBookRecord(const LMLibrary::BookPtr& record)
{
    PageDocument::SetBookRecord(record);
    if (!record)
        return;
    // The title is set here because ShowAddress makes one up only for windows without a book.
    SetTitle(record->TITLE);
    ShowAddress(record->LOCATION.toStdString());
}

void CLMSimpleOnlineDoc::ShowLocation(const CLMLocationPtr& location)
{
    if (const auto page = std::dynamic_pointer_cast<CLMInternetLocation>(location))
        ShowAddress(page->GetURL());
}

void CLMSimpleOnlineDoc::Sync(const std::string& url, bool force)
{
    // Only a forced call with an address for the browser is handled here; anything else is left to
    // the base class.
    if (force && isForWindow(url))
        ShowAddress(url);
    else
        PageDocument::Sync(url, force);
}

void CLMSimpleOnlineDoc::ShowAddress(const std::string& url)
{
    // Keeps the page from loading again, and its title from falling back to the address.
    if (url == GetURL())
        return;
    if (!GetBookId()) { // until the page tells its own
        const QUrl address(QString::fromStdString(url));
        // A file on the disk goes by its name, another address by what follows "://".
        SetTitle(address.isLocalFile() ? address.fileName() : QString::fromStdString(url.substr(url.find("://") + 3)));
    }
    m_window->page()->Navigate(url);
}

std::string CLMSimpleOnlineDoc::GetURL() const
{
    return m_window->page()->GetPlace();
}

bool CLMSimpleOnlineDoc::BuildContextMenu(QMenu& menu)
{
    addCommands(menu, {backCommand, forwardCommand, 0, addWebPageCommand, 0});
    addWordCommands(menu, *m_window->page(), {pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
    addCommands(menu, {0, copyCommand, selectAllCommand, 0, sendDocumentCommand, 0, printCommand});
    return true;
}

bool CLMSimpleOnlineDoc::BuildTaskMenu(QMenu& menu)
{
    addTasks(menu, tr("View Tasks"), {addWebPageCommand, 0, selectAllCommand, copyCommand, 0, printCommand});
    addPageTasks(menu, *m_window->page(), false);
    return true;
}

// --- PDF files

CLMPdfDoc::CLMPdfDoc()
{
    // The viewer is a page of the browser's own, which is told what to do by its keys.
    const auto press = [this](int key) {
        // The focus proxy is the widget inside the view that takes the keys. It gets both the
        // press and the release, as from a real keyboard.
        GetPage()->setFocus();
        QWidget* const viewer = GetPage()->focusProxy();
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, Qt::NoModifier);
            QCoreApplication::sendEvent(viewer, &event);
        }
    };
    AddCommand(backCommand, {.run = [press] { press(Qt::Key_Left); }});
    AddCommand(forwardCommand, {.run = [press] { press(Qt::Key_Right); }});
    AddCommand(printCommand, {[this] { Print(); }});
    // The window is a preview already, and no page that a letter could hold.
    for (const int command : {printPreviewCommand, sendDocumentCommand})
        AddCommand(command, {.run = [] {}, .isEnabled = [] { return false; }});

    constexpr int pause = 500; // in milliseconds: it is written in pieces
    // Each change starts the single-shot timer over, so the reload waits until the file has been
    // quiet for half a second.
    auto* const written = new QTimer(this);
    written->setSingleShot(true);
    written->setInterval(pause);
    connect(&m_file, &QFileSystemWatcher::fileChanged, written, qOverload<>(&QTimer::start));
    connect(written, &QTimer::timeout, this, [this] {
        const QString path = QUrl(QString::fromStdString(GetURL())).toLocalFile();
        // The size is 0 for a missing file as well as for an empty one; the page then stays as it
        // is.
        if (!QFileInfo(path).size())
            return;
        // The watcher drops a path when its file is removed or replaced, so it has to be added
        // again.
        m_file.addPath(path); // another file may have taken its place
        GetPage()->reload();
    });
}

void CLMPdfDoc::OnOpenDocument(const QString& path)
{
    // Folders and paths that lead nowhere are ignored.
    if (QFileInfo(path).isFile())
        ShowFile(path);
}

void CLMPdfDoc::SetBookRecord(const LMLibrary::BookPtr& record)
{
    CLMDocBase::SetBookRecord(record);
    if (!record)
        return;
    if (isOutsideAddress(record->LOCATION))
        ShowAddress(record->LOCATION.toStdString());
    else
        ShowFile(record->LOCATION);
    // Has to come last: ShowFile names the window after the file, and that would replace the title
    // of the book.
    SetTitle(record->TITLE);
}

void CLMPdfDoc::Sync(const std::string& url, bool force)
{
    if (!GetBookId())
        CLMSimpleOnlineDoc::Sync(url, force);
}

void CLMPdfDoc::ShowFile(const QString& path)
{
    ShowAddress(QUrl::fromLocalFile(path).toEncoded().toStdString());
    // Replaces the file name that ShowAddress may have set; only the last suffix goes, so
    // "a.b.pdf" becomes "a.b".
    SetTitle(QFileInfo(path).completeBaseName());
    m_file.addPath(path);
}

/// The viewer's page would be printed as it looks; the file itself comes out whole. One on the web is fetched for it.
/// The reader is asked before that: later he may write elsewhere.
void CLMPdfDoc::Print()
{
    const auto tell = [](const QString& reason) {
        ShowMessageTaskDialog(MainWindow::get(), reason, tr("The file was not printed"), OkButton, TaskIcon::warning);
    };
    QString title = GetTitle();
    if (title.endsWith(QStringLiteral(".pdf"), Qt::CaseInsensitive)) // as the viewer calls an opened file
        title.chop(4);
    // The window may be closed while the reader chooses a printer. The guard is null then, and
    // nothing of this object may be touched.
    const QPointer guard = this;
    const std::shared_ptr<QPrinter> printer = choosePrinter(title);
    if (!printer || !guard)
        return;
    const auto print = [printer](const QString& path, const std::shared_ptr<QTemporaryDir>& folder) {
        // The callback does nothing but hold the folder, so the temporary copy isn't deleted as
        // long as the callback exists. For a file of the reader's own there is no folder.
        printFile(*printer, path, [folder] {});
    };
    const QUrl place(QString::fromStdString(GetURL()));
    if (place.isLocalFile())
        return print(place.toLocalFile(), nullptr);

    // Shared, because the folder has to outlast this method: it goes from here to the handler
    // below and on into the print callback. The directory is removed with its last owner.
    const auto folder = std::make_shared<QTemporaryDir>();
    const QString copy = folder->filePath(QStringLiteral("book.pdf"));
    // The limits are 1 << 30 = 1,073,741,824 bytes, which is one gibibyte, and one hour.
    auto* const download = new CLMDownload({.bytes = 1 << 30, .whole = std::chrono::hours(1)});
    // If the window closes first, the download goes with it, and neither printing nor a message
    // follows.
    download->setParent(this);
    connect(
        download, &CLMDownload::finished, this,
        [=](const QByteArray&, const QString& problem) {
            // The handler is queued and runs from the event loop; deleteLater puts off the
            // deletion until it has returned.
            download->deleteLater();
            problem.isEmpty() ? print(copy, folder) : tell(problem);
        },
        Qt::QueuedConnection);
    download->Start(place, copy);
}

// --- Bibles on the web

void CLMBibleOnlineDoc::SetBookRecord(const LMLibrary::BookPtr& record)
{
    CLMDocBase::SetBookRecord(record);
    if (!record)
        return;
    SetTitle(record->TITLE);
    // The pattern has to be there before OnSync, which builds the first address from it. That
    // first place is book 1, chapter 1, verse 0.
    m_urlPattern = record->LOCATION;
    const BCV start(1, 1, 0);
    OnSync(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCVRange{start, start})), false);
}

/// Whatever the reader's mode for following is: this is what such a window is for.
void CLMBibleOnlineDoc::OnSync(const CLMLocationPtr& location, bool)
{
    const std::string address = location ? GetAddressOf(*location) : std::string();
    if (address.empty())
        return;
    // Kept as it was asked for: a site may redirect, and IsAt would then fail to recognise the
    // place by the browser's address.
    m_asked = address;
    ShowAddress(address);
}

bool CLMBibleOnlineDoc::IsAt(const CLMLocation& location) const
{
    return !m_asked.empty() && GetAddressOf(location) == m_asked;
}

std::string CLMBibleOnlineDoc::GetAddressOf(const CLMLocation& location) const
{
    const LM::CLMGlobalObjects& services = LM::services();
    const auto* const place = dynamic_cast<const CLMBookLocation*>(&location);
    const bool isVerse =
        place && place->GetReference() && place->GetReference()->GetKind() == CLMBookReference::Kind::Verses;
    // Without a default Bible in the library there is no address for any verse.
    if (!isVerse || !FindDefaultBible(*services.m_library))
        return {};
    const CLMBookMap& map = *services.m_bookMap;
    // Only the start of a range counts, and it is turned into the usual numbering first, as the
    // site knows nothing of the numbering used here.
    const BCV& start = place->GetReference()->GetRange().start;
    const std::string verse = FormatBCVEx(map, map.InTranslation(start, CLMBookMap::usualNumbering), true);
    QByteArray url = m_urlPattern.toUtf8();
    // Encoding keeps spaces and colons from breaking the address: "John 3:16" would go in as
    // "John%203%3A16". Each "%1%" in the pattern is replaced.
    return url.replace("%1%", QUrl::toPercentEncoding(QString::fromStdString(verse))).toStdString();
}
