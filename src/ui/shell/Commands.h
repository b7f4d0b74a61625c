#pragma once

#include <QAction>
#include <QKeySequence>

#include <functional>
#include <map>

namespace lm
{

/// What choosing a command does, and when it can be chosen.
struct Command {
    std::function<void()> run;
    std::function<bool()> isEnabled = {}; ///< left out: always
    std::function<bool()> isChecked = {}; ///< makes the command a switch
};

/// The commands that one document, or the main window, answers. Keys are the commands' numbers.
using CommandMap = std::map<int, Command>;

/// Keys by the commands' numbers; an empty one takes a command its keys.
using KeyMap = std::map<int, QKeySequence>;

/// The table of all commands. Menus, ribbon, tool bars and keys share one action a command. Choosing it asks the active
/// document first, then the program; where neither answers, the action is disabled.
///
///     commands.add(helpCommand, icon("help"), tr("Help"), {[this] { ShowHelpContents(this); }}, Qt::Key_F1);
///
///     // Answered by documents only:
///     commands.add(copyCommand, icon("copy"), tr("Copy"), {}, QKeySequence::Copy);
class Commands : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    /// The action takes more, such as a status tip.
    QAction* add(int id, const QString& text, Command command = {}, const QKeySequence& key = {});
    QAction* add(int id, const QIcon& icon, const QString& text, Command command = {}, const QKeySequence& key = {});
    /// Never null: what isn't in the table yet gets its text and keys when it is added.
    QAction* action(int id);
    /// Does nothing when the command can't be chosen now.
    void run(int id);

    /// The user's choice, in place of the keys with which the commands are added.
    void setChosenKeys(KeyMap keys);
    const KeyMap& chosenKeys() const { return m_chosenKeys; }
    const KeyMap& standardKeys() const { return m_standardKeys; }

    /// For whoever changed what the rules of commands look at: a selection, an option, a list of windows. The rules are
    /// asked once, when the events at hand are done. This happens by itself after each command, and when another
    /// document becomes the active one.
    void refresh();

    /// The document that is asked first; null for none.
    void setDocument(const CommandMap* commands);

signals:
    void added(QAction* action);
    /// The rules have been asked again.
    void updated();

private:
    const Command* find(int id) const;
    void showKeys(int id);
    void update();

    CommandMap m_program;
    const CommandMap* m_document = nullptr;
    std::map<int, QAction*> m_actions;
    KeyMap m_standardKeys;
    KeyMap m_chosenKeys;
    bool m_isRefreshing = false;
};

} // namespace lm
