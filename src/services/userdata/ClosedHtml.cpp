#include "userdata/ClosedHtml.h"

#include "base/XmlParser.h"
#include "words/HtmlWords.h"
#include "words/TextIn.h"

#include <libxml/HTMLparser.h>
#include <libxml/HTMLtree.h>

namespace lm
{

namespace
{

/// In a block, where the parser makes no paragraphs of its own.
XmlDocument parseBlock(const std::string& html)
{
    const std::string page = "<html><body><div>" + html;
    return XmlDocument(
        htmlReadMemory(page.data(), int(page.size()), nullptr, "UTF-8",
                       HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET));
}

/// Null in a text that nothing can be made of.
xmlNode* findBody(const XmlDocument& document)
{
    xmlNode* const root = document ? xmlDocGetRootElement(document.get()) : nullptr;
    return root ? xmlFirstElementChild(root) : nullptr;
}

/// An element behind it then stands beside all that is in it.
bool isClosed(const std::string& html)
{
    const XmlDocument document = parseBlock(html + "<div></div>");
    xmlNode* const body = findBody(document);
    const xmlNode* const block = body ? xmlFirstElementChild(body) : nullptr;
    const xmlNode* const last = block ? block->last : nullptr;
    return last && xmlStrEqual(last->name, BAD_CAST "div") && !last->children;
}

} // namespace

std::string closedHtml(const std::string& html)
{
    if (isClosed(html))
        return html;
    const XmlDocument document = parseBlock(html);
    const std::unique_ptr<xmlBuffer, decltype(&xmlBufferFree)> buffer(xmlBufferCreate(), xmlBufferFree);
    if (xmlNode* const body = findBody(document))
        for (xmlNode* block = body->children; block; block = block->next)
            htmlNodeDump(buffer.get(), document.get(), block);
    const std::string closed = reinterpret_cast<const char*>(xmlBufferContent(buffer.get()));
    // The parser gives up where hundreds of elements are open.
    return isTextIn(html, closed)
               ? closed
               : "<p>" + HtmlToPlainText(QString::fromStdString(html)).toHtmlEscaped().toStdString() + "</p>";
}

} // namespace lm
