/*
 * Keeps the catalogue of books, and the tree of folders they are shown in, in one SQLite file.
 * Open() connects, creates or completes the tables and sees to the root folders; the other calls
 * need an open catalogue. Lookups run inside read() and changes, with few exceptions, inside
 * change(): both hold the mutex, reconnect once when the connection is dead, and turn an exception
 * into a message and an empty result. They call each other while holding it, so the same thread
 * must be able to lock it again. Paths are translated between the folder noted in the file and the
 * one where the books are seen now.
 */
#include "library/Library.h"

#include "base/DatabasePlace.h"
#include "base/DatabaseRescue.h"
#include "base/SharedFolder.h"
#include "library/Editions.h"

#include <QFileInfo>
#include <QRandomGenerator>

#include <sqlite3.h>

#include <utility>

using namespace sqlite3x;

namespace LMLibrary
{

namespace
{

// Stored as SQLite's user_version. connect() refuses a file with a higher number.
constexpr int schemaVersion = 1;
// Of a catalogue that the books on the disk haven't all been entered in.
constexpr int unfilled = -1;
// In milliseconds: how long SQLite waits for another program's lock before it reports that the
// file is busy.
constexpr int patience = 2000;

// readBook() and folders() take the columns of SELECT * by position, so their order here must
// stay. The trigger keeps a folder from being deleted while folders or books lie in it, whichever
// program tries.
constexpr const char* createLibrary = R"sql(
CREATE TABLE LIBRARY (
    PKID INTEGER, BOOKID INTEGER, EDITIONID INTEGER, TITLE VARCHAR(255), LOCATION VARCHAR(255),
    TRANSLATION VARCHAR(10), PARENTID INTEGER, CATEGORY INTEGER, PRIMARY KEY( PKID ));
CREATE TABLE FOLDER ( PKID INTEGER, TITLE VARCHAR(255), PARENTID INTEGER, PRIMARY KEY( PKID ));
CREATE TRIGGER FOLDER_REMOVE_TRIGGER BEFORE DELETE ON FOLDER FOR EACH ROW BEGIN
    SELECT RAISE(ROLLBACK, 'Delete on table "FOLDER" violates constraint "FOLDER_REMOVE_TRIGGER" - folder contains subfolders')
        WHERE EXISTS (SELECT 1 FROM FOLDER WHERE PARENTID = OLD.PKID);
    SELECT RAISE(ROLLBACK, 'Delete on table "FOLDER" violates constraint "FOLDER_REMOVE_TRIGGER" - folder contains books')
        WHERE EXISTS (SELECT 1 FROM LIBRARY WHERE PARENTID = OLD.PKID);
END;
)sql";

// Older catalogues lack them; they are added when one is opened.
constexpr const char* createAdditions = R"sql(
CREATE TABLE IF NOT EXISTS PLACE ( BOOKS VARCHAR(1024) );
CREATE TABLE IF NOT EXISTS BOOKNAME ( BOOKID INTEGER, PRINTING VARCHAR(40), BOOK INTEGER, NAME VARCHAR(255) );
CREATE TABLE IF NOT EXISTS COUNTING ( TRANSLATION VARCHAR(10) UNIQUE, LASTVERSES TEXT );
-- What is known of the books that the reader has removed, until they come back.
CREATE TABLE IF NOT EXISTS REMOVED (
    BOOKID INTEGER UNIQUE, EDITIONID INTEGER, TITLE VARCHAR(255), TRANSLATION VARCHAR(10), CATEGORY INTEGER );
-- Into which folders they come then, and those that an import missed.
CREATE TABLE IF NOT EXISTS REMOVEDFROM ( BOOKID INTEGER UNIQUE, FOLDER INTEGER );
-- Those whose files were there: he doesn't want them, and no import brings them.
CREATE TABLE IF NOT EXISTS UNWANTED ( BOOKID INTEGER UNIQUE );
CREATE INDEX IF NOT EXISTS BOOKNAME_BOOKID ON BOOKNAME ( BOOKID );
CREATE INDEX IF NOT EXISTS LIBRARY_BOOKID ON LIBRARY ( BOOKID );
CREATE INDEX IF NOT EXISTS LIBRARY_LOCATION ON LIBRARY ( LOCATION );
CREATE INDEX IF NOT EXISTS LIBRARY_PARENTID ON LIBRARY ( PARENTID );
CREATE INDEX IF NOT EXISTS FOLDER_PARENTID ON FOLDER ( PARENTID );
-- Older versions kept books there that had come back.
DELETE FROM REMOVED WHERE BOOKID IN (SELECT BOOKID FROM LIBRARY);
)sql";

// In this order, which gives them the keys 1 to 10 in a new catalogue.
constexpr _EBookCategory rootFolders[] = {
    ebcBibles,    ebcOtherBooks, ebcDictionaries, ebcDevotionals, ebcCommentaries,
    ebcUserBooks, ebcPdfBooks,   ebcRssFeeds,     ebcWebPages,    ebcParallelBooks,
};

// CreateBookId() shifts the tag into bits 16 to 23, so it has to fit into one byte: 255 gives
// numbers from 0xFF0000 on. The byte above is left to the edition. Categories without a tag of
// their own share 0.
int bookIdTag(_EBookCategory category)
{
    switch (category) {
    case ebcUserBooks:
        return 255;
    case ebcWebPages:
        return 254;
    case ebcPdfBooks:
        return 252;
    case ebcRssFeeds:
        return 251;
    case ebcOnlineBooks:
        return 250;
    case ebcParallelBooks:
        return 249;
    default:
        return 0;
    }
}

/// Whoever wrote it, no window has to lay out a text without end.
QString readTitle(const sqlite3_cursor& row, int column)
{
    constexpr int longest = 1'000;
    // Only the copy in memory is cut; the row keeps its full title.
    return row.get_qstring(column).left(longest);
}

// Expects the columns in the order of the table LIBRARY. removedBook() selects from another table
// and fills the gaps with constants to fit. Keys are read with 64 bits, so that those above
// 0x7FFFFFFF fit into the unsigned fields.
_sBook readBook(const sqlite3_cursor& row)
{
    _sBook book;
    book.PKID = static_cast<std::uint32_t>(row.get_int64(0));
    book.BOOKID = lm::BookId(row.get_int(1));
    book.EDITIONID = row.get_int(2);
    book.TITLE = readTitle(row, 3);
    book.LOCATION = row.get_qstring(4);
    book.TRANSLATION = row.get_qstring(5);
    book.PARENTID = static_cast<std::uint32_t>(row.get_int64(6));
    book.CATEGORY = row.get_int(7);
    return book;
}

// With "/a/books" as the old folder and "/b" as the new one, "/a/books/x.lm" becomes "/b/x.lm".
// The slash in the comparison keeps "/a/books2/x.lm" as it is. When either folder is empty, the
// path comes back unchanged.
QString replaceFolder(const QString& path, const QString& from, const QString& to)
{
    return from.isEmpty() || to.isEmpty() || !path.startsWith(from + u'/') ? path : to + path.mid(from.size());
}

// Turns the reason of a failed opening into the state for which GetProblem() has a text.
CLibrary::State stateAfter(const database_error& error)
{
    switch (error.reason()) {
    case database_error::Reason::busy:
        return CLibrary::State::locked;
    case database_error::Reason::damaged:
        return CLibrary::State::notACatalogue;
    case database_error::Reason::diskFull:
        return CLibrary::State::diskFull;
    default:
        return CLibrary::State::unavailable;
    }
}

} // namespace

// --- one operation

bool CLibrary::reconnect(const std::exception& failure)
try {
    // True tells the caller that there is a new connection and that its operation may be tried
    // again. Other failures, such as a broken constraint, would only come again, so they give
    // false.
    if (!lm::isConnectionDead(m_connection, failure))
        return false;
    // The name belongs to the connection and has to be copied before that is closed.
    const QString path = QString::fromUtf8(sqlite3_db_filename(m_connection.handle(), "main"));
    m_connection.close();
    // The file must exist: creating it here would put an empty catalogue in the place of one whose
    // disk is away.
    m_connection.open(path, sqlite3_connection::Access::existing);
    m_connection.set_busy_timeout(patience);
    lm::keepInOneFile(m_connection);
    // The number is comparable within one connection only. With 0, the next LookForChanges() finds
    // a difference and announces it.
    m_othersVersion = 0; // somebody may have written there meanwhile
    return true;
} catch (const database_error&) {
    return false;
}

template <typename Operation, typename Result>
Result CLibrary::read(Operation&& operation)
{
    const std::lock_guard lock(m_mutex);
    // Two rounds at most: the second follows a successful reconnect, and whatever fails then is
    // reported.
    for (bool isAgain = false;; isAgain = true) {
        try {
            // Thrown into the handler below, so that a lost disk takes the same way through
            // reconnect() as an error of SQLite.
            if (m_connection.is_cut_off())
                throw std::runtime_error("its disk was away");
            return operation();
        } catch (const std::exception& error) {
            if (!isAgain && reconnect(error))
                continue;
            tellOnce(lm::explain(error, m_fileName));
            // The caller can't tell this empty result from "nothing found". Code that must not
            // confuse them works with the functions that throw, or returns an optional as
            // GetChildren() does.
            return {};
        }
    }
}

template <typename Operation, typename Result>
Result CLibrary::change(Operation&& operation)
{
    const std::lock_guard lock(m_mutex);
    // While a refusal is set, nothing is tried. Open() clears it.
    if (!m_refusal.isEmpty()) {
        emit failed(m_refusal);
        return {};
    }
    for (bool isAgain = false;; isAgain = true) {
        // A second catalogue object tries the file first, so that this one keeps its readable
        // connection if the file still can't be opened for writing. Open() gets a copy of the name
        // because it takes a reference and Close() empties m_fileName, which would empty the path
        // as well.
        try {
            // Whoever was told that it can't be written may have seen to that.
            if (m_state == State::readOnly && lm::canWriteDatabase(m_fileName) &&
                CLibrary().Open(m_fileName) == State::opened)
                Open(QString(m_fileName));
            // Repeated in the second round too. What it throws is handled like a failure of the
            // operation itself.
            lm::requireFileInPlace(m_connection);
            return operation();
        } catch (const std::exception& error) {
            // The operation then runs again from its beginning, so it must leave nothing half done
            // when it throws. Those with several dependent statements use a transaction for that.
            if (!isAgain && reconnect(error))
                continue;
            emit failed(lm::explain(error, m_fileName));
            return {};
        }
    }
}

template <typename... Values>
bool CLibrary::execute(std::string_view sql, const Values&... values)
{
    // The result is true even when no row matched. Callers that need to know, such as MoveBook(),
    // look at the row afterwards.
    sqlite3_statement(m_connection, sql).bind_all(values...).execute();
    emit changed();
    return true;
}

template <typename... Values>
std::vector<BookPtr> CLibrary::books(std::string_view condition, const Values&... values)
{
    // The condition becomes part of the SQL, so it has to be fixed text. Whatever comes from
    // outside is bound as a value.
    sqlite3_statement statement(m_connection, "SELECT * FROM LIBRARY " + std::string(condition));
    std::vector<BookPtr> found;
    for (sqlite3_cursor rows = statement.bind_all(values...).execute_reader(); rows.read();)
        found.push_back(std::make_shared<_sBook>(readBook(rows)));
    // From here on the paths are those under which the files can be opened now. Whoever writes
    // such a book back has to send its path through asNoted().
    for (const BookPtr& book : found)
        book->LOCATION = replaceFolder(book->LOCATION, m_notedFolder, m_booksFolder);
    return found;
}

template <typename... Values>
BookPtr CLibrary::book(std::string_view condition, const Values&... values)
{
    // The limit is put at the end, so the condition may have an ORDER BY, which then decides which
    // row is found.
    const std::vector<BookPtr> found = books(std::string(condition) + " LIMIT 1", values...);
    return found.empty() ? nullptr : found.front();
}

template <typename... Values>
std::vector<_sFolder> CLibrary::folders(std::string_view condition, const Values&... values)
{
    sqlite3_statement statement(m_connection, "SELECT * FROM FOLDER " + std::string(condition));
    std::vector<_sFolder> found;
    for (sqlite3_cursor rows = statement.bind_all(values...).execute_reader(); rows.read();)
        found.push_back({static_cast<std::uint32_t>(rows.get_int64(0)), readTitle(rows, 1),
                         static_cast<std::uint32_t>(rows.get_int64(2))});
    // Unlike books(), this gives plain values, and the titles are cut in the same way.
    return found;
}

template <typename... Values>
FolderPtr CLibrary::folder(std::string_view condition, const Values&... values)
{
    const std::vector<_sFolder> found = folders(std::string(condition) + " LIMIT 1", values...);
    return found.empty() ? nullptr : std::make_shared<_sFolder>(found.front());
}

// The way back from books(). Rows hold paths below the noted folder, so a path has to pass through
// here before it is stored or compared with LOCATION.
QString CLibrary::asNoted(const QString& path) const
{
    return replaceFolder(path, m_booksFolder, m_notedFolder);
}

// --- opening

CLibrary::State CLibrary::Open(const QString& path)
{
    const std::lock_guard lock(m_mutex);
    // Lets go of an earlier file first, so one object can be opened again and again.
    Close();
    m_fileName = path;
    m_refusal.clear();
    m_state = connect(path);
    // The connection is closed, but the file name and the state stay, because GetProblem() puts
    // both into its text.
    if (m_state != State::created && m_state != State::opened && m_state != State::readOnly) {
        m_connection.close();
        return m_state;
    }
    // This writes, which a read-only catalogue can't take. Its folders are used as they are.
    if (m_state != State::readOnly)
        makeRootFolders();
    // The number changes when another connection writes the file, not by our own writes. This is
    // what LookForChanges() compares with.
    m_othersVersion = read([this] { return m_connection.execute_int("PRAGMA data_version"); });
    return m_state;
}

void CLibrary::LookForChanges()
{
    const std::lock_guard lock(m_mutex);
    try {
        if (!isOpen())
            return;
        if (m_connection.is_cut_off())
            throw std::runtime_error("its disk was away");
        const int version = m_connection.execute_int("PRAGMA data_version");
        // Stores the new number and compares the old one with it in one step, so each change from
        // outside is announced once.
        if (std::exchange(m_othersVersion, version) == version)
            return;
        // Another program may have noted another books folder. Without this, paths would be
        // translated from the old one.
        if (!m_booksFolder.isEmpty())
            m_notedFolder = GetBooksFolder();
        emit changed();
    } catch (const std::exception& error) { // it is being written, or a disk is away: whoever needs it is told
        // The new connection may see other content than the lost one did, so this counts as a
        // change.
        if (reconnect(error))
            emit changed();
    }
}

CLibrary::State CLibrary::connect(const QString& path)
{
    try {
        // Asked before the opening, which may create the file: afterwards a new file and an
        // emptied one would look the same.
        const bool isEmptied = lm::isEmptied(path);
        // What it returns is kept, since FollowFile() looks there for a file that it may write.
        m_copy = lm::openWhereItLies(m_connection, path, sqlite3_connection::Access::create);
        m_connection.set_busy_timeout(patience);
        // Both questions are asked twice: here without a lock, and again inside the transaction,
        // when the answers can't change any more.
        const auto readVersion = [this] { return m_connection.execute_int("PRAGMA user_version"); };
        const auto hasNothing = [this] { return m_connection.execute_int("SELECT count(*) FROM sqlite_master") == 0; };
        // Comes before the check of the tables, which a newer version may have arranged otherwise:
        // such a file would be called damaged.
        if (readVersion() > schemaVersion)
            return State::newerVersion;
        // Books on damaged pages would be missing without a word.
        const auto isWhole = [this] {
            // Both tables have to be there, hence the 2. The check stops at the first problem and
            // gives "ok" when there is none.
            return m_connection.execute_int("SELECT count(*) FROM sqlite_master "
                                            "WHERE type = 'table' AND name IN ('LIBRARY', 'FOLDER')") == 2 &&
                   m_connection.execute_string("PRAGMA quick_check(1)") == "ok";
        };
        // A file without any tables passes as a new catalogue, unless it was found emptied.
        if (isEmptied || (!hasNothing() && !isWhole()))
            return State::notACatalogue;
        // Stands after the checks, which only read, and before the first statement that writes.
        if (sqlite3_db_readonly(m_connection.handle(), "main"))
            return State::readOnly;

        lm::keepInOneFile(m_connection);
        sqlite3_txn transaction(m_connection);
        // Only now no other program can be making it.
        const bool isNew = hasNothing();
        const int version = readVersion();
        if (isNew) {
            lm::shareLikeFolder(path);
            m_connection.run_script(createLibrary);
        }
        // Runs at each opening, also for a new catalogue. Its statements do nothing where the
        // tables and indexes exist already.
        m_connection.run_script(createAdditions);
        // A new file gets -1 and is "created"; one that still has -1 is "created" again, since its
        // filling was cut short. One with 0 is raised to 1 and "opened", and one with 1 is opened
        // without a write to the version.
        const bool filled = !isNew && version != unfilled;
        if (!filled || version != schemaVersion) // else each start would write
            setVersion(filled ? schemaVersion : unfilled);
        // SQLite doesn't let synchronous be changed inside a transaction, so the commit comes
        // first.
        transaction.commit();
        if (!filled) // and thousands of books come now; after a power cut all of this begins anew
            m_connection.execute("PRAGMA synchronous = OFF");
        return filled ? State::opened : State::created;
    } catch (const database_error& error) {
        return stateAfter(error);
    }
}

// Carries what can still be read into a fresh catalogue and repairs the references there. If a
// book or folder names a parent 57 that is lost, a folder with the key 57 and the title "Folder
// 57" is made at the top, so the rows below it need no change. When the rescue fails, the result
// is empty.
QString CLibrary::Rescue(const QString& path)
{
    const auto make = [&](const QString& fresh) {
        // The temporary object closes the file again at the end of this statement, before the rows
        // are carried over.
        CLibrary().Open(fresh); // with its folders, which have the same keys in every catalogue
        sqlite3_connection database(fresh, sqlite3_connection::Access::existing);
        lm::carryOver(path, database);
        // What was read only half leads nowhere. The scan that follows finds the book again.
        database.execute("DELETE FROM LIBRARY WHERE instr(LOCATION, char(0))");
        // What lay in a folder that is lost is still to be found.
        database.execute("INSERT INTO FOLDER SELECT DISTINCT PARENTID, 'Folder ' || PARENTID, 0 FROM "
                         "(SELECT PARENTID FROM LIBRARY UNION SELECT PARENTID FROM FOLDER) "
                         "WHERE PARENTID <> 0 AND PARENTID NOT IN (SELECT PKID FROM FOLDER)");
    };
    try {
        return lm::rescueDatabase(path, make);
    } catch (const std::exception& error) {
        qWarning("%s: %s", qPrintable(path), error.what());
        return {};
    }
}

// Gives an empty text for the states in which there is nothing to explain. There is no default
// case, so a state that is added needs its own case here.
QString CLibrary::GetProblem() const
{
    const char* problem = nullptr;
    switch (m_state) {
    case State::closed:
    case State::created:
    case State::opened:
        return {};
    case State::readOnly:
        problem = "The library can be read, but not changed: its file %1 is read-only.";
        break;
    case State::locked:
        return lm::explainLocked(m_fileName);
    case State::newerVersion:
        problem = "The library was made by a newer version of this program, which has to be used to open it.\n\n%1";
        break;
    case State::notACatalogue:
        problem =
            "The library is damaged. Move its file %1 to another place and start again: the program then looks for "
            "your books anew.";
        break;
    case State::diskFull:
        problem = "The disk is full, so there is no place for the library. Make room on it and start again.\n\n%1";
        break;
    case State::unavailable:
        problem = "The library can't be opened. Make sure that you may read and write the file %1 and its folder.";
        break;
    }
    return QString::fromUtf8(problem).arg(m_fileName);
}

void CLibrary::setVersion(int version)
{
    m_connection.execute("PRAGMA user_version = " + std::to_string(version));
}

// Ends the filling that connect() began. Until this version stands in the file, each opening that
// can write reports State::created again.
bool CLibrary::SetFilled()
{
    return change([&] {
        lm::keepInOneFile(m_connection);
        setVersion(schemaVersion);
        m_state = State::opened;
        return true;
    });
}

// The books folders are kept, so that after the reopening in change() paths are translated as
// before.
void CLibrary::Close()
{
    const std::lock_guard lock(m_mutex);
    m_fileName.clear();
    m_connection.close();
    m_state = State::closed;
}

void CLibrary::makeRootFolders()
{
    // At each opening this finds the folders that exist and makes those that are missing. In a new
    // catalogue the order of the list decides their keys.
    for (const _EBookCategory category : rootFolders)
        CategoryFolder(category);
    // Repairs took over such rows, and a search would take them for the notes.
    constexpr std::string_view isNoBook = "WHERE BOOKID IS NULL";
    // Looked for first, so that a start with nothing to clear neither writes nor announces a
    // change.
    if (read([&] { return book(isNoBook) != nullptr; }))
        change([&] { return execute("DELETE FROM LIBRARY " + std::string(isNoBook)); });
    // Books in a folder that is gone, or lies in itself, would show nowhere. No book is put beside the root folders.
    const std::vector<BookPtr> lost = read([&] {
        // SHOWN starts with 0, the top, and takes in the folders below it, level by level. Two
        // folders that lie in each other are not reached from there, so their books count as lost.
        // UNION drops what it has already, which ends the recursion.
        return books("WHERE PARENTID = 0 OR PARENTID NOT IN (WITH RECURSIVE SHOWN(ID) AS (SELECT 0 UNION "
                     "SELECT PKID FROM FOLDER JOIN SHOWN ON PARENTID = ID) SELECT ID FROM SHOWN)");
    });
    // The list is complete before the first book is moved, so the moves don't disturb the search.
    for (const BookPtr& book : lost)
        MoveBook(book->PKID, CategoryFolder(static_cast<_EBookCategory>(book->CATEGORY)));
}

// --- folders

// Another program may be entering the same: who adds something sees to it in one statement that it is new.

std::uint32_t CLibrary::newFolder(const QString& title, std::uint32_t parent)
{
    // If another program has entered the same folder meanwhile, this inserts nothing.
    execute("INSERT INTO FOLDER ( TITLE, PARENTID ) SELECT ?1, ?2 "
            "WHERE NOT EXISTS (SELECT 1 FROM FOLDER WHERE TITLE = ?1 AND PARENTID = ?2);",
            title, parent);
    // Looked up by title and not by the last inserted key, because the row may be the other
    // program's.
    return folder("WHERE TITLE = ? AND PARENTID = ?", title, parent)->PKID;
}

std::uint32_t CLibrary::AddFolder(const QString& title, std::uint32_t parent)
{
    return change([&] {
        // The result is 0 when the parent has such a folder already, as it is after a failure.
        const bool isThere = folder("WHERE TITLE = ? AND PARENTID = ?", title, parent) != nullptr;
        return isThere ? 0u : newFolder(title, parent);
    });
}

bool CLibrary::DeleteFolder(std::uint32_t folder)
{
    // Uses the function that throws. HasChildren() would turn a failed lookup into "no children",
    // and the deletion would go ahead.
    return change([&] { return !hasChildren(folder) && execute("DELETE FROM FOLDER WHERE PKID = ?;", folder); });
}

bool CLibrary::RenameFolder(std::uint32_t folder, const QString& title)
{
    // Here a title may be used once in the whole tree, while AddFolder() looks only below one
    // parent. Giving a folder the title it has already succeeds without a write.
    return change([&] {
        const FolderPtr other = this->folder("WHERE TITLE = ?", title);
        return other ? other->PKID == folder : execute("UPDATE FOLDER SET TITLE = ? WHERE PKID = ?;", title, folder);
    });
}

/// The folder ?1 and what it lies in. The 0 of the top isn't among them when the folder, or one above it, is gone.
constexpr std::string_view withAbove = "WITH RECURSIVE ABOVE(ID) AS (SELECT ?1 UNION "
                                       "SELECT PARENTID FROM FOLDER JOIN ABOVE ON PKID = ID) ";

bool CLibrary::MoveFolder(std::uint32_t folder, std::uint32_t parent)
{
    // ABOVE holds the new parent and what that lies in. If A holds B and B holds C, moving A into
    // C gives C, B, A and 0: A is among them, so nothing is updated and no ring arises. A parent
    // that is gone never leads to 0, which stops the move too.
    return change([&] {
        execute(std::string(withAbove) + "UPDATE FOLDER SET PARENTID = ?1 "
                                         "WHERE PKID = ?2 AND 0 IN ABOVE AND PKID NOT IN ABOVE;",
                parent, folder);
        // True also when the folder lay there before. This lookup is needed since execute()
        // doesn't tell whether a row was changed.
        return this->folder("WHERE PKID = ? AND PARENTID = ?", folder, parent) != nullptr;
    });
}

bool CLibrary::HasSubfolders(std::uint32_t folder)
{
    return read([&] { return this->folder("WHERE PARENTID = ?", folder) != nullptr; });
}

bool CLibrary::HasChildren(std::uint32_t folder)
{
    return read([&] { return hasChildren(folder); });
}

// Neither locks nor catches: for use inside read() or change(), which handle what it throws.
bool CLibrary::hasChildren(std::uint32_t folder)
{
    return book("WHERE PARENTID = ?", folder) || this->folder("WHERE PARENTID = ?", folder);
}

// Never null: for an unknown key, or after a failure, the caller gets an empty folder.
FolderPtr CLibrary::GetFolderInfo(std::uint32_t folder)
{
    const FolderPtr found = read([&] { return this->folder("WHERE PKID = ?", folder); });
    return found ? found : std::make_shared<_sFolder>();
}

FolderPtr CLibrary::FindFolder(const QString& title)
{
    return read([&] { return folder("WHERE TITLE = ?", title); });
}

FolderPtr CLibrary::FindFolder(const QString& title, std::uint32_t parent)
{
    return read([&] { return folder("WHERE TITLE = ? AND PARENTID = ?", title, parent); });
}

// Null for a folder at the top, and also when the parent's row is missing.
FolderPtr CLibrary::GetFolderParent(const FolderPtr& folder)
{
    return folder->PARENTID == 0 ? nullptr : read([&] { return this->folder("WHERE PKID = ?", folder->PARENTID); });
}

// No value means that the lookup failed, while an empty folder gives a value with two empty lists.
std::optional<FolderContent> CLibrary::GetChildren(std::uint32_t folder)
{
    return read([&] {
        FolderContent content;
        // A damaged number would be taken for another's, and the folder for one that holds itself.
        content.folders = folders("WHERE PARENTID = ? AND PKID BETWEEN 1 AND 0xFFFFFFFF", folder);
        // books() made these objects for this call alone, so their content can be moved out.
        for (const BookPtr& book : books("WHERE PARENTID = ?", folder))
            content.books.push_back(std::move(*book));
        return std::optional(std::move(content));
    });
}

/// Some libraries have it below another folder only. The reader may rename one of them, which is known by its key: a
/// new catalogue gives them theirs in one order.
constexpr std::string_view isCategoryFolder =
    "WHERE TITLE = ?1 OR ?1 = 'Other Books' AND PKID = 2 AND 3 = (SELECT count(*) FROM FOLDER WHERE "
    "(PKID, TITLE) IN (VALUES (1, 'Bibles'), (3, 'Dictionaries'), (4, 'Devotionals'))) "
    "ORDER BY TITLE <> ?1, PARENTID <> 0, PKID";

FolderPtr CLibrary::FindCategoryFolder(_EBookCategory category)
{
    // A folder with the exact title comes first, then one at the top before a deeper one, then the
    // lowest key. Folder 2 stands for "Other Books" under another title only while folders 1, 3
    // and 4 still have their first titles, which shows that the keys were given in the usual
    // order.
    return read([&] { return folder(isCategoryFolder, CLMLibraryLocation::CategoryName(category)); });
}

std::uint32_t CLibrary::CategoryFolder(_EBookCategory category)
{
    return CategoryFolder(CLMLibraryLocation::CategoryName(category));
}

std::uint32_t CLibrary::CategoryFolder(const QString& title)
{
    // Search and creation are one operation: if the search fails, it throws, and no second folder
    // is made by mistake.
    return change([&] {
        const FolderPtr found = folder(isCategoryFolder, title);
        return found ? found->PKID : newFolder(title, 0);
    });
}

// --- books

std::uint32_t CLibrary::AddBook(const _sBook& book)
{
    return change([&] {
        // A book that is there already keeps its row as it is, with its title, folder and path,
        // and its key is returned.
        if (const BookPtr present = this->book("WHERE BOOKID = ?", book.BOOKID))
            return present->PKID;
        // The new row and the removal of the notes belong together. The former folder is taken
        // only if it still exists and the caller names a root folder: a book removed from folder
        // 12 returns there when it is added to root folder 1, but goes into 20 when that is a
        // subfolder the caller chose.
        sqlite3_txn transaction(m_connection);
        // One that was removed comes back into its own folder.
        sqlite3_statement(
            m_connection,
            "INSERT INTO LIBRARY ( BOOKID, EDITIONID, TITLE, LOCATION, TRANSLATION, PARENTID, CATEGORY ) "
            "SELECT ?1,?2,?3,?4,?5,ifnull((SELECT PKID FROM REMOVEDFROM JOIN FOLDER ON PKID = REMOVEDFROM.FOLDER "
            "WHERE BOOKID = ?1 AND ?6 IN (SELECT PKID FROM FOLDER WHERE PARENTID = 0)),?6),?7 "
            "WHERE NOT EXISTS (SELECT 1 FROM LIBRARY WHERE BOOKID = ?1);")
            .bind_all(book.BOOKID, book.EDITIONID, book.TITLE, asNoted(book.LOCATION), book.TRANSLATION, book.PARENTID,
                      book.CATEGORY)
            .execute();
        // The book is back, so what was kept about its removal goes. A row left in UNWANTED would
        // still call it unwanted.
        for (const std::string table : {"REMOVED", "REMOVEDFROM", "UNWANTED"})
            sqlite3_statement(m_connection, "DELETE FROM " + table + " WHERE BOOKID = ?")
                .bind_all(book.BOOKID)
                .execute();
        transaction.commit();
        // Sent after the commit, so that whoever reads the catalogue in response finds the book.
        emit changed();
        // Asked by number, because the row may have been entered by another program.
        return this->book("WHERE BOOKID = ?", book.BOOKID)->PKID;
    });
}

void CLibrary::SetFolderOfMissing(lm::BookId book, std::uint32_t folder)
{
    // Notes the folder that AddBook() will look for. No change is announced, as the books and
    // folders shown stay the same.
    change([&] {
        sqlite3_statement(m_connection, "INSERT OR REPLACE INTO REMOVEDFROM VALUES ( ?, ? )")
            .bind_all(book, folder)
            .execute();
        return true;
    });
}

bool CLibrary::UpdateBook(const _sBook& book)
{
    // The key 0 belongs to no row; books found by FindRemovedBook() have it. For other keys, true
    // means that the statement ran, not that there was such a row.
    return book.PKID != 0 && change([&] {
               return execute("UPDATE LIBRARY SET BOOKID = ?, EDITIONID = ?, TITLE = ?, LOCATION = ?, "
                              "TRANSLATION = ?, PARENTID = ?, CATEGORY = ? WHERE PKID = ?;",
                              book.BOOKID, book.EDITIONID, book.TITLE, asNoted(book.LOCATION), book.TRANSLATION,
                              book.PARENTID, book.CATEGORY, book.PKID);
           });
}

bool CLibrary::FollowFile(std::uint32_t book, const QString& path)
{
    constexpr std::string_view follow = "UPDATE LIBRARY SET LOCATION = ? WHERE PKID = ?;";
    const std::lock_guard lock(m_mutex);
    // Without a copy this is a change like others, with its messages to the user.
    if (!m_copy)
        return change([&] { return execute(follow, asNoted(path), book); });
    try {
        // With a copy, the new path is written there through a connection of its own, and the
        // catalogue itself stays as it is. A failure is only logged.
        sqlite3_connection copy(m_copy->filePath(QFileInfo(m_fileName).fileName()),
                                sqlite3_connection::Access::existing);
        // The copy isn't the lasting catalogue, so there is no need to wait for the disk.
        copy.execute("PRAGMA synchronous = OFF");
        sqlite3_statement(copy, follow).bind_all(asNoted(path), book).execute();
        emit changed();
        return true;
    } catch (const database_error& error) {
        qWarning("%s: %s", qPrintable(m_fileName), error.what());
        return false;
    }
}

bool CLibrary::DeleteBook(std::uint32_t book)
{
    return change([&] {
        // Read before the row is deleted, since its number, folder and title are needed for the
        // notes below.
        const BookPtr removed = this->book("WHERE PKID = ?", book);
        sqlite3_txn transaction(m_connection);
        sqlite3_statement(m_connection, "DELETE FROM LIBRARY WHERE PKID = ?").bind_all(book).execute();
        // An unknown key leaves no notes, and the result is still true.
        if (removed) {
            sqlite3_statement(m_connection, "INSERT OR REPLACE INTO REMOVEDFROM VALUES ( ?, ? )")
                .bind_all(removed->BOOKID, removed->PARENTID)
                .execute();
            sqlite3_statement(m_connection, "INSERT OR REPLACE INTO REMOVED ( BOOKID, EDITIONID, TITLE, TRANSLATION, "
                                            "CATEGORY ) VALUES ( ?, ?, ?, ?, ? )")
                .bind_all(removed->BOOKID, removed->EDITIONID, removed->TITLE, removed->TRANSLATION, removed->CATEGORY)
                .execute();
            // books() has translated the path already, so this looks where the file is now. An
            // address with "://" counts as present, as no file can be looked for.
            if (removed->LOCATION.contains(u"://") || QFile::exists(removed->LOCATION))
                sqlite3_statement(m_connection, "INSERT OR REPLACE INTO UNWANTED VALUES ( ? )")
                    .bind_all(removed->BOOKID)
                    .execute();
        }
        transaction.commit();
        emit changed();
        return true;
    });
}

bool CLibrary::MoveBook(std::uint32_t book, std::uint32_t folder)
{
    return change([&] {
        // Moves the book only if the folder leads up to the top. A book holds nothing, so unlike
        // MoveFolder() there is no ring to prevent.
        execute(std::string(withAbove) + "UPDATE LIBRARY SET PARENTID = ?1 WHERE PKID = ?2 AND 0 IN ABOVE;", folder,
                book);
        return this->book("WHERE PKID = ? AND PARENTID = ?", book, folder) != nullptr;
    });
}

BookPtr CLibrary::GetBookInfo(std::uint32_t book)
{
    const BookPtr found = read([&] { return this->book("WHERE PKID = ?", book); });
    return found ? found : std::make_shared<_sBook>();
}

BookPtr CLibrary::FindBook(std::int32_t bookId)
{
    return read([&] {
        // The very edition asked for comes first, otherwise the newest one of the same book. With
        // 0x010001F0 and 0x020001F0 in the catalogue, 0x7F0001F0 finds the second. The order is by
        // the edition byte alone, and the mask with 0xFFFFFFFF makes it count as unsigned.
        const BookPtr found = book("WHERE BOOKID = ?", bookId);
        // From the 128th edition on they are negative.
        return found ? found
                     : book("WHERE BOOKID & ?1 = ?2 ORDER BY BOOKID & ~?1 & 0xFFFFFFFF DESC", lm::numberWithoutEdition,
                            bookId & lm::numberWithoutEdition);
    });
}

// Unlike FindBook(), this doesn't fall back on another edition.
BookPtr CLibrary::FindEdition(std::int32_t bookId)
{
    return read([&] { return book("WHERE BOOKID = ?", bookId); });
}

BookPtr CLibrary::FindRemovedBook(std::int32_t bookId)
{
    return removedBook(bookId, "true");
}

BookPtr CLibrary::FindUnwantedBook(std::int32_t bookId)
{
    return removedBook(bookId, "BOOKID IN (SELECT BOOKID FROM UNWANTED)");
}

BookPtr CLibrary::removedBook(std::int32_t bookId, std::string_view condition)
{
    if (m_state == State::readOnly) // it may lack the tables
        return {};
    return read([&]() -> BookPtr {
        // Any edition of the book matches, the one asked for first. The constants stand for key,
        // path and folder, which a removed book doesn't have, so the result can't be given to
        // UpdateBook().
        sqlite3_statement statement(m_connection,
                                    "SELECT 0, BOOKID, EDITIONID, TITLE, '', TRANSLATION, 0, CATEGORY FROM REMOVED "
                                    "WHERE BOOKID & ?1 = ?2 & ?1 AND " +
                                        std::string(condition) + " ORDER BY BOOKID = ?2 DESC");
        sqlite3_cursor row = statement.bind_all(lm::numberWithoutEdition, bookId).execute_reader();
        return row.read() ? std::make_shared<_sBook>(readBook(row)) : nullptr;
    });
}

BookPtr CLibrary::FindBook(const QString& title, const FolderPtr& folder)
{
    return read([&] {
        // Without a folder the whole catalogue is searched.
        return folder ? book("WHERE TITLE = ? AND PARENTID = ?", title, folder->PKID) : book("WHERE TITLE = ?", title);
    });
}

QString CLibrary::FreeTitle(const QString& title)
{
    QString free = title;
    // If "Psalms" and "Psalms (2)" are taken, the result is "Psalms (3)". A failed lookup finds
    // nothing and so ends the loop as well.
    for (int number = 2; FindBook(free); ++number)
        free = QStringLiteral("%1 (%2)").arg(title).arg(number);
    return free;
}

BookPtr CLibrary::FindBookByLocation(const QString& path)
{
    return read([&] { return book("WHERE LOCATION = ?", asNoted(path)); });
}

BookPtr CLibrary::FindBookByTrans(const QString& text)
{
    // Commentaries may have the abbreviation of their Bible.
    return read([&] {
        // LIKE ignores the case of ASCII letters. The comparison is 0 for Bibles, which puts them
        // first; among equals the lowest key wins.
        return book("WHERE TRANSLATION LIKE ? ORDER BY CATEGORY <> ?, PKID", text,
                    static_cast<std::int32_t>(ebcBibles));
    });
}

std::vector<BookPtr> CLibrary::FindBooksByCategory(_EBookCategory category)
{
    // Only commentaries are also looked for by folder. For other categories, or when that folder
    // is missing, the category of the book decides alone.
    const FolderPtr top = category == ebcCommentaries ? FindCategoryFolder(category) : nullptr;
    if (!top)
        return read([&] { return books("WHERE CATEGORY = ?", static_cast<std::int32_t>(category)); });
    // Also those whose makers don't say what they are, and that the reader has put there.
    return read([&] {
        // BELOW is the commentary folder with all that lies under it. The books marked as
        // commentaries come first, those found by their place after them.
        return books(
            "WHERE CATEGORY = ?1 OR CATEGORY = ?2 AND PARENTID IN ( WITH RECURSIVE BELOW( FOLDERID ) AS ( "
            "SELECT ?3 UNION SELECT PKID FROM FOLDER JOIN BELOW ON PARENTID = FOLDERID ) SELECT * FROM BELOW ) "
            "ORDER BY CATEGORY = ?2, PKID",
            static_cast<std::int32_t>(category), static_cast<std::int32_t>(ebcOtherBooks), top->PKID);
    });
}

std::vector<BookPtr> CLibrary::GetBooks()
{
    return read([&] { return books(""); });
}

std::vector<BookPtr> CLibrary::FindBooksOutside(const QString& folder)
{
    // The slash is added before the translation, because replaceFolder() needs it to recognise the
    // books folder itself. It also makes "/books2" count as outside of "/books". Comparing the
    // beginning with substr() avoids LIKE, for which "_" and "%" in a path are wildcards.
    return read([&] { return books("WHERE substr(LOCATION, 1, length(?1)) != ?1", asNoted(folder + u'/')); });
}

QString CLibrary::GetBooksFolder()
{
    // max() gives a row even for an empty table, and coalesce() turns its null into an empty text,
    // which switches the translation of paths off.
    return read([&] { return m_connection.execute_qstring("SELECT coalesce(max(BOOKS), '') FROM PLACE"); });
}

bool CLibrary::SetBooksFolder(const QString& folder)
{
    return change([&] {
        // Keeps other programs from seeing the moment in which no folder is noted.
        sqlite3_txn transaction(m_connection);
        m_connection.execute("DELETE FROM PLACE");
        sqlite3_statement(m_connection, "INSERT INTO PLACE ( BOOKS ) VALUES (?)").bind_all(folder).execute();
        transaction.commit();
        // Set after the commit, so a failure leaves the translation as it was. With both the same,
        // paths pass through unchanged.
        m_notedFolder = m_booksFolder = folder;
        return true;
    });
}

void CLibrary::SeeBooksIn(const QString& folder)
{
    // Only this object learns where the books are seen; the noted folder in the file stays. With
    // "D:/Books" noted and "E:/Books" given here, a row with "D:/Books/x.lm" is read as
    // "E:/Books/x.lm".
    const std::lock_guard lock(m_mutex);
    m_booksFolder = folder;
    m_notedFolder = GetBooksFolder();
}

std::vector<lm::BookLookup::BookName> CLibrary::GetBookNames(lm::BookId bible, const std::string& printing)
{
    if (m_state == State::readOnly) // it may lack the table
        return {};
    return read([&] {
        // An empty printing accepts the names of whichever printing is stored, another one only
        // its own.
        sqlite3_statement statement(m_connection,
                                    "SELECT BOOK, NAME FROM BOOKNAME WHERE BOOKID = ?1 AND ?2 IN ('', PRINTING)");
        std::vector<lm::BookLookup::BookName> names;
        for (sqlite3_cursor rows = statement.bind_all(bible, printing).execute_reader(); rows.read();)
            names.push_back({static_cast<std::uint32_t>(rows.get_int(0)), rows.get_qstring(1)});
        return names;
    });
}

void CLibrary::SetBookNames(lm::BookId bible, const std::string& printing,
                            const std::vector<lm::BookLookup::BookName>& names)
{
    // Goes past change(), so a failure is logged and the user isn't told.
    const std::lock_guard lock(m_mutex);
    try {
        sqlite3_txn transaction(m_connection);
        // Deletes the names of all printings, so a Bible has those of one printing at a time. The
        // transaction brings the old ones back if an insertion fails.
        sqlite3_statement(m_connection, "DELETE FROM BOOKNAME WHERE BOOKID = ?").bind_all(bible).execute();
        sqlite3_statement insert(m_connection,
                                 "INSERT INTO BOOKNAME ( BOOKID, PRINTING, BOOK, NAME ) VALUES (?,?,?,?)");
        for (const auto& [book, name] : names)
            insert.bind_all(bible, printing, book, name).execute();
        transaction.commit();
    } catch (const database_error& error) {
        qWarning("%s: %s", qPrintable(m_fileName), error.what());
    }
}

std::string CLibrary::GetLastVerses(const std::string& translation)
{
    if (m_state == State::readOnly) // it may lack the table
        return {};
    return read([&] {
        // SetLastVerses() stores the abbreviation in capitals, so "gnt" and "GNT" find the same
        // row.
        sqlite3_statement statement(m_connection, "SELECT LASTVERSES FROM COUNTING WHERE TRANSLATION = upper(?)");
        sqlite3_cursor row = statement.bind_all(translation).execute_reader();
        return row.read() ? row.get_string(0) : std::string();
    });
}

void CLibrary::SetLastVerses(const std::string& translation, const std::string& lastVerses)
{
    const std::lock_guard lock(m_mutex);
    try {
        // TRANSLATION is unique, so an earlier entry for it is replaced. A failure is only logged,
        // as in SetBookNames().
        sqlite3_statement(m_connection, "INSERT OR REPLACE INTO COUNTING VALUES ( upper(?), ? )")
            .bind_all(translation, lastVerses)
            .execute();
    } catch (const database_error& error) {
        qWarning("%s: %s", qPrintable(m_fileName), error.what());
    }
}

lm::BookId CLibrary::CreateBookId(_EBookCategory category)
{
    // The lower 15 bits are free to choose: user books, with the tag 255, get numbers from
    // 0xFF0000 to 0xFF7FFF.
    constexpr int numbers = 0x8000;
    const int tag = bookIdTag(category) << 16;
    // A random start makes it unlikely that two catalogues give different books the same number.
    const int start = QRandomGenerator::global()->bounded(numbers);
    return change([&] {
        // Tries each number once and goes on at 0 after the highest: from 0x7FFF the next is 0.
        for (int step = 0; step < numbers; ++step) {
            const lm::BookId id(tag | ((start + step) % numbers));
            if (id != 0 && !book("WHERE BOOKID = ?", id) && !FindRemovedBook(id)) // which may have left notes
                return id;
        }
        // Reached when all numbers are taken. The caller gets 0, as after a failure, which is why
        // 0 isn't given to a book above.
        return lm::BookId();
    });
}

} // namespace LMLibrary
