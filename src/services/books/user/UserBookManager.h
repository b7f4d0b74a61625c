#pragma once

#include "base/DatabaseCopy.h"
#include "base/DatabaseOwner.h"
#include "books/BookStructure.h"
#include "books/user/BookStates.h"
#include "books/user/SummaryInfo.h"
#include "words/SortedLists.h"

#include <mutex>
#include <set>

namespace LMUserBook
{

/// A user book is a tree: topics hold subtopics, and both hold sections, which hold the text. The key of an item tells
/// what it is.
enum class ItemKind { Section = 0, Subtopic = 1, Topic = 2, Root = 3, None = 4 };

constexpr ItemKind KindOf(std::int32_t key)
{
    const auto kind = static_cast<std::uint32_t>(key) >> 28;
    return key == 0 ? ItemKind::Root : kind > 2 ? ItemKind::None : static_cast<ItemKind>(kind);
}

struct BiblicalBook {
    std::string name;
    int chapters;
};
/// Makes the database of a new book whose header is written. Throws a std::exception that says why it can't. A book by
/// verses has those of the Bible, from Genesis on, as they are given; without them as the King James Version has them.
void CreateUserBook(const CSummaryInfo& header, const std::vector<BiblicalBook>& biblicalBooks = {});

/// Writes the header of a book anew that was lost: what the library knows, and what the tables tell. Throws a
/// std::exception when it can't be done.
void RestoreHeader(CSummaryInfo header, lm::BookId id, const QString& name);

/// Puts what another book says in the place of what stands in this one, which may be open. Throws a std::exception when
/// that can't be done; the book then stays as it was.
void ReplaceText(const QString& database, const QString& other);

/// The reader's own texts lead to each other, and to themselves, by the numbers of the books: from the old ones to the
/// new. Throws a std::exception when the book can't be changed.
void RenumberLinks(const QString& database, const std::map<std::int32_t, std::int32_t>& numbers);

/// The database of one user book. Any thread may call.
///
/// What can't be read is answered with nothing. A change is made as a whole or not at all, and then answered with false
/// or 0; once it is made, it outlives a killed program and a power cut. Trouble with the file is told by failed().
class CLMUserBookManager : public lm::DatabaseOwner
{
public:
    using Items = std::vector<CLMBookStructure::Child>;

    /// Opens the book that has the file in its folder. Throws a std::exception that says why it can't.
    explicit CLMUserBookManager(const QString& path);

    CSummaryInfo GetSummaryInfo() const;
    /// False when that was deleted, be it that another one is in its place.
    bool HasFile() const;
    /// The book that lies there now is this one: its folder was renamed or moved.
    void FollowFile(const QString& path);
    const std::string& GetNumbering() const { return m_numbering; }
    /// What the user has to know of a book that was damaged; else empty.
    QString GetDamage() const { return m_damage; }

    /// Makes one change of several, unless `work` answers with false. Who wants to tell of trouble himself takes it.
    bool Change(const std::function<bool()>& work, QString* problem = nullptr);

    /// The HTML of a section; nothing when there is no such section, or it can't be read.
    std::optional<std::string> GetSectionData(std::int32_t section) const;
    /// Stores the HTML of a section, and its words for searches.
    bool SetSectionData(std::int32_t section, const std::string& html);

    /// Whether there is such a topic, subtopic or section.
    bool HasItem(std::int32_t key) const;
    QString GetCaption(std::int32_t key) const;
    bool SetCaption(std::int32_t key, const QString& caption);

    Items GetTopics() const;
    Items GetSubtopics(std::int32_t topic) const;
    /// The sections right below an item, or all sections of the book.
    Items GetParentLinks(std::optional<std::int32_t> parent = {}) const;
    /// Another number whenever items have been added, renamed, moved or deleted, also by somebody else; 0 while that
    /// can't be read at once.
    std::size_t GetItemsMark() const;
    /// Grows whenever somebody else has written anything in the book; 0 while that can't be read at once.
    std::size_t CountOthersChanges() const;
    std::int32_t GetParent(std::int32_t section) const;
    /// The highest key of a section, 0 when there is none.
    std::int32_t GetLastSection() const;

    std::int32_t AddSubtopic(std::int32_t topic, const QString& caption);
    /// A new one, or one that was deleted and gets its key again.
    std::int32_t InsertSection(std::int32_t parent, const QString& caption, std::int32_t key = 0);
    bool SetSectionParent(std::int32_t section, std::int32_t parent);
    bool SetSubtopicParent(std::int32_t subtopic, std::int32_t topic);
    /// Deletes a section, or a subtopic with its sections, and all that is known about them. Given how many sections
    /// the reader knows of, it deletes nothing when there are others.
    bool DeleteItem(std::int32_t key, std::optional<std::size_t> known = {});
    /// Whether this program has deleted the section, and not somebody else.
    bool HasDeleted(std::int32_t section) const;

    // Each item is about one word, verse or day at most, and a word has one item. A key of 0: no item.
    bool AddWordSync(std::int32_t key, const QString& word);
    bool DeleteWordSync(std::int32_t key);
    std::int32_t FindWordSyncKey(const QString& word) const;
    QString GetWordSyncWord(std::int32_t key) const;

    bool AddVerseSync(std::int32_t key, const BCV& verse);
    std::int32_t FindVerseSyncKey(const BCV& verse) const;
    BCV GetVerseSync(std::int32_t key) const;
    /// The verses of a chapter that sections are about.
    std::vector<BCV> GetSectionVerses(std::int32_t chapter) const;

    std::int32_t FindDateSyncKey(QDate date) const;
    /// The day in this year; invalid when there is none.
    QDate GetDateSync(std::int32_t key) const;

    /// Where the book has the word, in any letter case and with any accents. It may be a pattern.
    PositionTable FindWord(const QString& word) const;

private:
    void Rescue(const QString& file);
    void Open();
    bool Reconnect() const;
    void FollowOthers() const;
    template <class Work>
    auto Read(Work work) const;
    template <class Work>
    std::size_t ReadAtOnce(Work work) const;
    template <class... Values>
    std::int32_t ReadKey(std::string_view sql, const Values&... values) const;
    template <class... Values>
    Items ReadItems(std::string_view sql, const Values&... values) const;
    template <class... Values>
    bool ChangeRows(std::string_view sql, const Values&... values);
    /// The highest key that a section or subtopic has ever had. Notes, bookmarks and links of a deleted one never lead
    /// to another.
    std::int32_t GetHighestKey(ItemKind kind) const;
    std::int32_t Insert(ItemKind kind, const std::function<bool()>& insertRow);
    int AddWord(const QString& word);
    void IndexWords(std::int32_t section, const QString& html);
    void IndexAllWords();

    CSummaryInfo m_header;
    const std::string m_numbering;
    QString m_damage;
    mutable std::recursive_mutex m_mutex;
    std::unique_ptr<QTemporaryDir> m_copy; ///< of a book that can only be read
    mutable sqlite3x::sqlite3_connection m_database;
    mutable BookHistory m_history{m_database};
    bool m_isChanging = false;
    std::set<std::int32_t> m_deleted;
    /// The ids of the index's words by lm::wordKey(). Filled by the first search, emptied by a new word, and filled
    /// anew when another program has written in the book.
    mutable QMultiHash<QString, int> m_words;
    mutable int m_wordsVersion = 0;
    mutable std::size_t m_itemsMark = 0;
    mutable int m_itemsVersion = 0;
    mutable std::size_t m_othersChanges = 0;
    mutable int m_othersVersion = 0;
};

} // namespace LMUserBook
