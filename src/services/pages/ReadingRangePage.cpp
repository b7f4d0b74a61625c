#include "pages/ReadingRangePage.h"

#include "books/BookCache.h"
#include "core/Settings.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

namespace
{

constexpr int readingTemplate = 390;
constexpr int translationsTemplate = 219;

/// The verses as this book counts them; empty when it lacks them.
std::string versesOf(const CLMBook& book, BCVRange range)
{
    range.start.translation = range.end.translation = book.GetInformation()->GetAbbreviation();
    const CLMMemBufPtr verses = book.GetRangeContent(range);
    return verses ? verses->ToString() : std::string();
}

/// Empty when none of the books can be opened.
std::string buildTranslations(const BCVRange& range, const std::vector<std::int32_t>& ids, bool isSideBySide,
                              CLMBookCache& books)
{
    lm::TemplateValues values;
    for (const std::int32_t id : ids) {
        const CLMBookPtr book = books.GetBook(lm::BookId(id));
        if (!book)
            continue;
        lm::TemplateValues translation;
        translation.set("TRANSLATION", lm::toHtml(book->GetInformation()->GetAbbreviation()));
        translation.set("VERSES", versesOf(*book, range));
        values.addRow("PARALLEL", std::move(translation));
    }
    if (values.rows("PARALLEL").empty())
        return {};
    values.set("VERTICAL", isSideBySide ? "TRUE" : "");
    return lm::fillTemplate(LoadBinaryResource(translationsTemplate), values);
}

} // namespace

CLMMemBufPtr BuildReadingRangePage(const CLMDrpRangeLocation& reading, CLMBookCache& books, const CLMBookMap& map)
{
    const auto settings = CLMSettings::Instance();
    const std::vector<std::int32_t>& translations = settings->m_drpsettings.m_alternateTranslations;
    const bool isSideBySide = !translations.empty() && settings->m_parallel.m_layout.m_value != ParallelList;
    std::string verses;
    if (!translations.empty())
        verses = buildTranslations(reading.GetRange(), translations, isSideBySide, books);
    else if (const CLMBookPtr book = books.GetBook(reading.GetBookId()))
        verses = versesOf(*book, reading.GetRange());
    if (verses.empty())
        return nullptr;

    lm::TemplateValues values;
    values.set("RANGE", lm::toHtml(FormatBCVRange(map, reading.GetRange())));
    values.set("VERSES", std::move(verses));
    values.set("VERTICAL", isSideBySide ? "TRUE" : "");
    return lm::fillPage(readingTemplate, values);
}
