#pragma once

#include "zidwriter/ZidWriter.h"

namespace lm
{

class VerseModule;

/// What makes one Bible differ from another.
struct BibleEdition {
    ZidWriter::About about;
    QString fullTitle;          ///< on the title page
    bool strongsNumbers = true; ///< behind the words that have one
    QString psalm = {}; ///< A Bible that isn't English names its places itself: "Salmo", for the heading of a psalm.
};

/// Makes a Bible of a text with verses: a page for each chapter, a node for each verse.
ZidWriter makeBible(const BibleEdition& edition, const VerseModule& text);

} // namespace lm
