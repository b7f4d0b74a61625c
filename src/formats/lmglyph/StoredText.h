#pragma once

#include "lmglyph/LanguageString.h"

/// How other programs of the house keep texts with their languages: in search results, and on the clipboard.
namespace lm
{

QByteArray storedText(const cLanguageString& text);
/// An empty text when the bytes are damaged.
cLanguageString fromStoredText(QByteArrayView bytes);

/// A text in one language, smaller where letters are close to each other. Empty for texts in several languages.
QByteArray Compress(const cLanguageString& text);
/// An empty text when the bytes are damaged.
cLanguageString Uncompress(QByteArrayView bytes);

} // namespace lm
