/*
 * Plays the part of a library with nothing but the .zid files of one folder. An id is resolved by
 * opening the files in turn until one carries it, and the book cache is given this search as its
 * way from an id to a path. Questions about anchors, references and the default translation ask
 * the cache by id, while findBook tries the files themselves. Nothing found gives an empty or null
 * answer, not an exception.
 */
#include "app/BooksFolder.h"

#include "books/zid/ZidBook.h"
#include "locations/BookLocation.h"
#include "words/SearchRuns.h"

#include <QFileInfo>

namespace lm
{

namespace
{

/// Until searches are kept.
class NoSearchRuns : public SearchRuns
{
public:
    std::optional<CLMSearchParams> request(RunKey) const override { return {}; }
    std::vector<std::int32_t> sectionHits(RunKey, BookId, std::int32_t) const override { return {}; }
};

} // namespace

// m_books takes m_factory here, so the factory has to stay declared before it.
BooksFolder::BooksFolder(QString folder)
    : m_folder(std::move(folder))
    , m_books(m_factory, [this](BookId book) { return findPath(book); })
{
    // Static, so that books made by the factory can go on referring to it, even after this folder
    // is gone.
    static const NoSearchRuns runs;
    m_factory.AddKind(".zid", [] { return std::make_shared<CLMZidBook>(runs); });
}

QStringList BooksFolder::files() const
{
    // The folder is read anew at each call, without subfolders and in QDir's default order by
    // name. Of two files that would fit, the first by name is taken.
    QStringList paths;
    for (const QFileInfo& file : QDir(m_folder).entryInfoList({"*.zid"}, QDir::Files))
        paths.append(file.filePath());
    return paths;
}

std::string BooksFolder::findPath(BookId book) const
{
    // Files that can't be opened are passed over. The cost grows with the number of files, as each
    // one before the match is opened.
    for (const QString& path : files()) {
        CCoreDeco reader;
        if (reader.BookOpen(path) == CCoreDeco::Result::Ok && static_cast<std::int32_t>(reader.ReadVHID()) == book)
            return path.toStdString();
    }
    return {};
}

CLMBookPtr BooksFolder::findBook(const CLMBookLocation& place) const
{
    for (const QString& path : files()) {
        const CLMBookPtr book = m_books.OpenBook(CLMLibraryLocation(path));
        if (book && book->CanDisplay(place))
            return book;
    }
    return nullptr;
}

QString BooksFolder::folder(BookId book) const
{
    const std::string path = findPath(book);
    return path.empty() ? QString() : QFileInfo(QString::fromStdString(path)).path();
}

std::optional<std::string> BooksFolder::anchor(BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    const auto structure = opened ? opened->GetStructure() : nullptr;
    return structure ? std::optional(structure->GetAnchor(section)) : std::nullopt;
}

std::shared_ptr<CLMBookReference> BooksFolder::reference(BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    const auto structure = opened ? opened->GetStructure() : nullptr;
    return structure ? structure->GetReference(section) : nullptr;
}

std::string BooksFolder::defaultTranslation() const
{
    const CLMBookPtr bible = m_books.GetBook(defaultBible);
    return bible ? bible->GetInformation()->GetAbbreviation() : std::string();
}

} // namespace lm
