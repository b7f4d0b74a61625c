/*
 * Reads rich or plain text into a document and writes part of a document in the form asked for.
 * readText judges by the first bytes and hands rich text to RtfReader. writeText uses RtfWriter
 * for rich text and forVisibleText for plain, and makes UTF-16 out of UTF-8 as its last step.
 */
#include "richtext/TextForms.h"

#include "lmglyph/Characters.h"
#include "richtext/RtfReader.h"
#include "richtext/RtfWriter.h"

#include "base/CodePages.h"

#include <QStringEncoder>

namespace lm::rich
{

namespace
{

constexpr QStringView richStart = u"{\\rtf";

/// In the bytes that older programs show with a font of the language.
QByteArray toLegacy(quint16 language, QString text)
{
    text.replace(u'\u2002', u' ').replace(u'\u2003', u' ').replace(u'\u2011', u'-');
    const LanguageDatum* datum = DiriLangIdToLanguageDatum(language);
    if (!datum || datum->codes.empty())
        return toWindows1252(text);
    const QString letters = Decompose(text);
    QByteArray bytes;
    // Takes the first candidate and moves on by the letters it stands for. The length must be at
    // least 1, or the loop would not end.
    for (QStringView rest = letters; !rest.isEmpty();) {
        const LegacyBytes next = MapUnicodeToASCII(language, rest);
        bytes += next.candidates.front();
        rest = rest.sliced(next.length);
    }
    return bytes;
}

/// Calls with each piece in one language.
template <class Take>
void forVisibleText(const Document& document, Part part, Take take)
{
    // A run may reach beyond the part, so its end is cut. Hidden runs are left out, pictures
    // vanish, and each mark for a break becomes a newline.
    for (qsizetype at = part.start; at < part.end;) {
        const auto& run = document.characters.at(at);
        const qsizetype end = std::min(run.end, part.end);
        if (!run.format.isHidden) {
            QString text = document.text.sliced(at, end - at).remove(Mark::picture);
            for (const QChar mark :
                 {Mark::sectionEnd, Mark::rowEnd, Mark::cellEnd, Mark::lineBreak, Mark::paragraphEnd})
                text.replace(mark, u'\n');
            take(run.format.isCapitals ? text.toUpper() : text, document.languageAt(at));
        }
        at = end;
    }
}

} // namespace

Document readPlainText(const QString& text)
{
    QString lines = withoutMarks(text);
    // "a\r\nb" becomes two paragraphs.
    lines.remove(u'\r').replace(u'\n', Mark::paragraphEnd);
    Document document;
    document.append(lines, {});
    return document;
}

Document readText(QByteArrayView text)
{
    // UTF-16 is known by its byte order mark or by a zero second byte, as in 7B 00 for a brace.
    const bool isWide = text.size() > 1 && (text[1] == '\0' || (text[0] == '\xFF' && text[1] == '\xFE'));
    if (!isWide && text.startsWith(richStart.toLatin1()))
        return RtfReader(text).read();
    QStringDecoder decoder(isWide ? QStringDecoder::Utf16LE : QStringDecoder::Utf8);
    const QString letters = decoder(text);
    // The letters are turned into UTF-8, so utfeight goes in right behind the brace to say so.
    if (isWide && letters.startsWith(richStart))
        return RtfReader("{\\utfeight" + letters.sliced(1).toUtf8()).read();
    // One invalid UTF-8 sequence is enough to have the whole text read as Windows-1252.
    return readPlainText(!isWide && decoder.hasError() ? fromWindows1252(text) : letters);
}

QByteArray writeText(const Document& document, Part part, FORMAT format, const QByteArray& banner)
{
    QByteArray bytes;
    if (format.isRich) {
        // Rich text for UTF-16 is written as UTF-8 first and converted below.
        const auto letters = format.letters == FORMAT::OneByte ? RtfWriter::Letters::Ascii : RtfWriter::Letters::Utf8;
        bytes = RtfWriter(document, letters).write(part, banner);
    } else if (format.letters == FORMAT::OneByte) {
        forVisibleText(document, part,
                       [&](const QString& text, quint16 language) { bytes += toLegacy(language, text); });
    } else {
        bytes = plainText(document, part).toUtf8();
    }
    if (format.letters != FORMAT::Utf16)
        return bytes;
    return QStringEncoder(QStringEncoder::Utf16LE)(QString::fromUtf8(bytes));
}

QString plainText(const Document& document, Part part)
{
    QString all;
    forVisibleText(document, part, [&all](const QString& text, quint16) { all += text; });
    return all;
}

} // namespace lm::rich
