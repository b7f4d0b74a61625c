#pragma once

#include "base/XmlParser.h"

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <vector>

typedef struct _xmlNode xmlNode;

/// An XML document in memory. Its nodes live as long as it does, and until another one is loaded.
class CLMXMLData
{
public:
    /// An empty document with this root element.
    bool Create(const QString& rootName);
    /// False when there is no such file, or when it isn't well-formed XML.
    bool Load(const QString& path);
    /// The text's declaration names its encoding; without one it is UTF-8.
    bool LoadXml(const QByteArray& text);
    bool LoadResource(int id);

    /// Always in UTF-8, and saying so.
    QByteArray GetXml() const;
    bool Save(const QString& path) const;

    /// Copies the first node that the XPath finds below the other root, with all it holds, to the end of this root.
    bool AppendSelected(const CLMXMLData& other, const QString& xpath);
    /// The same with the other root itself.
    bool AppendDocument(const CLMXMLData& other);

    /// Null without a document.
    xmlNode* GetRoot() const;

private:
    bool append(xmlNode* node);

    lm::XmlDocument m_document;
};

/// The nodes below `node` that an XPath selects, in the order of the document.
class CLMXMLNodeList
{
public:
    CLMXMLNodeList(xmlNode* node, const QString& xpath);

    int GetLength() const { return static_cast<int>(m_nodes.size()); }
    /// Null beyond the end.
    xmlNode* GetItem(int index) const;
    auto begin() const { return m_nodes.begin(); }
    auto end() const { return m_nodes.end(); }

private:
    std::vector<xmlNode*> m_nodes;
};

/// These answer null or nothing for a null node.
xmlNode* GetXmlParentNode(xmlNode* node);
xmlNode* SelectXmlNode(xmlNode* node, const QString& xpath);
QString GetXmlNodeName(const xmlNode* node);
/// The node's own text, without that of the elements in it.
QString GetXmlNodeText(const xmlNode* node);

/// The fallback also stands in for an empty attribute.
QString GetXmlAttribute(const xmlNode* node, const QString& name, const QString& fallback = {});
/// The fallback also stands in for what is no whole number of 32 bits.
std::int32_t GetXmlAttributeInt(const xmlNode* node, const QString& name, std::int32_t fallback);
inline std::int32_t GetXmlAttributeLong(const xmlNode* node, const QString& name)
{
    return GetXmlAttributeInt(node, name, -1);
}
/// Any text but "true", in any letter case, is false.
bool GetXmlAttributeBool(const xmlNode* node, const QString& name, bool fallback);
