/*
 * Event filters that replace what Qt does with keys typed in menus and lists, and with the key
 * letters of dialogs. A filter returns true for what it has dealt with and false for what Qt shall
 * do itself. Menus gather letters into a word and mark the entry it finds. Lists share one typed
 * word across their filters, keep Qt's own search in step with it through the application's input
 * interval, and then correct what Qt has found. Key letters click or move the focus at once.
 */
#include "kit/MenuSearch.h"

#include "base/FoldDiacritics.h"
#include "kit/KeyTips.h"
#include "kit/Ribbon.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QListView>
#include <QMenu>
#include <QPushButton>
#include <QShortcutEvent>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>
#include <QWindow>

namespace lm
{

namespace
{

bool isStep(const QKeyEvent& key)
{
    return key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown; // the arrows stand between them
}

/// Some letters are typed with AltGr.
bool isSign(const QKeyEvent& key)
{
    return key.text().size() == 1 && key.text().front().isPrint() &&
           !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

} // namespace

// Compares without accents and case, and goes on after a hit in the midst of a word: "ana" is in
// "Banana" at 1 and 3, each time behind a letter, so the answer is false. "sam" in "1 Samuel"
// stands behind a blank and counts. An empty start fits any name.
bool hasWord(const QString& name, const QString& start)
{
    const QString letters = FoldDiacritics(name), wanted = FoldDiacritics(start);
    for (qsizetype at = 0; (at = letters.indexOf(wanted, at, Qt::CaseInsensitive)) >= 0; ++at)
        if (at == 0 || !letters[at - 1].isLetterOrNumber())
            return true;
    return false;
}

// To be installed on menus only, since the object is cast without a check.
bool MenuSearch::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Show)
        m_typed.clear();
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    auto* const menu = static_cast<QMenu*>(object);
    // No return here: the step isn't a sign, so it goes on to the menu below.
    if (isStep(key))
        m_typed.clear();
    // What was typed can't be chosen now. Qt would mark the first entry, and take it at the next Enter.
    if ((key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && !m_typed.isEmpty() && !menu->activeAction()) {
        closePopups();
        return true;
    }
    if (!isSign(key))
        return false;

    constexpr int pause = 1000;
    if (!m_sinceLetter.isValid() || m_sinceLetter.hasExpired(pause))
        m_typed.clear();
    m_sinceLetter.start();
    // The character itself comes first, if it leads to an entry or repeats the last one. Otherwise
    // the Latin letter of the same key is taken, so that Latin entries can be found with another
    // keyboard layout.
    const bool isMeant = find(*menu, m_typed + key.text()) || m_typed.endsWith(key.text(), Qt::CaseInsensitive);
    m_typed += isMeant ? key.text() : latinLetterOf(key);
    const bool isRepeated = m_typed.count(m_typed.front(), Qt::CaseInsensitive) == m_typed.size();
    QAction* found = find(*menu, m_typed);
    // "ss" first looks for an entry that begins so. Only if there is none does it mean "s" again,
    // which goes on to the next entry.
    if (!found && isRepeated)
        found = find(*menu, m_typed.first(1));
    menu->setActiveAction(found); // Enter does nothing that wasn't meant
    return true;
}

// Goes once round the menu. A single letter starts behind the active entry and comes to that one
// last; with entry 4 of 5 active (counted from 0), it begins at 5 % 5 = 0. Without an active
// entry, the index is -1 and both cases begin at 0.
QAction* MenuSearch::find(const QMenu& menu, const QString& start) const
{
    const QList<QAction*> actions = menu.actions();
    const qsizetype current = actions.indexOf(menu.activeAction());
    // More letters of a word may still mean the entry that its first ones have found.
    const qsizetype first = start.size() > 1 ? std::max<qsizetype>(current, 0) : current + 1;
    QAction* named = nullptr;
    for (qsizetype i = 0; i < actions.size(); ++i) {
        QAction* const action = actions[(first + i) % actions.size()];
        if (!action->isEnabled() || !action->isVisible() || action->isSeparator())
            continue;
        if (action->text().remove(u'&').startsWith(start, Qt::CaseInsensitive))
            return action;
        // Only remembered, as an entry further on whose own text begins so goes before it. One
        // letter would fit too many names.
        if (!named && start.size() > 1 && hasWord(action->property(names).toString(), start))
            named = action;
    }
    return named;
}

bool ListSearch::eventFilter(QObject* object, QEvent* event)
{
    // Commands of the window would reach the text behind a list that has dropped down.
    if (event->type() == QEvent::ShortcutOverride &&
        static_cast<QKeyEvent*>(event)->modifiers() & Qt::ControlModifier &&
        static_cast<const QWidget*>(object)->window()->windowType() == Qt::Popup) {
        // Once accepted, the key comes as a common press instead of setting off a shortcut.
        event->accept();
        return true;
    }
    // Below a field that makes suggestions, one types into the field.
    if (event->type() != QEvent::KeyPress || static_cast<const QWidget*>(object)->focusProxy())
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    // Many keyboards have no key for menus. Pages know this one by themselves.
    if (key.key() == Qt::Key_F10 && key.modifiers() == Qt::ShiftModifier) {
        // Sent to the window, not to the list: Qt then finds the focused widget and the place
        // itself, so the positions can stay empty.
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
        return QCoreApplication::sendEvent(static_cast<const QWidget*>(object)->window()->windowHandle(), &menu);
    }
    auto* const view = qobject_cast<QAbstractItemView*>(object);
    if (view && key.modifiers() == Qt::AltModifier && (key.key() == Qt::Key_Left || key.key() == Qt::Key_Right)) {
        // Returning true keeps it from the view, and ignoring it lets it go up to the parent
        // widgets.
        event->ignore(); // where Back and Forward lead nowhere, his place in the list stays
        return true;
    }
    m_isWordOver = m_isWordOver || m_list != object;
    m_list = object;
    if (key.key() == Qt::Key_Space && view && view->currentIndex().data(Qt::CheckStateRole).isValid()) {
        const QString name = view->currentIndex().data().toString();
        // With "Song" typed and "Song of Songs" current, index 4 is the blank and index 5 the "o",
        // so the blank may belong to the name. In "John - notes" index 5 is the dash, and the
        // blank ticks.
        const bool isWordNext =
            name.size() > m_typed.size() + 1 && name[m_typed.size() + 1].isLetterOrNumber(); // no dash
        const bool isWithinName = !m_isWordOver && !m_typed.isEmpty() && followsLetter(key) && isWordNext &&
                                  name.startsWith(m_typed + u' ', Qt::CaseInsensitive);
        if (isWithinName) {
            // Read before addLetter(), which changes the interval. followsLetter() has just set it
            // back to the usual one.
            const int pause = QApplication::keyboardInputInterval();
            addLetter(key);
            view->keyboardSearch(key.text());
            QTimer::singleShot(pause, view, [this, view, typed = m_typed] {
                if (m_typed != typed || m_isWordOver)
                    return;
                // Must be set before the event is sent, which passes through this filter again:
                // with the word over, the blank isn't taken for a part of the name a second time,
                // and reaches the view.
                m_isWordOver = true; // no letter has followed: it was to tick
                QKeyEvent tick(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier, " ");
                QCoreApplication::sendEvent(view, &tick);
            });
            return true;
        }
        m_isWordOver = true; // it ticks what was found
        return false;
    }
    if (!isSign(key)) {
        // Keys without text, such as Shift, don't end the word, so a capital may follow within it.
        // Enter and Tab have text and do.
        m_isWordOver = m_isWordOver || isStep(key) || !key.text().isEmpty();
        return false;
    }
    addLetter(key);
    // Trees and tables get false at the end, and Qt searches them with the interval that
    // addLetter() has set.
    if (auto* const list = qobject_cast<QListView*>(object); list && m_typed.back().isLetterOrNumber()) {
        findIn(*list, key.text());
        return true;
    }
    auto* const box = qobject_cast<QComboBox*>(object);
    return box && !box->isEditable() && findIn(*box, key.text());
}

/// By the time of the keys: what the last one has found may have opened meanwhile, and the program was busy.
bool ListSearch::followsLetter(const QKeyEvent& key) const
{
    constexpr int usual = -1;
    // Although const, this sets the application's interval back to the platform's own, which
    // addLetter() had overwritten. The callers rely on that when they read it afterwards.
    QApplication::setKeyboardInputInterval(usual);
    const int longest = QApplication::keyboardInputInterval();
    const bool hasTimes = key.timestamp() && m_letterTime;
    return m_sinceLetter.isValid() &&
           (hasTimes ? key.timestamp() - m_letterTime <= quint64(longest) : !m_sinceLetter.hasExpired(longest));
}

void ListSearch::addLetter(const QKeyEvent& key)
{
    m_isWordOver = m_isWordOver || !followsLetter(key);
    const int longest = QApplication::keyboardInputInterval();
    const int sinceLast = m_sinceLetter.isValid() ? int(m_sinceLetter.elapsed()) : 0;
    // At 0, Qt begins a new word as well. Otherwise its own clock must not end the word while ours
    // goes on: if 900 ms were lost between two keys that were struck close together, it gets 1800.
    // `longest` counts only where followsLetter() has just run.
    QApplication::setKeyboardInputInterval(m_isWordOver ? 0 : std::max(longest, 2 * sinceLast)); // as Qt has it
    m_sinceLetter.start();
    m_letterTime = key.timestamp();
    if (std::exchange(m_isWordOver, false))
        m_typed.clear();
    m_typed += key.text();
}

void ListSearch::findIn(QListView& list, const QString& letter)
{
    list.keyboardSearch(letter);
    if (const QModelIndex named = findNumber(list.currentIndex()); named.isValid())
        return list.setCurrentIndex(named);
    // One letter alone counts as repeated, so words inside a name are looked for from the second
    // letter on. This also finds beginnings with accents that Qt has passed over.
    if (isRepeated() || isMeant(list.currentIndex().data().toString()))
        return;
    for (int row = 0; row < list.model()->rowCount(list.rootIndex()); ++row)
        if (const QModelIndex item = list.model()->index(row, list.modelColumn(), list.rootIndex());
            !list.isRowHidden(row) && isWordMeant(item.data().toString()))
            return list.setCurrentIndex(item);
}

bool ListSearch::findIn(QComboBox& box, const QString& letter)
{
    // With nothing chosen the index is -1, so the search starts at row 0. In an empty box that
    // index is invalid, and the row stays -1.
    int row =
        findNumber(box.model()->index(std::max(0, box.currentIndex()), box.modelColumn(), box.rootModelIndex())).row();
    if (row < 0 && m_typed.size() > 1 && m_typed.contains(u' ')) // Qt would open the list, and begin another word there
        row = box.findText(m_typed, Qt::MatchStartsWith);
    if (row < 0)
        return false;
    box.view()->keyboardSearch(letter); // more may follow
    if (row != box.currentIndex()) {
        // Setting the index doesn't emit activated(), by which listeners learn of a user's choice.
        box.setCurrentIndex(row);
        emit box.activated(row);
    }
    return true;
}

QModelIndex ListSearch::findNumber(const QModelIndex& current)
{
    if (m_typed.isEmpty() || !m_typed.back().isDigit())
        return {};
    const QString typed = FoldDiacritics(m_typed);
    // Beside the current row, or beside what it belongs to. "2" means "2" rather than "2 verses", but never "20".
    for (const bool isWhole : {true, false})
        for (QModelIndex row = current; row.isValid(); row = row.parent()) {
            const int rows = row.model()->rowCount(row.parent());
            for (int step = 0; step < rows; ++step) {
                // Starts at the current row and wraps: of 5 rows with row 3 current, the order is
                // 3, 4, 0, 1, 2.
                const QModelIndex other = row.siblingAtRow((row.row() + step) % rows);
                const QString name = FoldDiacritics(other.data().toString());
                const bool isNumberOver = name.size() == typed.size() || (!isWhole && !name[typed.size()].isDigit());
                if (name.startsWith(typed, Qt::CaseInsensitive) && isNumberOver)
                    return other;
            }
        }
    return {};
}

bool ListSearch::isMeant(const QString& name)
{
    return FoldDiacritics(name).startsWith(FoldDiacritics(m_typed), Qt::CaseInsensitive);
}

// The result is invalid if the current row fits already, so a good find isn't left. Otherwise the
// nearest level is searched first, then each one above it; the top level, whose parent is invalid,
// is the last.
QModelIndex ListSearch::findAccented(const QModelIndex& current, bool isOpen)
{
    const auto isMeant = [](const QModelIndex& row) { return ListSearch::isMeant(row.data().toString()); };
    if (m_typed.isEmpty() || !m_typed.back().isLetter() || !current.isValid() || isMeant(current))
        return {};
    for (QModelIndex parent = isOpen ? current : current.parent();; parent = parent.parent()) {
        for (int row = 0; row < current.model()->rowCount(parent); ++row)
            if (const QModelIndex found = current.model()->index(row, 0, parent); isMeant(found))
                return found;
        if (!parent.isValid())
            return {};
    }
}

bool KeyLetters::eventFilter(QObject* object, QEvent* event)
{
    // Where several widgets share the letter, Qt moves among them, and nothing may be clicked.
    if (event->type() != QEvent::Shortcut || static_cast<QShortcutEvent*>(event)->isAmbiguous())
        return false;
    if (auto* const button = qobject_cast<QAbstractButton*>(object)) {
        const auto* const push = qobject_cast<QPushButton*>(button);
        // Buttons with a menu, and others that are neither push buttons nor checkable, are left to
        // Qt.
        if (!button->isCheckable() && (!push || push->menu()))
            return false;
        if (button->isCheckable() && button->focusPolicy() & Qt::ClickFocus)
            button->setFocus(Qt::ShortcutFocusReason);
        button->click();
        return true;
    }
    auto* const tabs = qobject_cast<QTabWidget*>(object->parent());
    if (!tabs)
        return false;
    // Called directly, it doesn't pass through this filter again. It must come before
    // currentWidget() is read, or the focus would go into the old page.
    object->event(event); // shows the page
    QWidget* next = tabs->currentWidget();
    while (next && !(next->focusPolicy() & Qt::TabFocus && next->isVisible() && next->isEnabled())) {
        next = next->nextInFocusChain();
        // The chain is a ring through the whole window, so the search ends where it leaves the
        // page. Coming back to the page itself ends it, too, as no widget is its own ancestor.
        if (!tabs->currentWidget()->isAncestorOf(next))
            next = nullptr;
    }
    if (next)
        next->setFocus(Qt::ShortcutFocusReason);
    // True even if nothing took the focus, since the tab bar has had the event already.
    return true;
}

} // namespace lm
