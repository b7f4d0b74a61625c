#pragma once

#include <QAbstractNativeEventFilter>
#include <QObject>

#include <vector>

class QWidget;
struct xcb_key_press_event_t;

namespace lm
{

/// For fast typists: the system gives the keys to a dialog a moment after it has blocked the window behind it, and Qt
/// drops what is typed there in between. It reaches the dialog, in its order. So does what is typed while a dialog
/// closes reach the window behind it.
class TypedAhead : public QObject, public QAbstractNativeEventFilter
{
    Q_OBJECT

public:
    explicit TypedAhead(QObject* parent);
    ~TypedAhead() override;

protected:
    bool nativeEventFilter(const QByteArray& type, void* event, qintptr* result) override;

private:
    void handOn(const QWidget* focus);
    void sendAgain(xcb_key_press_event_t key);

    std::vector<xcb_key_press_event_t> m_held;
    int m_last = 0;       ///< key that took its usual way
    int m_onTheirWay = 0; ///< those that were sent again and haven't come back; what is typed now comes behind them
};

} // namespace lm
