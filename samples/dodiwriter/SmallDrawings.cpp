/*
 * Builds two small vector drawings with a word in them, one as a "wmf" and one as an "emf", byte
 * by byte and without a graphics library. Each is a list of records that make a pen, a brush and a
 * font, take them up and draw. The header comes first in the file but is made last, as it tells
 * the size of all records.
 */
#include "dodiwriter/SmallDrawings.h"

#include "base/Bytes.h"

namespace lm
{

namespace
{

// Red is the lowest byte here, the other way round than in RichText: 0x78DCFF is red 0xFF, green
// 0xDC and blue 0x78.
constexpr int blue = 0x800000, sand = 0x78DCFF;
constexpr char face[] = "Times New Roman";

// Writes each number in the width of the type given, so shorts() takes two bytes for each and
// longs() four.
template <class Number>
QByteArray numbers(std::initializer_list<int> list)
{
    ByteWriter out;
    for (const int number : list)
        out(static_cast<Number>(number));
    return out.bytes;
}
constexpr auto shorts = numbers<qint16>;
constexpr auto longs = numbers<qint32>;

// Adds zeros up to the next multiple of the unit: 3 bytes become 4 with a unit of 2, while 4 stay
// as they are.
QByteArray filledUp(QByteArray bytes, int unit)
{
    while (bytes.size() % unit != 0)
        bytes += '\0';
    return bytes;
}

/// Records of a "wmf" count themselves in words of two bytes.
QByteArray wmfRecord(quint16 function, const QByteArray& content = {})
{
    constexpr int headWords = 3;
    // The head is a long and a short, three words. The content must have an even number of bytes:
    // one short makes a record of 4 words.
    return longs({headWords + int(content.size()) / 2}) + shorts({function}) + content;
}

/// Records of an "emf" count themselves in bytes.
QByteArray emfRecord(int type, const QByteArray& content)
{
    // The 8 bytes are the type and the size itself, so a content of one long makes 12.
    return longs({type, 8 + int(content.size())}) + content;
}

} // namespace

QByteArray smallWmf(const QByteArray& word, quint8 characterSet)
{
    // The character set is the second byte of its pair, hence the shift: 0xA1 is written as
    // 0xA100. The name of the face keeps its closing zero.
    const QByteArray font = shorts({-300, 0, 0, 0, 400, 0, characterSet << 8, 0, 0}) + filledUp({face, sizeof face}, 2);
    const QByteArray records[] = {
        wmfRecord(0x0103, shorts({8})),          // each direction has a scale of its own
        wmfRecord(0x020B, shorts({0, 0})),       // origin
        wmfRecord(0x020C, shorts({1000, 2000})), // height and width
        wmfRecord(0x02FA, shorts({0, 20, 0}) + longs({blue})),
        wmfRecord(0x02FC, shorts({0}) + longs({sand}) + shorts({0})),
        wmfRecord(0x02FB, font),
        wmfRecord(0x012D, shorts({0})), // pen, brush and font are taken up
        wmfRecord(0x012D, shorts({1})),
        wmfRecord(0x012D, shorts({2})),
        wmfRecord(0x041B, shorts({980, 1980, 20, 20})),
        wmfRecord(0x0418, shorts({800, 1900, 200, 1300})),
        wmfRecord(0x0521, shorts({int(word.size())}) + filledUp(word, 2) + shorts({350, 100})),
        wmfRecord(0),
    };
    QByteArray all;
    qsizetype largest = 0;
    for (const QByteArray& record : records) {
        all += record;
        // The header also tells the size of the largest record.
        largest = std::max(largest, record.size());
    }
    // The header counts itself: six shorts and longs make 3 + 2 + 1 + 2 + 1 = 9 words. All sizes
    // in it are in words, so bytes are halved.
    constexpr int headWords = 9;
    constexpr int objects = 3;
    return shorts({1, headWords, 0x0300}) + longs({headWords + int(all.size()) / 2}) + shorts({objects}) +
           longs({int(largest) / 2}) + shorts({0}) + all;
}

QByteArray smallEmf(const QString& word)
{
    QByteArray faceLetters;
    for (const char letter : QByteArrayView(face))
        faceLetters += shorts({letter});
    // The name has a fixed field of 32 letters of two bytes, the unused ones zero.
    faceLetters.resize(64, 0);
    QByteArray text;
    for (const QChar letter : word)
        text += shorts({letter.unicode()});
    // The distances behind the text must start at a multiple of 4: three letters take 6 bytes and
    // are filled up to 8. The count of letters is still that of the word.
    text = filledUp(text, 4);
    const int letters = int(word.size());
    // Counted from the start of the text record: 8 bytes of head and 17 longs make 76. If a long
    // is added there, this has to change too.
    constexpr int textStart = 76;
    constexpr int one = 0x3F800000; // as a floating-point number
    QByteArray distances;
    // One distance for each letter, so their number must equal the count in the record.
    for (int i = 0; i < letters; ++i)
        distances += longs({15});

    // The first number of each of the three objects is the one by which it is taken up below.
    const QByteArray records[] = {
        emfRecord(38, longs({1, 0, 1, 0, blue})),
        emfRecord(39, longs({2, 0, sand, 0})),
        emfRecord(82, longs({3, -30, 0, 0, 0, 400, 0, 0}) + faceLetters),
        emfRecord(37, longs({1})), // pen, brush and font are taken up
        emfRecord(37, longs({2})),
        emfRecord(37, longs({3})),
        emfRecord(43, longs({2, 2, 198, 98})),
        emfRecord(42, longs({130, 20, 190, 80})),
        emfRecord(84, longs({0, 0, -1, -1, 1, one, one, 10, 35, letters, textStart, 0, 0, 0, -1, -1,
                             textStart + int(text.size())}) +
                          text + distances),
        emfRecord(14, longs({0, 16, 20})),
    };
    QByteArray all;
    for (const QByteArray& record : records)
        all += record;
    // 8 bytes of record head and the 20 longs below. The size of the file and the number of
    // records both include this header, hence the + 1.
    constexpr int headSize = 88;
    // One more than the three made above, since number 0 is counted too.
    constexpr int objects = 4;
    // the size in pixels and hundredths of a millimetre, then the screen's
    return emfRecord(1, longs({0,
                               0,
                               199,
                               99,
                               0,
                               0,
                               5292,
                               2646,
                               0x464D4520,
                               0x10000,
                               headSize + int(all.size()),
                               int(std::size(records)) + 1,
                               objects,
                               0,
                               0,
                               0,
                               1920,
                               1080,
                               508,
                               286})) +
           all;
}

} // namespace lm
