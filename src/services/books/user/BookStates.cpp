/*
 * Tells the states of user books apart by what their SQLite files contain. A book without a
 * HISTORY table is known by a hash of its items; one with it has a row for each run, holding the
 * run's name and a count of changes. The newest row, written as name, space and count, is the
 * book's state, and GetRunsSince() looks for that name in another file to see what has been added.
 * BookHistory writes the rows: begin() has to come before the first change, noteChange() after
 * that. The hash becomes the first row, so states noted before there was a table are still found.
 */
#include "books/user/BookStates.h"

#include "base/JoinTexts.h"
#include "books/user/StoredText.h"
#include "books/user/SummaryInfo.h"
#include "locations/InternalUrl.h"
#include "words/TextIn.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QUuid>

using sqlite3x::database_error;
using sqlite3x::sqlite3_cursor;
using sqlite3x::sqlite3_statement;

namespace LMUserBook
{

namespace
{

/// What a section says, whatever number each library has given to the reader's own books.
QByteArray withoutOwnNumbers(const QByteArray& text)
{
    // Pictures are long.
    if (!QStringView(reinterpret_cast<const char16_t*>(text.constData()), text.size() / 2).contains(u"lm://"))
        return text;
    // Every user book number becomes 0, so a link to the same book gives the same text even where
    // two libraries number that book differently.
    const std::string html = unpackText(text);
    const std::string same = RenumberBooks(html, [](std::int32_t book) { return isUserBookNumber(book) ? 0 : book; });
    // packText() only gives a view of the temporary string, so toByteArray() has to copy it before
    // the statement ends.
    return same == html ? text : packText(QString::fromStdString(same)).toByteArray();
}

QString fingerprintOf(sqlite3x::sqlite3_connection& database)
{
    // Four tables are read as one list of three values and a mark, which is 1 for sections. The
    // sorting is needed because "union all" promises no order, and the hash depends on it.
    sqlite3_statement items(database,
                            "select PKID, CAPTION, '', 0 from TOPICS "
                            "union all select PKID, CAPTION, TOPICID, 0 from SUBTOPICS "
                            "union all select PKID, CAPTION, '', 1 from SECTIONS "
                            "union all select PKID, PARENTID, PARENTTYPE, 0 from SECTIONPARENTS order by 1, 2");
    sqlite3_statement findText(database, "select RAWDATA from SECTIONS where PKID = ?"); // too long to be sorted
    QCryptographicHash hash(QCryptographicHash::Sha1);
    for (sqlite3_cursor row = items.execute_reader(); row.read();) {
        const bool isText = row.get_int(3) != 0;
        for (const int column : {0, 1, 2}) {
            QByteArray value = row.get_blob(column);
            // The third column of a section is only a placeholder; its text is fetched by number
            // and takes that place.
            if (isText && column == 2) {
                sqlite3_cursor text = findText.bind_all(row.get_int(0)).execute_reader();
                value = text.read() ? withoutOwnNumbers(text.get_blob(0)) : QByteArray();
            }
            // The length goes before each value, so that neighbours can't run together: "ab", "c"
            // is hashed as "2 ab1 c", but "a", "bc" as "1 a2 bc".
            hash.addData(QByteArray::number(value.size()) + ' ');
            hash.addData(value);
        }
    }
    return QString::fromLatin1(hash.result().toHex());
}

/// Another program may have a table of that name.
bool hasHistory(sqlite3x::sqlite3_connection& database)
{
    return database.execute_int(
               "select count(*) from pragma_table_info('HISTORY') where name in ('PKID', 'RUN', 'CHANGES')") == 3;
}

QString stateOf(sqlite3x::sqlite3_connection& database)
{
    if (!hasHistory(database))
        return {};
    // The highest PKID is the newest run. Names made here contain no space, so the first one
    // separates name and count again.
    sqlite3_statement last(database, "select RUN || ' ' || CHANGES from HISTORY order by PKID desc limit 1");
    sqlite3_cursor row = last.execute_reader();
    return row.read() ? row.get_qstring(0) : QString();
}

// 32 hex digits and 4 hyphens, without braces. Run::writer() relies on newRun() putting this part
// first.
constexpr int lengthOfUuid = 36;

QString newRun()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces) + GetSignOfUser();
}

} // namespace

QString GetSignOfUser()
{
    const QByteArray name = qgetenv("USER");
    // A slash and the first eight hex digits of the hash, nine characters in all.
    return name.isEmpty()
               ? QString()
               : u'/' + QString::fromLatin1(QCryptographicHash::hash(name, QCryptographicHash::Sha1).toHex().first(8));
}

QString GetFingerprint(const QString& database)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::readOnly);
    return fingerprintOf(connection);
}

bool IsEarlierState(const QString& database, const QString& later)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::readOnly);
    sqlite3_statement(connection, "attach database ? as later").bind_all(later).execute();
    // The tables of structure must be contained row by row: "except" leaves the rows that the
    // later book lacks, and a single one decides. Rows that only the later book has do no harm.
    for (const std::string rows : {"PKID, CAPTION from main.TOPICS", "PKID, CAPTION, TOPICID from main.SUBTOPICS",
                                   "PKID, PARENTID, PARENTTYPE from main.SECTIONPARENTS"}) {
        // Turns "main.TOPICS" into "later.TOPICS" and leaves the rest of the query alone.
        const std::string others = std::string(rows).replace(rows.find("main"), 4, "later");
        if (connection.execute_int("select exists (select " + rows + " except select " + others + ")"))
            return false;
    }
    // A left join, so that a section missing from the later book still comes as a row, with nulls
    // on the right, instead of dropping out unnoticed.
    sqlite3_statement sections(connection, "select here.CAPTION, here.RAWDATA, there.CAPTION, there.RAWDATA "
                                           "from main.SECTIONS as here left join later.SECTIONS as there using (PKID)");
    bool hasText = false;
    for (sqlite3_cursor row = sections.execute_reader(); row.read();) {
        const std::string text = unpackText(withoutOwnNumbers(row.get_blob(1)));
        const std::string other = unpackText(withoutOwnNumbers(row.get_blob(3)));
        // With the same words, it may look otherwise on purpose.
        const bool isThere = text == other || (lm::isTextIn(text, other) && !lm::isTextIn(other, text));
        // The caption has to be contained in the later one. The text has to be equal, or contained
        // in the other but not the other way round. One section that fails settles it for the
        // book.
        if (!isThere || !lm::isTextIn(row.get_string(0), row.get_string(2)))
            return false;
        hasText = hasText || !lm::isBlankText(QString::fromStdString(text));
    }
    // A book with nothing but blank texts would fit into many others, so it is not taken for an
    // earlier state.
    return hasText;
}

QString GetState(const QString& database)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::readOnly);
    return stateOf(connection);
}

void ReturnToState(const QString& database, const QString& state)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::existing);
    // Only the name before the space is used. Runs added after it go, and the run itself stays. If
    // the name isn't found, the subquery is null and nothing is deleted.
    sqlite3_statement(connection, "delete from HISTORY where PKID > (select PKID from HISTORY where RUN = ?)")
        .bind_all(state.section(u' ', 0, 0))
        .execute();
}

QString Run::writer() const
{
    // Leaves what newRun() appended to the UUID: the sign of the user, or nothing if he had none.
    return name.mid(lengthOfUuid);
}

std::vector<Run> GetRuns(const QString& database)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::readOnly);
    // The same name and count that BookHistory::begin() would put into the first row, so a state
    // taken now is found after the first change, too.
    if (!hasHistory(connection))
        return {{fingerprintOf(connection), 0}};
    std::vector<Run> runs;
    sqlite3_statement history(connection, "select RUN, CHANGES from HISTORY order by PKID");
    for (sqlite3_cursor row = history.execute_reader(); row.read();)
        runs.push_back({row.get_qstring(0), row.get_int(1)});
    return runs;
}

std::optional<std::vector<Run>> GetRunsSince(const QString& database, const QString& state)
try {
    const std::vector<Run> runs = GetRuns(database);
    // A bare fingerprint has no space, so its count is read as 0, which is what its row has.
    const int changes = state.section(u' ', 1).toInt();
    const auto then = std::ranges::find(runs, state.section(u' ', 0, 0), &Run::name);
    // A lower count here means that the other state has changes of this run which this book never
    // got.
    if (then == runs.end() || then->changes < changes)
        return {};
    // The run itself counts only if it has grown. With runs A 0, B 5, C 2, the state "B 3" gives B
    // and C, "B 5" gives C, and "C 2" an empty list, which is still a yes; "B 7" gives nothing at
    // all.
    return std::vector(then + (then->changes == changes), runs.end());
} catch (const std::exception&) {
    return {};
}

bool GoesOnFrom(const QString& database, sqlite3x::sqlite3_connection& state)
try {
    const QString then = stateOf(state);
    // GetRunsSince() turns its own errors into nothing, so the handler below is for those from
    // reading the open connection.
    return GetRunsSince(database, then.isEmpty() ? fingerprintOf(state) : then).has_value();
} catch (const database_error&) {
    return false;
}

void NoteArrival(const QString& database, const QString& former)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::existing);
    // Makes sure of the table, with the fingerprint as its first row, before anything is added to
    // it.
    BookHistory(connection).begin();
    if (former.isEmpty()) {
        // The -1 marks an arrival, see Run::isArrival(). It stays, because noteChange() counts
        // only in runs that it has started itself.
        sqlite3_statement(connection, "insert into HISTORY (RUN, CHANGES) values (?, -1)").bind_all(newRun()).execute();
        return;
    }
    sqlite3_statement(connection, "attach database ? as former").bind_all(former).execute();
    // The former book may have no history. Otherwise its arrivals are added at the end in their
    // old order, without those that this book has already.
    if (connection.execute_int("select count(*) from former.sqlite_master where name = 'HISTORY'"))
        connection.execute("insert into main.HISTORY (RUN, CHANGES) select RUN, CHANGES from former.HISTORY "
                           "where CHANGES < 0 and RUN not in (select RUN from main.HISTORY) order by PKID");
}

void ForgetRuns(const QString& database)
{
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::existing);
    // From now on GetRuns() falls back to the fingerprint, and states from the old runs are no
    // longer found.
    connection.execute("drop table if exists HISTORY");
}

bool HasItemsOf(const QString& database, const QString& former)
try {
    sqlite3x::sqlite3_connection connection(database, sqlite3x::sqlite3_connection::Access::readOnly);
    sqlite3_statement(connection, "attach database ? as former").bind_all(former).execute();
    // Compares the numbers of sections only: new ones in this book don't matter, but one that is
    // gone makes it false.
    return connection.execute_int("select exists (select PKID from former.SECTIONS except "
                                  "select PKID from main.SECTIONS)") == 0;
} catch (const database_error&) {
    return false;
}

std::uint32_t CountChanges(const QString& database)
try {
    if (!QFileInfo(database).isFile()) // whoever opens a pipe waits
        return 0;
    return sqlite3x::sqlite3_connection(database, sqlite3x::sqlite3_connection::Access::readOnly).change_count();
} catch (const database_error&) {
    return 0;
}

void BookHistory::begin()
{
    if (hasHistory(m_database))
        return;
    QString before;
    try {
        // Has to happen before the change is written, or the first row would name the new text
        // instead of the one that copies have.
        before = fingerprintOf(m_database);
    } catch (const database_error&) {
        // What is damaged can still be written on.
    }
    // A table of that name without the three columns would make the next statement fail.
    m_database.execute("drop table if exists HISTORY");
    m_database.execute("create table HISTORY (PKID integer primary key, RUN text, CHANGES integer)");
    sqlite3_statement(m_database, "insert into HISTORY (RUN, CHANGES) values (?, 0)").bind_all(before).execute();
}

void BookHistory::noteChange()
{
    // Counts on only while our run is the newest row. On the first call, after interrupt(), or
    // when another run has been added since, no row fits.
    sqlite3_statement(m_database, "update HISTORY set CHANGES = CHANGES + 1 where RUN = ? and "
                                  "PKID = (select max(PKID) from HISTORY)")
        .bind_all(m_run)
        .execute();
    if (m_database.changes() > 0)
        return;
    // Starts a new run at 1, since this change is its first. Two changes, interrupt() and one more
    // give X 2 and Y 1.
    m_run = newRun();
    sqlite3_statement(m_database, "insert into HISTORY (RUN, CHANGES) values (?, 1)").bind_all(m_run).execute();
}

} // namespace LMUserBook
