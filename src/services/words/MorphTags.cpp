/*
 * Explains, checks and widens form tags with one table of word kinds. A kind is found by the first
 * letter of a tag, and its features then give the meaning of the letters behind it, one place
 * each. Decoding wants the full width of the kind, the check accepts a beginning or a pattern, and
 * padding brings a short tag to full width. The order of the features in the table is therefore
 * the order of letters in every tag.
 */
#include "words/MorphTags.h"

#include <algorithm>

namespace lm
{

namespace
{

// The order matters, not only the letters: prepositionCases below is cut out of this array by
// position.
constexpr MorphChoice cases[] = {
    {'N', "Nominative"}, {'G', "Genitive"}, {'D', "Dative"}, {'A', "Accusative"}, {'V', "Vocative"}};
constexpr MorphChoice genders[] = {{'M', "Masculine"}, {'F', "Feminine"}, {'N', "Neuter"}};
// Also cut by position: adjectivePersons takes the first two.
constexpr MorphChoice persons[] = {
    {'1', "First Person", "First"}, {'2', "Second Person", "Second"}, {'3', "Third Person", "Third"}};
constexpr MorphChoice numbers[] = {{'S', "Singular"}, {'P', "Plural"}};
constexpr MorphChoice nounClasses[] = {{'P', "Pronoun"}};
constexpr MorphChoice moods[] = {{'I', "Indicative"},
                                 {'S', "Subjunctive"},
                                 {'O', "Optative"},
                                 {'M', "Imperative"},
                                 {'N', "Infinitive"},
                                 {'P', "Participle"},
                                 {'R', "Participle (imperative sense)", "Participle (Imperative)"}};
constexpr MorphChoice tenses[] = {{'P', "Present"}, {'I', "Imperfect"}, {'F', "Future"},
                                  {'A', "Aorist"},  {'R', "Perfect"},   {'L', "Pluperfect"}};
constexpr MorphChoice voices[] = {{'A', "Active"},
                                  {'M', "Middle"},
                                  {'P', "Passive"},
                                  {'E', "Middle or Passive"},
                                  {'D', "Middle Deponent"},
                                  {'O', "Passive Deponent"},
                                  {'N', "Middle or Passive Deponent"}};
constexpr MorphChoice adjectiveClasses[] = {{'P', "Pronominal"}, {'B', "Adverb"}};
constexpr MorphChoice adjectiveTypes[] = {{'C', "Cardinal"},    {'O', "Ordinal"},       {'R', "Relative"},
                                          {'I', "Indefinite"},  {'T', "Interrogative"}, {'D', "Demonstrative"},
                                          {'M', "Comparative"}, {'S', "Superlative"}};
// First and second person only, so "3" is no person of an adjective.
constexpr std::span<const MorphChoice> adjectivePersons(persons, 2);
// Skips the nominative and takes three: genitive, dative and accusative. A case inserted before or
// among them would shift this range.
constexpr std::span<const MorphChoice> prepositionCases(cases + 1, 3);
constexpr MorphChoice conjunctionTypes[] = {{'C', "Coordinating"}, {'H', "Superordinating"}, {'S', "Subordinating"}};
constexpr MorphChoice particleTypes[] = {{'N', "Negative"}, {'S', "Sentence"}, {'T', "Interrogative"}, {'V', "Verbal"}};

// Gives MorphFeature::canBeMissing a readable name in the table; a feature without it keeps the
// default false.
constexpr bool orNone = true;

} // namespace

const std::vector<MorphWordKind>& GetMorphWordKinds()
{
    // Feature i explains the letter at i + 1 of a tag, as the kind itself stands at 0. The seven
    // features of a verb make its tags 8 letters wide. The same letter may mean different things
    // by place: in "NPN" the first "N" is a noun, "P" a pronoun and the second "N" the nominative.
    // The spans point to the arrays above, which last as long as the program.
    static const std::vector<MorphWordKind> kinds = {
        {{'N', "Noun", "&Noun"},
         {{"Sub-Class", nounClasses, orNone},
          {"Case", cases},
          {"Gender", genders, orNone},
          {"Person", persons, orNone},
          {"Number", numbers}}},
        {{'V', "Verb", "&Verb"},
         {{"Mood/Mode", moods},
          {"Tense", tenses},
          {"Voice", voices},
          {"Case", cases, orNone},
          {"Gender", genders, orNone},
          {"Person", persons, orNone},
          {"Number", numbers, orNone}}},
        {{'A', "Adjective", "&Adjective"},
         {{"Sub-Class", adjectiveClasses, orNone},
          {"Type", adjectiveTypes, orNone},
          {"Case", cases, orNone},
          {"Gender", genders, orNone},
          {"Person", adjectivePersons, orNone},
          {"Number", numbers, orNone}}},
        {{'D', "Determiner", "&Determiner"}, {{"Case", cases}, {"Gender", genders}, {"Number", numbers}}},
        {{'P', "Preposition", "&Preposition"}, {{"Case", prepositionCases}}},
        {{'C', "Conjunction", "&Conjunction"}, {{"Type", conjunctionTypes}}},
        {{'Q', "Particle", "Pa&rticle"}, {{"Type", particleTypes}}},
    };
    return kinds;
}

} // namespace lm

namespace
{

// Expects capitals, so callers raise the tag first. The result points into the static table and
// stays valid; it is null for an empty tag or an unknown letter.
const lm::MorphWordKind* findKind(const QString& tag)
{
    const std::vector<lm::MorphWordKind>& kinds = lm::GetMorphWordKinds();
    const auto kind = std::ranges::find_if(
        kinds, [&](const lm::MorphWordKind& kind) { return tag.startsWith(QLatin1Char(kind.kind.letter)); });
    return kind == kinds.end() ? nullptr : &*kind;
}

bool startsWithSign(const QString& tag)
{
    return !tag.isEmpty() && QStringView(u"*?+^!/").contains(tag[0]);
}

} // namespace

std::vector<std::string> DecodeMorphTag(const std::string& tag)
{
    const QString letters = QString::fromStdString(tag).toUpper();
    const lm::MorphWordKind* const kind = findKind(letters);
    // The width check keeps letters[i + 1] below within the text. A longer tag passes, and what
    // exceeds the width is ignored.
    if (!kind || letters.size() < qsizetype(kind->GetWidth()))
        return {};
    std::vector<std::string> terms = {kind->kind.name};
    // A letter that none of the choices has, such as "-" or "?", adds no term, so there may be
    // fewer terms than letters.
    for (std::size_t i = 0; i < kind->features.size(); ++i)
        for (const lm::MorphChoice& choice : kind->features[i].choices)
            if (letters[i + 1] == QLatin1Char(choice.letter))
                terms.emplace_back(choice.name);
    return terms;
}

bool IsMorphTag(const QString& text)
{
    // A leading sign is enough; what follows isn't looked at.
    if (startsWithSign(text))
        return true;
    const QString letters = text.toUpper();
    const lm::MorphWordKind* const kind = findKind(letters);
    if (!kind)
        return false;
    // Moves on with each letter, so the tag may stop early: "NPN" passes with three features still
    // to come.
    auto feature = kind->features.begin();
    for (const QChar letter : letters.sliced(1)) {
        if (QStringView(u"*+^!/&").contains(letter))
            return true; // anything may follow, even another tag
        const auto means = [letter](const lm::MorphChoice& choice) { return letter == QLatin1Char(choice.letter); };
        // A letter behind the last feature is refused, as is one that its feature doesn't know:
        // "NX" fails, as the sub-class of a noun has only "P". "?" and "-" pass at each feature,
        // whether or not it can be missing.
        if (feature == kind->features.end() ||
            (letter != u'?' && letter != u'-' && std::ranges::none_of(feature->choices, means)))
            return false;
        ++feature;
    }
    return true;
}

QString PadMorphTag(const QString& tag)
{
    if (tag.isEmpty() || startsWithSign(tag))
        return tag;
    const lm::MorphWordKind* const kind = findKind(tag.toUpper());
    return kind ? tag.leftJustified(qsizetype(kind->GetWidth()), u'?') : QString();
}
