#pragma once

#include "richtext/Range.h"

/// Finds references in English text: "John 3:16, 18; 4:1-5 KJV" are three ranges.
namespace lm
{

/// What a search may be limited to: references, blanks and nothing else, such as "gen 1; john 3.16".
struct ParsedReferences {
    std::vector<Range> ranges;
    qsizetype error = -1; ///< where something else stands

    /// False also when one runs backwards.
    bool canBeSearched() const;
};
ParsedReferences ParseReferences(const QString& text);

/// Letters of a text in which references are looked for: what is hidden is passed over, and links are no references.
enum class Letter : char { Plain, Hidden, Linked };

/// References between other words. Names of books need their capitals, and short ones a full stop or a chapter.
/// `letters` may be shorter than the text; the rest is plain.
std::vector<Range> ParseEnglish(const QString& text, const std::vector<Letter>& letters = {});

} // namespace lm
