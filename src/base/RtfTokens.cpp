#include "base/RtfTokens.h"

#include "base/CodePages.h"

#include <array>

namespace lm
{

namespace
{

constexpr RtfTokens::NamedLetter lettersOfPages[] = {
    {"tab", u"\t"},
    {"rquote", u"\u2019"},
    {"lquote", u"\u2018"},
    {"ldblquote", u"\u201C"},
    {"emdash", u"\u2014"},
    {"endash", u"\u2013"},
    {"rdblquote", u"\u201D"},
    {"bullet", u"\u2022"},
    {"emspace", u" "},
    {"enspace", u" "},
    {"rtlmark", u"\u200F"},
    {"ltrmark", u"\u200E"},
    {"zwj", u"\u200D"},
    {"zwnj", u"\u200C"},
    {"~", u"\u00A0"},
    {"-", u""}, // stands at the end of a line only
    {"_", u"\u2013"},
    {"\\", u"\\"},
    {"{", u"{"},
    {"}", u"}"},
};

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

/// Bytes that stand for themselves; control characters mean nothing in rich text.
bool isPlain(char c)
{
    return (static_cast<unsigned char>(c) >= ' ' && c != '\\' && c != '{' && c != '}') || c == '\t';
}

} // namespace

std::span<const RtfTokens::NamedLetter> RtfTokens::pageLetters()
{
    return lettersOfPages;
}

RtfTokens::RtfTokens(QByteArrayView rtf, std::span<const NamedLetter> letters)
    : m_rtf(rtf)
    , m_letters(letters)
{
}

RtfTokens::Kind RtfTokens::next()
{
    m_text = QString();
    m_isOptional = false;
    while (m_at < m_rtf.size()) {
        const char c = m_rtf[m_at];
        if (isPlain(c)) {
            readPlainText();
        } else if (c == '\\') {
            if (readCharacter())
                continue;
            if (!m_text.isEmpty())
                return Kind::Text;
            readWord();
            if (!m_word.isEmpty())
                return Kind::Word;
        } else if (c != '{' && c != '}') {
            // Line breaks and other control characters are dropped without ending the text, so
            // "a", a line feed and "b" give "ab".
            ++m_at;
        } else if (m_text.isEmpty()) {
            ++m_at;
            return c == '{' ? Kind::GroupStart : Kind::GroupEnd;
        } else {
            return Kind::Text;
        }
    }
    return m_text.isEmpty() ? Kind::End : Kind::Text;
}

void RtfTokens::readPlainText()
{
    const qsizetype start = m_at;
    while (m_at < m_rtf.size() && isPlain(m_rtf[m_at]))
        ++m_at;
    const QByteArrayView bytes = m_rtf.sliced(start, m_at - start);
    if (m_text.isEmpty())
        m_text = decode(bytes);
    else
        m_text += decode(bytes);
}

/// A character that is written with a backslash. False, with nothing read, when it is a word or the mark of one.
bool RtfTokens::readCharacter()
{
    const char c = at(m_at + 1);
    if (isLetter(c)) {
        const qsizetype start = m_at;
        readNumber();
        if (m_word == "u" && m_parameter) {
            m_text += QChar(static_cast<char16_t>(*m_parameter));
            skipStandIns();
            return true;
        }
        if (readNamedLetter(m_word))
            return true;
        m_at = start;
        return false;
    }
    if (c == '*')
        return false;
    m_at += 2;
    if (c == '\'')
        readByte();
    else
        readNamedLetter({&c, 1});
    return true;
}

bool RtfTokens::readNamedLetter(QByteArrayView name)
{
    const auto found = std::ranges::find(m_letters, name, &NamedLetter::name);
    if (found == m_letters.end())
        return false;
    m_text += found->text;
    return true;
}

/// Two hexadecimal digits.
void RtfTokens::readByte()
{
    // With fewer than two bytes left, the empty view gives 0, as does what is no number, and
    // nothing is added. m_at may then lie behind the end, which at() and the loops allow for.
    const QByteArrayView digits = m_rtf.sliced(std::min(m_at, m_rtf.size())).first(at(m_at + 1) ? 2 : 0);
    const char byte = static_cast<char>(digits.toInt(nullptr, 16));
    m_at += 2;
    if (byte == '\x80' || byte == '\x81')
        m_text += byte == '\x80' ? u'\u02BD' : u'\u02BC'; // the breathings of Hebrew in Latin letters
    else if (byte != 0)
        m_text += m_encoding == Encoding::Other ? decode({&byte, 1}) : fromWindows1252({&byte, 1});
}

void RtfTokens::readWord()
{
    m_word = {};
    while (at(m_at) == '\\' && at(m_at + 1) == '*') {
        m_isOptional = true;
        m_at += 2;
        while (m_at < m_rtf.size() && !isPlain(m_rtf[m_at]) && static_cast<unsigned char>(m_rtf[m_at]) < ' ')
            ++m_at;
    }
    if (at(m_at) != '\\' || !isLetter(at(m_at + 1)))
        return;
    readNumber();
    m_binary = {};
    if (m_word == "bin") {
        // Raw bytes may contain braces and backslashes, so they are taken out whole. The length is
        // cut to what is left: \bin500 with 20 bytes remaining takes 20.
        const qsizetype size = std::clamp<qsizetype>(parameter(0), 0, m_rtf.size() - m_at);
        m_binary = m_rtf.sliced(m_at, size);
        m_at += size;
    } else {
        chooseEncoding();
    }
}

/// The word at the backslash with its number, and the blank that ends it.
void RtfTokens::readNumber()
{
    const qsizetype start = ++m_at;
    while (isLetter(at(m_at)))
        ++m_at;
    m_word = m_rtf.sliced(start, m_at - start);
    m_parameter.reset();
    // A hyphen belongs to the word only before a digit: \li-360 has the number -360, while the
    // hyphen of "\par-" stays text.
    const bool isNegative = at(m_at) == '-' && isDigit(at(m_at + 1));
    m_at += isNegative ? 1 : 0;
    if (isDigit(at(m_at))) {
        qint64 number = 0;
        for (; isDigit(at(m_at)); ++m_at)
            number = std::min<qint64>(number * 10 + (m_rtf[m_at] - '0'), std::numeric_limits<int>::max());
        m_parameter = static_cast<int>(isNegative ? -number : number);
    }
    // Only one blank is the word's own; a second one is text.
    if (const char end = at(m_at); m_at < m_rtf.size() && (end == ' ' || end == '\n' || end == '\r' || end == '\t'))
        ++m_at;
}

void RtfTokens::chooseEncoding()
{
    if (m_word == "uc") {
        m_standIns = std::clamp(parameter(1), 0, 8);
    } else if (m_word == "utfeight") {
        m_encoding = Encoding::Utf8;
    } else if (m_word == "mac") {
        setEncoding("macintosh");
    } else if (m_word == "pc") {
        setEncoding("cp437");
    } else if (m_word == "pca") {
        setEncoding("cp850");
    } else if (m_word == "ansicpg" && m_parameter) {
        if (*m_parameter == 65001)
            m_encoding = Encoding::Utf8;
        else if (*m_parameter != 1252 && *m_parameter != 0)
            setEncoding("cp" + QByteArray::number(*m_parameter));
    }
}

void RtfTokens::setEncoding(const char* name)
{
    m_decoder = QStringDecoder(name);
    m_encoding = m_decoder.isValid() ? Encoding::Other : Encoding::Windows1252;
}

/// A text that announces stand-ins has that many characters for readers who don't know \u.
void RtfTokens::skipStandIns()
{
    for (int i = 0; i < m_standIns && m_at < m_rtf.size(); ++i) {
        if (isPlain(m_rtf[m_at]))
            ++m_at;
        else if (m_rtf[m_at] == '\\' && at(m_at + 1) == '\'')
            m_at = std::min(m_at + 4, m_rtf.size());
        else
            return;
    }
}

QString RtfTokens::decode(QByteArrayView bytes)
{
    switch (m_encoding) {
    case Encoding::Utf8:
        return QString::fromUtf8(bytes);
    case Encoding::Other:
        // The decoder keeps its state between calls, so a character of two bytes may come in two
        // pieces, each written with \'.
        return m_decoder.decode(bytes);
    case Encoding::Windows1252:
        break;
    }
    return fromWindows1252(bytes);
}

void RtfTokens::skipGroup()
{
    // Depth starts at 1 for the group already open. Going through next() keeps braces in binary
    // data uncounted, and words inside still change the encoding.
    for (int depth = 1; depth > 0;) {
        const Kind kind = next();
        if (kind == Kind::End)
            return;
        depth += kind == Kind::GroupStart ? 1 : kind == Kind::GroupEnd ? -1 : 0;
    }
}

} // namespace lm
