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

/// A note may begin with a word in Hebrew and go on in English.
QTextOption directionOf(const QString& text)
{
    QTextOption option;
    if (std::ranges::any_of(text, [](QChar sign) { return sign.direction() == QChar::DirL; }))
        option.setTextDirection(Qt::LeftToRight);
    return option;
}

/// The text in as many lines as there is room for; gives how many letters these hold.
int layOut(QTextLayout& layout, int width, int lineHeight)
{
    int end = 0;
    layout.setTextOption(directionOf(layout.text()));
    layout.beginLayout();
    for (int i = 0; i < previewLines; ++i) {
        QTextLine line = layout.createLine();
        if (!line.isValid())
            break;
        line.setLineWidth(width);
        line.setPosition({0, qreal(i) * lineHeight});
        end = line.textStart() + line.textLength();
    }
    layout.endLayout();
    return end;
}

/// The last line is cut where the text goes on.
void drawPreview(QPainter& painter, const QRect& room, const QString& text, const std::vector<TextSpan>& marks,
                 const QFont& font)
{
    QTextCharFormat found;
    found.setFontWeight(QFont::Bold);
    QList<QTextLayout::FormatRange> formats;
    for (const TextSpan& mark : marks)
        formats.push_back({int(mark.begin), int(mark.end - mark.begin), found});

    const int lineHeight = QFontMetrics(font).lineSpacing();
    QTextLayout layout(text, font);
    layout.setFormats(formats);
    int shown = layOut(layout, room.width(), lineHeight);
    while (shown > 0 && layOut(layout, room.width(), lineHeight) < layout.text().size())
        layout.setText(text.first(--shown) + u'\u2026');
    layout.draw(&painter, room.topLeft());
}

} // namespace

/// All rows of a kind have one height, so that a list of any length is laid out at once.
QSize ResultDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const int line = option.fontMetrics.lineSpacing();
    return {0, index.parent().isValid() ? (1 + previewLines) * line + look::gap : line + look::gap + look::tight};
}

void ResultDelegate::paint(QPainter* painter, const QStyleOptionViewItem& item, const QModelIndex& index) const
{
    QStyleOptionViewItem option = item;
    initStyleOption(&option, index);
    const QString title = std::exchange(option.text, QString());
    option.widget->style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, option.widget);

    const bool isHit = index.parent().isValid();
    const QFont bold = strong(option.font);
    const QRect room = option.rect.adjusted(look::tight, look::tight, -look::gap, -look::tight);
    painter->save();
    painter->setFont(option.font);
    if (isHit) {
        const int line = option.fontMetrics.lineSpacing();
        painter->setPen(colors().accent);
        painter->drawText(QRect(room.topLeft(), QSize(room.width(), line)), Qt::AlignLeft | Qt::AlignVCenter,
                          option.fontMetrics.elidedText(title, Qt::ElideMiddle, room.width()));
        painter->setPen(option.palette.color(QPalette::Text));
        drawPreview(*painter, room.adjusted(0, line, 0, 0), index.data(ResultModel::previewRole).toString(),
                    index.data(ResultModel::marksRole).value<std::vector<TextSpan>>(), option.font);
    } else {
        // The title needs the room more than what the number counts, and what kind of file the book is.
        const QString count = index.data(ResultModel::countRole).toString().section(" - ", -1);
        const int titleWidth = room.width() - option.fontMetrics.horizontalAdvance(count) - look::gap;
        painter->setPen(colors().dim);
        painter->drawText(room, Qt::AlignRight | Qt::AlignVCenter, count);
        // Books without hits step back.
        painter->setPen(index.model()->hasChildren(index) ? option.palette.color(QPalette::Text) : colors().dim);
        painter->setFont(bold);
        painter->drawText(
            room, Qt::AlignLeft | Qt::AlignVCenter,
            QFontMetrics(bold).elidedText(index.data(ResultModel::titleRole).toString(), Qt::ElideMiddle, titleWidth));
    }
    painter->restore();
}
