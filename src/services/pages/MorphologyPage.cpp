#include "pages/MorphologyPage.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"
#include "words/GreekFont.h"

namespace
{

constexpr int morphologyTemplate = 423;

struct Term {
    char letter;
    const char* name;
};

/// What the letters of a code mean; the first one names the kind of word.
struct WordKind {
    Term kind;
    std::size_t shortestCode;
    std::vector<std::vector<Term>> positions;
};

const std::vector<Term> cases = {
    {'n', "Nominative"}, {'g', "Genitive"}, {'d', "Dative"}, {'a', "Accusative"}, {'v', "Vocative"}};
const std::vector<Term> genders = {{'m', "Masculine"}, {'f', "Feminine"}, {'n', "Neuter"}};
const std::vector<Term> persons = {{'1', "First Person"}, {'2', "Second Person"}, {'3', "Third Person"}};
const std::vector<Term> numbers = {{'s', "Singular"}, {'p', "Plural"}};

const std::vector<WordKind> wordKinds = {
    {{'n', "Noun"}, 6, {{{'p', "Pronoun"}}, cases, genders, persons, numbers}},
    {{'v', "Verb"},
     8,
     {{{'i', "Indicative"},
       {'s', "Subjunctive"},
       {'o', "Optative"},
       {'m', "Imperative"},
       {'n', "Infinitive"},
       {'p', "Participle"},
       {'r', "Participle (imperative sense)"}},
      {{'p', "Present"}, {'i', "Imperfect"}, {'f', "Future"}, {'a', "Aorist"}, {'r', "Perfect"}, {'l', "Pluperfect"}},
      {{'a', "Active"},
       {'m', "Middle"},
       {'p', "Passive"},
       {'e', "Middle or Passive"},
       {'d', "Middle Deponent"},
       {'o', "Passive Deponent"},
       {'n', "Middle or Passive Deponent"}},
      cases,
      genders,
      persons,
      numbers}},
    {{'a', "Adjective"},
     7,
     {{{'p', "Pronominal"}, {'b', "Adverb"}},
      {{'c', "Cardinal"},
       {'o', "Ordinal"},
       {'r', "Relative"},
       {'i', "Indefinite"},
       {'t', "Interrogative"},
       {'d', "Demonstrative"},
       {'m', "Comparative"},
       {'s', "Superlative"}},
      cases,
      genders,
      {{'1', "First Person"}, {'2', "Second Person"}},
      numbers}},
    {{'d', "Determiner"}, 4, {cases, genders, numbers}},
    {{'p', "Preposition"}, 2, {{{'g', "Genitive"}, {'d', "Dative"}, {'a', "Accusative"}}}},
    {{'c', "Conjunction"}, 2, {{{'c', "Coordinating"}, {'h', "Superordinating"}, {'s', "Subordinating"}}}},
    {{'q', "Particle"}, 2, {{{'n', "Negative"}, {'s', "Sentence"}, {'t', "Interrogative"}, {'v', "Verbal"}}}},
};

/// The lexicon goes by words in the old Greek font, such as "<Greek:lo/gos".
CLMBookReference lexiconEntry(const QString& word)
{
    return CLMBookReference("<Greek:" + QString::fromLatin1(ConvertUnicodeToGreekFont(word.trimmed())));
}

std::string findDictionaryEntry(const CLMMorphoLocation& word, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    const LMLibrary::BookPtr record = FindGreekMorphologyText(library);
    const CLMBookPtr lexicon = record ? books.GetBook(lm::BookId(record->BOOKID)) : nullptr;
    if (!lexicon)
        return {};
    for (const QString& form : {word.GetThirdText(), word.GetInflected()}) {
        if (form.trimmed().isEmpty())
            continue;
        if (const auto section = lexicon->GetStructure()->FindKey(lexiconEntry(form), true)) {
            const CLMBookLocation place(lm::BookId(record->BOOKID), *section);
            const CLMMemBufPtr entry = lexicon->GetContent(place, {});
            return entry ? entry->ToString() : std::string();
        }
    }
    return {};
}

/// Where the grammar explains the term; empty when it doesn't.
std::string findGrammarEntry(const std::string& term, lm::BookId grammarId, const CLMBook& grammar)
{
    const auto section = grammar.GetStructure()->FindKey(CLMBookReference(term), true);
    return section ? MakeBookUrl(grammarId, *section, {}) : std::string();
}

} // namespace

std::vector<std::string> DecodeMorphTag(const std::string& code)
{
    const auto letters = QByteArray::fromStdString(code).toLower();
    const auto named = [](char letter) { return [letter](const Term& term) { return term.letter == letter; }; };
    std::vector<std::string> terms;
    for (const WordKind& kind : wordKinds) {
        if (!letters.startsWith(kind.kind.letter) || code.size() < kind.shortestCode)
            continue;
        terms.push_back(kind.kind.name);
        for (std::size_t i = 0; i < kind.positions.size(); ++i) {
            const std::vector<Term>& choices = kind.positions[i];
            const auto term = std::find_if(choices.begin(), choices.end(), named(letters[i + 1]));
            if (term != choices.end())
                terms.push_back(term->name);
        }
    }
    return terms;
}

CLMMemBufPtr BuildMorphologyPage(const CLMMorphoLocation& word, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    lm::TemplateValues values;
    values.set("INFLECTION", lm::toHtml(word.GetInflected().toStdString()));
    values.set("MORPHO", lm::toHtml(word.GetCode().toStdString()));
    values.set("LEMMA", lm::toHtml(word.GetThirdText().toStdString()));
    values.set("DICTIONARY", findDictionaryEntry(word, library, books));

    const LMLibrary::BookPtr record = FindLemmaDictionary(library);
    const lm::BookId grammarId(record ? record->BOOKID : 0);
    const CLMBookPtr grammar = record ? books.GetBook(grammarId) : nullptr;
    for (const std::string& term : DecodeMorphTag(word.GetCode().toStdString())) {
        lm::TemplateValues part;
        part.set("NAME", term);
        if (grammar)
            part.set("URL", findGrammarEntry(term, grammarId, *grammar));
        values.addRow("PARTS", std::move(part));
    }
    return lm::fillPage(morphologyTemplate, values);
}
