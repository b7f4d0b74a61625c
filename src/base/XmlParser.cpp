#include "base/XmlParser.h"

#include <libxml/parser.h>

#include <limits>

namespace lm
{

namespace
{

/// How much the parser may still copy to describe the faults of a text. For each double hyphen in a comment that is the
/// comment up to there, so a few hundred kilobytes of "<!--" would take it half a minute.
using Patience = std::int64_t;

void onFault(void* context, xmlErrorPtr fault)
{
    auto* const parser = static_cast<xmlParserCtxt*>(context);
    auto& patience = *static_cast<Patience*>(parser->_private);
    if (fault->level != XML_ERR_FATAL)
        return;
    patience -= xmlStrlen(reinterpret_cast<const xmlChar*>(fault->str1));
    if (!parser->recovery || patience < 0)
        xmlStopParser(parser);
}

/// The parser compares each attribute of an element with all others of it: a few megabytes of them would take it hours.
bool hasTooManyAttributes(QByteArrayView text)
{
    constexpr int most = 10'000;
    bool isInTag = false;
    char quote = 0, before = 0;
    int count = 0;
    for (const char c : text) {
        if (quote) {
            if (c == quote)
                quote = 0;
        } else if (c == '<' || c == '>') {
            isInTag = c == '<';
            count = 0;
        } else if (isInTag && before == '=' && (c == '"' || c == '\'')) {
            quote = c;
        } else if (isInTag && c == '=' && ++count > most) {
            return true;
        }
        before = c;
    }
    return false;
}

} // namespace

void FreeXmlDocument::operator()(xmlDoc* document) const
{
    xmlFreeDoc(document);
}

XmlDocument parseXml(QByteArrayView text, XmlFaults faults, bool* faulty)
{
    const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    if (!parser || text.size() > std::numeric_limits<int>::max() || hasTooManyAttributes(text))
        return nullptr;
    parser->sax->entityDecl = nullptr;
    Patience patience = 1'000'000 + 20 * text.size();
    parser->_private = &patience;
    parser->sax->serror = onFault;

    int options = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_NOCDATA;
    if (faults == XmlFaults::repair)
        options |= XML_PARSE_RECOVER;
    XmlDocument document(xmlCtxtReadMemory(parser.get(), text.data(), int(text.size()), nullptr, nullptr, options));
    if (faulty)
        *faulty = !parser->wellFormed;
    return document;
}

} // namespace lm
