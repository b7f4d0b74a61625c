#pragma once

#include "lmglyph/LanguageString.h"

namespace lm
{

/// What makes two texts differ, beside their letters.
struct Strictness {
    bool letterCase = false;
    bool marks = false;
};

} // namespace lm

/// Below, at or above 0 as `a` stands before, with or behind `b` in a dictionary of the language.
int LngStringCompare(quint16 language, const QString& a, const QString& b, lm::Strictness strictness);

/// The same for texts of any language, which stand in the order of their numbers. Concordances are searched by it:
/// Greek follows their own order, and of Hebrew points only those count that `a` has.
int Compare(const cLanguageString& a, const cLanguageString& b, lm::Strictness strictness);

/// The letter of a text where a part of it begins, which counts from 1; 0 when it isn't there. Of the points of Hebrew,
/// only those count that the part has.
int FindLetters(const cLanguageString& text, const cLanguageString& part, lm::Strictness strictness);

/// Could the letters of the word have the marks that they have?
bool ValidateWord(const cLanguageString& word);
