#include "web/PageWindow.h"

#include <QQuickWidget>

void lm::prepareForPages(QWidget& window)
{
    // A window is made for the most demanding widget in it, hidden or not.
    (new QQuickWidget(&window))->hide();
}
