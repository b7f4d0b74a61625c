/*
 * Finds pictures in books and makes them ready for display as JPEG files. CLM9PictureExtractor
 * looks for a picture beside the book's file, converts it into a temporary file and builds HTML
 * around that. The free functions lead to a picture from a section or a verse: two give back the
 * location a link points to, and ExtractPicturePage() hands the name it finds to an extractor.
 * SetPicture() must have succeeded before GetImagePath() gives a path.
 */
#include "pages/PictureExtractor.h"

#include "base/BookPath.h"
#include "books/BookCache.h"
#include "library/Library.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "locations/MediaLocation.h"
#include "words/HtmlWords.h"
#include "words/LinkText.h"

#include <QDir>
#include <QRegularExpression>
#include <QTemporaryFile>
#include <QtGui/QImage>

namespace
{

QString findPictureFile(QString name, const QString& bookFile)
{
    QDir folder = QFileInfo(bookFile).dir();
    if (name.startsWith(u"file://", Qt::CaseInsensitive)) {
        name = name.sliced(7).replace(u'\\', u'/');
        const QFileInfo file(folder, name);
        folder = file.dir();
        name = file.fileName();
    }
    // The ending in the name isn't relied on: for a.bmp, a file a.jpg will do. The endings are
    // tried in this order and the first file found wins. A name without a point is kept whole, as
    // left() with -1 gives the entire string.
    const QString stem = name.left(name.lastIndexOf(u'.'));
    for (const char* ending : {".bmp", ".jpg", ".jpeg", ".gif", ".png"}) {
        const QString file = lm::findBookFile(folder.path(), stem + QLatin1String(ending));
        if (QFileInfo(file).isFile())
            return file;
    }
    return {};
}

/// The name that the page's first link to a picture gives; heads don't count.
std::optional<QString> findPictureLink(const QString& html)
{
    static const QRegularExpression link(QStringLiteral("dirilinkto2\\s*(?:&quot;)?(.*?)(?:&quot;|[\"'<>])"),
                                         QRegularExpression::CaseInsensitiveOption);
    // Without a body tag the index is -1, and the search starts at the top of the page.
    const qsizetype body = html.indexOf(QStringLiteral("<body"), 0, Qt::CaseInsensitive);
    const QRegularExpressionMatch match = link.match(html, std::max<qsizetype>(body, 0));
    return match.hasMatch() ? std::optional(DecodeLinkText(match.captured(1).toUtf8())) : std::nullopt;
}

/// An atlas is ordered by places: the first one that the verse names.
std::optional<std::int32_t> findNamedPlace(const CLMBookStructure& atlas, CLMBookCache& books, const BCV& verse)
{
    // The verse is read from the default Bible, since the atlas itself isn't ordered by verses.
    const CLMBookPtr bible = books.GetDefaultBible();
    const CLMMemBufPtr text = bible ? bible->GetRangeContent({verse, verse}) : nullptr;
    const QString html = text ? QString::fromUtf8(text->bytes()) : QString();
    for (lm::HtmlWords words(html); words.next();) {
        const QString word = words.word().toString();
        // Only words with a capital are looked up. The first word of a sentence is tried too, and
        // is passed over when the atlas has no such key.
        if (const auto place = word.front().isUpper() ? atlas.FindKey(CLMBookReference(word), true) : std::nullopt)
            return place;
    }
    return {};
}

} // namespace

CLM9PictureExtractor::CLM9PictureExtractor() = default;
CLM9PictureExtractor::~CLM9PictureExtractor() = default;

bool CLM9PictureExtractor::SetPicture(const QString& name, const QString& bookFile)
{
    // The old picture goes first, so after a failure nothing of it is left; the name stays for the
    // message in GetPictureHtml().
    m_name = name;
    m_size = {};
    m_jpeg.reset();
    const QString file = findPictureFile(name, bookFile);
    const QImage picture = file.isEmpty() ? QImage() : QImage(file);
    // QTemporaryFile deletes its file when it is destroyed. The JPEG therefore lasts until the
    // next SetPicture() or the end of the extractor, and one that fails below vanishes at once.
    auto jpeg = std::make_unique<QTemporaryFile>(QDir::temp().filePath(QStringLiteral("XXXXXX.jpg")));
    // The order matters: open() creates the file, save() writes into it, and flush() brings the
    // last bytes to the disk, where others read them by the file's name.
    if (picture.isNull() || !jpeg->open() || !picture.save(jpeg.get(), "JPG", 95) || !jpeg->flush())
        return false;
    m_size = picture.size();
    m_jpeg = std::move(jpeg);
    return true;
}

QString CLM9PictureExtractor::GetPictureHtml(int width, int height) const
{
    if (!m_jpeg)
        return QStringLiteral("Unable to find a file ") + m_name.toHtmlEscaped();
    // Sizes are in percent: each number replaces its placeholder and the percent sign behind it
    // stays, so 100 gives 100%. The path goes in last, so that a percent sign with a digit in it
    // isn't taken for a placeholder.
    return QStringLiteral("<table height=%1% width=%2%><tr align=center><td align=center valign=middle>"
                          "<img src=\"file://%3\"></td></tr></table>")
        .arg(height)
        .arg(width)
        .arg(GetImagePath().toHtmlEscaped());
}

QString CLM9PictureExtractor::GetPicturePage(int width, int height) const
{
    return QStringLiteral("<html><body>") + GetPictureHtml(width, height) + QStringLiteral("</body></html>");
}

QString CLM9PictureExtractor::GetImagePath() const
{
    return m_jpeg ? m_jpeg->fileName() : QString();
}

std::shared_ptr<CLMMediaLocation> FindPictureOfSection(CLMBookCache& books, lm::BookId id, std::int32_t section)
{
    const CLMBookPtr book = books.GetBook(id);
    const CLMMemBufPtr page = book ? book->GetContent(CLMBookLocation(id, section), {}) : nullptr;
    if (!page)
        return nullptr;
    // The closing quote must be the same as the opening one, so the other kind may occur within
    // the address.
    static const QRegularExpression link(QStringLiteral("\\bhref=([\"'])(.*?)\\1"));
    for (const QRegularExpressionMatch& match : link.globalMatch(QString::fromUtf8(page->bytes()))) {
        const QString address = match.captured(2).replace(QStringLiteral("&quot;"), QStringLiteral("\""));
        const auto url = ConvertBookLinkToUrl(address.toStdString(), id);
        const auto picture = url ? std::dynamic_pointer_cast<CLMMediaLocation>(CreateLocationFromUrl(*url)) : nullptr;
        // Links to anything else, such as other books, are passed over until an image or a map
        // turns up.
        if (picture && (picture->GetMediaType() == emtImage || picture->GetMediaType() == emtMap))
            return picture;
    }
    return nullptr;
}

std::shared_ptr<CLMMediaLocation> FindPictureOfVerse(CLMBookCache& books, lm::BookId id, const BCV& verse)
{
    const CLMBookPtr book = books.GetBook(id);
    const auto section = book ? book->GetStructure()->FindKey(CLMBookReference(verse), true) : std::nullopt;
    return section ? FindPictureOfSection(books, id, *section) : nullptr;
}

bool ExtractPicturePage(CLM9PictureExtractor& extractor, LMLibrary::CLibrary& library, CLMBookCache& books,
                        lm::BookId id, const BCV& verse)
{
    const LMLibrary::BookPtr record = library.FindBook(id);
    const CLMBookPtr book = record ? books.GetBook(id) : nullptr;
    const auto structure = book ? book->GetStructure() : nullptr;
    auto section = structure ? structure->FindKey(CLMBookReference(verse), true) : std::nullopt;
    // A book without a section for the verse is tried as an atlas. The optional is tested, not its
    // number, so section 0 counts as found.
    if (!section && structure)
        section = findNamedPlace(*structure, books, verse);
    const CLMMemBufPtr page = section ? book->GetContent(CLMBookLocation(id, *section), {true, true, true}) : nullptr;
    const std::optional<QString> name = page ? findPictureLink(QString::fromUtf8(page->bytes())) : std::nullopt;
    // Without a name SetPicture() isn't called, and the extractor keeps whatever it held before.
    return name && extractor.SetPicture(*name, record->LOCATION);
}
