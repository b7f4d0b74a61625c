/*
 * Takes apart a structured-storage file that is held whole in memory. The constructor checks the
 * header, then builds the tables of followers, and only then walks the folders, because the
 * directory itself lies in a chain of sectors. What it finds goes into a table of lower-case
 * paths, where stream() looks up a start and a size before it gathers the bytes. Offsets behind
 * the end give zeros or empty pieces instead of errors, so damage past the header shows as short
 * or absent streams.
 */
#include "books/maps/CompoundFile.h"

#include "base/SafeFile.h"

#include <QtEndian>

namespace lm
{

namespace
{

constexpr char signature[] = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr int headerSize = 512;
constexpr int tablesInHeader = 109;
constexpr int smallSectorSize = 64;
constexpr quint64 smallStreamLimit = 4096;
constexpr int entrySize = 128;
constexpr int typeOffset = 66; // in an entry
/// Maps need three. A file that was made to do harm could have thousands.
constexpr int deepestFolder = 8;

enum EntryType { Folder = 1, Root = 5 };

template <class Number>
Number numberAt(const QByteArray& bytes, qsizetype offset)
{
    return offset + qsizetype(sizeof(Number)) <= bytes.size() ? qFromLittleEndian<Number>(bytes.constData() + offset)
                                                              : Number();
}

void appendNumbers(std::vector<quint32>& numbers, const QByteArray& bytes)
{
    for (qsizetype offset = 0; offset + 4 <= bytes.size(); offset += 4)
        numbers.push_back(numberAt<quint32>(bytes, offset));
}

/// Follows a chain of sectors, which ends at the latest when each was passed once.
template <class Read>
QByteArray followChain(quint32 first, const std::vector<quint32>& next, Read read)
{
    QByteArray bytes;
    std::size_t steps = 0;
    // A number behind the table ends the chain, as the end marks do; the count of steps ends one
    // that runs in a circle. With next = {2, end, 1}, a start at 0 reads sectors 0, 2 and 1.
    for (quint32 sector = first; sector < next.size() && steps < next.size(); sector = next[sector], ++steps)
        bytes += read(sector);
    return bytes;
}

QString nameOf(const QByteArray& entry)
{
    // The length counts bytes and includes the closing zero: 8 bytes are 8 / 2 - 1 = 3 letters. A
    // length of 0 would give -1, hence the clamp.
    const int letters = std::clamp(numberAt<quint16>(entry, 64) / 2 - 1, 0, 31);
    QString name;
    for (int i = 0; i < letters; ++i)
        name += QChar(numberAt<quint16>(entry, i * 2));
    return name;
}

} // namespace

CompoundFile::CompoundFile(const QString& path)
    : m_bytes(readFile(path))
{
    const QByteArray header = m_bytes.left(headerSize);
    const int sectorBits = numberAt<quint16>(header, 30);
    if (header.size() < headerSize || !header.startsWith(signature) || (sectorBits != 9 && sectorBits != 12))
        throw FileError(path, QStringLiteral("it is damaged, or of another kind"));
    m_sectorSize = 1 << sectorBits;
    readAllocation(header);
    readFolders();
}

QByteArray CompoundFile::sector(quint32 number) const
{
    // The header takes the place of one sector, so with sectors of 512 bytes sector 0 starts at
    // 512 and sector 1 at 1024.
    return m_bytes.mid((qsizetype(number) + 1) * m_sectorSize, m_sectorSize);
}

QByteArray CompoundFile::readChain(quint32 first) const
{
    return followChain(first, m_next, [this](quint32 number) { return sector(number); });
}

void CompoundFile::readAllocation(const QByteArray& header)
{
    // The sectors that hold the table of followers: the first ones stand in the header, the others in a chain.
    std::vector<quint32> tables;
    appendNumbers(tables, header.mid(76, tablesInHeader * 4));
    const std::size_t sectors = m_bytes.size() / m_sectorSize;
    QByteArray more = sector(numberAt<quint32>(header, 68));
    // The last number of each of these sectors names the next one, so it is taken off the list
    // again. A round adds at least 127 numbers, which brings even a circular chain to the limit.
    while (more.size() == m_sectorSize && tables.size() < sectors) {
        appendNumbers(tables, more);
        more = sector(tables.back());
        tables.pop_back();
    }
    for (const quint32 table : tables) {
        if (m_next.size() < sectors)
            appendNumbers(m_next, sector(table));
    }
    // This needs the finished m_next, since the table for small sectors is itself read along a
    // chain of ordinary ones.
    appendNumbers(m_smallNext, readChain(numberAt<quint32>(header, 60)));
}

void CompoundFile::readFolders()
{
    const QByteArray directory = readChain(numberAt<quint32>(m_bytes, 48));
    std::vector<bool> visited(directory.size() / entrySize);
    if (visited.empty() || directory[typeOffset] != Root)
        return;
    m_smallSectors = readChain(numberAt<quint32>(directory, 116));

    // The entries of a folder are a tree: each names one to its left and one to its right.
    struct Place {
        quint32 entry;
        QString folder;
    };
    std::vector<Place> waiting = {{numberAt<quint32>(directory, 76), {}}};
    while (!waiting.empty()) {
        const auto [number, folder] = std::move(waiting.back());
        waiting.pop_back();
        // An absent neighbour has a number beyond the directory. Entries seen before are passed
        // over, so links that lead back can't keep the loop going.
        if (number >= visited.size() || visited[number])
            continue;
        visited[number] = true;
        const QByteArray entry = directory.mid(qsizetype(number) * entrySize, entrySize);
        const bool isFolder = entry[typeOffset] == Folder;
        const QString path = folder + nameOf(entry).toLower();
        m_entries.insert(path, {isFolder, numberAt<quint32>(entry, 116), numberAt<quint32>(entry, 120)});
        if (isFolder && path.count(u'/') < deepestFolder)
            waiting.push_back({numberAt<quint32>(entry, 76), path + u'/'});
        waiting.push_back({numberAt<quint32>(entry, 68), folder});
        waiting.push_back({numberAt<quint32>(entry, 72), folder});
    }
}

std::optional<QByteArray> CompoundFile::stream(const QString& path) const
{
    const auto entry = m_entries.find(path.toLower());
    if (entry == m_entries.end() || entry->isFolder)
        return {};
    // The chain gives whole sectors, and the rest of the last one is cut off: a stream of 100
    // bytes takes two small sectors, 128 bytes, of which 100 are returned.
    const QByteArray bytes = entry->size >= smallStreamLimit
                                 ? readChain(entry->firstSector)
                                 : followChain(entry->firstSector, m_smallNext, [this](quint32 number) {
                                       return m_smallSectors.mid(qsizetype(number) * smallSectorSize, smallSectorSize);
                                   });
    return bytes.left(qsizetype(entry->size));
}

} // namespace lm
