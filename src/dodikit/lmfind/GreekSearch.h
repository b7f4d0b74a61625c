#pragma once

#include "lmfind/SearchCommon.h"

/// A search in a text whose words carry their dictionary form and their grammar. A word may name several of these, with
/// colons between: "λόγος : N-NM*" is that word as a subject. Each part is of the language that its letters say.
struct cGreekMorphInput {
    cLanguageString query;
    std::vector<cDodiBook> books;
    std::vector<Range> passages = {}; ///< all when empty
    /// What AND and the other operators count as one place: a verse, sentence or paragraph.
    lm::find::Units::Kind unit = lm::find::Units::Kind::Verse;
    bool inOrder = false; ///< AND means "followed by"
    bool exact = false;   ///< accents count
};

lm::find::Results SearchGreek(const cGreekMorphInput& input, const lm::find::AskAboutBook& ask = {});

/// Grammar as people type it, filled up with "?" to what stands in books: "V" is any verb, "N/V" what may be
/// read as a noun or as a verb.
QString CompleteTag(const QString& tag);
