#pragma once

#include "markupconv/RichPage.h"

namespace lm
{

/// How a page is to look, and which of its sections are wanted.
struct PageWish {
    enum View { Paragraphs = 1, VersePerLine, WithDividers } viewMode = Paragraphs;
    /// In place of the book's faces: "Default" leaves the page's own, "empty" those of the book. Greek, Hebrew and
    /// signs keep theirs.
    QString fontNameOverride = QStringLiteral("empty");
    int fontSizeOverride = 0; ///< points more or less
    bool hasPictures = true;
};

/// Reads rich text. What it doesn't know, or what is damaged, is left out.
RichPage ConvertData(QByteArrayView rtf);

/// The sections from one anchor up to another, which is left out. Without the other one, up to the end.
RichPage ExtractVerses(RichPage page, int startVerse, int endVerse);

/// What stands in the body of the page, in UTF-8.
QByteArray ApplyTransform(const RichPage& page, const PageWish& wish);

} // namespace lm
