/*
 * Checks parallel books from the arrangement file to the finished page, and the gospel list that
 * tells the events of several gospels as one story. The library holds books of the kind ".echo",
 * whose text names the range they were asked for, so the HTML of a page shows which book was asked
 * for which verses. Library, cache, verse map and gospel list are set up once in initTestCase and
 * shared by the tests. Pages come from openBook, which writes an arrangement to a file and opens
 * it as a book.
 */
#include "books/parallel/ParallelBook.h"
#include "base/SafeFile.h"
#include "base/Sqlite.h"
#include "books/BookCache.h"
#include "books/WordList.h"
#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/tests/BookStandIn.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "library/Library.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"

#include <QTemporaryDir>
#include <QtTest>

namespace
{

// Language 12 has twelve words and language 1 has one, because the count is the language number
// itself. The page test expects the text of the book with this list to be marked as lang="es".
class SpanishWords : public CLMBookWordList
{
public:
    std::vector<int> GetLanguages() const override { return {1, 12}; }
    int GetWordCount(int language) const override { return language; }
    QString GetWord(int, int) const override { return {}; }
};

/// One text for each chapter.
class ChaptersOnly : public CLMBookStructure
{
public:
    explicit ChaptersOnly(std::uint32_t chapter)
        : m_chapter(chapter)
    {
    }
    // Every place is found under the one key 1, whatever verse is asked for.
    std::optional<std::int32_t> FindKey(const CLMBookReference&, bool) const override { return 1; }
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t) const override
    {
        // Verse 0 means the chapter as a whole. The chapter is the one given to the constructor,
        // not the one looked for, so two books can number the same text differently.
        return std::make_shared<CLMBookReference>(BCV(43, m_chapter, 0));
    }

private:
    std::uint32_t m_chapter;
};

/// A psalm whose title is its first two verses. Jonah 2 begins there with two verses that others have before it.
class TitleAsVerses : public CLMBookStructure
{
public:
    std::optional<std::int32_t> FindKey(const CLMBookReference& place, bool) const override
    {
        // The two title verses move the others down by two: verse 0 has key 2, verse 1 key 3 and
        // verse 2 key 4.
        return place.GetRange().start.v + 2;
    }
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override
    {
        // The key serves as the verse number, always in Psalm 51, even when the place looked for
        // was in Jonah. Names on the page therefore show which key was used.
        return std::make_shared<CLMBookReference>(BCV(19, 51, key));
    }
    QString GetTitle(std::int32_t key) const override { return QStringLiteral("Psalm 51,%1").arg(key); }
    std::optional<std::int32_t> ParseAnchor(const std::string& anchor, std::int32_t) const override
    {
        // An anchor is the key in decimal, as EchoBook writes it into the text of B10. Anything
        // that doesn't begin with a number makes std::stoi throw.
        return std::stoi(anchor);
    }
};

/// A book that its path describes: "7-KJV" is a Bible, "7-" a commentary. Its text tells what it was asked for.
class EchoBook : public BookStandIn
{
public:
    void Open(const CLMLibraryLocation& location) override
    {
        // "3-B3.echo" is cut at the first point and split at the dash into "3" and "B3".
        // "11-.echo" gives "11" and an empty word, which makes it a commentary without
        // abbreviation. The dash must be there, since words[1] is read without a check.
        const QStringList words = QString::fromStdString(location.BookPath()).section(u'.', 0, 0).split(u'-');
        // The angle brackets in the title let the tests see that a page escapes it, as in "Book
        // &lt;11&gt;".
        SetFacts({.id = lm::BookId(words[0].toInt()),
                  .syncType = SyncType::Verse,
                  .category = words[1].isEmpty() ? ebcCommentaries : ebcBibles,
                  .title = "Book <" + words[0].toStdString() + ">",
                  .abbreviation = words[1].toStdString()});
    }
    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest) const override
    {
        // A cast to a reference throws std::bad_cast for another kind of location, so a wrong call
        // can't pass as an empty text.
        const auto& place = dynamic_cast<const CLMBookLocation&>(location);
        return std::make_shared<CLMMemBuf>("[" + place.GetReference()->GetWord().toUtf8() + "]");
    }
    bool CanDisplay(const CLMLocation&) const override { return true; }
    // Answers with its name and the range, such as "[B1 43,3,16 to 43,3,18]". A commentary has an
    // empty name, so its text begins with "[ ". The numbered names below add one peculiarity each,
    // which a row or test further down relies on.
    CLMMemBufPtr GetRangeContent(const BCVRange& range) const override
    {
        const std::string& name = GetInformation()->GetAbbreviation();
        // The buffer is empty but not null: the book has no text for this verse, and the page must
        // leave its cell empty.
        if (name == "B4" && range.start.v == 17) // as some translations do
            return std::make_shared<CLMMemBuf>();
        if (name == "B5") // has poems
            return std::make_shared<CLMMemBuf>(
                "\n<p style='margin-left: 24; text-indent: 0'>a\n<p style='margin-left: 48'>b");
        std::string text = "[" + name + " " + range.start.ToString() + " to " + range.end.ToString() + "]";
        // Asked for verse 16, the book also hands out verse 17. A page that then asks for 17
        // itself must not show it a second time.
        if (name == "B7" && range.start.v == 16) // counts as two verses what is one in the others
            text += "[B7 43,3,17 to 43,3,17]";
        // Writes an anchor for each of the book's own verses in the range, numbered as in
        // TitleAsVerses. Psalm 51,0 to 51,1 gives the anchors 1, 2 and 3, the title being 1 and 2.
        // Psalm 51,2 gives only 4. Outside the Psalms the title is never added, so Jonah 2,1 gives
        // only 3.
        const std::uint32_t first = range.start.v == 0 && range.start.b == 19 ? 1 : range.end.v + 2;
        // The name is part of the loop condition, so the other books get no anchors.
        for (std::uint32_t own = first; name == "B10" && own <= range.end.v + 2; ++own)
            text += "<a name=\"" + std::to_string(own) + "\"></a>";
        if (name == "B7") // has paragraphs, also for one verse
            text = "<p>" + text + "</p>";
        return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(text));
    }
    std::shared_ptr<CLMBookStructure> GetStructure() const override
    {
        const std::string& name = GetInformation()->GetAbbreviation();
        if (name == "B10")
            return std::make_shared<TitleAsVerses>();
        // B8 answers with chapter 3 and B9 with chapter 4 for the same request, which the page has
        // to tell the reader.
        return name == "B8" || name == "B9" ? std::make_shared<ChaptersOnly>(name == "B8" ? 3 : 4)
                                            : BookStandIn::GetStructure();
    }
    std::shared_ptr<const CLMBookWordList> GetWordList() const override
    {
        return GetInformation()->GetAbbreviation() == "B6" ? std::make_shared<SpanishWords>() : nullptr;
    }
};

} // namespace

class ParallelBookTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        QVERIFY(m_library.Open(m_folder.filePath("lib.db3")) == LMLibrary::CLibrary::State::created);
        // The factory goes by the ending of the location, so this must be known before a page
        // opens one of the books below.
        m_factory.AddKind(".echo", [] { return std::make_shared<EchoBook>(); });
        // Ten Bibles, then a commentary.
        for (int id = 1; id <= 11; ++id) {
            LMLibrary::_sBook book;
            book.BOOKID = lm::BookId(id);
            // Gives "1-B1.echo" to "10-B10.echo" and then "11-.echo", the form that EchoBook::Open
            // takes apart.
            book.LOCATION = QString::number(id) + (id <= 10 ? "-B" + QString::number(id) : "-") + ".echo";
            book.CATEGORY = id <= 10 ? ebcBibles : ebcCommentaries;
            QVERIFY(m_library.AddBook(book));
        }
        // This location has no ".echo" ending and nothing is there, so the book is listed in the
        // library but can't be opened.
        QVERIFY(m_library.AddBook({.BOOKID = lm::BookId(12), .LOCATION = "/media/stick/12"}));
        QVERIFY(m_map.Open(CLMAppPaths().GetBookMapFile()));
        QVERIFY(m_gospels.Load(CLMAppPaths().GetGospelFile()));
        // Makes B2 the default Bible, which the gospel pages fall back on. The settings are one
        // object for the whole process.
        CLMSettings::Instance()->m_masterBible = 2;
    }

    void anArrangementIsKeptAndItsCopyIsABookOfItsOwn()
    {
        const auto file = CreateParallelBookFile(m_library);
        CLMParallelBookDesc descriptor = file->GetDescriptor();
        // The name holds the book number in hexadecimal, filled up with zeros to eight digits: 255
        // would give parallel_000000ff.lmp.
        QCOMPARE(file->GetFileName(), QStringLiteral("%1/parallel_%2.lmp")
                                          .arg(CLMAppPaths().GetParallelFolder())
                                          .arg(descriptor.m_lBookId, 8, 16, QLatin1Char('0')));
        // Greek letters and the characters that XML reserves must come back unchanged.
        descriptor.m_cTitle = "Ἰωάννης & <others>";
        descriptor.m_eType = ParallelBiblesPlus;
        file->SetDescriptor(descriptor);
        // The negative book number and the verse count 0 must survive as well; neither may be
        // taken for a missing value.
        file->SetSettings({{1, -16711933}, 0, 8, ParallelList});
        QVERIFY(file->Save());

        const QString copied = m_folder.filePath("elsewhere/copy.lmp");
        QVERIFY(QDir().mkpath(m_folder.filePath("elsewhere")) && QFile::copy(file->GetFileName(), copied));
        CLMParallelBookFile copy(copied);
        QVERIFY(copy.Load());
        QCOMPARE(copy.GetDescriptor().m_cTitle, descriptor.m_cTitle);
        QCOMPARE(copy.GetDescriptor().m_eType, ParallelBiblesPlus);
        QCOMPARE(copy.GetSettings().m_TranslationList, (std::vector<std::int32_t>{1, -16711933}));
        QCOMPARE(copy.GetSettings().m_verseCount.m_value, 0);
        QCOMPARE(copy.GetSettings().m_layout.m_value, ParallelList);

        const QByteArray original = lm::readFile(file->GetFileName());
        // The copy came from a file named after the original's book number. If Save worked out its
        // path from such a number instead of keeping the path given to the constructor, it could
        // overwrite the original, so the bytes of both are compared.
        copy.SetSettings({{5}});
        QVERIFY(copy.Save());
        QCOMPARE(lm::readFile(file->GetFileName()), original);
        QVERIFY(copy.Load());
        QCOMPARE(copy.GetSettings().m_TranslationList, std::vector<std::int32_t>{5});
    }

    void aFileThatCannotBeReadIsNoBookAndStaysAsItIs_data()
    {
        QTest::addColumn<QByteArray>("text");
        // The rows below replace exact pieces of this text. If the written form changed, replace
        // would find nothing, the file would stay whole, and the row would fail because Open
        // doesn't throw.
        const QByteArray whole = writtenBook();
        QTest::newRow("empty") << QByteArray();
        QTest::newRow("cut off") << whole.left(whole.size() / 2);
        QTest::newRow("no number") << QByteArray(whole).replace("<item>7</item>", "<item>seven</item>");
        QTest::newRow("unknown kind") << QByteArray(whole).replace("<m_eType>0<", "<m_eType>99<");
        QTest::newRow("something else") << QByteArray("%PDF-1.4");
    }
    void aFileThatCannotBeReadIsNoBookAndStaysAsItIs()
    {
        QFETCH(QByteArray, text);
        const QString path = m_folder.filePath("damaged.lmp");
        lm::writeFile(path, text);
        CLMParallelBook book(m_books, m_gospels);
        QVERIFY_EXCEPTION_THROWN(book.Open(CLMLibraryLocation(path)), std::exception);
        // A failed Open must not write defaults over a file that the user may still rescue.
        QCOMPARE(lm::readFile(path), text);
    }

    void pagesShowBooksSideBySide_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<int>("layout");
        QTest::addColumn<QList<int>>("books");
        // The number of "<tr>" on the page, headings included: three verses and one heading row
        // make 4. The width is that of a column and stays empty for a page without a table. The
        // texts must follow each other in the given order.
        QTest::addColumn<int>("rows");
        QTest::addColumn<QByteArray>("width");
        QTest::addColumn<QByteArrayList>("texts");

        const QByteArray verses = "43,3,16 to 43,3,18]";
        const QByteArray commentary = "<span class=\"reference\">Book &lt;11&gt;</span>";
        // The commentary 11 is left out of a page of Bibles, and 99 isn't in the library. Two
        // columns of 50% remain, in the order of the list.
        QTest::newRow("Bibles only") << int(ParallelBibles) << 0 << QList<int>{3, 11, 99, 1} << 4 << QByteArray("50%")
                                     << QByteArrayList{"[B3 43,3,16 to", "[B1 43,3,16 to", "[B3 43,3,17 to",
                                                       "[B1 43,3,18 to"};
        QTest::newRow("a verse is missing")
            << int(ParallelBibles) << 0 << QList<int>{4, 1} << 4 << QByteArray("50%")
            << QByteArrayList{"[B4 43,3,16 to", "<td></td><td>[B1 43,3,17 to", "[B4 43,3,18 to", "[B1 43,3,18 to"};
        // The first text is the verse 17 that B7 adds to its verse 16. In the next row its cell is
        // empty beside B1.
        QTest::newRow("no verse comes twice")
            << int(ParallelBibles) << 0 << QList<int>{7, 1} << 4 << QByteArray("50%")
            << QByteArrayList{"[B7 43,3,17 to", "<td></td><td>[B1 43,3,17 to", "[B7 43,3,18 to"};
        // Ten books at eight to a row need two tables of 4 rows each, so 8 in all. A column of the
        // first is 100 / 8 = 12.5, cut to 12%.
        QTest::newRow("eight in a row") << int(ParallelBibles) << 0 << QList<int>{1, 2, 3, 4, 5, 6, 7, 8, 9, 10} << 8
                                        << QByteArray("12%") << QByteArrayList{"[B8 43,3,18 to", "[B10 43,3,18 to"};
        // The smallest margin, 24, is taken off all lines: 24 becomes 0 and 48 becomes 24, so the
        // second line stays indented against the first.
        QTest::newRow("lines of a poem begin at the edge")
            << int(ParallelBibles) << 0 << QList<int>{5} << 4 << QByteArray("100%")
            << QByteArrayList{"margin-left: 0; text-indent: 0'>a", "margin-left: 24'>b"};
        QTest::newRow("the same text has another number")
            << int(ParallelBibles) << 0 << QList<int>{8, 9, 1} << 4 << QByteArray("33%")
            << QByteArrayList{">B8, chapter 3<", ">B9, chapter 4<", ">B1<"};
        QTest::newRow("each in its language")
            << int(ParallelBibles) << 0 << QList<int>{1, 6} << 4 << QByteArray("50%")
            << QByteArrayList{"<td>[B1 43,3,16 to", "<td><div lang=\"es\">[B6 43,3,16 to"};
        // An unknown layout number falls back to the table.
        QTest::newRow("a layout that isn't known") << int(ParallelBibles) << -5 << QList<int>{1} << 4
                                                   << QByteArray("100%") << QByteArrayList{"[B1 43,3,16 to"};
        QTest::newRow("below each other")
            << int(ParallelBibles) << 1 << QList<int>{1, 2} << 0 << QByteArray()
            << QByteArrayList{"<span class=\"source\">B1</span>", "[B1 " + verses, "[B2 " + verses};
        // With a commentary the whole range is a single row below the headings, so there are 2
        // rows for three verses. The commentary comes after the Bibles although it is first in the
        // list.
        QTest::newRow("with a commentary")
            << int(ParallelBiblesPlus) << 0 << QList<int>{11, 1, 2} << 2 << QByteArray("33%")
            << QByteArrayList{"[B2 " + verses, commentary, "[ " + verses};
        QTest::newRow("commentary below") << int(ParallelBiblesPlus) << 1 << QList<int>{11, 1} << 0 << QByteArray()
                                          << QByteArrayList{"[B1 " + verses, commentary, "[ " + verses};
        // The page names the location that is missing and goes on with the rest. The lost book
        // takes no column, so B1 has the full 100%.
        QTest::newRow("a drive isn't there") << int(ParallelBibles) << 0 << QList<int>{1, 12} << 4 << QByteArray("100%")
                                             << QByteArrayList{"/media/stick/12", "[B1 43,3,16 to"};
        QTest::newRow("none of them is there")
            << int(ParallelBibles) << 1 << QList<int>{12} << 0 << QByteArray() << QByteArrayList{"/media/stick/12"};
        QTest::newRow("a word") << int(ParallelDictionariesPlus) << 0 << QList<int>{11, 1} << 1 << QByteArray("50%")
                                << QByteArrayList{"Book &lt;11&gt;", "[light]", "Book &lt;1&gt;", "[light]"};
        QTest::newRow("nothing to show") << int(ParallelBibles) << 0 << QList<int>{99} << 0 << QByteArray()
                                         << QByteArrayList{"Choose the books"};
    }
    void pagesShowBooksSideBySide()
    {
        QFETCH(int, kind);
        QFETCH(int, layout);
        QFETCH(QList<int>, books);
        QFETCH(int, rows);
        QFETCH(QByteArray, width);
        QFETCH(QByteArrayList, texts);
        // Three verses from the wanted one on, and at most eight books in a row.
        const auto book = openBook(kind, {{books.begin(), books.end()}, 3, 8, _ParallelBookMode(layout)});
        const CLMMemBufPtr page = book->GetContent(CLMParallelLocation(lm::BookId(1), BCV(43, 3, 16), "light"), {});
        QVERIFY(page);
        const QByteArray html = page->bytes();
        QCOMPARE(html.count("<tr>"), rows);
        QCOMPARE(html.count("<table"), html.count("</table>"));
        QCOMPARE(html.contains("width=\"" + width + '"'), !width.isEmpty());
        qsizetype from = 0;
        for (const QByteArray& text : texts) {
            // indexOf gives -1 when the text is missing, so from becomes 0 and the check below
            // fails. Otherwise the next search starts one character after this hit, which enforces
            // the order.
            from = html.indexOf(text, from) + 1;
            QVERIFY2(from > 0, text + " is not where it should be in " + html);
        }
        QVERIFY(html.endsWith("</body></html>"));
    }

    void aChapterAloneIsReadFromItsFirstVerse()
    {
        // A verse count of 0 asks for the whole chapter.
        const auto book = openBook(ParallelBibles, {{1}, 0});
        const CLMMemBufPtr page = book->GetContent(CLMParallelLocation(lm::BookId(1), BCV(43, 3, 0)), {});
        QVERIFY(page->bytes().contains("[B1 43,3,1 to 43,3,1]"));
        // Verse 0 names no single verse, so no row is marked as the wanted one. With verse 16
        // below, exactly that row gets the mark.
        QVERIFY(!page->bytes().contains("wanted"));
        const CLMMemBufPtr atVerse = book->GetContent(CLMParallelLocation(lm::BookId(1), BCV(43, 3, 16)), {});
        QVERIFY(atVerse->bytes().contains("<tr id=\"wanted\"><td>[B1 43,3,16"));
        const auto list = openBook(ParallelBibles, {{1}, 0, 8, ParallelList});
        const CLMMemBufPtr below = list->GetContent(CLMParallelLocation(lm::BookId(1), BCV(43, 3, 16)), {});
        // Below each other, the chapter is fetched as one range that starts at verse 1 even though
        // 16 was asked for, and whose end verse 0 sets no last verse.
        QVERIFY(below->bytes().contains("[B1 43,3,1 to 43,3,0]"));
    }

    void aPsalmsTitleStandsAboveItsFirstVerse()
    {
        for (const _ParallelBookMode layout : {ParallelTable, ParallelList})
            for (const auto& [verse, text] :
                 {std::pair(1, "[B10 19,51,0 to 19,51,1]"), {2, "[B10 19,51,2 to 19,51,2]"}}) {
                const auto book = openBook(ParallelBibles, {{10}, 1, 8, layout});
                const CLMMemBufPtr page = book->GetContent(CLMParallelLocation(lm::BookId(1), BCV(19, 51, verse)), {});
                QVERIFY2(page->bytes().contains(text), page->bytes());
                // The names follow from the anchors in the text: 1 to 3 for the title and the
                // first verse, 4 for the second.
                const char* const name = verse == 1 ? "Psalm 51,1-3" : "Psalm 51,4";
                QVERIFY2(page->bytes().contains(name), page->bytes());
            }
    }

    void aVerseBesideTheFirstOfAChapterHasItsOwnName()
    {
        const auto book = openBook(ParallelBibles, {{10}, 1});
        const CLMMemBufPtr page = book->GetContent(CLMParallelLocation(lm::BookId(1), BCV(32, 2, 1)), {});
        // The quotation marks are part of the search, so a name that also took in the two verses
        // before, such as "Psalm 51,1-3", would not match.
        QVERIFY2(page->bytes().contains("\"Psalm 51,3\""), page->bytes());
    }

    void aChapterWithoutVersesStandsForEachOfThem()
    {
        const auto book = openBook(ParallelBibles, {{8, 1}, 1});
        const CLMMemBufPtr page = book->GetContent(CLMParallelLocation(lm::BookId(1), BCV(43, 3, 16)), {});
        // B8 has one text for the chapter, so it is asked for verse 1 while B1 on the same page is
        // asked for verse 16.
        for (const char* const text : {"[B8 43,3,1 to 43,3,1]", "[B1 43,3,16 to 43,3,16]"})
            QVERIFY2(page->bytes().contains(text), text);
    }

    void theGospelsAreOneStory()
    {
        const auto place = m_gospels.FindPair(BCV(42, 2, 1));
        QVERIFY(place);
        QCOMPARE(m_gospels.GetSectionName(place->section), "Jesus is born in Bethlehem");
        QVERIFY(!m_gospels.FindPair(BCV(42, 2, 7)));
        const auto storm = m_gospels.FindPair(BCV(41, 4, 35));
        // The second number is the position of the passage in its section, counted from 0: this
        // one is the second of three.
        QCOMPARE(storm, (CLMGospelPair{storm->section, 1}));
        QCOMPARE(m_gospels.GetSection(storm->section).size(), 3u);
        // Section numbers beyond either end give an empty result instead of an error.
        QVERIFY(m_gospels.GetSection(m_gospels.GetSectionCount()).empty());
        QCOMPARE(m_gospels.GetSectionName(-1), "");
    }

    void anEventIsShownInTheDefaultBibleOrTheFirstOfTheBook()
    {
        const int storm = m_gospels.FindPair(BCV(41, 4, 35))->section;
        // The position -1 stands for all passages of the section. A position from 0 on picks one,
        // and 3 is already past the end of the three, which gives null.
        const QByteArray page = m_gospels.BuildSectionHtml({storm, -1})->bytes();
        QCOMPARE(page.count("<h4"), 3);
        QVERIFY(page.contains("[B2 40,8,23 to 40,8,27]"));
        QVERIFY(page.contains("[B2 42,8,22 to 42,8,25]"));
        QCOMPARE(m_gospels.BuildSectionHtml({storm, 1})->bytes().count("<h4"), 1);
        QVERIFY(!m_gospels.BuildSectionHtml({storm, 3}));
        QVERIFY(!m_gospels.BuildSectionHtml({-1, -1}));

        const CLMGospelLocation event(lm::BookId(1), {storm, -1});
        // The first Bible of the arrangement is used. When it lists only a commentary, the default
        // Bible B2 steps in, but an arrangement without books gives no page at all.
        QVERIFY(openBook(ParallelGospels, {{4, 5}})->GetContent(event, {})->bytes().contains("[B4 40,8,23"));
        QVERIFY(openBook(ParallelGospels, {{11}})->GetContent(event, {})->bytes().contains("[B2 40,8,23"));
        QVERIFY(!openBook(ParallelGospels, {})->GetContent(event, {}));
        // A gospel book shows events; a location that names a verse gives it nothing to show.
        QVERIFY(!openBook(ParallelGospels, {{4}})->GetContent(CLMParallelLocation(BCV(43, 3, 16)), {}));
    }

    void anEventThatComesBackIsAnotherOne()
    {
        const QString path = m_folder.filePath("gospel.db3");
        sqlite3x::sqlite3_connection database(path);
        // Sorted by PKID the names run '', A, A, B, A. Neighbours with the same name form one
        // section and the row without a name forms none, so three remain: A with two passages, B,
        // and A again.
        database.run_script(
            "create table FullGospelInfo(PKID, sGospelName, iBStart, iCStart, iVStart, iBEnd, iCEnd, iVEnd);"
            "insert into FullGospelInfo values (5, 'A', 43, 1, 1, 43, 1, 2), (1, '', 40, 1, 1, 40, 1, 1),"
            "(2, 'A', 40, 1, 1, 40, 1, 1), (3, 'A', 41, 1, 1, 41, 1, 1), (4, 'B', 42, 1, 1, 42, 1, 1);");
        CLMGospelList list(m_books, m_map);
        // The second round shows that Load replaces the earlier sections and doesn't add to them.
        for (int time = 0; time < 2; ++time) {
            QVERIFY(list.Load(path));
            QCOMPARE(list.GetSectionCount(), 3);
            QCOMPARE(list.GetSection(0).size(), 2u);
            QCOMPARE(list.GetSectionName(2), "A");
        }
        QVERIFY(!list.Load(m_folder.filePath("none.db3")));
        // SQLite creates a missing database when it is opened in its usual way, so a failed Load
        // must be seen to leave no new file behind.
        QVERIFY(!QFile::exists(m_folder.filePath("none.db3")));
    }

private:
    QByteArray writtenBook()
    {
        CLMParallelBookFile file(m_folder.filePath("whole.lmp"));
        file.SetSettings({{7}});
        file.Save();
        return lm::readFile(file.GetFileName());
    }

    std::unique_ptr<CLMParallelBook> openBook(int kind, const CLMParallelSettings& settings)
    {
        // Every call overwrites the same file, so a test must be done with an earlier book, or
        // that book must no longer need its file, before the next one is opened.
        CLMParallelBookFile file(m_folder.filePath("book.lmp"));
        file.SetDescriptor({"Test", _ParallelBookType(kind), 1});
        file.SetSettings(settings);
        file.Save();
        auto book = std::make_unique<CLMParallelBook>(m_books, m_gospels);
        book->Open(CLMLibraryLocation(file.GetFileName()));
        return book;
    }

    QTemporaryDir m_folder;
    LMLibrary::CLibrary m_library;
    CLMBookFactory m_factory;
    // Members are built in the order of their declaration. The cache needs the factory and the
    // library, and the gospel list needs the cache and the verse map, so this order must be kept.
    CLMBookCache m_books{m_factory, m_library};
    CLMBookMap m_map;
    CLMGospelList m_gospels{m_books, m_map};
};

QTEST_GUILESS_MAIN(ParallelBookTest)
#include "ParallelBookTest.moc"
