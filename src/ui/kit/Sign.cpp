/*
 * The name is kept because a pixmap has fixed colours: a change of palette has to draw it anew.
 */
#include "kit/Sign.h"

#include "kit/Icons.h"

#include <QEvent>

using namespace lm;

Sign::Sign(int size, QWidget* parent)
    : QLabel(parent)
    , m_size(size)
{
}

void Sign::setIcon(const QString& name)
{
    m_name = name;
    setPixmap(icon(name).pixmap(QSize(m_size, m_size), devicePixelRatio()));
}

void Sign::changeEvent(QEvent* event)
{
    QLabel::changeEvent(event);
    // Before the first setIcon() there is nothing to redraw.
    if (event->type() == QEvent::PaletteChange && !m_name.isEmpty())
        setIcon(m_name);
}
