#pragma once

#include "kit/VistaDialog.h"
#include "shell/Commands.h"

#include <vector>

class QLineEdit;
class QTreeWidget;
class QTreeWidgetItem;

namespace lm
{

class MainWindow;
class ProblemLine;

struct CommandGroup {
    QString title;
    std::vector<int> commands = {};
};

/// Which commands have a button that always shows, and which keys they have.
class CustomizeDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CustomizeDialog(MainWindow& window, const std::vector<CommandGroup>& groups,
                    const QList<QAction*>& firstQuickAccess, const QList<QAction*>& quickAccess);

    // The user's choice
    QList<QAction*> quickAccess() const;
    /// Those that differ from the standard ones.
    KeyMap keys() const;

private:
    void addCommands(const CommandGroup& group);
    void showButtons(const QList<QAction*>& quickAccess);
    void showKeys();
    void filter(const QString& text);
    void showCurrent();
    QKeySequence standardKey(int id) const;
    void setKey(const QKeySequence& key);
    /// Why the key can't be taken; empty where it can.
    QString findProblem(const QKeySequence& key) const;
    void reset();

    MainWindow& m_window;
    const QList<QAction*> m_firstQuickAccess;
    const QList<QAction*> m_oldQuickAccess;
    KeyMap m_keys; ///< of all commands
    std::map<int, QTreeWidgetItem*> m_items;
    QTreeWidget* m_list;
    QLineEdit* m_key;
    ProblemLine* m_problem;
};

} // namespace lm
