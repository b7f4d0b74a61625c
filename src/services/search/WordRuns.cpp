/*
 * Finds rows of neighbouring words from lists of single hits. Each run is a first word and a
 * length, and two lists are joined where a run of one begins right behind a run of the other.
 */
#include "search/WordRuns.h"

namespace lm
{

WordRuns::WordRuns(const PositionTable& words)
{
    for (const WordHit& word : words)
        m_runs.push_back({word, 1});
}

WordRuns::WordRuns(CLMSearchWordFinder& finder, const QString& word, CLMSearchTerm::Kind kind)
    : WordRuns((word.contains(u'*') || word.contains(u'?') ? finder.FindWordPattern(word, kind)
                                                           : finder.FindWord(word, kind))
                   .words)
{
    const QStringList parts = word.split(u'-', Qt::SkipEmptyParts);
    if (kind != CLMSearchTerm::Kind::Word || parts.size() < 2)
        return;
    // The lookup above has found the book's single word, if any; this adds the parts in a row. The
    // parts have no hyphen, so the recursion ends there.
    WordRuns row(finder, parts.front(), kind);
    for (const QString& part : parts.sliced(1))
        row = row.followedBy(WordRuns(finder, part, kind));
    add(row);
}

void WordRuns::add(const WordRuns& others)
{
    m_runs = UniteSorted(m_runs, others.m_runs);
}

WordRuns WordRuns::followedBy(const WordRuns& others) const
{
    WordRuns joined;
    for (const Run& run : m_runs) {
        // A run of 2 words at position 5 needs a follower at 7 in the same section. The binary
        // search relies on the others being sorted by first word.
        const WordHit behind{run.first.section, run.first.position + run.length};
        const auto next = std::ranges::equal_range(others.m_runs, behind, {}, &Run::first);
        for (const Run& follower : next)
            joined.m_runs.push_back({run.first, run.length + follower.length});
    }
    return joined;
}

PositionTable WordRuns::words() const
{
    PositionTable words;
    for (const Run& run : m_runs) {
        for (std::int32_t i = 0; i < run.length; ++i)
            words.push_back({run.first.section, run.first.position + i});
    }
    // Runs may overlap, and then a word is listed more than once.
    std::sort(words.begin(), words.end());
    words.erase(std::unique(words.begin(), words.end()), words.end());
    return words;
}

} // namespace lm
