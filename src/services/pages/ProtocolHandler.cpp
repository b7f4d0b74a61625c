/*
 * Turns an internal address into the page, picture or script that lies there. GetPage parses the
 * address and looks up a maker by the type of the location. The constructor fills that table with
 * the makers that need only the book cache and the pages in memory; SetSources adds those that
 * need the library, the notes and the rest, and replaces the one for search hits. Makers answer
 * null when they have nothing, and many are wrapped so that a placeholder picture or an apology
 * takes the place of null.
 */
#include "pages/ProtocolHandler.h"

#include "base/Resources.h"
#include "base/SafeFile.h"
#include "books/BookCache.h"
#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBook.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/MediaLocation.h"
#include "markup/DocumentStyleSheet.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"
#include "pages/BookPages.h"
#include "pages/MapPages.h"
#include "pages/MorphologyPage.h"
#include "pages/PageStore.h"
#include "pages/ReadingRangePage.h"
#include "pages/UserPages.h"
#include "userdata/RssFeedStore.h"

namespace
{

enum PageTemplate { pdfTemplate = 146, quickDefineTemplate = 634 };

CLMMemBufPtr makePicturePage()
{
    return std::make_shared<CLMMemBuf>("<html><img src=\"lm://internal/image_nocontent.png\"></html>");
}

/// "html_lmscript.js": the second part names the resource, by its name or its number.
CLMMemBufPtr loadResource(const CLMInternalLocation& location)
{
    // Empty parts are skipped, so "html_" has one part and gets the placeholder, while
    // "html_lmscript.js" has two.
    const QStringList parts = QString::fromStdString(location.GetResource()).split(u'_', Qt::SkipEmptyParts);
    if (parts.size() < 2)
        return makePicturePage();
    if (!QStringList{"image", "html", "xsl"}.contains(parts[0], Qt::CaseInsensitive))
        return nullptr;
    // atoi reads leading digits and gives 0 when there are none: "html_146" loads resource 146,
    // while "html_lmscript.js" gives 0 and goes on to the lookup by name. A name that begins with
    // a digit other than 0 is therefore taken for a number.
    if (const int number = std::atoi(qPrintable(parts[1])))
        return LoadResourceById(number);
    const CLMMemBufPtr resource = LoadResourceByName(parts[1]);
    // The rules made from the user's settings come after those of the resource, because in CSS the
    // later of two equally specific rules wins.
    if (resource && parts[1].compare(u"lmstyle.css", Qt::CaseInsensitive) == 0)
        resource->Append(BuildDocumentStyleSheet(*CLMSettings::Instance()));
    return resource;
}

/// Null when the file can't be read, or is empty.
CLMMemBufPtr loadFile(const CLMFileLocation& location)
{
    // A media location has to search for its file; other file locations carry the path themselves.
    const auto* media = dynamic_cast<const CLMMediaLocation*>(&location);
    const QString path = media ? media->FindFile() : QString::fromStdString(location.GetPath());
    try {
        // An empty path skips the reading and ends as an empty buffer, so it gives null like an
        // empty file does.
        const auto file = std::make_shared<CLMMemBuf>(path.isEmpty() ? QByteArray() : lm::readFile(path));
        return file->GetSize() ? file : nullptr;
    } catch (const lm::FileError&) {
        return nullptr;
    }
}

CLMMemBufPtr buildMapPage(const CLMMapLocation& map)
{
    // Only the fixed map is told the name of the place; the interactive one gets just the position
    // and the zoom.
    return map.IsInteractive() ? BuildInteractiveMapPage(map.GetLatitude(), map.GetLongitude(), map.GetZoom())
                               : BuildMapPage(map.GetLatitude(), map.GetLongitude(), map.GetZoom(), map.GetPlace());
}

/// Null when there is no path.
CLMMemBufPtr buildPdfPage(const std::string& path)
{
    if (path.empty())
        return nullptr;
    lm::TemplateValues values;
    // The address is escaped after it is built, since a file name may hold characters such as "&"
    // that mean something in HTML.
    values.set("PDFFILE", lm::toHtml(MakeFileUrl(path)));
    const std::string page = lm::fillTemplate(LoadBinaryResource(pdfTemplate), values);
    return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(page));
}

/// Tells that no dictionary has the word, and where to choose others.
CLMMemBufPtr buildQuickDefinePage(const std::string& text)
{
    const auto word = QString::fromStdString(text);
    // The first UTF-16 unit alone decides about the script. An empty word gets zero here, because
    // word[0] must not be read then. "λόγος" begins with 0x3BB and is Greek, "grace" begins with
    // 0x67 and isn't; the second range holds the letters with breathings and accents.
    const char16_t first = word.isEmpty() ? u'\0' : word[0].unicode();
    const bool isGreek = (first >= 0x370 && first <= 0x3FF) || (first >= 0x1F00 && first <= 0x1FFF);
    lm::TemplateValues values;
    values.set("GREEK", isGreek ? "yes" : "");
    // The word is escaped before the span is put around it; escaping the whole would show the tag
    // as text.
    values.set("WORD", isGreek ? "<span class=\"greek\">" + lm::toHtml(text) + "</span>" : lm::toHtml(text));
    return lm::fillPage(quickDefineTemplate, values);
}

CLMMemBufPtr makeNoInformationPage()
{
    return lm::makeMessagePage(QStringLiteral("Information not available"),
                               QStringLiteral("The book may have left the library, or have nothing to say here."));
}

} // namespace

// The makers keep this object's address and a reference to pages, so pages must live as long as
// addresses are answered, and the handler must stay where it is.
CLMProtocolHandler::CLMProtocolHandler(CLMBookCache& books, const CLMMemBufMap& pages)
    : m_books(books)
{
    const auto inBook = [this](const auto& place) { return GetBookPage(place.GetBookId(), place); };
    const auto orPicture = [](CLMMemBufPtr page) { return page ? page : makePicturePage(); };
    serve<CLMMemLocation>([&pages](const auto& memory) { return pages.Get(memory.GetPage()); });
    serve<CLMInternalLocation>(loadResource);
    serve<CLMBookLocation>(inBook);
    serve<CLMGlossaryLocation>(inBook);
    serve<CLMSearchLocation>(inBook);
    serve<CLMMapLocation>(buildMapPage);
    serve<CLMQuickDefineLocation>([](const auto& word) { return buildQuickDefinePage(word.GetWord()); });
    // A positive book id means a parallel view that is a book of its own; otherwise the content is
    // put together from the cache. The helpers are captured by copy, as they are locals of the
    // constructor and the maker outlives it.
    serve<CLMParallelLocation>([=, this](const auto& place) {
        return orPicture(place.GetBookId() > 0 ? inBook(place) : BuildParallelContent(m_books, place));
    });
    serve<CLMPDFLocation>([=](const auto& pdf) { return orPicture(buildPdfPage(pdf.GetURL())); });
    serve<CLMFileLocation>([=](const auto& file) { return orPicture(loadFile(file)); });
    serve<CLMMediaLocation>([=](const auto& file) { return orPicture(loadFile(file)); });
}

// The makers capture a copy of the struct, so the caller's own may go. Its members are references,
// though, except for the path of the feeds: the library, maps, gospels, notes and runs must
// outlive the makers.
void CLMProtocolHandler::SetSources(const lm::PageSources& sources)
{
    const auto orApology = [](CLMMemBufPtr page) { return page ? page : makeNoInformationPage(); };
    serve<CLMInfoLocation>([=, this](const auto& information) {
        // The address of an information page holds another address, that of the thing it tells
        // about. When that one can't be parsed, the placeholder is shown.
        const CLMLocationPtr target = CreateLocationFromUrl(information.GetTarget());
        if (!target)
            return makePicturePage();
        target->SetContent(std::make_shared<CLMSimpleContent>());
        return BuildBookInfoPage(*target, sources.library, m_books);
    });
    serve<CLMRssLocation>([=](const auto& item) { return BuildRssItemPage(item, CLMRssFeedStore(sources.userData)); });
    // Takes the place of the maker from the constructor, which knows only hits in books. A hit
    // without a book lies in a note of the user.
    serve<CLMSearchLocation>([=, this](const auto& hit) {
        return hit.GetBookId() ? GetBookPage(hit.GetBookId(), hit)
                               : BuildAnnotationPage(hit, sources.notes, sources.runs);
    });
    serve<CLMAnnotLibLocation>([=](const auto& note) {
        // The address of a note is rewritten as a search hit without a place in the text, so both
        // ways to a note end in the same page.
        return BuildAnnotationPage({note.GetRun(), {}, note.GetNoteId()}, sources.notes, sources.runs);
    });
    serve<CLMDrpRangeLocation>(
        [=, this](const auto& reading) { return BuildReadingRangePage(reading, m_books, sources.bookMap); });
    serve<CLMMorphoLocation>(
        [=, this](const auto& word) { return BuildMorphologyPage(word, sources.library, m_books); });
    serve<CLMGospelLocation>([=, this](const auto& event) {
        return orApology(event.GetBookId() > 0 ? GetBookPage(event.GetBookId(), event)
                                               : sources.gospels.BuildSectionHtml(event.GetPair()));
    });
    serve<CLMBookPropertiesLocation>([=, this](const auto& properties) {
        return orApology(BuildBookPropertiesPage(properties.GetBookId(), sources.library, m_books));
    });
}

CLMMemBufPtr CLMProtocolHandler::GetPage(std::string_view url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    const CLMLocation* const place = location.get();
    // The table is searched by the exact type of the object, so a derived location doesn't find
    // the maker of its base; that is why media files are served beside plain files. The null check
    // comes first because typeid of a null pointer's target throws.
    const auto maker = place ? m_makers.find(typeid(*place)) : m_makers.end();
    // An address that can't be parsed or has no maker gives the placeholder, but null from a maker
    // goes to the caller as it is.
    return maker == m_makers.end() ? makePicturePage() : maker->second(*place);
}

CLMMemBufPtr CLMProtocolHandler::GetBookPage(lm::BookId id, const CLMLocation& location) const
{
    const CLMBookPtr book = m_books.GetBook(id);
    return book ? book->GetContent(location, {.withHead = true, .withTail = true, .wholePage = true}) : nullptr;
}
