/*
 * Wraps SQLite's C interface in objects that release their handles and throw database_error with a
 * reason the user can act on. A connection prepares statements, and a statement hands out cursors
 * that step it and read its columns. All copies of a cursor share one position, since the
 * statement does the stepping and merely counts them. Statements and cursors keep a reference to
 * what made them without owning it, so a connection has to outlive its statements, and a statement
 * its cursors.
 */
#include "base/Sqlite.h"

#include "base/DatabasePlace.h"
#include "base/Drive.h"

#include <QFileInfo>

#include <sqlite3.h>

#include <array>
#include <cerrno>

namespace sqlite3x
{

namespace
{

database_error::Reason reasonOf(sqlite3* database)
{
    using Reason = database_error::Reason;
    // An extended code holds the primary one in its low byte: SQLITE_IOERR_WRITE is 778 or 0x30A,
    // which leaves 10, SQLITE_IOERR.
    const int code = sqlite3_errcode(database) & 0xFF;
    // On a full disk SQLite fails in many ways, for instance when it makes the files beside the database.
    const int systemError = code == SQLITE_IOERR || code == SQLITE_CANTOPEN ? sqlite3_system_errno(database) : 0;
    // A used-up quota and a limit on the file's size count as a full disk, too. This has to come
    // before the switch, where SQLITE_CANTOPEN with ENOSPC would end as notWritable.
    if (systemError == ENOSPC || systemError == EDQUOT || systemError == EFBIG)
        return Reason::diskFull;
    switch (code) {
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        return Reason::busy;
    case SQLITE_FULL:
        return Reason::diskFull;
    case SQLITE_NOTADB:
    case SQLITE_CORRUPT:
        return Reason::damaged;
    case SQLITE_READONLY:
    case SQLITE_PERM:
    case SQLITE_CANTOPEN:
        return Reason::notWritable;
    default:
        return Reason::other;
    }
}

// Gives 0 for a database in memory or a temporary one, for which SQLite has no file name.
std::uint64_t diskOf(sqlite3* database)
{
    const char* const path = sqlite3_db_filename(database, "main");
    return path && *path ? lm::diskOf(path) : 0;
}

} // namespace

// Message and reason both come from the connection's latest error, so this has to be made before
// any other call on the connection replaces it.
database_error::database_error(const sqlite3_connection& connection)
    : std::runtime_error(sqlite3_errmsg(connection.handle()))
    , m_reason(reasonOf(connection.handle()))
{
}

// --- connection

sqlite3_connection::~sqlite3_connection()
{
    // This is handed the connection while that is still open, so it can't move behind
    // sqlite3_close.
    if (m_db)
        lm::keepReplacedFile(*this);
    sqlite3_close(m_db);
}

void sqlite3_connection::open(const QString& path, Access access)
{
    int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    if (access == Access::existing)
        flags = SQLITE_OPEN_READWRITE;
    else if (access == Access::readOnly)
        flags = SQLITE_OPEN_READONLY;

    // Even when opening fails, SQLite usually hands back a handle. It holds the error, so the
    // reason is read first, and it must still be closed. Only when memory runs out is it null,
    // which sqlite3_close accepts.
    if (sqlite3_open_v2(path.toUtf8().constData(), &m_db, flags, nullptr) != SQLITE_OK) {
        const bool isFull = m_db && reasonOf(m_db) == database_error::Reason::diskFull;
        sqlite3_close(m_db);
        m_db = nullptr;
        throw database_error("unable to open database",
                             isFull ? database_error::Reason::diskFull : database_error::Reason::notOpened);
    }
    // Files come from others, too: what is written there stays as it is.
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
    // Views and other expressions in the file's schema can then call only those SQL functions that
    // are marked as innocuous.
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    // Remembered for is_cut_off(), which compares it with the disk that the same path leads to
    // later.
    m_disk = diskOf(m_db);
}

void sqlite3_connection::close()
{
    if (m_db)
        lm::keepReplacedFile(*this);
    // m_db is cleared only after success: the error takes its message from it, and the caller can
    // finish its statements and close again.
    if (m_db && sqlite3_close(m_db) != SQLITE_OK)
        throw database_error(*this);
    m_db = nullptr;
}

sqlite3* sqlite3_connection::handle() const
{
    if (!m_db)
        throw database_error("database is not open");
    return m_db;
}

bool sqlite3_connection::is_cut_off() const
{
    const std::uint64_t disk = diskOf(handle());
    // Both numbers must be known: a 0 on either side is no proof that the disk has changed.
    return m_disk && disk && disk != m_disk;
}

std::int64_t sqlite3_connection::last_insert_id() const
{
    return sqlite3_last_insert_rowid(handle());
}

int sqlite3_connection::changes() const
{
    return sqlite3_changes(handle());
}

std::uint32_t sqlite3_connection::change_count() const
{
    // SQLite's file format keeps its change counter here, four bytes with the highest first: 0, 0,
    // 1, 2 mean 258.
    constexpr int place = 24;
    sqlite3_file* file = nullptr;
    std::array<std::uint8_t, 4> count{};
    // Reads through the file that SQLite itself has open. A database without a real file has no
    // pMethods, and an empty file is too short for xRead; both give 0.
    if (sqlite3_file_control(handle(), "main", SQLITE_FCNTL_FILE_POINTER, &file) != SQLITE_OK || !file ||
        !file->pMethods || file->pMethods->xRead(file, count.data(), int(count.size()), place) != SQLITE_OK)
        return 0;
    return std::uint32_t(count[0]) << 24 | std::uint32_t(count[1]) << 16 | std::uint32_t(count[2]) << 8 | count[3];
}

void sqlite3_connection::set_busy_timeout(int milliseconds)
{
    // Where no file can be locked, the wait never ends.
    const char* const file = sqlite3_db_filename(handle(), "main");
    const bool isOnDisk = file && *file;
    // A database in memory keeps the wait that was asked for. With 0 milliseconds SQLite reports
    // SQLITE_BUSY at once.
    const bool isWorthIt = !isOnDisk || lm::canLockFiles(QFileInfo(QString::fromUtf8(file)).path());
    if (sqlite3_busy_timeout(handle(), isWorthIt ? milliseconds : 0) != SQLITE_OK)
        throw database_error(*this);
}

void sqlite3_connection::run_script(std::string_view sql)
{
    // sqlite3_exec needs a zero at the end, which a string_view needn't have; hence the copy.
    if (sqlite3_exec(handle(), std::string(sql).c_str(), nullptr, nullptr, nullptr) != SQLITE_OK)
        throw database_error(*this);
}

void sqlite3_connection::execute(std::string_view sql)
{
    sqlite3_statement(*this, sql).execute();
}

int sqlite3_connection::execute_int(std::string_view sql)
{
    return sqlite3_statement(*this, sql).execute_int();
}

std::int64_t sqlite3_connection::execute_int64(std::string_view sql)
{
    return sqlite3_statement(*this, sql).execute_int64();
}

double sqlite3_connection::execute_double(std::string_view sql)
{
    return sqlite3_statement(*this, sql).execute_double();
}

std::string sqlite3_connection::execute_string(std::string_view sql)
{
    return sqlite3_statement(*this, sql).execute_string();
}

QString sqlite3_connection::execute_qstring(std::string_view sql)
{
    return sqlite3_statement(*this, sql).execute_qstring();
}

QByteArray sqlite3_connection::execute_blob(std::string_view sql)
{
    return sqlite3_statement(*this, sql).execute_blob();
}

// --- statement

sqlite3_statement::sqlite3_statement(sqlite3_connection& connection, std::string_view sql)
    : m_connection(connection)
{
    // When this fails, SQLite leaves m_statement null. The destructor doesn't run after a throw
    // here, but there is nothing to finalize then.
    check(sqlite3_prepare_v2(connection.handle(), sql.data(), static_cast<int>(sql.size()), &m_statement, nullptr));
    m_columns = sqlite3_column_count(m_statement);
}

sqlite3_statement::~sqlite3_statement()
{
    // The result is ignored, as it only repeats the error of the last step. A null statement, as
    // an empty text gives, is accepted.
    sqlite3_finalize(m_statement);
}

void sqlite3_statement::check(int result) const
{
    if (result != SQLITE_OK)
        throw database_error(m_connection);
}

// Like every bind, this is refused once a cursor has stepped the statement, until it is reset or
// its last cursor closed; check() then throws.
void sqlite3_statement::bind_null(int index)
{
    check(sqlite3_bind_null(m_statement, index));
}

void sqlite3_statement::bind(int index, int value)
{
    check(sqlite3_bind_int(m_statement, index, value));
}

void sqlite3_statement::bind(int index, std::int64_t value)
{
    check(sqlite3_bind_int64(m_statement, index, value));
}

void sqlite3_statement::bind(int index, double value)
{
    check(sqlite3_bind_double(m_statement, index, value));
}

void sqlite3_statement::bind(int index, std::string_view text)
{
    // A null pointer would bind NULL, an empty text is a text.
    const char* data = text.data() ? text.data() : "";
    // SQLITE_TRANSIENT makes SQLite copy the text before it returns. The QString overload relies
    // on this, as its UTF-8 bytes are gone right afterwards.
    check(sqlite3_bind_text(m_statement, index, data, static_cast<int>(text.size()), SQLITE_TRANSIENT));
}

void sqlite3_statement::bind(int index, const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    bind(index, std::string_view(utf8.constData(), static_cast<std::size_t>(utf8.size())));
}

void sqlite3_statement::bind_blob(int index, QByteArrayView bytes)
{
    // As with texts: no bytes are an empty blob, not NULL.
    const char* data = bytes.data() ? bytes.data() : "";
    check(sqlite3_bind_blob(m_statement, index, data, static_cast<int>(bytes.size()), SQLITE_TRANSIENT));
}

void sqlite3_statement::bind_value(int index, const sqlite3_cursor& row, int column)
{
    // The value is copied with its type, so a NULL stays NULL and a blob a blob. at() checks the
    // column first.
    check(sqlite3_bind_value(m_statement, index, sqlite3_column_value(row.at(column), column)));
}

sqlite3_cursor sqlite3_statement::execute_reader()
{
    return sqlite3_cursor(*this);
}

void sqlite3_statement::execute()
{
    // One step runs a statement without rows to its end; of a query, the rows are dropped. The
    // temporary cursor then closes and resets the statement, so that it can be bound and run
    // again.
    execute_reader().read();
}

// The cursor is returned open, as a reset would invalidate the row. In the methods below it lives
// until the value has been copied out, and then resets the statement.
sqlite3_cursor sqlite3_statement::first_row()
{
    sqlite3_cursor cursor = execute_reader();
    if (!cursor.read())
        throw database_error("nothing to read");
    return cursor;
}

int sqlite3_statement::execute_int()
{
    return first_row().get_int(0);
}

std::int64_t sqlite3_statement::execute_int64()
{
    return first_row().get_int64(0);
}

double sqlite3_statement::execute_double()
{
    return first_row().get_double(0);
}

std::string sqlite3_statement::execute_string()
{
    return first_row().get_string(0);
}

QString sqlite3_statement::execute_qstring()
{
    return first_row().get_qstring(0);
}

QByteArray sqlite3_statement::execute_blob()
{
    return first_row().get_blob(0);
}

// --- cursor

sqlite3_cursor::sqlite3_cursor(sqlite3_statement& statement)
    : m_statement(&statement)
{
    ++statement.m_cursors;
}

sqlite3_cursor::sqlite3_cursor(const sqlite3_cursor& other)
    : m_statement(other.m_statement)
{
    if (m_statement)
        ++m_statement->m_cursors;
}

sqlite3_cursor& sqlite3_cursor::operator=(const sqlite3_cursor& other)
{
    // The other's count first: an assignment to itself must not reset the statement.
    if (other.m_statement)
        ++other.m_statement->m_cursors;
    // Kept aside because close() clears m_statement, which is the other's own when a cursor is
    // assigned to itself. Its count then goes from 1 to 2 and back to 1, without a reset.
    sqlite3_statement* statement = other.m_statement;
    close();
    m_statement = statement;
    return *this;
}

void sqlite3_cursor::close()
{
    // Until this reset, a query that hasn't reached its end keeps its read lock on the database.
    // The result only repeats an error that read() has already thrown.
    if (m_statement && --m_statement->m_cursors == 0)
        sqlite3_reset(m_statement->m_statement);
    m_statement = nullptr;
}

sqlite3_stmt* sqlite3_cursor::open_statement() const
{
    if (!m_statement)
        throw database_error("reader is closed");
    return m_statement->m_statement;
}

// After false, don't call it again: SQLite would run the statement anew.
bool sqlite3_cursor::read()
{
    const int result = sqlite3_step(open_statement());
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        throw database_error(m_statement->m_connection);
    return result == SQLITE_ROW;
}

// Moves all copies of the cursor back. If the last step failed, SQLite returns that error once
// more, and this throws.
void sqlite3_cursor::reset()
{
    if (sqlite3_reset(open_statement()) != SQLITE_OK)
        throw database_error(m_statement->m_connection);
}

// SQLite leaves the result undefined for a column that doesn't exist, so every getter comes
// through here. It doesn't check that read() has found a row.
sqlite3_stmt* sqlite3_cursor::at(int column) const
{
    sqlite3_stmt* statement = open_statement();
    if (column < 0 || column >= m_statement->m_columns)
        throw std::out_of_range("index out of range");
    return statement;
}

bool sqlite3_cursor::is_null(int column) const
{
    return sqlite3_column_type(at(column), column) == SQLITE_NULL;
}

// SQLite converts what it finds: NULL becomes 0, the text "12abc" 12. Ask is_null() before any
// getter, as the type is undefined after a conversion.
int sqlite3_cursor::get_int(int column) const
{
    return sqlite3_column_int(at(column), column);
}

std::int64_t sqlite3_cursor::get_int64(int column) const
{
    return sqlite3_column_int64(at(column), column);
}

double sqlite3_cursor::get_double(int column) const
{
    return sqlite3_column_double(at(column), column);
}

std::string sqlite3_cursor::get_string(int column) const
{
    sqlite3_stmt* statement = at(column);
    // The text has to be fetched before its length: this call may convert the value to UTF-8, and
    // sqlite3_column_bytes then counts the converted bytes.
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
    return text ? std::string(text, static_cast<std::size_t>(sqlite3_column_bytes(statement, column))) : std::string();
}

QString sqlite3_cursor::get_qstring(int column) const
{
    sqlite3_stmt* statement = at(column);
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
    return QString::fromUtf8(text, sqlite3_column_bytes(statement, column));
}

QByteArray sqlite3_cursor::get_blob(int column) const
{
    sqlite3_stmt* statement = at(column);
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, column));
    // SQLite returns a null pointer for an empty blob as well as for NULL; only is_null() tells
    // them apart.
    return QByteArray(bytes, sqlite3_column_bytes(statement, column));
}

std::string sqlite3_cursor::get_column_name(int column) const
{
    return sqlite3_column_name(at(column), column);
}

// --- transaction

sqlite3_txn::sqlite3_txn(sqlite3_connection& connection, bool begin)
    : m_connection(connection)
{
    if (begin)
        this->begin();
}

sqlite3_txn::~sqlite3_txn()
{
    try {
        if (m_open)
            rollback();
    } catch (const database_error&) {
        // SQLite has already undone it.
    }
}

void sqlite3_txn::begin()
{
    // Only here SQLite waits for another writer; a transaction that begins by reading is refused later.
    m_connection.execute("begin immediate;");
    // Set only after success: "begin" fails inside another transaction, and the destructor must
    // not roll that one back.
    m_open = true;
}

void sqlite3_txn::commit()
{
    m_connection.execute("commit;");
    // If the commit fails, for instance because a reader is busy, m_open stays true: the caller
    // may try again, or the destructor rolls back.
    m_open = false;
}

void sqlite3_txn::rollback()
{
    m_connection.execute("rollback;");
    m_open = false;
}

} // namespace sqlite3x
