/*
 * Writes texts with their languages as bytes and reads them back, in two forms. storedText() has
 * fixed widths and can hold several languages; Compress() takes one language and writes the upper
 * byte of its characters once for each stretch that shares it. Both readers return an empty text
 * when the bytes don't fit their form.
 */
#include "lmglyph/StoredText.h"

#include <QDataStream>

namespace lm
{

namespace
{

/// Numbers are little-endian.
class Stream : public QDataStream
{
public:
    template <class... Device>
    explicit Stream(Device... device)
        : QDataStream(device...)
    {
        // QDataStream is big-endian unless told otherwise.
        setByteOrder(LittleEndian);
    }
};

} // namespace

QByteArray storedText(const cLanguageString& text)
{
    QByteArray bytes;
    Stream stream(&bytes, QIODevice::WriteOnly);
    // "ab" in English becomes 02 00 00 00, 09 04, 61 00 62 00.
    stream << quint32(text.GetLength()) << text.GetLanguage();
    for (const QChar c : text.text())
        stream << quint16(c.unicode());
    // Language 0 in the header announces one language for each character, behind all the letters.
    for (qsizetype i = 0; text.GetLanguage() == 0 && i < text.GetLength(); ++i)
        stream << text.languageAt(i);
    return bytes;
}

cLanguageString fromStoredText(QByteArrayView bytes)
{
    Stream stream(QByteArray::fromRawData(bytes.data(), bytes.size()));
    quint32 length = 0;
    quint16 language = 0;
    stream >> length >> language;
    // The header takes 6 bytes. Since the size must fit exactly, a wrong length can't start a long
    // loop; qint64 keeps the product from overflowing.
    if (stream.status() != QDataStream::Ok || bytes.size() - 6 != qint64(length) * (language == 0 ? 4 : 2))
        return {};
    const auto read = [&stream] {
        quint16 number = 0;
        stream >> number;
        return number;
    };
    QString letters;
    for (quint32 i = 0; i < length; ++i)
        letters += QChar(read());
    if (language != 0)
        return {letters, language};
    cLanguageString text;
    // Equal neighbours merge again in operator+=.
    for (const QChar letter : letters)
        text += cLanguageString(letter, read());
    return text;
}

QByteArray Compress(const cLanguageString& text)
{
    if (text.GetLanguage() == 0)
        return {};
    QByteArray bytes;
    Stream(&bytes, QIODevice::WriteOnly) << text.GetLanguage();
    for (QStringView rest = text.text(); !rest.isEmpty();) {
        const auto sameHalf = [&rest](QChar c) { return c.row() == rest[0].row(); };
        const auto end = std::find_if_not(rest.begin(), rest.end(), sameHalf);
        // The count is one byte, and 0 marks the end, so 300 alike become 255 and 45.
        const QStringView run = rest.first(std::min<qsizetype>(end - rest.begin(), 255));
        bytes.append(char(run.size())).append(char(run[0].row()));
        for (const QChar c : run)
            bytes.append(char(c.cell()));
        rest = rest.sliced(run.size());
    }
    return bytes.append('\0');
}

cLanguageString Uncompress(QByteArrayView bytes)
{
    quint16 language = 0;
    Stream(QByteArray::fromRawData(bytes.data(), bytes.size())) >> language;
    QString text;
    for (qsizetype at = sizeof language; at < bytes.size() && DiriLangIdToLanguageDatum(language);) {
        const qsizetype count = uchar(bytes[at]);
        // Only this zero leads to a result.
        if (count == 0)
            return {text, language};
        // This covers the upper byte too, as the count is at least 1.
        if (at + 2 + count > bytes.size())
            break;
        for (const char cell : bytes.sliced(at + 2, count))
            text += QChar(uchar(cell), uchar(bytes[at + 1]));
        at += 2 + count;
    }
    return {};
}

} // namespace lm
