#pragma once

#include "books/BookStructure.h"
#include "kit/Tree.h"
#include "locations/Ids.h"

#include <QElapsedTimer>
#include <QPointer>

#include <functional>
#include <unordered_set>

class CLMAnnotationStore;

/// The table of contents of a book, loaded level by level as it is opened.
class CLMTOCTree : public lm::Tree
{
    Q_OBJECT

public:
    explicit CLMTOCTree(QWidget* parent = nullptr);

    /// Sections with notes look different from now on. Called before the book is loaded.
    void MarkNotes(CLMAnnotationStore& notes, lm::BookId book);

    /// While the reader writes notes beside the text, what he types behind a click is for the note on that section.
    void SetWriter(std::function<bool()> isWritingNotes) { m_isWritingNotes = std::move(isWritingNotes); }
    std::int32_t textOf(const QTreeWidgetItem* item) const override
    {
        return m_isWritingNotes && m_isWritingNotes() ? KeyOf(item) : 0;
    }

    /// Null empties the tree.
    virtual void LoadBook(const QString& title, std::shared_ptr<CLMBookStructure> structure);
    /// Of a Bible or commentary: letters lead to its books, and "John 3:16" to that verse as this translation counts
    /// it. Else empty.
    void SetTranslation(const std::string& translation) { m_translation = translation; }
    /// Shows only what lies below the section.
    void ShowSectionChildren(std::shared_ptr<const CLMBookStructure> structure, std::int32_t key);
    /// Selects the section, or the nearest one that the tree shows, and tells nobody.
    void SyncToSection(std::int32_t key);
    /// The item stays as it is.
    void CollapseChildren(QTreeWidgetItem* item, bool recursive);

    static std::int32_t KeyOf(const QTreeWidgetItem* item) { return dataOf(item).toInt(); }

signals:
    /// The reader chose it.
    void sectionSelected(std::int32_t key);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void keyboardSearch(const QString& typed) override;
    /// Shows and selects a section that the book has just got there. The parent's other children are loaded before.
    void InsertSection(QTreeWidgetItem* parent, std::int32_t key);
    /// Or the nearest one that the tree shows.
    QTreeWidgetItem* FindItemForKey(std::int32_t key);

private:
    void FillChildren(QTreeWidgetItem* item);
    QTreeWidgetItem* MakeItem(std::int32_t key, const QString& title) const;
    /// What begins with the typed letters and may lie in branches that nobody has opened; 0 when nothing does.
    std::int32_t FindClosed() const;
    QTreeWidgetItem* FindBelow(QTreeWidgetItem* item, std::int32_t key);
    QList<QTreeWidgetItem*> MakeChildren(std::int32_t key) const;
    lm::TreeIcon GetSectionIcon(std::int32_t key) const;
    void UpdateNote(lm::BookId book, std::int32_t key);

    std::shared_ptr<const CLMBookStructure> m_structure;
    std::string m_translation;
    QString m_place; ///< typed in one go
    QElapsedTimer m_sinceSign;
    QPointer<CLMAnnotationStore> m_notes;
    lm::BookId m_book;
    std::function<bool()> m_isWritingNotes;
    std::unordered_set<std::int32_t> m_sectionsWithNotes;
};
