/*
 * Makes flat tool buttons for panes, among them the one that docks a pane or lets it float. Its
 * check mark follows the pane's topLevelChanged signal, however the pane was moved.
 */
#include "views/panes/PaneButtons.h"

#include "kit/Icons.h"
#include "shell/Dock.h"
#include "shell/MainWindow.h"

namespace lm
{

QToolButton* makePaneButton(const char* iconName, const QString& text)
{
    auto* const button = new QToolButton;
    button->setIcon(icon(iconName));
    button->setToolTip(text);
    button->setAccessibleName(text);
    button->setAutoRaise(true);
    return button;
}

// The window must already have the pane, which is used at once.
QToolButton* makeDockButton(MainWindow& window, int paneId)
{
    QToolButton* const button = makePaneButton("undock", QObject::tr("Dock/Undock window"));
    QDockWidget* const pane = window.pane(paneId);
    button->setObjectName(QStringLiteral("dockButton"));
    button->setCheckable(true);
    button->setChecked(!pane->isFloating());
    QObject::connect(pane, &QDockWidget::topLevelChanged, button,
                     [button](bool isFloating) { button->setChecked(!isFloating); });
    // setChecked above doesn't emit clicked, so the two connections can't set each other off.
    QObject::connect(button, &QToolButton::clicked, button, [&window, pane, paneId] {
        if (pane->isFloating())
            window.dockPane(paneId, Qt::RightDockWidgetArea);
        else
            emit static_cast<Dock*>(pane)->toggled(); // as by its title: it comes back after a restart
    });
    return button;
}

} // namespace lm
