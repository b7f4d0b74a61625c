#pragma once

#include "locations/LibraryLocation.h"

#include <QByteArray>
#include <QString>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

class CLMBook;
class CLMBookStructure;

namespace lm
{

/// What stands in each section of one printing of a book, in so few bytes that it can be kept when the printing itself
/// is gone. findSections() tells by two outlines where the sections of the one are in the other.
struct Outline {
    /// Of equal texts all are equal, of alike ones many, of others hardly one.
    using Likeness = std::array<std::uint8_t, 16>;

    struct Section {
        std::int32_t key;
        std::int32_t word;       ///< its first one, in the numbers of its page
        std::uint32_t subject;   ///< equal where sections are about the same, or have the same title
        Likeness words;          ///< its own, and those of its parts; without accents and points
        Likeness accented;       ///< with them, and with the parts that isOld tells of
        std::uint8_t level = 0;  ///< how many it stands below
        bool isPage = false;     ///< whether a page begins with it
        bool isHeading = false;  ///< with parts, or without words of its own
        bool isNumbered = false; ///< "Sermon 4": in another printing, that may be another sermon
        bool isVerse = false;    ///< of a Bible
        bool isProse = false;    ///< long, and no article on a word or verse: with other words, it is another text
        bool isUntitled = false; ///< below the title of its page
        bool wasHeading = false; ///< in old outlines
        friend bool operator==(const Section&, const Section&) = default;
    };

    /// In reading order.
    std::vector<Section> sections;
    /// Earlier versions of the program kept the words with their accents only, and knew no prose. What has no title
    /// stood below nothing, and took in what follows below other titles.
    bool isOld = false;
    std::uint32_t title = 0; ///< equal where books are called alike; 0 where an earlier version of the program kept it

    /// What packed outlines begin with; old ones begin with less.
    static inline const QByteArray mark{"\x80"};
    QByteArray pack() const;
    /// Empty when the bytes are damaged.
    static Outline unpack(const QByteArray& bytes);

    /// The section of that page in which the word stands.
    const Section* at(std::int32_t page, std::int32_t word) const;
};

/// Reads a whole book, which takes a second or more for a Bible. In the window's thread, since it makes pages.
class OutlineReader
{
public:
    /// The book has to outlive it.
    explicit OutlineReader(const CLMBook& book);

    /// Reads on for so long; true when all is read.
    bool readOn(std::chrono::milliseconds time = std::chrono::hours(1));
    int percentage() const // the contents don't list all sections
    {
        return int(100 * std::min(m_outline.sections.size(), m_levels.size()) /
                   std::max<std::size_t>(1, m_levels.size()));
    }
    /// Once all is read. Empty when a part of the book couldn't be.
    Outline take();

private:
    void readPage();
    void readLevels(std::int32_t parent, std::uint8_t level);
    std::uint8_t levelOf(std::int32_t key, std::int32_t page) const;

    const CLMBook& m_book;
    const _EBookCategory m_category;
    const std::shared_ptr<CLMBookStructure> m_structure;
    Outline m_outline;
    std::vector<std::array<std::uint32_t, 32>> m_firstPairs;
    std::unordered_map<std::int32_t, std::uint8_t> m_levels;
    std::vector<QString> m_titles;     ///< of numbered sections, without their numbers
    std::map<QString, int> m_numbered; ///< how many have each of these
    bool m_isDamaged = false;
    std::int32_t m_page = 0; ///< the next one; -1 when all is read
};

/// All at once.
Outline readOutline(const CLMBook& book);

} // namespace lm
