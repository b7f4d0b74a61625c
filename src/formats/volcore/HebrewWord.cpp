/*
 * Turns a Hebrew word that is stored from left to right into reading order and leaves other words
 * as they are. Words are taken apart in units of two bytes, so isHebrew() must pass before
 * isPoint() or the loop touches them.
 */
#include "volcore/HebrewWord.h"

namespace lm
{

namespace
{

constexpr int hebrew = 5;
constexpr std::size_t letterSize = 2;

bool isHebrew(std::string_view word)
{
    if (word.size() % letterSize != 0)
        return false;
    for (std::size_t i = 0; i < word.size(); i += letterSize) {
        if (word[i] != '\xD6' && word[i] != '\xD7')
            return false;
    }
    return true;
}

/// Accents and vowel points, which stand above and below the letter before them.
bool isPoint(std::string_view letter)
{
    const auto second = static_cast<unsigned char>(letter[1]);
    return letter[0] == '\xD6' ? second >= 0x91 && second != 0xBE : second >= 0x81 && second <= 0x84;
}

} // namespace

std::string readableWord(const BookFile& book, WordIndex index, bool withoutPoints)
{
    const std::string_view word = book.word(index);
    if (book.wordInfo(index).language != hebrew || !isHebrew(word))
        return std::string(word);
    std::string turned;
    turned.reserve(word.size());
    std::size_t end = word.size();
    for (std::size_t start = end; start > 0;) {
        start -= letterSize;
        const std::string_view letter = word.substr(start, letterSize);
        // A point moves start but not end, so its letter brings it along: A, point, B becomes B,
        // A, point. One at the very start is written alone.
        if (isPoint(letter) && start > 0)
            continue;
        turned += withoutPoints ? letter : word.substr(start, end - start);
        end = start;
    }
    return turned;
}

} // namespace lm
