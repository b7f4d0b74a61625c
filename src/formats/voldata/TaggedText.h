#pragma once

#include <QString>

namespace lm
{

/// Names and keys in DODI books are 8-bit texts, in which "<Greek:lo/goj" changes to another language and its letters.
/// Where a letter could be written in several ways, a text may stand for all of them at once.
QString TaggedStringToLang(QByteArrayView tagged);

QByteArray LangToTaggedString(const QString& text);
/// With all ways to write each letter.
QByteArray LangToPackagedString(const QString& text);

/// Windows-1252, where a letter that it lacks loses its accent, or becomes "?".
QByteArray toPlainBytes(const QString& text);

} // namespace lm
