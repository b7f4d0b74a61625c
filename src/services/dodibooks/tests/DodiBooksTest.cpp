/*
 * Tests DODI books through what a reader gets from them: sections, page text, marks and messages.
 * The small books come from SmallDodiBooks, and tests share the open m_bible. They also share
 * m_books.run, the search whose hits and parameters shape a page opened by a CLMSearchLocation, so
 * it has to be filled before such a page is asked for. Tests that damage or replace files work on
 * copies or put the bytes back.
 */
#include "SmallDodiBooks.h"

#include "base/SafeFile.h"
#include "books/WordFinder.h"
#include "core/Settings.h"
#include "dodibooks/DiriBookStructure.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"

#include <QRegularExpression>
#include <QtTest>

#include <thread>

namespace
{

// Asks for all of the page that a section is on. The default request gives the section alone.
constexpr CLMPageRequest wholePage{.wholePage = true};

/// The words that a reader sees.
QString wordsOf(const CLMMemBufPtr& page)
{
    // Spans with an id go together with their text, other tags alone. The span has to come first
    // in the pattern, or the second half would take its tag and leave the text.
    static const QRegularExpression hidden("<span id=\"\\w+\"[^>]*>[^<]*</span>|<[^>]*>");
    // A null page gets words of its own, so that it can't pass for an empty one.
    return page ? QString::fromUtf8(page->bytes()).remove(hidden).simplified() : "(no page)";
}

} // namespace

class DodiBooksTest : public QObject
{
    Q_OBJECT

private slots:
    void aPassageOpensItsPage_data();
    void aPassageOpensItsPage();
    void aVerseThatIsLeftOutIsNotFound();
    void contentsLeadThroughTheBook();
    void pagesAreFramedAndArranged();
    void passagesGiveTheirText();
    void wordsLeadToTheirArticles_data();
    void wordsLeadToTheirArticles();
    void daysLeadToTheirSections();
    void drawingsAreShown();
    void searchesMarkWhatTheyFind_data();
    void searchesMarkWhatTheyFind();
    void aPageHasAllItsHitsMarked();
    void aSubjectShowsItsVerses();
    void everyFormOfABookOpens();
    void aBookThatIsGoneSaysSo();
    void aBookThatWasCopiedInPartDoesNotOpen();
    void aBookThatWasReplacedShowsNoOtherText();
    void aDamagedBookEndsNothing();
    void threadsReadOneBookTogether();

private:
    /// What is marked on the page of a hit.
    QStringList marksAt(std::int32_t section, CLMPageRequest request) const;

    SmallDodiBooks m_books;
    // Members are built in the order of their declaration, so m_books is there when this is
    // opened. Qt runs all the tests on one object, so the book stays open throughout.
    const CLMBookPtr m_bible = m_books.open("bible/book.dat");
};

void DodiBooksTest::aPassageOpensItsPage_data()
{
    QTest::addColumn<BCV>("verse");
    QTest::addColumn<int>("key");
    QTest::addColumn<QString>("text");
    // A verse of 0 stands for the chapter, and a chapter of 0 for the book. The text begins with
    // the verse's number.
    QTest::newRow("verse") << BCV(43, 1, 1) << 3 << "1Ἐν ἀρχῇ, the Word and the word.";
    // Chapter 1 ends with verse 2, so verse 9 leads there, even in an exact search.
    QTest::newRow("verse behind the chapter's last") << BCV(43, 1, 9) << 4 << "2ἄλλα ἀλλὰ God said: I am GodH430.";
    QTest::newRow("chapter") << BCV(43, 3, 0) << 5 << "John 3";
    QTest::newRow("book") << BCV(43, 0, 0) << 1 << "John";
    QTest::newRow("verse after a gap") << BCV(43, 3, 17) << 6 << "16See John 1:1 there.";
    // The key -1 stands for none found.
    QTest::newRow("book that the text lacks") << BCV(1, 1, 1) << -1 << "(no page)";
}

void DodiBooksTest::aPassageOpensItsPage()
{
    QFETCH(BCV, verse);
    const auto reference = std::make_shared<CLMBookReference>(verse);
    const CLMBookLocation place(reference);
    QTEST(m_bible->GetStructure()->FindKey(*reference, true).value_or(-1), "key");
    QTEST(wordsOf(m_bible->GetContent(place, {})), "text");
    // Of the books in the rows, the text has only 43.
    QCOMPARE(m_bible->CanDisplay(place), verse.b == 43);
}

void DodiBooksTest::aVerseThatIsLeftOutIsNotFound()
{
    const auto finder = m_bible->GetWordFinder();
    // Searches within one verse, first by a word and then by reference, and joins what both find.
    const auto sections = [&](const BCV& verse) {
        finder->SetSearchRange({{verse, verse}});
        SectionList found = finder->FindWord("See", CLMSearchTerm::Kind::Word).sections;
        std::ranges::copy(finder->FindReferences({{verse, verse}}, CLMBookMap(), {}).sections,
                          std::back_inserter(found));
        return found;
    };
    // Section 6 comes twice, once from each search.
    QCOMPARE(sections({43, 3, 16}), SectionList({6, 6}));
    // Verse 17 opens section 6 when it is asked for, but that holds the text of verse 16, so a
    // search within 17 must not find it.
    QCOMPARE(sections({43, 3, 17}), SectionList());
}

void DodiBooksTest::contentsLeadThroughTheBook()
{
    const auto structure = m_bible->GetStructure();
    QStringList titles;
    // Key 0 gives the top of the contents, the books. Acts, at 7, has nothing below it and adds no
    // title.
    for (const int key : {0, 1, 2, 5, 7}) {
        for (const CLMBookStructure::Child& child : structure->GetChildKeys(key))
            titles += QString::number(child.key) + '=' + child.title;
    }
    QCOMPARE(titles.join(", "), "1=John, 7=Acts, 2=John 1, 5=John 3, 3=John 1:1, 4=John 1:2, 6=John 3:16");
    // Sections 1 to 4 share a page, 5 and 6 are on the next, and 7 is on the last. At either end
    // the key of the page itself comes back.
    QCOMPARE(structure->GetNextPage(2), 5);
    QCOMPARE(structure->GetNextPage(5), 7);
    QCOMPARE(structure->GetNextPage(7), 7);
    QCOMPARE(structure->GetPreviousPage(6), 1);
    QCOMPARE(structure->GetPreviousPage(1), 1);
    // The page begins with section 1, so section 4 has anchor 3. Anchor 4 would be section 5,
    // which is on the next page.
    QCOMPARE(structure->GetAnchor(4), "3");
    QCOMPARE(structure->ParseAnchor("3", 1), 4);
    QCOMPARE(structure->ParseAnchor("4", 1), std::nullopt);
    // Sections of a book or chapter give 0 for the numbers that they don't have.
    for (const auto& [key, verse] :
         {std::pair(1, BCV(43, 0, 0, "GNT")), {2, {43, 1, 0, "GNT"}}, {3, {43, 1, 1, "GNT"}}})
        QCOMPARE(structure->GetReference(key)->GetRange().start, verse);
}

void DodiBooksTest::pagesAreFramedAndArranged()
{
    const CLMBookLocation place(SmallDodiBooks::bibleId, 3);
    const auto html = [&](CLMPageRequest request) {
        return QString::fromUtf8(m_bible->GetContent(place, request)->bytes());
    };
    const QString whole = html({true, true, true});
    QVERIFY(whole.contains("class=\"bible\"") && whole.trimmed().endsWith("</body></html>"));
    QVERIFY(whole.contains("<a name=\"2\"><span")); // readers click on the verse number, so it is part of the anchor
    QVERIFY(!whole.contains("<br><a name=\"3\">"));
    // With this setting, the second verse begins on a line of its own.
    CLMSettings::Instance()->m_bookbibleview.m_value = 470;
    QVERIFY(html(wholePage).contains("<br><a name=\"3\">"));
    // The settings serve the whole process, so later tests would see the change if new ones
    // weren't put in place.
    CLMSettings::Reset(std::make_unique<CLMSettings>());

    const auto information = m_bible->GetInformation();
    QCOMPARE(information->GetBookId(), SmallDodiBooks::bibleId);
    QCOMPARE(information->GetCategory(), ebcBibles);
    QCOMPARE(m_books.open("lexicon/book.dat")->GetInformation()->GetCategory(), ebcDictionaries);
}

void DodiBooksTest::passagesGiveTheirText()
{
    const auto text = [this](const BCVRange& range) { return wordsOf(m_bible->GetRangeContent(range)); };
    // A range without an end is its first verse alone.
    QCOMPARE(text({{43, 1, 2}, {}}), "2ἄλλα ἀλλὰ God said: I am GodH430.");
    // The range runs over the heading "John 3", which isn't part of the text.
    QCOMPARE(text({{43, 1, 2}, {43, 3, 16}}), "2ἄλλα ἀλλὰ God said: I am GodH430. 16See John 1:1 there.");
    // Asking for the whole book must not give a verse twice.
    QCOMPARE(text({{43, 0, 0}, {43, 0, 0}}).count("1Ἐν"), 1);
    QCOMPARE(text({{43, 3, 0}, {43, 3, 0}}), "16See John 1:1 there.");
    // A page may open at a nearby verse, but a passage gives nothing rather than the text of
    // another one.
    QCOMPARE(text({{43, 1, 9}, {}}), "");
    QCOMPARE(text({{1, 1, 2}, {}}), "");
}

void DodiBooksTest::wordsLeadToTheirArticles_data()
{
    QTest::addColumn<QString>("word");
    QTest::addColumn<bool>("exact");
    QTest::addColumn<int>("key");
    // Sections 2 and 3 have words that differ only in their accents, and section 4 has a key of
    // three words.
    QTest::newRow("word") << "λόγος" << true << 1;
    QTest::newRow("another that leads there") << "λόγιον" << true << 1;
    // The same word in the letters of the old Greek font, which are turned into Unicode before the
    // search.
    QTest::newRow("in the old font") << "<Greek:lo/goj" << true << 1;
    QTest::newRow("capitals without accents") << "ΛΟΓΟΣ" << true << 1;
    QTest::newRow("accents decide") << "ποτέ" << true << 3;
    QTest::newRow("and here") << "πότε" << true << 2;
    QTest::newRow("several words") << "ark of noah" << true << 4;
    // Only "λόγιον" comes close, and an exact search must not settle for that.
    QTest::newRow("unknown") << "λόγιος" << true << -1;
    // An inexact search is content with the beginning of "ark of noah".
    QTest::newRow("beginning") << "ark" << false << 4;
    QTest::newRow("nothing of it") << "love" << false << -1;
}

void DodiBooksTest::wordsLeadToTheirArticles()
{
    QFETCH(QString, word);
    QFETCH(bool, exact);
    const auto structure = m_books.open("lexicon/book.dat")->GetStructure();
    QTEST(structure->FindKey(CLMBookReference(word), exact).value_or(-1), "key");
    // Two words lead to section 1; the reference has to give the one that it is called by.
    QCOMPARE(structure->GetReference(1)->GetWord(), "λόγος");
}

void DodiBooksTest::daysLeadToTheirSections()
{
    const auto structure = m_books.open("daily/book.dat")->GetStructure();
    // The year doesn't count: a day of 2024 finds the section, which gives its own day in 2008.
    // Both are leap years, so 29 February exists.
    QCOMPARE(structure->FindKey(CLMBookReference(QDate(2024, 2, 29)), true), 3);
    QCOMPARE(structure->FindKey(CLMBookReference(QDate(2024, 3, 1)), true), std::nullopt);
    QCOMPARE(structure->GetReference(3)->GetDate(), QDate(2008, 2, 29)); // the month is that of the section above
    QCOMPARE(structure->GetReference(1)->GetDate(), QDate(2008, 2, 1));
    // A year behind the day is passed over, and a title without a date gives zeros.
    QCOMPARE(ParseMonthDay("March 5, 1850"), std::pair(3, 5));
    QCOMPARE(ParseMonthDay("Preface"), std::pair(0, 0));
}

void DodiBooksTest::drawingsAreShown()
{
    const CLMBookPtr daily = m_books.open("daily/book.dat");
    const QByteArray page = daily->GetContent(CLMBookLocation(daily->GetInformation()->GetBookId(), 3), {})->bytes();
    // Drawings stand in the page itself as SVG in base64, so they are decoded to look at their
    // size and text.
    static const QRegularExpression picture("src=\"data:image/svg\\+xml;base64,([^\"]+)\"");
    int count = 0;
    for (const QRegularExpressionMatch& match : picture.globalMatch(QString::fromUtf8(page))) {
        const QByteArray svg = QByteArray::fromBase64(match.captured(1).toLatin1());
        QVERIFY2(svg.contains("width=\"192\" height=\"96\"") && svg.contains("Ark"), svg);
        ++count;
    }
    // Without the count, a page that has no drawings would pass, as the loop would check nothing.
    QCOMPARE(count, 2);
}

void DodiBooksTest::searchesMarkWhatTheyFind_data()
{
    using Kind = CLMSearchTerm::Kind;
    // Expected results list each marked word behind its section, in the order of the page.
    QTest::addColumn<Kind>("kind");
    QTest::addColumn<QString>("word");
    QTest::addColumn<CLMSearchParams>("params");
    QTest::addColumn<QString>("found");
    // Takes a pointer to a member, so that each row can turn on one option and leave the others as
    // they are.
    const auto with = [](bool CLMSearchParams::*option) {
        CLMSearchParams params;
        params.*option = true;
        return params;
    };
    const CLMSearchParams all;
    const CLMSearchParams caseSensitive = with(&CLMSearchParams::caseSensitive);
    QTest::newRow("word") << Kind::Word << "word" << all << "3:Word 3:word";
    // The index doesn't tell English capitals, so this row depends on the check against the page.
    QTest::newRow("in this letter case") << Kind::Word << "Word" << caseSensitive << "3:Word";
    QTest::newRow("pattern") << Kind::Word << "s*" << all << "4:said 6:See";
    QTest::newRow("pattern in this letter case") << Kind::Word << "s*" << caseSensitive << "4:said";
    // Section 4 has "God" twice, and only one of them is in the words of Jesus.
    QTest::newRow("words of Jesus") << Kind::Word << "god" << with(&CLMSearchParams::jesusWords) << "4:God";
    // The word is there, but not among the words of Jesus, so nothing is left.
    QTest::newRow("Greek words of his") << Kind::GreekLemma << "ἀρχή" << with(&CLMSearchParams::jesusWords) << "";
    QTest::newRow("any accents") << Kind::GreekWord << "αλλα" << all << "4:ἄλλα 4:ἀλλὰ";
    QTest::newRow("these accents") << Kind::GreekWord << "ἄλλα" << with(&CLMSearchParams::diacritics) << "4:ἄλλα";
    // The lemma finds the form that stands in the text, and that form is marked.
    QTest::newRow("lemma") << Kind::GreekLemma << "ἀρχή" << all << "3:ἀρχῇ";
    QTest::newRow("form") << Kind::MorphTag << "N-D" << all << "3:ἀρχῇ";
    QTest::newRow("one of two words that are joined") << Kind::HebrewWord << "דמא" << all << "7:דמא";
    // The maqaf has a place of its own and gets a mark too, which makes three.
    QTest::newRow("both") << Kind::HebrewWord << "חקל־דמא" << all << "7:חקל 7:־ 7:דמא";
    // Both parts are there in the other order, so the places don't fit together.
    QTest::newRow("joined with another") << Kind::HebrewWord << "דמא־חקל" << all << "";
    // Shows that the parts and the maqaf before this word were counted as the index counts them;
    // otherwise the mark would fall on a neighbour.
    QTest::newRow("behind them") << Kind::Word << "field" << all << "7:field";
    // Letter case makes the finder look at the page, so a miscounted hyphen or "s" would lose this
    // hit.
    QTest::newRow("behind a hyphen and an s that aren't counted") << Kind::Word << "name" << caseSensitive << "7:name";
}

QStringList DodiBooksTest::marksAt(std::int32_t section, CLMPageRequest request) const
{
    static const QRegularExpression mark("<font[^>]*>(.*?)</font>");
    // A search location, unlike a plain one, ties the page to the run whose hits it marks.
    const CLMSearchLocation hit(lm::RunKey(1), SmallDodiBooks::bibleId, section);
    QStringList marks;
    for (const auto& match : mark.globalMatch(QString::fromUtf8(m_bible->GetContent(hit, request)->bytes())))
        marks += match.captured(1);
    return marks;
}

void DodiBooksTest::searchesMarkWhatTheyFind()
{
    QFETCH(CLMSearchTerm::Kind, kind);
    QFETCH(QString, word);
    QFETCH(CLMSearchParams, params);
    const auto finder = m_bible->GetWordFinder();
    finder->SetParams(params);
    // An empty range leaves the search without limits.
    finder->SetSearchRange({});
    // The hits go into the shared run because marksAt() opens pages that take their marks from
    // there.
    m_books.run.hits = word.contains('*') ? finder->FindWordPattern(word, kind) : finder->FindWord(word, kind);

    QStringList found;
    for (const std::int32_t section : m_books.run.hits.sections)
        for (const QString& marked : marksAt(section, {}))
            found += QString::number(section) + ':' + marked;
    QTEST(found.join(' '), "found");
}

void DodiBooksTest::aPageHasAllItsHitsMarked()
{
    const auto finder = m_bible->GetWordFinder();
    finder->SetParams({});
    finder->SetSearchRange({});
    // Words that end in "d" stand in sections 3 and 4, which share a page. Section 7 has "field",
    // but on another page, so it must not show up.
    m_books.run.hits = finder->FindWordPattern("*d", CLMSearchTerm::Kind::Word);
    // Asked for section 3, the whole page has the marks of section 4 as well.
    QCOMPARE(marksAt(3, wholePage).join(' '), "Word and word God said God");
}

void DodiBooksTest::aSubjectShowsItsVerses()
{
    const CLMSearchLocation hit(lm::RunKey(1), SmallDodiBooks::bibleId, 6);
    m_books.run.params.kind = SearchKind::Subject;
    // No Bible is chosen yet, so the link stays a link.
    QCOMPARE(wordsOf(m_bible->GetContent(hit, {})), "16See John 1:1 there.");
    m_books.run.params.bibles = {SmallDodiBooks::bibleId};
    // The link has given way to a heading and the verse, while the words around it are unchanged.
    QCOMPARE(wordsOf(m_bible->GetContent(hit, {})), "16See 1:1 1Ἐν ἀρχῇ, the Word and the word. there.");
    // The run is shared, so its parameters are put back for the tests that follow.
    m_books.run.params = {};
}

void DodiBooksTest::everyFormOfABookOpens()
{
    QVERIFY(QDir().mkpath(m_books.path("DISC")));
    // Copies the book with its file names in capitals, which has to make no difference even where
    // the file system tells them apart.
    for (const QFileInfo& file : QDir(m_books.path("bible")).entryInfoList(QDir::Files))
        QVERIFY(QFile::copy(file.filePath(), m_books.path("DISC/" + file.fileName().toUpper())));
    QCOMPARE(m_books.factory.FindMainFile(m_books.path("DISC")), m_books.path("DISC/BOOK.DAT"));
    QCOMPARE(m_books.open("DISC/BOOK.DAT")->GetInformation()->GetTitle(), "Two Books");

    // Packed from the copy, so the names within the package are in capitals too.
    m_books.pack("DISC", "disc.lm");
    const CLMBookPtr package = m_books.open("disc.lm");
    QCOMPARE(wordsOf(package->GetContent(CLMBookLocation(SmallDodiBooks::bibleId, 6), {})), "16See John 1:1 there.");
}

void DodiBooksTest::aBookThatIsGoneSaysSo()
{
    try {
        m_books.open("gone/book.dat");
        QFAIL("it opened");
    } catch (const std::exception& error) {
        // The message should lead the reader to the missing disc.
        QVERIFY(QString::fromUtf8(error.what()).contains("disc"));
    }
    QVERIFY(QDir().mkpath(m_books.path("torn")));
    // A copy, since the original files are still needed by m_bible.
    for (const QFileInfo& file : QDir(m_books.path("bible")).entryInfoList(QDir::Files))
        QVERIFY(QFile::copy(file.filePath(), m_books.path("torn/" + file.fileName())));
    const CLMBookPtr book = m_books.open("torn/book.dat");
    // Cut short only after the book is open, so the failure comes when the page is read. It has to
    // show as text on the page and not as an exception.
    QVERIFY(QFile::resize(m_books.path("torn/book.dat"), 600));
    QVERIFY(wordsOf(book->GetContent(CLMBookLocation(SmallDodiBooks::bibleId, 6), {})).contains("can't be read"));
}

/// Means most when run with the address sanitizer.
void DodiBooksTest::aBookThatWasCopiedInPartDoesNotOpen()
{
    QVERIFY(QDir().mkpath(m_books.path("half")));
    // Files arrive in the order of their names, and the book is tried after each one.
    for (const QFileInfo& file : QDir(m_books.path("bible")).entryInfoList(QDir::Files, QDir::Name)) {
        QVERIFY(QFile::copy(file.filePath(), m_books.path("half/" + file.fileName())));
        // Until viewable.idx arrives, the book lacks at least that file and must refuse to open.
        if (file.fileName() < "viewable.idx")
            QVERIFY_EXCEPTION_THROWN(m_books.open("half/book.dat"), lm::FileError);
    }
    // With all files in place, the same folder opens, so it was the missing ones that stopped it.
    QVERIFY(m_books.open("half/book.dat"));
}

void DodiBooksTest::aBookThatWasReplacedShowsNoOtherText()
{
    QVERIFY(QDir().mkpath(m_books.path("new")));
    const auto copyOver = [this](const char* book) { // into the same files, as some file managers do
        for (const QFileInfo& info : QDir(m_books.path(book)).entryInfoList(QDir::Files)) {
            QFile file(m_books.path("new/" + info.fileName()));
            // Opening for writing empties the file but keeps it the same one, so the open book
            // finds new bytes in it.
            QVERIFY(file.open(QIODevice::WriteOnly) && lm::writeAll(file, lm::readFile(info.filePath())));
        }
    };
    copyOver("bible");
    const CLMBookPtr book = m_books.open("new/book.dat");
    // Shows that the book was readable before the exchange.
    QCOMPARE(wordsOf(book->GetContent(CLMBookLocation(SmallDodiBooks::bibleId, 5), {})), "John 3");
    copyOver("lexicon");
    // The other book's files can be read well enough, so the change has to be noticed and told, or
    // the reader would get the wrong text.
    QVERIFY(wordsOf(book->GetContent(CLMBookLocation(SmallDodiBooks::bibleId, 5), {})).contains("was replaced"));
}

void DodiBooksTest::aDamagedBookEndsNothing()
{
    // Goes through pages, contents, passages and searches. The results are ignored, since damaged
    // data may give any text; what counts is that nothing crashes.
    const auto readAll = [](const CLMBook& book) {
        const auto structure = book.GetStructure();
        for (int key = 0; key < 9; ++key) {
            const CLMBookLocation place(SmallDodiBooks::bibleId, key);
            // Odd keys ask for the whole page and even ones for the section, so both ways are
            // taken.
            book.GetContent(place, key % 2 ? wholePage : CLMPageRequest());
            structure->GetChildKeys(key);
            structure->GetReference(key);
            structure->GetPreviousPage(key);
        }
        book.GetRangeContent({{43, 0, 0}, {44, 0, 0}});
        const auto finder = book.GetWordFinder();
        finder->SetParams([] {
            CLMSearchParams params;
            // Makes the finder read pages too, and not only the index.
            params.caseSensitive = true;
            return params;
        }());
        finder->SetSearchRange({});
        finder->FindWordPattern("*", CLMSearchTerm::Kind::Word);
        finder->FindWordPattern("N*", CLMSearchTerm::Kind::MorphTag);
        finder->FindInTitles("John");
    };
    for (const QFileInfo& info : QDir(m_books.path("bible")).entryInfoList(QDir::Files)) {
        QFile file(info.filePath());
        // Unbuffered, so that a changed byte is in the file before the book is opened again.
        QVERIFY(file.open(QIODevice::ReadWrite | QIODevice::Unbuffered));
        const QByteArray bytes = file.readAll();
        // Damages one byte at a time, in each file of the book. All its bits are turned over, so
        // 0x41 becomes 0xBE and the value surely differs.
        for (qsizetype i = 0; i < bytes.size(); ++i) {
            QVERIFY(file.seek(i) && file.putChar(static_cast<char>(bytes[i] ^ 0xFF)));
            try {
                // A FileError is a proper answer to damage. Any other exception isn't caught and
                // fails the test.
                readAll(*m_books.open("bible/book.dat"));
            } catch (const lm::FileError&) {
            }
            // Put back before the next byte, so that no more than one is wrong at once and the
            // shared book is whole again at the end.
            QVERIFY(file.seek(i) && file.putChar(bytes[i]));
        }
    }
    // The book that stayed open all the while still reads its files as before.
    QCOMPARE(wordsOf(m_bible->GetContent(CLMBookLocation(SmallDodiBooks::bibleId, 5), {})), "John 3");
}

void DodiBooksTest::threadsReadOneBookTogether()
{
    // Threads only count what goes wrong, as QCOMPARE can merely leave the function that it stands
    // in. The result is compared once they are done.
    std::atomic wrong = 0;
    const auto search = [&] {
        CLMSearchParams params;
        // Letter case makes these searches read pages as well, so the threads meet in the text and
        // not just in the index.
        params.caseSensitive = true;
        for (int i = 0; i < 50; ++i) {
            // A finder keeps the words of its last block and isn't shared between threads; the
            // book beneath it is.
            const auto finder = m_bible->GetWordFinder();
            finder->SetParams(params);
            finder->SetSearchRange({});
            // "God" stands twice in the book, both times in section 4.
            wrong += finder->FindWord("God", CLMSearchTerm::Kind::Word).words.size() != 2;
            wrong += finder->FindWord("ἀρχῇ", CLMSearchTerm::Kind::GreekWord).words.size() != 1;
        }
    };
    {
        // The threads join at the end of this block, so the count is final when it is compared.
        const std::jthread first(search);
        const std::jthread second(search);
        // Pages are opened here while both searches run.
        for (int i = 0; i < 50; ++i)
            wrong += wordsOf(m_bible->GetContent(CLMBookLocation(SmallDodiBooks::bibleId, 5), {})) != "John 3";
    }
    QCOMPARE(wrong, 0);
}

// Needs an event loop at most, so the tests run without a display.
QTEST_GUILESS_MAIN(DodiBooksTest)
#include "DodiBooksTest.moc"
