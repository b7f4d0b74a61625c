/*
 * Cuts a page into its sections and reads the passages its links lead to. A section runs from its
 * anchor to the next one, and all places are found by plain, case-sensitive text search, not by
 * parsing the HTML. ExtractSection() and FindReferenceLinksInText() both build on the start and
 * end functions; the latter hands the first section to lm::referenceLinks() and compares each link
 * with lm::haveCommonVerse().
 */
#include "words/PageSections.h"

#include "locations/Versification.h"

#include <QRegularExpression>
#include <QStringBuilder>

namespace
{

const QString anchorStart = QStringLiteral("<a name=\"");
const QString links[] = {QStringLiteral("<a href=\"lmb://0/anchor/"), QStringLiteral("<A href=\"lmb://0/anchor/")};

// A group that took no part in the match reads as 0, so a missing last verse becomes 0, 0, 0.
BCV verseFrom(const QRegularExpressionMatch& match, int firstGroup)
{
    const auto number = [&](int group) { return match.capturedView(firstGroup + group).toUInt(); };
    return {number(0), number(1), number(2)};
}

} // namespace

qsizetype FindBodyStart(QStringView html)
{
    for (const QStringView tag : {u"<BODY>", u"<body>"}) {
        if (const qsizetype at = html.indexOf(tag); at >= 0)
            return at;
    }
    return 0;
}

qsizetype FindSectionStart(QStringView html, QStringView anchor)
{
    // Null and empty differ: an empty name that isn't null is searched for like others.
    if (anchor.isNull())
        return FindBodyStart(html);
    if (const qsizetype at = html.indexOf(QString(anchorStart % anchor % u"\">")); at >= 0)
        return at;
    for (const QString& link : links) {
        if (const qsizetype at = html.indexOf(QString(link % anchor)); at >= 0)
            return at;
    }
    return 0;
}

qsizetype FindSectionEnd(QStringView html, qsizetype start)
{
    // Starting one further on keeps the section's own anchor from being found as its end.
    if (const qsizetype at = html.indexOf(anchorStart, start + 1); at >= 0)
        return at;
    for (const QString& link : links) {
        if (const qsizetype at = html.indexOf(link, start + 1); at >= 0)
            return at;
    }
    return html.size();
}

QString ExtractSection(QStringView html, QStringView anchor)
{
    const qsizetype start = FindSectionStart(html, anchor);
    const qsizetype end = FindSectionEnd(html, start);
    QString page = html.first(FindBodyStart(html)) % html.sliced(start, end - start);
    // A section cut off before the end of the text has lost the closing tags; the last one brings
    // along what stands there.
    if (end < html.size())
        page += u"</BODY></html>";
    return page;
}

std::vector<lm::ReferenceLink> lm::referenceLinks(QStringView html)
{
    // The address that books have, whose blanks a converter may have written as %20, or the program's own.
    static const QRegularExpression address(
        QStringLiteral("(?|dirilinkto4~+(\\d+)~+(\\d+):(\\d+)(?:~*-~*(\\d+)~+(\\d+):(\\d+))?|"
                       "lm://bcv/[^/\"']+/-?\\d+/(\\d+)/(\\d+)/(\\d+)/(\\d+)/(\\d+)/(\\d+)(?:/(\\w+))?)")
            .replace(u'~', QStringLiteral("(?:\\s|%20)")));
    // Limits what the expression sees of the text behind each start.
    constexpr qsizetype longestAddress = 200;

    std::vector<ReferenceLink> links;
    for (const QStringView start : {u"dirilinkto4", u"lm://bcv/"}) {
        for (qsizetype at = html.indexOf(start); at >= 0; at = html.indexOf(start, at + 1)) {
            const QStringView link = html.sliced(at, std::min(longestAddress, html.size() - at));
            // "(?|" numbers the groups of both forms alike: 1 to 3 are the first verse, 4 to 6 the
            // last. "dirilinkto4 43 3:16 - 43 3:18" gives 43, 3, 16 and 43, 3, 18. Only the second
            // form has a group 7, the translation.
            const QRegularExpressionMatch match =
                address.match(link, 0, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption);
            if (!match.hasMatch())
                continue;
            BCV first = verseFrom(match, 1);
            BCV last = verseFrom(match, 4);
            first.translation = last.translation = match.captured(7).toStdString();
            // The match counts from the start of the link, so its place is added. Without a last
            // verse the range is the first verse alone.
            links.push_back({{first, last.IsEmpty() ? first : last}, at + match.capturedEnd()});
        }
    }
    // Each form was searched in a pass of its own, so the text order has to be restored.
    std::sort(links.begin(), links.end(), [](const auto& a, const auto& b) { return a.end < b.end; });
    return links;
}

bool lm::haveCommonVerse(const BCVRange& passage, const std::vector<BCVRange>& ranges, const CLMBookMap* map)
{
    // Without a map the passage is compared as it is.
    const auto parts = map ? map->InTranslation(passage, CLMBookMap::allBooks) : std::vector{passage};
    return !passage.IsEmpty() && std::ranges::any_of(parts, [&](const BCVRange& part) {
        return std::ranges::any_of(ranges, [&](const BCVRange& range) { return range.Overlaps(part); });
    });
}

bool FindReferenceLinksInText(QStringView html, const std::vector<BCVRange>& ranges, const CLMBookMap* map)
{
    const qsizetype start = FindBodyStart(html);
    // Cut at the end first, then at the start, as both are offsets into the whole text.
    const std::vector<lm::ReferenceLink> links =
        lm::referenceLinks(html.first(FindSectionEnd(html, start)).sliced(start));
    return std::ranges::any_of(links, [&](const auto& link) { return lm::haveCommonVerse(link.range, ranges, map); });
}
