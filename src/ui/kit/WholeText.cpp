/*
 * Answers three questions for item views: how to show a cut-off cell in full, how to show a name
 * as a tip without reading it as markup, and whether the current row was in sight before a resize.
 * The functions keep no state between calls.
 */
#include "kit/WholeText.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QResizeEvent>
#include <QScreen>
#include <QTextDocument>
#include <QToolTip>

bool lm::showWholeText(QAbstractItemView& view, QEvent* event)
{
    const auto* const help = event->type() == QEvent::ToolTip ? static_cast<QHelpEvent*>(event) : nullptr;
    const QModelIndex index = help ? view.indexAt(help->pos()) : QModelIndex();
    // An invalid index also stands for any event but a tool tip, so help isn't null below.
    if (!index.isValid() || index.data(Qt::ToolTipRole).isValid() ||
        view.sizeHintForIndex(index).width() <= view.visualRect(index).width())
        return false;
    const QString whole = index.data().toString();
    const int line = QFontMetrics(QToolTip::font()).horizontalAdvance(whole);
    const bool isLong = line > view.screen()->availableSize().width() / 2; // he may have typed a whole day there
    const QString text = QStringLiteral("<p style='white-space: %1'>%2</p>").arg(isLong ? "normal" : "pre");
    QToolTip::showText(help->globalPos(), text.arg(whole.toHtmlEscaped()), view.viewport(), view.visualRect(index));
    return true;
}

QString lm::plainTip(const QString& text)
{
    return Qt::mightBeRichText(text) ? QStringLiteral("<span>%1</span>").arg(text.toHtmlEscaped()) : text;
}

bool lm::keepsMarkInSight(const QAbstractItemView& view, const QResizeEvent& event)
{
    // An empty former rectangle means that there was no room, and counts as in sight.
    const QRect former(QPoint(), event.oldSize());
    return view.currentIndex().isValid() &&
           (former.isEmpty() || former.intersects(view.visualRect(view.currentIndex())));
}
