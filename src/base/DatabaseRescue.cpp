#include "base/DatabaseRescue.h"

#include "base/Bytes.h"
#include "base/DatabaseCopy.h"
#include "base/DatabasePages.h"
#include "base/SafeFile.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QScopeGuard>
#include <QThread>
#include <QtEndian>

#include <sqlite3.h>

#include <limits>
#include <map>
#include <span>

using sqlite3x::database_error;
using sqlite3x::sqlite3_cursor;
using sqlite3x::sqlite3_statement;
using Connection = sqlite3x::sqlite3_connection;

namespace lm
{

namespace
{

constexpr int patience = 5000;
/// So many keys in turn that lead to damage are taken for the end of a table.
constexpr int mostFaults = 50'000;

constexpr char namesOfTables[] = "select name from sqlite_master where type = 'table' and name not like 'sqlite_%'";

QString mark(const QString& path)
{
    return followLinks(path) + QStringLiteral(".look-through");
}

/// A new database that is complete. Whoever finds it was ended before it had its name.
QString complete(const QString& path)
{
    return followLinks(path) + QStringLiteral(".rescued");
}

std::vector<std::string> readNames(Connection& database, const std::string& sql)
{
    std::vector<std::string> names;
    sqlite3_statement statement(database, sql);
    for (sqlite3_cursor row = statement.execute_reader(); row.read();)
        names.push_back(row.get_string(0));
    return names;
}

std::string columnsOf(const std::string& table)
{
    return "select name from pragma_table_info('" + table + "')";
}

/// Nothing when the next row is damaged.
std::optional<bool> tryRead(sqlite3_cursor& rows)
{
    try {
        return rows.read();
    } catch (const database_error&) {
        return {};
    }
}

class TableRescue
{
public:
    enum class Rows { all, missing };

    TableRescue(Connection& from, Connection& to, const std::string& table, Rows rows = Rows::all)
    {
        std::vector<std::string> columns = readNames(to, columnsOf(table));
        const std::vector<std::string> known = readNames(from, columnsOf(table));
        std::erase_if(columns, [&](const std::string& name) { return std::ranges::find(known, name) == known.end(); });
        std::string names, values;
        for (const std::string& name : columns) {
            names += ',' + name;
            values += ",?";
        }
        m_columns = int(columns.size());
        m_read.emplace(from, "select rowid" + names + " from " + table + " where rowid between ? and ? order by rowid");
        if (m_columns > 0)
            m_insert.emplace(to, (rows == Rows::all ? "insert or replace into " : "insert or ignore into ") + table +
                                     '(' + names.substr(1) + ") values (" + values.substr(1) + ')');
    }

    /// Behind damage it goes on at half the way to the end, and then at what it has left out. False when there was any.
    bool run()
    {
        bool isWhole = true;
        std::vector<std::pair<std::int64_t, std::int64_t>> ranges{{0, std::numeric_limits<std::int32_t>::max()}};
        for (int faults = 0; m_insert && !ranges.empty() && faults < mostFaults; ++faults) {
            auto [first, last] = ranges.back();
            ranges.pop_back();
            sqlite3_cursor rows = m_read->bind_all(first, last).execute_reader();
            std::optional<bool> found = tryRead(rows);
            for (; found.value_or(false); found = tryRead(rows)) {
                const std::int64_t key = rows.get_int64(0);
                if (key >= std::max<std::int64_t>(first, 1) || hasValues(rows))
                    copy(rows);
                first = std::max(first, key + 1);
                faults = 0;
            }
            isWhole &= found.has_value();
            if (!found && first < last) {
                const std::int64_t middle = first + (last - first) / 2;
                ranges.emplace_back(middle + 1, last);
                ranges.emplace_back(first, middle);
            }
        }
        return isWhole;
    }

private:
    /// Where a file was cut off, zeros are read as rows that have nothing but a key, which is out of order.
    bool hasValues(const sqlite3_cursor& row) const
    {
        int values = 0;
        for (int i = 1; i <= m_columns; ++i)
            values += !row.is_null(i);
        return values > 1;
    }

    void copy(const sqlite3_cursor& row)
    {
        for (int i = 1; i <= m_columns; ++i)
            m_insert->bind_value(i, row, i);
        try {
            m_insert->execute();
        } catch (const database_error& error) {
            // A row that can't be true is damaged itself.
            if (error.reason() != database_error::Reason::other)
                throw;
        }
    }

    std::optional<sqlite3_statement> m_read, m_insert;
    int m_columns = 0;
};

/// The answer are those that were damaged.
std::vector<std::string> copyTables(const QString& damaged, Connection& database)
{
    std::vector<std::string> incomplete;
    Connection source(damaged, Connection::Access::existing);
    source.set_busy_timeout(patience);
    // The damaged file stays as it is.
    sqlite3_db_config(source.handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    // Rows may come before those that they refer to.
    database.execute("pragma foreign_keys = off");
    sqlite3x::sqlite3_txn transaction(database);
    for (const std::string& table : readNames(database, namesOfTables)) {
        std::optional<TableRescue> rescue;
        try {
            // A file that was cut off can be read only so.
            source.execute("pragma writable_schema = on");
            rescue.emplace(source, database, table);
        } catch (const database_error&) {
            continue;
        }
        if (!rescue->run())
            incomplete.push_back(table);
    }
    transaction.commit();
    return incomplete;
}

/// Whether that may be a row of the table, whose columns have these declarations.
bool isRowOf(const std::vector<std::string>& columns, const QByteArray& kinds)
{
    return std::ranges::equal(columns, kinds, [](const std::string& column, char kind) {
        const bool isKey = column == "KEY"; // its number isn't stored again
        const bool isNumber = column.find("INT") != std::string::npos;
        return kind == 'n' || (!isKey && (kind == 'i') == isNumber);
    });
}

/// Rows to which nothing leads any longer. They lie in leaves that are whole, so an inner page is made for these in the
/// place of the lost ones. `copy` is a file that may be changed.
void copyLostRows(const QString& copy, Connection& database, const std::vector<std::string>& tables)
{
    const QByteArray content = readFile(copy);
    const int pageSize = database.execute_int("pragma page_size");
    const std::set<quint32> free = findFreePages(content, pageSize);
    std::map<std::string, std::vector<std::string>> columns;
    for (const std::string& table : readNames(database, namesOfTables))
        columns[table] = readNames(database, "select iif(pk and upper(type) = 'INTEGER', 'KEY', upper(type)) "
                                             "from pragma_table_info('" +
                                                 table + "')");
    std::map<std::string, std::vector<Leaf>> leaves;
    for (quint32 page = 2; page <= content.size() / pageSize; ++page) {
        const std::optional<FirstRow> row = free.contains(page) ? std::nullopt : readFirstRow(content, pageSize, page);
        const auto isItsTable = [&](const auto& table) { return row && isRowOf(table.second, row->kinds); };
        if (std::ranges::count_if(columns, isItsTable) == 1)
            leaves[std::ranges::find_if(columns, isItsTable)->first].push_back({row->key, page});
    }
    for (const std::string& table : tables) {
        std::ranges::sort(leaves[table], {}, &Leaf::firstKey);
        for (std::span<const Leaf> left = leaves[table]; !left.empty();) {
            Connection source(copy, Connection::Access::existing);
            source.execute("pragma writable_schema = on");
            const int root = source.execute_int("select rootpage from sqlite_master where name = '" + table + '\'');
            source.close();
            QFile file(copy);
            if (!file.open(QFile::ReadWrite) || !file.seek((root - 1) * qint64(pageSize)) ||
                !writeAll(file, makeInnerPage(left, pageSize)))
                return;
            file.close();
            source.open(copy, Connection::Access::existing);
            source.execute("pragma writable_schema = on");
            TableRescue(source, database, table, TableRescue::Rows::missing).run();
        }
    }
}

bool hasTables(const QString& path)
{
    try {
        Connection database(path, Connection::Access::existing);
        database.set_busy_timeout(patience);
        sqlite3_db_config(database.handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        database.execute("pragma writable_schema = on");
        return database.execute_int("select count(*) from sqlite_master") > 0;
    } catch (const database_error&) {
        return false;
    }
}

/// Databases that were made in the same way have their tables in the same places. In another one, some table has more
/// values in a row than it should, and in what is no database there are no rows.
bool hasTablesOf(Connection& sibling, const QString& path)
{
    QFile data(path);
    const uchar* const content = data.open(QFile::ReadOnly) ? data.map(0, data.size()) : nullptr;
    if (!content)
        return false;
    const QByteArrayView file(content, data.size());
    const int pageSize = sibling.execute_int("pragma page_size");
    bool hasRows = false;
    sqlite3_statement tables(sibling, "select rootpage, (select count(*) from pragma_table_info(main.name)) "
                                      "from sqlite_master as main where type = 'table' and rootpage > 0");
    for (sqlite3_cursor table = tables.execute_reader(); table.read();) {
        const std::optional<FirstRow> row = readFirstRowBelow(file, pageSize, quint32(table.get_int(0)));
        if (row && row->kinds.size() > table.get_int(1))
            return false;
        hasRows |= row.has_value();
    }
    return hasRows;
}

/// They tell where the tables lie, and are taken from the sibling. What else a file has lost that was cut off stays
/// empty.
bool replaceSchema(const QString& path, Connection& sibling)
{
    sqlite3_int64 size = 0;
    const std::unique_ptr<unsigned char, decltype(&sqlite3_free)> bytes(
        sqlite3_serialize(sibling.handle(), "main", &size, 0), sqlite3_free);
    const int pageSize = sibling.execute_int("pragma page_size");
    QFile file(path);
    if (!bytes || size < pageSize || file.size() < pageSize || !file.open(QFile::ReadWrite))
        return false;
    const qint64 end = file.size() / pageSize * pageSize;
    const QByteArray damaged = file.readAll();
    if (!file.resize(end) || !file.resize(std::max<qint64>(end, size)))
        return false;

    unsigned char* const first = bytes.get();
    constexpr int changes = 24, pages = 28, unusedPages = 32, countedAt = 92;
    qToBigEndian(quint32(file.size() / pageSize), first + pages);
    qToBigEndian(quint64(0), first + unusedPages);
    std::copy_n(first + changes, sizeof(quint32), first + countedAt);

    constexpr int columnsOfSchema = 5;
    sqlite3_statement schema(sibling, "select pageno from dbstat where name = 'sqlite_schema'");
    for (sqlite3_cursor page = schema.execute_reader(); page.read();) {
        const auto number = quint32(page.get_int(0));
        // Rows of a table may have come there where an older program made the file.
        const std::optional<FirstRow> row = readFirstRow(damaged, pageSize, number);
        const qint64 at = (number - 1) * qint64(pageSize);
        if ((!row || row->kinds.size() == columnsOfSchema) &&
            !(file.seek(at) && writeAll(file, QByteArrayView(first + at, pageSize))))
            return false;
    }
    return true;
}

} // namespace

bool isEmptied(const QString& path)
{
    constexpr int moment = 500, pause = 20;
    const auto isEmpty = [&path] { return QFile::exists(path) && QFileInfo(path).size() == 0; };
    bool isStillEmpty = isEmpty(); // asked once, else one that appears meanwhile would get no moment
    for (const QDeadlineTimer end(moment); isStillEmpty && !end.hasExpired(); isStillEmpty = isEmpty())
        QThread::msleep(pause);
    if (!isStillEmpty)
        return false;
    try {
        // Whoever has begun to write it may have to wait for a busy disk.
        Connection database(path, Connection::Access::existing);
        database.set_busy_timeout(patience);
        const sqlite3x::sqlite3_txn transaction(database);
        return isEmpty();
    } catch (const database_error& error) {
        return error.reason() != database_error::Reason::busy && isEmpty();
    }
}

bool needsRescue(const QString& path, const TablesToCheck& tables)
{
    const bool isInterrupted = QFile::exists(complete(path));
    if (!QFile::exists(path))
        return isInterrupted;
    if (isEmptied(path))
        return true;
    try {
        Connection database(path, Connection::Access::existing);
        database.set_busy_timeout(patience);
        std::vector<std::string> checks = tables(database);
        if (!checks.empty() && (isInterrupted || QFile::exists(mark(path))))
            checks = {"1"};
        for (const std::string& check : checks)
            if (database.execute_string("pragma quick_check(" + check + ')') != "ok")
                return true;
    } catch (const database_error& error) {
        return error.reason() == database_error::Reason::damaged;
    }
    QFile::remove(complete(path));
    QFile::remove(mark(path));
    removeUnfinished(path);
    return false;
}

void suspectDamage(const QString& path)
{
    QFile(mark(path)).open(QFile::WriteOnly);
}

QString rescueDatabase(const QString& path, const std::function<void(const QString& path)>& make)
{
    const QString whole = complete(path);
    if (!QFile::exists(whole)) {
        const auto clearAway = qScopeGuard([&] { removeUnfinished(path); });
        const QString fresh = unfinished(path);
        make(fresh);
        if (!QFile::rename(fresh, whole))
            throw FileError(whole, QStringLiteral("it can't be made"));
    }
    const bool wasInterrupted = !QFile::exists(path);
    const QString kept = setAside(path);
    if (kept.isEmpty() || !QFile::rename(whole, followLinks(path)))
        throw FileError(path, QStringLiteral("it can't be renamed"));
    QFile::remove(mark(path));
    return wasInterrupted ? path + QStringLiteral(".damaged-…") : kept;
}

void carryOver(const QString& damaged, Connection& database)
{
    const bool hasSchema = hasTables(damaged);
    const std::vector<std::string> incomplete = hasSchema ? copyTables(damaged, database) : std::vector<std::string>();
    if (hasSchema ? incomplete.empty() : !hasTablesOf(database, damaged))
        return;
    const auto removeCopy = qScopeGuard([&] { unfinishedCopy(damaged); });
    const QString copy = unfinishedCopy(damaged);
    // Without it, what could still be read would be taken for lost.
    if (!copyDatabase(damaged, copy))
        throw database_error("there is no room for a copy of it", database_error::Reason::diskFull);
    if (hasSchema)
        copyLostRows(copy, database, incomplete);
    else if (replaceSchema(copy, database))
        copyLostRows(copy, database, copyTables(copy, database));
}

} // namespace lm
