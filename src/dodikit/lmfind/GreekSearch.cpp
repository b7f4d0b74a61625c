/*
 * Searches books for words by their form, dictionary form and grammar. SearchGreek() gives each
 * book and its query to a GreekEvaluator, which splits terms into words and words into parts,
 * keeps the places that all parts of a word share, and has findPhrase() look for the words in
 * succession. Limits on passages apply as places are collected, so the later steps see allowed
 * sections only. The evaluator refers to the input and the book without owning them, so both must
 * outlive it.
 */
#include "lmfind/GreekSearch.h"

#include "lmfind/WordKeys.h"

using namespace lm::find;
using namespace lm::LanguageId;

namespace
{

constexpr quint16 hebrewForms[] = {0x0201, 0x8201};

/// How long the tag of a part of speech is.
int lengthOfTag(QChar kind)
{
    switch (kind.toUpper().unicode()) {
    case u'N':
        return 6;
    case u'V':
        return 8;
    case u'A':
        return 7;
    case u'D':
        return 4;
    case u'P':
    case u'C':
    case u'Q':
        return 2;
    // Zero marks a letter that begins no tag; CompleteTag() then gives up.
    default:
        return 0;
    }
}

bool isGrammar(quint16 language)
{
    return language == Morphology || std::ranges::count(hebrewForms, language) > 0;
}

/// Words are parted by blanks, but not around a colon.
std::vector<cLanguageString> wordsOf(const cLanguageString& term)
{
    const QString& text = term.text();
    std::vector<cLanguageString> words;
    // In "a : b c" the blanks beside the colon leave the word open, and the one before "c" closes
    // it, which gives "a:b" and "c". Blanks themselves are not copied.
    bool isOpen = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!text[i].isSpace()) {
            if (!std::exchange(isOpen, true))
                words.emplace_back();
            words.back() += term.Mid(i, 1);
            continue;
        }
        const bool isBesideColon = (i > 0 && text[i - 1] == u':') || (i + 1 < text.size() && text[i + 1] == u':');
        isOpen = isOpen && isBesideColon;
    }
    return words;
}

// A part ends at a colon or where the language changes, so each has a single language. Empty parts
// are dropped, and grammar is filled up to its full length before it is looked up.
std::vector<cLanguageString> partsOf(const cLanguageString& word)
{
    std::vector<cLanguageString> parts;
    qsizetype start = 0;
    for (const cLanguageString::Run& run : word.runs()) {
        for (const QString& part : word.text().sliced(start, run.end - start).split(u':', Qt::SkipEmptyParts))
            parts.emplace_back(isGrammar(run.language) ? CompleteTag(part) : part, run.language);
        start = run.end;
    }
    return parts;
}

class GreekEvaluator
{
public:
    GreekEvaluator(const cGreekMorphInput& input, const cDodiBook& book)
        : m_input(input)
        , m_book(book)
        , m_units(book, input.unit)
        , m_allowed(sectionsOf(book, input.passages))
    {
        // No value in m_allowed means no limit. A book with sections outside the Bible gets one
        // even if no passages were asked for.
        if (!book.GetNonBibleSections().empty())
            m_allowed = m_allowed ? m_allowed->combined(lm::KeySet::Operator::And, bibleText(book)) : bibleText(book);
    }

    Found find(const Expression& expression) const
    {
        return evaluateQuery<Found>(
            expression, [this](const cLanguageString& term) { return findTerm(term); },
            [this](Found& left, Operator operation, Found right) {
                combine(left, operation, std::move(right), m_units, m_input.inOrder ? Order::AsAsked : Order::Any);
            });
    }

private:
    Found findTerm(const cLanguageString& term) const
    {
        std::vector<WordPlaces> places;
        std::vector<cLanguageString> concordance;
        for (const cLanguageString& word : wordsOf(term)) {
            places.push_back(findWord(word.CleanupToken(true), concordance));
            // findPhrase() takes a word without places for any word, so a word that wasn't found
            // has to end the search of the term here.
            if (places.back().empty())
                return {};
        }
        Found found = findPhrase(places, m_units);
        found.terms = {term};
        found.concordance = std::move(concordance);
        return found;
    }

    /// Where all parts of the word stand in one place.
    WordPlaces findWord(const cLanguageString& word, std::vector<cLanguageString>& concordance) const
    {
        std::optional<WordPlaces> common;
        for (const cLanguageString& part : partsOf(word)) {
            const quint16 language = part.GetLanguage();
            if (language != Greek && language != English && language != Lemma && !isGrammar(language))
                throw RefusedTerm("a language without a concordance");
            WordPlaces places;
            // The keys are alternatives, so their places are united. They must stay in ascending
            // order for inBoth(). A word enters the concordance even if all its places lie outside
            // the allowed sections.
            for (const int key : GetWordKeys(m_book, part, m_input.exact)) {
                concordance.emplace_back(m_book.GetWord(language, key), language);
                for (const auto& [section, positions] : m_book.GetWordPlaces(language, key))
                    if (!m_allowed || m_allowed->contains(section))
                        addPlaces(places[section], positions);
            }
            // The first part sets the places, each further one narrows them: 2 and 7 with 7 and 9
            // leave 7. The optional tells "no part yet" from "nothing in common", which must stay
            // empty.
            common = common ? inBoth(*common, places) : std::move(places);
        }
        return common.value_or(WordPlaces());
    }

    static WordPlaces inBoth(const WordPlaces& a, const WordPlaces& b)
    {
        WordPlaces common;
        for (const auto& [section, places] : a) {
            const auto others = b.find(section);
            if (others == b.end())
                continue;
            std::vector<int> shared;
            std::ranges::set_intersection(places, others->second, std::back_inserter(shared));
            // An entry without places would keep the map from being empty, and findTerm() would no
            // longer notice that the word is missing.
            if (!shared.empty())
                common[section] = std::move(shared);
        }
        return common;
    }

    const cGreekMorphInput& m_input;
    const cDodiBook& m_book;
    const Units m_units;
    std::optional<lm::KeySet> m_allowed;
};

} // namespace

QString CompleteTag(const QString& tag)
{
    const QString separators = QStringLiteral("+/^!&");
    QString complete;
    int missing = 0;
    for (const QChar letter : tag) {
        if (separators.contains(letter)) {
            complete += QString(std::exchange(missing, 0), u'?') + letter;
        } else if (missing == 0) {
            missing = lengthOfTag(letter) - 1;
            // A letter that begins no tag gives -1, and the whole input is returned unchanged,
            // including what was already completed.
            if (missing < 0)
                return tag;
            complete += letter;
        } else {
            // Persons are also written as X, Y and Z.
            complete += letter >= u'X' && letter <= u'Z' ? QChar(u'1' + (letter.unicode() - u'X')) : letter;
            --missing;
        }
    }
    return complete + QString(missing, u'?');
}

Results SearchGreek(const cGreekMorphInput& input, const AskAboutBook& ask)
{
    return searchBooks(
        input.books, input.query,
        [&input](const cDodiBook& book, const Expression& query) { return GreekEvaluator(input, book).find(query); },
        ask);
}
