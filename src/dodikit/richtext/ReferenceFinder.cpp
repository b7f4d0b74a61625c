/*
 * Finds Bible references in a text and turns them into ranges of numbered verses. ReferenceReader
 * goes through the tokens of one paragraph after another: readList takes as many items as it can,
 * and each is read as a WrittenRange, in which names and labels are still open. The findIn
 * functions then settle these within a translation. What an item leaves out comes from m_context,
 * the place read before it. ParseReferences stops at the first thing that is no reference, while
 * ParseEnglish passes over it.
 */
#include "richtext/ReferenceFinder.h"

#include "richtext/ReferenceTokens.h"

#include <algorithm>

namespace lm
{

namespace
{

using Kind = ReferenceToken::Kind;

/// A reference as it is written. What a name or a number means may depend on the translation.
struct Place {
    // The books that the name may mean, in the order in which they are tried; empty while no book
    // is known.
    std::vector<int> books;
    int certainty = 0;
    QString chapter;
    QString verse;
};

struct WrittenRange {
    Place start;
    std::optional<Place> end;
    qsizetype textStart = 0;
    qsizetype textEnd = 0;
};

/// The numbers of a place in one of its books; 0 for what it leaves open.
std::optional<cBibleReference> findIn(int book, const Place& place)
{
    const BibleVerses& verses = BibleData::ofProgram().verses;
    cBibleReference found{book, 0, 0};
    // The chapter has to be settled first, since a verse label is looked up within its chapter.
    if (!place.chapter.isEmpty() && (found.chapter = verses.GetChapterIDForLabel(book, place.chapter)) == 0)
        return {};
    if (!place.verse.isEmpty() && (found.verse = verses.GetVerseIDForLabel(book, found.chapter, place.verse)) == 0)
        return {};
    return found;
}

std::optional<cBibleReference> findIn(const cTranslation& translation, const Place& place)
{
    // The first book wins that the translation has and that holds the written chapter and verse.
    for (const int book : place.books) {
        const auto found = translation.GetBookPosition(book) > 0 ? findIn(book, place) : std::nullopt;
        if (found)
            return found;
    }
    return {};
}

std::optional<Range> findIn(int number, const WrittenRange& range)
{
    const cTranslation* translation = BibleData::ofProgram().translation(number);
    // Both ends have to be found in the same translation. Number 0 has no translation and so finds
    // nothing.
    const auto start = translation ? findIn(*translation, range.start) : std::nullopt;
    const auto end = translation ? findIn(*translation, range.end.value_or(range.start)) : std::nullopt;
    if (!start || !end)
        return {};
    const BibleVerses& verses = BibleData::ofProgram().verses;
    Range found(*start, *end, number);
    // What is left open widens the range: a start goes to the first chapter and verse, an end to
    // the last. Book 43 with chapter 3 alone becomes 43 3:1 to 43 3:36. The end's chapter has to
    // be filled in before its verse, which is counted within it.
    found.start.chapter = std::max(1, found.start.chapter);
    found.start.verse = std::max(1, found.start.verse);
    if (found.end.chapter == 0)
        found.end.chapter = verses.ChaptersInBook(found.end.book);
    if (found.end.verse == 0)
        found.end.verse = verses.VersesInChapter(found.end.book, found.end.chapter);
    return found;
}

/// Is there such a place in any translation? A verse such as "16a" becomes "16".
bool isThere(Place& place)
{
    const auto isIn = [&place](int book) { return findIn(book, place).has_value(); };
    if (std::ranges::any_of(place.books, isIn))
        return true;
    const QString verse = place.verse;
    // Takes off two letters at most, and only after the label as written was found nowhere. The
    // verse stays shortened even when this fails, too; callers pass a copy that they then drop.
    for (int letters = 0; letters < 2 && !place.verse.isEmpty() && place.verse.back().isLetter(); ++letters)
        place.verse.chop(1);
    return !place.verse.isEmpty() && place.verse != verse && std::ranges::any_of(place.books, isIn);
}

/// Reads one text. A rule that doesn't fit leaves everything as it was.
class ReferenceReader
{
public:
    ReferenceReader(const QString& text, const std::vector<Letter>& letters, ReferenceTokens::Mode mode)
        : m_text(text, letters, mode)
        , m_mode(mode)
    {
    }

    /// Hands what is no reference to `skip`, which answers whether to go on.
    template <class Skip>
    void read(Skip skip)
    {
        while (!m_text.atEnd()) {
            m_tokens = m_text.nextParagraph();
            m_at = 0;
            // Kept for one paragraph, so a parenthesis left open has no effect on the next one.
            Place saved;
            while (token().kind != Kind::End) {
                if (readList())
                    continue;
                // References in parentheses don't change what the text behind them refers to: the
                // context from before the opening one returns at the closing one.
                if (token().kind == Kind::OpenParenthesis)
                    saved = m_context;
                else if (token().kind == Kind::CloseParenthesis && !saved.books.empty())
                    m_context = std::exchange(saved, {});
                // An answer of false ends the reading of the whole text, not just of the
                // paragraph.
                if (!skip(token(), m_text.place(token().start)))
                    return;
                ++m_at;
            }
        }
    }

    std::vector<Range> ranges;

private:
    const ReferenceToken& token(std::size_t ahead = 0) const
    {
        // Looking beyond the last token gives the last one again, so rules may look ahead without
        // checking the length.
        return m_tokens[std::min(m_at + ahead, m_tokens.size() - 1)];
    }
    bool take(Kind kind)
    {
        const bool isThere = token().kind == kind;
        m_at += isThere ? 1 : 0;
        return isThere;
    }
    /// Tries a rule on a copy of the place.
    template <class Rule>
    bool attempt(Place& place, Rule rule)
    {
        // When the rule fails, both the position and the place are as before, so the next rule can
        // start from the same token.
        const std::size_t start = m_at;
        Place changed = place;
        if (!rule(changed)) {
            m_at = start;
            return false;
        }
        place = std::move(changed);
        return true;
    }

    bool readList();
    int readTranslation();
    bool readNextItem(std::vector<WrittenRange>& list);
    std::optional<WrittenRange> readRange(bool isFirst);
    bool readReference(Place& place, bool isFirst);
    bool readBook(Place& place);
    bool readCountedPart(Place& place);
    bool readChapterAndVerse(Place& place);
    bool readNumbers(Place& place);

    ReferenceTokens m_text;
    const ReferenceTokens::Mode m_mode;
    std::vector<ReferenceToken> m_tokens;
    std::size_t m_at = 0;
    Place m_context; ///< what the next reference may leave out
};

/// "John 3:16, 18; 4:1-5 KJV"
bool ReferenceReader::readList()
{
    // Kept for the case below, where what was read turns out to be an ordinary word.
    const std::size_t start = m_at;
    const Place context = m_context;
    const auto first = readRange(true);
    if (!first)
        return false;
    std::vector<WrittenRange> list{*first};
    // The next item continues from the end of a range: behind "3:16-4:1", a verse alone belongs to
    // chapter 4.
    m_context = first->end.value_or(first->start);
    while (readNextItem(list)) {
    }
    // A translation named behind the list holds for all of its items.
    const int translation = readTranslation();

    // "Am" or "Is" alone is a word like any other.
    const bool isShortNameAlone = list.size() == 1 && !first->end && first->start.chapter.isEmpty();
    // A chapter, an end, a second item or a translation is enough to make the name count.
    // Otherwise the context goes back as well, or a later number would be read as part of this
    // book.
    if (m_mode == ReferenceTokens::Mode::Prose && translation == 0 && isShortNameAlone && first->start.certainty == 0) {
        m_context = context;
        m_at = start;
        return false;
    }
    for (const WrittenRange& range : list) {
        // The named translation is tried first, then all in their order until one has both ends.
        // isNamed is taken in between, so it stays false for a range that only another translation
        // could settle.
        auto found = findIn(translation, range);
        const bool isNamed = found.has_value();
        for (std::size_t i = 1; !found && i <= BibleData::ofProgram().translations.size(); ++i)
            found = findIn(int(i), range);
        if (!found)
            continue;
        found->isTranslationNamed = isNamed;
        found->textStart = range.textStart;
        found->textEnd = range.textEnd;
        ranges.push_back(*found);
    }
    return true;
}

bool ReferenceReader::readNextItem(std::vector<WrittenRange>& list)
{
    const std::size_t start = m_at;
    const Place context = m_context;
    // Has to be read before take, which moves on to the next token.
    const bool startsAnew = token().startsPlaceAnew;
    if (!take(Kind::ListSeparator))
        return false;
    // Clears the part that the next number is to fill. Behind "John 3:16" it is the verse, so "18"
    // means 3:18; behind "John 3", or a separator that starts the place anew, it is the chapter.
    // Behind a book alone the book goes too, so that a bare number isn't taken for a reference.
    if (!m_context.verse.isEmpty() && !startsAnew)
        m_context.verse.clear();
    else if (!m_context.chapter.isEmpty() || startsAnew)
        m_context.chapter = m_context.verse = QString();
    else
        m_context.books.clear();
    take(Kind::Space);
    const auto range = readRange(false);
    // A separator with no reference behind it belongs to the text, so it is given back.
    if (!range) {
        m_context = context;
        m_at = start;
        return false;
    }
    list.push_back(*range);
    m_context = range->end.value_or(range->start);
    return true;
}

/// 0 when none is named.
int ReferenceReader::readTranslation()
{
    const std::size_t start = m_at;
    take(Kind::ListSeparator);
    take(Kind::Space);
    const int translation = token().translation;
    // The separator and space are given back too when no translation follows them.
    if (!take(Kind::Translation))
        m_at = start;
    return translation;
}

std::optional<WrittenRange> ReferenceReader::readRange(bool isFirst)
{
    // Starts from the context, so the rules have to fill in only what is written.
    WrittenRange range{.start = m_context, .end = {}, .textStart = m_text.place(token().start)};
    if (!readReference(range.start, isFirst))
        return {};
    // The end takes over all but the last part of the start: "3:16-18" ends at 3:18, and "John
    // 3-4" at chapter 4. Without a reference behind it, the dash is given back and the range has
    // one place.
    Place end = range.start;
    (end.verse.isEmpty() ? end.chapter : end.verse).clear();
    if (attempt(end, [this](Place& place) { return take(Kind::Through) && readReference(place, false); }))
        range.end = end;
    range.textEnd = m_text.place(token().start);
    return range;
}

/// Behind another reference, a number alone is one, too.
bool ReferenceReader::readReference(Place& place, bool isFirst)
{
    // A list can't begin with a bare number, which could be any number in a text; there it takes a
    // form such as "3:16".
    return readBook(place) || readCountedPart(place) || (isFirst ? readChapterAndVerse(place) : readNumbers(place));
}

/// "John", "John 3:16", "John chapter 3"
bool ReferenceReader::readBook(Place& place)
{
    // The reference stays valid, since take moves m_at and leaves m_tokens alone.
    const ReferenceToken& name = token();
    if (!take(Kind::Book))
        return false;
    const auto end = std::ranges::find(name.book->books, 0);
    // Replaces the whole place: a new book keeps no chapter or verse of the context.
    place = {.books = {name.book->books.begin(), end}, .certainty = name.certainty, .chapter = {}, .verse = {}};
    // The numbers are optional. If none fit, the space is given back and the book stands alone.
    attempt(place, [this](Place& part) { return take(Kind::Space) && (readNumbers(part) || readCountedPart(part)); });
    return true;
}

/// "chapter 3", "verse 16", "chapter 3 verse 16"
bool ReferenceReader::readCountedPart(Place& place)
{
    return attempt(place, [this](Place& part) {
        const bool isChapter = token().kind == Kind::ChapterWord;
        if ((!take(Kind::ChapterWord) && !take(Kind::VerseWord)) || !take(Kind::Space))
            return false;
        // Emptied so that the number behind the word lands there. "verse 16" keeps the chapter of
        // the context, while "chapter 3" drops that one as well.
        part.verse.clear();
        if (isChapter)
            part.chapter.clear();
        // Where no chapter is known, readNumbers may take the number for a chapter. Behind the
        // verse word this is refused.
        if (!readNumbers(part) || (!isChapter && part.verse.isEmpty()))
            return false;
        // token() is the space here, and token(1) the word behind it. If the verse doesn't fit,
        // the chapter still stands.
        if (part.verse.isEmpty() && token(1).kind == Kind::VerseWord)
            attempt(part, [this](Place& verse) { return take(Kind::Space) && readCountedPart(verse); });
        return true;
    });
}

bool ReferenceReader::readChapterAndVerse(Place& place)
{
    return attempt(place, [this](Place& numbers) {
        // Both tokens are picked before take moves on; token(2) is the one behind the separator.
        const ReferenceToken& chapter = token();
        const ReferenceToken& verse = token(2);
        if (!take(Kind::ShortWord) || !take(Kind::ChapterVerseSeparator) || !take(Kind::ShortWord))
            return false;
        numbers.chapter = m_text.text(chapter);
        numbers.verse = m_text.text(verse);
        // Numbers count only if one of the possible books has them, so a time of day such as
        // "3:59" is no verse of book 43.
        return isThere(numbers);
    });
}

/// "3:16", or a number alone: a verse where the chapter is known, or there is only one.
bool ReferenceReader::readNumbers(Place& place)
{
    // Tried first, or "3:16" would be read as the number 3 with ":16" left over.
    if (readChapterAndVerse(place))
        return true;
    return attempt(place, [this](Place& numbers) {
        const ReferenceToken& number = token();
        if (numbers.books.empty() || !take(Kind::ShortWord))
            return false;
        // With the chapter filled in, the number lands in the verse: "Jude 5" is verse 5 of
        // chapter 1. The first of the possible books decides this.
        if (numbers.chapter.isEmpty() && BibleData::ofProgram().verses.ChaptersInBook(numbers.books.front()) == 1)
            numbers.chapter = QStringLiteral("1");
        (numbers.chapter.isEmpty() ? numbers.chapter : numbers.verse) = m_text.text(number);
        return isThere(numbers);
    });
}

} // namespace

bool ParsedReferences::canBeSearched() const
{
    // A place below 0 means that nothing unreadable was met. A text without any range can't be
    // searched either.
    return error < 0 && !ranges.empty() && std::ranges::none_of(ranges, &Range::IsBackward);
}

ParsedReferences ParseReferences(const QString& text)
{
    ParsedReferences parsed;
    ReferenceReader reader(text, {}, ReferenceTokens::Mode::Query);
    reader.read([&parsed](const ReferenceToken& token, qsizetype place) {
        // Spaces between references are passed over. Anything else stops the reading, and its
        // place becomes the error; ranges found before it are kept.
        if (token.kind != Kind::Space)
            parsed.error = place;
        return token.kind == Kind::Space;
    });
    parsed.ranges = std::move(reader.ranges);
    return parsed;
}

std::vector<Range> ParseEnglish(const QString& text, const std::vector<Letter>& letters)
{
    ReferenceReader reader(text, letters, ReferenceTokens::Mode::Prose);
    reader.read([](const ReferenceToken&, qsizetype) { return true; });
    // ranges is a member, so without std::move it would be copied.
    return std::move(reader.ranges);
}

} // namespace lm
