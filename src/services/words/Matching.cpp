#include "words/Matching.h"

#include "words/Words.h"

#include <array>

namespace
{

constexpr char16_t sigma = u'\u03C3';
constexpr char16_t finalSigma = u'\u03C2';

/// Letters beyond this have no capitals that a search knows.
constexpr std::size_t tableSize = 0x2000;
using LetterTable = std::array<char16_t, tableSize>;

const LetterTable& smallLetters()
{
    static const LetterTable table = [] {
        LetterTable letters;
        for (std::size_t c = 0; c < tableSize; ++c)
            letters[c] = QChar(char16_t(c)).toLower().unicode();
        return letters;
    }();
    return table;
}

/// Small letters, without the shapes that some have at the end of a word.
const LetterTable& foldedLetters()
{
    static const LetterTable table = [] {
        LetterTable letters = smallLetters();
        letters[finalSigma] = sigma;
        for (const char16_t finalHebrew : {u'\u05DA', u'\u05DD', u'\u05DF', u'\u05E3', u'\u05E5'})
            letters[finalHebrew] = finalHebrew + 1;
        return letters;
    }();
    return table;
}

/// Makes letters the same that differ in case or by their place in the word only.
class CaseFolding
{
public:
    char16_t operator()(char16_t c) const { return c < tableSize ? m_letters[c] : c; }

private:
    const LetterTable& m_letters = foldedLetters();
};

} // namespace

QString ToLowerMultilingual(QString text)
{
    const LetterTable& letters = smallLetters();
    bool followsLetter = false;
    QChar* const end = text.end();
    for (QChar* at = text.begin(); at != end; ++at) {
        const char16_t c = at->unicode();
        const bool endsWord = c == u'\u03A3' && followsLetter && (at + 1 == end || !IsWordLetter(at[1].unicode()));
        *at = endsWord ? finalSigma : c < tableSize ? letters[c] : c;
        followsLetter = IsWordLetter(c);
    }
    return text;
}

int CompareFolded(QStringView a, QStringView b, bool caseSensitive)
{
    const CaseFolding fold;
    const qsizetype common = std::min(a.size(), b.size());
    for (qsizetype i = 0; i < common; ++i) {
        const char16_t x = caseSensitive ? a[i].unicode() : fold(a[i].unicode());
        const char16_t y = caseSensitive ? b[i].unicode() : fold(b[i].unicode());
        if (x != y)
            return x < y ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool MatchWildcard(QStringView pattern, QStringView word, bool caseSensitive)
{
    return caseSensitive ? lm::fitsPattern(pattern, word) : lm::fitsPattern(pattern, word, CaseFolding());
}

bool MatchWildcard(std::string_view pattern, std::string_view word, bool caseSensitive)
{
    const auto toLower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; };
    return caseSensitive ? lm::fitsPattern(pattern, word, std::identity()) : lm::fitsPattern(pattern, word, toLower);
}

QString lm::wordKey(QStringView word, WordMatching matching)
{
    QString key = plainWord(word);
    if (!matching.diacritics)
        key = FoldDiacritics(std::move(key));
    if (!matching.caseSensitive) {
        const CaseFolding fold;
        for (QChar& c : key)
            c = fold(c.unicode());
        // Some accents are part of a small letter but not of its capital.
        if (matching.diacritics)
            key = key.normalized(QString::NormalizationForm_C);
    }
    return key;
}

bool ContainsWord(QStringView text, QStringView word, lm::WordMatching matching)
{
    QStringList words;
    qsizetype at = 0;
    for (QStringView next = NextTextWord(text, at); !next.isEmpty(); next = NextTextWord(text, at))
        words += lm::wordKey(next, matching);
    const auto fits = [](const QString& word, const QString& pattern) { return MatchWildcard(pattern, word, true); };
    const auto has = [&](const QStringList& row) {
        return std::search(words.begin(), words.end(), row.begin(), row.end(), fits) != words.end();
    };
    const QString key = lm::wordKey(word, matching);
    return has({key}) || (key.contains(u'-') && has(key.split(u'-', Qt::SkipEmptyParts)));
}
