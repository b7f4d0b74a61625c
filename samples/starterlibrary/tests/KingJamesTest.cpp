/*
 * Makes the first of the starter books in memory, sorts its nodes into verses, headings and
 * titles, and checks these against a list of verse counts and some known passages. The sorting
 * happens once in initTestCase(), and the tests after it read the maps and lists it has filled.
 * Where the source text is not installed, the skip there skips all of them.
 */
#include "starterlibrary/StarterLibrary.h"

#include "base/SafeFile.h"
#include "zidwriter/tests/ZidText.h"

#include <QRegularExpression>
#include <QtTest>

/// The Bible that everybody starts with, made once and looked through.
class KingJamesTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void hasEveryVerse();
    void lastVersesAreWhole();
    void headingsStandBetweenTheVerses();
    void readsLikeTheText_data();
    void readsLikeTheText();

private:
    using Verse = std::array<int, 3>;
    // Keyed by book, chapter and verse, with the New Testament at books 58 to 84.
    std::map<Verse, QString> m_verses;
    // Texts of the nodes without children. A verse among them leaves an empty string, which no
    // filter finds.
    QStringList m_headings;
    QStringList m_titles;
    std::map<Verse, int> m_lastVerses; ///< of each chapter
};

void KingJamesTest::initTestCase()
{
    const lm::StarterBook& book = lm::starterBooks().front();
    if (!book.canBeMade())
        QSKIP("its text is not installed");
    const ZidText file(std::get<0>(book.make)(book.texts).bytes());
    for (const ZidText::Node& node : file.nodes()) {
        if (node.book > 0) // the glossary has the footnotes
            m_titles += node.title;
        if (!node.hasChildren)
            m_headings += node.verse > 0 ? QString() : node.text;
        if (node.verse > 0) {
            // A verse that comes twice is refused by emplace() and fails the test here, so nothing
            // is overwritten silently.
            QVERIFY(m_verses.emplace(Verse{node.book, node.chapter, node.verse}, node.text).second);
            // The last verse in the order of the file wins, not the highest, so verses out of
            // order show up as a wrong count. The third number of the key stays 0.
            m_lastVerses[{node.book, node.chapter}] = node.verse;
        }
    }
}

void KingJamesTest::hasEveryVerse()
{
    std::map<Verse, int> expected;
    for (const QByteArray& line :
         lm::readFile(QDir::cleanPath(TEST_DATA "/../../../../data/kjv-verses.txt")).split('\n')) {
        // Field 0 is the number of the book, field 1 is passed over, and the verse count of
        // chapter 1 stands in field 2.
        const QList<QByteArray> fields = line.simplified().split(' ');
        const int book = fields.first().toInt();
        // A line that doesn't begin with a number gives book 0 and adds nothing. From 40 on the
        // books move up by 18, so 40 becomes 58 and 66 becomes 84.
        for (int chapter = 1; book > 0 && chapter + 1 < fields.size(); ++chapter)
            expected[{book < 40 ? book : book + 18, chapter}] = fields[chapter + 1].toInt();
    }
    QCOMPARE(expected.size(), 1189u);
    QCOMPARE(m_lastVerses, expected);
    // Since no verse comes twice and the last ones agree, the total shows that none is lacking
    // within a chapter.
    QCOMPARE(m_verses.size(), 31102u);
}

void KingJamesTest::lastVersesAreWhole()
{
    // The marks that close chapters and books share the last verse with its words.
    static const QRegularExpression note("\\[\\[.*?\\] ");
    for (const auto& [chapter, verse] : m_lastVerses) {
        const QString text = m_verses[{chapter[0], chapter[1], verse}].remove(note).trimmed();
        QVERIFY2(QString(".?!:;,)").contains(text.back()), qPrintable(text));
    }
}

void KingJamesTest::headingsStandBetweenTheVerses()
{
    for (const auto& [place, text] : m_verses)
        QVERIFY2(!text.contains("GIMEL") && !text.contains("Written from Rome"), qPrintable(text));
    // The number between the words is optional, so both "A Psalm of David" and one with a number
    // in braces count.
    QCOMPARE(m_headings.filter(QRegularExpression("A Psalm(\\{H\\d+\\})? of David")).size(), 56);
    QCOMPARE(m_titles.filter("Genesis"), QStringList("Genesis"));
}

void KingJamesTest::readsLikeTheText_data()
{
    QTest::addColumn<int>("book");
    QTest::addColumn<int>("chapter");
    QTest::addColumn<int>("verse");
    QTest::addColumn<QString>("part");
    QTest::newRow("Strong's numbers") << 1 << 1 << 1 << "In the beginning{H7225} God{H430} created{H1254} the heaven";
    QTest::newRow("a mark closed that was never opened")
        << 2 << 6 << 3 << "but by my name{H8034} JEHOVAH{H3068} was I not known";
    QTest::newRow("a mark that ends within its word") << 60 << 8 << 25 << "they being afraid{G5399} wondered{G2296}";
    QTest::newRow("a mark that cuts a word") << 76 << 3 << 3 << "inasmuch";
    // Two numbers in a row have a blank between them, though the first one is joined to its word.
    QTest::newRow("a word in two marks") << 62 << 1 << 12 << "a sabbath day's{G4521} {G2192} journey{G3598}";
    QTest::newRow("a psalm begins below its title") << 19 << 23 << 1 << ">The LORD{H3068} <";
    QTest::newRow("the last words") << 84 << 22 << 21 << "{G3956}. Amen{G281}. ";
}

void KingJamesTest::readsLikeTheText()
{
    QFETCH(int, book);
    QFETCH(int, chapter);
    QFETCH(int, verse);
    QFETCH(QString, part);
    // A verse that doesn't exist reads as an empty text here, so the test fails instead of
    // throwing.
    const QString text = m_verses[{book, chapter, verse}];
    QVERIFY2(text.contains(part), qPrintable(text));
}

QTEST_GUILESS_MAIN(KingJamesTest)
#include "KingJamesTest.moc"
