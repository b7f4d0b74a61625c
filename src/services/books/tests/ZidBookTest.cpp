/*
 * Opens small books, some provided by SmallBooks and some written on the spot with ZidWriter, and
 * checks what CLMZidBook and its structure, word finder and image loader make of them. The shared
 * Bible has sections 0 to 15 on five pages that begin at 0, 1, 6, 9 and 12, and the keys expected
 * from it follow from that layout. Where only the text matters, the tags are stripped before pages
 * are compared. Settings and marked hits are shared state, put back before each test.
 */
#include "SmallBooks.h"

#include "base/Sqlite.h"
#include "books/BookStructure.h"
#include "books/ContentFormat.h"
#include "books/ImageLoader.h"
#include "books/WordFinder.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/VersificationBooks.h"
#include "zidwriter/ZidWriter.h"

#include <QBuffer>
#include <QtTest>

#include <thread>

namespace
{

constexpr CLMPageRequest wholePage{.wholePage = true};

// Zero leaves a part open: verse(1, 2, 0) asks for a chapter and verse(1, 0, 0) for a book.
std::shared_ptr<CLMBookReference> verse(std::uint32_t book, std::uint32_t chapter, std::uint32_t verse)
{
    return std::make_shared<CLMBookReference>(BCV(book, chapter, verse));
}

/// The words of a page as a reader sees them, verse numbers and all.
QString words(const CLMMemBufPtr& page)
{
    // A null page gets a text of its own, so that a comparison can tell a missing page from one
    // without words, which gives an empty string.
    return page ? QString::fromUtf8(page->bytes()).remove(QRegularExpression("<[^>]*>")).simplified() : "(no page)";
}

} // namespace

class ZidBookTest : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and each data row. Without it, the face, size
    // and layout set in one test or the hits pushed in another would show up on the pages of later
    // ones.
    void init()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_books.run.hits.clear();
    }

    void aPassageOpensItsPage_data();
    void aPassageOpensItsPage();
    void aSectionBehindTheLastHasNoPage();
    void passagesGiveTheirText_data();
    void passagesGiveTheirText();
    void theWayLeadsFromPageToPage();
    void contentsAndReferencesNameTheSections();
    void itTellsWhatItIs();
    void framesFollowTheBookAndTheStyle();
    void titlesOfTopicsOutlastTheirFile();
    void headingsBelongToNoVerse();
    void aChapterWithoutMarkedVersesGivesItsText();
    void wordsAreFoundInSmallAndCapitalLetters();
    void theUserChoosesFaceSizeAndLayout();
    void glossaryEntriesShowTheirOwnText();
    void wordsFoundAreMarked();
    void picturesAreFoundByTheirExactName();
    void aBookThatCannotBeReadSaysWhy_data();
    void aBookThatCannotBeReadSaysWhy();
    void threadsReadOneBookTogether();

private:
    // Must stay above the two books: members are initialised in the order of declaration, and both
    // books are opened through this one.
    SmallBooks m_books;
    const std::shared_ptr<CLMZidBook> m_bible = m_books.open("bible.zid");
    const std::shared_ptr<CLMZidBook> m_commentary = m_books.open("commentary.zid");
};

void ZidBookTest::aPassageOpensItsPage_data()
{
    QTest::addColumn<std::shared_ptr<CLMBookReference>>("reference");
    QTest::addColumn<int>("key");
    QTest::addColumn<QString>("page");
    const QString genesis1 = "Chapter1 1alpha1 God 2alpha2 God 4alpha4";
    const QString genesis2 = "Chapter2 1beta1 2beta2 GOD";
    const QString matthew = "18gamma18 19gamma19 see there";
    QTest::newRow("verse") << verse(1, 1, 2) << 4 << genesis1;
    QTest::newRow("verse after a gap") << verse(1, 1, 4) << 5 << genesis1;
    // A verse that is missing falls back to the last one before it: verse 3 gives section 4, which
    // holds verse 2, and verse 99 gives section 5, which holds verse 4.
    QTest::newRow("verse that the text lacks") << verse(1, 1, 3) << 4 << genesis1;
    QTest::newRow("verse behind the chapter's last") << verse(1, 1, 99) << 5 << genesis1;
    // There is no earlier verse to fall back on, so the result lies in front of verse 18, still on
    // Matthew's page.
    QTest::newRow("verse before the chapter's first") << verse(40, 1, 1) << 13 << matthew;
    // A chapter alone leads to its first verse: Genesis 2 is section 6, yet 7 is expected. A book
    // alone also leads one step down, to its first chapter in section 2 and not to section 1.
    QTest::newRow("chapter") << verse(1, 2, 0) << 7 << genesis2;
    QTest::newRow("book") << verse(1, 0, 0) << 2 << genesis1;
    QTest::newRow("New Testament") << verse(40, 1, 19) << 15 << matthew;
    // Tobit has the number 69 but stands between Genesis and Matthew, in sections 9 to 11.
    QTest::newRow("deuterocanonical book") << verse(69, 1, 1) << 11 << "1tobit1";
    QTest::newRow("missing chapter") << verse(1, 3, 1) << -1 << "(no page)";
    QTest::newRow("missing book") << verse(66, 1, 1) << -1 << "(no page)";
    QTest::newRow("title") << std::make_shared<CLMBookReference>(QString("matthew")) << 12 << matthew;
    QTest::newRow("day") << std::make_shared<CLMBookReference>(QDate(2024, 1, 1)) << -1 << "(no page)";
}

void ZidBookTest::aPassageOpensItsPage()
{
    QFETCH(std::shared_ptr<CLMBookReference>, reference);
    QFETCH(int, key);
    QFETCH(QString, page);
    // FindKey, GetContent and CanDisplay have to agree: where no key is found, written as -1,
    // there is no page and CanDisplay says no.
    QCOMPARE(m_bible->GetStructure()->FindKey(*reference, true).value_or(-1), key);
    // Whatever book the reference comes from.
    const CLMBookLocation location(lm::BookId(7), reference);
    QCOMPARE(words(m_bible->GetContent(location, wholePage)), page);
    QCOMPARE(m_bible->CanDisplay(location), key >= 0);
}

// The last section is 15, so both keys lie behind the end. An ordinary location and one from a
// search must both give a null page, and the structure must answer with its values for "nothing"
// instead of the nearest section.
void ZidBookTest::aSectionBehindTheLastHasNoPage()
{
    // Nobody counts down from the farther one.
    for (const int key : {99, 2'000'000'000}) {
        const CLMBookLocation location(SmallBooks::bibleId, key);
        QVERIFY(!m_bible->GetContent(location, wholePage));
        QVERIFY(!m_bible->GetContent(CLMSearchLocation({}, SmallBooks::bibleId, key), wholePage));
        QVERIFY(!m_bible->CanDisplay(location));
        const auto structure = m_bible->GetStructure();
        QCOMPARE(structure->GetPageRange(key), (CLMBookStructure::KeyRange{0, 0}));
        QCOMPARE(structure->FindPreviousPageKey(key), -1);
        QCOMPARE(structure->ParseAnchor("T:" + std::to_string(key), 1), std::nullopt);
    }
}

void ZidBookTest::passagesGiveTheirText_data()
{
    QTest::addColumn<BCVRange>("range");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("comment");
    const auto row = [](const char* name, BCV start, BCV end, const char* text, const char* comment) {
        QTest::newRow(name) << BCVRange{start, end} << text << comment;
    };
    row("verse", {1, 1, 2}, {1, 1, 2}, "2alpha2 God", "firstsection");
    // An end left empty means the start verse alone, so the result equals that of the row above.
    row("start alone", {1, 1, 2}, {}, "2alpha2 God", "firstsection");
    row("verses around a gap", {1, 1, 2}, {1, 1, 9}, "2alpha2 God 4alpha4", "firstsection secondsection");
    // The two books differ here: the Bible lacks verse 3 and gives no words, while the
    // commentary's first section covers that verse too.
    row("missing verse", {1, 1, 3}, {1, 1, 3}, "", "firstsection");
    row("chapter", {1, 1, 0}, {1, 1, 0}, "1alpha1 God 2alpha2 God 4alpha4", "firstsection secondsection");
    row("over the end of a chapter", {1, 1, 4}, {1, 2, 1}, "4alpha4 1beta1", "");
    // A range follows the order of the sections and not the numbers of the books. Tobit, number
    // 69, is included between books 1 and 40 because its sections lie between theirs.
    row("over the end of a book", {1, 2, 2}, {40, 1, 18}, "2beta2 GOD 1tobit1 18gamma18", "");
    row("missing book", {66, 1, 1}, {66, 1, 9}, "", "");
}

void ZidBookTest::passagesGiveTheirText()
{
    QFETCH(BCVRange, range);
    QFETCH(QString, text);
    QFETCH(QString, comment);
    QCOMPARE(words(m_bible->GetRangeContent(range)), text);
    QCOMPARE(words(m_commentary->GetRangeContent(range)), comment);
}

void ZidBookTest::theWayLeadsFromPageToPage()
{
    const auto structure = m_bible->GetStructure();
    QList<int> pages;
    // FindNextPageKey gives -1 behind the last page, which ends the loop. GetNextPage and
    // GetPreviousPage below give back the key they were asked with when they cannot go on.
    for (int page = 0; page >= 0; page = structure->FindNextPageKey(page))
        pages += page;
    QCOMPARE(pages, QList<int>({0, 1, 6, 9, 12}));

    QCOMPARE(structure->GetNextPage(8), 9);
    QCOMPARE(structure->GetNextPage(13), 13);
    // Section 11 lies on the page from 9 to 11, so the page before it begins at 6. The start of
    // its own page, 9, would be wrong.
    QCOMPARE(structure->GetPreviousPage(11), 6);
    // Only page 0, the root of the book, lies before this one, and the way back does not lead
    // there.
    QCOMPARE(structure->GetPreviousPage(2), 2);
    // Both ends of a range are included: the next page begins at 9, so this one ends with 8. The
    // last page ends with the last section.
    QCOMPARE(structure->GetPageRange(7), (CLMBookStructure::KeyRange{6, 8}));
    QCOMPARE(structure->GetPageRange(15), (CLMBookStructure::KeyRange{12, 15}));
    QCOMPARE(structure->GetNextKey(15), 15);
    QCOMPARE(structure->GetPreviousKey(0), 0);
}

void ZidBookTest::contentsAndReferencesNameTheSections()
{
    const auto structure = m_bible->GetStructure();
    // Joins keys and titles of the direct children, so that one string checks both and their
    // order. The calls below go down from the root through book and chapter to a verse, which has
    // no children.
    const auto titles = [&](int key) {
        QStringList titles;
        for (const auto& [child, title] : structure->GetChildKeys(key))
            titles += QString::number(child) + ' ' + title;
        return titles.join(", ");
    };
    QCOMPARE(titles(0), "1 Genesis, 9 Tobit, 12 Matthew");
    QCOMPARE(titles(1), "2 Genesis 1, 6 Genesis 2");
    QCOMPARE(titles(2), "3 Genesis 1:1, 4 Genesis 1:2, 5 Genesis 1:4");
    QCOMPARE(titles(3), "");

    QCOMPARE(structure->GetReference(15)->GetRange().start, BCV(40, 1, 19, "KJV"));
    // The root stands for no passage, so its reference is a word, the title of the book.
    QCOMPARE(structure->GetReference(0)->GetWord(), "Small Bible");
    // An anchor must lead back to the key it was made from, and a malformed one must give no value
    // at all.
    QCOMPARE(structure->ParseAnchor(structure->GetAnchor(15), 0), 15);
    QVERIFY(!structure->ParseAnchor("X:X", 0));
}

void ZidBookTest::itTellsWhatItIs()
{
    const auto information = m_bible->GetInformation();
    QCOMPARE(information->GetBookId(), SmallBooks::bibleId);
    QCOMPARE(information->GetTitle(), "Small Bible");
    QCOMPARE(information->GetAbbreviation(), "KJV");
    QCOMPARE(information->GetEdition(), "3");
    QCOMPARE(information->GetAuthor(), "Many");
    QCOMPARE(information->GetCategory(), ebcBibles);
    QCOMPARE(information->GetSyncType(), SyncType::Verse);
    QCOMPARE(m_commentary->GetInformation()->GetCategory(), ebcCommentaries);
}

void ZidBookTest::framesFollowTheBookAndTheStyle()
{
    const auto page = [](const CLMBook& book, std::string_view style) {
        CLMBookLocation location(book.GetInformation()->GetBookId(), 1);
        location.SetContent(MakeContentStyle(style));
        return book.GetContent(location, {true, true, true})->bytes();
    };
    const QByteArray simple = page(*m_bible, "simple");
    QVERIFY(simple.startsWith("<html>") && simple.endsWith("</body></html>"));
    const QByteArray bible = page(*m_bible, "default");
    const QByteArray other = page(*m_commentary, "default");
    QVERIFY(bible.contains("BookView") && other.contains("BookView") && !simple.contains("BookView"));
    // What comes before the first "BookView" has to differ between a Bible and a commentary. The
    // check above ensures that the word occurs in both; otherwise indexOf would give -1 and this
    // comparison would prove nothing.
    QVERIFY(bible.left(bible.indexOf("BookView")) != other.left(other.indexOf("BookView")));
    QVERIFY(bible.contains("endofbody"));
}

void ZidBookTest::titlesOfTopicsOutlastTheirFile()
{
    // Declared first and so destroyed last: the book and the file are gone before the folder is
    // removed.
    const QTemporaryDir folder;
    lm::ZidWriter writer({.id = 7, .title = "Words", .category = "Dictionaries", .syncType = "word"});
    // Keys count from 0 in the order of writing, so Ark is 1 and Bread is 2.
    for (const char* const word : {"Words", "Ark", "Bread"}) {
        writer.beginNode({.level = 1, .title = word, .startsPage = true});
        writer.text("what it means");
    }
    QFile file(folder.filePath("words.zid"));
    writer.write(file.fileName());
    CLMZidBook book(m_books.run);
    book.Open(CLMLibraryLocation(file.fileName()));
    QCOMPARE(book.GetStructure()->GetTitle(2), "Bread");
    QVERIFY(file.resize(0)); // as when another edition is copied over it
    // Nothing is left on disk to read, so the title must come from what the book has kept.
    QCOMPARE(book.GetStructure()->GetTitle(2), "Bread");
}

void ZidBookTest::headingsBelongToNoVerse()
{
    lm::ZidWriter psalm({.id = 7,
                         .kind = lm::ZidWriter::Kind::Verses,
                         .title = "Psalms",
                         .abbreviation = "KJV",
                         .category = "Bibles",
                         .syncType = "verse"});
    psalm.setStyle(psalm.style({}, {}));
    // Levels 1 and 2 start pages, level 3 is a verse, and level 4 is a hidden heading whose place
    // names only the chapter. The calls below make the keys 0 to 6, with verses at 3 and 5 and
    // headings at 2, 4 and 6.
    const auto add = [&psalm](int level, lm::ZidSync place, const char* text) {
        psalm.beginNode({.level = level, .sync = place, .startsPage = level < 3, .hidden = level == 4});
        psalm.text(text);
    };
    add(1, {19}, "Psalms");
    add(2, {19, 3}, "Psalm 3");
    add(4, {19, 3}, "A Psalm of David");
    add(3, {19, 3, 1}, "first");
    add(4, {19, 3}, "Selah");
    add(3, {19, 3, 2}, "second");
    add(4, {19, 3}, "The end");
    QTemporaryDir folder;
    psalm.write(folder.filePath("psalm.zid"));
    CLMZidBook book(m_books.run);
    book.Open(CLMLibraryLocation(folder.filePath("psalm.zid")));

    const auto structure = book.GetStructure();
    QCOMPARE(structure->GetChildKeys(1).size(), 2u);
    QVERIFY(structure->IsHeading(2) && !structure->IsHeading(3));
    // Steps lead from verse to verse: 3 skips Selah at 4, and 5 stays where it is because only a
    // heading follows.
    QCOMPARE(structure->GetNextKey(3), 5);
    QCOMPARE(structure->GetNextKey(5), 5);
    QCOMPARE(structure->GetPreviousKey(5), 3);
    // A heading between two verses refers to the verse behind it, although it was written with the
    // chapter alone.
    QCOMPARE(structure->GetReference(4)->GetRange().start, BCV(19, 3, 2, "KJV"));
    // A range from verse 0 takes headings in. Ended at verse 1, it still includes Selah, which
    // stands before verse 2, but not the closing heading. A range that begins at a verse leaves
    // headings out, even Selah between verses 1 and 2.
    QCOMPARE(words(book.GetRangeContent({{19, 3, 0}, {19, 3, 0}})), "A Psalm of David 1first Selah 2second The end");
    QCOMPARE(words(book.GetRangeContent({{19, 3, 0}, {19, 3, 1}})), "A Psalm of David 1first Selah");
    QCOMPARE(words(book.GetRangeContent({{19, 3, 1}, {19, 3, 2}})), "1first 2second");
    QCOMPARE(words(book.GetRangeContent({{19, 3, 1}, {19, 3, 1}})), "1first");
    // Unlike a range, a page shows its headings even when it is opened at verse 1.
    QVERIFY(words(book.GetContent(CLMBookLocation(lm::BookId(7), 3), wholePage)).contains("A Psalm of David"));
}

void ZidBookTest::aChapterWithoutMarkedVersesGivesItsText()
{
    constexpr std::uint32_t susanna = 77;
    // The place of a node takes the number used in the file, which zidOfBook derives from the
    // program's number 77.
    const auto part = static_cast<std::uint8_t>(lm::zidOfBook(susanna));
    lm::ZidWriter writer({.id = 7,
                          .kind = lm::ZidWriter::Kind::Verses,
                          .title = "Bible",
                          .abbreviation = "B",
                          .category = "Bibles",
                          .syncType = "verse"});
    writer.beginNode({.level = 0, .title = "Bible", .startsPage = true});
    writer.beginNode({.level = 1, .title = "Susanna", .sync = {part}, .startsPage = true});
    writer.beginNode({.level = 2, .sync = {part, 1}});
    writer.text("story");
    QTemporaryDir folder;
    writer.write(folder.filePath("susanna.zid"));
    CLMZidBook book(m_books.run);
    book.Open(CLMLibraryLocation(folder.filePath("susanna.zid")));
    for (const std::uint32_t verse : {0, 1, 2}) // once, also for who asks for one verse after the other
        QCOMPARE(words(book.GetRangeContent({{susanna, 1, verse}, {susanna, 1, verse}})), verse < 2 ? "story" : "");
    // Chapter 2 has no section, and the text of chapter 1 must not stand in for it.
    QCOMPARE(words(book.GetRangeContent({{susanna, 2, 1}, {susanna, 2, 1}})), "");
}

void ZidBookTest::wordsAreFoundInSmallAndCapitalLetters()
{
    lm::ZidWriter writer(
        {.id = 8, .title = "Wörterbuch", .abbreviation = "WB", .category = "Dictionaries", .syncType = "word"});
    // The titles get the keys 0 to 3. Oel comes before Öl, so a lookup that took the two spellings
    // as equal could return 0 instead of 1.
    for (const char* title : {"Oel", "Öl", "Übel", "Worms, diet of"}) {
        writer.beginNode({.level = 1, .title = title, .startsPage = true});
        writer.text(title);
    }
    const QTemporaryDir folder;
    writer.write(folder.filePath("wb.zid"));
    CLMZidBook book(m_books.run);
    book.Open(CLMLibraryLocation(folder.filePath("wb.zid")));
    for (const char* word : {"Öl", "öl", "ÖL"})
        QCOMPARE(book.GetStructure()->FindKey(CLMBookReference(QString::fromUtf8(word)), true).value_or(-1), 1);
    // Case is ignored but the umlaut is not: a plain o must not find Öl.
    QVERIFY(!book.GetStructure()->FindKey(CLMBookReference(QStringLiteral("ol")), true));
    QVERIFY(book.GetStructure()->FindKey(CLMBookReference(QStringLiteral("worms")), true)); // says more
}

void ZidBookTest::theUserChoosesFaceSizeAndLayout()
{
    // Asks for the page again on each call, so the changes below have to take effect without
    // opening the book anew.
    const auto page = [&] { return m_bible->GetContent(CLMBookLocation(SmallBooks::bibleId, 1), wholePage)->bytes(); };
    QVERIFY(page().contains("font-size:12pt"));
    QVERIFY(!page().contains("<HR"));

    const auto settings = CLMSettings::Instance();
    // These are numbers of choices and not sizes: 170 shows up as 14pt and 122 as Garamond. The
    // content format must report the same numbers as selected.
    settings->m_bookfontface = 122;
    settings->m_bookfontsize = 170;
    settings->m_bookbibleview = 471;
    QVERIFY(page().contains("font-size:14pt; font-family:Garamond, "));
    QVERIFY(page().contains("<HR "));
    const auto format = m_bible->GetContentFormat();
    QVERIFY(format->GetFontFaceOptions().IsOptionSelected(122));
    QVERIFY(format->GetFontSizeOptions().IsOptionSelected(170));
    QVERIFY(format->GetLayoutOptions().IsOptionSelected(471));

    settings->m_bookfontsize = 999; // no such choice: the usual size
    QVERIFY(page().contains("font-size:12pt"));
}

void ZidBookTest::glossaryEntriesShowTheirOwnText()
{
    const auto entry = [&](const char* word) {
        return words(m_bible->GetContent(CLMGlossaryLocation(SmallBooks::bibleId, 0, word), {}));
    };
    QVERIFY(entry("Adam").endsWith("Adam explained"));
    // The entry is found although it is asked for in small letters. Only the end is compared,
    // which leaves room for whatever the page puts before the explanation.
    QVERIFY(entry("eve").endsWith("Eve explained"));
    QCOMPARE(entry("Cain"), "(no page)");
}

void ZidBookTest::wordsFoundAreMarked()
{
    const auto finder = m_bible->GetWordFinder();
    finder->SetSearchRange({});
    // The hits go into the run that the books share, and they must be there before the page is
    // requested, or nothing would be marked.
    for (const WordHit& word : finder->FindWord("alpha2", CLMSearchTerm::Kind::Word).words)
        m_books.run.hits.push_back(word.position);
    const CLMSearchLocation location(lm::RunKey(1), SmallBooks::bibleId, 4);
    const QByteArray page = m_bible->GetContent(location, wholePage)->bytes();
    // There is exactly one mark, and it opens right before the word, so the verse number in
    // "2alpha2" stays outside.
    QCOMPARE(page.count("background-color:#0A246A"), 1);
    QVERIFY(page.contains("background-color:#0A246A'>alpha2"));
}

void ZidBookTest::picturesAreFoundByTheirExactName()
{
    QImage red(2, 3, QImage::Format_RGB32);
    red.fill(Qt::red);
    QByteArray png;
    QBuffer buffer(&png);
    red.save(&buffer, "PNG");
    {
        // The enclosing block closes the statement and the database before the book is opened.
        sqlite3x::sqlite3_connection database(m_books.path("bible.db3"));
        database.execute("CREATE TABLE Media(File TEXT, Data BLOB);");
        sqlite3x::sqlite3_statement insert(database, "INSERT INTO Media VALUES(?, ?);");
        // In an SQL LIKE pattern an underscore matches any character, so "a_b.png" would also
        // match "axb.png", which is inserted first and holds no picture. The size of 2 by 3 shows
        // that the right row was taken, and the capital A that case does not count.
        for (const auto& [name, bytes] : {std::pair("axb.png", QByteArray("other")), std::pair("A_b.png", png)}) {
            insert.bind(1, name);
            insert.bind_blob(2, bytes);
            insert.execute();
        }
    }
    // Opened anew, because m_bible was opened before the database was written.
    const auto loader = m_books.open("bible.zid")->GetImageLoader();
    const auto picture = [](const char* name) { return CLMMediaLocation(SmallBooks::bibleId, name, {}); };
    QCOMPARE(loader->GetBitmap(picture("a_b.png")).size(), QSize(2, 3));
    // As a pattern this would match both rows; as a name it matches neither and gives no bytes.
    QCOMPARE(loader->GetImageData(picture("a%.png")).GetSize(), 0u);
    QVERIFY(!loader->CanLoad(picture("a_b.mp3")));
    QVERIFY(m_commentary->GetImageLoader()->GetBitmap(picture("a_b.png")).isNull());
}

void ZidBookTest::aBookThatCannotBeReadSaysWhy_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<QString>("reason");
    QFile file(m_books.path("bible.zid"));
    QVERIFY(file.open(QIODevice::ReadOnly));
    const QByteArray whole = file.readAll();
    // A null array means that no file is written, while the empty one in the next row is not null
    // and makes a file of zero bytes.
    QTest::newRow("missing") << QByteArray() << "missing";
    QTest::newRow("empty") << QByteArray("") << "read";
    QTest::newRow("something else") << QByteArray(10000, 'x') << "no ZID book";
    // This row and the next begin like a proper book, so they must be reported as damaged and not
    // as something else.
    QTest::newRow("torn") << whole.chopped(100) << "damaged";
    QTest::newRow("header only") << whole.left(8216) << "damaged";
}

void ZidBookTest::aBookThatCannotBeReadSaysWhy()
{
    QFETCH(QByteArray, bytes);
    QFETCH(QString, reason);
    QFile file(m_books.path("bad.zid"));
    // Each row but "missing" leaves a file behind, which would otherwise still be there for the
    // next one.
    file.remove();
    if (!bytes.isNull()) {
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
    }
    try {
        // Opening has to throw; the line below is reached only if the bad file was accepted.
        m_books.open("bad.zid");
        QFAIL("it was opened");
    } catch (const std::exception& error) {
        QVERIFY2(QString(error.what()).contains("bad.zid: ") && QString(error.what()).contains(reason), error.what());
    }
}

void ZidBookTest::threadsReadOneBookTogether()
{
    // Puts the pages of all 16 sections and the result of a search into one array, so that a
    // single comparison covers both.
    const auto readAll = [&] {
        QByteArray all;
        for (int key = 0; key < 16; ++key)
            all += m_bible->GetContent(CLMBookLocation(SmallBooks::bibleId, key), wholePage)->bytes();
        const auto finder = m_bible->GetWordFinder();
        finder->SetSearchRange({});
        for (const std::int32_t section : finder->FindWord("god", CLMSearchTerm::Kind::Word).sections)
            all += QByteArray::number(section) + ' ';
        return all;
    };
    const QByteArray alone = readAll();
    // Sections 3 and 4 contain "God" and 8 contains "GOD". This makes sure that the search found
    // something before the threads are measured against the result.
    QVERIFY(alone.endsWith("3 4 8 "));
    std::array<QByteArray, 4> together;
    {
        // A jthread joins when it is destroyed, so the end of this block waits for all four
        // threads, and the results are compared only after that.
        std::vector<std::jthread> threads;
        for (QByteArray& result : together) {
            threads.emplace_back([&] {
                // Stops at the first result that differs, so that a later correct one cannot
                // overwrite it. The result is still empty at the start, hence the exception for i
                // == 0. Each thread writes only its own element and merely reads alone, so the
                // test needs no lock.
                for (int i = 0; i < 50 && (i == 0 || result == alone); ++i)
                    result = readAll();
            });
        }
    }
    for (const QByteArray& result : together)
        QCOMPARE(result, alone);
}

QTEST_GUILESS_MAIN(ZidBookTest)
#include "ZidBookTest.moc"
