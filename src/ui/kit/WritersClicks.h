#pragma once

#include <QObject>
#include <QPointer>
#include <QWidget>

namespace lm
{

/// For those who click beside what they write, and write on. A click that closes a menu is all there is to it for some
/// systems: in a text that hadn't the keys it also puts the caret there.
class WritersClicks : public QObject
{
    Q_OBJECT

public:
    explicit WritersClicks(QObject* parent);

    /// The text that had the keys before the click that the reader did last, and after which he pressed no key. Clicks
    /// in menus belong to the one that opened them.
    static QWidget* textLeft() { return s_textLeft; }
    /// Gives it the keys again: he has only looked for more of what lies beside it, by a bar or a folder's arrow.
    static void writeOn();

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    static inline QPointer<QWidget> s_textLeft;
    bool m_isLooking = false;
};

} // namespace lm
