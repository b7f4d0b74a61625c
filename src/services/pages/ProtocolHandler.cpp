#include "pages/ProtocolHandler.h"

#include "base/Resources.h"
#include "base/SafeFile.h"
#include "books/BookCache.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/MediaLocation.h"
#include "markup/DocumentStyleSheet.h"
#include "pages/PageStore.h"

namespace
{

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
    if (const auto* file = dynamic_cast<const CLMFileLocation*>(place))
        page = loadFile(*file);
    return page ? page : makePicturePage();
}

CLMMemBufPtr CLMProtocolHandler::GetBookPage(lm::BookId id, const CLMLocation& location) const
{
    const CLMBookPtr book = m_books.GetBook(id);
    return book ? book->GetContent(location, {.withHead = true, .withTail = true, .wholePage = true}) : nullptr;
}
