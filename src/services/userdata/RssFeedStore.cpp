/*
 * Keeps feeds in the user's database, and the one being shown in memory too. Refresh() first shows
 * the stored rows, then downloads; the text is parsed on a pool thread, and store() writes it back
 * on this object's thread, loads the rows again and lets refreshed() go out. m_channel.url ties
 * these steps together: a feed parsed for an address that is no longer shown is dropped.
 */
#include "userdata/RssFeedStore.h"

#include "userdata/Download.h"
#include "userdata/FeedReader.h"

#include <QFuture>
#include <QPromise>
#include <QThreadPool>
#include <QUrl>

using namespace sqlite3x;
using lm::changeRows;

namespace
{

// readItems() takes these columns by number and fills CLMRssItem in the order of its fields, so
// all three change together. The space at the end lets a condition follow.
const std::string itemColumns = "select PKID, TITLE, LINK, DESCRIPTION, ENCLOSUREURL, PUBDATE, READ from RSSITEM ";

std::vector<CLMRssItem> readItems(sqlite3_cursor rows)
{
    std::vector<CLMRssItem> items;
    while (rows.read()) {
        items.push_back({rows.get_int(0), rows.get_string(1), rows.get_string(2), rows.get_string(3),
                         rows.get_string(4), rows.get_string(5), rows.get_int(6) != 0});
    }
    return items;
}

// UTC times written so have one width, down to the second, so the database can compare them as
// text.
QString writeTime(const QDateTime& time)
{
    return time.toString(Qt::ISODate);
}

} // namespace

QDateTime CLMRssItem::published() const
{
    return lm::readFeedTime(QString::fromStdString(dpubDate)).toLocalTime();
}

CLMRssFeedStore::CLMRssFeedStore(const QString& userData)
{
    // The address is looked up when the timer fires, so it follows the feed shown.
    connect(&m_timer, &QTimer::timeout, this, [this] { Refresh(m_channel.url); });
    Open(userData);
}

CLMRssFeedStore::~CLMRssFeedStore() = default;

void CLMRssFeedStore::SetTimes(std::chrono::milliseconds refresh, std::chrono::hours keep)
{
    m_keep = keep;
    m_timer.setInterval(refresh);
    // An interval of 0 would make a running QTimer fire without pause, so it is stopped instead.
    // Without an address, Refresh() starts it later.
    if (refresh.count() == 0)
        m_timer.stop();
    else if (!m_channel.url.empty())
        m_timer.start();
}

// The address is a copy because callers may pass m_channel.url, which load() overwrites.
void CLMRssFeedStore::Refresh(std::string url)
{
    load(url);
    // This begins the interval anew, so a refresh by hand puts off the next timed one.
    if (m_timer.interval() > 0)
        m_timer.start();
    // Connected only once: otherwise each refresh would add another answer to every download.
    if (!m_download) {
        m_download = std::make_unique<CLMDownload>();
        connect(m_download.get(), &CLMDownload::finished, this, [this](const QByteArray& text, const QString& problem) {
            if (problem.isEmpty())
                readFeed(text);
            else
                emit refreshed(problem);
        });
    }
    m_download->Start(QUrl(QString::fromStdString(url)));
}

void CLMRssFeedStore::load(std::string url)
{
    m_channel = read([&](Connection& database) {
        sqlite3_statement statement(database, "select PKID, TITLE, LINK, REFRESHED from RSSCHANNEL where URL = ?");
        sqlite3_cursor row = statement.bind_all(url).execute_reader();
        if (!row.read())
            return CLMRssChannel();
        return CLMRssChannel{row.get_int(0), row.get_string(1), row.get_string(2), url,
                             QDateTime::fromString(row.get_qstring(3), Qt::ISODate)};
    });
    // A feed without a row came back with an empty address, but readFeed() and the timer need it.
    m_channel.url = url;
    m_items = read([&](Connection& database) {
        sqlite3_statement statement(database, itemColumns + "where CHANNELID = ? and not REMOVED order by PKID");
        return readItems(statement.bind_all(m_channel.PKID).execute_reader());
    });
}

/// On another thread: nobody waits for a large feed.
void CLMRssFeedStore::readFeed(const QByteArray& text)
{
    // QPromise can't be copied; shared, it can be held by the task and lives until the feed is
    // read.
    const auto answer = std::make_shared<QPromise<std::optional<lm::Feed>>>();
    answer->start();
    answer->future().then(this, [this, url = m_channel.url](const std::optional<lm::Feed>& feed) {
        // Meanwhile the window may have gone to another one.
        if (url == m_channel.url)
            emit refreshed(store(feed));
    });
    // The task holds copies and not this object, which may be gone before it ends.
    QThreadPool::globalInstance()->start([answer, text, url = QUrl(QString::fromStdString(m_channel.url))] {
        answer->addResult(lm::readFeed(text, url));
        answer->finish();
    });
}

QString CLMRssFeedStore::store(const std::optional<lm::Feed>& feed)
{
    const std::string url = m_channel.url;
    if (!feed)
        return tr("There is no feed at this address, or a damaged one.");
    m_isCut = feed->isCut;

    const QDateTime now = QDateTime::currentDateTimeUtc();
    const bool isStored = change([&](Connection& database) {
        changeRows(database,
                   "insert into RSSCHANNEL (URL, TITLE, LINK, REFRESHED) values (?, ?, ?, ?) on conflict (URL) "
                   "do update set TITLE = excluded.TITLE, LINK = excluded.LINK, REFRESHED = excluded.REFRESHED",
                   url, feed->title, feed->link, writeTime(now));
        // Asked for by address, since an update on conflict doesn't set SQLite's last inserted
        // row.
        const int channel =
            sqlite3_statement(database, "select PKID from RSSCHANNEL where URL = ?").bind_all(url).execute_int();
        // READ and REMOVED are left out of the update, so a known GUID stays read or deleted.
        sqlite3_statement insert(
            database, "insert into RSSITEM (CHANNELID, GUID, TITLE, LINK, DESCRIPTION, ENCLOSUREURL, PUBDATE, LISTED) "
                      "values (?, ?, ?, ?, ?, ?, ?, ?) on conflict (CHANNELID, GUID) do update set "
                      "TITLE = excluded.TITLE, LINK = excluded.LINK, DESCRIPTION = excluded.DESCRIPTION, "
                      "ENCLOSUREURL = excluded.ENCLOSUREURL, PUBDATE = excluded.PUBDATE, LISTED = excluded.LISTED");
        for (const lm::FeedItem& item : feed->items) {
            insert
                .bind_all(channel, item.guid, item.title, item.link, item.description, item.enclosureUrl, item.dpubDate,
                          writeTime(now))
                .execute();
        }
        // Whoever was away for long, or whose clock was set, loses nothing: all begins to grow old anew.
        const QDateTime oldest = now.addSecs(-std::chrono::seconds(m_keep).count());
        // m_channel still has the time of the previous refresh. With 24 hours to keep and 72 since
        // then, unlisted items would go at once; stamped now, before the deletion, they get
        // another 24.
        if (m_channel.refreshed.isValid() && (m_channel.refreshed < oldest || m_channel.refreshed > now))
            changeRows(database, "update RSSITEM set LISTED = ? where CHANNELID = ?", writeTime(now), channel);
        // Items just listed bear the present time, so they stay even when nothing is to be kept
        // longer.
        changeRows(database, "delete from RSSITEM where CHANNELID = ? and LISTED < ?", channel, writeTime(oldest));
        return true;
    });
    load(url);
    return isStored ? QString() : GetProblem();
}

CLMRssItem CLMRssFeedStore::GetItemById(std::string_view url, std::int32_t item) const
{
    const std::vector<CLMRssItem> found = read([&](Connection& database) {
        sqlite3_statement statement(database, itemColumns + "where PKID = ? and not REMOVED and "
                                                            "CHANNELID = (select PKID from RSSCHANNEL where URL = ?)");
        return readItems(statement.bind_all(item, url).execute_reader());
    });
    return found.empty() ? CLMRssItem() : found.front();
}

bool CLMRssFeedStore::MarkItemRead(std::int32_t item)
{
    return changeItems("update RSSITEM set READ = 1 where PKID = ?", item);
}

bool CLMRssFeedStore::DeleteItem(std::int32_t item)
{
    // The row has to stay while the feed lists the item, or store() would insert it as new.
    return changeItems("update RSSITEM set REMOVED = 1 where PKID = ?", item);
}

bool CLMRssFeedStore::DeleteChannelItems(std::int32_t channel)
{
    return changeItems("update RSSITEM set REMOVED = 1 where CHANNELID = ?", channel);
}

// The statement takes the number as its one parameter. Loading again replaces m_items, so
// references to its elements don't outlast a change.
bool CLMRssFeedStore::changeItems(std::string_view sql, std::int32_t id)
{
    const bool isChanged = changeWhileReading([=](Connection& database) { return changeRows(database, sql, id); });
    if (isChanged)
        load(m_channel.url);
    return isChanged;
}
