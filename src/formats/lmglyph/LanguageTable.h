#pragma once

#include <QString>

#include <span>

namespace lm
{

/// The numbers by which DODI books know their languages. Text without one is English.
namespace LanguageId
{
enum : quint16 {
    English = 0x0409,
    Greek = 0x0217,
    Hebrew = 0x000D,
    Latin = 0x0227,
    French = 0x000C,
    German = 0x0007,
    Spanish = 0x000A,
    Transliterated = 0x824C, ///< whatever language it is
    Lemma = 0x8617,
    Morphology = 0x8A17
};
}

/// In older books a letter is one byte, which a font of the language turned into what people saw.
struct LegacyCode {
    char code;
    QStringView text;
};

struct LanguageDatum {
    quint16 id;
    QStringView displayName;
    QStringView diriName;              ///< in texts of several languages: "<Greek:"
    std::span<const LegacyCode> codes; ///< all others are Windows-1252
};

/// Null for a number that no language has.
const LanguageDatum* DiriLangIdToLanguageDatum(quint16 id);
/// 0 when no language has the name. Any that begins with "Trans" is a transliteration.
quint16 DiriLanguageStringToDiriLangId(QStringView name);

/// Of a letter in a text without languages; marks and blanks belong to the one before them.
quint16 languageOfLetter(QChar letter, quint16 previous = LanguageId::English);

QString MapTextImport(quint16 language, QByteArrayView text);
/// The same where the bytes have been taken for letters of Windows-1252.
QString fromLegacyFont(quint16 language, const QString& text);

/// The bytes that may stand for the start of a text, and how much of it they cover.
struct LegacyBytes {
    QByteArray candidates;
    qsizetype length = 1;
};
/// The text is decomposed.
LegacyBytes MapUnicodeToASCII(quint16 language, QStringView text);

/// Fonts of older books that made such letters of bytes. What has them is shown with the program's own.
bool isLegacyFace(const QString& face);
inline const QString ancientFace = QStringLiteral("LMGreekHebrew");

} // namespace lm
