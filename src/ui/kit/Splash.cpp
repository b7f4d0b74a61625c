/*
 * Draws a fixed, centred start picture with product name and version, and keeps it clear of modal
 * windows. Show() puts it up and paints it at once, without waiting for the program's event loop;
 * event() takes it down when a modal window blocks it.
 */
#include "kit/Splash.h"

#include "base/Version.h"
#include "kit/Icons.h"

#include <QApplication>
#include <QPainter>
#include <QScreen>

namespace
{

constexpr QSize pictureSize(440, 280);

} // namespace

CLMSplash::CLMSplash()
    : QWidget(nullptr, Qt::SplashScreen | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint)
{
    setFixedSize(pictureSize);
    setCursor(Qt::WaitCursor);
    move(screen()->availableGeometry().center() - rect().center());
}

void CLMSplash::Show()
{
    // A modal window that is already open would block this one, so nothing is shown then.
    if (QApplication::activeModalWidget())
        return;
    show();
    lower(); // a window of progress tells more
    repaint();
    // The window system has to show the window before it takes the picture.
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

bool CLMSplash::event(QEvent* event)
{
    if (event->type() == QEvent::WindowBlocked)
        hide();
    return QWidget::event(event);
}

void CLMSplash::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    lm::icon(QStringLiteral("splash")).paint(&painter, rect());
    // The outline runs one pixel beyond its rectangle at right and bottom, so 440 by 280 is drawn
    // as 439 by 279.
    painter.drawRect(rect().adjusted(0, 0, -1, -1));

    QFont text = font();
    text.setPixelSize(13);
    painter.setFont(text);
    painter.drawText(QRect(0, height() - 24, width(), 17), Qt::AlignCenter,
                     QStringLiteral("Loading ") + CLMVersion::GetProductName());
    painter.setPen(QColor(170, 17, 0));
    painter.drawText(QRect(width() / 2 - 82, height() - 92, width() / 2 + 82, 20), Qt::AlignLeft | Qt::AlignVCenter,
                     QStringLiteral("Version %1 (%2 %3)")
                         .arg(CLMVersion::GetVersionString(), CLMVersion::GetBuildDate(), CLMVersion::GetBuildTime()));
}
