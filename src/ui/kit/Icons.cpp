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
        const double ratio = painter->device()->devicePixelRatio();
        QPixmap picture = pixmap(rect.size() * ratio, mode, state);
        picture.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), picture);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        const QString& name = state == QIcon::On && !m_nameWhenOpen.isEmpty() ? m_nameWhenOpen : m_name;
        const Colors& theme = colors();
        const bool isDisabled = mode == QIcon::Disabled;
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
        drawing.replace("currentColor", line.name().toLatin1());
        drawing.replace(accentInDrawings, accent.name().toLatin1());
        QBuffer buffer(&drawing);
        QImageReader reader(&buffer, "svg");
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
    if (!QFile::exists(fileOf(name)))
        return {};
    return QIcon(new DrawingEngine(name, nameWhenOpen));
}

QIcon commandIcon(int command)
{
    // In ascending order.
    static constexpr struct {
        int command;
        const char* name;
    } icons[] = {
        {104, "pronounce"},
        {105, "mail"},
        {106, "bookmarks"},
        {107, "library"},
        {110, "back"},
        {111, "forward"},
        {112, "search"},
        {113, "bcv-finder"},
        {114, "parallel"},
        {139, "import-notes"},
        {150, "add"},
        {155, "search-notes"},
        {161, "help"},
        {167, "gospels"},
        {179, "import"},
        {181, "search"},
        {183, "studyview-open"},
        {185, "studyview-save"},
        {186, "window-list"},
        {191, "save"},
        {204, "undo"},
        {206, "redo"},
        {208, "paste"},
        {212, "cut"},
        {215, "copy"},
        {217, "delete"},
        {224, "font-larger"},
        {225, "import-summary"},
        {226, "font-smaller"},
        {229, "bold"},
        {232, "italic"},
        {234, "underline"},
        {237, "strikethrough"},
        {239, "back-color"},
        {243, "text-color"},
        {245, "align-left"},
        {247, "align-center"},
        {249, "align-right"},
        {304, "reading-settings"},
        {305, "reading"},
        {307, "note-add"},
        {328, "tile-vertical"},
        {329, "tile-horizontal"},
        {363, "save-results"},
        {364, "copy-results"},
        {365, "print-results"},
        {398, "notes"},
        {424, "greek-search"},
        {492, "link"},
        {493, "link-verse"},
        {494, "unlink"},
        {498, "link-media"},
        {659, "link-map"},
        {709, "workbook"},
        {710, "bible"},
        {719, "sync"},
        {725, "pronounce"},
        {726, "define"},
        {740, "dock"},
        {1137, "section-previous"},
        {1138, "section-next"},
        {1139, "chapter-previous"},
        {1140, "chapter-next"},
        {1468, "subject-search"},
        {32800, "search"},
        {32803, "close-all"},
        {32805, "toc"},
        {32806, "sync"},
        {32813, "illustration"},
        {32832, "index"},
        {32833, "topics"},
        {32837, "zoom-in"},
        {32838, "zoom-out"},
        {32839, "print"},
        {32840, "copy"},
        {32841, "zoom-fit"},
        {32842, "zoom-original"},
        {32843, "folder-add"},
        {32844, "remove"},
        {32847, "settings"},
        {32849, "find-book"},
        {32851, "folder-remove"},
        {32853, "new-book"},
        {32855, "copy-passage"},
        {32857, "commentaries"},
        {32869, "month"},
        {32913, "globe"},
        {32918, "saved-searches"},
        {32922, "layout-default"},
        {32923, "layout-bible"},
        {32924, "layout-commentary"},
        {32925, "layout-topical"},
        {32926, "layout-generic"},
        {32927, "layout-none"},
        {32928, "define"},
        {32933, "highlight"},
        {32934, "highlight-delete"},
        {32935, "note-library"},
        {32949, "zoom-out"},
        {32950, "copy"},
        {32952, "zoom-in"},
        {32953, "print"},
        {32954, "copy"},
        {32955, "zoom-fit"},
        {32964, "index"},
        {32983, "refresh"},
        {32984, "undock"},
        {33017, "settings"},
        {33021, "copy-passage"},
        {33024, "bookmark"},
        {33025, "edit"},
        {33028, "source"},
        {33037, "backup"},
        {33038, "restore"},
        {33047, "download"},
        {33048, "download"},
        {33057, "refresh"},
        {33058, "close"},
        {33062, "reading"},
        {33130, "help"},
        {57607, "print"},
        {57609, "print-preview"},
        {57634, "copy"},
        {57651, "tile-horizontal"},
        {57652, "tile-vertical"},
    };
    const auto* const found = std::ranges::lower_bound(icons, command, {}, [](const auto& row) { return row.command; });
    return found != std::end(icons) && found->command == command ? icon(QString::fromLatin1(found->name)) : QIcon();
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
    return picture;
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
    if (result.isNull()) {
        const auto& [closed, open] = names[static_cast<int>(icon)];
        result = lm::icon(QString::fromLatin1(closed), QString::fromLatin1(open));
    }
    return result;
}

} // namespace lm
