/*
 * Checks that internal addresses can be written and read back without loss. Each row holds an
 * address from a Make function, the exact text expected, and a check on the location that
 * CreateLocationFromUrl builds from it. The same rows run again under German numbers and a Turkish
 * locale, since neither may change an address. Further tests cover addresses in other spellings,
 * addresses that must give no location, and the decoding of damaged escapes. The locale is global
 * state, which cleanup resets after each row.
 */
#include "locations/InternalUrl.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/MediaLocation.h"

#include <QLocale>
#include <QTest>

#include <locale>

using lm::BookId;
using Check = std::function<bool(const CLMLocation&)>;
// Lets a test column hold a function, as columns are stored in QVariant. The macro has to stand
// outside any namespace.
Q_DECLARE_METATYPE(Check)

namespace
{

/// Holds when the location is exactly of that class and carries the right values.
template <class Location, class Carries>
Check is(Carries carries)
{
    // The types are compared first: a derived class fails the check, and the cast to a reference,
    // which would throw on a wrong type, is not reached. The inner check is captured by value
    // because it is called long after the row was made.
    return [carries](const CLMLocation& location) {
        return typeid(location) == typeid(Location) && carries(dynamic_cast<const Location&>(location));
    };
}

/// A place in book 7, given by a reference.
template <class Carries>
Check refers(CLMBookReference::Kind kind, Carries carries)
{
    return is<CLMBookLocation>([=](const CLMBookLocation& location) {
        // A place given by reference has section -1, as no section has been looked up yet.
        const auto reference = location.GetReference();
        return location.GetBookId() == 7 && location.GetSection() == -1 && reference->GetKind() == kind &&
               carries(*reference);
    });
}

/// Writes numbers as in "3.000,5".
struct GermanNumbers : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    // The character has the value 3, not the digit '3': groups of three digits, so 1234567 would
    // become "1.234.567".
    std::string do_grouping() const override { return "\3"; }
};

const BCV john(43, 3, 16, "KJV");
const BCV romans(45, 8, 1, "KJV");

} // namespace

class InternalUrlTest : public QObject
{
    Q_OBJECT

private slots:
    void cleanup()
    {
        // Also runs when a check has failed and left the test early, so a foreign locale cannot
        // reach the next test.
        std::locale::global(std::locale::classic());
        QLocale::setDefault(QLocale::c());
    }

    void everyKindTravelsAsText_data()
    {
        using Kind = CLMBookReference::Kind;
        QTest::addColumn<std::string>("url");
        QTest::addColumn<std::string>("text");
        QTest::addColumn<Check>("check");

        const auto row = [](const char* kind, const std::string& url, const std::string& text, const Check& check) {
            QTest::newRow(kind) << url << text << check;
        };
        // A negative book and a section of seven digits: the sign must survive, and grouping under
        // the German locale would show. The blank becomes a plus.
        row("book", MakeBookUrl(BookId(-16711933), 1234567, "a b.htm", CLMSimpleContent()),
            "lm://book/simple/-16711933/1234567/a+b.htm", is<CLMBookLocation>([](const auto& place) {
                return place.GetBookId() == -16711933 && place.GetSection() == 1234567 &&
                       place.GetContent()->GetName() == "simple";
            }));
        // A segment ".." means one level up to whatever tidies addresses, so a plus is added to
        // it. The section is still read as 5.
        row("a title that would lead up", MakeBookUrl(BookId(7), 5, ".."), "lm://book/default/7/5/..+",
            is<CLMBookLocation>([](const auto& place) { return place.GetSection() == 5; }));
        // The slash in the word is escaped, as a bare one would start a new segment. The umlaut
        // goes out as its two UTF-8 bytes.
        row("glossary", MakeGlossaryUrl(BookId(7), 12, "Ziegen/Böcke"),
            "lm://glossary/default/7/12/Ziegen%2FB%C3%B6cke", is<CLMGlossaryLocation>([](const auto& entry) {
                return entry.GetBookId() == 7 && entry.GetEntry() == 12 && entry.GetWord() == "Ziegen/Böcke";
            }));
        // Start and end have three numbers each, and the translation they share is written once.
        row("bcv", MakeBcvUrl(BookId(7), {john, romans}, "x"), "lm://bcv/default/7/43/3/16/45/8/1/KJV/x",
            refers(Kind::Verses, [](const auto& to) {
                return to.GetRange() == BCVRange{john, romans};
            }));
        row("word", MakeWordUrl(BookId(7), "ἀγάπη", "x"), "lm://word/default/7/%E1%BC%80%CE%B3%CE%AC%CF%80%CE%B7/x",
            refers(Kind::Word, [](const auto& to) { return to.GetWord() == QStringLiteral("ἀγάπη"); }));
        // The small "h" is kept as written and still counts as Hebrew. The hyphen in the text is
        // escaped.
        row("strong", MakeStrongUrl(BookId(7), "h25", "a-b"), "lm://strong/default/7/h25/a%2Db",
            refers(Kind::Strong, [](const auto& to) {
                return to.GetWord() == QStringLiteral("h25") && to.GetSecondText() == QStringLiteral("a-b") &&
                       to.GetStrongLanguage() == CLMBookReference::StrongLanguage::Hebrew;
            }));
        // The last argument is empty but keeps its place, hence the slash at the end. The
        // backslash is part of the path and comes back unchanged.
        row("media", MakeMediaUrl(BookId(7), "Maps\\a b.png", "c", ""), "lm://media/default/7/Maps%5Ca+b.png/c/",
            is<CLMMediaLocation>([](const auto& file) {
                return file.GetBookId() == 7 && file.GetPath() == "Maps\\a b.png" && file.GetCaption() == "c";
            }));
        row("path", MakePathUrl(BookId(7), "one", "two"), "lm://path/default/7/one/two",
            refers(Kind::Path, [](const auto& to) {
                return to.GetSecondText() == QStringLiteral("one") && to.GetThirdText() == QStringLiteral("two");
            }));
        // The month is an English short name in every locale, and the day has two digits.
        row("date", MakeDateUrl(BookId(7), QDate(2009, 3, 5), ""), "lm://date/default/7/2009-Mar-05/",
            refers(Kind::Date, [](const auto& to) { return to.GetDate() == QDate(2009, 3, 5); }));
        // The target is an address itself and is escaped whole, its "#" included. The one bare "#"
        // therefore starts the anchor, which may keep its slash.
        row("info", MakeInfoUrl("lm://book/default/1/2/x#y", "top/1", CLMSimpleContent()),
            "lm://info/simple/lm%3A%2F%2Fbook%2Fdefault%2F1%2F2%2Fx%23y#top/1",
            is<CLMInfoLocation>([](const auto& info) {
                return info.GetTarget() == "lm://book/default/1/2/x#y" && info.GetAnchor() == "top/1";
            }));
        // Text on both sides, so this row checks the reading alone, as does the one for PDF.
        row("internal", "lm://internal/image_place.bmp", "lm://internal/image_place.bmp",
            is<CLMInternalLocation>([](const auto& part) { return part.GetResource() == "image_place.bmp"; }));
        row("pdf", "lm://pdf/default/%2Fa.pdf", "lm://pdf/default/%2Fa.pdf",
            is<CLMPDFLocation>([](const auto& file) { return file.GetURL() == "/a.pdf"; }));
        row("file", MakeFileUrl("/a b/c.htm"), "lm://file/default/%2Fa+b%2Fc.htm",
            is<CLMFileLocation>([](const auto& file) { return file.GetPath() == "/a b/c.htm"; }));
        // The largest unsigned number of 32 bits; read as signed it would fail or turn into -1.
        row("pronounce", MakePronounceUrl(4294967295), "lm://pronounce/default/4294967295",
            is<CLMPronounceLocation>([](const auto& word) { return word.GetId() == 4294967295; }));
        // No book is named in the address, which reads as -1.
        row("parallel", MakeParallelUrl(john), "lm://parallel/default/43/3/16",
            is<CLMParallelLocation>([](const auto& at) { return at.GetBCV() == john && at.GetBookId() == -1; }));
        row("parallelplus", MakeParallelPlusUrl(BookId(7), john, "light"), "lm://parallelplus/default/7/43/3/16/light",
            is<CLMParallelLocation>(
                [](const auto& at) { return at.GetBCV() == john && at.GetBookId() == 7 && at.GetWord() == "light"; }));
        // Here a missing book reads as 0, not as -1 like above. The -1 belongs to the pair.
        row("gospel", MakeGospelUrl({4, -1}), "lm://gospel/default/4/-1", is<CLMGospelLocation>([](const auto& at) {
                return at.GetPair() == CLMGospelPair{4, -1} && at.GetBookId() == 0;
            }));
        row("gospelplus", MakeGospelPlusUrl(BookId(7), {4, 2}), "lm://gospelplus/default/7/4/2",
            is<CLMGospelLocation>([](const auto& at) {
                return at.GetPair() == CLMGospelPair{4, 2} && at.GetBookId() == 7;
            }));
        // Run, book and section, then an empty last segment.
        row("search", MakeSearchUrl(lm::RunKey(3), BookId(7), 42), "lm://search/default/3/7/42/",
            is<CLMSearchLocation>(
                [](const auto& hit) { return hit.GetRun() == 3 && hit.GetBookId() == 7 && hit.GetSection() == 42; }));
        row("properties", MakePropertiesUrl(BookId(7)), "lm://properties/default/7",
            is<CLMBookPropertiesLocation>([](const auto& page) { return page.GetBookId() == 7; }));
        // The feed is escaped whole, so its slashes and question mark do not divide the address.
        row("rss", MakeRssUrl("http://a.org/?b=1", -1), "lm://rss/default/http%3A%2F%2Fa.org%2F%3Fb%3D1/-1",
            is<CLMRssLocation>(
                [](const auto& item) { return item.GetFeed() == "http://a.org/?b=1" && item.GetItem() == -1; }));
        // Two passages for the reading plans below; the translation is not part of their
        // addresses.
        const BCVRange passage{john, romans}, psalm{BCV(19, 1, 1, "KJV"), BCV(19, 1, 6, "KJV")};
        // The one passage takes six segments, the book follows, and the segment for further
        // passages stays empty.
        row("drprange", MakeDrpRangeUrl({passage}, BookId(7)), "lm://drprange/default/43/3/16/45/8/1/7/",
            is<CLMDrpRangeLocation>([=](const auto& reading) {
                return reading.GetPassages() == std::vector{passage} && reading.GetBookId() == 7;
            }));
        // The first passage is written as before; the others follow the book as numbers that each
        // end in a dot, six to a passage. A passage given twice stays twice.
        row("drprange, several", MakeDrpRangeUrl({passage, psalm, psalm}, BookId(7)),
            "lm://drprange/default/43/3/16/45/8/1/7/19.1.1.19.1.6.19.1.1.19.1.6.",
            is<CLMDrpRangeLocation>([=](const auto& reading) {
                return reading.GetPassages() == std::vector{passage, psalm, psalm};
            }));
        // Three Greek or coded texts, each in its own segment; the final sigma of the last has to
        // come back as such.
        row("morpho", MakeMorphoUrl("λόγου", "N-GSM", "λόγος"),
            "lm://morpho/default/%CE%BB%CF%8C%CE%B3%CE%BF%CF%85/N%2DGSM/%CE%BB%CF%8C%CE%B3%CE%BF%CF%82",
            is<CLMMorphoLocation>([](const auto& word) {
                return word.GetInflected() == QStringLiteral("λόγου") && word.GetCode() == QStringLiteral("N-GSM") &&
                       word.GetThirdText() == QStringLiteral("λόγος");
            }));
        // Coordinates are rounded when written: 31.77670001 becomes 31.7767 and -35.2345678
        // becomes -35.2346. They can be compared exactly, because reading that text gives the same
        // double as the literal.
        row("gmap", MakeMapUrl(31.77670001, -35.2345678, 8, true, "Jerusalem"),
            "http://lanternist/gmap/default/31.7767/-35.2346/8/1/Jerusalem", is<CLMMapLocation>([](const auto& map) {
                return map.GetLatitude() == 31.7767 && map.GetLongitude() == -35.2346 && map.GetZoom() == 8 &&
                       map.IsInteractive() && map.GetPlace() == "Jerusalem" &&
                       map.GetURL() == "http://lanternist/gmap/default/31.7767/-35.2346/8/1/Jerusalem";
            }));
        // The address has no run, which reads as 0.
        row("annotlib", MakeAnnotLibUrl(42), "lm://annotlib/default/42",
            is<CLMAnnotLibLocation>([](const auto& note) { return note.GetNoteId() == 42 && note.GetRun() == 0; }));
        // Four digits are the fewest that a thousands separator would split.
        row("memory", MakeMemoryUrl(5000), "lm://memory/default/5000",
            is<CLMMemLocation>([](const auto& page) { return page.GetPage() == 5000; }));
        row("quickdefine", MakeQuickDefineUrl("I+I=İ"), "lm://quickdefine/default/I%2BI%3D%C4%B0",
            is<CLMQuickDefineLocation>([](const auto& word) { return word.GetWord() == "I+I=İ"; }));
        row("quickdefine with a number", MakeQuickDefineUrl("love", "G25"), "lm://quickdefine/default/love/G25",
            is<CLMQuickDefineLocation>([](const auto& word) { return word.GetStrongsNumber() == "G25"; }));
    }

    void everyKindTravelsAsText()
    {
        QFETCH(std::string, url);
        QFETCH(std::string, text);
        QFETCH(Check, check);
        // The text is compared first, so a failure tells whether writing or reading went wrong.
        QCOMPARE(url, text);
        const auto location = CreateLocationFromUrl(url);
        // Ends the test on a null location before the check dereferences it.
        QVERIFY(location);
        QVERIFY(check(*location));
    }

    void theUsersLanguageChangesNoAddress_data()
    {
        // Set here too, as the rows call the Make functions while they are built. The locale takes
        // ownership of the facet, so nothing deletes it.
        std::locale::global(std::locale(std::locale::classic(), new GermanNumbers));
        QLocale::setDefault(QLocale(QLocale::Turkish, QLocale::Turkey));
        everyKindTravelsAsText_data();
    }

    void theUsersLanguageChangesNoAddress()
    {
        // The cleanup after the row before has put the plain locale back, so it is set again for
        // each row.
        std::locale::global(std::locale(std::locale::classic(), new GermanNumbers));
        QLocale::setDefault(QLocale(QLocale::Turkish, QLocale::Turkey));
        everyKindTravelsAsText();
    }

    void otherSpellingsAreUnderstood_data()
    {
        QTest::addColumn<std::string>("url");
        QTest::addColumn<Check>("check");
        // The path is copied into the check, which outlives this call.
        const auto file = [](std::string path) {
            return is<CLMFileLocation>([path](const auto& location) { return location.GetPath() == path; });
        };
        const auto date =
            refers(CLMBookReference::Kind::Date, [](const auto& to) { return to.GetDate() == QDate(2009, 1, 5); });

        // The scheme is known in capitals, but the address keeps its spelling.
        QTest::newRow("web page") << std::string("HTTPS://a.org/b") << is<CLMInternetLocation>([](auto& page) {
            return page.GetURL() == "HTTPS://a.org/b";
        });
        QTest::newRow("file") << std::string("file:///My%20Files/c++.htm") << file("/My Files/c++.htm");
        QTest::newRow("kind in capitals")
            << std::string("lm://INTERNAL/x")
            << is<CLMInternalLocation>([](auto& part) { return part.GetResource() == "x"; });
        // The location is made but has no content style. The address also shows that the title may
        // be left out.
        QTest::newRow("unknown style") << std::string("lm://book/Simple/12/5")
                                       << is<CLMBookLocation>([](auto& place) { return !place.GetContent(); });
        // Wraps around to the unsigned value with the same bits, 4294967296 - 1.
        QTest::newRow("id as a negative number")
            << std::string("lm://memory/default/-1")
            << is<CLMMemLocation>([](auto& page) { return page.GetPage() == 4294967295; });
        // Dots may divide the date, the month may be in small letters, and the day needs no zero
        // in front.
        QTest::newRow("month in full") << std::string("lm://date/default/7/2009.january.5") << date;
        QTest::newRow("month as a number") << std::string("lm://date/default/7/2009-01-05") << date;
        QTest::newRow("glossary entry without its text")
            << std::string("lm://glossary/default/7/12")
            << is<CLMGlossaryLocation>([](auto& entry) { return entry.GetEntry() == 12 && entry.GetWord().empty(); });
    }

    void otherSpellingsAreUnderstood()
    {
        QFETCH(std::string, url);
        QFETCH(Check, check);
        const auto location = CreateLocationFromUrl(url);
        QVERIFY(location);
        QVERIFY(check(*location));
    }

    void whatMakesNoSenseIsRefused_data()
    {
        QTest::addColumn<std::string>("url");
        // Each text misses by little. 4278255363 has the same 32 bits as the book -16711933 above,
        // but is too large for a signed number and is refused, though page -1 is taken either way.
        // Letters after a number, blanks before it, a decimal comma, "nan" and a day like February
        // 30 do not pass. An escaped zero in a path is refused because it would cut the name short
        // where it is used as a C string.
        for (const char* url : {
                 "",
                 "/",
                 "lm:",
                 "lm://",
                 "lm://book",
                 "about:blank",
                 "LM://book/default/12/5",
                 "lm://books/default/12/5",
                 "lm://book/default/12",
                 "lm://book/default/4278255363/5",
                 "lm://book/default/ 12/5",
                 "lm://book/default/12/",
                 "lm://book/default/12/5x",
                 "lm://bcv/default/3/1a/1/1/1/1/31/KJV/x",
                 "lm://bcv/default/3/1/1/1/1/1/31",
                 "lm://date/default/7/2009-Feb-30",
                 "lm://date/default/7/1300-Jan-01",
                 "lm://date/default/7/2009-Jan",
                 "lm://date/default/7/not-a-date-time",
                 "lm://gmap/default/31,7/35/8/1/x",
                 "lm://gmap/default/nan/35/8/1/x",
                 "lm://file/default/%2Fetc%2Fpasswd%00.htm",
                 "file:///etc/passwd%00.htm",
             })
            QTest::newRow(url) << std::string(url);
        // Long enough to show a reading that goes one call deeper, or starts over, with each
        // slash.
        QTest::newRow("endless") << std::string("lm://") + std::string(100000, '/');
        // Has to be noticed as an overflow and must not wrap around to some valid section.
        QTest::newRow("endless number") << "lm://book/default/1/" + std::string(100000, '1');
    }

    void whatMakesNoSenseIsRefused()
    {
        QFETCH(std::string, url);
        QVERIFY(!CreateLocationFromUrl(url));
    }

    void brokenEscapesAreDecodedAsFarAsTheyGo_data()
    {
        QTest::addColumn<std::string>("text");
        QTest::addColumn<std::string>("decoded");
        QTest::newRow("small letters") << std::string("a+b%2fc.d") << std::string("a b/c.d");
        // Letters that are no hex digits give a zero byte. The length is passed because the
        // literal would otherwise end at that byte.
        QTest::newRow("no digits") << std::string("a%zzb") << std::string("a\0b", 3);
        // An escape with one digit is dropped along with that digit.
        QTest::newRow("cut off") << std::string("abc%4") << std::string("abc");
        QTest::newRow("bare sign") << std::string("100%") << std::string("100");
        // The last escape ends exactly with the text and must not be taken for one cut off.
        QTest::newRow("complete at the end") << std::string("%C3%A9") << std::string("é");
    }

    void brokenEscapesAreDecodedAsFarAsTheyGo()
    {
        QFETCH(std::string, text);
        QFETCH(std::string, decoded);
        QCOMPARE(UrlDecode(text), decoded);
    }
};

QTEST_GUILESS_MAIN(InternalUrlTest)
#include "InternalUrlTest.moc"
