#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

/// SQLite with exceptions for its result codes, and nothing more: no caching, no locking, no retrying.
/// Parameters of a statement count from 1, columns of a row from 0. Texts are UTF-8 as std::string, or QString.
namespace sqlite3x
{

class sqlite3_connection;

class database_error : public std::runtime_error
{
public:
    /// What a user can do something about.
    enum class Reason { other, notOpened, busy, diskFull, damaged, notWritable };

    explicit database_error(const char* message, Reason reason = Reason::other)
        : std::runtime_error(message)
        , m_reason(reason)
    {
    }
    /// With SQLite's message for what just failed on this connection.
    explicit database_error(const sqlite3_connection& connection);

    Reason reason() const { return m_reason; }

private:
    Reason m_reason;
};

class sqlite3_connection
{
public:
    enum class Access { create, existing, readOnly };

    sqlite3_connection() = default;
    explicit sqlite3_connection(const QString& path, Access access = Access::create) { open(path, access); }
    ~sqlite3_connection();
    sqlite3_connection(const sqlite3_connection&) = delete;
    sqlite3_connection& operator=(const sqlite3_connection&) = delete;

    void open(const QString& path, Access access = Access::create);
    bool is_open() const { return m_db != nullptr; }
    /// Fails while a statement of this connection is alive; the connection then stays open.
    void close();

    std::int64_t last_insert_id() const;
    /// Rows that the last statement changed.
    int changes() const;
    void set_busy_timeout(int milliseconds);
    /// How often the file has been changed, by anybody. Whoever opened it otherwise to read that would take all other
    /// connections of this program their locks.
    std::uint32_t change_count() const;
    sqlite3* handle() const;
    /// The disk was away since the file was opened, and is back: what it holds now can't be seen here, even where
    /// reading seems to succeed.
    bool is_cut_off() const;

    /// Every statement of the text in turn; those before a failing one stay applied.
    void run_script(std::string_view sql);
    /// The first statement of the text.
    void execute(std::string_view sql);
    int execute_int(std::string_view sql);
    std::int64_t execute_int64(std::string_view sql);
    double execute_double(std::string_view sql);
    std::string execute_string(std::string_view sql);
    QString execute_qstring(std::string_view sql);
    QByteArray execute_blob(std::string_view sql);

private:
    sqlite3* m_db = nullptr;
    std::uint64_t m_disk = 0; ///< 0 when it isn't known
};

class sqlite3_cursor;

class sqlite3_statement
{
public:
    sqlite3_statement(sqlite3_connection& connection, std::string_view sql);
    ~sqlite3_statement();
    sqlite3_statement(const sqlite3_statement&) = delete;
    sqlite3_statement& operator=(const sqlite3_statement&) = delete;

    /// Values stay bound when the statement runs again.
    void bind_null(int index);
    void bind(int index, int value);
    void bind(int index, std::int64_t value);
    void bind(int index, std::uint32_t value) { bind(index, std::int64_t{value}); }
    void bind(int index, double value);
    void bind(int index, std::string_view text);
    void bind(int index, const char* text) { bind(index, std::string_view(text)); }
    void bind(int index, const QString& text);
    void bind_blob(int index, QByteArrayView bytes);
    /// The value as it stands in a row, perhaps of another database.
    void bind_value(int index, const sqlite3_cursor& row, int column);
    /// bind(1, first), bind(2, second), …
    template <typename... Values>
    sqlite3_statement& bind_all(const Values&... values)
    {
        int index = 0;
        (bind(++index, values), ...);
        return *this;
    }

    sqlite3_cursor execute_reader();
    void execute();
    /// Column 0 of the first row; "nothing to read" when there is none.
    int execute_int();
    std::int64_t execute_int64();
    double execute_double();
    std::string execute_string();
    QString execute_qstring();
    QByteArray execute_blob();

private:
    friend class sqlite3_cursor;
    void check(int result) const;
    sqlite3_cursor first_row();

    sqlite3_connection& m_connection;
    sqlite3_stmt* m_statement = nullptr;
    int m_cursors = 0;
    int m_columns = 0;
};

/// The rows of a statement. The last copy to close puts the statement back to its start.
class sqlite3_cursor
{
public:
    sqlite3_cursor() = default;
    sqlite3_cursor(const sqlite3_cursor& other);
    sqlite3_cursor& operator=(const sqlite3_cursor& other);
    ~sqlite3_cursor() { close(); }

    void close();
    /// Steps to the next row; false behind the last.
    bool read();
    void reset();

    bool is_null(int column) const;
    int get_int(int column) const;
    std::int64_t get_int64(int column) const;
    double get_double(int column) const;
    std::string get_string(int column) const;
    QString get_qstring(int column) const;
    QByteArray get_blob(int column) const;
    std::string get_column_name(int column) const;

private:
    friend class sqlite3_statement;
    explicit sqlite3_cursor(sqlite3_statement& statement);
    sqlite3_stmt* open_statement() const;
    sqlite3_stmt* at(int column) const;

    sqlite3_statement* m_statement = nullptr;
};

/// A change that is undone when it goes out of scope without commit().
class sqlite3_txn
{
public:
    explicit sqlite3_txn(sqlite3_connection& connection, bool begin = true);
    ~sqlite3_txn();
    sqlite3_txn(const sqlite3_txn&) = delete;
    sqlite3_txn& operator=(const sqlite3_txn&) = delete;

    void begin();
    void commit();
    void rollback();

private:
    sqlite3_connection& m_connection;
    bool m_open = false;
};

} // namespace sqlite3x
