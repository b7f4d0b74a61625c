#pragma once

#include "kit/Tree.h"
#include "library/Library.h"
#include "locations/Ids.h"

#include <QCollator>
#include <QHash>

#include <optional>

namespace lm
{

/// A folder or a book of the library.
class LibraryItem : public QTreeWidgetItem
{
public:
    LibraryItem(LMLibrary::BookPtr book, const QString& name);
    explicit LibraryItem(const LMLibrary::_sFolder& folder);

    /// Null for a folder.
    const LMLibrary::BookPtr& book() const { return m_book; }
    /// 0 for a book.
    std::uint32_t folder() const { return m_folder; }

    bool operator<(const QTreeWidgetItem& other) const override;

private:
    friend class LibraryTree;
    static constexpr int typeNumber = UserType + 1;

    LMLibrary::BookPtr m_book;
    std::uint32_t m_folder = 0;
    QCollatorSortKey m_order;
};

/// The library as a tree, in which the user sorts books and folders. A move counts once the library has accepted it.
///
/// Items of other kinds may stand beside these; they are neither folder nor book, so nothing here touches them.
class LibraryTree : public Tree
{
    Q_OBJECT

public:
    explicit LibraryTree(LMLibrary::CLibrary& library, QWidget* parent = nullptr);

    /// Shows the library as it is now. Folders stay open, and what was chosen or cut stays so.
    void reload();
    LibraryItem* findBook(BookId book) const { return m_books.value(book); }
    LibraryItem* findFolder(std::uint32_t folder) const { return m_folders.value(folder); }
    /// The items that show books, from top to bottom.
    std::vector<LibraryItem*> bookItems() const;

    /// Null when it is neither a folder nor a book.
    static LibraryItem* asLibraryItem(QTreeWidgetItem* item);
    static const LibraryItem* asLibraryItem(const QTreeWidgetItem* item);
    /// Null when nothing is chosen.
    QTreeWidgetItem* chosen() const { return selectedItems().value(0); }
    void choose(QTreeWidgetItem* item);

    /// That of a book, or the one whose books a folder takes.
    _EBookCategory categoryOf(const QTreeWidgetItem* item) const;
    /// Whether the user may rename, move and delete the folder. Those of the categories belong to the program.
    bool isUserFolder(const LibraryItem& folder) const { return !m_categories.contains(folder.folder()); }

    bool canMove(const QTreeWidgetItem* item) const override;
    bool canDropOn(const QTreeWidgetItem* target, const QTreeWidgetItem* item) const override;
    void move(QTreeWidgetItem* target, QTreeWidgetItem* item) override;

    QString titleOf(const QTreeWidgetItem& item) const override;
    bool isFolder(const QTreeWidgetItem& item) const override;

    void cut(QTreeWidgetItem* item);
    QTreeWidgetItem* cutItem() const { return m_cut; }

signals:
    /// On a folder, or on a book in it; 0 for neither.
    void filesDropped(const QStringList& paths, std::uint32_t folder);
    void moveRefused();

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void cutNames();
    /// By which an item is found again. One of them is 0, or both for none.
    struct Entry {
        std::int32_t book = 0;
        std::uint32_t folder = 0;
    };
    static Entry entryOf(const QTreeWidgetItem* item);
    LibraryItem* find(const Entry& entry) const;
    QList<QTreeWidgetItem*> makeItems(std::uint32_t folder);

    LMLibrary::CLibrary& m_library;
    QHash<std::int32_t, LibraryItem*> m_books;
    QHash<std::uint32_t, LibraryItem*> m_folders;
    QSet<std::uint32_t> m_categories; ///< their folders
    QTreeWidgetItem* m_cut = nullptr;
};

} // namespace lm
