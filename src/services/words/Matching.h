#pragma once

#include "base/WordMatching.h"

#include <QString>

#include <string_view>

/// How words are compared.

/// Small letters; a capital sigma at the end of a word becomes a final one.
QString ToLowerMultilingual(QString text);

/// Below, at or above 0 as `a` comes before, is equal to or comes after `b`, letter by letter.
int CompareFolded(QStringView a, QStringView b, bool caseSensitive);

/// True when the word fits the pattern, see lm::fitsPattern().
bool MatchWildcard(QStringView pattern, QStringView word, bool caseSensitive);
/// The same for 8-bit text, where only a to z have capitals.
bool MatchWildcard(std::string_view pattern, std::string_view word, bool caseSensitive);

/// Is the word, which may be a pattern, one of the text's words? A hyphenated one may be several in a row.
bool ContainsWord(QStringView text, QStringView word, lm::WordMatching matching);
