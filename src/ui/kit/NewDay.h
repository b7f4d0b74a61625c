#pragma once

#include <QDateTime>
#include <QTimer>

#include <functional>

namespace lm
{

/// Tells the windows that show today's page when another day has begun. While somebody works at the program the old one
/// goes on, so that nothing moves away from under his eyes: until he comes back to it, or has touched nothing for a
/// while.
class NewDay : public QObject
{
    Q_OBJECT

public:
    static constexpr int aWhile = 30 * 60;

    /// The program's own.
    static NewDay& watch();
    explicit NewDay(std::function<QDateTime()> clock);

    /// Whose pages the windows show as today's.
    QDate date() const { return m_day; }
    /// After a pause of so many seconds the reader has left.
    void look(int pause = aWhile);

signals:
    void begun(QDate before, QDate today);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    std::function<QDateTime()> m_clock;
    QDate m_day;
    QDateTime m_lastTouched;
    QTimer m_timer;
};

} // namespace lm
