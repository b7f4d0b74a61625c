#pragma once

#include "books/maps/Coordinates.h"
#include "views/panes/PictureArea.h"

#include <QAction>
#include <QRubberBand>

class CLM9MapContainer;

/// A map that the reader looks at. The left button measures from one point to another, or goes to the place under it;
/// the right button selects a part, which can be copied.
class CLM9BitmapView : public lm::PictureArea
{
    Q_OBJECT

public:
    explicit CLM9BitmapView(CLM9MapContainer& map);

    /// For the owner, after the container has opened another map. It is shown whole, without a chosen place.
    void Reset();
    /// Outlines a place of the map and brings it into view; -1 for none.
    void SetHighlightedPlace(int place);
    int GetHighlightedPlace() const { return m_place; }

    void CopySelection();
    void CopyMap();
    void Print();

    // For the menu and for a tool bar
    QAction* const copySelection;
    QAction* const copyMap;
    QAction* const print;
    QAction* const zoomIn;
    QAction* const zoomOut;
    QAction* const normalZoom;

signals:
    /// From one place to the other, in degrees.
    void measured(const CLMCoordinates& from, const CLMCoordinates& to);
    void measureDropped();

protected:
    void drawOver(QPainter& painter) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    QAction* addCommand(const char* icon, const QString& text, void (CLM9BitmapView::*run)());
    void goToPlace(QPoint point) const;
    void measure();
    void dropMarks();
    void updateCommands();
    void showMenu(QPoint position);

    CLM9MapContainer& m_map;
    int m_place = -1;
    Qt::MouseButton m_dragged = Qt::NoButton;
    QPoint m_start;
    QLine m_line;      ///< measured, in points of the window; null for none
    QRect m_selection; ///< the same
    QRubberBand m_band{QRubberBand::Rectangle, viewport()};
};
