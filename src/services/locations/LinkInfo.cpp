/*
 * Recognises a link by matching it as a whole against ordered lists of patterns, and turns links
 * of a book into internal addresses. Parse() tries general addresses on the text as given, then
 * the book forms on the text freed of escapes and scheme, and keeps the match, from which the
 * parts are read by name. ConvertBookLinkToUrl() chooses by the kind which address to make of
 * these parts. NameBookInLinks() runs it over the href values of HTML, but only for links that
 * lead into the book itself.
 */
#include "locations/LinkInfo.h"

#include "locations/InternalUrl.h"
#include "locations/Versification.h"
#include "locations/VersificationBooks.h"

#include <QRegularExpression>

namespace
{

struct Form {
    ELinkKind kind;
    QLatin1String start; ///< of every link of this form: spares trying most of the patterns
    // Its named groups are the parts that GetNumber() and GetText() ask for.
    QRegularExpression pattern;
};

/// `rest` and `tail` are the pattern of what follows the start. Older browsers put a "/" behind each link.
Form form(ELinkKind kind, const char* start, const char* rest, const char* tail = "")
{
    // The start goes in unescaped but is also compared as plain text, so it must hold no sign with
    // a meaning in patterns.
    const QString pattern = QString::fromLatin1(QByteArray(start) + rest + tail + "/?");
    return {
        kind, QLatin1String(start),
        QRegularExpression(QRegularExpression::anchoredPattern(pattern), QRegularExpression::CaseInsensitiveOption)};
}

constexpr char webSite[] = R"(://[a-z\d_.-]+(?::\d+)?(?:/[a-z\d_.&%?=-]+)*+)";
constexpr char shownText[] = R"((?<text>[\p{L}\p{M}\p{N}_\s]*))";
// The number isn't captured: converted links take the book that the caller passes.
constexpr char zidBook[] = R"(;vhid//-?\d*;)";

/// Links that lead anywhere. As below, the first form that fits the whole link counts.
const std::vector<Form>& addressForms()
{
    static const std::vector<Form> forms = {
        form(ELinkKind::Internal, "lm://",
             "(?:book|glossary|bcv|word|strong|media|path|date|info|internal|pdf|file|pronounce|parallel|search|"
             "properties|rss|drprange|gospel|morpho|gmap|annotlib|memory|quickdefine)/.*"),
        form(ELinkKind::Empty, "lm://", ""),
        form(ELinkKind::Empty, "about:", "[a-z]+"),
        form(ELinkKind::Web, "http", "s?", webSite),
        form(ELinkKind::Web, "ftp", webSite),
        form(ELinkKind::Mail, "mailto:", R"([a-z\d._-]+@[a-z\d._-]+)"),
    };
    return forms;
}

/// Links that mean something in their book only.
const std::vector<Form>& bookForms()
{
    // Three forms share the start "LMB/" and differ in the word after the number. In the Strong
    // form one group lies inside the other: of "dirilinkto3 1\2\a\b\c\d", the display is "a\b\c\d"
    // and the number "d".
    static const std::vector<Form> forms = {
        form(ELinkKind::Verses, "dirilinkto4",
             R"(\s+(?<book>\d+)(?:\s+(?<chapter>\d+):(?<verse>\d+))?)"
             R"((?:\s*-\s*(?<toBook>\d+)(?:\s+(?<toChapter>\d+):(?<toVerse>\d+))?)?\s?)",
             shownText),
        form(ELinkKind::Section, "dirilinkto0", R"(\s*(?<section>\d+))", shownText),
        form(ELinkKind::SyncVerses, "LMB/",
             R"(\d+/?\s*synclink\s*(?<book>\d+),(?<chapter>\d+),(?<verse>\d+))"
             R"((?:\s*-\s*(?<toBook>\d+),(?<toChapter>\d+),(?<toVerse>\d+))?\s*)",
             shownText),
        form(ELinkKind::SyncGlossary, "LMB/", R"((?<book>\d+)/?\s*syncglossary/(?<entry>\d+)\s*)", shownText),
        form(ELinkKind::SyncWord, "LMB/", R"(\d+/?\s*wordsynclink\s*\w+\s*)", shownText),
        form(ELinkKind::Glossary, "dirilinkto1", R"(\s*(?<entry>\d+))", shownText),
        form(ELinkKind::File, "file://", R"(\w+)"),
        form(ELinkKind::Media, "dirilinkto2",
             R"x(\s*"(?<path>[^"]*)",\s*"(?<caption>[^"]*)"(?:,\s*"(?<more>[^"]*)")?(?:,[^,]*)?)x"),
        form(ELinkKind::Strong, "dirilinkto3", R"(\s*\d+\\\d+\\(?<display>[^\\]*\\[^\\]*\\[^\\]*\\(?<number>[^/]*)))"),
        form(ELinkKind::SyncBook, "lmd/", R"(\d+)"),
        form(ELinkKind::ZidVerse, "linktosync:", R"(data//\[(?<book>\d*),(?<chapter>\d*),(?<verse>\d*)\])", zidBook),
        form(ELinkKind::ZidWord, "linktolevel:", R"(data//\[[^\\]*\\(?<word>[^\]]*)\])", zidBook),
        form(ELinkKind::ZidGlossary, "linktoglossary:", R"(data//\[(?<text>[^[\]]*)\])", zidBook),
        form(ELinkKind::ZidStrong, "linktostrongs:", R"(data//(?<number>[^;]*))", zidBook),
        form(ELinkKind::ZidMedia, "linktomedia:", R"(data//\[(?<path>[^\]]*)\][,\s]+\[(?<caption>[^\]]*)\])", zidBook),
    };
    return forms;
}

/// Converters and browsers write blanks and other signs of links as "%20". A "%" of the link's own stays.
QString withoutEscapes(std::string_view link)
{
    const auto isHex = [](char c) { return std::isxdigit(static_cast<unsigned char>(c)) != 0; };
    // Decoded only when complete, since one letter may take several escapes: "%C3%A9" is a single
    // "é".
    QByteArray bytes;
    for (std::size_t at = 0; at < link.size(); ++at) {
        // Both digits must lie within the link: "%41" becomes "A", but a final "%4" stays.
        const bool isEscape = link[at] == '%' && at + 2 < link.size() && isHex(link[at + 1]) && isHex(link[at + 2]);
        bytes += isEscape ? QByteArray::fromHex(QByteArray(&link[at + 1], 2)) : QByteArray(1, link[at]);
        // The loop adds the third step. A decoded "%" isn't looked at again, so "%2541" gives
        // "%41".
        at += isEscape ? 2 : 0;
    }
    return QString::fromUtf8(bytes);
}

/// The link without the scheme that older browsers put before links of books.
QString withoutScheme(const QString& link)
{
    for (const QLatin1String scheme : {QLatin1String("about:"), QLatin1String("lm://")})
        if (link.startsWith(scheme, Qt::CaseInsensitive))
            return link.mid(scheme.size()).trimmed();
    return link.trimmed();
}

// Parts that the link lacks go in as 0: "dirilinkto4 47" gives book 47 with chapter and verse 0.
BCV startOf(const CLMLinkInfo& link, const std::string& translation)
{
    return BCV(link.GetNumber(u"book"), link.GetNumber(u"chapter"), link.GetNumber(u"verse"), translation);
}

// All three numbers are 0 for a link without a range.
BCV endOf(const CLMLinkInfo& link, const std::string& translation)
{
    return BCV(link.GetNumber(u"toBook"), link.GetNumber(u"toChapter"), link.GetNumber(u"toVerse"), translation);
}

/// ZID books count 18 further books before Matthew.
BCV zidVerse(const CLMLinkInfo& link)
{
    BCV verse = startOf(link, "ZID");
    verse.b = lm::bookOfZid(verse.b);
    return verse;
}

/// Told by its beginning: a chapter has many links, and few of them lead into the book itself.
bool leadsIntoItsBook(std::string_view link)
{
    constexpr std::string_view scheme = "lm://";
    if (link.substr(0, scheme.size()) == scheme)
        link.remove_prefix(scheme.size());
    const QLatin1String text(link.data(), int(link.size()));
    // Links to verses, such as "dirilinkto4", aren't listed, so NameBookInLinks() copies them
    // unchanged.
    for (const char* const start : {"dirilinkto0", "dirilinkto1", "dirilinkto2", "linktoglossary:", "linktomedia:"})
        if (text.startsWith(QLatin1String(start), Qt::CaseInsensitive))
            return true;
    return false;
}

// "&amp;" comes last, or "&amp;quot;" would end as a quote instead of "&quot;". The quotes matter
// because the media form expects its path and caption between them.
QString withoutEntities(std::string_view attribute)
{
    return QString::fromUtf8(attribute.data(), qsizetype(attribute.size()))
        .replace(QLatin1String("&quot;"), QLatin1String("\""))
        .replace(QLatin1String("&amp;"), QLatin1String("&"));
}

} // namespace

bool CLMLinkInfo::Parse(std::string_view text)
{
    // No book's own link comes near this length, and some patterns take their time to refuse a long text.
    constexpr std::size_t longestBookLink = 4096;

    // Each try overwrites m_parts, so the parts may be relied on only after a true result.
    const auto findIn = [this](const std::vector<Form>& forms, const QString& link) {
        for (const Form& form : forms) {
            if (!link.startsWith(form.start, Qt::CaseInsensitive))
                continue;
            m_parts = form.pattern.match(link);
            if (m_parts.hasMatch()) {
                m_kind = form.kind;
                return true;
            }
        }
        return false;
    };
    m_kind = ELinkKind::Unknown;
    // The limit holds for the book forms alone; a longer internal address is still recognised.
    return findIn(addressForms(), QString::fromUtf8(text.data(), text.size())) ||
           (text.size() <= longestBookLink && findIn(bookForms(), withoutScheme(withoutEscapes(text))));
}

std::optional<std::string> ConvertBookLinkToUrl(std::string_view text, lm::BookId book)
{
    CLMLinkInfo link;
    // The result can be ignored: an unknown form leaves the kind Unknown, which ends in the
    // default case.
    link.Parse(text);
    switch (link.GetKind()) {
    case ELinkKind::Section:
        return MakeBookUrl(book, link.GetNumber(u"section"), link.GetText(u"text"));
    case ELinkKind::Glossary:
    // This form has no entry number, so the entry is 0 and the text alone names it.
    case ELinkKind::ZidGlossary:
        return MakeGlossaryUrl(book, link.GetNumber(u"entry"), link.GetText(u"text"));
    // The link carries its own book number, which replaces the caller's.
    case ELinkKind::SyncGlossary:
        return MakeGlossaryUrl(lm::BookId(link.GetNumber(u"book")), link.GetNumber(u"entry"), link.GetText(u"text"));
    case ELinkKind::Media:
    case ELinkKind::ZidMedia:
        return MakeMediaUrl(book, link.GetText(u"path"), link.GetText(u"caption"), link.GetText(u"more"));
    case ELinkKind::Strong:
    case ELinkKind::ZidStrong:
        return MakeStrongUrl(book, link.GetText(u"number"), link.GetText(u"display"));
    case ELinkKind::Verses:
    case ELinkKind::SyncVerses: {
        // Whatever Bible the reader has chosen, they count as when the book was written.
        const std::string translation = CLMBookMap::usualNumbering;
        return MakeBcvUrl(book, {startOf(link, translation), endOf(link, translation)}, link.GetText(u"text"));
    }
    // A single verse, given as both start and end of the range.
    case ELinkKind::ZidVerse:
        return MakeBcvUrl(book, {zidVerse(link), zidVerse(link)}, {});
    case ELinkKind::ZidWord:
        return MakeWordUrl(book, link.GetText(u"word"), {});
    // SyncWord, SyncBook and File links of books end here too.
    default:
        return std::nullopt;
    }
}

std::string NameBookInLinks(const std::string& html, lm::BookId book)
{
    constexpr std::string_view attribute = "href=";
    std::string named;
    // All of the HTML before this position is already in the result, copied or replaced.
    std::size_t done = 0;
    for (std::size_t at = html.find(attribute); at != std::string::npos; at = html.find(attribute, at)) {
        at += attribute.size();
        // If the text ends right after the attribute, this reads the string's closing zero, which
        // counts as no quote.
        const char quote = html[at];
        const std::size_t end = quote == '"' || quote == '\'' ? html.find(quote, at + 1) : std::string::npos;
        // The value has no quotes or no closing one. The position is already past the attribute,
        // so the search moves on.
        if (end == std::string::npos)
            continue;
        const std::string_view link(&html[at + 1], end - at - 1);
        const auto url =
            leadsIntoItsBook(link) ? ConvertBookLinkToUrl(withoutEntities(link).toStdString(), book) : std::nullopt;
        if (url) {
            named.append(html, done, at - done);
            // Always in double quotes, whichever stood there before, because toHtmlEscaped()
            // escapes these but not single ones.
            named += '"' + QString::fromStdString(*url).toHtmlEscaped().toStdString() + '"';
            done = end + 1;
        }
        at = end;
    }
    // Without any replaced link this copies the whole text.
    return named.append(html, done);
}
