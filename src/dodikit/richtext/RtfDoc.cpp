/*
 * Answers questions about the words and references of a document and keeps the hits of a search as
 * parts of its text. Words are numbered as a WordReader finds them in a level, and both the
 * getters and the Mark functions go through GetAllWordSpellings(), so their positions agree. The
 * Mark functions hand what they find to mark(), which joins it with the hits there are; hits of
 * several calls add up until UnmarkAll(). SetText() replaces the whole object, and the hits go
 * with the former text.
 */
#include "richtext/RtfDoc.h"

#include "lmglyph/Characters.h"
#include "richtext/ReferenceFinder.h"

using lm::rich::Link;
using lm::rich::WordReader;

namespace
{

// Type of the links whose target MarkRanges() can read as a range, as in \dirilinkto4 43 3:16.
constexpr int verseLink = 4;

/// The first translation that has both books, in whose order they stand.
int translationOf(const Range& range)
{
    const auto& translations = lm::BibleData::ofProgram().translations;
    const auto found = std::ranges::find_if(translations, [&](const cTranslation& translation) {
        return translation.GetBookPosition(range.start.book) > 0 && translation.GetBookPosition(range.end.book) > 0;
    });
    // Counted from 1; 0 means that no translation has both.
    return found == translations.end() ? 0 : int(found - translations.begin()) + 1;
}

// A search for verses wants links to verses, so John 3:16 doesn't find a link to the whole of John
// 3. A search for a book takes links of each kind, and other searches take all but links to whole
// books.
bool isSoughtKind(const Range& link, const Range& sought)
{
    using Type = Range::RangeType;
    if (sought.GetRangeType() == Type::Verse)
        return link.GetRangeType() == Type::Verse;
    return sought.GetRangeType() == Type::Book || link.GetRangeType() != Type::Book;
}

bool overlap(const Range& link, const Range& sought)
{
    if (link.start.book == link.end.book && sought.start.book != link.start.book)
        return false;
    const int translation = translationOf(link);
    const auto isInLink = [&](const cBibleReference& verse) {
        return Compare(link.start, verse, translation) <= 0 && Compare(verse, link.end, translation) <= 0;
    };
    // Without a translation there is no order of books to compare by. The last test is for a range
    // that reaches beyond the link on both sides: for the link John 3:16-18 and the sought John
    // 3:1-36, neither end of what is sought lies in the link.
    return translation != 0 &&
           (isInLink(sought.start) || isInLink(sought.end) ||
            (Compare(sought.start, link.start, translation) < 0 && Compare(sought.end, link.end, translation) > 0));
}

} // namespace

CRtfDoc::CRtfDoc(lm::rich::Document document)
    : m_document(std::move(document))
{
}

void CRtfDoc::SetText(QByteArrayView text)
{
    *this = CRtfDoc(lm::rich::readText(text));
}

QByteArray CRtfDoc::GetText(lm::rich::FORMAT format) const
{
    return writeText(m_document, {0, m_document.text.size()}, format);
}

std::vector<CRtfDoc::Word> CRtfDoc::GetAllWordSpellings(int level) const
{
    std::vector<Word> words;
    WordReader reader(m_document, m_document.level(level));
    while (auto word = reader.next())
        words.push_back(std::move(*word));
    return words;
}

// Gives one entry for each position, in the same order; a negative position gets an empty one too.
std::vector<cLanguageString> CRtfDoc::GetWordSpellings(int level, const std::vector<int>& positions) const
{
    const std::vector<Word> words = GetAllWordSpellings(level);
    std::vector<cLanguageString> spellings;
    for (const int position : positions) {
        const bool isWord = position >= 0 && static_cast<std::size_t>(position) < words.size();
        spellings.push_back(isWord ? words[static_cast<std::size_t>(position)].spelling : cLanguageString());
    }
    return spellings;
}

// Reading starts with the paragraph, not at the letter, so that a letter in the middle of a word
// finds the whole word. Letter 0 is a case of its own because lastIndexOf() takes -1 for the last
// letter of the text. The next word may be in a later paragraph.
std::optional<CRtfDoc::Word> CRtfDoc::GetWordAtIndex(qsizetype letter) const
{
    if (letter < 0 || letter >= m_document.text.size())
        return {};
    // Words don't go beyond a paragraph.
    const auto start = letter == 0 ? 0 : m_document.text.lastIndexOf(lm::rich::Mark::paragraphEnd, letter - 1) + 1;
    WordReader reader(m_document, {start, m_document.text.size()});
    auto word = reader.next();
    while (word && word->part.end <= letter)
        word = reader.next();
    return word;
}

std::vector<Range> CRtfDoc::ParseEnglish() const
{
    std::vector<lm::Letter> letters(static_cast<std::size_t>(m_document.text.size()), lm::Letter::Plain);
    const auto fill = [&](qsizetype from, qsizetype to, lm::Letter kind) {
        std::fill(letters.begin() + from, letters.begin() + to, kind);
    };
    qsizetype at = 0;
    for (const auto& run : m_document.characters) {
        // A run begins where the one before it ended. Hidden goes before linked when both hold.
        if (run.format.isHidden || !run.format.hasReferences)
            fill(at, run.end, run.format.isHidden ? lm::Letter::Hidden : lm::Letter::Linked);
        at = run.end;
    }
    // Comes after the runs and overrides them: hidden letters within a link count as linked.
    for (const Link& link : m_document.links)
        fill(link.text.start, link.text.end, lm::Letter::Linked);
    return lm::ParseEnglish(m_document.text, letters);
}

/// Hits that touch are one.
void CRtfDoc::mark(Part part)
{
    // Needs m_hits sorted and apart, and leaves them so. The search is for the first end not
    // before the part's start, so that touching hits are joined: with 0-4 and 10-14, marking 4-10
    // leaves the single hit 0-14.
    const auto first = std::ranges::lower_bound(m_hits, part.start, {}, &Part::end);
    auto last = first;
    for (; last != m_hits.end() && last->start <= part.end; ++last)
        part = {std::min(part.start, last->start), std::max(part.end, last->end)};
    m_hits.insert(m_hits.erase(first, last), part);
}

/// Words behind one another are marked with what stands between them.
void CRtfDoc::MarkWords(int level, const std::vector<int>& positions)
{
    const std::vector<Word> words = GetAllWordSpellings(level);
    const auto isWord = [&](int position) {
        return position >= 0 && static_cast<std::size_t>(position) < words.size();
    };
    // The first position that is no word ends the marking, so positions should ascend. 3, 4, 5, 9
    // make two hits, one from the start of word 3 to the end of word 5 and one for word 9.
    for (std::size_t i = 0; i < positions.size() && isWord(positions[i]); ++i) {
        const auto first = static_cast<std::size_t>(positions[i]);
        while (i + 1 < positions.size() && positions[i + 1] == positions[i] + 1 && isWord(positions[i + 1]))
            ++i;
        mark({words[first].part.start, words[static_cast<std::size_t>(positions[i])].part.end});
    }
}

void CRtfDoc::MarkPhrases(int level, const std::vector<cLanguageString>& phrase, bool caseSensitive)
{
    // An empty phrase would be found at once, and the index of its last word would be -1.
    if (phrase.empty())
        return;
    const std::vector<Word> words = GetAllWordSpellings(level);
    const auto fits = [&](const Word& word, const cLanguageString& pattern) {
        // A word without a spelling is compared by the text that can be seen of it.
        const QString text = word.spelling.IsEmpty()
                                 ? lm::Decompose(m_document.visibleText(word.part).CleanupToken(false).text())
                                 : word.spelling.text();
        return WildStringCompare(text, lm::Decompose(pattern.text()), caseSensitive);
    };
    // Goes on one word behind the start of a hit, not behind its end, so hits that overlap are
    // found as well: "a a" is found twice in "a a a", and mark() joins the two.
    for (auto word = words.begin();; ++word) {
        word = std::search(word, words.end(), phrase.begin(), phrase.end(), fits);
        if (word == words.end())
            return;
        mark({word->part.start, word[std::ssize(phrase) - 1].part.end});
    }
}

void CRtfDoc::MarkRanges(int level, const std::vector<Range>& ranges, bool anyKind)
{
    const Part part = m_document.level(level);
    for (const Link& link : m_document.links) {
        // A link belongs to the level in which it starts, even if it ends behind it.
        const bool isInPart = link.text.start >= part.start && link.text.start < part.end;
        const auto target = isInPart && link.type == verseLink ? Range::fromString(link.target) : std::nullopt;
        const auto isSought = [&](const Range& sought) {
            return (anyKind || isSoughtKind(*target, sought)) && overlap(*target, sought);
        };
        // The target must be tested first, as isSought() reads it without asking whether there is
        // one.
        if (target && std::ranges::any_of(ranges, isSought))
            mark(link.text);
    }
}
