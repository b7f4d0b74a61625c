/*
 * Puts a store of notes and bookmarks through killed processes, full and vanished disks, replaced,
 * locked or damaged files and backups, and checks what can be read afterwards. Each test starts
 * with an empty temporary folder, and opening a store creates the file in it. Tests that damage a
 * file mostly close their store first, write bytes over the file, call the rescue or restore
 * functions and open it again to count the notes of book 7. The executable is its own helper, too:
 * started with --write, it runs no test but writes notes until it is killed or can't go on.
 */
#include "userdata/AnnotationStore.h"

#include "base/DatabaseRescue.h"
#include "base/Drive.h"
#include "base/SafeFile.h"
#include "base/tests/FullDisk.h"
#include "base/tests/ReadOnlyFolder.h"
#include "core/Unread.h"
#include "userdata/NotesManager.h"
#include "userdata/UserDataBackup.h"

#include <QCoreApplication>
#include <QProcess>
#include <QScopeGuard>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <cstdio>
#include <cstdlib>
#include <thread>

#include <sqlite3.h>

#include <fcntl.h>
#include <unistd.h>

using lm::BookId;

namespace
{

// The note is built anew on each call, so each successful call adds one note, and they all belong
// to book 7, whose notes the tests count. False means that this note wasn't stored.
bool addNote(CLMAnnotationStore& store, const std::string& text)
{
    CLMNote note({BookId(7), 1}, text);
    return store.UpdateNote(note);
}

/// What the test starts in a process of its own and kills: it writes notes and says of each when it is stored.
int writeUntilKilled(const QString& path)
{
    CLMAnnotationStore store;
    // The result needs no check: a store that didn't open refuses the first note, and the process
    // then ends with code 1.
    store.Open(path);
    for (int i = 0;; ++i) {
        // With 5000 letters a note is longer than a page of 4096 bytes, so a kill can also come
        // while only a part of a note is written.
        if (!addNote(store, "note " + std::to_string(i) + std::string(5000, 'x')))
            std::_Exit(1); // closes nothing, as if it was killed
        // The line follows the storing, so there are at most as many lines as stored notes. A kill
        // between the two leaves one note without its line.
        std::printf("%d\n", i);
        // Output into a pipe is buffered in blocks. Without the flush, the lines would reach the
        // test late and those in the buffer would be lost with the kill.
        std::fflush(stdout);
    }
}

} // namespace

class UserDataTest : public QObject
{
    Q_OBJECT

private slots:
    // Runs before each test function and each row of its data. Assigning m_folder deletes the
    // folder of the test before, and nothing exists at m_path until a test creates it.
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_path = m_folder->filePath(QStringLiteral("userdata.db3"));
    }

    // The five runs work on the same file, so each writer has to go on from what a killed one
    // left. They are killed after at least 3, 6, 9, 12 and 15 lines.
    void whatWasStoredOutlivesAKilledProgram()
    {
        for (int run = 1; run <= 5; ++run) {
            QProcess writer;
            writer.start(QCoreApplication::applicationFilePath(), {QStringLiteral("--write"), m_path});
            int stored = 0;
            while (stored < 3 * run) {
                QVERIFY(writer.waitForReadyRead());
                stored += int(writer.readAll().count('\n'));
            }
            writer.kill();
            QVERIFY(writer.waitForFinished());
            // Lines that were still in the pipe at the kill stand for stored notes. Left out, they
            // would make the count of notes look too high below.
            stored += int(writer.readAll().count('\n'));
            m_stored += stored;

            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path));
            const auto notes = int(store.GetNotesInRange(BookId(7)).size());
            // If 5 lines were read in the first run, 5 or 6 notes are right: the sixth was stored,
            // but the kill came before its line. Fewer than 5 means that a note was lost.
            QVERIFY2(notes >= m_stored && notes <= m_stored + 1, qPrintable(QString::number(notes)));
            // Takes over the note that had no line, so that the allowance stays at one in the next
            // run instead of adding up.
            m_stored = notes;
            // Every note text starts with this word, so the search has to find as many notes as
            // there are. A kill must not part a note from its words.
            QCOMPARE(store.FindNoteWord(QStringLiteral("note"), {}).size(), std::size_t(notes));
            QVERIFY(lm::checkUserDataBackup(m_path).isEmpty());
        }
    }

    void aFullDiskLosesNothingThatWasStored()
    {
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QVERIFY(addNote(store, "before"));
        QSignalSpy failed(&store, &CLMAnnotationStore::failed);
        {
            // The limit lies 10,000 bytes above the present size of the file, far too little for
            // the note of 500,000 bytes that follows. It ends with this block.
            const FullDisk full(QFileInfo(m_path).size() + 10'000);
            QVERIFY(!addNote(store, std::string(500'000, 'x')));
            // The failure is told once, with a text for the reader, and the note stored before can
            // still be read while the disk is full.
            QCOMPARE(failed.size(), 1);
            QVERIFY(!failed.at(0).at(0).toString().isEmpty());
            QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        }
        // The same store has to take notes again as soon as there is room, without being opened
        // anew.
        QVERIFY(addNote(store, "after"));
        QVERIFY(store.Open(m_path));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 2u);
    }

    /// Only other programs make them fail.
    void changesWaitForEachOtherOnASlowDisk()
    {
        // The using declaration makes change() callable from the test, which can so keep a change
        // going for as long as it likes.
        struct Slow : lm::UserDataStore {
            using UserDataStore::change;
        } slow;
        CLMAnnotationStore store;
        QVERIFY(slow.Open(m_path) && store.Open(m_path));
        std::thread thread([&slow] {
            slow.change([](auto&) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1500));
                return true;
            });
        });
        // Gives the thread time to get into its change. The note then comes about 1.4 seconds
        // before the end of it and has to wait instead of failing.
        QTest::qWait(100);
        const bool isStored = addNote(store, "meanwhile");
        // Join before the check: a failed QVERIFY leaves the function at once, and destroying a
        // thread that wasn't joined would end the whole program.
        thread.join();
        QVERIFY(isStored);
    }

    void theReaderGoesOnWhileTheDiskTakesHisMarks()
    {
        CLMAnnotationStore store, other;
        QVERIFY(store.Open(m_path) && other.Open(m_path));
        // A connection of its own, past the stores, sees only what has really got into the file.
        sqlite3x::sqlite3_connection file(m_path);
        const auto countStored = [&file] { return file.execute_int("select count(*) from BOOKMARKS"); };
        CLMBookMark first({BookId(7), 1}, 5), second({BookId(7), 1}, 6), third({BookId(7), 1}, 7);
        QVERIFY(store.UpdateBookmark(first) && store.UpdateBookmark(second));
        QVERIFY(store.DeleteBookmark(first));
        // Both updates and the deletion were accepted, but none of them is in the file yet.
        QCOMPARE(countStored(), 0);
        // Both stores already show the outcome, the second mark alone, so a change that still
        // waits is known to the other store on the same file, too.
        for (const CLMAnnotationStore* const reader : {&store, &other}) {
            QCOMPARE(reader->GetAllBookmarks().size(), 1u);
            QCOMPARE(reader->GetAllBookmarks()[0].GetId(), second.GetId());
        }
        QVERIFY(addNote(other, "later")); // so what was done before it is stored, too
        // Two marks added and one deleted leave one row. A change that skipped the waiting ones
        // would leave the count at 0.
        QCOMPARE(countStored(), 1);
        QVERIFY(store.UpdateBookmark(third));
        // No further note pushes this mark into the file. The macro runs the event loop and asks
        // again until the count is right or its time is up.
        QTRY_COMPARE(countStored(), 2);
        QCOMPARE(store.GetAllBookmarks().size(), 2u);
    }

    void aMarkThatAnotherProgramForestalledIsTold()
    {
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QSignalSpy failed(&store, &CLMAnnotationStore::failed), opened(&store, &CLMAnnotationStore::opened);
        CLMBookMark mark({BookId(7), 1}, 5);
        QVERIFY(store.UpdateBookmark(mark));
        // Writes a bookmark straight into the file while the mark above may still wait to be
        // stored, so the file is no longer what the waiting changes started from.
        sqlite3x::sqlite3_connection(m_path).execute(
            "insert into BOOKMARKS (BOOKID, SECTIONKEY, POSITION, NAME, MTEXT, CREATED, AROUND, COLOR, WORDCOUNTER) "
            "values (7, 2, 3, 'theirs', '', '', '', 0, 1)");
        QVERIFY(store.DeleteBookmark(mark));
        // Two changes were made, the mark and its deletion, and both signals come twice.
        QTRY_COMPARE(opened.size(), 2);
        QCOMPARE(failed.size(), 2);
        // What the file holds wins. The deletion was meant for the store's own mark and must not
        // take away the row of the other program.
        QCOMPARE(store.GetAllBookmarks().size(), 1u);
        QCOMPARE(store.GetAllBookmarks()[0].GetName(), "theirs");
    }

    void whatGoesToADeletedFileIsNotStored()
    {
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QVERIFY(addNote(store, "before"));
        // On Linux an open file stays usable under its new name, so a write could seem to succeed
        // although nothing is at m_path any more. The store has to notice that and refuse.
        QVERIFY(QFile::rename(m_path, m_path + u'x'));
        QVERIFY(!addNote(store, "after"));
        QVERIFY2(store.GetProblem().contains("deleted or replaced"), qPrintable(store.GetProblem()));
        lmnotes::CNotesManager notes(store);
        CLMNote note({BookId(7), 1}, "after");
        // The manager has to hand the reason on to its caller, as the reader would otherwise
        // believe the note to be saved.
        QVERIFY(notes.SaveNoteText(note).contains("deleted or replaced"));
        // Nor may the refused writes create a new file in the old place.
        QVERIFY(!QFile::exists(m_path));
    }

    // Plays a program that puts another version of the file in place while two stores have it
    // open. In the end both versions must exist whole: the one with 100 notes at m_path, the one
    // with the single note beside it.
    void aVersionThatComesFromElsewhereStaysWhole()
    {
        const QString other = m_path + u'x';
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(other));
            for (int i = 0; i < 100; ++i)
                QVERIFY(addNote(store, std::string(500, 'x')));
        }
        {
            CLMAnnotationStore store, second;
            QVERIFY(store.Open(m_path) && second.Open(m_path) && addNote(store, "here"));
            // std::rename replaces a file that exists, while QFile::rename would refuse to.
            QCOMPARE(std::rename(QFile::encodeName(other), QFile::encodeName(m_path)), 0);
            QTRY_VERIFY(QFile::exists(m_path + QStringLiteral(".replaced"))); // at once, as the program may be killed
            lmnotes::CNotesManager notes(store);
            CLMNote note({BookId(7), 1}, "after");
            QVERIFY(notes.SaveNoteText(note).contains("deleted or replaced"));
        }
        // The first rescue tells under which name the former notes are kept. The second has
        // nothing left to do, so it returns an empty text and makes no second copy.
        QVERIFY(lm::rescueUserData(m_path).contains("Annotations before"));
        QCOMPARE(lm::rescueUserData(m_path), QString());
        const QDir folder = QFileInfo(m_path).dir();
        const QStringList former = folder.entryList({"Annotations before *"});
        QCOMPARE(lm::findFormerAnnotations(m_path), folder.filePath(former.value(0)));
        QCOMPARE(former.size(), 1);
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        // The version that came has its 100 notes and the former one its single note: nothing was
        // mixed.
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 100u);
        QVERIFY(store.Open(folder.filePath(former.front())));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    void notesOutliveTheirFolder()
    {
        // The file lies one folder deeper than elsewhere, so that its folder can be removed while
        // m_folder stays.
        const QString data = m_folder->filePath("data"), path = data + "/userdata.db3";
        QVERIFY(QDir().mkpath(data));
        lm::followDrive(data);
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(path) && addNote(store, "here"));
            // The store still has the file open here, so on Linux its contents outlast the removal
            // until the store is closed at the end of the block.
            QVERIFY(QDir(data).removeRecursively());
        }
        QVERIFY(lm::rescueUserData(path).contains("Annotations before"));
    }

    // Here the process that has the file open gets no chance to close it: its next write is
    // refused and it exits without running destructors.
    void aVersionThatComesBeforeTheProgramIsKilledStaysWhole()
    {
        const QString other = m_path + u'x';
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(other));
            for (int i = 0; i < 30; ++i)
                QVERIFY(addNote(store, "there"));
        }
        const QByteArray bytes = lm::readFile(other);
        QProcess writer;
        writer.start(QCoreApplication::applicationFilePath(), {QStringLiteral("--write"), m_path});
        // Waits for at least 10 stored notes, so that the writer is surely at work on the file
        // when the other version takes its place.
        for (int stored = 0; stored < 10; stored += int(writer.readAll().count('\n')))
            QVERIFY(writer.waitForReadyRead());
        QCOMPARE(std::rename(QFile::encodeName(other), QFile::encodeName(m_path)), 0);
        QVERIFY(writer.waitForFinished()); // it can't write any more
        lm::rescueUserData(m_path);
        QVERIFY(CLMAnnotationStore().Open(m_path));
        // Opening must not play anything into the new version that the writer left beside the old
        // one, such as a journal. Comparing bytes shows more than counting notes would.
        QVERIFY(lm::readFile(m_path) == bytes);
    }

    void aFileThatCantBeUsedIsLeftAlone_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QString>("problem");
        QTest::newRow("no database") << QByteArray("Dear diary, this is no database at all.") << "damaged";
        // 9000 bytes are two pages of 4096 and 808 bytes of a third: the beginning is right, but
        // the file is shorter than it says itself.
        QTest::newRow("cut off") << validFile().left(9000) << "damaged";
        QByteArray newer = validFile();
        // SQLite keeps this number in the bytes 60 to 63, the highest first, so byte 63 is the
        // lowest one.
        newer[63] = 99; // the version of its tables
        QTest::newRow("from a newer version") << newer << "newer";
        QByteArray impossible = validFile();
        // Byte 60 is the highest of the four. 0xFF sets the sign bit, which makes the number
        // negative.
        impossible[60] = char(0xFF);
        QTest::newRow("from a version below zero") << impossible << "damaged";
    }

    void aFileThatCantBeUsedIsLeftAlone()
    {
        QFETCH(QByteArray, content);
        QFETCH(QString, problem);
        lm::writeFile(m_path, content);
        CLMAnnotationStore store;
        QSignalSpy failed(&store, &CLMAnnotationStore::failed);

        QVERIFY(!store.Open(m_path));
        QVERIFY2(store.GetProblem().contains(problem), qPrintable(store.GetProblem()));
        QVERIFY(store.GetNotesInRange(BookId(7)).empty());
        // A failed Open only returns false and keeps its reason for GetProblem(). The signal comes
        // with the first change that is refused, and with the same text.
        QCOMPARE(failed.size(), 0);
        QVERIFY(!addNote(store, "x"));
        QCOMPARE(failed.at(0).at(0).toString(), store.GetProblem());
        // Neither the attempt to open nor the refused note may change a byte, as the file may
        // belong to another version or still be rescued.
        QCOMPARE(lm::readFile(m_path), content);
    }

    void whatBecameWritableIsWritten()
    {
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        {
            const ReadOnlyFolder data(m_folder->path());
            // Opening succeeds although nothing can be written. The store can be read, and only
            // changes are refused.
            QVERIFY(store.Open(m_path));
            QVERIFY(!addNote(store, "too early"));
        }
        // The store isn't opened again after the folder became writable, so it has to find that
        // out by itself. The count of 1 shows that the refused note didn't turn up later.
        QVERIFY(addNote(store, "now"));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    void aLockedFileIsReadAndLosesNothing()
    {
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QVERIFY(addNote(store, "before"));
        {
            sqlite3x::sqlite3_connection other(m_path);
            // This lock keeps other writers out but lets readers in, so the count works and the
            // note is refused.
            other.execute("begin immediate");
            QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
            QVERIFY(!addNote(store, "meanwhile"));
            QVERIFY2(store.GetProblem().contains(QLatin1String("in use")), qPrintable(store.GetProblem()));
        }
        // The other connection is gone with its block, and its unfinished transaction with it, so
        // the file is free again.
        QVERIFY(addNote(store, "after"));
    }

    void aDamagedFileGivesWhatItStillHolds_data()
    {
        QTest::addColumn<int>("from"); // in hundredths of the file
        QTest::addColumn<int>("pages");
        // A lower bound, as it depends on the layout of the file which notes a page takes with it.
        // For the first page all 100 are asked for: it holds the header and the list of tables,
        // but no notes.
        QTest::addColumn<int>("least"); // notes of 100
        QTest::newRow("a page in the middle") << 50 << 1 << 90;
        QTest::newRow("many pages") << 30 << 30 << 30;
        QTest::newRow("the last pages") << 90 << 1000 << 50;
        QTest::newRow("cut off") << 70 << 0 << 30;
        QTest::newRow("the first page") << 0 << 1 << 100;
    }

    void aDamagedFileGivesWhatItStillHolds()
    {
        QFETCH(int, from);
        QFETCH(int, pages);
        QFETCH(int, least);
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path));
            // The lengths go from 0 to 4500 letters, for example 1500 for i = 3 and 0 for i = 10.
            // So some notes share a page and others need more than one, and the damage meets both
            // kinds.
            for (int i = 1; i <= 100; ++i)
                QVERIFY(addNote(store, "grace " + std::string(i % 10 * 500, 'x')));
            std::vector<CLMBookMark> marks;
            for (int i = 1; i <= 500; ++i)
                marks.emplace_back(CLMBookLocation(BookId(7), i), lm::WordRange{3, 4}, 255);
            QVERIFY(store.UpdateBookmarks(marks));
        }
        constexpr int pageSize = 4096;
        QByteArray damaged = lm::readFile(m_path);
        // Counts in whole pages so that the damage starts where a page does: with 200 pages and
        // from = 50, 200 * 50 / 100 = 100, which is byte 409,600.
        const qsizetype at = damaged.size() / pageSize * from / 100 * pageSize;
        // The row with 1000 pages wants everything up to the end. Of 200 pages, 20 are left behind
        // the 90 percent, so 20 are taken.
        const qsizetype length = std::min<qsizetype>(pages * pageSize, damaged.size() - at);
        // No pages means that the file is cut off here. In the other rows it keeps its length.
        damaged = pages ? damaged.replace(at, length, QByteArray(length, '?')) : damaged.left(at);

        QSet<QString> names;
        // The same damage comes twice, and the second rescue must not write over the copy that the
        // first one kept.
        for (int time = 1; time <= 2; ++time) {
            lm::writeFile(m_path, damaged);
            // A damaged file must not become a backup, so this has to return a problem.
            QVERIFY(!lm::backUpUserData(m_path, m_folder->filePath(QStringLiteral("backup.db3"))).isEmpty());
            lm::suspectDamage(m_path);
            const QString told = lm::rescueUserData(m_path);
            QVERIFY2(lm::findUnread().contains(told), "the program may be killed before somebody reads it");
            for (const QString& name : QDir(m_folder->path()).entryList({QStringLiteral("userdata.db3.damaged-*")})) {
                QCOMPARE(lm::readFile(m_folder->filePath(name)), damaged);
                names += name;
            }
            // One kept copy after the first time and two after the second, each with exactly the
            // damaged bytes.
            QCOMPARE(names.size(), time);
            // The message has to name a kept copy. The full stop behind the name rules out that
            // only the beginning of a longer name is matched.
            QVERIFY2(std::ranges::any_of(names, [&](const QString& name) { return told.contains(name + u'.'); }),
                     qPrintable(told));
            QCOMPARE(lm::rescueUserData(m_path), QString());
            QVERIFY(lm::checkUserDataBackup(m_path).isEmpty());

            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path));
            const std::size_t notes = store.GetNotesInRange(BookId(7)).size();
            QVERIFY2(int(notes) >= least, qPrintable(told));
            // The search has to fit the notes that were saved: all of them are found, and none
            // that was lost.
            QCOMPARE(store.FindNoteWord(QStringLiteral("grace"), {}).size(), notes);
            QVERIFY(addNote(store, "goes on"));
        }
    }

    void notesOutliveEachPageThatListsTheTables()
    {
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, "grace"));
        }
        // Read after the store was closed, so that nothing is still in a journal beside the file.
        const QByteArray whole = lm::readFile(m_path);
        std::vector<int> pages;
        {
            sqlite3x::sqlite3_connection database(m_path);
            // dbstat is a table of SQLite itself with a row for each page in use. This asks for
            // those that hold the list of tables.
            sqlite3x::sqlite3_statement list(database, "select pageno from dbstat where name = 'sqlite_schema'");
            for (sqlite3x::sqlite3_cursor page = list.execute_reader(); page.read();)
                pages.push_back(page.get_int(0));
        }
        // Makes sure that the list is spread over several pages. If it fitted on one, the loop
        // would only repeat the damage to the first page.
        QVERIFY(pages.size() > 2);
        for (const int page : pages) {
            constexpr int pageSize = 4096;
            QByteArray damaged = whole;
            // Starts from the whole file each time, so one page is damaged at once. Pages count
            // from 1: page 3 starts at byte 2 * 4096 = 8192.
            lm::writeFile(m_path, damaged.replace((page - 1) * pageSize, pageSize, QByteArray(pageSize, '\0')));
            QVERIFY(!lm::rescueUserData(m_path).isEmpty());
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path));
            QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        }
    }

    /// Pages that lead to notes hold none themselves. In a file that was cut off, many are behind the end.
    void notesOutliveWhatLeadsToThem()
    {
        // About a dozen such rows fit on a page, so 3000 of them fill well over two hundred pages,
        // and other pages have to lead to them.
        constexpr int notes = 3000;
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path));
            sqlite3x::sqlite3_connection database(m_path);
            // One transaction for all rows, as each of the 3000 would otherwise be committed to
            // the disk by itself.
            sqlite3x::sqlite3_txn transaction(database);
            for (int i = 0; i < notes; ++i)
                database.execute(
                    "insert into NOTES (BOOKID, SECTIONKEY, POSITION, NAME, TEXT, CREATED, CHANGED) values "
                    "(7, 1, -1, 'one', '" +
                    std::string(300, 'x') + "', '', '')");
            transaction.commit();
        }
        const QByteArray whole = lm::readFile(m_path);
        sqlite3x::sqlite3_connection database(m_path);
        // The root is the page where every search in the table begins. Filled with zeros, it
        // leaves the pages with the notes whole but without a way to them.
        const int root = database.execute_int("select rootpage from sqlite_master where name = 'NOTES'");
        // Closed before the file is written over, so that no connection works on the changed
        // bytes.
        database.close();
        constexpr int pageSize = 4096;
        QByteArray damaged = whole;
        damaged.replace((root - 1) * pageSize, pageSize, QByteArray(pageSize, '\0'));
        // Without its root the table must still give all 3000 notes. Of half the file at least
        // 1000 are asked for, as the notes behind the cut are gone.
        for (const auto& [bytes, least] : {std::pair(damaged, notes), {whole.left(whole.size() / 2), notes / 3}}) {
            lm::writeFile(m_path, bytes);
            QVERIFY(!lm::rescueUserData(m_path).isEmpty());
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path));
            const int left = int(store.GetNotesInRange(BookId(7)).size());
            QVERIFY2(left >= least, qPrintable(QString::number(left)));
        }
    }

    // In a file with one note, half is mostly the list of tables. The note lies near the
    // beginning, so the cut must not cost it.
    void fewNotesOutliveHalfOfTheirFile()
    {
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, "grace"));
        }
        const QByteArray whole = lm::readFile(m_path);
        lm::writeFile(m_path, whole.left(whole.size() / 2));
        QVERIFY(!lm::rescueUserData(m_path).isEmpty());
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    void aRescueWaitsForRoom()
    {
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, std::string(500'000, 'x')));
        }
        constexpr int pageSize = 4096;
        lm::writeFile(m_path, lm::readFile(m_path).replace(0, pageSize, QByteArray(pageSize, '?')));
        const QByteArray damaged = lm::readFile(m_path);
        {
            // 300,000 bytes are enough for a new file without notes but not for the note of
            // 500,000. The rescue must not settle for the empty one and has to ask for room.
            const FullDisk full(300'000);
            QVERIFY2(lm::rescueUserData(m_path).contains("Make room"), "there is room for an empty one");
        }
        // Until the rescue succeeds, the damaged file is all there is of the note, so it has to
        // stay as it was. The same call then works once there is room.
        QCOMPARE(lm::readFile(m_path), damaged);
        QVERIFY(!lm::rescueUserData(m_path).isEmpty());
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    void aFirstStartOnAFullDiskLeavesNoDamage()
    {
        {
            const FullDisk full(0);
            QVERIFY(!CLMAnnotationStore().Open(m_path));
        }
        // An emptied file is told as a loss, as anEmptiedFileIsTold shows. A creation that failed
        // must leave nothing that is taken for one.
        QCOMPARE(lm::rescueUserData(m_path), QString());
        QVERIFY(CLMAnnotationStore().Open(m_path));
    }

    void whatAnotherProgramHeldAtTheStartComesBack()
    {
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, "before"));
        }
        sqlite3x::sqlite3_connection other(m_path);
        other.execute("begin exclusive");
        CLMAnnotationStore store;
        QVERIFY(!store.Open(m_path));
        QSignalSpy opened(&store, &CLMAnnotationStore::opened);
        // Waiting runs the event loop, in which the store may try again. As long as the other
        // program holds the file, it must not say that it is open.
        QVERIFY2(!opened.wait(6'000), "it is still held");
        other.execute("rollback");
        // Nobody calls Open() again: after the rollback the store has to open the file by itself
        // and say so.
        QVERIFY(opened.wait(10'000));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
    }

    void notesAreThereAgainWithTheirDisk_data()
    {
        QTest::addColumn<bool>("isRead");
        QTest::newRow("read") << true;
        QTest::newRow("written") << false;
    }
    void notesAreThereAgainWithTheirDisk()
    {
        QFETCH(bool, isRead);
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path) && addNote(store, "before"));
        // From here on the store's descriptor is dead, but the file is still at its path. The
        // first access, be it reading or writing, has to find the way back without a call of
        // Open().
        takeDiskOut();
        if (isRead)
            QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        else
            QVERIFY(addNote(store, "after"));
    }

    void anEmptiedFileIsTold()
    {
        lm::writeFile(m_path, {});
        QVERIFY(!lm::rescueUserData(m_path).isEmpty());
        // The loss is told once. The second call finds nothing to tell, and the file can be
        // opened.
        QCOMPARE(lm::rescueUserData(m_path), QString());
        QVERIFY(CLMAnnotationStore().Open(m_path));
    }

    /// A rescue ends with three changes of names.
    void aRescueThatWasKilledIsFinished()
    {
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, "here"));
        }
        // The state between two of the renames: nothing at m_path, and the finished file still
        // under its interim name. The next rescue has to put it in place and tell of it.
        QVERIFY(QFile::rename(m_path, m_path + QStringLiteral(".rescued")));
        QVERIFY(!lm::rescueUserData(m_path).isEmpty());
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        QCOMPARE(lm::rescueUserData(m_path), QString());
    }

    /// As into a folder that is kept alike on two computers: whatever takes the place of the file has to go there, too.
    void linksStay()
    {
        const QDir folder(m_folder->path());
        const QString there = folder.filePath(QStringLiteral("cloud/notes.db3"));
        // The link is made before the file it leads to exists. The store then creates that file
        // through the link.
        QVERIFY(folder.mkdir(QStringLiteral("cloud")) && QFile::link(there, m_path));
        const auto holdsNote = [this] {
            CLMAnnotationStore store;
            return store.Open(m_path) && store.GetNotesInRange(BookId(7)).size() == 1;
        };
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, "here"));
        }
        constexpr int pageSize = 4096;
        lm::writeFile(there, lm::readFile(there).replace(0, pageSize, QByteArray(pageSize, '?')));
        // The message has to name the place of the real file, as that is where the rescue works
        // and what the reader has to look for.
        QVERIFY(lm::rescueUserData(m_path).contains(there));
        QVERIFY(holdsNote());
        // A rescue that was killed
        QVERIFY(QFile::rename(there, there + QStringLiteral(".rescued")));
        // The interim file lies beside the real one and not beside the link, so the rescue has to
        // follow the link before it looks for it.
        QVERIFY(!lm::rescueUserData(m_path).isEmpty());
        QVERIFY(holdsNote());
        const QString backup = folder.filePath(QStringLiteral("backup.db3"));
        QVERIFY(QFile::link(folder.filePath(QStringLiteral("cloud/backup.db3")), backup));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        // Nothing may be left beside the links. QDir::System also lists links that lead nowhere,
        // so a broken one would show up as well.
        QCOMPARE(folder.entryList(QDir::Files | QDir::System), QStringList({"backup.db3", "userdata.db3"}));
        QCOMPARE(QFileInfo(m_path).symLinkTarget(), there);
        // size() follows the link, so more than 0 means that the backup has got to the other
        // folder.
        QVERIFY(QFileInfo(backup).isSymLink() && QFileInfo(backup).size() > 0);
    }

    void whatAKilledRestoreLeftDoesntComeIntoTheNext()
    {
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path) && addNote(store, "saved"));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        QVERIFY(addNote(store, "later"));
        {
            sqlite3x::sqlite3_connection other(backup + u'x');
            other.run_script("pragma journal_mode = wal; create table NOTES (a)");
            // Copied while the connection is open, as SQLite deletes this journal when the last
            // one closes. Under its new name it looks like what a killed restore left behind, and
            // it holds an empty table NOTES.
            QVERIFY(QFile::copy(backup + QStringLiteral("x-wal"), m_path + QStringLiteral(".new-wal")));
        }
        QCOMPARE(lm::restoreUserData(backup, m_path), QString());
        QVERIFY(store.Open(m_path));
        // Only "saved" may be there. 2 would mean that nothing was restored, and 0 that the old
        // journal got into the restored file.
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        // The same leftover without a journal. The rescue has to clear it away without telling the
        // reader, as no notes are lost.
        QVERIFY(QFile::copy(backup, m_path + QStringLiteral(".new")));
        QCOMPARE(lm::rescueUserData(m_path), QString());
        QCOMPARE(QDir(m_folder->path()).entryList({"*.new*", "*.copy*"}), QStringList());
    }

    void aFullDiskKeepsTheBackupThatIsThere()
    {
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path) && addNote(store, "saved"));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        const QByteArray saved = lm::readFile(backup);
        QVERIFY(addNote(store, std::string(500'000, 'x')));
        const QStringList before = QDir(m_folder->path()).entryList(QDir::Files);
        {
            // There is room for the small backup but not for the present file with its 500,000
            // letters. So the new backup fails, and so does the restore, which has to keep the
            // present file as former.db3.
            const FullDisk full(saved.size() + 10'000);
            QVERIFY(lm::backUpUserData(m_path, backup).contains("disk is full"));
            QVERIFY(lm::restoreUserData(backup, m_path, m_folder->filePath(QStringLiteral("former.db3")))
                        .contains("disk is full"));
        }
        QCOMPARE(lm::readFile(backup), saved);
        // Both failures have to remove what they had begun. The list of files is the same as
        // before, and so are the old backup and both notes.
        QCOMPARE(QDir(m_folder->path()).entryList(QDir::Files), before);
        QVERIFY(store.Open(m_path));
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 2u);
    }

    void aBackupTakesThePlaceOfNotesThatCantBeRead()
    {
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        {
            CLMAnnotationStore store;
            QVERIFY(store.Open(m_path) && addNote(store, "saved"));
            QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        }
        constexpr int page = 4096; // the second one holds the notes
        lm::writeFile(m_path, lm::readFile(m_path).replace(page, page, QByteArray(page, '?')));
        CLMAnnotationStore store, otherOwner; // as in the running program
        // The file still opens, since the damaged page is only met when the notes are read. Both
        // stores have it open while it is rescued and then replaced.
        QVERIFY(store.Open(m_path) && otherOwner.Open(m_path));
        QVERIFY(!lm::rescueUserData(m_path).isEmpty());
        QCOMPARE(lm::restoreUserData(backup, m_path, m_folder->filePath(QStringLiteral("former.db3"))), QString());
        QVERIFY(store.Open(m_path) && otherOwner.Open(m_path));
        QVERIFY(addNote(store, "goes on") && addNote(otherOwner, "and on"));
        CLMAnnotationStore later;
        QVERIFY(later.Open(m_path));
        // The note from the backup and one from each store. If a store still wrote into the
        // replaced file, its note would be missing.
        QCOMPARE(later.GetNotesInRange(BookId(7)).size(), 3u);
        QVERIFY(!QDir(m_folder->path()).entryList({QStringLiteral("userdata.db3.damaged-*")}).isEmpty());
    }

    void whatARestoredBackupReplacesIsKeptOnAnyDisk()
    {
        // /dev/shm is a file system in memory and so usually another one than that of m_folder. A
        // file can't be renamed from one to the other, so the former notes have to be copied.
        const QTemporaryDir stick(QStringLiteral("/dev/shm/stick-XXXXXX"));
        const QString backup = stick.filePath(QStringLiteral("backup.db3"));
        const QString former = stick.filePath(QStringLiteral("former.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path) && addNote(store, "saved"));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        QCOMPARE(lm::restoreUserData(backup, m_path, former), QString());
        QCOMPARE(lm::checkUserDataBackup(former), QString());
        QCOMPARE(QDir(stick.path()).entryList(QDir::Files), (QStringList{"backup.db3", "former.db3"}));
    }

    void restoringNeedsNoRoomForTemporaryFiles()
    {
        QTemporaryDir folder;
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        for (int i = 0; i < 100; ++i)
            QVERIFY(addNote(store, std::string(5'000, 'x')));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        QByteArray path = QFile::encodeName(folder.path());
        // SQLite creates its temporary files in this folder. It keeps the bare pointer, so path
        // has to outlive it: the guard is declared later, runs first and sets the pointer back.
        sqlite3_temp_directory = path.data();
        const auto restore = qScopeGuard([] { sqlite3_temp_directory = nullptr; });
        // Creating or deleting a file changes the time of its folder, so even a temporary file
        // that is gone again would be noticed. The short wait keeps such a change from getting the
        // same time.
        const QDateTime before = QFileInfo(folder.path()).lastModified();
        QTest::qWait(20);
        QCOMPARE(lm::restoreUserData(backup, m_path), QString());
        QCOMPARE(QFileInfo(folder.path()).lastModified(), before);
    }

    void whatIsOpenCanBeSavedWhenItsFolderIsGone()
    {
        const QTemporaryDir other;
        const QString backup = other.filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path) && addNote(store, "saved"));
        // The path leads nowhere now, but the store still has the file open. The backup has to
        // come from there and not from the path.
        QVERIFY(QDir(m_folder->path()).removeRecursively());
        for (int i = 0; i < 2; ++i) { // the second one in the place of the first
            QCOMPARE(store.BackUp(backup), QString());
            CLMAnnotationStore saved;
            QVERIFY(saved.Open(backup));
            QCOMPARE(saved.GetNotesInRange(BookId(7)).size(), 1u);
        }
    }

    void aBackupSaysWhichDiskIsAway()
    {
        const QTemporaryDir other;
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path) && addNote(store, "lost"));
        takeDiskOut();
        // With the folder gone as well, the store can't open the file by its path again, as it
        // could in notesAreThereAgainWithTheirDisk.
        QVERIFY(QDir(m_folder->path()).removeRecursively());
        const QString problem = store.BackUp(other.filePath(QStringLiteral("backup.db3")));
        // Reading fails here and not writing, so the message has to name the folder of the notes
        // and not that of the backup.
        QVERIFY2(problem.contains(m_folder->path()) && !problem.contains(other.path()), qPrintable(problem));
    }

    void aDamagedBackupBringsWhatCanBeRead()
    {
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        constexpr int notes = 20;
        for (int i = 0; i < notes; ++i)
            QVERIFY(addNote(store, "note " + std::to_string(i) + ' ' + std::string(1000, 'x')));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        QCOMPARE(lm::tellDamagedBackup(backup), QString());
        QByteArray bytes = lm::readFile(backup);
        constexpr int page = 4096;
        // Rounds down to the start of the page that holds note 9: byte 10,000 would give 10,000 /
        // 4096 = 2 and so 8192.
        const qsizetype damage = bytes.indexOf("note 9 ") / page * page;
        // replace() changes bytes itself, so the comparison further down is with the damaged
        // backup.
        lm::writeFile(backup, bytes.replace(damage, page, QByteArray(page, '?')));

        QVERIFY(addNote(store, "after the backup"));
        // Damage alone doesn't make a backup useless: the check lets it pass, and the other
        // function warns of it.
        QCOMPARE(lm::checkUserDataBackup(backup), QString());
        QVERIFY(!lm::tellDamagedBackup(backup).isEmpty());
        QCOMPARE(lm::restoreUserData(backup, m_path), QString());
        QVERIFY(store.Open(m_path));
        const std::vector<CLMNote> found = store.GetNotesInRange(BookId(7));
        // A page holds at most 4 notes of a thousand letters, so at least 16 of the 20 are left.
        // Note 9 is surely lost.
        QVERIFY(found.size() >= notes - 4 && found.size() < notes);
        QVERIFY(found.front().GetText().starts_with("note 0 "));
        QCOMPARE(lm::readFile(backup), bytes);

        // The first page alone holds no notes, so there is nothing to bring back and the check has
        // to refuse it.
        lm::writeFile(backup, bytes.first(page));
        QVERIFY(lm::checkUserDataBackup(backup).contains("so damaged"));
    }

    void aBackupBringsEverythingBack_data()
    {
        QTest::addColumn<bool>("damaged");
        QTest::newRow("while the stores are open") << false;
        QTest::newRow("in the place of a damaged file") << true;
    }

    void aBackupBringsEverythingBack()
    {
        QFETCH(bool, damaged);
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store, otherOwner;
        QVERIFY(store.Open(m_path) && otherOwner.Open(m_path));
        QVERIFY(addNote(store, "saved"));
        // Adds a row to PARAM with the given number. The leading null lets SQLite choose the key.
        const auto search = [this](int id) {
            sqlite3x::sqlite3_connection(m_path).execute("insert into PARAM values (null, " + std::to_string(id) +
                                                         ", 1, 0, 'grace', 0, 0, 0, 0, 0, 0, 0, '', 0, '', '')");
        };
        search(5);
        // Belongs to the 5 from above. After the restore this row has to be back with its 5,
        // although the 9 has taken the place of the other in the meantime.
        sqlite3x::sqlite3_connection(m_path).execute("insert into RESULT values (null, 5, 5, 7, '', '')");
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        sqlite3x::sqlite3_connection(m_path).run_script("delete from RESULT; delete from PARAM");
        search(9); // on a new computer, and not kept
        // Gives the backup pages of another size than those of the file, which only takes effect
        // with vacuum. The restore has to cope with both.
        sqlite3x::sqlite3_connection(backup).run_script("pragma page_size = 8192; vacuum");
        // The same file in another spelling. A backup onto itself has to be refused, so comparing
        // the two paths as text isn't enough.
        QVERIFY(!lm::backUpUserData(m_path, m_folder->path() + QStringLiteral("/./userdata.db3")).isEmpty());
        const QString library = m_folder->filePath("lib.db3");
        sqlite3x::sqlite3_connection(library).execute("create table LIBRARY (a)");
        const QByteArray books = lm::readFile(library);
        // A database that is no backup must not be written over. It is refused with a hint to take
        // another name, and its bytes stay the same.
        QVERIFY(lm::backUpUserData(m_path, library).contains("another name"));
        QCOMPARE(lm::readFile(library), books);
        QVERIFY(addNote(store, "after the backup"));
        // Both stores are closed before the file is written over. The old journal beside it must
        // not get into the restored file either.
        if (damaged) {
            store.Close();
            otherOwner.Close();
            lm::writeFile(m_path, "Dear diary, this is no database at all.");
            lm::writeFile(m_path + QStringLiteral("-wal"), "old journal");
        }

        const QString former = m_folder->filePath(QStringLiteral("former.db3"));
        QCOMPARE(lm::rescueUserData(m_path).isEmpty(), !damaged);
        // Changed after the backup was made, and checked below: the restore keeps this date
        // instead of bringing back the state of the backup.
        if (!damaged)
            sqlite3x::sqlite3_connection(m_path).execute("update PLAN set STARTDATE = '2026-01-01' where PKID = 2");
        QCOMPARE(lm::restoreUserData(backup, m_path, former), QString());
        if (!damaged) {
            // The replaced file has both notes, "saved" and "after the backup", so the restore
            // itself can be undone.
            QCOMPARE(sqlite3x::sqlite3_connection(former).execute_int("select count(*) from NOTES"), 2);
            QCOMPARE(
                sqlite3x::sqlite3_connection(m_path).execute_int("select PKID from PLAN where STARTDATE is not null"),
                2);
        }
        QCOMPARE(sqlite3x::sqlite3_connection(m_path).execute_int("select PARAMID from RESULT"), 5);
        QVERIFY(store.Open(m_path));
        // In the other row this store isn't opened again: it was open during the restore and has
        // to go over to the new file by itself.
        if (damaged)
            QVERIFY(otherOwner.Open(m_path));
        for (CLMAnnotationStore* owner : {&store, &otherOwner}) {
            QCOMPARE(owner->GetNotesInRange(BookId(7)).size(), 1u);
            QCOMPARE(owner->GetNotesInRange(BookId(7)).front().GetText(), "saved");
            QVERIFY(addNote(*owner, "goes on"));
            // Removes the note just added, which is the last one, so that the second store finds a
            // single note again.
            QVERIFY(owner->DeleteNote(owner->GetNotesInRange(BookId(7)).back()));
        }
        const QStringList kept = QDir(m_folder->path()).entryList({QStringLiteral("userdata.db3.damaged-*")});
        QCOMPARE(!kept.isEmpty(), damaged);
    }

    void wordsOfANoteThatIsGoneKeepNothingAway()
    {
        const QString backup = m_folder->filePath(QStringLiteral("backup.db3"));
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QVERIFY(addNote(store, "saved"));
        QCOMPARE(lm::backUpUserData(m_path, backup), QString());
        // Gives the backup a word of note 99, which doesn't exist. The restore has to succeed all
        // the same and leave that word out.
        sqlite3x::sqlite3_connection(backup).execute("insert into NOTESWORDSEARCH values (99, 0, 'Lost', 'lost')");
        QVERIFY(store.DeleteNotes(BookId(7)));
        QCOMPARE(lm::restoreUserData(backup, m_path), QString());
        QCOMPARE(store.FindNoteWord("saved", {}).size(), 1u);
        QCOMPARE(store.FindNoteWord("lost", {}).size(), 0u);
    }

    void onlyBackupsAreRestored_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::newRow("text") << QByteArray("Dear diary");
        // 13 bytes, 200,000 times: 2.6 million bytes, so a file isn't taken for a backup because
        // of its size.
        QTest::newRow("long text") << QByteArray("Dear diary,\r\n").repeated(200'000);
        QTest::newRow("nothing") << QByteArray();
        const QString path = m_other.filePath(QStringLiteral("other.db3"));
        sqlite3x::sqlite3_connection(path).run_script("create table RECIPES(a)");
        QTest::newRow("another database") << lm::readFile(path);
        QTest::newRow("half a backup") << validFile().left(9000);
        const QString active = m_other.filePath(QStringLiteral("active.db3"));
        lm::writeFile(active, validFile());
        // Without a separate journal, everything is in the one file that is read below. The
        // trigger would delete all notes whenever one is added, so a backup may not bring its own.
        sqlite3x::sqlite3_connection(active).run_script(
            "pragma journal_mode = delete; create trigger T after insert on "
            "NOTES begin delete from NOTES; end");
        QTest::newRow("a backup that acts by itself") << lm::readFile(active);
        const QString poor = m_other.filePath(QStringLiteral("poor.db3"));
        lm::writeFile(poor, validFile());
        // The table has the right name but not the columns, so looking for names of tables isn't
        // enough.
        sqlite3x::sqlite3_connection(poor).run_script("pragma journal_mode = delete; drop table BOOKMARKS; "
                                                      "create table BOOKMARKS (PKID integer primary key, X)");
        QTest::newRow("tables of another program") << lm::readFile(poor);
    }

    void onlyBackupsAreRestored()
    {
        QFETCH(QByteArray, content);
        CLMAnnotationStore store;
        QVERIFY(store.Open(m_path));
        QVERIFY(addNote(store, "mine"));
        const QString path = m_folder->filePath(QStringLiteral("chosen"));
        lm::writeFile(path, content);

        QVERIFY2(lm::restoreUserData(path, m_path).contains("is no backup"), "the reader is told what it isn't");
        // A refused file changes nothing: the store still has its note without being opened again,
        // and the chosen file keeps its bytes.
        QCOMPARE(store.GetNotesInRange(BookId(7)).size(), 1u);
        QCOMPARE(lm::readFile(path), content);
    }

private:
    /// For the system, the open file is a dead one then.
    void takeDiskOut() const
    {
        // Opened for writing only, so every attempt to read from it fails.
        const int dead = open("/dev/null", O_WRONLY | O_CLOEXEC);
        for (const QString& file : QDir("/proc/self/fd").entryList(QDir::Files | QDir::System))
            if (QFile::symLinkTarget("/proc/self/fd/" + file) == m_path)
                dup2(dead, file.toInt());
        close(dead);
    }

    QByteArray validFile()
    {
        const QString path = m_other.filePath(QStringLiteral("valid.db3"));
        // The store has no name, so it is closed at the end of this statement and the file is
        // complete when it is read. It has all its tables but no notes.
        CLMAnnotationStore().Open(path);
        return lm::readFile(path);
    }

    // Lives as long as the test object. The functions that prepare data run before init(), when
    // m_folder is still that of another test, so their files are put here.
    QTemporaryDir m_other;
    std::unique_ptr<QTemporaryDir> m_folder;
    QString m_path;
    // How many notes the killed writers have stored so far. init() doesn't reset it, which is
    // enough as long as a single test uses it.
    int m_stored = 0;
};

int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    // Decided before QTest gets the arguments, as the helper must run no tests and QTest wouldn't
    // know this option.
    if (application.arguments().value(1) == QLatin1String("--write"))
        return writeUntilKilled(application.arguments().value(2));
    UserDataTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "UserDataTest.moc"
