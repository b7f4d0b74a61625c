#include "base/WordMatching.h"

#include "base/Diacritics.h"
#include "base/FoldDiacritics.h"

#include <algorithm>

namespace lm
{

namespace
{

bool isBetween(char16_t c, char16_t first, char16_t last)
{
    return c >= first && c <= last;
}

/// The one spelling of signs that fonts and keyboards write differently.
char16_t plainSign(char16_t c)
{
    switch (c) {
    case u'\u00B4':
    case u'\u02BC':
    case u'\u1FBD': // the Greek signs of a dropped vowel
    case u'\u1FBF':
    case u'\u2018':
    case u'\u2019':
    case u'\u201A':
    case u'\u201B':
        return u'\'';
    case u'\u2010':
    case u'\u2011':
    case u'\u2013':
        return u'-';
    default:
        return c;
    }
}

bool isHebrew(char16_t c)
{
    return isBetween(c, u'\u0591', u'\u05F4');
}

constexpr QChar grave = u'\u0300';
constexpr QChar acute = u'\u0301';

/// Is there another way to write the letter that this belongs to?
bool isPartOrTwin(char16_t c)
{
    return isBetween(c, 0x300, 0x36F) || isBetween(c, 0x5B0, 0x5C7) || isBetween(c, 0x1F70, 0x1FFF) || c >= 0xFB00;
}

/// Punctuation that a word reader takes along, but that says nothing about the word.
bool isEdge(char16_t c)
{
    return c == u'\'' || c == u'-' || c == u'/' || c == u'\u2026' || c == maqaf || c == u'\u05C0' || c == u'\u05C3';
}

} // namespace

QString plainWord(QStringView word)
{
    QString plain = word.toString();
    if (std::any_of(plain.cbegin(), plain.cend(), [](QChar c) { return isPartOrTwin(c.unicode()); }))
        plain = AdjustDiacriticalSymbols(plain).normalized(QString::NormalizationForm_C);
    // Printed texts have one sign for "fi".
    for (qsizetype i = plain.size() - 1; i >= 0; --i)
        if (isBetween(plain[i].unicode(), 0xFB00, 0xFB06))
            plain.replace(i, 1, plain[i].decomposition());

    char16_t previous = 0;
    for (QChar& c : plain) {
        c = plainSign(c.unicode());
        if (c == u'-' && isHebrew(previous))
            c = maqaf;
        previous = c.unicode();
    }

    while (!plain.isEmpty() && isEdge(plain.back().unicode()))
        plain.chop(1);
    while (!plain.isEmpty() && isEdge(plain.front().unicode()))
        plain.remove(0, 1);
    return plain;
}

CaseFolding::CaseFolding()
    : m_letters(letters())
{
}

const CaseFolding::Letters& CaseFolding::letters()
{
    static const Letters table = [] {
        Letters letters;
        for (std::size_t c = 0; c < letters.size(); ++c)
            letters[c] = QChar(char16_t(c)).toLower().unicode();
        letters[u'\u03C2'] = u'\u03C3'; // sigma
        // Turkish: the small and the capital letter of which "I" and "i" are the others.
        letters[u'\u0131'] = letters[u'\u0130'] = u'i';
        // Whoever types Hebrew with Latin letters has no keys for these.
        for (const char16_t finalHebrew : {u'\u05DA', u'\u05DD', u'\u05DF', u'\u05E3', u'\u05E5'})
            letters[finalHebrew] = finalHebrew + 1;
        return letters;
    }();
    return table;
}

QString wordKey(QStringView word, WordMatching matching)
{
    QString key = plainWord(word);
    // Dictionaries show by hyphens how a Greek word is put together.
    if (key.contains(u'-') && key.back().script() == QChar::Script_Greek)
        key.remove(u'-');
    if (!matching.diacritics)
        key = FoldDiacritics(std::move(key));
    else if (std::ranges::any_of(key, [](QChar c) {
                 return c.script() == QChar::Script_Greek;
             })) // a matter of the next word, not of this one
        key =
            key.normalized(QString::NormalizationForm_D).replace(grave, acute).normalized(QString::NormalizationForm_C);
    if (!matching.caseSensitive) {
        const CaseFolding fold;
        for (QChar& c : key)
            c = fold(c.unicode());
        // Some accents are part of a small letter but not of its capital.
        if (matching.diacritics)
            key = key.normalized(QString::NormalizationForm_C);
    }
    return key;
}

} // namespace lm
