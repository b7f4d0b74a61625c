/*
 * Adds feeds, PDF files and web pages to the library and edits their records, each through a
 * dialog with a check function. The check looks at what was typed, turns it into the location to
 * store and answers with the problems for title and address, where empty texts mean that there are
 * none. When adding, the record is written after the dialog was accepted; when editing, the check
 * itself writes it. Feeds can also come in bulk from an OPML list, without a dialog for each.
 */
#include "libraryui/LibraryCommands.h"

#include "base/ChosenFile.h"
#include "base/SafeFile.h"
#include "base/XmlData.h"
#include "core/GlobalObjects.h"
#include "kit/ProgressWnd.h"
#include "kit/TaskDialog.h"
#include "libraryui/ownbooks/AddBookDialogs.h"
#include "libraryui/ownbooks/NewRecord.h"
#include "locations/InternalUrl.h"
#include "shell/UIEvents.h"
#include "userdata/Download.h"
#include "userdata/RssFeedStore.h"
#include "volinstall/Volinstall.h"

#include <QFileDialog>
#include <QRegularExpression>
#include <QThread>
#include <QUrl>

using LM::services;
using namespace lm;
using LMLibrary::BookPtr;
using LMLibrary::FolderPtr;

namespace
{

LMLibrary::CLibrary& library()
{
    return *services().m_library;
}

QString message(const char* name)
{
    return GetTaskDialogContent(QString::fromLatin1(name));
}

/// Addresses are typed as people say them.
QString completeAddress(QString typed)
{
    // Feeds are often named "feed://…", or "feed:https://…".
    static const QRegularExpression feed("^feed:(//)?", QRegularExpression::CaseInsensitiveOption);
    typed.remove(feed);
    for (const char* scheme : {"http://", "https://", "ftp://", "file://"})
        if (typed.startsWith(QLatin1String(scheme), Qt::CaseInsensitive))
            return typed;
    return "http://" + typed;
}

/// Reads a feed for the first time, which also stores it. The answer is what went wrong, or empty.
QString loadFeed(QWidget* parent, const std::string& url, QString& title)
{
    CLMRssFeedStore feeds(services().m_paths.GetUserDataFile());
    // Without a value, no answer has come yet; an empty text means that the feed was read, any
    // other says what went wrong.
    std::optional<QString> result;
    QObject::connect(&feeds, &CLMRssFeedStore::refreshed, [&](const QString& problem) { result = problem; });
    feeds.Refresh(url);

    CProgressWnd progress(parent, QObject::tr("Reading the feed"));
    progress.SetRange(0, 0);
    progress.SetText(QString::fromStdString(url));
    progress.Show();
    // Waits for the refreshed signal while the window stays responsive. Three things end the loop:
    // an answer in result, the user cancelling, and the dialog being closed. The short sleep keeps
    // it from taking a whole processor core.
    while (!result && !progress.cancelled() && parent->isVisible()) { // he may close the dialog behind it
        progress.PeekAndPump();
        QThread::msleep(10); // The feed comes when it comes.
    }
    title = QString::fromStdString(feeds.GetChannel().title);
    // The loop ended without an answer, so the user cancelled or closed the dialog. That counts as
    // a problem too, and the feed isn't added.
    if (!result)
        return QObject::tr("The feed was not read.");
    return result->isEmpty() ? QString() : message("RSSLoadError") + QStringLiteral(": ") + *result;
}

/// Shows a dialog with the book's record and stores what has changed.
void edit(CLMBaseAddBookDialog& dialog, BookId id, const std::function<QString(const QString&)>& toLocation)
{
    // The book may be gone by now; then no dialog appears.
    const BookPtr book = library().FindBook(id);
    if (!book)
        return;
    dialog.SetEntry({book->TITLE, book->LOCATION});
    // Storing happens inside the check, so a failure can be answered as a problem of the entry.
    // The lambda refers to local variables, which live until exec returns.
    dialog.SetCheck([&](const BookEntry& entry) {
        // An address that the user left alone is stored exactly as it was; only a changed one goes
        // through toLocation.
        const QString address = entry.address == book->LOCATION ? entry.address : toLocation(entry.address);
        const bool isDone = changeRecord(book, entry.title, address);
        return BookEntry{isDone ? QString() : message("LibraryError"), {}};
    });
    dialog.exec();
}

} // namespace

// --- feeds

void AddRssFeed(QWidget* parent, const FolderPtr& folder)
{
    QString title;
    QString location;
    CLMAddRssDialog dialog(parent);
    // Fills location and title for the code after exec. Without an accepted dialog both are
    // dropped and no record is made.
    dialog.SetCheck([&](const BookEntry& entry) {
        const std::string url = completeAddress(entry.address).toStdString();
        location = QString::fromStdString(MakeRssUrl(url, 0));
        BookEntry problem;
        problem.address = library().FindBookByLocation(location) ? message("RSSExists") : loadFeed(&dialog, url, title);
        return problem;
    });
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (title.isEmpty())
        title = QUrl(dialog.GetLocation()).host();
    addRecord(parent, {ebcRssFeeds, library().CreateBookId(ebcRssFeeds), title, location, folder});
}

void EditRssFeed(QWidget* parent, BookId book)
{
    CLMEditRssDialog dialog(parent);
    edit(dialog, book, std::identity());
}

namespace
{

/// One level of the list; groups become folders. The answer is the number of feeds that are new.
int importOutlines(xmlNode* parent, const FolderPtr& folder)
{
    int count = 0;
    for (xmlNode* const outline : CLMXMLNodeList(parent, QStringLiteral("outline"))) {
        // The title attribute serves only where the text attribute is missing or empty.
        QString name = GetXmlAttribute(outline, QStringLiteral("text"));
        if (name.isEmpty())
            name = GetXmlAttribute(outline, QStringLiteral("title"));
        const QString url = GetXmlAttribute(outline, QStringLiteral("xmlUrl"));
        // An outline without an address is a group. Its feeds, at whatever depth, are counted into
        // the sum.
        if (url.isEmpty()) {
            if (!name.isEmpty())
                library().AddFolder(name, folder->PKID); // unless it is there
            // AddFolder's answer doesn't matter, since the folder may have been there before; this
            // lookup decides. Where it finds none, the feeds of the group go into the folder
            // above.
            const FolderPtr group = library().FindFolder(name, folder->PKID);
            count += importOutlines(outline, group ? group : folder);
            continue;
        }
        const QString address = completeAddress(url);
        const auto location = QString::fromStdString(MakeRssUrl(address.toStdString(), 0));
        // Each feed is in the library before the next is looked at, so one that the list names
        // twice counts once. The feeds aren't read here: the title comes from the list, or is the
        // address where the list has no name.
        if (CLMDownload::CanStart(QUrl(address)) && !library().FindBookByLocation(location))
            count += addRecord(nullptr, {ebcRssFeeds, library().CreateBookId(ebcRssFeeds), name.isEmpty() ? url : name,
                                         location, folder});
    }
    return count;
}

} // namespace

bool ImportFeeds(QWidget* parent)
{
    const QString path = QFileDialog::getOpenFileName(parent, QObject::tr("Import a list of feeds"), {},
                                                      QObject::tr("Lists of feeds (*.opml *.xml);;All files (*)"));
    if (path.isEmpty())
        return false;
    CLMXMLData list;
    // A file that can't be loaded and one without an OPML body end alike, with a null body and the
    // same message.
    xmlNode* const body = list.Load(path) ? SelectXmlNode(list.GetRoot(), QStringLiteral("/opml/body")) : nullptr;
    if (!body) {
        ShowAppTaskDialogWithContent(parent, QStringLiteral("RSSImportError"),
                                     QObject::tr("This file is no list of feeds. Feed readers export such lists as "
                                                 "\"OPML\"."));
        return false;
    }
    // Feeds outside any group land directly in the folder of the feeds. A count of zero is still a
    // success: the list was valid but had nothing new.
    const int count = importOutlines(body, library().GetFolderInfo(library().CategoryFolder(ebcRssFeeds)));
    ShowAppTaskDialogWithContent(parent, QStringLiteral("RSSImportSuccess"),
                                 count == 0   ? QObject::tr("This list has no feeds that the library lacks.")
                                 : count == 1 ? QObject::tr("One feed was added to the library.")
                                              : QObject::tr("%1 feeds were added to the library.").arg(count));
    return true;
}

// --- PDF files and web pages

void AddPdfBook(QWidget* parent, const FolderPtr& folder)
{
    QString location;
    CLMAddPdfDialog dialog(parent);
    // Title and address are checked independently, so one answer can name a problem with both.
    dialog.SetCheck([&location](const BookEntry& entry) {
        BookEntry problem;
        if (library().FindBook(entry.title))
            problem.title = message("PDFBookExists");
        try {
            location = typedPath(entry.address);
            // A file that isn't there is no problem: the book is entered with the path as typed.
            if (QFileInfo::exists(location)) { // else its disk may be out
                checkPdfFile(location);
                const QString books = services().m_paths.GetBooksFolder();
                // Waits for a title that is free, because the user can still change his entry or
                // cancel. The location is replaced by the path that TakeFromTemporary answers, and
                // that one goes into the record.
                if (problem.title.isEmpty())
                    location = LMVolinstall::CLMVolinstall(library(), *services().m_bookFactory, books)
                                   .TakeFromTemporary(location);
            }
        } catch (const FileError& error) {
            problem.address = QString::fromUtf8(error.what());
        }
        return problem;
    });
    if (dialog.exec() == QDialog::Accepted)
        addRecord(parent, {ebcPdfBooks, library().CreateBookId(ebcPdfBooks), dialog.GetTitle(), location, folder});
}

void EditPdfBook(QWidget* parent, BookId book)
{
    CLMEditPdfBookDialog dialog(parent);
    edit(dialog, book, typedPath);
}

void AddWebPage(QWidget* parent, const QString& url, const QString& title, const FolderPtr& folder)
{
    CLMAddWebPageDialog dialog(parent);
    dialog.SetEntry({title.isEmpty() ? QUrl(url).host() : title, url});
    dialog.SetCheck([](const BookEntry& entry) {
        const bool isThere = library().FindBookByLocation(completeAddress(entry.address)) != nullptr;
        return BookEntry{{}, isThere ? message("WebPageExists") : QString()};
    });
    if (dialog.exec() == QDialog::Accepted)
        addRecord(parent, {ebcWebPages, library().CreateBookId(ebcWebPages), dialog.GetTitle(),
                           completeAddress(dialog.GetLocation()), folder});
}

void EditWebPage(QWidget* parent, BookId book)
{
    CLMEditWebPageDialog dialog(parent);
    edit(dialog, book, completeAddress);
}
