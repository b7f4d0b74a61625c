/*
 * Writes a book with a node for each run of topics with the same first letter and below it one for
 * each title. The keys of all topics are collected before the first article is written, because an
 * article may link to a topic that comes later. The text of a topic is mended, then read mark by
 * mark; a link goes to a verse or, failing that, to the topic that findTopic takes to be meant.
 * Targets of such links are built from the titles of the nodes, so both must come from topicTitle.
 */
#include "starterlibrary/TopicsMaker.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/EntryModule.h"
#include "starterlibrary/TagReader.h"

#include <QRegularExpression>

namespace lm
{

namespace
{

/// "OLIVES, MOUNT OF" becomes "Olives, Mount of"; names keep a small letter behind the hyphen, as in "Beth-el".
QString topicTitle(const QString& key)
{
    static const QStringList small{"a", "and", "for", "from", "in", "of", "on", "or", "the", "to"};
    QStringList words = key.toLower().split(' ');
    for (QString& word : words) {
        // Looking for the first letter passes over an opening bracket. The first word gets its
        // capital even when it is one of the small ones.
        const auto letter = std::find_if(word.begin(), word.end(), [](QChar c) { return c.isLetter(); });
        if (letter != word.end() && (&word == &words.front() || !small.contains(word)))
            *letter = letter->toUpper();
    }
    // Only the first letter of "(r.v.)" was raised above, which leaves "(R.v.)"; this raises the
    // second.
    return words.join(' ').replace(".v.)", ".V.)");
}

/// The same for "EARRINGS" and "EAR-RING", "COUNTRIES" and "COUNTRY": links often have the other number.
QString commonForm(const QString& key)
{
    // The patterns match capitals only, as the keys have them. A double S stays, so "GLASS" is not
    // cut. "IES" must be replaced before the single S is removed, or "COUNTRIES" would end as
    // "COUNTRIE".
    static const QRegularExpression blanks("\\PL+"), severalEndingInY("IES\\b"), several("(?<!S)S\\b");
    return QString(key).replace(blanks, " ").replace(severalEndingInY, "Y").remove(several).trimmed();
}

/// Links to books of one chapter end too early, as in "Jude 1" of "Jude 1:9,14-16", and lead to the first verse.
QByteArray withVersesOfShortBooks(QByteArrayView text)
{
    static const QRegularExpression link(
        R"((<ref osisRef="(?:Obad|Phlm|2John|3John|Jude)\.1\.)1">([^<]*)</ref>:(\d[\d,-]*))");
    static const QRegularExpression verses(R"((\d+)(-\d+)?)");
    QString mended = QString::fromUtf8(text);
    for (QRegularExpressionMatch found = link.match(mended); found.hasMatch();
         found = link.match(mended, found.capturedStart() + 1)) {
        // For "Jude 1" with "9,14-16" behind it, each number gets a link of its own: "9" to
        // Jude.1.9 and "14-16" to Jude.1.14. The comma between them stays plain text.
        QString links = found.captured(3).replace(verses, found.captured(1) + R"(\1">\1\2</ref>)");
        // The name of the book goes into the first link, which then reads "Jude 1:9".
        links.insert(links.indexOf('>') + 1, found.captured(2) + ':');
        mended.replace(found.capturedStart(), found.capturedLength(), links);
    }
    return mended.toUtf8();
}

class TopicsMaker
{
public:
    TopicsMaker(const ZidWriter::About& about, const EntryModule& topics, const MapsOfPlaces& maps);

    ZidWriter make();

private:
    void beginLetter(QChar letter);
    void addTopic(const QString& key, QByteArrayView text);
    void linkToMaps(const QString& place);
    void readMark(const TagReader& mark);
    void beginTopicLink(const QString& name);
    QString findTopic(const QString& name) const;

    const EntryModule& m_topics;
    const MapsOfPlaces& m_maps;
    QStringList m_keys;        ///< sorted
    QStringList m_commonForms; ///< of each key
    ZidWriter m_book;
    std::uint8_t m_title, m_heading, m_text, m_detail;
    QString m_topic;           ///< the title of the article that is being written
    bool m_startsPage = false; ///< of the next topic: the first one shares the page of its letter
    bool m_linked = false;
};

TopicsMaker::TopicsMaker(const ZidWriter::About& about, const EntryModule& topics, const MapsOfPlaces& maps)
    : m_topics(topics)
    , m_maps(maps)
    , m_book(about)
{
    const ZidParagraph plain;
    m_title = m_book.style({.halfPoints = 40, .bold = true}, plain);
    m_heading = m_book.style({.halfPoints = 32, .bold = true}, plain);
    // A negative first line makes a hanging indent: it starts at 0 and the others at 320. For
    // details these are 480 and 800.
    m_text = m_book.style({}, {.leftIndent = 320, .firstLineIndent = -320});
    m_detail = m_book.style({}, {.leftIndent = 800, .firstLineIndent = -320});
    m_book.beginNode({.level = 0, .title = about.title, .startsPage = true});
    m_book.setStyle(m_title);
    m_book.text(about.title);
    for (const EntryModule::Entry& topic : topics.entries())
        m_keys += topic.key;
    // findTopic searches the keys by halves and uses one index for both lists, so the sorting must
    // come before the common forms are made.
    m_keys.sort();
    std::ranges::transform(m_keys, std::back_inserter(m_commonForms), commonForm);
}

ZidWriter TopicsMaker::make()
{
    QChar letter;
    // This goes by the order of the module, not by the sorted keys; a letter that came back later
    // would get a second node.
    for (const EntryModule::Entry& topic : m_topics.entries()) {
        if (topic.key.isEmpty())
            continue;
        if (topic.key.front() != letter)
            beginLetter(letter = topic.key.front());
        addTopic(topic.key, topic.text);
    }
    return std::move(m_book);
}

void TopicsMaker::beginLetter(QChar letter)
{
    m_book.beginNode({.level = 1, .title = letter, .startsPage = true});
    m_book.setStyle(m_title);
    m_book.text(letter);
    m_startsPage = false;
}

void TopicsMaker::addTopic(const QString& key, QByteArrayView text)
{
    const QString title = topicTitle(key);
    // "SIN" is a desert and a topic. Links go by the title, so both share one article.
    if (std::exchange(m_topic, title) != title) {
        m_book.beginNode({.level = 2, .title = title, .startsPage = m_startsPage});
        m_startsPage = true;
        m_book.setStyle(m_heading);
        m_book.text(title);
    }
    m_book.newParagraph();
    m_book.setStyle(m_text);
    linkToMaps(title);
    // The reader keeps only views, so the mended text needs a name to live through the loop.
    const QByteArray mended = withVersesOfShortBooks(text);
    TagReader reader(mended);
    while (reader.next()) {
        if (reader.isText())
            m_book.text(reader.text().remove("→ "));
        else
            readMark(reader);
    }
}

void TopicsMaker::linkToMaps(const QString& place)
{
    // A multimap keeps equal keys in the order of insertion, so the picture inserted first is the
    // one called "On the map". The place must be spelled like the title of the topic.
    const auto [first, last] = m_maps.equal_range(place);
    for (auto map = first; map != last; ++map) {
        m_book.beginLink(ZidWriter::Link::Media, QStringLiteral("[%1], [%2]").arg(map->second, place).toUtf8());
        m_book.text(map == first ? "On the map" : "On a map of the world");
        m_book.endLink();
        m_book.newParagraph();
    }
}

void TopicsMaker::readMark(const TagReader& mark)
{
    const QByteArrayView name = mark.name();
    if (name == "lb" || name == "item") {
        m_book.newParagraph();
        m_book.setStyle(name == "lb" ? m_text : m_detail);
    } else if (name == "ref") {
        if (const auto verse = firstVerse(mark.attribute("osisRef"))) {
            m_book.beginLink(ZidWriter::Link::Verse, verseTarget(*verse));
            m_linked = true;
        } else {
            // Everything behind the first colon is the name of the topic.
            beginTopicLink(QString::fromUtf8(mark.attribute("target")).section(':', 1));
        }
    } else if (name == "/ref" && std::exchange(m_linked, false)) {
        m_book.endLink();
    }
}

/// A few don't exist and stay plain text.
void TopicsMaker::beginTopicLink(const QString& name)
{
    const QString topic = findTopic(name.trimmed());
    if (topic.isEmpty())
        return;
    // The path names the node of the letter and that of the topic: "OLIVES, MOUNT OF" gives
    // "[O\Olives, Mount of]".
    m_book.beginLink(ZidWriter::Link::Level, QString("[%1\\%2]").arg(topic.front()).arg(topicTitle(topic)).toUtf8());
    m_linked = true;
}

/// Other topics are named in short: "JESUS" means "JESUS, THE CHRIST", "AFFLICTION" "AFFLICTIONS AND ADVERSITIES".
QString TopicsMaker::findTopic(const QString& name) const
{
    // The first key not less than the name is the name itself if it exists, else often a longer
    // one that starts with it.
    const auto found = std::ranges::lower_bound(m_keys, name);
    if (found != m_keys.end() && (*found == name || found->startsWith(name + ' ') || found->startsWith(name + ',')))
        return *found;
    const QString form = commonForm(name);
    // Without blanks "EAR RING" and "EARRING" are equal. This is tried over all topics before a
    // mere beginning counts.
    const auto isSame = [letters = QString(form).remove(' ')](QString other) { return other.remove(' ') == letters; };
    auto meant = std::ranges::find_if(m_commonForms, isSame);
    // "AFFLICTION" arrives here: the common form of the longer key is "AFFLICTION AND ADVERSITY".
    // The blank behind the form keeps it from matching half a word.
    if (meant == m_commonForms.end())
        meant = std::ranges::find_if(m_commonForms, [&](const QString& other) { return other.startsWith(form + ' '); });
    return meant == m_commonForms.end() ? QString() : m_keys[meant - m_commonForms.begin()];
}

} // namespace

ZidWriter makeTopicalBible(const ZidWriter::About& about, const EntryModule& topics, const MapsOfPlaces& maps)
{
    return TopicsMaker(about, topics, maps).make();
}

} // namespace lm
