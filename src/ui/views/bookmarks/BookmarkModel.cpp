/*
 * Shows bookmarks and highlights as a table that can be filtered and sorted. load() takes the
 * marks, categories and book titles from the store and the library; arrange() then fills m_rows
 * with the positions of the marks to show, in their order, while m_marks itself is never
 * reordered. load(), setFilter() and sort() each do this within a model reset, and data() reads
 * the result. Nothing here listens to the store, so its changes show only after another load().
 */
#include "views/bookmarks/BookmarkModel.h"

#include "base/TextOrder.h"
#include "kit/Icons.h"
#include "kit/Theme.h"
#include "kit/WholeText.h"
#include "library/Library.h"
#include "libraryui/BookNames.h"
#include "userdata/HighlightColors.h"

#include <algorithm>
#include <tuple>

namespace lm
{

namespace
{

/// The place that each text takes among the others, so that rows compare numbers.
std::unordered_map<std::int32_t, int> ranks(const std::unordered_map<std::int32_t, QString>& texts)
{
    std::vector<std::pair<QString, std::int32_t>> sorted;
    for (const auto& [id, text] : texts)
        sorted.emplace_back(text, id);
    // Texts that compare equal are ordered by id, so two entries with the same text still get
    // different ranks, and the same ones each time.
    std::ranges::sort(sorted, [](const auto& a, const auto& b) {
        const int order = textOrder().compare(a.first, b.first);
        return order ? order < 0 : a.second < b.second;
    });
    std::unordered_map<std::int32_t, int> ranks;
    // The size is taken before the new entry is made, as C++17 evaluates the right side first, so
    // the ranks run 0, 1, 2.
    for (const auto& [text, id] : sorted)
        ranks[id] = int(ranks.size());
    return ranks;
}

/// Of each bookmark. Verses have many highlights, so there are far fewer names than bookmarks.
std::vector<int> rankNames(const std::vector<CLMBookMark>& marks)
{
    // The keys only view the names in the marks, so these must stay unchanged until the end.
    std::unordered_map<std::string_view, int> ranks;
    for (const CLMBookMark& mark : marks)
        ranks.try_emplace(mark.GetName());
    // Sort keys are made once for each name, which is cheaper than collating at every comparison.
    // The pointers lead into the map and stay valid because nothing is inserted any more.
    std::vector<std::pair<QCollatorSortKey, int*>> keys;
    for (auto& [name, rank] : ranks)
        keys.emplace_back(textOrder().sortKey(QString::fromUtf8(name.data(), qsizetype(name.size()))), &rank);
    std::ranges::sort(keys, [](const auto& a, const auto& b) { return a.first.compare(b.first) < 0; });
    // Names that collate as equal share a rank, so that book and place decide between them. With
    // the second equal to the first and the third greater, the ranks are 0, 0, 1.
    for (std::size_t i = 1; i < keys.size(); ++i)
        *keys[i].second = *keys[i - 1].second + (keys[i - 1].first.compare(keys[i].first) != 0);
    std::vector<int> ofMarks;
    for (const CLMBookMark& mark : marks)
        ofMarks.push_back(ranks.at(mark.GetName()));
    return ofMarks;
}

std::int32_t firstWord(const CLMBookMark& mark)
{
    return mark.IsHighlight() ? mark.GetStart() : mark.GetWordPosition();
}

} // namespace

BookmarkModel::BookmarkModel(const CLMAnnotationStore& store, LMLibrary::CLibrary& library, QObject* parent)
    : QAbstractTableModel(parent)
    , m_store(store)
    , m_library(library)
{
}

void BookmarkModel::load()
{
    beginResetModel();
    m_marks = m_store.GetAllBookmarks();
    m_categories.clear();
    for (const CLMAnnotationStore::Category& category : m_store.GetCategories())
        m_categories[category.id] = QString::fromStdString(category.name);
    // Titles must be there before arrange(), which leaves out marks of books without one.
    loadTitles();
    arrange();
    endResetModel();
}

/// Books of one title have the names by which they can be told apart.
void BookmarkModel::loadTitles()
{
    std::vector<LMLibrary::BookPtr> books;
    std::vector<BookId> ids; // the library may have another edition
    for (const BookId id : m_store.GetBookmarkedBooks())
        if (const LMLibrary::BookPtr book = m_library.FindBook(id)) {
            // The two lists run in step. Titles are kept under the id that the marks have, which
            // may not be that of the book found. A book that isn't found gets no title, and its
            // marks aren't shown.
            books.push_back(book);
            ids.push_back(id);
        }
    const std::vector<QString> names = listedNames(books);
    m_titles.clear();
    for (std::size_t i = 0; i < books.size(); ++i) {
        const QString& title = books[i]->TITLE;
        // Two books with one title both get their longer listed names; a title that occurs once
        // stays as it is.
        const bool isOnly = std::ranges::count(books, title, [](const auto& book) { return book->TITLE; }) == 1;
        m_titles[ids[i]] = isOnly ? title : names[i];
    }
}

void BookmarkModel::setFilter(const BookmarkFilter& filter)
{
    // A reset would cost the view its selection, so an equal filter changes nothing.
    if (filter == m_filter)
        return;
    beginResetModel();
    m_filter = filter;
    arrange();
    endResetModel();
}

void BookmarkModel::sort(int column, Qt::SortOrder order)
{
    // A negative column leaves the rows in the order of m_marks, as arrange() builds them anew
    // each time.
    beginResetModel();
    m_sortColumn = column;
    m_sortOrder = order;
    arrange();
    endResetModel();
}

bool BookmarkModel::isShown(const CLMBookMark& mark) const
{
    // The kind that shuts this mark out; any other kind lets it pass. A chosen category shuts out
    // all highlights. The check for a title is what lets text() and sortRows() use at().
    const BookmarkFilter::Kind other = mark.IsHighlight() ? BookmarkFilter::bookmarks : BookmarkFilter::highlights;
    return m_filter.kind != other && (!m_filter.book || *m_filter.book == mark.GetBookId()) &&
           (!m_filter.category || (!mark.IsHighlight() && *m_filter.category == mark.GetCategory())) &&
           m_titles.contains(mark.GetBookId());
}

void BookmarkModel::arrange()
{
    m_rows.clear();
    for (std::size_t i = 0; i < m_marks.size(); ++i)
        if (isShown(m_marks[i]))
            m_rows.push_back(i);
    if (m_sortColumn >= 0)
        sortRows();
}

void BookmarkModel::sortRows()
{
    const auto books = ranks(m_titles);
    const auto categories = ranks(m_categories);
    // Only needed for this one column, so the work is spared for the others.
    const std::vector<int> names = m_sortColumn == nameColumn ? rankNames(m_marks) : std::vector<int>();
    // Highlights stand behind all categories, bookmarks before all colours.
    const auto rank = [&](std::size_t place) {
        const CLMBookMark& mark = m_marks[place];
        // With three categories, their bookmarks rank 0 to 2, highlights 3, and a bookmark of an
        // unknown category -1. For the book column all rank 0, and the next part of the key
        // decides.
        switch (m_sortColumn) {
        case nameColumn:
            return names[place];
        case categoryColumn:
            return mark.IsHighlight()                        ? int(categories.size())
                   : categories.contains(mark.GetCategory()) ? categories.at(mark.GetCategory())
                                                             : -1;
        case colorColumn:
            return mark.IsHighlight() ? GetHighlightCommandId(mark.GetColor()) : -1;
        default:
            return 0;
        }
    };
    using Key = std::tuple<int, int, std::int32_t, std::int32_t, std::size_t>;
    std::vector<Key> keys;
    keys.reserve(m_rows.size());
    const int sign = m_sortOrder == Qt::AscendingOrder ? 1 : -1;
    for (const std::size_t place : m_rows) {
        const CLMBookMark& mark = m_marks[place];
        const int book = books.at(mark.GetBookId());
        // The sign turns only the chosen column. Sorted by book in descending order, ranks 0 and 1
        // become 0 and -1, so the second book comes first, but its sections and words still run
        // upwards. The place makes each key unique and keeps equal rows in loaded order.
        keys.emplace_back(sign * rank(place), m_sortColumn == bookColumn ? sign * book : book, mark.GetSectionKey(),
                          firstWord(mark), place);
    }
    std::ranges::sort(keys);
    // There are as many keys as rows, so each row is overwritten. Getting by type works because
    // std::size_t occurs once in the key.
    std::ranges::transform(keys, m_rows.begin(), [](const Key& key) { return std::get<std::size_t>(key); });
}

QVariant BookmarkModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return QAbstractTableModel::headerData(section, orientation, role);
    // The order must match the column numbers, as the section is used as the index.
    const QString names[] = {tr("Book"), tr("Name"), tr("Category"), tr("Color")};
    return names[section];
}

QString BookmarkModel::text(const CLMBookMark& mark, int column) const
{
    switch (column) {
    case bookColumn:
        return m_titles.at(mark.GetBookId());
    case nameColumn:
        // A negative section key means that the mark has no place in this printing; it is still
        // listed, with a remark after its name.
        return (mark.GetSectionKey() >= 0 ? QStringLiteral("%1")
                : mark.IsHighlight()      ? tr("%1 (other words in this printing of the book)")
                                          : tr("%1 (not in this printing of the book)"))
            .arg(QString::fromStdString(mark.GetName()));
    case categoryColumn: {
        if (mark.IsHighlight())
            return tr("Highlight");
        const auto category = m_categories.find(mark.GetCategory());
        // An unknown category is shown as empty, in keeping with its rank of -1 in sortRows().
        return category == m_categories.end() ? QString() : category->second;
    }
    default:
        return mark.IsHighlight() ? QObject::tr(GetHighlightColorName(mark.GetColor())) : tr("None");
    }
}

QVariant BookmarkModel::data(const QModelIndex& index, int role) const
{
    const CLMBookMark& mark = at(index.row());
    switch (role) {
    case Qt::DisplayRole:
        return text(mark, index.column());
    case Qt::AccessibleTextRole: // what was written to it stands below the row
        return index.column() == colorColumn && !mark.GetText().empty()
                   ? text(mark, colorColumn) + ", " + QString::fromStdString(mark.GetText())
                   : text(mark, index.column());
    case Qt::DecorationRole:
        return mark.IsHighlight() && index.column() == colorColumn ? highlightIcon(mark.GetColor()) : QVariant();
    case Qt::ForegroundRole: // on the highlight's own colour
        return mark.IsHighlight() ? QColor(Qt::black) : QVariant();
    case Qt::ToolTipRole:
        return plainTip(QString::fromStdString(mark.GetText()));
    default:
        return {};
    }
}

} // namespace lm
