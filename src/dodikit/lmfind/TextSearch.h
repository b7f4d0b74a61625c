#pragma once

#include "lmfind/SearchCommon.h"

/// What a search for words or titles is to look for, and where.
struct cTextInput {
    cLanguageString query;
    std::vector<cDodiBook> books;
    std::vector<Range> passages = {}; ///< all when empty
    bool titles = false;              ///< of sections, in place of their texts
    bool caseSensitive = false;
    bool allEndings = false; ///< "lov" finds "loved", too
    /// Words count as near each other when one verse or chapter of a Bible has them, whatever its sections.
    bool bibleTextOnly = false;
    lm::find::Units::Kind unit = lm::find::Units::Kind::Verse;
};

lm::find::Results SearchText(const cTextInput& input, const lm::find::AskAboutBook& ask = {});

/// Does the term stand in the title, from the beginning of a word on?
bool TitleMatches(const QString& term, const QString& title, bool caseSensitive);
