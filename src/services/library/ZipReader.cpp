#include "library/ZipReader.h"

#include "base/CodePages.h"

#include <QRegularExpression>
#include <QtEndian>

#include <zlib.h>

namespace
{

constexpr qint64 endRecordSize = 22;
constexpr qint64 directoryEntrySize = 46;
constexpr qint64 localHeaderSize = 30;
constexpr std::uint32_t endSignature = 0x06054b50;
constexpr std::uint32_t directorySignature = 0x02014b50;
constexpr std::uint32_t localSignature = 0x04034b50;

constexpr int encrypted = 1;
constexpr int utf8Name = 1 << 11;
constexpr int stored = 0;
constexpr int deflated = 8;
// No deflated data is packed tighter than this.
constexpr qint64 bestRatio = 1032;

std::uint16_t u16(const QByteArray& record, qint64 offset)
{
    return qFromLittleEndian<std::uint16_t>(record.constData() + offset);
}

std::uint32_t u32(const QByteArray& record, qint64 offset)
{
    return qFromLittleEndian<std::uint32_t>(record.constData() + offset);
}

QDateTime dosDateTime(int date, int time)
{
    return {QDate(1980 + (date >> 9), (date >> 5) & 15, date & 31),
            QTime(time >> 11, (time >> 5) & 63, (time & 31) * 2)};
}

std::optional<QByteArray> inflateRaw(QByteArray packed, qint64 size)
{
    if (size > packed.size() * bestRatio)
        return {};
    QByteArray result(size, Qt::Uninitialized);
    z_stream stream = {};
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK)
        return {};
    stream.next_in = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    stream.avail_out = static_cast<uInt>(size);
    const int end = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    if (end != Z_STREAM_END || stream.avail_out != 0)
        return {};
    return result;
}

} // namespace

bool CZipReader::ReadZipDirectory(const QString& path)
{
    Close();
    m_file.setFileName(path);
    if (m_file.open(QIODevice::ReadOnly) && readDirectory())
        return true;
    Close();
    return false;
}

void CZipReader::Close()
{
    m_file.close();
    m_entries.clear();
}

QByteArray CZipReader::read(qint64 offset, qint64 size)
{
    if (offset < 0 || size < 0 || offset > m_file.size() - size || !m_file.seek(offset))
        return {};
    const QByteArray bytes = m_file.read(size);
    return bytes.size() == size ? bytes : QByteArray();
}

bool CZipReader::readDirectory()
{
    const qint64 end = m_file.size() - endRecordSize;
    const QByteArray endRecord = read(end, endRecordSize);
    if (endRecord.isEmpty() || u32(endRecord, 0) != endSignature)
        return false;
    const int count = u16(endRecord, 8);
    const qint64 size = u32(endRecord, 12);
    const QByteArray directory = read(end - size, size);
    if (directory.size() != size)
        return false;

    qint64 start = 0;
    for (int index = 0; index < count; ++index) {
        if (start + directoryEntrySize > size || u32(directory, start) != directorySignature)
            return false;
        const qint64 nameLength = u16(directory, start + 28);
        const qint64 next =
            start + directoryEntrySize + nameLength + u16(directory, start + 30) + u16(directory, start + 32);
        if (next > size)
            return false;

        const QByteArrayView name = QByteArrayView(directory).sliced(start + directoryEntrySize, nameLength);
        Entry entry;
        entry.info.name = u16(directory, start + 8) & utf8Name ? QString::fromUtf8(name) : lm::fromCodePage437(name);
        entry.info.name.replace(u'\\', u'/');
        entry.info.index = index;
        entry.info.compressedSize = u32(directory, start + 20);
        entry.info.uncompressedSize = u32(directory, start + 24);
        entry.info.encrypted = u16(directory, start + 8) & encrypted;
        entry.info.modified = dosDateTime(u16(directory, start + 14), u16(directory, start + 12));
        entry.localHeader = u32(directory, start + 42);
        m_entries.push_back(std::move(entry));
        start = next;
    }
    // More entries than were announced: a part of the book would be missing.
    return start == size;
}

std::vector<ZipEntryInfo> CZipReader::FindZipEntries(const QString& pattern) const
{
    const auto options = QRegularExpression::UnanchoredWildcardConversion;
    const QRegularExpression expression(
        QRegularExpression::anchoredPattern(QRegularExpression::wildcardToRegularExpression(pattern, options)),
        QRegularExpression::CaseInsensitiveOption);
    std::vector<ZipEntryInfo> found;
    for (const Entry& entry : m_entries) {
        if (pattern == u"*.*" || expression.match(entry.info.name).hasMatch())
            found.push_back(entry.info);
    }
    return found;
}

std::optional<QByteArray> CZipReader::ExtractZipEntry(int index)
{
    if (index < 0 || index >= static_cast<int>(m_entries.size()))
        return {};
    const qint64 offset = m_entries[index].localHeader;
    const QByteArray header = read(offset, localHeaderSize);
    if (header.isEmpty() || u32(header, 0) != localSignature || u16(header, 6) & encrypted)
        return {};

    const qint64 packedSize = u32(header, 18);
    const qint64 size = u32(header, 22);
    QByteArray packed = read(offset + localHeaderSize + u16(header, 26) + u16(header, 28), packedSize);
    // An entry whose sizes follow its data claims to be empty here.
    if (packed.size() != packedSize || size != m_entries[index].info.uncompressedSize)
        return {};

    std::optional<QByteArray> bytes;
    if (u16(header, 8) == stored && size == packedSize)
        bytes = packed;
    else if (u16(header, 8) == deflated)
        bytes = inflateRaw(std::move(packed), size);

    const auto checksum = [](const QByteArray& data) {
        return crc32(0, reinterpret_cast<const Bytef*>(data.constData()), static_cast<uInt>(data.size()));
    };
    if (bytes && checksum(*bytes) != u32(header, 14))
        return {};
    return bytes;
}
