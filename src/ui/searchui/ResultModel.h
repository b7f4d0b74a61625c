#pragma once

#include "books/BookCache.h"
#include "markup/HitMarks.h"
#include "search/BookHits.h"
#include "words/SearchParams.h"

#include <QAbstractItemModel>
#include <QCache>

#include <unordered_map>

class CLMAnnotationStore;
namespace LMLibrary
{
class CLibrary;
}

namespace lm
{

/// What a row leads to: a section of a book, or a note of the user's about one.
struct ResultHit {
    BookId book;
    std::int32_t section = -1;
    std::int32_t note = 0; ///< 0: the book itself has the words
    friend bool operator==(const ResultHit&, const ResultHit&) = default;
};

/// The hits of a run, in groups of a book each, in the order of the library; books without hits come last. A common
/// word has tens of thousands, so titles and texts are made when somebody looks at them.
class ResultModel : public QAbstractItemModel
{
    Q_OBJECT

public:
    enum Role : int {
        countRole = Qt::UserRole, ///< of a book: how many hits it has, in words
        titleRole,                ///< of a book: its title without the kind of its file
        previewRole,              ///< of a hit: what its section or note says there
        marksRole,                ///< the found words in that, a std::vector<TextSpan>
    };

    ResultModel(CLMBookCache& books, LMLibrary::CLibrary& library, const CLMAnnotationStore& notes,
                QObject* parent = nullptr);

    /// The previews show what this run has found.
    void follow(const SearchRuns& runs, RunKey run);
    /// A book that is missing, damaged or replaced is listed with the reason, without its hits.
    void addBook(const BookHits& hits, const CLMSearchParams& request);
    /// All that were found. The sections are the notes' ids.
    void addNotes(const SectionList& notes);
    /// The user has written on in what it shows.
    void renewPreviews();
    void removeHit(const QModelIndex& hit);
    void removeBook(const QModelIndex& book);

    /// Nothing for the row of a book.
    std::optional<ResultHit> hitAt(const QModelIndex& index) const;
    /// The row of the hit's book, which is the index itself for a book.
    static QModelIndex bookOf(const QModelIndex& index) { return index.parent().isValid() ? index.parent() : index; }
    BookId bookIdAt(const QModelIndex& index) const { return m_groups[bookOf(index).row()].id; }
    /// Null when it can't be opened, or nothing was found.
    CLMBookPtr bookAt(const QModelIndex& index) const
    {
        return index.isValid() ? bookOf(m_groups[bookOf(index).row()]) : nullptr;
    }
    /// Whether nobody has looked at its hits yet: until then the book isn't opened.
    bool isWaiting(const QModelIndex& index) const { return m_groups[bookOf(index).row()].waits; }
    /// Why the book's hits can't be shown, for the user; empty when they can.
    const QString& problemAt(const QModelIndex& index) const { return m_groups[bookOf(index).row()].problem; }
    /// What leads to its titles that have the words; empty for books that the reader hasn't written.
    const QString& adviceAt(const QModelIndex& index) const { return m_groups[bookOf(index).row()].advice; }
    /// The first section with them there.
    std::optional<ResultHit> titledAt(const QModelIndex& index) const
    {
        return adviceAt(index).isEmpty() ? std::nullopt : std::optional(m_groups[bookOf(index).row()].titled);
    }
    /// Without the kind of its file.
    QString titleAt(const QModelIndex& book) const { return m_groups[book.row()].title; }
    QModelIndex find(const ResultHit& hit) const;
    int hitCount() const;

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 1; }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

private:
    struct Group {
        BookId id;
        mutable CLMBookPtr book;
        mutable bool waits = false; ///< to be opened
        int sectionCount = 0;       ///< when it was searched
        QString place;              ///< in the library
        QString title;
        QString caption;
        QString kind;            ///< of its file, behind the caption
        mutable QString problem; ///< why its hits can't be shown, for the user
        ResultHit titled{};      ///< the first section whose title has the words
        QString advice;          ///< how to go there
        std::vector<ResultHit> hits;
        std::size_t wordCount = 0; ///< in all of them, where a single word was looked for; else 0
    };

    Group openGroup(BookId book, bool waits = false) const;
    const CLMBookPtr& bookOf(const Group& group) const;
    void tellApart(const QString& title);
    void add(Group group);
    void countGroups();
    const MarkedText& previewOf(const Group& group, const ResultHit& hit) const;

    CLMBookCache& m_books;
    LMLibrary::CLibrary& m_library;
    const CLMAnnotationStore& m_notes;
    std::vector<Group> m_groups;
    std::unordered_map<std::int32_t, int> m_rows; ///< of the groups, by their book
    const SearchRuns* m_runs = nullptr;
    RunKey m_run;
    mutable QCache<std::pair<std::int32_t, std::int32_t>, MarkedText> m_previews;
};

/// Brings books into the order in which the library lists them.
void sortAsInLibrary(std::vector<BookId>& books, LMLibrary::CLibrary& library);

} // namespace lm

/// What a reader sees of a section, at most 255 letters of it, from shortly before the first word that the run has
/// found.
lm::MarkedText MakeBookPreviewText(const CLMBook& book, std::int32_t section, lm::RunKey run);
