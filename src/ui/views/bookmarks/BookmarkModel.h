#pragma once

#include "locations/Ids.h"
#include "userdata/AnnotationStore.h"

#include <QAbstractTableModel>

#include <unordered_map>

namespace LMLibrary
{
class CLibrary;
}

namespace lm
{

/// What a list of bookmarks and highlights shows.
struct BookmarkFilter {
    enum Kind { bookmarks, highlights, both };

    Kind kind = both;
    std::optional<BookId> book = {};           ///< left out: all books
    std::optional<std::int32_t> category = {}; ///< left out: all categories

    friend bool operator==(const BookmarkFilter&, const BookmarkFilter&) = default;
};

/// The user's bookmarks and highlights as rows of a table. Those of books that the library doesn't have stay out. What
/// is equal in the column that sorts stands as in the books.
class BookmarkModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    enum Column { bookColumn, nameColumn, categoryColumn, colorColumn };

    BookmarkModel(const CLMAnnotationStore& store, LMLibrary::CLibrary& library, QObject* parent);

    /// Reads everything anew.
    void load();
    void setFilter(const BookmarkFilter& filter);

    const CLMBookMark& at(int row) const { return m_marks[m_rows[std::size_t(row)]]; }
    /// The books that have bookmarks, with their titles.
    const std::unordered_map<std::int32_t, QString>& titles() const { return m_titles; }

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(m_rows.size()); }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : colorColumn + 1; }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    void sort(int column, Qt::SortOrder order) override;

private:
    void loadTitles();
    void arrange();
    void sortRows();
    bool isShown(const CLMBookMark& mark) const;
    QString text(const CLMBookMark& mark, int column) const;

    const CLMAnnotationStore& m_store;
    LMLibrary::CLibrary& m_library;
    std::vector<CLMBookMark> m_marks;
    std::vector<std::size_t> m_rows; ///< places in m_marks
    std::unordered_map<std::int32_t, QString> m_titles;
    std::unordered_map<std::int32_t, QString> m_categories;
    BookmarkFilter m_filter;
    int m_sortColumn = -1; ///< in the order in which they were made
    Qt::SortOrder m_sortOrder = Qt::AscendingOrder;
};

} // namespace lm
