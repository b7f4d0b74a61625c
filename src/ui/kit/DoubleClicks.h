#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <QWidget>

#include <unordered_map>

namespace lm
{

/// For readers who double-click everything: the second half of a double click is lost on what the first half has
/// brought under the pointer, and neither closes a menu nor switches back what the first has opened or switched. Who
/// clicks again slowly, or because the answer takes a while, doesn't hit either what has only just appeared there, or
/// slid there. A key between two clicks parts them. Nor does a menu take the end of the right click that opened it,
/// where a hand trembles.
class DoubleClicks : public QObject
{
    Q_OBJECT

public:
    explicit DoubleClicks(QObject* parent);

    /// A property of pop-ups that get the second half of the double click whose first half opened them.
    static constexpr const char* isWanted = "doubleClicksAreWanted";
    /// A property of buttons for which a double click is one click: each takes the reader a step on. Also of a page as
    /// long as a click there has just led elsewhere, perhaps with the keys.
    static constexpr const char* isOneClick = "doubleClickIsOneClick";

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    struct Hit {
        QPointer<QWidget> widget;
        QPointer<QWidget> popup; ///< that was open
        QPoint place;
        quint64 time = 0; ///< of the hand, in milliseconds
    };

    static bool isLost(const Hit& first, const Hit& second);
    bool isImpatient(const Hit& first, const Hit& second) const;

    std::unordered_map<const QObject*, QElapsedTimer> m_seen; ///< since a widget was first painted where it is
    QElapsedTimer m_sinceClick;                               ///< that wasn't lost
    quint64 m_clickedAt = 0;                                  ///< by the hand
    Hit m_first;
    Hit m_second;
    bool m_isEarly = false;      ///< the second was lost
    QPointer<QWidget> m_pressed; ///< the menu in which the right button went down last
};

} // namespace lm
