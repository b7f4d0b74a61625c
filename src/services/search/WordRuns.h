#pragma once

#include "books/WordFinder.h"

namespace lm
{

/// Words that follow each other in a section, for finders that know single words only.
class WordRuns
{
public:
    WordRuns() = default;
    /// Each word by itself.
    explicit WordRuns(const PositionTable& words);
    /// Where the book has the word. A hyphenated one may be one word there, or several in a row.
    WordRuns(CLMSearchWordFinder& finder, const QString& word, CLMSearchTerm::Kind kind);

    void add(const WordRuns& others);
    /// Those that another run follows, together with it.
    WordRuns followedBy(const WordRuns& others) const;
    /// All words of the runs.
    PositionTable words() const;

private:
    struct Run {
        WordHit first;
        std::int32_t length;
        friend auto operator<=>(const Run&, const Run&) = default;
    };
    std::vector<Run> m_runs; ///< in the order of the book
};

} // namespace lm
