#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

#include <cstdint>
#include <vector>

namespace lm
{

/// A place in the Bible as the book file numbers it: the New Testament starts at book 58; 0 stands for "none".
struct ZidSync {
    std::uint8_t book = 0;
    std::uint8_t chapter = 0;
    std::uint8_t verse = 0;
};

/// The only face that follows the user's choice of font is the one named here.
struct ZidFont {
    QByteArray face = "Times New Roman";
    int halfPoints = 24;
    bool bold = false;
    bool italic = false;
    bool raised = false;
    std::uint32_t colour = 0x000000; ///< red, green, blue
    bool operator==(const ZidFont&) const = default;
};

/// Indents in twentieths of a point.
struct ZidParagraph {
    enum Alignment { Left, Right, Centre };
    Alignment alignment = Left;
    int leftIndent = 0;
    int firstLineIndent = 0;
    bool operator==(const ZidParagraph&) const = default;
};

/// Writes a book in the program's own single-file format.
///
/// The book is told from front to back: a node, its running text with styles and links, the next node. write() packs
/// it. Whatever does not fit the format (too many words, a node too deep) is refused with std::length_error.
class ZidWriter
{
public:
    enum class Kind { Plain = 0, Verses = 1 };
    enum class Language { None = 0, English = 1, Greek = 4, Spanish = 9 };
    enum class Link { Verse = 1, Glossary = 3, Level = 4, Media = 5, Strongs = 6 };

    struct About {
        std::int32_t id = 0;
        std::int32_t edition = 0;
        Kind kind = Kind::Plain;
        Language language = Language::English;
        QString title;
        QString abbreviation;
        QString category; ///< "Bibles", "Commentaries/Study Bibles", "Devotionals" or "Dictionaries"
        QString syncType; ///< "verse", "word", "date" or "string"
        QString author = {};
        QString publisher = {};
        QString copyright = {};
        QString permission = {};
    };

    struct Node {
        int level = 0;
        QString title = {}; ///< Shown in the contents, never on the page; an empty one reads like "Genesis 1:1".
        ZidSync sync = {};
        bool startsPage = false;
        bool startsParagraph = true;
        bool hidden = false; ///< Found by its verse, not listed in the contents: give it a level below its neighbours'.
        bool isPlace = false; ///< The title only says where the node stands; searches in titles pass over it.
    };

    explicit ZidWriter(const About& about);

    /// A number for setStyle(); equal styles share one.
    std::uint8_t style(const ZidFont& font, const ZidParagraph& paragraph);

    void beginNode(const Node& node);
    /// An entry of the book's glossary, reached by links with its title. These come after all nodes.
    void beginGlossaryEntry(const QString& title);

    /// Holds for all text that follows, in later nodes too.
    void setStyle(std::uint8_t style);
    /// Running text: words, punctuation and blanks, in as many pieces as the caller likes.
    void text(const QString& text);
    /// A link such as "H430" behind the word before it.
    void strongsNumber(const QByteArray& number);
    void beginLink(Link type, const QByteArray& target);
    void endLink();
    /// The next text starts a new paragraph, unless it starts the node anyway.
    void newParagraph();

    QByteArray bytes() const;
    void write(const QString& path) const;

private:
    enum class Token : std::uint8_t;
    struct Entry {
        QByteArray word;
        Token kind;
        Language language;
        std::uint32_t uses = 0;
    };
    struct Item {
        std::uint32_t entry;
        std::uint32_t parameter; ///< of a style: its number; of a link: its place in m_links
    };
    struct NodeRecord {
        std::uint32_t firstItem;
        std::uint32_t sync;
        std::uint8_t level;
        bool startsPage;
        bool startsParagraph;
        bool hidden;
    };
    class Packer;

    void append(Token kind, const QByteArray& word = {}, Language language = Language::None,
                std::uint32_t parameter = 0);
    void appendGlued(Token kind, const QByteArray& word, Language language = Language::None);
    void start(const Node& node, const QString& title);
    QStringView continueWord(QStringView text);
    void prepareForText();

    About m_about;
    std::vector<ZidFont> m_fonts;
    std::vector<ZidParagraph> m_paragraphs;
    std::vector<std::pair<std::uint8_t, std::uint8_t>> m_styles; ///< paragraph, font
    std::vector<Entry> m_entries;
    QHash<QByteArray, std::uint32_t> m_entryNumbers; ///< by kind, language and word
    std::vector<Item> m_items;
    std::vector<QByteArray> m_links; ///< type and target
    std::vector<NodeRecord> m_nodes;
    std::uint32_t m_glossaryEntries = 0;

    bool m_blankBefore = true; ///< whether the next word stands apart from the last one
    bool m_nodeHasText = false;
    bool m_paragraphAwaited = false;
    int m_style = -1; ///< of the text written last in this node
    int m_wantedStyle = -1;
};

} // namespace lm
