/*
 * Finds the sections of a book that contain given words. FindWord looks up one word in the
 * language of its letters, and FindWords joins such sets from left to right, without precedence:
 * "a OR b AND c" means (a OR b) AND c.
 */
#include "volumesearch/WordSearch.h"

#include "lmfind/KeySet.h"
#include "lmfind/WordKeys.h"

#include <QRegularExpression>

#include <map>

namespace
{

using Operator = lm::KeySet::Operator;

std::optional<Operator> operatorOf(const QString& token)
{
    static const std::map<QString, Operator> operators{
        {"AND", Operator::And}, {"OR", Operator::Or}, {"NOT", Operator::AndNot}, {"XOR", Operator::Xor}};
    const auto found = operators.find(token.toUpper());
    return found == operators.end() ? std::nullopt : std::optional(found->second);
}

/// English when its letters are of several languages.
quint16 languageOf(const QString& word)
{
    // 0 until the first letter has been seen, and so also the result for an empty word.
    quint16 language = 0;
    for (const QChar letter : word) {
        const quint16 next = lm::languageOfLetter(letter, language ? language : quint16(lm::LanguageId::English));
        if (language && next != language)
            return lm::LanguageId::English;
        language = next;
    }
    return language;
}

} // namespace

SearchAnswer FindWord(const cDodiBook& book, const QString& word)
{
    const quint16 language = languageOf(word);
    std::vector<int> sections;
    SearchAnswer answer;
    // One word may match several entries of the book's word list. The sections of all of them are
    // gathered, and each entry is listed as a word.
    for (const int key : GetWordKeys(book, {word, language}, true)) {
        std::ranges::copy(book.GetKeysForWord(language, key), std::back_inserter(sections));
        answer.words.push_back({book.GetWord(language, key), QStringLiteral("word")});
    }
    answer.sections = lm::KeySet(std::move(sections)).keys();
    return answer;
}

std::optional<SearchAnswer> FindWords(const cDodiBook& book, const QString& text)
{
    static const QRegularExpression separators("[ ,;\\n\\t]+");
    std::optional<lm::KeySet> found;
    Operator operation = Operator::Or;
    SearchAnswer answer;
    for (const QString& token : text.split(separators, Qt::SkipEmptyParts)) {
        if (const auto next = operatorOf(token)) {
            // Of several operators in a row the last one counts, so "AND NOT" works as NOT.
            operation = *next;
            continue;
        }
        if (book.WordCount(languageOf(token)) > 0) {
            const SearchAnswer word = FindWord(book, token);
            const lm::KeySet keys(word.sections);
            found = found ? found->combined(operation, keys) : keys;
            // Later words go to the front: "truth and λόγος" lists λόγος first. Words behind NOT
            // are listed too.
            answer.words.insert(answer.words.begin(), word.words.begin(), word.words.end());
        }
        // An operator serves just the next word, even one that was passed over for its language,
        // and then OR applies again.
        operation = Operator::Or;
    }
    if (!found || found->keys().empty())
        return {};
    answer.sections = found->keys();
    return answer;
}
