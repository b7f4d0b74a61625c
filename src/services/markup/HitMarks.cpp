/*
 * Colours what a search has found in a text, and finds such colour again in a page. MarkHits
 * chooses by the kind of search whether words or links are looked for; either way ascending
 * positions in the source go to lm::markSpans, which wraps them in font elements.
 * lm::readMarkedText goes the other way: it knows marks by their background colour, sets two sign
 * characters around them, lets HtmlToPlainText take the tags away and reads the positions from
 * where the signs ended up.
 */
#include "markup/HitMarks.h"

#include "locations/LocationKinds.h"
#include "words/HtmlWords.h"
#include "words/PageSections.h"
#include "words/SearchRuns.h"

#include <QRegularExpression>

QString MarkHits(const QString& html, const CLMSearchLocation& place, const lm::SearchRuns& runs)
{
    const auto request = runs.request(place.GetRun());
    if (!request || request->kind == SearchKind::Titles)
        return html;
    if (request->kind == SearchKind::References)
        return MarkReferenceHits(html, request->GetReferences());
    return MarkPlainWordHits(html, runs.sectionHits(place.GetRun(), place.GetBookId(), place.GetSection()));
}

QString MarkPlainWordHits(const QString& html, const std::vector<std::int32_t>& numbers)
{
    std::vector<lm::TextSpan> hits;
    lm::HtmlWords words(html);
    // Words and numbers both ascend, so one pass does: with 3 and 7, words are stepped through
    // until 3 fits, then on until 7 does. A number that the words have already passed would never
    // fit and would keep all after it unmarked.
    for (auto number = numbers.begin(); number != numbers.end() && words.next();) {
        if (words.number() == *number) {
            hits.push_back({words.begin(), words.end()});
            ++number;
        }
    }
    return lm::markSpans(html, hits);
}

QString MarkReferenceHits(const QString& html, const std::vector<BCVRange>& passages)
{
    std::vector<lm::TextSpan> hits;
    qsizetype at = 0;
    for (const lm::ReferenceLink& link : lm::referenceLinks(html)) {
        // A link that lies before the end of the one last looked at is skipped, which keeps the
        // spans ascending and apart, as markSpans needs them.
        if (link.end < at)
            continue;
        const qsizetype begin = html.indexOf(u'>', link.end) + 1;
        const qsizetype end = html.indexOf(QStringLiteral("</a"), begin, Qt::CaseInsensitive);
        if (begin == 0 || end < 0)
            break;
        const auto overlaps = [&](const BCVRange& passage) { return passage.Overlaps(link.range); };
        if (std::any_of(passages.begin(), passages.end(), overlaps))
            hits.push_back({begin, end});
        at = end;
    }
    return lm::markSpans(html, hits);
}

QString lm::markSpans(QStringView html, const std::vector<TextSpan>& spans)
{
    QString marked;
    qsizetype copied = 0;
    for (const TextSpan& span : spans) {
        marked += html.sliced(copied, span.begin - copied);
        // Each piece between tags has a mark of its own: one of all wouldn't hold where an element ends inside.
        static const QRegularExpression piece("<[^>]*>|[^<]+");
        // When a span holds ab, an opening tag and cd, then ab and cd are each wrapped and the tag
        // is copied bare between them.
        const QString text = html.first(span.end).sliced(span.begin).toString();
        for (const QRegularExpressionMatch& found : piece.globalMatch(text)) {
            const bool isTag = found.capturedView().startsWith(u'<');
            marked += isTag ? u"" : u"<font style=\"background-color: #0A246A; color: #FFFFFF;\">";
            marked += found.capturedView();
            marked += isTag ? u"" : u"</font>";
        }
        copied = span.end;
    }
    marked += html.sliced(copied);
    return marked;
}

namespace
{

// Characters that no text has stand for the marks until the tags are gone.
constexpr QChar begins(0xFDD0);
constexpr QChar ends(0xFDD1);

void markLastWord(QString& html)
{
    qsizetype end = html.size();
    while (end > 0 && html[end - 1] == u'>')
        end = std::max<qsizetype>(html.lastIndexOf(u'<', end - 1), 0);
    qsizetype start = end;
    // Stopping at an end sign leaves start equal to end for a word that is marked already, so it
    // doesn't get a second pair.
    while (start > 0 && !html[start - 1].isSpace() && html[start - 1] != u'>' && html[start - 1] != ends)
        --start;
    // The later sign goes in first, else start's would shift the place of end.
    if (start < end)
        html.insert(end, ends).insert(start, begins);
}

} // namespace

lm::MarkedText lm::readMarkedText(QStringView html)
{
    QString page;
    qsizetype copied = 0;
    qsizetype next = 0;
    for (qsizetype mark = html.indexOf(u"#0A246A"); mark >= 0; mark = html.indexOf(u"#0A246A", next)) {
        // Raised numbers aren't part of the text: the word that one belongs to stands for it.
        const QStringView before = html.first(mark).sliced(next);
        if (const qsizetype raised = before.lastIndexOf(u"<sup"); raised > before.lastIndexOf(u"</sup")) {
            page += html.first(next + raised).sliced(copied);
            markLastWord(page);
            // The raised element itself goes into the page later, with what follows it; next is
            // already past its colour, so the same mark isn't found again.
            copied = next + raised;
            next = mark + 1;
            continue;
        }
        const bool isSpan = html.sliced(html.first(mark).lastIndexOf(u'<') + 1).startsWith(u"span");
        const qsizetype begin = html.indexOf(u'>', mark) + 1;
        const qsizetype end = html.indexOf(isSpan ? u"</span" : u"</font", begin);
        if (begin == 0 || end < 0)
            break;
        page.append(html.sliced(copied, begin - copied)).append(begins);
        page.append(html.sliced(begin, end - begin)).append(ends);
        copied = next = end;
    }
    page += html.sliced(copied);

    MarkedText result;
    // Signs don't go into the text, so its size is the position of each. Marks of ab and cd that
    // touch make one hit from 0 to 4, as the second begins at 2 where the first ended; with a
    // space between them there are two, 0 to 2 and 3 to 5.
    for (const QChar c : HtmlToPlainText(page)) {
        const qsizetype end = result.text.size();
        if (c == ends)
            result.hits.back().end = end;
        else if (c != begins)
            result.text += c;
        else if (result.hits.empty() || result.hits.back().end != end) // else it's one more piece of the word
            result.hits.push_back({end, end});
    }
    return result;
}
