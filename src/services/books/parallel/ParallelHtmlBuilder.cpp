/*
 * Builds the HTML pages that show books side by side, for Bibles alone, Bibles with commentaries,
 * or one word in several books. Each Build method collects the texts of the chosen books in the
 * order of the settings, puts them into a template for a table or a list, and hands the result to
 * MakePage, which adds notes about books that can't be had. Bibles may count verses and chapters
 * differently, so much of the code finds where a passage begins in each of them and names it by
 * that Bible's own numbers.
 */
#include "books/parallel/ParallelHtmlBuilder.h"

#include "books/BookCache.h"
#include "books/Subjects.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

#include <QRegularExpression>

#include <climits>
#include <set>

using lm::TemplateValues;

namespace
{

// Consecutive resource numbers from 728 to 733. The order counts: a name put in between would
// shift the ones after it to other templates.
enum Resource { bibleTable = 728, bibleList, plusTable, plusList, wordTable, wordList };

constexpr std::size_t columns = 8;
/// Psalm 119 has them.
constexpr std::uint32_t mostVerses = 176;
constexpr std::size_t bibleColumnsBesideCommentaries = 7;

// The share of one column in whole percents: 3 texts give 33%, and 12 give 12% because a row has
// at most 8. There must be at least one text, which the callers see to.
std::string widthOfOne(std::size_t texts)
{
    return std::to_string(100 / std::min(texts, columns)) + '%';
}

CLMMemBufPtr makeEmptyPage()
{
    return lm::makeMessagePage(QStringLiteral("Nothing to compare yet"),
                               QStringLiteral("Choose the books that you want to read side by side."));
}

std::string escaped(const std::string& name)
{
    return QString::fromStdString(name).toHtmlEscaped().toStdString();
}

/// Some Bibles indent all lines of a poem, others none. Side by side all verses begin at the edge.
std::string withoutCommonIndent(const std::string& verse)
{
    // Finds the left margin of a paragraph as a whole number. The least margin is taken off all of
    // them, so 40 and 60 become 0 and 20.
    static const QRegularExpression indent(QStringLiteral("<p [^>]*\\bmargin-left: ?(\\d+)"));
    const QString html = QString::fromStdString(verse);
    // A verse that doesn't begin with such a paragraph has text at the edge already; starting from
    // 0 then leaves it unchanged. INT_MAX remains when no paragraph has a margin.
    int least = html.trimmed().startsWith("<p ") ? INT_MAX : 0;
    for (const QRegularExpressionMatch& line : indent.globalMatch(html))
        least = std::min(least, line.capturedView(1).toInt());
    if (least == 0 || least == INT_MAX)
        return verse;
    QString shifted;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& line : indent.globalMatch(html)) {
        // Copies what lies between the last number and this one, then the smaller number in its
        // place; the rest of the verse is added after the loop.
        shifted += html.sliced(end, line.capturedStart(1) - end);
        shifted += QString::number(line.capturedView(1).toInt() - least);
        end = line.capturedEnd(1);
    }
    return (shifted + html.sliced(end)).toStdString();
}

/// Whether a verse stands in the text of several, maybe within a paragraph of theirs.
bool hasVerse(const std::string& text, const std::string& verse)
{
    static const QRegularExpression paragraph(QStringLiteral("^\\s*<p[^>]*>|</p>\\s*$"));
    // An empty verse is found in every text, which CollectVerses relies on to leave its cell
    // blank.
    return text.find(QString::fromStdString(verse).remove(paragraph).toStdString()) != text.npos;
}

/// The title above a psalm's first verse is one or two verses in some Bibles.
BCV withTitle(const CLMBookStructure& structure, BCV verse)
{
    // When verse 1 leads to an entry that starts at a later verse of this Bible, the verses before
    // that are the title. Verse 0 as the start then takes them in.
    const auto section = structure.FindKey(CLMBookReference(verse), true);
    if (verse.v == 1 && section && structure.GetReference(*section)->GetRange().start.v > 1)
        verse.v = 0;
    return verse;
}

/// Of the verses that a text has, each marked by its address: "Psalm 92,1-2" where its first verse is the title, and
/// "Jonah 1:17" beside the second chapter of others. Some have the end of Romans in chapter 14.
std::string nameVerses(const CLMBookStructure& structure, const std::string& text)
{
    static const QRegularExpression address("data-verse=\"([^\"]+)"), number("\\d+$");
    QStringList passages;
    QString first, last;
    std::uint32_t chapter = 0;
    const auto endPassage = [&] {
        // Without their last numbers, titles of the same chapter are equal, and the second shrinks
        // to its number. "Jonah 1:17" and "Jonah 2:1" differ, so both are written in full.
        const bool isInChapter = QString(first).remove(number) == QString(last).remove(number);
        if (!first.isEmpty())
            passages += first == last ? first : first + u'-' + (isInChapter ? number.match(last).captured() : last);
        first.clear();
    };
    for (const QRegularExpressionMatch& verse : address.globalMatch(QString::fromStdString(text))) {
        const std::int32_t section = ParseBookLocationUrl(verse.captured(1).toStdString())->GetSection();
        const std::uint32_t next = structure.GetReference(section)->GetRange().start.c;
        // Going on into the next chapter stays one passage; a leap over a chapter begins another.
        // At the very first verse nothing is collected yet, and endPassage adds nothing.
        if (next > chapter + 1)
            endPassage();
        chapter = next;
        last = structure.GetTitle(section);
        first = first.isEmpty() ? last : first;
    }
    endPassage();
    return passages.join(QStringLiteral("; ")).toStdString();
}

/// Of a whole chapter, the page shows the reader's verse.
void markVerse(std::string& text, const CLMBook& book, const BCV& verse)
{
    const auto section = book.GetStructure()->FindKey(CLMBookReference(verse), true);
    if (!section)
        return;
    const std::string address = MakeBookUrl(book.GetInformation()->GetBookId(), *section, {});
    const std::size_t found = text.find(" data-verse=\"" + address + '"');
    // The attribute stands inside the link's tag, so the mark goes before the "<a " that opens it.
    // When the verse isn't in the text, the text stays as it is.
    if (found != text.npos)
        text.insert(text.rfind("<a ", found), "<span id=\"wanted\"></span>");
}

std::string fill(Resource resource, const TemplateValues& values)
{
    return lm::fillTemplate(LoadBinaryResource(resource), values);
}

} // namespace

CLMParallelHtmlBuilder::CLMParallelHtmlBuilder(CLMBookCache& books, const CLMParallelLocation& location,
                                               CLMParallelSettings settings)
    : m_books(books)
    , m_location(location)
    , m_settings(std::move(settings))
{
}

/// Above the texts stands which books the reader misses, as when their drive isn't there.
CLMMemBufPtr CLMParallelHtmlBuilder::MakePage(const std::string& texts) const
{
    // Asks for all chosen books again to learn the reasons. That is why the Build methods come
    // here even without texts: the reader then learns what is missing, and sees the empty page
    // only when there is nothing to tell.
    std::string missing;
    for (const std::int32_t id : m_settings.m_TranslationList) {
        std::string reason;
        if (!m_books.GetBook(lm::BookId(id), &reason) && !reason.empty())
            missing += "<div class=\"quiet\">" + escaped(reason) + "</div>";
    }
    if (missing.empty() && texts.empty())
        return makeEmptyPage();
    const CLMMemBufPtr page = LoadHtmlPageHead();
    page->Append(std::make_shared<CLMMemBuf>(QByteArray::fromStdString(missing + texts)));
    page->Append(MakeHtmlPageTail());
    return page;
}

CLMParallelHtmlBuilder::Texts CLMParallelHtmlBuilder::CollectPassage(Kind kind, BCV start) const
{
    // Bibles start at chapter 1 and verse 1 at the least. For other books a 0 is kept.
    if (kind == Kind::Bible) {
        start.c = std::max(start.c, 1u);
        start.v = std::max(start.v, 1u);
    }
    const auto count = static_cast<std::uint32_t>(std::max(m_settings.m_verseCount.m_value, 0));
    BCV end = start;
    // Three verses from verse 16 on end at 18. A count of 0, which stands for the whole chapter,
    // leaves the end at 0.
    end.v = count ? start.v + count - 1 : 0;

    Texts texts;
    for (const std::int32_t id : m_settings.m_TranslationList) {
        const CLMBookPtr book = m_books.GetBook(lm::BookId(id));
        const auto information = book ? book->GetInformation() : nullptr;
        // Only books that go by verses take part, and of these either the Bibles or all the
        // others, as `kind` says.
        if (!information || information->GetSyncType() != SyncType::Verse ||
            (information->GetCategory() == ebcBibles) != (kind == Kind::Bible))
            continue;
        // Set afresh for each book, since the place where the passage begins in one Bible doesn't
        // hold for the next.
        BCV first = start;
        if (kind == Kind::Bible)
            first = withTitle(*book->GetStructure(), lm::findFirst(*book->GetStructure(), start));
        texts.push_back({information, book->MarkLanguage(lm::passageOf(*book, {first, end}))});
    }
    return texts;
}

// Unlike CollectPassage, this takes books of every kind. One that lacks the word stays in the list
// with an empty text, so the reader sees that it was asked.
CLMParallelHtmlBuilder::Texts CLMParallelHtmlBuilder::CollectWordTexts() const
{
    const auto word = std::make_shared<CLMBookReference>(m_location.GetWord());
    Texts texts;
    for (const std::int32_t id : m_settings.m_TranslationList) {
        const CLMBookPtr book = m_books.GetBook(lm::BookId(id));
        if (!book)
            continue;
        const CLMMemBufPtr text = book->GetContent(CLMBookLocation(lm::BookId(id), word), {});
        const auto information = book->GetInformation();
        // The links of several books end up on one page, so each gets the id of its book.
        const std::string html = text ? NameBookInLinks(text->ToString(), information->GetBookId()) : std::string();
        texts.push_back({information, book->MarkLanguage(html)});
    }
    return texts;
}

// Gives every Bible a column with the same number of cells, one for each verse asked for, so that
// a row means the same verse throughout.
std::vector<CLMParallelHtmlBuilder::Column> CLMParallelHtmlBuilder::CollectVerses() const
{
    BCV verse = m_location.GetBCV();
    verse.c = std::max(verse.c, 1u);
    // With a count the rows begin at the reader's verse: 3 verses from 16 on are 16 to 18.
    // Otherwise they begin at 1 and run to the highest verse number there is, and the surplus is
    // cut off at the end.
    const std::uint32_t first = m_settings.m_verseCount > 0 ? std::max(verse.v, 1u) : 1;
    const std::uint32_t last = m_settings.m_verseCount > 0 ? first + m_settings.m_verseCount - 1 : mostVerses;
    std::vector<Column> bibles;
    std::size_t rows = 0;
    for (const std::int32_t id : m_settings.m_TranslationList) {
        const CLMBookPtr book = m_books.GetBook(lm::BookId(id));
        const auto information = book ? book->GetInformation() : nullptr;
        if (!information || information->GetCategory() != ebcBibles || information->GetSyncType() != SyncType::Verse)
            continue;
        // The loop for the Bible before has left the verse behind its last one.
        verse.v = first;
        const auto section = book->GetStructure()->FindKey(CLMBookReference(verse), true);
        const BCV own = section ? book->GetStructure()->GetReference(*section)->GetRange().start : BCV();
        Column column{information, {}, own.c};
        std::string above;
        for (verse.v = first; verse.v <= last; ++verse.v) {
            // Only the first row looks for the place where the passage begins; the others ask for
            // their verse directly.
            const BCV wanted = verse.v == first ? lm::findFirst(*book->GetStructure(), verse) : verse;
            const std::string text = lm::passageOf(*book, {withTitle(*book->GetStructure(), wanted), wanted});
            // What this Bible has as one verse may be several in the others, and the other way round.
            const bool isAbove = hasVerse(above, text);
            column.verses.push_back({isAbove ? std::string() : book->MarkLanguage(withoutCommonIndent(text)),
                                     isAbove ? std::string() : nameVerses(*book->GetStructure(), text)});
            // Counts up to the last verse that has text in at least one Bible, even if its cell
            // stays blank because the text already stands above.
            if (!text.empty())
                rows = std::max(rows, column.verses.size());
            // Blank cells keep the older text, so a verse that spans three rows is recognised in
            // the third one too.
            if (!isAbove)
                above = text;
        }
        bibles.push_back(std::move(column));
    }
    for (Column& column : bibles)
        column.verses.resize(rows);
    return bibles;
}

/// A row for each verse, so that what a translation lacks leaves a gap. Where there are more Bibles than fit beside
/// each other, the others follow below.
std::string CLMParallelHtmlBuilder::BuildVerseTable() const
{
    const std::vector<Column> bibles = CollectVerses();
    std::string content;
    std::set<std::uint32_t> chapters; // the same psalm may have another number there
    // A chapter of 0 counts as none. The headings name chapters only when the Bibles differ in
    // them.
    for (const Column& column : bibles)
        if (column.chapter)
            chapters.insert(column.chapter);
    // Ten Bibles give a table of eight and one of two. Both use the width reckoned from all ten,
    // so their columns are equally wide.
    for (std::size_t first = 0; first < bibles.size(); first += columns) {
        const std::size_t end = std::min(first + columns, bibles.size());
        TemplateValues table;
        table.set("COLUMNS", std::to_string(end - first));
        for (std::size_t i = first; i < end; ++i) {
            TemplateValues heading;
            heading.set("CELLWIDTH", widthOfOne(bibles.size()));
            const bool isNamed = chapters.size() > 1 && bibles[i].chapter;
            const std::string chapter = isNamed ? ", chapter " + std::to_string(bibles[i].chapter) : std::string();
            heading.set("TRANSLATION", escaped(bibles[i].book->GetAbbreviation()) + chapter);
            table.addRow("PARALLEL", std::move(heading));
        }
        // When a whole chapter is shown, row 0 is verse 1, so the reader's verse 5 is marked at
        // row 4.
        for (std::size_t row = 0; row < bibles.front().verses.size(); ++row) {
            TemplateValues verse;
            // Of a whole chapter, the reader sees his verse. Above the first one stand the names.
            if (row > 0 && m_settings.m_verseCount <= 0 && row + 1 == m_location.GetBCV().v)
                verse.set("WANTED", "1");
            for (std::size_t i = first; i < end; ++i) {
                TemplateValues text;
                text.set("TEXT", bibles[i].verses[row].text);
                text.set("NAME", escaped(bibles[i].verses[row].name));
                verse.addRow("TEXTS", std::move(text));
            }
            table.addRow("VERSES", std::move(verse));
        }
        content += fill(bibleTable, table);
    }
    return content;
}

CLMMemBufPtr CLMParallelHtmlBuilder::BuildParallelHtml() const
{
    if (IsTable())
        return MakePage(BuildVerseTable());
    const BCV& place = m_location.GetBCV();
    const bool isChapter = m_settings.m_verseCount <= 0;
    BCV start = place;
    start.v = isChapter ? 1 : std::max(place.v, 1u);
    Texts texts = CollectPassage(Kind::Bible, start);
    if (texts.empty())
        return MakePage({});
    // Only the first Bible gets the mark, because an id may stand only once on a page. Verse 1
    // needs none, as the page begins there.
    if (isChapter && place.v > 1)
        markVerse(texts.front().html, *m_books.GetBook(texts.front().book->GetBookId()), place);
    TemplateValues values;
    for (const Text& text : texts) {
        const auto structure = m_books.GetBook(text.book->GetBookId())->GetStructure();
        // Read from the addresses in the text itself, so the heading gives the numbers of this
        // Bible, as in "Psalm 92,1-2 (name)". A text without addresses gets the name alone.
        const std::string passage = nameVerses(*structure, text.html);
        const std::string name = text.book->GetAbbreviation();
        TemplateValues bible;
        bible.set("TRANSLATION", escaped(passage.empty() ? name : passage + " (" + name + ")"));
        bible.set("VERSES", text.html);
        values.addRow("PARALLEL", std::move(bible));
    }
    return MakePage(fill(bibleList, values));
}

CLMMemBufPtr CLMParallelHtmlBuilder::BuildParallelPlusHtml() const
{
    const Texts bibles = CollectPassage(Kind::Bible, m_location.GetBCV());
    const Texts references = CollectPassage(Kind::Reference, m_location.GetBCV());
    if (bibles.empty() && references.empty())
        return MakePage({});
    // Bibles and commentaries share the width: three and one get 25% each.
    const std::string width = widthOfOne(bibles.size() + references.size());
    TemplateValues values;
    for (std::size_t i = 0; i < bibles.size(); ++i) {
        TemplateValues bible;
        bible.set("BIBLEWIDTH", width);
        bible.set("TRANSLATION", escaped(bibles[i].book->GetAbbreviation()));
        bible.set("VERSES", bibles[i].html);
        // Starts new rows before the 8th and the 15th Bible.
        if (i > 0 && i % bibleColumnsBesideCommentaries == 0)
            bible.set("NEWROW", "1");
        values.addRow("BIBLES", std::move(bible));
    }
    for (const Text& text : references) {
        TemplateValues reference;
        reference.set("COMMENTARYWIDTH", width);
        reference.set("NAME", escaped(text.book->GetTitle()));
        reference.set("TEXT", text.html);
        values.addRow("REFERENCES", std::move(reference));
    }
    return MakePage(fill(IsTable() ? plusTable : plusList, values));
}

// The word comes from the location, and each book that can be had gives its entry, under its title
// rather than its abbreviation.
CLMMemBufPtr CLMParallelHtmlBuilder::BuildParallelBooksHtml() const
{
    const Texts texts = CollectWordTexts();
    if (texts.empty())
        return MakePage({});
    TemplateValues values;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        TemplateValues book;
        book.set("CELLWIDTH", widthOfOne(texts.size()));
        book.set("BOOKNAME", escaped(texts[i].book->GetTitle()));
        book.set("TEXT", texts[i].html);
        // Starts new rows before the 9th and the 17th book, in keeping with the limit in
        // widthOfOne.
        if (i > 0 && i % columns == 0)
            book.set("NEWROW", "1");
        values.addRow("PARALLEL", std::move(book));
    }
    return MakePage(fill(IsTable() ? wordTable : wordList, values));
}
