#pragma once

#include "base/DatabaseCopy.h"
#include "base/DatabaseOwner.h"
#include "locations/BookLookup.h"
#include "locations/LibraryLocation.h"

#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

/// The list of every book that the user can open, and of the folders that they are sorted into: "lib.db3".
namespace LMLibrary
{

/// A row of the catalogue.
struct _sBook {
    std::uint32_t PKID = 0; ///< 0 in a record that has not been added
    lm::BookId BOOKID;
    std::int32_t EDITIONID = 0;
    QString TITLE;
    QString LOCATION; ///< path of the book's file, or the address of a link
    QString TRANSLATION;
    std::uint32_t PARENTID = 0; ///< the folder's PKID
    std::int32_t CATEGORY = 0;  ///< an _EBookCategory
};

struct _sFolder {
    std::uint32_t PKID = 0;
    QString TITLE;
    std::uint32_t PARENTID = 0; ///< 0 at the top level
};

using BookPtr = std::shared_ptr<_sBook>;
using FolderPtr = std::shared_ptr<_sFolder>;

struct FolderContent {
    std::vector<_sFolder> folders;
    std::vector<_sBook> books;
};

/// Look-ups answer with a null pointer where there is nothing, changes with false or 0 where they were not made. When
/// the reason is trouble with the file, the user is told by failed(). May be called from any thread.
class CLibrary : public lm::DatabaseOwner
{
    Q_OBJECT

public:
    enum class State {
        closed,
        created, ///< it is new: the books on the disk are still to be entered, see SetFilled()
        opened,
        readOnly,     ///< can be read; no change will be kept
        locked,       ///< another program holds it
        newerVersion, ///< written by a newer version of this program
        notACatalogue,
        diskFull,
        unavailable, ///< no such folder, no right to read it, …
    };

    State Open(const QString& path);
    /// Makes a new catalogue of what can be read in one that is damaged; the next Open() finds it `created`. Answers
    /// with the name that the damaged one is kept under; empty when that can't be done.
    static QString Rescue(const QString& path);
    State state() const { return m_state; }
    /// It only stands for one that isn't there now. Until it is opened anew, whoever would change it is told why not.
    void RefuseChanges(const QString& why) { m_refusal = why; }
    const QString& GetRefusal() const { return m_refusal; }
    /// What keeps the library from being used as it should and what to do about it, for the user; empty when all is
    /// well.
    QString GetProblem() const;
    bool isOpen() const { return m_connection.is_open(); }
    void Close();
    QString GetDatabaseFileName() const { return m_fileName; }
    /// The books on the disk have been entered. Until then each start finds the catalogue `created`, so that a program
    /// that was killed on the way begins again.
    bool SetFilled();

    /// 0 when the parent has a folder of this title already.
    std::uint32_t AddFolder(const QString& title, std::uint32_t parent);
    /// Only an empty folder can be deleted.
    bool DeleteFolder(std::uint32_t folder);
    /// False when another folder, anywhere, has this title.
    bool RenameFolder(std::uint32_t folder, const QString& title);
    /// Like MoveBook() false when the parent is gone, or lies below the folder: another program may have moved it.
    bool MoveFolder(std::uint32_t folder, std::uint32_t parent);
    bool HasSubfolders(std::uint32_t folder);
    bool HasChildren(std::uint32_t folder);
    /// Never null; a record with PKID 0 when there is no such folder.
    FolderPtr GetFolderInfo(std::uint32_t folder);
    FolderPtr FindFolder(const QString& title);
    FolderPtr FindFolder(const QString& title, std::uint32_t parent);
    FolderPtr GetFolderParent(const FolderPtr& folder);
    std::optional<FolderContent> GetChildren(std::uint32_t folder);
    /// The folder of a category: the one at the top, else the first of that title anywhere; null when there is none.
    FolderPtr FindCategoryFolder(_EBookCategory category);
    /// The same, made anew when it is missing.
    std::uint32_t CategoryFolder(_EBookCategory category);
    std::uint32_t CategoryFolder(const QString& title);

    /// The row with the record's BOOKID stays as it is when there is one; the answer is its PKID.
    std::uint32_t AddBook(const _sBook& book);
    /// The folder into which the book comes when it is added one day.
    void SetFolderOfMissing(lm::BookId book, std::uint32_t folder);
    bool UpdateBook(const _sBook& book);
    /// The book's file lies elsewhere now. Where the catalogue can only be read, this holds until the program ends.
    bool FollowFile(std::uint32_t book, const QString& path);
    bool DeleteBook(std::uint32_t book);
    bool MoveBook(std::uint32_t book, std::uint32_t folder);
    /// Never null; a record with PKID 0 when there is no such book.
    BookPtr GetBookInfo(std::uint32_t book);
    /// The book of that number, else the newest edition of it that the library has: the highest byte of a printed
    /// book's number tells the edition. Links, notes and preferences outlive editions.
    BookPtr FindBook(std::int32_t bookId);
    /// Only the book of that very number.
    BookPtr FindEdition(std::int32_t bookId);
    /// What is known of a book that was removed, or of another edition of it: the reader's notes on it are still there.
    BookPtr FindRemovedBook(std::int32_t bookId);
    /// The same, of those that the reader doesn't want: he removed them though their files were there.
    BookPtr FindUnwantedBook(std::int32_t bookId);
    BookPtr FindBook(const QString& title, const FolderPtr& folder = nullptr);
    /// The title, with a number behind it when a book has it already.
    QString FreeTitle(const QString& title);
    BookPtr FindBookByLocation(const QString& path);
    /// The text may hold "%" and "_" as wildcards; letter case doesn't matter.
    BookPtr FindBookByTrans(const QString& text);
    /// Commentaries also are books of no known kind that the reader has put among them.
    std::vector<BookPtr> FindBooksByCategory(_EBookCategory category);
    std::vector<BookPtr> GetBooks();
    std::vector<BookPtr> FindBooksOutside(const QString& folder);
    /// Where the books folder was when somebody noted it last; empty in a catalogue of former days.
    QString GetBooksFolder();
    bool SetBooksFolder(const QString& folder);
    /// Several people may share the library, and each has it at another path. From now on this one is the noted books
    /// folder for whoever asks, while the file stays as it is for all. Empty when books are where the file says.
    void SeeBooksIn(const QString& folder);
    /// What a Bible calls its books, as noted when somebody looked into that printing, or into any when none is named;
    /// empty when nobody did.
    std::vector<lm::BookLookup::BookName> GetBookNames(lm::BookId bible, const std::string& printing = {});
    /// Where they can't be noted, they are read again another time.
    void SetBookNames(lm::BookId bible, const std::string& printing,
                      const std::vector<lm::BookLookup::BookName>& names);
    /// Which chapters a Bible has, as noted when somebody counted them, in the form of lm::writeLastVerses(). They
    /// outlive the Bible: references in the reader's texts count like it.
    std::string GetLastVerses(const std::string& translation);
    void SetLastVerses(const std::string& translation, const std::string& lastVerses);
    /// An id that no book has, marked with the kind of book that the program makes. 0 when all are taken, or nobody can
    /// tell.
    lm::BookId CreateBookId(_EBookCategory category);

    /// Another program may use this catalogue, such as a colleague's: changed() tells also of what it has done since
    /// the last time.
    void LookForChanges();

signals:
    /// A book or folder was added, changed or removed.
    void changed();

private:
    State connect(const QString& path);
    void setVersion(int version);
    QString asNoted(const QString& path) const;
    void makeRootFolders();
    /// Whether work that failed can go on: its disk was away for a moment.
    bool reconnect(const std::exception& failure);

    // They run an operation under the lock. When it throws they tell the user, and answer with nothing.
    template <typename Operation, typename Result = std::invoke_result_t<Operation>>
    Result read(Operation&& operation);
    template <typename Operation, typename Result = std::invoke_result_t<Operation>>
    Result change(Operation&& operation);

    // These throw: what a change builds on must not be taken for missing.
    template <typename... Values>
    bool execute(std::string_view sql, const Values&... values);
    template <typename... Values>
    std::vector<BookPtr> books(std::string_view condition, const Values&... values);
    template <typename... Values>
    BookPtr book(std::string_view condition, const Values&... values);
    BookPtr removedBook(std::int32_t bookId, std::string_view condition);
    template <typename... Values>
    std::vector<_sFolder> folders(std::string_view condition, const Values&... values);
    template <typename... Values>
    FolderPtr folder(std::string_view condition, const Values&... values);
    bool hasChildren(std::uint32_t folder);
    std::uint32_t newFolder(const QString& title, std::uint32_t parent);

    mutable std::recursive_mutex m_mutex;
    std::unique_ptr<QTemporaryDir> m_copy; ///< of a catalogue that can only be read
    sqlite3x::sqlite3_connection m_connection;
    QString m_fileName;
    State m_state = State::closed;
    QString m_refusal;
    QString m_notedFolder; ///< stands in the file for m_booksFolder
    QString m_booksFolder;
    int m_othersVersion = 0; ///< changes when another program writes
};

} // namespace LMLibrary
