/*
 * Tests how books are opened once and shared, by id or by path, and when one is refused, forgotten
 * or told as replaced. The cache gets PathBook objects, which take their facts from the path, and
 * asks m_paths where a book lies, so a test changes the library by changing that map. Where real
 * files matter, the test goes into a folder of its own, since a path has to begin with the id.
 */
#include "books/BookCache.h"

#include "books/tests/BookStandIn.h"
#include "library/Library.h"

#include <QtTest>

#include <fcntl.h>
#include <sys/mount.h>
#include <unistd.h>

#include <latch>
#include <set>
#include <thread>

namespace
{

/// A book whose path tells all there is to know: "7-KJV.zid" has the id 7 and the abbreviation KJV.
class PathBook : public BookStandIn
{
public:
    explicit PathBook(std::string kind)
        : m_kind(std::move(kind))
    {
    }

    void Open(const CLMLibraryLocation& location) override
    {
        // "7-KJV.zid" gives "7", "KJV" and "zid". The path has to begin with the id, as a folder
        // in front would end up in the first word, and it needs a "-" or a dot, or words[1]
        // wouldn't exist.
        const auto words = QString::fromStdString(location.BookPath()).split(QRegularExpression("[-.]"));
        if (words[0] == "torn")
            throw std::runtime_error("a page is missing");
        // The title is the kind the factory chose, which is how a test sees which maker was
        // called.
        SetFacts({.id = lm::BookId(words[0].toInt()),
                  .category = m_kind == ".udf" ? ebcUserBooks : ebcBibles,
                  .title = m_kind,
                  .abbreviation = words[1].toStdString()});
    }

private:
    std::string m_kind;
};

} // namespace

class BookCacheTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_factory = std::make_unique<CLMBookFactory>();
        for (const std::string kind : {".dat", ".zid", ".lm", ".udf", ".lmp"}) {
            m_factory->AddKind(QString::fromStdString(kind), [kind] { return std::make_shared<PathBook>(kind); });
        }
        // Book 3 throws on opening and book 4 has no path; other ids are unknown to the library.
        m_paths = {{1, "1-KJV.zid"}, {2, "2-WEB.zid"}, {3, "torn-X.zid"}, {4, ""}};
        // Reads m_paths when called, so later changes count. An unknown id gives the same empty
        // path as book 4.
        m_cache = std::make_unique<CLMBookCache>(*m_factory, [this](lm::BookId id) {
            const auto path = m_paths.find(id);
            return path == m_paths.end() ? std::string() : path->second;
        });
    }

    void theEndingOfThePathSaysWhatKindOfBookItIs_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("kind");
        QTest::newRow("capitals") << "5-BOOK.DAT"
                                  << ".dat";
        QTest::newRow("package") << "5-x.Lm"
                                 << ".lm";
        QTest::newRow("parallel book") << "5-x.lmp"
                                       << ".lmp";
        QTest::newRow("no book") << "5-x.udf.bak"
                                 << "";
    }
    void theEndingOfThePathSaysWhatKindOfBookItIs()
    {
        QFETCH(QString, path);
        QFETCH(QString, kind);
        const auto book = m_cache->OpenBook(CLMLibraryLocation(path));
        // A null book becomes an empty string, which the row "no book" expects.
        QCOMPARE(book ? QString::fromStdString(book->GetInformation()->GetTitle()) : QString(), kind);
    }

    void everybodySharesOneBook()
    {
        const auto book = m_cache->GetBook(lm::BookId(1));
        QVERIFY(book);
        QCOMPARE(m_cache->GetBook(lm::BookId(1)), book);
        QCOMPARE(m_cache->OpenBook(CLMLibraryLocation(std::string("1-KJV.zid"))), book);
        QCOMPARE(m_cache->FindByAbbreviation("KJV"), book);
        // WEB is in the library but not opened yet, so it isn't found; the next line opens it, and
        // has to come after.
        QVERIFY(!m_cache->FindByAbbreviation("WEB"));
        QVERIFY(m_cache->GetBook(lm::BookId(2)) != book);
    }

    void threadsThatOpenTheSameBookAtOnceShareIt()
    {
        std::latch start(8);
        // Full size from the start: each thread writes to its own element, and a growing vector
        // would move them.
        std::vector<CLMBookPtr> books(8);
        {
            // A jthread joins when it is destroyed, so at the end of this block the results are
            // complete and may be compared.
            std::vector<std::jthread> threads;
            for (auto& book : books) {
                threads.emplace_back([&] {
                    start.arrive_and_wait();
                    book = m_cache->GetBook(lm::BookId(1));
                });
            }
        }
        QVERIFY(books[0]);
        QCOMPARE(std::set(books.begin(), books.end()).size(), 1u);
    }

    void aBookThatCannotBeOpenedSaysWhyAndMayBeTriedAgain()
    {
        std::string reason;
        // The test also fails if this warning doesn't come.
        QTest::ignoreMessage(QtWarningMsg, "a page is missing");
        QVERIFY(!m_cache->GetBook(lm::BookId(3), &reason));
        QCOMPARE(reason, "a page is missing");
        // The same id now leads to a path that opens, so the failure must not be remembered.
        m_paths[3] = "3-X.zid";
        QVERIFY(m_cache->GetBook(lm::BookId(3)));
    }

    void aReplacedBookIsReadAnew()
    {
        // Held to the end, so that the new book can't get the old one's address and pass for it.
        const auto book = m_cache->GetBook(lm::BookId(1));
        const auto other = m_cache->GetBook(lm::BookId(2));
        m_cache->Forget(lm::BookId(1));
        const auto again = m_cache->GetBook(lm::BookId(1));
        QVERIFY(again && again != book);
        QCOMPARE(m_cache->GetBook(lm::BookId(1)), again);
        QCOMPARE(m_cache->GetBook(lm::BookId(2)), other);
    }

    /// Pages would show the texts of one below the contents of the other.
    void twoCopiesOfAnOwnBookAreNotMixed()
    {
        const QTemporaryDir folder;
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.path()));
        // Runs before the folder's destructor, as it is declared later, so the folder isn't the
        // current one when it is deleted.
        const auto goBack = qScopeGuard([&] { QDir::setCurrent(before); });
        for (const char* const name : {"6-mine.udf", "6-copy.udf"})
            QVERIFY(QFile(name).open(QIODevice::WriteOnly));
        const auto open = [this](const char* name, std::string* reason = nullptr) {
            return m_cache->OpenBook(CLMLibraryLocation(std::string(name)), reason);
        };
        // The library names 6-mine.udf, so the copy is refused, and the reason tells the path of
        // the library's own.
        m_paths[6] = "6-mine.udf";
        std::string reason;
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("Another copy"));
        QVERIFY(!open("6-copy.udf", &reason));
        QVERIFY(reason.find("6-mine.udf") != std::string::npos);

        // Now the library lacks the book, and the copy may open. It stays open through `copy`, so
        // the imported file is refused in turn until that pointer is let go.
        m_paths.erase(6);
        auto copy = open("6-copy.udf");
        QVERIFY(copy);
        m_paths[6] = "6-mine.udf"; // it has been imported
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("6-copy.udf"));
        QVERIFY(!open("6-mine.udf"));
        copy.reset();
        const auto mine = open("6-mine.udf");
        QVERIFY(mine);
        QCOMPARE(m_cache->GetBook(lm::BookId(6)), mine);
    }

    void twoPrintingsOfAnEditionAreNotMixed()
    {
        const QTemporaryDir folder;
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.path()));
        const auto goBack = qScopeGuard([&] { QDir::setCurrent(before); });
        for (const char* const name : {"7-library.zid", "7-copy.zid", "7-reprint.zid"}) {
            QFile file(name);
            // The library's file and the copy get 8 bytes, the reprint 9, so the size sets the
            // reprint apart.
            QVERIFY(file.open(QIODevice::WriteOnly) && file.resize(QByteArray(name).contains("reprint") ? 9 : 8));
        }
        m_paths[7] = "7-library.zid";
        QVERIFY(m_cache->OpenBook(CLMLibraryLocation(std::string("7-copy.zid"))));
        std::string reason;
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("Another printing"));
        QVERIFY(!m_cache->OpenBook(CLMLibraryLocation(std::string("7-reprint.zid")), &reason));
        QVERIFY(reason.find("7-library.zid") != std::string::npos);
    }

    /// A package may be read beside the book that came out of it, but not beside another book with its number.
    void booksOfOneNumberAreNotMixed()
    {
        const QTemporaryDir folder;
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.path()));
        const auto goBack = qScopeGuard([&] { QDir::setCurrent(before); });
        for (const char* const name : {"7-library.zid", "7-package.lm"})
            QVERIFY(QFile(name).open(QIODevice::WriteOnly));
        LMLibrary::CLibrary library;
        library.Open(":memory:");
        // PathBook gives its kind as its title, so this title makes the package and the library's
        // record agree; "Sermons" below makes them differ.
        LMLibrary::_sBook book{.BOOKID = lm::BookId(7), .TITLE = ".lm", .LOCATION = "7-library.zid"}; // as its kind
        book.PKID = library.AddBook(book);
        const CLMLibraryLocation package(std::string("7-package.lm"));
        // Each try has a cache of its own, so that the package opened here isn't simply handed out
        // again below.
        QVERIFY(CLMBookCache(*m_factory, library).OpenBook(package));
        book.TITLE = "Sermons";
        QVERIFY(library.UpdateBook(book));
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("another book with its number"));
        QVERIFY(!CLMBookCache(*m_factory, library).OpenBook(package));
    }

    /// The lists of another edition lead to other verses.
    void aBookIsReplacedWhenItsLastFileIs()
    {
        const QTemporaryDir folder;
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.path()));
        const auto goBack = qScopeGuard([&] { QDir::setCurrent(before); });
        const auto write = [](const char* name, qint64 size) {
            QFile file(name);
            // The time is fixed, so that a file written again differs in its size alone.
            return file.open(QIODevice::WriteOnly) && file.resize(size) &&
                   file.setFileTime(QDateTime::fromSecsSinceEpoch(1), QFileDevice::FileModificationTime);
        };
        QVERIFY(write("7-book.dat", 8) && write("sections.idx", 3));
        m_paths[7] = "7-book.dat";
        QVERIFY(m_cache->GetBook(lm::BookId(7)));
        const std::string printing = m_cache->GetPrinting(lm::BookId(7));
        QVERIFY(!m_cache->IsReplaced(lm::BookId(7)));
        // The book's own file stays at 8 bytes; one more byte in a file beside it is enough.
        QVERIFY(write("sections.idx", 4));
        QVERIFY(m_cache->IsReplaced(lm::BookId(7)));
        m_cache->Forget(lm::BookId(7));
        QVERIFY(m_cache->GetPrinting(lm::BookId(7)) != printing);
    }

    /// Whoever replaced it, and wherever it lies.
    void replacedFilesAreSeenOnceTheyAreWhole()
    {
        const QTemporaryDir folder;
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.path()));
        const auto goBack = qScopeGuard([&] { QDir::setCurrent(before); });
        const auto write = [](const char* name, qint64 size) {
            QFile file(name);
            return file.open(QIODevice::WriteOnly) && file.resize(size);
        };
        // What a look tells depends on the looks before it, so the number and order of these calls
        // are part of the test.
        const auto look = [this] { return m_cache->FindReplaced(); };
        using Books = std::vector<lm::BookId>;
        m_paths[7] = "7-book.zid";
        QVERIFY(write("7-book.zid", 8) && write("6-mine.udf", 8));
        const auto book = m_cache->GetBook(lm::BookId(7));
        QVERIFY(m_cache->OpenBook(CLMLibraryLocation(std::string("6-mine.udf"))));
        QCOMPARE(look(), Books());
        // Both files grow from 8 to 9 bytes. Book 7 isn't told yet, as it may still be growing.
        // 6-mine.udf, which m_paths doesn't know, stays at 9 and is in none of the lists that
        // follow.
        QVERIFY(write("7-book.zid", 9) && write("6-mine.udf", 9));
        QCOMPARE(look(), Books());
        QVERIFY(write("7-book.zid", 10)); // more of it has come
        QCOMPARE(look(), Books());
        // 10 bytes for the second time: the file has come to rest, and now it is told.
        QCOMPARE(look(), Books{lm::BookId(7)});
        QCOMPARE(look(), Books()); // told once
        m_cache->Forget(lm::BookId(7));
        QVERIFY(m_cache->GetBook(lm::BookId(7)) != book);
        QCOMPARE(look(), Books());

        // A colleague's new edition has a name of its own. Until it is there, the reader keeps what he has.
        QVERIFY(QFile::remove("7-book.zid"));
        QCOMPARE(look(), Books());
        // The library now leads to another path. The new file has to pass two looks as well: seen
        // at the first, told at the second.
        m_paths[7] = "7-new.zid";
        QVERIFY(write("7-new.zid", 11));
        QCOMPARE(look(), Books());
        QCOMPARE(look(), Books{lm::BookId(7)});
    }

    /// What is open on it can't be read any longer.
    void aBookWhoseDiskIsBackIsOpenedAnew()
    {
        const QTemporaryDir folder;
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(folder.path()) && QDir().mkdir("7-disk"));
        const auto goBack = qScopeGuard([&] { QDir::setCurrent(before); });
        const char* const disk = "7-disk";
        const std::string path = m_paths[7] = "7-disk/book.zid";
        // Makes a new disk in memory, with a file of the same path, size and time on each call, so
        // nothing but the disk itself tells the second from the first.
        const auto connect = [&] {
            QFile file(QString::fromStdString(path));
            return mount("none", disk, "tmpfs", 0, "size=1m") == 0 && file.open(QIODevice::WriteOnly) &&
                   file.setFileTime(QDateTime::fromSecsSinceEpoch(1), QFileDevice::FileModificationTime);
        };
        if (!connect())
            QSKIP("only root has a small disk made");
        const auto remove = qScopeGuard([&] { umount2(disk, MNT_DETACH); });
        QVERIFY(m_cache->GetBook(lm::BookId(7)));
        const int held = ::open(path.c_str(), O_RDONLY); // as by the book
        const auto close = qScopeGuard([&] { ::close(held); });
        // MNT_DETACH takes the disk out of the folder at once although `held` is still open; a
        // plain unmount would fail as busy.
        QCOMPARE(umount2(disk, MNT_DETACH), 0);
        QVERIFY(m_cache->FindReplaced().empty());
        QVERIFY(connect());
        // The first look notices the new disk, the second tells of it, as with files that change.
        m_cache->FindReplaced();
        QCOMPARE(m_cache->FindReplaced(), std::vector{lm::BookId(7)});
        QVERIFY(m_cache->IsReplaced(lm::BookId(7)));
    }

    void aBookThatTheLibraryLacksIsNull()
    {
        // 0 and 99 aren't in m_paths; 4 is, with an empty path.
        QVERIFY(!m_cache->GetBook(lm::BookId(0)));
        QVERIFY(!m_cache->GetBook(lm::BookId(4)));
        QVERIFY(!m_cache->GetBook(lm::BookId(99)));
    }

private:
    std::map<std::int32_t, std::string> m_paths;
    std::unique_ptr<CLMBookFactory> m_factory;
    std::unique_ptr<CLMBookCache> m_cache;
};

QTEST_GUILESS_MAIN(BookCacheTest)
#include "BookCacheTest.moc"
