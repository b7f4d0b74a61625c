/*
 * Writes named streams as one compound file, a container that keeps folders and streams in chained
 * sectors. Small streams go into 64-byte sectors, which are in the end stored together as one
 * stream in the 512-byte ones. Entries link folders and streams into a tree, and the header points
 * to the tables and the directory. The table of followers has to be written last, as adding a
 * stream extends it.
 */
#include "CompoundFileWriter.h"

#include <QtEndian>

#include <vector>

namespace
{

constexpr int sectorSize = 512;
constexpr int smallSectorSize = 64;
constexpr quint32 endOfChain = 0xFFFFFFFE;
constexpr quint32 unused = 0xFFFFFFFF;

// The type of the value decides how many bytes are written, so callers cast to the width of the
// field.
template <class Number>
void put(QByteArray& bytes, int offset, Number value)
{
    qToLittleEndian(value, bytes.data() + offset);
}

/// Sectors, and for each the one that follows.
struct Space {
    int size;
    QByteArray bytes = {};
    std::vector<quint32> next = {};

    // 600 bytes in sectors of 512 take (600 + 511) / 512 = 2. If the first is 1, next[1] is 2 and
    // next[2] ends the chain. An empty stream takes none and gets endOfChain.
    quint32 add(const QByteArray& stream)
    {
        const auto first = static_cast<quint32>(next.size());
        const int sectors = int((stream.size() + size - 1) / size);
        for (int i = 1; i <= sectors; ++i)
            next.push_back(i < sectors ? first + i : endOfChain);
        bytes += stream.leftJustified(sectors * size, '\0');
        return sectors ? first : endOfChain;
    }
    QByteArray table() const
    {
        QByteArray numbers(int(next.size()) * 4, '\0');
        for (std::size_t i = 0; i < next.size(); ++i)
            put(numbers, int(i) * 4, next[i]);
        // Filled up with 0xFF bytes, which read as `unused`.
        return numbers.leftJustified((numbers.size() + sectorSize - 1) / sectorSize * sectorSize, '\xFF');
    }
};

QByteArray makeEntry(const QString& name, int type)
{
    QByteArray entry(128, '\0');
    for (int i = 0; i < name.size(); ++i)
        put(entry, i * 2, name[i].unicode());
    // In bytes, with the closing zero: "Root Entry" has 10 characters and gives 22.
    put(entry, 64, quint16(name.size() * 2 + 2));
    entry[66] = char(type);
    for (const int link : {68, 72, 76})
        put(entry, link, unused);
    return entry;
}

} // namespace

QByteArray writeCompoundFile(const QMap<QString, QByteArray>& streams)
{
    Space large{sectorSize};
    Space small{smallSectorSize};
    large.add(QByteArray(1, '\0')); // the table of followers, written last

    std::vector<QByteArray> entries = {makeEntry("Root Entry", 5)};
    QMap<QString, int> places = {{QString(), 0}};
    QMap<int, int> lastChild;
    const auto link = [&](const QString& path, int type) {
        const int parent = places.value(path.section('/', 0, -2));
        const int place = int(entries.size());
        entries.push_back(makeEntry(path.section('/', -1), type));
        places[path] = place;
        const bool isFirst = !lastChild.contains(parent);
        // Offset 76 of the parent leads to its first child, offset 72 of a child to the next one,
        // so siblings form a chain.
        put(entries[isFirst ? parent : lastChild[parent]], isFirst ? 76 : 72, quint32(place));
        lastChild[parent] = place;
        return place;
    };
    for (auto stream = streams.begin(); stream != streams.end(); ++stream) {
        // "a/b/c" needs "a" and then "a/b", outer first, since a parent that isn't in places would
        // count as the root.
        for (int depth = 1; depth <= stream.key().count('/'); ++depth) {
            const QString folder = stream.key().section('/', 0, depth - 1);
            if (!places.contains(folder))
                link(folder, 1);
        }
        // The reference holds until the next link, which may move the entries.
        QByteArray& entry = entries[link(stream.key(), 2)];
        put(entry, 116, (stream->size() < 4096 ? small : large).add(*stream));
        put(entry, 120, quint32(stream->size()));
    }
    put(entries[0], 116, large.add(small.bytes));
    put(entries[0], 120, quint32(small.bytes.size()));

    QByteArray header(sectorSize, '\0');
    header.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
    put(header, 26, quint16(3));
    put(header, 28, quint16(0xFFFE));
    put(header, 30, quint16(9));
    put(header, 32, quint16(6));
    put(header, 44, quint32(1));
    put(header, 56, quint32(4096));
    put(header, 60, large.add(small.table()));
    put(header, 64, quint32(1));
    put(header, 68, endOfChain);
    QByteArray directory;
    for (const QByteArray& entry : entries)
        directory += entry;
    put(header, 48, large.add(directory));
    for (int i = 0; i < 109; ++i)
        put(header, 76 + i * 4, i == 0 ? 0u : unused);
    large.next[0] = 0xFFFFFFFD;
    // One sector holds 128 numbers, so all that follows the header must fit into 128 sectors, 64
    // KiB.
    large.bytes.replace(0, sectorSize, large.table().left(sectorSize));
    return header + large.bytes;
}
