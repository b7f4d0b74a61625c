#include "userdata/FeedReader.h"

#include "base/CodePages.h"
#include "base/XmlData.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>
#include <QTimeZone>
#include <QUrl>

#include <libxml/HTMLparser.h>
#include <libxml/tree.h>

#include <map>

namespace lm
{

namespace
{

constexpr std::size_t mostItems = 1'000;
constexpr std::size_t longestText = 1'000'000;
constexpr int longestTitle = 1'000;
constexpr int longestOpening = 100;
constexpr int longestDeclaration = 200;

bool isXmlEntity(const QByteArray& name)
{
    static const QByteArrayList known{"amp", "lt", "gt", "quot", "apos"};
    bool isNumber = false;
    if (name.startsWith("#x"))
        name.sliced(2).toUInt(&isNumber, 16);
    else if (name.startsWith('#'))
        name.sliced(1).toUInt(&isNumber);
    return isNumber || known.contains(name);
}

/// What HTML allows and XML doesn't: bare ampersands, and entities such as "&nbsp;".
QByteArray withXmlEntities(const QByteArray& text)
{
    const qsizetype lastEnd = text.lastIndexOf("]]>");
    QByteArray output;
    qsizetype copied = 0;
    const auto copyTo = [&](qsizetype end) {
        output += QByteArrayView(text).sliced(copied, end - copied);
        copied = end;
    };
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (text[at] == '<' && at < lastEnd && QByteArrayView(text).sliced(at).startsWith("<![CDATA["))
            at = text.indexOf("]]>", at);
        if (text[at] != '&')
            continue;
        copyTo(at);
        qsizetype end = at + 1;
        while (end < text.size() && (isalnum(uchar(text[end])) || text[end] == '#' || text[end] == '_'))
            ++end;
        const bool isClosed = end < text.size() && text[end] == ';';
        const QByteArray name = isClosed ? text.sliced(at + 1, end - at - 1) : QByteArray();
        if (isXmlEntity(name))
            continue;
        // Millions of bare ones shouldn't be looked up.
        const auto* const entity =
            isClosed ? htmlEntityLookup(reinterpret_cast<const xmlChar*>(name.constData())) : nullptr;
        if (entity) {
            output += "&#" + QByteArray::number(entity->value) + ';';
            copied = end + 1;
        } else {
            output += "&amp;";
            copied = at + 1;
        }
    }
    copyTo(text.size());
    return output;
}

/// "title"; with its prefix only where that differs from the parent's, as in "dc:date".
QString nameOf(const xmlNode* node)
{
    const bool isForeign = node->ns && node->ns->prefix && node->ns != node->parent->ns;
    const QString name = GetXmlNodeName(node);
    return isForeign ? QString::fromUtf8(reinterpret_cast<const char*>(node->ns->prefix)) + u':' + name : name;
}

std::vector<xmlNode*> children(const xmlNode* parent, std::initializer_list<const char*> names)
{
    std::vector<xmlNode*> found;
    for (const char* name : names) {
        for (xmlNode* node = parent->children; node; node = node->next) {
            if (node->type == XML_ELEMENT_NODE && nameOf(node) == QLatin1String(name))
                found.push_back(node);
        }
    }
    return found;
}

QString textOf(const xmlNode* parent, std::initializer_list<const char*> names)
{
    for (const xmlNode* node : children(parent, names)) {
        const QString text = GetXmlNodeText(node).simplified();
        if (!text.isEmpty())
            return text;
    }
    return {};
}

/// Some feeds hold their HTML as text, others as elements, and Atom also knows plain text.
QString htmlOf(const xmlNode* node)
{
    if (xmlFirstElementChild(const_cast<xmlNode*>(node))) {
        const std::unique_ptr<xmlBuffer, decltype(&xmlBufferFree)> buffer(xmlBufferCreate(), xmlBufferFree);
        for (xmlNode* child = node->children; child; child = child->next)
            xmlNodeDump(buffer.get(), node->doc, child, 0, 0);
        return QString::fromUtf8(reinterpret_cast<const char*>(xmlBufferContent(buffer.get())));
    }
    const bool isAtom = nameOf(node) == QLatin1String("summary") || nameOf(node) == QLatin1String("content");
    const QString text = GetXmlNodeText(node);
    return isAtom && GetXmlAttribute(node, QStringLiteral("type"), QStringLiteral("text")) == QLatin1String("text")
               ? text.toHtmlEscaped()
               : text;
}

/// Letters that HTML calls by a name, such as "&ouml;", are themselves there.
QString plainText(const QString& html)
{
    return HtmlToPlainText(QString::fromUtf8(withXmlEntities(html.toUtf8())));
}

/// As text, though many write it as HTML.
QString titleOf(const xmlNode* parent)
{
    static const QRegularExpression markup(QStringLiteral("&#?\\w+;|</?[a-z][^<>]*>"),
                                           QRegularExpression::CaseInsensitiveOption);
    for (const xmlNode* node : children(parent, {"title"})) {
        const QString text = htmlOf(node).simplified();
        const bool isText = GetXmlAttribute(node, QStringLiteral("type")) == QLatin1String("text");
        const QString title = isText || !text.contains(markup) ? text : plainText(text);
        if (!title.isEmpty())
            return title.left(longestTitle);
    }
    return {};
}

QString descriptionOf(const xmlNode* item)
{
    for (const xmlNode* node : children(item, {"content:encoded", "content", "description", "summary"})) {
        const QString html = htmlOf(node);
        if (!html.trimmed().isEmpty())
            return html;
    }
    return {};
}

/// RSS has the address as text, Atom as an attribute beside what it leads to.
QString linkOf(const xmlNode* parent)
{
    for (const xmlNode* node : children(parent, {"link"})) {
        const QString kind = GetXmlAttribute(node, QStringLiteral("rel"), QStringLiteral("alternate"));
        const QString link = GetXmlAttribute(node, QStringLiteral("href"), GetXmlNodeText(node).trimmed());
        if (kind == QLatin1String("alternate") && !link.isEmpty())
            return link;
    }
    return {};
}

QString enclosureOf(const xmlNode* item)
{
    for (const xmlNode* node : children(item, {"enclosure"}))
        return GetXmlAttribute(node, QStringLiteral("url"));
    for (const xmlNode* node : children(item, {"link"})) {
        if (GetXmlAttribute(node, QStringLiteral("rel")) == QLatin1String("enclosure"))
            return GetXmlAttribute(node, QStringLiteral("href"));
    }
    return {};
}

std::string complete(const QUrl& address, const QString& link)
{
    return link.isEmpty() ? std::string() : address.resolved(QUrl(link)).toString(QUrl::FullyEncoded).toStdString();
}

FeedItem readItem(const xmlNode* node, const QUrl& address)
{
    FeedItem item;
    const QString guid = textOf(node, {"guid", "id"});
    const QString link = linkOf(node);
    item.title = titleOf(node).toStdString();
    item.link = complete(address, link.isEmpty() && guid.startsWith(QLatin1String("http")) ? guid : link);
    item.description = descriptionOf(node).toStdString();
    item.enclosureUrl = complete(address, enclosureOf(node));
    item.dpubDate = textOf(node, {"pubDate", "published", "dc:date", "updated"}).toStdString();
    item.guid = !guid.isEmpty() ? guid.toStdString() : !item.link.empty() ? item.link : item.title + item.dpubDate;
    // Short messages have none.
    if (item.title.empty())
        item.title = plainText(QString::fromStdString(item.description)).left(longestOpening).toStdString();
    return item;
}

} // namespace

std::optional<Feed> readFeed(const QByteArray& text, const QUrl& address)
{
    QByteArray xml = text.trimmed();
    XmlDocument document = parseXml(xml);
    const bool isDamaged = !document;
    // Only the server may have told how letters are written. Where that isn't as usual, it is mostly this way.
    if (isDamaged && !xml.left(longestDeclaration).contains("encoding") && !QUtf8StringView(xml).isValidUtf8())
        xml = fromWindows1252(xml).toUtf8();
    if (isDamaged)
        document = parseXml(withXmlEntities(xml), XmlFaults::repair);
    const xmlNode* root = document ? xmlDocGetRootElement(document.get()) : nullptr;
    const QString kind = GetXmlNodeName(root);
    if (kind != QLatin1String("rss") && kind != QLatin1String("feed") && kind != QLatin1String("RDF"))
        return {};

    const std::vector<xmlNode*> channels = children(root, {"channel"});
    const xmlNode* const channel = channels.empty() ? root : channels.front();
    Feed feed;
    feed.title = titleOf(channel).toStdString();
    feed.link = complete(address, linkOf(channel));
    std::vector<xmlNode*> items = children(channel, {"item", "entry"});
    if (items.empty())
        items = children(root, {"item"});
    feed.isCut = items.size() > mostItems;
    items.resize(std::min(items.size(), mostItems));
    for (const xmlNode* item : items) {
        std::string& text = feed.items.emplace_back(readItem(item, address)).description;
        feed.isCut |= text.size() > longestText;
        text.resize(std::min(text.size(), longestText));
    }
    // Some have one page or name for all articles, which then tells none of them.
    std::map<std::string, int> articles;
    for (const FeedItem& item : feed.items)
        ++articles[item.guid];
    for (FeedItem& item : feed.items)
        if (articles[item.guid] > 1)
            item.guid += (item.guid == item.link ? " " : ' ' + item.link + ' ') + item.title;
    // Much can be mended, but not nothing.
    return isDamaged && feed.items.empty() ? std::nullopt : std::optional(feed);
}

QDateTime readFeedTime(const QString& text)
{
    static const QRegularExpression pattern(
        QStringLiteral("^(?:[a-z]+,?\\s+)?(\\d{1,2})[\\s-]+([a-z]{3})[a-z]*[\\s-]+(\\d{4}|\\d\\d)\\s+"
                       "(\\d{1,2}):(\\d\\d)(?::(\\d\\d))?\\s*([a-z]*)(?:([+-]\\d\\d):?(\\d\\d))?"),
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = pattern.match(text);
    if (!match.hasMatch()) {
        const QDateTime time = QDateTime::fromString(text, Qt::ISODate);
        return time.timeSpec() == Qt::LocalTime ? QDateTime(time.date(), time.time(), Qt::UTC) : time;
    }

    static const QStringList months{"jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"};
    static const std::map<QString, int> zones{{"EST", -5}, {"EDT", -4}, {"CST", -6}, {"CDT", -5},
                                              {"MST", -7}, {"MDT", -6}, {"PST", -8}, {"PDT", -7}};
    const auto number = [&](int part) { return match.captured(part).toInt(); };
    const int year = number(3) < 50 ? number(3) + 2000 : number(3) < 100 ? number(3) + 1900 : number(3);
    const int month = int(months.indexOf(match.captured(2).toLower())) + 1;
    const auto zone = zones.find(match.captured(7).toUpper());
    const int minutes = match.captured(8).startsWith(u'-') ? -number(9) : number(9);
    const int offset = zone != zones.end() ? zone->second * 3600 : number(8) * 3600 + minutes * 60;
    return QDateTime(QDate(year, month, number(1)), QTime(number(4), number(5), number(6)), Qt::OffsetFromUTC, offset);
}

} // namespace lm
