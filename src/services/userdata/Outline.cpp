/*
 * Reads a book page by page into a list of its sections, each with its place, level, subject and a
 * short likeness of its words, and turns that list into bytes and back. An OutlineReader first
 * notes the levels of the contents; readOn() then calls readPage() until no page follows, and only
 * then may take() be called, since it needs the counts of all titles and goes from the last
 * section to the first. It gives the outline away, so it is called once for a reader. What pack()
 * writes, unpack() must read in the same order.
 */
#include "userdata/Outline.h"

#include "base/FoldDiacritics.h"
#include "books/Book.h"
#include "books/Subjects.h"
#include "locations/BookLocation.h"
#include "userdata/PageWords.h"
#include "words/HtmlWords.h"

#include <QDataStream>
#include <QElapsedTimer>
#include <QRegularExpression>
#include <QtEndian>

#include <algorithm>
#include <span>
#include <unordered_map>

namespace lm
{

namespace
{

constexpr int longText = 50; ///< words

/// These numbers are kept for years: they must be the same in each version of the program.
std::uint32_t hashOf(QStringView text, std::uint32_t start = 2166136261u)
{
    // An empty text gives back `start`, and a hash can be carried on from that of an earlier text.
    for (const QChar letter : text)
        start = (start ^ letter.unicode()) * 16777619u;
    return start;
}

/// Sixteen orders of all pairs of neighbouring words, and the pair of the text that comes first in each. Two texts
/// share about as large a part of these as of their pairs. Then the same once more with the accents.
constexpr std::size_t orders = std::tuple_size_v<Outline::Likeness>;
using FirstPairs = std::array<std::uint32_t, 2 * orders>;
// The largest number loses to any other in std::min, so this stands for no words and changes
// nothing it is joined with.
constexpr FirstPairs noPairs = [] {
    FirstPairs none;
    none.fill(~0u);
    return none;
}();

void addPair(const QString& word, const QString& next, std::span<std::uint32_t, orders> found)
{
    // The first word's hash is the start for the second, so that "a b" and "b a" are different
    // pairs.
    std::uint32_t pair = hashOf(next, hashOf(word) * 31);
    for (std::uint32_t& least : found) {
        pair ^= pair >> 15;
        pair = pair * 0x2c1b3c6du + 0x9e3779b9u;
        least = std::min(least, pair ^ (pair >> 13));
    }
}

FirstPairs firstPairsOf(const QStringList& words, qsizetype first, qsizetype end)
{
    // `first` counts from 0 and `end` is excluded. Of "a b c" the pairs are "a b" and "b c"; a
    // lone "a" is paired with an empty word, so that it leaves a trace too; an empty range stays
    // noPairs.
    FirstPairs found = noPairs;
    const std::span all(found);
    QString own = first < end ? words[first].toCaseFolded() : QString();
    QString plain = FoldDiacritics(own);
    for (qsizetype word = first; word < end; ++word) {
        QString next = word + 1 < end ? words[word + 1].toCaseFolded() : QString();
        if (next.isEmpty() && word > first)
            break; // the last word has been counted with the one before it
        QString plainNext = FoldDiacritics(next);
        addPair(plain, plainNext, all.first<orders>());
        addPair(own, next, all.last<orders>());
        own = std::move(next);
        plain = std::move(plainNext);
    }
    return found;
}

FirstPairs firstOf(FirstPairs a, const FirstPairs& b)
{
    // The lesser of two minimums is the minimum of both texts together, so a chapter gets its
    // numbers from those of its parts without their words being read again.
    std::ranges::transform(a, b, a.begin(),
                           [](std::uint32_t one, std::uint32_t other) { return std::min(one, other); });
    return a;
}

/// "Sermon 4" and "Sermon 5" have one title but for the number; empty for those without. "Mark 5:1-20" is a name.
QString withoutNumber(const QString& title)
{
    static const QRegularExpression passage("\\d[:.]\\d");
    if (title.contains(passage))
        return {};
    // "Sermon 4" and "Sermon IV" both become "Sermon #", under which readPage() counts them.
    static const QRegularExpression number("\\b(?:\\d+|[IVXLC]+)\\b");
    QString rest = title;
    rest.replace(number, QStringLiteral("#"));
    return rest == title ? QString() : rest;
}

} // namespace

const Outline::Section* Outline::at(std::int32_t page, std::int32_t word) const
{
    auto found = std::ranges::find(sections, page, &Section::key);
    if (found == sections.end())
        return nullptr;
    // Goes on to the next page, keeping the last section that starts at or before the word: with
    // sections at 5 and 40, word 12 is in the one at 5, and word -1 in the page's own. Of several
    // that start at one word the last is taken.
    for (auto next = found + 1; next != sections.end() && !next->isPage; ++next)
        if (next->word <= word)
            found = next;
    return &*found;
}

QByteArray Outline::pack() const
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    stream << std::uint32_t(sections.size());
    std::int32_t before = 0;
    for (const Section& section : sections) { // numbers of one kind together are packed better
        // Keys are written as steps from the one before: 100, 101, 105 become 100, 1, 4.
        stream << section.key - before << section.word << section.level
               << std::uint8_t(section.isPage | section.isHeading << 1 | section.isNumbered << 2 |
                               section.isVerse << 3 | section.isProse << 4 | section.isUntitled << 5 |
                               section.wasHeading << 6);
        before = section.key;
    }
    for (const Section& section : sections)
        stream << section.subject;
    for (const Section& section : sections)
        stream.writeRawData(reinterpret_cast<const char*>(section.accented.data()), int(section.accented.size()));
    for (const Section& section : sections) // which takes no room where there are no accents
        for (std::size_t i = 0; i < section.words.size(); ++i)
            stream << std::uint8_t(section.words[i] ^ section.accented[i]);
    stream << title;
    return mark + qCompress(bytes);
}

Outline Outline::unpack(const QByteArray& packed)
{
    constexpr std::uint32_t most = 1 << 27;
    const bool isOld = !packed.startsWith(mark);
    const QByteArray compressed = packed.mid(isOld ? 0 : mark.size());
    // qCompress() puts the unpacked size in the first four bytes, so a size above 128 MiB is
    // refused before memory is taken for it.
    if (compressed.size() < 4 || qFromBigEndian<std::uint32_t>(compressed.constData()) > most) // its size
        return {};
    const QByteArray bytes = qUncompress(compressed);
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_6_0);
    std::uint32_t count = 0;
    stream >> count;
    Outline outline;
    outline.isOld = isOld;
    // A section takes more than one byte, so a larger count can't be true and mustn't reach
    // resize().
    if (count > std::uint32_t(bytes.size()))
        return outline;
    outline.sections.resize(count);
    std::int32_t before = 0;
    for (Section& section : outline.sections) {
        std::uint8_t kind = 0;
        stream >> section.key >> section.word >> section.level >> kind;
        before = section.key += before;
        section.isPage = kind & 1;
        section.isHeading = kind & 2;
        section.isNumbered = kind & 4;
        section.isVerse = kind & 8;
        section.isProse = kind & 16;
        section.isUntitled = kind & 32;
        section.wasHeading = kind & 64;
    }
    for (Section& section : outline.sections)
        stream >> section.subject;
    for (Section& section : outline.sections)
        stream.readRawData(reinterpret_cast<char*>(section.accented.data()), int(section.accented.size()));
    for (Section& section : outline.sections)
        for (std::size_t i = 0; i < section.words.size(); ++i) {
            std::uint8_t difference = 0;
            if (!isOld)
                stream >> difference;
            // Bytes without the mark hold one likeness only, which then serves for both.
            section.words[i] = section.accented[i] ^ difference;
        }
    if (!stream.atEnd())
        stream >> outline.title;
    return stream.status() == QDataStream::Ok ? outline : Outline();
}

OutlineReader::OutlineReader(const CLMBook& book)
    : m_book(book)
    , m_category(book.GetInformation()->GetCategory())
    , m_structure(book.GetStructure())
{
    readLevels(0, 0);
}

void OutlineReader::readLevels(std::int32_t parent, std::uint8_t level)
{
    // A key keeps the level at which it is met first, and isn't entered again, which also ends a
    // loop in the contents. The deepest level is 50; levelOf() may add 1 and take() looks one
    // further, to 52, the last place of its 53.
    for (const CLMBookStructure::Child& child : m_structure->GetChildKeys(parent))
        if (m_levels.try_emplace(child.key, level).second && level < 50)
            readLevels(child.key, level + 1);
}

/// What has no title isn't in the contents: it belongs to the title of its page.
std::uint8_t OutlineReader::levelOf(std::int32_t key, std::int32_t page) const
{
    const auto own = m_levels.find(key);
    const auto title = own == m_levels.end() && page > 0 ? m_levels.find(page) : m_levels.end();
    return own != m_levels.end() ? own->second : title != m_levels.end() ? title->second + 1 : 0;
}

bool OutlineReader::readOn(std::chrono::milliseconds time)
{
    QElapsedTimer timer;
    timer.start();
    // The time is looked at between pages, so a page is always finished, and m_page remembers
    // where the next call goes on.
    while (m_page >= 0 && !timer.hasExpired(time.count()))
        readPage();
    return m_page < 0;
}

void OutlineReader::readPage()
{
    const auto [first, last] = m_structure->GetPageRange(m_page);
    const CLMMemBufPtr html =
        m_book.GetContent(CLMBookLocation(m_book.GetInformation()->GetBookId(), first), {.wholePage = true});
    m_isDamaged = m_isDamaged || (html && html->bytes().contains("<p class='damage'>"));
    const PageWords page(html);
    // The page's first key has all words until an anchor cuts them off. With 100 words and anchors
    // at 1 and 40, the first key is left with 1 to 0, which is empty, the next gets 1 to 39 and
    // the last 40 to 100.
    std::unordered_map<std::int32_t, WordRange> places{{first, page.all()}};
    std::int32_t before = first;
    for (const PageWords::Section& section : page.sections()) {
        const std::int32_t key = m_structure->ParseAnchor(section.anchor, first).value_or(before);
        if (key == before || key < first || key > last)
            continue;
        places[before].last = section.word - 1;
        places[before = key] = {section.word, page.all().last};
    }
    std::int32_t word = 1;
    for (std::int32_t key = first; key <= last; ++key) {
        const QString title = m_structure->GetTitle(key);
        const auto place = places.find(key);
        // A key without an anchor gets an empty range where the section before it starts, such as
        // 40 to 39. That makes it a heading below, as `own` is already past the end.
        const WordRange words = place == places.end() ? WordRange{word, word - 1} : place->second;
        word = words.first;
        // A title that is printed above the text isn't part of it: it may have another number next time.
        const QStringList ofTitle = countedWords(title.toHtmlEscaped());
        std::int32_t own = words.first;
        // Skips leading words that occur in the title, in whatever order: with the title "Sermon
        // 4", the text "Sermon 4 Grace to you" starts at its third word.
        while (own <= words.last && ofTitle.contains(page.words()[own - 1]))
            ++own;
        using Kind = CLMBookReference::Kind;
        const Kind kind = m_structure->GetReference(key)->GetKind();
        const bool isByTitle = (kind == Kind::None || kind == Kind::Word) && m_category != ebcDictionaries;
        const bool isVerse = kind == Kind::Verses;
        const QString alike = isVerse || kind == Kind::Date ? QString() : withoutNumber(title);
        if (!alike.isEmpty())
            ++m_numbered[alike];
        // m_titles, m_firstPairs and the sections get one entry each for every key, as take()
        // finds them by the same index.
        m_titles.push_back(alike);
        m_firstPairs.push_back(firstPairsOf(page.words(), own - 1, words.last));
        m_outline.sections.push_back(
            {.key = key,
             .word = words.first,
             .subject = hashOf(QString::fromStdString(looseSubject(subjectOf(*m_structure, key)))),
             .level = levelOf(key, first),
             .isPage = key == first,
             .isHeading = own > words.last,
             .isVerse = isVerse && m_category == ebcBibles,
             .isProse = isByTitle && words.last - own >= longText,
             .isUntitled = !m_levels.contains(key)});
    }
    m_page = m_structure->FindNextPageKey(m_page);
}

Outline OutlineReader::take()
{
    if (m_isDamaged)
        return {};
    struct Text {
        FirstPairs below = noPairs; ///< all since the section above it
        FirstPairs next = noPairs;  ///< up to the next heading
    };
    using Levels = std::array<Text, 53>;
    // Going backwards, the parts of a section come before it and wait one level deeper; it takes
    // them over and empties that place for the section above. Of levels 0, 1, 1 the first one thus
    // gets the words of both others.
    const auto join = [](Levels& levels, std::uint8_t place, const FirstPairs& own, bool& isHeading) {
        Text& level = levels[place];
        const FirstPairs parts = std::exchange(levels[place + 1], {}).below;
        FirstPairs words = firstOf(own, parts);
        level.below = firstOf(level.below, words);
        level.next = firstOf(level.next, words);
        // With a heading H and then a and b, all on one level, H gets the words of a and b, and
        // the next heading above starts from nothing.
        if (isHeading && parts == noPairs) // in a book without levels
            words = std::exchange(level.next, noPairs);
        isHeading = isHeading || parts != noPairs;
        return words;
    };
    if (const QString title = titleOfSeries(*m_book.GetInformation()); !title.isEmpty())
        m_outline.title = hashOf(title);
    Levels levels, oldLevels;
    for (std::size_t i = m_outline.sections.size(); i-- > 0;) {
        Outline::Section& section = m_outline.sections[i];
        section.isNumbered = !m_titles[i].isEmpty() && m_numbered[m_titles[i]] > 1;
        // Copied before join(), which sets isHeading for whatever has parts. The second join()
        // decides the same for levels in which untitled sections stand at 0.
        section.wasHeading = section.isHeading;
        const FirstPairs words = join(levels, section.level, m_firstPairs[i], section.isHeading);
        const FirstPairs oldWords =
            join(oldLevels, section.isUntitled ? 0 : section.level, m_firstPairs[i], section.wasHeading);
        // Cut to a byte only after all minimums are found: the least of many bytes would be near 0
        // for every long text. Unlike texts still agree in about one byte of 256 by chance.
        const auto lastByte = [](std::uint32_t pair) { return std::uint8_t(pair); };
        std::ranges::transform(std::span(words).first<orders>(), section.words.begin(), lastByte);
        std::ranges::transform(std::span(oldWords).last<orders>(), section.accented.begin(), lastByte);
    }
    return std::move(m_outline);
}

Outline readOutline(const CLMBook& book)
{
    OutlineReader reader(book);
    reader.readOn();
    return reader.take();
}

} // namespace lm
