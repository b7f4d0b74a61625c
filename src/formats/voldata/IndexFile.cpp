/*
 * Loads an index file whole, checks that it belongs to the book at hand, and then hands out views
 * that end where the file ends. The constructor goes through readVersion first, as the stored size
 * of the version tells where the header begins.
 */
#include "voldata/IndexFile.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"

namespace lm::dodi
{

Version readVersion(const QString& path, QByteArrayView bytes)
{
    Version version;
    ByteReader reader(bytes.first(std::min<qsizetype>(bytes.size(), numberAt<quint16>(bytes, 0))));
    io(reader, version);
    if (version.size < 2)
        throw FileError(path, QStringLiteral("this is no book file, or it is damaged"));
    // 2.0 is the newest that passes: 2.1 and 3.0 throw, 1.9 does not.
    if (version.major > 2 || (version.major == 2 && version.minor > 0))
        throw FileError(path, QStringLiteral("a newer version of the program is needed to read this book"));
    return version;
}

IndexFile::IndexFile(const QString& folder, const QString& name, const Version& book)
{
    const QString path = findBookFile(folder, name);
    if (path.isEmpty())
        return;
    m_bytes = readFile(path);
    const Version version = readVersion(path, m_bytes);
    if (version.publisher != book.publisher || version.book != book.book)
        throw FileError(path, QStringLiteral("this file belongs to another book"));
    m_headerOffset = version.size;
}

QByteArrayView IndexFile::bytes(qint64 offset, qint64 size) const
{
    // The start is clamped first, so that the room behind it can't be negative. In a file of 100
    // bytes, offset 90 and size 20 give the last 10.
    const qint64 start = std::clamp<qint64>(offset, 0, m_bytes.size());
    return QByteArrayView(m_bytes).sliced(start, std::clamp<qint64>(size, 0, m_bytes.size() - start));
}

} // namespace lm::dodi
