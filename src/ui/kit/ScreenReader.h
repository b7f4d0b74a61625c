#pragma once

#include <functional>

class QAccessibleEvent;
class QAccessibleInterface;
class QMainWindow;
class QString;
class QWidget;

namespace lm
{

/// Screen readers say what has the keys. Qt names the wrong thing in lists that follow the text, in pages and in menus
/// that open again, and keeps some changes to itself. Called once, before there are windows.
void helpScreenReaders();

/// What they are told in place of an event of Qt.
void correctSpeech(QAccessibleEvent& event, const std::function<void(QAccessibleEvent&&)>& tell);

/// Stands while many windows open or move at once, or the keys pass through others. Readers who were told of all that
/// would be silent for long: they hear at the end where the keys are, and what has come into sight.
class ManyWindows
{
public:
    ManyWindows();
    ~ManyWindows();
    ManyWindows(const ManyWindows&) = delete;
    ManyWindows& operator=(const ManyWindows&) = delete;
};

/// What has changed where the keys are, such as the verse that a page is at. They hear changes of other parts only.
void say(const QString& text);

/// The same, which others read in the status bar for some seconds.
void sayInStatusBar(QMainWindow& window, const QString& text);

/// What may wait, such as the explanation of a field: it would drown the letters that he types, or what has the keys
/// now; and each key would cut it off. By then it must still hold: the keys are where they were, or the line that says
/// it is in sight.
void sayAtPause(const QString& text, const QWidget* line = nullptr);

/// What waits for it and still holds.
QString takeRemarks();

/// What has come into sight while the keys are elsewhere: a line of text, or a whole message.
void sayNow(QWidget& text);

/// For a page that has come to the keys, and not they to it. The engine doesn't tell of a text that is written in it,
/// and the one before, of which readers were told, has gone.
void sayTextOfPage(QWidget& page);

/// They remember what they were told of a part when they first asked.
void tellProperty(QAccessibleInterface* part, const QString& name);

/// They remember what it belonged to, and would be silent where it has become a window of its own.
void tellParent(QWidget& part);

/// Of a window that stays; they would go on calling it by its first title.
void changeTitle(QWidget& window, const QString& title);

} // namespace lm
