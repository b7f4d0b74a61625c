#include "libraryui/LibraryCommands.h"

#include "base/XmlData.h"
#include "core/GlobalObjects.h"
#include "kit/ProgressWnd.h"
#include "kit/TaskDialog.h"
#include "libraryui/ownbooks/AddBookDialogs.h"
#include "libraryui/ownbooks/NewRecord.h"
#include "locations/InternalUrl.h"
#include "shell/UIEvents.h"
#include "userdata/RssFeedStore.h"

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
std::string completeAddress(QString typed)
{
    // Feeds are often named "feed://…", or "feed:https://…".
    static const QRegularExpression feed("^feed:(//)?", QRegularExpression::CaseInsensitiveOption);
    typed.remove(feed);
    for (const char* scheme : {"http://", "https://", "ftp://", "file://"})
        if (typed.startsWith(QLatin1String(scheme), Qt::CaseInsensitive))
            return typed.toStdString();
    return "http://" + typed.toStdString();
}

/// Reads a feed for the first time, which also stores it. The answer is what went wrong, or empty.
QString loadFeed(QWidget* parent, const std::string& url, std::string& title)
{
    CLMRssFeedStore feeds(services().m_paths.GetUserDataFile());
    std::optional<QString> result;
    QObject::connect(&feeds, &CLMRssFeedStore::refreshed, [&](const QString& problem) { result = problem; });
    feeds.Refresh(url);

    CProgressWnd progress(parent, QObject::tr("Reading the feed"));
    progress.SetRange(0, 0);
    progress.SetText(QString::fromStdString(url));
    progress.Show();
    while (!result && !progress.cancelled()) {
        progress.PeekAndPump();
        QThread::msleep(10); // The feed comes when it comes.
    }
    title = feeds.GetChannel().title;
    if (!result)
        return QObject::tr("The feed was not read.");
    return result->isEmpty() ? QString() : message("RSSLoadError") + QStringLiteral(": ") + *result;
}

/// Shows a dialog with the book's record and stores what has changed.
void edit(CLMBaseAddBookDialog& dialog, BookId id, const std::function<std::string(const QString&)>& toLocation)
{
    const BookPtr book = library().FindBook(id);
    if (!book)
        return;
    const QString location = QString::fromStdString(book->LOCATION);
    dialog.SetEntry({QString::fromStdString(book->TITLE), location});
    dialog.SetCheck([&](const BookEntry& entry) {
        const std::string address = entry.address == location ? book->LOCATION : toLocation(entry.address);
        const bool isDone = changeRecord(book, entry.title.toStdString(), address);
        return BookEntry{isDone ? QString() : message("LibraryError"), {}};
    });
    dialog.exec();
}

std::string asTyped(const QString& address)
{
    return address.toStdString();
}

} // namespace

// --- feeds

void AddRssFeed(QWidget* parent, const FolderPtr& folder)
{
    std::string title;
    std::string location;
    CLMAddRssDialog dialog(parent);
    dialog.SetCheck([&](const BookEntry& entry) {
        const std::string url = completeAddress(entry.address);
        location = MakeRssUrl(url, 0);
        BookEntry problem;
        problem.address = library().FindBookByLocation(location) ? message("RSSExists") : loadFeed(&dialog, url, title);
        return problem;
    });
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (title.empty())
        title = QUrl(dialog.GetLocation()).host().toStdString();
    addRecord(parent, {ebcRssFeeds, library().CreateBookId(ebcRssFeeds), title, location, folder});
}

void EditRssFeed(QWidget* parent, BookId book)
{
    CLMEditRssDialog dialog(parent);
    edit(dialog, book, asTyped);
}

namespace
{

/// One level of the list; groups become folders. The answer is the number of feeds that are new.
int importOutlines(xmlNode* parent, const FolderPtr& folder)
{
    int count = 0;
    for (xmlNode* const outline : CLMXMLNodeList(parent, QStringLiteral("outline"))) {
        QString name = GetXmlAttribute(outline, QStringLiteral("text"));
        if (name.isEmpty())
            name = GetXmlAttribute(outline, QStringLiteral("title"));
        const QString url = GetXmlAttribute(outline, QStringLiteral("xmlUrl"));
        if (url.isEmpty()) {
            const std::string title = name.toStdString();
            library().AddFolder(title, folder->PKID); // unless it is there
            const FolderPtr group = library().FindFolder(title, folder->PKID);
            count += importOutlines(outline, group ? group : folder);
            continue;
        }
        const std::string location = MakeRssUrl(completeAddress(url), 0);
        if (!library().FindBookByLocation(location))
            count += addRecord(nullptr, {ebcRssFeeds, library().CreateBookId(ebcRssFeeds),
                                         (name.isEmpty() ? url : name).toStdString(), location, folder});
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
    xmlNode* const body = list.Load(path) ? SelectXmlNode(list.GetRoot(), QStringLiteral("/opml/body")) : nullptr;
    if (!body) {
        ShowAppTaskDialogWithContent(parent, QStringLiteral("RSSImportError"),
                                     QObject::tr("This file is no list of feeds. Feed readers export such lists as "
                                                 "\"OPML\"."));
        return false;
    }
    const int count = importOutlines(body, library().GetFolderInfo(library().CategoryFolder(ebcRssFeeds)));
    ShowAppTaskDialogWithContent(parent, QStringLiteral("RSSImportSuccess"),
                                 count == 0   ? QObject::tr("The library has all feeds of this list already.")
                                 : count == 1 ? QObject::tr("One feed was added to the library.")
                                              : QObject::tr("%1 feeds were added to the library.").arg(count));
    return true;
}

// --- PDF files and web pages

void AddPdfBook(QWidget* parent, const FolderPtr& folder)
{
    CLMAddPdfDialog dialog(parent);
    dialog.SetCheck([](const BookEntry& entry) {
        const bool isTaken = library().FindBook(entry.title.toStdString()) != nullptr;
        return BookEntry{isTaken ? message("PDFBookExists") : QString(), {}};
    });
    if (dialog.exec() == QDialog::Accepted)
        addRecord(parent, {ebcPdfBooks, library().CreateBookId(ebcPdfBooks), dialog.GetTitle().toStdString(),
                           dialog.GetLocation().toStdString(), folder});
}

void EditPdfBook(QWidget* parent, BookId book)
{
    CLMEditPdfBookDialog dialog(parent);
    edit(dialog, book, asTyped);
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
        addRecord(parent, {ebcWebPages, library().CreateBookId(ebcWebPages), dialog.GetTitle().toStdString(),
                           completeAddress(dialog.GetLocation()), folder});
}

void EditWebPage(QWidget* parent, BookId book)
{
    CLMEditWebPageDialog dialog(parent);
    edit(dialog, book, completeAddress);
}
