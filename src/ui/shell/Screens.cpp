#include "shell/Screens.h"

#include "shell/Docks.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>

using namespace lm;

/// Within this time the system has moved all windows, and the program those in the way, in milliseconds.
constexpr int movingTime = 1'000;

Screens::Screens(QWidget* window, std::function<void()> gather)
    : QObject(window)
    , m_gather(std::move(gather))
{
    connect(qApp, &QGuiApplication::screenRemoved, this, [this](const QScreen* screen) { lose(*screen); });
    connect(qApp, &QGuiApplication::screenAdded, this,
            [this] { QTimer::singleShot(2 * movingTime, this, &Screens::regain); });
}

void Screens::lose(const QScreen& screen)
{
    std::vector<std::pair<QPointer<QDockWidget>, QRect>> left;
    for (QDockWidget* const dock : floatingDocks(*static_cast<QWidget*>(parent())))
        if (screen.geometry().contains(dock->geometry().center()))
            left.emplace_back(dock, dock->geometry());
    QTimer::singleShot(movingTime, this, m_gather);
    QTimer::singleShot(2 * movingTime, this, [this, left] {
        for (const auto& [dock, before] : left)
            if (dock)
                m_left.push_back({dock, before, dock->geometry()});
    });
}

void Screens::regain()
{
    std::erase_if(m_left, [](const Place& place) {
        const bool isMoved = !place.dock || !place.dock->isFloating() || place.dock->geometry() != place.since;
        if (!isMoved && !QGuiApplication::screenAt(place.before.center()))
            return false; // another one has come
        if (!isMoved)
            place.dock->setGeometry(place.before);
        return true;
    });
}
