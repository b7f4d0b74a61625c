/*
 * Answers other programs' calls for the picture or map of a verse. The methods that need a picture
 * go through find, which chooses the book, reads the verse from the call and extracts the page;
 * they then take HTML, a path or a size from the extractor. The last extractor is kept, so asking
 * for the page, the path and the size of one verse in turn extracts it once. DestroyBook lets go
 * of it, and the next question extracts again.
 */
#include "app/AutomationPictures.h"

#include "app/AutomationBook.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"

using lm::RemoteCall;
using lm::RemoteError;

namespace
{

// Percentages of the caller's window.
constexpr int pictureWidth = 100;
constexpr int pictureHeight = 50;

} // namespace

CLM12PictureBook::CLM12PictureBook()
    : RemoteObject(QStringLiteral("lanternist.ILM12PictureBook"))
{
    // The source is captured by value, because the inner lambda is called long after this
    // constructor has returned.
    const auto page = [this](Source source) {
        return [this, source](const RemoteCall& call) {
            return QVariantList{find(source, call).GetPicturePage(pictureWidth, pictureHeight)};
        };
    };
    const auto path = [this](Source source) {
        return [this, source](const RemoteCall& call) { return QVariantList{find(source, call).GetImagePath()}; };
    };
    addMethod(QStringLiteral("PictureHTML"), page(Source::pictures));
    addMethod(QStringLiteral("PicturePath"), path(Source::pictures));
    addMethod(QStringLiteral("MapHTML"), page(Source::maps));
    addMethod(QStringLiteral("MapPath"), path(Source::maps));
    addMethod(QStringLiteral("PictureSize"), [this](const RemoteCall& call) {
        const QSize size = find(Source::pictures, call).GetSize();
        return QVariantList{size.width(), size.height()};
    });
    addMethod(QStringLiteral("DestroyBook"), [this](const RemoteCall&) {
        m_picture.reset();
        return QVariantList();
    });
}

const CLM9PictureExtractor& CLM12PictureBook::find(Source source, const RemoteCall& call)
{
    const LM::CLMGlobalObjects& services = LM::services();
    const LMLibrary::BookPtr record =
        source == Source::maps ? FindMapBook(*services.m_library) : FindIllustrationBook(*services.m_library);
    if (!record)
        throw RemoteError(QDBusError::Failed, "The library has no book with such pictures.");
    const lm::BookId book = record->BOOKID;
    const BCV verse = lm::requireVerse(call, 0);
    // Book and verse are the whole key. A question about another verse, or about a book other than
    // the kept one, replaces what is kept.
    if (m_picture && book == m_book && verse == m_verse)
        return *m_picture;

    // Extracted into a local first: if this fails, the exception leaves the kept picture, its book
    // and its verse matching each other.
    auto picture = std::make_unique<CLM9PictureExtractor>();
    if (!ExtractPicturePage(*picture, *services.m_library, *services.m_bookCache, book, verse))
        throw RemoteError(QDBusError::Failed, "There is no picture for this verse.");
    m_book = book;
    m_verse = verse;
    m_picture = std::move(picture);
    return *m_picture;
}
