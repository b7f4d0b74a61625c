#include "frame/TasksPane.h"

#include "kit/Icons.h"
#include "searchui/SearchTaskDlg.h"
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
    , m_search(new CLMSearchTaskDlg(this))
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
    const bool hasTasks = document && document->BuildTaskMenu(*tasks);
    if (!hasTasks) {
        tasks->clear();
        addLinks(*tasks, m_window.commands(), tr("Library"), {libraryCommand, downloadBooksCommand, helpCommand});
        addLinks(*tasks, m_window.commands(), tr("Search Tasks"), {searchBooksCommand, findBookCommand});
    }
    for (QAction* const group : tasks->actions())
        if (group->menu() && group->menu()->isEmpty())
            tasks->removeAction(group);
    // It stays, with what the user has typed, while the groups are made anew.
    m_search->hide();
    m_search->setParent(this);
    LoadFromMenu(*tasks);
    const char* const icons[] = {"tasks", "search", "globe", "pronounce"};
    for (int group = 0; group < static_cast<int>(std::size(icons)); ++group)
        setGroupIcon(group, icon(QString::fromLatin1(icons[group])));
    if (hasTasks) {
        addGroup(tr("Search book:"), icon(QStringLiteral("search")), m_search);
        m_search->show();
    }
    // The links of the old one are gone by now.
    m_tasks = std::move(tasks);
}

} // namespace lm
