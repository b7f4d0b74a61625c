#include "locations/LinkInfo.h"

#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"

#include <QRegularExpression>

namespace
{

struct Form {
    ELinkKind kind;
    QLatin1String word; ///< stands in every link of this form: a quick test before the pattern
    QRegularExpression pattern;
};

Form form(ELinkKind kind, const char* word, const char* pattern)
{
    return {kind, QLatin1String(word),
            QRegularExpression(QRegularExpression::anchoredPattern(QString::fromUtf8(pattern)),
                               QRegularExpression::CaseInsensitiveOption)};
}

constexpr char shownText[] = R"((?<text>[\p{L}\p{M}\p{N}_\s]*))";

/// A link inside a book. Older browsers put a scheme before it and a "/" behind it.
Form bookForm(ELinkKind kind, const char* word, const char* pattern, const char* tail = "")
{
    return form(kind, word,
                QByteArray(R"((?:about:|lm://)?\s*)").append(pattern).append(tail).append("/?").constData());
}

/// The first that fits the whole link counts.
const std::vector<Form>& addressForms()
{
    static const std::vector<Form> forms = {
        form(ELinkKind::Internal, "lm://",
             "lm://(?:book|glossary|bcv|word|strong|media|path|date|info|internal|pdf|file|pronounce|parallel|search|"
             "properties|rss|drprange|gospel|morpho|gmap|annotlib|memory|quickdefine)/.*"),
        form(ELinkKind::Empty, ":", "lm://|about:[a-z]+"),
        form(ELinkKind::Web, "://", R"((?:ftp|https?)://[a-z\d_.-]+(?::\d+)?(?:/[a-z\d_.&%?=-]+)*+/?)"),
        form(ELinkKind::Mail, "mailto:", R"(mailto:[a-z\d._-]+@[a-z\d._-]+)"),
    };
    return forms;
}

const std::vector<Form>& bookForms()
{
    static const std::vector<Form> forms = {
        bookForm(ELinkKind::Verses, "dirilinkto4",
                 R"(dirilinkto4\s+(?<book>\d+)(?:\s+(?<chapter>\d+):(?<verse>\d+))?)"
                 R"((?:\s*-\s*(?<toBook>\d+)(?:\s+(?<toChapter>\d+):(?<toVerse>\d+))?)?\s?)",
                 shownText),
        bookForm(ELinkKind::Section, "dirilinkto0", R"(dirilinkto0\s*(?<section>\d+))", shownText),
        bookForm(ELinkKind::SyncVerses, "synclink",
                 R"(LMB/\d+/?\s*synclink\s*(?<book>\d+),(?<chapter>\d+),(?<verse>\d+))"
                 R"((?:\s*-\s*(?<toBook>\d+),(?<toChapter>\d+),(?<toVerse>\d+))?\s*)",
                 shownText),
        bookForm(ELinkKind::SyncGlossary, "syncglossary", R"(LMB/(?<book>\d+)/?\s*syncglossary/(?<entry>\d+)\s*)",
                 shownText),
        bookForm(ELinkKind::SyncWord, "wordsynclink", R"(LMB/\d+/?\s*wordsynclink\s*\w+\s*)", shownText),
        bookForm(ELinkKind::Glossary, "dirilinkto1", R"(dirilinkto1\s*(?<entry>\d+))", shownText),
        bookForm(ELinkKind::File, "file://", R"(file://\w+)"),
        bookForm(ELinkKind::Media, "dirilinkto2",
                 R"x(dirilinkto2\s*"(?<path>[^"]*)",\s*"(?<caption>[^"]*)"(?:,\s*"(?<more>[^"]*)")?(?:,[^,]*)?)x"),
        bookForm(ELinkKind::Strong, "dirilinkto3",
                 R"(dirilinkto3\s*\d+\\\d+\\(?<display>[^\\]*\\[^\\]*\\[^\\]*\\(?<number>[^/]*)))"),
        bookForm(ELinkKind::SyncBook, "lmd/", R"(lmd/\d+)"),
        bookForm(ELinkKind::ZidVerse,
                 "linktosync:", R"(linktosync:data//\[(?<book>\d*),(?<chapter>\d*),(?<verse>\d*)\];vhid//-?\d*;)"),
        bookForm(ELinkKind::ZidWord, "linktolevel:", R"(linktolevel:data//\[[^\\]*\\(?<word>[^\]]*)\];vhid//-?\d*;)"),
        bookForm(ELinkKind::ZidGlossary,
                 "linktoglossary:", R"(linktoglossary:data//\[(?<text>[^[\]]*)\];vhid//-?\d*;)"),
        bookForm(ELinkKind::ZidStrong, "linktostrongs:", R"(linktostrongs:data//(?<number>[^;]*);vhid//-?\d*;)"),
        bookForm(ELinkKind::ZidMedia,
                 "linktomedia:", R"(linktomedia:data//\[(?<path>[^\]]*)\][,\s]+\[(?<caption>[^\]]*)\];vhid//-?\d*;)"),
    };
    return forms;
}

BCV startOf(const CLMLinkInfo& link, const std::string& translation)
{
    return BCV(link.GetNumber(u"book"), link.GetNumber(u"chapter"), link.GetNumber(u"verse"), translation);
}

BCV endOf(const CLMLinkInfo& link, const std::string& translation)
{
    return BCV(link.GetNumber(u"toBook"), link.GetNumber(u"toChapter"), link.GetNumber(u"toVerse"), translation);
}

/// ZID books count 18 further books before Matthew.
BCV zidVerse(const CLMLinkInfo& link)
{
    BCV verse = startOf(link, "ZID");
    if (verse.b > 57)
        verse.b -= 18;
    return verse;
}

} // namespace

bool CLMLinkInfo::Parse(std::string_view link)
{
    // No book's own link comes near this length, and some patterns take their time to refuse a long text.
    constexpr std::size_t longestBookLink = 4096;

    const QString text = QString::fromUtf8(link.data(), link.size());
    const auto findIn = [&](const std::vector<Form>& forms) {
        for (const Form& form : forms) {
            if (!text.contains(form.word, Qt::CaseInsensitive))
                continue;
            m_parts = form.pattern.match(text);
            if (m_parts.hasMatch()) {
                m_kind = form.kind;
                return true;
            }
        }
        return false;
    };
    m_kind = ELinkKind::Unknown;
    return findIn(addressForms()) || (link.size() <= longestBookLink && findIn(bookForms()));
}

std::optional<std::string> ConvertBookLinkToUrl(std::string_view text, lm::BookId book)
{
    CLMLinkInfo link;
    link.Parse(text);
    switch (link.GetKind()) {
    case ELinkKind::Section:
        return MakeBookUrl(book, link.GetNumber(u"section"), link.GetText(u"text"));
    case ELinkKind::Glossary:
    case ELinkKind::ZidGlossary:
        return MakeGlossaryUrl(book, link.GetNumber(u"entry"), link.GetText(u"text"));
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
        const std::string translation = lm::BookLookup::current().defaultTranslation();
        return MakeBcvUrl(book, {startOf(link, translation), endOf(link, translation)}, link.GetText(u"text"));
    }
    case ELinkKind::ZidVerse:
        return MakeBcvUrl(book, {zidVerse(link), zidVerse(link)}, {});
    case ELinkKind::ZidWord:
        return MakeWordUrl(book, link.GetText(u"word"), {});
    default:
        return std::nullopt;
    }
}
