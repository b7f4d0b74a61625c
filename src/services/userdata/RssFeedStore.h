#pragma once

#include "userdata/UserData.h"

#include <QDateTime>
#include <QTimer>

#include <chrono>
#include <memory>
#include <optional>
#include <vector>

class CLMDownload;
namespace lm
{
struct Feed;
}

/// Texts are UTF-8, as the feed has them; descriptions are HTML that nobody has checked.
struct CLMRssChannel {
    std::int32_t PKID = -1; ///< until it is stored
    std::string title;
    std::string link;
    std::string url;     ///< of the feed itself
    QDateTime refreshed; ///< when the feed was last read, in UTC
};

struct CLMRssItem {
    std::int32_t PKID = -1;
    std::string title;
    std::string link;
    std::string description;
    std::string enclosureUrl;
    std::string dpubDate;
    bool read = false;

    /// By the reader's clock; invalid when the feed's text is no date.
    QDateTime published() const;
};

/// The feeds that the user has read, and the one that a window shows.
class CLMRssFeedStore : public lm::UserDataStore
{
    Q_OBJECT

public:
    explicit CLMRssFeedStore(const QString& userData);
    ~CLMRssFeedStore() override;

    /// How often the feed shown is fetched anew, and how long items stay that the feed no longer lists. By default
    /// only Refresh() fetches, and items stay for a day.
    void SetTimes(std::chrono::milliseconds refresh, std::chrono::hours keep);

    /// Shows what is stored of the feed, and fetches it from its address: refreshed() tells when that has ended. A feed
    /// that isn't known yet is stored then, so this adds feeds as well.
    void Refresh(std::string url);

    const CLMRssChannel& GetChannel() const { return m_channel; }
    const std::vector<CLMRssItem>& GetItems() const { return m_items; }
    /// The feed holds more than anybody reads, and only its beginning was stored.
    bool IsCut() const { return m_isCut; }

    /// Of any feed. An empty item when that has none of this number: a window may remember one of an earlier file.
    CLMRssItem GetItemById(std::string_view url, std::int32_t item) const;
    bool MarkItemRead(std::int32_t item);
    /// They don't come back with the next refresh.
    bool DeleteItem(std::int32_t item);
    bool DeleteChannelItems(std::int32_t channel);

signals:
    /// GetItems() is up to date. When the feed could not be read, `problem` tells the user why, and the stored items
    /// stay.
    void refreshed(const QString& problem);

private:
    void load(std::string url);
    void readFeed(const QByteArray& text);
    QString store(const std::optional<lm::Feed>& feed);
    bool changeItems(std::string_view sql, std::int32_t id);

    CLMRssChannel m_channel;
    std::vector<CLMRssItem> m_items;
    bool m_isCut = false;
    std::chrono::hours m_keep{24};
    std::unique_ptr<CLMDownload> m_download;
    QTimer m_timer;
};
