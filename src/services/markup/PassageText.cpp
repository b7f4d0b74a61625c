#include "markup/PassageText.h"

#include "core/Settings.h"
#include "locations/InternalUrl.h"

#include <QRegularExpression>

namespace
{

// Books write their attributes with quotes of either kind or none, and the browser quotes them when it hands a page
// out.

QRegularExpression expression(const std::string& pattern)
{
    return QRegularExpression(QString::fromStdString(pattern), QRegularExpression::CaseInsensitiveOption |
                                                                   QRegularExpression::DotMatchesEverythingOption);
}

const std::string anyLink = "<a [^>]*?href=[^>]*>";
/// One that only this program can follow.
const std::string ownLink = "<a [^>]*?href=[\"']?+(?:" + std::string(webAlias) + "|(?!https?:|ftp:|mailto:))[^>]*>";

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
    static const auto hidden = expression(
        "<span [^>]*?(?:visibility: ?hidden|display: ?none|id=[\"']?(?:lemma|morphology)\\b)[^>]*>[^<]*</span>");
    html.replace(hidden, QStringLiteral("<span></span>"));
}

/// Other programs lack the face for Greek and Hebrew and that called "Default", and would put a poor one in its place.
void removeOwnFace(QString& html)
{
    static const auto alone = expression("font-family: ?LMGreekHebrew(?:, ?(?:sans-)?serif)? ?(?:;|(?=[\"'>]))");
    static const auto amongOthers = expression(", ?LMGreekHebrew\\b|\\bLMGreekHebrew, ?");
    static const auto ofFont = expression(" face=([\"']?)(?:Default|LMGreekHebrew)\\1(?=[ >])");
    html.remove(alone).remove(amongOthers).remove(ofFont);
}

/// The words that a search has found are marked for the reader of its page, not for who gets a copy.
void removeHitMarks(QString& html)
{
    static const auto mark = expression("<(font|span)\\s[^>]*background-color:\\s*#0A246A[^>]*>(.*?)</\\1>");
    html.replace(mark, QStringLiteral("\\2"));
}

/// As the program's style sheet has them: elsewhere verses side by side would stand at different heights.
void setCellsToTop(QString& html)
{
    static const auto cell = expression("<td(?=[\\s>])(?![^>]*valign)");
    html.replace(cell, QStringLiteral("<td valign=\"top\""));
}

/// Books write "text-indent: 16", which only pages of their time understand.
void addUnits(QString& html)
{
    static const auto length = expression("\\b((?:margin-\\w+|text-indent): *-?[1-9]\\d*)(?= *[;\"'])");
    html.replace(length, QStringLiteral("\\1px"));
}

/// Else plain text would have "1In the beginning".
void setNumbersApart(QString& html)
{
    static const auto number =
        expression("(<sup[^>]*>\\s*\\d+)\\s*</sup>\\s*(?=(?:<[^>]*>|\\s)*[\\p{L}\\p{Pi}\\p{Ps}\"'\u00bf\u00a1])");
    html.replace(number, QStringLiteral("\\1</sup>&nbsp;"));
}

void removeFormatting(QString& html)
{
    static const auto tags = expression("</?span[^>]*>|<p[^>]*>|</p>");
    html.remove(tags);
}

/// The window draws them between the paragraphs if the reader likes, for himself. Other lines belong to the text.
void removeDividers(QString& html)
{
    static const auto divider = expression("<hr class=[\"']?divider\\b[^>]*>");
    html.remove(divider);
}

void startLineWithEachVerse(QString& html)
{
    // The anchor of a verse is empty and has its number for a name, or it holds the verse's number. Windows tell those
    // of the first verses how far to scroll.
    static const auto verse = expression("(<a[^>]*?name=[\"']?\\d+\\b[^>]*></a>)|"
                                         "(?=<a name=[\"']?(?:SyncTree[\"']? id=[\"']?T:|\\d+\\b[^>]*><(?!/a)))");
    // Cells, paragraphs and texts out of columns begin a line themselves, and so does what follows a paragraph.
    static const auto atStart = expression("(<(?:td|div|/?p)\\b[^>]*>(?:\\s|<(?!br|/?(?:td|p|div)\\b)[^>]*>)*)<br>");
    html.replace(verse, QStringLiteral("\\1<br>")).replace(atStart, QStringLiteral("\\1"));
}

/// Numbers of verses, and Strong's numbers, which are links.
void removeSuperscripts(QString& html)
{
    static const auto raised = expression("<sup[^>]*>.*?</sup>");
    html.remove(raised);
}

/// Strong's numbers and the signs of notes say nothing without what they lead to.
void removeRaisedLinks(QString& html)
{
    static const auto raised = expression("<sup[^>]*>(?:<(?!/sup|a )[^>]*>|\\s)*" + ownLink + ".*?</sup>|" + //
                                          ownLink + "(?:<(?!/a|sup)[^>]*>|\\s)*<sup[^>]*>.*?</a>");
    static const auto emptied = expression("<span [^>]+></span>");
    html.remove(raised).remove(emptied);
}

void removeHyperlinks(QString& html)
{
    static const auto lineEnd = expression("[\\r\\n]");
    static const auto whole = expression(anyLink + "(.+?)</a>");
    html.replace(lineEnd, QStringLiteral(" "));
    html.replace(whole, QStringLiteral("\\1"));
}

void removeOwnLinks(QString& html)
{
    static const auto whole = expression(ownLink + "(.*?)</a>");
    html.replace(whole, QStringLiteral("\\1"));
}

/// By which the program finds its places in the page. To others they would be links without an address.
void removeAnchors(QString& html)
{
    static const auto anchor = expression("<a\\s(?![^>]*\\bhref=)[^>]*>(.*?)</a>");
    html.replace(anchor, QStringLiteral("\\1"));
}

} // namespace

std::string lm::markOwnLinks(const std::string& html)
{
    static const auto link = expression("<a [^>]*?href=(?|\"(lm:[^\"]*)\"|'(lm:[^'\"]*)')[^>]*>(.*?)</a>");
    return QString::fromStdString(html)
        .replace(link, QStringLiteral("<span data-lm-verse=\"\\1\">\\2</span>"))
        .toStdString();
}

std::string CleanPassageText(const std::string& text, const LMEcSettings::CLMStandardCopySettings* options)
{
    auto html = QString::fromStdString(text);
    cutOutBody(html);
    cutOutBookText(html);
    removeHiddenSpans(html);
    removeOwnFace(html);
    removeHitMarks(html);
    setCellsToTop(html);
    addUnits(html);
    removeDividers(html);
    if (options && options->bOmitBibleFormatting.value.second)
        removeFormatting(html);
    if (options && options->bVersePerLine.value.second)
        startLineWithEachVerse(html);
    if (options && options->bRemoveVerseMarks.value.second)
        removeSuperscripts(html);
    if (!options || options->bRemoveHyperlinks.value.second || !CLMSettings::Instance()->m_strongsnumbers)
        removeRaisedLinks(html);
    if (options && options->bRemoveHyperlinks.value.second)
        removeHyperlinks(html);
    removeOwnLinks(html);
    removeAnchors(html);
    setNumbersApart(html);
    return html.toStdString();
}

std::string CleanPassageHtml(const std::string& html)
{
    static const auto emptyLines = expression("^(\\s|<br>)+");
    auto text =
        QString::fromStdString(CleanPassageText(html, &CLMSettings::Instance()->m_enhanced.StandardCopySettings));
    return text.remove(emptyLines).toStdString();
}
