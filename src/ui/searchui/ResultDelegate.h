#pragma once

#include <QStyledItemDelegate>

namespace lm
{

/// Draws the rows of a ResultModel: a book as a heading, a hit as its title with the first lines of its text.
class ResultDelegate : public QStyledItemDelegate
{
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};

} // namespace lm
