/*
 * Paints the rows of a result tree: a bold title with a count at the right for a book, and a title
 * line with a short preview for a hit. A row counts as a hit when its index has a valid parent,
 * and sizeHint and paint both go by that test. Both also depend on previewLines, so the height
 * reserved and the text drawn change together. The style draws the row without its text first, and
 * the delegate writes its own over it.
 */
#include "searchui/ResultDelegate.h"

#include "kit/Theme.h"
#include "searchui/ResultModel.h"

#include <QPainter>
#include <QTextLayout>

using namespace lm;

namespace
{

constexpr int previewLines = 2;

QFont strong(QFont font)
{
    font.setWeight(QFont::DemiBold);
    return font;
}

/// As many lines as there is room for, the last one cut where the text goes on.
void drawPreview(QPainter& painter, const QRect& room, const QString& text, const QFont& font)
{
    const QFontMetrics metrics(font);
    QTextLayout layout(text, font);
    layout.beginLayout();
    QPoint at = room.topLeft();
    for (int i = 0; i < previewLines; ++i) {
        // The line is invalid once the text is used up, so a short or empty preview draws fewer
        // lines.
        QTextLine line = layout.createLine();
        if (!line.isValid())
            break;
        line.setLineWidth(room.width());
        // The last line takes all the remaining text, not just what the layout would break off, so
        // that eliding can show that more follows.
        const QString rest = text.sliced(line.textStart());
        const QString shown = i + 1 < previewLines ? rest.first(line.textLength())
                                                   : metrics.elidedText(rest, Qt::ElideRight, room.width());
        painter.drawText(QRect(at, QSize(room.width(), metrics.lineSpacing())), Qt::AlignLeft | Qt::AlignVCenter,
                         shown.trimmed());
        at.ry() += metrics.lineSpacing();
    }
    layout.endLayout();
}

} // namespace

/// All rows of a kind have one height, so that a list of any length is laid out at once.
QSize ResultDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    // With a line spacing of 16, a hit gets 3 * 16 = 48 pixels plus the gap, however short its
    // preview is.
    const int line = option.fontMetrics.lineSpacing();
    return {0, index.parent().isValid() ? (1 + previewLines) * line + look::gap : line + look::gap + look::tight};
}

void ResultDelegate::paint(QPainter* painter, const QStyleOptionViewItem& item, const QModelIndex& index) const
{
    QStyleOptionViewItem option = item;
    initStyleOption(&option, index);
    // Taken out of the option, or the style would draw the title a second time beneath the text
    // painted here.
    const QString title = std::exchange(option.text, QString());
    option.widget->style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, option.widget);

    const bool isHit = index.parent().isValid();
    const QFont bold = strong(option.font);
    const QRect room = option.rect.adjusted(look::tight, look::tight, -look::gap, -look::tight);
    painter->save();
    if (isHit) {
        const int line = option.fontMetrics.lineSpacing();
        painter->setPen(colors().accent);
        painter->drawText(QRect(room.topLeft(), QSize(room.width(), line)), Qt::AlignLeft | Qt::AlignVCenter,
                          option.fontMetrics.elidedText(title, Qt::ElideRight, room.width()));
        painter->setPen(option.palette.color(QPalette::Text));
        // Many sections begin with their title, which stands there already.
        const QString preview = index.data(ResultModel::previewRole).toString();
        // With the title "Grace" and the preview "Grace is given", only "is given" is drawn.
        drawPreview(*painter, room.adjusted(0, line, 0, 0),
                    preview.startsWith(title) ? preview.sliced(title.size()).trimmed() : preview, option.font);
    } else {
        const QString count = index.data(ResultModel::countRole).toString();
        const int countWidth = option.fontMetrics.horizontalAdvance(count);
        painter->setPen(colors().dim);
        painter->drawText(room, Qt::AlignRight | Qt::AlignVCenter, count);
        // Books without hits step back.
        painter->setPen(index.model()->hasChildren(index) ? option.palette.color(QPalette::Text) : colors().dim);
        painter->setFont(bold);
        // The width of the count and a gap are held back, so a long title ends in dots before it
        // reaches the number.
        painter->drawText(room, Qt::AlignLeft | Qt::AlignVCenter,
                          QFontMetrics(bold).elidedText(title, Qt::ElideRight, room.width() - countWidth - look::gap));
    }
    painter->restore();
}
