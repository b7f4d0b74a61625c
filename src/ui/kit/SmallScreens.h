#pragma once

#include <QObject>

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
};

} // namespace lm
