#pragma once

#include "userdata/BookMark.h"
#include "userdata/Note.h"
#include "userdata/UserData.h"

#include "words/Matching.h"
#include "words/SortedLists.h"

#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <vector>

/// The notes, bookmarks and highlights that the user has made in books. Whoever shows some of them listens to the
/// signals, which come with every change, whichever window made it.
///
/// Sections are asked for by their keys, the last one included: one section, those of a page
/// (CLMBookStructure::GetPageRange), or, without keys, the whole book.
class CLMAnnotationStore : public lm::UserDataStore
{
    Q_OBJECT

public:
    ~CLMAnnotationStore() override { Finish(); }

    static constexpr std::int32_t firstKey = std::numeric_limits<std::int32_t>::min();
    static constexpr std::int32_t lastKey = std::numeric_limits<std::int32_t>::max();

    std::optional<CLMNote> GetNote(std::int32_t note) const;
    /// The note as it is now, wherever a new printing of its book has it. If it is gone, the first one of its section.
    std::optional<CLMNote> FindAgain(const CLMNote& note) const;
    /// The first note of the section.
    std::optional<CLMNote> GetSectionNotesAt(const CLMBookLocation& section) const;
    /// Whether the section has a note.
    bool GetSectionNotes(lm::BookId book, std::int32_t section) const;
    /// In the order of the sections.
    std::vector<CLMNote> GetNotesInRange(lm::BookId book, std::int32_t first = firstKey,
                                         std::int32_t last = lastKey) const;
    struct NotePlace {
        std::int32_t note;
        std::int32_t section; ///< -1 when the present printing of the book lacks it
        std::string subject;  ///< the address of what it is about
    };
    /// The same without what is written in them, for long lists.
    std::vector<NotePlace> GetNotePlaces(lm::BookId book) const;
    /// The books that have notes.
    std::vector<lm::BookId> GetNotedBooks() const;
    /// 0 when there has never been a note.
    std::int32_t GetLastNoteId() const;
    /// Where notes have the word, which may be a pattern; the sections of the hits are notes.
    PositionTable FindNoteWord(const QString& word, lm::WordMatching matching) const;

    /// Stores a new note, which then has an id, or what has changed in one. Searches know it by that: one that comes
    /// back has its `former` id.
    bool UpdateNote(CLMNote& note, std::int32_t former = 0);
    bool DeleteNote(const CLMNote& note);
    /// All notes on a book.
    bool DeleteNotes(lm::BookId book);
    /// A page shows one note of each section. Where several have come together, from another computer or edition, the
    /// oldest takes in the texts of the others. Of equal bookmarks and highlights, one stays.
    void JoinNotes();

    /// Bookmarks and highlights, in the order in which they were made.
    std::vector<CLMBookMark> GetBookmarks(lm::BookId book, std::int32_t first = firstKey,
                                          std::int32_t last = lastKey) const;
    std::vector<CLMBookMark> GetAllBookmarks() const;
    std::vector<CLMBookMark> GetBookmarksInCategory(std::int32_t category) const;
    /// Those with this text in their name or text, in any letter case.
    std::vector<CLMBookMark> FindBookmarks(const QString& text) const;
    /// The books that have bookmarks or highlights.
    std::vector<lm::BookId> GetBookmarkedBooks() const;
    int CountOverlappingHighlights(const CLMBookLocation& section, lm::WordRange words) const;

    /// Stores a new record, which then has an id, or what has changed in one. A new highlight takes its words from the
    /// highlights that had them. What they cover before and behind it stays; what now begins behind it gets that name,
    /// unless it is empty.
    bool UpdateBookmark(CLMBookMark& bookmark, const std::string& nameBehind = {})
    {
        return UpdateBookmarks({&bookmark, 1}, nameBehind);
    }
    bool DeleteBookmark(const CLMBookMark& bookmark) { return DeleteBookmarks({&bookmark, 1}); }
    /// All of them or none.
    bool UpdateBookmarks(std::span<CLMBookMark> bookmarks, const std::string& nameBehind = {});
    bool DeleteBookmarks(std::span<const CLMBookMark> bookmarks);
    /// No highlight covers these words any longer. The rest is as with a new one.
    bool TrimHighlights(const CLMBookLocation& section, lm::WordRange words, const std::string& nameBehind = {});

    /// A note, bookmark or highlight, to be found in another printing of its book.
    struct Mark {
        enum class Kind { Note, Bookmark, Highlight } kind;
        std::int32_t id;
        std::int32_t section; ///< -1 when the present printing lacks its place
        lm::WordRange words;  ///< -1 for a note
        std::string subject;  ///< the address of what the section is about
        std::string around;   ///< the words there, and the address of the verse; of a new one only its key
        std::string text;     ///< what a highlight covers
        bool isNew;           ///< until followNewPrinting() has looked for what follows
        std::string madeIn;   ///< the printing in which the reader made it; empty when nobody knows
        std::int32_t madeAt;  ///< its section there
        std::int32_t madeWord = -1;
        std::string title = {};   ///< by which a bookmark or highlight is listed
        std::string notes = {};   ///< of a bookmark; its place, where he has given it another title
        std::string stoodIn = {}; ///< the printing in which a note was looked for last
        std::int32_t stoodAt = -1;
    };
    /// Which printing of a book is read from now on; empty for what the reader writes. Until its marks have their
    /// places in that one, as on a full disk, they wait: their section is -1.
    void SetPrinting(lm::BookId book, const std::string& printing);
    /// A former printing says the same as the present one: marks that can't be stored anew show where they stood.
    void ShowAsPresent(lm::BookId book, const std::string& former);
    /// Those that don't have their place in this printing yet.
    std::vector<Mark> GetMarksOfOtherPrintings(lm::BookId book, const std::string& printing) const;
    /// All at once. What is kept in mind of new ones reaches the disk a little later.
    bool PlaceMarks(const std::vector<Mark>& marks, const std::string& printing);
    /// What stood where in a printing that marks were made in, as lm::Outline packs it; empty when nobody knows.
    QByteArray GetOutline(lm::BookId book, const std::string& printing) const;
    /// Whether marks were made or stand in the printing, and its outline isn't kept yet.
    bool NeedsOutline(lm::BookId book, const std::string& printing) const;
    /// Those of printings in which no mark was made, and no note stands, are forgotten, but for the last ones: windows
    /// and study views may have been left in them. It reaches the disk a little later.
    void KeepOutline(lm::BookId book, const std::string& printing, const QByteArray& outline);
    /// The books that have any of them.
    std::vector<lm::BookId> GetMarkedBooks() const;
    /// The marks of a book are those of another one from now on.
    bool MoveMarks(lm::BookId from, lm::BookId to);
    /// An edition that was away gets the marks back that were made in it, unless they have a place in a newer one.
    bool ReturnMarks(lm::BookId edition, const std::string& printing);

    struct Category {
        std::int32_t id;
        std::string name;
    };
    /// Always at least one.
    std::vector<Category> GetCategories() const;
    /// The id of the new category; -1 when it could not be stored.
    std::int32_t AddCategory(const std::string& name);
    bool RenameCategory(std::int32_t category, const std::string& name);
    /// Its bookmarks stay, without a category. The last category can't be deleted.
    bool DeleteCategory(std::int32_t category);

signals:
    void noteAdded(const CLMNote& note);
    void noteChanged(const CLMNote& note);
    void noteDeleted(const CLMNote& note);
    /// Bookmarks or highlights of this section are not what they were.
    void bookmarksChanged(lm::BookId book, std::int32_t section);
    void categoriesChanged();

private:
    template <class... Values>
    std::vector<CLMNote> notes(std::string_view condition, const Values&... values) const;
    template <class... Values>
    std::vector<CLMBookMark> bookmarks(std::string_view condition, const Values&... values) const;
    std::int32_t presentPlace(lm::BookId book, std::int32_t section, const std::string& printing) const;
    static void insert(Connection& database, CLMBookMark& bookmark, const std::string& nameBehind);
    void tellChanged(std::span<const CLMBookMark> bookmarks);
    bool arrange(const std::function<bool(Connection&)>& work);
    bool changeCategories(const std::function<bool(Connection&)>& work);

    mutable std::mutex m_printingsLock;
    std::map<lm::BookId, std::set<std::string>> m_printings;       ///< the present ones, and those that say the same
    std::set<std::pair<lm::BookId, std::string>> m_comingOutlines; ///< on their way to the disk
};
