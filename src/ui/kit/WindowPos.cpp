/*
 * Stores a window's normal rectangle and whether it is maximised in the user's archive, and puts
 * it back on the screens that are there. Restore() sends the stored place through onScreen(); if
 * that changes it, both rectangles stay with the window as properties. Save() reads them later,
 * and writes the former place again as long as the window is about where it was put. The
 * properties belong to the widget, so another CLMWindowPos may do the saving.
 */
#include "kit/WindowPos.h"

#include "base/RecordArchive.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace
{

struct Placement {
    enum Show : int { normal = 1, maximized = 3 };

    int flags = 0;
    int show = normal;
    QPoint minimizedAt;
    QPoint maximizedAt;
    // The right and bottom edges lie one past the last pixel: left 100 and width 800 give right
    // 900, where QRect::right() would say 899.
    int left = 0;
    int right = 0;
    int top = 0;
    int bottom = 0;
};

template <class Archive>
void members(Archive& archive, Placement& place)
{
    archive("flags", place.flags);
    archive("showCmd", place.show);
    archive("ptMinPosition.x", place.minimizedAt.rx());
    archive("ptMinPosition.y", place.minimizedAt.ry());
    archive("ptMaxPosition.x", place.maximizedAt.rx());
    archive("ptMaxPosition.y", place.maximizedAt.ry());
    archive("rcNormalPosition.left", place.left);
    archive("rcNormalPosition.right", place.right);
    archive("rcNormalPosition.top", place.top);
    archive("rcNormalPosition.bottom", place.bottom);
}

std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("windowpos.xml"));
}

/// The system draws a title bar and borders around the window, nobody knows how large before it is shown.
constexpr QMargins frame{4, 40, 4, 4};
constexpr QMargins leastFrame{0, 16, 0, 0};

/// Of a window that came from a larger screen: where it was there, and the place that it got here.
constexpr const char *formerPlace = "formerPlace", *fittedPlace = "fittedPlace";

/// Nobody has moved it since.
bool isAsFitted(const QWidget& window)
{
    const QRect fitted = window.property(fittedPlace).toRect(), now = window.normalGeometry();
    const auto isNear = [](QPoint one, QPoint other) {
        // Up to 44 pixels, across and down together, count as unmoved: 4 to the right and 40 down
        // still do, one more doesn't. The frame alone can shift a window that much.
        return (one - other).manhattanLength() <= frame.top() + frame.left();
    };
    // Without the property the rectangle is null, and the window counts as never fitted.
    return !fitted.isNull() && (window.isMaximized() || (isNear(fitted.topLeft(), now.topLeft()) &&
                                                         isNear(fitted.bottomRight(), now.bottomRight())));
}

} // namespace

QRect lm::onScreen(QRect place)
{
    const QScreen* screen = QGuiApplication::screenAt(place.center());
    if (!screen)
        screen = QGuiApplication::primaryScreen();
    // A place that is wholly in sight stays to the pixel, even with less room above it than a new
    // window would get.
    if ((screen->availableGeometry() - leastFrame).contains(place))
        return place;
    const QRect room = screen->availableGeometry() - frame;
    // The size comes first, since only what fits can be moved inside. With 1920x1080 available
    // from (0, 0), the room ends at (1915, 1075), so 800x600 at (1500, 500) moves to (1116, 476).
    place.setSize(place.size().boundedTo(room.size()));
    place.moveRight(std::min(place.right(), room.right()));
    place.moveBottom(std::min(place.bottom(), room.bottom()));
    place.moveLeft(std::max(place.left(), room.left()));
    place.moveTop(std::max(place.top(), room.top()));
    return place;
}

QSize lm::roomOn(const QScreen& screen)
{
    return screen.availableSize().shrunkBy(frame);
}

bool CLMWindowPos::Save(const char* name) const
{
    if (!m_window)
        return false;
    // A window that ends minimised comes back in its normal place.
    QRect normal = m_window->normalGeometry();
    // Whoever moves a maximised window to another screen has it there again.
    if (m_window->isMaximized() && m_window->screen() != QGuiApplication::screenAt(normal.center()))
        normal.moveCenter(m_window->screen()->availableGeometry().center());
    Placement place;
    place.show = m_window->isMaximized() ? Placement::maximized : Placement::normal;
    // Comes after the centring above, so the former place wins over it.
    if (isAsFitted(*m_window)) // on the larger screen it's there again
        normal = m_window->property(formerPlace).toRect();
    place.left = normal.x();
    place.top = normal.y();
    place.right = normal.x() + normal.width();
    place.bottom = normal.y() + normal.height();
    return WriteUserArchiveEntry(entryName(), lm::writeRecord(name, place).toStdString());
}

bool CLMWindowPos::Restore(const char* name) const
{
    const std::optional<std::string> text = ReadUserArchiveText(entryName());
    Placement place;
    if (!m_window || !text || lm::readRecord(*text, name, place) != lm::RecordState::complete)
        return false;
    const QRect normal(place.left, place.top, place.right - place.left, place.bottom - place.top);
    if (normal.isEmpty())
        return false;
    const QRect fitted = lm::onScreen(normal);
    if (fitted != normal) {
        m_window->setProperty(formerPlace, normal);
        m_window->setProperty(fittedPlace, fitted);
    }
    m_window->setGeometry(fitted);
    // The state follows the geometry, which thus remains the place to return to from maximised.
    if (place.show == Placement::maximized)
        m_window->setWindowState(m_window->windowState() | Qt::WindowMaximized);
    return true;
}

void lm::centerOn(QWidget& window, const QWidget& other)
{
    const QWidget& there = *other.window();
    const QRect room = there.isMaximized() ? there.screen()->availableGeometry() : there.frameGeometry();
    // The window needs its size before this. With centres at (960, 540) and, for 400x300, at (199,
    // 149), its corner comes to (761, 391).
    window.setGeometry(onScreen(window.rect().translated(room.center() - window.rect().center())));
}
