#include "base/XmlParser.h"

#include <libxml/parser.h>

#include <limits>

namespace lm
{

void FreeXmlDocument::operator()(xmlDoc* document) const
{
    xmlFreeDoc(document);
}

XmlDocument parseXml(QByteArrayView text, XmlFaults faults, bool* faulty)
{
    const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    if (!parser || text.size() > std::numeric_limits<int>::max())
        return nullptr;
    parser->sax->entityDecl = nullptr;

    int options = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_NOCDATA;
    if (faults == XmlFaults::repair)
        options |= XML_PARSE_RECOVER;
    XmlDocument document(xmlCtxtReadMemory(parser.get(), text.data(), int(text.size()), nullptr, nullptr, options));
    if (faulty)
        *faulty = !parser->wellFormed;
    return document;
}

} // namespace lm
