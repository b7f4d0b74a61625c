#include "base/FoldDiacritics.h"

#include <array>

namespace
{

/// Letters beyond this have no accents that a search knows.
constexpr std::size_t tableSize = 0x2000;
using LetterTable = std::array<char16_t, tableSize>;
constexpr char16_t nothing = 0xFFFF; // no character has this number

bool isMark(char16_t c)
{
    return c >= 0x300 && c <= 0x36F;
}

bool isHebrewPoint(char16_t c)
{
    return c >= 0x591 && c <= 0x5C7;
}

/// Hebrew letters with built-in points; composing a text takes them apart.
bool isPointedHebrew(char16_t c)
{
    return c >= 0xFB1D && c <= 0xFB4F;
}

/// Grave, acute and circumflex, and what no language needs to tell words apart: "Noël", "Moïse", "garçon".
bool mayBeLeftOut(QChar mark, QChar letter)
{
    const bool isStress = mark >= QChar(0x300) && mark <= QChar(0x302);
    const bool isTrema = mark == QChar(0x308) && QStringLiteral("eiy").contains(letter, Qt::CaseInsensitive);
    const bool isCedilla = mark == QChar(0x327) && letter.toLower() == u'c';
    return isStress || isTrema || isCedilla;
}

/// The letter without the marks that don't count, `nothing` for such a mark itself.
char16_t withoutMarks(char16_t c)
{
    if (isMark(c) || isHebrewPoint(c))
        return nothing;
    if (QChar(c).decompositionTag() == QChar::NoDecomposition)
        return c;
    QString parts = QString(QChar(c)).normalized(QString::NormalizationForm_D);
    if (parts.size() < 2 || !parts[0].isLetter())
        return c;
    const bool isGreek = parts[0].script() == QChar::Script_Greek;
    parts.removeIf([isGreek, first = parts[0]](QChar part) {
        return isGreek ? isMark(part.unicode()) : mayBeLeftOut(part, first);
    });
    const QString letter = parts.normalized(QString::NormalizationForm_C);
    return letter.size() == 1 ? letter[0].unicode() : c;
}

const LetterTable& plainLetters()
{
    static const LetterTable table = [] {
        LetterTable letters;
        for (std::size_t c = 0; c < tableSize; ++c)
            letters[c] = withoutMarks(char16_t(c));
        return letters;
    }();
    return table;
}

} // namespace

QString FoldDiacritics(QString text)
{
    const auto isPart = [](QChar c) { return isMark(c.unicode()) || isPointedHebrew(c.unicode()); };
    if (std::any_of(text.cbegin(), text.cend(), isPart))
        text = text.normalized(QString::NormalizationForm_C);

    const LetterTable& letters = plainLetters();
    QChar* out = text.data();
    bool isJoined = false; // most words have no such letter
    for (const QChar c : std::as_const(text)) {
        const char16_t letter = c.unicode() < tableSize ? letters[c.unicode()] : c == u'\u2019' ? u'\'' : c.unicode();
        *out = letter;
        out += letter != nothing;
        isJoined |= (letter | 1) == u'œ' || (letter | 0x20) == u'æ';
    }
    text.truncate(out - text.constData());
    if (isJoined)
        for (const auto& [joined, apart] : {std::pair(u'œ', "oe"), {u'Œ', "Oe"}, {u'æ', "ae"}, {u'Æ', "Ae"}})
            text.replace(joined, QLatin1String(apart));
    return text;
}
