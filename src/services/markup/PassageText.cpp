#include "markup/PassageText.h"

#include "core/Settings.h"

#include <QRegularExpression>

namespace
{

// Books write their attributes with quotes of either kind or none, and the browser quotes them when it hands a page
// out.

QRegularExpression expression(const char* pattern)
{
    return QRegularExpression(QLatin1String(pattern), QRegularExpression::CaseInsensitiveOption |
                                                          QRegularExpression::DotMatchesEverythingOption);
}

/// The text between the first such start tag and the last such end, if both are there.
bool cutOut(QString& html, const QRegularExpression& start, const QRegularExpression& end)
{
    const QRegularExpressionMatch first = start.match(html);
    QRegularExpressionMatch last;
    if (!first.hasMatch() || html.lastIndexOf(end, -1, &last) < first.capturedEnd())
        return false;
    html = html.sliced(first.capturedEnd(), last.capturedStart() - first.capturedEnd());
    return true;
}

void cutOutBody(QString& html)
{
    static const auto start = expression("<body[^>]*>");
    static const auto end = expression("</body>");
    cutOut(html, start, end);
}

void cutOutBookText(QString& html)
{
    static const auto start = expression("<td [^>]*?id=[\"']?BookView\\b[^>]*>");
    static const auto end = expression("<a id=[\"']?endofbody[\"']?>");
    static const auto cellEnd = expression("</td>");
    cutOut(html, start, end) || cutOut(html, start, cellEnd);
}

void removeHiddenSpans(QString& html)
{
    static const auto hidden = expression("<span [^>]*?(?:visibility: ?hidden|display: ?none)[^>]*>[^<]*</span>");
    html.replace(hidden, QStringLiteral("<span></span>"));
}

void removeFormatting(QString& html)
{
    static const auto tags = expression("</?span[^>]*>|<p[^>]*>|</p>");
    html.remove(tags);
}

void startLineWithEachVerse(QString& html)
{
    // The anchor of a verse is empty and has its number for a name, or it holds the verse's number.
    static const auto verse = expression("(<a[^>]*?name=[\"']?\\d+[\"']?></a>)|"
                                         "(?=<a name=[\"']?(?:SyncTree[\"']? id=[\"']?T:|\\d+[\"']?><(?!/a)))");
    html.replace(verse, QStringLiteral("\\1<br>"));
}

/// Numbers of verses, and Strong's numbers, which are links.
void removeSuperscripts(QString& html)
{
    static const auto raised = expression("<sup[^>]*>.*?</sup>");
    html.remove(raised);
}

void removeHyperlinks(QString& html)
{
    static const auto lineEnd = expression("[\\r\\n]");
    static const auto link = expression("<a [^>]*?href=[^>]*>(.+?)</a>");
    html.replace(lineEnd, QStringLiteral(" "));
    html.replace(link, QStringLiteral("\\1"));
}

/// By which the program finds its places in the page. To others they would be links without an address.
void removeAnchors(QString& html)
{
    static const auto anchor = expression("<a\\s(?![^>]*\\bhref=)[^>]*>(.*?)</a>");
    html.replace(anchor, QStringLiteral("\\1"));
}

} // namespace

std::string CleanPassageText(const std::string& text, const LMEcSettings::CLMStandardCopySettings* options)
{
    auto html = QString::fromStdString(text);
    cutOutBody(html);
    cutOutBookText(html);
    removeHiddenSpans(html);
    if (options) {
        if (options->bOmitBibleFormatting.value.second)
            removeFormatting(html);
        if (options->bVersePerLine.value.second)
            startLineWithEachVerse(html);
        if (options->bRemoveVerseMarks.value.second)
            removeSuperscripts(html);
        if (options->bRemoveHyperlinks.value.second)
            removeHyperlinks(html);
        removeAnchors(html);
    }
    return html.toStdString();
}

CLMMemBufPtr CleanPassageHtml(const std::string& html)
{
    static const auto emptyLines = expression("^(\\s|<br>)+");
    auto text =
        QString::fromStdString(CleanPassageText(html, &CLMSettings::Instance()->m_enhanced.StandardCopySettings));
    return std::make_shared<CLMMemBuf>(text.remove(emptyLines).toUtf8());
}
