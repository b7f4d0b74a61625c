/*
 * Turns keys typed on a Latin keyboard into Greek or Hebrew, and reduces words to a rough Latin
 * sound for comparison. Transliterate() looks up each character in the table of the script, then
 * mends final sigmas and search operators. SoundOf() goes the other way, from Greek letters or a
 * reader's Latin spelling to one common form. The two share no state.
 */
#include "searchui/Transliteration.h"

#include "words/Matching.h"

#include <QRegularExpression>

#include <algorithm>

namespace lm
{

namespace
{

// Each key stands once, and case matters. Two keys may give the same letter, as 'S' and 'J' do for
// the capital sigma, so a letter doesn't always lead back to one key.
constexpr TypedLetter greek[] = {
    {'a', u'α', "Alpha"},
    {'b', u'β', "Beta"},
    {'g', u'γ', "Gamma"},
    {'d', u'δ', "Delta"},
    {'e', u'ε', "Epsilon"},
    {'v', u'ϝ', "Digamma"},
    {'z', u'ζ', "Zeta"},
    {'h', u'η', "Eta"},
    {'q', u'θ', "Theta"},
    {'i', u'ι', "Iota"},
    {'k', u'κ', "Kappa"},
    {'l', u'λ', "Lambda"},
    {'m', u'μ', "Mu"},
    {'n', u'ν', "Nu"},
    {'c', u'ξ', "Ksi"},
    {'o', u'ο', "Omicron"},
    {'p', u'π', "Pi"},
    {'r', u'ρ', "Rho"},
    {'s', u'σ', "Sigma"},
    {'j', u'ς', "Final sigma"},
    {'t', u'τ', "Tau"},
    {'u', u'υ', "Upsilon"},
    {'f', u'φ', "Phi"},
    {'x', u'χ', "Chi"},
    {'y', u'ψ', "Psi"},
    {'w', u'ω', "Omega"},
    {'A', u'Α', "Alpha"},
    {'B', u'Β', "Beta"},
    {'G', u'Γ', "Gamma"},
    {'D', u'Δ', "Delta"},
    {'E', u'Ε', "Epsilon"},
    {'V', u'Ϝ', "Digamma"},
    {'Z', u'Ζ', "Zeta"},
    {'H', u'Η', "Eta"},
    {'Q', u'Θ', "Theta"},
    {'I', u'Ι', "Iota"},
    {'K', u'Κ', "Kappa"},
    {'L', u'Λ', "Lambda"},
    {'M', u'Μ', "Mu"},
    {'N', u'Ν', "Nu"},
    {'C', u'Ξ', "Ksi"},
    {'O', u'Ο', "Omicron"},
    {'P', u'Π', "Pi"},
    {'R', u'Ρ', "Rho"},
    {'S', u'Σ', "Sigma"},
    {'J', u'Σ', "Sigma"},
    {'T', u'Τ', "Tau"},
    {'U', u'Υ', "Upsilon"},
    {'F', u'Φ', "Phi"},
    {'X', u'Χ', "Chi"},
    {'Y', u'Ψ', "Psi"},
    {'W', u'Ω', "Omega"},
    {')', u'\u0313', "Smooth Breathing"},
    {'(', u'\u0314', "Rough Breathing"},
    {'/', u'\u0301', "Acute Accent"},
    {'\\', u'\u0300', "Grave Accent"},
    {'=', u'\u0342', "Circumflex Accent"},
    {'+', u'\u0308', "Diaeresis"},
    {'|', u'\u0345', "Iota Subscript"},
    {'_', u'\u0304', "Superlinear stroke"},
    {'\'', u'’', "Elision Mark"},
    {':', u'·', "Midpoint"},
};

// Three keys give the same shin, and 'U' and '.' the same point. No key gives the final form of a
// letter.
constexpr TypedLetter hebrew[] = {
    {')', u'\u05D0', "alef"},        {'b', u'\u05D1', "bet"},          {'g', u'\u05D2', "gimel"},
    {'d', u'\u05D3', "dalet"},       {'h', u'\u05D4', "he"},           {'w', u'\u05D5', "waw"},
    {'z', u'\u05D6', "zayin"},       {'x', u'\u05D7', "het"},          {'+', u'\u05D8', "tet"},
    {'y', u'\u05D9', "yod"},         {'k', u'\u05DB', "kaf"},          {'l', u'\u05DC', "lamed"},
    {'m', u'\u05DE', "mem"},         {'n', u'\u05E0', "nun"},          {'s', u'\u05E1', "samek"},
    {'(', u'\u05E2', "ayin"},        {'p', u'\u05E4', "pe"},           {'c', u'\u05E6', "tsade"},
    {'q', u'\u05E7', "qof"},         {'r', u'\u05E8', "resh"},         {'$', u'\u05E9', "shin"},
    {'&', u'\u05E9', "sin"},         {'#', u'\u05E9', "sin/shin"},     {'t', u'\u05EA', "taw"},
    {'a', u'\u05B7', "patah"},       {'f', u'\u05B8', "qamets"},       {'i', u'\u05B4', "hireq"},
    {'e', u'\u05B6', "segol"},       {'"', u'\u05B5', "tsere"},        {'o', u'\u05B9', "holem"},
    {'u', u'\u05BB', "qibbuts"},     {'U', u'\u05BC', "shureq"},       {':', u'\u05B0', "shewa"},
    {'A', u'\u05B2', "hatef-patah"}, {'F', u'\u05B3', "hatef-qamets"}, {'E', u'\u05B1', "hatef-segol"},
    {'-', u'\u05BE', "maqqef"},      {'.', u'\u05BC', "dagesh"},       {',', u'\u05BF', "rafe"},
    {'|', u'\u05BD', "meteg"},       {';', u'\u05C3', "sof pasuq"},    {'\\', u'\u05AF', "circule"},
};

/// Of the letters from alpha to omega.
constexpr const char* sounds[] = {"a", "b", "g", "d", "e", "z", "e", "th", "i",  "k",  "l",  "m", "n",
                                  "x", "o", "p", "r", "s", "s", "t", "u",  "ph", "ch", "ps", "o"};

} // namespace

// The spans point into constant tables and stay valid. Latin has no table, and its empty span
// leaves typed characters as they are.
std::span<const TypedLetter> GetTypedLetters(Script script)
{
    switch (script) {
    case Script::greek:
        return greek;
    case Script::hebrew:
        return hebrew;
    case Script::latin:
        break;
    }
    return {};
}

QString SoundOf(const QString& word)
{
    QString sound;
    // Decomposing splits accents from their letters, so that they can be dropped as marks. The
    // range from alpha to omega has 25 code points, both sigmas included, and sounds must have an
    // entry for each: theta is 7 after alpha and gives "th".
    for (const QChar c : wordKey(word, {}).normalized(QString::NormalizationForm_D)) // "agapē" is "agape"
        if (!c.isMark())
            sound += c >= u'α' && c <= u'ω' ? QString::fromLatin1(sounds[c.unicode() - u'α']) : QString(c);
    // Applied from left to right, each to the result of the one before. "gkh" first becomes "gch"
    // and then "nch"; were "gk" replaced first, it would end as "nkh". "aggelos" becomes
    // "angelos".
    constexpr const char* spellings[][2] = {{"y", "u"},   {"f", "ph"},    {"kh", "ch"}, {"gg", "ng"},
                                            {"gk", "nk"}, {"gch", "nch"}, {"rh", "r"}};
    for (const auto& [written, heard] : spellings)
        sound.replace(QLatin1String(written), QLatin1String(heard));
    // A breathing; before other letters it is the key for eta.
    const bool isBreathed = sound.size() > 1 && sound[0] == u'h' && QStringView(u"aeiou").contains(sound[1]);
    // Thus "hodos" and the Greek word, whose breathing went with the marks, both give "odos". A
    // lone "h", or one before a consonant, stays.
    return isBreathed ? sound.sliced(1) : sound;
}

QString Transliterate(Script script, const QString& typed)
{
    QString text = typed;
    // One character is replaced by exactly one, so positions in text and typed stay the same; the
    // operators below depend on that. A character without a key is kept.
    for (QChar& c : text) {
        const auto letters = GetTypedLetters(script);
        const auto found =
            std::ranges::find_if(letters, [c](const TypedLetter& letter) { return c == QLatin1Char(letter.key); });
        if (found != letters.end())
            c = found->letter;
    }
    // A sigma turns final only after a letter or mark and with none following. Before an elision
    // mark or the wildcards * and ? it stays, since the word may go on: "logos" gets a final
    // sigma, "logos*" doesn't.
    static const QRegularExpression lastSigma(QStringLiteral("(?<=[\\pL\\pM])σ(?![\\pL\\pM’*?])"));
    text.replace(lastSigma, QStringLiteral("ς"));
    // Operators are looked for in what was typed, as in text their letters are Greek or Hebrew by
    // now, and are copied back to the same place. Only whole words in capitals count: "AND" is
    // restored, "and" and "LAND" are not.
    static const QRegularExpression operators(QStringLiteral("\\b(AND|OR|NOT|XOR)\\b"));
    for (const QRegularExpressionMatch& match : operators.globalMatch(typed))
        text.replace(match.capturedStart(), match.capturedLength(), match.captured());
    return text;
}

} // namespace lm
