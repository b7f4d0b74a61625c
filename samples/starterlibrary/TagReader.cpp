/*
 * Cuts a fragment into marks and texts by moving a view along its bytes. Names, attributes and the
 * rest stay views, and only text() makes a decoded copy, so the bytes must outlive the reader.
 */
#include "starterlibrary/TagReader.h"

#include "words/LinkText.h"

namespace lm
{

bool TagReader::next()
{
    if (m_rest.isEmpty())
        return false;
    const qsizetype mark = m_rest.indexOf('<');
    const qsizetype end = mark == 0 ? m_rest.indexOf('>') : -1;
    if (end < 0) { // text up to the next mark, or a "<" that opens none
        const qsizetype length = mark > 0 ? mark : m_rest.size();
        m_name = {};
        m_content = m_rest.first(length);
        m_rest = m_rest.sliced(length);
        return true;
    }
    const QByteArrayView inside = m_rest.first(end).sliced(1);
    m_rest = m_rest.sliced(end + 1);
    // The search starts at the second character, so the slash of "/w" stays in the name, while
    // "lb/" gives "lb".
    const auto nameEnd = std::find_if(inside.begin() + 1, inside.end(),
                                      [](char c) { return c == ' ' || c == '/' || c == '\n' || c == '\t'; });
    m_name = inside.first(nameEnd - inside.begin());
    m_content = inside.sliced(m_name.size());
    return true;
}

QString TagReader::text() const
{
    QString text = QString::fromUtf8(m_content);
    if (text.contains(u'&')) {
        text.replace("&lt;", "<");
        text.replace("&gt;", ">");
        text.replace("&quot;", "\"");
        text.replace("&apos;", "'");
        text.replace("&amp;", "&");
        text = DecodeHtmlEntities(text); // some texts have them masked twice
    }
    return text;
}

QByteArrayView TagReader::attribute(QByteArrayView name) const
{
    for (qsizetype at = m_content.indexOf(name); at >= 0; at = m_content.indexOf(name, at + 1)) {
        const qsizetype value = at + name.size() + 2;
        // The blank before and the equals sign behind keep a search for "n" from stopping inside
        // "canonical". In the content ' n="3"' the name is at 1, the value at 4 and its end at 5.
        if (at > 0 && m_content[at - 1] == ' ' && m_content.sliced(at + name.size()).startsWith("=\"")) {
            const qsizetype end = m_content.indexOf('"', value);
            return end < 0 ? QByteArrayView() : m_content.first(end).sliced(value);
        }
    }
    return {};
}

} // namespace lm
