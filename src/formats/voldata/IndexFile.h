#pragma once

#include "base/Bytes.h"
#include "voldata/Records.h"

#include <QString>

namespace lm::dodi
{

/// One of the index files of a DODI book, in memory. Offsets and sizes out of a file go through here: what it lacks
/// reads as 0, as do the last fields of a record that is shorter than ours.
class IndexFile
{
public:
    /// An index that the book doesn't have.
    IndexFile() = default;
    /// Throws a FileError when there is such a file, but not one of this book.
    IndexFile(const QString& folder, const QString& name, const Version& book);

    explicit operator bool() const { return !m_bytes.isEmpty(); }
    qint64 size() const { return m_bytes.size(); }
    /// Where the file's header stands, behind its version.
    qint64 headerOffset() const { return m_headerOffset; }

    QByteArrayView bytes(qint64 offset, qint64 size) const;

    template <class Record>
    Record record(qint64 offset, qint64 size) const
    {
        Record record;
        ByteReader reader(bytes(offset, size));
        io(reader, record);
        return record;
    }
    /// Headers tell their own size.
    template <class Header>
    Header header() const
    {
        return record<Header>(m_headerOffset, number<quint16>(m_headerOffset));
    }

    template <class Number>
    Number number(qint64 offset) const
    {
        return numberAt<Number>(bytes(offset, sizeof(Number)), 0);
    }

    /// A text behind its length, which counts letters of one or two bytes.
    QByteArrayView text(qint64 offset, int letterSize = 1) const
    {
        return bytes(offset + 2, qint64(number<quint16>(offset)) * letterSize);
    }

private:
    QByteArray m_bytes;
    qint64 m_headerOffset = 0;
};

/// What begins every file of a book. Throws a FileError when a later program made it.
Version readVersion(const QString& path, QByteArrayView bytes);

} // namespace lm::dodi
