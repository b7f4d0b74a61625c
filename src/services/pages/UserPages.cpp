/*
 * Makes pages from the user's notes and from the items of feeds. A note is marked with the hits of
 * a search run and put into a plain page. A feed item fills a template, and the finished page then
 * gets a wider rule for pictures.
 */
#include "pages/UserPages.h"

#include "locations/LocationKinds.h"
#include "markup/HitMarks.h"
#include "markup/NoteLetters.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"
#include "userdata/AnnotationStore.h"
#include "userdata/RssFeedStore.h"

#include <QLocale>
#include <QRegularExpression>

namespace
{

constexpr int feedItemTemplate = 744;

/// Articles come with pictures from the web. Nothing else of theirs is fetched.
CLMMemBufPtr allowWebPictures(const CLMMemBufPtr& page)
{
    // A copy, since replace changes the bytes in place. The text sought must match the policy in
    // the head of the page letter for letter; if the two differ, nothing is replaced and pictures
    // from the web stay blocked. The new rule also drops local files as a source.
    QByteArray html = page->bytes();
    return std::make_shared<CLMMemBuf>(html.replace("img-src lm: file: data:", "img-src lm: data: http: https:"));
}

/// Articles that were letters bring style sheets, which mean a whole page.
std::string withoutStyleSheets(const std::string& html)
{
    // The match is lazy, so text between two style sheets stays:
    // "<style>a</style>Hi<style>b</style>" leaves "Hi". A sheet usually runs over several lines,
    // so the dot has to match line ends too.
    static const QRegularExpression sheet(QStringLiteral("<style\\b.*?</style\\s*>"),
                                          QRegularExpression::CaseInsensitiveOption |
                                              QRegularExpression::DotMatchesEverythingOption);
    return QString::fromStdString(html).remove(sheet).toStdString();
}

} // namespace

CLMMemBufPtr BuildAnnotationPage(const CLMSearchLocation& place, const CLMAnnotationStore& notes,
                                 const lm::SearchRuns& runs)
{
    const auto note = notes.GetNote(place.GetNoteId());
    const QString text = note ? QString::fromStdString(note->GetText()) : QString();
    // The note goes in unescaped because it is HTML itself. Hits are marked in the stored text,
    // before the letters are fitted.
    return lm::makePage("<div class=\"text\">" + lm::fitLetters(MarkHits(text, place, runs).toStdString()) + "</div>");
}

CLMMemBufPtr BuildRssItemPage(const CLMRssLocation& place, const CLMRssFeedStore& feeds)
{
    const CLMRssItem item = feeds.GetItemById(place.GetFeed(), place.GetItem());
    // A negative key means that the feed has no such item.
    if (item.PKID < 0)
        return std::make_shared<CLMMemBuf>("<html><body></body></html>");
    lm::TemplateValues values;
    values.set("TITLE", lm::toHtml(item.title));
    const QDateTime time = item.published();
    const QString date = QLocale().toString(time, QLocale::ShortFormat);
    // A date that can't be understood is shown as the feed wrote it.
    values.set("DATE", lm::toHtml(time.isValid() ? date.toStdString() : item.dpubDate));
    // The one value that isn't escaped, as it is meant to be HTML.
    values.set("DESCRIPTION", withoutStyleSheets(item.description));
    values.set("LINK", lm::toHtml(item.link));
    values.set("ENCLOSURE", lm::toHtml(item.enclosureUrl));
    return allowWebPictures(lm::fillPage(feedItemTemplate, values));
}
