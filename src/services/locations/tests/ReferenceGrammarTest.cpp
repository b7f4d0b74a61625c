/*
 * Checks the reading and showing of Bible references against the program's real book map, which is
 * opened once and shared by all tests. CLMReferenceParser is the strict reader;
 * readTypedReferences and readTypedRange forgive what people type, and readTypedPlace gives one
 * passage. Rows are named by the typed text, and the tests read it from there. Where names from a
 * reader's own Bibles matter, a TwoBibles is current for as long as it lives; elsewhere no library
 * is. The last tests send references in a circle, from the formatter or from random spellings back
 * to the same verses.
 */
#include "locations/ReferenceGrammar.h"

#include "locations/BookLookup.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"

#include "base/ProgramData.h"

#include <QTest>

#include <random>

namespace
{

/// "43 3:16-43 3:18, 45 8:0-45 8:0"
QString text(const std::vector<BCVRange>& ranges)
{
    // What is missing stays visible as 0: "John 3" is "43 3:0" and "John" is "43 0:0".
    // Translations are left out, so tests that care about them look at them separately.
    QStringList texts;
    for (const BCVRange& range : ranges) {
        const auto point = [](const BCV& bcv) { return QStringLiteral("%1 %2:%3").arg(bcv.b).arg(bcv.c).arg(bcv.v); };
        texts << (range.start == range.end ? point(range.start) : point(range.start) + '-' + point(range.end));
    }
    return texts.join(", ");
}

/// A Spanish and a German Bible, of which the first is the default one or only open.
class TwoBibles : public lm::BookLookup
{
public:
    explicit TwoBibles(bool isDefault)
        : m_isDefault(isDefault)
    {
        // Current from here until the destructor, so two of these must not live at the same time:
        // the end of one would also take away the other.
        setCurrent(this);
    }
    ~TwoBibles() override { setCurrent(nullptr); }

    QString folder(lm::BookId) const override { return {}; }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    std::vector<BookName> bookNames(const std::string& translation) const override
    {
        // A translation that is not listed here gives an empty list, and its books go by the names
        // in the map.
        if (translation == "LUT")
            return {{4, "4. Mose"},       {15, "Esra"},        {43, "Johannes"},
                    {46, "1. Korinther"}, {62, "1. Johannes"}, {63, "2. Johannes"}};
        if (translation == "KJV")
            return {{17, "Esther"}};
        if (translation == "ARA")
            return {{6, "Josué"}, {18, "Jó"}, {29, "Joel"}, {32, "Jonas"}, {43, "João"}};
        if (translation == "Crampon")
            return {{15, "Esdras"}, {17, "Esther"},      {23, "Ésaïe"},   {35, "Habacuc"},
                    {37, "Aggée"},  {50, "Philippiens"}, {57, "Philémon"}};
        // Here the books of Samuel are the first two of Kings, so "1 Kings" is 9 and "3 Kings" is
        // 11.
        if (translation == "Rheims")
            return {{1, "Genesis"},  {8, "Ruth"},  {9, "1 Kings"}, {10, "2 Kings"},
                    {11, "3 Kings"}, {28, "Osee"}, {43, "John"}};
        // Titles of chapters rather than names of books: one number comes twice, and others are
        // whole sentences.
        if (translation == "Outline")
            return {{1, "Chapter One"}, {1, "Chapter Two"}};
        if (translation == "Sermons")
            return {{1, "Beginning"}, {43, "John 1:1, which says the same"}, {45, "What is righteousness?"}};
        return translation == "RV1909" ? std::vector<BookName>{{6, "Josué"},          {22, "Cantar de los Cantares"},
                                                               {25, "Lamentaciones"}, {32, "Jonás"},
                                                               {40, "San Mateo"},     {42, "San Lucas"},
                                                               {43, "Juan"},          {44, "Hechos"},
                                                               {49, "Efesios"},       {66, "Apocalipsis"},
                                                               {46, "1 Corintios"},   {52, "1 Tesalonicenses"},
                                                               {62, "1 Juan"}}
                                       : std::vector<BookName>();
    }
    // German names can be read because LUT is listed here, though it is the default in neither
    // case.
    std::vector<std::string> translations() const override { return {"KJV", "RV1909", "LUT"}; }
    std::string defaultTranslation() const override { return m_isDefault ? "RV1909" : "KJV"; }

private:
    const bool m_isDefault;
};

} // namespace

class ReferenceGrammarTest : public QObject
{
    Q_OBJECT

private slots:
    // If the map cannot be opened, QtTest runs none of the tests.
    void initTestCase() { QVERIFY(m_map.Open(lm::programDataFile("bookmap.db3"))); }

    void referencesAreRead_data()
    {
        QTest::addColumn<QString>("ranges");
        const auto row = [](const char* reference, const char* ranges) { QTest::newRow(reference) << ranges; };
        // Empty text is a success with no ranges, not an error.
        row("", "");
        row(" \r\n\t", "");
        row("John 3:16", "43 3:16");
        row("  John 3:16\n", "43 3:16");
        row("John 3", "43 3:0");
        row("John", "43 0:0");
        row("Gen. 1:1", "1 1:1");
        row("1 John 2:3", "62 2:3");
        row("1jn 4:7-8", "62 4:7-62 4:8");
        row("Song of Solomon 2:4", "22 2:4");
        row("Song 2:4", "22 2:4");
        row("Ps 23", "19 23:0");
        row("Cant 2:4", "22 2:4");
        row("Qoh 3:1", "21 3:1");
        row("Jgs 5", "7 5:0");
        // Some short names fit several books, and one of them is fixed: "Ez" is Ezekiel, not Ezra,
        // and "Jud" is Jude, not Judges.
        row("Ez 37", "26 37:0");
        row("Jud 3", "65 1:3");
        row("Apoc 1:8", "66 1:8");
        // Jude has one chapter, so a single number is a verse: 3 means 1:3.
        row("Jude 3", "65 1:3");
        row("Philem. 6, 8-10", "57 1:6, 57 1:8-57 1:10");
        row("Obad 15; 21", "31 1:15, 31 1:21");
        // A 1 alone, however, is the chapter. In "Jude 1-5" below it is a verse again, since there
        // is no chapter 5.
        row("Jude 1", "65 1:0");
        row("Jude 1-5", "65 1:1-65 1:5");
        row("Jude 1:3", "65 1:3");
        row("Jude 3-Rev 2:4", "65 1:3-66 2:4");
        row("John 3:16-18", "43 3:16-43 3:18");
        row("John 3:16-18, 20", "43 3:16-43 3:18, 43 3:20");
        row("John 3:16-4:2", "43 3:16-43 4:2");
        row("John 3-4", "43 3:0-43 4:0");
        // A range given backwards is turned round, across chapters and books as well.
        row("John 3:18-16, 20", "43 3:16-43 3:18, 43 3:20");
        row("John 4:2-3:16", "43 3:16-43 4:2");
        row("John 4-3", "43 3:0-43 4:0");
        row("Rom 8:1-John 3:16", "43 3:16-45 8:1");
        row("Gen 1:1-Exo 2:3", "1 1:1-2 2:3");
        // What the end lacks is taken from the start: chapter 1 and verse 1 here, and verse 16 in
        // the next row, which ends at Romans 8:16.
        row("Gen 1:1-Exo", "1 1:1-2 1:1");
        row("John 3:16-Rom 8", "43 3:16-45 8:16");
        row("John 3:16-", "43 3:16");
        // After a semicolon a number is a chapter, after a comma a verse.
        row("John 3:16; 18", "43 3:16, 43 18:0");
        // No verse has been named yet, so here the comma goes on with chapters.
        row("John 3, 4", "43 3:0, 43 4:0");
        // Empty places between separators are passed over.
        row("John 3:16;\n ; ,Rom 8:28;", "43 3:16, 45 8:28");
        row("Rom 8:28; 9", "45 8:28, 45 9:0");
        row("Gen. 1:1-3, 2:4; 5-6", "1 1:1-1 1:3, 1 2:4, 1 5:0-1 6:0");
        row("Rom 8; 1 Cor 13:4; 3 John", "45 8:0, 46 13:4, 64 0:0");
        row("De 6:4; Joe 2:28; Ac 2:17; 1Jo 4:7", "5 6:4, 29 2:28, 44 2:17, 62 4:7");
    }
    void referencesAreRead()
    {
        CLMReferenceParser parser(m_map, "KJV");
        std::vector<BCVRange> ranges;
        QVERIFY2(parser.Parse(QTest::currentDataTag(), ranges), parser.GetErrorText().c_str());
        QTEST(text(ranges), "ranges");
        // The text compared above lacks the translation, which has to be set on both ends.
        for (const BCVRange& range : ranges) {
            QCOMPARE(range.start.translation, "KJV");
            QCOMPARE(range.end.translation, "KJV");
        }
    }

    void whatIsNoReferenceIsToldApart_data()
    {
        QTest::addColumn<QString>("error");
        QTest::addColumn<int>("position");
        QTest::addColumn<QString>("ranges");
        const auto row = [](const char* reference, const char* error, int position, const char* ranges) {
            QTest::newRow(reference) << error << position << ranges;
        };
        row("3:16", "Book name is expected.", 0, "");
        row("Jhn 3:16", "Book name is not valid.", 0, "");
        row("John and Mark", "Book name is not valid.", 0, "");
        // What was read before the error is kept, though the result as a whole is a failure.
        row("Rom 8:28; Jhn 3", "Book name is not valid.", 0, "45 8:28");
        row("John :5", "Chapter and verse are expected.", 0, "");
        row("John , Mark", "Chapter and verse are expected.", 0, "");
        // 2 to the power of 32, one more than fits; it must not wrap around to 0.
        row("John 4294967296", "Chapter and verse are expected.", 0, "");
        row("John 3:", "Verse is expected.", 0, "");
        // No message, but a position: the text was read up to there and a rest remains. It is
        // counted without the blanks in front, so 9 is the length of "John 3:16".
        row("  John 3:16 - 18", "", 9, "43 3:16");
        row("John 3:16 Rom 8", "", 9, "43 3:16");
        // The strict reader wants a blank after the name. It stops after "gen", which gives the
        // whole book.
        row("gen1.1", "", 3, "1 0:0");
        row("Génesis 1", "Book name is not valid.", 0, "");
    }
    void whatIsNoReferenceIsToldApart()
    {
        CLMReferenceParser parser(m_map, "KJV");
        std::vector<BCVRange> ranges;
        QVERIFY(!parser.Parse(QTest::currentDataTag(), ranges));
        QTEST(QString::fromStdString(parser.GetErrorText()), "error");
        QTEST(int(parser.GetErrorPosition()), "position");
        QTEST(text(ranges), "ranges");

        // The same parser is used again, so an error must not outlast the call that caused it.
        QVERIFY(parser.Parse("John 3:16", ranges));
        QVERIFY(parser.GetErrorText().empty());
    }

    void typedReferencesAreUnderstood_data()
    {
        QTest::addColumn<QString>("ranges");
        const auto row = [](const char* typed, const char* ranges) { QTest::newRow(typed) << ranges; };
        row("John 3:16 - 18", "43 3:16-43 3:18");
        // A real dash, as word processors put it in place of a hyphen.
        row("john 3.16\u201318", "43 3:16-43 3:18");
        row("Gen.1:1 \u2014 Exo 2 : 3", "1 1:1-2 2:3");
        row("1Jn4:7; Ps23", "62 4:7, 19 23:0");
        // A blank may stand for the colon, but see "John 3 16 Rom 8" below, where two passages
        // without a separator are refused.
        row("1 John 3 16, 18", "62 3:16, 62 3:18");
        row("Song\u00A0of Solomon 2.4", "22 2:4");
        // Roman numerals and ordinals count like the digit before a name. The 4 after 3 John is a
        // verse, as that book has one chapter.
        row("I Cor 13; ii tim 3:16; 3rd John 4", "46 13:0, 55 3:16, 64 1:4");
        row("1co13:4-8a", "46 13:4-46 13:8");
        row("Matt 5:3 and Luke 6:20", "40 5:3, 42 6:20");
        row("John 3:16 & 18", "43 3:16, 43 3:18");
        // "ff" runs to the end of the chapter, which has 36 verses; a single "f" in the next row
        // adds one verse.
        row("John 3:16ff", "43 3:16-43 3:36");
        row("Gal 5:22f; John 3:16-17f", "48 5:22-48 5:23, 43 3:16-43 3:18");
        row("JOHN 3:16FF; ROM 8:28B", "43 3:16-43 3:36, 45 8:28");
        // The end may leave out the digits it shares with the start: 25-6 is 25 to 26, 165-68 is
        // 165 to 168, and Psalm 120-34 ends at 134.
        row("John 11:25-6; Ps 119:165-68; Ps 120-34", "43 11:25-43 11:26, 19 119:165-19 119:168, 19 120:0-19 134:0");
        // An end with as many digits as the start is not completed but turned round.
        row("John 3:18-16; Gen 12:20-2:3; Rom 16-1 Cor 2", "43 3:16-43 3:18, 1 2:3-1 12:20, 45 16:0-46 2:0");
        row("Is 53", "23 53:0");
        row("psalm 23 v 1; John chapter 3, verse 16-18; Jude verse 3; 1 Ch 3",
            "19 23:1, 43 3:16-43 3:18, 65 1:3, 13 3:0");
        row("Jn 3v16; Ps 23 vv. 1-3; St. John 3:16; Sg 1", "43 3:16, 19 23:1-19 23:3, 43 3:16, 22 1:0");
        row("Tobías 4:1; eclesiastico 24:1; 1 Macabeos 2:1", "69 4:1, 73 24:1, 79 2:1");
        // The chapter decides: Jude has no twelfth, so the first is Judges, while 7 alone is a
        // verse of Jude.
        row("Jud 12:13; Jud 7", "7 12:13, 65 1:7");
        // The Greek Esther is a book of its own with the number 95, not 17.
        row("Esther (Greek with Additions) 4:1-5:2; Esther (Greek) 10", "95 4:1-95 5:2, 95 10:0");
        // Followed by chapter and verse, Psalm 151 is a book of its own, 86; with only a verse it
        // stays within the Psalms.
        row("Psalm 151 1:2; Psalm 151:3", "86 1:2, 19 151:3");
        row("Ps. 23.; Rom. 8:1.", "19 23:0, 45 8:1");
        // The translation at the end may be named if it is the one that is read anyway. An unknown
        // one, in the next row, refuses the whole text.
        row("John 3:16-17 (KJV); Ps 23 kjv", "43 3:16-43 3:17, 19 23:0");
        row("John 3:16 (RV)", "nothing");
        row("Revelations 3; Philip 4, 1 corin 13:4", "66 3:0, 50 4:0, 46 13:4");
        row("ηεβ 4 16; Ξοην 5", "58 4:16, 43 5:0"); // the Greek keyboard is still on
        row("ηεβ 416", "58 4:16");                  // on which the colon's key is for accents
        // Without a colon, the digits are split where the book allows it: John has 21 chapters, so
        // 1125 can only be 11:25.
        row("ξοην 1125-27", "43 11:25-43 11:27");
        // Already a chapter as it stands, so it is not split into 1:1.
        row("ξοην 11", "43 11:0");
        row("ρομ 116", "45 116:0"); // 1:16 or 11:6
        // From here on, text that is unclear is refused altogether rather than read in part.
        row("John 3 16 Rom 8", "nothing");
        row("3.16", "nothing");
        row("John .16", "nothing");
        // Could be John, Joel, Job or others.
        row("Jo 3", "nothing");
        row("Jonathan 3", "nothing");
        row("Philip", "nothing");
    }
    void typedReferencesAreUnderstood()
    {
        const auto ranges = lm::readTypedReferences(QTest::currentDataTag(), m_map, "KJV");
        // No result and an empty list differ: only the first is written as "nothing".
        QTEST(ranges ? text(*ranges) : "nothing", "ranges");
    }

    /// The same in every country, unless it says otherwise where numbers have no comma. Who goes to a place goes to the
    /// first one.
    void referencesAreReadAsCountriesWriteThem_data()
    {
        QTest::addColumn<QString>("passages");
        QTest::addColumn<QString>("withoutCommas");
        const auto row = [](const char* typed, const char* passages, const char* withoutCommas = nullptr) {
            // Without a third text the row expects the same everywhere.
            QTest::newRow(typed) << passages << (withoutCommas ? withoutCommas : passages);
        };
        row("Joh 3,16", "43 3:16");
        row("Joh. 3,16f.", "43 3:16-43 3:17");
        row("Joh 3,16 f.; 3,35 ff", "43 3:16-43 3:17, 43 3:35-43 3:36");
        row("Joh3,16b", "43 3:16");
        row("Mt 5,3ss", "40 5:3-40 5:48");
        // "y" is the Spanish "and", and "ss" stands for the verses that follow, like "ff".
        row("Mt 5,3 y ss. y 7,1", "40 5:3-40 5:48, 40 7:1");
        row("Mt 5:3 s; Rom 8,28 et 30", "40 5:3-40 5:4, 45 8:28, 45 8:30");
        // After the "f" a dot adds a verse of the same chapter; the semicolon then starts a new
        // one.
        row("Joh 3,16f.18; 4,5", "43 3:16-43 3:17, 43 3:18, 43 4:5");
        // Each comma may divide chapter and verse or two passages, and only the numbers around it
        // tell which.
        row("Joh 3,16, 4,2, 1 joh 4,7\u20138, rom 5,8", "43 3:16, 43 4:2, 62 4:7-62 4:8, 45 5:8");
        row("Joh 3,35-4,2; Gen 1,30 \u2013 2,4a.7", "43 3:35-43 4:2, 1 1:30-1 2:4, 1 2:7");
        row("Gen 1,1\u20132,3; 2,4", "1 1:1-1 2:3, 1 2:4");
        row("Gen 1,1 - Ex 2,3", "1 1:1-2 2:3");
        row("Lev 5.3-5,19", "3 5:3-3 5:5, 3 5:19"); // as French readers write
        // With a decimal comma, "2,4" is a verse and the range starts at 1:1. Elsewhere the same
        // text lists chapters 1 to 2 and 4.
        row("Gen 1-2,4", "1 1:1-1 2:4", "1 1:0-1 2:0, 1 4:0");
        row("Mt 5 \u2013 7,29; 9-10,4a", "40 5:1-40 7:29, 40 9:1-40 10:4",
            "40 5:0-40 7:0, 40 29:0, 40 9:0-40 10:0, 40 4:0");
        row("Ps 23-25,27; Jude 3-5,7", "19 23:0-19 25:0, 19 27:0, 65 1:3-65 1:5, 65 1:7"); // there is no such verse
        row("John 3:16-18.20", "43 3:16-43 3:18, 43 3:20");
        row("John 3:16.18; 3:35-4.2", "43 3:16, 43 3:18, 43 3:35-43 4:2");
        row("John 3:16, 18,20", "43 3:16, 43 3:18, 43 3:20");
        row("John 3.16 to 18; Rom 8,28 bis 30", "43 3:16-43 3:18, 45 8:28-45 8:30");
        row("Joh Kap. 3 Vers 16; John ch. 3 v. 16", "43 3:16, 43 3:16");
        row("Joh 3,16 KJV", "43 3:16");
        row("Joh 3,16,", "43 3:16");
        row("Joh 3,16f. (KJV)", "43 3:16-43 3:17");
        // Where commas are for lists, this is too uncertain to be read at all.
        row("1. Joh 1,9; 2,1", "62 1:9, 62 2:1", "nothing"); // may be the first of a list
        row("2. Rom 8", "nothing");
        row("1 S 3:4; 2 S 4:1", "9 3:4, 10 4:1");
        // There are chapters with these numbers, too.
        row("Joh 3, 16", "43 3:16", "43 3:0, 43 16:0");
        // Only verses are followed by "f", so the comma is clear in every country; "Joh 3, 16"
        // alone is not.
        row("Joh 3, 16f", "43 3:16-43 3:17");
        row("Ps 23, 1-6", "19 23:1-19 23:6");
        // Psalm 23 has 6 verses, so 24 can only be the next psalm.
        row("Ps 23,24; Joh 3,16", "19 23:0, 19 24:0, 43 3:16");
        row("Gen 1,2", "1 1:2", "nothing");
        // Verses 6 and 7 of chapter 5, or three chapters: without a decimal comma nothing settles
        // it.
        row("Matt 5,6,7", "40 5:6, 40 5:7", "nothing");
        row("John 3,99", "43 3:99"); // and not two chapters
        row("Rev 22,22", "66 22:22");
        // Could be a slip for 3:16 or mean chapter 16 as well, so it is refused. In the next row
        // no chapter 36 exists, but verse 3:36 does.
        row("John 3;16", "nothing");
        row("John 3;36", "43 3:36"); // Shift missed
        row("Ps 23;24", "19 23:0, 19 24:0");
        row("Joh 3 und 4", "43 3:0, 43 4:0");
        row("Rom 8:1; 9", "45 8:1, 45 9:0");
    }
    void referencesAreReadAsCountriesWriteThem()
    {
        // A failing QCOMPARE returns from the test at once, so only a guard is sure to put the
        // reader's locale back.
        const auto back = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
        QFETCH(QString, passages);
        QFETCH(QString, withoutCommas);
        for (const char* const locale : {"de_DE", "es_ES", "fr_FR", "en_US"}) {
            QLocale::setDefault(QLocale(locale));
            const auto ranges = lm::readTypedReferences(QTest::currentDataTag(), m_map, "KJV");
            // The sign for decimals decides which column holds, not the language.
            QCOMPARE(ranges ? text(*ranges) : "nothing", QLocale().decimalPoint() == "," ? passages : withoutCommas);
            const BCVRange place = lm::readTypedPlace(QTest::currentDataTag(), m_map, "KJV");
            // The single place has to agree with the first passage, as long as that one names a
            // verse and exists in the KJV. John 3:99 is left out by this, and so are whole
            // chapters, for which the two may differ.
            if (ranges && ranges->front().start.v != 0 && !m_map.ClipRange("KJV", ranges->front()).IsEmpty())
                QCOMPARE(text({place}), text({ranges->front()}));
        }
    }

    void eachPassageIsCountedAsItsReaderMeansIt_data()
    {
        QTest::addColumn<QString>("translation");
        QTest::addColumn<QString>("passages");
        const auto row = [](const char* typed, const char* translation, const char* passages) {
            QTest::newRow(typed) << translation << passages;
        };
        row("Jonah 2:1", "RV1909", "RV1909 32 2:1");
        // A translation in brackets wins over the one that was asked for.
        row("Jonah 2:1 (KJV)", "RV1909", "KJV 32 2:1");
        row("Jonah 2:1; Joel 2:1 (RV1909)", "RV1909", "RV1909 32 2:1, RV1909 29 2:1");
        // It is not clear whether the brackets belong to both passages, so neither is read. When
        // they name the translation in use, as above, it makes no difference.
        row("Jonah 2:1; Joel 2:1 (KJV)", "RV1909", "");
        // Passages the reader's translation lacks are counted as in ZID; the others keep the
        // translation.
        row("Sirach 24:1; Jonah 2:1", "RV1909", "ZID 73 24:1, RV1909 32 2:1");
        row("3 John 15; Esther 10:4", "KJV", "ZID 64 1:15, ZID 17 10:4");
        row("Rom 16:25", "WEB", "ZID 45 16:25");
        // This verse exists nowhere, so the translation stays.
        row("John 3:99", "KJV", "KJV 43 3:99");
    }
    void eachPassageIsCountedAsItsReaderMeansIt()
    {
        QFETCH(QString, translation);
        QStringList passages;
        const auto ranges = lm::readTypedReferences(QTest::currentDataTag(), m_map, translation.toStdString());
        // The loop keeps the temporary list from value_or alive; for refused text it is empty,
        // which gives an empty column.
        for (const BCVRange& range : ranges.value_or(std::vector<BCVRange>()))
            passages += QString::fromStdString(range.start.translation) + ' ' + text({range});
        QTEST(passages.join(", "), "passages");
    }

    void booksAreCalledAsInTheReadersBibles_data()
    {
        QTest::addColumn<QString>("passages");
        const auto row = [](const char* typed, const char* passages) { QTest::newRow(typed) << QString(passages); };
        row("Jonás 2:1", "32 2:1");
        row("jonas 2.1; 1Juan 4:8, 9", "32 2:1, 62 4:8, 62 4:9");
        row("Josué1:9", "6 1:9");
        // A name from the reader's Bible and an English one can stand in the same text.
        row("Juan 3:16; San Mateo 5:3; Matt 6", "43 3:16, 40 5:3, 40 6:0");
        row("Cantares 2:1; Hch 8:37; 1 Ts 4:16", "22 2:1, 44 8:37, 52 4:16");
        row("San Juan 3:16; san lucas 6:20", "43 3:16, 42 6:20");
        row("S. Juan 3:16; S. Lucas 6:20", "43 3:16, 42 6:20");
        // Spanish ordinals count like plain digits, with either sign and with or without the dot.
        row("1ª Juan 2:1; 1a Juan 4:8; 1.º Samuel 3:4; 2º samuel 7", "62 2:1, 62 4:8, 9 3:4, 10 7:0");
        row("Juan capítulo 3 versículo 16; Hechos 2, versiculos 1-4", "43 3:16, 44 2:1-44 2:4");
        row("Éx 3:1; Lc 2:1; Gá 5:22; Ef 2:8", "2 3:1, 42 2:1, 48 5:22, 49 2:8");
        // Matthew has no first book, so the number is not ignored but refuses the text.
        row("1 Mateo 5:3", "nothing");
        row("cantar Juan 3:16", "nothing");
        row("Ef 2:8; ap 1:5", "49 2:8, 66 1:5");
        row("las 3:15", "nothing");
        // A time of day and not a passage, though it has the shape of one.
        row("a las 3:15", "nothing");
        row("Jo 3", "nothing");
        // Without its number this could be either letter of Peter.
        row("Pedro 3", "nothing");
        // Second John has one chapter, so 5 is its verse.
        row("1. Johannes 4:8; 2.Johannes 5; Johannes 3:16", "62 4:8, 63 1:5, 43 3:16");
        row("4. Mose 6:24; 4 mose 6:24; 1 Kor 13; 1. Kor 13", "4 6:24, 4 6:24, 46 13:0, 46 13:0");
        // A full name from one of the Bibles is enough without a chapter; a shortened one like
        // "Kor" is not.
        row("Johannes; Juan-Hechos; 1. Korinther; 1 Korinther", "43 0:0, 43 0:0-44 0:0, 46 0:0, 46 0:0");
        row("Esr 7:10", "15 7:10");                // and not shortened from "Esther"
        row("Phil 5; Phil 5:3", "50 5:0, 50 5:3"); // Philemon has no fifth chapter either
        row("Kor", "nothing");
        row("1. John 3:16", "nothing"); // may be the first of a list
    }
    void booksAreCalledAsInTheReadersBibles()
    {
        for (const bool isDefault : {true, false}) {
            // Made anew within the loop, so that the library before it is already gone. All four
            // pairings of library and translation have to give the same result.
            const TwoBibles library(isDefault);
            for (const char* translation : {"RV1909", "KJV"}) {
                const auto ranges = lm::readTypedReferences(QTest::currentDataTag(), m_map, translation);
                QTEST(ranges ? text(*ranges) : "nothing", "passages");
            }
        }
    }

    void aNameAloneIsABookWherePassagesAreAskedFor_data()
    {
        QTest::addColumn<QString>("passages");
        const auto row = [](const char* typed, const char* passages) { QTest::newRow(typed) << passages; };
        // The same text would be doubtful in readTypedReferences, where a word alone might be
        // meant for a search; here it gives the whole book, and "light" still gives nothing.
        row("Röm", "45 0:0");
        row("Röm-Phlm", "45 0:0-57 0:0");
        row("1 Kor; Gal 5", "46 0:0, 48 5:0");
        row("light", "nothing");
    }
    void aNameAloneIsABookWherePassagesAreAskedFor()
    {
        const auto ranges = lm::readTypedRange(QTest::currentDataTag(), m_map, "KJV");
        QTEST(ranges ? text(*ranges) : "nothing", "passages");
    }

    void aReaderMayHaveBiblesOfAnotherLanguage_data()
    {
        QTest::addColumn<QString>("place");
        const auto row = [](const char* typed, const char* place) { QTest::newRow(typed) << place; };
        // The German books of Moses are numbered, so the first is Genesis, and the third below is
        // Leviticus.
        row("1. Mose 1,1", "1 1:1");
        // Only the first passage is returned; verse 13 after the dot is dropped.
        row("1. Kor 13,4-7.13", "46 13:4-46 13:7");
        row("Röm 8,28", "45 8:28");
        row("Roemer 8,28", "45 8:28");
        row("Esaie 53.5", "23 53:5");
        row("Ri 5,3", "7 5:3");
        row("Esr 4,2", "15 4:2");
        row("Apg 2,38", "44 2:38");
        row("Offb 21", "66 21:0");
        row("Weish 3,1", "72 3:1");
        row("Jesus Sirach 40,3", "73 40:3");
        // Only together with "Sirach" is this the name of a book.
        row("Jesus 12", "");
        row("1. Makkabäer 1,1", "79 1:1");
        row("3 Makk 2:1", "84 2:1");
        row("4 Makk 5,2", "85 5:2");
        row("3 Mo 2,1", "3 2:1");
        // With the number it is a book of its own, 81; without it, in the next row, it is Ezra.
        row("3 Esra 2:1", "81 2:1");
        row("Esra 2,1", "15 2:1");
        row("Gebet Manasses 1:5", "82 1:5");
        row("Tobie 3:2", "69 3:2");
        row("Hld 2,1", "22 2:1");
        row("Hoheslied 2,1", "22 2:1");
        row("Spr 3, 5-6", "20 3:5-20 3:6");
        row("Génesis 1:1", "1 1:1");
        row("Hch 2:38", "44 2:38");
        row("San Juan 3:16", "43 3:16");
        row("1 Jean 4.8", "62 4:8");
        row("Hé 11", "58 11:0");
        row("Ésaïe 53", "23 53:0");
        // Esther has no chapter 53, so the short name is taken for Isaiah.
        row("Es 53.5", "23 53:5");
        row("5. Mose 6,4", "5 6:4");
        // A short name that is also an everyday word is not taken for Numbers.
        row("No 5", "");
    }
    void aReaderMayHaveBiblesOfAnotherLanguage()
    {
        const BCVRange place = lm::readTypedPlace(QTest::currentDataTag(), m_map, "KJV");
        QTEST(place.IsEmpty() ? "" : text({place}), "place");
    }

    void aShortNameMeansTheBookThatHasTheChapter_data()
    {
        QTest::addColumn<QString>("passages");
        QTest::newRow("És 53.5; Es 53.5") << "23 53:5, 23 53:5";
        // Where both books have the chapter, the accent decides: with it Isaiah, without it
        // Esther.
        QTest::newRow("És 5.3; Es 5.3") << "23 5:3, 17 5:3";
        // "Ph" is Philippians and needs the "m" to be Philemon, whose 6 is then a verse.
        QTest::newRow("Ct 1.2; Ph 4.4; Phm 6") << "22 1:2, 50 4:4, 57 1:6";
        QTest::newRow("Ha 2.4; Ag 2.4") << "35 2:4, 37 2:4";
        QTest::newRow("Es 70") << "17 70:0"; // is told how many there are
    }
    void aShortNameMeansTheBookThatHasTheChapter()
    {
        const TwoBibles library(false);
        const auto ranges = lm::readTypedReferences(QTest::currentDataTag(), m_map, "Crampon");
        QTEST(ranges ? text(*ranges) : "nothing", "passages");
    }

    void aBibleOfAnotherLanguageCallsItsBooksItself()
    {
        const TwoBibles library(false);
        const BCVRange love{BCV(46, 13, 4, "LUT"), BCV(46, 13, 7, "LUT")};
        QCOMPARE(FormatBCVRange(m_map, love), "1. Korinther 13:4-7");
        // Short names are asked for, but this Bible has only its own name to show.
        QCOMPARE(FormatBCVEx(m_map, love.start, true), "1. Korinther 13:4");
        QCOMPARE(FormatBCV(m_map, BCV(46, 13, 4, "KJV")), "1 Corinthians 13:4");
        QCOMPARE(FormatBCV(m_map, BCV(1, 1, 1, "LUT")), "Genesis 1:1"); // which it lacks
        // Both lists start with a title for book 1, so taking any entry for a name would show
        // "Chapter One 1:1".
        for (const char* titles : {"Outline", "Sermons"})               // are no names
            QCOMPARE(FormatBCV(m_map, BCV(1, 1, 1, titles)), "Genesis 1:1");
        QCOMPARE(FormatBCV(m_map, BCV(32, 2, 1, "RV1909")), "Jonás 2:1"); // which the map knows
        const BCV job(18, 3, 1, "ARA");
        QCOMPARE(FormatBCV(m_map, job), "Jó 3:1");
        // The short name with its accent must come back as Job and not as Joel, John or Jonah,
        // which this Bible has, too.
        QCOMPARE(lm::readTypedReferences("Jó 3:1", m_map, "ARA"), std::vector{BCVRange(job, job)});
    }

    /// Old Catholic Bibles call the books of Samuel so.
    void whatABiblePrintsAsANameIsMeantThere()
    {
        const TwoBibles library(false);
        const auto read = [this](const char* typed, const char* translation) {
            const auto ranges = lm::readTypedReferences(typed, m_map, translation);
            return ranges ? text(*ranges) : "nothing";
        };
        // Short and Roman spellings follow the Bible's count as well: each "1 Kings" is 9, the
        // first book of Samuel.
        QCOMPARE(read("1 Kings 28:3; 1 Kgs 17:4; I Kings 3", "Rheims"), "9 28:3, 9 17:4, 9 3:0");
        // The usual name of Samuel still works beside it, and so do names this Bible does not
        // list.
        QCOMPARE(read("3 Kings 18:21; 1 Samuel 17:4; Osee 14:2; Jn 3:16", "Rheims"),
                 "11 18:21, 9 17:4, 28 14:2, 43 3:16");
        // The library is still current, but for the KJV the count is the usual one: 1 Kings is 11.
        QCOMPARE(read("1 Kings 18:21; 1 Kings 17:4", "KJV"), "11 18:21, 11 17:4");
        for (const std::uint32_t book : {9, 10, 11, 43}) { // what is shown leads back
            const BCV verse(book, 3, 16, "Rheims");
            // Shown and read with the same translation, so the shifted count has to cancel out.
            QCOMPARE(read(FormatBCV(m_map, verse).c_str(), "Rheims"), text({{verse, verse}}));
        }
        QCOMPARE(FormatBCV(m_map, BCV(11, 18, 21, "Rheims")), "3 Kings 18:21");
    }

    void oneTypedPlaceMayHaveAComma_data()
    {
        QTest::addColumn<QString>("place");
        const auto row = [](const char* typed, const char* place) { QTest::newRow(typed) << place; };
        row("acts 2,38", "44 2:38");
        row("1 Joh 4, 7-8", "62 4:7-62 4:8");
        // As one place is wanted, the number with a dot cannot be an entry of a list, which is why
        // a similar text is refused above.
        row("1. Joh 4,7", "62 4:7");
        row("Joh 3,35-4,2", "43 3:35-43 4:2");
        row("Jude 3,4", "65 1:3");
        // John has neither a verse 3:40 nor a chapter 40.
        row("John 3,40", "");
        // Psalm 23 ends at verse 6 and Psalm 4 at verse 8, so neither number is a verse. Of these
        // three rows only "23, 24", with the very next psalm, is read as a list and gives its
        // first chapter.
        row("Ps 23, 7", "");
        row("Ps 4,9", "");
        row("Ps 23, 24", "19 23:0");
        row("Rom 8, 1.2", "45 8:1");
        row("ps 23", "19 23:0");
        row("John 3;16", "43 3:16"); // Shift missed
        // No such verse and no such chapter, so the slip cannot be mended.
        row("John 3;40", "");
        row("Ps 23;24", "19 23:0");
        // With a blank after it the semicolon is meant as one, though verse 8:12 exists.
        row("Rom 8; 12", "45 8:0");
        row("John 3,,16", "43 3:16");
        row("John, 3:16", "43 3:16");
        // Stray signs between name and numbers are passed over.
        row("1. John-4:8", "62 4:8");
        // The second book is left out; the place is the first one, as a whole.
        row("Genesis, 1 Samuel", "1 0:0");
        row("John 3:16a-18", "43 3:16-43 3:18");
        row("John 99:99", "");
        row("love", "");
    }
    void oneTypedPlaceMayHaveAComma()
    {
        const BCVRange place = lm::readTypedPlace(QTest::currentDataTag(), m_map, "KJV");
        QTEST(place.IsEmpty() ? "" : text({place}), "place");
    }

    void referencesAreShown_data()
    {
        QTest::addColumn<QString>("fullNames");
        QTest::addColumn<QString>("shortNames");
        const auto row = [](const char* reference, const char* fullNames, const char* shortNames) {
            QTest::newRow(reference) << fullNames << shortNames;
        };
        row("Jn 3:16", "John 3:16", "Jn 3:16");
        // The full form fills in verse 1 for a missing verse, while the short form leaves it out.
        row("John 3", "John 3:1", "Jn 3");
        row("John", "John 1:1", "Jn");
        row("John 3:16-18", "John 3:16-18", "Jn 3:16-18");
        row("John 3:16-4:2", "John 3:16-4:2", "Jn 3:16-4:2");
        row("John 3-4", "John 3:1-4:1", "Jn 3-4");
        // Since the end has a verse, the start needs one even in the short form, and the chapter
        // they share is written once.
        row("John 3-3:5", "John 3:1-5", "Jn 3:1-5");
        row("Gen 1:1-Exo 2:3", "Genesis 1:1-Exodus 2:3", "Gen 1:1-Ex 2:3");
        row("Est 4:14", "Esther 4:14", "Est 4:14");
    }
    void referencesAreShown()
    {
        std::vector<BCVRange> ranges;
        QVERIFY(CLMReferenceParser(m_map, "KJV").Parse(QTest::currentDataTag(), ranges));
        QTEST(QString::fromStdString(FormatBCVRange(m_map, ranges[0])), "fullNames");
        QTEST(QString::fromStdString(FormatBCVRangeEx(m_map, ranges[0], true)), "shortNames");
    }

    void oneVerseIsShown()
    {
        QCOMPARE(FormatBCV(m_map, BCV(62, 4, 0, "KJV")), "1 John 4:1");
        QCOMPARE(FormatBCVEx(m_map, BCV(62, 4, 0, "KJV"), true), "1 Jn 4");
        // Esther keeps its full name here, though FormatBCVRangeEx above gives "Est".
        QCOMPARE(FormatBCVEx(m_map, BCV(17, 4, 14, "KJV"), true), "Esther 4:14");
        // An empty end counts as no end, so the start is shown alone.
        QCOMPARE(FormatBCVRange(m_map, {BCV(62, 4, 7, "KJV"), {}}), "1 John 4:7");
        QCOMPARE(FormatReadingRange(m_map, BCV(62, 4, 7, "KJV")), "1 John");
        QCOMPARE(FormatBCV(m_map, {}), "");
        QCOMPARE(FormatBCV(m_map, BCV(69, 1, 1, "KJV")), "Tobit 1:1"); // which other Bibles have
        // Without a translation there are no names to look up, so nothing is shown.
        QCOMPARE(FormatBCV(m_map, BCV(62, 4, 7)), "");
    }

    void whatIsShownReadsBackTheSame()
    {
        for (const char* translation : {"KJV", "WEB", "RV1909", "ZID"}) {
            CLMReferenceParser parser(m_map, translation);
            // Start of the last shape below, which reaches from one book into the next.
            BCV previous(1, 1, 1, translation);
            for (const CLMBookMap::Book& book : m_map.GetBookList(translation)) {
                // Chapter 2, verse 3 is used for books with one chapter, too. Showing and strict
                // reading do not ask whether a verse exists.
                const BCV verse(book.number, 2, 3, translation);
                // One verse, a range within a chapter, one across chapters and one across books,
                // as each is written differently. The starts must come first: the parser turns
                // ranges round, and a reversed one would not come back the same.
                const BCVRange shapes[] = {{verse, verse},
                                           {verse, BCV(book.number, 2, 5, translation)},
                                           {verse, BCV(book.number, 4, 1, translation)},
                                           {previous, verse}};
                for (const BCVRange& range : shapes) {
                    for (const bool shortNames : {false, true}) {
                        const std::string shown = FormatBCVRangeEx(m_map, range, shortNames);
                        std::vector<BCVRange> read;
                        QVERIFY2(parser.Parse(shown, read), shown.c_str());
                        QCOMPARE(read, std::vector<BCVRange>{range});
                    }
                }
                previous = verse;
            }
        }
    }

    void passagesAreReadInWhateverWayTheyAreWritten()
    {
        // A fixed seed, so a failure can be repeated with the same passages. Taking the remainder
        // instead of a distribution keeps the choice the same with every standard library.
        std::mt19937 random(7);
        const auto oneOf = [&random](const auto& all) { return all[random() % std::size(all)]; };
        for (const std::string translation : {"KJV", "WEB", "RV1909", "GNT"}) {
            const std::vector<CLMBookMap::Book> books = m_map.GetBookList(translation);
            for (int i = 0; i < 500; ++i) {
                const BCV book(oneOf(books).number, 0, 0, translation);
                // Chapter 0 and verse 0 at both ends ask for the whole book. The list must not be
                // empty, as its size is the divisor in the next step.
                const std::vector<BCV> verses = m_map.GetVerses(translation, {book, book});
                const std::size_t first = random() % verses.size();
                // Up to 39 verses further, but not past the last of the book; the range may cross
                // chapters or hold a single verse.
                BCVRange passage{verses[first], verses[std::min(first + random() % 40, verses.size() - 1)]};
                passage.start.translation = passage.end.translation = translation;
                // Chapter and verse are written at both ends, even when equal, so nothing has to
                // be guessed from what is left out.
                const auto write = [](const BCV& verse, const QString& colon) {
                    return QString::number(verse.c) + colon + QString::number(verse.v);
                };
                const QString colon = oneOf(std::array{":", ".", " : "});
                // Any name the map knows for the book, with a blank, a dot or nothing before the
                // number.
                QString text = QString::fromStdString(oneOf(m_map.GetBookNames(translation, book.b))) +
                               oneOf(std::array{" ", ". ", ""}) + write(passage.start, colon) +
                               oneOf(std::array{"-", " - ", "\u2013"}) + write(passage.end, colon);
                text = oneOf(std::array{text, text.toLower(), text.toUpper()});
                const auto read = lm::readTypedReferences(text, m_map, translation);
                // The typed text goes into the message, as the row has no name that would tell it.
                QVERIFY2(read && *read == std::vector{passage}, qPrintable(text));
            }
        }
    }

private:
    CLMBookMap m_map;
};

QTEST_GUILESS_MAIN(ReferenceGrammarTest)
#include "ReferenceGrammarTest.moc"
