#pragma once

#include "kit/Tree.h"
#include "userdata/AnnotationStore.h"

class CLMBookCache;
class CLMBookStructure;
namespace LMLibrary
{
class CLibrary;
}

/// The reader's notes of all books, book by book. The notes of a book are read when it is first opened, or when letters
/// look for one; from then on the tree follows what is written and deleted elsewhere.
class CLMAnnotLibTree : public lm::Tree
{
    Q_OBJECT

public:
    CLMAnnotLibTree(CLMAnnotationStore& notes, LMLibrary::CLibrary& library, CLMBookCache& books,
                    QWidget* parent = nullptr);

    void Reload();
    /// As the library calls them now.
    void NameBooks();
    /// What a book with notes is called, be it in the library or not.
    static QString NameBook(lm::BookId book, LMLibrary::CLibrary& library, const CLMAnnotationStore& notes);
    /// Selects the note and tells nobody.
    void SyncToNote(const CLMNote& note);
    /// The note that is selected; nothing for a book.
    std::optional<CLMNote> GetSelectedNote() const;
    bool HasSelection() const;

    // In the order of the tree, from the last on to the first and back
    void GoToNextBook() { StepBook(1); }
    void GoToPreviousBook() { StepBook(-1); }
    void GoToNextNote() { StepNote(1); }
    void GoToPreviousNote() { StepNote(-1); }

    std::int32_t textOf(const QTreeWidgetItem* item) const override;
    bool isFolder(const QTreeWidgetItem& item) const override;
    void keyboardSearch(const QString& typed) override;
    QString titleOf(const QTreeWidgetItem& item) const override { return item.text(0); }

    /// The reader wants to see the text about which the selected note is.
    void OpenSelectedNote();

signals:
    /// -1 for a book, which has no text of its own.
    void noteSelected(std::int32_t note);
    void sourceWanted(const CLMBookLocation& section);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QTreeWidgetItem* AddBook(lm::BookId book);
    void FillBook(QTreeWidgetItem* item);
    void AddNote(const CLMNote& note);
    void RemoveNote(const CLMNote& note);
    QTreeWidgetItem* FindBook(lm::BookId book) const;
    static QTreeWidgetItem* FindNote(const QTreeWidgetItem* book, std::int32_t note);
    std::shared_ptr<CLMBookStructure> GetStructure(lm::BookId book) const;
    void DeleteNote();
    void DeleteNotes();
    /// About the selected item.
    bool IsSure(const QString& question, const QString& consequence);
    void StepBook(int step);
    void StepNote(int step);

    CLMAnnotationStore& m_notes;
    LMLibrary::CLibrary& m_library;
    CLMBookCache& m_books;
    QTreeWidgetItem* m_root = nullptr;
    bool m_isSyncing = false;
};
