#pragma once

#include "books/maps/MapFile.h"
#include "locations/Ids.h"

#include <QtGui/QImage>

#include <memory>
#include <optional>

class CLMBookLocation;
class CLMMediaLocation;
class QPainter;

/// A picture in a window that shows all of it or, zoomed in, a part. Points are pixels of the picture or of the window.
class CLM9BitmapContainer
{
public:
    CLM9BitmapContainer() = default;
    virtual ~CLM9BitmapContainer() = default;
    CLM9BitmapContainer(const CLM9BitmapContainer&) = delete;
    CLM9BitmapContainer& operator=(const CLM9BitmapContainer&) = delete;

    /// Without a picture, the problem is shown in its place.
    void SetBitmap(QImage bitmap, const QString& problem = {});
    const QImage& GetBitmap() const { return m_bitmaps.front(); }
    int GetWidth() const { return GetBitmap().width(); }
    int GetHeight() const { return GetBitmap().height(); }
    double GetZoom() const { return m_zoom; }
    void SetZoom(double zoom) { m_zoom = zoom; }
    /// The pixel of the picture in the window's corner, in directions where the window is too small for all of it.
    QPointF GetScroll() const { return m_scroll; }
    void SetScroll(QPointF scroll) { m_scroll = scroll; }

    QPoint ToScreen(QPoint inBitmap, QSize window) const;
    QPoint ToBitmap(QPoint inWindow, QSize window) const;

    /// Fills the window with the picture on white. Without a picture it says why there is none.
    void Draw(QPainter& painter, QSize window) const;
    /// As large as on a screen with that many dots per inch, in the middle of the paper; smaller when it wouldn't fit.
    void Print(QPainter& printer, int screenDpi) const;

    /// What the windows that follow each other should show after a click; null for nothing.
    virtual std::shared_ptr<CLMBookLocation> OnClick(QPoint inWindow, QSize window) const;

private:
    const QImage& FindBitmapFor(double zoom) const;

    /// Each half as large as the one before; made when it is first needed. From far away the smaller ones are drawn,
    /// fast and clear.
    mutable std::vector<QImage> m_bitmaps{QImage()};
    QString m_problem = QStringLiteral("No map is open.");
    double m_zoom = 1;
    QPointF m_scroll;
};

/// A map of a book: its picture, and the file beside it that knows the places.
class CLM9MapContainer : public CLM9BitmapContainer
{
public:
    /// False when the book lacks the picture or the map file, or that is damaged; `reason` then takes a sentence for
    /// the user. The picture and the places that could be read are shown all the same.
    bool Open(lm::BookId book, const std::string& picture, std::string* reason = nullptr);

    const CLM9MapMetadata& GetMetadata() const { return m_map; }
    const std::vector<CLM9PlaceName>& GetPlaceNames() const { return m_map.placeNames; }
    /// Nothing when the map has too few places to tell.
    std::optional<CLMCoordinates> ToLatLong(QPoint inBitmap) const;

    /// The word that the clicked name is.
    std::shared_ptr<CLMBookLocation> OnClick(QPoint inWindow, QSize window) const override;

private:
    /// Degrees at the picture's corner, and how many a pixel has.
    struct Calibration {
        CLMCoordinates origin;
        CLMCoordinates perPixel;
    };

    QImage LoadPicture(const CLMMediaLocation& picture) const;
    void ReadPlaces(const CLMMediaLocation& picture);
    void Calibrate();

    CLM9MapMetadata m_map;
    std::optional<Calibration> m_calibration;
};
