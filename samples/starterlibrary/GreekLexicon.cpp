/*
 * Turns a tagged Greek lexicon into a book with a page for each article. The source is first cut
 * into articles, which then receive those lemmas of the Greek text that lack an article of their
 * own. After that the maker goes through the articles twice: once to number their sections, once
 * to write them. While it writes, marks and text arrive in turn; marks set flags, and the flags
 * decide how the next piece of text goes out. The lemmas must be given out before the writing
 * starts, since they become keys of the pages.
 */
#include "starterlibrary/GreekBooks.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/GreekText.h"
#include "starterlibrary/TagReader.h"

#include "base/SafeFile.h"
#include "words/Matching.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>

namespace lm
{

namespace
{

/// The source counts a few verses as Greek texts do.
QByteArray inUsualNumbers(QByteArrayView reference)
{
    // A reference that isn't in the table comes back unchanged. There is one lookup and no second,
    // so the exchange of Phil.1.16 and Phil.1.17 doesn't undo itself.
    static const QHash<QByteArray, QByteArray> others{{"2Cor.13.13", "2Cor.13.14"},
                                                      {"Phil.1.16", "Phil.1.17"},
                                                      {"Phil.1.17", "Phil.1.16"},
                                                      {"3John.1.15", "3John.1.14"}};
    return others.value(reference.toByteArray(), reference.toByteArray());
}

const Run title{.halfPoints = 40, .bold = true};
const Run headword{.halfPoints = 32, .bold = true};
const Run bold{.bold = true};
const Run italic{.italic = true};
const Run raised{.raised = true};
const Run lowered{.lowered = true};

const Placement belowHeading{.before = 60};
// The first line is drawn back by as much as the others are indented, so the number of a sense
// stands out to the left.
const Placement senseOfWord{.left = 260, .first = -260, .before = 60};

struct Article {
    QString lemma;
    // Runs from "<entry" up to, but without, "</entry>". It is a view into the bytes of the file
    // and owns nothing.
    QByteArrayView text;
    QStringList otherLemmas = {}; ///< by which the New Testament calls the word
};

/// Those of the lexicon itself; others are in its appendix.
std::vector<Article> readArticles(QByteArrayView lexicon)
{
    // Ends with the opening quote, so the lemma begins right at start.size() and reaches to the
    // next quote.
    static constexpr QByteArrayView start = "<entry lemma=\"";
    std::vector<Article> articles;
    for (qsizetype at = lexicon.indexOf(start); at >= 0; at = lexicon.indexOf(start, at + 1)) {
        // An entry that isn't closed ends the search, and the articles found before it are kept.
        const qsizetype end = lexicon.indexOf("</entry>", at);
        if (end < 0)
            break;
        const QByteArrayView text = lexicon.sliced(at, end - at);
        const QByteArrayView lemma = text.sliced(start.size()).first(text.indexOf('"', start.size()) - start.size());
        // Cuts what follows the first "_", "|" or "(" in the lemma; "ἄλφα (x" becomes "ἄλφα",
        // without the blank that was left over.
        static const QRegularExpression number("[_|(].*");
        articles.push_back({QString::fromUtf8(lemma).remove(number).trimmed(), text});
    }
    return articles;
}

/// A lemma of the text may be the middle of a verb, or spelt as in later books. What the lexicon writes, without
/// accents and with one form of sigma, and what the text may have in its place.
struct Spelling {
    QRegularExpression ofLexicon;
    const char* ofText;
};
const std::vector<Spelling>& spellings()
{
    const auto row = [](const char* pattern, const char* text) {
        return Spelling{QRegularExpression(QString::fromUtf8(pattern)), text};
    };
    // Earlier rows win: a word that one row finds is gone for the rows below. The patterns write σ
    // at the end of words too, as the keys do. For example, "εργαζω" gives "εργαζομαι" by the
    // first row. Some rows undo each other, "οσ$" to "ον" and "ον$" to "οσ", because either side
    // may have either form.
    static const std::vector<Spelling> rows = {row("ω$", "ομαι"),
                                               row("ημι$", "αμαι"),
                                               row("ημι$", "εμαι"),
                                               row("ει", "ι"),
                                               row("^συν(?=[γκχξ])", "συγ"),
                                               row("^συν(?=[βμπφψ])", "συμ"),
                                               row("^συν(?=λ)", "συλ"),
                                               row("^συν(?=[ζσ])", "συ"),
                                               row("^συνσ", "συσσ"),
                                               row("ιοσ$", "ιον"),
                                               row("οσ$", "ον"),
                                               row("σ$", ""),
                                               row("σσ", "ττ"),
                                               row("[εο]οσ$", "ουσ"),
                                               row("ια$", "εια"),
                                               row("ησ$", "οσ"),
                                               row("ον$", "οσ"),
                                               row("οσ$", "α"),
                                               row("οσ$", "η"),
                                               row("ησ$", "εσ")};
    return rows;
}

/// Gives the words of the text that have no article that of the word which they are.
void addOtherLemmas(std::vector<Article>& articles, const std::vector<GreekWord>& text)
{
    // From the key to the lemma as the text spells it. Where lemmas differ in nothing but what the
    // key leaves out, the last one stays.
    QHash<QString, QString> missing; // without accents
    for (const GreekWord& word : text)
        missing[wordKey(word.lemma, {})] = word.lemma;
    // What has an article needs no other. This must come before the rows are tried: where a
    // pattern doesn't match, the article's key stays as it is, and it finds nothing because it was
    // removed here.
    for (const Article& article : articles)
        missing.remove(wordKey(article.lemma, {}));
    // The rows are the outer loop, so that a better row is tried on every article before a weaker
    // one is tried on any.
    for (const auto& [ofLexicon, ofText] : spellings()) {
        for (Article& article : articles) {
            const QString other = wordKey(article.lemma, {}).replace(ofLexicon, QString::fromUtf8(ofText));
            // Taking the lemma out of the table gives it to one article at most; a key that isn't
            // there yields an empty string.
            if (const QString lemma = missing.take(other); !lemma.isEmpty())
                article.otherLemmas.append(lemma);
        }
    }
    // "ἕνεκα (before a vowel ἕνεκεν)".
    static const QRegularExpression forms("<form>.*?</form>", QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression form("<foreign[^>]*>([^<-]+)<"); // no endings
    for (Article& article : articles) {
        // The first form element of the article, which may go over several lines. Without one the
        // string is empty, and the loop finds nothing.
        const QString named = forms.match(QString::fromUtf8(article.text)).captured();
        for (const QRegularExpressionMatch& match : form.globalMatch(named))
            if (const QString lemma = missing.take(wordKey(match.captured(1), {})); !lemma.isEmpty())
                article.otherLemmas.append(lemma);
    }
}

// Writes one book. The flags carry what readMark() has seen over to write(). As make() moves the
// book out, a maker is good for one call.
class LexiconMaker
{
public:
    explicit LexiconMaker(const DodiWriter::About& about)
        : m_book(about)
    {
    }

    DodiWriter make(const std::vector<Article>& articles)
    {
        // References may point to articles further on, so the sections of all must be known before
        // the first is written. Both passes count through forEach(), which keeps these numbers
        // equal to the sections that add() begins. The table lives as long as this call, and so
        // does the use of m_sections.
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
            // Decomposed, a letter comes before its accents and breathings, so the first character
            // is the bare one: "ἀγάπη" gives "Α".
            const QString next = article.lemma.normalized(QString::NormalizationForm_D).left(1).toUpper();
            const bool isNew = next != std::exchange(letter, next);
            // A new letter has a section of its own before that of its article. The first article
            // is thus section 2, the next with the same letter 3, and the first of the next letter
            // 5, after its heading, 4.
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
    bool m_isRemark = false; ///< of those who typed the lexicon
    // Set at both ends of a foreign word, cleared by the next text that is written.
    bool m_changesLanguage = false;
    // The last character written on this line, or a null one at its start.
    QChar m_last;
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
    for (const QString& lemma : article.otherLemmas)
        m_book.addSyncKey(lemma);
    // An article starts plain, even when a mark of the one before was left open.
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
    // Two starts with no text between them make a single paragraph, as with a sense whose first
    // content is another sense. The placement of the first one then holds.
    m_last = QChar();
    if (!std::exchange(m_isLineStart, true))
        m_book.newParagraph(place);
}

void LexiconMaker::readMark(const TagReader& mark)
{
    // Styles don't nest: a closing mark goes back to plain text.
    static const QHash<QByteArray, Run> styles = {{"orth", headword}, {"/orth", {}}, {"gloss", italic}, {"/gloss", {}},
                                                  {"emph", italic},   {"/emph", {}}, {"hi", raised},    {"/hi", {}}};
    const QByteArray name = mark.name().toByteArray();
    const QString number = QString::fromUtf8(mark.attribute("n"));
    if (const auto style = styles.find(name); style != styles.end()) {
        m_style = mark.attribute("rend").startsWith("sub") ? lowered : *style;
    } else if (name == "note" || name == "/note") {
        // A closing mark has no type, so it ends both the count and the remark.
        m_isCount = mark.attribute("type") == "occurrencesNT";
        m_isRemark = name == "note" && !m_isCount;
    } else if (name == "foreign" || name == "/foreign") {
        m_changesLanguage = true;
    } else if (name == "/form" && !m_count.isEmpty()) {
        // The count is kept until the form is closed and so stands behind it: "1" gives " (once)",
        // "12" gives " (12 times)". Emptying it keeps the next form from repeating it.
        const QString count = std::exchange(m_count, {});
        write(count == "1" ? QStringLiteral(" (once)") : QStringLiteral(" (%1 times)").arg(count));
    } else if (name == "etym" || name == "re" || name == "sense") {
        startLine(number.isEmpty() ? belowHeading : senseOfWord);
        if (name == "sense" && !number.isEmpty()) {
            // This goes past write(), so the flag must be cleared by hand; otherwise the next
            // startLine() would take the line for an empty one and add no paragraph.
            m_book.text(number + u' ', bold);
            m_isLineStart = false;
        }
    } else if (name == "ref" || name == "/ref") {
        m_isReference = name == "ref";
        // For a reference without a verse, write() tries the text itself as a lemma.
        m_verse = dodiVerse(inUsualNumbers(mark.attribute("osisRef")));
    }
}

/// Lines of the source end anywhere.
void LexiconMaker::write(const QString& source)
{
    static const QRegularExpression blanks("\\s+");
    // A line break or a run of blanks becomes one blank, which is then dropped at the start of a
    // line.
    QString text = QString(source).replace(blanks, " ");
    // Hyphens join words, dashes part them.
    text.replace(QLatin1String("--"), QStringLiteral("\u2014"));
    if (text == u"-")
        text = QStringLiteral("\u2013");
    if (m_isLineStart && text.startsWith(u' '))
        text.remove(0, 1);
    if (m_isCount)
        m_count = text.trimmed();
    // Leaves before the state of the line changes, so a skipped note has no effect on the blanks
    // around it.
    if (m_isCount || m_isRemark || text.isEmpty())
        return;
    // Now and then the source lacks the blank before or behind a Hebrew word.
    const bool isInWord = (m_last.isLetter() || m_last.isMark()) && text[0].isLetter();
    // The exchange stands first so that the flag is cleared even when no blank is needed.
    if (std::exchange(m_changesLanguage, false) && isInWord)
        text.prepend(u' ');
    m_last = text.back();
    m_isLineStart = false;
    // A verse goes before a lemma. An unknown lemma gives section 0, which no article has, and is
    // written as plain text.
    if (!m_verse.isEmpty())
        m_book.link(4, m_verse, text);
    else if (const int section = m_isReference ? m_sections->value(text.trimmed()) : 0)
        m_book.link(0, QString::number(section) + u' ' + text.trimmed(), text);
    else
        m_book.text(text, m_style);
}

} // namespace

DodiWriter makeGreekLexicon(const DodiWriter::About& about, const QString& file, const std::vector<GreekWord>& text)
{
    // The articles hold views into these bytes, so they must stay until the book is made.
    const QByteArray lexicon = readFile(file);
    std::vector<Article> articles = readArticles(lexicon);
    addOtherLemmas(articles, text);
    return LexiconMaker(about).make(articles);
}

} // namespace lm
