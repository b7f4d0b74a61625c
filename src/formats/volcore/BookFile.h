#pragma once

#include "volcore/CorePort.h"
#include "volcore/Records.h"

#include <QByteArray>
#include <QString>

#include <stdexcept>

namespace lm
{

/// The file is there and readable, but is no ZID book.
class NotAZidBook : public std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// The file lacks a part that its header promises.
class DamagedBook : public std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// The only code that touches the bytes of a ZID book, with TokenStream. Whatever the file claims is checked against
/// what is there; a record that an index does not reach is empty. Once loaded nothing changes any more, so threads may
/// share a book.
class BookFile
{
public:
    enum Field : int {
        Magic = 0,
        VhId = 5,
        PbId,
        BkId,
        EdId,
        FontCount,
        ParagraphCount,
        StyleCount,
        RectangleCount,
        ColourCount,
        NodeCount,
        WordCount,
        TokenCount = 17,
        Kind = 42,
        SyncKind,
        FirstPart,
        PartCount = 48,
        KeyCount = 177,
        FirstLanguage = 218,
        GlossaryStart = 234,
        GlossaryCount,
        WorkValue,
        WorkCount
    };

    /// A book without content.
    BookFile();
    /// Reads the header only. Throws FileError and NotAZidBook.
    explicit BookFile(const QString& path);
    /// Reads the rest, once. Throws DamagedBook.
    void load();

    std::uint32_t field(int index) const;
    std::string name() const;
    std::string abbreviation() const;
    /// The text that the book's maker stored under a number; empty when there is none.
    std::string keyedText(int key) const;

    int nodeCount() const { return m_nodes; }
    int glossaryCount() const { return m_glossary; }
    RTreeInfo node(int index) const;
    /// Whether a start that the text has there is that of the node. Where a damaged text has one too many or too few,
    /// all that follows would be taken for other nodes.
    bool startsAt(int node, TokenPosition position) const;
    /// The first node behind the page that this one is on, or behind `last` if that comes before.
    int pageEnd(int node, std::optional<int> last = {}) const;

    int fontCount() const { return recordCount(Fonts, FontCount); }
    int paragraphCount() const { return recordCount(Paragraphs, ParagraphCount); }
    int styleCount() const { return recordCount(Styles, StyleCount); }
    int rectangleCount() const { return recordCount(Rectangles, RectangleCount); }
    int colourCount() const { return recordCount(Colours, ColourCount); }
    int workCount() const { return recordCount(Works, WorkCount); }
    RFontInfo font(FontIndex index) const;
    RParaInfo paragraph(ParagraphIndex index) const;
    RStylInfo style(StyleIndex index) const;
    RRectInfo rectangle(RectangleIndex index) const;
    /// White for "no colour".
    RFontClut colour(ColourIndex index) const;
    RWorkInfo work(int index) const;

    int wordCount() const { return m_words; }
    RListInfo wordInfo(WordIndex index) const;
    /// UTF-8; valid as long as the book.
    std::string_view word(WordIndex index) const;

    TokenKind wordKind(WordIndex index) const
    {
        const auto i = static_cast<std::uint32_t>(index);
        return i < static_cast<std::uint32_t>(m_words) ? TokenKind(uchar(m_heaps[Words][8 * i + 3]) >> 4)
                                                       : TokenKind::End;
    }

    /// The text, which TokenStream reads piece by piece.
    std::uint32_t textSize() const { return m_textSize; }
    std::size_t readText(std::span<char> buffer, std::uint32_t offset) const;
    QString path() const { return m_file.filename(); }
    /// The header's count of tokens, or what the text can hold at most.
    std::uint32_t tokenCount() const;

private:
    // In the order of the header.
    enum Heap { Keys, Fonts, Paragraphs, Styles, Rectangles, Colours, Nodes, Works, Words, WordTexts, Text, HeapCount };

    int recordCount(Heap heap, Field count) const;
    /// Null when there is no such record.
    const char* record(Heap heap, std::int64_t index) const;

    CCorePort m_file;
    QByteArray m_header;
    std::array<QByteArray, HeapCount> m_heaps; ///< all but the text
    std::uint32_t m_textSize = 0;
    qint64 m_textOffset = 0;
    bool m_loaded = false;
    int m_nodes = 0;
    int m_glossary = 0;
    int m_words = 0;
};

} // namespace lm
