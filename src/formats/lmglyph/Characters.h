#pragma once

#include <QString>

#include <vector>

/// Letters as DODI books take them apart, which is not quite what today's Unicode does.
namespace lm
{

bool isMark(QChar c);
/// A blank or a tab; a line ends no word.
bool isBlank(QChar c);
bool isPunctuationOrSymbol(QChar c);

/// The points of Hebrew, of which a letter has one of each kind at most.
enum class HebrewPoint { None, Vowel, ShinOrSin, Dagesh, Accent, Other };
HebrewPoint hebrewPoint(QChar c);

/// Letters and marks apart, the iota subscript before all other marks.
QString Decompose(QStringView text);

/// Each with its marks.
std::vector<QStringView> lettersOf(QStringView text);

} // namespace lm
