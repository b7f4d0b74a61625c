/*
 * Feeds damaged books to the reader and checks two things: it must come through without a crash,
 * and it must tell where text is missing instead of giving half an answer. The tests build a book,
 * spoil its bytes or its file and ask the reader for its contents. Those about survival use
 * read(), which asks for a bit of everything through readAll(); others look for the note on the
 * page or for a FileError from the search.
 */
#include "SmallBook.h"

#include "base/SafeFile.h"
#include "volcore/CoreDeco.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QtEndian>

namespace
{

/// A book with something of everything.
SmallBook fullBook()
{
    using Kind = SmallBook::Kind;
    SmallBook book;
    book.header[42] = 1;
    book.keys = {{1030, "The Bible"}};
    const int red = book.styleOf(0, book.font("Arial", 20, 17, book.colour(255, 0, 0), 1));
    const int frame = book.rectangle({1, 0, 1, 0, 0, 0, 5, 25, 0, 0});
    book.node(0, {}, SmallBook::Children, "Bible");
    book.node(1, {1, 0, 0}, SmallBook::Children | SmallBook::Page);
    book.node(2, {1, 1, 0}, SmallBook::Children | SmallBook::Page | SmallBook::Paragraph);
    book.node(3, {1, 1, 1}).style(0).words("In the beginning God").words("H430", Kind::Strongs).style(red);
    book.link(1, "[1,1,2]").words("see").mark(Kind::LinkEnd).words("the \t x \r y");
    book.node(3, {1, 1, 2}).mark(Kind::TableStart).mark(Kind::RowStart).cell(1440, frame, 2).words("God");
    book.mark(Kind::CellEnd).mark(Kind::RowEnd).mark(Kind::TableEnd).words("\u05D1\u05D0\u05B8", Kind::Word, 5);
    book.glossary("Ark").words("A ship");
    return book;
}

/// Asks a book for all it has. It may answer anything, but must answer.
void readAll(const CCoreDeco& reader)
{
    // A damaged header may claim millions of nodes. Ten are more than fullBook() has, and they
    // keep each of the many passes short.
    for (int node = 0; node < std::min(reader.TreeGlos(), 10); ++node) {
        reader.TreeHtml(node);
        reader.LocoFind(reader.LocoInit(node));
        reader.TreeView(node);
    }
    const RFindInfo found = reader.FindTerm("g*d the", FindFlag::AnyWord);
    reader.TreeHtml(0, {}, found.words);
    for (const RFindList& hit : found.nodes)
        reader.FindLine(hit.position, 100);
    reader.FindTerm("Genesis 1:2", FindFlag::Reference);
    reader.FindTerm("the beginning", FindFlag::Phrase | FindFlag::ThisChapter, 3);
    reader.TreeFind("genesis\\1", CCoreDeco::Find::Path);
    reader.TreeFind("ark", CCoreDeco::Find::Glossary);
    reader.BookData(1030);
    for (auto words = reader.LangInit(1); words.LangNext();) {
    }
    const RPlanData plan = reader.PlanCalc({.sections = {{1, 84}}, .duration = RPlanWish::Week});
    for (std::size_t day = 0; day < plan.dayCount(); ++day)
        reader.PlanTree(plan, day, 0);
}

} // namespace

/// Means most when run with the address sanitizer.
class DamageTest : public QObject
{
    Q_OBJECT

private slots:
    void outlivesAnyChangedByte();
    void outlivesACutText();
    void tellsThatItCantFindAll();
    void tellsThatAnOpenFileWasCut();
    void tellsThatAnotherBookTookTheFile();
    void endsAPageThatIsOnlyZeros();
    void outlivesATreeWithoutRoot();
    void findsTheWordsBehindADamagedOne();

private:
    void write(const QByteArray& bytes);
    /// Whether the book opens.
    bool read() const;

    QTemporaryDir m_folder;
};

void DamageTest::write(const QByteArray& bytes)
{
    QFile file(m_folder.filePath("book.zid"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    QCOMPARE(file.write(bytes), bytes.size());
}

bool DamageTest::read() const
{
    CCoreDeco reader;
    if (reader.BookOpen(m_folder.filePath("book.zid")) != CCoreDeco::Result::Ok ||
        reader.FileOpen() != CCoreDeco::Result::Ok)
        return false;
    // A FileError counts as an answer. Any other exception gets out and fails the test.
    try {
        readAll(reader);
    } catch (const lm::FileError&) { // it tells that it can't be searched
    }
    return true;
}

void DamageTest::outlivesAnyChangedByte()
{
    const QByteArray book = fullBook().bytes();
    write(book);
    QVERIFY(read());
    // Stays open so that one byte is changed in place instead of the whole file being written
    // anew; unbuffered, so that read() meets the change at once.
    QFile file(m_folder.filePath("book.zid"));
    QVERIFY(file.open(QIODevice::ReadWrite | QIODevice::Unbuffered));
    const auto change = [&file](int offset, char byte) { QVERIFY(file.seek(offset) && file.putChar(byte)); };
    for (int i = 0; i < book.size(); ++i) {
        if (i == 1048)
            i += 7168; // letters of words only
        // The lowest bit, the highest and all eight: a byte of 0x05 becomes 0x04, 0x85 and 0xFA.
        for (const char bits : {'\x01', '\x80', '\xFF'}) {
            change(i, static_cast<char>(book[i] ^ bits));
            // The result doesn't matter, since many changes rightly keep the book from opening.
            read();
        }
        // Put back, so that only one byte is wrong at a time; the last read() below shows that all
        // of them were.
        change(i, book[i]);
    }
    QVERIFY(read());
}

void DamageTest::outlivesACutText()
{
    // The text stands at the end of the file; the header says how long it is.
    const QByteArray book = fullBook().bytes();
    constexpr int textSize = 4 * 29;
    // Only the lowest byte of the size is used. Since cut never exceeds it, the subtraction below
    // needs no borrow from the next byte: with 40 there, a cut of 40 leaves 0.
    for (int cut = 1; cut <= static_cast<quint8>(book[textSize]); ++cut) {
        QByteArray cutBook = book.chopped(cut);
        write(cutBook);
        // First the file is shorter than its header says and must be refused. Then the header
        // agrees, and the text just ends early, perhaps in the middle of a table.
        QVERIFY(!read());
        cutBook[textSize] = static_cast<char>(cutBook[textSize] - cut);
        write(cutBook);
        QVERIFY(read());
    }
}

/// What stands behind the damage would count as not found, or be found elsewhere.
void DamageTest::tellsThatItCantFindAll()
{
    const QByteArray book = fullBook().bytes();
    // The header holds the starts of the parts as 32-bit little-endian numbers from byte 4 * 31
    // on: number 6 stands at byte 148, number 10 at 164.
    const auto heap = [&book](int number) { return qFromLittleEndian<qint32>(book.data() + 4 * (31 + number)); };
    constexpr int tree = 6, text = 10, nodeSize = 8;
    // The fourth node begins elsewhere; the text has a word that the dictionary lacks.
    for (const auto& [place, bytes] :
         {std::pair(heap(tree) + 3 * nodeSize, "\x01"), std::pair(heap(text) + 2, "\xFF\xFF\xFF")}) {
        write(QByteArray(book).replace(place, qstrlen(bytes), bytes));
        CCoreDeco reader;
        QCOMPARE(reader.BookOpen(m_folder.filePath("book.zid")), CCoreDeco::Result::Ok);
        QCOMPARE(reader.FileOpen(), CCoreDeco::Result::Ok);
        QVERIFY_EXCEPTION_THROWN(reader.FindTerm("God", {}), lm::FileError);
        QVERIFY(reader.TreeHtml(1).contains("The text can't be read any further"));
    }
}

void DamageTest::tellsThatAnOpenFileWasCut()
{
    // So much that what is missing would take long to write as a page of empty words.
    SmallBook book;
    book.node(0, {}, SmallBook::Children | SmallBook::Page, "Bible");
    for (int i = 0; i < 10'000; ++i)
        book.words("God");
    write(book.bytes());
    CCoreDeco reader;
    QCOMPARE(reader.BookOpen(m_folder.filePath("book.zid")), CCoreDeco::Result::Ok);
    QCOMPARE(reader.FileOpen(), CCoreDeco::Result::Ok);
    const QByteArray page = reader.TreeHtml(0);
    // The reader has loaded the book by now and goes by its old size; 8300 bytes leave the start
    // of the file but little of the ten thousand words.
    QVERIFY(QFile::resize(m_folder.filePath("book.zid"), 8300));
    const QByteArray cutPage = reader.TreeHtml(0);
    QVERIFY(cutPage.contains("The text can't be read any further"));
    QVERIFY(cutPage.size() < page.size());
    QVERIFY_EXCEPTION_THROWN(reader.FindTerm("God", {}), lm::FileError);
}

/// Its words would be taken for those of the open book.
void DamageTest::tellsThatAnotherBookTookTheFile()
{
    SmallBook book;
    book.node(0, {}, SmallBook::Children | SmallBook::Page, "Bible").words("God so loved");
    write(book.bytes());
    CCoreDeco reader;
    QCOMPARE(reader.BookOpen(m_folder.filePath("book.zid")), CCoreDeco::Result::Ok);
    QCOMPARE(reader.FileOpen(), CCoreDeco::Result::Ok);
    // words() adds to the same book, so the new file begins much like the old one and has a longer
    // text.
    write(book.words("the world").bytes());
    QVERIFY(reader.TreeHtml(0).contains("The text can't be read any further"));
    QVERIFY_EXCEPTION_THROWN(reader.FindTerm("God", {}), lm::FileError);
}

/// As a copy has them that was broken off. They would be read up to the end of the book.
void DamageTest::endsAPageThatIsOnlyZeros()
{
    SmallBook book;
    book.words("God"); // which is what zeros mean, as the first word of all
    book.node(0, {}, SmallBook::Children | SmallBook::Page, "Bible");
    // Half bytes to bytes, rounded up: at position 7 the last one used lies in byte 3, and the
    // zeros begin at byte 4. The text before them stays whole.
    const quint32 firstZero = (book.position() + 1) / 2;
    book.node(1, {1, 0, 0}, SmallBook::Page).words("so loved").node(1, {2, 0, 0}, SmallBook::Page);
    for (int i = 0; i < 10'000; ++i)
        book.words("the");
    QByteArray bytes = book.bytes();
    const auto text = qFromLittleEndian<qint32>(bytes.data() + 4 * (31 + 10));
    std::fill(bytes.begin() + text + firstZero, bytes.end(), '\0');
    write(bytes);
    CCoreDeco reader;
    QCOMPARE(reader.BookOpen(m_folder.filePath("book.zid")), CCoreDeco::Result::Ok);
    QCOMPARE(reader.FileOpen(), CCoreDeco::Result::Ok);
    const QByteArray page = reader.TreeHtml(0);
    QVERIFY(page.contains("The text can't be read any further"));
    // The page may show a few before the reader gives up, but not the thousands that the zeros
    // would yield.
    QVERIFY(page.count("God") < 20);
}

void DamageTest::outlivesATreeWithoutRoot()
{
    SmallBook book;
    // Both nodes have level 3 and nothing above them. A walk back to a chapter or book finds none
    // and has to stop at node 0; FindSect, for one, does so by its test for first > 0.
    book.node(3, {1, 1, 1}).words("God").node(3, {1, 1, 2}).words("the");
    write(book.bytes());
    QVERIFY(read());
}

void DamageTest::findsTheWordsBehindADamagedOne()
{
    QByteArray bytes = fullBook().bytes();
    const qsizetype place = bytes.indexOf("beginning");
    QVERIFY(place > 0);
    // Breaks the word off after begin. The words behind it must keep their places, or God would be
    // sought under another index.
    bytes[place + 5] = '\0';
    write(bytes);
    CCoreDeco reader;
    QCOMPARE(reader.BookOpen(m_folder.filePath("book.zid")), CCoreDeco::Result::Ok);
    QCOMPARE(reader.FileOpen(), CCoreDeco::Result::Ok);
    const RFindInfo found = reader.FindTerm("God", FindFlag::AnyWord);
    QCOMPARE(found.nodes.size(), 2u);
    QCOMPARE(found.nodes[0].node, 3);
    QCOMPARE(found.nodes[1].node, 4);
}

QTEST_GUILESS_MAIN(DamageTest)
#include "DamageTest.moc"
