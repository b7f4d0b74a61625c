/*
 * Shows a map that can be zoomed, measured, copied and printed, on top of what PictureArea does
 * for scrolling and zooming. A press of the left or right button drops the old marks and starts a
 * drag; moving draws a line or a band, and the release goes to a place, keeps the line or opens
 * the menu. The line and the selection are kept in points of the window and are dropped when the
 * view changes, while the chosen place is an index into the map's names and is converted at each
 * painting. The actions are enabled by updateCommands(), which has to run whenever the selection,
 * the zoom or the visibility changes.
 */
#include "views/panes/BitmapView.h"

#include "books/maps/MapContainer.h"
#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "shell/MainWindow.h"
#include "views/BookDoc.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

#include <cmath>

namespace
{

// Zooms are factors: at 1 the map has its normal size.
constexpr double zoomStep = 0.1;
constexpr double leastZoom = 0.4;
constexpr double mostZoom = 5;

/// To the next multiple of the step, so that many steps end at the same zooms as few.
double stepZoom(double zoom, int steps)
{
    constexpr double tolerance = 1e-6;
    const double place = zoom / zoomStep;
    // Without the tolerance, 0.7 / 0.1 comes out just below 7; floor would give 6, and a step up
    // would end at 0.7 again. From 0.73, a step up gives floor(7.3) + 1 = 8, so 0.8, and a step
    // down gives ceil(7.3) - 1 = 7, so 0.7.
    return zoomStep * (steps > 0 ? std::floor(place + tolerance) + steps : std::ceil(place - tolerance) + steps);
}

bool isCopy(const QKeyEvent& event)
{
    return event.matches(QKeySequence::Copy);
}

bool isPrint(const QKeyEvent& event)
{
    return event.matches(QKeySequence::Print);
}

} // namespace

CLM9BitmapView::CLM9BitmapView(CLM9MapContainer& map)
    : PictureArea(map, {.smallest = leastZoom, .largest = mostZoom, .step = stepZoom}, Qt::MiddleButton)
    , copySelection(addCommand("copy", tr("Copy selection"), &CLM9BitmapView::CopySelection))
    , copyMap(addCommand("map", tr("Copy map"), &CLM9BitmapView::CopyMap))
    , print(addCommand("print", tr("Print map"), &CLM9BitmapView::Print))
    , zoomIn(new QAction(lm::icon("zoom-in"), tr("Zoom In"), this))
    , zoomOut(new QAction(lm::icon("zoom-out"), tr("Zoom Out"), this))
    , normalZoom(new QAction(lm::icon("zoom-original"), tr("Normal Zoom"), this))
    , m_map(map)
{
    connect(zoomIn, &QAction::triggered, this, [this] { zoomBy(1); });
    connect(zoomOut, &QAction::triggered, this, [this] { zoomBy(-1); });
    connect(normalZoom, &QAction::triggered, this, [this] { setZoom(1); });
    connect(this, &PictureArea::viewChanged, this, &CLM9BitmapView::dropMarks);
    updateCommands();
}

// Runs while the first members are being initialized, so it must not use m_map or those after it.
QAction* CLM9BitmapView::addCommand(const char* icon, const QString& text, void (CLM9BitmapView::*run)())
{
    auto* const action = new QAction(lm::icon(icon), text, this);
    connect(action, &QAction::triggered, this, run);
    return action;
}

void CLM9BitmapView::Reset()
{
    // The index belongs to the names of the map before; drawOver() would look it up in the new map
    // without a test.
    m_place = -1;
    showWhole();
}

void CLM9BitmapView::SetHighlightedPlace(int place)
{
    const auto& places = m_map.GetPlaceNames();
    // An index out of range becomes -1, so a place that is kept can be looked up when painting.
    m_place = place >= 0 && place < int(places.size()) ? place : -1;
    // The repaint takes away the outline of the place before.
    if (m_place < 0)
        return viewport()->update();
    // From far away a name can't be read.
    if (zoom() < 1)
        setZoom(1);
    // The name stands beside its place; both are to be seen in a narrow window.
    const QRect around = places[m_place].rectangle | QRect(places[m_place].position, QSize(1, 1));
    // The name's position joins the rectangle as one point wide and high, since a union leaves out
    // a null rectangle. The centre is in the map's own coordinates and has to be converted to
    // those of the bitmap.
    centerOn(m_map.GetMetadata().ToBitmap(around.center()));
}

/// A selection and a measured line belong to the points of the window.
void CLM9BitmapView::dropMarks()
{
    m_line = {};
    m_selection = {};
    m_band.hide();
    // Copying the selection is disabled, now that there is none.
    updateCommands();
    // Sent even if nothing had been measured, so a listener has to bear it without a measurement
    // before.
    emit measureDropped();
}

void CLM9BitmapView::updateCommands()
{
    // isHidden() tells whether this widget itself was hidden, not whether a parent is; event()
    // calls this again when it is shown or hidden.
    const bool hasMap = !m_map.GetBitmap().isNull() && !isHidden();
    copySelection->setEnabled(hasMap && !m_selection.isEmpty());
    copyMap->setEnabled(hasMap);
    print->setEnabled(hasMap);
    zoomIn->setEnabled(hasMap && zoom() < largestZoom());
    zoomOut->setEnabled(hasMap && zoom() > smallestZoom());
    normalZoom->setEnabled(hasMap);
}

void CLM9BitmapView::drawOver(QPainter& painter)
{
    // Upright and level lines are sharper without it; it is switched on for the measured line,
    // which may slant.
    painter.setRenderHint(QPainter::Antialiasing, false);
    if (m_place >= 0) {
        const CLM9MapMetadata& map = m_map.GetMetadata();
        const QRect place = map.placeNames[m_place].rectangle;
        const QRect outline(toWindow(map.ToBitmap(place.topLeft())), toWindow(map.ToBitmap(place.bottomRight())));
        // Seen on light and dark ground.
        painter.setPen(QPen(Qt::white, 3));
        // The white frame is three points wide and the black one drawn over it one, which leaves
        // white on both sides of the black.
        painter.drawRect(outline);
        painter.setPen(Qt::black);
        painter.drawRect(outline);
    }
    if (!m_selection.isEmpty()) {
        painter.setPen(Qt::black);
        painter.drawRect(m_selection);
    }
    if (!m_line.isNull()) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Qt::red, 2));
        painter.drawLine(m_line);
    }
}

void CLM9BitmapView::mousePressEvent(QMouseEvent* event)
{
    PictureArea::mousePressEvent(event);
    // One drag at a time: a second button pressed meanwhile is ignored, and so is its release,
    // since it isn't m_dragged.
    if (m_dragged != Qt::NoButton || (event->button() != Qt::LeftButton && event->button() != Qt::RightButton))
        return;
    dropMarks();
    viewport()->update();
    m_dragged = event->button();
    m_start = event->pos();
}

void CLM9BitmapView::mouseMoveEvent(QMouseEvent* event)
{
    PictureArea::mouseMoveEvent(event);
    if (m_dragged == Qt::RightButton) {
        // Normalized, because the reader may drag up or to the left as well.
        m_band.setGeometry(QRect(m_start, event->pos()).normalized());
        m_band.show();
    } else if (m_dragged == Qt::LeftButton) {
        m_line = {m_start, event->pos()};
        // Measured at each move, so that the distance follows the mouse.
        measure();
        viewport()->update();
    }
}

void CLM9BitmapView::mouseReleaseEvent(QMouseEvent* event)
{
    PictureArea::mouseReleaseEvent(event);
    if (event->button() != m_dragged)
        return;
    m_dragged = Qt::NoButton;
    if (event->button() == Qt::LeftButton) {
        // Released where it was pressed, it is a click, not a measurement. Otherwise the line
        // stays until the marks are dropped.
        if (event->pos() == m_start)
            goToPlace(m_start);
        return;
    }
    m_band.hide();
    // The mouse may leave the window with the button held, so the part outside is cut off.
    m_selection = QRect(m_start, event->pos()).normalized() & viewport()->rect();
    // A rectangle made of two points includes both, so it is never empty by itself: from (10, 10)
    // to (10, 40) it is 1 wide and 31 high. Such a strip, or a mere click, counts as no selection.
    if (event->pos().x() == m_start.x() || event->pos().y() == m_start.y())
        m_selection = {};
    // Before the menu opens, so that it offers the copying of the selection just made.
    updateCommands();
    viewport()->update();
    showMenu(event->globalPosition().toPoint());
}

/// Where no window in sight tells about the place, the information pane does.
void CLM9BitmapView::goToPlace(QPoint point) const
{
    const std::shared_ptr<CLMBookLocation> place = m_map.OnClick(point, viewport()->size());
    if (!place)
        return;
    // First the other windows follow to the place; only then can it be asked whether one of them
    // is there.
    LM::services().m_syncObject->SyncLocation(place);
    lm::MainWindow* const window = lm::MainWindow::get();
    const auto tells = [&place](const CLMDocBase* document) {
        const auto* const book = dynamic_cast<const CLMBookDoc*>(document);
        return book && lm::isInSight(*book->GetMainView()) && book->IsAt(*place);
    };
    // With no document at all, none tells about the place, so the pane is shown then, too.
    if (window && std::ranges::none_of(window->documents().all(), tells))
        window->ShowQuickDefine(QCursor::pos(), MakeQuickDefineUrl(place->GetReference()->GetWord().toStdString()));
}

void CLM9BitmapView::measure()
{
    const auto from = m_map.ToLatLong(toPicture(m_line.p1()));
    const auto to = m_map.ToLatLong(toPicture(m_line.p2()));
    // An end for which the map has no coordinates sends nothing.
    if (from && to)
        emit measured(*from, *to);
}

void CLM9BitmapView::showMenu(QPoint position)
{
    // The menu doesn't own the actions, so they outlast it and can be in a tool bar at the same
    // time.
    QMenu menu;
    menu.addAction(copySelection);
    menu.addAction(copyMap);
    menu.addSeparator();
    menu.addAction(print);
    menu.addSeparator();
    menu.addActions({zoomIn, zoomOut});
    menu.addSeparator();
    menu.addAction(normalZoom);
    menu.exec(position);
}

/// The program has these keys for the page in front; here they are the map's.
bool CLM9BitmapView::event(QEvent* event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::Hide)
        updateCommands();
    if (event->type() == QEvent::ShortcutOverride) {
        const auto& key = *static_cast<QKeyEvent*>(event);
        // Once this event is accepted, Qt sends the key to this widget as an ordinary key press
        // instead of running the program's shortcut, and keyPressEvent() takes it up.
        if (isCopy(key) || isPrint(key))
            event->accept();
    }
    return PictureArea::event(event);
}

void CLM9BitmapView::keyPressEvent(QKeyEvent* event)
{
    if (isCopy(*event))
        CopySelection();
    else if (isPrint(*event))
        Print();
    else
        PictureArea::keyPressEvent(event);
}

/// As it is seen, without the frame around it.
void CLM9BitmapView::CopySelection()
{
    if (m_selection.isEmpty())
        return;
    // grab() paints the view by way of drawOver(), which would draw the frame into the picture. So
    // the selection is empty meanwhile and is put back afterwards.
    const QRect selection = std::exchange(m_selection, {});
    QGuiApplication::clipboard()->setPixmap(viewport()->grab(selection));
    m_selection = selection;
}

void CLM9BitmapView::CopyMap()
{
    // Called from outside as well, where the action's state doesn't guard it. The bitmap is copied
    // whole, whatever the zoom, and without outline or line.
    if (!m_map.GetBitmap().isNull())
        QGuiApplication::clipboard()->setImage(m_map.GetBitmap());
}

void CLM9BitmapView::Print()
{
    // The map draws itself on the paper; the zoom, the selection and the line of this view aren't
    // handed to it.
    lm::printSheet(this, tr("Map Printing"),
                   [this](QPainter& paper) { m_map.Print(paper, int(screen()->logicalDotsPerInch())); });
}
