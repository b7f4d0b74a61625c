#include "frame/TasksPane.h"

#include "frame/FrameCommands.h"
#include "kit/Icons.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"

#include <QMenu>

namespace lm
{

namespace
{

/// A group of what is there of the commands; none without any.
void addLinks(QMenu& menu, Commands& commands, const QString& title, std::initializer_list<int> ids)
{
    QMenu* group = nullptr;
    for (const int id : ids) {
        QAction* const action = commands.action(id);
        if (action->text().isEmpty())
            continue;
        if (!group)
            group = menu.addMenu(title);
        group->addAction(action);
    }
}

} // namespace

TasksPane::TasksPane(MainWindow& window)
    : m_window(window)
{
    connect(&window.documents(), &Documents::activated, this, &TasksPane::showTasksOf);
    showTasksOf(window.documents().active());
}

TasksPane::~TasksPane()
{
    clear();
}

void TasksPane::showTasksOf(CLMDocBase* document)
{
    auto tasks = std::make_unique<QMenu>();
    if (!document || !document->BuildTaskMenu(*tasks)) {
        tasks->clear();
        addLinks(*tasks, m_window.commands(), tr("Library"), {libraryCommand, helpCommand});
        addLinks(*tasks, m_window.commands(), tr("Search Tasks"), {searchBooksCommand, findBookCommand});
    }
    for (QAction* const group : tasks->actions())
        if (group->menu() && group->menu()->isEmpty())
            tasks->removeAction(group);
    LoadFromMenu(*tasks);
    const char* const icons[] = {"tasks", "search", "globe", "pronounce"};
    for (int group = 0; group < static_cast<int>(std::size(icons)); ++group)
        setGroupIcon(group, icon(QString::fromLatin1(icons[group])));
    // The links of the old one are gone by now.
    m_tasks = std::move(tasks);
}

} // namespace lm
