/*
 * Lays a text out once, as a single line, and answers all questions about width, drawing and caret
 * places from that layout. Places that Qt gives are moved on until they no longer lie between a
 * letter and its marks.
 */
#include "richtextview/LanguageLine.h"

#include "lmglyph/Characters.h"

#include <QPainter>

LanguageLine::LanguageLine(const cLanguageString& text, int height)
    : m_layout(text.text())
{
    QFont font(QStringLiteral("Times New Roman"));
    // Qt wants a pixel size above 0.
    font.setPixelSize(std::max(1, height));
    m_layout.setFont(font);
    m_layout.beginLayout();
    m_layout.createLine();
    m_layout.endLayout();
}

qreal LanguageLine::GetTextPixelWidth() const
{
    return m_layout.lineAt(0).naturalTextWidth();
}

void LanguageLine::DrawString(QPainter& painter, const QRectF& rect, Qt::Alignment alignment) const
{
    const qreal left = alignment & Qt::AlignRight ? rect.right() - GetTextPixelWidth() : rect.left();
    painter.save();
    painter.setClipRect(rect, Qt::IntersectClip);
    m_layout.draw(&painter, {left, rect.top()});
    painter.restore();
}

qreal LanguageLine::GetPixelPosition(int place) const
{
    return m_layout.lineAt(0).cursorToX(place);
}

int LanguageLine::GetPositionAtOffset(qreal x) const
{
    int place = m_layout.lineAt(0).xToCursor(x);
    // With an accent at place 1, a hit there gives 0, in front of its letter.
    while (isInLetter(place))
        --place;
    return place;
}

bool LanguageLine::isInLetter(int place) const
{
    const QString text = m_layout.text();
    return place > 0 && place < text.size() && lm::isMark(text[place]);
}

int LanguageLine::moved(int place, int (QTextLayout::*next)(int) const) const
{
    // Neither end of the text counts as inside a letter, so the loop stops there at the latest.
    do {
        place = (m_layout.*next)(place);
    } while (isInLetter(place));
    return place;
}
