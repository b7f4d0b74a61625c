/*
 * Reads the XML description of the interfaces once and turns it into a table by name. One pass
 * cuts out the text of each interface, a second collects its properties and methods with their
 * types, against which the server checks calls.
 */
#include "app/RemoteInterfaces.h"

#include "base/Resources.h"
#include "base/XmlData.h"

namespace lm
{

namespace
{

QMap<QString, RemoteInterface> readInterfaces()
{
    const QByteArray text = LoadResourceByName(QStringLiteral("lanternist.lmserver.xml"))->bytes();
    CLMXMLData xml;
    xml.LoadXml(text);
    QMap<QString, RemoteInterface> interfaces;
    const QByteArrayView closing = "</interface>";
    // Moves on past each element found, so that the nth node gets the nth piece of text; both go
    // in document order.
    qsizetype end = 0;
    for (const xmlNode* const node : CLMXMLNodeList(xml.GetRoot(), QStringLiteral("interface"))) {
        const qsizetype start = text.indexOf("<interface ", end);
        end = text.indexOf(closing, start) + closing.size();
        interfaces[GetXmlAttribute(node, QStringLiteral("name"))].description =
            QString::fromUtf8(text.mid(start, end - start));
    }
    for (xmlNode* const node : CLMXMLNodeList(xml.GetRoot(), QStringLiteral("interface/*"))) {
        const QString name = GetXmlAttribute(node, QStringLiteral("name"));
        RemoteInterface& owner = interfaces[GetXmlAttribute(GetXmlParentNode(node), QStringLiteral("name"))];
        if (GetXmlNodeName(node) == QStringLiteral("property")) {
            owner.properties[name] = GetXmlAttribute(node, QStringLiteral("type"));
            continue;
        }
        // Empty but not null: typesOf() in the server returns null for an unknown method, and one
        // without arguments must differ from that. Inputs of the types s and u add up to "su".
        QString& types = owner.methods[name] = QStringLiteral("");
        for (const xmlNode* const argument : CLMXMLNodeList(node, QStringLiteral("arg[@direction='in']")))
            types += GetXmlAttribute(argument, QStringLiteral("type"));
    }
    return interfaces;
}

} // namespace

const QMap<QString, RemoteInterface>& remoteInterfaces()
{
    static const QMap<QString, RemoteInterface> interfaces = readInterfaces();
    return interfaces;
}

} // namespace lm
