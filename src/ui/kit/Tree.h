#pragma once

#include "kit/Icons.h"

#include <QTreeWidget>

namespace lm
{

/// The text and the background of trees as the user prefers them; as long as that's what came with the program, as
/// those of all windows.
QFont treeFont();
void setTreeFontSize(int points);
QColor treeBackground();

/// The list has that font, and follows what the user chooses later.
void useTreeFont(QWidget* list);
/// He has chosen: lists that are open follow, too.
void showTreeLook();

/// The tree of library, contents, topics and reading plans. Enter or a double click emits itemActivated().
class Tree : public QTreeWidget
{
    Q_OBJECT

public:
    explicit Tree(QWidget* parent = nullptr);

    void showBackground();

    /// `parent` is null for an item at the top; `data` is whatever belongs to the item.
    QTreeWidgetItem* addItem(QTreeWidgetItem* parent, const QString& text, TreeIcon icon, const QVariant& data = {});
    /// The item can be opened before it has anything below it; childrenWanted() then asks for that, once.
    static void expectChildren(QTreeWidgetItem* item);
    /// The same question without opening the item.
    void loadChildren(QTreeWidgetItem* item);

    /// The text that the item shows and the reader can write in; 0 for none.
    virtual std::int32_t textOf(const QTreeWidgetItem*) const { return 0; }

    /// Enter unfolds it, as a double click does.
    virtual bool isFolder(const QTreeWidgetItem&) const { return false; }

    /// As if the reader had chosen it; setCurrentItem() only marks it.
    void chooseItem(QTreeWidgetItem* item);

    void keyboardSearch(const QString& typed) override;
    /// By any word of it, letters find the item also in closed folders, as a new reader's are. Empty for one that is
    /// found by the beginning of its name only, where it is in sight.
    virtual QString titleOf(const QTreeWidgetItem&) const { return {}; }

    static QVariant dataOf(const QTreeWidgetItem* item) { return item->data(0, Qt::UserRole); }
    /// Screen readers say what it shows beside the kind of item.
    static void setTreeIcon(QTreeWidgetItem* item, TreeIcon icon);

    // Trees in which the user moves items by dragging call setDragEnabled(true) and answer these.
    virtual bool canMove(const QTreeWidgetItem*) const { return false; }
    /// Either may be null.
    virtual bool canDropOn(const QTreeWidgetItem* /*target*/, const QTreeWidgetItem* /*item*/) const { return false; }
    /// Only asked for what can be dropped there.
    virtual void move(QTreeWidgetItem* /*target*/, QTreeWidgetItem* /*item*/) {}

signals:
    /// By a click of any button, on the marked item too, by dragging it, or with the keys.
    void itemChosen(QTreeWidgetItem* item);
    void childrenWanted(QTreeWidgetItem* item);
    /// He types after a click, and the marked item has a text. Whoever hears it gives the keys to that text at once.
    void writingWanted(std::int32_t text);
    /// He types after a click, and what he types is no name here.
    void typedInVain();

protected:
    bool viewportEvent(QEvent* event) override;
    void startDrag(Qt::DropActions actions) override;
    void focusInEvent(QFocusEvent* event) override;
    bool event(QEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void verticalScrollbarValueChanged(int value) override;
    void dropEvent(QDropEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    bool write(QKeyEvent& event);
    void findTitle();
    bool leaveUnlessNamed();

    QPersistentModelIndex m_markedBefore; ///< when he began to type a name
    bool m_isClickedBefore = false;
    bool m_isSearching = false;
    qsizetype m_namedLetters = 0; ///< so many of them begin a name
    bool m_isChoosing = false;    ///< the mouse has marked an item, and nobody has heard of it
    bool m_isClicked = false; ///< the reader came here by the mouse, and hasn't gone through the items by keys since
    QPersistentModelIndex m_clicked; ///< gone once he has deleted, moved or renamed it: "Undo" may be meant for that
    bool m_isAfterBlank = false;
};

} // namespace lm
