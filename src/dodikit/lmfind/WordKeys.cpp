/*
 * Finds words of a query in the word list that the book keeps for the query's language.
 * GetWordKeys tests the whole list, so its numbers come out ascending; FindNearestMatchingWord
 * halves the list and so depends on its order.
 */
#include "lmfind/WordKeys.h"

#include "lmglyph/Characters.h"
#include "lmglyph/Collation.h"
#include "lmglyph/WordOrder.h"

#include <ranges>

// Books differ in how they write the same letter, and so in where it stands: all words are looked at.
std::vector<int> GetWordKeys(const cDodiBook& book, const cLanguageString& pattern, bool allMarks)
{
    const quint16 language = pattern.GetLanguage();
    const bool isPattern = pattern.text().contains(u'*') || pattern.text().contains(u'?');
    // Pattern and book word must go through the same folding; a plain word skips this and is left
    // to Compare.
    const auto letters = [&](const QString& word) {
        const QString parts = lm::Decompose(word);
        return allMarks ? parts : lm::concordanceKey(language, parts);
    };
    const QString wanted = letters(pattern.text());
    std::vector<int> keys;
    for (int i = 0; i < book.WordCount(language); ++i) {
        const QString word = book.GetWord(language, i);
        if (isPattern ? WildStringCompare(letters(word), wanted, false)
                      : Compare(pattern, {word, language}, {.marks = allMarks}) == 0)
            keys.push_back(i);
    }
    return keys;
}

std::optional<int> FindNearestMatchingWord(const cDodiBook& book, const cLanguageString& word)
{
    const quint16 language = word.GetLanguage();
    const auto key = [language](const QString& text) {
        const bool isApart = language != lm::LanguageId::English; // letters and marks
        return lm::concordanceKey(language, isApart ? text.normalized(QString::NormalizationForm_D) : text);
    };
    const QString wanted = key(word.text());
    const auto all = std::views::iota(0, book.WordCount(language));
    // Halving needs a list that ascends by this key. Among "law", "laws" and "low", "lb" leads to
    // "low", the first key not below it.
    const auto found =
        std::ranges::partition_point(all, [&](int i) { return key(book.GetWord(language, i)) < wanted; });
    return found == all.end() ? std::nullopt : std::optional(*found);
}
