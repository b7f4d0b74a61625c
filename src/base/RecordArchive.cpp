/*
 * Turns a record into XML text and back. ArchiveWriter appends to one string: values go between
 * open() and close(), the constructor opens the element of the record, and finish(), called once
 * and last, closes it. ArchiveReader mends the text before parsing, keeps the tree for its whole
 * life and looks up members below m_element, which moves inward while a member is read. Faults
 * found on the way are counted for isDamaged().
 */
#include "base/RecordArchive.h"

#include <libxml/tree.h>

namespace lm
{

namespace
{

constexpr QByteArrayView closingLine = "</boost_serialization>";

/// Neither XML nor any reader of it knows a way to write these.
bool isForbidden(char c)
{
    return static_cast<unsigned char>(c) < 0x20 && c != '\t' && c != '\n' && c != '\r';
}

/// What a parser can get through: no bytes that end its work, and the last line, which stored texts often lack.
QByteArray makeReadable(QByteArrayView text, bool& damaged)
{
    // Entries of the user archive end with a zero byte.
    while (text.endsWith('\0'))
        text.chop(1);
    QByteArray readable = QString::fromUtf8(text).toUtf8();
    std::replace_if(readable.begin(), readable.end(), isForbidden, '?');
    // Compared before the rewriting below, so that neither the numbered characters nor an added
    // last line count as damage. A byte that is no UTF-8 does, since decoding puts a replacement
    // character in its place.
    damaged = readable != text;
    // Behind a fault, the parser drops the characters that are written by name.
    for (const auto& [name, number] :
         {std::pair("&lt;", "&#60;"), std::pair("&gt;", "&#62;"), std::pair("&amp;", "&#38;"),
          std::pair("&quot;", "&#34;"), std::pair("&apos;", "&#39;")})
        readable.replace(name, number);
    if (!readable.trimmed().endsWith(closingLine))
        readable += closingLine;
    return readable;
}

xmlNode* nextElement(xmlNode* node, const char* name)
{
    // The node passed in is a candidate itself, so whoever wants the next match passes node->next,
    // as items() does.
    while (node && (node->type != XML_ELEMENT_NODE || qstrcmp(reinterpret_cast<const char*>(node->name), name) != 0))
        node = node->next;
    return node;
}

xmlNode* findAnywhere(xmlNode* first, const char* name)
{
    xmlNode* found = nextElement(first, name);
    for (xmlNode* node = first; node && !found; node = node->next) {
        if (node->type == XML_ELEMENT_NODE)
            found = findAnywhere(node->children, name);
    }
    return found;
}

} // namespace

ArchiveWriter::ArchiveWriter(const char* record)
    : m_text("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\" ?>\n"
             "<!DOCTYPE boost_serialization>\n"
             "<boost_serialization signature=\"serialization::archive\" version=\"3\">")
    , m_record(record)
{
    open(record);
}

QByteArray ArchiveWriter::finish()
{
    close(m_record);
    return m_text + '\n' + closingLine.toByteArray() + '\n';
}

void ArchiveWriter::open(const char* name)
{
    m_text += '\n' + QByteArray(m_depth++, '\t') + '<' + name + '>';
    m_holdsElements = false;
}

void ArchiveWriter::close(const char* name)
{
    --m_depth;
    // Only an element that holds others gets its end tag on a line of its own. After plain text,
    // the line break and tabs would become part of the value.
    if (m_holdsElements)
        m_text += '\n' + QByteArray(m_depth, '\t');
    m_text += QByteArray("</") + name + '>';
    m_holdsElements = true;
}

void ArchiveWriter::writeText(QByteArrayView text)
{
    for (const char c : text) {
        switch (c) {
        case '<':
            m_text += "&lt;";
            break;
        case '>':
            m_text += "&gt;";
            break;
        case '&':
            m_text += "&amp;";
            break;
        case '"':
            m_text += "&quot;";
            break;
        case '\'':
            m_text += "&apos;";
            break;
        case '\r': // else readers make a line feed of it
            m_text += "&#13;";
            break;
        default:
            if (!isForbidden(c))
                m_text += c;
        }
    }
}

ArchiveReader::ArchiveReader(QByteArrayView text, const char* record)
{
    bool replaced = false;
    bool faulty = false;
    m_document = parseXml(makeReadable(text, replaced), XmlFaults::repair, &faulty);
    m_faults = replaced || faulty;

    xmlNode* const root = m_document ? xmlDocGetRootElement(m_document.get()) : nullptr;
    m_record = root ? nextElement(root->children, record) : nullptr;
    // In a damaged text the tag of the record may be lost; the root then stands in for it.
    if (!m_record && isDamaged())
        m_record = root;
    m_element = m_record;
}

xmlNode* ArchiveReader::find(const char* name) const
{
    xmlNode* const element = nextElement(m_element->children, name);
    // A damaged tag moves what follows it to another depth.
    const bool mayHaveMoved = !element && isDamaged() && m_element == m_record;
    // Only members of the record itself are searched for everywhere. Within a nested element, the
    // search could hit the same name in another place, such as the "first" of a different pair.
    return mayHaveMoved ? findAnywhere(xmlDocGetRootElement(m_document.get()), name) : element;
}

std::vector<xmlNode*> ArchiveReader::items() const
{
    std::vector<xmlNode*> items;
    for (xmlNode* node = nextElement(m_element->children, "item"); node; node = nextElement(node->next, "item"))
        items.push_back(node);
    return items;
}

QByteArray ArchiveReader::text() const
{
    // libxml2 allocates this copy, which has to be freed here.
    xmlChar* const content = xmlNodeGetContent(m_element);
    const QByteArray text(reinterpret_cast<const char*>(content));
    xmlFree(content);
    return text;
}

} // namespace lm
