#pragma once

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

/// The only code that touches the bytes of a ZID book. Whatever the file claims is checked against what is there: a
/// record that an index does not reach is empty, and a text that leads outside the book ends.
/// Once loaded nothing changes any more, so threads may share a book.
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
    /// Reads the rest, once. Throws also when the file lacks a part that its header promises.
    void load();

    std::uint32_t field(int index) const;
    std::string name() const;
    std::string abbreviation() const;
    /// The text that the book's maker stored under a number; empty when there is none.
    std::string keyedText(int key) const;

    int nodeCount() const { return m_nodes; }
    int glossaryCount() const { return m_glossary; }
    RTreeInfo node(int index) const;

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

    Token token(TokenPosition position) const;
    RLinkInfo link(const Token& start) const;
    StyleIndex styleIndex(const Token& change) const;
    RCellInfo cell(const Token& start) const;

private:
    // In the order of the header.
    enum Heap { Keys, Fonts, Paragraphs, Styles, Rectangles, Colours, Nodes, Works, Words, WordTexts, Text, HeapCount };

    void read(qint64 size);
    int recordCount(Heap heap, Field count) const;
    /// Null when there is no such record.
    const char* record(Heap heap, std::int64_t index) const;

    QString m_path;
    QByteArray m_bytes; ///< the header, once loaded the whole file; then a few zeros, so that tokens are read in one go
    std::array<QByteArrayView, HeapCount> m_heaps;
    bool m_loaded = false;
    int m_nodes = 0;
    int m_glossary = 0;
    int m_words = 0;
};

/// Walks through the text of a book, token by token, up to the two title ends in a row that close it.
class TokenStream
{
public:
    TokenStream(const BookFile& book, TokenPosition start)
        : m_book(book)
        , m_next(start)
    {
    }

    /// False, for ever, at the end of the text.
    Token next()
    {
        const Token token = m_book.token(m_next);
        if (!token || (m_afterTitle && token.kind == TokenKind::TitleEnd))
            return {.position = m_next, .next = m_next};
        m_afterTitle = token.kind == TokenKind::TitleEnd;
        m_next = token.next;
        return token;
    }

private:
    const BookFile& m_book;
    TokenPosition m_next;
    bool m_afterTitle = false;
};

} // namespace lm
