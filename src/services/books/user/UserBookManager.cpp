/*
 * Keeps the texts, the tree, the word index and the subjects of a user book in one SQLite
 * database, and reconnects, puts back or rescues its file when there is trouble. Queries go
 * through Read, which takes the mutex, tries a new connection once and otherwise answers with an
 * empty value. Writing goes through Change, which opens one transaction that nested calls join.
 * The constructor first deals with replaced and damaged files, then opens the database and makes
 * the index if it is missing. The number of an item tells its kind: sections lie below 0x10000000,
 * subtopics from there on, topics from 0x20000000 on. The functions before the manager create a
 * book, restore its header, or replace and renumber what is in it.
 */
#include "books/user/UserBookManager.h"

#include "base/DatabasePlace.h"
#include "base/DatabaseRescue.h"
#include "base/Resources.h"
#include "base/SafeFile.h"
#include "base/SharedFolder.h"
#include "books/user/StoredText.h"
#include "locations/InternalUrl.h"
#include "words/HtmlWords.h"
#include "words/Matching.h"

#include <QDir>
#include <QScopeGuard>

#include <sqlite3.h>

#include <deque>
#include <unordered_map>

using sqlite3x::database_error;
using sqlite3x::sqlite3_cursor;
using sqlite3x::sqlite3_statement;

namespace LMUserBook
{

namespace
{

// The numbers of the binary resources that hold the SQL scripts, so they have to agree with the
// resources. One script is for all books, the others depend on the organisation.
enum Script { verses = 403, tables = 406, words = 407, dates = 408 };

// In milliseconds: SQLite waits up to five seconds for a lock of another program before it reports
// that the file is busy. ReadAtOnce goes without it for a moment.
constexpr int patience = 5000;

// A book without organisation has no script of its own, and gets that for dates.
Script scriptFor(Organisation organisation)
{
    switch (organisation) {
    case Organisation::Words:
        return words;
    case Organisation::Verses:
        return verses;
    default:
        return dates;
    }
}

/// How the database calls the kind of a section's parent.
int parentType(std::int32_t parent)
{
    // These numbers stand in PARENTTYPE of existing files and are compared in queries and in
    // mendTree, so they can't be changed here alone. A link with 3 would be moved to the top by
    // mendTree.
    switch (KindOf(parent)) {
    case ItemKind::Topic:
        return 0;
    case ItemKind::Subtopic:
        return 1;
    case ItemKind::Root:
        return 2;
    default:
        return 3;
    }
}

/// Empty for what is no item with a caption.
std::string tableOf(std::int32_t key)
{
    // The name becomes part of the SQL, because a table can't be bound as a value. It comes from
    // these constants and not from the book.
    switch (KindOf(key)) {
    case ItemKind::Section:
        return "SECTIONS";
    case ItemKind::Subtopic:
        return "SUBTOPICS";
    case ItemKind::Topic:
        return "TOPICS";
    default:
        return {};
    }
}

// A book number, a chapter and a verse in one number.

int pack(const BCV& verse)
{
    // The verse has 15 bits, which keeps the sign bit clear, so the numbers sort by verse first.
    // Verse 16 of chapter 3 in book 43 gives 0x10032B. The masks cut off what doesn't fit, and the
    // numbering isn't stored at all.
    return static_cast<int>((verse.v & 0x7FFF) << 16 | (verse.c & 0xFF) << 8 | (verse.b & 0xFF));
}

BCV unpack(int verse, const std::string& numbering)
{
    // Unsigned, so that shifting a negative number from a damaged file brings in zeros. The number
    // 0, which ReadKey gives for a missing row, becomes a verse with book, chapter and verse 0.
    const auto bits = static_cast<std::uint32_t>(verse);
    return {bits & 0xFF, bits >> 8 & 0xFF, bits >> 16 & 0x7FFF, numbering};
}

QString problemOf(const database_error& error)
{
    // These are parts of sentences, since FileError gets the path beside them. What has no case of
    // its own, such as a missing table, is told as damage.
    switch (error.reason()) {
    case database_error::Reason::notOpened:
        return QStringLiteral("the file is missing or can't be read");
    case database_error::Reason::busy:
        return QStringLiteral("another program is using it");
    case database_error::Reason::diskFull:
        return QStringLiteral("the disk is full, and the book needs room beside its file");
    case database_error::Reason::notWritable:
        return QStringLiteral("its folder can't be written");
    default:
        return QStringLiteral("this is no user book, or it is damaged. If you have written in it, take it from a "
                              "backup");
    }
}

void makeTables(sqlite3x::sqlite3_connection& database, Organisation organisation)
{
    // Both scripts stand in one transaction, so a failure in the second leaves no tables of the
    // first behind.
    sqlite3x::sqlite3_txn transaction(database);
    database.run_script(LoadBinaryResource(tables));
    database.run_script(LoadBinaryResource(scriptFor(organisation)));
    transaction.commit();
}

/// Where the file's header keeps the highest key that a deleted item had.
std::string highestDeleted(ItemKind kind)
{
    // SQLite reserves both numbers in the file's header for the application, so no table is
    // needed. The text reads the value as it is, and sets it when " = " and a number follow.
    return kind == ItemKind::Section ? "pragma user_version" : "pragma application_id";
}

/// 0 where the file is damaged.
int readHighestDeleted(sqlite3x::sqlite3_connection& database, ItemKind kind)
{
    try {
        return database.execute_int(highestDeleted(kind));
    } catch (const database_error&) {
        return 0;
    }
}

/// Texts whose place in the tree is lost come to its top, places whose text is lost go. So do items whose damaged key
/// would be taken for that of another kind, or of the book itself.
constexpr char mendTree[] = R"sql(
delete from TOPICS where PKID / 0x10000000 <> 2;
delete from SUBTOPICS where PKID / 0x10000000 <> 1;
delete from SECTIONS where PKID not between 1 and 0x0FFFFFFF or coalesce(CAPTION, RAWDATA) is null;
update SUBTOPICS set TOPICID = (select coalesce(max(PKID), 0x20000000) + 1 from TOPICS)
    where TOPICID / 0x10000000 <> 2 and PKID > 0x10000000;
insert into TOPICS (PKID) select distinct TOPICID from SUBTOPICS
    where TOPICID <> 0 and TOPICID not in (select PKID from TOPICS);
update TOPICS set CAPTION = 'Topic ' || (PKID - 0x20000000) where coalesce(CAPTION, '') = '';
update SUBTOPICS set CAPTION = 'Topic ' || (PKID - 0x10000000) where coalesce(CAPTION, '') = '';
update SECTIONS set CAPTION = 'Item ' || PKID where coalesce(CAPTION, '') = '';
delete from SECTIONPARENTS where PKID not in (select PKID from SECTIONS);
update SECTIONPARENTS set PARENTID = 0, PARENTTYPE = 2
    where not coalesce(PARENTTYPE = 0 and PARENTID in (select PKID from TOPICS)
                       or PARENTTYPE = 1 and PARENTID in (select PKID from SUBTOPICS), false);
insert into SECTIONPARENTS select PKID, 0, 2 from SECTIONS where PKID not in (select PKID from SECTIONPARENTS);
)sql";

/// Nobody needs what was kept of a file when the book has gone on from there.
void forgetReplaced(const QString& file)
{
    const QString kept = lm::replacedFile(file);
    try {
        if (!QFile::exists(kept))
            return;
        sqlite3x::sqlite3_connection former(kept, sqlite3x::sqlite3_connection::Access::readOnly);
        // The kept file goes only if the present one is known to continue it. If it can't be read,
        // that is logged and it stays.
        if (GoesOnFrom(file, former))
            QFile::remove(kept);
    } catch (const database_error& error) {
        qWarning("%s: %s", qPrintable(kept), error.what());
    }
}

/// What the reader had in a file that another program replaced can be read again as a book of its own.
QString keepReplaced(const CSummaryInfo& header)
{
    forgetReplaced(header.GetDatabasePath());
    // The other book comes beside the folder of this one: "Psalms" leads to "Psalms-replaced", or
    // to another path if that is taken.
    const QString other = lm::unusedPath(header.GetFolder() + QStringLiteral("-replaced"));
    const QString told = lm::tellReplaced(header.GetDatabasePath(), other + QStringLiteral("/KD4.udf"));
    // Nothing was replaced, so there is no second folder that would need a header.
    if (told.isEmpty())
        return told;
    const QDir folder(header.GetFolder());
    // The header goes along, because it holds the name and the type of the book, which the
    // database alone doesn't tell.
    for (const QString& name : folder.entryList({QStringLiteral("*.dsc")}, QDir::Files))
        QFile::copy(folder.filePath(name), other + u'/' + name);
    return told + u' ' +
           CLMUserBookManager::tr("\"Re-scan library folder\" in the menu of \"Bibles\" brings it beside the other.");
}

} // namespace

void CreateUserBook(const CSummaryInfo& header, const std::vector<BiblicalBook>& biblicalBooks)
{
    const QString path = header.GetDatabasePath();
    // An existing book isn't overwritten; whoever wants another one has to choose another folder.
    if (QFile::exists(path))
        throw lm::FileError(path, QStringLiteral("there is a book already"));

    // It comes to the disk when it is complete.
    sqlite3x::sqlite3_connection database(QStringLiteral(":memory:"));
    // Has to be filled on the same connection before the scripts run, as no other connection can
    // see a temporary table. It isn't part of "main", so it doesn't get into the file.
    database.execute("create temp table ASKED (N integer primary key, NAME text, CHAPTERS integer)");
    for (const BiblicalBook& book : biblicalBooks)
        sqlite3_statement(database, "insert into ASKED (NAME, CHAPTERS) values (?, ?)")
            .bind_all(book.name, book.chapters)
            .execute();
    makeTables(database, header.GetUserBookType());

    sqlite3_int64 size = 0;
    // SQLite allocates the image of the database and leaves it to the caller. The pointer frees it
    // with sqlite3_free, also when writing the file throws. Null means that there was no memory
    // for it.
    const std::unique_ptr<unsigned char, decltype(&sqlite3_free)> bytes(
        sqlite3_serialize(database.handle(), "main", &size, 0), sqlite3_free);
    if (!bytes)
        throw std::bad_alloc();
    lm::writeFile(path, QByteArrayView(bytes.get(), size));
    lm::shareLikeFolder(QFileInfo(path).path());
}

void RestoreHeader(CSummaryInfo header, lm::BookId id, const QString& name)
{
    sqlite3x::sqlite3_connection database(header.GetDatabasePath(), sqlite3x::sqlite3_connection::Access::readOnly);
    // The tables for verses and dates are asked whatever the type is, as DeleteItem also expects
    // them in books of any organisation.
    const auto hasRows = [&](const char* table) {
        return database.execute_int(std::string("select exists (select 1 from ") + table + ')') != 0;
    };
    // Judged by the first table that has rows. A book without verses and dates, even an empty one,
    // counts as one of words, so a caller who knows better has to set the type afterwards.
    const Organisation type = hasRows("VSYNC")   ? Organisation::Verses
                              : hasRows("DSYNC") ? Organisation::Dates
                                                 : Organisation::Words;
    header.SetUserBookType(type);
    header.SetBookId(id);
    header.SetBookName(name);
    lm::shareLikeFolder(header.GetFolder());
}

void ReplaceText(const QString& database, const QString& other)
{
    sqlite3x::sqlite3_connection from(other, sqlite3x::sqlite3_connection::Access::readOnly);
    sqlite3x::sqlite3_connection to(database, sqlite3x::sqlite3_connection::Access::existing);
    to.set_busy_timeout(patience);
    // Copies the pages into the existing file through SQLite, which respects the locks of other
    // connections. So the file at this path stays the same one, with other content. The -1 below
    // asks for all pages in one step.
    sqlite3_backup* const copy = sqlite3_backup_init(to.handle(), "main", from.handle(), "main");
    if (copy)
        sqlite3_backup_step(copy, -1);
    // The backup leaves its errors in the connection that is written, so the reason is taken from
    // there.
    if (!copy || sqlite3_backup_finish(copy) != SQLITE_OK)
        throw lm::FileError(database, problemOf(database_error(to)));
}

void RenumberLinks(const QString& database, const std::map<std::int32_t, std::int32_t>& numbers)
{
    // The change below is noted in the history of the book like one that the reader makes. The
    // state from before is put back at the end, so that new numbers in links don't pass for
    // something that was written.
    const QString state = GetState(database); // nobody writes in it
    CLMUserBookManager book(database);
    // The nested changes join this one: the first section that can't be written ends the loop, and
    // all links stay as they were. A text without such links isn't stored, which also spares
    // indexing it again.
    const bool isDone = book.Change([&] {
        return std::ranges::all_of(book.GetParentLinks(), [&](const CLMBookStructure::Child& section) {
            const std::string old = book.GetSectionData(section.key).value_or("");
            const std::string text = RenumberBooks(old, numbers);
            return text == old || book.SetSectionData(section.key, text);
        });
    });
    if (!isDone)
        throw lm::FileError(database, QStringLiteral("its links lead to the books of the other library"));
    ReturnToState(database, state);
}

// Only the folder of the path counts; the names of the files in it are fixed by CSummaryInfo.
CLMUserBookManager::CLMUserBookManager(const QString& path)
    : m_header(QFileInfo(path).path())
    , m_numbering(m_header.GetNumbering())
{
    // Has to come before Open, since it may put another file in place of this one, and sets
    // m_damage, by which Open decides whether to index again.
    Rescue(m_header.GetDatabasePath());
    Open();
}

void CLMUserBookManager::Open()
{
    const QString file = m_header.GetDatabasePath();
    try {
        // What is returned tells whether a copy was opened instead of the file itself. Change then
        // tries the file again before it writes, and Reconnect leaves the copy alone.
        m_copy = lm::openWhereItLies(m_database, file, sqlite3x::sqlite3_connection::Access::existing);
        m_database.set_busy_timeout(patience);
        // SQLite doesn't read a file when it opens it. This query makes it do so, and fails here
        // for what is no database or has no sections, rather than at some later call.
        m_database.execute_int("select exists (select 1 from SECTIONS)");
    } catch (const database_error& error) {
        throw lm::FileError(file, problemOf(error));
    }

    try {
        lm::keepInOneFile(m_database);
        const auto hasIndex = [this] {
            return m_database.execute_int("select count(*) from sqlite_master where name = 'SEARCHTABLE_WHOLEWORD'") !=
                   0;
        };
        // After damage the index may not fit the texts that were carried over. It can be made over
        // an existing one, because IndexWords keeps the rows that still fit. A replaced file sets
        // m_damage as well, and leads here, too.
        if (!m_damage.isEmpty() || !hasIndex()) {
            sqlite3x::sqlite3_txn transaction(m_database);
            // Whether the index exists is taken as the sign that all words are in it. So it is
            // made in the same transaction as the words; a stop in between leaves neither.
            if (!hasIndex()) // another program may have made it meanwhile
                m_database.run_script(LoadResourceByName(QStringLiteral("userbook-index.sql"))->ToString());
            IndexAllWords();
            transaction.commit();
        }
    } catch (const database_error& error) {
        // A book that can't be written can still be read.
        qWarning("%s: %s", qPrintable(file), error.what());
    }
}

void CLMUserBookManager::Rescue(const QString& file)
{
    // A rescue further down replaces this message by its own.
    m_damage = keepReplaced(m_header);
    const auto tables = [](auto&) { return std::vector<std::string>{"SECTIONS", "SECTIONPARENTS", "SUBTOPICS"}; };
    // The rescue puts a new file in place of the old one, which isn't tried where the old one
    // can't be written.
    if (!QFileInfo(file).isWritable() || !lm::needsRescue(file, tables))
        return;
    const auto make = [&](const QString& fresh) {
        sqlite3x::sqlite3_connection database(fresh);
        makeTables(database, m_header.GetUserBookType());
        lm::carryOver(file, database);
        // Counts as a failure, so that a damaged file isn't exchanged for a book without texts.
        if (database.execute_int("select not exists (select 1 from SECTIONS)"))
            throw database_error("nothing in it can be read");
        // Lost sections count as deleted: nothing that led to them may lead to a new one.
        const int highestPlace = database.execute_int("select coalesce(max(PKID), 0) from SECTIONPARENTS");
        // Both numbers have to be read before mendTree runs, since it deletes the links of lost
        // sections and moves others to the top. If 12 was the highest section and just its link is
        // left, the next new section still gets 13. Type 1 stands for subtopics.
        const int highestParent =
            database.execute_int("select coalesce(max(PARENTID), 0) from SECTIONPARENTS where PARENTTYPE = 1");
        // The order of its steps matters: items with impossible keys go first, then missing topics
        // are made, then links are compared with what is left. Dividing by 0x10000000 gives the
        // kind, as 0x10000005 leads to 1. If 0x20000002 is the last topic, subtopics without one
        // get 0x20000003, which is then added as "Topic 3".
        database.run_script(mendTree);
        // The numbers that were noted in the old header aren't among the rows that were carried
        // over, so they are read from the damaged file itself. The higher one of both sources
        // counts.
        sqlite3x::sqlite3_connection damaged(file, sqlite3x::sqlite3_connection::Access::existing);
        for (const auto& [kind, highest] :
             {std::pair(ItemKind::Section, highestPlace), std::pair(ItemKind::Subtopic, highestParent)})
            database.execute(highestDeleted(kind) + " = " +
                             std::to_string(std::max(highest, readHighestDeleted(damaged, kind))));
    };
    try {
        const QString kept = lm::rescueDatabase(file, make);
        m_damage = tr("%1, a book of your own, was damaged. It is kept as %2, and what could still be read is carried "
                      "over. If something is missing, take it from a backup.")
                       .arg(QDir::toNativeSeparators(lm::followLinks(file)), QFileInfo(kept).fileName());
    } catch (const database_error& error) {
        // The one failure that the user can do something about, so the book isn't opened until
        // there is room. After others Open still tries the damaged file, and throws if it can't be
        // read at all.
        if (error.reason() == database_error::Reason::diskFull)
            throw lm::FileError(file, QStringLiteral("it is damaged, and the disk has no room for what can still be "
                                                     "read. Make room, and open it again"));
        qWarning("%s: %s", qPrintable(file), error.what());
    } catch (const std::exception& error) {
        qWarning("%s: %s", qPrintable(file), error.what());
    }
}

CSummaryInfo CLMUserBookManager::GetSummaryInfo() const
{
    // The answer is a copy, because FollowFile may put another header in place at the same time.
    const std::lock_guard lock(m_mutex);
    return m_header;
}

bool CLMUserBookManager::HasFile() const
try {
    const std::lock_guard lock(m_mutex);
    // Throws when the file behind the connection is no longer the one at its path. Anything else
    // that goes wrong while asking counts as a missing file, too.
    lm::requireFileInPlace(m_database);
    return true;
} catch (const std::exception&) {
    return false;
}

void CLMUserBookManager::FollowFile(const QString& path)
{
    const std::lock_guard lock(m_mutex);
    // Has to be set before Reconnect, which takes the path from it.
    m_header = CSummaryInfo(QFileInfo(path).path());
    Reconnect();
}

// --- reading and writing

/// Of a disk that was taken out, the connection stays dead when the disk is back. Whether there is a new one.
bool CLMUserBookManager::Reconnect() const
{
    const QString file = m_header.GetDatabasePath();
    // A copy doesn't depend on that disk. During a change a new connection would lose the open
    // transaction, so the change has to fail instead.
    if (m_copy || m_isChanging || !QFile::exists(file))
        return false;
    try {
        {
            // Of a disk that was just pulled out, the system still shows the files.
            sqlite3x::sqlite3_connection fresh(file, sqlite3x::sqlite3_connection::Access::existing);
            fresh.set_busy_timeout(patience);
            // Makes SQLite read from the disk; opening alone would succeed without that.
            fresh.execute_int("pragma schema_version");
        }
        // The old connection is given up only now that a fresh one could read. Until here a
        // failure leaves it as it was.
        m_database.close();
        forgetReplaced(file);
        m_database.open(file, sqlite3x::sqlite3_connection::Access::existing);
        // Timeout and journal settings belong to a connection, so they have to be made again for
        // the new one.
        m_database.set_busy_timeout(patience);
        lm::keepInOneFile(m_database);
        m_words.clear(); // another computer may have written there
        m_history.interrupt();
        // The versions count within one connection and can't be compared with those of another.
        // With 0 the items are hashed again at the next call, and the count of others' changes
        // goes up. The words are read again because their list is empty.
        m_itemsVersion = m_othersVersion = 0;
        return true;
    } catch (const database_error&) {
        return false;
    }
}

/// Whoever shares the book may have put back the file that was deleted, and written on.
void CLMUserBookManager::FollowOthers() const
{
    // The file is taken over only if it continues the one that is open; a different book at the
    // same path is not followed.
    if (!m_isChanging && !HasFile() && GoesOnFrom(m_header.GetDatabasePath(), m_database))
        Reconnect();
}

template <class Work>
auto CLMUserBookManager::Read(Work work) const
{
    // Change holds this mutex while its work calls methods that read, so the same thread has to be
    // able to lock it again.
    const std::lock_guard lock(m_mutex);
    FollowOthers();
    // There are two rounds at most: the second comes after an error that led to a new connection,
    // and an error in it is told.
    for (bool isAgain = false;; isAgain = true) {
        try {
            // Thrown here, so that a lost disk takes the same way to a new connection as an error
            // from SQLite.
            if (m_database.is_cut_off())
                throw database_error("its disk was away");
            return work();
        } catch (const database_error& error) {
            // A busy file would be just as busy for another connection, and the timeout has
            // already been waited for.
            if (!isAgain && error.reason() != database_error::Reason::busy && Reconnect())
                continue;
            tellOnce(explainTrouble(error, m_header.GetDatabasePath()));
            // Gives 0, an empty list or no value, the same as when nothing is found. Callers don't
            // need to catch anything.
            return decltype(work()){};
        }
    }
}

template <class... Values>
std::int32_t CLMUserBookManager::ReadKey(std::string_view sql, const Values&... values) const
{
    // Takes the first column of the first row. 0 stands for no row, and also for the null that max
    // gives for an empty table, so 0 can't be the key of an item that is looked up here.
    return Read([&] {
        sqlite3_statement statement(m_database, sql);
        sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
        return rows.read() ? rows.get_int(0) : 0;
    });
}

template <class... Values>
CLMUserBookManager::Items CLMUserBookManager::ReadItems(std::string_view sql, const Values&... values) const
{
    // Expects a number in the first column and a text in the second. The rows needn't be items:
    // GetSectionVerses reads verses this way, with null for the text.
    return Read([&] {
        sqlite3_statement statement(m_database, sql);
        sqlite3_cursor rows = statement.bind_all(values...).execute_reader();
        Items items;
        while (rows.read())
            items.push_back({rows.get_int(0), rows.get_qstring(1)});
        return items;
    });
}

bool CLMUserBookManager::Change(const std::function<bool()>& work, QString* problem)
{
    const std::lock_guard lock(m_mutex);
    // A nested call runs in the transaction of the outermost one, which alone commits. Its result
    // goes back to the work around it, which decides whether that spoils the whole. Exceptions
    // pass through to the outermost call.
    if (m_isChanging)
        return work();

    if (!HasFile()) // somebody has deleted it, or put it in the trash, and would miss what is written now
        lm::putBackDeletedFile(m_header.GetDatabasePath());
    // Has to come before m_isChanging is set, because Reconnect refuses from then on. The number
    // itself isn't used.
    Read([this] { return m_database.execute_int("pragma schema_version"); }); // it may have to be connected anew
    m_isChanging = true;
    // Reset also when something is thrown. Otherwise later changes would be taken for nested ones
    // and run without a transaction.
    const auto changed = qScopeGuard([this] { m_isChanging = false; });
    try {
        // Whoever was told that it can't be written may have seen to that.
        if (m_copy && lm::canWriteDatabase(m_header.GetDatabasePath())) {
            // The copy has to be closed before Open can connect to the file itself; Open also sets
            // m_copy anew.
            m_database.close();
            Open();
        }
        // Putting the file back may not have led to a connection with it. Writing into a file that
        // is no longer in its place would be lost, so this throws and the reason is told.
        lm::requireFileInPlace(m_database);
        sqlite3x::sqlite3_txn transaction(m_database);
        m_history.begin();
        const bool isDone = work();
        if (isDone) {
            // Comes before the commit, so that the note and the change reach the file together or
            // not at all.
            m_history.noteChange();
            transaction.commit();
        }
        // When the work returns false, the transaction ends without a commit, which undoes what
        // was written. The text in problem stays as the caller set it.
        return isDone;
    } catch (const std::runtime_error& error) {
        const QString reason = explainTrouble(error, m_header.GetDatabasePath());
        // Whoever passes a place for the reason tells the user himself; otherwise the signal does.
        if (problem)
            *problem = reason;
        else
            emit failed(reason);
        return false;
    }
}

template <class... Values>
bool CLMUserBookManager::ChangeRows(std::string_view sql, const Values&... values)
{
    return Change([&] {
        // What this connection writes doesn't change its own data_version, so GetItemsMark
        // wouldn't notice. With 0 it reads the items again.
        m_itemsVersion = 0;
        sqlite3_statement(m_database, sql).bind_all(values...).execute();
        // That no row was touched counts as a failure. Callers for whom it is none leave the
        // result aside.
        return m_database.changes() > 0;
    });
}

// --- texts

std::optional<std::string> CLMUserBookManager::GetSectionData(std::int32_t section) const
{
    return Read([&]() -> std::optional<std::string> {
        sqlite3_statement statement(m_database, "select RAWDATA from SECTIONS where PKID = ?");
        sqlite3_cursor rows = statement.bind_all(section).execute_reader();
        // No section, as opposed to a section with an empty text.
        if (!rows.read())
            return {};
        return unpackText(rows.get_blob(0));
    });
}

bool CLMUserBookManager::SetSectionData(std::int32_t section, const std::string& html)
{
    const auto text = QString::fromStdString(html);
    // The mark of the items needn't be reset here, since it is made of numbers, parents and
    // captions but not of texts.
    return Change([&] {
        sqlite3_statement update(m_database, "update SECTIONS set RAWDATA = ?1 where PKID = ?2");
        update.bind_blob(1, packText(text));
        update.bind(2, section);
        update.execute();
        // The section has been deleted. Without this check its words would be indexed for a
        // section that isn't there.
        if (m_database.changes() == 0)
            return false;
        // Stands in the same transaction as the text, so that a search finds the positions of the
        // text that is stored.
        IndexWords(section, text);
        return true;
    });
}

int CLMUserBookManager::AddWord(const QString& word)
{
    // The list of words in memory would lack the new one, and data_version doesn't change with our
    // own writing. FindWord reads an empty list again.
    m_words.clear();
    sqlite3_statement(m_database, "insert into WORDLIST (WORD) values (?)").bind_all(word).execute();
    return static_cast<int>(m_database.last_insert_id());
}

// Opens no transaction of its own: the caller's, that of SetSectionData or of Open, has to be
// there, or a failure would leave half an index.
void CLMUserBookManager::IndexWords(std::int32_t section, const QString& html)
{
    struct Row {
        std::int64_t key;
        int position;
    };
    // An edited text has most of its words already. Their rows only change their position, which is in no index.
    std::unordered_map<int, std::deque<Row>> oldRows;
    // The rows are grouped by word, since within one word it doesn't matter which row stands for
    // which occurrence.
    sqlite3_statement findOld(m_database, "select PKID, WORDID, POSITION from SEARCHTABLE where SECTIONID = ?");
    for (sqlite3_cursor rows = findOld.bind_all(section).execute_reader(); rows.read();)
        oldRows[rows.get_int(1)].push_back({rows.get_int64(0), rows.get_int(2)});

    sqlite3_statement findWord(m_database, "select PKID from WORDLIST where WORD = ?");
    sqlite3_statement add(m_database, "insert into SEARCHTABLE (WORDID, SECTIONID, POSITION) values (?, ?, ?)");
    sqlite3_statement move(m_database, "update SEARCHTABLE set POSITION = ? where PKID = ?");
    for (const _sWordEntry& entry : TokenizeHtmlWords(html, true)) {
        sqlite3_cursor known = findWord.bind_all(entry.word).execute_reader();
        const int word = known.read() ? known.get_int(0) : AddWord(entry.word);
        // Each occurrence uses up one old row of its word. If the rows of a word come as 3 and 9
        // and the word now stands at 3 and 5, the first stays and the second moves from 9 to 5. A
        // third occurrence would find the list empty and get a row of its own.
        std::deque<Row>& rows = oldRows[word];
        if (rows.empty()) {
            add.bind_all(word, section, entry.position).execute();
            continue;
        }
        if (rows.front().position != entry.position)
            move.bind_all(entry.position, rows.front().key).execute();
        rows.pop_front();
    }

    sqlite3_statement remove(m_database, "delete from SEARCHTABLE where PKID = ?");
    // What is left had no occurrence in the new text. Words that are new here have empty lists and
    // cost nothing.
    for (const auto& [word, rows] : oldRows) {
        for (const Row& row : rows)
            remove.bind_all(row.key).execute();
    }
}

void CLMUserBookManager::IndexAllWords()
{
    sqlite3_statement texts(m_database, "select PKID, RAWDATA from SECTIONS");
    // The cursor stays open while IndexWords writes, which goes to WORDLIST and SEARCHTABLE and
    // not to the table that is being read.
    for (sqlite3_cursor row = texts.execute_reader(); row.read();)
        IndexWords(row.get_int(0), QString::fromStdString(unpackText(row.get_blob(1))));
}

// --- the tree

bool CLMUserBookManager::HasItem(std::int32_t key) const
{
    const std::string table = tableOf(key);
    // A key whose kind has no table is answered without a query. If the database can't be read,
    // the item counts as missing.
    return !table.empty() && ReadKey("select PKID from " + table + " where PKID = ?", key) != 0;
}

QString CLMUserBookManager::GetCaption(std::int32_t key) const
{
    const std::string table = tableOf(key);
    if (table.empty())
        return {};
    const Items found = ReadItems("select PKID, CAPTION from " + table + " where PKID = ?", key);
    return found.empty() ? QString() : found.front().title;
}

bool CLMUserBookManager::SetCaption(std::int32_t key, const QString& caption)
{
    const std::string table = tableOf(key);
    // False also when no item has this key, so that a change around it can be given up.
    return !table.empty() && ChangeRows("update " + table + " set CAPTION = ? where PKID = ?", caption, key);
}

CLMUserBookManager::Items CLMUserBookManager::GetTopics() const
{
    return ReadItems("select PKID, CAPTION from TOPICS order by PKID");
}

CLMUserBookManager::Items CLMUserBookManager::GetSubtopics(std::int32_t topic) const
{
    return ReadItems("select PKID, CAPTION from SUBTOPICS where TOPICID = ? order by PKID", topic);
}

CLMUserBookManager::Items CLMUserBookManager::GetParentLinks(std::optional<std::int32_t> parent) const
{
    const std::string sections = "select PKID, CAPTION from SECTIONPARENTS join SECTIONS using (PKID) ";
    // Without a parent these are the sections of the whole book, in the order of their numbers, as
    // RenumberLinks needs them.
    if (!parent)
        return ReadItems(sections + "order by PKID");
    return ReadItems(sections + "where PARENTID = ? and PARENTTYPE = ? order by PKID", *parent, parentType(*parent));
}

std::int32_t CLMUserBookManager::GetParent(std::int32_t section) const
{
    // 0 for a section at the top of the book as well as for one that doesn't exist.
    return ReadKey("select PARENTID from SECTIONPARENTS where PKID = ?", section);
}

/// Windows ask again and again. They don't wait for others who are writing, and trouble with the file is told when the
/// reader wants something of it.
template <class Work>
std::size_t CLMUserBookManager::ReadAtOnce(Work work) const
{
    // Trying succeeds for the thread that holds the mutex already, so m_isChanging is asked
    // besides. Otherwise a window could read in the middle of a change that may still be undone.
    const std::unique_lock lock(m_mutex, std::try_to_lock);
    if (!lock || m_isChanging)
        return 0;
    FollowOthers();
    // After its disk was pulled out, it may be closed.
    const auto patient = qScopeGuard([this] {
        if (m_database.is_open())
            m_database.set_busy_timeout(patience);
    });
    try {
        // With 0 SQLite reports a busy file at once instead of waiting as long as patience allows.
        // The guard above sets the timeout back on all ways out.
        m_database.set_busy_timeout(0);
        // The data_version changes when another connection has written to the file, but not by our
        // own commits. So the callers need just this number to see whether what they know is still
        // true.
        return work(m_database.execute_int("pragma data_version"));
    } catch (const database_error&) {
        return 0;
    }
}

std::size_t CLMUserBookManager::GetItemsMark() const
{
    return ReadAtOnce([this](int version) {
        // Nobody else has written since, and ChangeRows, which would have set the version to 0,
        // hasn't run either. So the last mark still holds.
        if (version == m_itemsVersion)
            return m_itemsMark;
        sqlite3_statement items(m_database, "select PKID, PARENTID, CAPTION from SECTIONPARENTS join SECTIONS using "
                                            "(PKID) union all select PKID, TOPICID, CAPTION from SUBTOPICS");
        std::size_t mark = 1;
        for (sqlite3_cursor rows = items.execute_reader(); rows.read();)
            mark = qHashMulti(mark, rows.get_int(0), rows.get_int(1), rows.get_qstring(2));
        m_itemsVersion = version;
        // 0 is what ReadAtOnce answers when it couldn't read, so a real mark is at least 1.
        return m_itemsMark = std::max<std::size_t>(mark, 1);
    });
}

std::size_t CLMUserBookManager::CountOthersChanges() const
{
    return ReadAtOnce([this](int version) {
        // The exchange notes the new version and gives the old one, and the comparison adds 1 if
        // they differ. After a 4, the versions 4, 4 and 6 add 0, 0 and 1. Several changes between
        // two calls count as one.
        m_othersChanges += std::exchange(m_othersVersion, version) != version;
        return m_othersChanges;
    });
}

std::int32_t CLMUserBookManager::GetLastSection() const
{
    return ReadKey("select max(PKID) from SECTIONS");
}

std::int32_t CLMUserBookManager::GetHighestKey(ItemKind kind) const
{
    const std::int32_t last = kind == ItemKind::Section ? GetLastSection() : ReadKey("select max(PKID) from SUBTOPICS");
    // The higher one of what is there and what was noted from deleted items. With sections up to 7
    // and a noted 9 the next one gets 10, so that an old link to 9 finds nothing instead of
    // another text.
    return std::max(last, ReadKey(highestDeleted(kind)));
}

std::int32_t CLMUserBookManager::Insert(ItemKind kind, const std::function<bool()>& insertRow)
{
    std::int32_t key = 0;
    // The numbers of a kind may be used up.
    const auto insert = [&] {
        // After section 0x0FFFFFFF would come 0x10000000, which is the number of a subtopic. The
        // kind doesn't fit then, and the change is undone.
        return insertRow() && KindOf(key = static_cast<std::int32_t>(m_database.last_insert_id())) == kind;
    };
    // After a failure the key may already have a value, but its row has been undone.
    return Change(insert) ? key : 0;
}

std::int32_t CLMUserBookManager::AddSubtopic(std::int32_t topic, const QString& caption)
{
    return Insert(ItemKind::Subtopic, [&] {
        // The number is found inside the change, so no other thread can take it before it is used.
        // The topic is bound once and goes into two columns, which SetSubtopicParent keeps equal,
        // too.
        return ChangeRows("insert into SUBTOPICS (PKID, TOPICID, CAPTION, SUBTOPICINDEX) values (?1, ?2, ?3, ?2)",
                          GetHighestKey(ItemKind::Subtopic) + 1, topic, caption);
    });
}

// With the key 0 the section gets a new number. Another key brings a deleted section back under
// its old one, so that links to it lead there again.
std::int32_t CLMUserBookManager::InsertSection(std::int32_t parent, const QString& caption, std::int32_t key)
{
    return Insert(ItemKind::Section, [&] {
        // The section has to be inserted first, because last_insert_rowid then hands its number to
        // the link. If it fails, no link is tried. Insert asks for the last number after both, and
        // so relies on the link having the number of the section.
        return ChangeRows("insert into SECTIONS (PKID, CAPTION, RAWDATA) values (?, ?, '')",
                          key ? key : GetHighestKey(ItemKind::Section) + 1, caption) &&
               ChangeRows("insert into SECTIONPARENTS values (last_insert_rowid(), ?, ?)", parent, parentType(parent));
    });
}

bool CLMUserBookManager::SetSectionParent(std::int32_t section, std::int32_t parent)
{
    // Parent and type are changed together, since GetParentLinks asks for both.
    return ChangeRows("update SECTIONPARENTS set PARENTID = ?, PARENTTYPE = ? where PKID = ?", parent,
                      parentType(parent), section);
}

bool CLMUserBookManager::SetSubtopicParent(std::int32_t subtopic, std::int32_t topic)
{
    return ChangeRows("update SUBTOPICS set TOPICID = ?1, SUBTOPICINDEX = ?1 where PKID = ?2", topic, subtopic);
}

bool CLMUserBookManager::DeleteItem(std::int32_t key, std::optional<std::size_t> known)
{
    // Held until the deleted keys are noted, so HasDeleted can't come between the commit and the
    // note.
    const std::lock_guard lock(m_mutex);
    Items below;
    const bool isDone = Change([&] {
        below = GetParentLinks(key);
        // The caller says how many sections he knows below the item. If somebody has added or
        // removed one meanwhile, nothing is deleted.
        if (below.size() != known.value_or(below.size()))
            return false;
        // Has to happen while the rows are still there, as the highest key is read from them. Both
        // kinds are noted, because a subtopic takes its sections along.
        for (const ItemKind kind : {ItemKind::Section, ItemKind::Subtopic})
            m_database.execute(highestDeleted(kind) + " = " + std::to_string(GetHighestKey(kind)));
        // Stands for the item itself and the sections in it. PARENTID is enough without the type,
        // as the numbers of different kinds don't overlap. For a section the second half is empty.
        const std::string sections = "(select ?1 union all select PKID from SECTIONPARENTS where PARENTID = ?1)";
        // The results are left aside: an item without words or a subject has no rows here, which
        // is no failure.
        for (const std::string table : {"SEARCHTABLE", "WSYNC", "VSYNC", "DSYNC"})
            ChangeRows("delete from " + table + " where SECTIONID in " + sections, key);
        ChangeRows("delete from SECTIONS where PKID in " + sections, key);
        // The row of the item itself decides whether the deletion counts. A topic has none in
        // either table, so deleting one is undone.
        if (KindOf(key) == ItemKind::Section)
            return ChangeRows("delete from SECTIONPARENTS where PKID = ?", key);
        ChangeRows("delete from SECTIONPARENTS where PARENTID = ?", key);
        return ChangeRows("delete from SUBTOPICS where PKID = ?", key);
    });
    // Noted after the commit only. HasDeleted then knows the sections that went with a subtopic,
    // too.
    if (isDone) {
        m_deleted.insert(key);
        for (const CLMBookStructure::Child& section : below)
            m_deleted.insert(section.key);
    }
    return isDone;
}

bool CLMUserBookManager::HasDeleted(std::int32_t section) const
{
    const std::lock_guard lock(m_mutex);
    return m_deleted.contains(section) && !HasItem(section); // it may have come back with another file
}

// --- what items are about

bool CLMUserBookManager::AddWordSync(std::int32_t key, const QString& word)
{
    // Answers true whatever ChangeRows says. An error in the database is thrown past this, and
    // makes the change fail.
    return Change([&] {
        ChangeRows("insert into WSYNC (SECTIONID, WORD) values (?, ?)", key, word);
        return true;
    });
}

bool CLMUserBookManager::DeleteWordSync(std::int32_t key)
{
    // An item without a word of its own is no failure, which ChangeRows alone would make of it.
    return Change([&] {
        ChangeRows("delete from WSYNC where SECTIONID = ?", key);
        return true;
    });
}

std::int32_t CLMUserBookManager::FindWordSyncKey(const QString& word) const
{
    // Of several items with one name only the first has its word, and takes it along when it goes.
    for (const std::string words :
         {"select SECTIONID as ITEM, WORD from WSYNC",
          "select PKID as ITEM, CAPTION as WORD from SUBTOPICS union all select PKID, CAPTION from SECTIONS"}) {
        // "Grace" stands for "grace", too, unless that has an item of its own.
        const std::int32_t section = ReadKey(
            "select ITEM from (" + words + ") where WORD = ?1 collate nocase order by WORD = ?1 desc, ITEM", word);
        // An exact spelling comes first, because the comparison in the order gives 1 for it and 0
        // for others. Among equals the lowest number wins. Captions are asked only when no item
        // has the word as its subject.
        if (section)
            return section;
        // The database knows no other capitals than A to Z.
        if (std::ranges::all_of(word, [](QChar letter) { return letter.unicode() < 0x80; }))
            continue;
        // Qt compares the rows one by one here, which finds "Ägypten" for "ägypten". For words of
        // plain letters the query above has already answered, so they are spared this.
        for (const auto& [other, known] : ReadItems(words))
            if (known.compare(word, Qt::CaseInsensitive) == 0)
                return other;
    }
    return 0;
}

QString CLMUserBookManager::GetWordSyncWord(std::int32_t key) const
{
    const Items found = ReadItems("select SECTIONID, WORD from WSYNC where SECTIONID = ?", key);
    return found.empty() ? QString() : found.front().title;
}

bool CLMUserBookManager::AddVerseSync(std::int32_t key, const BCV& verse)
{
    // The numbering of the verse gets lost in packing, so the verse has to be counted like the
    // book.
    return ChangeRows("insert into VSYNC (SECTIONID, BCV) values (?, ?)", key, pack(verse));
}

std::int32_t CLMUserBookManager::FindVerseSyncKey(const BCV& verse) const
{
    return ReadKey("select SECTIONID from VSYNC where BCV = ? order by SECTIONID", pack(verse));
}

BCV CLMUserBookManager::GetVerseSync(std::int32_t key) const
{
    // A section without a verse gives 0 for book, chapter and verse.
    return unpack(ReadKey("select BCV from VSYNC where SECTIONID = ?", key), m_numbering);
}

// The section that is passed must stand for a chapter, with verse 0, so that its number equals the
// lower half of those of its verses: 0x32B for chapter 3 of book 43 matches 0x10032B for verse 16.
// As the lower halves are equal, the order by number is that of the verses.
std::vector<BCV> CLMUserBookManager::GetSectionVerses(std::int32_t chapter) const
{
    // All but the verse lies in the lower half of the number.
    const Items found = ReadItems("select BCV, null from VSYNC where SECTIONID <> ?1 and BCV & 0xFFFF = "
                                  "(select BCV from VSYNC where SECTIONID = ?1) order by BCV",
                                  chapter);
    std::vector<BCV> verses;
    for (const auto& [verse, title] : found)
        verses.push_back(unpack(verse, m_numbering));
    return verses;
}

std::int32_t CLMUserBookManager::FindDateSyncKey(QDate date) const
{
    // The year isn't stored. 25 December gives 12 * 256 + 25 = 3097.
    return ReadKey("select SECTIONID from DSYNC where SYNCDATE = ? order by SECTIONID",
                   date.month() * 256 + date.day());
}

QDate CLMUserBookManager::GetDateSync(std::int32_t key) const
{
    const std::int32_t date = ReadKey("select SYNCDATE from DSYNC where SECTIONID = ?", key);
    // Takes the number apart again: 541 is 2 * 256 + 29, the 29 February. A section without a date
    // gives 0, which is no valid day in any year.
    const auto dayOf = [date](int year) { return QDate(year, date / 256, date % 256); };
    constexpr int leapYear = 2008; // in most years, books have a day more than the year
    const QDate day = dayOf(QDate::currentDate().year());
    // The 29 February doesn't exist in a common year, so it is answered in the leap year. Other
    // days come in the current one.
    return day.isValid() ? day : dayOf(leapYear);
}

// --- searching

PositionTable CLMUserBookManager::FindWord(const QString& word) const
{
    return Read([&] {
        const int version = m_database.execute_int("pragma data_version");
        // The words stay in memory until another connection writes or AddWord empties the list.
        // The version is exchanged before the comparison, so it is up to date in either case.
        if (const int known = std::exchange(m_wordsVersion, version); known != version || m_words.isEmpty()) {
            m_words.clear();
            sqlite3_statement statement(m_database, "select PKID, WORD from WORDLIST");
            for (sqlite3_cursor rows = statement.execute_reader(); rows.read();)
                m_words.insert(lm::wordKey(rows.get_qstring(1), {}), rows.get_int(0));
        }

        PositionTable hits;
        sqlite3_statement statement(m_database, "select SECTIONID, POSITION from SEARCHTABLE where WORDID = ?");
        const QString key = lm::wordKey(word, {});
        // Several stored words may share one key, since wordKey can give the same for different
        // spellings. So one word may lead to several numbers.
        QList<int> ids = m_words.values(key);
        // A pattern has to be compared with all known words, which a search without wildcards is
        // spared.
        if (key.contains(u'*') || key.contains(u'?')) {
            for (auto known = m_words.cbegin(); known != m_words.cend(); ++known) {
                if (MatchWildcard(key, known.key(), true))
                    ids.append(known.value());
            }
        }
        for (const int id : ids) {
            for (sqlite3_cursor rows = statement.bind_all(id).execute_reader(); rows.read();)
                hits.push_back({rows.get_int(0), rows.get_int(1)});
        }
        // The hits come one word after the other, and sorting brings those of several words into
        // one order.
        std::sort(hits.begin(), hits.end());
        return hits;
    });
}

} // namespace LMUserBook
