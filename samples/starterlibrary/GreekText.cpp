#include "starterlibrary/GreekText.h"

#include "base/SafeFile.h"

#include <QDir>
#include <QHash>
#include <QRegularExpression>

namespace lm
{

namespace
{

constexpr int bookBeforeMatthew = 39;

/// The program's tags by the source's parts of speech. Small letters stand for what the parsing tells: person, tense,
/// voice, mood, case, number, gender, degree; `k` for the kind of a word that its lemma tells.
const QHash<QByteArray, QByteArray>& tagPatterns()
{
    static const QHash<QByteArray, QByteArray> patterns = {
        {"N-", "N-cg-n"},  {"RP", "NPcgkn"},  {"A-", "A-dcg-n"}, {"RD", "APDcg-n"},  {"RI", "APkcg-n"},
        {"RR", "APRcg-n"}, {"D-", "ABd----"}, {"RA", "Dcgn"},    {"V-", "Vmtvcgpn"}, {"P-", "P-"},
        {"C-", "Ck"},      {"X-", "Qk"},      {"I-", "QS"}};
    return patterns;
}

struct LemmaKinds {
    char kind;
    const char* lemmas;
};

/// Persons of pronouns, and kinds of words that don't change. The first row is for all other lemmas.
const QHash<QByteArray, std::vector<LemmaKinds>>& lemmaKinds()
{
    static const QHash<QByteArray, std::vector<LemmaKinds>> kinds = {
        {"RP", {{'3', ""}, {'1', "ἐγώ κἀγώ ἐμαυτοῦ"}, {'2', "σύ σεαυτοῦ"}}},
        {"RI", {{'T', ""}, {'I', "τις"}}},
        {"C-",
         {{'C', ""},
          {'S',
           "ὅτι ἵνα ὡς εἰ ἐάν καθώς ὅταν ὅτε ὥστε ὅπως ὅπου ἕως ὥσπερ μή ἐπεί διότι μήποτε καθάπερ ὅθεν ἐπειδή ὡσεί "
           "πῶς πρίν κἄν καθότι εἴπερ ἄχρι οὗ καίπερ καθό ὁσάκις ἐπάν ἡνίκα ἐάνπερ καίτοι ὡσπερεί ὁπότε ἤπερ "
           "ἐπειδήπερ μέχρι καθώσπερ καθά καίτοιγε"},
          {'H', "γάρ οὖν διό ἄρα τοίνυν τοιγαροῦν διόπερ πλήν μέντοι"}}},
        {"X-", {{'S', ""}, {'N', "οὐ μή οὐχί οὔ μήποτε"}, {'T', "μήτι ἆρα εἰ"}, {'V', "ἄν ἐάν ὄφελον"}}}};
    return kinds;
}

char kindOf(const QByteArray& partOfSpeech, const QString& lemma)
{
    const std::vector<LemmaKinds> kinds = lemmaKinds().value(partOfSpeech);
    for (const auto& [kind, lemmas] : kinds) {
        if (QString::fromUtf8(lemmas).split(u' ').contains(lemma))
            return kind;
    }
    return kinds.empty() ? '-' : kinds.front().kind;
}

/// What the source calls otherwise: the tenses perfect and pluperfect, the mood imperative, the degree comparative.
char renamed(char letter, char place)
{
    static const std::map<std::pair<char, char>, char> names = {
        {{'t', 'X'}, 'R'}, {{'t', 'Y'}, 'L'}, {{'m', 'D'}, 'M'}, {{'d', 'C'}, 'M'}};
    const auto found = names.find({place, letter});
    return found == names.end() ? letter : found->second;
}

/// The text's critical signs say nothing to those who don't have its notes.
QString withoutSigns(const QString& text)
{
    static const QRegularExpression signs("[⸀-⸅⟦⟧\\[\\]\\d]");
    return QString(text).remove(signs);
}

GreekWord readWord(const QByteArray& line)
{
    const QList<QByteArray> columns = line.split(' ');
    if (columns.size() < 7 || columns[0].size() != 6 || columns[2].size() != 8)
        return {};
    const int place = columns[0].toInt();
    GreekWord word;
    word.book = bookBeforeMatthew + place / 10000;
    word.chapter = place / 100 % 100;
    word.verse = place % 100;
    const QString text = withoutSigns(QString::fromUtf8(columns[3]));
    word.form = withoutSigns(QString::fromUtf8(columns[4]));
    const qsizetype at = text.indexOf(word.form);
    if (at >= 0) {
        word.before = text.first(at);
        word.after = text.sliced(at + word.form.size());
    }
    static const QRegularExpression inBrackets("\\([^)]*\\)");
    const QString lemma = QString::fromUtf8(columns[6]);
    word.lemma = QString(lemma).remove(inBrackets);
    word.longLemma = QString(lemma).remove(u'(').remove(u')');
    word.tag = morphologyTag(columns[1], columns[2], word.lemma);
    return word;
}

/// Those that a preposition can govern. All others take the genitive.
QByteArray governedCases(const QString& preposition)
{
    static const QHash<QString, QByteArray> cases = {{"ἐν", "D"},     {"σύν", "D"},    {"ἅμα", "D"},   {"εἰς", "A"},
                                                     {"ἀνά", "A"},    {"διά", "GA"},   {"κατά", "GA"}, {"μετά", "GA"},
                                                     {"περί", "GA"},  {"ὑπέρ", "GA"},  {"ὑπό", "GA"},  {"ἐπί", "GDA"},
                                                     {"παρά", "GDA"}, {"πρός", "GDA"}, {"ὡς", "GDA"}};
    return cases.value(preposition, "G");
}

/// That of the next word in the sentence that has a possible one; but none before an adverb that stands alone.
void addCases(std::vector<GreekWord>& words)
{
    const auto caseOf = [](const QByteArray& tag) {
        constexpr std::pair<char, int> places[] = {{'N', 2}, {'A', 3}, {'D', 1}, {'V', 4}};
        for (const auto& [kind, place] : places) {
            if (tag.startsWith(kind))
                return tag[place];
        }
        return '-';
    };
    static const QRegularExpression end("[.;·]");
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (word->tag != "P-")
            continue;
        const QByteArray possible = governedCases(word->lemma);
        bool isBeforeAdverb = false;
        for (auto next = word + 1; next != words.end() && !next[-1].after.contains(end); ++next) {
            if (const char its = caseOf(next->tag); possible.contains(its)) {
                word->tag[1] = its;
                break;
            }
            if (isBeforeAdverb)
                break;
            isBeforeAdverb = next == word + 1 && next->tag.startsWith("AB");
        }
        if (word->tag[1] == '-' && possible.size() == 1 && !isBeforeAdverb)
            word->tag[1] = possible[0];
    }
}

} // namespace

QByteArray morphologyTag(const QByteArray& partOfSpeech, const QByteArray& parsing, const QString& lemma)
{
    static const QByteArray places = "ptvmcngd";
    // The source calls "not" an adverb, but for questions.
    if (partOfSpeech == "D-" && kindOf("X-", lemma) == 'N')
        return "QN";
    QByteArray tag = tagPatterns().value(partOfSpeech);
    for (char& letter : tag) {
        if (letter == 'k')
            letter = kindOf(partOfSpeech, lemma);
        else if (const qsizetype place = places.indexOf(letter); place >= 0)
            letter = renamed(parsing[place], letter);
    }
    return tag;
}

std::vector<GreekWord> readGreekText(const QString& folder)
{
    std::vector<GreekWord> words;
    const QStringList files = QDir(folder).entryList({"*.txt"}, QDir::Files, QDir::Name);
    if (files.isEmpty())
        throw FileError(folder, "there is no Greek text in this folder");
    for (const QString& file : files) {
        for (const QByteArray& line : readFile(folder + '/' + file).split('\n')) {
            if (!line.trimmed().isEmpty())
                words.push_back(readWord(line.trimmed()));
            if (!words.empty() && words.back().form.isEmpty())
                throw FileError(folder + '/' + file, "the file is damaged");
        }
    }
    addCases(words);
    return words;
}

} // namespace lm
