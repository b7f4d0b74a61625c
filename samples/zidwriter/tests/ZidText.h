/*
 * Checks the number that opens a book file held in memory, then turns every node record into
 * readable text while the object is being constructed. The header says where each heap lies; a
 * node record points to a nibble in the token heap, and each token there is an index into the
 * dictionary, which leads to the word's bytes.
 */
#pragma once

#include <QByteArray>
#include <QString>
#include <QtEndian>

#include <stdexcept>
#include <vector>

/// A plain reading of a book file for tests: its nodes as text, written apart from the writer and from the program's
/// reader.
class ZidText
{
public:
    struct Node {
        QString title;
        QString text; ///< numbers as {H430}, links as [target|words], a style as <3>, a paragraph break as a line break
        int level;
        bool hasChildren, startsPage, startsParagraph;
        int book, chapter, verse;
    };

    explicit ZidText(QByteArray file)
        : m_file(std::move(file))
    {
        if (header(0) != 5016)
            throw std::runtime_error("not a book file");
        for (std::uint32_t i = 0; i < header(14); ++i)
            m_nodes.push_back(readNode(i));
    }

    const std::vector<Node>& nodes() const { return m_nodes; }
    std::uint32_t header(int dword) const { return u32(4 * dword); }

    /// Heaps are numbered as in the header: 0 keyed strings, 6 nodes, 8 dictionary, 9 words, 10 tokens.
    QByteArray heap(int number) const { return m_file.mid(header(31 + number), header(19 + number)); }

    // Searches records of 8 bytes from byte 196 on: key, offset and length, 16 bits each. A
    // missing key gives the same empty result as an empty string.
    QByteArray keyedString(int key) const
    {
        for (std::uint32_t i = 0; i < header(177); ++i)
            if (const int record = 196 + 8 * int(i); u16(record) == key)
                return heap(0).mid(u16(record + 2), u16(record + 4));
        return {};
    }

    // The entry packs the offset into bits 0 to 20, the length into bits 21 to 27 and the kind
    // into the top four. Offsets below 6912 are read from the header's copy at byte 1048.
    QByteArray word(std::uint32_t index, int* kind = nullptr) const
    {
        const std::uint32_t entry = u32(header(39) + 8 * index);
        if (kind)
            *kind = int(entry >> 28);
        const std::uint32_t offset = entry & 0x1FFFFF;
        return m_file.mid((offset < 6912 ? 1048u : header(40)) + offset, entry >> 21 & 127);
    }

private:
    std::uint32_t u32(qsizetype at) const { return qFromLittleEndian<std::uint32_t>(m_file.constData() + at); }
    int u16(qsizetype at) const { return qFromLittleEndian<std::uint16_t>(m_file.constData() + at); }

    // The position counts nibbles, the low half of a byte first, and the first nibble read gives
    // the lowest bits.
    std::uint32_t nibbles(std::uint32_t& at, int count) const
    {
        std::uint32_t bits = 0;
        for (int i = 0; i < count; ++i, ++at)
            bits |= std::uint32_t(std::uint8_t(m_file[header(41) + at / 2]) >> (at % 2 * 4) & 15) << 4 * i;
        return bits;
    }

    // The low two bits of the first nibble tell the width, so it is read through a copy of the
    // position first. Index 5 is stored as 5 - 4 = 1 with width code 1: 1 << 2 | 1 = 0x05, the
    // nibbles 5 and 0.
    std::uint32_t token(std::uint32_t& at) const
    {
        static constexpr int lengths[] = {1, 2, 3, 5};
        static constexpr std::uint32_t biases[] = {0, 4, 68, 1092};
        std::uint32_t start = at;
        const int code = int(nibbles(start, 1) & 3);
        return (nibbles(at, lengths[code]) >> 2) + biases[code];
    }

    Node readNode(std::uint32_t i) const
    {
        const std::uint32_t flags = u32(header(37) + 8 * i);
        const std::uint32_t sync = u32(header(37) + 8 * i + 4);
        Node node{{},
                  {},
                  int(flags >> 25 & 15),
                  bool(flags >> 29 & 1),
                  bool(flags >> 30 & 1),
                  bool(flags >> 31),
                  int(sync & 255),
                  int(sync >> 8 & 255),
                  int(sync >> 16 & 255)};
        std::uint32_t at = flags & 0x1FFFFFF;
        bool first = true;
        int last = -1;
        QString* text = &node.title;
        for (;;) {
            int kind;
            const QString piece = QString::fromUtf8(word(token(at), &kind));
            // No length is stored: a node runs to the next node's start or to two ends in a row.
            // Its own start must not stop it.
            if ((kind == 3 && !first) || (kind == 4 && last == 4))
                break;
            if (kind == 4)
                text = &node.text;
            else if (kind == 5 || kind == 7)
                *text += parameters(kind, at);
            else if (kind == 6)
                *text += "] ";
            else if (kind == 8 && text->endsWith(' '))
                text->chop(1);
            else if (kind == 1 && piece == "\r")
                *text += "\n";
            else if (kind < 3)
                *text += (kind == 2 ? '{' + piece + '}' : piece) + ' ';
            first = false;
            last = kind;
        }
        node.title = node.title.trimmed();
        return node;
    }

    QString parameters(int kind, std::uint32_t& at) const
    {
        // Parameters start on a whole byte, so an odd position skips one nibble.
        at += at % 2;
        if (kind == 7)
            return '<' + QString::number(nibbles(at, 2)) + '>';
        // The length counts itself and the byte before the target: "[19,1,2]" has 8 characters, so
        // it is 10.
        const std::uint32_t length = nibbles(at, 2);
        const QByteArray link = m_file.mid(header(41) + at / 2 + 1, length - 2);
        at += 2 * (length - 1);
        return '[' + QString::fromUtf8(link) + '|';
    }

    QByteArray m_file;
    std::vector<Node> m_nodes;
};
