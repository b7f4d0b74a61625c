/*
 * Converts between one-byte font codes and Unicode Greek by two tables: letters by their place in
 * a 26-letter string, marks by the list of signs. Reading replaces code by code; writing first
 * decomposes the text, then covers the marks at each place with the longest matching sign. Mixed
 * text is cut at "<", and only parts in Greek mode go through the font conversion.
 */
#include "words/GreekFont.h"

#include <array>

namespace
{

// The place is the code: index 2 holds Ξ, so 'C' reads Ξ. A letter added or dropped would shift
// those behind it.
constexpr QStringView capitals = u"ΑΒΞΔΕΦΓΗΙϚΚΛΜΝΟΠΘΡΣΤΥϜΩΧΨΖ";     // A to Z
constexpr QStringView smallLetters = u"αβξδεφγηιςκλμνοπθρστυϝωχψζ"; // a to z

struct Sign {
    char code;
    QStringView marks;
};

/// Where two codes mean the same marks, the first is the one to write.
constexpr std::array<Sign, 19> signs = {{
    {'~', u"\u0342"},       {'|', u"\u0345"},       {'_', u"\u0300"},       {'&', u"\u0301"},
    {'/', u"\u0301"},       {'"', u"\u0308"},       {'(', u"\u0314"},       {')', u"\u0313"},
    {'%', u"\u0308\u0301"}, {'#', u"\u0314\u0301"}, {'!', u"\u0313\u0301"}, {'[', u"\u0314\u0342"},
    {']', u"\u0313\u0342"}, {'+', u"\u0308"},       {'=', u"\u0302"},       {'?', u"\u0323"},
    {':', u"\u0323"},       {';', u"\u0323"},       {'\\', u"\u0301"},
}};

const Sign* findSign(char code)
{
    const auto found = std::find_if(signs.begin(), signs.end(), [code](const Sign& sign) { return sign.code == code; });
    return found == signs.end() ? nullptr : &*found;
}

/// The sign for the most marks at the start of the text.
const Sign* findSign(QStringView text)
{
    const Sign* best = nullptr;
    for (const Sign& sign : signs) {
        // The longest match wins, so U+0308 U+0301 becomes '%' and not two signs. On equal length
        // the earlier entry stays: a lone U+0301 becomes '&', though '/' reads the same.
        if (text.startsWith(sign.marks) && (!best || sign.marks.size() > best->marks.size()))
            best = &sign;
    }
    return best;
}

char letterCode(QChar letter)
{
    if (letter == u' ' || letter == u'-')
        return letter.toLatin1();
    if (const qsizetype capital = capitals.indexOf(letter); capital >= 0)
        return char('A' + capital);
    const qsizetype small = smallLetters.indexOf(letter);
    return small >= 0 ? char('a' + small) : ' ';
}

} // namespace

QString ConvertGreekFontToUnicode(QByteArrayView text)
{
    QString greek;
    for (const char code : text) {
        if (code >= 'A' && code <= 'Z')
            greek += capitals[code - 'A'];
        else if (code >= 'a' && code <= 'z')
            greek += smallLetters[code - 'a'];
        else if (const Sign* sign = findSign(code))
            greek += sign->marks;
        else
            greek += QLatin1Char(code);
    }
    return greek;
}

QByteArray ConvertUnicodeToGreekFont(const QString& text)
{
    // The tables have no composed letters: ό must first become ο and U+0301. So λόγος gives
    // "lo&goj".
    const QString greek = text.normalized(QString::NormalizationForm_D);
    QByteArray codes;
    for (qsizetype i = 0; i < greek.size();) {
        const Sign* sign = findSign(QStringView(greek).sliced(i));
        codes += sign ? sign->code : letterCode(greek[i]);
        i += sign ? sign->marks.size() : 1;
    }
    return codes;
}

QString SplitGreekEnglishText(QByteArrayView text)
{
    static constexpr QByteArrayView greekTag = "<Greek:";
    static constexpr QByteArrayView englishTag = "<English:";

    QString result;
    bool isGreek = false;
    while (!text.isEmpty()) {
        if (text.startsWith(greekTag) || text.startsWith(englishTag)) {
            isGreek = text.startsWith(greekTag);
            text = text.sliced(isGreek ? greekTag.size() : englishTag.size());
        } else {
            // Any other "<" ends the Greek part and stays in the result.
            isGreek = isGreek && text[0] != '<';
            // Searching from 1 keeps the part from being empty, so the loop always moves on.
            const qsizetype next = text.indexOf('<', 1);
            const QByteArrayView part = next < 0 ? text : text.first(next);
            result += isGreek ? ConvertGreekFontToUnicode(part) : QString::fromUtf8(part);
            text = text.sliced(part.size());
        }
    }
    return result;
}
