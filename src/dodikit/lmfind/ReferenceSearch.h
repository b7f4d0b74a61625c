#pragma once

#include "lmfind/SearchCommon.h"

/// Which sections speak of these passages? "John 3:16 OR Romans 8"
struct cRefInput {
    cLanguageString query;
    std::vector<cDodiBook> books;
    bool exhaustive = false; ///< also those that only name the chapter or the book
};

lm::find::Results SearchReferences(const cRefInput& input, const lm::find::AskAboutBook& ask = {});
/// The passages of a query, also as other translations count them, to be marked in texts.
std::vector<Range> GetSearchedRanges(const cLanguageString& query);
