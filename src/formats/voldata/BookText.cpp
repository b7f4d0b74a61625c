/*
 * Reads the rich text of a book from book.dat, with viewable.idx telling where its blocks lie. The
 * constructor takes in version, header, block table and block 0, and checks that the last page
 * lies within the file. After that, page fetches one block at a time through block, record and
 * read, and puts block 0 before it.
 */
#include "voldata/BookText.h"

#include "base/BookPath.h"
#include "base/CodePages.h"
#include "base/SafeFile.h"
#include "voldata/Lzss.h"

namespace lm::dodi
{

BookText::BookText(const QString& folder)
    : m_path(findBookFile(folder, QStringLiteral("book.dat")))
{
    if (m_path.isEmpty())
        throw FileError(folder, QStringLiteral("there is no book in this folder"));
    m_file.fileopen(m_path);
    const auto versionSize = numberAt<quint16>(read(0, 2), 0);
    // The version's size counts its own two bytes: if it is 100, the header's length stands at 100
    // and the header begins at 104.
    const QByteArray start = read(0, versionSize + 4);
    m_version = readVersion(m_path, start);
    m_header = read(start.size(), numberAt<quint32>(start, versionSize));
    m_start = start + m_header;
    m_size = m_file.filesize();

    m_index = IndexFile(folder, QStringLiteral("viewable.idx"), m_version);
    m_blocks = m_index.header<BlocksHeader>();
    // Relies on m_start, m_size, m_index and m_blocks, so it must come after them.
    m_pageStart = block(0);
    // A copy that was broken off would open, and miss its last pages. The library would stay with it.
    const Block last = m_blocks.blocks > 0 ? record(int(m_blocks.blocks) - 1) : Block();
    if (qint64(last.offset) + (m_blocks.packed == 0 ? last.textSize : last.storedSize) > m_file.filesize())
        throw FileError(m_path, QStringLiteral("the end of the file is missing. It may have been copied only in part"));
}

QByteArray BookText::read(qint64 offset, qint64 size) const
{
    // A damaged size could ask for gigabytes, so no more than the file's size is allocated.
    // Comparing with the full size then throws.
    QByteArray bytes(std::min(size, m_file.filesize()), Qt::Uninitialized);
    if (qint64(m_file.fileread(bytes, offset)) != size)
        throw FileError(m_path, QStringLiteral("the file is damaged, or can no longer be read"));
    return bytes;
}

QString BookText::headerWord(QByteArrayView name) const
{
    const QByteArray start = "{\\" + name.toByteArray() + ':';
    const qsizetype found = m_header.indexOf(start);
    if (found < 0)
        return {};
    const QByteArrayView value = QByteArrayView(m_header).sliced(found + start.size());
    // Without a closing brace, the value runs to the end of the header.
    const qsizetype end = value.indexOf('}');
    return fromWindows1252(end < 0 ? value : value.first(end));
}

Block BookText::record(int number) const
{
    const qint64 at = m_index.headerOffset() + m_blocks.size + qint64(number) * m_blocks.recordSize;
    return m_index.record<Block>(at, m_blocks.recordSize);
}

QByteArray BookText::block(int number) const
{
    // The glossary's blocks follow those of the pages. In 64 bits the sum can't wrap.
    if (number < 0 || quint64(number) >= quint64(m_blocks.blocks) + m_blocks.glossary)
        return {};
    // Where another edition was copied over this one, the blocks of that lie elsewhere.
    if (m_file.filesize() != m_size || read(0, m_start.size()) != m_start)
        throw FileError(m_path, QStringLiteral("the file was replaced. Start the program again"));
    const Block block = record(number);
    if (m_blocks.packed == 0)
        return read(block.offset, block.textSize);
    QByteArray text = unpackLzss(read(block.offset, block.storedSize), block.textSize);
    // 0 is plain text and 1 is LZSS; a higher number throws, as does text of the wrong length.
    if (m_blocks.packed > 1 || text.size() != block.textSize)
        throw FileError(m_path, QStringLiteral("the text of the book is damaged"));
    return text;
}

QByteArray BookText::page(int number) const
{
    // Block 0 is the start of all pages and none itself, so asking for it gives nothing.
    const QByteArray text = number > 0 ? block(number) : QByteArray();
    return text.isEmpty() ? text : m_pageStart + text + '}';
}

} // namespace lm::dodi
