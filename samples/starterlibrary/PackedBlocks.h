#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

namespace lm
{

std::uint32_t readU32(QByteArrayView bytes, qsizetype offset);

/// A part of a file, or an empty one where the file says something impossible.
QByteArrayView part(QByteArrayView bytes, std::uint32_t offset, std::uint32_t size);

/// Unpacks the zlib streams of a file. Its index has `indexRecord` bytes a stream, first the offset and the packed
/// size. Throws FileError when a stream is damaged.
std::vector<QByteArray> unpackBlocks(const QString& indexPath, int indexRecord, const QString& path);

} // namespace lm
