#pragma once

#include <QString>

class QAbstractItemView;
class QEvent;
class QResizeEvent;

namespace lm
{

/// For the viewportEvent() of lists: what a cell is too narrow for can be read in full where the pointer rests. True
/// when that's all there is to do about the event.
bool showWholeText(QAbstractItemView& view, QEvent* event);

/// For what people have named: a tool tip would draw "<i>Amos</i>" in italics.
QString plainTip(const QString& text);

/// What is marked stays in sight when the window becomes lower, also after there was no room for the list at all. To be
/// asked before the view hears of its size.
bool keepsMarkInSight(const QAbstractItemView& view, const QResizeEvent& event);

} // namespace lm
