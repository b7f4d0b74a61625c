#pragma once

#include "userdata/RssFeedStore.h"

#include <optional>

class QUrl;

namespace lm
{

struct FeedItem : CLMRssItem {
    std::string guid; ///< by which the feed tells its items apart
};

struct Feed {
    std::string title;
    std::string link;
    std::vector<FeedItem> items;
    bool isCut = false; ///< there were more items, or longer ones, than anybody reads
};

/// Reads RSS and Atom, also with the faults that feeds have in practice. Nothing when the text is something else.
/// Links are completed with the feed's own address. Any thread may call it; a large feed takes seconds.
std::optional<Feed> readFeed(const QByteArray& text, const QUrl& address);

/// Times of RSS ("Mon, 05 Jan 2009 14:03:00 GMT") and of Atom ("2009-01-05T14:03:00Z"), with their zone.
QDateTime readFeedTime(const QString& text);

} // namespace lm
