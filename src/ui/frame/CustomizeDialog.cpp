/*
 * Lets the reader choose which commands stand as buttons and which keys they have. The dialog
 * works on its own copies: m_keys holds the keys and m_items the rows of the list, both by command
 * id, and the actions themselves stay unchanged. A key pressed in the key field goes to setKey(),
 * which asks findProblem(), settles clashes with other commands and redraws the list. Afterwards
 * quickAccess() and keys() give the outcome to the caller, who has to apply it.
 */
#include "frame/CustomizeDialog.h"

#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"
#include "kit/TextKeys.h"
#include "kit/Theme.h"
#include "shell/MainWindow.h"

#include <QFormLayout>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>

#include <algorithm>

namespace lm
{

namespace
{

constexpr QSize listSize{520, 360};
enum Column { commandColumn, buttonColumn, keyColumn };

/// Takes the keys that are pressed in it, where others take letters.
class KeyField : public QLineEdit
{
public:
    explicit KeyField(std::function<void(const QKeySequence&)> take)
        : m_take(std::move(take))
    {
        // Read-only, so pasted text can't get in; showCurrent() sets what is shown.
        setReadOnly(true);
        setPlaceholderText(CustomizeDialog::tr("Press the keys; Backspace takes them away"));
    }

protected:
    bool event(QEvent* event) override
    {
        // Qt asks with this event before it runs a shortcut. Accepting it makes the key arrive in
        // keyPressEvent(); otherwise pressing Ctrl+B here could run the command that has it.
        if (event->type() == QEvent::ShortcutOverride) {
            // No command can have Alt and a letter: the dialog's own fields do.
            const auto& key = *static_cast<const QKeyEvent*>(event);
            // Qt numbers keys that write no character from Key_Escape upwards. So Alt+F5 is taken
            // here, while Alt+F is left to the dialog and goes to "Find".
            event->setAccepted(key.modifiers() != Qt::AltModifier || key.key() >= Qt::Key_Escape);
            return true;
        }
        return QLineEdit::event(event);
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const int key = event->key();
        // Keys of the number pad carry a modifier of their own, which must not make its Enter
        // count as a combination.
        const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
        if (isPlain && (key == Qt::Key_Escape || key == Qt::Key_Return || key == Qt::Key_Enter))
            return event->ignore(); // the dialog's
        // Holding Ctrl or Shift is a key press too; wait for the key that follows. AltGr lies
        // outside the range of the others and is named by itself.
        if (key == Qt::Key_unknown || (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) || key == Qt::Key_AltGr)
            return;
        // An empty sequence takes the keys away. Ctrl+Backspace isn't plain and goes on as a key
        // to be assigned.
        if (isPlain && (key == Qt::Key_Backspace || key == Qt::Key_Delete))
            return m_take({});
        Qt::KeyboardModifiers modifiers = event->modifiers() & ~Qt::KeypadModifier;
        // "Ctrl+!" is pressed with Shift on some keyboards, and without on others.
        if (key < Qt::Key_Escape && key != Qt::Key_Space && !QChar(key).isLetter())
            modifiers &= ~Qt::ShiftModifier;
        // Letters, Space and keys without a character have kept Shift, so Ctrl+Shift+A remains
        // different from Ctrl+A.
        m_take(QKeySequence(QKeyCombination(modifiers, Qt::Key(key))));
    }

private:
    std::function<void(const QKeySequence&)> m_take;
};

int commandOf(const QTreeWidgetItem* item)
{
    // Zero means no command: there is no current row, or it is a heading, which has no id. No
    // command may therefore have the id 0.
    return item ? item->data(commandColumn, Qt::UserRole).toInt() : 0;
}

QString nameOf(const QAction& action)
{
    // Unless set by itself, Qt makes this text from the menu text, without "&" and the dots at the
    // end.
    return action.iconText();
}

} // namespace

CustomizeDialog::CustomizeDialog(MainWindow& window, const std::vector<CommandGroup>& groups,
                                 const QList<QAction*>& firstQuickAccess, const QList<QAction*>& quickAccess)
    : CLMVistaDialog(&window)
    , m_window(window)
    , m_firstQuickAccess(firstQuickAccess)
    , m_oldQuickAccess(quickAccess)
    , m_list(new QTreeWidget)
    , m_key(new KeyField([this](const QKeySequence& key) { setKey(key); }))
    , m_problem(new ProblemLine)
{
    setWindowTitle(tr("Customize"));
    SetMainInstruction(tr("Buttons and keys"));
    SetMainIcon(QStringLiteral("settings"));
    setExplanation(tr("Buttons stand beside the tabs of the ribbon and always show."));
    // Takes in the actions of the window whether or not they are listed below, so a clash with an
    // unlisted one is noticed too. The object name must be the command's id: a name that isn't a
    // number would end up as 0.
    for (const QAction* const action : window.actions())
        m_keys[action->objectName().toInt()] = action->shortcut();

    auto* const search = new QLineEdit;
    search->setClearButtonEnabled(true);
    connect(search, &QLineEdit::textChanged, this, &CustomizeDialog::filter);
    form()->addRow(tr("&Find:"), search);

    m_list->setHeaderLabels({tr("Command"), tr("Button"), tr("Keys")});
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(commandColumn, QHeaderView::Stretch);
    m_list->header()->setSectionResizeMode(buttonColumn, QHeaderView::ResizeToContents);
    m_list->header()->setSectionResizeMode(keyColumn, QHeaderView::ResizeToContents);
    m_list->setMinimumSize(listSize);
    // A group without commands gets no heading. The first row of the first group is made current
    // below, so at least one group must have commands.
    for (const CommandGroup& group : groups)
        if (!group.commands.empty())
            addCommands(group);
    showButtons(quickAccess);
    showKeys();
    // In this column the space bar checks and unchecks.
    m_list->setCurrentItem(m_list->topLevelItem(0)->child(0), buttonColumn);
    // Connected after the first row was made current; the call of showCurrent() at the end fills
    // the key field for it.
    connect(m_list, &QTreeWidget::currentItemChanged, this, &CustomizeDialog::showCurrent);
    form()->addRow(m_list);

    auto* const keyRow = new QHBoxLayout;
    keyRow->addWidget(m_key, 1);
    auto* const resetButton = new QPushButton(tr("&Reset All"));
    // Buttons in a dialog become auto-default, and Enter could then reset everything instead of
    // pressing OK.
    resetButton->setAutoDefault(false);
    connect(resetButton, &QPushButton::clicked, this, &CustomizeDialog::reset);
    keyRow->addWidget(resetButton);
    // The field of this row is a layout, which can't be a buddy, so the label's Alt key has to be
    // tied to the key field by hand.
    auto* const keyLabel = new QLabel(tr("&Keys:"));
    keyLabel->setBuddy(m_key);
    form()->addRow(keyLabel, keyRow);
    form()->addRow(m_problem);
    addOkCancel();
    showCurrent();
    search->setFocus();
}

void CustomizeDialog::addCommands(const CommandGroup& group)
{
    auto* const heading = new QTreeWidgetItem(m_list, {group.title});
    heading->setFont(commandColumn, look::strong());
    // Headings can't be selected or checked, but they must stay enabled, since Qt disables the
    // children of a disabled item.
    heading->setFlags(Qt::ItemIsEnabled);
    heading->setExpanded(true);
    QPixmap none(look::smallIcon, look::smallIcon);
    // An empty picture keeps the names in line where a command has no icon.
    none.fill(Qt::transparent);
    for (const int id : group.commands) {
        const QAction* const action = m_window.commands().action(id);
        auto* const item = new QTreeWidgetItem(heading, {nameOf(*action)});
        item->setIcon(commandColumn, action->icon().isNull() ? QIcon(none) : action->icon());
        item->setData(commandColumn, Qt::UserRole, id);
        // An id should stand in one group only: a second row would take over this entry, and the
        // first would no longer be updated.
        m_items[id] = item;
    }
}

void CustomizeDialog::showButtons(const QList<QAction*>& quickAccess)
{
    // A command without an icon gets no check state and so no box to check. quickAccess() then
    // reads it as unchecked.
    for (const auto& [id, item] : m_items) {
        QAction* const action = m_window.commands().action(id);
        // A button shows nothing but the icon.
        if (!action->icon().isNull())
            item->setCheckState(buttonColumn, quickAccess.contains(action) ? Qt::Checked : Qt::Unchecked);
    }
}

void CustomizeDialog::showKeys()
{
    // A listed command that the window has no action for gets an empty entry here.
    for (const auto& [id, item] : m_items)
        item->setText(keyColumn, m_keys[id].toString(QKeySequence::NativeText));
}

void CustomizeDialog::filter(const QString& text)
{
    // Stays null if nothing fits. The list then has no current row, and showCurrent() turns the
    // key field off, so no keys can go to a hidden command. An empty search text fits each name
    // and brings the whole list back.
    QTreeWidgetItem* first = nullptr;
    for (int i = 0; i < m_list->topLevelItemCount(); ++i) {
        QTreeWidgetItem* const group = m_list->topLevelItem(i);
        bool isFound = false;
        for (int j = 0; j < group->childCount(); ++j) {
            const bool fits = group->child(j)->text(commandColumn).contains(text, Qt::CaseInsensitive);
            group->child(j)->setHidden(!fits);
            isFound |= fits;
            if (fits && !first)
                first = group->child(j);
        }
        group->setHidden(!isFound);
    }
    m_list->setCurrentItem(first, buttonColumn); // never one that can't be seen: it gets the keys
}

void CustomizeDialog::showCurrent()
{
    const int id = commandOf(m_list->currentItem());
    m_key->setEnabled(id);
    m_key->setText(id ? m_keys[id].toString(QKeySequence::NativeText) : QString());
    m_problem->tell({});
}

QString CustomizeDialog::findProblem(const QKeySequence& key) const
{
    // Taking keys away is allowed for any command.
    if (key.isEmpty())
        return {};
    // One key is looked at, as the key field makes sequences of a single key.
    const QKeyCombination pressed = key[0];
    const bool isFunctionKey = pressed.key() >= Qt::Key_F1 && pressed.key() <= Qt::Key_F35;
    // Shift alone isn't enough, as it still writes a letter: Shift+B is refused and Ctrl+B
    // accepted. F5 may stand alone.
    if (!isFunctionKey && !(pressed.keyboardModifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)))
        return tr("Hold Ctrl as well: this key is needed for reading and writing.");
    // Those that go from window to window, the one that shows the ribbon's letters, and these letters: they open its
    // tabs and menus, and which ones do depends on what is open.
    const bool isLetter = pressed.key() < Qt::Key_Escape && QChar(pressed.key()).isLetterOrNumber();
    // These shortcuts belong to no command, so setKey() couldn't take their keys from them;
    // clashes between commands are settled there instead. They are looked up at each check, so
    // those made meanwhile count. Alt is compared exactly: Alt+5 is refused, Ctrl+Alt+5 is not.
    const auto shortcuts = m_window.findChildren<QShortcut*>();
    if (key == QKeySequence(Qt::Key_F10) || (isLetter && pressed.keyboardModifiers() == Qt::AltModifier) ||
        std::ranges::any_of(shortcuts, [&](const QShortcut* shortcut) { return shortcut->key() == key; }))
        return tr("%1 can't be given away.").arg(key.toString(QKeySequence::NativeText));
    return {};
}

QKeySequence CustomizeDialog::standardKey(int id) const
{
    const auto standard = m_window.commands().standardKeys().find(id);
    return standard == m_window.commands().standardKeys().end() ? QKeySequence() : standard->second;
}

void CustomizeDialog::setKey(const QKeySequence& key)
{
    const int id = commandOf(m_list->currentItem());
    // Checked before anything is changed, so refused keys leave the command with those it had.
    if (const QString problem = findProblem(key); !problem.isEmpty())
        return m_problem->tell(problem);
    // Keeps the keys the command had until now. Say Bold has Ctrl+B and Italic is given it: Bold
    // is left with none. If Italic is then given Ctrl+K, the keys tried are Ctrl+B, and Bold gets
    // them back.
    const QKeySequence tried = std::exchange(m_keys[id], key);
    // Its former keys go back to the command that had them, else to the one whose they are. Two would both lose them.
    bool isGivenBack = tried.isEmpty();
    // The actions still have the shortcuts from before the dialog, and those are asked first, the
    // standard keys second. A command that has been given other keys in the meantime isn't empty
    // and keeps them.
    for (const bool isStandard : {false, true})
        for (auto& [other, itsKey] : m_keys)
            if (const auto former = isStandard ? standardKey(other) : m_window.commands().action(other)->shortcut();
                !isGivenBack && other != id && itsKey.isEmpty() && former == tried) {
                itsKey = tried;
                isGivenBack = true;
            }
    QString before;
    // Must come after the giving back. If Italic is given Ctrl+B twice, the second time hands it
    // back to Bold first, and here it is taken away again, so two commands never end with the same
    // keys.
    for (auto& [other, itsKey] : m_keys)
        if (other != id && !key.isEmpty() && itsKey == key) {
            itsKey = {};
            before = tr("%1 no longer has these keys.").arg(nameOf(*m_window.commands().action(other)));
        }
    showKeys();
    // Sets the text that is spoken next, and empties the problem line; a message told before this
    // call would be lost.
    showCurrent();
    say(key.isEmpty() ? tr("no keys") : m_key->text());
    // There is room for one message, and that another command lost its keys comes first.
    if (before.isEmpty() && !key.isEmpty() &&
        isTextCommand({QEvent::KeyPress, key[0].key(), key[0].keyboardModifiers()}))
        before = tr("Where you write, these keys still change the text.");
    m_problem->tell(before);
}

void CustomizeDialog::reset()
{
    // Unlisted actions are reset too, and a command without standard keys loses those it has. It
    // all stays in the dialog's copies.
    for (auto& [id, key] : m_keys)
        key = standardKey(id);
    showButtons(m_firstQuickAccess);
    showKeys();
    showCurrent();
}

QList<QAction*> CustomizeDialog::quickAccess() const
{
    QList<QAction*> actions;
    // A command that isn't in the list counts as checked, so a button the reader couldn't see here
    // isn't lost.
    const auto isChecked = [this](const QAction* action) {
        const auto item = m_items.find(action->objectName().toInt());
        return item == m_items.end() || item->second->checkState(buttonColumn) == Qt::Checked;
    };
    // What was there keeps its place.
    for (QAction* const action : m_oldQuickAccess)
        if (isChecked(action))
            actions += action;
    // New buttons follow in the order of m_items. With A, B and C there before, unchecking B and
    // checking D gives A, C, D.
    for (const auto& [id, item] : m_items)
        if (QAction* const action = m_window.commands().action(id); isChecked(action) && !actions.contains(action))
            actions += action;
    return actions;
}

KeyMap CustomizeDialog::keys() const
{
    KeyMap chosen;
    // Keys equal to the standard are left out, so an untouched command adds nothing. A command
    // whose standard keys were taken away differs from it and is handed out with an empty
    // sequence, which is how the removal is kept.
    for (const auto& [id, standard] : m_window.commands().standardKeys())
        if (const auto key = m_keys.find(id); key != m_keys.end() && key->second != standard)
            chosen[id] = key->second;
    return chosen;
}

} // namespace lm
