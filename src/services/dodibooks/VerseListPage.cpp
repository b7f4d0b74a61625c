/*
 * Replaces links to passages in a section's HTML with the passages themselves.
 * BuildVerseListPage() copies the text between links and hands each address to
 * BuildVerseListEntry(), which turns it into a location, reads that range from the Bible and fills
 * a template with a heading and the text.
 */
#include "dodibooks/VerseListPage.h"

#include "base/Resources.h"
#include "locations/BookLocation.h"
#include "locations/LinkInfo.h"
#include "locations/ReferenceFormatter.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"
#include "words/SearchParams.h"

#include <QRegularExpression>

namespace
{

constexpr int passageTemplate = 736;

/// The passage with a heading that leads to it; the link's address when that names none.
std::string BuildVerseListEntry(lm::BookId bibleId, const CLMBook& bible, const std::string& address,
                                const CLMBookMap& map)
{
    const auto url = ConvertBookLinkToUrl(address, bibleId);
    const auto place = url ? ParseBookLocationUrl(*url) : nullptr;
    // Shown as text, so it has to be escaped.
    if (!place)
        return lm::toHtml(address);
    const CLMMemBufPtr verses = bible.GetRangeContent(place->GetReference()->GetRange());
    lm::TemplateValues values;
    values.set("BCV", "<a href=\"" + lm::toHtml(*url) + "\">" +
                          lm::toHtml(FormatBCVRange(map, place->GetReference()->GetRange())) + "</a>");
    // When the Bible gives nothing for the range, the heading stays and the text below it is
    // empty.
    values.set("TEXT", verses ? NameBookInLinks(verses->ToString(), bibleId) : std::string());
    // Loaded with the first entry and kept for all later ones.
    static const std::string passage = LoadBinaryResource(passageTemplate);
    return lm::fillTemplate(passage, values);
}

} // namespace

QByteArray BuildVerseListPage(const CLMSearchParams& request, const QByteArray& text, const lm::FindBook& findBook,
                              const CLMBookMap& map)
{
    // The list is tested first, since front() of an empty one is undefined.
    const CLMBookPtr bible = request.bibles.empty() ? nullptr : findBook(request.bibles.front());
    if (!bible)
        return text;
    // The group holds the address. The lazy ".*?" stops at the first closing tag, so two links in
    // one line stay two matches.
    static const QRegularExpression links(
        QStringLiteral("<a class=\"NormalLink\" href=\"(lm://dirilinkto4[^\"]*)\"[^>]*>.*?</a>"));
    const QString html = QString::fromUtf8(text);
    std::string page;
    // The place behind the last link handled; what lies between it and the next link is copied as
    // it is.
    qsizetype end = 0;
    for (auto matches = links.globalMatch(html); matches.hasNext();) {
        const QRegularExpressionMatch link = matches.next();
        page += html.sliced(end, link.capturedStart() - end).toStdString();
        page += BuildVerseListEntry(request.bibles.front(), *bible, link.captured(1).toStdString(), map);
        end = link.capturedEnd();
    }
    // The rest behind the last link, or the whole text if there was none.
    return QByteArray::fromStdString(page) + html.sliced(end).toUtf8();
}
