#pragma once

#include <functional>

class QAccessibleEvent;
class QString;
class QWidget;

namespace lm
{

/// Screen readers say what has the keys. Qt names the wrong thing in lists that follow the text, in pages and in menus
/// that open again, and keeps some changes to itself. Called once, before there are windows.
void helpScreenReaders();

/// What they are told in place of an event of Qt.
void correctSpeech(QAccessibleEvent& event, const std::function<void(QAccessibleEvent&&)>& tell);

/// The title of a window that changes while it is read: they say it.
void changeTitle(QWidget& window, const QString& title);

} // namespace lm
