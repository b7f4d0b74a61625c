#pragma once

#include <QByteArray>
#include <QString>
#include <QStringDecoder>

#include <optional>
#include <span>
#include <string_view>

namespace lm
{

/// Rich text, piece by piece: braces, control words, and text whose characters may be written in any of the format's
/// ways. What a word means, and which ones may be passed over, is up to the reader.
class RtfTokens
{
public:
    enum class Kind { End, GroupStart, GroupEnd, Word, Text };

    /// Letters that are written as a word or a sign behind a backslash.
    struct NamedLetter {
        QByteArrayView name;
        QStringView text;
    };
    /// As pages show them: blanks and hyphens of any kind are alike.
    static std::span<const NamedLetter> pageLetters();

    /// The text outlives its tokens.
    explicit RtfTokens(QByteArrayView rtf, std::span<const NamedLetter> letters = pageLetters());

    Kind next();

    std::string_view word() const { return {m_word.data(), static_cast<std::size_t>(m_word.size())}; }
    /// The number behind the word.
    int parameter(int absent) const { return m_parameter.value_or(absent); }
    /// Marked with \*: a reader that doesn't know the word passes over its whole group.
    bool isOptional() const { return m_isOptional; }
    /// What follows the word "bin".
    QByteArrayView binary() const { return m_binary; }
    const QString& text() const { return m_text; }
    /// Whether letters are written as such, and never as bytes that a font turns into them.
    bool isUtf8() const { return m_encoding == Encoding::Utf8; }

    /// Goes on behind the group that is open.
    void skipGroup();

private:
    enum class Encoding { Windows1252, Utf8, Other };

    bool readCharacter();
    bool readNamedLetter(QByteArrayView name);
    void readByte();
    void readPlainText();
    void readWord();
    void readNumber();
    void chooseEncoding();
    void setEncoding(const char* name);
    void skipStandIns();
    QString decode(QByteArrayView bytes);
    char at(qsizetype position) const { return position < m_rtf.size() ? m_rtf[position] : '\0'; }

    const QByteArrayView m_rtf;
    const std::span<const NamedLetter> m_letters;
    qsizetype m_at = 0;
    QByteArrayView m_word;
    std::optional<int> m_parameter;
    QByteArrayView m_binary;
    QString m_text;
    Encoding m_encoding = Encoding::Windows1252;
    QStringDecoder m_decoder;
    int m_standIns = 0; ///< characters for older readers behind each \u
    bool m_isOptional = false;
};

} // namespace lm
