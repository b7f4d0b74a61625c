#pragma once

#include <QBasicTimer>
#include <QWidget>

/// Plays a row of square pictures over and over, to show that work goes on.
class CLMXWndAnimate : public QWidget
{
    Q_OBJECT

public:
    explicit CLMXWndAnimate(QWidget* parent = nullptr);

    /// A drawing of resources/icons with the frames beside each other; false when not one fits into it.
    bool LoadFrames(const QString& drawing);
    void SetInterval(int milliseconds);
    /// From the first frame to the last one, -1 for the last there is; false without frames.
    bool Play(int first = 0, int last = -1);
    bool Stop(bool hide);

    /// -1 while it doesn't play.
    int currentFrame() const { return m_frame; }

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    QString m_drawing;
    QBasicTimer m_timer;
    int m_interval = 1000;
    int m_count = 0;
    int m_first = 0;
    int m_last = 0;
    int m_frame = -1;
};
