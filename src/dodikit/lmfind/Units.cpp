/*
 * Tells which run of sections belongs together around a given one: the section itself, a sentence,
 * a paragraph, a verse or a chapter. Sentences and paragraphs come from the tree of sections,
 * verses and chapters from the verse that sections carry. What has been worked out is remembered,
 * so other sections of the same unit are answered without reading the book again.
 */
#include "lmfind/Units.h"

namespace lm::find
{

Units::Units(const cDodiBook& book, Kind kind)
    : m_book(book)
    , m_kind(kind)
    , m_end(book.GetSectionCount())
{
}

Units::Unit Units::of(int section) const
{
    if (m_kind == Kind::Section || section >= m_end)
        return {section, section};
    // Units are kept under their last section. With 0 to 4 and 5 to 9 known, section 6 leads to
    // the entry 9, which starts at 5 and so contains it.
    const auto known = m_known.lower_bound(section);
    if (known != m_known.end() && known->second.first <= section)
        return known->second;
    Unit unit = m_kind == Kind::Sentence    ? findSubtree(section, 1)
                : m_kind == Kind::Paragraph ? findSubtree(section, 2)
                                            : findPassage(section);
    // A verse can be found elsewhere in the book than around this section; the unit must contain
    // the section that was asked for.
    if (unit.first > section || unit.last < section)
        unit = {section, section};
    m_known[unit.last] = unit;
    return unit;
}

/// Sections without a verse belong to the one before them.
Units::Unit Units::findPassage(int section) const
{
    const bool isChapter = m_kind == Kind::Chapter;
    const auto passageOf = [&](int key) {
        const auto entry = m_book.GetEntry(key);
        std::array<quint16, 3> verse = entry ? entry->verse : std::array<quint16, 3>{};
        if (isChapter)
            verse[2] = 0;
        return verse;
    };
    int start = section;
    while (start > 0 && !passageOf(start)[0])
        --start;
    const std::array<quint16, 3> passage = passageOf(start);
    if (!passage[0])
        return {section, section};
    // A chapter begins where its verse 1 is. If the book lacks that, it begins at the section that
    // gave the passage.
    const int first = m_book.GetVSyncKey(passage[0], passage[1], isChapter ? 1 : passage[2]).value_or(start);
    int last = section;
    while (last + 1 < m_end) {
        const std::array<quint16, 3> next = passageOf(last + 1);
        if (next[0] && next != passage)
            break;
        ++last;
    }
    return {first, last};
}

Units::Unit Units::findSubtree(int section, int levelsUp) const
{
    std::optional<cSectionsData> top = m_book.GetEntry(section);
    // Climbing beyond the root leaves nothing, and the section then stands alone.
    for (int i = 0; top && i < levelsUp; ++i)
        top = top->parent >= 0 ? m_book.GetEntry(top->parent) : std::nullopt;
    if (!top)
        return {section, section};
    const int first = top->key;
    // The subtree ends before the next sibling of its top, or else of the nearest ancestor that
    // has one: a next of 12 gives 11 as the last. Without any, it runs to the end of the book.
    while (top && top->next < 0)
        top = top->parent >= 0 ? m_book.GetEntry(top->parent) : std::nullopt;
    return {first, (top ? top->next : m_end) - 1};
}

KeySet Units::widened(const KeySet& sections) const
{
    if (m_kind == Kind::Section)
        return sections;
    std::vector<int> keys;
    for (const int section : sections.keys()) {
        // Keys ascend, so a section that isn't beyond the last key added is already covered by the
        // unit before.
        if (!keys.empty() && section <= keys.back())
            continue;
        const Unit unit = of(section);
        for (int key = unit.first; key <= unit.last; ++key)
            keys.push_back(key);
    }
    return KeySet(std::move(keys));
}

// Counts the words of the unit that stand before the section, 0 for its first. One unknown count
// leaves the whole sum unknown.
std::optional<int> Units::offset(const Unit& unit, int section) const
{
    int words = 0;
    for (int key = unit.first; key < section; ++key) {
        const std::optional<int> count = m_book.SectionWordCount(key);
        if (!count)
            return {};
        words += *count;
    }
    return words;
}

} // namespace lm::find
