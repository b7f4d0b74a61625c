#pragma once

#include "shell/Document.h"
#include "views/bookmarks/BookmarkTable.h"

class QComboBox;
class QGridLayout;

/// The list of the user's bookmarks and highlights, with the boxes that choose what it shows. It follows every change,
/// whichever window makes it.
class CLMBookmarksView : public QWidget
{
    Q_OBJECT

public:
    CLMBookmarksView(const CLMAnnotationStore& store, LMLibrary::CLibrary& library);

    lm::BookmarkTable* table() const { return m_table; }
    /// Null when none is selected.
    const CLMBookMark* GetSelectedBookmark() const { return m_table->current(); }
    /// Reads everything anew, at once or as soon as somebody can see it.
    void Refresh();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void placeChoices();
    void load();
    void applyFilter();

    const CLMAnnotationStore& m_store;
    lm::BookmarkModel m_bookmarks;
    lm::BookmarkTable* m_table;
    QGridLayout* m_grid;
    QWidgetList m_choices; ///< captions and boxes in turn
    int m_choicesInRow = 0;
    QComboBox* m_kinds;
    QComboBox* m_books;
    QComboBox* m_categories;
    bool m_isStale = true;
};

/// The window "Bookmarks and Highlights". A double click leads to the very words in their book.
class CLMBookmarksDoc : public CLMDocBase
{
    Q_OBJECT

public:
    CLMBookmarksDoc(CLMAnnotationStore& store, LMLibrary::CLibrary& library);

    /// It shows all books, whatever is read in the others.
    void OnSync(const CLMLocationPtr&, bool) override {}
    std::string GetURL() const override { return GetPathName().toStdString(); }
    void Refresh() override { m_view->Refresh(); }

private:
    void AddBookmarkCommands();
    void GoToBookmark();
    void EditBookmarks();
    void DeleteBookmarks();
    void SetColor(std::int32_t color);
    void ShowMenu(const QPoint& position);

    CLMAnnotationStore& m_store;
    CLMBookmarksView* m_view;
};
