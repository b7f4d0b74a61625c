/*
 * Makes icons from SVG drawings in the colours of the theme, and plain squares of one colour. An
 * icon from icon() keeps file names, not pixels: paint() asks pixmap() for a size in device
 * pixels, which looks in QPixmapCache and has draw() render the file if nothing is found. The
 * colours are read at each request, so an existing icon can follow a change of theme. treeIcon()
 * keeps its icons in a static table.
 */
#include "kit/Icons.h"

#include "base/Resources.h"
#include "kit/Theme.h"

#include <QBuffer>
#include <QFile>
#include <QIconEngine>
#include <QImageReader>
#include <QPainter>
#include <QPixmapCache>

#include <algorithm>
#include <array>
#include <cmath>

namespace lm
{

namespace
{

/// The colour that stands for the theme's accent in all drawings.
constexpr QByteArrayView accentInDrawings = "#1370ab";

QString fileOf(const QString& name)
{
    return GetResourceFile(QStringLiteral("icons/%1.svg").arg(name));
}

class DrawingEngine : public QIconEngine
{
public:
    DrawingEngine(QString name, QString nameWhenOpen)
        : m_name(std::move(name))
        , m_nameWhenOpen(std::move(nameWhenOpen))
    {
    }

    QIconEngine* clone() const override { return new DrawingEngine(*this); }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        // The rectangle is in logical pixels. At a ratio of 1.5, 16 by 16 is rendered as 24 by 24,
        // and setDevicePixelRatio() lets that cover 16 by 16 again.
        const double ratio = painter->device()->devicePixelRatio();
        QPixmap picture = pixmap(rect.size() * ratio, mode, state);
        picture.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), picture);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        // A window that is folded up asks for such icons.
        if (size.isEmpty())
            return {};
        const QString& name = state == QIcon::On && !m_nameWhenOpen.isEmpty() ? m_nameWhenOpen : m_name;
        const Colors& theme = colors();
        const bool isDisabled = mode == QIcon::Disabled;
        // With the colours in the key, a picture made for other text or accent colours is not
        // found again. Modes other than Disabled share one picture.
        const QString key = QStringLiteral("lm-%1-%2-%3-%4-%5")
                                .arg(name, theme.text.name(), theme.accent.name())
                                .arg(size.width())
                                .arg(size.height()) +
                            (isDisabled ? u'd' : u'e');
        QPixmap picture;
        if (!QPixmapCache::find(key, &picture)) {
            picture = draw(name, size, isDisabled ? theme.dim : theme.text, isDisabled ? theme.dim : theme.accent,
                           isDisabled ? 0.45 : 1);
            QPixmapCache::insert(key, picture);
        }
        return picture;
    }

private:
    static QPixmap draw(const QString& name, const QSize& size, const QColor& line, const QColor& accent,
                        double opacity)
    {
        QFile file(fileOf(name));
        QByteArray drawing = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        // The colours are replaced as text before the SVG is parsed, so a drawing must spell them
        // exactly like this, in the same case.
        drawing.replace("currentColor", line.name().toLatin1());
        drawing.replace(accentInDrawings, accent.name().toLatin1());
        QBuffer buffer(&drawing);
        QImageReader reader(&buffer, "svg");
        // Set before read(), so that the SVG is rendered at its final size. A drawing of 24 by 12
        // for 48 by 48 becomes 48 by 24 and is then painted 12 pixels down, in the middle.
        reader.setScaledSize(reader.size().scaled(size, Qt::KeepAspectRatio));
        const QImage image = reader.read();

        QPixmap picture(size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setOpacity(opacity);
        painter.drawImage((size.width() - image.width()) / 2, (size.height() - image.height()) / 2, image);
        return picture;
    }

    QString m_name;
    QString m_nameWhenOpen;
};

} // namespace

QIcon icon(const QString& name, const QString& nameWhenOpen)
{
    // An icon with an engine is not null even if its file is absent, so the file is checked first.
    if (!QFile::exists(fileOf(name)))
        return {};
    return QIcon(new DrawingEngine(name, nameWhenOpen));
}

QIcon colorIcon(const QColor& color)
{
    QPixmap picture(look::largeIcon * 2, look::largeIcon * 2);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color.darker(130), 3));
    painter.setBrush(color);
    painter.drawRoundedRect(picture.rect().adjusted(6, 6, -6, -6), 8, 8);
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected); // else it would take the tint of the selection
    return icon;
}

/// As getMarkStyle() in lmscript.js has it on light pages.
QColor markerColor(std::int32_t color)
{
    const QColor pure = toColor(color);
    const auto lightnessOf = [](const QColor& mixed) {
        const auto toLight = [](double part) { return std::pow(part, 2.2); };
        return 0.2126 * toLight(mixed.redF()) + 0.7152 * toLight(mixed.greenF()) + 0.0722 * toLight(mixed.blueF());
    };
    // The darker the colour, the more white it gets. Black has lightness 0 and needs 0.6: at 78%
    // white it is grey 199 with about 0.58, at 80% grey 204 with about 0.61, where the loop ends.
    // From about 0.38 on, the second term sets the limit.
    const double least = std::max(0.6, 0.35 + 0.65 * lightnessOf(pure));
    QColor soft = pure;
    for (double white = 0; lightnessOf(soft) < least; white += 0.02) {
        const auto mix = [white](int part) { return int(std::lround(part + (255 - part) * white)); };
        // Mixed from the pure colour at each step, so rounding does not add up.
        soft.setRgb(mix(pure.red()), mix(pure.green()), mix(pure.blue()));
    }
    return soft;
}

QIcon highlightIcon(std::int32_t color)
{
    return colorIcon(markerColor(color));
}

QIcon treeIcon(TreeIcon icon)
{
    // In the order of the enumeration.
    static const std::pair<const char*, const char*> names[] = {
        {"folder", "folder-open"},
        {"book", ""},
        {"globe", ""},
        {"feed", ""},
        {"plan-1", ""},
        {"plan-2", ""},
        {"plan-3", ""},
        {"plan-4", ""},
        {"plan-n", ""},
        {"plan-active-1", ""},
        {"plan-active-2", ""},
        {"plan-active-3", ""},
        {"plan-active-4", ""},
        {"plan-active-n", ""},
        {"sections", ""},
        {"sections-notes", ""},
        {"section", ""},
        {"section-notes", ""},
        {"year", ""},
        {"month", ""},
        {"day", ""},
        {"day-read", ""},
        {"part-of-day", ""},
        {"part-of-day-read", ""},
        {"passage", ""},
        {"passage-read", ""},
    };
    // Trees have thousands of items.
    static std::array<QIcon, std::size(names)> icons;
    QIcon& result = icons[static_cast<int>(icon)];
    // Made at the first request. A kind whose drawing is absent stays null and is looked up again
    // at the next call.
    if (result.isNull()) {
        const auto& [closed, open] = names[static_cast<int>(icon)];
        result = lm::icon(QString::fromLatin1(closed), QString::fromLatin1(open));
    }
    return result;
}

} // namespace lm
