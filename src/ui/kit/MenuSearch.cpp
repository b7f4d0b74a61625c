#include "kit/MenuSearch.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>

namespace lm
{

static bool isStep(const QKeyEvent& key)
{
    return key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown; // the arrows stand between them
}

bool MenuSearch::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Show)
        m_typed.clear();
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (isStep(key))
        m_typed.clear();
    const bool isLetter = key.text().size() == 1 && key.text().front().isPrint();
    if (!isLetter || (key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)))
        return false;

    constexpr int pause = 1000;
    if (!m_sinceLetter.isValid() || m_sinceLetter.hasExpired(pause))
        m_typed.clear();
    m_sinceLetter.start();
    m_typed += key.text();
    auto* const menu = static_cast<QMenu*>(object);
    const bool isRepeated = m_typed.count(m_typed.front(), Qt::CaseInsensitive) == m_typed.size();
    QAction* found = find(*menu, m_typed);
    if (!found && isRepeated)
        found = find(*menu, m_typed.first(1));
    if (found)
        menu->setActiveAction(found);
    return true;
}

QAction* MenuSearch::find(const QMenu& menu, const QString& start) const
{
    const QList<QAction*> actions = menu.actions();
    const qsizetype current = actions.indexOf(menu.activeAction());
    // More letters of a word may still mean the entry that its first ones have found.
    const qsizetype first = start.size() > 1 ? std::max<qsizetype>(current, 0) : current + 1;
    for (qsizetype i = 0; i < actions.size(); ++i) {
        QAction* const action = actions[(first + i) % actions.size()];
        if (action->isEnabled() && action->isVisible() && !action->isSeparator() &&
            action->text().remove(u'&').startsWith(start, Qt::CaseInsensitive))
            return action;
    }
    return nullptr;
}

bool ListSearch::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    constexpr int usual = -1;
    if (isStep(key))
        m_isWordOver = true;
    else if (!key.text().isEmpty())
        QApplication::setKeyboardInputInterval(std::exchange(m_isWordOver, false) ? 0 : usual);
    return false;
}

} // namespace lm
