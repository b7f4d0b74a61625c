#include "books/parallel/ParallelHtmlBuilder.h"

#include "books/BookCache.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

using lm::TemplateValues;

namespace
{

enum Resource { bibleTable = 728, bibleList, plusTable, plusList, wordTable, wordList };

constexpr std::size_t columns = 8;
constexpr std::size_t bibleColumnsBesideCommentaries = 7;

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

CLMMemBufPtr makePage(const std::string& content)
{
    const CLMMemBufPtr page = LoadHtmlPageHead();
    page->Append(std::make_shared<CLMMemBuf>(QByteArray::fromStdString(content)));
    page->Append(MakeHtmlPageTail());
    return page;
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

bool CLMParallelHtmlBuilder::HasLayout() const
{
    return IsTable() || m_settings.m_layout.m_value == ParallelList;
}

CLMParallelHtmlBuilder::Texts CLMParallelHtmlBuilder::CollectPassage(Kind kind) const
{
    BCV start = m_location.GetBCV();
    if (kind == Kind::Bible) {
        start.c = std::max(start.c, 1u);
        start.v = std::max(start.v, 1u);
    }
    const auto count = static_cast<std::uint32_t>(std::max(m_settings.m_verseCount.m_value, 0));
    BCV end = start;
    end.v = count ? start.v + count - 1 : 0;

    Texts texts;
    for (const std::int32_t id : m_settings.m_TranslationList) {
        const CLMBookPtr book = m_books.GetBook(lm::BookId(id));
        const auto information = book ? book->GetInformation() : nullptr;
        if (!information || information->GetSyncType() != SyncType::Verse ||
            (information->GetCategory() == ebcBibles) != (kind == Kind::Bible))
            continue;
        start.translation = end.translation = information->GetAbbreviation();
        const CLMMemBufPtr text = book->GetRangeContent({start, end});
        texts.push_back({information, text ? text->ToString() : std::string()});
    }
    return texts;
}

CLMParallelHtmlBuilder::Texts CLMParallelHtmlBuilder::CollectWordTexts() const
{
    const auto word = std::make_shared<CLMBookReference>(m_location.GetWord());
    Texts texts;
    for (const std::int32_t id : m_settings.m_TranslationList) {
        const CLMBookPtr book = m_books.GetBook(lm::BookId(id));
        if (!book)
            continue;
        const CLMMemBufPtr text = book->GetContent(CLMBookLocation(lm::BookId(id), word), {});
        texts.push_back({book->GetInformation(), text ? text->ToString() : std::string()});
    }
    return texts;
}

CLMMemBufPtr CLMParallelHtmlBuilder::BuildParallelHtml() const
{
    if (!HasLayout())
        return nullptr;
    const Texts texts = CollectPassage(Kind::Bible);
    if (texts.empty())
        return makeEmptyPage();
    // A table has pairs of rows, each for as many Bibles as fit beside each other.
    const std::size_t perRow = IsTable() ? columns : texts.size();
    std::string content;
    for (std::size_t first = 0; first < texts.size(); first += perRow) {
        const std::size_t end = std::min(first + perRow, texts.size());
        TemplateValues values;
        for (std::size_t i = first; i < end; ++i) {
            TemplateValues bible;
            bible.set("CELLWIDTH", widthOfOne(texts.size()));
            bible.set("TRANSLATION", escaped(texts[i].book->GetAbbreviation()));
            bible.set("VERSES", texts[i].html);
            values.addRow("PARALLEL", std::move(bible));
        }
        if (first == 0)
            values.set("FIRST_ROW", "TRUE");
        if (end == texts.size())
            values.set("LAST_ROW", "TRUE");
        content += fill(IsTable() ? bibleTable : bibleList, values);
    }
    return makePage(content);
}

CLMMemBufPtr CLMParallelHtmlBuilder::BuildParallelPlusHtml() const
{
    if (!HasLayout())
        return nullptr;
    const Texts bibles = CollectPassage(Kind::Bible);
    const Texts references = CollectPassage(Kind::Reference);
    if (bibles.empty() && references.empty())
        return makeEmptyPage();
    const std::string width = widthOfOne(bibles.size() + references.size());
    TemplateValues values;
    for (std::size_t i = 0; i < bibles.size(); ++i) {
        TemplateValues bible;
        bible.set("BIBLEWIDTH", width);
        bible.set("TRANSLATION", escaped(bibles[i].book->GetAbbreviation()));
        bible.set("VERSES", bibles[i].html);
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
    return makePage(fill(IsTable() ? plusTable : plusList, values));
}

CLMMemBufPtr CLMParallelHtmlBuilder::BuildParallelBooksHtml() const
{
    if (!HasLayout())
        return nullptr;
    const Texts texts = CollectWordTexts();
    if (texts.empty())
        return makeEmptyPage();
    TemplateValues values;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        TemplateValues book;
        book.set("CELLWIDTH", widthOfOne(texts.size()));
        book.set("BOOKNAME", escaped(texts[i].book->GetTitle()));
        book.set("TEXT", texts[i].html);
        if (i > 0 && i % columns == 0)
            book.set("NEWROW", "1");
        values.addRow("PARALLEL", std::move(book));
    }
    return makePage(fill(IsTable() ? wordTable : wordList, values));
}
