#pragma once

#include <QObject>
#include <QPointer>

namespace lm
{

/// For readers who double-click everything: the second half of a double click is lost on what the first half has
/// brought under the pointer, and doesn't switch back what the first has switched.
class DoubleClicks : public QObject
{
    Q_OBJECT

public:
    explicit DoubleClicks(QObject* parent);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool isLost(const QObject* receiver) const;

    QPointer<QObject> m_pressed;
    quint64 m_time = 0; ///< of the last press; what a widget has no use for goes on to its parents
    bool m_isLost = false;
};

} // namespace lm
