#pragma once

class QAbstractItemView;
class QEvent;

namespace lm
{

/// For the viewportEvent() of lists: what a cell is too narrow for can be read in full where the pointer rests. True
/// when that's all there is to do about the event.
bool showWholeText(QAbstractItemView& view, QEvent* event);

} // namespace lm
