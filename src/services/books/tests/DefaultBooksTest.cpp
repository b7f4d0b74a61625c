/*
 * Tests which book fills a role, such as the default Bible or a Strong's dictionary, and which
 * books are listed and ticked for a new user or one who has chosen before. Each test starts with
 * fresh settings and an empty library, adds books, often mere records without a file, sets the
 * choices in CLMSettings or a CLMBookSettings, and checks the ids that come out and their order.
 */
#include "SmallBooks.h"

#include "books/DefaultBooks.h"

#include "books/BookCache.h"
#include "books/BookSelection.h"
#include "locations/BookLookup.h"

#include <QtTest>

using namespace LMBookSelect;
using LMLibrary::BookPtr;

namespace
{

/// A German New Testament is the default Bible.
struct Contents : lm::BookLookup {
    // Becomes the lookup in use for as long as it lives, so where a test declares it decides from
    // when on its names count.
    Contents() { setCurrent(this); }
    ~Contents() override { setCurrent(nullptr); }

    QString folder(lm::BookId) const override { return {}; }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    std::string defaultTranslation() const override { return "NT"; }
    std::vector<BookName> bookNames(const std::string& translation) const override
    {
        // Compared with NT, LUT has the same names for 40, 43 and 45 and another for 65; RV shares
        // just "Judas". One name in common must thus not pass for a common language.
        if (translation == "NT")
            return {{40, "Matthäus"}, {43, "Johannes"}, {45, "Römer"}, {65, "Judas"}};
        if (translation == "LUT")
            return {{1, "1. Mose"}, {40, "Matthäus"}, {43, "Johannes"}, {45, "Römer"}, {65, "Der Brief des Judas"}};
        if (translation == "RV")
            return {{1, "Génesis"}, {40, "Mateo"}, {43, "Juan"}, {45, "Romanos"}, {65, "Judas"}};
        return {};
    }
};

} // namespace

class DefaultBooksTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_folder = std::make_unique<QTemporaryDir>();
        m_library = std::make_unique<LMLibrary::CLibrary>();
        m_library->Open(m_folder->filePath("lib.db3"));
    }

    void aRoleFallsToTheChosenBookTheNewestEditionOrTheFirstOfItsKind_data()
    {
        QTest::addColumn<QList<int>>("books");
        QTest::addColumn<int>("chosen");
        QTest::addColumn<int>("expected");
        QTest::newRow("chosen") << QList<int>{5, 6} << 6 << 6;
        QTest::newRow("gone") << QList<int>{5, 6} << 7 << 5;
        // The three long ids share the low 24 bits, 0x1900FB, and differ in the top byte. The
        // chosen 0x7F isn't there, so 3 wins over 1, and over book 5, which comes first.
        QTest::newRow("newest edition") << QList<int>{5, 0x011900FB, 0x031900FB} << 0x7F1900FB << 0x031900FB;
        // The highest edition wins, 4, not 3, which is nearer to the chosen 2.
        QTest::newRow("another edition") << QList<int>{5, 0x031900FB, 0x041900FB} << 0x021900FB << 0x041900FB;
        // -16711933 is 0xFF00FF03 in 32 bits; the sign must not get lost on the way through
        // settings and library.
        QTest::newRow("own id with the highest bit set") << QList<int>{5, -16711933} << -16711933 << -16711933;
        QTest::newRow("empty library") << QList<int>() << 7 << 0;
    }
    void aRoleFallsToTheChosenBookTheNewestEditionOrTheFirstOfItsKind()
    {
        QFETCH(QList<int>, books);
        QFETCH(int, chosen);
        QFETCH(int, expected);
        for (const int id : books)
            addBook(id, ebcBibles);
        CLMSettings::Instance()->m_masterBible = chosen;
        const BookPtr bible = FindDefaultBible(*m_library);
        QCOMPARE(bible ? bible->BOOKID : 0, expected);
    }

    void whileTheDefaultBibleIsMissingAnotherOneOpens()
    {
        const SmallBooks files;
        CLMSettings::Instance()->m_masterBible = 4;
        // Nothing makes these two files. While no Bible has its file, the chosen one is still the
        // answer; 6, the first that has one, then takes its place.
        addBook(4, ebcBibles, m_folder->filePath("unplugged.zid"));
        addBook(5, ebcBibles, m_folder->filePath("unplugged, too.zid"));
        QCOMPARE(FindDefaultBible(*m_library)->BOOKID, 4);
        addBook(6, ebcBibles, files.path("bible.zid"));
        QCOMPARE(FindDefaultBible(*m_library)->BOOKID, 6);
        addBook(7, ebcBibles, files.path("bible.zid"));
        m_library->SetBookNames(lm::BookId(4), "old", {{40, "Matthäus"}, {41, "Markus"}});
        m_library->SetBookNames(lm::BookId(6), "new", {{40, "Mateo"}, {41, "Marcos"}});
        // Both 6 and 7 have their file now, so the names decide: 7 has the same two as 4, though 6
        // was added first.
        m_library->SetBookNames(lm::BookId(7), "new", {{40, "Matthäus"}, {41, "Markus"}});
        QVERIFY2(FindDefaultBible(*m_library)->BOOKID == 7, "it is in the missing one's language");
        // Book 8 isn't in the library, so it has no names to compare, and the tick decides.
        CLMSettings::Instance()->m_masterBible = 8;
        CLMSettings::Instance()->m_booksettings.m_parallelbibles = {{6, false}, {7, true}};
        QVERIFY2(FindDefaultBible(*m_library)->BOOKID == 7, "he compares it, so he knows its language");
    }

    void whatTheDefaultBibleLacksIsReadInItsLanguage()
    {
        for (const auto& [id, translation] : {std::pair(1, "KJV"), {2, "RV"}, {3, "LUT"}})
            addBook(id, ebcBibles, {}, translation);
        CLMSettings::Instance()->m_booksettings.m_parallelbibles = {{2, true}};
        QCOMPARE(GetOtherBibles(*m_library).front()->BOOKID, 2);
        // Declared only here because it takes effect at once. Without it the ticked book 2 comes
        // first; with it book 3, LUT, does, as it shares the language of the default translation.
        const Contents names;
        QCOMPARE(GetOtherBibles(*m_library).front()->BOOKID, 3);
        QCOMPARE(GetOtherBibles(*m_library).at(1)->BOOKID, 2);
    }

    void strongsDictionariesAreKnownByTheirNumberInAnyEdition()
    {
        for (const int id : {0x7E2800E4, 389, 396, 397, 398})
            addBook(id, ebcDictionaries);
        // 389 and 0x7E2800E4 serve both languages, 396 Hebrew alone, 397 Greek alone, and 398
        // neither.
        QCOMPARE(GetHebrewStrongDictionaryIds(*m_library), (std::vector<std::int32_t>{0x7E2800E4, 389, 396}));
        QCOMPARE(GetGreekStrongDictionaryIds(*m_library), (std::vector<std::int32_t>{0x7E2800E4, 389, 397}));
    }

    void theCacheOpensTheDefaultBibleOnceAndTheLibraryLearnsItsName()
    {
        const SmallBooks files;
        CLMBookFactory factory;
        factory.AddKind(".zid", [&files] { return std::make_shared<CLMZidBook>(files.run); });
        CLMBookCache cache(factory, *m_library);
        // Null isn't remembered: once the library has a Bible, the same cache finds it.
        QVERIFY(!cache.GetDefaultBible());

        addBook(SmallBooks::bibleId, ebcBibles, files.path("bible.zid"));
        const CLMBookPtr bible = cache.GetDefaultBible();
        QVERIFY(bible);
        QCOMPARE(cache.GetDefaultBible(), bible);
        QVERIFY(!cache.GetDefaultDictionary());

        QVERIFY(RefreshBibleCatalogueRecords(*m_library, cache));
        QCOMPARE(m_library->FindBook(SmallBooks::bibleId)->TRANSLATION, "KJV");
        // Book 9 has no file to learn from, and the other one's name is already stored, so nothing
        // changes.
        addBook(9, ebcBibles);
        QVERIFY(!RefreshBibleCatalogueRecords(*m_library, cache));
    }

    void aNewUserHasSomethingTickedInEveryList()
    {
        for (const auto& [id, translation] : {std::pair(1, "RV"), {2, "NKJV"}, {3, "KJV"}, {4, "WEB"}})
            addBook(id, ebcBibles, {}, translation);
        for (const int id : {354, 355})
            addBook(id, ebcCommentaries);
        CLMSettings::Instance()->m_masterBible = 4;
        CLMBookSettings settings;

        InitCompareSelection(settings, *m_library);
        QCOMPARE(settings.m_parallelbibles, (BookList{{1, false}, {2, true}, {3, true}, {4, true}}));
        QCOMPARE(GetCompareSelection(settings), (BookList{{2, true}, {3, true}, {4, true}}));
        InitCommentarySelection(settings, *m_library);
        QCOMPARE(settings.m_commentaries, (BookList{{354, false}, {355, true}}));
        const std::vector<BookPtr> bibles = GetSelection(settings, *m_library, ebcBibles);
        QCOMPARE(bibles.size(), 1u);
        QCOMPARE(bibles.front()->BOOKID, 4);
        // Empty although 355 is ticked in m_commentaries: this selection doesn't come from that
        // list.
        QVERIFY(GetSelection(settings, *m_library, ebcCommentaries).empty());
    }

    void newBooksJoinTheListsAndTicksStay()
    {
        CLMBookSettings settings;
        settings.m_refbibles = {{9, true}, {2, true}};
        for (const int id : {1, 2})
            addBook(id, ebcBibles);
        // The second round shows that merging again adds nothing. Book 9 isn't in the library and
        // still keeps its place and tick; the new book 1 goes to the end, unticked.
        for (int time = 0; time < 2; ++time) {
            MergeCatalogue(settings, *m_library, ebcBibles);
            QCOMPARE(settings.m_refbibles, (BookList{{9, true}, {2, true}, {1, false}}));
        }
    }

private:
    void addBook(std::int32_t id, _EBookCategory category, const QString& path = {}, const char* translation = "")
    {
        // A failed QVERIFY returns from addBook only, not from the test that called it.
        QVERIFY(m_library->AddBook({.BOOKID = lm::BookId(id),
                                    .TITLE = QString::number(id),
                                    .LOCATION = path,
                                    .TRANSLATION = translation,
                                    .CATEGORY = category}));
    }

    // Declared before the library, so that the library is destroyed before its folder goes.
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<LMLibrary::CLibrary> m_library;
};

QTEST_GUILESS_MAIN(DefaultBooksTest)
#include "DefaultBooksTest.moc"
