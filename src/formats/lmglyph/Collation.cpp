/*
 * Compares, finds and checks texts that may mix languages. Compare walks through the runs of one
 * language and hands each pair to compareWords, which either compares characters directly or goes
 * on to LngStringCompare. That one takes the text apart and picks the table of levels for the
 * language, and compareBy works through the table. FindLetters is built on Compare. Results are
 * negative, zero or positive, and the strictness tells whether marks and letter case count.
 */
#include "lmglyph/Collation.h"

#include "lmglyph/Characters.h"
#include "lmglyph/WordOrder.h"

#include <algorithm>
#include <set>

using lm::HebrewPoint;
namespace LanguageId = lm::LanguageId;

namespace
{

/// A letter with its marks.
using Letter = QStringView;

/// Texts are compared by one weight of their letters after the other, until one tells them apart.
struct Level {
    // ForMarks and ForCase levels are skipped unless the strictness asks for them.
    enum { Always, ForMarks, ForCase } when;
    quint32 (*weight)(Letter);
    // Compares the weights from the last letter to the first.
    bool fromTheEnd = false;
};

// A later level is looked at only when the earlier ones are equal over the whole text, so a
// difference in the last base letter outweighs one in the first accent. Both texts must be
// decomposed already, since the weights expect the base first and its marks behind it.
int compareBy(std::span<const Level> levels, const QString& a, const QString& b, lm::Strictness strictness)
{
    const auto lettersOfA = lm::lettersOf(a);
    const auto lettersOfB = lm::lettersOf(b);
    for (const Level& level : levels) {
        if ((level.when == Level::ForMarks && !strictness.marks) ||
            (level.when == Level::ForCase && !strictness.letterCase))
            continue;
        const auto weights = [&level](const std::vector<Letter>& text) {
            std::vector<quint32> all(text.size());
            std::ranges::transform(text, all.begin(), level.weight);
            if (level.fromTheEnd)
                std::ranges::reverse(all);
            return all;
        };
        // Vectors compare item by item, and a text that ends first comes first. A weight of 0
        // still takes a place: in Latin "a-b" gives A, 0, B and stands before "ab" with A, B.
        if (const auto order = weights(lettersOfA) <=> weights(lettersOfB); order != 0)
            return order < 0 ? -1 : 1;
    }
    return 0;
}

quint32 otherScript(QChar c)
{
    // Above any single UTF-16 unit, so foreign characters stand behind the language's own letters,
    // in the order of their codes.
    return c.unicode() + 0x10000u;
}

quint32 caseWeight(QChar c)
{
    // Capitals come before small letters, and characters without case before both.
    return c.isUpper() ? 1 : c.isLower() ? 2 : 0;
}

// Greek

constexpr QStringView greekMarks[] = {u"\u0308",
                                      u"\u0313",
                                      u"\u0308\u0313",
                                      u"\u0313\u0301",
                                      u"\u0308\u0313\u0301",
                                      u"\u0313\u0300",
                                      u"\u0308\u0313\u0300",
                                      u"\u0313\u0342",
                                      u"\u0308\u0313\u0342",
                                      u"\u0345\u0313\u0301",
                                      u"\u0345\u0313\u0300",
                                      u"\u0345\u0313\u0342",
                                      u"\u0345\u0313",
                                      u"\u0314",
                                      u"\u0308\u0314",
                                      u"\u0345\u0314",
                                      u"\u0314\u0301",
                                      u"\u0308\u0314\u0301",
                                      u"\u0345\u0314\u0301",
                                      u"\u0314\u0300",
                                      u"\u0308\u0314\u0300",
                                      u"\u0345\u0314\u0300",
                                      u"\u0345",
                                      u"\u0314\u0342",
                                      u"\u0308\u0314\u0342",
                                      u"\u0345\u0314\u0342",
                                      u"\u0301",
                                      u"\u0308\u0301",
                                      u"\u0345\u0301",
                                      u"\u0300",
                                      u"\u0308\u0300",
                                      u"\u0345\u0300",
                                      u"\u0342",
                                      u"\u0308\u0342",
                                      u"\u0345\u0342"};

// Small and capital letters weigh the same here, and so do ς and σ, whose capital is Σ. Greek
// characters that aren't letters, and the apostrophe U+02BC, weigh 0.
quint32 greekBase(Letter letter)
{
    const QChar c = letter[0];
    if (c < u'\u0370' || c > u'\u03D6')
        return c == u'\u02BC' ? 0 : otherScript(c);
    return c.isLetter() ? c.toUpper().unicode() : 0;
}

quint32 greekMarkWeight(Letter letter)
{
    if (greekBase(letter) == 0 || letter.size() == 1)
        return greekBase(letter) == 0 ? 0 : 1;
    // The place in greekMarks is the order: U+0313 is at index 1 and weighs 3, U+0301 at index 26
    // weighs 28. Marks that aren't listed get 37, behind the 35 entries. The search compares whole
    // sequences, so the marks must stand as Decompose leaves them, iota first.
    return quint32(2 + (std::ranges::find(greekMarks, letter.sliced(1)) - std::begin(greekMarks)));
}

constexpr Level greek[] = {{Level::Always, greekBase},
                           {Level::ForMarks, greekMarkWeight},
                           {Level::ForCase, [](Letter letter) { return caseWeight(letter[0]); }}};

// Hebrew

bool isHebrewLetter(QChar c)
{
    return c >= u'\u05D0' && c <= u'\u05EA';
}

quint32 hebrewBase(Letter letter)
{
    const QChar c = letter[0];
    // Alef weighs 0x5D0 - 0x5CE = 2, which leaves 1 for the blank and 0 for the signs that
    // hebrewSign tells apart. So a word followed by a blank stands before longer words that begin
    // with it.
    if (isHebrewLetter(c))
        return c.unicode() - 0x05CEu;
    return c == u' ' ? 1 : QStringView(u"\u05BE\u05C0\u05C3\u05F3\u05F4").contains(c) ? 0 : otherScript(c);
}

quint32 hebrewSign(Letter letter)
{
    // Letters weigh 0 here, as hebrewBase has compared them already.
    return hebrewBase(letter) == 0 ? letter[0].unicode() : 0;
}

/// Of a letter's points of one kind, the last one, in the order given; 1 without any.
quint32 pointWeight(Letter letter, QStringView points)
{
    const auto point = std::find_if(letter.rbegin(), letter.rend(), [points](QChar c) { return points.contains(c); });
    // The points start at 2, so that a letter without any, at 1, comes before them. What isn't a
    // Hebrew letter has no say.
    return !isHebrewLetter(letter[0]) ? 0 : point == letter.rend() ? 1 : quint32(2 + points.indexOf(*point));
}

quint32 sinOrShin(Letter letter)
{
    // Subtracting 1 gives 0 for the bare letter, 1 with the dot U+05C2 and 2 with U+05C1. The bare
    // one thus weighs as much as other letters do.
    return letter[0] == u'\u05E9' ? pointWeight(letter, u"\u05C2\u05C1") - 1 : 0;
}

quint32 vowel(Letter letter)
{
    // The order of this string is the order of the vowels, not that of their codes: U+05B8 weighs
    // 2 and U+05B0, the last, 12. It holds the same points that hebrewPoint calls vowels.
    return pointWeight(letter, u"\u05B8\u05B7\u05B2\u05B5\u05B6\u05B1\u05B4\u05B9\u05B3\u05BB\u05B0");
}

quint32 dagesh(Letter letter)
{
    return pointWeight(letter, u"\u05BC");
}

quint32 otherPoint(Letter letter)
{
    return pointWeight(letter, u"\u05BD\uFB1E\u05BF");
}

quint32 accent(Letter letter)
{
    const auto found =
        std::find_if(letter.rbegin(), letter.rend(), [](QChar c) { return lm::hebrewPoint(c) == HebrewPoint::Accent; });
    // The first accent, U+0591, becomes 0x591 - 0x58F = 2, just above the 1 of a letter without
    // accent.
    return !isHebrewLetter(letter[0]) ? 0 : found == letter.rend() ? 1 : found->unicode() - 0x058Fu;
}

// Signs count even when marks don't. There is no level for case, which Hebrew lacks.
constexpr Level hebrew[] = {{Level::Always, hebrewBase}, {Level::Always, hebrewSign}, {Level::ForMarks, sinOrShin},
                            {Level::ForMarks, vowel},    {Level::ForMarks, dagesh},   {Level::ForMarks, otherPoint},
                            {Level::ForMarks, accent}};

// Languages in Latin letters

quint32 latinBase(Letter letter)
{
    // In decomposed text é has already become e with a mark, so it needs no case of its own; the
    // letters named below don't come apart.
    const QChar c = letter[0].toUpper();
    switch (c.unicode()) {
    case u'Æ':
        return 'A';
    case u'Ð':
        return 'D';
    case u'Ø':
        return 'O';
    case u'ß':
        return '0';
    default:
        // Signs and blanks weigh 0 and are left to latinSign.
        return c > u'\u00FF' || (c < u'\u0080' && c.isLetterOrNumber()) ? c.unicode() : 0;
    }
}

/// Between n and o, ñ is a letter of its own.
quint32 spanishBase(Letter letter)
{
    const quint32 base = latinBase(letter);
    // Everything behind N moves up by one to make room: N stays 78, Ñ becomes 79 and O becomes 80.
    return base > 'N' || (base == 'N' && letter.contains(u'\u0303')) ? base + 1 : base;
}

quint32 latinSign(Letter letter)
{
    // "co op" and "co-op" have equal base weights, with 0 in the middle; here the blank, 32, puts
    // the first before the second, 45.
    return latinBase(letter) == 0 && letter[0] >= u' ' && letter[0] <= u'~' ? letter[0].unicode() : 0;
}

quint32 latinMark(Letter letter)
{
    if (latinBase(letter) == 0)
        return 0;
    // The first mark alone decides. Ø doesn't come apart, so it gets a number of its own, which
    // puts it behind O, with 1, and Ó, with 0x0301.
    return letter.size() > 1 ? letter[1].unicode() : letter[0].toUpper() == u'Ø' ? 0x0330 : 1;
}

quint32 latinCase(Letter letter)
{
    return latinBase(letter) == 0 ? 0 : caseWeight(letter[0]);
}

constexpr Level latin[] = {
    {Level::Always, latinBase}, {Level::Always, latinSign}, {Level::ForMarks, latinMark}, {Level::ForCase, latinCase}};
// In French the last accent decides. Reversed, the marks of "côte" are 1, 1, 0x302, 1 and those of
// "coté" 0x301, 1, 1, 1, so "côte" comes first; from the front it would be the other way round.
constexpr Level french[] = {{Level::Always, latinBase},
                            {Level::Always, latinSign},
                            {Level::ForMarks, latinMark, true},
                            {Level::ForCase, latinCase}};
// Only the base weight differs from Latin; the tilde still counts among the marks as well.
constexpr Level spanish[] = {{Level::Always, spanishBase},
                             {Level::Always, latinSign},
                             {Level::ForMarks, latinMark},
                             {Level::ForCase, latinCase}};

/// "ß" reads as "ss", and stands behind it where nothing else differs.
int compareGerman(const QString& a, const QString& b, lm::Strictness strictness)
{
    const auto spelledOut = [](QString text) { return text.replace(u'ß', QStringLiteral("ss")); };
    // The places of "ß" matter only when the spelled-out texts are equal, but then at any
    // strictness.
    if (const int order = compareBy(latin, spelledOut(a), spelledOut(b), strictness))
        return order;
    const auto placesOfSs = [](const QString& text) {
        std::vector<qsizetype> places;
        // Stores where each "ß" stands in the spelled-out text, as a negative number: for "aßbß"
        // that is -1 and -4, since the first one has become a letter longer. With the sign turned,
        // the text whose first differing "ß" comes later stands first. "Masse" has no places and
        // so precedes "Maße" with -2.
        for (qsizetype at = text.indexOf(u'ß'); at >= 0; at = text.indexOf(u'ß', at + 1))
            places.push_back(-at - qsizetype(places.size()));
        return places;
    };
    const auto order = placesOfSs(a) <=> placesOfSs(b);
    return order < 0 ? -1 : order > 0 ? 1 : 0;
}

int compareTransliterated(QString a, QString b, lm::Strictness strictness)
{
    static constexpr Level levels[] = {
        {Level::Always, [](Letter letter) { return quint32(letter[0].unicode()); }},
        {Level::ForMarks, [](Letter letter) {
             // Two marks fit into one weight, the first in the upper half: U+0331 and U+0301 give
             // 0x03310301. Further marks don't count, and a bare letter weighs 0.
             return letter.size() < 2 ? 0 : letter[1].unicode() << 16 | (letter.size() < 3 ? 0u : letter[2].unicode());
         }}};
    for (QString* text : {&a, &b}) {
        // The levels know nothing of case, so it is removed beforehand when it doesn't matter.
        if (!strictness.letterCase)
            *text = text->toLower();
        text->replace(u'ı', u'i');
    }
    return compareBy(levels, a, b, strictness);
}

int compareLetters(const QString& a, const QString& b, bool letterCase)
{
    // With case, the plain order of character codes decides; without it, the English order of
    // ConcordCompare does, whatever language the caller had.
    return letterCase ? a.compare(b) : lm::ConcordCompare(LanguageId::English, a, b);
}

/// Without the points of the kinds that `model` lacks.
QString withPointsOf(const QString& model, const QString& text)
{
    // A dagesh makes another vowel of vav, which is no matter of its other uses.
    const auto kind = [](const QString& word, qsizetype i) {
        const HebrewPoint point = lm::hebrewPoint(word[i]);
        const bool isVowel = point == HebrewPoint::Dagesh && i > 0 && word[i - 1] == u'\u05D5';
        // A dagesh elsewhere counts as Other, so it survives when the model has one, or another
        // point of that kind. The flag keeps a dagesh behind vav apart from that.
        return std::pair(point == HebrewPoint::Dagesh && !isVowel ? HebrewPoint::Other : point, isVowel);
    };
    // None is there from the start, so the letters of the text stay even when the model is empty
    // or has no points.
    std::set<std::pair<HebrewPoint, bool>> kinds{{HebrewPoint::None, false}};
    for (qsizetype i = 0; i < model.size(); ++i)
        kinds.insert(kind(model, i));
    QString result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (kinds.contains(kind(text, i)))
            result += text[i];
    }
    return result;
}

int compareWords(quint16 language, const QString& a, const QString& b, lm::Strictness strictness)
{
    switch (language) {
    case LanguageId::Greek:
    case LanguageId::Lemma:
        // Strict comparison goes by the codes of the decomposed texts, not by the levels in greek.
        return strictness.marks ? lm::Decompose(a).compare(lm::Decompose(b))
                                : lm::ConcordCompare(language, lm::Decompose(a), lm::Decompose(b));
    case LanguageId::Hebrew: {
        // The first text sets what counts: with bare letters in a, b loses its points and can be
        // equal, while swapped arguments may give another result. Callers that search must pass
        // what they look for as a.
        const QString other = strictness.marks ? b : withPointsOf(lm::Decompose(a), lm::Decompose(b));
        // Marks are switched on in either case, as the points that are left in other are meant to
        // count.
        return LngStringCompare(language, a, other, {strictness.letterCase, true});
    }
    default:
        return compareLetters(a, b, strictness.letterCase);
    }
}

} // namespace

int LngStringCompare(quint16 language, const QString& first, const QString& second, lm::Strictness strictness)
{
    // The tables of levels rely on decomposed text, so this comes before the choice of language.
    const QString a = lm::Decompose(first);
    const QString b = lm::Decompose(second);
    switch (language) {
    case LanguageId::Greek:
    case LanguageId::Lemma:
        return compareBy(greek, a, b, strictness);
    case LanguageId::Hebrew:
        return compareBy(hebrew, a, b, strictness);
    case LanguageId::Latin:
        return compareBy(latin, a, b, strictness);
    case LanguageId::French:
        return compareBy(french, a, b, strictness);
    case LanguageId::Spanish:
        return compareBy(spanish, a, b, strictness);
    case LanguageId::German:
        return compareGerman(a, b, strictness);
    case LanguageId::English:
    case LanguageId::Morphology:
        // English is compared as it was given, not decomposed.
        return compareLetters(first, second, strictness.letterCase);
    default:
        return compareTransliterated(a, b, strictness);
    }
}

int Compare(const cLanguageString& a, const cLanguageString& b, lm::Strictness strictness)
{
    for (qsizetype at = 0; at < a.GetLength() && at < b.GetLength();) {
        // Where the languages differ, the smaller language number comes first, whatever the
        // letters are.
        const quint16 language = a.languageAt(at);
        if (language != b.languageAt(at))
            return language < b.languageAt(at) ? -1 : 1;
        const auto endOfRun = [&](const cLanguageString& text) {
            // Finds the first run that ends behind at, by halving, so the runs must be in
            // ascending order of their ends.
            return std::ranges::upper_bound(text.runs(), at, {}, &cLanguageString::Run::end)->end;
        };
        const qsizetype endOfA = endOfRun(a);
        const qsizetype endOfB = endOfRun(b);
        const int order =
            compareWords(language, a.text().sliced(at, endOfA - at), b.text().sliced(at, endOfB - at), strictness);
        if (order != 0)
            return order;
        // Equal runs may differ in length, as when a bare Hebrew word of 3 characters meets the
        // same word with 3 points, 6 in all. One position no longer fits both texts then, so the
        // rest of each is compared from its own start.
        if (endOfA != endOfB)
            return Compare(a.Mid(endOfA), b.Mid(endOfB), strictness);
        at = endOfA;
    }
    // Up to here both were equal, so the longer text is the greater; two empty ones are equal.
    return (a.GetLength() > b.GetLength()) - (a.GetLength() < b.GetLength());
}

int FindLetters(const cLanguageString& text, const cLanguageString& part, lm::Strictness strictness)
{
    const int length = part.GetNumLetters();
    // In a text of 5 letters a part of 2 can start at 4 at the latest. If the part is longer than
    // the text, this is below 1 and the loop never runs.
    const int last = text.GetNumLetters() - length + 1;
    // Letters are counted from 1, which keeps 0 free for "not found". An empty part is never
    // found.
    for (int first = 1; length > 0 && first <= last; ++first) {
        // The part goes first, so that in Hebrew its points decide which points of the text count.
        if (Compare(part, text.MidLetters(first, length), strictness) == 0)
            return first;
    }
    return 0;
}

bool ValidateWord(const cLanguageString& word)
{
    const auto hasOneOfEachKind = [](Letter letter) {
        std::set<HebrewPoint> kinds;
        return std::ranges::all_of(letter, [&kinds](QChar c) {
            const HebrewPoint kind = lm::hebrewPoint(c);
            // insert tells whether the kind is new, so a second vowel on a letter fails, while
            // None may come again.
            return kind == HebrewPoint::None || kinds.insert(kind).second;
        });
    };
    // The letters are views into this string, so it has to stay until they are checked.
    const QString parts = lm::Decompose(word.text());
    return std::ranges::all_of(lm::lettersOf(parts), [&](Letter letter) {
        switch (word.GetLanguage()) {
        case LanguageId::Greek:
        case LanguageId::Lemma:
            // Marks are right when greekMarks has them in just this order; in compareBy other
            // sequences would share one weight.
            return letter.size() == 1 || std::ranges::find(greekMarks, letter.sliced(1)) != std::end(greekMarks);
        case LanguageId::Hebrew:
            return hasOneOfEachKind(letter);
        case LanguageId::English:
        case LanguageId::French:
        case LanguageId::German:
        case LanguageId::Latin:
        case LanguageId::Spanish:
        case LanguageId::Morphology:
            // The letter and one mark at most, as latinMark looks at no second one.
            return letter.size() <= 2;
        default:
            return true;
        }
    });
}
