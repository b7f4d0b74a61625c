/*
 * Builds a Bible from the passages of a text in their order: chapter 0 opens a book, verse 0 a
 * chapter, a higher number a verse. The marks within a passage mostly set members that say how the
 * next text looks and where it belongs; the text itself goes through addText and write. Three
 * things wait for that text, since only it shows their place: the node of a verse, a new paragraph
 * and the Strong's numbers of a word. Footnotes are gathered on the way and become glossary
 * entries behind the last book.
 */
#include "starterlibrary/BibleMaker.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/TagReader.h"
#include "starterlibrary/VerseModule.h"

#include <QRegularExpression>

namespace lm
{

namespace
{

constexpr std::uint32_t wordsOfJesus = 0xFF0000; // the search for them looks for exactly this colour

const ZidParagraph plain;
const ZidParagraph indented{.firstLineIndent = 320};
const ZidParagraph centred{.alignment = ZidParagraph::Centre};

// Level 1 is indented by 480, level 3 by 1440. A missing or unreadable level arrives as 0 and
// counts as 1; levels above 4 stay at 1920.
ZidParagraph lineOfPoetry(int level)
{
    return {.leftIndent = 480 * std::clamp(level, 1, 4)};
}

/// Marks of the source's own source, left over by mistake.
QString withoutLeftovers(QString text)
{
    // Both marks contain a backslash, so text without one is spared the two searches. The
    // paragraph sign can stand alone and is looked for in any case.
    if (text.contains(u'\\'))
        text.remove("\\nd ").remove("\\+nd*");
    return text.remove(u'¶');
}

/// One source has lost the blanks around words that the translators added: "Abram[de allí]". But a pronoun belongs to
/// the verb before it: "sáca[lo]". Only "Josué[los]" is none.
QByteArray withLostBlanks(QByteArrayView passage)
{
    // A pronoun stays joined only if something other than a mark follows it: "sáca[lo] de" is left
    // alone, but in "[los]" with the next word's mark right behind it, "los" is taken for a word
    // of its own and gets its blank.
    static const QRegularExpression before("</w>(?=<transChange[^>]*>(?!(?:l[oae]s?|me|te|n?os)</transChange>[^<]))|"
                                           "(?<=Josué)</w>(?=<transChange)");
    static const QRegularExpression behind("</transChange>(?=<w )");
    return QString::fromUtf8(passage).replace(before, "</w> ").replace(behind, "</transChange> ").toUtf8();
}

/// One source has lost the numbers of the verses Romans 14:24 to 26, which stand within 14:23.
std::vector<VerseModule::Passage> withLostNumbers(VerseModule::Passage passage)
{
    // Verse 23 keeps what stands before the first phrase, 24 and 25 reach up to the next one, and
    // 26 gets the rest.
    std::vector<VerseModule::Passage> verses;
    if (passage.book == "Rom" && passage.chapter == 14 && passage.verse == 23) {
        for (const char* const start : {"Now to him who", "but now is revealed", "to the only wise God"}) {
            const qsizetype end = passage.text.indexOf(start);
            // Stopping here leaves the remaining text with the current number. A passage with none
            // of the phrases thus comes back whole, as when the verses have their own numbers.
            if (end < 0)
                break;
            verses.push_back(passage);
            verses.back().text = passage.text.first(end);
            passage.text = passage.text.sliced(end);
            ++passage.verse;
        }
    }
    verses.push_back(passage);
    return verses;
}

// The apostrophes count, straight or curly, so that "God's" is one word when write looks for its
// end.
bool isInWord(QChar letter)
{
    return letter.isLetter() || letter == u'\'' || letter == u'\u2019';
}

/// A word list of the whole Bible hangs behind the last verse of some.
bool beginsWordList(const TagReader& mark)
{
    // Both countTexts and addPassage stop here. They must stop at the same mark, or the count
    // would include pieces that are never written.
    return mark.name() == "div" && mark.attribute("type") == "glossary";
}

/// The pieces of a passage's own text, without headings and notes.
int countTexts(QByteArrayView passage)
{
    // Has to count just the pieces for which addText lowers m_textsLeft: those outside titles and
    // notes that aren't blank once the leftovers are gone.
    int texts = 0;
    // A depth and not a flag, because a note may stand within a title: its end must lead back to
    // the title, not to the verse.
    int around = 0;
    TagReader reader(passage);
    while (reader.next() && !beginsWordList(reader)) {
        const QByteArrayView name = reader.name();
        if (reader.isText())
            texts += around == 0 && !withoutLeftovers(reader.text()).trimmed().isEmpty();
        else if (name == "title" || name == "speaker" || name == "note")
            ++around;
        else if (name == "/title" || name == "/speaker" || name == "/note")
            --around;
    }
    return texts;
}

// Good for one book: make moves the finished writer out, so it can't be called twice.
class BibleMaker
{
public:
    explicit BibleMaker(const BibleEdition& edition)
        : m_edition(edition)
        , m_book(edition.about)
    {
    }

    ZidWriter make(const VerseModule& text)
    {
        beginTitlePage();
        const std::vector<VerseModule::Passage>& passages = text.passages();
        for (std::size_t i = 0; i < passages.size(); ++i) {
            const VerseModule::Passage& passage = passages[i];
            // The passage that opens a chapter has verse 0, so the one behind it tells whether
            // verses follow. Only then does addText give text outside the verses a node of its
            // own.
            m_chapterHasVerses = passage.verse > 0 || (i + 1 < passages.size() && passages[i + 1].verse > 0);
            // These wait in m_additions until the first passage of 1 Maccabees, so they have to
            // come before it in the text.
            if (passage.book == "DanGr") {
                keepAddition(passage);
                continue;
            }
            if (passage.book == "1Macc")
                addAdditions();
            for (const VerseModule::Passage& verse : withLostNumbers(passage))
                addPassage(verse);
        }
        // The last word of the text has nothing behind it that would write its numbers. Left
        // waiting, they would end up in the first glossary entry.
        addStrongsNumbers();
        addNotes();
        return std::move(m_book);
    }

private:
    // Where the next text goes: into the verse, into a heading or into the gathered footnote. Text
    // of a NoteReference goes nowhere; addText has no branch for it.
    enum class Part { Text, Title, Note, NoteReference };

    struct Note {
        QString place;
        QStringList texts;
    };

    void beginTitlePage();
    void keepAddition(const VerseModule::Passage& passage);
    void addAdditions();
    void addPassage(const VerseModule::Passage& passage);
    void beginBook(const VerseModule::Passage& passage);
    void beginChapter();
    void beginVerse();
    void beginHeading();
    void beginNode(ZidWriter::Node node);

    void readMark(const TagReader& mark);
    void readBlock(const TagReader& mark);
    void beginTitle(const ZidFont& font, const ZidParagraph& paragraph);
    void endPart() { m_part = Part::Text; }
    void beginParagraph(const ZidParagraph& paragraph);

    void addText(const QString& text);
    void addHeading(const QString& text, const ZidFont& font, const ZidParagraph& paragraph);
    void write(const QString& text, const ZidFont& font, const ZidParagraph& paragraph);
    void readStrongsNumbers();
    void addStrongsNumbers();
    void addNote();
    void addNotes();

    QString placeName() const;
    QString nodeTitle() const;

    // Not a copy, so the edition must outlive the maker.
    const BibleEdition& m_edition;
    ZidWriter m_book;
    std::vector<Note> m_notes;
    std::vector<VerseModule::Passage> m_additions;

    // Where the reading stands.
    ZidSync m_place;
    QString m_bookName;
    bool m_bookPage = false; ///< the book's heading has just been written, its first chapter goes on the same page
    bool m_chapterHasVerses = false;
    bool m_verseAwaited = false; ///< its node begins with its first word: headings before it belong above it
    int m_textsLeft = 0;         ///< of the verse
    bool m_inHeading = false;    ///< in a node of headings

    // What the marks say about the text that follows.
    Part m_part = Part::Text;
    Part m_partAroundNote = Part::Text;
    ZidFont m_titleFont;
    ZidParagraph m_titleParagraph;
    ZidParagraph m_paragraph = indented;
    bool m_paragraphAwaited = false;
    bool m_added = false;
    bool m_jesus = false;
    QByteArray m_numbers;         ///< of the word that is being read
    QByteArrayList m_readNumbers; ///< those that follow when the word is whole
    bool m_wordWritten = false;
    QString m_note;
    bool m_afterNote = false;
};

void BibleMaker::beginTitlePage()
{
    beginNode({.level = 0, .title = m_edition.about.title, .startsPage = true});
    addHeading(m_edition.fullTitle, {.halfPoints = 44, .bold = true}, centred);
    addHeading(m_edition.about.copyright, {.halfPoints = 20}, centred);
}

/// The Greek Daniel has no number of its own. What it adds to the Hebrew one are three books that come before
/// Maccabees; their verses are not marked.
void BibleMaker::keepAddition(const VerseModule::Passage& passage)
{
    // Makes two passages that addPassage can treat like those of the source: one with chapter 0,
    // whose mark gives beginBook the name, and one with chapter 1 and no verse for the text.
    // Without a verse, addNote drops their footnotes.
    const auto add = [this](const char* book, const char* heading, QByteArrayView text) {
        m_additions.push_back({.book = book, .text = heading});
        m_additions.push_back({.book = book, .chapter = 1, .text = text});
    };
    if (passage.chapter == 3) {
        // The addition reaches from the first title up to the second. With titles at 900 and 4000,
        // the bytes 900 to 3999 are kept; with fewer than two titles, nothing is.
        const qsizetype song = passage.text.indexOf("<title>");
        const qsizetype end = passage.text.indexOf("<title>", song + 1);
        if (song >= 0 && end >= 0)
            add("PrAzar", "<milestone n=\"Prayer of Azariah\" type=\"x-usfm-h\"/>",
                passage.text.first(end).sliced(song));
    } else if (passage.chapter == 13) {
        add("Sus", "<milestone n=\"Susanna\" type=\"x-usfm-h\"/>", passage.text);
    } else if (passage.chapter == 14) {
        add("Bel", "<milestone n=\"Bel and the Dragon\" type=\"x-usfm-h\"/>", passage.text);
    }
}

void BibleMaker::addAdditions()
{
    // Keeps titles and text in the node of the chapter. There are no verses from which they would
    // have to be set apart.
    m_chapterHasVerses = false;
    // Emptied by the first passage of 1 Maccabees; for the later ones the loop finds nothing.
    for (const VerseModule::Passage& addition : std::exchange(m_additions, {}))
        addPassage(addition);
    // Replaces what make has just found for the passage of 1 Maccabees that comes next. For its
    // book passage this changes nothing, because addText also asks for a chapter above 0.
    m_chapterHasVerses = true;
}

void BibleMaker::addPassage(const VerseModule::Passage& passage)
{
    if (passage.chapter == 0)
        return beginBook(passage);
    // After a book that bibleBook doesn't know, its chapters and verses are skipped too, until a
    // known one begins.
    if (m_place.book == 0 || passage.text.isEmpty())
        return;
    // Eight bits are enough: no chapter number is above 150 and no verse number above 176.
    m_place.chapter = static_cast<std::uint8_t>(passage.chapter);
    m_place.verse = static_cast<std::uint8_t>(passage.verse);
    if (passage.verse == 0)
        beginChapter();
    m_verseAwaited = passage.verse > 0;
    // Verse 1 begins a paragraph without being asked. A request left over from the passage before
    // stays in force, hence no plain assignment.
    m_paragraphAwaited |= passage.verse == 1;
    // A mark still open at the end of a passage has no effect on the next.
    m_added = m_jesus = false;

    // Kept in a variable because the reader goes through it until the loop ends. The count below
    // needs this same text.
    const QByteArray text = withLostBlanks(passage.text);
    m_textsLeft = countTexts(text);
    TagReader reader(text);
    while (reader.next() && !beginsWordList(reader)) {
        if (reader.isText())
            addText(reader.text());
        else
            readMark(reader);
    }
}

void BibleMaker::beginBook(const VerseModule::Passage& passage)
{
    // Sets chapter and verse back to 0 as well, so the node and the text of the introduction
    // belong to the book itself.
    m_place = {bibleBook(passage.book)};
    if (m_place.book == 0)
        return;
    // Read twice: the node needs the name of the book before any text may be written, and the mark
    // with the name may stand anywhere in the passage.
    TagReader reader(passage.text);
    while (reader.next())
        if (reader.attribute("type") == "x-usfm-h")
            m_bookName = QString::fromUtf8(reader.attribute("n"));

    beginNode({.level = 1, .title = m_bookName, .startsPage = true});
    m_bookPage = true;
    // The indent of a poem at the end of the last book must not go on here.
    m_paragraph = indented;
    // The last verse may have had no words and still be waiting. The introduction would then open
    // a node for it.
    m_verseAwaited = false;
    reader = TagReader(passage.text);
    while (reader.next()) {
        if (reader.isText())
            addText(reader.text());
        else
            readMark(reader);
    }
}

void BibleMaker::beginChapter()
{
    beginNode({.level = 2, .title = nodeTitle(), .startsPage = !m_bookPage, .isPlace = true});
    m_bookPage = false;
    addHeading(placeName(), {.halfPoints = 32, .bold = true}, plain);
}

void BibleMaker::beginVerse()
{
    // The node starts the paragraph itself, so the request is cleared below; otherwise write would
    // begin a second one with the first word.
    beginNode({.level = 3, .title = nodeTitle(), .startsParagraph = m_paragraphAwaited, .isPlace = true});
    m_verseAwaited = false;
    m_paragraphAwaited = false;
}

/// Headings belong to no verse. They get a node of their own, where a search finds them.
void BibleMaker::beginHeading()
{
    // The node takes its place and title from m_place. A heading above 5:3 is therefore written as
    // 5:0, and the verse is put back at once, as its own node is still to come.
    const std::uint8_t verse = std::exchange(m_place.verse, std::uint8_t(0));
    beginNode({.level = 4, .title = nodeTitle(), .hidden = true, .isPlace = true});
    m_place.verse = verse;
    // Must follow beginNode, which clears it. Further headings then share this node.
    m_inHeading = true;
}

void BibleMaker::beginNode(ZidWriter::Node node)
{
    // Comes before the new node, so that the numbers of the last word stay with the verse in which
    // it stands.
    addStrongsNumbers();
    node.sync = m_place;
    m_book.beginNode(node);
    m_inHeading = false;
    // An asterisk in the node before can't serve for a note in this one.
    m_afterNote = false;
}

/// The program itself says where a node stands, but in English.
QString BibleMaker::nodeTitle() const
{
    return m_edition.psalm.isEmpty() ? QString() : placeName();
}

/// "Genesis 1:4", "Psalm 23".
QString BibleMaker::placeName() const
{
    constexpr int psalms = 19;
    QString name = m_bookName;
    // The book as a whole keeps its own name; only with a chapter does it become "Salmo 23" or
    // "Psalm 23". addNote also uses these names to tell verses apart and as targets of its links.
    if (m_place.book == psalms && m_place.chapter > 0)
        name = m_edition.psalm.isEmpty() ? "Psalm" : m_edition.psalm;
    if (m_place.chapter > 0)
        name += u' ' + QString::number(m_place.chapter);
    if (m_place.verse > 0)
        name += u':' + QString::number(m_place.verse);
    return name;
}

void BibleMaker::readMark(const TagReader& mark)
{
    const QByteArrayView name = mark.name();
    if (name == "w") {
        // Only remembered here: the numbers stand behind the word, and whether it has any text is
        // known at its end.
        m_numbers = mark.attribute("lemma").toByteArray();
        m_wordWritten = false;
    } else if (name == "/w") {
        readStrongsNumbers();
    } else if (name == "transChange" || name == "/transChange") {
        m_added = name == "transChange";
    } else if (name == "q" || name == "/q") {
        // An end mark has no attributes, so it turns the colour off, as does the speech of anyone
        // else.
        m_jesus = mark.attribute("who") == "Jesus";
    } else if (name == "note") {
        // A note may stand in a title, and the text behind it must go on as a title.
        m_partAroundNote = m_part;
        m_part = Part::Note;
        m_note.clear();
    } else if (name == "/note") {
        // Before addNote, which looks at the part around the note to choose the node and paragraph
        // for the asterisk.
        m_part = m_partAroundNote;
        addNote();
    } else if (m_part == Part::Note || m_part == Part::NoteReference) {
        // The label that a note gives of its own place is left out up to the end of the reference.
        // Block marks within a note don't reach readBlock and so can't change the layout of the
        // verse around it.
        if (mark.attribute("type") == "annotateRef")
            m_part = Part::NoteReference;
        else if (name == "/reference")
            m_part = Part::Note;
    } else {
        readBlock(mark);
    }
}

void BibleMaker::readBlock(const TagReader& mark)
{
    const QByteArrayView name = mark.name();
    const QByteArrayView type = mark.attribute("type");
    // Poetry lines and paragraphs are marked by separate start and end marks, and only the start
    // has an sID. Without this test the end would ask for another paragraph.
    const bool starts = !mark.attribute("sID").isEmpty();
    if (name == "title" && type == "main")
        beginTitle({.halfPoints = mark.attribute("level") == "1" ? 40 : 28, .bold = true}, centred);
    else if (name == "title" && type == "psalm")
        beginTitle({.italic = true}, plain);
    else if (name == "title" || name == "speaker")
        beginTitle({.halfPoints = 22, .bold = true}, plain);
    else if (name == "/title" || name == "/speaker")
        endPart();
    else if (name == "l" && starts)
        beginParagraph(lineOfPoetry(mark.attribute("level").toByteArray().toInt()));
    else if (name == "item")
        beginParagraph(lineOfPoetry(1));
    else if (name == "div" && type == "x-p" && starts)
        beginParagraph(indented);
    else if (name == "lb")
        m_paragraphAwaited = true;
}

void BibleMaker::beginTitle(const ZidFont& font, const ZidParagraph& paragraph)
{
    m_part = Part::Title;
    m_titleFont = font;
    m_titleParagraph = paragraph;
    // Only a request: write fulfils it with the first visible text, so an empty title leaves no
    // empty paragraph.
    m_paragraphAwaited = true;
}

void BibleMaker::beginParagraph(const ZidParagraph& paragraph)
{
    m_paragraph = paragraph;
    m_paragraphAwaited = true;
}

void BibleMaker::addText(const QString& source)
{
    const QString text = withoutLeftovers(source);
    const bool blank = text.trimmed().isEmpty();
    if (m_part == Part::Note) {
        m_note += text;
    } else if (m_part == Part::Title) {
        // A speaker may change within a verse.
        const bool isWithinVerse = m_place.verse > 0 && !m_verseAwaited && m_textsLeft > 0;
        if (!blank && !m_inHeading && !isWithinVerse && m_place.chapter > 0 && m_chapterHasVerses)
            beginHeading();
        write(text, m_titleFont, m_titleParagraph);
        // Tells readStrongsNumbers that the word has visible text to which numbers can belong.
        m_wordWritten |= !blank;
    } else if (m_part == Part::Text) {
        m_textsLeft -= !blank;
        // The first visible text opens the verse, below any headings that came before it. Text
        // with verse 0 in a chapter with verses goes into a heading node instead.
        if (m_verseAwaited && !blank)
            beginVerse();
        else if (!blank && !m_inHeading && m_place.chapter > 0 && m_place.verse == 0 && m_chapterHasVerses)
            beginHeading();
        // Only before a letter: a comma or full stop stays close to the asterisk. Text that isn't
        // blank has a first character.
        if (m_afterNote && !blank && text.front().isLetter())
            m_book.text(" "); // the source has lost the blank there
        // Blanks between two notes still leave them at one place; any other text ends it.
        m_afterNote &= blank;
        const ZidFont font{.italic = m_added, .colour = m_jesus ? wordsOfJesus : 0};
        write(text, font, m_paragraph);
        m_wordWritten |= !blank;
    }
}

void BibleMaker::addHeading(const QString& text, const ZidFont& font, const ZidParagraph& paragraph)
{
    m_paragraphAwaited = true;
    write(text, font, paragraph);
    m_paragraphAwaited = true;
}

void BibleMaker::write(const QString& text, const ZidFont& font, const ZidParagraph& paragraph)
{
    if (!m_readNumbers.isEmpty()) {
        // The mark of a word may end within it: "afrai" and "d".
        const auto end = m_paragraphAwaited ? text.begin() : std::find_if_not(text.begin(), text.end(), isInWord);
        if (end != text.end()) {
            m_book.text(text.first(end - text.begin()));
            addStrongsNumbers();
            // Goes no deeper than this, since no numbers are waiting any more.
            return write(text.sliced(end - text.begin()), font, paragraph);
        }
    }
    // The order of the two conditions matters: blank text must not use up the request for a
    // paragraph.
    if (!text.trimmed().isEmpty() && std::exchange(m_paragraphAwaited, false))
        m_book.newParagraph();
    m_book.setStyle(m_book.style(font, paragraph));
    m_book.text(text);
}

/// "strong:H0430 strong:H0776" becomes H430 and H776.
void BibleMaker::readStrongsNumbers()
{
    // Words without visible text and words in footnotes get no numbers.
    if (!m_edition.strongsNumbers || !m_wordWritten || m_part == Part::Note)
        return;
    for (const QByteArray& lemma : m_numbers.split(' ')) {
        // Cuts off the eight characters of "strong:H"; reading the rest as a number drops its
        // leading zeros. A number above 0 also proves that lemma[7] exists. Lemmas of another
        // kind, or with letters behind the digits, are passed over.
        if (const int number = lemma.mid(8).toInt(); lemma.startsWith("strong:") && number > 0)
            m_readNumbers += lemma[7] + QByteArray::number(number);
    }
    m_numbers.clear();
}

void BibleMaker::addStrongsNumbers()
{
    for (const QByteArray& number : std::exchange(m_readNumbers, {}))
        m_book.strongsNumber(number);
}

/// A footnote is an entry of the glossary, one a verse; an asterisk in the text leads there.
void BibleMaker::addNote()
{
    const QString text = m_note.simplified();
    if (text.isEmpty() || m_place.verse == 0)
        return;
    // A note before the first word must have its asterisk in its own verse, not in the node
    // before. One in a title stays with the heading.
    if (m_verseAwaited && m_part == Part::Text)
        beginVerse();
    // Comparing with the last entry is enough, because the notes of a verse come one after
    // another.
    if (m_notes.empty() || m_notes.back().place != placeName())
        m_notes.push_back({placeName(), {}});
    m_notes.back().texts += text;
    if (m_afterNote)
        return; // several notes at one place share the asterisk
    // Must precede the link: the asterisk ends the word, and write would otherwise put the numbers
    // inside the link.
    addStrongsNumbers();
    m_book.beginLink(ZidWriter::Link::Glossary, '[' + placeName().toUtf8() + ']');
    write("*", {.raised = true}, m_part == Part::Title ? m_titleParagraph : m_paragraph);
    m_book.endLink();
    m_afterNote = true;
}

void BibleMaker::addNotes()
{
    for (const Note& note : m_notes) {
        m_book.beginGlossaryEntry(note.place);
        // Only here are the entries named by place alone, which is what the links in brackets lead
        // to. Each note of the verse gets its own paragraph below.
        addHeading(note.place, {.bold = true}, plain);
        for (const QString& text : note.texts)
            addHeading(text, {}, plain);
    }
}

} // namespace

ZidWriter makeBible(const BibleEdition& edition, const VerseModule& text)
{
    return BibleMaker(edition).make(text);
}

} // namespace lm
