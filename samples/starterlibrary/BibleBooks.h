#pragma once

#include "zidwriter/ZidWriter.h"

#include <QByteArrayView>

#include <optional>

namespace lm
{

/// Number of a book in our book files for its name in the source texts, "Gen" to "Rev"; 0 when there is none.
std::uint8_t bibleBook(QByteArrayView name);

/// The first verse of a reference such as "Rev.9.11" or "Exod.6.16-Exod.6.20".
std::optional<ZidSync> firstVerse(QByteArrayView reference);

/// What a link to a verse carries.
QByteArray verseTarget(const ZidSync& verse);

/// The same in the other kind of book; empty for books outside the Bible.
QString dodiVerse(QByteArrayView reference);

/// "2 Sam 5:5" for "2Sam.5.5".
QString verseName(QByteArrayView reference);

} // namespace lm
