/*
 * Takes text apart into letters and marks in one fixed order, and sorts characters into kinds.
 * Decompose splits each character through appendParts and then orders the marks behind each
 * letter. lettersOf cuts such text into letters with their marks, as views that are valid only as
 * long as the text they were cut from.
 */
#include "lmglyph/Characters.h"

namespace lm
{

namespace
{

constexpr QChar iotaSubscript = u'\u0345';
constexpr QChar ellipsis = u'\u2026';

bool isBetween(QChar c, char16_t first, char16_t last)
{
    return c >= QChar(first) && c <= QChar(last);
}

int markClass(QChar c)
{
    // Accents and breathings have class 230, so 220 puts the iota before them.
    return c == iotaSubscript ? 220 : c.combiningClass();
}

void appendParts(QString& parts, QChar c)
{
    const QChar::Decomposition kind = c.decompositionTag();
    // A no-break space becomes a plain one and the ligature ﬁ two letters, while a raised ² stays
    // whole, being of another kind.
    const bool comesApart = kind == QChar::Canonical || kind == QChar::NoBreak || kind == QChar::Compat;
    if (!comesApart || c == ellipsis) {
        parts += c == u'\u030D' ? QChar(u'\u0301') : c; // one kind of acute accent
        return;
    }
    for (const QChar part : c.decomposition())
        appendParts(parts, part);
}

} // namespace

bool isMark(QChar c)
{
    return c.category() == QChar::Mark_NonSpacing;
}

bool isBlank(QChar c)
{
    // A newline is a control character and in none of the three separator categories, so it isn't
    // blank.
    const QChar::Category category = c.category();
    return c == u'\t' || (category >= QChar::Separator_Space && category <= QChar::Separator_Paragraph);
}

bool isPunctuationOrSymbol(QChar c)
{
    // The soft hyphen is a format character to Unicode and has to be named.
    return c.isPunct() || c.isSymbol() || c == QChar::SoftHyphen;
}

HebrewPoint hebrewPoint(QChar c)
{
    if (isBetween(c, 0x5B0, 0x5B9) || c == u'\u05BB')
        return HebrewPoint::Vowel;
    if (c == u'\u05C1' || c == u'\u05C2')
        return HebrewPoint::ShinOrSin;
    if (c == u'\u05BC')
        return HebrewPoint::Dagesh;
    if (isBetween(c, 0x591, 0x5AF) || c == u'\u05C4')
        return HebrewPoint::Accent;
    // These three share a kind, so ValidateWord refuses two of them on one letter.
    return c == u'\u05BD' || c == u'\u05BF' || c == u'\uFB1E' ? HebrewPoint::Other : HebrewPoint::None;
}

QString Decompose(QStringView text)
{
    QString parts;
    parts.reserve(text.size());
    for (const QChar c : text)
        appendParts(parts, c);
    for (auto letter = parts.begin(); letter != parts.end();) {
        const auto end = std::find_if(letter + 1, parts.end(), [](QChar c) { return markClass(c) == 0; });
        // The sort is stable, so marks of equal class keep their order: ᾄ comes apart as α,
        // U+0313, U+0301, U+0345 and ends as α, U+0345, U+0313, U+0301.
        std::stable_sort(letter, end, [](QChar a, QChar b) { return markClass(a) < markClass(b); });
        letter = end;
    }
    return parts;
}

std::vector<QStringView> lettersOf(QStringView text)
{
    std::vector<QStringView> letters;
    while (!text.isEmpty()) {
        // The first character is taken whatever it is, so a mark at the start makes a letter of
        // its own and the loop moves on.
        const auto end = std::find_if_not(text.begin() + 1, text.end(), isMark);
        letters.push_back(text.first(end - text.begin()));
        text = text.sliced(letters.back().size());
    }
    return letters;
}

} // namespace lm
