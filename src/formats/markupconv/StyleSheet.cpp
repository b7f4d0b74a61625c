/*
 * Makes HTML of a page with an XSLT style sheet. The page is first written as XML by
 * ConvertToRawXML, then libxslt transforms it under rights that forbid files and network, and the
 * result is saved as the sheet's output settings say. If the sheet can't be used or makes nothing,
 * a FileError with the sheet's name is thrown.
 */
#include "markupconv/XmlWriter.h"

#include "base/SafeFile.h"
#include "base/XmlParser.h"

#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltInternals.h>
#include <libxslt/xsltutils.h>

namespace lm
{

namespace
{

// The function is part of the type, so each pointer below frees its object with the right call and
// stores nothing more.
template <auto release>
struct Release {
    template <class Thing>
    void operator()(Thing* thing) const
    {
        release(thing);
    }
};
using Sheet = std::unique_ptr<xsltStylesheet, Release<xsltFreeStylesheet>>;
using Transformation = std::unique_ptr<xsltTransformContext, Release<xsltFreeTransformContext>>;
using Rights = std::unique_ptr<xsltSecurityPrefs, Release<xsltFreeSecurityPrefs>>;

/// A sheet makes a page and nothing else.
Rights noRights()
{
    Rights rights(xsltNewSecurityPrefs());
    for (const auto right : {XSLT_SECPREF_READ_FILE, XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
                             XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
        xsltSetSecurityPrefs(rights.get(), right, xsltSecurityForbid);
    return rights;
}

} // namespace

QByteArray ApplyStyleSheet(const RichPage& page, const QString& styleSheet)
{
    XmlDocument source = parseXml(readFile(styleSheet));
    const Sheet sheet(source ? xsltParseStylesheetDoc(source.get()) : nullptr);
    // If there is no sheet, source still owns the document and frees it.
    if (!sheet)
        throw FileError(styleSheet, QStringLiteral("this is no style sheet"));
    source.release(); // the sheet has it now

    const XmlDocument text = parseXml(ConvertToRawXML(page));
    // Declared before the transformation and so destroyed after it, as the context only points to
    // the rights.
    const Rights rights = noRights();
    const Transformation transformation(xsltNewTransformContext(sheet.get(), text.get()));
    xsltSetCtxtSecurityPrefs(rights.get(), transformation.get());
    const XmlDocument made(
        xsltApplyStylesheetUser(sheet.get(), text.get(), nullptr, nullptr, nullptr, transformation.get()));
    xmlChar* bytes = nullptr;
    int size = 0;
    if (!made || xsltSaveResultToString(&bytes, &size, made.get(), sheet.get()) != 0)
        throw FileError(styleSheet, QStringLiteral("the style sheet makes no page of the text"));
    // libxslt allocates the bytes, so they are copied and then freed with xmlFree. An empty result
    // leaves a null pointer and size 0, which makes an empty array.
    const QByteArray html(reinterpret_cast<const char*>(bytes), size);
    xmlFree(bytes);
    return html;
}

} // namespace lm
