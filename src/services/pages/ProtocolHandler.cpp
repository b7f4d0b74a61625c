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
    const QStringList parts = QString::fromStdString(location.GetResource()).split(u'_', Qt::SkipEmptyParts);
    if (parts.size() < 2)
        return makePicturePage();
    if (!QStringList{"image", "html", "xsl"}.contains(parts[0], Qt::CaseInsensitive))
        return nullptr;
    if (const int number = std::atoi(qPrintable(parts[1])))
        return LoadResourceById(number);
    const CLMMemBufPtr resource = LoadResourceByName(parts[1]);
    if (resource && parts[1].compare(u"lmstyle.css", Qt::CaseInsensitive) == 0)
        resource->Append(BuildDocumentStyleSheet(CLMSettings::Instance()->m_doccolors));
    return resource;
}

/// Null when the file can't be read, or is empty.
CLMMemBufPtr loadFile(const CLMFileLocation& location)
{
    const auto* media = dynamic_cast<const CLMMediaLocation*>(&location);
    const QString path = media ? media->FindFile() : QString::fromStdString(location.GetPath());
    try {
        const auto file = std::make_shared<CLMMemBuf>(path.isEmpty() ? QByteArray() : lm::readFile(path));
        return file->GetSize() ? file : nullptr;
    } catch (const lm::FileError&) {
        return nullptr;
    }
}

CLMMemBufPtr buildMapPage(const CLMMapLocation& map)
{
    return map.IsInteractive() ? BuildInteractiveMapPage(map.GetLatitude(), map.GetLongitude(), map.GetZoom())
                               : BuildMapPage(map.GetLatitude(), map.GetLongitude(), map.GetZoom(), map.GetPlace());
}

/// Null when there is no path.
CLMMemBufPtr buildPdfPage(const std::string& path)
{
    if (path.empty())
        return nullptr;
    lm::TemplateValues values;
    values.set("PDFFILE", lm::toHtml(MakeFileUrl(path)));
    const std::string page = lm::fillTemplate(LoadBinaryResource(pdfTemplate), values);
    return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(page));
}

/// Tells that no dictionary has the word, and where to choose others.
CLMMemBufPtr buildQuickDefinePage(const std::string& text)
{
    const auto word = QString::fromStdString(text);
    const char16_t first = word.isEmpty() ? u'\0' : word[0].unicode();
    const bool isGreek = (first >= 0x370 && first <= 0x3FF) || (first >= 0x1F00 && first <= 0x1FFF);
    lm::TemplateValues values;
    values.set("WORD", isGreek ? "<span class=\"greek\">" + lm::toHtml(text) + "</span>" : lm::toHtml(text));
    return lm::fillPage(quickDefineTemplate, values);
}

CLMMemBufPtr makeNoInformationPage()
{
    return lm::makeMessagePage(QStringLiteral("Information not available"),
                               QStringLiteral("The book may have left the library, or have nothing to say here."));
}

} // namespace

CLMProtocolHandler::CLMProtocolHandler(CLMBookCache& books, const CLMMemBufMap& pages)
    : m_books(books)
    , m_pages(pages)
{
}

CLMMemBufPtr CLMProtocolHandler::GetPage(std::string_view url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    const CLMLocation* place = location.get();
    CLMMemBufPtr page;
    if (const auto* memory = dynamic_cast<const CLMMemLocation*>(place))
        return m_pages.Get(memory->GetPage());
    if (const auto* internal = dynamic_cast<const CLMInternalLocation*>(place))
        return loadResource(*internal);
    if (const auto* entry = dynamic_cast<const CLMGlossaryLocation*>(place))
        return GetBookPage(entry->GetBookId(), *entry);
    if (const auto* hit = dynamic_cast<const CLMSearchLocation*>(place); hit && hit->GetBookId())
        return GetBookPage(hit->GetBookId(), *hit);
    if (const auto* book = dynamic_cast<const CLMBookLocation*>(place))
        return GetBookPage(book->GetBookId(), *book);
    if (const auto* map = dynamic_cast<const CLMMapLocation*>(place))
        return buildMapPage(*map);
    if (const auto* word = dynamic_cast<const CLMQuickDefineLocation*>(place))
        return buildQuickDefinePage(word->GetWord());
    if (const auto* parallel = dynamic_cast<const CLMParallelLocation*>(place))
        page = parallel->GetBookId() > 0 ? GetBookPage(parallel->GetBookId(), *parallel)
                                         : BuildParallelContent(m_books, *parallel);
    else if (const auto* pdf = dynamic_cast<const CLMPDFLocation*>(place))
        page = buildPdfPage(pdf->GetURL());
    else if (const auto* file = dynamic_cast<const CLMFileLocation*>(place))
        page = loadFile(*file);
    else if (place && m_sources)
        return GetSourcePage(*place);
    return page ? page : makePicturePage();
}

CLMMemBufPtr CLMProtocolHandler::GetSourcePage(const CLMLocation& location) const
{
    const auto& [library, bookMap, gospels, notes, runs, userData] = *m_sources;
    const CLMLocation* place = &location;
    if (const auto* information = dynamic_cast<const CLMInfoLocation*>(place)) {
        const CLMLocationPtr target = CreateLocationFromUrl(information->GetTarget());
        if (!target)
            return makePicturePage();
        target->SetContent(std::make_shared<CLMSimpleContent>());
        return BuildBookInfoPage(*target, library, m_books);
    }
    if (const auto* item = dynamic_cast<const CLMRssLocation*>(place))
        return BuildRssItemPage(item->GetItem(), CLMRssFeedStore(userData));
    if (const auto* hit = dynamic_cast<const CLMSearchLocation*>(place))
        return BuildAnnotationPage(*hit, notes, runs);
    if (const auto* note = dynamic_cast<const CLMAnnotLibLocation*>(place))
        return BuildAnnotationPage({note->GetRun(), {}, note->GetNoteId()}, notes, runs);
    if (const auto* reading = dynamic_cast<const CLMDrpRangeLocation*>(place))
        return BuildReadingRangePage(*reading, m_books, bookMap);
    if (const auto* word = dynamic_cast<const CLMMorphoLocation*>(place))
        return BuildMorphologyPage(*word, library, m_books);
    CLMMemBufPtr page;
    if (const auto* event = dynamic_cast<const CLMGospelLocation*>(place))
        page = event->GetBookId() > 0 ? GetBookPage(event->GetBookId(), *event)
                                      : gospels.BuildSectionHtml(event->GetPair());
    else if (const auto* properties = dynamic_cast<const CLMBookPropertiesLocation*>(place))
        page = BuildBookPropertiesPage(properties->GetBookId(), library, m_books);
    else
        return makePicturePage();
    return page ? page : makeNoInformationPage();
}

CLMMemBufPtr CLMProtocolHandler::GetBookPage(lm::BookId id, const CLMLocation& location) const
{
    const CLMBookPtr book = m_books.GetBook(id);
    return book ? book->GetContent(location, {.withHead = true, .withTail = true, .wholePage = true}) : nullptr;
}
