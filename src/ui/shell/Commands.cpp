#include "shell/Commands.h"

#include <QApplication>
#include <QMenu>
#include <QTimer>

using namespace lm;

QAction* Commands::add(int id, const QString& text, Command command, const QKeySequence& key)
{
    QAction* const action = this->action(id);
    action->setText(text);
    m_standardKeys[id] = key;
    showKeys(id);
    if (command.run)
        m_program[id] = std::move(command);
    refresh();
    return action;
}

QAction* Commands::add(int id, const QIcon& icon, const QString& text, Command command, const QKeySequence& key)
{
    QAction* const action = add(id, text, std::move(command), key);
    action->setIcon(icon);
    return action;
}

QAction* Commands::action(int id)
{
    QAction*& action = m_actions[id];
    if (!action) {
        action = new QAction(this);
        action->setObjectName(QString::number(id));
        // Floating windows have the same keys.
        action->setShortcutContext(Qt::ApplicationShortcut);
        // A finger may rest on the key. Only steps are meant to go on then.
        action->setAutoRepeat(false);
        connect(action, &QAction::triggered, this, [this, id] {
            // A menu that was open when its key was pressed would take what is typed next.
            while (auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
                menu->close();
            run(id);
        });
        emit added(action);
        refresh();
    }
    return action;
}

void Commands::run(int id)
{
    const Command* const command = find(id);
    if (command && (!command->isEnabled || command->isEnabled())) {
        // What runs may end the document that the command belongs to.
        const std::function<void()> run = command->run;
        run();
    }
    refresh();
}

void Commands::setChosenKeys(KeyMap keys)
{
    m_chosenKeys = std::move(keys);
    for (const auto& [id, key] : m_standardKeys)
        showKeys(id);
}

void Commands::showKeys(int id)
{
    const auto chosen = m_chosenKeys.find(id);
    action(id)->setShortcut(chosen == m_chosenKeys.end() ? m_standardKeys[id] : chosen->second);
}

void Commands::refresh()
{
    if (!m_isRefreshing)
        QTimer::singleShot(0, this, &Commands::update);
    m_isRefreshing = true;
}

void Commands::setDocument(const CommandMap* commands)
{
    m_document = commands;
    refresh();
}

const Command* Commands::find(int id) const
{
    for (const CommandMap* const map : {m_document, &m_program})
        if (map)
            if (const auto found = map->find(id); found != map->end())
                return &found->second;
    return nullptr;
}

void Commands::update()
{
    m_isRefreshing = false;
    for (const auto& [id, action] : m_actions) {
        const Command* const command = find(id);
        const bool isSwitch = command && command->isChecked;
        action->setEnabled(command && (!command->isEnabled || command->isEnabled()));
        if (command) // else screen readers go on calling its button what it was without one
            action->setCheckable(isSwitch);
        action->setChecked(isSwitch && command->isChecked());
    }
    emit updated();
}
