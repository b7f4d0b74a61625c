/*
 * Turns escaped text back into plain characters: percent escapes become bytes, the bytes are read
 * as UTF-8, and entities in the result are replaced. DecodeLinkText() runs the steps in this
 * order; the first and the last can be used alone. lm::entityAt() recognises one entity at the
 * start of a text, and DecodeHtmlEntities() steps through a whole text with it.
 */
#include "words/LinkText.h"

namespace
{

int hexValue(char digit)
{
    if (digit >= '0' && digit <= '9')
        return digit - '0';
    // Setting 0x20 makes a capital ASCII letter small, so "F" and "f" both give 15.
    const char letter = digit | 0x20;
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : 0;
}

char32_t namedCharacter(QStringView name)
{
    static const QHash<QString, char32_t> characters = {
        {QStringLiteral("quot"), U'"'}, {QStringLiteral("amp"), U'&'},  {QStringLiteral("lt"), U'<'},
        {QStringLiteral("gt"), U'>'},   {QStringLiteral("circ"), U'^'}, {QStringLiteral("tilde"), U'~'}};
    return characters.value(name.toString().toLower());
}

/// What follows "#": a decimal number, or a hexadecimal one after "x".
char32_t numberedCharacter(QStringView number)
{
    const bool isHex = number.startsWith(u'x', Qt::CaseInsensitive);
    bool isNumber = false;
    const uint code = number.sliced(isHex ? 1 : 0).toUInt(&isNumber, isHex ? 16 : 10);
    const bool isCharacter = isNumber && code > 0 && code <= QChar::LastValidCodePoint && !QChar::isSurrogate(code);
    // U+FFFD isn't 0, so a bad number is replaced by a sign and doesn't count as an unknown name.
    return isCharacter ? code : U'\uFFFD';
}

} // namespace

QString DecodeLinkText(QByteArrayView text)
{
    // The bytes have to be complete before UTF-8 is read: "%C3%A9" is two escapes but one letter,
    // "é".
    return DecodeHtmlEntities(QString::fromUtf8(PercentDecode(text)));
}

QByteArray PercentDecode(QByteArrayView text)
{
    QByteArray bytes;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const bool isEscape = text[i] == '%' && i + 2 < text.size();
        bytes += isEscape ? char(hexValue(text[i + 1]) * 16 + hexValue(text[i + 2])) : text[i];
        if (isEscape)
            i += 2;
    }
    return bytes;
}

QString DecodeHtmlEntities(QStringView text)
{
    QString decoded;
    for (qsizetype i = 0; i < text.size();) {
        const lm::Entity entity = lm::entityAt(text.sliced(i));
        if (entity.character)
            decoded += QString::fromUcs4(&entity.character, 1);
        else if (!entity.length)
            decoded += text[i];
        // Goes on behind the whole entity, so nothing is decoded twice: "&amp;lt;" gives "&lt;".
        i += entity.character ? entity.length : 1;
    }
    return decoded;
}

lm::Entity lm::entityAt(QStringView text)
{
    if (text.isEmpty() || text[0] != u'&')
        return {};
    const bool isNumbered = text.size() > 1 && text[1] == u'#';
    const qsizetype start = isNumbered ? 2 : 1;
    qsizetype end = start;
    while (end < text.size() && text[end].unicode() < 0x80 && text[end].isLetterOrNumber())
        ++end;
    if (end == start || end == text.size() || text[end] != u';')
        return {};
    const QStringView name = text.sliced(start, end - start);
    // In "&#x41;" the ";" is at 5, so the length is 6, and "x41" gives "A".
    return {end + 1, isNumbered ? numberedCharacter(name) : namedCharacter(name)};
}
