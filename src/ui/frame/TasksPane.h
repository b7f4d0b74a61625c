#pragma once

#include "kit/TaskPanel.h"

#include <memory>

class CLMDocBase;
class CLMSearchTaskDlg;
namespace lm
{

class MainWindow;

/// What can be done in the active window.
class TasksPane : public CLMTaskPanel
{
    Q_OBJECT

public:
    explicit TasksPane(MainWindow& window);
    ~TasksPane() override;

private:
    void showTasksOf(CLMDocBase* document);

    MainWindow& m_window;
    CLMSearchTaskDlg* m_search;
    std::unique_ptr<QMenu> m_tasks;
};

} // namespace lm
