/*
 * Keeps a text beside a list of runs, each a language and the index behind its last character, so
 * the ends rise and the last one equals the length of the text. Mid() cuts such a text and
 * operator+= joins two; inserting, removing, trimming and reversing go through these instead of
 * mending the runs by hand. The readers of tokens and words walk with an index of the caller,
 * which they leave behind what they return.
 */
#include "lmglyph/LanguageString.h"

#include "lmglyph/Characters.h"

#include <algorithm>

namespace
{

bool isWildcard(QChar c)
{
    return c == u'*' || c == u'?';
}

/// The tags of Greek words have signs of their own, and are cut at blanks only.
bool isTag(quint16 language)
{
    // Only the upper six bits count: Morphology, 0x8A17, gives 0x8800, but Lemma, 0x8617, gives
    // 0x8400 and is split like ordinary text.
    return (language & 0xFC00) == 0x8800;
}

/// A word by itself between two others.
bool isMaqaf(QChar c, quint16 language)
{
    return c == u'\u05BE' && language == lm::LanguageId::Hebrew;
}

} // namespace

cLanguageString::cLanguageString(const QString& text, quint16 language)
    : m_text(text)
{
    // A run is never empty, so an empty text has none and forgets the language it was given.
    if (!text.isEmpty())
        m_runs.push_back({language, text.size()});
}

quint16 cLanguageString::languageAt(qsizetype index) const
{
    // The first run that ends behind the index holds it. With ends 3 and 5, index 2 is in the
    // first run, 3 in the second, and 5 is in none, which gives 0.
    const auto run = std::ranges::upper_bound(m_runs, index, {}, &Run::end);
    return run == m_runs.end() ? quint16(0) : run->language;
}

cLanguageString& cLanguageString::operator+=(const cLanguageString& other)
{
    const qsizetype length = m_text.size();
    m_text += other.m_text;
    // The runs are copied because `other` may be this very text, whose vector grows in the loop.
    for (const Run& run : std::vector(other.m_runs)) {
        // Neighbours of one language become one run. GetLanguage() and operator== rely on this, as
        // they look at the runs and not at single characters.
        if (!m_runs.empty() && m_runs.back().language == run.language)
            m_runs.back().end = length + run.end;
        else
            m_runs.push_back({run.language, length + run.end});
    }
    return *this;
}

cLanguageString cLanguageString::Mid(qsizetype first, qsizetype count) const
{
    const qsizetype start = std::clamp<qsizetype>(first, 0, m_text.size());
    // The count starts from the clamped start, so a negative `first` doesn't shorten the part.
    const qsizetype end = count < 0 ? m_text.size() : std::min(m_text.size(), start + count);
    cLanguageString part;
    qsizetype from = start;
    // Runs before the part or behind it leave nothing between `from` and `to`. With ends 3 and 8,
    // Mid(2, 4) takes 2 to 3 from the first run and 3 to 6 from the second.
    for (const Run& run : m_runs) {
        const qsizetype to = std::min(run.end, end);
        if (to > from)
            part += cLanguageString(m_text.sliced(from, to - from), run.language);
        from = std::max(from, to);
    }
    return part;
}

void cLanguageString::InsertAt(qsizetype index, const cLanguageString& text)
{
    // The index must not be negative, since Mid() takes a negative count for all the rest. This
    // text changes only when the new one is complete, so `text` may be this text itself.
    cLanguageString whole = Mid(0, index);
    whole += text;
    *this = whole += Mid(index);
}

void cLanguageString::RemoveAt(qsizetype index, qsizetype count)
{
    cLanguageString rest = Mid(0, index);
    *this = rest += Mid(index + count);
}

void cLanguageString::SetLanguage(quint16 language)
{
    *this = {m_text, language};
}

void cLanguageString::ChangeCase(bool upper)
{
    if (GetLanguage() == 0)
        return;
    for (QChar& c : m_text) // one letter for each, unlike "SS" for "ß"
        c = upper ? c.toUpper() : c.toLower();
}

void cLanguageString::TrimLeft()
{
    // A text of blanks only gives its own length here, and Mid() then returns an empty text.
    const auto start = std::ranges::find_if_not(m_text, lm::isBlank);
    *this = Mid(start - m_text.begin());
}

void cLanguageString::TrimRight()
{
    // base() is the place behind the last character that isn't blank, so its distance from the
    // beginning is the count to keep.
    const auto end = std::find_if_not(m_text.rbegin(), m_text.rend(), lm::isBlank).base();
    *this = Mid(0, end - m_text.begin());
}

qsizetype cLanguageString::Find(QStringView text, quint16 language, qsizetype from) const
{
    for (qsizetype at = m_text.indexOf(text, from); at >= 0; at = m_text.indexOf(text, at + 1)) {
        // A match that spans several languages has language 0 and is passed over when a real one
        // is asked for. The search goes on one character further, so overlapping matches are tried
        // too.
        if (Mid(at, text.size()).GetLanguage() == language)
            return at;
    }
    return -1;
}

int cLanguageString::GetNumLetters() const
{
    return int(lm::lettersOf(m_text).size());
}

cLanguageString cLanguageString::MidLetters(int first, int count) const
{
    const std::vector<QStringView> letters = lm::lettersOf(m_text);
    const int size = int(letters.size());
    if (first <= 0 || first > size || count == 0)
        return {};
    // The last letter is limited to those there are. Letters 2 to 4 come from first 2 and count 3:
    // 2 - 1 + 3 is 4, at index 3.
    const QStringView last = letters[std::size_t(count < 0 ? size : std::min(size, first - 1 + count)) - 1];
    const QStringView start = letters[std::size_t(first) - 1];
    // The letters are views into m_text, so their addresses give the indexes in characters that
    // Mid() needs.
    return Mid(start.data() - m_text.data(), last.data() + last.size() - start.data());
}

cLanguageString cLanguageString::RightLetters(int count) const
{
    // Of 5 letters, the last 2 begin at letter 4. When more are wanted than there are, it begins
    // at 1, since MidLetters() returns nothing for 0 or less.
    return count <= 0 ? cLanguageString() : MidLetters(std::max(1, GetNumLetters() - count + 1));
}

void cLanguageString::MakeReverse()
{
    cLanguageString reverse;
    // Whole letters are moved, so that marks stay behind the letter they belong to, and each keeps
    // its language.
    for (int letter = GetNumLetters(); letter > 0; --letter)
        reverse += MidLetters(letter, 1);
    *this = std::move(reverse);
}

cLanguageString cLanguageString::GetNextToken(qsizetype& at, bool parentheses) const
{
    const auto isBracket = [&](qsizetype i) { return parentheses && (m_text[i] == u'(' || m_text[i] == u')'); };
    while (at < m_text.size() && lm::isBlank(m_text[at]))
        ++at;
    if (at >= m_text.size())
        return {};
    const qsizetype start = at;
    const quint16 language = languageAt(start);
    // At least one character is taken, so a caller's loop moves on. With `parentheses`, "(ab cd)"
    // gives "(", "ab", "cd" and ")".
    do {
        ++at;
    } while (!isBracket(start) && at < m_text.size() && !lm::isBlank(m_text[at]) && !isBracket(at) &&
             languageAt(at) == language);
    QString token = m_text.sliced(start, at - start);
    // One character replaces one, but the token may now differ from the text at its place.
    // IsWordBreak() knows just these plain forms.
    token.replace(u'\u2013', u'-').replace(u'\u2019', u'\'');
    return {token, language};
}

bool cLanguageString::IsWordBreak(qsizetype index) const
{
    if (index < 0 || index >= m_text.size())
        return true;
    const QChar c = m_text[index];
    if (lm::isBlank(c) || isTag(languageAt(index)))
        return lm::isBlank(c);
    if (isWildcard(c))
        return false;
    // The first and last characters lack a neighbour, which must not be read.
    const bool isOutermost = index == 0 || index == m_text.size() - 1;
    const auto stands = [&](auto between) {
        const auto fits = [&](QChar neighbour) { return isWildcard(neighbour) || between(neighbour); };
        return !isOutermost && fits(m_text[index - 1]) && fits(m_text[index + 1]);
    };
    // The comma of "1,000" belongs to the number, but that of "a,b" parts two words.
    if (c == u',' || c == u'.')
        return !stands([](QChar neighbour) { return neighbour.isNumber(); });
    if (c == u'-' || c == u'\'')
        return !stands([](QChar neighbour) { return neighbour.isLetter(); });
    if (c == u'\u2014')
        return true;
    // Other signs part words only before a blank or the end, so "and/or" stays whole.
    return lm::isPunctuationOrSymbol(c) && (index == m_text.size() - 1 || lm::isBlank(m_text[index + 1]));
}

cLanguageString cLanguageString::GetNextWord(qsizetype& at) const
{
    while (at < m_text.size() && IsWordBreak(at))
        ++at;
    if (at >= m_text.size())
        return {};
    const qsizetype start = at;
    const quint16 language = languageAt(start);
    // IsWordBreak() is true at the end of the text and has to be asked before m_text[at] is read.
    // A maqaf ends the word before it and then comes as a word of its own.
    do {
        ++at;
    } while (!isMaqaf(m_text[start], language) && !IsWordBreak(at) && languageAt(at) == language &&
             !isMaqaf(m_text[at], language));
    return Mid(start, at - start);
}

cLanguageString cLanguageString::CleanupToken(bool keepWildcards) const
{
    if (isTag(GetLanguage()))
        return *this;
    const auto stays = [&](QChar c) { return !lm::isPunctuationOrSymbol(c) || (keepWildcards && isWildcard(c)); };
    const auto first = std::find_if(m_text.begin(), m_text.end(), stays);
    // The search backwards stops at `first`, so a text of punctuation only gives a count of 0 and
    // not a negative one.
    const auto last = std::find_if(m_text.rbegin(), std::make_reverse_iterator(first), stays).base();
    return Mid(first - m_text.begin(), last - first);
}

cLanguageString ReverseHebrew(const cLanguageString& text)
{
    cLanguageString result;
    for (const cLanguageString::Run& run : text.runs()) {
        // The length of the result tells where the run begins, which needs MakeReverse() to keep
        // the length of a part. The runs themselves stay in their order.
        cLanguageString part = text.Mid(result.GetLength(), run.end - result.GetLength());
        if (run.language == lm::LanguageId::Hebrew)
            part.MakeReverse();
        result += part;
    }
    return result;
}

// Walks through both at once and, on a mismatch, goes back to the last "*" to let it stand for one
// character more.
bool WildStringCompare(QStringView text, QStringView pattern, bool caseSensitive)
{
    const auto isSame = [caseSensitive](QChar a, QChar b) {
        return a == b || (!caseSensitive && a.toLower() == b.toLower());
    };
    const auto skipBlanks = [](QStringView string, qsizetype& at) {
        while (at < string.size() && lm::isBlank(string[at]))
            ++at;
    };
    qsizetype t = 0;
    qsizetype p = 0;
    qsizetype star = -1; // of this word, and what it stands for so far
    qsizetype starEnd = 0;
    for (;;) {
        const bool inWord = t < text.size() && !lm::isBlank(text[t]);
        if (p == pattern.size()) {
            if (t == text.size() || text[t] == u' ')
                return true;
        } else if (pattern[p] == u'*') {
            star = p++;
            starEnd = t;
            if (p == pattern.size())
                return true;
            continue;
        } else if (lm::isBlank(pattern[p])) {
            // Any number of blanks matches any other. The "*" before them is forgotten, as it
            // can't reach into the next word.
            if (t < text.size() && !inWord) {
                skipBlanks(text, t);
                skipBlanks(pattern, p);
                star = -1;
                continue;
            }
        } else if (inWord && (pattern[p] == u'?' || isSame(pattern[p], text[t]))) {
            ++t;
            ++p;
            continue;
        }
        if (star < 0 || starEnd >= text.size() || lm::isBlank(text[starEnd]))
            return false;
        // For "a*c" and "abcc", the "*" takes "b" first, but a "c" is left over; then it takes
        // "bc" and the text matches to its end.
        t = ++starEnd;
        p = star + 1;
    }
}
