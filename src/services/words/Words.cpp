/*
 * Finds where words begin and end in plain text, one UTF-16 unit at a time. NextTextWord() skips
 * to a letter or digit and lets one of the two Extract functions cut the word there. The results
 * are views, so the caller's text has to outlive them. A change to the letters or joiners shifts
 * the numbers of the words that follow.
 */
#include "words/Words.h"

namespace
{

constexpr qsizetype longestWord = 255;

bool isBetween(char16_t c, char16_t first, char16_t last)
{
    return c >= first && c <= last;
}

bool isDigit(char16_t c)
{
    return isBetween(c, u'0', u'9');
}

/// What may stand inside a word of letters, and then belongs to it at its end, too.
bool isJoiner(char16_t c)
{
    return isDigit(c) || c == u'\'' || c == u'-' || c == u'/' || c == u'\u00B4' || c == u'\u2013' ||
           isBetween(c, u'\u2018', u'\u201B') || c == u'\u2026';
}

bool isWildcard(char16_t c)
{
    return c == u'*' || c == u'?';
}

} // namespace

bool IsWordLetter(char16_t c)
{
    // Setting bit 0x20 folds capitals: "A", 0x41, becomes 0x61. "[" becomes 0x7B, just past "z",
    // and stays out.
    if (c < 0x80)
        return isBetween(c | 0x20, u'a', u'z');
    // U+0387, the Greek raised dot, is left out as punctuation. The Hebrew range includes the
    // maqaf, so words joined by one are cut as a single word.
    return isBetween(c, 0xC0, 0x2B8) || isBetween(c, 0x300, 0x36F) || c == 0x386 || isBetween(c, 0x388, 0x52F) ||
           isBetween(c, 0x591, 0x5F4) || isBetween(c, 0x1E00, 0x1FFE) || isBetween(c, 0xFB00, 0xFB4F);
}

QStringView ExtractLetterWord(QStringView text, Wildcards wildcards)
{
    const bool wild = wildcards == Wildcards::Allowed;
    const qsizetype limit = std::min(text.size(), longestWord);
    qsizetype end = 0;
    while (end < limit) {
        const char16_t c = text[end].unicode();
        if (!IsWordLetter(c) && !isJoiner(c) && !(wild && isWildcard(c)))
            break;
        ++end;
    }
    return text.first(end);
}

QStringView ExtractNumberWord(QStringView text, Wildcards wildcards)
{
    const bool wild = wildcards == Wildcards::Allowed;
    const auto isDigitLike = [wild](char16_t c) { return isDigit(c) || (wild && isWildcard(c)); };
    const qsizetype limit = std::min(text.size(), longestWord);
    qsizetype end = 0;
    for (; end < limit; ++end) {
        const char16_t c = text[end].unicode();
        // A separator belongs to the word just when the right character follows: "3:16." ends
        // before the full stop, and "10-12" before the hyphen, as no letter comes next.
        const char16_t next = end + 1 < text.size() ? text[end + 1].unicode() : u'\0';
        const bool splitsNumbers = c == u':' || c == u',' || c == u'.' || c == u'/';
        const bool isHyphen = c == u'-' || c == u'\u2013';
        if (!isDigitLike(c) && !IsWordLetter(c) && !(splitsNumbers && isDigitLike(next)) &&
            !(isHyphen && IsWordLetter(next)))
            break;
    }
    return text.first(end);
}

QStringView NextTextWord(QStringView text, qsizetype& at)
{
    for (; at < text.size(); ++at) {
        const char16_t c = text[at].unicode();
        const bool letter = IsWordLetter(c);
        if (!letter && !isDigit(c))
            continue;
        const QStringView rest = text.sliced(at);
        // The first character is accepted by either function, so each call moves on. A run of 300
        // letters gives words of 255 and 45.
        const QStringView word = letter ? ExtractLetterWord(rest) : ExtractNumberWord(rest);
        at += word.size();
        return word;
    }
    return {};
}

QList<QStringView> lm::splitAtMaqafs(QStringView word)
{
    QList<QStringView> parts;
    while (!word.isEmpty()) {
        const qsizetype next = word.indexOf(maqaf);
        // A maqaf in front is a part of its own. Taking at least one character also keeps the loop
        // from standing still.
        parts += word.first(next < 0 ? word.size() : std::max<qsizetype>(next, 1));
        word = word.sliced(parts.back().size());
    }
    return parts;
}
