#pragma once

#include "base/MemBuf.h"
#include "locations/BibleReference.h"
#include "locations/GospelLocation.h"

#include <optional>
#include <vector>

class CLMBookCache;
class CLMBookMap;

/// The harmony of the gospels: events in their order, each with the passages that tell it. The passages name no
/// translation, so they are written as in the default Bible.
class CLMGospelList
{
public:
    CLMGospelList(CLMBookCache& books, const CLMBookMap& map);

    /// False, and the list is empty, when the file can't be read.
    bool Load(const QString& path);

    int GetSectionCount() const { return static_cast<int>(m_sections.size()); }
    /// Empty when there is no such event.
    const std::vector<BCVRange>& GetSection(int section) const;
    const std::string& GetSectionName(int section) const;
    /// The first passage that starts with the verse.
    std::optional<CLMGospelPair> FindPair(const BCV& verse) const;
    /// The event that begins with the verse, else the first one in which it stands.
    std::optional<int> FindEvent(const BCV& verse) const;

    /// A page with the passages of an event, or one of them, in that Bible; in the default one when it is no Bible.
    /// Null when there is no such passage, or no Bible.
    CLMMemBufPtr BuildSectionHtml(CLMGospelPair place, lm::BookId bible = {}) const;

private:
    struct CLMGospelSection {
        std::string name;
        std::vector<BCVRange> entries;
    };

    const CLMGospelSection& find(int section) const;

    CLMBookCache& m_books;
    const CLMBookMap& m_map;
    std::vector<CLMGospelSection> m_sections;
};
