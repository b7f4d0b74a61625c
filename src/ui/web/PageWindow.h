#pragma once

class QWidget;

namespace lm
{

/// With the first page in it, a window becomes another one for the system, and is gone from the screen for a moment.
/// One that is prepared before it is shown stays.
void prepareForPages(QWidget& window);

} // namespace lm
