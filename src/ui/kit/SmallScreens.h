#pragma once

#include <QObject>
#include <QPoint>

class QMenu;

namespace lm
{

/// Large letters on a small screen leave less room than some of Qt's own dialogs need: what stands above their buttons
/// scrolls then, and those that grow stay in sight. Those of the program see to it themselves. Menus scroll, too.
class SmallScreens : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void keepScrolling(QMenu& menu);

    QPoint m_lastEntry; ///< of the menu whose arrow was asked last
};

} // namespace lm
