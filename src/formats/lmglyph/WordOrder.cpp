/*
 * Puts the words of a concordance in order and tells how alike two Greek words are. ConcordCompare
 * turns both words into keys without marks and compares those by code unit, while GreekIsEq walks
 * along the two words themselves and notes which one has marks the other lacks. Neither keeps any
 * state.
 */
#include "lmglyph/WordOrder.h"

#include "lmglyph/LanguageTable.h"

namespace lm
{

namespace
{

bool isBetween(char16_t c, char16_t first, char16_t last)
{
    return c >= first && c <= last;
}

/// Wider than the marks themselves: capitals with an accent are left out with them.
bool isGreekDiacritic(char16_t c)
{
    return isBetween(c, 0x132, 0x390);
}

bool isHebrewDiacritic(char16_t c)
{
    return isBetween(c, 0x3E1, 0x5CF);
}

char16_t greekLetterWithoutDiacritic(char16_t c)
{
    static constexpr QStringView accented = u"ΪΫίϊάέήΰϋύόώ";
    static constexpr QStringView plain = u"ΙΥιιαεηυυυοω";
    const qsizetype found = accented.indexOf(QChar(c));
    return found < 0 ? c : plain[found].unicode();
}

} // namespace

QString concordanceKey(quint16 language, QStringView word)
{
    const bool isGreek = language == LanguageId::Greek || language == LanguageId::Lemma;
    const bool isHebrew = language == LanguageId::Hebrew || language == 0x0201 || language == 0x8201;
    QString key;
    key.reserve(word.size());
    for (const QChar letter : word) {
        const char16_t c = letter.unicode();
        // Marks go before letters are replaced, so U+0301 and a ready-made Ά (U+0386) both vanish
        // from Greek, while ά (U+03AC) lies beyond the range and becomes α below. Hebrew letters,
        // from U+05D0 on, stay.
        if ((isGreek && isGreekDiacritic(c)) || (isHebrew && isHebrewDiacritic(c)))
            continue;
        if (isBetween(c, u'A', u'Z'))
            key += QChar(c + 0x20);
        else
            key += QChar(isGreek ? greekLetterWithoutDiacritic(c) : c);
    }
    return key;
}

int ConcordCompare(quint16 language, QStringView a, QStringView b)
{
    return concordanceKey(language, a).compare(concordanceKey(language, b));
}

LMEqType GreekIsEq(QStringView a, QStringView b, Qt::CaseSensitivity sensitivity)
{
    LMEqType type = LMEqType::Same;
    while (!a.isEmpty() && !b.isEmpty()) {
        if (a.first(1).compare(b.first(1), sensitivity) == 0) {
            a = a.sliced(1);
            b = b.sliced(1);
        } else if (isGreekDiacritic(b[0].unicode())) {
            b = b.sliced(1);
            // A surplus mark in a outweighs one in b: FirstHasMoreMarks replaces an earlier
            // SecondHasMoreMarks, never the other way round.
            type = type == LMEqType::Same ? LMEqType::SecondHasMoreMarks : type;
        } else if (isGreekDiacritic(a[0].unicode())) {
            a = a.sliced(1);
            type = LMEqType::FirstHasMoreMarks;
        } else {
            return LMEqType::Different;
        }
    }
    return type;
}

} // namespace lm
