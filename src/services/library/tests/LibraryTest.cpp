/*
 * Tests a library catalogue, an SQLite file, against real files in a temporary folder. Before each
 * test, init makes a new folder and opens a new catalogue in it, so no test depends on another.
 * Several tests change the file behind the library's back, through a direct SQLite connection, a
 * second CLibrary or raw bytes, and then check what the library makes of it. The expected State
 * tells how an opening went.
 */
#include "library/Library.h"

#include "base/SafeFile.h"
#include "base/tests/ReadOnlyFolder.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <algorithm>
#include <future>
#include <latch>
#include <set>

#include <fcntl.h>
#include <unistd.h>

using namespace LMLibrary;
using State = CLibrary::State;

class LibraryTest : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and again for each row of its data.
    void init()
    {
        // This deletes the folder of the previous test while its library may still have the file
        // open, which Linux allows.
        m_folder = std::make_unique<QTemporaryDir>();
        m_path = m_folder->filePath(QStringLiteral("lib.db3"));
        m_library = std::make_unique<CLibrary>();
        QCOMPARE(m_library->Open(m_path), State::created);
    }

    void aNewCatalogueHasItsRootFolders()
    {
        const char* titles[] = {"Bibles",     "Other Books", "Dictionaries", "Devotionals", "Commentaries",
                                "User Books", "PDF Books",   "RSS Feeds",    "Web Pages",   "Parallel Books"};
        // A failing QCOMPARE leaves only this lambda, but the test still counts as failed.
        const auto checkRoots = [&] {
            const std::vector<_sFolder> folders = m_library->GetChildren(0)->folders;
            QCOMPARE(folders.size(), std::size(titles));
            for (std::size_t i = 0; i < folders.size(); ++i) {
                QCOMPARE(folders[i].TITLE, titles[i]);
                // The ids follow the order of the titles from 1. Other tests count on this when
                // they write 1 for "Bibles", 2 for "Other Books" or 6 for "User Books".
                QCOMPARE(folders[i].PKID, i + 1);
            }
        };
        checkRoots();
        // Reopening still reports a created catalogue until SetFilled has marked it; only then is
        // it an opened one.
        QCOMPARE(m_library->Open(m_path), State::created);
        QVERIFY(m_library->SetFilled());
        QCOMPARE(m_library->Open(m_path), State::opened);
        checkRoots();
    }

    void otherBooksStayTogetherUnderTheNameThatTheReaderGives()
    {
        const std::uint32_t folder = m_library->CategoryFolder(ebcOtherBooks);
        QVERIFY(m_library->RenameFolder(folder, "Sonstige"));
        QVERIFY(m_library->SetFilled());
        QCOMPARE(m_library->Open(m_path), State::opened);
        // The category stays with its folder across the renaming and the reopening, although no
        // folder has the original title any more.
        QCOMPARE(m_library->CategoryFolder(ebcOtherBooks), folder);
        QVERIFY(!m_library->FindFolder("Other Books"));
        const std::uint32_t anew = m_library->AddFolder("Other Books", 0);
        // A new root folder with the original title takes the category over from the renamed one.
        QCOMPARE(m_library->CategoryFolder(ebcOtherBooks), anew);
    }

    void whoMayWriteInASharedFolderWritesInItsCatalogue()
    {
        QVERIFY(QFile::setPermissions(m_folder->path(), QFile::permissions(m_folder->path()) | QFile::WriteGroup));
        QCOMPARE(m_library->Open(m_folder->filePath("shared.db3")), State::created);
        // The new file takes group write permission from its folder. The catalogue of init was
        // made before the folder had that permission, so it must be without it.
        QVERIFY(QFile::permissions(m_folder->filePath("shared.db3")).testFlag(QFile::WriteGroup));
        QVERIFY(!QFile::permissions(m_path).testFlag(QFile::WriteGroup));
    }

    void foldersKeepTheirContent()
    {
        const std::uint32_t greek = m_library->AddFolder("Greek's", 1);
        QVERIFY(greek);
        // 0 means that nothing was added: a title may stand only once within a parent, but again
        // below another one.
        QCOMPARE(m_library->AddFolder("Greek's", 1), 0u);
        QVERIFY(m_library->AddFolder("Greek's", 2));
        // "Dictionaries" is the title of a root folder, not of a sibling, and is refused all the
        // same. The folder's own present title is accepted.
        QVERIFY(!m_library->RenameFolder(greek, "Dictionaries"));
        QVERIFY(m_library->RenameFolder(greek, "Greek's"));
        QVERIFY(m_library->RenameFolder(greek, "Ἑλληνικά"));

        const std::uint32_t book = m_library->AddBook(makeBook(7, greek));
        // A folder that holds a book can't be deleted, nor can its parent, which holds a folder.
        // After the book has moved out, both can go, the inner one first.
        QVERIFY(!m_library->DeleteFolder(greek));
        QVERIFY(!m_library->DeleteFolder(1));
        QVERIFY(m_library->HasChildren(greek));
        QVERIFY(!m_library->HasSubfolders(greek));
        QVERIFY(m_library->MoveBook(book, 2));
        QVERIFY(m_library->DeleteFolder(greek));
        QVERIFY(m_library->DeleteFolder(1));

        // Root folder 1 is gone now, so a folder titled "Bibles" serves the category even below
        // another folder, until there is one at the top.
        const std::uint32_t below = m_library->AddFolder("Bibles", 2);
        QCOMPARE(m_library->CategoryFolder(ebcBibles), below);
        const std::uint32_t top = m_library->AddFolder("Bibles", 0);
        QCOMPARE(m_library->CategoryFolder(ebcBibles), top);
        QVERIFY(m_library->DeleteFolder(top));
        QVERIFY(m_library->DeleteFolder(below));
        // With both gone, asking for the category makes a folder anew. Its id is above those of
        // the ten first root folders.
        QVERIFY(m_library->CategoryFolder(ebcBibles) > 10);
    }

    void booksAreFoundAsTheyWereAdded()
    {
        // Read as a signed 32-bit number, 0xFF00FF03 is -16711933, the id that is used from here
        // on.
        const std::uint32_t book = m_library->AddBook(makeBook(static_cast<std::int32_t>(0xFF00FF03), 1));
        _sBook again = makeBook(-16711933, 5);
        again.TITLE = "Another";
        // The same BOOKID gives the row that is already there. Its title and folder stay as they
        // were, which the searches below confirm.
        QCOMPARE(m_library->AddBook(again), book);

        const auto isIt = [book](const BookPtr& found) {
            return found && found->PKID == book && found->TITLE == "Job's book";
        };
        QVERIFY(isIt(m_library->FindBook(-16711933)));
        QVERIFY(isIt(m_library->FindBook("Job's book")));
        QVERIFY(isIt(m_library->FindBook("Job's book", m_library->GetFolderInfo(1))));
        QVERIFY(!m_library->FindBook("Job's book", m_library->GetFolderInfo(2)));
        QVERIFY(isIt(m_library->FindBookByLocation("/books/Job's.zid")));
        // Locations are compared with regard to case, translations are not. A translation may also
        // be a pattern, in which "%" stands for any ending.
        QVERIFY(!m_library->FindBookByLocation("/books/job's.zid"));
        QVERIFY(isIt(m_library->FindBookByTrans("kjv")));
        QVERIFY(isIt(m_library->FindBookByTrans("K%")));
        QCOMPARE(m_library->FindBooksByCategory(ebcBibles).size(), 1u);
        // Its maker doesn't say what it is. The reader does.
        _sBook unknown = makeBook(7, m_library->AddFolder("Mine", m_library->CategoryFolder(ebcCommentaries)));
        unknown.CATEGORY = ebcOtherBooks;
        const std::uint32_t commentary = m_library->AddBook(unknown);
        // The folder decides here, not CATEGORY: "Mine" lies below the commentaries, so the book
        // counts as one until it is moved to the other books.
        QCOMPARE(m_library->FindBooksByCategory(ebcCommentaries).size(), 1u);
        m_library->MoveBook(commentary, m_library->CategoryFolder(ebcOtherBooks));
        QVERIFY(m_library->FindBooksByCategory(ebcCommentaries).empty());

        // The row to update is found by PKID, which is still 0 here; a matching BOOKID isn't
        // enough.
        QVERIFY(!m_library->UpdateBook(again));
        again.PKID = book;
        QVERIFY(m_library->UpdateBook(again));
        QCOMPARE(m_library->GetBookInfo(book)->TITLE, "Another");
        QVERIFY(m_library->DeleteBook(book));
        // A book that is gone comes back as an empty record with PKID 0, not as a null pointer.
        QCOMPARE(m_library->GetBookInfo(book)->PKID, 0u);
    }

    void whatABibleCallsItsBooksHoldsForOnePrinting()
    {
        const auto names = [this](const char* printing) {
            QStringList names;
            for (const auto& [book, name] : m_library->GetBookNames(lm::BookId(7), printing))
                names += QString::number(book) + u' ' + name;
            return names.join(", ");
        };
        m_library->SetBookNames(lm::BookId(7), "first", {{31, "Abdías"}, {32, "Jonás"}});
        QCOMPARE(names("first"), "31 Abdías, 32 Jonás");
        QCOMPARE(names("second"), "");
        // Names are kept for one printing of a Bible at a time, so storing those of the second
        // drops those of the first.
        m_library->SetBookNames(lm::BookId(7), "second", {{32, "Jona"}});
        QCOMPARE(names("second"), "32 Jona");
        QCOMPARE(names("first"), "");
    }

    void newIdsTellTheKindAndAreFree()
    {
        std::set<std::int32_t> ids;
        for (int i = 0; i < 50; ++i) {
            const std::int32_t id = m_library->CreateBookId(ebcUserBooks);
            // The range tells the kind: user books get 0xFF0000 to 0xFF7FFF, Bibles 1 to 32767.
            QVERIFY(id >= 0xFF0000 && id <= 0xFF7FFF);
            QVERIFY(ids.insert(id).second);
            // Adding the book takes its id, so the next search has to pass it over.
            m_library->AddBook(makeBook(id, 6));
        }
        const std::int32_t bible = m_library->CreateBookId(ebcBibles);
        QVERIFY(bible >= 1 && bible <= 32767);
    }

    /// Notes on it would stand in the next one.
    void theIdOfABookThatWasRemovedIsNotFree()
    {
        // This fills the range of user books from 0xFF0002 to its end with 32766 rows, so just
        // 0xFF0000 and 0xFF0001 are left. The first is then used and removed, which leaves one id
        // to be found.
        sqlite3x::sqlite3_connection(m_path).run_script(
            "with recursive IDS (ID) as (select 0xFF0002 union all select ID + 1 from IDS where ID < 0xFF7FFF) "
            "insert into LIBRARY (BOOKID) select ID from IDS");
        m_library->DeleteBook(m_library->AddBook(makeBook(0xFF0000, 6))); // the first that the search comes to
        QCOMPARE(m_library->CreateBookId(ebcUserBooks), 0xFF0001);
    }

    void whatCantBeReadIsNotTakenForMissing()
    {
        const std::uint32_t book = m_library->AddBook(makeBook(7, 1));
        QSignalSpy failed(m_library.get(), &CLibrary::failed);
        // Renaming the table makes the queries fail while the file itself stays a valid database.
        sqlite3x::sqlite3_connection(m_path).run_script("alter table LIBRARY rename to AWAY");
        QVERIFY(!m_library->FindBook(7));
        QVERIFY(!m_library->FindBook(7));
        // The same failure is told once, although two searches met it. CreateBookId and
        // DeleteFolder then add one signal each, which makes 3.
        QCOMPARE(failed.size(), 1);
        QVERIFY(failed[0][0].toString().contains(m_path));
        QCOMPARE(m_library->CreateBookId(ebcUserBooks), 0);
        QVERIFY(!m_library->DeleteFolder(1));
        QCOMPARE(failed.size(), 3);
        sqlite3x::sqlite3_connection(m_path).run_script("alter table AWAY rename to LIBRARY");
        // With the table back, the same BOOKID leads to the old row, so the failures in between
        // have changed nothing.
        QCOMPARE(m_library->AddBook(makeBook(7, 1)), book);
    }

    void whatIsNoCatalogueOfOursIsLeftAlone_data()
    {
        // A row gives either the bytes of the file or the SQL that makes it; the other column
        // stays empty.
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QByteArray>("sql");
        QTest::addColumn<int>("state");
        QTest::newRow("no database") << QByteArray("Dear diary, this is no database at all.") << QByteArray()
                                     << int(State::notACatalogue);
        QTest::newRow("another database")
            << QByteArray() << QByteArray("create table NOTES(a)") << int(State::notACatalogue);
        QTest::newRow("newer version") << QByteArray()
                                       << QByteArray("create table LIBRARY(a); pragma user_version = 99")
                                       << int(State::newerVersion);
    }

    void whatIsNoCatalogueOfOursIsLeftAlone()
    {
        QFETCH(QByteArray, content);
        QFETCH(QByteArray, sql);
        QFETCH(int, state);
        const QString path = m_folder->filePath(QStringLiteral("other.db3"));
        if (!content.isEmpty())
            lm::writeFile(path, content);
        else
            sqlite3x::sqlite3_connection(path).run_script(sql.toStdString());
        // The bytes are taken before the opening and compared at the end, so neither the opening
        // nor the refused AddFolder may have altered the file.
        const QByteArray before = lm::readFile(path);

        QCOMPARE(int(m_library->Open(path)), state);
        QVERIFY(!m_library->isOpen());
        QVERIFY(m_library->GetProblem().contains(path));
        QCOMPARE(m_library->AddFolder("x", 0), 0u);
        QVERIFY(m_library->GetBooks().empty());
        QCOMPARE(lm::readFile(path), before);
    }

    void aDamagedCatalogueGivesWhatItStillHolds()
    {
        const std::uint32_t folder = m_library->AddFolder(QStringLiteral("Mine"), 1);
        // So many books make the file long enough for the damage in its middle to leave usable
        // pages on both sides.
        for (int id = 1; id <= 300; ++id)
            m_library->AddBook(makeBook(id, folder));
        m_library->Close();
        QByteArray damaged = lm::readFile(m_path);
        const qsizetype middle = damaged.size() / 2;
        // The filling is as long as what it replaces, so the pages behind it keep their places.
        damaged.replace(middle, 5000, QByteArray(5000, 'x'));
        lm::writeFile(m_path, damaged);
        QCOMPARE(m_library->Open(m_path), State::notACatalogue);
        QCOMPARE(lm::readFile(m_path), damaged);

        // Rescue returns the path where the damaged file is kept byte for byte. The repaired
        // catalogue stands at the old path afterwards.
        QCOMPARE(lm::readFile(CLibrary::Rescue(m_path)), damaged);
        QCOMPARE(m_library->Open(m_path), State::created);
        QCOMPARE(m_library->GetFolderInfo(folder)->TITLE, QStringLiteral("Mine"));
        // Part of the books is lost with the overwritten pages, so the test asks for more than
        // half of the 300.
        QVERIFY(m_library->GetChildren(folder)->books.size() > 150);
        QVERIFY(m_library->FindCategoryFolder(ebcBibles)->PKID == 1);
    }

    void noBookIsReadHalfWhereACatalogueWasCutOff()
    {
        for (int id = 1; id <= 600; ++id)
            m_library->AddBook(makeBook(id, 2));
        m_library->Close();
        const QByteArray whole = lm::readFile(m_path);
        const QByteArray place = "/books/Job's.zid", translation = "KJV";
        // SQLite writes the values of a row one behind the other, so location and translation can
        // be searched as one string. Starting at three quarters of the file leaves many whole rows
        // before the cut.
        const qsizetype at = whole.indexOf(place + translation, whole.size() / 4 * 3);
        // The first cut falls within a location, after "/book". The second comes 19 bytes after
        // the location's start, 16 for it and 3 for "KJV", where the values behind the translation
        // are missing.
        for (const qsizetype end : {at + 5, at + place.size() + translation.size()}) {
            lm::writeFile(m_path, whole.left(end));
            QVERIFY(!CLibrary::Rescue(m_path).isEmpty());
            QCOMPARE(m_library->Open(m_path), State::created);
            const std::vector<BookPtr> books = m_library->GetBooks();
            QVERIFY(books.size() > 300);
            for (const BookPtr& book : books) {
                // A row that was cut must be left out altogether and not come back with empty or
                // shortened values.
                QVERIFY(book->BOOKID != 0 && book->PARENTID != 0);
                QCOMPARE(book->LOCATION, place);
            }
        }
    }

    void whoCameBackIsNotRemovedInARepairedCatalogue()
    {
        for (const int id : {7, 8}) {
            QVERIFY(m_library->DeleteBook(m_library->AddBook(makeBook(id, 1))));
            QVERIFY(m_library->FindRemovedBook(id));
        }
        // Book 7 returns after its removal and book 8 doesn't, so the repaired catalogue may
        // remember only 8 as removed.
        QVERIFY(m_library->AddBook(makeBook(7, 1)));
        m_library->Close();
        QVERIFY(!CLibrary::Rescue(m_path).isEmpty());
        QCOMPARE(m_library->Open(m_path), State::created);
        QVERIFY(!m_library->FindRemovedBook(7));
        QVERIFY(m_library->FindRemovedBook(8));
    }

    void anEmptiedCatalogueIsNoNewOne()
    {
        m_library->Close();
        // SQLite takes a file without bytes for a new database. Here it must be reported instead,
        // since a catalogue was there, until Rescue has dealt with it.
        lm::writeFile(m_path, {});
        QCOMPARE(m_library->Open(m_path), State::notACatalogue);
        QVERIFY(!CLibrary::Rescue(m_path).isEmpty());
        QCOMPARE(m_library->Open(m_path), State::created);
    }

    void severalMakeOneCatalogue()
    {
        for (int round = 0; round < 8; ++round) {
            const QString path = m_folder->filePath(QStringLiteral("%1.db3").arg(round));
            constexpr int count = 4;
            // The latch holds the four threads until each has its CLibrary, so that they create
            // the same file at once. Eight rounds with new files give a race more chances to show.
            std::latch together(count);
            const auto open = [&] {
                CLibrary library;
                together.arrive_and_wait();
                // A wrong state is returned as 0 folders, which fails the comparison with 10 in
                // the main thread.
                return library.Open(path) == State::created ? library.GetChildren(0)->folders.size() : 0;
            };
            // Declared after the path and the latch, which the threads use by reference. Futures
            // of std::async wait when they are destroyed, so an early return from QCOMPARE is no
            // danger to them.
            std::vector<std::future<std::size_t>> programs;
            for (int i = 0; i < count; ++i)
                programs.push_back(std::async(std::launch::async, open));
            for (std::future<std::size_t>& program : programs)
                QCOMPARE(program.get(), 10u);
        }
    }

    void whatAnotherProgramChangesIsTold()
    {
        CLibrary other;
        QCOMPARE(other.Open(m_path), State::created);
        // This first look takes in what the opening of the second library may have changed, so
        // that the count starts from a settled state.
        m_library->LookForChanges();
        const QSignalSpy told(m_library.get(), &CLibrary::changed);
        m_library->LookForChanges();
        QCOMPARE(told.count(), 0);
        QVERIFY(other.AddBook(makeBook(7, 1)));
        m_library->LookForChanges();
        QCOMPARE(told.count(), 1);
        // A change made through the library itself is told as well, once by the time of the next
        // look.
        QVERIFY(m_library->AddBook(makeBook(8, 1)));
        m_library->LookForChanges();
        QCOMPARE(told.count(), 2);
    }

    void itIsThereAgainWithItsDisk_data()
    {
        QTest::addColumn<QByteArray>("seen");
        QTest::newRow("the file is a dead one") << QByteArray();
        QTest::newRow("the file looks damaged") << QByteArray(100'000, '?');
    }

    /// What the system makes of the open file then depends on the disk.
    void itIsThereAgainWithItsDisk()
    {
        QFETCH(const QByteArray, seen);
        QVERIFY(m_library->AddBook(makeBook(7, 1)));
        const QSignalSpy failed(m_library.get(), &CLibrary::failed);
        const QString other = m_folder->filePath("seen");
        lm::writeFile(other, seen);
        // Reading from /dev/null fails because it is open for writing only. The other file can be
        // read, but its bytes are no database.
        const int dead = seen.isEmpty() ? open("/dev/null", O_WRONLY | O_CLOEXEC)
                                        : open(QFile::encodeName(other), O_RDWR | O_CLOEXEC);
        // The links in /proc/self/fd show which descriptors lead to the catalogue. dup2 puts the
        // other file under the same numbers, so SQLite goes on using them without notice.
        for (const QString& file : QDir("/proc/self/fd").entryList(QDir::Files | QDir::System))
            if (QFile::symLinkTarget("/proc/self/fd/" + file) == m_path)
                dup2(dead, file.toInt());
        close(dead);
        // The file at m_path is whole all the time. The library has to get back to it by itself,
        // without losing the first book or signalling a failure.
        QCOMPARE(m_library->GetBooks().size(), 1u);
        QVERIFY(m_library->AddBook(makeBook(8, 1)));
        QCOMPARE(failed.count(), 0);
    }

    void nothingLeavesTheTree()
    {
        const std::uint32_t x = m_library->AddFolder("X", 1), y = m_library->AddFolder("Y", 1);
        const std::uint32_t book = m_library->AddBook(makeBook(7, x));
        CLibrary other; // its user still sees the folders where they were
        QCOMPARE(other.Open(m_path), State::created);
        QVERIFY(m_library->MoveFolder(x, y));
        // X already lies below Y in the file. Moving Y into X as well would close a ring that no
        // longer hangs on a root folder.
        QVERIFY(!other.MoveFolder(y, x));
        QVERIFY(m_library->MoveBook(book, y));
        QVERIFY(m_library->DeleteFolder(x));
        // X is deleted by now, so the move would leave the book in a folder that doesn't exist.
        QVERIFY(!other.MoveBook(book, x));
        QCOMPARE(m_library->GetBookInfo(book)->PARENTID, y);
    }

    void whatWasLostOrDamagedIsShownAgain()
    {
        const std::uint32_t x = m_library->AddFolder("X", 1), y = m_library->AddFolder("Y", x);
        const std::uint32_t inRing = m_library->AddBook(makeBook(7, y));
        const std::uint32_t inNothing = m_library->AddBook(makeBook(8, 99));
        // Y lies in X, and now X lies in Y, so neither can be reached from the top. Book 8 is in
        // folder 99, which doesn't exist.
        sqlite3x::sqlite3_connection(m_path).execute("UPDATE FOLDER SET PARENTID = " + std::to_string(y) +
                                                     " WHERE PKID = " + std::to_string(x));
        // The lowest 32 bits of this id are 0, so cut to 32 bits it would be the number of the top
        // level, and the folder would contain itself.
        sqlite3x::sqlite3_connection(m_path).execute("INSERT INTO FOLDER VALUES (-9223372036854775808, 'Damaged', 0)");
        const std::uint32_t onTop = m_library->AddBook(makeBook(9, 0));
        // This row has no book id and must not be counted, so the three books that were added
        // remain.
        sqlite3x::sqlite3_connection(m_path).execute("INSERT INTO LIBRARY ( PKID ) VALUES (0)");
        QCOMPARE(m_library->Open(m_path), State::created);
        QCOMPARE(m_library->GetBooks().size(), 3u);
        // Opening the catalogue again moves the books that no folder shows into folder 1.
        for (const std::uint32_t book : {inRing, inNothing, onTop})
            QCOMPARE(m_library->GetBookInfo(book)->PARENTID, 1u);
        const std::vector<_sFolder> folders = m_library->GetChildren(0)->folders;
        QVERIFY(std::ranges::none_of(folders, [](const _sFolder& folder) { return folder.PKID == 0; }));
    }

    void whatBecameWritableIsWritten()
    {
        QVERIFY(m_library->SetFilled());
        {
            // The folder is read-only just within this block, for as long as the object lives.
            const ReadOnlyFolder shared(m_folder->path());
            QCOMPARE(m_library->Open(m_path), State::readOnly);
            QCOMPARE(m_library->AddFolder("Mine", 1), 0u);
        }
        // The library isn't reopened here: the next change must find out by itself that writing
        // works again and turn the state to opened.
        QVERIFY(m_library->AddFolder("Mine", 1));
        QCOMPARE(m_library->state(), State::opened);
        // A second library confirms that the catalogue is complete in the file, not just in this
        // object.
        QVERIFY(CLibrary().Open(m_path) == State::opened);
        QCOMPARE(m_library->GetChildren(1)->folders.size(), 1u);
    }

    void aLockedCatalogueIsToldFromAMissingFolder_data()
    {
        QTest::addColumn<std::string>("mode");
        QTest::newRow("kept for itself") << std::string("exclusive");
        QTest::newRow("only written") << std::string("normal");
    }

    void aLockedCatalogueIsToldFromAMissingFolder()
    {
        QFETCH(const std::string, mode);
        // The library lets go of the file first, so that its own connection can't stand in the way
        // of the exclusive lock.
        m_library->Close();
        sqlite3x::sqlite3_connection other(m_path);
        other.execute("pragma locking_mode = " + mode);
        // The transaction is left open, so the lock lasts until the connection is destroyed at the
        // end of the test.
        other.execute("begin exclusive");
        QCOMPARE(m_library->Open(m_path), State::locked);
        QCOMPARE(m_library->Open(m_folder->filePath(QStringLiteral("no/such/lib.db3"))), State::unavailable);
    }

private:
    static _sBook makeBook(std::int32_t id, std::uint32_t folder)
    {
        // The first value, PKID, is 0 because the catalogue gives that number. The apostrophe in
        // title and location would break SQL into which text is put unescaped.
        return {0, lm::BookId(id), 1, "Job's book", "/books/Job's.zid", "KJV", folder, ebcBibles};
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    // Declared after the folder and so destroyed before it, which closes the file before the
    // folder is deleted.
    std::unique_ptr<CLibrary> m_library;
    QString m_path;
};

QTEST_GUILESS_MAIN(LibraryTest)
#include "LibraryTest.moc"
