#pragma once

#include <QString>

#include <array>
#include <functional>
#include <string_view>

/// How words are compared, in books of every kind.
namespace lm
{

/// What has to be the same for two words to be the same. By default a reader need not care.
struct WordMatching {
    bool caseSensitive = false;
    bool diacritics = false;
};

/// The hyphen that joins Hebrew words.
constexpr QChar maqaf = u'\u05BE';

/// The word as an index keeps it and as a query asks for it: composed letters, one kind of apostrophe and of hyphen,
/// and neither of them at its ends.
QString plainWord(QStringView word);

/// Equal for words that are the same word. Keys of words fit those of patterns.
QString wordKey(QStringView word, WordMatching matching);

/// Makes letters the same that differ in case or by their place in the word only.
class CaseFolding
{
public:
    CaseFolding();
    char16_t operator()(char16_t c) const { return c < m_letters.size() ? m_letters[c] : c; }

private:
    /// Those beyond have no capitals that a search knows.
    using Letters = std::array<char16_t, 0x2000>;
    static const Letters& letters();

    const Letters& m_letters;
};

/// Where the pattern goes on behind the sign at `at`, if that stands for the letter; else 0.
template <class Text, class Fold>
std::size_t behindLetter(Text pattern, std::size_t at, typename Text::value_type letter, Fold fold)
{
    if (at == pattern.size())
        return 0;
    if (pattern[at] != '[')
        return pattern[at] == '?' || fold(pattern[at]) == fold(letter) ? at + 1 : 0;
    const std::size_t end = pattern.find(']', at);
    if (end == Text::npos)
        return 0;
    const bool isForOthers = pattern[++at] == '!';
    bool isInSet = false;
    for (at += isForOthers; at < end; ++at) {
        const std::size_t last = at + 2 < end && pattern[at + 1] == '-' ? at + 2 : at;
        isInSet |= fold(letter) >= fold(pattern[at]) && fold(letter) <= fold(pattern[last]);
        at = last;
    }
    return isInSet != isForOthers ? end + 1 : 0;
}

/// Does the word fit a pattern with "*" for any letters, "?" for one, "[a-c]" for one of a set and "[!a-c]" for any
/// other? Letters are the same that `fold` makes the same.
template <class Text, class Fold>
bool fitsPattern(Text pattern, Text word, Fold fold)
{
    std::size_t p = 0;
    std::size_t w = 0;
    std::size_t afterStar = 0; // 0: no "*" so far
    std::size_t starEnd = 0;
    while (w < word.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            afterStar = ++p;
            starEnd = w;
        } else if (const std::size_t next = behindLetter(pattern, p, word[w], fold)) {
            p = next;
            ++w;
        } else if (afterStar) {
            // Only the last "*" takes one letter more, so the time grows with the texts' lengths and not with the
            // number of "*".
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

template <class Fold = std::identity>
bool fitsPattern(QStringView pattern, QStringView word, Fold fold = {})
{
    const auto units = [](QStringView text) { return std::u16string_view(text.utf16(), std::size_t(text.size())); };
    return fitsPattern(units(pattern), units(word), fold);
}

} // namespace lm
