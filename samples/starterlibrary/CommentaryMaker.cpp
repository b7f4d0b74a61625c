/*
 * Builds a commentary from passages in their order: chapter 0 opens a book, verse 0 a chapter, and
 * a verse with text of its own a section that also covers the verses continuing it. make finds how
 * far a section reaches, addPassage chooses the nodes, and addMarkedText turns the marks into
 * paragraphs, headings and links. The flags for pages, sections and outlines carry over from one
 * passage to the next, so the passages can't be taken out of order.
 */
#include "starterlibrary/CommentaryMaker.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/TagReader.h"
#include "starterlibrary/VerseModule.h"

namespace lm
{

namespace
{

class CommentaryMaker
{
public:
    // The styles are made once and later used by their numbers. The title node has to come first,
    // before make adds the books.
    explicit CommentaryMaker(const ZidWriter::About& about)
        : m_book(about)
    {
        const ZidParagraph plain;
        m_title = m_book.style({.halfPoints = 40, .bold = true}, {.alignment = ZidParagraph::Centre});
        m_heading = m_book.style({.halfPoints = 32, .bold = true}, plain);
        m_subheading = m_book.style({.halfPoints = 26, .bold = true}, plain);
        m_text = m_book.style({}, plain);
        m_book.beginNode({.level = 0, .title = about.title, .startsPage = true});
        addHeading(about.title, m_title);
    }

    ZidWriter make(const VerseModule& text)
    {
        const std::vector<VerseModule::Passage>& passages = text.passages();
        for (auto passage = passages.begin(); passage != passages.end(); ++passage) {
            // Looks for the next passage that begins something new; the one before it is the last
            // of this section. If 3:1 has text, 3:2 continues it, 3:3 is empty and 3:4 has text
            // again, the last verse is 3. At the end of the text it is the last passage of all.
            const auto next = std::find_if(std::next(passage), passages.end(), [](const VerseModule::Passage& other) {
                return other.verse == 0 || !(other.continues || other.text.isEmpty());
            });
            addPassage(*passage, std::prev(next)->verse);
        }
        return std::move(m_book);
    }

private:
    void addPassage(const VerseModule::Passage& passage, int lastVerse);
    void beginBook(const VerseModule::Passage& passage);
    void beginChapter();
    void beginOutline();
    void beginSection(const QString& verses);
    void addMarkedText(QByteArrayView fragment);
    void addHeading(const QString& text, std::uint8_t style);
    QString chapterName() const;

    ZidWriter m_book;
    std::uint8_t m_title, m_heading, m_subheading, m_text;

    ZidSync m_place;
    QString m_bookName;
    bool m_startsPage = false;  ///< of the next chapter or section: what opens a book or chapter shares its page
    bool m_sectionOpen = false; ///< in this chapter
    bool m_outlineOpen = false; ///< of this chapter
};

void CommentaryMaker::addPassage(const VerseModule::Passage& passage, int lastVerse)
{
    if (passage.chapter == 0)
        return beginBook(passage);
    m_place.chapter = static_cast<std::uint8_t>(passage.chapter);
    m_place.verse = static_cast<std::uint8_t>(passage.verse);
    if (passage.verse == 0) {
        beginChapter();
        addMarkedText(passage.text);
    } else if (passage.continues || passage.text.isEmpty()) {
        // A hidden node without text lets this verse find the section that covers it. Without an
        // open section in the chapter there is nothing to find.
        if (m_sectionOpen)
            m_book.beginNode({.level = 4, .sync = m_place, .hidden = true});
    } else {
        // "<hi>Verses 3-5</hi>" begins the section, which may go further than it says. What stands before it introduces
        // the chapter.
        constexpr QByteArrayView mark = "<hi type=\"bold\">Verse";
        const qsizetype name = passage.text.indexOf(mark);
        // The search for the end starts at the mark. A missing mark is -1, which as a start would
        // count from the end of the text, hence the 0.
        const qsizetype end = passage.text.indexOf("</hi>", std::max<qsizetype>(name, 0));
        if (name >= 0 && end >= 0) {
            // Written before the section begins, so at the start of a chapter it goes into the
            // outline.
            addMarkedText(passage.text.first(name));
            const QString first = QString::number(passage.verse);
            // The name follows the passages and not the source: verse 3 with a last verse of 7
            // becomes "3-7" even if the text says "Verses 3-5". A section of one verse is just
            // "3".
            beginSection(lastVerse > passage.verse ? first + '-' + QString::number(lastVerse) : first);
            // Begins with the end mark, which addMarkedText ignores. The source's own heading
            // before it is left out.
            addMarkedText(passage.text.sliced(end));
        } else {
            // Without a heading in the source the section gets none either; its node has the name
            // of the chapter.
            beginSection({});
            addMarkedText(passage.text);
        }
    }
}

void CommentaryMaker::beginBook(const VerseModule::Passage& passage)
{
    m_place = {bibleBook(passage.book)};
    TagReader reader(passage.text);
    while (reader.next())
        if (reader.attribute("type") == "x-usfm-toc1")
            m_bookName = QString::fromUtf8(reader.attribute("n"));
    m_book.beginNode({.level = 1, .sync = m_place, .startsPage = true});
    addHeading(m_bookName, m_title);
    // The first chapter goes on the page of the book.
    m_startsPage = false;
}

void CommentaryMaker::beginChapter()
{
    // True only once a section has begun since the last chapter or book, so a chapter without
    // sections shares its page with the next.
    m_book.beginNode({.level = 2, .sync = m_place, .startsPage = m_startsPage});
    addHeading(chapterName(), m_heading);
    m_startsPage = false;
    m_sectionOpen = false;
    m_outlineOpen = false;
}

/// In a node of its own, where a search finds it.
void CommentaryMaker::beginOutline()
{
    // Without the verse, because m_place may already name the first verse of a section whose
    // introduction is being written.
    const ZidSync chapter{m_place.book, m_place.chapter};
    m_book.beginNode({.level = 4, .sync = chapter, .hidden = true});
    m_outlineOpen = true;
}

void CommentaryMaker::beginSection(const QString& verses)
{
    const QString name = verses.isEmpty() ? chapterName() : chapterName() + ':' + verses;
    m_book.beginNode({.level = 3, .title = name, .sync = m_place, .startsPage = m_startsPage});
    if (!verses.isEmpty())
        addHeading(name, m_subheading);
    // Set after its use above: this section may share the page of its chapter, but the next
    // section or chapter gets a new one.
    m_startsPage = true;
    m_sectionOpen = true;
}

QString CommentaryMaker::chapterName() const
{
    const QString book = m_bookName == "Psalms" ? "Psalm" : m_bookName;
    return book + ' ' + QString::number(m_place.chapter);
}

void CommentaryMaker::addMarkedText(QByteArrayView fragment)
{
    TagReader reader(fragment);
    bool skipped = false; // headings that our own have replaced
    // addHeading leaves its own style set, so the text must choose its style anew.
    m_book.setStyle(m_text);
    while (reader.next()) {
        const QByteArrayView name = reader.name();
        if (reader.isText()) {
            // The first visible text of a chapter opens the outline, once a chapter and only
            // before its first section. Blank text doesn't, so no empty outline arises.
            const bool isOutline = !m_sectionOpen && !m_outlineOpen && !reader.text().trimmed().isEmpty();
            if (!skipped && isOutline)
                beginOutline();
            if (!skipped)
                m_book.text(reader.text().replace("--", "— ").replace("#(", "(")); // references without a link
        } else if (name == "title") {
            // Of the source's titles only this type is shown; the text of the others is dropped up
            // to their end mark.
            skipped = reader.attribute("type") != "x-IS";
            m_book.newParagraph();
            m_book.setStyle(m_subheading);
        } else if (name == "/title") {
            skipped = false;
            m_book.newParagraph();
            m_book.setStyle(m_text);
        } else if (name == "row" || (name == "div" && reader.attribute("type") == "x-p")) {
            // Tables become plain text: a paragraph for each row, with a blank before each cell.
            m_book.newParagraph();
        } else if (name == "cell") {
            m_book.text(" ");
        } else if (name == "reference") {
            // A reference that firstVerse can't read stays plain text. One to several verses leads
            // to the first of them.
            if (const auto verse = firstVerse(reader.attribute("osisRef")))
                m_book.beginLink(ZidWriter::Link::Verse, verseTarget(*verse));
        } else if (name == "/reference") {
            m_book.endLink();
        }
    }
}

void CommentaryMaker::addHeading(const QString& text, std::uint8_t style)
{
    m_book.setStyle(style);
    m_book.text(text);
    m_book.newParagraph();
}

} // namespace

ZidWriter makeCommentary(const ZidWriter::About& about, const VerseModule& text)
{
    return CommentaryMaker(about).make(text);
}

} // namespace lm
