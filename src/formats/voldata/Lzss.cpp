/*
 * Packs text by pointing back into a window of 4096 bytes, and unpacks it. A flag byte goes before
 * every eight items, lowest bit first: a set bit means one plain byte, a clear one a pair of place
 * and length. Matcher finds the earlier places for packLzss, which adds a position only after
 * searching there. Both directions count places from the same start, or pairs would copy the wrong
 * bytes.
 */
#include "voldata/Lzss.h"

#include <array>
#include <vector>

namespace lm::dodi
{

namespace
{

constexpr int window = 4096;
constexpr int shortest = 3;
constexpr int longest = 18;
constexpr int start = window - longest; // of the text in the window
constexpr int mostTries = 32;

struct Match {
    qsizetype at = 0;
    int length = 0;
};

/// Finds what came before by its first three bytes.
class Matcher
{
public:
    explicit Matcher(QByteArrayView text)
        : m_text(text)
        , m_previous(window, -1)
    {
        m_last.fill(-1);
    }

    Match find(qsizetype at) const
    {
        Match best;
        const int most = int(std::min<qsizetype>(longest, m_text.size() - at));
        qsizetype before = most < shortest ? -1 : m_last[hash(at)];
        // The distance stays below the window, so the ring still holds the match and no newer
        // position has taken its slot in m_previous.
        for (int tries = 0; before >= 0 && at - before < start && tries < mostTries && best.length < most; ++tries) {
            int length = 0;
            // Different bytes can share a hash, so all are compared. A match may run on past at,
            // since unpackLzss copies byte by byte.
            while (length < most && m_text[before + length] == m_text[at + length])
                ++length;
            if (length > best.length)
                best = {before, length};
            const qsizetype earlier = m_previous[before % window];
            before = earlier < before ? earlier : -1;
        }
        return best;
    }

    void add(qsizetype at)
    {
        // The last two positions have no three bytes to hash.
        if (at + shortest > m_text.size())
            return;
        m_previous[at % window] = std::exchange(m_last[hash(at)], at);
    }

private:
    std::size_t hash(qsizetype at) const
    {
        const auto byte = [&](int i) { return std::size_t(uchar(m_text[at + i])); };
        return (byte(0) << 6 ^ byte(1) << 3 ^ byte(2)) % window;
    }

    const QByteArrayView m_text;
    std::array<qsizetype, window> m_last; ///< by hash
    std::vector<qsizetype> m_previous;
};

} // namespace

QByteArray unpackLzss(QByteArrayView packed, qint64 size)
{
    std::array<char, window> ring;
    ring.fill(' ');
    unsigned at = start;
    // Two bytes stand for eighteen at most.
    QByteArray text(std::min(size, packed.size() * longest / 2), Qt::Uninitialized);
    qsizetype done = 0;
    const auto add = [&, bytes = text.data()](char c) {
        ring[at++ % window] = c;
        bytes[done++] = c;
    };

    unsigned flags = 0;
    for (qsizetype i = 0; done < text.size();) {
        flags >>= 1;
        if ((flags & 0x100) == 0) {
            if (i >= packed.size())
                break;
            // The ones above the flags count the items: after eight shifts bit 0x100 is clear, and
            // the next flag byte is due.
            flags = 0xFF00 | uchar(packed[i++]);
        }
        const int needed = flags & 1 ? 1 : 2;
        if (i + needed > packed.size())
            break;
        if (flags & 1) {
            add(packed[i++]);
            continue;
        }
        const unsigned second = uchar(packed[i + 1]);
        // The bytes EE F2 give place 0xFEE = 4078 and length 2 + 3 = 5.
        const unsigned from = uchar(packed[i]) | (second & 0xF0) << 4;
        const unsigned length = (second & 0x0F) + shortest;
        // A pair may read what it has just written: a run of one letter is that letter and a pair
        // that points one byte back.
        for (unsigned k = 0; k < length && done < text.size(); ++k)
            add(ring[(from + k) % window]);
        i += 2;
    }
    text.truncate(done);
    return text;
}

QByteArray packLzss(QByteArrayView text)
{
    QByteArray packed;
    Matcher matcher(text);
    qsizetype flags = 0;
    for (qsizetype at = 0, item = 0; at < text.size(); ++item) {
        if (item % 8 == 0) {
            // Kept as an index, since appending can move the bytes.
            flags = packed.size();
            packed.append('\0');
        }
        const Match match = matcher.find(at);
        // A pair holds length - 3 in four bits, so it can only tell lengths from 3 to 18.
        const int length = match.length < shortest ? 1 : match.length;
        if (length == 1) {
            packed[flags] = char(packed[flags] | 1 << item % 8);
            packed.append(text[at]);
        } else {
            // Text position 0 lies at 4078 in the ring, position 18 at 0.
            const unsigned from = (match.at + start) % window;
            packed.append(char(from));
            packed.append(char((from >> 4 & 0xF0) | (length - shortest)));
        }
        // Positions inside a match are added too, so that later matches can begin there.
        for (const qsizetype end = at + length; at < end; ++at)
            matcher.add(at);
    }
    return packed;
}

} // namespace lm::dodi
