/*
 * Gathers a whole book in memory, which write() then turns into files. Text takes two ways at
 * once: as rich text to the end of the last block, and through countWords() into m_word, from
 * which finishWord() feeds the concordance. What is added belongs to the section begun last, and
 * the index of a section in m_sections is the key by which the concordance and the mentions know
 * it. The glossary must come last, and its words and links are not indexed.
 */
#include "dodiwriter/DodiWriter.h"

#include "base/Bytes.h"
#include "base/SafeFile.h"
#include "lmglyph/LanguageTable.h"
#include "voldata/Lzss.h"
#include "voldata/TaggedText.h"
#include "words/Words.h"

#include <QRegularExpression>
#include <QtEndian>

#include <stdexcept>

namespace lm
{

namespace
{

constexpr int verseLink = 4;

/// Verse numbers, and Strong's numbers such as H430. The search leaves them out where they are raised.
bool isNumber(QStringView word)
{
    // The word must not be empty. The size is tested first so that word[1] exists: "H430" is
    // judged by its 4, "8" by itself, and "God" fails at its o.
    const bool isStrongs = word.size() > 1 && (word[0] == u'H' || word[0] == u'G');
    return word[isStrongs ? 1 : 0].isDigit();
}

/// What the maker of a book says of it, by names that readers know.
QByteArray headerWords(const DodiWriter::About& about)
{
    const std::pair<const char*, QString> words[] = {{"SyncType", QString::fromLatin1(about.syncType)},
                                                     {"Title", about.title},
                                                     {"Translation", about.translation},
                                                     {"Author", about.author},
                                                     {"Copyright", about.copyright},
                                                     {"PublisherID", QString::number(about.publisher)},
                                                     {"BookID", QString::number(about.book)},
                                                     {"EditionID", QString::number(about.edition)}};
    QByteArray text;
    for (const auto& [name, value] : words) {
        // Empty values are left out, but a number of 0 is written as "0". A closing brace within a
        // value would end its group early, so "a}b" becomes "a)b".
        if (!value.isEmpty())
            text += QByteArray("{\\") + name + ':' + toPlainBytes(value).replace('}', ')') + '}';
    }
    return text;
}

// Closes two groups: its own, and the one that link() or linkedPicture() has opened before. Type 4
// and "43 3:16" give {\dirilinkto4 43 3:16}}.
QByteArray linkEnd(int type, const QString& target)
{
    return "{\\dirilinkto" + QByteArray::number(type) + ' ' + escapedRichText(target) + "}}";
}

} // namespace

// Starts with one empty block, in whose place write() puts the header of the rich text, so the
// title page is block 1. A section must be begun before any text, since words are counted in
// m_sections.back().
DodiWriter::DodiWriter(const About& about)
    : m_about(about)
    , m_blocks(1)
{
    beginPage();
    begin({.name = about.title});
    text(about.title, {.halfPoints = 40, .bold = true});
    for (const QString& line : {about.author, about.copyright}) {
        if (!line.isEmpty())
            newParagraph();
        text(line);
    }
}

void DodiWriter::beginPage()
{
    m_blocks.emplace_back();
}

void DodiWriter::begin(const dodi::WrittenSection& section)
{
    // The pending word belongs to the section before, so it has to be recorded while that is still
    // the last one.
    finishWord();
    const int block = int(m_blocks.size()) - 1;
    // Ordinals start again at 0 in each block: two sections on one page get 0 and 1, the first on
    // the next page 0. Block and ordinal are set here, whatever the caller filled in.
    const bool isFirst = m_sections.empty() || m_sections.back().block != block;
    const int ordinal = isFirst ? 0 : m_sections.back().ordinal + 1;
    m_sections.push_back(section);
    m_sections.back().block = block;
    m_sections.back().ordinal = ordinal;
    m_blocks.back() += "\\diristartlevel" + QByteArray::number(ordinal) + ' ';
}

void DodiWriter::beginSection(int level, const QString& name, std::array<quint16, 3> verse, const QString& syncKey)
{
    // writeSections() takes the last m_glossaryEntries sections for the glossary, so a section
    // behind an entry would be counted wrongly.
    if (m_glossaryEntries > 0)
        throw std::logic_error("the glossary ends a book, no section can follow it");
    begin({.level = level, .name = name, .verse = verse});
    if (!syncKey.isEmpty())
        addSyncKey(syncKey);
    // A section with a verse counts as a mention of that verse itself. Book 0 means that it has
    // none.
    if (verse[0] != 0)
        m_mentions[verse].insert(quint32(m_sections.size() - 1));
}

void DodiWriter::addSyncKey(const QString& key)
{
    m_sections.back().syncKeys.append(key);
}

void DodiWriter::beginGlossaryEntry(const QString& name)
{
    beginPage();
    begin({.level = 1, .name = name});
    // Raised only after begin(), which still has to record the last word of the section before;
    // finishWord() drops words as soon as this isn't 0.
    ++m_glossaryEntries;
}

void DodiWriter::text(const QString& text, const Run& style)
{
    countWords(text, style);
    m_blocks.back() += m_richText.write(text, style);
}

void DodiWriter::greekWord(const QString& form, const QString& lemma, const QByteArray& tag, const QString& otherLemma)
{
    text(form);
    // Goes straight into the block and not through text(), so that lemma and tag don't count as
    // words of the page.
    const auto hidden = [this](const QByteArray& kind, const QString& text) {
        m_blocks.back() += "{\\*\\diriconcordance" + kind + "\\dirilang" + QByteArray::number(LanguageId::Greek) +
                           "\\v " + escapedRichText(text) + '}';
    };
    hidden("lemma", lemma);
    hidden("morphology", QString::fromLatin1(tag));
    // After text(), m_word holds the word that the form ended with. If there is none, there is no
    // position for the lemma either.
    if (m_glossaryEntries > 0 || m_word.isEmpty())
        return;
    const auto section = quint32(m_sections.size() - 1);
    const auto position = quint16(m_sections.back().wordCount - 1);
    m_words.add(LanguageId::Lemma, plainWord(lemma), section, position);
    // The second lemma gets the same section and position as the first, so both lead to the same
    // word on the page.
    if (!otherLemma.isEmpty() && otherLemma != lemma)
        m_words.add(LanguageId::Lemma, plainWord(otherLemma), section, position);
    m_words.add(LanguageId::Morphology, QString::fromLatin1(tag), section, position);
}

void DodiWriter::link(int type, const QString& target, const QString& text, const Run& style)
{
    // A verse link also notes the current section as one that mentions its target, except in the
    // glossary.
    if (type == verseLink && m_glossaryEntries == 0)
        mention(target);
    m_blocks.back() += "{\\dirilink ";
    this->text(text, style);
    m_blocks.back() += linkEnd(type, target);
}

void DodiWriter::linkedPicture(int type, const QString& target, const QByteArray& png)
{
    m_blocks.back() += "{\\dirilink ";
    picture(png);
    m_blocks.back() += linkEnd(type, target);
}

/// Of a whole book ("45"), a verse ("45 8:28") or several ("45 8:28-45 8:30"). Of those in two chapters, only the first
/// and the last are noted.
void DodiWriter::mention(const QString& reference)
{
    // Groups 1 to 3 are the first passage, 4 to 6 the last. Parts that are absent become 0, so
    // "45" gives {45, 0, 0}, the whole book.
    static const QRegularExpression form(
        QStringLiteral("^(\\d+)(?:\\s+(\\d+):(\\d+))?(?:\\s*-\\s*(\\d+)\\s+(\\d+):(\\d+))?"));
    const QRegularExpressionMatch parts = form.match(reference);
    const auto passage = [&parts](int first) {
        const auto number = [&](int part) { return quint16(parts.captured(first + part).toUInt()); };
        return dodi::Passage{number(0), number(1), number(2)};
    };
    const dodi::Passage end = parts.hasCaptured(4) ? passage(4) : passage(1);
    const auto section = quint32(m_sections.size() - 1);
    m_mentions[end].insert(section);
    // The end is noted already, so this adds those before it: for "45 8:28-45 8:30" verses 28 and
    // 29, for a single verse nothing. From "45 8:38" to "45 9:2" it notes 8:38 and stops; without
    // the break it would count verses for ever, as chapter 8 stays below chapter 9.
    for (dodi::Passage verse = passage(1); verse < end; ++verse[2]) {
        m_mentions[verse].insert(section);
        if (verse[0] != end[0] || verse[1] != end[1])
            break;
    }
}

void DodiWriter::picture(const QByteArray& png)
{
    // A PNG file tells its size at this place.
    if (png.size() < 24)
        throw std::invalid_argument("this is no PNG file");
    // Width and height are big-endian numbers in bytes 16 to 19 and 20 to 23, hence the 24 bytes
    // asked for above. The line break after the height keeps the hex digits from being read as
    // part of it.
    const auto number = [&png](int offset) { return QByteArray::number(qFromBigEndian<quint32>(png.data() + offset)); };
    m_blocks.back() += "{\\pict\\pngblip\\picw" + number(16) + "\\pich" + number(20) + '\n' + png.toHex() + '}';
}

void DodiWriter::drawing(const QByteArray& file, QSize wanted)
{
    // An EMF file has this signature at byte 40 of its header. Whatever lacks it is written as a
    // WMF.
    const bool isEmf = file.size() > 44 && file.sliced(40, 4) == " EMF";
    m_blocks.back() += (isEmf ? "{\\pict\\emfblip\\picwgoal" : "{\\pict\\wmetafile8\\picwgoal") +
                       QByteArray::number(wanted.width()) + "\\pichgoal" + QByteArray::number(wanted.height()) + '\n' +
                       file.toHex() + '}';
}

void DodiWriter::newParagraph(const Placement& place)
{
    // A paragraph parts words even if no space stands between them. The \pard resets the
    // placement, so that nothing of the paragraph before carries over.
    finishWord();
    m_blocks.back() += "\\par\\pard" + placeWords(place) + '\n';
}

/// Numbers the words as the marks on a page do: a word may go on in the next run, and what is hidden or lowered isn't
/// counted, nor are raised numbers.
void DodiWriter::countWords(const QString& text, const Run& style)
{
    for (qsizetype at = 0; at < text.size();) {
        const qsizetype before = at;
        const QStringView word = NextTextWord(text, at);
        const qsizetype start = at - word.size();
        // Anything passed over before the word ends the pending one: runs "be" and "fore" make one
        // word, "be" and " fore" two.
        if (start > before || word.isEmpty())
            finishWord();
        // The test for an empty word must come first, as isNumber() reads the first letter. A word
        // left out doesn't end the pending one that it touches, so a raised number within a word
        // doesn't split it.
        if (word.isEmpty() || style.hidden || style.lowered || (style.raised && isNumber(word)))
            continue;
        // The s behind an apostrophe, as in "God’s", is no word of its own. Only this letter is
        // skipped, and the search goes on right behind it.
        if (start > 0 && text[start - 1] == u'\u2019' && word[0] == u's') {
            at = start + 1;
            continue;
        }
        // Only the first part may continue a word of the last run. A maqaf that comes as a part
        // takes a number too, so two words joined by one count as three.
        for (const QStringView part : splitAtMaqafs(word)) {
            if (part == maqaf || part.data() != word.data())
                finishWord();
            // Counted when a word begins, not when it ends, so wordCount - 1 is the position of
            // the pending word. finishWord() and greekWord() rely on this.
            if (m_word.isEmpty())
                ++m_sections.back().wordCount;
            m_word += part;
        }
    }
}

void DodiWriter::finishWord()
{
    // Emptied in any case, even if the word is then dropped, so that the next one starts afresh.
    const QString word = plainWord(std::exchange(m_word, {}));
    if (word.isEmpty() || m_glossaryEntries > 0)
        return;
    const int position = m_sections.back().wordCount - 1;
    // Positions are stored in 16 bits: the 65,536th word of a section still fits, the next one
    // throws.
    if (position > 0xFFFF)
        throw std::length_error("a section has too many words");
    m_words.add(languageOfLetter(word[0]), word, quint32(m_sections.size() - 1), quint16(position));
}

void DodiWriter::write(const QString& folder, Form form) const
{
    // The last word may still be pending, and this object is const, so a copy finishes it. Only
    // the concordance is taken from the copy; nothing else that is written changes by it.
    DodiWriter whole = *this;
    whole.finishWord();

    const dodi::Version version{.publisher = m_about.publisher,
                                .book = m_about.book,
                                .edition = m_about.edition,
                                .translation = m_about.versification};
    const bool isPacked = form == Form::Packed;
    const auto save = [&folder](const QString& name, const QByteArray& bytes) {
        writeFile(folder + u'/' + name, bytes);
    };

    for (const auto& [name, bytes] : m_files)
        save(name, bytes);
    dodi::WrittenKeys keys;
    if (m_about.syncType == "verse") {
        save(QStringLiteral("vsync.idx"), writeVerses(version, m_sections));
    } else if (!m_about.syncType.isEmpty()) {
        // The first letter names the file: "word" gives wsync.idx. This must come before
        // sections.idx, whose records say where the keys stand in this file.
        keys = writeKeys(version, m_sections);
        save(QLatin1Char(m_about.syncType[0]) + QStringLiteral("sync.idx"), keys.file);
    }
    save(QStringLiteral("sections.idx"), writeSections(version, m_sections, m_glossaryEntries, keys));

    save(QStringLiteral("verses.idx"), writeMentions(version, m_mentions, isPacked));

    ByteWriter words;
    words.record(version);
    const auto sections = quint32(m_sections.size()) - m_glossaryEntries;
    save(QStringLiteral("concord.idx"), words.bytes + whole.m_words.bytes(version.size, sections, isPacked));

    ByteWriter text;
    text.record(version);
    const QByteArray header = headerWords(m_about);
    text(quint32(header.size()));
    text.bytes += header;
    ByteWriter index;
    index.record(version);
    index.record(dodi::BlocksHeader{
        .blocks = quint32(m_blocks.size()) - m_glossaryEntries, .glossary = m_glossaryEntries, .packed = isPacked});
    for (std::size_t i = 0; i < m_blocks.size(); ++i) {
        // The header can only be made now, when all text has put its fonts and colours into the
        // tables.
        const QByteArray block = i == 0 ? m_richText.header() : m_blocks[i];
        const QByteArray stored = isPacked ? dodi::packLzss(block) : block;
        // Noted before the block is added, so that the first number is where it starts, counted
        // from the beginning of book.dat. The sizes before and after packing follow; unpacked,
        // they are equal.
        index.record(dodi::Block{quint32(text.bytes.size()), quint32(block.size()), quint32(stored.size())});
        text.bytes += stored;
    }
    save(QStringLiteral("viewable.idx"), index.bytes);
    save(QStringLiteral("book.dat"), text.bytes); // last: it makes the folder a book
}

} // namespace lm
