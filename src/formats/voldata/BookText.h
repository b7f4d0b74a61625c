#pragma once

#include "volcore/CorePort.h"
#include "voldata/IndexFile.h"

namespace lm::dodi
{

/// The text of a book in blocks of rich text, each a page or so, and what its maker says of it.
class BookText
{
public:
    /// Throws a FileError when the folder holds no book, or one that can't be read.
    explicit BookText(const QString& folder);

    const Version& version() const { return m_version; }
    QString headerWord(QByteArrayView name) const;
    /// Empty when there is no such block. Throws a FileError when the file doesn't hold what it should.
    QByteArray page(int block) const;

private:
    Block record(int number) const;
    QByteArray block(int number) const;
    QByteArray read(qint64 offset, qint64 size) const;

    QString m_path;
    CCorePort m_file;
    Version m_version;
    QByteArray m_header;
    QByteArray m_start; ///< of the file, up to the end of the header
    qint64 m_size = 0;
    IndexFile m_index;
    BlocksHeader m_blocks;
    QByteArray m_pageStart; ///< block 0: the fonts and colours of all pages
};

} // namespace lm::dodi
