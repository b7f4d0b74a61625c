/*
 * Imports from one library into another inside a temporary folder, and compares what came: titles,
 * numbers, texts, files and messages. init() builds an earlier installation, moves it to "disk"
 * and opens an empty library in "new"; import() brings the one into the other. Tests on own books
 * make them with makeOwnBook, mostly under one number and one name, and read them with textOf.
 * Those with several readers switch between libraries with enter(), which sets the environment
 * variables from which the paths and the writer's name are taken, so it has to come before
 * whatever is done as that reader.
 */
#include "migration/LibraryImport.h"

#include "base/Progress.h"
#include "base/SafeFile.h"
#include "base/tests/FullDisk.h"
#include "books/BookFactory.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/zid/ZidBook.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "core/UserArchive.h"
#include "library/Library.h"
#include "locations/InternalUrl.h"
#include "migration/EarlierData.h"
#include "migration/SettingsImport.h"
#include "shell/StudyView.h"
#include "studytools/Workbook.h"
#include "userdata/AnnotationStore.h"
#include "userdata/UserDataBackup.h"
#include "words/SearchRuns.h"
#include "zidwriter/ZidWriter.h"

#include <QTemporaryDir>
#include <QTest>

#include <algorithm>
#include <filesystem>
#include <map>
#include <random>
#include <set>

using namespace LMLibrary;

namespace
{

// Lets a given number of steps pass and then asks the import to stop. With 1, the first call
// answers true and the second one false. Handlers derived from it below bring their own
// OnProgress, so the number they hand over plays no part there.
struct Progress : ILMProgressHandler {
    explicit Progress(int books)
        : left(books)
    {
    }
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float, const QString&) override { return left-- > 0; }
    int left;
};

/// Where there are other sermons already.
QString importedSermons()
{
    // Built from the current date in the short format of the locale, since the import puts the
    // same into the title; a fixed text would hold for one day and one language.
    return QStringLiteral("Sermons (imported %1)").arg(QLocale().toString(QDate::currentDate(), QLocale::ShortFormat));
}

} // namespace

/// Another installation has a Bible in a folder of its own, a feed, a damaged book, and one whose file is gone. Its
/// data folder has moved since.
class LibraryImportTest : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls it before each test function and each data row.
    // nobodyLosesWhatThreePeopleWriteInOneBook calls it once more per round to start from empty
    // libraries.
    void init()
    {
        // The libraries of the test before lie in the old folder, so they are closed before that
        // folder is deleted by the next line.
        m_libraries.clear();
        m_folder = std::make_unique<QTemporaryDir>();
        // Set before anything asks for a path. The library here is then "new/lib.db3" and its
        // books go to "new/books", while the earlier installation stays outside of both.
        qputenv("LANTERNIST_SHARED", path("new").toUtf8());
        qputenv("LANTERNIST_DATA", path("new/data").toUtf8());
        m_factory = std::make_unique<CLMBookFactory>();
        // The factory picks the kind of a book by the end of its file name. Both kinds share
        // m_runs, which has to outlive the books that are made here.
        m_factory->AddKind(".zid", [this] { return std::make_shared<CLMZidBook>(m_runs); });

        m_factory->AddKind("KD4.udf", [this] { return std::make_shared<CLMUserBook>(m_runs); });

        QVERIFY(QDir().mkpath(path("home/shared/books")));
        // The one good book. It says nothing of an edition, while the catalogue below enters it as
        // edition 1, so a test that has it here as edition 0 holds an older one.
        lm::ZidWriter writer(
            {.id = 4711, .title = "Small", .abbreviation = "S", .category = "Bibles", .syncType = "verse"});
        writer.beginNode({});
        writer.text("In the beginning");
        writer.write(path("home/shared/books/small.zid"));
        lm::writeFile(path("home/shared/books/torn.zid"), "half");

        CLibrary old;
        old.Open(path("home/shared/lib.db3"));
        old.SetFilled();
        const std::uint32_t mine = old.AddFolder("Mine", old.CategoryFolder(ebcBibles));
        // The third value is the edition, the fifth the place and the last but one the folder. The
        // number and the folder change from test to test; the abbreviation and the category are
        // the same for all four books.
        const auto add = [&](int id, const char* title, const QString& place, std::uint32_t folder) {
            QVERIFY(old.AddBook({0, lm::BookId(id), 1, title, place, "S", folder, ebcBibles}));
        };
        add(4711, "The one I love", path("home/shared/books/small.zid"), mine);
        add(4712, "Feed", QString::fromStdString(MakeRssUrl("https://example.org/feed", 0)), mine);
        add(4713, "Torn", path("home/shared/books/torn.zid"), mine);
        add(4714, "Gone", path("home/shared/books/gone.zid"), mine);
        old.Close();
        // Closed first, then moved. The catalogue still names places under "home", where nothing
        // is left, so whatever comes has been found again under "disk".
        QVERIFY(QDir().rename(path("home"), path("disk")));
        m_library = std::make_unique<CLibrary>();
        m_library->Open(CLMAppPaths().GetLibraryFile());
    }

    // Closes the library while its folder still exists; the next init() replaces the folder before
    // it replaces the library.
    void cleanup() { m_library.reset(); }

    // An entry that couldn't be written must still be shown. The inner block ends the full disk
    // before the log is read. Both entries are expected, 2 in number, and the newer one at the
    // front.
    void anImportIsShownWhenNoLogTookIt()
    {
        lm::addToImportLog({.source = "a year ago"});
        {
            const FullDisk full(0);
            lm::addToImportLog({.source = "now"});
        }
        QCOMPARE(lm::readImportLog().size(), 2u);
        QCOMPARE(lm::readImportLog().front().source, "now");
    }

    // The file of the open library is moved away, so there is nothing into which a book could be
    // entered. Instead of bringing books to nowhere, the import has to name that file in its first
    // message.
    void aLibraryThatTakesNothingSaysWhy()
    {
        const QString file = CLMAppPaths().GetLibraryFile();
        QVERIFY(QFile::rename(file, file + ".away"));
        const lm::ImportPart books = import();
        QVERIFY(books.came.empty());
        QVERIFY2(books.problems[0].contains(file), qPrintable(books.problems[0]));
    }

    // Follows the four books of init() through a first and a second import. Two come; the torn one
    // and the one without a file give three messages, as the lost file has a heading with the
    // count 1 and a line of its own. The second time the Bible and the feed are known, which makes
    // 2, and no second copy of the file appears.
    void booksComeOnceWithTitleAndFolder()
    {
        const lm::ImportPart first = import();
        QCOMPARE(first.came, (std::vector<QString>{"The one I love", "Feed"}));
        QCOMPARE(first.problems.size(), 3u);
        QVERIFY(first.problems[0].startsWith("Torn: "));
        QVERIFY(first.problems[1].contains("no longer there: 1."));
        QVERIFY(first.problems[2].startsWith("Gone: "));

        const BookPtr book = m_library->FindBook(4711);
        const QString file = CLMAppPaths().GetBooksFolder() + "/small.zid";
        QCOMPARE(book->LOCATION, file);
        QVERIFY(QFile::exists(file));
        QVERIFY(!QFile::exists(CLMAppPaths().GetBooksFolder() + "/torn.zid"));
        const FolderPtr folder = m_library->GetFolderInfo(book->PARENTID);
        QCOMPARE(folder->TITLE, "Mine");
        QCOMPARE(folder->PARENTID, m_library->CategoryFolder(ebcBibles));

        const lm::ImportPart second = import();
        QVERIFY(second.came.empty());
        QCOMPARE(second.known, 2);
        QCOMPARE(QDir(CLMAppPaths().GetBooksFolder()).entryList({"*.zid"}).size(), 1);

        // Its file has been found.
        const std::uint32_t bibles = m_library->CategoryFolder(ebcBibles);
        // The book is entered under the Bibles in general, yet it lands in "Mine": the first
        // import has left word of the folder it had in the other catalogue.
        QVERIFY(m_library->AddBook({0, lm::BookId(4714), 1, "Gone", path("found.zid"), "S", bibles, ebcBibles}));
        QCOMPARE(m_library->FindBook(4714)->PARENTID, folder->PKID);
    }

    /// Another program had replaced it.
    void aCatalogueThatWasKeptBringsWhatIsMissing()
    {
        import();
        // Made after the import and not entered, so the kept catalogue doesn't list it. It is
        // still expected below, since own books are also found by looking into the folder.
        makeOwnBook(CLMAppPaths().GetBooksFolder() + "/own", "Sunday");
        const QString file = CLMAppPaths().GetLibraryFile(), kept = file + ".replaced-20261231-115911";
        // Closed before the file is renamed; the Open that follows then starts an empty catalogue
        // in its place, while the books stay in their folder.
        m_library->Close();
        QVERIFY(QFile::rename(file, kept));
        m_library->Open(file);
        // Listed before the import. The same list afterwards shows that files which already lie in
        // the books folder were entered where they are and not copied once more.
        const QStringList files = QDir(CLMAppPaths().GetBooksFolder()).entryList();
        QString problem;
        const QString catalogue = lm::findEarlierData(kept, CLMAppPaths(), problem).catalogue;
        const lm::ImportPart part = lm::importLibrary(catalogue, *m_library, *m_factory, {}, m_all);
        QCOMPARE(part.came, (std::vector<QString>{"The one I love", "Feed", "Sermons"}));
        QCOMPARE(QDir(CLMAppPaths().GetBooksFolder()).entryList(), files);
    }

    // A place with a drive letter and backslashes has no meaning on this system. The book must be
    // found by the end of its path, which is the same below "disk": shared, books, small.zid.
    void booksOfAWindowsDiskAreFound()
    {
        sqlite3x::sqlite3_connection(path("disk/shared/lib.db3"))
            .run_script("update LIBRARY set LOCATION = 'C:\\Documents and Settings\\Ruth\\shared\\books\\small.zid' "
                        "where BOOKID = 4711");
        QCOMPARE(import().came, (std::vector<QString>{"The one I love", "Feed"}));
    }

    // The book lies outside of the data folder, so looking beside the catalogue doesn't find it.
    // The catalogue says that its books folder was home/shared/books, which is now
    // disk/shared/books; by the same step home/Documents/small.zid is expected at
    // disk/Documents/small.zid.
    void booksBesideTheDataFolderAreFoundOnTheOldDisk()
    {
        CLibrary old;
        old.Open(path("disk/shared/lib.db3"));
        QVERIFY(old.SetBooksFolder(path("home/shared/books")));
        const BookPtr book = old.FindBook(4711);
        book->LOCATION = path("home/Documents/small.zid");
        QVERIFY(old.UpdateBook(*book));
        old.Close();
        QVERIFY(QDir().mkpath(path("disk/Documents")));
        QVERIFY(QFile::rename(path("disk/shared/books/small.zid"), path("disk/Documents/small.zid")));
        QCOMPARE(import().came, (std::vector<QString>{"The one I love", "Feed"}));
        QVERIFY(QFile::exists(CLMAppPaths().GetBooksFolder() + "/small.zid"));

        QString problem;
        // A folder of bought books, or one of them, is no installation. The message has to name
        // the folder of this library into which such files can be put.
        for (const char* const given : {"disk/Documents", "disk/Documents/small.zid"}) {
            lm::findEarlierData(path(given), CLMAppPaths(), problem);
            QVERIFY2(problem.contains(CLMAppPaths().GetBooksFolder()), qPrintable(problem));
        }
    }

    // Editions differ in the highest byte of a number: 0x02000000 + 4711 and 4711 agree in the
    // lower 24 bits. The older one must not come beside the newer one.
    void aNewerEditionStandsForTheOlderOne()
    {
        constexpr int newer = 0x02000000 + 4711;
        const QString file = path("newer.zid");
        lm::writeFile(file, "");
        QVERIFY(m_library->AddBook({0, lm::BookId(newer), 2, "Small", file, "S", 0, ebcBibles}));
        const lm::ImportPart part = import();
        QCOMPARE(part.came, std::vector<QString>{"Feed"});
        // Notes on the older edition have to find the newer one, so the number is given although
        // no book came. It isn't counted as known either: a message says what happened.
        QCOMPARE(part.numbers.at(4711), newer);
        QCOMPARE(part.known, 0);
        QCOMPARE(part.problems[1], "The one I love: you have a newer edition.");
    }

    // The file here lies in the library's own books folder and is entered as edition 0, so edition
    // 1 may overwrite it. Its place and the folder 7 that the reader chose stay; what changes is
    // the content, which was empty and isn't afterwards.
    void aNewerEditionTakesThePlaceOfTheOlderOne()
    {
        const QString file = CLMAppPaths().GetBooksFolder() + "/mine.zid";
        QVERIFY(QDir().mkpath(CLMAppPaths().GetBooksFolder()));
        lm::writeFile(file, "");
        QVERIFY(m_library->AddBook({0, lm::BookId(4711), 0, "Small", file, "S", 7, ebcBibles}));
        QCOMPARE(import().came, (std::vector<QString>{"The one I love", "Feed"}));
        const BookPtr book = m_library->FindBook(4711);
        QCOMPARE(book->LOCATION, file);
        QCOMPARE(book->PARENTID, 7u);
        QVERIFY(QFileInfo(file).size() > 0);
        // The Bible and the feed. Had the edition in the catalogue not been raised together with
        // the file, the book would come again here.
        QCOMPARE(import().known, 2);
    }

    // Like the case before, but the file lies outside of the books folder. The import must not
    // write there, so it names the newer file and leaves the old one at 0 bytes.
    void aNewerEditionOfABookInAPlaceOfOnesOwnIsNamed()
    {
        const QString file = path("mine.zid");
        lm::writeFile(file, "");
        QVERIFY(m_library->AddBook({0, lm::BookId(4711), 0, "Small", file, "S", 7, ebcBibles}));
        const lm::ImportPart part = import();
        QCOMPARE(part.came, std::vector<QString>{"Feed"});
        QVERIFY2(part.problems.back().startsWith("Small: " + path("disk/shared/books/small.zid")),
                 qPrintable(part.problems.back()));
        QCOMPARE(QFileInfo(file).size(), 0);
        // It was put there, and the catalogue hasn't heard of it yet.
        lm::writeFile(file, lm::readFile(path("disk/shared/books/small.zid")));
        // The catalogue still says edition 0, but the file is now the same as the one there. The
        // content has to decide, or the reader would be told again to do what he has done.
        QCOMPARE(import().known, 2);
    }

    /// It was replaced by an older edition, of which the other catalogue hasn't heard.
    void aFileThatBothCataloguesNameIsOneBook()
    {
        // The two numbers differ in the highest byte alone, so they are editions of one book. As
        // both entries lead to one file, the number of the entry here is the right one, even
        // though the other catalogue claims a newer edition.
        constexpr int older = 0x01000000 + 4715, newer = 0x02000000 + 4715;
        const QString file = path("both.zid");
        QVERIFY(QFile::copy(path("disk/shared/books/small.zid"), file));
        CLibrary other;
        other.Open(path("disk/shared/lib.db3"));
        QVERIFY(other.AddBook({0, lm::BookId(newer), 2, "Both", file, "B", 0, ebcBibles}));
        other.Close();
        QVERIFY(m_library->AddBook({0, lm::BookId(older), 1, "Both", file, "B", 0, ebcBibles}));
        const lm::ImportPart part = import();
        QCOMPARE(part.known, 1);
        QCOMPARE(part.numbers.at(newer), older); // notes find their verses there
        QVERIFY(!m_library->FindEdition(newer));
    }

    /// Two makers gave their books one number.
    void anotherBookOfTheSameNumberReplacesNothing()
    {
        // Two books are told apart by what stands in them, so the headings must differ, not just
        // the title. Both get the number 4711 and edition 1.
        const auto print = [](const QString& file, const char* title, const QStringList& headings) {
            lm::ZidWriter writer({.id = 4711, .edition = 1, .title = title, .abbreviation = "S", .category = "Bibles"});
            writer.beginNode({.title = title, .startsPage = true});
            for (const QString& heading : headings)
                writer.beginNode({.level = 1, .title = heading, .startsPage = true});
            writer.write(file);
        };
        const QString file = CLMAppPaths().GetBooksFolder() + "/mine.zid";
        QVERIFY(QDir().mkpath(CLMAppPaths().GetBooksFolder()));
        print(file, "Roses", {"Spring", "Summer", "Autumn"});
        print(path("disk/shared/books/small.zid"), "Organs", {"Pipes", "Bellows", "Keys"});
        const QByteArray mine = lm::readFile(file);
        // First the other book looks newer than the entry here, then equal to it. Neither may lead
        // to an overwritten file or to a match. The entry of the round before is deleted first, as
        // the number can't be entered twice.
        for (const int edition : {0, 1}) { // hers is a later one, or an equal one
            const BookPtr before = m_library->FindBook(4711);
            QVERIFY(!before || m_library->DeleteBook(before->PKID));
            QVERIFY(m_library->AddBook({0, lm::BookId(4711), edition, "Roses", file, "S", 7, ebcBibles}));
            const lm::ImportPart part = import();
            QVERIFY(std::ranges::find(part.came, "The one I love") == part.came.end());
            QVERIFY2(part.problems[0].startsWith("The one I love: ") && part.problems[0].contains("\"Roses\""),
                     qPrintable(part.problems[0]));
            QCOMPARE(lm::readFile(file), mine);
            QCOMPARE(m_library->FindBook(4711)->TITLE, "Roses");
            // Her notes on it wait for it.
            QVERIFY(!m_library->FindEdition(lm::BookId(part.numbers.at(4711))));
            // Notes can be brought in without the books, by way of findBookNumbers. It must come
            // to the same number as the import did, or one book's notes would be spread over two
            // numbers.
            QCOMPARE(lm::findBookNumbers(path("disk/shared/lib.db3"), *m_library, *m_factory, CLMAppPaths()).at(4711),
                     part.numbers.at(4711));
        }
    }

    // A file can't be renamed from one file system to another, and /dev/shm is one of its own on
    // Linux. The link makes it look like a folder among the books, so replacing the older edition
    // must work across that border.
    void aFolderAmongTheBooksMayBeAnotherDisk()
    {
        const QTemporaryDir disk(QStringLiteral("/dev/shm/disk-XXXXXX"));
        QVERIFY(QDir().mkpath(CLMAppPaths().GetBooksFolder()));
        const QString folder = CLMAppPaths().GetBooksFolder() + "/NAS";
        QVERIFY(QFile::link(disk.path(), folder));
        lm::writeFile(folder + "/mine.zid", "");
        QVERIFY(m_library->AddBook({0, lm::BookId(4711), 0, "Small", folder + "/mine.zid", "S", 7, ebcBibles}));
        QCOMPARE(import().came.front(), "The one I love");
        // Read at its real place, to be sure that the new content went through the link and didn't
        // replace it.
        QVERIFY(QFileInfo(disk.filePath("mine.zid")).size() > 0);
    }

    // Puts the books into a chain of 100000 folders, 1000 in 1001, 1001 in 1002 and so on, up to
    // 100999, whose parent doesn't exist. Climbing up must come to an end, and the two books still
    // come.
    void foldersWithoutEndAreLeftOut()
    {
        sqlite3x::sqlite3_connection(path("disk/shared/lib.db3"))
            .run_script("insert into FOLDER select value, 'Deep', value + 1 from (with recursive n (value) as "
                        "(select 1000 union all select value + 1 from n limit 100000) select value from n);"
                        "update LIBRARY set PARENTID = 1000;");
        QCOMPARE(import().came.size(), 2u);
    }

    /// As every installation makes them for a new user.
    void equalParallelBooksAreOne()
    {
        // Makes a parallel book as a file and enters it. Title and category are the same for each
        // of them, so the numbers of the Bibles are what tells one from another.
        const auto add = [](const QString& folder, CLibrary& library, int id, const std::vector<std::int32_t>& bibles) {
            CLMParallelBookFile file(folder + QString::number(id) + ".lmp");
            file.SetDescriptor({"Two Bibles", ParallelBibles, id});
            CLMParallelSettings settings;
            settings.m_TranslationList = bibles;
            file.SetSettings(settings);
            QVERIFY(file.Save());
            QVERIFY(library.AddBook({0, lm::BookId(id), 0, "Two Bibles", file.GetFileName(), "",
                                     library.CategoryFolder(ebcParallelBooks), ebcParallelBooks}));
        };
        CLibrary old;
        old.Open(path("disk/shared/lib.db3"));
        add(path("disk/shared/"), old, 901, {1, 2});
        add(path("disk/shared/"), old, 902, {1, 3});
        add(path("disk/shared/"), old, 904, {4712, 4714}); // the first ones there
        old.Close();
        // Bible 0x01000001 is an edition of 1, so {0x01000001, 2} here stands for {1, 2} there,
        // and 901 leads to 903. The list {1, 3} is another book and keeps its number 902.
        add(path("new/"), *m_library, 903, {0x01000001, 2}); // a newer edition
        const auto numbers = lm::findBookNumbers(path("disk/shared/lib.db3"), *m_library, *m_factory, CLMAppPaths());
        QCOMPARE(numbers.at(901), 903);
        QCOMPARE(numbers.at(902), 902);
        QCOMPARE(numbers.at(904), 903);
        // Known are 901 and 904, which lead to 903. Book 902 comes, with a "(2)" as its title is
        // taken; the next time it is known, too, and with the Bible and the feed that makes 5.
        QCOMPARE(import().known, 2);
        QCOMPARE(m_library->FindBook(902)->TITLE, "Two Bibles (2)");
        QCOMPARE(import().known, 5); // the Bible and the feed, too
        QCOMPARE(m_library->FindBooksByCategory(ebcParallelBooks).size(), 2u);
    }

    // Checks each place in which a book can be named: the master Bible, the list of commentaries,
    // the number of a window and its URL. With 901 to 903 these change, while 4711 leads to itself
    // and stays.
    void studyViewsAndPreferencesNameTheBooksThatAreHere()
    {
        CLMSettings::Instance()->m_masterBible = 901;
        CLMSettings::Instance()->m_booksettings.m_commentaries = {{4711, true}, {901, false}};
        SaveSettings();
        const std::string entry = MakeUserArchiveName(CLMAppPaths::GetStudyViewFolder(), "mine.studyview");
        CLMStudyView view(entry, "Mine");
        view.m_documents.resize(2);
        view.m_documents[0].m_lBookId = 901;
        view.m_documents[0].m_strURL = "lm://book/default/901/7";
        view.m_documents[1].m_lBookId = 4711;
        QVERIFY(view.Save());
        // Renaming the archive makes it the earlier one, and leaves this installation without one,
        // so what is loaded further down can only have come by the import.
        QVERIFY(QFile::rename(CLMAppPaths().GetUserArchiveFile(), path("old.db")));
        // The settings in memory still hold the values that were saved above. Fresh ones make sure
        // that the 903 below comes from the file.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        lm::importAnswers(path("old.db"), {}, {{901, 903}, {4711, 4711}});
        lm::importSettings(path("old.db"), {{901, 903}, {4711, 4711}});
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 903);
        QCOMPARE(CLMSettings::Instance()->m_booksettings.m_commentaries,
                 (LMBookSelect::BookList{{4711, true}, {903, false}}));

        CLMStudyView imported(entry, "");
        QVERIFY(imported.Load());
        QCOMPARE(imported.m_documents[0].m_lBookId, 903);
        QCOMPARE(imported.m_documents[0].m_strURL, "lm://book/default/903/7");
        QCOMPARE(imported.m_documents[1].m_lBookId, 4711);
    }

    // The windows that were open last have a fixed entry name, so they can't simply be copied:
    // they would overwrite those that are open here. They come under another name with a title
    // that tells their time.
    void theWindowsThatWereOpenComeAsAStudyView()
    {
        // A view that is made without a name stands for the windows that were open last.
        const auto save = [](std::int32_t book) {
            CLMStudyView view;
            view.m_documents.resize(1);
            view.m_documents[0].m_lBookId = book;
            return view.Save();
        };
        // The archive is moved away as if it came from another computer; the next save begins a
        // new one.
        const auto sendTo = [this](const QString& file) {
            return QFile::rename(CLMAppPaths().GetUserArchiveFile(), path(file));
        };
        // Gives the book of the one view that came, or -1 when there are none or several, or when
        // the title is wrong. The windows of this computer are left out of the count.
        const auto findCome = [] {
            std::vector<std::string> entries = FindUserArchiveEntries("studyview\\*.studyview");
            std::erase(entries, CLMStudyView().m_strEntryName);
            CLMStudyView came(entries.empty() ? std::string() : entries[0], "");
            const bool isRight = entries.size() == 1 && came.Load() && came.m_name.starts_with("Windows of ");
            return isRight ? came.m_documents[0].m_lBookId : -1;
        };
        // Book 901 goes to the first archive, 902 to the one a week later, and 7 stays here. The
        // first import fills the place for foreign windows with 901, now 903; the second finds it
        // taken and changes nothing.
        QVERIFY(save(901) && sendTo("old.db"));
        QVERIFY(save(902) && sendTo("a week later.db"));
        QVERIFY(save(7));
        for (const char* const file : {"old.db", "a week later.db"})
            lm::importAnswers(path(file), {}, {{901, 903}});
        QCOMPARE(findCome(), 903);
        CLMStudyView here;
        QVERIFY(here.Load());
        QCOMPARE(here.m_documents[0].m_lBookId, 7);
        // The archive that goes back holds two views: the own windows with 7, and those that came
        // with 903. On the other side 7 takes the place for foreign windows, and 903 is passed
        // over.
        QVERIFY(sendTo("back.db")); // without what had come from there
        lm::importAnswers(path("back.db"), {}, {});
        QCOMPARE(findCome(), 7);
    }

    // Two workbooks share a file name and differ in their title, so answers have to be led by the
    // title. Each writing replaces the file, which makes lesson.wbk first Mark's and then Luke's
    // in "new", while "disk" gets Mark's.
    void answersFindTheirWorkbook()
    {
        const auto write = [](const QString& folder, const char* title) {
            const QString file = folder + "/workbooks/lesson.wbk";
            lm::writeFile(file, QByteArray("<Workbook Title='") + title +
                                    "'><Question>Who?</Question><Question>Why?</Question></Workbook>");
            return lm::readWorkbook(file);
        };
        QVERIFY(lm::writeAnswers(write(path("new"), "Mark"), {"Mark's", ""}));
        QVERIFY(QFile::rename(CLMAppPaths().GetUserArchiveFile(), path("mark.db")));
        QVERIFY(lm::writeAnswers(write(path("new"), "Luke"), {"", "Luke's"}));
        write(path("disk/shared"), "Mark");
        const lm::ImportPart part = lm::importAnswers(path("mark.db"), path("disk/shared/workbooks"));
        QCOMPARE(part.problems, std::vector<QString>());
        QCOMPARE(lm::readAnswers(lm::readWorkbook(path("new/workbooks/lesson.wbk"))),
                 (std::vector<QString>{"", "Luke's"}));
        // As lesson.wbk here is another workbook, the one that comes gets the next free name, and
        // its answers go with it.
        const lm::Workbook came = lm::readWorkbook(path("new/workbooks/lesson-2.wbk"));
        QCOMPARE(lm::readAnswers(came), (std::vector<QString>{"Mark's", ""}));

        // What was answered since then stays, also when that comes once more.
        QVERIFY(lm::writeAnswers(came, {"", "later"}));
        QVERIFY(lm::importAnswers(path("mark.db"), path("disk/shared/workbooks")).problems.empty());
        QCOMPARE(lm::readAnswers(came), (std::vector<QString>{"Mark's", "later"}));

        // What he has gone on with here is no other answer; what stands only there is told.
        QVERIFY(lm::writeAnswers(came, {"Mark's, I think", "later"}));
        QVERIFY(lm::importAnswers(path("mark.db"), path("disk/shared/workbooks")).problems.empty());
        QVERIFY(lm::writeAnswers(came, {"Mark", "later"}));
        QCOMPARE(lm::importAnswers(path("mark.db"), path("disk/shared/workbooks")).problems.back(),
                 "Only there: Who? - Mark's");
    }

    void whoeverImprovesHisAnswerIsReadWithTheBetterOne_data()
    {
        // What the teacher writes between the two imports; empty when he leaves the pupil's answer
        // alone.
        QTest::addColumn<QString>("here");
        QTest::addColumn<QString>("answer");
        QTest::newRow("nobody touched it") << ""
                                           << "God gives";
        QTest::newRow("somebody else wrote in it") << "He comes, well"
                                                   << "He comes, well";
    }
    // A pupil's improved answer may replace his earlier one, but not what somebody else has made
    // of it. The name of the writer is taken from USER, so it is changed on the way and put back
    // by the guard, also when a check fails and leaves the function.
    void whoeverImprovesHisAnswerIsReadWithTheBetterOne()
    {
        QFETCH(const QString, here);
        const QByteArray user = qgetenv("USER");
        const auto restore = qScopeGuard([&user] { qputenv("USER", user); });
        const QString archive = CLMAppPaths().GetUserArchiveFile();
        const QString file = path("new/workbooks/names.wbk");
        lm::writeFile(file, "<Workbook Title='Names'><Question>John?</Question><Question>Ruth?</Question></Workbook>");
        const lm::Workbook workbook = lm::readWorkbook(file);
        qputenv("USER", "pupil");
        QVERIFY(lm::writeAnswers(workbook, {"He comes", ""}));
        // Copied, so the pupil's archive goes on and his second answer is written over the first
        // one. The renaming two lines below then takes it away, and the teacher begins with an
        // empty archive.
        QVERIFY(QFile::copy(archive, path("first.db")));
        QVERIFY(lm::writeAnswers(workbook, {"God gives", ""}));
        QVERIFY(QFile::rename(archive, path("second.db")));

        qputenv("USER", "teacher");
        QVERIFY(lm::writeAnswers(workbook, {"", "A friend"}));
        QVERIFY(lm::importAnswers(path("first.db"), {}).problems.empty());
        if (!here.isEmpty())
            QVERIFY(lm::writeAnswers(workbook, {here, "A friend"}));
        // With an untouched "He comes", the answer "God gives" takes its place without a word.
        // With "He comes, well" the teacher's stays, and the difference is told.
        QCOMPARE(lm::importAnswers(path("second.db"), {}).problems.empty(), here.isEmpty());
        QTEST(lm::readAnswers(workbook).front(), "answer");
        // The earlier answer comes once more. It must be recognised as one that was replaced, not
        // as a new one that differs.
        lm::importAnswers(path("first.db"), {});
        QTEST(lm::readAnswers(workbook).front(), "answer");
        QCOMPARE(lm::readAnswers(workbook).back(), "A friend");
    }

    /// Numbers of own books are drawn by lot, so two libraries may give the same one to different books.
    void ownBooksAreKnownByWhatTheySay()
    {
        const auto write = [](const QString& folder, CLibrary& library, const std::string& text) {
            const LMUserBook::CSummaryInfo header = makeOwnBook(folder, text);
            QVERIFY(library.AddBook({0, header.GetBookId(), 0, "Sermons", header.GetDatabasePath(), "",
                                     library.CategoryFolder(ebcUserBooks), ebcUserBooks}));
        };
        CLibrary old;
        old.Open(path("disk/shared/lib.db3"));
        // The text names the book's own number. When the number changes on the way, this link has
        // to change with it, or it would lead into the other book that has the old number here.
        const auto link = [](std::int32_t book) { return "see " + MakeBookUrl(lm::BookId(book), 1, "") + " and 3"; };
        write(path("disk/shared/books/Summer: sermons"), old, link(0xFF0010));
        old.Close();
        // Takes the number 0xFF0010 and the name "Sermons" in this library, so the book that comes
        // needs both another number and another name.
        write(path("new/books/own"), *m_library, "of today");

        const lm::ImportPart first = import();
        const QString name = importedSermons();
        QCOMPARE(first.came.back(), name);
        const BookPtr book = m_library->FindBook(first.numbers.at(0xFF0010));
        const QString file = book->LOCATION;
        QVERIFY(book->BOOKID != 0xFF0010);
        // The number and the name stand in the catalogue and in the header beside the book. Both
        // have to agree, as a later search of the folder reads the header.
        QCOMPARE(std::int32_t(LMUserBook::CSummaryInfo(QFileInfo(file).path()).GetBookId()), book->BOOKID);
        QCOMPARE(LMUserBook::CSummaryInfo(QFileInfo(file).path()).GetBookName(), name);
        QCOMPARE(textOf(file), link(book->BOOKID));
        // The links in the two texts name different numbers, yet the fingerprints are equal. It is
        // by this that the book is known again after it got a new number.
        QCOMPARE(LMUserBook::GetFingerprint(file),
                 LMUserBook::GetFingerprint(
                     path("disk/shared/books/Summer: sermons/KD4.udf"))); // so it doesn't come back as another
        QCOMPARE(textOf(path("new/books/own/KD4.udf")), "of today");

        // What is written on since then doesn't make it another one.
        LMUserBook::CLMUserBookManager(file).SetSectionData(1, "of tomorrow");
        // Writing on here changes the fingerprint, so what the book says no longer matches. It is
        // still the book that came from there: its number is given and no third one appears.
        QCOMPARE(import().numbers.at(0xFF0010), book->BOOKID);
        QCOMPARE(m_library->FindBooksByCategory(ebcUserBooks).size(), 2u);
    }

    /// The next import takes the book for the same, and leaves it as it is.
    void anOwnBookLeadsToItselfAlsoWhenItsImportDied()
    {
        // Ends the import with an exception as soon as the book "Later" is due. By then the own
        // book has come, so what it left behind is what a crash at that point would leave.
        struct Death : Progress {
            using Progress::Progress;
            bool OnProgress(float, const QString& book) override { return book != "Later" ? true : throw 1; }
        };
        const auto link = [](std::int32_t book) { return "see " + MakeBookUrl(lm::BookId(book), 1, "") + " and 3"; };
        CLibrary old;
        old.Open(path("disk/shared/lib.db3"));
        const QString file = makeOwnBook(path("disk/shared/books/own"), link(0xFF0010)).GetDatabasePath();
        QVERIFY(old.AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", file, "", 0, ebcUserBooks}));
        QVERIFY(old.AddBook({0, lm::BookId(4715), 0, "Later", "https://example.org/later", "", 0, ebcBibles}));
        old.Close();
        const QString present = makeOwnBook(path("new/books/own"), "of today").GetDatabasePath();
        QVERIFY(m_library->AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", present, "", 0, ebcUserBooks}));

        Death death(0);
        QVERIFY_THROWS_EXCEPTION(int,
                                 lm::importLibrary(path("disk/shared/lib.db3"), *m_library, *m_factory, {}, death));
        const lm::ImportPart part = import();
        // Just the book that hadn't come yet comes now. The own one is taken for the same and
        // isn't corrected any more, so its link must have led to its new number already when the
        // first import broke off.
        QCOMPARE(part.came, std::vector<QString>{"Later"});
        const std::int32_t number = part.numbers.at(0xFF0010);
        QVERIFY(number != 0xFF0010);
        QCOMPARE(textOf(m_library->FindBook(number)->LOCATION), link(number));
    }

    // The same book is offered twice, first by its own folder and then by the folder above it. The
    // second round has to find it known: one book in the end, lying below "new" and not on the
    // stick.
    void anOwnBookComesFromItsFolderAlone()
    {
        makeOwnBook(path("stick/own"), "Sunday");
        for (const char* const place : {"stick/own", "stick"}) {
            QString problem;
            const lm::EarlierData found = lm::findEarlierData(path(place), CLMAppPaths(), problem);
            const lm::ImportPart part = lm::importLibrary(found.catalogue, *m_library, *m_factory, {}, m_all);
            QVERIFY(part.problems.empty());
            const auto books = m_library->FindBooksByCategory(ebcUserBooks);
            QCOMPARE(books.size(), 1u);
            QVERIFY(books[0]->LOCATION.startsWith(path("new/")));
            QCOMPARE(textOf(books[0]->LOCATION), "Sunday");
        }
    }

    // Either the catalogue is there and doesn't list the own book, or there is no catalogue at
    // all.
    void ownBooksThatTheirCatalogueLacksComeToo_data()
    {
        QTest::addColumn<bool>("isMissing");
        QTest::newRow("it was put back from a safety copy") << false;
        QTest::newRow("it was forgotten") << true;
    }
    void ownBooksThatTheirCatalogueLacksComeToo()
    {
        makeOwnBook(path("disk/shared/books/own"), "Sunday");
        QFETCH(bool, isMissing);
        if (isMissing)
            QVERIFY(QFile::remove(path("disk/shared/lib.db3")));
        QString problem;
        const lm::EarlierData found = lm::findEarlierData(path("disk"), CLMAppPaths(), problem);
        // It comes in the first round and is known in the second. The message that only own books
        // came is expected in both rounds when the catalogue is missing, and in neither when it is
        // there.
        for (const std::size_t came : {1, 0}) {
            const lm::ImportPart part = lm::importLibrary(found.catalogue, *m_library, *m_factory, {}, m_all);
            QCOMPARE(std::ranges::count(part.came, QString("Sermons")), came);
            QCOMPARE(part.problems.front().contains("only your own books came"), isMissing);
        }
        QCOMPARE(textOf(m_library->FindBook("Sermons")->LOCATION), "Sunday");
    }

    // A book that can only be read in part must not replace the whole one here. It comes beside
    // it, with a message that names both the book and the file in which the damaged original was
    // kept.
    void whatADamagedOwnBookHasLostIsTold()
    {
        const QString file = makeOwnBook(path("stick/own"), "Sunday").GetDatabasePath();
        // Adds 60 items of 2000 characters, so 120000 bytes at the least per call. The book has to
        // be that long, or cutting it in half would leave nothing that can be read.
        const auto write = [&file] {
            LMUserBook::CLMUserBookManager book(file);
            QVERIFY(book.Change([&book] {
                for (int i = 0; i < 60; ++i)
                    book.SetSectionData(book.InsertSection(0, "More"), std::string(2000, 'x'));
                return true;
            }));
        };
        const auto import = [this] { return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all); };
        write();
        QCOMPARE(import().came.size(), 1u);
        const QString whole = m_library->FindBooksByCategory(ebcUserBooks).front()->LOCATION;
        const QString text = LMUserBook::GetFingerprint(whole);

        write();
        // The second half is cut off after the book has grown again, so it looks like a later
        // state of the one that came before.
        const QByteArray half = lm::readFile(file).first(QFileInfo(file).size() / 2);
        lm::writeFile(file, half);
        const lm::ImportPart part = import();
        QCOMPARE(part.came, std::vector<QString>{importedSermons()});
        QCOMPARE(part.problems.size(), 1u);
        const QFileInfo here(m_library->FindBook(importedSermons())->LOCATION);
        const QString kept = here.dir().entryList({"KD4.udf.damaged-*"}).value(0);
        QVERIFY(!kept.isEmpty());
        QVERIFY2(part.problems[0].contains(here.filePath()) && part.problems[0].contains(kept),
                 qPrintable(part.problems[0]));
        // Neither side is changed: the whole book here says what it said, and the file on the
        // stick is still the half that was written there.
        QCOMPARE(LMUserBook::GetFingerprint(whole), text);
        QCOMPARE(lm::readFile(file), half);
    }

    // The file of an entered book is out of reach, not gone for good. Its number and its place
    // stay reserved, and the colleague's book with the same number 0xFF0010 comes as a second one.
    void anOwnBookOnADiskThatIsOutKeepsItsPlace()
    {
        const QString mine = makeOwnBook(path("stick/own"), "My lesson").GetDatabasePath();
        makeOwnBook(path("colleague/own"), "Sunday");
        QVERIFY(m_library->AddBook(
            {0, lm::BookId(0xFF0010), 1, "Sermons", mine, "", m_library->CategoryFolder(ebcUserBooks), ebcUserBooks}));
        QVERIFY(QDir().rename(path("stick"), path("drawer")));
        QCOMPARE(lm::importLibrary(path("colleague"), *m_library, *m_factory, {}, m_all).came.size(), 1u);
        QCOMPARE(m_library->FindBook(0xFF0010)->LOCATION, mine);
        QCOMPARE(m_library->FindBooksByCategory(ebcUserBooks).size(), 2u);
    }

    // An own book may link to files that don't travel with it. Of the two links, here.png exists
    // on this computer and isn't mentioned, while the map is. The first message is the heading,
    // the second one the file.
    void filesToWhichAnOwnBookLinksAreNamedWhereTheyAreMissing()
    {
        const auto link = [this](const char* file) {
            return "<a href=\"" + MakeMediaUrl({}, path(file).toStdString(), "It", {}) + "\">It</a>";
        };
        lm::writeFile(path("here.png"), "");
        const QString hers = makeOwnBook(path("stick/own"), link("here.png") + link("Her map.png")).GetDatabasePath();
        const auto import = [this] {
            return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all).problems;
        };
        std::vector<QString> problems = import();
        QCOMPARE(problems.size(), 2u);
        QCOMPARE(problems[1], "Sermons: " + path("Her map.png"));
        // The map was missing before this text came, too, and has been told. So the second import
        // names the song alone, although both files are missing.
        LMUserBook::CLMUserBookManager(hers).SetSectionData(1, link("Her map.png") + link("song.mp3"));
        problems = import();
        QCOMPARE(problems.size(), 2u);
        QCOMPARE(problems[1], "Sermons: " + path("song.mp3"));
    }

    // Two books with equal text and different numbers. What they say can't tell them apart, so a
    // later state must be led by something else to the book from which it came.
    void booksBegunFromOneSheetGoOnEachAsItself()
    {
        const QString hers = makeOwnBook(path("stick/one"), "Sheet").GetDatabasePath();
        LMUserBook::CSummaryInfo other = makeOwnBook(path("stick/two"), "Sheet");
        other.SetBookId(lm::BookId(0xFF0011));
        other.SetBookName("Lessons");
        const auto import = [this] { return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all); };
        QCOMPARE(import().came.size(), 2u);
        LMUserBook::CLMUserBookManager(hers).SetSectionData(1, "Sheet, filled in");
        QCOMPARE(import().came, std::vector<QString>{"Sermons"});
        QCOMPARE(textOf(m_library->FindBook("Sermons")->LOCATION), "Sheet, filled in");
        // One gets the text of the other, which goes on.
        LMUserBook::CLMUserBookManager(other.GetDatabasePath()).SetSectionData(1, "Sheet, filled in");
        LMUserBook::CLMUserBookManager(hers).SetSectionData(1, "Sheet, filled in anew");
        QCOMPARE(import().came.size(), 2u);
        QCOMPARE(textOf(m_library->FindBook("Sermons")->LOCATION), "Sheet, filled in anew");
        QCOMPARE(textOf(m_library->FindBook("Lessons")->LOCATION), "Sheet, filled in");
        QCOMPARE(m_library->FindBooksByCategory(ebcUserBooks).size(), 2u);
    }

    // The reader has renamed the copy in his catalogue. Neither the name nor the number matches
    // hers any longer, and still her later state has to go into that copy: one comes, then none,
    // and two books remain.
    void aCopyWithANameOfTheReadersOwnGoesOnAsHerBook()
    {
        const QString mine = makeOwnBook(path("drawer/own"), "My lesson").GetDatabasePath();
        QVERIFY(m_library->AddBook(
            {0, lm::BookId(0xFF0010), 1, "Sermons", mine, "", m_library->CategoryFolder(ebcUserBooks), ebcUserBooks}));
        const QString hers = makeOwnBook(path("stick/own"), "Sunday").GetDatabasePath();
        const auto import = [this] { return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all); };
        LMLibrary::_sBook copy = *m_library->FindBook(import().numbers.at(0xFF0010));
        copy.TITLE = "Ann's";
        QVERIFY(m_library->UpdateBook(copy));
        LMUserBook::CLMUserBookManager(hers).SetSectionData(1, "Sunday, late");
        for (const std::size_t came : {1, 0})
            QCOMPARE(import().came.size(), came);
        QCOMPARE(textOf(copy.LOCATION), "Sunday, late");
        QCOMPARE(m_library->FindBooksByCategory(ebcUserBooks).size(), 2u);
    }

    // A backup of this library holds both books under their old names. Renaming "Sermons" makes
    // that name free, but the copy must not take it, and neither book may come a second time.
    void aCopyKeepsItsNameWhenABackupComes()
    {
        const QString mine = makeOwnBook(path("new/books/own"), "My lesson").GetDatabasePath();
        QVERIFY(m_library->AddBook(
            {0, lm::BookId(0xFF0010), 1, "Sermons", mine, "", m_library->CategoryFolder(ebcUserBooks), ebcUserBooks}));
        makeOwnBook(path("stick/own"), "Sunday");
        lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all);
        // Closed while the folder is copied, so that the backup gets a complete catalogue, and
        // opened again afterwards.
        m_library->Close();
        std::filesystem::copy(path("new").toStdString(), path("backup").toStdString(),
                              std::filesystem::copy_options::recursive);
        m_library->Open(CLMAppPaths().GetLibraryFile());
        const BookPtr renamed = m_library->FindBook("Sermons");
        renamed->TITLE = "Lessons";
        QVERIFY(m_library->UpdateBook(*renamed));
        lm::importLibrary(path("backup/lib.db3"), *m_library, *m_factory, {}, m_all);
        QVERIFY(m_library->FindBook(importedSermons()));
        QCOMPARE(m_library->FindBooksByCategory(ebcUserBooks).size(), 2u);
    }

    /// On two computers of one reader, or of two.
    void anOwnBookThatWasRenamedElsewhereIsRenamedHere_data()
    {
        QTest::addColumn<QString>("steps"); // "L=x": L renames it; "L<C": L imports from C
        QTest::addColumn<QString>("names"); // on C, L, Ann's, and another one
        QTest::newRow("at home") << "C=Diary 2026|L<C"
                                 << "Diary 2026|Diary 2026|Sermons";
        QTest::newRow("on the way") << "L=Diary 2026|C<L"
                                    << "Diary 2026|Diary 2026|Sermons";
        // The name wanders both ways between two computers of one reader. L gives "Diary" to C and
        // gets it back unchanged, then gives "Journal", which is newer than what C has.
        QTest::newRow("to and fro") << "L=Diary|C<L|L<C|L=Journal|C<L"
                                    << "Journal|Journal|Sermons";
        QTest::newRow("twice at home") << "C=Diary|L<C|C=Journal|L<C"
                                       << "Journal|Journal|Sermons";
        // C goes back to "Sermons", a name that L has had already. It is taken for an older state
        // of the name, so L stays with "Diary".
        QTest::newRow("an old copy") << "C=Diary|L<C|C=Sermons|L<C"
                                     << "Sermons|Diary|Sermons";
        // Both were renamed since the book came, so neither name is the later one, and each side
        // keeps its own.
        QTest::newRow("on both") << "C=Diary|L=Journal|L<C|C<L"
                                 << "Diary|Journal|Sermons";
        // What a colleague calls her copy is her affair: the book of the one who wrote it keeps
        // its name. The other way round, in the next row, the new name does reach her.
        QTest::newRow("by a colleague") << "A=By Carol|C<A"
                                        << "Sermons|Sermons|By Carol";
        QTest::newRow("for a colleague") << "C=Diary|A<C"
                                         << "Diary|Sermons|Diary";
        QTest::newRow("who has it from another one, too") << "C=Diary|O<C|O<L"
                                                          << "Diary|Sermons|Sermons|Diary";
    }
    void anOwnBookThatWasRenamedElsewhereIsRenamedHere()
    {
        QFETCH(QString, steps);
        std::map<QString, CLibrary> libraries;
        // L writes as C, since it is another computer of the same reader. The variables are set
        // anew on each call, also for a library that is open already, because the last call may
        // have been for somebody else.
        const auto enter = [&](const QString& name) -> CLibrary& {
            qputenv("LANTERNIST_SHARED", path(name).toUtf8());
            qputenv("USER", name == "L" ? "C" : name.toUtf8());
            if (!libraries.contains(name)) {
                libraries[name].Open(CLMAppPaths().GetLibraryFile());
                libraries[name].SetFilled();
            }
            return libraries[name];
        };
        const QString file = makeOwnBook(path("C/books/own"), "Sunday").GetDatabasePath();
        enter("C").AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", file, "", 0, ebcUserBooks});
        // L and A get the book before the steps of the row begin. In a step the first letter is
        // the library, the second one what it does, and the rest the new name or the library from
        // which it imports.
        for (const QString& step : ("L<C|A<C|" + steps).split('|')) {
            CLibrary& library = enter(step.left(1));
            if (step[1] == '<') {
                lm::importLibrary(path(step.mid(2) + "/lib.db3"), library, *m_factory, {}, m_all);
                continue;
            }
            const BookPtr book = library.FindBooksByCategory(ebcUserBooks).front();
            book->TITLE = step.mid(2);
            // Renamed in the header and in the catalogue, as either may be what the other library
            // reads.
            LMUserBook::CSummaryInfo(QFileInfo(book->LOCATION).path()).SetBookName(book->TITLE);
            QVERIFY(library.UpdateBook(*book));
        }
        QStringList names;
        // The order in which the expected names are written. O has no book unless a row gives it
        // one, and then adds nothing to the list.
        for (const char* const name : {"C", "L", "A", "O"})
            for (const BookPtr& book : enter(name).FindBooksByCategory(ebcUserBooks))
                names += book->TITLE;
        QTEST(names.join('|'), "names");
    }

    /// "This week" becomes "Last week", and so on; the colleague reads each sheet under the name that it has at home.
    void namesThatMovedOnDoSoHere_data()
    {
        // The place in the list is the number of the sheet. The sheets 0 and 1 begin as "This
        // week" and "Last week"; a third name makes a new sheet, and an empty one removes the
        // sheet from the stick.
        QTest::addColumn<QStringList>("names"); // of the sheets 0, 1, …
        QTest::newRow("to the next one") << QStringList{"Last week", "Archive", "This week"};
        // Neither sheet can be renamed first without meeting the name of the other one, so the
        // names have to be changed together.
        QTest::newRow("round in a circle") << QStringList{"Last week", "This week"};
        QTest::newRow("only one is new") << QStringList{"Old", "Last week", "This week"};
        // Sheet 1 is gone from the stick, but its copy here still holds the name that sheet 0 has
        // now. Sheet 0 is expected under it all the same.
        QTest::newRow("the oldest is gone") << QStringList{"Last week", "", "This week"};
    }
    void namesThatMovedOnDoSoHere()
    {
        QFETCH(const QStringList, names);
        // Makes the sheet the first time and just renames it later. The numbers run from 0xFF0010
        // on, so each sheet stays the same book whatever it is called.
        const auto name = [this](qsizetype sheet, const QString& title) {
            const QString folder = path("stick/%1").arg(sheet);
            if (!QFile::exists(folder))
                makeOwnBook(folder, "Sheet " + std::to_string(sheet)).SetBookId(lm::BookId(0xFF0010 + int(sheet)));
            LMUserBook::CSummaryInfo(folder).SetBookName(title);
        };
        const auto import = [this] { return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all); };
        name(0, "This week");
        name(1, "Last week");
        import();
        for (qsizetype i = 0; i < names.size(); ++i)
            names[i].isEmpty() ? void(QDir(path("stick/%1").arg(i)).removeRecursively()) : name(i, names[i]);
        QVERIFY(import().problems.empty());
        for (qsizetype i = 0; i < names.size(); ++i) {
            if (names[i].isEmpty())
                continue;
            const BookPtr book = m_library->FindBook(names[i]);
            QVERIFY2(book, qPrintable(names[i]));
            // The text shows which sheet it is, as the names alone would also match when two books
            // had been exchanged.
            QCOMPARE(textOf(book->LOCATION), "Sheet " + std::to_string(i));
            QCOMPARE(LMUserBook::CSummaryInfo(QFileInfo(book->LOCATION).path()).GetBookName(), names[i]);
        }
        // All names are settled after one import; a book that was renamed and not recognised would
        // come again here.
        QCOMPARE(import().came.size(), 0u);
    }

    /// A colleague goes on writing in her book, and gives it once more.
    void aLaterStateOfAnOwnBookTakesItsPlace_data()
    {
        QTest::addColumn<QString>("mine"); // since it came
        QTest::addColumn<QString>("hers");
        QTest::addColumn<QStringList>("came");
        QTest::addColumn<QString>("text"); // of what had come before
        // The two outcomes by the title that is reported: "renewed" means that her text went into
        // the book that was here, "copied" that it came beside it.
        const QStringList renewed{"Sermons"}, copied{importedSermons()};
        QTest::newRow("she has written on") << "Sunday"
                                            << "Sunday, late" << renewed << "Sunday, late";
        QTest::newRow("both have written on") << "Sunday noon"
                                              << "Sunday, late" << copied << "Sunday noon";
        // What was written here contains her "Sunday", and she has added nothing, so there is
        // nothing to bring.
        QTest::newRow("nothing is new") << "Sunday, late"
                                        << "Sunday" << QStringList() << "Sunday, late";
        // "Monday" shares no word with "Sunday". It still takes the place, as nobody has written
        // in the copy here, and the history shows it as the later state.
        QTest::newRow("she says something else") << "Sunday"
                                                 << "Monday" << renewed << "Monday";
        QTest::newRow("both say something else") << "Saturday"
                                                 << "Monday" << copied << "Saturday";
        // An underlining changes no word, but it is work of the reader that would be lost, so the
        // book counts as written in.
        QTest::newRow("it was underlined here") << "<u>Sunday</u>"
                                                << "Sunday, late" << copied << "<u>Sunday</u>";
    }
    void aLaterStateOfAnOwnBookTakesItsPlace()
    {
        QFETCH(QString, mine);
        QFETCH(QString, hers);
        const QString other = makeOwnBook(path("stick/own"), "Sunday").GetDatabasePath();
        const auto import = [this] { return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all); };
        const BookPtr here = m_library->FindBook(import().numbers.at(0xFF0010));
        // In the rows where `mine` is "Sunday" this writes what stands there already. The
        // fingerprint stays the same, and so the book still counts as only read.
        LMUserBook::CLMUserBookManager(here->LOCATION).SetSectionData(1, mine.toStdString());
        LMUserBook::CLMUserBookManager(other).SetSectionData(1, hers.toStdString());
        const lm::ImportPart part = import();
        QTEST(QStringList(part.came.begin(), part.came.end()), "came");
        // The place was taken from the entry before the second import. That her text is found
        // there shows that the file was renewed where it lay.
        QTEST(QString::fromStdString(textOf(here->LOCATION)), "text");
        QCOMPARE(import().came.size(), 0u);
    }

    /// She sends the book after each change, and at last an old copy of it. Where it came before books had a history,
    /// it is known by what it said.
    void whatSheHasMovedAndRenamedComesIntoTheSameBook_data()
    {
        // Without the table of its history a book offers just its words, and the same results are
        // expected from these.
        QTest::addColumn<bool>("hadHistory");
        QTest::newRow("now") << true;
        QTest::newRow("before") << false;
    }
    void whatSheHasMovedAndRenamedComesIntoTheSameBook()
    {
        const QString hers = makeOwnBook(path("stick/own"), "Sunday").GetDatabasePath();
        const auto import = [this](const char* from = "stick") {
            return lm::importLibrary(path(from), *m_library, *m_factory, {}, m_all).came;
        };
        QFETCH(bool, hadHistory);
        if (!hadHistory)
            sqlite3x::sqlite3_connection(hers).execute("drop table HISTORY");
        // A book consists of two files, the text and the header beside it, and a copy needs both
        // to be recognised.
        const auto copy = [this](const char* to) {
            QVERIFY(QDir().mkpath(path(to)));
            for (const char* const file : {"/KD4.udf", "/KD4.dsc"})
                QVERIFY(QFile::copy(path("stick/own") + file, path(to) + file));
        };
        import();
        copy("colleague/own");
        const std::vector<QString> renewed{"Sermons"}, beside{importedSermons()};
        LMUserBook::CLMUserBookManager book(hers);
        // Opens the book anew for each question, since an import may have replaced the file in the
        // meantime.
        const auto here = [this] { return LMUserBook::CLMUserBookManager(m_library->FindBook("Sermons")->LOCATION); };
        QVERIFY(book.SetCaption(1, "Two"));
        QCOMPARE(import(), renewed);
        QCOMPARE(here().GetCaption(1), "Two");
        copy("old/own");
        const std::int32_t topic = book.AddSubtopic(0, "Easter");
        // The item moves below a new topic while its text stays the same. Such a change has to
        // come, too, and the items keep their numbers, or GetParent(1) would speak of another one.
        QVERIFY(book.SetSectionParent(1, topic));
        QCOMPARE(import(), renewed);
        QCOMPARE(here().GetParent(1), topic);

        // Who has gone on from an earlier state doesn't know the later ones.
        QVERIFY(LMUserBook::CLMUserBookManager(path("colleague/own/KD4.udf")).SetCaption(1, "Three"));
        QCOMPARE(import("colleague"), beside);
        import("old");
        // The old copy was taken before the item was moved. Had it replaced the book, item 1 would
        // be back at the top.
        QCOMPARE(here().GetParent(1), topic);
        QCOMPARE(here().GetCaption(1), "Two");
    }

    /// Carol and Ann write ("C: text"), add items ("C+text"), delete them ("C-"), import each other's library ("C<A"),
    /// rename what came last ("C~name"), remove it, or another book ("C!", "C!name"), and keep copies ("old=C"). "L"
    /// and "M" are Carol's other computers.
    void ownBooksGoBackAndForth_data()
    {
        QTest::addColumn<QString>("steps");
        QTest::addColumn<QString>("texts"); // that the last one has then
        // The texts that are expected are those in the library of the last step, in the order of
        // their titles: "Sermons" stands before "Sermons (imported", and "Ann's" before both.
        const auto add = [](const char* name, const char* steps, const char* texts) {
            QTest::newRow(name) << steps << texts;
        };
        // A wrote the news, and the last writer here is C, who is also the user. As C's book isn't
        // one that was only read, isLaterState says no, and A's text comes beside it.
        add("she has put a word into mine", "C: I will go|A<C|A: I will not go|C<A", "I will go|I will not go");
        add("and one more", "C: I will go|A<C|A: I will not go|C<A|A: I will not ever go|C<A",
            "I will go|I will not ever go");
        add("so she has since I moved", "O: I will go|C<O|A<C|A: I will not go|C<A", "I will go|I will not go");
        add("she has taken something out of mine", "C: Come. Now|A<C|A: Come|C<A", "Come. Now|Come");
        add("while I wrote on", "C: Come. Now|A<C|A: Come|C: Come. Now, please|C<A", "Come. Now, please|Come");
        // The book is A's, and C has only read it. So her shorter text takes its place, even
        // though a word is missing from it now.
        add("she has taken something out of hers", "A: Come. Now|C<A|A: Come|C<A", "Come");
        add("so she has since she moved", "O: Come. Now|A<O|C<A|A: Come|C<A", "Come");
        add("while I wrote in it", "A: Come. Now|C<A|A: Come|C: Come. Now, please|C<A", "Come. Now, please|Come");
        // The copy "old" is a state before the present one, and the book here was only read since
        // it came. That makes it known, and "Now" doesn't return.
        add("an older copy of hers", "A: Come. Now|old=A|A: Come|C<A|C<old", "Come");
        // The same with C's own book ends otherwise. The old copy is before this one, but it isn't
        // part of it, nobody received either of them, and their origins are equal: isKnownState
        // says no, and the text that was taken out comes back beside the book.
        add("an older copy of mine", "C: Come. Now|old=C|C: Come|C<old", "Come|Come. Now");
        add("I went on on my other computer", "C: Go|L<C|L: Go on|C<L|C: Go on now|L<C|L: Go on now then|C<L",
            "Go on now then");
        add("I go on there only", "C: Go|L<C|L: Go on|C<L|L: Go on now|C<L", "Go on now");
        add("it came by my third one", "C: Go|L<C|L: Go on|M<L|C<M|L: Go on now|C<L", "Go on now");
        add("and I went on here", "C: Go|L<C|L: Go on|M<L|C<M|C: Go on now|L<C|L: Go on now then|M<L|C<M",
            "Go on now then");
        add("round in a circle", "C: Go|L<C|M<L|M: Go on|C<M|L<C|L: Go on now|M<L|M: Go on now then|C<M|L<C",
            "Go on now then");
        // C and L are one person, so taking a word out at one computer is meant for the other one,
        // too. Compare the row in which A does it to C's book, where both texts stay.
        add("I took something out there", "C: Come. Now|L<C|L: Come|C<L", "Come");
        add("and then here", "C: Come. Now|L<C|L: Come|C<L|C: Co|L<C", "Co");
        add("I took something out here, and the other one is behind",
            "C: Come. Now|L<C|L: Come. Now, please|C<L|C: Come|C<L", "Come");
        // Both computers begin with "Come. Now" and take out different words. Neither state is
        // before the other one, so both stay, although one person wrote them.
        add("I took something out on both", "C: Come. Now|L<C|L: Come|C: Now|C<L", "Now|Come");
        add("I wrote on both", "C: Go|L<C|L: Go on|C: Go now|C<L", "Go now|Go on");
        add("she writes into what came from my other one", "C: Go|L<C|L: Go on|C<L|A<C|A: Do not go on|C<A",
            "Go on|Do not go on");
        add("she has only read mine", "C: Come. Now|A<C|C: Go|C<A", "Go");
        add("a copy that came beside hers goes on to others", "C: Go|A<C|A: Go on|C<A|O: Stay|O<C", "Stay|Go|Go on");
        add("I call what she made of mine by another name", "C: Go|A<C|A: Go on|C<A|C~Ann's|A<C", "Go on");
        add("and somebody has it from both", "C: Go|A<C|A: Go on|C<A|C~Ann's|O<C|O<A", "Go on|Go");
        add("hers comes by my other computer", "A: Go|C<A|L<C|A: Go on|C<A|L<C|A: Go on now|C<A|L<C", "Go on now");
        add("and the other one is behind", "A: Go|C<A|L<C|A: Go on|C<A|C<L", "Go on");
        add("somebody passes hers on", "A: Go|C<A|O<C|A: Go on|C<A|O<C", "Go on");
        add("which I had from herself", "A: Go|C<A|O<A|A: Go on|C<A|O<C", "Go on");
        // For O the news at L isn't his own, but it was written by the one who wrote last in the
        // book here. That is the third way in isLaterState, by writerOf(here).
        add("she has gone on at her other computer", "C: Go|O<C|L<C|L: Go on|O<L", "Go on");
        add("and on", "C: Go|O<C|L<C|L: Go on|O<L|L: Go on now|O<L", "Go on now");
        add("and took something out", "C: Come. Now|O<C|L<C|L: Come. Now!|O<L|L: Come|O<L", "Come");
        add("somebody passes on what another one made of hers", "A: Go|O<A|C<A|C: Go on|M<C|O<M", "Go|Go on");
        add("she has deleted an item", "A: Go|A+Come|C<A|A-|C<A", "Go");
        add("and I want it back", "A: Go|A+Come|C<A|old=C|A-|C<A|C<old", "Go|Come");
        // A has deleted the item in her own book. That C still has it must not bring it back to
        // her.
        add("and has it back from me", "A: Go|A+Come|C<A|A-|A<C", "Go");
        add("I have it by way of another one", "C: Go|A<C|O<A|C: Go on|O<C|C: Go on now|O<C", "Go on now");
        add("who wrote in it", "C: Go|A<C|A: Go home|O<A|C: Go on|O<C", "Go home|Go on");
        // C removes his own book and keeps the copy of hers. The removed one stays away, and her
        // later text goes into the copy.
        add("I keep hers", "C: Go|A<C|A: Go on|C<A|C!Sermons|C<A|A: Go on now|C<A", "Go on now");
        add("I keep mine", "C: Go|A<C|A: Go on|C: Go now|C<A|C!|A<C|C<A", "Go now");
        // O has C's version and A's version side by side. A's goes on under a new name, and must
        // renew A's copy alone, while "Go on" stays as C wrote it.
        add("another one has it from two, and she calls hers by another name",
            "A: Go|C<A|C: Go on|A: Go now|O<C|O<A|C<A|A: Go now then|C<A|O<C|A: Go now, please|A~Ann's|O<A",
            "Go now, please|Go on");
        add("I have deleted one here", "C: Go|C+Come|L<C|C-|C<L|L<C", "Go");
    }
    void ownBooksGoBackAndForth()
    {
        QFETCH(QString, steps);
        QString last;
        for (const QString& step : steps.split('|')) {
            // The name ends at the first sign of a command, and the sign after it says what is
            // done. In "old=C" the name is "old", the sign "=" and the rest "C".
            last = step.section(QRegularExpression("[:<=+~!-]"), 0, 0);
            const QChar does = step[last.size()];
            const QString what = step.mid(last.size() + 1).trimmed();
            if (does == '=') {
                // A kept copy is a folder with the two files of the book and without a catalogue.
                // It is no library, so it is made before enter() would open one under its name.
                const QString folder = QFileInfo(enter(what).FindBook("Sermons")->LOCATION).path();
                QVERIFY(QDir().mkpath(path(last + "/own")));
                for (const char* const file : {"/KD4.udf", "/KD4.dsc"})
                    QVERIFY(QFile::copy(folder + file, path(last + "/own") + file));
                continue;
            }
            CLibrary& library = enter(last);
            if (does == '<') {
                const QString catalogue = path(what + "/lib.db3");
                // A reader has a catalogue, and a kept copy has none; there the folder itself is
                // given to the import.
                const lm::ImportPart part = lm::importLibrary(QFile::exists(catalogue) ? catalogue : path(what),
                                                              library, *m_factory, {}, m_all);
                // When something was removed, the import may say that it stays away. In the other
                // rows a message would be wrong.
                QVERIFY(steps.contains('!') || part.problems.empty());
            } else if (does == '!') {
                QVERIFY(library.DeleteBook(library.FindBook(what.isEmpty() ? importedSermons() : what)->PKID));
            } else if (does == '~') {
                const BookPtr imported = library.FindBook(importedSermons());
                // What came last is the copy, if there is one. Without it the book came as
                // "Sermons" itself.
                const BookPtr book = imported ? imported : library.FindBook("Sermons");
                book->TITLE = what;
                QVERIFY(library.UpdateBook(*book));
            } else if (const BookPtr book = library.FindBook("Sermons")) {
                LMUserBook::CLMUserBookManager manager(book->LOCATION);
                if (does == '-')
                    QVERIFY(manager.DeleteItem(manager.GetLastSection()));
                else
                    QVERIFY(
                        manager.SetSectionData(does == '+' ? manager.InsertSection(0, "More") : 1, what.toStdString()));
            } else {
                // The first writing of a reader who has no book yet begins one.
                write(last, what);
            }
        }
        // Sorted by title, so that the result doesn't depend on the order in which the library
        // lists its books.
        QMap<QString, QString> texts; // by title
        for (const BookPtr& book : enter(last).FindBooksByCategory(ebcUserBooks))
            texts[book->TITLE] = QString::fromStdString(textOf(book->LOCATION));
        QTEST(QStringList(texts.values()).join('|'), "texts");
        for (const QString& title : texts.keys())
            QVERIFY2(title.count("imported") < 2, qPrintable(title));
    }

    /// No import has told Ann's library where it came from.
    void whatOthersMakeOfACopiedFolderComesBesideIt()
    {
        write("C", "Go");
        CLibrary& hers = enter("A");
        // The folder is copied by hand. The header of her book then says nothing of having come
        // from C, and what she writes looks like the book of somebody who began it herself.
        QVERIFY(QDir().mkpath(path("A/books/own")));
        for (const char* const file : {"/KD4.udf", "/KD4.dsc"})
            QVERIFY(QFile::copy(path("C/books/own") + file, path("A/books/own") + file));
        const QString file = path("A/books/own/KD4.udf");
        QVERIFY(hers.AddBook(
            {0, lm::BookId(0xFF0010), 0, "Sermons", file, "", hers.CategoryFolder(ebcUserBooks), ebcUserBooks}));
        QVERIFY(LMUserBook::CLMUserBookManager(file).SetSectionData(1, "Stay"));
        CLibrary& mine = enter("C");
        lm::importLibrary(path("A/lib.db3"), mine, *m_factory, {}, m_all);
        // C's last writer is C, and "Stay" was written by A. Nothing tells that she may change it,
        // so both texts remain.
        QCOMPARE(textOf(mine.FindBook("Sermons")->LOCATION), "Go");
        QCOMPARE(textOf(mine.FindBook(importedSermons())->LOCATION), "Stay");
    }

    /// Whoever writes on, and whichever way it goes to others.
    void nobodyLosesWhatThreePeopleWriteInOneBook()
    {
        // The standard fixes the numbers that this generator gives for a seed, so a failure comes
        // again on each run and on each system.
        std::mt19937 random(1); // NOLINT(cert-msc51-cpp): the same each time
        const QStringList names{"C", "A", "L", "O"};
        // Gives the words of each book as a set, and the sets in sorted order. Two answers can be
        // compared this way, wherever the books lie and whatever they are called.
        const auto texts = [this](const QString& name) {
            std::vector<std::set<QString>> all; // the words of each book
            for (const BookPtr& book : enter(name).FindBooksByCategory(ebcUserBooks)) {
                const QStringList words = QString::fromStdString(textOf(book->LOCATION)).split(' ');
                all.emplace_back(words.begin(), words.end());
            }
            std::ranges::sort(all);
            return all;
        };
        // Six rounds of 16 steps, each with new libraries. `steps` keeps what was done, as the
        // message of a failed check is the only trace of it.
        for (int round = 0; round < 6; ++round) {
            init();
            write("C", "Go");
            QString steps = "C: Go";
            for (int step = 0; step < 16; ++step) {
                const QString name = names[int(random() % 4)], other = names[int(random() % 4)];
                const std::vector<BookPtr> books = enter(name).FindBooksByCategory(ebcUserBooks);
                // The same name drawn twice means that this reader writes. The number of the step
                // is a word that no other step of the round writes, so a loss can be seen.
                if (name == other && !books.empty()) {
                    const QString file = books[random() % books.size()]->LOCATION;
                    const QString word = QString::number(step);
                    steps += "|" + name + " writes " + word;
                    QVERIFY(LMUserBook::CLMUserBookManager(file).SetSectionData(1, textOf(file) + " " +
                                                                                       word.toStdString()));
                }
                // Taken before the import and after the writing. The new word has to survive, too.
                const std::vector<std::set<QString>> there = texts(other), before = texts(name);
                if (name == other || there.empty())
                    continue;
                steps += "|" + name + "<" + other;
                const auto import = [&] {
                    CLibrary& library = enter(name);
                    lm::importLibrary(path(other + "/lib.db3"), library, *m_factory, {}, m_all);
                    return texts(name);
                };
                const std::vector<std::set<QString>> after = import();
                for (const auto& all : {there, before})
                    for (const std::set<QString>& text : all)
                        QVERIFY2(std::ranges::any_of(after,
                                                     [&](const auto& now) { return std::ranges::includes(now, text); }),
                                 qPrintable(steps));
                // The sets are sorted, so two equal books would stand side by side. None may be
                // there: what is known mustn't come as a second book.
                QVERIFY2(std::ranges::adjacent_find(after) == after.end(), qPrintable(steps));
                // A second import from the same library must change nothing, or colleagues who
                // exchange their books again and again would gather copies.
                QVERIFY2(import() == after, qPrintable(steps));
            }
        }
    }

    /// Those of the next services are there, and not yet filled in.
    void booksThatSayTheSameAreTwo()
    {
        // The numbers are 0xFF0013 and 0xFF0014 and the names differ, while the text is the same
        // word for word.
        for (const int month : {3, 4}) {
            LMUserBook::CSummaryInfo header = makeOwnBook(path("stick/%1").arg(month), "Song, prayer");
            header.SetBookId(lm::BookId(0xFF0010 + month));
            header.SetBookName(QStringLiteral("Order %1").arg(month));
        }
        const auto import = [this] { return lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all); };
        const lm::ImportPart first = import();
        QCOMPARE(first.came.size(), 2u);
        const lm::ImportPart second = import();
        QCOMPARE(second.known, 2);
        // Equal numbers show that each of them led to its own book again. Matched by their text
        // alone, the two could have been exchanged.
        QCOMPARE(second.numbers, first.numbers);
    }

    /// One order of service is begun as a copy of another.
    void aBookBegunAsACopyIsAnother()
    {
        // Makes a book of its own in a folder that has the same name, so each of the three has its
        // own number, name and history.
        const auto import = [this](const char* name, int number, const char* text) {
            LMUserBook::CSummaryInfo header = makeOwnBook(path(name), text);
            header.SetBookId(lm::BookId(number));
            header.SetBookName(name);
            return lm::importLibrary(path(name), *m_library, *m_factory, {}, m_all).came;
        };
        QCOMPARE(import("Order", 0xFF0010, "Song, prayer"), std::vector<QString>{"Order"});
        // This text contains that of "Order", and the one after it is contained in it. By words
        // alone the first would look like a later state and the second like an earlier one, and
        // neither is.
        QCOMPARE(import("Service 5 July", 0xFF0011, "Song, prayer, Mark 1"), std::vector<QString>{"Service 5 July"});
        QCOMPARE(import("Blank order", 0xFF0012, "Song"), std::vector<QString>{"Blank order"});
        QCOMPARE(textOf(m_library->FindBook(0xFF0010)->LOCATION), "Song, prayer");
    }

    /// Notes on her new items would stand at those that are written here next.
    void notesKnowNoBookOfWhichOnlyAnEarlierStateIsHere()
    {
        const auto write = [this](const char* text) {
            const QString file = path("disk/shared/books/own/KD4.udf");
            LMUserBook::CLMUserBookManager(file).SetSectionData(1, text);
        };
        // Asks for the numbers as an import of notes does when no books come along.
        const auto numbers = [this] {
            return lm::findBookNumbers(path("disk/shared/lib.db3"), *m_library, *m_factory, CLMAppPaths());
        };
        CLibrary old;
        old.Open(path("disk/shared/lib.db3"));
        const QString file = makeOwnBook(path("disk/shared/books/own"), "Sunday").GetDatabasePath();
        QVERIFY(old.AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", file, "", 0, ebcUserBooks}));
        old.Close();
        import();
        QVERIFY(numbers().contains(0xFF0010));
        write("Sunday, late");
        // Her book has gone on, and the one here is its earlier state. The number is left out
        // until the new text has come; then it can be given again.
        QVERIFY(!numbers().contains(0xFF0010));

        // While other books come, somebody writes here.
        struct Writer : Progress {
            using Progress::Progress;
            bool OnProgress(float, const QString& book) override
            {
                if (book == "Later")
                    LMUserBook::CLMUserBookManager(here).SetSectionData(1, "Sunday noon");
                return true;
            }
            QString here;
        };
        old.Open(path("disk/shared/lib.db3"));
        QVERIFY(old.AddBook({0, lm::BookId(4715), 0, "Later", "https://example.org/later", "", 0, ebcBibles}));
        old.Close();
        Writer writer(0);
        writer.here = m_library->FindBook(0xFF0010)->LOCATION;
        const lm::ImportPart part = lm::importLibrary(path("disk/shared/lib.db3"), *m_library, *m_factory, {}, writer);
        // Her text would have replaced the book, had nobody written in it. As somebody has, it has
        // to come beside it, and "Sunday noon" isn't lost.
        QCOMPARE(part.came, (std::vector<QString>{"Later", importedSermons()}));
        QCOMPARE(textOf(writer.here), "Sunday noon");
        QCOMPARE(textOf(m_library->FindBook(part.numbers.at(0xFF0010))->LOCATION), "Sunday, late");
    }

    /// Else nobody knows which is whose.
    void anOwnBookWhoseNameIsTakenGetsAnother()
    {
        // The book here has the number 0xFF0011, so 0xFF0010 is free and stays with the one that
        // comes. Just the name has to change: number and name are settled apart from each other.
        const QString present = makeOwnBook(path("new/elsewhere"), "of today").GetDatabasePath();
        QVERIFY(m_library->AddBook({0, lm::BookId(0xFF0011), 0, "Sermons", present, "", 0, ebcUserBooks}));
        makeOwnBook(path("stick/own"), "of a colleague");
        const lm::ImportPart part = lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all);
        QCOMPARE(part.came, std::vector<QString>{importedSermons()});
        QCOMPARE(part.numbers.at(0xFF0010), 0xFF0010);
    }

    void notesLieBesideAnOwnBook()
    {
        makeOwnBook(path("stick/own"), "Sunday");
        CLMAnnotationStore notes;
        QVERIFY(notes.Open(path("notes.db3")));
        // A file with the ending of a database and without being one. The search for notes has to
        // pass over it and find the backup that lies beside it.
        lm::writeFile(path("stick/list.db3"), "my shopping list");
        QCOMPARE(lm::backUpUserData(path("notes.db3"), path("stick/Annotations.db3")), QString());
        QString problem;
        QCOMPARE(lm::findEarlierData(path("stick"), CLMAppPaths(), problem).userData, path("stick/Annotations.db3"));

        // Taken alone, they know the book, too, once that is here.
        const QString beside = lm::findEarlierData(path("stick/Annotations.db3"), CLMAppPaths(), problem).numbers;
        const auto numbers = [&] { return lm::findBookNumbers(beside, *m_library, *m_factory, CLMAppPaths()); };
        // The own book isn't here yet, so there is no number to give; after it has come, the
        // answer equals that of the import.
        QVERIFY(numbers().empty());
        const lm::ImportPart part = lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all);
        QCOMPARE(numbers(), part.numbers);
    }

    // A removed book must not return with each import. It comes again when there is something new
    // in it, or when the user points at that very book.
    void whatTheReaderHasRemovedStaysAway()
    {
        CLibrary old;
        old.Open(path("disk/shared/lib.db3"));
        const QString file = makeOwnBook(path("disk/shared/books/own"), "last week").GetDatabasePath();
        QVERIFY(old.AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", file, "", 0, ebcUserBooks}));
        old.Close();
        // Takes the number and the name, so the book from there comes as a copy. It isn't removed
        // below and is the one book that remains.
        const QString present = makeOwnBook(path("new/books/own"), "of today").GetDatabasePath();
        QVERIFY(m_library->AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", present, "", 0, ebcUserBooks}));
        const std::vector<QString> all{"The one I love", "Feed", importedSermons()};
        QCOMPARE(import().came, all);
        const auto remove = [&] {
            for (const QString& title : all)
                m_library->DeleteBook(m_library->FindBook(title)->PKID);
        };
        remove();
        // Twice, as the first import that leaves the books out mustn't make the library forget
        // that they were removed. The message lists them by name, and the feed with its address.
        for (int time = 0; time < 2; ++time) {
            const lm::ImportPart part = import();
            QCOMPARE(part.came, std::vector<QString>());
            QVERIFY2(
                part.problems.back().contains("The one I love; Feed (https://example.org/feed); " + importedSermons()),
                qPrintable(part.problems.back()));
            QCOMPARE(m_library->GetBooks().size(), 1u);
        }
        // What was written there since then is new to him.
        LMUserBook::CLMUserBookManager(file).SetSectionData(1, "of this week");
        // The text there has changed after the removal, so this state is one that he hasn't
        // removed.
        QCOMPARE(import().came, std::vector<QString>{importedSermons()});
        QCOMPARE(textOf(m_library->FindBook(importedSermons())->LOCATION), "of this week");
        m_library->DeleteBook(m_library->FindBook(importedSermons())->PKID);
        // This very book is asked for.
        QCOMPARE(lm::importLibrary(path("disk/shared/books/own"), *m_library, *m_factory, {}, m_all).came.size(), 1u);

        // He only didn't want to see any longer that its file was gone.
        m_library->DeleteBook(
            m_library->AddBook({0, lm::BookId(4711), 1, "Small", path("gone.zid"), "S", 1, ebcBibles}));
        QCOMPARE(import().came, std::vector<QString>{"The one I love"});
    }

    /// Else the copy would take its number, and no re-scan would find it again.
    void anOwnBookThatWasRemovedComesBackBesideItsCopy()
    {
        makeOwnBook(path("stick/own"), "last week");
        // Lies in the books folder without an entry in the catalogue, which is how a removed own
        // book looks.
        const QString removed = CLMAppPaths().GetBooksFolder() + "/own";
        makeOwnBook(removed, "of today");
        const lm::ImportPart part = lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all);
        QCOMPARE(part.came, (std::vector<QString>{"Sermons", importedSermons()}));
        // The number 0xFF0010 goes to the book that stands under it in its own header, and the one
        // from the stick gets another. The other way round, the header and the catalogue would
        // speak of different books.
        QCOMPARE(m_library->FindBook(0xFF0010)->LOCATION, removed + "/KD4.udf");
        QCOMPARE(textOf(m_library->FindBook(0xFF0010)->LOCATION), "of today");
        QCOMPARE(textOf(m_library->FindBook(part.numbers.at(0xFF0010))->LOCATION), "last week");
    }

    /// The library still leads there, and its folder may come back.
    void nothingTakesThePlaceOfABookInTheTrash()
    {
        // The entry leads to a file that doesn't exist. The folder name "own" looks free for the
        // book from the stick, but the entry "Mine" would then open the colleague's text.
        const QString place = CLMAppPaths().GetBooksFolder() + "/own/KD4.udf";
        QVERIFY(m_library->AddBook({0, lm::BookId(0xFF0010), 0, "Mine", place, "", 0, ebcUserBooks}));
        makeOwnBook(path("stick/own"), "of a colleague");
        const lm::ImportPart part = lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all);
        QVERIFY(QFile::exists(m_library->FindBook("Sermons")->LOCATION) && !QFile::exists(place));
    }

    void whatWasWrittenOnElsewhereBringsARemovedBookBack_data()
    {
        QTest::addColumn<QString>("here"); // before it was removed
        QTest::addColumn<QString>("there");
        QTest::addColumn<QStringList>("texts");
        QTest::addColumn<QString>("name");
        // An empty text means that nobody wrote on that side after the folder was copied.
        QTest::newRow("there") << ""
                               << "Sunday, late" << QStringList{"Sunday, late"} << "Sermons";
        // Both states come back. The removed one is needed, too, as the two have parted and
        // neither contains the other.
        QTest::newRow("on both") << "Sunday noon"
                                 << "Sunday, late" << QStringList{"Sunday noon", "Sunday, late"} << "Sermons";
        // What was written here before the removal is no reason to bring it back: the reader knew
        // it when he removed the book.
        QTest::newRow("here") << "Sunday noon"
                              << "" << QStringList() << "Sermons";
        QTest::newRow("nowhere") << ""
                                 << "" << QStringList() << "Sermons";
        // The name that it had here differs from the one there, so the removed book has to be
        // recognised by its history and not by its title.
        QTest::newRow("there, and it had another name here") << ""
                                                             << "Sunday, late" << QStringList{"Sunday, late"} << "Old";
        QTest::newRow("nowhere, and it had another name here") << ""
                                                               << "" << QStringList() << "Old";
    }
    void whatWasWrittenOnElsewhereBringsARemovedBookBack()
    {
        const QString folder = CLMAppPaths().GetBooksFolder() + "/own", laptop = path("disk/shared/books/own");
        LMUserBook::CSummaryInfo header = makeOwnBook(folder, "Sunday");
        QVERIFY(QDir().mkpath(laptop));
        // The files are copied before either side goes on, so both share one history up to
        // "Sunday" and part from there.
        for (const char* const file : {"/KD4.udf", "/KD4.dsc"})
            QVERIFY(QFile::copy(folder + file, laptop + file));
        QFETCH(QString, here);
        QFETCH(QString, there);
        for (const auto& [place, text] : {std::pair(folder, here), std::pair(laptop, there)})
            if (!text.isEmpty())
                LMUserBook::CLMUserBookManager(place + "/KD4.udf").SetSectionData(1, text.toStdString());
        QFETCH(QString, name);
        header.SetBookName(name);
        // Entered and deleted at once. The files stay in the books folder, and the catalogue has
        // noted that the reader removed the book.
        m_library->DeleteBook(m_library->AddBook({0, header.GetBookId(), 0, name, header.GetDatabasePath(), "",
                                                  m_library->CategoryFolder(ebcUserBooks), ebcUserBooks}));
        import();
        QStringList texts;
        for (const BookPtr& book : m_library->FindBooksByCategory(ebcUserBooks))
            texts += QString::fromStdString(textOf(book->LOCATION));
        QTEST(texts, "texts");
    }

    /// Else the notes on its items would stand at those of the next one.
    void aRemovedCopyKeepsItsNumber()
    {
        // Holds 0xFF0010, so the books of both colleagues need numbers of their own.
        const QString present = makeOwnBook(path("new/books/own"), "of today").GetDatabasePath();
        QVERIFY(m_library->AddBook({0, lm::BookId(0xFF0010), 0, "Sermons", present, "", 0, ebcUserBooks}));
        makeOwnBook(path("his/own"), "of a colleague");
        makeOwnBook(path("hers/own"), "of another colleague");
        // Gives the number under which the book came. The entry is deleted again, so the next
        // import finds that number without a book in the catalogue.
        const auto importAndRemove = [this](const char* stick) {
            const lm::ImportPart part = lm::importLibrary(path(stick), *m_library, *m_factory, {}, m_all);
            const std::int32_t number = part.numbers.at(0xFF0010);
            m_library->DeleteBook(m_library->FindBook(number)->PKID);
            return number;
        };
        const std::int32_t his = importAndRemove("his");
        // The number of the removed book isn't handed to the next one, and the same book gets it
        // back.
        QVERIFY(importAndRemove("hers") != his);
        QCOMPARE(importAndRemove("his"), his);

        // He has written in it before he removed it.
        for (const QString& folder : lm::findOwnBooks(CLMAppPaths().GetBooksFolder()))
            if (LMUserBook::CSummaryInfo(folder).GetBookId() == his)
                LMUserBook::CLMUserBookManager(folder + "/KD4.udf").InsertSection(0, "Two");
        // The removed one now has an item that the colleague's book lacks. It has become a book of
        // its own and keeps the number, so his comes under a new one.
        QVERIFY(importAndRemove("his") != his);
    }

    // The same text lies on the stick and, without an entry, in the books folder. Putting the one
    // back answers for the other, so one book has come and none is counted as known.
    void anOwnBookThatWasRemovedIsCountedOnce()
    {
        makeOwnBook(path("stick/own"), "of today");
        makeOwnBook(CLMAppPaths().GetBooksFolder() + "/own", "of today");
        const lm::ImportPart part = lm::importLibrary(path("stick"), *m_library, *m_factory, {}, m_all);
        QCOMPARE(part.came, std::vector<QString>{"Sermons"});
        QCOMPARE(part.known, 0);
    }

    // With 1 the handler answers true for the first book and then stops the import. What had come
    // stays, and the next import brings the other one of the two that can come.
    void whatWasStoppedGoesOnLater()
    {
        QCOMPARE(import(1).came.size(), 1u);
        QCOMPARE(import().came.size(), 1u);
    }

    void unknownFilesAreRefused_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QByteArray>("content");
        // The two files with the name of a catalogue test the content, and the third one the name.
        QTest::newRow("text") << "lib.db3" << QByteArray("my shopping list");
        QTest::newRow("empty") << "lib.db3" << QByteArray();
        QTest::newRow("another name") << "notes.txt" << QByteArray("my shopping list");
    }

    void unknownFilesAreRefused()
    {
        QFETCH(QString, name);
        QFETCH(QByteArray, content);
        lm::writeFile(path(name), content);
        QString problem;
        const lm::EarlierData found = lm::findEarlierData(path(name), CLMAppPaths(), problem);
        // Either something was found or there is a reason why not; neither both nor none of the
        // two. Where the name was enough to be found, it is the import that has to give the one
        // message.
        QCOMPARE(problem.isEmpty(), !found.isEmpty());
        if (!found.catalogue.isEmpty())
            QCOMPARE(lm::importLibrary(found.catalogue, *m_library, *m_factory, {}, m_all).problems.size(), 1u);
        QVERIFY(m_library->GetBooks().empty());
    }

    // The catalogue is cut in half and then emptied. Own books are still found in the folder
    // beside it, and the message names the catalogue that couldn't be read.
    void booksBesideADamagedCatalogueCome()
    {
        makeOwnBook(path("disk/shared/books/own"), "Sunday");
        const QString catalogue = path("disk/shared/lib.db3");
        const QByteArray whole = lm::readFile(catalogue);
        for (const qsizetype size : {whole.size() / 2, qsizetype(0)}) {
            lm::writeFile(catalogue, whole.first(size));
            const lm::ImportPart part = import();
            QVERIFY2(part.problems.front().contains(catalogue), qPrintable(part.problems.front()));
            // The bytes are compared because opening a damaged database could try to repair it or,
            // with 0 bytes, make a new one in its place. The file of the other installation has to
            // stay as it was.
            QCOMPARE(lm::readFile(catalogue), whole.first(size));
            const auto books = m_library->FindBooksByCategory(ebcUserBooks);
            // One book after both rounds, as in the second one it is known.
            QCOMPARE(books.size(), 1u);
            QCOMPARE(textOf(books[0]->LOCATION), "Sunday");
        }
    }

    // A damaged backup and one from a newer program are refused in different words, since the user
    // can do something about the second.
    void whyABackupCantBeReadIsSaid()
    {
        const QString backup = path("Annotations 2026.db3");
        lm::writeFile(backup, "half of it");
        QString problem;
        QVERIFY(lm::findEarlierData(backup, CLMAppPaths(), problem).isEmpty());
        QVERIFY2(problem.contains("damaged"), qPrintable(problem));
        QVERIFY(QFile::remove(backup));
        {
            // Closed at the end of the block, so the file is complete when it is read as bytes
            // below.
            CLMAnnotationStore notes;
            QVERIFY(notes.Open(backup));
        }
        QByteArray newer = lm::readFile(backup);
        // SQLite keeps the user version in the bytes 60 to 63, the highest one first. Changing the
        // last of them to 99 gives a version that this program doesn't know yet.
        newer[63] = 99; // the version of its tables
        lm::writeFile(backup, newer);
        QVERIFY(lm::findEarlierData(backup, CLMAppPaths(), problem).isEmpty());
        QVERIFY2(problem.contains("newer version"), qPrintable(problem));
    }

private:
    QString path(const QString& name) const { return m_folder->filePath(name); }

    // Brings in what lies below "disk", with a new handler each time, so a test can stop it after
    // a few books. What findEarlierData has to say isn't looked at here; tests that need its
    // message call it themselves.
    lm::ImportPart import(int books = 100)
    {
        QString problem;
        const lm::EarlierData found = lm::findEarlierData(path("disk"), CLMAppPaths(), problem);
        Progress progress(books);
        return lm::importLibrary(found.catalogue, *m_library, *m_factory, {}, progress);
    }

    /// The library of a reader; C has two others, L and M.
    CLibrary& enter(const QString& name)
    {
        // Set on each call, since the paths and the writer's name are read from the environment
        // when they are needed. A library that was opened before keeps its file, whoever was
        // entered since.
        qputenv("LANTERNIST_SHARED", path(name).toUtf8());
        qputenv("USER", name == "L" || name == "M" ? "C" : name.toUtf8());
        // Opened the first time only. References to it stay valid while others are added, which
        // std::map promises for its elements; tests hold two of them at once.
        if (!m_libraries.contains(name)) {
            m_libraries[name].Open(CLMAppPaths().GetLibraryFile());
            m_libraries[name].SetFilled();
        }
        return m_libraries[name];
    }

    /// His own "Sermons".
    void write(const QString& name, const QString& text)
    {
        CLibrary& library = enter(name);
        // The folder and the number are the same for each reader, as with two books that began
        // independently and happen to collide. enter() must have come before, so that the history
        // names the right writer.
        const QString file = makeOwnBook(path(name + "/books/own"), text.toStdString()).GetDatabasePath();
        QVERIFY(library.AddBook(
            {0, lm::BookId(0xFF0010), 0, "Sermons", file, "", library.CategoryFolder(ebcUserBooks), ebcUserBooks}));
    }

    // Number, name and kind are set in the header before the book is created from it. The first
    // item gets the number 1, which is what the tests write to when they go on in a book. Who
    // needs another number or name changes it afterwards through the header that is given back.
    static LMUserBook::CSummaryInfo makeOwnBook(const QString& folder, const std::string& text)
    {
        LMUserBook::CSummaryInfo header(folder);
        header.SetBookId(lm::BookId(0xFF0010));
        header.SetBookName("Sermons");
        header.SetUserBookType(LMUserBook::Organisation::None);
        LMUserBook::CreateUserBook(header);
        LMUserBook::CLMUserBookManager book(header.GetDatabasePath());
        book.SetSectionData(book.InsertSection(0, "One"), text);
        return header;
    }

    // Reads the last item, which in a book with one item is its whole text. An item without text
    // gives an empty string.
    static std::string textOf(const QString& ownBook)
    {
        const LMUserBook::CLMUserBookManager book(ownBook);
        return book.GetSectionData(book.GetLastSection()).value_or("");
    }

    // Members are destroyed from the last to the first: the libraries are closed before their
    // folder is deleted, and m_runs, which the books made by the factory use, goes last.
    const lm::SearchRuns m_runs;
    Progress m_all{1000};
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLMBookFactory> m_factory;
    std::unique_ptr<CLibrary> m_library;
    std::map<QString, CLibrary> m_libraries; ///< of several readers
};

// Runs the tests with a core application and without windows. The generated code is included
// behind it because the class with Q_OBJECT stands in a source file and not in a header.
QTEST_GUILESS_MAIN(LibraryImportTest)
#include "LibraryImportTest.moc"
