/*
 * Reduces English words to stems and uses these in two ways: to propose dictionary entries and to
 * tell whether some word is a form of another. Stemmer changes a word in place, step by step;
 * StemWord then restores the letter case and splits off a last "e" or "i". GetDictionaryForms puts
 * endings behind such a stem, while MatchesWordForm looks for it in a word and checks what stands
 * around it against two fixed lists.
 */
#include "search/WordForms.h"

#include <QSet>

#include <span>

namespace
{

/// Cuts the endings of a word in small letters.
class Stemmer
{
public:
    explicit Stemmer(QString word)
        : m_word(std::move(word))
    {
    }

    QString stem()
    {
        // The order counts, as each step works on what the one before has left: "hopings" has to
        // lose its "s" before "ing" can be seen.
        dropPlural();
        dropPast();
        // "pony" becomes "poni", as "ponies" does in dropPlural, so that both have one stem. "sky"
        // has no vowel before the "y" and keeps it.
        if (m_word.endsWith(u'y') && hasVowel(m_word.size() - 1))
            m_word.back() = u'i';
        // Goes on until a round changes nothing, as a step may leave an ending for an earlier one.
        // It comes to an end because no replacement is longer than its ending, and those of equal
        // length, like "ence" for "enci", no longer fit their rule.
        for (bool isChanged = true; isChanged;) {
            isChanged = replace(secondStep, 0);
            isChanged |= replace(thirdStep, 0);
            isChanged |= replace(fourthStep, 1);
        }
        dropLastLetters();
        return m_word;
    }

private:
    struct Rule {
        const char* ending;
        const char* replacement;
    };
    // The first ending that fits decides.
    static constexpr Rule secondStep[] = {
        {"ational", "ate"}, {"tional", "tion"}, {"enci", "ence"},   {"anci", "ance"}, {"izer", "ize"},
        {"bli", "ble"},     {"alli", "al"},     {"entli", "ent"},   {"edli", "e"},    {"eli", "e"},
        {"ousli", "ous"},   {"ization", "ize"}, {"ation", "ate"},   {"ator", "ate"},  {"alism", "al"},
        {"iveness", "ive"}, {"fulness", "ful"}, {"ousness", "ous"}, {"aliti", "al"},  {"iviti", "ive"},
        {"biliti", "ble"},  {"logi", "log"},
    };
    static constexpr Rule thirdStep[] = {
        {"icate", "ic"}, {"ative", ""}, {"alize", "al"}, {"iciti", "ic"}, {"ical", "ic"}, {"ful", ""}, {"ness", ""},
    };
    // Longer endings have to stand before those they contain: "ement", "ment", "ent". When too
    // little is left before the first that fits, the others aren't tried, so "cement" stays whole.
    static constexpr Rule fourthStep[] = {
        {"al", ""},  {"ance", ""},  {"ence", ""}, {"er", ""},  {"ic", ""},    {"able", ""},  {"ible", ""},
        {"ant", ""}, {"ement", ""}, {"ment", ""}, {"ent", ""}, {"sion", "s"}, {"tion", "t"}, {"ou", ""},
        {"ism", ""}, {"ist", ""},   {"ate", ""},  {"iti", ""}, {"ous", ""},   {"ive", ""},   {"ize", ""},
    };

    // A "y" is a consonant at the start or after a vowel, as in "day", and a vowel after a
    // consonant, as in "sky".
    bool isConsonant(qsizetype i) const
    {
        if (m_word[i] == u'y')
            return i == 0 || !isConsonant(i - 1);
        return !QStringView(u"aeiou").contains(m_word[i]);
    }

    bool hasVowel(qsizetype end) const
    {
        for (qsizetype i = 0; i < end; ++i) {
            if (!isConsonant(i))
                return true;
        }
        return false;
    }

    /// How often vowels are followed by consonants before `end`.
    int measure(qsizetype end) const
    {
        // 2 for "relat": from "e" to "l" and from "a" to "t". Consonants at the start and vowels
        // at the end add nothing.
        int count = 0;
        for (qsizetype i = 1; i < end; ++i)
            count += !isConsonant(i - 1) && isConsonant(i);
        return count;
    }

    /// Consonant, vowel, consonant, as in "hop"; such a word had an "e" before "-ing".
    bool isShort(qsizetype end) const
    {
        return end > 2 && isConsonant(end - 3) && !isConsonant(end - 2) && isConsonant(end - 1) &&
               !QStringView(u"wxy").contains(m_word[end - 1]);
    }

    bool endsDouble() const
    {
        const qsizetype size = m_word.size();
        return size > 1 && m_word[size - 1] == m_word[size - 2] && isConsonant(size - 1);
    }

    void dropPlural()
    {
        if (m_word.endsWith(u"sses") || m_word.endsWith(u"ies"))
            m_word.chop(2);
        else if (m_word.endsWith(u's') && !m_word.endsWith(u"ss"))
            m_word.chop(1);
    }

    void dropPast()
    {
        if (m_word.endsWith(u"eed")) {
            // "agreed" becomes "agree"; "feed" has only "f" before the ending and stays. Without
            // the return "ed" would be cut off next.
            m_word.chop(measure(m_word.size() - 3) > 0 ? 1 : 0);
            return;
        }
        const int ending = m_word.endsWith(u"ed") ? 2 : m_word.endsWith(u"ing") ? 3 : 0;
        if (ending == 0 || !hasVowel(m_word.size() - ending))
            return;
        // What is left gets mended: "hoping" becomes "hop" and then "hope", "hopping" becomes
        // "hopp" and then "hop", but "falling" keeps both letters of "fall".
        m_word.chop(ending);
        if (m_word.endsWith(u"at") || m_word.endsWith(u"bl") || m_word.endsWith(u"iz"))
            m_word += u'e';
        else if (endsDouble())
            m_word.chop(QStringView(u"lsz").contains(m_word.back()) ? 0 : 1);
        else if (measure(m_word.size()) == 1 && isShort(m_word.size()))
            m_word += u'e';
    }

    /// Whether an ending was replaced. What is left before it has to be longer than the measure.
    bool replace(std::span<const Rule> rules, int shortest)
    {
        const auto rule = std::ranges::find_if(
            rules, [this](const Rule& rule) { return m_word.endsWith(QLatin1String(rule.ending)); });
        if (rule == rules.end())
            return false;
        const QLatin1String replacement(rule->replacement);
        const qsizetype rest = m_word.size() - QLatin1String(rule->ending).size();
        // In the fourth step the letters that are kept count too: "deletion" has a measure of 1 in
        // "dele" but 2 in "delet", and so becomes "delet". They can be measured before the change
        // because each replacement there is the beginning of its ending.
        if (measure(rest + (shortest > 0 ? replacement.size() : 0)) <= shortest)
            return false;
        m_word.truncate(rest);
        m_word += replacement;
        return true;
    }

    void dropLastLetters()
    {
        // "love" keeps its "e", as "lov" is short and has a measure of 1; "relate" has 2 before
        // the "e" and loses it.
        const qsizetype rest = m_word.size() - 1;
        if (m_word.endsWith(u'e') && (measure(rest) > 1 || (measure(rest) == 1 && !isShort(rest))))
            m_word.chop(1);
        if (m_word.endsWith(u"ll") && measure(m_word.size()) > 1)
            m_word.chop(1);
        if (m_word.endsWith(u'\''))
            m_word.chop(1);
    }

    QString m_word;
};

QSet<QString> listed(const char* words)
{
    // The lines of a list are joined as they stand, so each but the last has to end with a space.
    // Two spaces in a row would put an empty string into the set.
    const QStringList list = QString::fromLatin1(words).split(u' ');
    return {list.begin(), list.end()};
}

const QSet<QString>& prefixes()
{
    static const QSet<QString> list = listed(
        "a an ab acr acro aden adeno aer aero agr agro ana andr anem anglo ante anthrop anthropo ant anti aut bar "
        "baro bathy be bene bi bio bibli biblio blast blasto brady brom bromo bronch broncho cac caco cardi cardio "
        "cent centi cephal cephalo chrom chromat chromato chron chrono circum cion ciono co colpo com con col cor "
        "contr contra contro cosm cosmo counter crin crino cry cryo crypt crypto cyt dactyl dactylo de dec deca dek "
        "deka deci dem demo derm dermo derma dermat di dia didact didacto dynam dynamo dis dok dox doxo dys ec eco "
        "ect ecto edaph edapho electr electro embry embryo encephal encephalo end endo ent ento enne ennea enter "
        "entero eo ep epi eph erg ergo erythr erythro erot eroto stom stomo stomat stomato ethn ethno eu euro ex exo "
        "extra flor flori fore gyn hemi hemo hex hexa hyper hyp hypo in il im ir inter intra kilo luso mac mc macro "
        "mal maxi mega megal meso meta micro mid milli mini mis mon mono multi myco non novem o' oct octo octa omni "
        "oo- out over pent penta phyto post pre pro psycho quadr quart quinqu quinque quint quinti re rect recti "
        "retro scler sclero semi sept septa sex sexi sino spasm spasmo sper spher sphero sphygm sphygmo splen spleno "
        "splanchn splanchno schiz schizo schist schisto staphyl staphylo styl stylo sub super syn tach tachy tacho "
        "tel tele telo trans tri twi ultra un uni ur zoo-");
    return list;
}

const QSet<QString>& endings()
{
    static const QSet<QString> list = listed(
        "ad agogy arch archy athlon cele coele coel centesis chondrion cide cracy cy cycle ectasia ectasis ectomy "
        "emesis emia enchyma esque ess esthesis esthesia fugal ful gate gon gry hedron holic ic icle id ism ist itis "
        "itude ity ium kinesis less let ly mancy mania meter metre nik ography ogram oid ology omics onomy onym osis "
        "phagy phagia philia phobia phone phyte polis potent potence science scope ship stan tropism us vore ward "
        "wise e i y s es ed en er est eth able ible ment ive ance ence ion tion ition ation sion ous ious al ies ing "
        "ying");
    return list;
}

} // namespace

WordStem StemWord(const QString& word)
{
    if (word.size() <= 2)
        return {word, {}};
    QString text = Stemmer(word.toLower()).stem();
    QChar dropped;
    if (text.endsWith(u'e') || text.endsWith(u'i')) {
        dropped = text.back();
        text.chop(1);
    }
    // Takes the case from the word as far as both agree. "Possibility" has the stem "possibl",
    // which differs from the seventh letter on, and gives "Possibl".
    for (qsizetype i = 0; i < std::min(text.size(), word.size()) && word[i].toLower() == text[i]; ++i)
        text[i] = word[i];
    return {text, dropped};
}

QStringList GetDictionaryForms(const QString& word)
{
    QStringList forms = {word};
    const QString owner = QString(word).replace(u'\u2019', u'\'').section(QStringLiteral("'s"), 0, 0);
    const WordStem stem = StemWord(owner);
    // The stem of "He's" is "He", which is too short to put endings on, so the word itself is the
    // only answer.
    if (stem.text.size() < 3)
        return forms;
    forms += owner;
    if (!stem.dropped.isNull())
        forms += stem.text + stem.dropped;
    forms += stem.text;
    // For "loved" the list begins with "loved", "love", "lov", "lovy", "loving". Of equal forms
    // the first stays, which keeps the likelier ones in front.
    for (const char* const ending : {"e", "y", "ing", "s", "er", "ion", "ness"})
        forms += stem.text + QLatin1String(ending);
    forms.removeDuplicates();
    return forms;
}

bool MatchesWordForm(const WordStem& stem, const QString& word, Qt::CaseSensitivity letterCase)
{
    // An empty stem would be found at 0 and leave the whole word as the ending, so that "ed" would
    // match; hence the second test.
    const qsizetype at = word.indexOf(stem.text, 0, letterCase);
    if (at < 0 || stem.text.isEmpty())
        return false;
    const QString prefix = word.first(at).toLower();
    if (!prefix.isEmpty() && !prefixes().contains(prefix))
        return false;
    const QString ending = word.sliced(at + stem.text.size()).toLower();
    if (ending.isEmpty())
        return stem.dropped.isNull();
    // The dropped letter may have stayed, as in "loveless".
    const QString shorter = ending.sliced(1);
    // A single letter behind the skipped one isn't enough: for "care", with the stem "car" and a
    // dropped "e", "carts" leaves "ts" and then "s", and is no match although "s" is in the list.
    return endings().contains(ending) || (!stem.dropped.isNull() && shorter.size() > 1 && endings().contains(shorter));
}
