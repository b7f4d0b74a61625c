/*
 * Unpacks the zlib streams of a file one by one, as the records of an index give their place and
 * size.
 */
#include "starterlibrary/PackedBlocks.h"

#include "base/SafeFile.h"

#include <QtEndian>

#include <zlib.h>

namespace lm
{

namespace
{

QByteArray unpack(QByteArrayView packed, const QString& path)
{
    z_stream stream{};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());
    // A first guess; the extra bytes keep the buffer from being empty, as doubling nothing would
    // not help.
    QByteArray bytes(4 * packed.size() + 1024, Qt::Uninitialized);
    int result = inflateInit(&stream);
    while (result == Z_OK) {
        if (stream.total_out == uLong(bytes.size()))
            bytes.resize(2 * bytes.size());
        // Set anew in each round, because growing the buffer may move it.
        stream.next_out = reinterpret_cast<Bytef*>(bytes.data()) + stream.total_out;
        stream.avail_out = static_cast<uInt>(bytes.size() - qsizetype(stream.total_out));
        result = inflate(&stream, Z_NO_FLUSH);
    }
    bytes.truncate(qsizetype(stream.total_out));
    inflateEnd(&stream);
    // A stream that breaks off ends the loop with another result, so half a block isn't returned.
    if (result != Z_STREAM_END)
        throw FileError(path, "a packed part is damaged");
    return bytes;
}

} // namespace

std::uint32_t readU32(QByteArrayView bytes, qsizetype offset)
{
    return offset + 4 <= bytes.size() ? qFromLittleEndian<std::uint32_t>(bytes.data() + offset) : 0;
}

QByteArrayView part(QByteArrayView bytes, std::uint32_t offset, std::uint32_t size)
{
    // Added as qsizetype: in 32 bits, 0xFFFFFFFF and 2 would wrap to 1 and seem to fit.
    const bool inside = qsizetype(offset) + qsizetype(size) <= bytes.size();
    return inside ? bytes.sliced(offset, size) : QByteArrayView();
}

std::vector<QByteArray> unpackBlocks(const QString& indexPath, int indexRecord, const QString& path)
{
    const QByteArray index = readFile(indexPath);
    const QByteArray packed = readFile(path);
    std::vector<QByteArray> blocks;
    // An incomplete last record is ignored. An impossible one gives an empty part, on which
    // unpack() throws.
    for (qsizetype at = 0; at + indexRecord <= index.size(); at += indexRecord)
        blocks.push_back(unpack(part(packed, readU32(index, at), readU32(index, at + 4)), path));
    return blocks;
}

} // namespace lm
