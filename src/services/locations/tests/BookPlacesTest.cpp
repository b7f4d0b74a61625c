/*
 * Checks the addresses that book locations give and take, how files of a book are told apart, and
 * the names of library categories. The locations ask the current BookLookup, so a OneBook is
 * installed before each test or data row and taken away after it. Its answers are simple sums on
 * the section, which lets the expected addresses be worked out by hand. Tests with a _data twin
 * get their rows from it through QFETCH.
 */
#include "base/SafeFile.h"
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/LibraryLocation.h"
#include "locations/MediaLocation.h"

#include <QTemporaryDir>
#include <QTest>

using lm::BookId;

namespace
{

/// Book 7 lies in a folder and has sections; every other book is unknown.
class OneBook : public lm::BookLookup
{
public:
    // The folder lies below the temporary directory, so a file can also be put beside it, outside
    // the book.
    QString folder(BookId book) const override { return book == 7 ? home.filePath("books") : QString(); }
    std::optional<std::string> anchor(BookId book, std::int32_t section) const override
    {
        // Section 5 has the anchor "a5".
        return book == 7 ? std::optional('a' + std::to_string(section)) : std::nullopt;
    }
    std::shared_ptr<CLMBookReference> reference(BookId book, std::int32_t section) const override
    {
        // The section becomes the chapter, and each call makes a new object. Two equal pointers
        // from a location therefore mean that it kept its first answer.
        return book == 7 ? std::make_shared<CLMBookReference>(BCV(1, section, 1)) : nullptr;
    }
    // Book 6 is the old printing, which book 7 replaces.
    BookId present(BookId book) const override { return book == 6 ? BookId(7) : book; }
    /// A new printing has two more sections in front, and nothing about John.
    std::optional<std::int32_t> section(BookId, std::int32_t key, const std::string& subject) const override
    {
        return subject.find("John") == subject.npos ? std::optional(key + 2) : std::nullopt;
    }
    std::string defaultTranslation() const override { return {}; }

    QTemporaryDir home;
};

} // namespace

class BookPlacesTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // Runs before each data row too, so files written for one row are gone in the next.
        m_books = std::make_unique<OneBook>();
        lm::BookLookup::setCurrent(m_books.get());
    }
    void cleanup() { lm::BookLookup::setCurrent(nullptr); }

    void aSectionKnowsItsAnchorAndSubject()
    {
        const CLMBookLocation known(BookId(7), 5);
        QCOMPARE(known.GetURL(), std::string("lm://book/default/7/5/section5.htm#a5"));
        QCOMPARE(known.GetReference()->GetRange().start, BCV(1, 5, 1));
        // Compares pointers, not contents.
        QCOMPARE(known.GetReference(), known.GetReference());

        const CLMBookLocation unknown(BookId(8), 5);
        QCOMPARE(unknown.GetURL(), std::string("lm://book/default/8/5/section5.htm"));
        // The lookup answers null here, but the location still gives a reference, of kind None.
        QCOMPARE(unknown.GetReference()->GetKind(), CLMBookReference::Kind::None);
        QCOMPARE(unknown.GetReference(), unknown.GetReference());
    }

    void linksStayWithTheirSubject()
    {
        const auto linked = [](const char* word) {
            // The address of a word reference serves as the title in the link, from which the
            // subject is read later.
            const std::string subject = CLMBookLocation(std::make_shared<CLMBookReference>(QString(word))).GetURL();
            return ParseBookLocationUrl(MakeBookUrl(BookId(6), 5, subject)); // the edition of then
        };
        // Section 5 of book 6 moves to 5 + 2 = 7 in book 7.
        QCOMPARE(linked("James")->GetSection(), 7);
        // Without a section for the subject, the link keeps the word itself and has section -1.
        QCOMPARE(linked("John")->GetSection(), -1);
        QCOMPARE(linked("John")->GetBookId(), BookId(7));
        QCOMPARE(linked("John")->GetReference()->GetWord(), "John");
        // Book 7 is present itself, so its sections are not moved, even for a subject that is not
        // found.
        QCOMPARE(ParseBookLocationUrl(MakeBookUrl(BookId(7), 5, "John"))->GetSection(), 5);
    }

    void aReferenceIsItsAddress_data()
    {
        QTest::addColumn<CLMBookReference>("reference");
        QTest::addColumn<std::string>("url");
        CLMBookReference strong;
        strong.SetStrongReference("G25", "love");
        // A single verse is written as a range, with start and end the same and the translation
        // once.
        QTest::newRow("verses") << CLMBookReference(BCV(43, 3, 16, "KJV"))
                                << std::string("lm://bcv/default/7/43/3/16/43/3/16/KJV/");
        QTest::newRow("word") << CLMBookReference(QStringLiteral("Äh")) << std::string("lm://word/default/7/%C3%84h/");
        QTest::newRow("path") << CLMBookReference("a", "b") << std::string("lm://path/default/7/a/b");
        QTest::newRow("date") << CLMBookReference(QDate(2009, 12, 1))
                              << std::string("lm://date/default/7/2009-Dec-01/");
        QTest::newRow("strong") << strong << std::string("lm://strong/default/7/G25/love");
        // With no reference the address falls back to a section, here -1. The hyphen in the title
        // is escaped, the minus of the number is not.
        QTest::newRow("none") << CLMBookReference() << std::string("lm://book/default/7/-1/section%2D1.htm");
    }

    void aReferenceIsItsAddress()
    {
        QFETCH(CLMBookReference, reference);
        QFETCH(std::string, url);
        CLMBookLocation location(BookId(7), std::make_shared<CLMBookReference>(reference));
        // The expected addresses all say "default": the style of the content does not show in
        // them.
        location.SetContent(MakeContentStyle("simple"));
        QCOMPARE(location.GetURL(), url);
    }

    void filesOfABookAreToldByTheirNames_data()
    {
        QTest::addColumn<int>("book");
        QTest::addColumn<std::string>("path");
        QTest::addColumn<int>("type");
        QTest::addColumn<QString>("file");
        const auto row = [](const char* name, int book, const char* path, int type, const char* file) {
            QTest::newRow(name) << book << std::string(path) << type << QString::fromUtf8(file);
        };
        // Backslashes and capitals in the link still lead to the file, and the .map file beside it
        // makes the picture a map.
        row("map", 7, "MAPS\\Jerusalem.JPG", emtMap, "books/maps/Jerusalem.jpg");
        // "Jerusalem" before the first dot finds Jerusalem.map, hence the type, but no
        // Jerusalem.new.png was written, hence no file.
        row("map, cut at the first dot", 7, "maps/Jerusalem.new.png", emtMap, "");
        // Only dots in the file's name count, not those in its folder.
        row("folder with a dot", 7, "v1.2\\a.jpg", emtMap, "books/v1.2/a.jpg");
        row("picture", 7, "maps/b.jpg", emtImage, "");
        row("drawing", 7, "b.WMF", emtImage, "");
        // Without a folder there is nowhere to look for a .map file, so it stays a picture.
        row("picture of an unknown book", 8, "maps/Jerusalem.jpg", emtImage, "");
        row("sound", 7, "a.MP3", emtSound, "");
        row("video", 7, "a.mov", emtVideo, "");
        row("workbook", 7, "a.wbk", emtWorkbook, "");
        row("other", 7, "a.txt", emtOther, "");
        // Both secret.jpg and secret.map exist one level up, so a path that could leave the folder
        // would give a map and a file.
        row("outside the book", 7, "..\\secret.jpg", emtImage, "");
    }

    void filesOfABookAreToldByTheirNames()
    {
        QFETCH(int, book);
        QFETCH(std::string, path);
        QFETCH(int, type);
        QFETCH(QString, file);
        for (const char* name : {"books/maps/Jerusalem.jpg", "books/maps/Jerusalem.map", "books/v1.2/a.jpg",
                                 "books/v1.2/a.map", "secret.jpg", "secret.map"})
            lm::writeFile(m_books->home.filePath(name), "x");
        const CLMMediaLocation media(BookId(book), path, "");
        QCOMPARE(int(media.GetMediaType()), type);
        // An empty column means that no file may be found; others are relative to the temporary
        // directory.
        QCOMPARE(media.FindFile(), file.isEmpty() ? QString() : m_books->home.filePath(file));
    }

    void numbersBeyondTheCategoriesHaveAName()
    {
        QCOMPARE(CLMLibraryLocation::CategoryName(ebcDailyReadingPlans), "Daily Reading Plans");
        // Casts make values that have no category, below the first and after the known ones.
        for (const int number : {-1, 12, 13})
            QCOMPARE(CLMLibraryLocation::CategoryName(_EBookCategory(number)), "Unknown category");
    }

private:
    std::unique_ptr<OneBook> m_books;
};

// The class is declared in a source file, so its moc output has to be included after it.
QTEST_GUILESS_MAIN(BookPlacesTest)
#include "BookPlacesTest.moc"
