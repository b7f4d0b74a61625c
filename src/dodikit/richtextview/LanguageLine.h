#pragma once

#include "lmglyph/LanguageString.h"

#include <QTextLayout>

/// A text in any languages on one line. Places of a caret stand before the letter of their number, and never between a
/// letter and its marks.
class LanguageLine
{
public:
    LanguageLine(const cLanguageString& text, int height);

    qreal GetTextPixelWidth() const;
    void DrawString(QPainter& painter, const QRectF& rect, Qt::Alignment alignment = Qt::AlignLeft) const;

    qreal GetPixelPosition(int place) const;
    int GetPositionAtOffset(qreal x) const;
    /// The next place in the direction that people see, whichever way the text is read.
    int MovedLeft(int place) const { return moved(place, &QTextLayout::leftCursorPosition); }
    int MovedRight(int place) const { return moved(place, &QTextLayout::rightCursorPosition); }

private:
    bool isInLetter(int place) const;
    int moved(int place, int (QTextLayout::*next)(int) const) const;

    QTextLayout m_layout;
};
