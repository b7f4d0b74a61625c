/*
 * Tests the reader on small books that are built in memory, saved to a temporary folder and opened
 * from there. init() opens the same small Bible before every test and every row of data, so a test
 * may open another book without harm to the next. Many node numbers, header values and names
 * expected below come from smallBible() and have to change together with it.
 */
#include "SmallBook.h"

#include "volcore/CoreDeco.h"
#include "volcore/TokenStream.h"

#include <QTemporaryDir>
#include <QTest>

namespace
{

using Find = CCoreDeco::Find;
using NameType = CCoreDeco::NameType;

SmallBook smallBible()
{
    // Nodes are numbered in the order they are added: 0 is the root, 1 Genesis with chapter 2 and
    // verses 3 and 4, then chapter 5 with verse 6; 7 is 1 Matthew with chapter 8 and verse 9, and
    // 10 is the glossary entry. A node put in between shifts the numbers that the tests expect.
    SmallBook book;
    book.header = {{42, 1}, {5, 0x03190114}, {218 + 1, 7}};
    // 1030 stands here twice; readsTheHeader() expects the first of them.
    book.keys = {{1030, "The Bible"}, {1050, "KJV"}, {1030, "Another"}};
    book.node(0, {0, 0, 0}, SmallBook::Children, "Holy Bible");
    book.node(1, {1, 0, 0}, SmallBook::Children | SmallBook::Page);
    book.node(2, {1, 1, 0}, SmallBook::Children | SmallBook::Page);
    book.node(3, {1, 1, 1}).style(0).words("In the beginning");
    book.node(3, {1, 1, 2}).style(0).words("And the earth");
    book.node(2, {1, 2, 0}, SmallBook::Children | SmallBook::Page);
    book.node(3, {1, 2, 1}).style(0).words("Thus the heavens");
    book.node(1, {58, 0, 0}, SmallBook::Children | SmallBook::Page, "1 Matthew");
    book.node(2, {58, 1, 0}, SmallBook::Children | SmallBook::Page, "1 Matthew 1");
    book.node(3, {58, 1, 1}).style(0).words("The book");
    book.glossary("Ark").style(0).words("A ship");
    return book;
}

} // namespace

class CoreDecoTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void refusesWhatIsNoBook_data();
    void refusesWhatIsNoBook();
    void readsTheHeader();
    void readsTokensOfEveryLength();
    void readsWordsFromBothPlaces();
    void walksTheTree();
    void namesPassages_data();
    void namesPassages();
    void findsNodes_data();
    void findsNodes();
    void findsAPlaceAgain();
    void listsTheWordsOfALanguage();

private:
    void open(const SmallBook& book);

    // Members go in reverse order: the reader first, then the folder with the files that it reads.
    QTemporaryDir m_folder;
    CCoreDeco m_reader;
};

void CoreDecoTest::init()
{
    open(smallBible());
}

void CoreDecoTest::open(const SmallBook& book)
{
    QCOMPARE(m_reader.BookOpen(book.save(m_folder.filePath("small.zid"))), CCoreDeco::Result::Ok);
    QCOMPARE(m_reader.FileOpen(), CCoreDeco::Result::Ok);
}

void CoreDecoTest::refusesWhatIsNoBook_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<CCoreDeco::Result>("opened");
    QTest::addColumn<CCoreDeco::Result>("loaded");

    using Result = CCoreDeco::Result;
    const QByteArray book = smallBible().bytes();
    // The last column counts only where opening gives Ok; elsewhere it isn't looked at.
    QTest::newRow("empty") << QByteArray() << Result::Unreadable << Result::Ok;
    // One byte less than 1048 and the 7168 bytes of letters behind them.
    QTest::newRow("half a header") << book.left(8215) << Result::Unreadable << Result::Ok;
    QTest::newRow("other magic") << QByteArray("\x99").append(book.mid(1)) << Result::NotZid << Result::Ok;
    // The start of the file is whole, so it opens; the missing last byte shows only when the book
    // is loaded.
    QTest::newRow("cut off") << book.left(book.size() - 1) << Result::Ok << Result::Damaged;
}

void CoreDecoTest::refusesWhatIsNoBook()
{
    QFETCH(QByteArray, bytes);
    QFETCH(CCoreDeco::Result, opened);
    QFETCH(CCoreDeco::Result, loaded);

    QFile file(m_folder.filePath("broken.zid"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(bytes);
    file.close();
    QCOMPARE(m_reader.BookOpen(file.fileName()), opened);
    if (opened == CCoreDeco::Result::Ok)
        QCOMPARE(m_reader.FileOpen(), loaded);
    QCOMPARE(m_reader.BookOpen(m_folder.filePath("missing.zid")), CCoreDeco::Result::Unreadable);
}

void CoreDecoTest::readsTheHeader()
{
    QCOMPARE(m_reader.BookKind(), 1);
    QCOMPARE(m_reader.ReadVHID(), 0x03190114u);
    QCOMPARE(m_reader.LangSize(1), 7);
    QCOMPARE(m_reader.BookData(1030), "The Bible");
    QCOMPARE(m_reader.BookData(1040), "");
}

void CoreDecoTest::readsTokensOfEveryLength()
{
    // One half byte, two, three and five; the last begins in the middle of a byte.
    SmallBook book;
    book.node(1, {1, 1, 1}, 0, "a b");
    book.skipDictionary(67);
    book.words("c");
    book.skipDictionary(1091);
    book.words("d");
    book.skipDictionary(1093 + 0x2A5F1);
    // Positions count half bytes, so an odd one lies in the middle of a byte, and that is where "e
    // f" starts.
    while (book.position() % 2 == 0)
        book.words("a");
    book.words("e f");
    open(book);

    lm::BookFile file(m_folder.filePath("small.zid"));
    file.load();
    lm::TokenStream tokens(file, TokenPosition{0});
    QByteArray text;
    for (Token token = tokens.next(); token; token = tokens.next())
        text += QByteArray::fromStdString(std::string(file.word(token.word)));
    QCOMPARE(text.replace("a", ""), "bcdef");
}

void CoreDecoTest::readsWordsFromBothPlaces()
{
    // Words that start before 6912 come out of the header, the others out of their own part of the file.
    SmallBook book;
    book.node(1, {1, 1, 1});
    // The word a starts at 6910 and b, behind one letter and one more byte, at 6912. The header
    // has both, and its copies are changed to capitals below. A comes from there, as 6910 lies
    // under the limit, while b stays small because the other part of the file was left alone.
    book.skipDictionary(0, 6910);
    book.words("a b");
    QByteArray bytes = book.bytes();
    bytes[1048 + 6910] = 'A';
    bytes[1048 + 6912] = 'B';
    QFile file(m_folder.filePath("words.zid"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(bytes);
    file.close();
    QCOMPARE(m_reader.BookOpen(file.fileName()), CCoreDeco::Result::Ok);
    QCOMPARE(m_reader.FileOpen(), CCoreDeco::Result::Ok);
    QCOMPARE(m_reader.ListName(WordIndex{2}), "A");
    QCOMPARE(m_reader.ListName(WordIndex{3}), "b");
}

void CoreDecoTest::walksTheTree()
{
    QCOMPARE(m_reader.TreeSize(), 10);
    QCOMPARE(m_reader.TreeGlos(), 11);
    QVERIFY(m_reader.TreePage(10)); // entries of the glossary are pages
    QVERIFY(!m_reader.TreePage(4));
    // Verse 4 has no Page flag and is shown with its chapter, node 2; entry 10 is a page itself.
    // Numbers far outside the tree come back unchanged.
    QCOMPARE(m_reader.TreeView(4), 2);
    QCOMPARE(m_reader.TreeView(10), 10);
    QCOMPARE(m_reader.TreeView(2'000'000'000), 2'000'000'000);
    QCOMPARE(m_reader.TreeLeaf(2'000'000'000), 2'000'000'000);
    // Verse 6 leads to chapter 5, and that to book 1. The book leads to itself: only the root
    // stands above it, which has no Page flag.
    QCOMPARE(m_reader.TreeLeaf(6), 5);
    QCOMPARE(m_reader.TreeLeaf(5), 1);
    QCOMPARE(m_reader.TreeLeaf(1), 1);
    QVERIFY(m_reader.TreeVers(1, CCoreDeco::VerseLevel::Book));
    QVERIFY(m_reader.TreeVers(5, CCoreDeco::VerseLevel::Chapter));
    QVERIFY(m_reader.TreeVers(6, CCoreDeco::VerseLevel::Verse));
    QVERIFY(!m_reader.TreeVers(6, CCoreDeco::VerseLevel::Chapter));
    QCOMPARE(m_reader.TreeName(0), "Holy Bible");
    QCOMPARE(m_reader.TreeName(3), "Genesis 1:1"); // no title of its own
    QCOMPARE(m_reader.TreeName(11), "");
}

void CoreDecoTest::namesPassages_data()
{
    QTest::addColumn<int>("bookKind");
    QTest::addColumn<int>("book");
    QTest::addColumn<int>("chapter");
    QTest::addColumn<int>("verse");
    QTest::addColumn<NameType>("type");
    QTest::addColumn<QString>("name");

    QTest::newRow("verse") << 1 << 1 << 1 << 1 << NameType::Long << "Genesis 1:1";
    QTest::newRow("short") << 1 << 1 << 1 << 1 << NameType::Short << "Gen 1:1";
    // With book 85 the chapter serves as the day of the month.
    QTest::newRow("date") << 1 << 85 << 3 << 0 << NameType::Long << "January 3";
    QTest::newRow("last step: verse") << 1 << 1 << 2 << 3 << NameType::LastStep << "3";
    QTest::newRow("last step: chapter") << 1 << 1 << 2 << 0 << NameType::LastStep << "2";
    QTest::newRow("last step: book") << 1 << 84 << 0 << 0 << NameType::LastStep << "Rev";
    // There is no name for 141, so just the blank and the chapter remain.
    QTest::newRow("unknown book") << 1 << 141 << 2 << 0 << NameType::Long << " 2";
    QTest::newRow("last chapter of a novel") << 1 << 140 << 0 << 0 << NameType::Short << "Ch40";
    QTest::newRow("novel") << 8 << 101 << 0 << 0 << NameType::Long << "Novel";
    // Kind 9 leaves out chapter and verse, and gives the short name even for Long.
    QTest::newRow("book names only") << 9 << 1 << 2 << 3 << NameType::Long << "Gen";
}

void CoreDecoTest::namesPassages()
{
    QFETCH(int, bookKind);
    QFETCH(int, book);
    QFETCH(int, chapter);
    QFETCH(int, verse);
    QFETCH(NameType, type);
    QFETCH(QString, name);

    SmallBook file;
    file.header[42] = bookKind;
    open(file);
    const RSync sync{static_cast<std::uint8_t>(book), static_cast<std::uint8_t>(chapter),
                     static_cast<std::uint8_t>(verse)};
    QCOMPARE(QString::fromStdString(m_reader.SyncName(sync, type)), name);
}

void CoreDecoTest::findsNodes_data()
{
    QTest::addColumn<Find>("what");
    QTest::addColumn<QString>("text");
    QTest::addColumn<int>("node");

    QTest::newRow("passage") << Find::Sync << "[1,2,1]" << 6;
    QTest::newRow("chapter") << Find::Sync << "1,2,0" << 5;
    QTest::newRow("missing passage") << Find::Sync << "[1,3,1]" << -1;
    // 257 cut down to one byte is 1, which would give node 3, the verse 1,1,1.
    QTest::newRow("not 1,1,1") << Find::Sync << "257,1,1" << -1;
    QTest::newRow("two numbers") << Find::Sync << "1,1" << -1;
    QTest::newRow("title") << Find::Title << "[holy bible]" << 0;
    QTest::newRow("glossary entry") << Find::Glossary << "ARK" << 10;
    QTest::newRow("not in the tree") << Find::Title << "Ark" << -1;
    QTest::newRow("path") << Find::Path << "Genesis\\Genesis 2" << 5;
    QTest::newRow("path with numbers") << Find::Path << "genesis\\2" << 5;
    QTest::newRow("numbered title") << Find::Path << "1 Matthew\\1" << 8;
    // 1 Kings and 1 Matthew both begin with a 1, and Genesis is book 1; the number alone must not
    // be enough.
    QTest::newRow("another book with the same number") << Find::Path << "1 Kings" << -1;
    // Genesis has only two chapters here. The part that does fit, node 1, must not be given
    // instead.
    QTest::newRow("path that ends early") << Find::Path << "Genesis\\3" << -1;
}

void CoreDecoTest::findsNodes()
{
    QFETCH(Find, what);
    QFETCH(QString, text);
    QFETCH(int, node);
    QCOMPARE(m_reader.TreeFind(text.toStdString(), what).value_or(-1), node);
}

void CoreDecoTest::findsAPlaceAgain()
{
    RLocoData place = m_reader.LocoInit(9);
    QCOMPARE(place.path, "1 Matthew\\1 Matthew 1\\Matthew 1:1");
    QCOMPARE(m_reader.LocoFind(place), 9);
    // A place can be found by its node, its passage or its path. Taking away one after the other
    // shows that the rest is enough, down to the path alone.
    place.node.reset();
    QCOMPARE(m_reader.LocoFind(place), 9);
    place.sync = {};
    QCOMPARE(m_reader.LocoFind(place), 9);
    QCOMPARE(m_reader.LocoFind({}), std::nullopt);
}

void CoreDecoTest::listsTheWordsOfALanguage()
{
    SmallBook book;
    // Language 4 stands with alpha, the comma and beta. The comma is Text and not Word, so the
    // list must leave it out; past its end the answer stays nullopt.
    book.node(1, {}).words("alpha", SmallBook::Word, 4).words("one two").words(",", SmallBook::Text, 4);
    book.words("beta", SmallBook::Word, 4);
    open(book);

    auto greek = m_reader.LangInit(4);
    QCOMPARE(greek.LangNext(), "alpha");
    QCOMPARE(greek.LangNext(), "beta");
    QCOMPARE(greek.LangNext(), std::nullopt);
    QCOMPARE(greek.LangNext(), std::nullopt);
    QCOMPARE(m_reader.LangInit(0).LangNext(), std::nullopt);
}

QTEST_GUILESS_MAIN(CoreDecoTest)
#include "CoreDecoTest.moc"
