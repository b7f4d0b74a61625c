/*
 * Marks the hits of a search in the HTML of one section by counting its words anew, so that the
 * word numbers of the hits turn into ranges of the markup. A single pass over the characters lets
 * tags switch flags for raised, lowered, italic and hidden text, and these decide whether the next
 * word counts. A word's number is its place in the resulting vector, so one word too many or too
 * few shifts all hits behind it. Searches for references need no counting and are marked from the
 * request itself.
 */
#include "markup/DodiHitMarks.h"

#include "base/Diacritics.h"
#include "markup/HitMarks.h"
#include "words/PageSections.h"
#include "words/SearchRuns.h"
#include "words/Words.h"

namespace
{

// Where the index of a book doesn't agree with what its page shows.
constexpr int bookWithNotesInItalics = 0x0081;
constexpr int bookWithSplitVerse = 0x00FB;
constexpr int splitVerse = 21219;
constexpr QStringView unindexedHebrew = u"\u05D0\u05B2\u05D1\u05B4\u05D9\u05BC\u05B8\u05D4\u05D5\u05BC \u05E8 "
                                        u"\u05B9\u05D0\u05B2\u05D1\u05B4\u05D9\u05BC\u05B8\u05D4";

/// Digits of other scripts are no part of words.
bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool isGreek(QChar c)
{
    return (c >= u'\u0370' && c <= u'\u03FF') || (c >= u'\u1F00' && c <= u'\u1FFF');
}

/// Finds the words of a section as the index counts them.
class DodiWords
{
public:
    // Neither the text nor the function is copied, so both must outlive the object. Only the low
    // 16 bits of the book's id are compared with the constants above.
    DodiWords(QStringView html, const CLMSearchLocation& place, const std::function<bool(const QString&)>& isOneWord)
        : m_html(html)
        , m_book(place.GetBookId() & 0xFFFF)
        , m_section(place.GetSection())
        , m_isOneWord(isOneWord)
    {
    }

    // The result is moved out and the position stays at the end, so an object serves for one call.
    std::vector<lm::TextSpan> find()
    {
        // Each branch has to move m_at forward, or the loop would not end. The order matters too:
        // what is to be passed over must be caught before readWord could count it.
        while (m_at < m_html.size()) {
            const QChar c = m_html[m_at];
            if (c == u'<')
                readTag();
            else if (c == u'&')
                skipEntity();
            else if (joinsTags(c) || isSilentS(c))
                ++m_at;
            else if (m_html.sliced(m_at).startsWith(unindexedHebrew))
                m_at += 10;
            else if (IsWordLetter(c.unicode()) || isDigit(c))
                readWord();
            else
                readOther(c);
        }
        return std::move(m_words);
    }

private:
    void readTag()
    {
        // A tag that is never closed reaches to the end of the text.
        const qsizetype end = m_html.indexOf(u'>', m_at);
        const QStringView tag = m_html.sliced(m_at, (end < 0 ? m_html.size() : end + 1) - m_at);
        const auto starts = [tag](QStringView name) { return tag.startsWith(name, Qt::CaseInsensitive); };
        if (starts(u"<sup") || starts(u"</sup"))
            m_isRaised = tag[1] != u'/';
        else if (starts(u"<sub") || starts(u"</sub"))
            m_isLowered = tag[1] != u'/';
        else if (starts(u"<i") || starts(u"</i"))
            m_isItalic = tag[1] != u'/';
        else if (starts(u"</span"))
            m_isVisible = true;
        else if (starts(u"<span") && (tag.contains(u"display: none") || tag.contains(u"visibility: hidden")))
            m_isVisible = false;
        else if (starts(u"<br") || starts(u"<p") || starts(u"<td"))
            m_startsWord = true;
        m_at += tag.size();
    }

    void skipEntity()
    {
        const qsizetype end = m_html.indexOf(u';', m_at);
        m_at = end < 0 ? m_html.size() : end + 1;
        // An entity parts words: "a&nbsp;b" gives two.
        m_startsWord = true;
    }

    QChar at(qsizetype position) const
    {
        // The null character beyond either end equals none that is looked for, so neighbours can
        // be asked for without a check.
        return position >= 0 && position < m_html.size() ? m_html[position] : QChar();
    }
    /// A hyphen or accent that stands alone between two tags.
    bool joinsTags(QChar c) const
    {
        return (c == u'-' || c == u'\u00B4') && at(m_at - 1) == u'>' && at(m_at + 1) == u'<';
    }
    bool isSilentS(QChar c) const { return c == u's' && at(m_at - 1) == u'\u2019'; }

    void readOther(QChar c)
    {
        m_parentheses += c == u'(' ? 1 : c == u')' ? -1 : 0;
        m_startsWord = true;
        ++m_at;
    }

    void readWord()
    {
        const QStringView rest = m_html.sliced(m_at);
        QStringView word = isDigit(rest[0]) ? ExtractNumberWord(rest) : ExtractLetterWord(rest);
        if (m_book == bookWithSplitVerse && m_section == splitVerse && word == u"6")
            word = rest.first(std::min<qsizetype>(3, rest.size()));
        // A word that isn't counted leaves m_startsWord as it is, so the letters around a raised
        // number still form one word.
        if (isCounted(word))
            addWord(word);
        m_at += word.size();
    }

    bool isCounted(QStringView word)
    {
        // The exchange must stay last, as it may use up the flag only for a word in italics within
        // parentheses. The first such word of the section goes on to the checks below, later ones
        // don't count.
        if (m_book == bookWithNotesInItalics && m_isItalic && m_parentheses > 0 && !std::exchange(m_isFirstNote, false))
            return false;
        // Raised "H430" and "12" are left out, while a raised "a" counts.
        const bool isStrongsNumber = word.size() > 1 && (word[0] == u'H' || word[0] == u'G') && isDigit(word[1]);
        return m_isVisible && !m_isLowered && !(m_isRaised && (isStrongsNumber || isDigit(word[0])));
    }

    void addWord(QStringView word)
    {
        const QList<QStringView> parts =
            isGreek(word[0]) ? word.split(u'-', Qt::SkipEmptyParts) : lm::splitAtMaqafs(word);
        // A leading maqaf is asked about separately, since such a word may yield just one part.
        const bool mayBeSplit = parts.size() > 1 || word[0] == lm::maqaf;
        if (mayBeSplit && m_isOneWord && !m_isOneWord(word.toString())) {
            for (const QStringView part : parts) {
                // This works because the parts are views into m_html, not copies.
                const qsizetype begin = part.data() - m_html.data();
                m_words.push_back({begin, begin + part.size()});
            }
        } else if (m_startsWord || m_words.empty()) {
            m_words.push_back({m_at, m_at + word.size()});
        } else {
            // Letters behind a tag within a word extend its span: "Wo<b>rd</b>" is first 0 to 2,
            // then 0 to 7, with the tag inside.
            m_words.back().end = m_at + word.size();
        }
        m_startsWord = false;
    }

    const QStringView m_html;
    const int m_book;
    const int m_section;
    const std::function<bool(const QString&)>& m_isOneWord;
    std::vector<lm::TextSpan> m_words;
    qsizetype m_at = 0;
    int m_parentheses = 0;
    bool m_isRaised = false;
    bool m_isLowered = false;
    bool m_isItalic = false;
    bool m_isVisible = true;
    bool m_startsWord = true;
    bool m_isFirstNote = true;
};

} // namespace

QString MarkDodiHits(const QString& html, const CLMDodiSection& section, const CLMSearchLocation& place,
                     const lm::SearchRuns& runs)
{
    const auto request = runs.request(place.GetRun());
    if (!request || request->kind == SearchKind::Titles)
        return html;
    QString page = AdjustDiacriticalSymbols(html);
    if (section.alone)
        page = ExtractSection(page, section.anchor);
    // The anchor is looked up only now because both steps above can move it.
    const qsizetype start = FindSectionStart(page, section.anchor);
    const qsizetype end = FindSectionEnd(page, start);
    const QString text = page.sliced(start, end - start);

    QString marked;
    if (request->kind == SearchKind::References) {
        marked = MarkReferenceHits(text, request->GetReferences());
    } else {
        const std::vector<lm::TextSpan> words = DodiWords(text, place, section.isOneWord).find();
        std::vector<lm::TextSpan> hits;
        for (const std::int32_t number : runs.sectionHits(place.GetRun(), place.GetBookId(), place.GetSection())) {
            // Numbers count from 0: with five words, 4 is the last that is marked, while -1 and 5
            // are dropped.
            if (number >= 0 && static_cast<std::size_t>(number) < words.size())
                hits.push_back(words[number]);
        }
        marked = lm::markSpans(text, hits);
    }
    return page.replace(start, end - start, marked);
}
