/*
 * Turns Greek letters written with separate marks into single characters, and puts the points of
 * Hebrew letters into one order. A map, built at the first call, holds the spellings and also
 * their beginnings, so the scan can lengthen a match by one character at a time and take the
 * longest. Accents typed as signs of their own are first turned into combining marks and then go
 * through the same scan.
 */
#include "base/Diacritics.h"

#include <map>
#include <string>
#include <string_view>

namespace
{

/// From a way to write a letter to the letter. Each start of such a way is a key too; its letter is 0 when it is none.
using Compositions = std::map<std::u16string, char16_t, std::less<>>;

void add(Compositions& compositions, const std::u16string& written, char16_t letter)
{
    // A letter that is already known for such a start stays, as try_emplace changes nothing there.
    for (std::size_t length = 1; length < written.size(); ++length)
        compositions.try_emplace(written.substr(0, length), u'\0');
    // Assigned, since the key may be there as a mere start: alpha with U+0300 comes in with 0 on
    // the way to U+1F02, and gets U+1F70 later.
    compositions[written] = letter;
}

Compositions makeCompositions()
{
    Compositions compositions;
    add(compositions, u"\u02BC", u'\u2019');
    add(compositions, u"\u02BD", u'\u201B');
    // These lie outside the block that the loop below goes through.
    for (const char16_t letter : {u'\u03AA', u'\u03AB', u'\u03CA', u'\u03CB'})
        add(compositions, QString(QChar(letter)).normalized(QString::NormalizationForm_D).toStdU16String(), letter);

    for (char16_t letter = 0x1F00; letter < 0x1FFF; ++letter) {
        std::u16string parts = QString(QChar(letter)).normalized(QString::NormalizationForm_KD).toStdU16String();
        // U+1FBF would take the place of U+1FBD, as both come apart into a space and U+0313.
        const bool isTwin = letter == 0x1FBF || letter == 0x1FFD; // written like another sign
        if (parts.size() < 2 || isTwin)
            continue;
        // Half composed, such as an alpha that has its acute already.
        if (QChar(letter).decompositionTag() == QChar::Canonical)
            add(compositions, QChar(letter).decomposition().toStdU16String(), letter);
        // next_permutation reaches all orders only from the sorted one; the base letter stays in
        // front.
        std::sort(parts.begin() + 1, parts.end());
        do
            add(compositions, parts, letter);
        while (std::next_permutation(parts.begin() + 1, parts.end()));
    }
    return compositions;
}

/// A letter or sign that has a composition without any mark after it.
bool isComposable(char16_t c)
{
    // A lone U+03AC becomes U+1F71, which has it as its decomposition.
    return c == 0x2BC || c == 0x2BD || (c > 0x384 && c < 0x3CF && QChar(c).decompositionTag() == QChar::Canonical);
}

bool isGreekMark(char16_t c)
{
    return c >= 0x300 && c <= 0x36F;
}

bool isHebrewPoint(char16_t c)
{
    return c >= 0x5B0 && c <= 0x5C4;
}

/// The dot in the letter first, then the dots of shin and sin, then the vowels.
int pointOrder(char16_t point)
{
    switch (point) {
    case 0x5BC:
        return 0;
    case 0x5C1:
        return 1;
    case 0x5C2:
        return 2;
    default:
        return point;
    }
}

} // namespace

QString AdjustDiacriticalSymbols(const QString& text)
{
    static const Compositions compositions = makeCompositions();

    const std::u16string_view source(reinterpret_cast<const char16_t*>(text.utf16()), text.size());
    std::u16string result;
    result.reserve(source.size());
    for (std::size_t at = 0; at < source.size();) {
        const char16_t c = source[at];
        std::size_t length = 1;
        if (isHebrewPoint(c)) {
            while (at + length < source.size() && isHebrewPoint(source[at + length]))
                ++length;
            result += source.substr(at, length);
            std::sort(result.end() - length, result.end(),
                      [](char16_t a, char16_t b) { return pointOrder(a) < pointOrder(b); });
        } else if (isComposable(c) || (at + 1 < source.size() && isGreekMark(source[at + 1]))) {
            char16_t letter = 0;
            // Alpha, U+0301, U+0313 is found as alpha (0), then as U+1F71, then as U+1F04, so
            // three characters become one. What is not in the map, or is only a start, is copied
            // unchanged.
            for (auto found = compositions.find(source.substr(at, 1)); found != compositions.end();) {
                letter = found->second;
                length = found->first.size();
                found =
                    at + length < source.size() ? compositions.find(source.substr(at, length + 1)) : compositions.end();
            }
            if (letter)
                result += letter;
            else
                result += source.substr(at, length);
        } else {
            result += c;
        }
        at += length;
    }
    return QString::fromStdU16String(result);
}

QString ComposeSeparateAccents(const QString& text)
{
    static const std::map<char16_t, const char16_t*> marks = {
        {u'\u1FBF', u"\u0313"},       {u'\u1FFE', u"\u0314"},       {u'\u1FEF', u"\u0300"},
        {u'\u1FFD', u"\u0301"},       {u'\u1FC0', u"\u0342"},       {u'\u1FBE', u"\u0345"},
        {u'\u1FED', u"\u0308\u0300"}, {u'\u1FEE', u"\u0308\u0301"}, {u'\u1FC1', u"\u0308\u0342"},
        {u'\u02D8', u"\u0306"},
    };
    QString composed;
    for (const QChar c : text) {
        const auto mark = marks.find(c.unicode());
        // A mark that has just joined counts too, so alpha, U+1FBF, U+1FFD becomes alpha, U+0313,
        // U+0301 and in the end U+1F04. After a space or at the start the sign stays.
        const bool hasLetter = !composed.isEmpty() && (composed.back().isLetter() || composed.back().isMark());
        if (mark != marks.end() && hasLetter)
            composed += QStringView(mark->second);
        else
            composed += c;
    }
    return AdjustDiacriticalSymbols(composed);
}

QString NormalizeText(const QString& text, bool decompose)
{
    // Form C turns U+1F71 back into U+03AC, so this undoes a part of AdjustDiacriticalSymbols.
    return text.normalized(decompose ? QString::NormalizationForm_D : QString::NormalizationForm_C);
}
