#pragma once

#include "kit/ReportTable.h"
#include "views/bookmarks/BookmarkModel.h"

#include <unordered_set>

namespace lm
{

/// Bookmarks and highlights on their colours, if wanted each with the words that it marks below it.
class BookmarkTable : public ReportTable
{
    Q_OBJECT

public:
    explicit BookmarkTable(BookmarkModel& bookmarks);

    void setPreviewShown(bool shown);
    /// Null when no row is selected; of several, the one with the keys.
    const CLMBookMark* current() const;
    std::vector<CLMBookMark> selected() const;
    /// Any highlight, or any bookmark.
    bool hasSelected(bool highlight) const;

signals:
    void deleteWanted();
    void editWanted();
    /// The last moment for new rows: columns take the widths that their texts need.
    void aboutToShow();

protected:
    void showEvent(QShowEvent* event) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void keepSelection();
    void copyRows() const;

    BookmarkModel& m_bookmarks;
    std::unordered_set<std::int32_t> m_selected; ///< the records, and where the first of them stood
    int m_selectedRow = 0;
};

} // namespace lm
