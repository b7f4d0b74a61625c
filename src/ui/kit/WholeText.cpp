#include "kit/WholeText.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QResizeEvent>
#include <QTextDocument>
#include <QToolTip>

bool lm::showWholeText(QAbstractItemView& view, QEvent* event)
{
    const auto* const help = event->type() == QEvent::ToolTip ? static_cast<QHelpEvent*>(event) : nullptr;
    const QModelIndex index = help ? view.indexAt(help->pos()) : QModelIndex();
    if (!index.isValid() || index.data(Qt::ToolTipRole).isValid() ||
        view.sizeHintForIndex(index).width() <= view.visualRect(index).width())
        return false;
    const QString text = QStringLiteral("<p style='white-space: pre'>%1</p>");
    QToolTip::showText(help->globalPos(), text.arg(index.data().toString().toHtmlEscaped()), view.viewport(),
                       view.visualRect(index));
    return true;
}

QString lm::plainTip(const QString& text)
{
    return Qt::mightBeRichText(text) ? QStringLiteral("<span>%1</span>").arg(text.toHtmlEscaped()) : text;
}

bool lm::keepsMarkInSight(const QAbstractItemView& view, const QResizeEvent& event)
{
    const QRect former(QPoint(), event.oldSize());
    return view.currentIndex().isValid() &&
           (former.isEmpty() || former.intersects(view.visualRect(view.currentIndex())));
}
