/*
 * Keeps a libxml2 document and reads, changes, queries and writes it with Qt's strings. Nodes are
 * handed out as bare pointers into the document's tree, so they are invalid once the document is
 * replaced. The functions for nodes accept null and answer with null, an empty text or the
 * fallback, so the result of a search that found nothing can be passed straight on.
 */
#include "base/XmlData.h"

#include "base/Resources.h"
#include "base/SafeFile.h"

#include <libxml/tree.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>

namespace
{

// The pointer is valid only as long as the array. A temporary from toUtf8() lasts until the end of
// the whole call it stands in.
const xmlChar* toXml(const QByteArray& text)
{
    return reinterpret_cast<const xmlChar*>(text.constData());
}

/// Takes the text over.
QString fromXml(xmlChar* text)
{
    // A null pointer, as for a missing attribute, becomes an empty string.
    const QString result = QString::fromUtf8(reinterpret_cast<const char*>(text));
    xmlFree(text);
    return result;
}

/// Prefixes mean in a path what they mean where the node stands.
void registerPrefixes(xmlXPathContext* context, const xmlNode* node)
{
    xmlNs** const spaces = xmlGetNsList(node->doc, node);
    for (xmlNs** space = spaces; space && *space; ++space) {
        // A default namespace has no prefix, and XPath 1.0 can't name it: "book" doesn't find an
        // element that stands in one.
        if ((*space)->prefix)
            xmlXPathRegisterNs(context, (*space)->prefix, (*space)->href);
    }
    // Only the list is ours; the namespaces in it belong to the document.
    xmlFree(spaces);
}

std::vector<xmlNode*> select(xmlNode* node, const QString& xpath)
{
    if (!node)
        return {};
    const std::unique_ptr<xmlXPathContext, decltype(&xmlXPathFreeContext)> context(xmlXPathNewContext(node->doc),
                                                                                   xmlXPathFreeContext);
    context->node = node;
    // Keeps libxml2 from printing errors in a path to stderr; such a path simply finds nothing.
    context->error = [](void*, xmlError*) {};
    registerPrefixes(context.get(), node);

    const std::unique_ptr<xmlXPathObject, decltype(&xmlXPathFreeObject)> found(
        xmlXPathEval(toXml(xpath.toUtf8()), context.get()), xmlXPathFreeObject);
    // A path like "count(verse)" gives a number and not nodes, and so an empty list.
    if (!found || found->type != XPATH_NODESET || !found->nodesetval)
        return {};
    const xmlNodeSet& nodes = *found->nodesetval;
    // The pointers are copied because the set is freed on return.
    return {nodes.nodeTab, nodes.nodeTab + nodes.nodeNr};
}

} // namespace

bool CLMXMLData::Create(const QString& rootName)
{
    const QByteArray name = rootName.toUtf8();
    // Checked before the old document is touched, so a bad name leaves that in place.
    // xmlValidateName returns 0 for a valid name.
    if (xmlValidateName(toXml(name), 0) != 0)
        return false;
    m_document.reset(xmlNewDoc(toXml("1.0")));
    xmlDocSetRootElement(m_document.get(), xmlNewDocNode(m_document.get(), nullptr, toXml(name), nullptr));
    return true;
}

bool CLMXMLData::Load(const QString& path)
{
    try {
        return LoadXml(lm::readFile(path));
    } catch (const lm::FileError&) {
        // As after a text that can't be parsed, the earlier document is gone, too.
        m_document.reset();
        return false;
    }
}

bool CLMXMLData::LoadXml(const QByteArray& text)
{
    // Entries of the user archive end with a zero byte.
    m_document = lm::parseXml(text.endsWith('\0') ? QByteArrayView(text).chopped(1) : text);
    return m_document != nullptr;
}

bool CLMXMLData::LoadResource(int id)
{
    return LoadXml(QByteArray::fromStdString(LoadBinaryResource(id)));
}

QByteArray CLMXMLData::GetXml() const
{
    if (!m_document)
        return {};
    xmlChar* text = nullptr;
    int size = 0;
    xmlDocDumpMemoryEnc(m_document.get(), &text, &size, "utf-8");
    const QByteArray result(reinterpret_cast<const char*>(text), size);
    xmlFree(text);
    return result;
}

bool CLMXMLData::Save(const QString& path) const
{
    // Without a document nothing is written, and a file that is there stays.
    if (!m_document)
        return false;
    try {
        lm::writeFile(path, GetXml());
        return true;
    } catch (const lm::FileError&) {
        return false;
    }
}

bool CLMXMLData::AppendSelected(const CLMXMLData& other, const QString& xpath)
{
    return append(SelectXmlNode(other.GetRoot(), xpath));
}

bool CLMXMLData::AppendDocument(const CLMXMLData& other)
{
    return append(other.GetRoot());
}

bool CLMXMLData::append(xmlNode* node)
{
    xmlNode* const root = GetRoot();
    // A node belongs to one document, so a deep copy is made for this one and the other stays
    // unchanged.
    xmlNode* const copy = node && root ? xmlDocCopyNode(node, m_document.get(), 1) : nullptr;
    return copy && xmlAddChild(root, copy);
}

xmlNode* CLMXMLData::GetRoot() const
{
    return m_document ? xmlDocGetRootElement(m_document.get()) : nullptr;
}

CLMXMLNodeList::CLMXMLNodeList(xmlNode* node, const QString& xpath)
    : m_nodes(select(node, xpath))
{
}

xmlNode* CLMXMLNodeList::GetItem(int index) const
{
    return index >= 0 && index < GetLength() ? m_nodes[index] : nullptr;
}

xmlNode* GetXmlParentNode(xmlNode* node)
{
    // For the root this is the document itself, not null.
    return node ? node->parent : nullptr;
}

xmlNode* SelectXmlNode(xmlNode* node, const QString& xpath)
{
    return CLMXMLNodeList(node, xpath).GetItem(0);
}

QString GetXmlNodeName(const xmlNode* node)
{
    return node ? QString::fromUtf8(reinterpret_cast<const char*>(node->name)) : QString();
}

QString GetXmlNodeText(const xmlNode* node)
{
    QString text;
    // Takes only the texts directly below: "<a>x<b>y</b>z</a>" gives "xz". CDATA sections are left
    // out as well.
    for (const xmlNode* child = node ? node->children : nullptr; child; child = child->next) {
        if (child->type == XML_TEXT_NODE)
            text += QString::fromUtf8(reinterpret_cast<const char*>(child->content));
    }
    return text;
}

QString GetXmlAttribute(const xmlNode* node, const QString& name, const QString& fallback)
{
    // A path can also find texts or attributes, and the root's parent is the document; none of
    // these has attributes to ask for.
    if (!node || node->type != XML_ELEMENT_NODE)
        return fallback;
    const QString value = fromXml(xmlGetProp(node, toXml(name.toUtf8())));
    // An empty attribute counts as a missing one.
    return value.isEmpty() ? fallback : value;
}

std::int32_t GetXmlAttributeInt(const xmlNode* node, const QString& name, std::int32_t fallback)
{
    bool ok = false;
    const std::int32_t number = GetXmlAttribute(node, name).toInt(&ok);
    // The whole value must be a number that fits: "12px" and "2147483648" both give the fallback.
    return ok ? number : fallback;
}

bool GetXmlAttributeBool(const xmlNode* node, const QString& name, bool fallback)
{
    const QString value = GetXmlAttribute(node, name);
    // The fallback is for a missing or empty value only; "1" or "yes" is false.
    return value.isEmpty() ? fallback : value.compare(u"true", Qt::CaseInsensitive) == 0;
}
