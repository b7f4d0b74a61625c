/*
 * Checks the wrappers for SQLite connections, statements, cursors and transactions, and the rescue
 * of rows from a damaged file. Qt Test calls init() before each test function, which replaces m_db
 * by a new database in memory, so no test sees the changes of another. Tests that need a real file
 * put it in a temporary folder that vanishes with its object.
 */
#include "base/Sqlite.h"

#include "base/DatabaseRescue.h"
#include "base/SafeFile.h"

#include <QTemporaryDir>
#include <QTest>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace sqlite3x;

class SqliteTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_db = std::make_unique<sqlite3_connection>(QStringLiteral(":memory:"));
        m_db->run_script("create table t(a, b); insert into t values(1, 'one'); insert into t values(2, 'two')");
    }

    void aScriptRunsWholeAndAStatementAlone()
    {
        // Only the first statement is run: one row is left, not none. The script in init() needs
        // run_script() because it has three.
        m_db->execute("delete from t where a = 1; delete from t");
        QCOMPARE(m_db->execute_int("select count(*) from t"), 1);
        // A query without a row throws, so that a missing value can't be taken for a number.
        QVERIFY_EXCEPTION_THROWN(m_db->execute_int("select a from t where a = 7"), database_error);
    }

    void theLastCursorResetsItsStatement()
    {
        sqlite3_statement statement(*m_db, "select a from t order by a");
        sqlite3_cursor first = statement.execute_reader();
        QVERIFY(first.read());
        // Copies share the position in the statement: after the first has read 1, the second goes
        // on to 2, even though the first is closed by then.
        sqlite3_cursor second = first;
        first.close();
        QVERIFY(second.read());
        QCOMPARE(second.get_int(0), 2);
        QVERIFY_EXCEPTION_THROWN(second.get_int(1), std::out_of_range);
        QVERIFY_EXCEPTION_THROWN(first.read(), database_error);
        // With the last cursor closed the statement starts over, so the next call gets 1 again.
        second.close();
        QCOMPARE(statement.execute_int(), 1);
    }

    void aTransactionLeftByAnExceptionIsUndone()
    {
        try {
            sqlite3_txn transaction(*m_db);
            m_db->execute("delete from t");
            // The table doesn't exist, so the exception leaves the block before commit(), and the
            // destructor of the transaction has to bring both rows back.
            m_db->execute("delete from nowhere");
            transaction.commit();
        } catch (const database_error&) {
        }
        QCOMPARE(m_db->execute_int("select count(*) from t"), 2);
    }

    void aFileOfSomebodyElseDoesntActByItself()
    {
        // If the trigger ran, inserting 3 would delete the rows 1 and 2 and leave a single one.
        m_db->execute("create trigger greed after insert on t begin delete from t where a < new.a; end");
        m_db->execute("insert into t values(3, 'three')");
        QCOMPARE(m_db->execute_int("select count(*) from t"), 3);
    }

    void textsKeepTheirZeroBytes()
    {
        const std::string text("a\0b", 3);
        sqlite3_statement statement(*m_db, "select ?1, ?2, length(?3)");
        // The empty view has to be bound as an empty text. Bound as NULL, its length would be NULL
        // too, and not 0.
        statement.bind_all(text, QStringLiteral("Ἐν ἀρχῇ"), std::string_view());
        sqlite3_cursor row = statement.execute_reader();
        QVERIFY(row.read());
        QCOMPARE(row.get_string(0), text);
        QCOMPARE(row.get_qstring(1), QStringLiteral("Ἐν ἀρχῇ"));
        QVERIFY(!row.is_null(2));
    }

    void onlyThoseWhoWantOneGetANewFile()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath(QStringLiteral("none.db3"));
        using Access = sqlite3_connection::Access;
        QVERIFY_EXCEPTION_THROWN(sqlite3_connection(path, Access::existing), database_error);
        QVERIFY_EXCEPTION_THROWN(sqlite3_connection(path, Access::readOnly), database_error);
        QVERIFY(!QFile::exists(path));
    }

    void whoCountsChangesLeavesOthersTheirLocks()
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("book");
        // A process isn't told of its own locks by F_GETLK, so a child has to ask. The call sets
        // the type to F_UNLCK if nothing is in the way of a write lock on the whole file;
        // otherwise the child exits with 1.
        const auto isLocked = [&path] {
            const pid_t other = ::fork();
            if (other == 0) {
                struct flock lock = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
                ::fcntl(::open(QFile::encodeName(path), O_RDWR), F_GETLK, &lock);
                ::_exit(lock.l_type != F_UNLCK);
            }
            int answer = 0;
            ::waitpid(other, &answer, 0);
            return answer != 0;
        };
        sqlite3_connection writer(path);
        writer.execute("create table t(a)");
        const auto count = [&path] {
            return sqlite3_connection(path, sqlite3_connection::Access::readOnly).change_count();
        };
        const std::uint32_t before = count();
        writer.execute("insert into t values(1)");
        QCOMPARE(count(), before + 1);
        // POSIX drops the locks a process has on a file as soon as it closes any descriptor of
        // that file. Counting from the same process must therefore not cost the writer its lock,
        // which is why isLocked() is asked before and after.
        writer.execute("begin immediate");
        QVERIFY(isLocked());
        QCOMPARE(count(), before + 1);
        QVERIFY(isLocked());
    }

    void whereAFileWasCutOffNoRowsAreMadeUp()
    {
        const std::string table = "create table rows(id integer primary key, a, b)";
        QTemporaryDir folder;
        const QString path = folder.filePath(QStringLiteral("cut.db3"));
        {
            sqlite3_connection file(path);
            file.execute(table);
            file.execute("with recursive n(i) as (select 1 union all select i + 1 from n where i < 500) "
                         "insert into rows select i, 'a text of some length', i from n");
        }
        const QByteArray whole = lm::readFile(path);
        // The end of the file is lost, and with it some rows. More than 400 of the 500 must still
        // arrive.
        lm::writeFile(path, whole.left(whole.size() - 1000));
        m_db->execute(table);
        lm::carryOver(path, *m_db);
        QVERIFY(m_db->execute_int("select count(*) from rows") > 400);
        // Each row was written with a text in a, so a null there would be a row that never
        // existed.
        QCOMPARE(m_db->execute_int("select count(*) from rows where a is null"), 0);
    }

private:
    std::unique_ptr<sqlite3_connection> m_db;
};

QTEST_GUILESS_MAIN(SqliteTest)
#include "SqliteTest.moc"
