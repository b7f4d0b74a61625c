#pragma once

#include "markupconv/RichPage.h"

namespace lm
{

/// The page as XML, for style sheets that readers write themselves: a "text" of paragraphs ("par") and tables, in them
/// runs of letters ("string"), links ("ref"), anchors, lines and pictures. Lengths are in pixels, letters in points.
QByteArray ConvertToRawXML(const RichPage& page);

/// The page as the style sheet in that file makes it. Throws an lm::FileError when the sheet can't be used.
QByteArray ApplyStyleSheet(const RichPage& page, const QString& styleSheet);

} // namespace lm
