/*
 * Converts between Unicode and bytes in which a tag with a language's name switches the code table
 * for what follows; English holds until the first tag. Both writers share writeTagged and differ
 * where a letter has several codes: LangToTaggedString picks one, LangToPackagedString leaves a
 * placeholder and puts the codes behind the text. TaggedStringToLang has withoutChoices settle
 * these first, so that the codes at the end aren't read as text.
 */
#include "voldata/TaggedText.h"

#include "base/CodePages.h"
#include "lmglyph/LanguageTable.h"

#include <algorithm>

namespace lm
{

namespace
{

constexpr char severalCodes = '\xAD';  // a letter, whose codes follow the text,
constexpr char codesOfLetter = '\xAC'; // each set behind one of these

/// The text with one code for each letter.
QByteArray withoutChoices(QByteArrayView tagged)
{
    const qsizetype letter = tagged.indexOf(severalCodes);
    const qsizetype sets = tagged.indexOf(codesOfLetter);
    // Without a placeholder ahead of the first set there is nothing to choose, and the bytes stay
    // as they are.
    if (letter < 0 || sets < letter)
        return tagged.toByteArray();
    QByteArray text = tagged.first(sets).toByteArray();
    qsizetype set = sets;
    for (char& c : text) {
        // The first placeholder takes the first code of the first set, the second that of the
        // second set, and so on. One that has no set left stays as it is.
        if (c != severalCodes || set < 0 || set + 1 >= tagged.size())
            continue;
        c = tagged[set + 1];
        set = tagged.indexOf(codesOfLetter, set + 1);
    }
    return text;
}

/// Of the codes for an accent, the one that all programs know.
char preferred(const QByteArray& codes)
{
    // Needs at least one code, as the first is taken when none of these three is there.
    const auto found = std::ranges::find_if(codes, [](char c) { return QByteArrayView("/_~").contains(c); });
    return found == codes.end() ? codes.front() : *found;
}

template <class ChooseCode>
QByteArray writeTagged(const QString& text, ChooseCode chooseCode)
{
    QByteArray tagged;
    quint16 language = LanguageId::English;
    // Composed first, so that a letter and its accent get their language together where Unicode
    // has one character for both.
    for (const QChar letter : text.normalized(QString::NormalizationForm_C)) {
        const quint16 next = languageOfLetter(letter, language);
        if (next != language)
            tagged += '<' + DiriLangIdToLanguageDatum(next)->diriName.toLatin1() + ':';
        language = next;
        if (language == LanguageId::English || letter == u' ') {
            tagged += toPlainBytes(letter);
            continue;
        }
        // Taken apart again for the mapping, which tells how many parts it used up; the loop needs
        // that to be at least 1.
        const QString parts = QString(letter).normalized(QString::NormalizationForm_D);
        for (qsizetype at = 0; at < parts.size();) {
            const LegacyBytes bytes = MapUnicodeToASCII(language, QStringView(parts).sliced(at));
            tagged += chooseCode(bytes.candidates);
            at += bytes.length;
        }
    }
    return tagged;
}

} // namespace

QString TaggedStringToLang(QByteArrayView tagged)
{
    const QByteArray text = withoutChoices(tagged);
    QString result;
    quint16 language = LanguageId::English;
    qsizetype start = 0;
    for (qsizetype tag = text.indexOf('<'); tag >= 0; tag = text.indexOf('<', tag + 1)) {
        const qsizetype colon = text.indexOf(':', tag);
        const quint16 next =
            colon < 0 ? 0 : DiriLanguageStringToDiriLangId(QString::fromLatin1(text.sliced(tag + 1, colon - tag - 1)));
        // A < that begins no known tag is text: start stays, so it is converted with the rest.
        if (next == 0)
            continue;
        // What stands before the tag is still in the old language, so it is converted before the
        // switch.
        result += MapTextImport(language, QByteArrayView(text).sliced(start, tag - start));
        language = next;
        start = colon + 1;
    }
    result += MapTextImport(language, QByteArrayView(text).sliced(start));
    return result.normalized(QString::NormalizationForm_C);
}

QByteArray toPlainBytes(const QString& text)
{
    QByteArray bytes = toWindows1252(text);
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        // Taken as a letter that Windows-1252 lacks, which gives way to its base letter: ő becomes
        // o. A real question mark comes out unchanged. This needs one byte for each QChar, or i
        // would point at another letter.
        if (bytes[i] == '?')
            bytes[i] = toWindows1252(text.sliced(i, 1).normalized(QString::NormalizationForm_D).first(1)).front();
    }
    return bytes;
}

QByteArray LangToTaggedString(const QString& text)
{
    return writeTagged(text, preferred);
}

QByteArray LangToPackagedString(const QString& text)
{
    QByteArray sets;
    const QByteArray tagged = writeTagged(text, [&sets](const QByteArray& codes) {
        // Codes are asked for in the order of the text, so the sets line up with the placeholders
        // that withoutChoices fills.
        if (codes.size() > 1)
            sets += codesOfLetter + codes;
        return codes.size() > 1 ? severalCodes : codes.front();
    });
    return tagged + sets;
}

} // namespace lm
