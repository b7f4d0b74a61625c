/*
 * Draws a picture that can be zoomed and dragged in a scroll area, and prints a sheet. Zooming,
 * centering and resizing all end in place, which sets the zoom and the scroll bars;
 * scrollContentsBy then turns the bars into the picture's scroll and repaints. The bars count in
 * window pixels, the picture's scroll in its own. m_isWhole keeps the picture fitted at each
 * resize until setZoom ends it.
 */
#include "views/panes/PictureArea.h"

#include "books/maps/MapContainer.h"
#include "kit/TaskDialog.h"
#include "web/Printer.h"

#include <QPainter>
#include <QPrinter>
#include <QScrollBar>
#include <QWheelEvent>

namespace lm
{

namespace
{

constexpr int lineOfScroll = 20;
constexpr int wheelStep = 120;

} // namespace

PictureArea::PictureArea(CLM9BitmapContainer& picture, Zooming zooming, Qt::MouseButton mover)
    : m_picture(picture)
    , m_zooming(std::move(zooming))
    , m_mover(mover)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    for (QScrollBar* const bar : {horizontalScrollBar(), verticalScrollBar()})
        bar->setSingleStep(lineOfScroll);
}

double PictureArea::zoom() const
{
    return m_picture.GetZoom();
}

/// At which the window shows all of the picture.
double PictureArea::wholeZoom() const
{
    if (m_picture.GetBitmap().isNull())
        return 1;
    const QSizeF window = maximumViewportSize();
    constexpr double leastZoom = 0.001; // of a window without a size
    // The tighter side decides: a window of 800 x 600 and a picture of 1600 x 900 give 0.5 and
    // 0.67, so 0.5 is taken.
    return std::max(std::min(window.width() / m_picture.GetWidth(), window.height() / m_picture.GetHeight()),
                    leastZoom);
}

double PictureArea::smallestZoom() const
{
    // A large picture may need less than the set limit to be seen whole.
    return std::min(m_zooming.smallest, wholeZoom());
}

void PictureArea::showWhole()
{
    m_isWhole = true;
    place(std::min(wholeZoom(), m_zooming.largest), {}, {});
}

void PictureArea::setZoom(double zoom, QPoint at)
{
    m_isWhole = false;
    // The pixel under the point must be found before place changes the zoom. With the picture's
    // corner at -200, the point at 100 and zoom 0.5 it is pixel 600; for zoom 1 place scrolls to
    // 600 - 100 = 500, and the pixel stays under the point.
    const QPoint corner = toWindow({});
    place(std::clamp(zoom, smallestZoom(), m_zooming.largest), QPointF(at - corner) / this->zoom(), at);
}

void PictureArea::zoomBy(int steps)
{
    setZoom(m_zooming.step(zoom(), steps));
}

void PictureArea::centerOn(QPoint pixel)
{
    place(zoom(), pixel, viewport()->rect().center());
}

/// The pixel comes to the point of the window, as far as the picture reaches.
void PictureArea::place(double zoom, QPointF pixel, QPoint at)
{
    m_picture.SetZoom(zoom);
    const QSize picture(int(m_picture.GetWidth() * zoom), int(m_picture.GetHeight() * zoom));
    // A whole picture needs no bars, so bars that are still there must not count against the
    // window.
    const QSize window = m_isWhole ? maximumViewportSize() : viewport()->size();
    const QPoint start = (pixel * zoom).toPoint() - at;
    const auto set = [](QScrollBar* bar, int picture, int window, int start) {
        bar->setPageStep(window);
        bar->setRange(0, std::max(picture - window, 0));
        bar->setValue(start);
    };
    set(horizontalScrollBar(), picture.width(), window.width(), start.x());
    set(verticalScrollBar(), picture.height(), window.height(), start.y());
    // A bar whose value stays the same reports nothing, yet the zoom may have changed.
    scrollContentsBy(0, 0);
}

void PictureArea::scrollContentsBy(int, int)
{
    m_picture.SetScroll(QPointF(horizontalScrollBar()->value(), verticalScrollBar()->value()) / zoom());
    viewport()->update();
    emit viewChanged();
}

/// The middle stays the middle.
void PictureArea::resizeEvent(QResizeEvent* event)
{
    // Half the old window leads to the pixel that was in its middle: scroll 100, width 400 and
    // zoom 2 give 100 + 200 / 2 = 200.
    const QPointF middle(event->oldSize().width() / 2.0, event->oldSize().height() / 2.0);
    if (m_isWhole)
        showWhole();
    else
        place(zoom(), m_picture.GetScroll() + middle / zoom(), viewport()->rect().center());
}

QPoint PictureArea::toWindow(QPoint pixel) const
{
    return m_picture.ToScreen(pixel, viewport()->size());
}

QPoint PictureArea::toPicture(QPoint inWindow) const
{
    return m_picture.ToBitmap(inWindow, viewport()->size());
}

void PictureArea::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    m_picture.Draw(painter, viewport()->size());
    drawOver(painter);
}

void PictureArea::wheelEvent(QWheelEvent* event)
{
    // Touchpads send parts of a step.
    m_wheel += event->angleDelta().y();
    // What is left over waits for the next event, with its sign: three events of 50 make 150, that
    // is one step and 30 left.
    const int steps = m_wheel / wheelStep;
    m_wheel %= wheelStep;
    if (steps)
        setZoom(m_zooming.step(zoom(), steps), event->position().toPoint());
    event->accept();
}

void PictureArea::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != m_mover)
        return;
    m_moved = event->pos();
    viewport()->setCursor(Qt::ClosedHandCursor);
}

void PictureArea::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_moved)
        return;
    // The bars go against the mouse, so that the picture goes with it.
    const QPoint way = event->pos() - *std::exchange(m_moved, event->pos());
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() - way.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() - way.y());
}

void PictureArea::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == m_mover && std::exchange(m_moved, std::nullopt))
        viewport()->unsetCursor();
}

void PictureArea::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Plus)
        zoomBy(1);
    else if (event->key() == Qt::Key_Minus)
        zoomBy(-1);
    else
        QAbstractScrollArea::keyPressEvent(event);
}

void printSheet(QWidget* parent, const QString& title, const std::function<void(QPainter&)>& draw)
{
    const std::shared_ptr<QPrinter> printer = choosePrinter(title);
    if (!printer)
        return;
    // Declared after the printer, as a painter must be gone before the device it paints on.
    QPainter painter;
    if (!painter.begin(printer.get())) {
        ShowMessageTaskDialog(parent, QObject::tr("The printer doesn't take anything now."), QObject::tr("Print"),
                              OkButton, lm::TaskIcon::warning);
        return;
    }
    draw(painter);
    // The job is ended by hand, because it is reported only if that succeeds.
    if (painter.end())
        tellPrinted(*printer);
}

} // namespace lm
