#pragma once

#include "base/MemBuf.h"
#include "userdata/BookMark.h"

#include <QStringList>

#include <string>
#include <vector>

namespace lm
{

/// The words of a page, numbered from 1 as bookmarks and highlights know them. A place among them is known by the word
/// there and those beside it.
class PageWords
{
public:
    static constexpr std::int32_t reach = 4;  ///< how many words on either side
    static constexpr std::int32_t moved = 30; ///< how far altered words are looked for: another sentence may be alike

    struct Section {
        std::string anchor;
        std::int32_t word; ///< its first one
    };

    explicit PageWords(const CLMMemBufPtr& page);
    /// Those of a text that isn't HTML.
    explicit PageWords(const std::string& text);

    /// In the order of the page.
    const std::vector<Section>& sections() const { return m_sections; }
    const QStringList& words() const { return m_words; }
    WordRange all() const { return {1, std::int32_t(m_words.size())}; }

    std::string around(std::int32_t word) const;
    /// Where most of these words stand, nearest to the old place; -1 when no place has more than half of them.
    std::int32_t find(const QString& around, std::int32_t old, WordRange within) const;
    /// The same where words have come in or gone there.
    std::int32_t findAltered(const QString& around, std::int32_t old, WordRange within) const;
    /// From the first to the last of these words that are still there in their order; -1 when no place has
    /// two thirds of them.
    WordRange findMost(const PageWords& passage, WordRange within) const;

private:
    explicit PageWords(const QString& page);
    QString at(std::int32_t word) const { return m_words.value(word - 1); }

    QStringList m_words;
    std::vector<Section> m_sections;
};

} // namespace lm
