#include "words/Matching.h"

#include "words/Words.h"

#include <array>

namespace
{

constexpr char16_t sigma = u'\u03C3';
constexpr char16_t finalSigma = u'\u03C2';

/// Letters beyond this have neither capitals nor accents that a search knows.
constexpr std::size_t tableSize = 0x2000;
using LetterTable = std::array<char16_t, tableSize>;

bool isMark(char16_t c)
{
    return c >= 0x300 && c <= 0x36F;
}

bool isHebrewPoint(char16_t c)
{
    return c >= 0x591 && c <= 0x5C7;
}

/// Hebrew letters with built-in points; composing a text takes them apart.
bool isPointedHebrew(char16_t c)
{
    return c >= 0xFB1D && c <= 0xFB4F;
}

bool isStressAccent(char16_t c)
{
    return c == 0x300 || c == 0x301 || c == 0x302;
}

/// The letter without the marks that don't count, 0 for such a mark itself.
char16_t withoutMarks(char16_t c)
{
    if (isMark(c) || isHebrewPoint(c))
        return 0;
    QString parts = QString(QChar(c)).normalized(QString::NormalizationForm_D);
    if (parts.size() < 2 || !parts[0].isLetter())
        return c;
    const bool isGreek = parts[0].script() == QChar::Script_Greek;
    parts.removeIf([isGreek](QChar part) { return isGreek ? isMark(part.unicode()) : isStressAccent(part.unicode()); });
    const QString letter = parts.normalized(QString::NormalizationForm_C);
    return letter.size() == 1 ? letter[0].unicode() : c;
}

const LetterTable& plainLetters()
{
    static const LetterTable table = [] {
        LetterTable letters;
        for (std::size_t c = 0; c < tableSize; ++c)
            letters[c] = withoutMarks(char16_t(c));
        return letters;
    }();
    return table;
}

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

/// Makes letters the same that differ in case only.
class CaseFolding
{
public:
    char16_t operator()(char16_t c) const
    {
        const char16_t small = c < tableSize ? m_small[c] : c;
        return small == finalSigma ? sigma : small;
    }

private:
    const LetterTable& m_small = smallLetters();
};

/// On a mismatch only the last "*" takes one character more, so the time grows with the texts' lengths and not with
/// the number of "*".
template <class Text, class Fold>
bool matches(Text pattern, Text word, Fold fold)
{
    std::size_t p = 0;
    std::size_t w = 0;
    std::size_t afterStar = 0; // 0: no "*" so far
    std::size_t starEnd = 0;
    while (w < word.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            afterStar = ++p;
            starEnd = w;
        } else if (p < pattern.size() && (pattern[p] == '?' || fold(pattern[p]) == fold(word[w]))) {
            ++p;
            ++w;
        } else if (afterStar) {
            p = afterStar;
            w = ++starEnd;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*')
        ++p;
    return p == pattern.size();
}

std::u16string_view units(QStringView text)
{
    return {text.utf16(), std::size_t(text.size())};
}

} // namespace

QString FoldDiacritics(QString text)
{
    const auto isPart = [](QChar c) { return isMark(c.unicode()) || isPointedHebrew(c.unicode()); };
    if (std::any_of(text.cbegin(), text.cend(), isPart))
        text = text.normalized(QString::NormalizationForm_C);

    const LetterTable& letters = plainLetters();
    QChar* out = text.data();
    for (const QChar c : std::as_const(text)) {
        const char16_t letter = c.unicode() < tableSize ? letters[c.unicode()] : c.unicode();
        *out = letter;
        out += letter != 0;
    }
    text.truncate(out - text.constData());
    return text;
}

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
    return caseSensitive ? matches(units(pattern), units(word), [](char16_t c) { return c; })
                         : matches(units(pattern), units(word), CaseFolding());
}

bool MatchWildcard(std::string_view pattern, std::string_view word, bool caseSensitive)
{
    const auto toLower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; };
    return caseSensitive ? matches(pattern, word, [](char c) { return c; }) : matches(pattern, word, toLower);
}

QString PadMorphTag(const QString& tag)
{
    static const std::map<char16_t, int> widths = {{u'N', 6}, {u'D', 4}, {u'C', 2}, {u'A', 7},
                                                   {u'P', 2}, {u'Q', 2}, {u'V', 8}};

    if (tag.isEmpty() || QStringView(u"*?+^!/").contains(tag[0]))
        return tag;
    const auto width = widths.find(tag[0].toUpper().unicode());
    return width == widths.end() ? QString() : tag.leftJustified(width->second, u'?');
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
    }
    return key;
}

bool ContainsWord(QStringView text, QStringView word, lm::WordMatching matching)
{
    const QString key = lm::wordKey(word, matching);
    qsizetype at = 0;
    for (QStringView next = NextTextWord(text, at); !next.isEmpty(); next = NextTextWord(text, at)) {
        if (lm::wordKey(next, matching) == key)
            return true;
    }
    return false;
}
