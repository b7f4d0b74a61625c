/*
 * Packs ascending numbers into bits, highest bit of a byte first, and unpacks them again. A number
 * is kept as its distance from the one before: a 1 for each whole gap in it, a 0, then the
 * remainder. Both directions work out from the gap which remainders are short, so reading needs
 * the same gap and the same previous number as writing; neither is stored here.
 */
#include "voldata/Golomb.h"

#include <bit>
#include <cmath>

namespace lm::dodi
{

namespace
{

class BitReader
{
public:
    explicit BitReader(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }
    bool atEnd() const { return m_at >= m_bytes.size() * 8; }
    /// 0 behind the end.
    unsigned bit()
    {
        const qint64 at = m_at++;
        return at < m_bytes.size() * 8 ? uchar(m_bytes[at / 8]) >> (7 - at % 8) & 1 : 0;
    }

private:
    const QByteArrayView m_bytes;
    qint64 m_at = 0;
};

class BitWriter
{
public:
    explicit BitWriter(QByteArray& bytes)
        : m_bytes(bytes)
    {
    }
    void write(quint32 value, int count)
    {
        for (int i = count - 1; i >= 0; --i) {
            // Counts from 0 in each writer, so its bits begin in a new byte behind what the array
            // holds already.
            if (m_used++ % 8 == 0)
                m_bytes.append('\0');
            m_bytes.back() = char(m_bytes.back() | (value >> i & 1) << (7 - (m_used - 1) % 8));
        }
    }

private:
    QByteArray& m_bytes;
    int m_used = 0;
};

/// What a number leaves when divided by the gap is written in `bits` bits, or one less when below `shorter`.
struct Remainders {
    // For gap 5, bits is 3 and shorter is 8 - 5 = 3: remainders 0 to 2 take two bits, 3 and 4 are
    // written as 6 and 7 in three. For gap 1 both are 0, and a remainder takes no bits.
    explicit Remainders(quint32 gap)
        : bits(int(std::bit_width(2 * quint64(gap) - 1)) - 1)
        , shorter(quint32((quint64(1) << bits) - gap))
    {
    }
    const int bits;
    const quint32 shorter;
};

} // namespace

quint32 expectedGap(quint32 range, quint32 count)
{
    // A range of 1000 with 10 numbers gives 690 / 10 = 69. The result is at least 1, since
    // writeGaps divides by it.
    return std::max<quint32>(1, quint32(std::llround(range * 69.0 / 100)) / std::max<quint32>(1, count));
}

std::vector<quint32> readGaps(QByteArrayView bits, quint32 count, quint32 gap, qint64 previous, qint64 limit)
{
    const Remainders remainders(gap);
    BitReader reader(bits);
    std::vector<quint32> numbers;
    // The zeros that fill the last byte can read as further numbers, so count has to end the list.
    while (numbers.size() < count && !reader.atEnd()) {
        qint64 distance = 0;
        // The limit also ends a long run of ones in damaged bits.
        while (previous + distance < limit && reader.bit() == 1)
            distance += gap;
        quint32 remainder = 0;
        for (int i = 1; i < remainders.bits; ++i)
            remainder = 2 * remainder + reader.bit();
        if (gap > 1 && remainder >= remainders.shorter)
            remainder = 2 * remainder + reader.bit() - remainders.shorter;
        previous += distance + remainder + 1;
        if (previous >= limit)
            break;
        numbers.push_back(quint32(previous));
    }
    return numbers;
}

void writeGaps(QByteArray& bytes, std::span<const quint32> numbers, quint32 gap, qint64 previous)
{
    const Remainders remainders(gap);
    BitWriter writer(bytes);
    for (const quint32 number : numbers) {
        // Numbers have to rise strictly from previous, or this wraps to a huge distance. Gap 5,
        // previous -1 and number 13 give the bits 11, 0, 110; readGaps then adds 10 + 3 + 1 to -1.
        const auto distance = quint32(number - previous - 1);
        for (quint32 i = 0; i < distance / gap; ++i)
            writer.write(1, 1);
        writer.write(0, 1);
        const quint32 remainder = distance % gap;
        if (remainder < remainders.shorter)
            writer.write(remainder, remainders.bits - 1);
        else
            writer.write(remainder + remainders.shorter, remainders.bits);
        previous = number;
    }
}

} // namespace lm::dodi
