#include "kit/KeyTips.h"

#include "kit/Ribbon.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDockWidget>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QStackedWidget>
#include <QTabBar>
#include <QToolButton>

#include <algorithm>

namespace lm
{

namespace
{

/// From one letter of a word to the next, at most, in milliseconds.
constexpr int typingTime = 600;

/// Screen readers say what the letters belong to, though the keys stay where they were.
void tellFocus(QWidget* widget, int part = -1)
{
    if (!widget)
        return;
    QAccessibleEvent focus(widget, QAccessible::Focus);
    focus.setChild(part);
    QAccessible::updateAccessibility(&focus);
}

/// How long Alt may be a slip. In place of the blank it comes as the next letter would, and quick hands mean it sooner
/// than slow ones; a thumb that hits both does so almost at once.
int slipTimeBehind(const QKeyEvent& key, quint64 sinceLast)
{
    constexpr quint64 thumbTime = 300;
    const QChar sign = key.text().isEmpty() ? QChar() : key.text().front();
    return !sign.isPrint()
               ? 0
               : int(sign.isSpace() ? thumbTime : std::clamp<quint64>(sinceLast * 3 / 2, thumbTime, typingTime));
}

} // namespace

QString latinLetterOf(const QKeyEvent& key)
{
    constexpr quint32 firstKey = 24; // as screens under X and Wayland count
    constexpr std::string_view letters = "QWERTYUIOP    ASDFGHJKL     ZXCVBNM";
    const QString text = key.text();
    const quint32 place = key.nativeScanCode() - firstKey;
    const bool isForeign = !text.isEmpty() && text.front().isLetter() && text.front().script() != QChar::Script_Latin;
    return isForeign && place < letters.size() && letters[place] != ' ' ? QString(QLatin1Char(letters[place])) : text;
}

KeyTips::KeyTips(Ribbon* ribbon)
    : QObject(ribbon)
    , m_ribbon(ribbon)
{
    qApp->installEventFilter(this);
    m_pause.setSingleShot(true);
    m_pause.setInterval(typingTime);
    connect(&m_pause, &QTimer::timeout, this, &KeyTips::switchOver);
}

/// The first letter of the caption that is still free, else any.
void KeyTips::add(QWidget* widget, QRect place, const QString& caption, std::function<void()> act)
{
    const QString choices = caption.toUpper() + QStringLiteral("ABCDEFGHIJKLMNOPQRSTUVWXYZ123456789");
    const auto isFree = [&](QChar key) {
        return key.isLetterOrNumber() && std::ranges::none_of(m_tips, [&](const Tip& tip) { return tip.key == key; });
    };
    const auto key = std::ranges::find_if(choices, isFree);
    if (key == choices.end())
        return;
    // The letters of the others stay the same, whatever can be chosen at the moment.
    if (!widget->isEnabled())
        return m_tips.push_back({*key, nullptr, [this] { hide(); }});
    QWidget* const window = widget->window();
    auto* const label = new QLabel(*key, window);
    label->setObjectName(QStringLiteral("keyTip"));
    // A click on it is for what it stands on. The letter itself would be gone before the click came.
    label->setAttribute(Qt::WA_TransparentForMouseEvents);
    // It covers the box, and is as full or empty.
    const auto* const box = qobject_cast<const QCheckBox*>(widget);
    label->setProperty("isEmpty", box && !box->isChecked());
    // Nothing but its icon says what it does.
    const auto* const button = qobject_cast<const RibbonButton*>(widget);
    const bool isIcon = button && button->shape() == RibbonButton::iconOnly;
    label->setFont(isIcon ? look::small() : look::strong());
    label->setIndent(0);
    label->adjustSize();
    if (isIcon) {
        const QPoint behind(place.height(), place.center().y() + look::smallIcon / 2);
        label->move(widget->mapTo(window, behind) - label->rect().center());
    } else if (m_isOnPage && place.height() < 2 * label->height()) { // a row of text, which must stay readable
        const QPoint text = widget->mapTo(window, QPoint(look::smallIcon, place.center().y()));
        label->move(std::max(0, text.x() - label->width()), text.y() - label->height() / 2);
    } else {
        const QPoint bottom = widget->mapTo(window, QPoint(place.center().x(), place.bottom()));
        label->move(bottom - QPoint(label->width() / 2, label->height() / 3));
    }
    label->setVisible(widget->rect().contains(place.center())); // tabs may be scrolled out of sight
    m_tips.push_back({*key, label, std::move(act)});
}

/// The page of a folded ribbon is a window of its own, and so is a group that opens from its button.
bool KeyTips::isOpened(const QWidget* popup) const
{
    return popup == m_ribbon->m_pages || qobject_cast<const RibbonGroup*>(popup->parentWidget());
}

/// A dock that floats, too.
bool KeyTips::isAnswered(const QWidget* window) const
{
    const bool isDock = qobject_cast<const QDockWidget*>(window) && window->parentWidget() == m_ribbon->window();
    return m_ribbon->isVisible() && (window == m_ribbon->window() || isOpened(window) || isDock);
}

void KeyTips::showTabs()
{
    hide();
    closePopups(); // the page of a folded ribbon, or a group
    m_isOnPage = false;
    if (const QWidget* const other = QApplication::activeWindow();
        other && other != m_ribbon->window() && other != m_ribbon->m_pages) {
        m_ribbon->m_tabs->setFocus(); // and not what had the keys in this window before
        m_ribbon->activateWindow();
    }
    const auto addWidget = [this](QWidget* widget, const QString& caption, std::function<void()> act) {
        if (widget->isVisible())
            add(widget, widget->rect(), caption, std::move(act));
    };
    QToolButton* const menu = m_ribbon->m_menuButton;
    addWidget(menu, menu->text(), [this, menu] {
        hide();
        menu->showMenu();
    });
    // Tabs come before the buttons around them, so that they get their own letters.
    QTabBar* const tabs = m_ribbon->m_tabs;
    for (int i = 0; i < tabs->count(); ++i) {
        add(tabs, tabs->tabRect(i), tabs->tabText(i), [this, tabs, i] {
            const bool isHeard = tabs->currentIndex() == i;
            tabs->setCurrentIndex(i);
            m_ribbon->openPage();
            showPage();
            tellFocus(tabs, i);
            if (isHeard) // they say nothing twice
                say(QObject::tr("commands"));
        });
    }
    for (auto* const button : m_ribbon->findChildren<RibbonButton*>()) {
        if (m_ribbon->m_pages->isAncestorOf(button))
            continue;
        addWidget(button, QStringLiteral("123456789"), [this, button] {
            hide();
            button->click();
        });
    }
    tellFocus(tabs, tabs->currentIndex());
}

void KeyTips::showPage()
{
    hide();
    m_isOnPage = true;
    const auto groups = m_ribbon->m_pages->currentWidget()->findChildren<RibbonGroup*>();
    for (RibbonGroup* const group : groups)
        for (auto* const widget : group->m_content->findChildren<QWidget*>())
            if (widget->isVisibleTo(group->m_content) && widget->focusPolicy() != Qt::NoFocus)
                addCommand(*group, widget);
    // Behind all others: those are known by heart, also where a narrow window has no room for them.
    for (RibbonGroup* const group : groups) {
        if (!group->isCollapsed())
            continue;
        add(group->m_button, group->m_button->rect(), group->m_button->text(), [this, group] {
            group->open();
            showPage();
            tellFocus(group->m_popup);
        });
    }
}

void KeyTips::addCommand(RibbonGroup& group, QWidget* widget)
{
    const auto open = [&group] {
        if (group.isCollapsed())
            group.open();
    };
    QString caption;
    std::function<void()> act = [this, open, widget] {
        hide();
        open();
        widget->setFocus(Qt::ShortcutFocusReason);
    };
    if (auto* const button = qobject_cast<RibbonButton*>(widget)) {
        caption = button->action()->iconText();
        act = [this, open, button] {
            hide();
            // The menu of a split button begins with what the button does.
            if (button->hasMenu()) {
                open();
                button->openMenu();
                return closePopups(); // a folded ribbon, also when nothing was chosen
            }
            leave();                      // first, since what it opens gets the keys
            m_ribbon->m_pages->repaint(); // some commands take a while, and he would press the letter again
            button->click();
        };
    } else if (auto* const box = qobject_cast<QCheckBox*>(widget)) {
        caption = box->text();
        act = [this, box] {
            hide();
            m_ribbon->m_tabs->setFocus(); // and from there to the pane, if it opens one
            box->click();
            closePopups();
        };
    } else if (qobject_cast<QToolButton*>(widget) || qobject_cast<QComboBox*>(widget->parentWidget())) {
        return;
    }
    add(widget, widget->rect(), caption, std::move(act));
}

void KeyTips::hide()
{
    if (isActive())
        tellFocus(QApplication::focusWidget());
    for (const Tip& tip : m_tips)
        delete tip.label;
    m_tips.clear();
    m_sinceMissed.invalidate();
}

bool KeyTips::press(int key, const QString& text)
{
    const QString letter = text.toUpper();
    const auto tip = std::ranges::find_if(m_tips, [&](const Tip& each) { return letter == each.key; });
    if (key == Qt::Key_Escape) {
        if (m_isOnPage) {
            showTabs();
            say(QObject::tr("tabs"));
        } else {
            hide();
        }
    } else if (tip != m_tips.end()) {
        // It may end all tips, itself among them.
        const std::function<void()> act = tip->act;
        act();
    } else if (key == Qt::Key_Tab || key == Qt::Key_Down || key == Qt::Key_Left || key == Qt::Key_Right) {
        // Who doesn't see the letters goes from one command to the next.
        QWidget* const popup = QApplication::activePopupWidget();
        QWidget* const start = popup && popup != m_ribbon->m_pages ? popup : m_ribbon->m_tabs;
        start->setFocus();
        hide();
        QKeyEvent step(QEvent::KeyPress, key == Qt::Key_Down ? int(Qt::Key_Tab) : key, Qt::NoModifier);
        QCoreApplication::sendEvent(start, &step);
        return true;
    } else if (QAccessible::isActive() && !letter.isEmpty() && letter.front().isPrint() &&
               (!m_sinceMissed.isValid() || m_sinceMissed.hasExpired(typingTime))) {
        m_sinceMissed.start(); // who doesn't see them tries another one, and who writes on does so at once
        say(QObject::tr("no command has this letter"));
    } else {
        hide();
        closePopups(); // what is typed now is for the text
        leave();
        return false;
    }
    if (!isActive() && !QApplication::activePopupWidget())
        leave();
    return true;
}

void KeyTips::switchOver()
{
    if (!isActive())
        return showTabs();
    hide();
    leave();
}

void KeyTips::leave()
{
    if (m_ribbon->window()->focusWidget() != m_ribbon->m_tabs)
        return;
    m_ribbon->window()->setFocus();
    emit m_ribbon->left();
}

bool KeyTips::hearPress(QWidget& receiver, const QKeyEvent& key)
{
    m_pause.stop();
    const bool isAtWord = m_isBehindBlank;
    if (key.key() != Qt::Key_Alt) {
        const quint64 last = std::exchange(m_lastKey, key.timestamp());
        const bool isInList = qobject_cast<const QAbstractItemView*>(QApplication::focusWidget());
        m_writesUntil = isActive() || isInList ? 0 : m_lastKey + slipTimeBehind(key, m_lastKey - last);
        m_isBehindBlank = key.key() == Qt::Key_Space || (m_isBehindBlank && isModifier(key));
    }
    const bool isF10 = key.key() == Qt::Key_F10 && key.modifiers() == Qt::NoModifier;
    if ((isF10 || key.key() == Qt::Key_Alt) && m_ribbon->isVisible() &&
        qobject_cast<QMenu*>(QApplication::activePopupWidget())) { // out of it, and back to the beginning
        closePopups();
        m_altAlone = !isF10;
        if (isF10 && !QApplication::activeModalWidget())
            showTabs();
        return true;
    }
    m_altAlone = key.key() == Qt::Key_Alt && m_isAltLast;
    const QWidget* const popup = QApplication::activePopupWidget();
    const QWidget* const window = receiver.window();
    // A dialog that stays open has letters of its own behind Alt, but nothing behind F10.
    const bool isBeside = isF10 && m_ribbon->isVisible() && window->parentWidget() == m_ribbon->window() &&
                          !QApplication::activeModalWidget();
    const bool isHere = (isAnswered(window) || isBeside) && (!popup || isOpened(popup));
    if (!isHere || m_altAlone)
        return false;
    if (isF10) {
        switchOver();
        return true;
    }
    const bool isSign = !key.text().isEmpty() && key.text().front().isPrint(); // Enter is none
    if (key.modifiers() == Qt::AltModifier && !isActive() && isSign) {
        // Pressed together. No letter of it is meant for the text.
        const auto act = [this, code = key.key(), letter = latinLetterOf(key)] {
            showTabs();
            press(code, letter);
        };
        // But for a capital, Alt may be hit in place of Shift.
        const bool isCapital = isAtWord && takesText(receiver);
        isCapital ? SlippedKeys::actUnlessWriting(act) : act();
        return true;
    }
    return isActive() && key.key() != Qt::Key_Shift && press(key.key(), latinLetterOf(key)); // letters are capitals
}

void KeyTips::hearRelease(const QWidget& receiver, const QKeyEvent& key)
{
    if (key.key() != Qt::Key_Alt || !std::exchange(m_altAlone, false) || !isAnswered(receiver.window()))
        return;
    const bool isWriting = !isActive() && key.timestamp() < m_writesUntil;
    isWriting ? m_pause.start() : switchOver();
}

bool KeyTips::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isSentKey =
        (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) && !event->spontaneous();
    if (event->type() == QEvent::ShortcutOverride) {
        const auto* const key = static_cast<QKeyEvent*>(event);
        const bool isAlt = key->key() == Qt::Key_Alt;
        // What a page in which one writes is told late, or asked by F24, has nothing to do with Alt.
        if (!isAlt && (!(key->modifiers() & Qt::AltModifier) || key->key() == Qt::Key_F24))
            return false;
        // All that is heard of a shortcut such as Alt+Left, in a page by a part of it that is no widget. A screen
        // reader may hand on its Alt later.
        m_isAltLast = isAlt;
        m_altAlone = m_altAlone && m_isAltLast;
        return false;
    }
    // Such as F6. He types for what it leads to. But where the program gives the keys to a text by itself, as behind
    // one that was just closed, the next letters are still for the ribbon.
    if (event->type() == QEvent::Shortcut)
        hide();
    // Each key goes from the window to the widget that has the focus; once is enough.
    if (!receiver->isWidgetType()) {
        m_isFromWindow = m_isFromWindow || (isSentKey && receiver->inherits("QWidgetWindow"));
        return false;
    }
    // A page hands back the keys that it has no use for, late: Alt would take away again what it showed. Those that a
    // screen reader has heard first are sent, too, but by way of the window.
    if (isSentKey && !std::exchange(m_isFromWindow, false))
        return false;
    switch (event->type()) {
    case QEvent::KeyPress:
        return hearPress(static_cast<QWidget&>(*receiver), static_cast<QKeyEvent&>(*event));
    case QEvent::KeyRelease:
        hearRelease(static_cast<QWidget&>(*receiver), static_cast<QKeyEvent&>(*event));
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::WindowDeactivate:
        m_altAlone = false;
        m_pause.stop();
        if (event->type() == QEvent::WindowDeactivate && receiver != m_ribbon->window())
            return false; // whoever comes from there wants to see the letters
        hide();
        return false;
    default:
        return false;
    }
}

} // namespace lm
