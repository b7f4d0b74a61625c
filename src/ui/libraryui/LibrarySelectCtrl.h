#pragma once

#include "kit/Tree.h"
#include "library/Library.h"
#include "libraryui/BookNames.h"

#include <functional>

class CLMAnnotationStore;

/// The library with a box at each book and folder, to choose books by. A folder's box stands for all books below it,
/// and shows whether all, some or none of them are chosen. What has no text to search is left out.
class CLMLibrarySelectCtrl : public lm::Tree
{
    Q_OBJECT

public:
    explicit CLMLibrarySelectCtrl(LMLibrary::CLibrary& library, QWidget* parent = nullptr);

    /// Nothing is checked afterwards.
    void Reload();
    void SetCheckedBooks(const std::vector<lm::BookId>& books);
    /// In the order of their ids.
    std::vector<lm::BookId> GetCheckedBooks() const;
    bool IsAllChecked() const;
    /// Those with all their books. Where there is but one, that may have been meant itself.
    std::vector<std::uint32_t> GetCheckedFolders() const;
    /// Checks the others in these folders, too, where some are checked.
    void CompleteFolders(const std::vector<std::uint32_t>& folders);

    /// Whether books of the category have a text of their own in the library.
    static bool IsSearchable(std::int32_t category);

protected:
    using Choice = std::function<bool(const LMLibrary::_sBook&)>;
    /// Only books that the choice takes, and the folders that lead to them.
    CLMLibrarySelectCtrl(LMLibrary::CLibrary& library, Choice choice, QWidget* parent);
    void AddBook(QTreeWidgetItem* parent, const lm::NamedBook& book);
    /// No window follows this list: the keys may begin at its first row.
    void focusInEvent(QFocusEvent* event) override { QTreeWidget::focusInEvent(event); }
    QString titleOf(const QTreeWidgetItem& item) const override { return item.text(0); }

private:
    void FillChildren(std::uint32_t folder, QTreeWidgetItem* parent);

    LMLibrary::CLibrary& m_library;
    Choice m_choice;
    std::map<std::int32_t, QTreeWidgetItem*> m_books;
    std::map<std::uint32_t, QTreeWidgetItem*> m_folders;
};

/// The same for the books about which the user has made notes. Those that the library lacks stand below its folders.
class CLMAnnotSelectCtrl : public CLMLibrarySelectCtrl
{
    Q_OBJECT

public:
    CLMAnnotSelectCtrl(LMLibrary::CLibrary& library, const CLMAnnotationStore& notes, QWidget* parent = nullptr);
};
