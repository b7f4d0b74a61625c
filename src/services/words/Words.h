#pragma once

#include "base/WordMatching.h"

#include <QString>

/// What a word is. The index of a text, a query and the marks on a page all cut words with these functions, so the
/// number of a word means the same everywhere.

/// A letter, or an accent or point on one. No digit.
bool IsWordLetter(char16_t c);

/// May a query's "*" and "?" stand in the word?
enum class Wildcards { None, Allowed };

/// The word at the start of a text that begins with a letter. Digits, apostrophes, hyphens and slashes belong to it,
/// at its end too. A word ends after 255 characters.
QStringView ExtractLetterWord(QStringView text, Wildcards wildcards = Wildcards::None);

/// The same where the text begins with a digit: "3:16", "1,000" and "5-fold" are words, "10-12" is two.
QStringView ExtractNumberWord(QStringView text, Wildcards wildcards = Wildcards::None);

/// The next word of a plain text from `at` on, which moves behind it. Empty when no word follows.
QStringView NextTextWord(QStringView text, qsizetype& at);

namespace lm
{

/// Hebrew words and the maqafs between them: DODI books count each by itself.
QList<QStringView> splitAtMaqafs(QStringView word);

} // namespace lm
