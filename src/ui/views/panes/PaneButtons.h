#pragma once

#include <QToolButton>

namespace lm
{

class MainWindow;

QToolButton* makePaneButton(const char* icon, const QString& text);
/// Takes the pane out of the window and back.
QToolButton* makeDockButton(MainWindow& window, int paneId);

} // namespace lm
