#pragma once

#include "lmglyph/LanguageString.h"
#include "voldata/DodiBook.h"

/// The words of a book, by their numbers in its concordance, that fit one of a query: the word itself, whatever its
/// capitals, or a pattern of "*" and "?". Accents and points count when `allMarks` are asked for.
std::vector<int> GetWordKeys(const cDodiBook& book, const cLanguageString& pattern, bool allMarks);
/// The first word of the book's list that doesn't stand before this one. Nothing when all do.
std::optional<int> FindNearestMatchingWord(const cDodiBook& book, const cLanguageString& word);
