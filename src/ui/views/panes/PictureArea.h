#pragma once

#include <QAbstractScrollArea>

class CLM9BitmapContainer;
class QPainter;

namespace lm
{

/// A picture that the reader zooms with the wheel, at the pointer, and moves by bars, keys or with a button held down.
/// It starts whole, and grows and shrinks with the window until it is zoomed.
class PictureArea : public QAbstractScrollArea
{
    Q_OBJECT

public:
    /// How the wheel and the keys zoom: by which step, and how far. A picture that is larger than the window can always
    /// be seen whole.
    struct Zooming {
        double smallest = 0.1;
        double largest = 16;
        std::function<double(double zoom, int steps)> step;
    };

    /// The picture belongs to the owner, who calls showWhole() whenever it is another one.
    PictureArea(CLM9BitmapContainer& picture, Zooming zooming, Qt::MouseButton mover);

    void showWhole();
    /// What is at that point of the window stays there.
    void setZoom(double zoom, QPoint at);
    void setZoom(double zoom) { setZoom(zoom, viewport()->rect().center()); }
    void zoomBy(int steps);
    double zoom() const;
    double smallestZoom() const;
    double largestZoom() const { return m_zooming.largest; }
    /// A pixel of the picture.
    void centerOn(QPoint pixel);

signals:
    /// Zoomed, moved or with a window of another size.
    void viewChanged();

protected:
    /// What stands on the picture, in points of the window.
    virtual void drawOver(QPainter&) {}

    QPoint toWindow(QPoint pixel) const;
    QPoint toPicture(QPoint inWindow) const;

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    double wholeZoom() const;
    void place(double zoom, QPointF pixel, QPoint at);

    CLM9BitmapContainer& m_picture;
    const Zooming m_zooming;
    const Qt::MouseButton m_mover;
    bool m_isWhole = true;
    std::optional<QPoint> m_moved; ///< where the pointer was last, while it moves the picture
    int m_wheel = 0;               ///< turned, but not yet a step
};

/// Asks for a printer and draws on one sheet of it.
void printSheet(QWidget* parent, const QString& title, const std::function<void(QPainter&)>& draw);

} // namespace lm
