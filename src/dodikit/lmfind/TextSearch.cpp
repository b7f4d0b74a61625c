/*
 * Searches books for words and phrases in their texts, or for titles of sections. SearchText makes
 * a TextEvaluator for each book, which works out the allowed sections and the units in which words
 * count as near, then evaluates the query term by term. A term is split into cleaned words; for
 * texts, the places of each word are looked up and joined into phrases, with a check of the
 * spelling on the page if case matters. For titles, the words become one pattern that TitleMatches
 * holds against each section's name.
 */
#include "lmfind/TextSearch.h"

#include "lmfind/WordKeys.h"
#include "richtext/RtfDoc.h"

using namespace lm::find;

namespace
{

constexpr QStringView maqaf = u"\u05BE"; // between Hebrew words, where it has the place of a word

/// The words of a term as they are looked up; none when one of them is punctuation only. A maqaf is an empty one.
std::vector<cLanguageString> wordsOf(const cLanguageString& term, bool allEndings)
{
    std::vector<cLanguageString> words;
    qsizetype at = 0;
    for (cLanguageString word = term.GetNextWord(at); !word.IsEmpty(); word = term.GetNextWord(at)) {
        if (word.text() == maqaf) {
            // The empty entry keeps the maqaf's place, so the words on both sides stay as far
            // apart as they are in the text.
            words.emplace_back();
            continue;
        }
        word = word.CleanupToken(true);
        if (word.IsEmpty())
            return {};
        // "lov" becomes "lov*"; a word that already ends so is left alone.
        if (allEndings && !word.text().endsWith(u'*'))
            word += {QStringLiteral("*"), word.GetLanguage()};
        words.push_back(word);
    }
    const auto isWord = [](const cLanguageString& word) { return !word.IsEmpty(); };
    // Empty entries matter only between words. Those at the ends go, and a term of nothing but
    // maqafs becomes empty.
    words.erase(std::find_if(words.rbegin(), words.rend(), isWord).base(), words.end());
    words.erase(words.begin(), std::ranges::find_if(words, isWord));
    return words;
}

cLanguageString joined(const std::vector<cLanguageString>& words)
{
    cLanguageString text;
    for (const cLanguageString& word : words) {
        // An empty entry adds neither text nor space, so words around a maqaf end up with one
        // space between them.
        if (!text.IsEmpty() && !word.IsEmpty())
            text += {QStringLiteral(" "), word.GetLanguage()};
        text += word;
    }
    return text;
}

/// Reads the texts of sections, page by page, to see whether words are written as they were asked for.
class SpellingCheck
{
public:
    SpellingCheck(const cDodiBook& book, const std::vector<cLanguageString>& words)
        : m_book(book)
        , m_words(words)
    {
    }

    // The place at each index is held against the word at the same index, and one that differs
    // rejects the whole occurrence.
    bool operator()(const Occurrence& occurrence)
    {
        for (std::size_t i = 0; i < occurrence.size(); ++i) {
            const std::optional<cSectionsData> section = m_book.GetEntry(occurrence[i].first);
            if (!section)
                return false;
            // Sections of one block share a page, so its text is read again only when the block
            // changes.
            if (section->block != m_block) {
                m_page.SetText(m_book.GetViewableArea(section->block));
                m_block = section->block;
            }
            const auto text = m_page.GetWordSpellings(section->key - section->firstOfBlock, {occurrence[i].second});
            if (text.empty() || !WildStringCompare(text.front().text(), m_words[i].text(), true))
                return false;
        }
        return true;
    }

private:
    const cDodiBook& m_book;
    // Only referred to: the words must outlive the check.
    const std::vector<cLanguageString>& m_words;
    CRtfDoc m_page;
    int m_block = -1;
};

class TextEvaluator
{
public:
    // Members are set up in the order of their declaration, and m_units reads m_isBibleText, which
    // must therefore stay declared before it. A book that isn't a Bible, or a search not limited
    // to Bible text, goes by single sections.
    TextEvaluator(const cTextInput& input, const cDodiBook& book)
        : m_input(input)
        , m_book(book)
        , m_isBibleText(input.bibleTextOnly && book.GetTranslationID() != 0)
        , m_units(book, m_isBibleText ? input.unit : Units::Kind::Section)
        , m_allowed(sectionsOf(book, input.passages))
    {
        // Without a limit by passages, the Bible text is the limit; otherwise only what both have
        // is left.
        if (m_isBibleText)
            m_allowed = m_allowed ? m_allowed->combined(lm::KeySet::Operator::And, bibleText(book)) : bibleText(book);
    }

    Found find(const Expression& expression) const
    {
        return evaluateQuery<Found>(
            expression,
            [this](const cLanguageString& term) { return m_input.titles ? findTitle(term) : findTerm(term); },
            [this](Found& left, Operator operation, Found right) {
                combine(left, operation, std::move(right), m_units);
            });
    }

private:
    Found findTerm(const cLanguageString& term) const
    {
        const std::vector<cLanguageString> words = wordsOf(term, m_input.allEndings);
        std::vector<WordPlaces> places;
        for (const cLanguageString& word : words) {
            // A maqaf has no places to look up. An ordinary word without any ends the term at
            // once, as the phrase can't be there.
            places.push_back(word.IsEmpty() ? WordPlaces() : findWord(word));
            if (places.back().empty() && !word.IsEmpty())
                return {};
        }
        Found found = m_input.caseSensitive ? findPhrase(places, m_units, SpellingCheck(m_book, words))
                                            : findPhrase(places, m_units);
        if (!words.empty())
            found.terms = {joined(words)};
        return found;
    }

    /// Those in which the book may have the word: a transliterated one may be of several.
    std::vector<quint16> languagesOf(const cLanguageString& word) const
    {
        if (word.GetLanguage() != lm::LanguageId::Transliterated)
            return {word.GetLanguage()};
        std::vector<quint16> languages = m_book.ListLanguages();
        // Keeps the languages from 0x8000 to 0x83FF: 0x8001 masked gives 0x8000 and stays, 0x0409
        // gives 0x0400 and goes.
        std::erase_if(languages, [](quint16 language) { return (language & 0xFC00) != 0x8000; });
        return languages;
    }

    WordPlaces findWord(const cLanguageString& word) const
    {
        // Several languages and keys can fit one word, so their places are merged by section.
        // Sections that aren't allowed get no entry, and the result is empty when the word stands
        // only in those.
        WordPlaces places;
        for (const quint16 language : languagesOf(word))
            for (const int key : GetWordKeys(m_book, {word.text(), language}, false))
                for (const auto& [section, positions] : m_book.GetWordPlaces(language, key))
                    if (!m_allowed || m_allowed->contains(section))
                        addPlaces(places[section], positions);
        return places;
    }

    Found findTitle(const cLanguageString& term) const
    {
        const QString text = joined(wordsOf(term, m_input.allEndings)).text();
        std::vector<int> keys;
        // An empty pattern finds no title, and adds no term below.
        for (int key = 0; !text.isEmpty() && key < m_book.GetSectionCount(); ++key)
            if (const auto section = m_book.GetEntry(key); section && (!m_allowed || m_allowed->contains(key)) &&
                                                           TitleMatches(text, section->name, m_input.caseSensitive))
                keys.push_back(key);
        Found found;
        found.sections = lm::KeySet(std::move(keys));
        if (!text.isEmpty())
            found.terms = {{text}};
        return found;
    }

    const cTextInput& m_input;
    const cDodiBook& m_book;
    const bool m_isBibleText;
    const Units m_units;
    std::optional<lm::KeySet> m_allowed;
};

} // namespace

bool TitleMatches(const QString& term, const QString& title, bool caseSensitive)
{
    QStringList words;
    const cLanguageString text(title);
    qsizetype at = 0;
    for (cLanguageString word = text.GetNextToken(at, false); !word.IsEmpty(); word = text.GetNextToken(at, false))
        if (const cLanguageString clean = word.CleanupToken(true); !clean.IsEmpty())
            words += clean.text();
    // Compares the title from each of its words on: "The Law of Moses", then "Law of Moses", "of
    // Moses" and "Moses". Both sides have been cleaned and joined by single spaces, so punctuation
    // makes no difference.
    for (; !words.isEmpty(); words.removeFirst())
        if (WildStringCompare(words.join(u' '), term, caseSensitive))
            return true;
    return false;
}

Results SearchText(const cTextInput& input, const AskAboutBook& ask)
{
    // The evaluator is made anew for each book because its units and allowed sections belong to
    // that book.
    return searchBooks(
        input.books, input.query,
        [&input](const cDodiBook& book, const Expression& query) { return TextEvaluator(input, book).find(query); },
        ask);
}
