/*
 * Reads a dictionary in two steps: the index leads to a record with the key, and the record names
 * a block and the number of the article within it. Entries whose record has no line end or names a
 * missing block are left out.
 */
#include "starterlibrary/EntryModule.h"

#include "starterlibrary/PackedBlocks.h"

#include "base/SafeFile.h"

namespace lm
{

EntryModule::EntryModule(const QString& path)
    : m_blocks(unpackBlocks(path + ".zdx", 8, path + ".zdt"))
{
    const QByteArray index = readFile(path + ".idx");
    const QByteArray keys = readFile(path + ".dat");
    for (qsizetype at = 0; at + 8 <= index.size(); at += 8) {
        const QByteArrayView record = part(keys, readU32(index, at), readU32(index, at + 4));
        const qsizetype keyEnd = record.indexOf('\n');
        if (keyEnd < 0)
            continue;
        const std::uint32_t block = readU32(record, keyEnd + 1);
        const std::uint32_t number = readU32(record, keyEnd + 5);
        if (block >= m_blocks.size())
            continue;
        const QByteArray& texts = m_blocks[block];
        // Behind its first four bytes a block has eight for each article, start and length:
        // article 2 has them at 20 and 24.
        QByteArrayView text =
            part(texts, readU32(texts, 4 + 8 * qsizetype(number)), readU32(texts, 8 + 8 * qsizetype(number)));
        if (text.endsWith('\0'))
            text.chop(1);
        // The text is a view into m_blocks, which must not change afterwards.
        m_entries.push_back({QString::fromUtf8(record.first(keyEnd)).trimmed(), text});
    }
}

} // namespace lm
