/*
 * Shows one square frame after another from a wide SVG drawing. LoadFrames() has to succeed before
 * Play(), which sets the range and starts the timer; timerEvent() moves m_frame on, and
 * paintEvent() cuts that frame out of the row. While m_frame is -1 nothing is drawn.
 */
#include "kit/WndAnimate.h"

#include "base/Resources.h"
#include "kit/Icons.h"
#include "kit/Theme.h"

#include <QImageReader>
#include <QPainter>

using namespace lm;

CLMXWndAnimate::CLMXWndAnimate(QWidget* parent)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CLMXWndAnimate::SetInterval(int milliseconds)
{
    m_interval = milliseconds;
    if (m_timer.isActive())
        m_timer.start(m_interval, this);
}

void CLMXWndAnimate::timerEvent(QTimerEvent*)
{
    // Play(2, 4) shows 2, 3, 4, 2 and so on.
    m_frame = m_frame >= m_last ? m_first : m_frame + 1;
    update();
}

bool CLMXWndAnimate::LoadFrames(const QString& drawing)
{
    const QSize size = QImageReader(GetResourceFile(QStringLiteral("icons/%1.svg").arg(drawing))).size();
    if (size.isEmpty() || size.width() < size.height())
        return false;
    m_drawing = drawing;
    // The height is the side of a frame: 160x32 gives 5 frames, and a rest at the right is
    // ignored.
    m_count = size.width() / size.height();
    return true;
}

bool CLMXWndAnimate::Play(int first, int last)
{
    if (!m_count)
        return false;
    m_first = first;
    m_last = last < 0 ? m_count - 1 : last;
    m_frame = first;
    m_timer.start(m_interval, this);
    show();
    update();
    return true;
}

bool CLMXWndAnimate::Stop(bool hide)
{
    m_timer.stop();
    m_frame = -1;
    if (hide)
        this->hide();
    update();
    return true;
}

QSize CLMXWndAnimate::sizeHint() const
{
    return {look::smallIcon, look::smallIcon};
}

void CLMXWndAnimate::paintEvent(QPaintEvent*)
{
    if (m_frame < 0)
        return;
    QPainter painter(this);
    const QPixmap frames = icon(m_drawing).pixmap(QSize(m_count * width(), height()), devicePixelRatio());
    // Measured in the pixmap's own pixels, which outnumber the widget's on a dense screen.
    const double side = frames.height();
    painter.drawPixmap(QRectF(rect()), frames, QRectF(m_frame * side, 0, side, side));
}
