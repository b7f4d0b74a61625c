/*
 * Shows a QAction as a ribbon button and passes clicks and keys on to it. The action decides: when
 * it changes, showAction() copies caption, icon, check and visibility to the button, while a click
 * only triggers the action. menuPart() settles which area opens the menu; painting and mouse
 * presses both ask it, so that the highlight agrees with what a click does. Mouse, keys and the
 * clicked signal all reach the menu through openMenu(), which blocks until it is closed.
 */
#include "kit/RibbonButton.h"

#include "kit/DoubleClicks.h"
#include "kit/TaskPanel.h"
#include "kit/Theme.h"

#include <QAction>
#include <QHoverEvent>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QTimer>

#include <algorithm>

namespace lm
{

namespace
{

constexpr int rowHeight = 24;
constexpr int largeHeight = 3 * rowHeight;
constexpr int arrowRoom = 14;

/// Long captions of large buttons stand in two lines of about the same length.
QString twoLines(const QString& text)
{
    if (text.size() < 10)
        return text;
    int best = -1;
    // Twice the position is compared with the whole length to find the space nearest the middle.
    // "Insert Page Break" has 17 characters and spaces at 6 and 11; both are 5 off (12 and 22
    // against 17), and the first stays because only a smaller distance replaces it.
    for (int at = text.indexOf(u' '); at >= 0; at = text.indexOf(u' ', at + 1)) {
        if (best < 0 || std::abs(at * 2 - text.size()) < std::abs(best * 2 - text.size()))
            best = at;
    }
    return best < 0 ? text : text.left(best) + u'\n' + text.mid(best + 1);
}

void drawArrow(QPainter& painter, QPointF middle)
{
    QPainterPath path;
    path.moveTo(middle + QPointF(-3, -1.5));
    path.lineTo(middle + QPointF(0, 1.5));
    path.lineTo(middle + QPointF(3, -1.5));
    painter.setPen(QPen(painter.pen().color(), 1.2));
    painter.setBrush(Qt::NoBrush);
    painter.drawPath(path);
}

} // namespace

// Without a menu given, the action's own is taken, which may be null as well. One that is empty
// now has no choices to follow yet, so enable() doesn't look for any in it.
RibbonButton::RibbonButton(QAction* action, QMenu* menu, Shape shape, QWidget* parent)
    : QAbstractButton(parent)
    , m_action(action)
    , m_menu(menu ? menu : action->menu())
    , m_isFilledLater(m_menu && m_menu->isEmpty())
    , m_shape(shape)
{
    setAttribute(Qt::WA_Hover);
    setMouseTracking(true);
    setFocusPolicy(Qt::TabFocus);
    setProperty(DoubleClicks::isOneClick, action->property(DoubleClicks::isOneClick));
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    connect(action, &QAction::changed, this, &RibbonButton::showAction);
    connect(this, &QAbstractButton::clicked, this, [this] {
        if (opensMenuOnly())
            openMenu();
        else
            m_action->trigger();
    });
    // Screen readers switch without a click.
    connect(this, &QAbstractButton::toggled, this, [this](bool isOn) {
        // showAction() calls setChecked(), too, which leads back here. The states agree then, and
        // without this test the command would run a second time.
        if (isOn == m_action->isChecked())
            return;
        m_action->trigger();
        // The action may have kept its state, as the checked one of an exclusive group does; the
        // button then goes back to it.
        setChecked(m_action->isChecked());
    });
    for (const QAction* const choice : m_menu ? m_menu->actions() : QList<QAction*>())
        connect(choice, &QAction::changed, this, &RibbonButton::enable);
    showAction();
}

bool RibbonButton::opensMenuOnly() const
{
    return m_action->menu();
}

bool RibbonButton::hasMenu() const
{
    return m_menu;
}

/// The first one that can be chosen; null when there is none.
QAction* RibbonButton::findChoice() const
{
    // Callers make sure first that there is a menu.
    const QList<QAction*> actions = m_menu->actions();
    const auto usable = std::ranges::find_if(
        actions, [](const QAction* action) { return action->isEnabled() && !action->isSeparator(); });
    return usable == actions.end() ? nullptr : *usable;
}

/// The menu stays within reach while its command can't be chosen.
void RibbonButton::enable()
{
    // So the button can be enabled while its action isn't, and drawing asks the action what has to
    // look grey.
    setEnabled(m_action->isEnabled() || (m_menu && (m_isFilledLater || findChoice())));
}

void RibbonButton::showAction()
{
    const bool wasVisible = std::exchange(m_isVisible, m_action->isVisible());
    const QString caption = m_shape == link ? CleanMenuText(m_action->text()) : m_action->iconText();
    // Has to be compared before setText() replaces the old caption.
    const bool hasNewSize = text() != caption || wasVisible != m_isVisible;
    setText(caption);
    setIcon(m_action->icon());
    QString tip = m_action->iconText();
    if (!m_action->shortcut().isEmpty())
        tip += QStringLiteral(" (%1)").arg(m_action->shortcut().toString(QKeySequence::NativeText));
    if (!m_action->statusTip().isEmpty())
        tip += u'\n' + m_action->statusTip();
    setToolTip(tip);
    setAccessibleName(m_action->iconText());
    // setChecked() does nothing on a button that isn't checkable, so this comes first.
    setCheckable(m_action->isCheckable());
    setChecked(m_action->isChecked());
    enable();
    update();
    // Commands are enabled and disabled all the time; only this moves what stands around.
    if (hasNewSize) {
        // Only a change of the action itself counts here: any other call could bring back a button
        // that its group has hidden.
        if (wasVisible != m_isVisible)
            setVisible(m_isVisible);
        updateGeometry();
        emit sizeChanged();
    }
}

void RibbonButton::setShape(Shape shape)
{
    m_shape = shape;
    updateGeometry();
}

QSize RibbonButton::sizeHint() const
{
    const int arrow = m_menu ? arrowRoom : 0;
    if (m_shape == iconOnly)
        return {rowHeight + arrow, rowHeight};
    if (m_shape == small || m_shape == link)
        return {look::tight * 3 + look::smallIcon + fontMetrics().horizontalAdvance(text()) + arrow, rowHeight};
    const QString caption = twoLines(text());
    const int textWidth = fontMetrics().size(0, caption).width() + (caption.contains(u'\n') ? arrow : 0);
    const int twoLinesHeight = look::tight + look::largeIcon + 2 + 2 * fontMetrics().lineSpacing();
    return {std::max(textWidth + look::gap, look::largeIcon + look::margin), std::max(largeHeight, twoLinesHeight)};
}

// Empty without a menu, so that no click falls into it. Beside a command that can be chosen, it is
// what lies below the icon of a large button, or else the last 14 pixels: 66 to 79 of a width of
// 80.
QRect RibbonButton::menuPart() const
{
    if (!m_menu)
        return {};
    if (opensMenuOnly() || !m_action->isEnabled())
        return rect();
    if (m_shape == large)
        return rect().adjusted(0, look::largeIcon + look::gap, 0, 0);
    return rect().adjusted(width() - arrowRoom, 0, 0, 0);
}

void RibbonButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    drawGround(painter);
    painter.setPen(
        palette().color(m_action->isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::ButtonText));
    if (m_shape == large)
        drawLarge(painter);
    else
        drawSmall(painter);
}

void RibbonButton::drawGround(QPainter& painter) const
{
    const Colors& theme = colors();
    const auto fill = [&](const QRect& part, const QColor& color) {
        // The shape drawn is the whole button, and the clip cuts the part out of it: outer corners
        // stay round, and the edge between the parts is straight.
        painter.setClipRect(part);
        painter.setPen(hasFocus() ? QPen(theme.accent) : QPen(Qt::NoPen));
        painter.setBrush(color);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
        painter.setClipping(false);
    };
    const bool isHovered = isEnabled() && underMouse();
    const bool isOn = m_action->isChecked() || isDown() || m_isOpen;
    if (isOn || isHovered || hasFocus())
        fill(rect(), isOn ? theme.selected : theme.hover);
    // Two parts do two things; the one under the pointer stands out.
    const QRect menu = menuPart();
    if (isHovered && !isOn && m_menu && menu != rect()) {
        const bool overMenu = menu.contains(mapFromGlobal(QCursor::pos()));
        // The menu's part takes up a full side of the button, so the remainder is one rectangle
        // and its bounding box holds nothing of the menu.
        fill(overMenu ? menu : QRegion(rect()).subtracted(menu).boundingRect(), theme.selected);
    }
}

void RibbonButton::drawLarge(QPainter& painter) const
{
    const QRect picture((width() - look::largeIcon) / 2, look::tight, look::largeIcon, look::largeIcon);
    icon().paint(&painter, picture, Qt::AlignCenter, m_action->isEnabled() ? QIcon::Normal : QIcon::Disabled);
    const QString caption = twoLines(text());
    const QRect below = rect().adjusted(0, picture.bottom() + 3, 0, 0);
    painter.drawText(below, Qt::AlignHCenter | Qt::AlignTop, caption);
    if (!m_menu)
        return;
    // The arrow stands behind the second line, or in its place.
    const bool hasTwoLines = caption.contains(u'\n');
    const int lineWidth = fontMetrics().horizontalAdvance(caption.section(u'\n', -1));
    // With a width of 80 and a second line of 30, the arrow's middle is at 110 / 2 + 7 = 62. The
    // limit, here 75, keeps it inside when the line fills the button.
    const double x = hasTwoLines ? std::min((width() + lineWidth) / 2.0 + 7, width() - 5.0) : width() / 2.0;
    drawArrow(painter, {x, below.top() + fontMetrics().lineSpacing() * 1.5 + 1});
}

void RibbonButton::drawSmall(QPainter& painter) const
{
    const int left = m_shape == iconOnly ? (rowHeight - look::smallIcon) / 2 : look::tight;
    const QRect picture(left, (height() - look::smallIcon) / 2, look::smallIcon, look::smallIcon);
    icon().paint(&painter, picture, Qt::AlignCenter, m_action->isEnabled() ? QIcon::Normal : QIcon::Disabled,
                 m_action->isChecked() ? QIcon::On : QIcon::Off);
    if (m_shape != iconOnly)
        painter.drawText(rect().adjusted(picture.right() + 1 + look::tight, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                         text());
    if (m_menu)
        drawArrow(painter, {width() - arrowRoom / 2.0, height() / 2.0});
}

void RibbonButton::openMenu()
{
    if (!m_menu)
        return;
    if (!rect().contains(mapFromGlobal(QCursor::pos()))) { // opened by key
        if (!m_isFilledLater && !findChoice())
            return;                                   // it would only be in the way of what is typed next
        // exec() below doesn't return before the menu closes, so the timer fires in the menu's own
        // event loop. By then a menu that is filled on opening has its items for findChoice().
        if (opensMenuOnly() || m_action->isEnabled()) // else Return would do something that he didn't ask for
            QTimer::singleShot(0, this, [this] { m_menu->setActiveAction(findChoice()); });
    }
    m_isOpen = true;
    update();
    m_menu->exec(mapToGlobal(rect().bottomLeft()));
    m_isOpen = false;
    setDown(false);
    // Nobody tells the button that the pointer left it for the menu.
    setAttribute(Qt::WA_UnderMouse, rect().contains(mapFromGlobal(QCursor::pos())));
    update();
}

bool RibbonButton::event(QEvent* event)
{
    // Entering and leaving repaint by themselves, but the highlight also changes on the way from
    // one part to the other.
    if (event->type() == QEvent::HoverMove)
        update();
    return QAbstractButton::event(event);
}

void RibbonButton::mousePressEvent(QMouseEvent* event)
{
    // Qt hands a double click to this method as another press. The first click may have disabled
    // its own command, and menuPart() would then cover the whole button.
    if (event->type() == QEvent::MouseButtonDblClick && !m_action->isEnabled())
        return; // since the first click was for it, the second isn't for the menu
    if (event->button() == Qt::LeftButton && menuPart().contains(event->position().toPoint()))
        openMenu();
    else
        QAbstractButton::mousePressEvent(event);
}

void RibbonButton::mouseMoveEvent(QMouseEvent* event)
{
    update();
    QAbstractButton::mouseMoveEvent(event);
}

void RibbonButton::keyPressEvent(QKeyEvent* event)
{
    // Return goes through click() and so takes the same way as the mouse, where opensMenuOnly()
    // chooses between menu and command.
    const int key = event->key();
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    // As by a click, the menu also opens in place of a command that can't be chosen.
    if (m_menu && (key == Qt::Key_Down || ((isEnter || key == Qt::Key_Space) && !m_action->isEnabled())))
        openMenu();
    else if (isEnter)
        click();
    else
        QAbstractButton::keyPressEvent(event);
}

} // namespace lm
