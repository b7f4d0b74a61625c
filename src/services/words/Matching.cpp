/*
 * Lowers, compares and finds words. Single words are compared unit by unit or as patterns, and
 * ContainsWord() builds on this: it cuts a text into words, brings them and the searched word into
 * the same key form, and looks for a run of words that fits.
 */
#include "words/Matching.h"

#include "words/Words.h"

namespace
{

constexpr char16_t finalSigma = u'\u03C2';

} // namespace

QString ToLowerMultilingual(QString text)
{
    bool followsLetter = false;
    QChar* const end = text.end();
    for (QChar* at = text.begin(); at != end; ++at) {
        const char16_t c = at->unicode();
        // The next character is still unchanged here, as the loop writes only behind it. "ΛΟΓΟΣ"
        // ends in a final sigma, but a sigma standing alone follows no letter and becomes the
        // ordinary small one.
        const bool endsWord = c == u'\u03A3' && followsLetter && (at + 1 == end || !IsWordLetter(at[1].unicode()));
        *at = endsWord ? finalSigma : at->toLower().unicode();
        followsLetter = IsWordLetter(c);
    }
    return text;
}

int CompareFolded(QStringView a, QStringView b, bool caseSensitive)
{
    const lm::CaseFolding fold;
    const qsizetype common = std::min(a.size(), b.size());
    for (qsizetype i = 0; i < common; ++i) {
        const char16_t x = caseSensitive ? a[i].unicode() : fold(a[i].unicode());
        const char16_t y = caseSensitive ? b[i].unicode() : fold(b[i].unicode());
        if (x != y)
            return x < y ? -1 : 1;
    }
    // When one is the beginning of the other, the shorter comes first.
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool MatchWildcard(QStringView pattern, QStringView word, bool caseSensitive)
{
    return caseSensitive ? lm::fitsPattern(pattern, word) : lm::fitsPattern(pattern, word, lm::CaseFolding());
}

bool MatchWildcard(std::string_view pattern, std::string_view word, bool caseSensitive)
{
    const auto toLower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; };
    return caseSensitive ? lm::fitsPattern(pattern, word, std::identity()) : lm::fitsPattern(pattern, word, toLower);
}

bool ContainsWord(QStringView text, QStringView word, lm::WordMatching matching)
{
    QStringList words;
    qsizetype at = 0;
    for (QStringView next = NextTextWord(text, at); !next.isEmpty(); next = NextTextWord(text, at))
        words += lm::wordKey(next, matching);
    // std::search passes the text's word first and the searched one second, while the pattern has
    // to go first into MatchWildcard().
    const auto fits = [](const QString& word, const QString& pattern) { return MatchWildcard(pattern, word, true); };
    const auto has = [&](const QStringList& row) {
        return std::search(words.begin(), words.end(), row.begin(), row.end(), fits) != words.end();
    };
    const QString key = lm::wordKey(word, matching);
    // "well-known" is sought as one word, then as "well" directly followed by "known".
    return has({key}) || (key.contains(u'-') && has(key.split(u'-', Qt::SkipEmptyParts)));
}
