/*
 * Checks what CLMPassagePages makes when passages or a selection are copied or printed. A few tiny
 * books are added once, each with one peculiarity, such as a paragraph across two verses or a
 * chapter without verse numbers. The tests build pages from them and compare the text that a
 * reader would see. The choices of the user are changed through the global settings, which are
 * reset before each test.
 */
#include "pages/PassagePages.h"

#include "TestSources.h"
#include "base/Progress.h"
#include "core/Settings.h"

#include <QTest>

namespace
{

constexpr lm::BookId kjv{101};
constexpr lm::BookId other{102};
constexpr lm::BookId dictionary{103};
constexpr lm::BookId withParagraphs{104};
constexpr lm::BookId inOneParagraph{105};
constexpr lm::BookId inOtherOrder{106};
constexpr lm::BookId withoutVerses{107};
// Book 43 is John and book 45 is Romans, as the expected citations show.
const BCVRange twoVerses{{43, 3, 16}, {43, 3, 17}};
const BCVRange oneVerse{{45, 8, 1}, {45, 8, 1}};

/// Stops the work at the given step.
struct Stopper : ILMProgressHandler {
    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float, const QString& text) override
    {
        // The title is noted before the answer is given, so the step that stops the work is in the
        // list too.
        titles += text + ";";
        // Counted down before the comparison: with 5 steps the first four calls leave 4, 3, 2 and
        // 1 and go on, and the fifth leaves 0 and stops.
        return --steps > 0;
    }
    int steps = 100;
    QString titles;
};

/// What a reader sees.
QString textOf(const CLMMemBufPtr& page)
{
    auto text = QString::fromUtf8(page->bytes());
    // Greedy, so it takes everything from the title to the end of the last style sheet.
    text.remove(QRegularExpression("<title>.*</style>", QRegularExpression::DotMatchesEverythingOption));
    // A tag becomes a space, so words on both sides of it don't run together; simplified then
    // joins the spaces. Entities aren't decoded, so an expected text has to hold "&amp;" where the
    // page does.
    return text.replace(QRegularExpression("<[^>]*>"), " ").simplified();
}

} // namespace

class PassagePagesTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    // Qt Test calls this before each row of a data-driven test as well, so a row can't pass its
    // settings on to the next.
    void init() { CLMSettings::Reset(nullptr); }
    void passagesOfSeveralBibles();
    void theUserChoosesWhatGoesAlong_data();
    void theUserChoosesWhatGoesAlong();
    void aVerseBeginsOneLine_data();
    void aVerseBeginsOneLine();
    void paragraphsAreThoseOfTheBible();
    void aChapterWithoutVersesIsCopiedWhole();
    void selectionOfABook();
    void longWorkCanBeStopped();

private:
    // Must stand before m_pages, which is built from its members; members are initialized in the
    // order of their declaration.
    TestSources m_test;
    CLMPassagePages m_pages{m_test.library, m_test.books, m_test.map, m_test.notes};
};

void PassagePagesTest::initTestCase()
{
    // Each line of a book is a reference, a tab and the text. This one lacks most of Romans 8 but
    // has its first and last verse, which is enough to tell a whole chapter from a single verse.
    m_test.addBook(kjv, "King James",
                   "43 3:16\t<sup>16</sup>For God\n43 3:17\t<sup>17</sup>For also\n45 8:1\t<sup>1</sup>There is\n"
                   "45 8:39\t<sup>39</sup>Nor height",
                   "KJV", ebcBibles);
    // Lacks John 3:17, and at Romans 8:1 it has a number without any words.
    m_test.addBook(other, "Another", "43 3:16\tBecause God\n45 8:1\t<sup>1</sup>", "ABC", ebcBibles);
    m_test.addBook(dictionary, "Words & Things", "grace\tx");
    // Only the first verse has a paragraph of its own; the other two begin with nothing but an
    // anchor.
    m_test.addBook(
        withParagraphs, "Lines",
        "43 3:16\t<p><a name=\"1\"></a>One</p>\n43 3:17\t<a name=\"2\"></a>Two\n43 3:18\t<a name=\"3\"></a>Three",
        "KJV", ebcBibles);
    // The paragraph opens in one verse and closes in the next.
    m_test.addBook(inOneParagraph, "Text", "43 3:16\t<p>One, \n43 3:17\ttwo</p>", "KJV", ebcBibles);
    // The closing praise of Romans stands at 14:24 here, while the King James numbering has it at
    // 16:25.
    m_test.addBook(inOtherOrder, "World", "45 14:24\tNow to him\n45 16:23\tGaius", "WEB", ebcBibles);
    // All the text is at verse 0, as in a chapter that isn't divided into verses.
    m_test.addBook(withoutVerses, "Old Stories", "77 1:0\tA man in Babylon", "WEB", ebcBibles);
    // The link and the font around the first word are there to show that the note reads as plain
    // words on the page.
    CLMNote note({kjv, 0}, "<a href=\"lm://bcv/1\"><font face=\"Default\">my</font></a> <i>note</i>");
    QVERIFY(m_test.notes.UpdateNote(note));
}

void PassagePagesTest::passagesOfSeveralBibles()
{
    const std::vector<BCVRange> passages{twoVerses, oneVerse};
    // No book has the id 999; it is left out without spoiling the others.
    const std::vector<lm::BookId> books{kjv, lm::BookId(999), other};
    for (const auto action : {CLMPassagePages::Action::StandardCopy, CLMPassagePages::Action::Print}) {
        const CLMMemBufPtr page = m_pages.BuildPassagePageForAction(passages, books, action);
        // The citation of the second Bible shrinks to the verse that it has, and Romans 8:1
        // disappears together with its citation, as there are no words in it.
        QCOMPARE(textOf(page), "John 3:16-17 (KJV) For God For also Romans 8:1 (KJV) There is "
                               "John 3:16 (ABC) Because God");
        QVERIFY(page->bytes().contains("<b>John 3:16-17 (KJV)</b>"));
    }
    // Without a book there is no page at all.
    QVERIFY(!m_pages.BuildPassagePageForAction(passages, {}, CLMPassagePages::Action::StandardCopy));
    // Of a verse that it leaves out, the other one has the number.
    std::vector<BCVRange> missing;
    QVERIFY(
        m_pages.BuildPassagePageForAction(passages, {other}, CLMPassagePages::Action::StandardCopy, nullptr, &missing));
    // John 3:16-17 isn't reported, although verse 17 is lacking: one verse found is enough for a
    // passage.
    QCOMPARE(missing, std::vector{oneVerse});
    // What stands apart in a Bible has its own citation, which can be typed as it is.
    const BCVRange end{{45, 16, 23, "KJV"}, {45, 16, 27, "KJV"}};
    // The range 16:23-27 in King James numbers falls apart in this Bible, so two citations come
    // first and the texts follow in the order of the range.
    QCOMPARE(textOf(m_pages.BuildPassagePageForAction({end}, {inOtherOrder}, CLMPassagePages::Action::StandardCopy)),
             "Romans 16:23 (WEB); Romans 14:24 (WEB) Gaius Now to him");
    // What the user says of the book stands once above its passages, and a chapter is headed as one.
    const BCVRange chapter{{45, 8, 0}, {45, 8, 0}};
    // Verse 0 at both ends means the whole chapter, which is cited with its full extent of 39
    // verses even though the test book holds two of them.
    QCOMPARE(
        textOf(m_pages.BuildPassagePageForAction({oneVerse, chapter}, {kjv}, CLMPassagePages::Action::EnhancedCopy)),
        "Title : King James Romans 8:1 (KJV) There is Romans 8:1-39 (KJV) There is Nor height");
}

void PassagePagesTest::theUserChoosesWhatGoesAlong_data()
{
    using Settings = LMEcSettings::CLMEcBibleSettings;
    QTest::addColumn<std::function<void(Settings&)>>("choose");
    QTest::addColumn<QString>("text");
    // The parameter turns a lambda into the std::function type that the column was declared with;
    // Qt Test checks the type of what is streamed into a row.
    const auto row = [](const char* name, std::function<void(Settings&)> choose, const char* text) {
        QTest::newRow(name) << choose << QString(text);
    };
    row(
        "at first", [](Settings&) {}, "Title : King James John 3:16-17 (KJV) For God For also");
    // The second half of such a pair switches the entry on or off. Rows that are about citations
    // use this to keep the heading of the book out of the expected text.
    const auto withoutHeader = [](Settings& settings) {
        settings.Title.value = settings.Edition.value = settings.Copyright.value = {0, false};
    };
    // The author is switched on too, but the test book was given none, so only the name of the
    // book appears.
    row(
        "one line for each place, without labels",
        [](Settings& settings) {
            settings.Author.value = settings.Title.value = {0, true};
            settings.Edition.value = settings.Copyright.value = {1, false};
            settings.bIncludeLables.value.second = false;
        },
        "King James John 3:16-17 (KJV) For God For also");
    // With the citation no longer above the text, each verse gets its own, and without parentheses
    // "(KJV)" becomes "KJV".
    row(
        "a citation for each verse",
        [=](Settings& settings) {
            withoutHeader(settings);
            settings.bAttributesAboveText.value.second = false;
            settings.bAttributesParentheses.value.second = false;
        },
        "John 3:16 KJV For God John 3:17 KJV For also");
    // Line breaks are lost in textOf, so this row checks the words and their order, not the lines.
    // The helper is captured by copy because the row runs after this function has returned.
    row(
        "a citation for each verse of a paragraph, on lines of their own",
        [=](Settings& settings) {
            withoutHeader(settings);
            settings.bAttributesAboveText.value.second = false;
            settings.bAttributesSeparateLine.value.second = true;
            CLMSettings::Instance()->m_enhanced.StandardCopySettings.bOmitBibleFormatting.value.second = false;
        },
        "John 3:16 (KJV) For God John 3:17 (KJV) For also");
    // The note follows the verse it belongs to and comes before the next one.
    row(
        "notes and no citation",
        [=](Settings& settings) {
            withoutHeader(settings);
            settings.bIncludeCitation.value.second = false;
            settings.bIncludeVerseNotes.value.second = true;
        },
        "For God Annotation for John 3:16 : my note For also");
}

void PassagePagesTest::theUserChoosesWhatGoesAlong()
{
    QFETCH(std::function<void(LMEcSettings::CLMEcBibleSettings&)>, choose);
    QFETCH(QString, text);
    // Applied here and not while the rows are made, because the settings are reset in between.
    // BuildPassageHtml isn't handed any options, so they must be in place before the call.
    choose(CLMSettings::Instance()->m_enhanced.BibleSettings);
    QCOMPARE(textOf(m_pages.BuildPassageHtml(twoVerses, kjv)), text);
}

void PassagePagesTest::aVerseBeginsOneLine_data()
{
    QTest::addColumn<bool>("isCitedAbove");
    QTest::addColumn<bool>("isPlain");
    QTest::addColumn<QString>("lines");
    QTest::newRow("plain") << true << true << "John 3:16-18 (KJV)|One|Two|Three";
    QTest::newRow("with paragraphs") << true << false << "John 3:16-18 (KJV)|One|Two|Three";
    QTest::newRow("plain, each cited") << false << true
                                       << "John 3:16 (KJV) One|John 3:17 (KJV) Two|John 3:18 (KJV) Three";
    // The first verse opens a paragraph, so its text begins a new line below the citation; the
    // other two go on behind theirs.
    QTest::newRow("with paragraphs, each cited")
        << false << false << "John 3:16 (KJV)|One|John 3:17 (KJV) Two|John 3:18 (KJV) Three";
}

void PassagePagesTest::aVerseBeginsOneLine()
{
    QFETCH(bool, isCitedAbove);
    QFETCH(bool, isPlain);
    QFETCH(QString, lines);
    LMEcSettings::CLMEcSettings& options = CLMSettings::Instance()->m_enhanced;
    // Without the title of the book, the expected lines can begin with the citation.
    options.BibleSettings.Title.value.second = false;
    options.BibleSettings.bAttributesAboveText.value.second = isCitedAbove;
    options.StandardCopySettings.bOmitBibleFormatting.value.second = isPlain;
    const CLMMemBufPtr page = m_pages.BuildPassageHtml({{43, 3, 16}, {43, 3, 18}}, withParagraphs);
    auto text = QString::fromUtf8(page->bytes());
    // Keeps what lies between the start of the body and the last closing div; the second argument
    // is a length, hence the subtraction.
    text = text.sliced(text.indexOf("<body>"), text.lastIndexOf("</div>") - text.indexOf("<body>"));
    // Line breaks and the tags of paragraphs become bars before the other tags go, so that the
    // lines can still be told apart.
    text.remove("<div class=\"passage\">")
        .replace(QRegularExpression("<br>|</?p[^>]*>"), "|")
        .remove(QRegularExpression("<[^>]*>"));
    // Only spaces around a bar are removed. Two breaks in a row stay as "||" and fail the
    // comparison, so an empty line between verses is noticed.
    QCOMPARE(text.simplified().replace(QRegularExpression(" ?\\| ?"), "|"), lines);
}

void PassagePagesTest::paragraphsAreThoseOfTheBible()
{
    CLMSettings::Instance()->m_enhanced.StandardCopySettings.bOmitBibleFormatting.value.second = false;
    const auto page =
        m_pages.BuildPassagePageForAction({twoVerses}, {inOneParagraph}, CLMPassagePages::Action::StandardCopy);
    // The two verses must come out as one paragraph, without a break where the second begins.
    QVERIFY2(page->bytes().contains("<p>One, two</p>"), page->bytes());
    // Verse 17 alone has only the closing tag of the paragraph; its text has to begin on a new
    // line after the citation all the same.
    const auto within = m_pages.BuildPassagePageForAction({{{43, 3, 17}, {43, 3, 17}}}, {inOneParagraph},
                                                          CLMPassagePages::Action::StandardCopy);
    QVERIFY2(within->bytes().simplified().contains("(KJV)</b> <br> two"), within->bytes());
}

void PassagePagesTest::aChapterWithoutVersesIsCopiedWhole()
{
    // The verses asked for aren't marked in the book, whose only text is at verse 0. The whole
    // chapter is expected, cited as 1:1-64 and not as 1:5-9.
    const BCV fifth(77, 1, 5, "WEB"), ninth(77, 1, 9, "WEB");
    const auto copy = [&] {
        return textOf(m_pages.BuildPassagePageForAction({{fifth, ninth}}, {withoutVerses},
                                                        CLMPassagePages::Action::EnhancedCopy));
    };
    // Only the end is compared, which leaves the heading about the book out of it.
    QVERIFY2(copy().endsWith("Susanna 1:1-64 (WEB) A man in Babylon"), qPrintable(copy()));
    // Asking for a citation with each verse changes nothing, as there are no single verses to
    // cite.
    CLMSettings::Instance()->m_enhanced.BibleSettings.bAttributesAboveText.value.second = false;
    QVERIFY2(copy().endsWith("Susanna 1:1-64 (WEB) A man in Babylon"), qPrintable(copy()));
}

void PassagePagesTest::selectionOfABook()
{
    // The name of the book must be escaped once, and a space that doesn't break is put between the
    // number and the word after it.
    QCOMPARE(textOf(m_pages.BuildSelectionPassageHtml("<p>Grace <sup>1</sup>is</p>", dictionary)),
             "Title : Words &amp; Things Grace 1 &nbsp;is");
    QVERIFY(!m_pages.BuildSelectionPassageHtml("x", lm::BookId(999)));
}

void PassagePagesTest::longWorkCanBeStopped()
{
    // Chapter 0 and verse 0 stand for the whole book.
    const BCVRange wholeBook{{43, 0, 0}, {43, 0, 0}};
    Stopper stopper;
    stopper.steps = 5;
    // Stopped work gives null, not the part that was finished.
    QVERIFY(!m_pages.BuildPassagePageForAction({wholeBook}, {kjv}, CLMPassagePages::Action::StandardCopy, &stopper));
    // Five titles, one for each call: the work must end at the first refusal and not ask again.
    QCOMPARE(stopper.titles, "King James;King James;King James;King James;King James;");
}

// Runs without a GUI application, so no display is needed. The moc file is included below because
// the class with Q_OBJECT is declared in this source and not in a header.
QTEST_GUILESS_MAIN(PassagePagesTest)
#include "PassagePagesTest.moc"
