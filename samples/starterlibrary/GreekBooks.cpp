#include "starterlibrary/GreekBooks.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/GreekText.h"
#include "starterlibrary/TagReader.h"
#include "starterlibrary/VerseModule.h"

#include "base/SafeFile.h"

#include <QHash>
#include <QRegularExpression>

#include <set>

namespace lm
{

namespace
{

constexpr int matthew = 40;
/// In ZID books others stand before it.
constexpr int matthewOfZid = 58;

const Run title{.halfPoints = 40, .bold = true};
const Run heading{.halfPoints = 32, .bold = true};
const Run headword{.halfPoints = 32, .bold = true};
const Run bold{.bold = true};
const Run italic{.italic = true};
const Run raised{.raised = true};
const Run lowered{.lowered = true};

/// As in the Bibles beside it.
const Placement indented{.first = 320, .before = 60};
const Placement belowHeading{.before = 60};
const Placement senseOfWord{.left = 260, .first = -260, .before = 60};

const QStringList& bookNames()
{
    static const QStringList names =
        QString("Matthew,Mark,Luke,John,Acts,Romans,1 Corinthians,2 Corinthians,Galatians,Ephesians,Philippians,"
                "Colossians,1 Thessalonians,2 Thessalonians,1 Timothy,2 Timothy,Titus,Philemon,Hebrews,James,1 Peter,"
                "2 Peter,1 John,2 John,3 John,Jude,Revelation")
            .split(u',');
    return names;
}

using Verse = std::array<quint16, 3>;

/// The verses with which a paragraph begins.
std::set<Verse> paragraphStarts(const VerseModule& text)
{
    std::set<Verse> starts;
    bool isAwaited = false;
    for (const VerseModule::Passage& passage : text.passages()) {
        const int book = bibleBook(passage.book) - matthewOfZid + matthew;
        TagReader reader(passage.text);
        bool hasWords = false;
        while (reader.next()) {
            if (reader.attribute("type") == "x-p" && !reader.attribute("sID").isEmpty())
                isAwaited = true;
            if (hasWords || !reader.isText() || reader.text().trimmed().isEmpty() || passage.verse == 0)
                continue;
            hasWords = true;
            if (std::exchange(isAwaited, false) && book >= matthew)
                starts.insert({quint16(book), quint16(passage.chapter), quint16(passage.verse)});
        }
    }
    return starts;
}

} // namespace

DodiWriter makeGreekTestament(const DodiWriter::About& about, const QString& folder, const VerseModule& paragraphs)
{
    const std::set<Verse> starts = paragraphStarts(paragraphs);
    DodiWriter book(about);
    Verse place{};
    for (const GreekWord& word : readGreekText(folder)) {
        const Verse next{quint16(word.book), quint16(word.chapter), quint16(word.verse)};
        const QString name = bookNames().value(word.book - matthew);
        const QString chapter = name + u' ' + QString::number(word.chapter);
        if (next[0] != place[0] || next[1] != place[1])
            book.beginPage();
        if (next[0] != place[0]) {
            book.beginSection(1, name, {next[0], 1, 1});
            book.text(name, title);
            book.newParagraph();
        }
        if (next[0] != place[0] || next[1] != place[1]) {
            book.beginSection(2, chapter, {next[0], next[1], 1});
            book.text(chapter, heading);
            book.newParagraph(indented);
        }
        if (next != place) {
            if (starts.contains(next) && next[2] > 1)
                book.newParagraph(indented);
            book.beginSection(3, chapter + u':' + QString::number(word.verse), next);
            book.text(QString::number(word.verse), raised);
            place = next;
        }
        book.text(word.before);
        book.greekWord(word.form, word.lemma, word.tag);
        book.text(word.after + u' ');
    }
    return book;
}

namespace
{

/// Where a link to "Rev.9.11" leads; empty for books outside the Bible.
QString dodiVerse(QByteArrayView reference)
{
    const auto verse = firstVerse(reference);
    if (!verse || verse->verse == 0 || (verse->book >= matthew && verse->book < matthewOfZid))
        return {};
    const int book = verse->book < matthew ? verse->book : verse->book - matthewOfZid + matthew;
    return QStringLiteral("%1 %2:%3").arg(book).arg(verse->chapter).arg(verse->verse);
}

struct Article {
    QString lemma;
    QByteArrayView text;
};

/// Those of the lexicon itself; others are in its appendix.
std::vector<Article> readArticles(QByteArrayView lexicon)
{
    static constexpr QByteArrayView start = "<entry lemma=\"";
    std::vector<Article> articles;
    for (qsizetype at = lexicon.indexOf(start); at >= 0; at = lexicon.indexOf(start, at + 1)) {
        const qsizetype end = lexicon.indexOf("</entry>", at);
        if (end < 0)
            break;
        const QByteArrayView text = lexicon.sliced(at, end - at);
        const QByteArrayView lemma = text.sliced(start.size()).first(text.indexOf('"', start.size()) - start.size());
        articles.push_back({QString::fromUtf8(lemma).section(u'|', 0, 0).trimmed(), text});
    }
    return articles;
}

class LexiconMaker
{
public:
    explicit LexiconMaker(const DodiWriter::About& about)
        : m_book(about)
    {
    }

    DodiWriter make(const std::vector<Article>& articles)
    {
        QHash<QString, int> sections;
        m_sections = &sections;
        forEach(articles,
                [&](const Article& article, int section, const QString&) { sections[article.lemma] = section; });
        forEach(articles, [this](const Article& article, int, const QString& letter) { add(article, letter); });
        return std::move(m_book);
    }

private:
    /// Calls for each article, with its section and the letter that begins with it, if one does.
    template <class Call>
    static void forEach(const std::vector<Article>& articles, Call call)
    {
        QString letter;
        int section = 0;
        for (const Article& article : articles) {
            const QString next = article.lemma.normalized(QString::NormalizationForm_D).left(1).toUpper();
            const bool isNew = next != std::exchange(letter, next);
            section += isNew ? 2 : 1;
            call(article, section, isNew ? letter : QString());
        }
    }

    void add(const Article& article, const QString& letter);
    void readMark(const TagReader& mark);
    void startLine(const Placement& place);
    void write(const QString& text);

    DodiWriter m_book;
    const QHash<QString, int>* m_sections = nullptr;
    Run m_style;
    QString m_count; ///< how often the New Testament has the word
    QString m_verse; ///< to which the text is a link
    bool m_isReference = false;
    bool m_isCount = false;
    bool m_isLineStart = true;
};

void LexiconMaker::add(const Article& article, const QString& letter)
{
    m_book.beginPage();
    if (!letter.isEmpty()) {
        m_book.beginSection(1, letter);
        m_book.text(letter, title);
        m_book.newParagraph();
    }
    m_book.beginSection(2, article.lemma, {}, article.lemma);
    m_isLineStart = true;
    m_style = {};
    TagReader reader(article.text);
    while (reader.next()) {
        if (reader.isText())
            write(reader.text());
        else
            readMark(reader);
    }
}

void LexiconMaker::startLine(const Placement& place)
{
    if (!std::exchange(m_isLineStart, true))
        m_book.newParagraph(place);
}

void LexiconMaker::readMark(const TagReader& mark)
{
    static const QHash<QByteArray, Run> styles = {{"orth", headword}, {"/orth", {}}, {"gloss", italic}, {"/gloss", {}},
                                                  {"emph", italic},   {"/emph", {}}, {"hi", raised},    {"/hi", {}}};
    const QByteArray name = mark.name().toByteArray();
    const QString number = QString::fromUtf8(mark.attribute("n"));
    if (const auto style = styles.find(name); style != styles.end()) {
        m_style = mark.attribute("rend").startsWith("sub") ? lowered : *style;
    } else if (name == "note" || name == "/note") {
        m_isCount = mark.attribute("type") == "occurrencesNT";
    } else if (name == "/form" && !m_count.isEmpty()) {
        write(QStringLiteral(" — %1 times").arg(std::exchange(m_count, {})));
    } else if (name == "etym" || name == "re" || name == "sense") {
        startLine(number.isEmpty() ? belowHeading : senseOfWord);
        if (name == "sense" && !number.isEmpty()) {
            m_book.text(number + u' ', bold);
            m_isLineStart = false;
        }
    } else if (name == "ref" || name == "/ref") {
        m_isReference = name == "ref";
        m_verse = dodiVerse(mark.attribute("osisRef"));
    }
}

/// Lines of the source end anywhere.
void LexiconMaker::write(const QString& source)
{
    static const QRegularExpression blanks("\\s+");
    QString text = QString(source).replace(blanks, " ");
    if (m_isLineStart && text.startsWith(u' '))
        text.remove(0, 1);
    if (m_isCount)
        m_count = text.trimmed();
    if (m_isCount || text.isEmpty())
        return;
    m_isLineStart = false;
    if (!m_verse.isEmpty())
        m_book.link(4, m_verse, text);
    else if (const int section = m_isReference ? m_sections->value(text.trimmed()) : 0)
        m_book.link(0, QString::number(section) + u' ' + text.trimmed(), text);
    else
        m_book.text(text, m_style);
}

} // namespace

DodiWriter makeGreekLexicon(const DodiWriter::About& about, const QString& file)
{
    const QByteArray lexicon = readFile(file);
    return LexiconMaker(about).make(readArticles(lexicon));
}

} // namespace lm
