/*
 * Draws an icon as a button, with a frame in the accent colour while it has the focus.
 */
#include "kit/IconControl.h"

#include "kit/Theme.h"

#include <QPainter>

CLMIconControl::CLMIconControl(const QIcon& icon, QWidget* parent)
    : QAbstractButton(parent)
{
    setIcon(icon);
    setIconSize({48, 48});
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CLMIconControl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    icon().paint(&painter, QRect(QPoint(), iconSize()));
    if (hasFocus()) {
        painter.setPen(lm::colors().accent);
        // The outline of drawRect() reaches one pixel past the given size.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}
