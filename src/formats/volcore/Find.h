#pragma once

#include "volcore/Records.h"

#include <vector>

enum class FindFlag : unsigned {
    // Where to search; without one of these, everywhere.
    ThisChapter = 0x2,
    ThisSection = 0x4,
    OldTestament = 0x8,
    NewTestament = 0x10,
    RedLetters = 0x20, ///< the words of Jesus
    Apocrypha = 0x40,

    Titles = 0x80, ///< in place of the text
    MatchCase = 0x100,

    AllWords = 0x200, ///< the usual way
    AnyWord = 0x400,
    Phrase = 0x800,
    Reference = 0x1000, ///< a passage, such as "John 3:16": its nodes, and the links that lead there

    ParentNodes = 0x2000, ///< also the text of nodes that have children

    MatchAccents = 0x4000
};
Q_DECLARE_FLAGS(FindFlags, FindFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(FindFlags)

struct RFindList {
    int node = 0;
    /// Where a line to show begins: two words before the first word found.
    TokenPosition position{};

    bool operator==(const RFindList&) const = default;
};

/// What a search found, in the order of the book.
struct RFindInfo {
    std::vector<RFindList> nodes;
    /// Every word found, for TreeHtml to highlight; empty for titles.
    std::vector<TokenPosition> words;
};
