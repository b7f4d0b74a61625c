#include "shell/Dock.h"

#include "kit/ScreenReader.h"
#include "shell/Focus.h"

#include <QAbstractButton>
#include <QGuiApplication>
#include <QMouseEvent>

using namespace lm;

void lm::bringForward(QDockWidget& dock)
{
    if (!dock.isFloating())
        dock.lower();
    else if (isWindowOpening())
        return; // some systems would take the keys from it
    dock.raise();
}

Dock::Dock(const QString& title, QWidget* parent)
    : QDockWidget(title, parent)
{
    // Qt's own answer puts it anywhere.
    if (auto* const button = findChild<QAbstractButton*>(QStringLiteral("qt_dockwidget_floatbutton"))) {
        button->disconnect(this);
        connect(button, &QAbstractButton::clicked, this, &Dock::toggled);
    }
    connect(this, &QDockWidget::topLevelChanged, this, [this] {
        home = {};
        tellParent(*this);
        if (widget())
            tellParent(*widget()); // it may have come out of a tab
    });
    // Behind others a dock counts as shown, and readers who hear what is there would take its buttons for those in
    // front.
    connect(this, &QDockWidget::visibilityChanged, this, [this](bool isInSight) {
        for (auto* const button : findChildren<QAbstractButton*>(Qt::FindDirectChildrenOnly))
            button->setVisible(isInSight);
    });
}

bool Dock::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonDblClick:
        if (widget() && widget()->geometry().contains(static_cast<QMouseEvent*>(event)->position().toPoint()))
            break;
        if (isFloating()) // nobody takes a pane out by clicking twice on its name
            emit toggled();
        return true;
    case QEvent::MouseButtonPress:
        m_pressed = static_cast<QMouseEvent*>(event)->position();
        break;
    case QEvent::MouseMove: {
        constexpr int pull = 40; // less is a click of a hand that trembles
        if (!isFloating() && (static_cast<QMouseEvent*>(event)->position() - m_pressed).manhattanLength() < pull)
            return true;
        break;
    }
    case QEvent::Move:
        if (isFloating() && QGuiApplication::mouseButtons() & Qt::LeftButton) {
            m_isDragged = m_wasMoved = true;
            home = {};
            emit dragged();
        }
        [[fallthrough]];
    case QEvent::Resize:
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
        if (isFloating() && isVisible())
            emit placed();
        break;
    case QEvent::Show:
        // Alt+Tab passes over tool windows, which Qt makes of docks. It forgets the other type with each new window of
        // the system, and takes it only where it changes.
        if (isFloating() && !testAttribute(Qt::WA_ShowWithoutActivating)) {
            setAttribute(Qt::WA_X11NetWmWindowTypeDialog, false);
            setAttribute(Qt::WA_X11NetWmWindowTypeDialog);
        }
        break;
    case QEvent::MouseButtonRelease: {
        const bool isHandled = QDockWidget::event(event);
        if (std::exchange(m_isDragged, false) && isFloating())
            emit dropped();
        else
            emit clicked();
        return isHandled;
    }
    case QEvent::KeyPress: // which nobody in it has answered
        if (isFloating())
            return QCoreApplication::sendEvent(parentWidget(), event);
        break;
    default:
        break;
    }
    return QDockWidget::event(event);
}
