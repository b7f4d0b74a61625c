#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <map>
#include <string>
#include <vector>

/// Puts a ZID book together, byte by byte, without any code of the reader.
class SmallBook
{
public:
    enum Kind {
        Word,
        Text,
        Strongs,
        NodeStart,
        TitleEnd,
        LinkStart,
        LinkEnd,
        Style,
        Join,
        TableStart,
        TableEnd,
        RowStart,
        RowEnd,
        CellStart,
        CellEnd,
        Ignored
    };
    enum NodeFlags : quint32 { Children = 1u << 29, Page = 1u << 30, Paragraph = 1u << 31 };

    /// Has a plain style 0 in 12 pt "Times New Roman".
    SmallBook();

    /// Numbers in the header, by their place in fours of bytes.
    std::map<int, quint32> header;
    std::vector<std::pair<int, QByteArray>> keys;

    int font(const char* face, int halfPoints, int flags = 0, int colour = 0, int secondColour = 0);
    int paragraph(int alignment, int left = 0, int right = 0, int firstLine = 0);
    int styleOf(int paragraph, int font);
    int colour(int red, int green, int blue);
    int rectangle(const std::array<int, 10>& values);

    /// Begins a node, with its title. The sync value is book, chapter, verse.
    SmallBook& node(int level, std::array<int, 3> sync, quint32 flags = 0, const char* title = "");
    SmallBook& glossary(const char* title);
    SmallBook& style(int index);
    /// Words with spaces between them.
    SmallBook& words(const char* words, Kind kind = Word, int language = 1);
    SmallBook& mark(Kind kind);
    SmallBook& link(int type, const QByteArray& target);
    SmallBook& cell(int width, int rectangle = 0, int columns = 1);

    /// Lets the entries that follow begin at an index, and their texts at an offset.
    void skipDictionary(int entries, int textOffset = 0);

    QByteArray bytes() const;
    /// Writes the book into a file.
    QString save(const QString& path) const;

    /// Where the next token will stand, in half bytes.
    quint32 position() const { return static_cast<quint32>(m_text.size()); }

private:
    void token(int index);
    void parameters(const QByteArray& bytes);
    int entry(const QByteArray& word, Kind kind, int language);

    std::vector<quint8> m_text; // half bytes
    QByteArray m_fonts;
    QByteArray m_paragraphs;
    QByteArray m_styles;
    QByteArray m_rectangles;
    QByteArray m_colours;
    QByteArray m_nodes;
    QByteArray m_dictionary;
    QByteArray m_words;
    std::map<std::pair<QByteArray, int>, int> m_entries;
    int m_glossaryNodes = 0;
};
