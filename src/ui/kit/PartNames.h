#pragma once

class QString;
class QWidget;

namespace lm
{

/// What the widget is a part of: the title of a group, a tab, a pane or a window.
QString titleAbove(const QWidget* part);

/// Readers who don't see a window hear what its lists and fields are called. Most have a label or a name; the others
/// are called by what they are a part of.
void nameParts(const QWidget& window);

} // namespace lm
