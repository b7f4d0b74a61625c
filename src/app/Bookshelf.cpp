#include "app/Bookshelf.h"

#include "books/user/UserBook.h"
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

Bookshelf::Bookshelf(LMLibrary::CLibrary& library)
    : m_library(library)
    , m_books(m_factory, [this](BookId book) { return findPath(book); })
{
    static const NoSearchRuns runs;
    m_factory.AddKind(".zid", [] { return std::make_shared<CLMZidBook>(runs); });
    m_factory.AddKind(".udf", [] { return std::make_shared<CLMUserBook>(runs); });
}

std::string Bookshelf::findPath(BookId book) const
{
    const LMLibrary::BookPtr entry = m_library.FindBook(book);
    return entry ? entry->LOCATION : std::string();
}

CLMBookPtr Bookshelf::findBook(const CLMBookLocation& place) const
{
    for (const LMLibrary::BookPtr& entry : m_library.GetBooks()) {
        if (!m_factory.HasKind(QString::fromStdString(entry->LOCATION)))
            continue;
        const CLMBookPtr book = m_books.OpenBook(CLMLibraryLocation(entry->LOCATION));
        if (book && book->CanDisplay(place))
            return book;
    }
    return nullptr;
}

QString Bookshelf::folder(BookId book) const
{
    const std::string path = findPath(book);
    return path.empty() ? QString() : QFileInfo(QString::fromStdString(path)).path();
}

std::optional<std::string> Bookshelf::anchor(BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    const auto structure = opened ? opened->GetStructure() : nullptr;
    return structure ? std::optional(structure->GetAnchor(section)) : std::nullopt;
}

std::shared_ptr<CLMBookReference> Bookshelf::reference(BookId book, std::int32_t section) const
{
    const CLMBookPtr opened = m_books.GetBook(book);
    const auto structure = opened ? opened->GetStructure() : nullptr;
    return structure ? structure->GetReference(section) : nullptr;
}

std::string Bookshelf::defaultTranslation() const
{
    const CLMBookPtr bible = m_books.GetBook(defaultBible);
    return bible ? bible->GetInformation()->GetAbbreviation() : std::string();
}

} // namespace lm
