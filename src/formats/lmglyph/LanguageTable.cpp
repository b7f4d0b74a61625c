/*
 * Turns the bytes of older fonts into Unicode and back, by one table of codes for each language
 * that has such fonts. MapTextImport() and MapUnicodeToASCII() both look up the language by its
 * number first, and fall back to Windows-1252 for what its table lacks. The rest finds a language
 * by its name or by the script of a letter, and knows older fonts by their names. All the data is
 * constant, so no call depends on an earlier one.
 */
#include "lmglyph/LanguageTable.h"

#include "base/CodePages.h"

#include <QSet>

namespace lm
{

namespace
{

// Basic Latin letters aren't listed and so come through as Windows-1252. Several bytes may give
// the same mark, as '!', '"', '3' and '4' all give U+0304, so the way back has more than one
// answer.
constexpr LegacyCode transliteration[] = {
    {'!', u"\u0304"},  {'"', u"\u0304"}, {'#', u"\u0306"}, {'$', u"\u0306"},  {'%', u"\u0301"}, {'&', u"\u0301"},
    {'\'', u"\u0300"}, {'(', u"ʽ"},      {')', u"ʼ"},      {'*', u"\u0300"},  {'+', u"\u0302"}, {',', u"\u0302"},
    {'-', u"\u0307"},  {'.', u"\u0307"}, {'/', u"\u030C"}, {'0', u"\u030C"},  {'1', u"\u0303"}, {'2', u"\u0303"},
    {'3', u"\u0304"},  {'4', u"\u0304"}, {'5', u"\u0306"}, {'6', u"\u0306"},  {'7', u"\u00A0"}, {'8', u"\u0301"},
    {'9', u"\u0323"},  {':', u"\u0300"}, {';', u"\u0331"}, {'<', u"\u0302"},  {'=', u"\u0302"}, {'>', u"\u0307"},
    {'?', u"\u0307"},  {'@', u"\u0323"}, {'[', u"\u0323"}, {'\\', u"\u030C"}, {']', u"\u030C"}, {'^', u"\u0330"},
    {'_', u"\u0330"},  {'`', u"\u0331"}, {'{', u"\u0331"}, {'|', u"ı"},       {'}', u"\u032E"}, {'~', u"\u032E"}};
// clang-format off
constexpr LegacyCode greek[] = {
    {'!', u"\u0313\u0301"}, {'"', u"\u0308"}, {'#', u"\u0314\u0301"}, {'$', u"\u0314\u0300"}, {'%', u"\u0308\u0301"},
    {'&', u"\u0301"}, {'\'', u"\u1FFD"}, {'(', u"\u0314"}, {')', u"\u0313"}, {'+', u"\u0308"}, {'/', u"\u0301"},
    {'0', u"\u0313"}, {'1', u"\u0313\u0301"}, {'2', u"\u0313\u0300"}, {'3', u"\u0314\u0301"}, {'4', u"\u0314\u0300"},
    {'5', u"\u0308\u0301"}, {'6', u"\u0308\u0300"}, {'7', u" "}, {'9', u"\u0314"}, {':', u"\u0387"}, {';', u"\u037E"},
    {'<', u"\u0304"}, {'=', u"\u0342"}, {'>', u"\u0304"}, {'?', u"\u0323"}, {'@', u"\u0313\u0300"}, {'A', u"Α"},
    {'B', u"Β"}, {'C', u"Ξ"}, {'D', u"Δ"}, {'E', u"Ε"}, {'F', u"Φ"}, {'G', u"Γ"}, {'H', u"Η"}, {'I', u"Ι"},
    {'J', u"Ϟ"}, {'K', u"Κ"}, {'L', u"Λ"}, {'M', u"Μ"}, {'N', u"Ν"}, {'O', u"Ο"}, {'P', u"Π"}, {'Q', u"Θ"},
    {'R', u"Ρ"}, {'S', u"Σ"}, {'T', u"Τ"}, {'U', u"Υ"}, {'V', u"Ϝ"}, {'W', u"Ω"}, {'X', u"Χ"}, {'Y', u"Ψ"},
    {'Z', u"Ζ"}, {'[', u"\u0314\u0342"}, {'\\', u"\u0300"}, {']', u"\u0313\u0342"}, {'^', u"\u0308\u0300"},
    {'_', u"\u0300"}, {'`', u"Ϡ"}, {'a', u"α"}, {'b', u"β"}, {'c', u"ξ"}, {'d', u"δ"}, {'e', u"ε"}, {'f', u"φ"},
    {'g', u"γ"}, {'h', u"η"}, {'i', u"ι"}, {'j', u"ς"}, {'k', u"κ"}, {'l', u"λ"}, {'m', u"μ"}, {'n', u"ν"},
    {'o', u"ο"}, {'p', u"π"}, {'q', u"θ"}, {'r', u"ρ"}, {'s', u"σ"}, {'t', u"τ"}, {'u', u"υ"}, {'v', u"Ϛ"},
    {'w', u"ω"}, {'x', u"χ"}, {'y', u"ψ"}, {'z', u"ζ"}, {'{', u"\u0314\u0342"}, {'|', u"\u0345"},
    {'}', u"\u0313\u0342"}, {'~', u"\u0342"},
};
// clang-format on
constexpr LegacyCode hebrew[] = {
    {'!', u"\u05C0"},  {'"', u"\u05B5"}, {'#', u"\u05E9"}, {'$', u"\u05C1"}, {'%', u"\u05BC"}, {'&', u"\u05C2"},
    {'\'', u"\u05B5"}, {'(', u"\u05E2"}, {')', u"\u05D0"}, {'+', u"\u05D8"}, {',', u"\u05BC"}, {'-', u"\u05BE"},
    {'.', u"\u05C3"},  {'/', u"\u05B3"}, {'0', u"\u05B7"}, {'1', u"\u05B8"}, {'2', u"\u05B4"}, {'3', u"\u05B6"},
    {'4', u"\u05B5"},  {'5', u"\u05B9"}, {'6', u"\u05BB"}, {'7', u"\u05B0"}, {'8', u"\u05B2"}, {'9', u"\u05B1"},
    {':', u"\u05B0"},  {';', u"\u05B0"}, {'=', u"\u05B3"}, {'?', u"\u05B3"}, {'@', u"\u05BC"}, {'A', u"\u05B7"},
    {'C', u"\u05E5"},  {'E', u"\u05B6"}, {'F', u"\u05B8"}, {'I', u"\u05B4"}, {'J', u"\u05B2"}, {'K', u"\u05DA"},
    {'M', u"\u05DD"},  {'N', u"\u05DF"}, {'O', u"\u05B9"}, {'P', u"\u05E3"}, {'U', u"\u05BB"}, {'V', u"\u05B1"},
    {'\\', u"\u05BD"}, {'^', u"\u05BC"}, {'_', u"\u2010"}, {'a', u"\u05B7"}, {'b', u"\u05D1"}, {'c', u"\u05E6"},
    {'d', u"\u05D3"},  {'e', u"\u05B6"}, {'f', u"\u05B8"}, {'g', u"\u05D2"}, {'h', u"\u05D4"}, {'i', u"\u05B4"},
    {'j', u"\u05B2"},  {'k', u"\u05DB"}, {'l', u"\u05DC"}, {'m', u"\u05DE"}, {'n', u"\u05E0"}, {'o', u"\u05B9"},
    {'p', u"\u05E4"},  {'q', u"\u05E7"}, {'r', u"\u05E8"}, {'s', u"\u05E1"}, {'t', u"\u05EA"}, {'u', u"\u05BB"},
    {'v', u"\u05B1"},  {'w', u"\u05D5"}, {'x', u"\u05D7"}, {'y', u"\u05D9"}, {'z', u"\u05D6"}, {'{', u"\u05BF"},
    {'|', u"\u05BD"},  {'}', u"\u05BF"}};

// Numbers and names must be unique, since searches stop at the first match. Five languages share
// the table of transliteration, and Greek shares its own with Lemma; an empty list means that the
// bytes are plain Windows-1252. The spans and views point to constant data, so copying an entry
// copies no table.
constexpr LanguageDatum languages[] = {
    {LanguageId::English, u"English", u"English", {}},
    {0x8201, u"Aramaic (Transliterated)", u"TransAramaic", transliteration},
    {LanguageId::Greek, u"Greek", u"Greek", greek},
    {0x8217, u"Greek (Transliterated)", u"TransGreek", transliteration},
    {LanguageId::Hebrew, u"Hebrew", u"Hebrew", hebrew},
    {0x800D, u"Hebrew (Transliterated)", u"TransHebrew", transliteration},
    {LanguageId::Latin, u"Latin", u"Latin", transliteration},
    {LanguageId::Transliterated, u"Transliterated", u"TransOther", transliteration},
    {LanguageId::French, u"French", u"French", {}},
    {LanguageId::German, u"German", u"German", {}},
    {LanguageId::Spanish, u"Spanish", u"Spanish", {}},
    {LanguageId::Morphology, u"Greek Morphology (Friberg)", u"Morphology", {}},
    {LanguageId::Lemma, u"Greek Lemma", u"Lemma", greek},
};

} // namespace

const LanguageDatum* DiriLangIdToLanguageDatum(quint16 id)
{
    // The pointer leads into the constant table, so it stays valid and the caller must not delete
    // it.
    const auto* found = std::ranges::find(languages, id, &LanguageDatum::id);
    return found == std::end(languages) ? nullptr : found;
}

quint16 DiriLanguageStringToDiriLangId(QStringView name)
{
    // Full names go before the test for "Trans", which would otherwise take those with a number of
    // their own: "transgreek" gives 0x8217, but "TransCoptic" matches no entry and gives 0x824C.
    for (const LanguageDatum& language : languages) {
        if (name.compare(language.diriName, Qt::CaseInsensitive) == 0)
            return language.id;
    }
    return name.startsWith(u"Trans", Qt::CaseInsensitive) ? quint16(LanguageId::Transliterated) : 0;
}

quint16 languageOfLetter(QChar letter, quint16 previous)
{
    // Inherited is the script of combining marks. Digits and punctuation belong to no single
    // script and become English even amid Greek, so a comma there ends the Greek; only the plain
    // space goes with what precedes it.
    switch (letter.script()) {
    case QChar::Script_Greek:
        return LanguageId::Greek;
    case QChar::Script_Hebrew:
        return LanguageId::Hebrew;
    case QChar::Script_Inherited:
        return previous;
    default:
        return letter == u' ' ? previous : quint16(LanguageId::English);
    }
}

QString MapTextImport(quint16 language, QByteArrayView text)
{
    const LanguageDatum* datum = DiriLangIdToLanguageDatum(language);
    // A language that is unknown is treated like one without a table, so text is never refused.
    if (!datum || datum->codes.empty())
        return fromWindows1252(text);
    QString result;
    // Each byte is looked up by itself, and `c` is a reference because its address is passed on
    // when the table lacks it. The result may be longer than the input: '!' in Greek gives two
    // characters, U+0313 and U+0301.
    for (const char& c : text) {
        const auto found = std::ranges::find(datum->codes, c, &LegacyCode::code);
        result += found == datum->codes.end() ? fromWindows1252({&c, 1}) : found->text.toString();
    }
    return result;
}

// Takes each character back to its byte and sends that through MapTextImport(). Going one by one
// lets a character without a byte in Windows-1252 stay as it is while those around it are mapped.
QString fromLegacyFont(quint16 language, const QString& text)
{
    QString letters;
    for (const QChar c : text) {
        const QByteArray byte = toWindows1252({&c, 1});
        letters += byte == "?" ? QString(c) : MapTextImport(language, byte);
    }
    return letters;
}

// Looks for the longest code that the text begins with and gathers all the bytes that have it. The
// caller moves on by `length`, which may be more than one character, and chooses among the
// candidates, which stand in the order of the table.
LegacyBytes MapUnicodeToASCII(quint16 language, QStringView text)
{
    const LanguageDatum* datum = DiriLangIdToLanguageDatum(language);
    LegacyBytes best;
    // An unknown language has no codes to try, so just the fallback below is left.
    for (const LegacyCode& code : datum ? datum->codes : std::span<const LegacyCode>()) {
        // The length starts at 1, so codes of one character count until a longer one is found;
        // from then on they are skipped.
        if (!text.startsWith(code.text) || code.text.size() < best.length)
            continue;
        // Bytes found so far cover less of the text and must not be mixed with longer ones. For
        // Greek U+0313 U+0301, '!' sets the length to 2, ')' is skipped as too short, and '1' is
        // added, which gives "!1".
        if (code.text.size() > best.length)
            best.candidates.clear();
        best.length = code.text.size();
        best.candidates += code.code;
    }
    // Without any code, the first character alone is converted and the length is still 1. The text
    // must not be empty here, as first(1) needs a character.
    if (best.candidates.isEmpty())
        best.candidates = toWindows1252(text.first(1));
    return best;
}

bool isLegacyFace(const QString& face)
{
    // Built at the first call and kept for later ones. Names must match as a whole and in case:
    // "LM GreekTimes Bold" is found, "lm greektimes bold" isn't.
    static const QSet<QString> faces = {"ZIVedez",
                                        "DEDivirozo",
                                        "VOZirizeda",
                                        "ZURirer2",
                                        "VUDozuzezo2",
                                        "REZadudode2",
                                        "LM GreekTimes Ancient",
                                        "LM GreekTimes Bold",
                                        "LM GreekTimes BoldItalic",
                                        "LM HebrewKestrin",
                                        "LM LatinAlIn1Cour"};
    return faces.contains(face);
}

} // namespace lm
