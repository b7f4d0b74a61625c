#pragma once

#include <QString>

namespace lm
{

/// The words of a book's concordance stand in the order of these keys: without the marks of Greek and Hebrew, and with
/// small letters in place of A to Z. Stored files rely on it, whatever else a reader would take for the same letter.
QString concordanceKey(quint16 language, QStringView word);

/// Below, at or above 0 as `a` stands before, with or behind `b`.
int ConcordCompare(quint16 language, QStringView a, QStringView b);

/// How two Greek words are alike whose marks stand behind their letters.
enum class LMEqType { Different, Same, SecondHasMoreMarks, FirstHasMoreMarks };
/// A word is the same as one that goes on behind it.
LMEqType GreekIsEq(QStringView a, QStringView b, Qt::CaseSensitivity sensitivity = Qt::CaseInsensitive);

} // namespace lm
