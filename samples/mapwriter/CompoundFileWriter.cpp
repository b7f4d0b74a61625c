/*
 * Lays named streams out in sectors as an OLE compound file. Streams under 4096 bytes go into a
 * Space of 64-byte sectors, larger ones into a Space of 512-byte sectors, and Directory records
 * the path, first sector and size of each. When the streams are placed, the small sectors become
 * the content of the root entry, and the directory and the table of small sectors are added to the
 * large ones. The table of the large sectors has to come last because it describes all of them.
 */
#include "mapwriter/CompoundFileWriter.h"

#include <QtEndian>

#include <stdexcept>
#include <vector>

namespace
{

constexpr int sectorSize = 512;
constexpr int smallSectorSize = 64;
constexpr int smallStreamLimit = 4096;
constexpr int folderType = 1;
constexpr int streamType = 2;
constexpr int rootType = 5;
constexpr quint32 endOfChain = 0xFFFFFFFE;
constexpr quint32 unused = 0xFFFFFFFF;
constexpr quint32 tableSector = 0xFFFFFFFD;

// The type of the value decides how many bytes are written, hence the casts to quint16 and quint32
// at the calls. The bytes must already reach far enough.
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

    // Returns the number of the first sector. With 5 sectors of 512 present, a stream of 1000
    // bytes takes sectors 5 and 6: next[5] is 6 and next[6] ends the chain. An empty stream takes
    // none and gets endOfChain.
    quint32 add(const QByteArray& stream)
    {
        const auto first = static_cast<quint32>(next.size());
        const int sectors = int((stream.size() + size - 1) / size);
        for (int i = 1; i <= sectors; ++i)
            next.push_back(i < sectors ? first + i : endOfChain);
        bytes += stream.leftJustified(sectors * size, '\0');
        return sectors ? first : endOfChain;
    }
    // Rounds up to sectors of 512 for small sectors too, as their table is itself stored in large
    // ones: 130 numbers take 520 bytes and fill 1024. The 0xFF bytes make the spare places read as
    // unused.
    QByteArray table() const
    {
        QByteArray numbers(int(next.size()) * 4, '\0');
        for (std::size_t i = 0; i < next.size(); ++i)
            put(numbers, int(i) * 4, next[i]);
        return numbers.leftJustified((numbers.size() + sectorSize - 1) / sectorSize * sectorSize, '\xFF');
    }
};

// The name may have at most 31 characters, as it needs two bytes for each and two for the ending
// zero ahead of offset 64. "Root Entry" gives a length of 22.
QByteArray makeEntry(const QString& name, int type)
{
    QByteArray entry(128, '\0');
    for (int i = 0; i < name.size(); ++i)
        put(entry, i * 2, name[i].unicode());
    put(entry, 64, quint16(name.size() * 2 + 2));
    entry[66] = char(type);
    for (const int link : {68, 72, 76})
        put(entry, link, unused);
    return entry;
}

/// The folders and streams, each linked from its neighbour; the first of a folder is linked from the folder.
class Directory
{
public:
    QByteArray& root() { return m_entries.front(); }

    /// With the folders above it.
    QByteArray& addStream(const QString& path)
    {
        // For "a/b/c" this asks for "a" and then "a/b", so a parent has its place before its child
        // looks for it.
        for (int depth = 1; depth <= path.count('/'); ++depth) {
            const QString folder = path.section('/', 0, depth - 1);
            if (!m_places.contains(folder))
                add(folder, folderType);
        }
        // The reference points into the vector and holds until the next entry is added.
        return add(path, streamType);
    }
    QByteArray bytes() const
    {
        QByteArray bytes;
        for (const QByteArray& entry : m_entries)
            bytes += entry;
        return bytes;
    }

private:
    QByteArray& add(const QString& path, int type)
    {
        constexpr int firstChild = 76;
        constexpr int neighbour = 72;
        // A path without a slash has nothing before its last part, and that is mapped to 0, the
        // root.
        const int parent = m_places.value(path.section('/', 0, -2));
        const int place = int(m_entries.size());
        m_entries.push_back(makeEntry(path.section('/', -1), type));
        m_places[path] = place;
        const bool isFirst = !m_lastChild.contains(parent);
        // The first child is linked from its folder at 76, a later one from the child before it at
        // 72, so a folder's content forms one chain.
        put(m_entries[isFirst ? parent : m_lastChild[parent]], isFirst ? firstChild : neighbour, quint32(place));
        m_lastChild[parent] = place;
        return m_entries.back();
    }

    std::vector<QByteArray> m_entries{makeEntry("Root Entry", rootType)};
    QMap<QString, int> m_places{{QString(), 0}};
    QMap<int, int> m_lastChild;
};

// The number counts small or large sectors, depending on where the stream went. A reader tells
// which from the size, so the limit must be the same as in the header.
void setContent(QByteArray& entry, quint32 firstSector, qsizetype size)
{
    put(entry, 116, firstSector);
    put(entry, 120, quint32(size));
}

/// The table of followers comes last, and has an entry for its own sectors, too. The header says where it is.
void appendTable(Space& large, QByteArray& header)
{
    constexpr int entriesOfSector = sectorSize / 4;
    constexpr std::size_t mostTables = 109;
    const std::size_t first = large.next.size();
    // A table sector has 128 numbers, one of which goes to a table sector, so 127 are left for
    // others. 126 sectors need 1 table, 127 need 2 (129 numbers) and 300 need 3.
    const std::size_t tables = first / (entriesOfSector - 1) + 1;
    // The header has room for 109 numbers from offset 76 to its end at 512, which limits the file
    // to about 7 MB.
    if (tables > mostTables)
        throw std::length_error("a map has too much in it");
    // Must come before large.table(), so that the table sectors are in the table themselves.
    large.next.resize(first + tables, tableSector);
    for (std::size_t i = 0; i < mostTables; ++i)
        put(header, 76 + int(i) * 4, i < tables ? quint32(first + i) : unused);
    put(header, 44, quint32(tables));
    large.bytes += large.table();
}

} // namespace

QByteArray writeCompoundFile(const QMap<QString, QByteArray>& streams)
{
    Space large{sectorSize};
    Space small{smallSectorSize};
    Directory directory;
    for (auto stream = streams.begin(); stream != streams.end(); ++stream) {
        const quint32 first = (stream->size() < smallStreamLimit ? small : large).add(*stream);
        setContent(directory.addStream(stream.key()), first, stream->size());
    }
    // Only now are the small sectors complete. This also changes the root entry, so it has to come
    // before directory.bytes().
    setContent(directory.root(), large.add(small.bytes), small.bytes.size());

    QByteArray header(sectorSize, '\0');
    header.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
    put(header, 26, quint16(3)); // version
    put(header, 28, quint16(0xFFFE));
    put(header, 30, quint16(9)); // sizes of sectors as powers of two
    put(header, 32, quint16(6));
    put(header, 48, large.add(directory.bytes()));
    put(header, 56, quint32(smallStreamLimit));
    const QByteArray smallTable = small.table();
    put(header, 60, large.add(smallTable));
    put(header, 64, quint32(smallTable.size() / sectorSize));
    // No table sectors are listed outside the header.
    put(header, 68, endOfChain);
    appendTable(large, header);
    // The header stands before sector 0, so sector n begins at byte (n + 1) * 512.
    return header + large.bytes;
}
