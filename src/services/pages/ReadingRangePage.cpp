/*
 * Builds the page for a day's reading. BuildReadingRangePage takes the text either from the
 * translations chosen in the settings, through buildTranslations, or from the plan's own Bible.
 * Both ways go through versesOf, which first converts the passages to the numbering of the book
 * and then fetches them chapter by chapter. When no text comes out, a message names the passage
 * instead.
 */
#include "pages/ReadingRangePage.h"

#include "books/BookCache.h"
#include "books/Subjects.h"
#include "core/Settings.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"

#include <algorithm>

namespace
{

constexpr int readingTemplate = 390;
constexpr int translationsTemplate = 219;

using Passages = std::vector<BCVRange>;

/// As this book counts them.
Passages inBook(const CLMBook& book, const Passages& passages, const CLMBookMap& map)
{
    // One passage may become several ranges, because a translation can have its verses in another
    // place, so the result may be longer than the input.
    Passages own;
    for (const BCVRange& passage : passages)
        std::ranges::copy(map.InTranslation(passage, book.GetInformation()->GetAbbreviation()),
                          std::back_inserter(own));
    return own;
}

/// Each chapter of several below its name; empty when the book lacks them.
std::string versesOf(const CLMBook& book, const Passages& passages, const CLMBookMap& map)
{
    const std::string translation = book.GetInformation()->GetAbbreviation();
    const Passages own = inBook(book, passages, map);
    std::string text;
    for (const BCVRange& passage : own) {
        const std::vector<BCV> verses = map.GetVerses(translation, passage);
        // Each round takes the run of verses that share a book and a chapter. John 3:35 to 4:3
        // gives 3:35-36 first, with next at 4:1, and then 4:1-3. The verse at first never differs
        // from itself, so next always moves past it and std::prev(next) is the last verse of the
        // run.
        for (auto first = verses.begin(), next = first; first != verses.end(); first = next) {
            next = std::find_if(first, verses.end(),
                                [&](const BCV& verse) { return verse.b != first->b || verse.c != first->c; });
            BCVRange chapter{*first, *std::prev(next)};
            chapter.start.translation = chapter.end.translation = translation;
            // Must be done before the text is fetched. Psalm 3:1-8 is asked for as 3:0-8, while a
            // reading that begins at verse 2 stays without the title.
            if (chapter.start.v == 1)
                chapter.start.v = 0; // with the title of a psalm
            const std::string content = lm::passageOf(book, chapter);
            if (content.empty())
                continue;
            // A reading within one chapter needs no heading. With several chapters, the first is
            // known by next stopping short of the end, the later ones by first having left the
            // beginning.
            if (own.size() > 1 || first != verses.begin() || next != verses.end())
                text += "<h2>" + lm::toHtml(FormatReferenceText(FormatReadingRange(map, chapter.start), first->c, 0)) +
                        "</h2>";
            text += content;
        }
    }
    return book.MarkLanguage(text);
}

/// Empty when none of the books can be opened.
std::string buildTranslations(const Passages& passages, const std::vector<std::int32_t>& ids, bool isSideBySide,
                              CLMBookCache& books, const CLMBookMap& map)
{
    lm::TemplateValues values;
    // The rows follow the order of the ids; a book that can't be opened is passed over.
    for (const std::int32_t id : ids) {
        const CLMBookPtr book = books.GetBook(lm::BookId(id));
        if (!book)
            continue;
        lm::TemplateValues translation;
        translation.set("TRANSLATION", lm::toHtml(book->GetInformation()->GetAbbreviation()));
        translation.set("VERSES", versesOf(*book, passages, map));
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
    const bool isSideBySide = !translations.empty() && settings->m_parallel.m_layout != ParallelList;
    // Opened even when other translations are shown, because its numbering is used to name the
    // passage.
    const CLMBookPtr book = books.GetBook(reading.GetBookId());
    std::string verses;
    // Chosen translations replace the plan's Bible altogether; there is no return to it when none
    // of them opens.
    if (!translations.empty())
        verses = buildTranslations(reading.GetPassages(), translations, isSideBySide, books, map);
    else if (book)
        verses = versesOf(*book, reading.GetPassages(), map);
    // The passage is named in the numbering of the plan's Bible only if that book opened and there
    // is text to show. Otherwise the name keeps the numbers of the plan.
    const bool isShown = book && !verses.empty();
    const std::string passage =
        FormatBCVRanges(map, isShown ? inBook(*book, reading.GetPassages(), map) : reading.GetPassages());
    if (verses.empty())
        return lm::makeMessagePage(
            QObject::tr("This reading can't be shown"),
            QObject::tr("The plan's Bible doesn't have %1. Another one can be chosen in the properties of the plan.")
                .arg(QString::fromStdString(passage)));

    lm::TemplateValues values;
    values.set("RANGE", lm::toHtml(passage));
    // The text is moved away here, so it can't be read after this line; the test for emptiness has
    // to come earlier.
    values.set("VERSES", std::move(verses));
    values.set("VERTICAL", isSideBySide ? "TRUE" : "");
    return lm::fillPage(readingTemplate, values);
}
