#pragma once

#include "longday/Hands.h"
#include "longday/Records.h"

#include <QPointer>
#include <QRandomGenerator>
#include <QSet>
#include <QWidget>

class CLMHtmlView;
class QAction;
class QDialog;
class QFileDialog;
class QMenu;
namespace lm
{
class HtmlEditor;
}

namespace longday
{

/// Somebody who reads, writes and searches, tries every button, and isn't always sure of what he does. He finds
/// windows, commands and controls while the program runs, so new ones are his as well.
class Reader : public QObject
{
public:
    Reader(std::uint32_t seed, int actions);

private:
    using Deed = void (Reader::*)();

    void act();
    void choose();
    void checkSizes();
    void say(const QString& what) const;
    int any(int below) { return below > 0 ? m_random.bounded(below) : 0; }
    bool chance(int percent) { return any(100) < percent; }
    template <class Choices>
    const auto& oneOf(const Choices& choices)
    {
        return *std::next(std::begin(choices), any(static_cast<int>(std::size(choices))));
    }

    // What lies over the window comes first.
    void useMenu(QMenu& menu);
    void usePopup(QWidget& popup);
    void useDialog(QDialog& dialog);
    void fillIn(QDialog& dialog);
    void useFileDialog(QFileDialog& dialog);
    void leave(QDialog& dialog);

    // His day
    void live();
    void goToPassage();
    void useWords();
    void followLink();
    void selectWords();
    void scroll();
    void chooseCommand();
    void openBook();
    void write();
    void leaveText();
    void useControl();
    void pressKeys();
    void rest();
    void end();

    void useControl(QWidget& window);
    void later(int milliseconds, const std::function<void()>& work);
    QString makeText();
    template <class Widget>
    Widget* findAny(QWidget* inside = nullptr);
    void writeInto(lm::HtmlEditor& editor, CLMHtmlView& page);

    Hands m_hands;
    QRandomGenerator m_random;
    Records m_records;
    const int m_actions;
    int m_done = 0;
    int m_wait = 0; ///< until the next action
    QPointer<QWidget> m_over;
    int m_patience = 0; ///< how often he has been at what lies over the window
    int m_nextRest = 1;
    int m_ends = 0;
    QSet<QWidget*> m_large; ///< already told of
};

} // namespace longday
