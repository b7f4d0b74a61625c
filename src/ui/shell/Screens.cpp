/*
 * Before a lost screen's panes are moved, their places are noted as their homes. The gathering
 * waits until the system has done its own moving.
 */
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
    // Twice the wait, so that when one screen replaces another at once, the gathering comes before
    // the way home.
    connect(qApp, &QGuiApplication::screenAdded, this,
            [this, window] { QTimer::singleShot(2 * movingTime, this, [window] { bringHome(*window); }); });
}

void Screens::lose(const QScreen& screen)
{
    // A home noted earlier stays, so a second loss doesn't overwrite it. The centre decides for
    // panes across two screens.
    for (QDockWidget* const floating : floatingDocks(*static_cast<QWidget*>(parent())))
        if (auto* const dock = static_cast<Dock*>(floating);
            dock->home.isNull() && screen.geometry().contains(dock->geometry().center()))
            dock->home = dock->geometry();
    QTimer::singleShot(movingTime, this, m_gather);
}
