#pragma once

#include "books/Book.h"

#include <QString>
#include <QStringList>

#include <cstdint>
#include <functional>
#include <map>
#include <vector>

namespace lm
{

/// What came out of another "userdata.db3".
struct MergedUserData {
    int notes = 0;
    int bookmarks = 0;
    int highlights = 0;
    int plans = 0;
    int articles = 0; ///< of feeds
    int known = 0;    ///< were here already
    /// Notes that say more or something else here, and stay as they are, with the text that only the other ones have.
    std::map<std::int32_t, std::string> differs = {};
    QStringList otherBookmarks = {}; ///< names there of those that are here with another name or other words
    QString damage = {};             ///< tells the reader that only part of the other file could be read
    std::map<std::int32_t, std::int32_t> noteNumbers = {}; ///< those there, with those that the notes have here
};

/// What the library has of the other one's books.
struct BooksHere {
    std::function<std::int32_t(std::int32_t book)> findEdition = {};
    std::vector<CLMBookPtr> own = {}; ///< those that readers write
};

/// Adds the notes, bookmarks and highlights of another "userdata.db3", or of a backup, to the user's own: all of them
/// or none, and each once, however often it is done. Words that are highlighted already keep their colour; reading
/// plans come where the reader follows none, and articles of feeds come with what he has read or removed. The other
/// file is only read. Open the stores again afterwards, so that everybody hears of it. Books may have other numbers
/// here than there; what was marked in an edition goes to the one that `findEdition` answers. Notes on a book that the
/// other reader writes wait for followOwnBook(), unless it is among the `numbers`: then it has the same items here. Of
/// several copies, they go to the one that has most of their items.
/// Answers with what went wrong, as a sentence for the user.
///
/// Then `takeRest` gets a copy of the other file that has the tables of today.
QString mergeUserData(const QString& other, const QString& userData, MergedUserData& merged,
                      const std::map<std::int32_t, std::int32_t>& numbers = {}, const BooksHere& books = {},
                      const std::function<void(const QString& copy)>& takeRest = {});

} // namespace lm
