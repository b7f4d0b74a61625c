/*
 * Makes real user books on the disk, changes them through CLMUserBook and its structure, and
 * compares what pages, searches and reopened files give. A test creates the file first, opens it
 * as a book, and then reads, writes and searches it through the small helpers at the top. Where
 * damage or another program is needed, it changes the bytes or the rows of the file directly and
 * opens it again. The program has a second role: started with --write it makes books until it is
 * killed, and the last test examines what is left of them.
 */
#include "books/user/UserBook.h"

#include "base/DatabaseRescue.h"
#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "base/Sqlite.h"
#include "base/tests/FullDisk.h"
#include "books/WordFinder.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"
#include "words/SearchRuns.h"

#include <QtTest>

#include <filesystem>
#include <thread>

#include <sys/mount.h>
#include <unistd.h>

using LMUserBook::Organisation;
using Reference = CLMBookReference;

namespace
{

// In decimal this is 16711696, the number that the expected links and the page of the book contain
// below.
constexpr lm::BookId bookId{0xFF0010};

// Gives the same hits for whatever section is asked. There is one object for the whole program, so
// hits that a test puts in stay there for the tests after it.
struct OneRun : lm::SearchRuns {
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return CLMSearchParams(); }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t) const override { return hits; }
    std::vector<std::int32_t> hits;
} oneRun;

/// The path of the new book.
QString create(const QString& folder, Organisation organisation)
{
    // The header decides where the database goes: KD4.udf straight in the folder. A second book
    // therefore needs a folder of its own.
    LMUserBook::CSummaryInfo header(folder);
    header.SetBookId(bookId);
    header.SetBookName(QStringLiteral("Notes & Thoughts"));
    header.SetUserBookType(organisation);
    LMUserBook::CreateUserBook(header);
    return header.GetDatabasePath();
}

// Throws lm::FileError if there is no usable book at the path. The map is needed where verses are
// converted between numberings; it is handed over as a bare pointer, so tests declare it before
// the book and it is destroyed after it.
std::unique_ptr<CLMUserBook> open(const QString& path, const CLMBookMap* map = nullptr)
{
    auto book = std::make_unique<CLMUserBook>(oneRun, map);
    book->Open(CLMLibraryLocation(path));
    return book;
}

// A section without text gives an empty string, but one that the book has no content for gives
// "none", so that tests can tell an empty section from a deleted one.
QString page(const CLMUserBook& book, const CLMLocation& location)
{
    const auto content = book.GetContent(location, {});
    return content ? QString::fromUtf8(content->bytes()) : QStringLiteral("none");
}

/// Why it couldn't.
QString save(CLMUserBook& book, const CLMBookLocation& section, QString html)
{
    // The last argument is the page as the book shows it at this moment, so the book is read once
    // before each save.
    return book.SaveSection(section, html, page(book, section));
}

// True if it was stored. It takes the key of a section and drops the reason that the other
// overload returns; tests that look at the reason call that one with a location.
bool save(CLMUserBook& book, std::int32_t section, const std::string& html)
{
    return save(book, CLMBookLocation(bookId, section), QString::fromStdString(html)).isEmpty();
}

// Parameters and range have to be set before the search starts. The empty range leaves the search
// open to the whole book.
SectionList find(const CLMUserBook& book, const QString& word, CLMSearchParams params = {})
{
    const auto finder = book.GetWordFinder();
    finder->SetParams(std::move(params));
    finder->SetSearchRange({});
    return finder->FindWord(word, CLMSearchTerm::Kind::Word).sections;
}

/// What the test starts in a process of its own and kills: it makes one book after the other, and changes each.
int writeUntilKilled(const QString& folder)
{
    // The loop has no end: the process stops when the parent kills it, at whatever step it has
    // reached. Each book gets a folder of its own, named by its number.
    for (int i = 0;; ++i) {
        const auto book = open(create(folder + QStringLiteral("/%1").arg(i), Organisation::Words));
        const auto tree = book->GetUserBookStructure();
        // The parent waits for this output before it starts to count its delay, so at least book 0
        // is complete by then. Without the flush the number would stay in the buffer of the pipe.
        std::printf("%d\n", i);
        std::fflush(stdout);
        for (int round = 0; round < 5; ++round) {
            // The first child of the book is the letter A; both items of the round go below it.
            const auto letter = tree->GetChildKeys(0).front().key;
            const auto word = tree->AddItem(letter, QStringLiteral("word"), Reference(QStringLiteral("word")));
            const auto other = tree->AddItem(letter, QStringLiteral("other"));
            for (int n = 1; n < 5; ++n) {
                const auto section = tree->AddItem(word, QStringLiteral("text"), Reference(std::to_string(n)));
                // Each section is saved four times and grows from 100 to 400 words, so that a kill
                // can fall between the text and its index, or into the replacing of an older text.
                for (int size = 1; size < 5; ++size) {
                    QString text;
                    // Each word has exactly one w, at its start: for n = 2 the text is "w0 w2 w4
                    // ". problemIn() relies on this when it counts words by their w.
                    for (int count = 0; count < 100 * size; ++count)
                        text += QStringLiteral("w%1 ").arg(count * n);
                    save(*book, section, text.toStdString());
                }
                // Sections 1 and 3 of the round move to the other item and outlive the deletion
                // below; 2 and 4 are deleted together with the word.
                if (n % 2)
                    tree->MoveSection(section, other);
            }
            tree->DeleteItem(word);
        }
    }
}

/// The first thing in the file that doesn't fit the rest of it.
QString problemIn(const QString& path)
{
    // Reads the tables themselves instead of going through CLMUserBook, which would show strays
    // merely as something missing. An empty answer means that everything fits.
    sqlite3x::sqlite3_connection database(path, sqlite3x::sqlite3_connection::Access::existing);
    const std::string integrity = database.execute_string("pragma integrity_check");
    if (integrity != "ok")
        return QString::fromStdString(integrity);
    // SEARCHTABLE and WSYNC name sections and subtopics in the same column, so a row is a stray if
    // its number is in neither of the two tables.
    const std::string items = "(select PKID from SECTIONS union all select PKID from SUBTOPICS)";
    // The first check that counts a row gives the answer. The third one looks for parents among
    // the subtopics alone: a section right below a letter such as 0x20000000 would be reported,
    // too. It fits the books examined here, whose sections stand below subtopics.
    const std::pair<const char*, std::string> strays[] = {
        {"text without a place", "SECTIONS where PKID not in (select PKID from SECTIONPARENTS)"},
        {"place without a text", "SECTIONPARENTS where PKID not in (select PKID from SECTIONS)"},
        {"text in a deleted subtopic", "SECTIONPARENTS where PARENTID not in (select PKID from SUBTOPICS)"},
        {"words of a deleted section", "SEARCHTABLE where SECTIONID not in " + items},
        {"a deleted item that windows find", "WSYNC where SECTIONID not in " + items},
    };
    for (const auto& [problem, rows] : strays) {
        if (database.execute_int("select count(*) from " + rows))
            return QString::fromLatin1(problem);
    }
    // The index has one row for each word of a text, so the number of rows must equal the number
    // of w in it: a text saved with 400 words needs 400 rows. Fewer or more mean that text and
    // index were not stored in one step. RAWDATA is UTF-16, therefore the conversion. A section
    // that has no text yet needs no rows.
    sqlite3x::sqlite3_statement texts(database, "select RAWDATA, (select count(*) from SEARCHTABLE "
                                                "where SECTIONID = SECTIONS.PKID) from SECTIONS");
    for (auto rows = texts.execute_reader(); rows.read();) {
        const QByteArray text = rows.get_blob(0);
        if (QString::fromUtf16(reinterpret_cast<const char16_t*>(text.constData())).count(u'w') != rows.get_int(1))
            return QStringLiteral("the index is not that of the text");
    }
    return {};
}

} // namespace

// Each test begins in an empty folder. Slots that end in _data give the rows for the slot of the
// same name, which Qt then runs once for each row.
class UserBookTest : public QObject
{
    Q_OBJECT

private slots:
    // Runs before each test and each row. Assigning the new folder destroys the one before, which
    // removes its files.
    void init() { m_folder = std::make_unique<QTemporaryDir>(); }

    void headersAreReadAsTheyStand_data();
    void headersAreReadAsTheyStand();
    void aBookWithoutHeaderKeepsItsNumber();
    void whoMayWriteInTheLibraryWritesInItsNewBooks();
    void aNewBookHasItsTree_data();
    void aNewBookHasItsTree();
    void chaptersAreCalledByTheReadersNamesOfTheirBooks();
    void itemsAreFoundByWhatTheyAreAbout();
    void itemsAreFoundFromBiblesThatCountOtherwise();
    void aBookMayCountLikeAnotherBible();
    void textsAreFoundAsTheyAreNow();
    void topicsAreFoundByTheirNames();
    void searchesHeedCaseAccentsAndLanguages_data();
    void searchesHeedCaseAccentsAndLanguages();
    void passagesAreFoundByTheirLinks();
    void deletingLeavesNoTrace();
    void theTreeIsRearranged();
    void pagesShowWhatAnItemHolds();
    void onlyASectionOfThisBookIsSaved();
    void aBookIsRenamed();
    void whatIsNoBookIsLeftAlone_data();
    void whatIsNoBookIsLeftAlone();
    void aDamagedBookGivesWhatItStillHolds();
    void wordsThatAnotherProgramWritesAreFound();
    void textsOutliveALostFirstPage();
    void textsOutliveADamagedTree();
    void noDamagedItemIsTakenForAnother();
    void nothingHasItselfBelowIt();
    void aFullDiskIsNoDamage();
    void whatGoesToADeletedFileIsNotStored();
    void whatAnotherProgramReplacedIsABookOfItsOwn();
    void aDiskThatIsBackIsWrittenAgain();
    void aStickThatIsBackWithNewNumbersIsWrittenAgain();
    void twoProgramsWriteOneBook();
    void aBookOfAnOlderProgramLosesItsStrays();
    void aKilledProgramLeavesWholeBooks();

private:
    // Creates the book at each call, so a test calls it once, keeps the path and opens the file
    // from there.
    QString path(Organisation organisation) { return create(m_folder->path(), organisation); }

    std::unique_ptr<QTemporaryDir> m_folder;
};

void UserBookTest::headersAreReadAsTheyStand_data()
{
    QTest::addColumn<QByteArray>("header");
    QTest::addColumn<QString>("answer");
    // The answer is either type, name and hexadecimal number, or the message of the error.
    const auto row = [](const char* name, const char* header, const char* answer) {
        QTest::newRow(name) << QByteArray(header) << answer;
    };
    // 16711937 is ff0101 and is taken as it stands. The numbers of user books begin with ff, so in
    // the next rows 5 becomes ff0005 and -1 becomes ffffff.
    row("complete", "[KD4Data]\r\neUserBookType=3\r\nBookName=Days\r\nBookId=16711937\r\n", "3 Days ff0101");
    row("small id", "[KD4Data]\r\nBookId=5\r\n", "0 Sundays ff0005");
    row("negative id", "[KD4Data]\r\nBookId=-1\r\n", "0 Sundays ffffff");
    // Without a file the type is 0, the name is that of the folder, and the number is the first
    // one, ff0000.
    row("missing", "", "0 Sundays ff0000");
    // A key that is missing has a default, as in the rows above, but one that is there without a
    // value is an error.
    row("empty type", "[KD4Data]\r\neUserBookType=\r\n", "Cannot get user book type");
    row("empty name", "[KD4Data]\r\nBookName=\r\n", "Cannot get user book name");
}

void UserBookTest::headersAreReadAsTheyStand()
{
    QFETCH(QByteArray, header);
    QFETCH(QString, answer);
    // For the row without a header neither the folder nor the file exists. The name is written in
    // other letters than the KD4.dsc of new books, so the file must be found whatever their case.
    if (!header.isEmpty())
        lm::writeFile(m_folder->filePath(QStringLiteral("Sundays/kd4.DSC")), header);
    const LMUserBook::CSummaryInfo info(m_folder->filePath(QStringLiteral("Sundays")));
    // The getters throw, not the constructor, which stands outside: an error while the header is
    // being loaded would fail the test. If a row expects a message and nothing is thrown, the
    // comparison above fails.
    try {
        const QString read = QStringLiteral("%1 %2 %3")
                                 .arg(int(info.GetUserBookType()))
                                 .arg(info.GetBookName(), QString::number(info.GetBookId(), 16));
        QCOMPARE(read, answer);
    } catch (const LMUserBook::CSummaryInfo::userbook_error& error) {
        QCOMPARE(QString::fromUtf8(error.what()), answer);
    }
}

void UserBookTest::aBookWithoutHeaderKeepsItsNumber()
{
    // The folder does not exist. The number comes from its name, FF66CE, where a name like Sundays
    // would give ff0000.
    QCOMPARE(LMUserBook::CSummaryInfo(m_folder->filePath(QStringLiteral("FF66CE_u"))).GetBookId(),
             lm::BookId(0xFF66CE));
}

void UserBookTest::whoMayWriteInTheLibraryWritesInItsNewBooks()
{
    const auto rightsOf = [](const QString& path) {
        // The mask keeps the set-group-ID bit, which the first case needs.
        return std::filesystem::status(path.toStdString()).permissions() & std::filesystem::perms::mask;
    };
    // 02775 is a library shared by a group, 0755 one that its owner alone may write in.
    for (const unsigned library : {02775, 0755}) {
        const QString shelf = m_folder->filePath(QString::number(library, 8));
        QVERIFY(QDir().mkpath(shelf));
        // Set explicitly, as the rights that mkpath gives depend on the umask of the process.
        std::filesystem::permissions(shelf.toStdString(), std::filesystem::perms(library));
        const QFileInfo book(create(shelf + "/FF0010_u", Organisation::Words));
        // The folder of the book takes over the rights of the library whole, with the set-group-ID
        // bit. The files get them without that bit and without the right to execute: 02775 becomes
        // 0664, and 0755 becomes 0644.
        QCOMPARE(unsigned(rightsOf(book.path())), library);
        QCOMPARE(unsigned(rightsOf(book.filePath())), library & 0666);
        QCOMPARE(unsigned(rightsOf(book.path() + "/KD4.dsc")), library & 0666);
    }
}

void UserBookTest::aNewBookHasItsTree_data()
{
    QTest::addColumn<Organisation>("organisation");
    QTest::addColumn<int>("topics");
    QTest::addColumn<QString>("lastTopic");
    QTest::addColumn<int>("subtopics");
    QTest::addColumn<QString>("lastSubtopic");
    // Letters have nothing below them in a new book, so the name of the last subtopic stays empty.
    QTest::newRow("words") << Organisation::Words << 26 << "Z" << 0 << QString();
    QTest::newRow("verses") << Organisation::Verses << 66 << "Revelation" << 22 << "Revelation 22";
    QTest::newRow("dates") << Organisation::Dates << 12 << "December" << 31 << "December 31";
}

void UserBookTest::aNewBookHasItsTree()
{
    QFETCH(Organisation, organisation);
    QFETCH(int, topics);
    QFETCH(QString, lastTopic);
    QFETCH(int, subtopics);
    QFETCH(QString, lastSubtopic);
    // The book is destroyed at the end of this statement, so the structure must go on working
    // without it. Other tests below use it the same way.
    const auto tree = open(path(organisation))->GetStructure();
    const auto top = tree->GetChildKeys(0);
    QCOMPARE(int(top.size()), topics);
    QCOMPARE(top.back().title, lastTopic);
    const auto below = tree->GetChildKeys(top.back().key);
    QCOMPARE(int(below.size()), subtopics);
    QCOMPARE(below.empty() ? QString() : below.back().title, lastSubtopic);
    // HasKey depends on whether something lies below the key, IsValidKey on whether the item
    // exists: for the empty letter Z the first is false and the second true.
    QCOMPARE(tree->HasKey(top.back().key), subtopics > 0);
    QVERIFY(tree->IsValidKey(top.back().key));
}

void UserBookTest::chaptersAreCalledByTheReadersNamesOfTheirBooks()
{
    QTemporaryDir folder;
    LMUserBook::CSummaryInfo header(folder.path());
    header.SetBookId(bookId);
    header.SetBookName(QStringLiteral("Notizen"));
    header.SetUserBookType(Organisation::Verses);
    // Names and numbers of chapters are given for the first two books; the others keep the names
    // that the program has for them.
    LMUserBook::CreateUserBook(header, {{"1. Mose", 50}, {"2. Mose", 41}});
    const auto verses = open(header.GetDatabasePath())->GetUserBookStructure();
    const auto titleOf = [&](const BCV& place) {
        return verses->GetTitle(verses->FindKey(Reference(place), true).value());
    };
    // Chapter 0 means the book itself. Exodus 41 is there because the call above gave 41 chapters,
    // one more than the English count.
    QCOMPARE(titleOf({1, 0, 0}), "1. Mose");
    QCOMPARE(titleOf({2, 41, 0}), "2. Mose 41");
    QCOMPARE(titleOf({19, 23, 0}), "Psalm 23");
}

void UserBookTest::itemsAreFoundByWhatTheyAreAbout()
{
    const auto verses = open(path(Organisation::Verses))->GetUserBookStructure();
    // An exact search takes an item about this very place; otherwise the search goes up to the
    // chapter, then to the book, before it gives up.
    const auto titleOf = [&](const BCV& verse, bool exact) {
        const auto key = verses->FindKey(Reference(verse), exact);
        return key ? verses->GetTitle(*key) : QStringLiteral("nothing");
    };
    const std::int32_t genesis1 = verses->FindKey(Reference(BCV(1, 1, 0)), true).value();
    const std::int32_t light = verses->AddItem(genesis1, QStringLiteral("Light"), Reference(BCV(1, 1, 3)));
    QCOMPARE(titleOf({1, 1, 3}, true), QStringLiteral("Light"));
    QCOMPARE(titleOf({1, 1, 5}, true), QStringLiteral("nothing"));
    QCOMPARE(titleOf({1, 1, 5}, false), QStringLiteral("Genesis 1"));
    // Revelation has no chapter 23, so the book is the nearest item.
    QCOMPARE(titleOf({66, 23, 1}, false), QStringLiteral("Revelation"));
    QCOMPARE(titleOf({73, 24, 1}, false), QStringLiteral("nothing")); // Sirach
    // The item was added without a numbering and comes back with KJV.
    QCOMPARE(verses->GetReference(light)->GetRange().end, BCV(1, 1, 3, "KJV"));
    QCOMPARE(verses->GetSubtopicVerses(genesis1), std::vector<BCV>({{1, 1, 3, "KJV"}}));
    // A book of verses has no items for words, and a title does not count as what an item is
    // about, not even in a search that is not exact.
    QVERIFY(!verses->FindKey(Reference(QStringLiteral("Light")), false));
    // genesis1 + 1 is Genesis 2. GetSubtopicVerses goes by the verse of an item and not by the
    // place where it stands, so the verse stays with Genesis 1 after the move.
    QVERIFY(verses->MoveSection(light, genesis1 + 1)); // it still is about its verse
    QCOMPARE(verses->GetSubtopicVerses(genesis1), std::vector<BCV>({{1, 1, 3, "KJV"}}));
    QCOMPARE(verses->GetSubtopicVerses(genesis1 + 1), std::vector<BCV>());

    QTemporaryDir german;
    const auto words = open(create(german.path(), Organisation::Words))->GetUserBookStructure();
    const std::int32_t oil =
        words->AddItem(words->GetChildKeys(0).front().key, QStringLiteral("Öl"), Reference(QStringLiteral("Öl")));
    // Case is ignored beyond ASCII as well, but accents count: "ol" below finds nothing.
    for (const char* word : {"Öl", "öl", "ÖL"})
        QCOMPARE(words->FindKey(Reference(QString::fromUtf8(word)), true), oil);
    QVERIFY(!words->FindKey(Reference(QStringLiteral("ol")), true));
    // Two items about one word are allowed, here below the first and the last letter. Deleting one
    // must not take the entry of the other along.
    const std::int32_t other =
        words->AddItem(words->GetChildKeys(0).back().key, QStringLiteral("Öl"), Reference(QStringLiteral("Öl")));
    QVERIFY(words->DeleteItem(oil));
    QCOMPARE(words->FindKey(Reference(QStringLiteral("öl")), true), other);

    QTemporaryDir diary;
    const auto dates = open(create(diary.path(), Organisation::Dates))->GetUserBookStructure();
    // The tree has a February 29 in each year, so the date that comes back has to lie in a leap
    // year: in others QDate would be invalid and its day 0.
    const std::int32_t leapDay = dates->FindKey(Reference(QDate(2024, 2, 29)), true).value();
    QCOMPARE(dates->GetTitle(leapDay), QStringLiteral("February 29"));
    QCOMPARE(dates->GetReference(leapDay)->GetDate().day(), 29);
    const std::int32_t mayDay = dates->FindKey(Reference(QDate(2020, 5, 1)), true).value();
    QCOMPARE(dates->GetTitle(mayDay), QStringLiteral("May 1"));
    // The book keeps day and month; the year 2020 that was searched for is not stored, and the
    // current one is filled in.
    QCOMPARE(dates->GetReference(mayDay)->GetDate(), QDate(QDate::currentDate().year(), 5, 1));
    // The title of the day contains the month already, so the month above it is not repeated. What
    // stands below the day is joined with a comma.
    QCOMPARE(dates->GetWholeTitle(mayDay), "May 1");
    QCOMPARE(dates->GetWholeTitle(dates->AddItem(mayDay, "2027")), "May 1, 2027");
}

void UserBookTest::itemsAreFoundFromBiblesThatCountOtherwise()
{
    CLMBookMap map;
    QVERIFY(map.Open(lm::programDataFile("bookmap.db3")));
    const auto book = open(path(Organisation::Verses), &map);
    const auto verses = book->GetUserBookStructure();
    const std::int32_t jonah2 = verses->FindKey(Reference(BCV(32, 2, 0)), true).value();
    // RV1909 begins the second chapter of Jonah one verse earlier: its 2:1 is 1:17 in KJV, and its
    // 2:2 is 2:1. The search must convert before it compares, so 2:2 finds the prayer and 2:1,
    // which has the same numbers as the item, does not.
    const std::int32_t prayer = verses->AddItem(jonah2, QStringLiteral("Prayer"), Reference(BCV(32, 2, 1, "KJV")));
    QCOMPARE(verses->FindKey(Reference(BCV(32, 2, 2, "RV1909")), true), prayer);
    QVERIFY(!verses->FindKey(Reference(BCV(32, 2, 1, "RV1909")), true));
}

void UserBookTest::aBookMayCountLikeAnotherBible()
{
    CLMBookMap map;
    QVERIFY(map.Open(lm::programDataFile("bookmap.db3")));
    const QString file = path(Organisation::Verses);
    // This goes to the header of the finished book and has to happen before the book is opened,
    // which reads it.
    LMUserBook::CSummaryInfo(m_folder->path()).SetNumbering("RV1909");
    const auto book = open(file, &map);
    const auto verses = book->GetUserBookStructure();
    const std::int32_t jonah2 = verses->FindKey(Reference(BCV(32, 2, 0)), true).value();
    const BCV fish(32, 2, 1, "RV1909");
    const std::int32_t item = verses->AddItem(jonah2, QStringLiteral("Jonah 2:1"), Reference(fish));
    // The reference comes back in the numbering of the book, not converted to KJV.
    QCOMPARE(verses->GetReference(item)->GetRange().start, fish);
    QCOMPARE(verses->GetSubtopicVerses(jonah2), std::vector({fish}));
    QCOMPARE(verses->FindKey(Reference(fish), true), item);
    // Both sides are brought to one numbering: KJV 1:17 is the same verse as RV1909 2:1. KJV 2:1
    // has equal numbers but is another verse and must find nothing.
    QCOMPARE(verses->FindKey(Reference(BCV(32, 1, 17, "KJV")), true), item);
    QVERIFY(!verses->FindKey(Reference(BCV(32, 2, 1, "KJV")), true));
    const auto find = [&](const BCV& verse) {
        return book->GetWordFinder()->FindReferences({{verse, verse}}, map, "KJV").sections;
    };
    // The item has no text with a link. It is found by the verse it is about.
    QCOMPARE(find({32, 1, 17}), SectionList({item}));
    QCOMPARE(find({32, 2, 1}), SectionList());
}

void UserBookTest::textsAreFoundAsTheyAreNow()
{
    const QString file = path(Organisation::Verses);
    const auto writer = open(file);
    // 0x10000001 is the first subtopic, in this book Genesis 1.
    const std::int32_t section = writer->GetUserBookStructure()->AddSection(0x10000001, QStringLiteral("Day one"));
    QCOMPARE(page(*writer, CLMBookLocation(bookId, section)), QString());
    // Tags inside a word do not divide it: "li" and "ght" have to be indexed as "light".
    QVERIFY(save(*writer, section, "<p>Let there be <b>li</b>ght</p>"));
    QCOMPARE(find(*writer, QStringLiteral("light")), SectionList({section}));
    QVERIFY(save(*writer, section, "<p>And there was evening</p>"));
    // Saving replaces the words of the old text, or the search would lead to a section that no
    // longer has them.
    QCOMPARE(find(*writer, QStringLiteral("light")), SectionList());

    // The writer still has the file open, so this also shows that a save is visible to others at
    // once and does not wait until the book is closed.
    const auto reader = open(file);
    QCOMPARE(page(*reader, CLMBookLocation(bookId, section)), QStringLiteral("<p>And there was evening</p>"));
    QCOMPARE(find(*reader, QStringLiteral("evening")), SectionList({section}));
    QCOMPARE(reader->GetWordFinder()->FindInTitles(QStringLiteral("one")), SectionList({section}));
}

void UserBookTest::topicsAreFoundByTheirNames()
{
    const auto book = open(path(Organisation::Words));
    const auto tree = book->GetUserBookStructure();
    const std::int32_t baptism = tree->AddItem(tree->GetChildKeys(0).at(1).key, QStringLiteral("Baptism"));
    const std::int32_t text = tree->AddItem(baptism, QStringLiteral("On baptism"));
    // Sections are numbered from 1 and subtopics from 0x10000001, so in ascending order the text
    // comes before the topic.
    QCOMPARE(book->GetWordFinder()->FindInTitles(QStringLiteral("baptism")), SectionList({text, baptism}));
}

void UserBookTest::searchesHeedCaseAccentsAndLanguages_data()
{
    QTest::addColumn<QString>("word");
    QTest::addColumn<CLMSearchTerm::Kind>("kind");
    QTest::addColumn<bool>("caseSensitive");
    QTest::addColumn<bool>("diacritics");
    QTest::addColumn<int>("words");
    using Kind = CLMSearchTerm::Kind;
    // The column counts the different words that match: "Grace" and "grace" are two, though they
    // differ in case alone.
    QTest::newRow("any case") << "GRACE" << Kind::Word << false << false << 2;
    QTest::newRow("this case") << "Grace" << Kind::Word << true << false << 1;
    // The star stands for any number of letters and the question mark for one: Grace, grace and
    // Café match, the last because its accent is ignored here.
    QTest::newRow("pattern") << "*A?E" << Kind::Word << false << false << 3;
    QTest::newRow("pattern in this case") << "Gr*" << Kind::Word << true << false << 1;
    QTest::newRow("any accents") << "cafe" << Kind::Word << false << false << 1;
    QTest::newRow("these accents") << "cafe" << Kind::Word << false << true << 0;
    // Typed without accents and in small letters, it must still match "Λόγος"; the Hebrew in the
    // next row is typed without its points.
    QTest::newRow("Greek") << QStringLiteral("λογος") << Kind::GreekWord << false << false << 1;
    QTest::newRow("Hebrew") << QStringLiteral("ברא") << Kind::HebrewWord << false << false << 1;
    // The same word as above finds nothing as a lemma, since the words of a typed text are indexed
    // as they are written.
    QTest::newRow("lemma") << QStringLiteral("λογος") << Kind::GreekLemma << false << false << 0;
}

void UserBookTest::searchesHeedCaseAccentsAndLanguages()
{
    QFETCH(QString, word);
    QFETCH(CLMSearchTerm::Kind, kind);
    QFETCH(bool, caseSensitive);
    QFETCH(bool, diacritics);
    QFETCH(int, words);
    const auto book = open(path(Organisation::Words));
    const std::int32_t section = book->GetUserBookStructure()->AddSection(0, QStringLiteral("Words"));
    QVERIFY(save(*book, section, "Grace, grace; Café, ὁ Λόγος, בָּרָא"));
    const auto finder = book->GetWordFinder();
    CLMSearchParams params;
    params.caseSensitive = caseSensitive;
    params.diacritics = diacritics;
    finder->SetParams(params);
    QCOMPARE(int(finder->FindWordPattern(word, kind).words.size()), words);
}

void UserBookTest::passagesAreFoundByTheirLinks()
{
    CLMBookMap map;
    QVERIFY(map.Open(lm::programDataFile(QStringLiteral("bookmap.db3"))));
    const auto book = open(path(Organisation::Verses), &map);
    const auto tree = book->GetUserBookStructure();
    const std::int32_t linked = tree->AddSection(0x10000001, QStringLiteral("Link"));
    QVERIFY(save(*book, linked, "See <a href=\"lm://bcv/default/7/43/3/16/43/3/16/KJV/UserBook\">John 3:16</a>"));
    // The passage is named here but not linked, so this section must be absent from each result
    // below.
    QVERIFY(save(*book, tree->AddSection(0x10000001, QStringLiteral("Name")), "See John 3:16"));
    const std::int32_t verse = tree->AddSection(0x10000001, QStringLiteral("Verse"));
    // The text of this link does not name the book or the chapter. The target of the link is what
    // counts.
    QVERIFY(save(*book, verse, "See <a href=\"lm://bcv/default/7/43/3/16/43/3/16/KJV/UserBook\">v. 16</a>"));
    const std::int32_t fish = tree->AddSection(0x10000001, QStringLiteral("Fish"));
    QVERIFY(save(*book, fish, "See <a href=\"lm://bcv/default/7/32/2/1/32/2/1/RV1909/UserBook\">Jonah 2:1</a>"));
    const auto finder = book->GetWordFinder();
    // The link says RV1909 2:1, which is KJV 1:17. It is found under the numbers of the one who
    // asks, and the next line makes sure that KJV 2:1 does not find it.
    QCOMPARE(finder->FindReferences({{{32, 1, 17}, {32, 1, 17}}}, map, "KJV").sections, SectionList({fish}));
    QCOMPARE(finder->FindReferences({{{32, 2, 1}, {32, 2, 1}}}, map, "KJV").sections, SectionList());
    // A link matches if its verse lies inside the range that is asked for: 3:16 is between 3:1 and
    // 3:21.
    QCOMPARE(finder->FindReferences({{{43, 3, 1}, {43, 3, 21}}}, map, "KJV").sections, SectionList({linked, verse}));
    QCOMPARE(finder->FindReferences({{{43, 4, 1}, {43, 4, 2}}}, map, "KJV").sections, SectionList());
}

void UserBookTest::deletingLeavesNoTrace()
{
    const QString file = path(Organisation::Verses);
    const auto book = open(file);
    const auto tree = book->GetUserBookStructure();
    const std::int32_t genesis1 = tree->FindKey(Reference(BCV(1, 1, 0)), true).value();
    // Gives the number of a new section with this text, or 0 if the text could not be saved.
    const auto write = [&](const char* text) {
        const std::int32_t section = tree->AddItem(genesis1, QStringLiteral("Verse"), Reference(BCV(1, 1, 1)));
        return save(*book, section, text) ? section : 0;
    };
    const std::int32_t section = write("forgotten words");
    // After this the number leads nowhere: there is no page, nothing to display, and a save is
    // refused instead of bringing the section back.
    QVERIFY(tree->DeleteItem(section));
    QCOMPARE(page(*book, CLMBookLocation(bookId, section)), QStringLiteral("none"));
    QVERIFY(!book->CanDisplay(CLMBookLocation(bookId, section)));
    QVERIFY(!save(*book, section, "lost"));

    QVERIFY(write("forgotten words"));
    // Deleting a subtopic takes along what stands below it: the text, its words in the index and
    // the entry for its verse.
    QVERIFY(tree->DeleteItem(genesis1));
    QCOMPARE(find(*book, QStringLiteral("forgotten")), SectionList());
    QVERIFY(!tree->FindKey(Reference(BCV(1, 1, 1)), true));
    QCOMPARE(tree->AddItem(genesis1, QStringLiteral("Verse")), 0); // another window may still show it

    // Notes and links still know the deleted sections by their numbers.
    const std::int32_t exodus1 = tree->FindKey(Reference(BCV(2, 1, 0)), true).value();
    // The two sections made above had the numbers section and section + 1. Both are gone, yet a
    // book opened anew must give section + 2: a number used twice would make old links lead to a
    // foreign text.
    QCOMPARE(open(file)->GetUserBookStructure()->AddItem(exodus1, QStringLiteral("Verse")), section + 2);
    QCOMPARE(find(*book, QStringLiteral("forgotten")), SectionList());
    // Topics belong to the frame of the book and cannot be deleted, here Exodus.
    QVERIFY(!tree->DeleteItem(0x20000001));
    QCOMPARE(problemIn(file), QString());
}

void UserBookTest::theTreeIsRearranged()
{
    const auto book = open(path(Organisation::Words));
    const auto tree = std::dynamic_pointer_cast<CLMWordUserBookStructure>(book->GetStructure());
    const std::int32_t letter = tree->FindLetterTopic(u'g').value();
    // Digits and spaces before the first letter are skipped, so "10 Gebote" goes to G. A ligature
    // counts by its first letter, so "Œuvre" goes to O.
    QCOMPARE(tree->FindLetterTopicOf("10 Gebote"), letter);
    QCOMPARE(tree->FindLetterTopicOf("Œuvre"), tree->FindLetterTopic(u'o'));
    // Letters are numbered from 0x20000000 in the order of the alphabet; G is the seventh, so 6 is
    // added.
    QCOMPARE(letter, 0x20000006);
    const auto add = [&](const QString& word) { return tree->AddItem(letter, word, Reference(word)); };
    const std::int32_t grace = add(QStringLiteral("grace"));
    const std::int32_t glory = add(QStringLiteral("glory"));
    const std::int32_t section = tree->AddItem(grace, QStringLiteral("Text"));
    QCOMPARE(tree->FindKey(Reference(QStringLiteral("Glory")), true), glory);

    QVERIFY(tree->MoveSection(section, glory));
    QCOMPARE(tree->GetChildKeys(grace).size(), 0u);
    QCOMPARE(tree->GetChildKeys(glory).front().key, section);
    QCOMPARE(book->GetTextsBelow(0).front().first, QStringLiteral("glory")); // on paper no letter stands above it
    // In a book of words a section has to stand below a word, so a letter is refused; glory + 1 is
    // a number that no item has yet.
    QVERIFY(!tree->MoveSection(section, letter));
    QVERIFY(!tree->MoveSection(section, glory + 1));

    // Renaming replaces the title and the word the item is about, so the new word finds the item
    // and the old one no longer does.
    QVERIFY(tree->RenameItem(grace, QStringLiteral("gift"), Reference(QStringLiteral("gift"))));
    QCOMPARE(tree->GetTitle(grace), QStringLiteral("gift"));
    QCOMPARE(tree->FindKey(Reference(QStringLiteral("gift")), true), grace);
    QVERIFY(!tree->FindKey(Reference(QStringLiteral("grace")), true));
    QVERIFY(!tree->RenameItem(letter, QStringLiteral("H")));
    // AddItem gives 0 on failure, which cannot be mistaken for an item, as 0 is the book itself.
    // Letters are fixed, and nothing can stand below a section.
    QCOMPARE(tree->AddItem(0, QStringLiteral("No letter")), 0);
    QCOMPARE(tree->AddItem(section, QStringLiteral("Below a text")), 0);

    // Links know a deleted item by its number.
    QVERIFY(tree->DeleteItem(glory));
    // glory had the highest number of the subtopics when it was deleted, so taking the highest
    // remaining number plus one would give its number again.
    QVERIFY(add(QStringLiteral("Good")) > glory);
    add(QStringLiteral("glad"));
    QStringList titles;
    for (const auto& [key, title] : tree->GetChildKeys(letter))
        titles += title;
    // The order is alphabetical whatever the case; by plain character codes "Good" would come
    // first. It follows the titles of now: the item that was added as "grace" stands where "gift"
    // belongs.
    QCOMPARE(titles, QStringList({"gift", "glad", "Good"}));
}

void UserBookTest::pagesShowWhatAnItemHolds()
{
    const auto book = open(path(Organisation::Words));
    const auto tree = book->GetUserBookStructure();
    const auto pageOf = [&](std::int32_t key) { return page(*book, CLMBookLocation(bookId, key)); };
    // The title is plain text and has to be escaped for the page: "&" becomes "&amp;".
    QVERIFY(
        pageOf(0).startsWith(QStringLiteral("<h1>Notes &amp; Thoughts</h1><p><b>Book Type: </b>Word synchronized</p>"
                                            "<p><b>User Book Identifier: </b>16711696</p><p><b>Book Path: </b>%1</p>")
                                 .arg(m_folder->path())));
    QVERIFY2(pageOf(0x20000000).contains("plus sign"), "an empty page says how to fill it");
    tree->AddItem(0x20000000, QStringLiteral("and"));
    const std::int32_t amp = tree->AddItem(0x20000000, QStringLiteral("a<b"));
    // 268435458 is 0x10000002, the item added second. It comes first because the list is sorted by
    // title and "<" sorts before "n"; in the link text it is escaped, too.
    QCOMPARE(pageOf(0x20000000),
             QStringLiteral("<h3>A</h3><ul><li><a href=\"lm://book/default/16711696/268435458/section\">a&lt;b</a>"
                            "<li><a href=\"lm://book/default/16711696/268435457/section\">and</a></ul>"));

    const std::int32_t hostile = tree->AddItem(amp, QStringLiteral("From somebody else"));
    // The tag is written with a capital M, so leaving out meta tags must not depend on case.
    QVERIFY(save(*book, hostile, "one <Meta http-equiv=refresh content='0;url=http://x/'>word"));
    QVERIFY(!pageOf(hostile).contains("<meta", Qt::CaseInsensitive));

    const std::int32_t section = tree->AddItem(amp, QStringLiteral("Text"));
    QVERIFY(save(*book, section, "two words"));
    // Head and tail are added on request. The pages compared elsewhere are made without them and
    // begin with the text itself.
    const auto whole = book->GetContent(CLMBookLocation(bookId, section), {.withHead = true, .withTail = true});
    QVERIFY(whole->bytes().startsWith("<html>"));
    QVERIFY(whole->bytes().endsWith("two words</div></body></html>"));
    // Hits count the words of a section from 0, so 1 marks "words" and the font tag begins after
    // "two ". Marking needs a location that belongs to a search, as below.
    oneRun.hits = {1};
    QVERIFY(page(*book, CLMSearchLocation(lm::RunKey(1), bookId, section)).startsWith(QStringLiteral("two <font ")));
}

void UserBookTest::onlyASectionOfThisBookIsSaved()
{
    const auto book = open(path(Organisation::Verses));
    const std::int32_t section = book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    QVERIFY(save(*book, section, "mine"));
    // The location names the book as well as the section. The number of the section alone would
    // fit here, so the book has to be compared before anything is written.
    QVERIFY(!save(*book, CLMBookLocation(lm::BookId(7), section), "of another book").isEmpty());
    // Topics have numbers but no text, and 0 is the book itself: neither may receive one.
    QVERIFY(!save(*book, 0x20000001, "of a topic"));
    QVERIFY(!save(*book, 0, "of the book"));
    QCOMPARE(page(*book, CLMBookLocation(bookId, section)), QStringLiteral("mine"));
}

void UserBookTest::aBookIsRenamed()
{
    const QString file = path(Organisation::Dates);
    const auto book = open(file);
    // What GetInformation gives describes one moment. Whoever holds it keeps the old title after a
    // rename and has to ask again for the new one.
    const auto before = book->GetInformation();
    book->Rename(QStringLiteral("Ημέρες"));
    QCOMPARE(before->GetTitle(), std::string("Notes & Thoughts"));
    QCOMPARE(book->GetInformation()->GetTitle(), std::string("Ημέρες"));
    // The name must also have reached the disk, with its Greek letters intact.
    QCOMPARE(open(file)->GetInformation()->GetTitle(), std::string("Ημέρες"));
}

void UserBookTest::whatIsNoBookIsLeftAlone_data()
{
    QTest::addColumn<QByteArray>("content");
    // Empty content means that the test writes no file at all, not an empty one.
    QTest::newRow("missing") << QByteArray();
    QTest::newRow("no database") << QByteArray("Dear diary, this is no database at all.");
}

void UserBookTest::whatIsNoBookIsLeftAlone()
{
    QFETCH(QByteArray, content);
    const QString file = m_folder->filePath(QStringLiteral("KD4.udf"));
    if (!content.isEmpty())
        lm::writeFile(file, content);
    QVERIFY_EXCEPTION_THROWN(open(file), lm::FileError);
    // Opening must not create what it does not find, as SQLite would by default, nor remove what
    // it cannot read.
    QCOMPARE(QFile::exists(file), !content.isEmpty());
    if (!content.isEmpty()) {
        // Making a new book in the folder must not overwrite the foreign file either.
        QVERIFY_EXCEPTION_THROWN(path(Organisation::Words), lm::FileError);
        QCOMPARE(lm::readFile(file), content);
    }
}

void UserBookTest::aDamagedBookGivesWhatItStillHolds()
{
    const QString file = path(Organisation::Words);
    constexpr int count = 60;
    {
        // The inner block closes the book, so that nothing of it is still open when its file is
        // read and changed.
        const auto book = open(file);
        for (int i = 0; i < count; ++i)
            QVERIFY(save(*book, book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text")),
                         "grace " + std::string(500, 'x')));
    }
    QByteArray bytes = lm::readFile(file);
    constexpr int pageSize = 4096;
    // RAWDATA is UTF-16, so a zero byte stands between the letters; the last letter is taken
    // without its own, which makes 9 bytes. The division rounds down to the start of a page: an
    // offset of 10000 gives 8192.
    const qsizetype lost = bytes.lastIndexOf(QByteArray("g\0r\0a\0c\0e", 9)) / pageSize * pageSize;
    // replace() changes bytes itself, so from here on it holds the damaged content that the kept
    // copy is compared with.
    lm::writeFile(file, bytes.replace(lost, pageSize, QByteArray(pageSize, '?')));

    CLMUserBook book(oneRun);
    // The signal comes while the book is being opened, so the spy has to be there before. That is
    // why open() cannot be used here.
    QSignalSpy failed(&book, &CLMUserBook::failed);
    book.Open(CLMLibraryLocation(file));
    const QStringList kept = QFileInfo(file).dir().entryList({QStringLiteral("KD4.udf.damaged-*")});
    // The rescue must first put the damaged file aside, unchanged, and name that copy in its
    // message, so that nothing is lost if it saved too little.
    QCOMPARE(kept.size(), 1);
    QCOMPARE(lm::readFile(QFileInfo(file).dir().filePath(kept[0])), bytes);
    QCOMPARE(failed.size(), 1);
    QVERIFY2(failed[0][0].toString().contains(kept[0]), qPrintable(failed[0][0].toString()));

    const std::size_t sections = book.GetUserBookStructure()->GetChildKeys(0).size();
    // A text takes about 1000 bytes, so one page of 4096 costs a few of the 60 sections and more
    // than half must survive.
    QVERIFY(sections > count / 2);
    const auto finder = book.GetWordFinder();
    finder->SetSearchRange({});
    const std::size_t found = finder->FindWord(QStringLiteral("grace"), CLMSearchTerm::Kind::Word).sections.size();
    // The upper limit shows that the damage really hit texts; otherwise the test would prove
    // nothing.
    QVERIFY2(found > count / 2 && found < count, qPrintable(QString::number(found)));
    const std::int32_t added = book.GetUserBookStructure()->AddSection(0, QStringLiteral("New"));
    // The new number lies above those of all 60 sections, also of the lost ones, so old links do
    // not lead to the new text.
    QVERIFY(added > count && save(book, added, "goes on"));
}

void UserBookTest::wordsThatAnotherProgramWritesAreFound()
{
    const QString file = path(Organisation::None);
    const auto here = open(file), there = open(file);
    const std::int32_t section = here->GetUserBookStructure()->AddSection(0, QStringLiteral("One"));
    QVERIFY(save(*here, section, "grace"));
    // This first search is needed: by the time the other book writes, this one has already worked
    // with the words of the file and must notice that they changed.
    QCOMPARE(find(*here, QStringLiteral("grace")).size(), 1u);
    QVERIFY(save(*there, section, "peace"));
    QCOMPARE(find(*here, QStringLiteral("peace")).size(), 1u);
}

void UserBookTest::textsOutliveALostFirstPage()
{
    const QString file = path(Organisation::Words);
    const auto book = open(file);
    const auto structure = book->GetUserBookStructure();
    const std::int32_t topic = structure->GetChildKeys(0).front().key;
    const std::int32_t branch = structure->AddItem(topic, QStringLiteral("Branch"), {});
    const std::int32_t section = structure->AddSection(branch, QStringLiteral("Leaf"));
    QVERIFY(save(*book, section, "still here"));
    // As a killed program leaves it.
    const QString copy = m_folder->filePath(QStringLiteral("copy/KD4.udf"));
    for (const char* const name : {"KD4.udf", "KD4.dsc"})
        lm::writeFile(QFileInfo(copy).dir().filePath(name), lm::readFile(QFileInfo(file).dir().filePath(name)));
    constexpr int pageSize = 4096;
    // The first page of an SQLite file holds its header and the start of the table that describes
    // the other tables. Without it SQLite does not even recognise the file, and the rows have to
    // be collected from the remaining pages.
    lm::writeFile(copy, lm::readFile(copy).replace(0, pageSize, QByteArray(pageSize, '?')));

    const auto rescued = open(copy);
    QVERIFY(page(*rescued, CLMBookLocation(bookId, section)).contains(QStringLiteral("still here")));
    const auto leaves = rescued->GetUserBookStructure()->GetChildKeys(branch);
    // The section is back below its own branch, and once, though rows may turn up in more than one
    // place while pages are being searched.
    QCOMPARE(std::ranges::count(leaves, section, &CLMBookStructure::Child::key), 1);
    QCOMPARE(QFileInfo(copy).dir().entryList({"*.new*", "*.copy*"}), QStringList());

    // Where the tables lie in another order, nothing is taken for something else.
    const QString other = m_folder->filePath(QStringLiteral("other/KD4.udf"));
    // This makes the folder, too; SQLite takes an empty file as a new database.
    lm::writeFile(other, {});
    // The names are those of a user book, but the columns and their content are not. With the
    // first page gone, the names are lost and the rows alone can tell what a table was.
    sqlite3x::sqlite3_connection(other).run_script(
        "create table SECTIONS (A, B, C, D, E); create table WORDLIST (A, B); create table TOPICS (A, B);"
        "insert into SECTIONS values (1, 2, 3, 4, 5); insert into TOPICS values ('x', 'y');"
        "insert into WORDLIST values ('x', 'y')");
    const QByteArray bytes = lm::readFile(other).replace(0, pageSize, QByteArray(pageSize, '?'));
    lm::writeFile(other, bytes);
    // Refusing is right here, and the file must stay as it was, byte for byte.
    QVERIFY_EXCEPTION_THROWN(open(other), lm::FileError);
    QCOMPARE(lm::readFile(other), bytes);
}

void UserBookTest::textsOutliveADamagedTree()
{
    const QString file = path(Organisation::Words);
    std::int32_t section = 0;
    {
        const auto book = open(file);
        const auto structure = book->GetUserBookStructure();
        const std::int32_t topic = structure->GetChildKeys(0).front().key;
        section =
            structure->AddSection(structure->AddItem(topic, QStringLiteral("Branch"), {}), QStringLiteral("Leaf"));
        QVERIFY(save(*book, section, "still here"));
    }
    QByteArray bytes = lm::readFile(file);
    constexpr int pageSize = 4096;
    // Titles are stored with one byte for a letter like these, unlike the texts, so the name can
    // be searched for as it stands. The page that holds the subtopic is lost.
    const qsizetype lost = bytes.indexOf("Branch") / pageSize * pageSize;
    lm::writeFile(file, bytes.replace(lost, pageSize, QByteArray(pageSize, '?')));

    const auto book = open(file);
    QVERIFY(page(*book, CLMBookLocation(bookId, section)).contains(QStringLiteral("still here")));
    const auto top = book->GetUserBookStructure()->GetChildKeys(0);
    // The subtopic it stood below is gone, so the section has to appear at the top of the book,
    // once, where the reader can reach it.
    QCOMPARE(std::ranges::count(top, section, &CLMBookStructure::Child::key), 1);
}

/// As rows come out of a damaged page.
void UserBookTest::noDamagedItemIsTakenForAnother()
{
    const QString file = path(Organisation::Words);
    const std::int32_t section = open(file)->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    // The rows collide with what is there or lead nowhere: 0 is the number of the book, 1 is that
    // of the section above but stands among the subtopics, and 7 is no topic. Sections 0 and 5
    // have no text, and 6 has a text but neither a title nor a place.
    sqlite3x::sqlite3_connection(file).run_script(
        "insert into TOPICS values (0, null); insert into SUBTOPICS values (1, 0x20000000, null, null);"
        "insert into SUBTOPICS values (0x10000001, 7, null, null); insert into SECTIONS (PKID) values (0), (5);"
        "insert into SECTIONS (PKID, RAWDATA) values (6, x'610000'); insert into SECTIONPARENTS values (6, null, null);"
        "insert into WSYNC values (6, 'damage me')");
    constexpr int pageSize = 4096;
    QByteArray bytes = lm::readFile(file);
    // The words were put into WSYNC so that the page to destroy can be found by them.
    const qsizetype lost = bytes.indexOf("damage me") / pageSize * pageSize;
    lm::writeFile(file, bytes.replace(lost, pageSize, QByteArray(pageSize, '?')));
    lm::suspectDamage(file);

    const auto book = open(file);
    const auto tree = book->GetUserBookStructure();
    const auto top = tree->GetChildKeys(0);
    constexpr std::size_t letters = 26;
    // Three items join the 26 letters: a topic for subtopics that have lost theirs, the section
    // that was there before, and section 6. The sections without text are not among them.
    QCOMPARE(top.size(), letters + 3);
    const auto find = [&](const char* title) {
        const auto item = std::ranges::find(top, QLatin1String(title), &CLMBookStructure::Child::title);
        // 0 is the book, which is not its own child, so it can stand for a title that was not
        // found.
        return item == top.end() ? 0 : item->key;
    };
    QCOMPARE(tree->GetChildKeys(find("Topic 26")).front().title, "Topic 1");
    QCOMPARE(find("Text"), section);
    // The title was lost, so it is made from the number; the number itself stays, as links use it.
    QCOMPARE(find("Item 6"), 6);
    // Deleting the rescued section must not touch the other one, which would happen if the two had
    // been mixed up.
    QVERIFY(tree->DeleteItem(6) && book->CanDisplay(CLMBookLocation(bookId, section)));
}

void UserBookTest::nothingHasItselfBelowIt()
{
    const QString file = path(Organisation::Words);
    const auto tree = open(file)->GetUserBookStructure();
    const std::int32_t topic = tree->GetChildKeys(0).front().key;
    // 0 is the book itself. If this row were listed below the letter, a walk down the tree would
    // go from the letter to the book and from there to the letter again, without end.
    sqlite3x::sqlite3_connection(file).run_script("insert into SUBTOPICS values (0, " + std::to_string(topic) +
                                                  ", 'The book', null)");
    QVERIFY(tree->GetChildKeys(topic).empty());
}

void UserBookTest::aFullDiskIsNoDamage()
{
    const QString file = path(Organisation::Verses);
    const auto book = open(file);
    const std::int32_t section = book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    {
        // The file may grow by 10,000 bytes, but the text needs about 1,000,000, two for each of
        // its letters. The limit ends with the block.
        const FullDisk full(QFileInfo(file).size() + 10'000);
        const QString problem = save(*book, CLMBookLocation(bookId, section), QString(500'000, 'x'));
        // The reason must name the file, so the reader knows which disk to clear.
        QVERIFY2(problem.contains(file), qPrintable(problem));
    }
    // The same book object must be able to write again as soon as there is room; a full disk must
    // not make it count as damaged.
    QVERIFY(save(*book, section, "short"));

    // With no room at all, opening and reading must still work, so neither may depend on writing
    // something first.
    const FullDisk full(0);
    QVERIFY(page(*open(file), CLMBookLocation(bookId, section)).contains(QStringLiteral("short")));
}

void UserBookTest::whatGoesToADeletedFileIsNotStored()
{
    const QString file = path(Organisation::Verses);
    const auto book = open(file);
    const std::int32_t section = book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    // On Linux an open file stays open when it is renamed. The write would succeed and yet be
    // missing under the name that the next start opens, so the book has to compare the name with
    // what it has open.
    QVERIFY(QFile::rename(file, file + u'x'));
    QVERIFY(save(*book, CLMBookLocation(bookId, section), "mine").contains("deleted or replaced"));
    QVERIFY(QFile::rename(file + u'x', file));
    // When the file is back under its name, the same book must store again without being reopened.
    QVERIFY(save(*book, section, "mine"));
}

void UserBookTest::whatAnotherProgramReplacedIsABookOfItsOwn()
{
    const QString file = path(Organisation::Verses);
    // The new book without any section, which later plays the version that another program has put
    // in place.
    const QByteArray other = lm::readFile(file);
    const std::int32_t section = open(file)->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    QVERIFY(save(*open(file), section, "mine"));
    lm::writeFile(file + QStringLiteral(".replaced"), lm::readFile(file)); // as it is kept while the book is open
    lm::writeFile(file, other);
    // Opening must notice that the kept copy differs from the file and make a book of it in a
    // folder beside this one.
    open(file);
    const QString kept = QFileInfo(file).path() + QStringLiteral("-replaced/KD4.udf");
    const auto book = open(kept);
    QVERIFY(page(*book, CLMBookLocation(bookId, section)).contains("mine"));
    // The header has to come along; without it the kept book would have the name of its folder.
    QCOMPARE(book->GetInformation()->GetTitle(), open(file)->GetInformation()->GetTitle());
}

void UserBookTest::aDiskThatIsBackIsWrittenAgain()
{
    const QString file = path(Organisation::Verses);
    const auto book = open(file);
    const std::int32_t section = book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    // Once a disk was taken out, nothing can be read from the files that were open on it.
    const auto takeOut = [&file] {
        const QDir open(QStringLiteral("/proc/self/fd"));
        std::array<int, 2> pipe{};
        QCOMPARE(::pipe(pipe.data()), 0);
        // Each descriptor of this process that belongs to the book is replaced by the reading end
        // of a pipe. Its number stays valid for SQLite, but reading at an offset and writing fail,
        // as on a disk that is gone. The duplicates stay open when the two ends are closed.
        for (const QString& number : open.entryList(QDir::Files | QDir::System))
            if (QFile::symLinkTarget(open.filePath(number)) == file)
                QVERIFY(dup2(pipe[0], number.toInt()) >= 0);
        ::close(pipe[0]);
        ::close(pipe[1]);
    };
    takeOut();
    // The file is in its place again, so the book has to open it anew and then store, instead of
    // reporting the dead descriptor.
    QVERIFY(save(*book, section, "mine"));
    takeOut();
    QVERIFY(page(*book, CLMBookLocation(bookId, section)).contains("mine"));
    // A second book reads the text, which shows that it reached the file itself.
    QVERIFY(page(*open(file), CLMBookLocation(bookId, section)).contains("mine"));

    takeOut();
    // The file is moved first, as its name must be free for the folder, which can be opened but
    // not read as a database.
    QVERIFY(QFile::rename(file, file + ".away") && QDir().mkdir(file)); // the system still shows its folder
    QVERIFY(!page(*book, CLMBookLocation(bookId, section)).contains("mine"));
    QCOMPARE(book->GetUserBookStructure()->GetItemsMark(), 0U); // its windows go on asking
    QVERIFY(QDir().rmdir(file) && QFile::rename(file + ".away", file));
    // The page failed before, but that must not be remembered: once the file is back, the same
    // book shows it.
    QVERIFY(page(*book, CLMBookLocation(bookId, section)).contains("mine"));
}

/// As most sticks are: the file that is open still lies on the one that was pulled out, and can be read there.
void UserBookTest::aStickThatIsBackWithNewNumbersIsWrittenAgain()
{
    const QByteArray disk = QFile::encodeName(m_folder->path());
    // A small file system in memory is mounted on the folder of the test and plays the stick.
    if (mount("none", disk, "tmpfs", 0, "size=3m") != 0)
        QSKIP("only root has a small disk made");
    // Declared before the book, so it runs after the book is closed, also when a check fails. If
    // it did not, the folder could not be removed.
    const auto remove = qScopeGuard([&] { umount2(disk, MNT_DETACH); });
    const QString file = path(Organisation::Verses);
    const auto book = open(file);
    const std::int32_t section = book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text"));
    QVERIFY(save(*book, section, "before"));
    std::map<QString, QByteArray> files;
    // Copied while the book is open, as the files lie on the stick when it is pulled out.
    for (const QFileInfo& part : QFileInfo(file).dir().entryInfoList(QDir::Files))
        files[part.filePath()] = lm::readFile(part.filePath());
    // Detaching takes the files away from their paths at once, though the book still has them open
    // and can read them there. Success of a read therefore says nothing about the stick.
    QCOMPARE(umount2(disk, MNT_DETACH), 0);
    QCOMPARE(mount("none", disk, "tmpfs", 0, "size=3m"), 0);
    // Written first, so that the files of the book get other inode numbers than they had on the
    // first disk.
    lm::writeFile(m_folder->filePath("another.txt"), "it has the first number");
    for (const auto& [part, bytes] : files)
        lm::writeFile(part, bytes);
    // The text must go to the file that has the name now. The old one would accept it, too, and it
    // would be lost, so the next line reads it with a new book.
    QVERIFY(save(*book, section, "since"));
    QVERIFY(page(*open(file), CLMBookLocation(bookId, section)).contains("since"));
}

void UserBookTest::twoProgramsWriteOneBook()
{
    const QString file = path(Organisation::Verses);
    std::atomic added = 0;
    {
        // The threads are joined when the vector is destroyed at the end of the block, so the sum
        // is complete when it is compared. Each opens a book of its own, as two programs would.
        std::vector<std::jthread> programs;
        for (int program = 0; program < 2; ++program)
            programs.emplace_back([&] {
                const auto book = open(file);
                // The two writers get in each other's way; one has to wait for the other instead
                // of giving up. AddSection gives 0 on failure, so a single lost section makes the
                // sum less than 2 * 20.
                for (int i = 0; i < 20; ++i)
                    added += book->GetUserBookStructure()->AddSection(0, QStringLiteral("Text")) != 0;
            });
    }
    QCOMPARE(added, 40);
}

void UserBookTest::aBookOfAnOlderProgramLosesItsStrays()
{
    const QString file = path(Organisation::Verses);
    // The rows belong to a section 1 that does not exist. The table HISTORY is unknown to this
    // program and must not prevent the opening.
    sqlite3x::sqlite3_connection(file).run_script("insert into WORDLIST values (1, 'old');"
                                                  "insert into SEARCHTABLE values (1, 1, 1, 0);"
                                                  "insert into VSYNC values (65793, 1);"
                                                  "create table HISTORY (DAY text);");
    {
        const auto book = open(file);
        QCOMPARE(find(*book, QStringLiteral("old")), SectionList());
        // The new item gets the number 1, the one that the strays had. Had they stayed, it would
        // be found by the word "old", which it does not contain.
        QCOMPARE(book->GetUserBookStructure()->AddItem(0x10000001, QStringLiteral("Verse"), Reference(BCV(1, 1, 1))),
                 1);
        // A span does not divide a word, but a line break does: this is "Grace and truth", without
        // "raceand".
        QVERIFY(LMUserBook::CLMUserBookManager(file).SetSectionData(1, "<span>G</span>race<br>and truth"));
    }
    // They also cut words otherwise.
    sqlite3x::sqlite3_connection(file).run_script("update WORDLIST set WORD = 'raceand' where WORD = 'grace';"
                                                  "drop index SEARCHTABLE_WHOLEWORD;"
                                                  "create index SEARCHTABLE_WORDID on SEARCHTABLE (WORDID)");
    QCOMPARE(find(*open(file), QStringLiteral("grace")), SectionList({1}));
}

void UserBookTest::aKilledProgramLeavesWholeBooks()
{
    for (int run = 0; run < 8; ++run) {
        const QString folder = m_folder->filePath(QString::number(run));
        QProcess writer;
        // The writer is this same program, which main() sends to writeUntilKilled().
        writer.start(QCoreApplication::applicationFilePath(), {QStringLiteral("--write"), folder});
        QVERIFY(writer.waitForReadyRead());
        // The delays go from 0 to 70 milliseconds, so that the kills hit different steps of the
        // writer.
        QTest::qSleep(10 * run);
        writer.kill();
        QVERIFY(writer.waitForFinished());

        for (QDirIterator files(folder, {QStringLiteral("KD4.udf")}, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            const QString file = files.next();
            // A KD4.udf that exists at all must have its whole tree, even if the writer was killed
            // while making it. Opening comes first, since it lets SQLite undo a change that was
            // cut off; the tables are checked after that.
            QCOMPARE(open(file)->GetStructure()->GetChildKeys(0).size(), 26u);
            QCOMPARE(problemIn(file), QString());
        }
    }
}

int main(int argc, char** argv)
{
    // Needed in both roles, and the last test asks it for the path of the program.
    QCoreApplication application(argc, argv);
    // Has to be examined before Qt Test sees the arguments, as it does not know this option and
    // would refuse it.
    if (argc == 3 && argv[1] == std::string("--write"))
        return writeUntilKilled(QString::fromLocal8Bit(argv[2]));
    UserBookTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "UserBookTest.moc"
