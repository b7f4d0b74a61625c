#include "app/BooksFolder.h"

#include "books/zid/ZidBook.h"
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

BooksFolder::BooksFolder(QString folder)
    : m_folder(std::move(folder))
    , m_books(m_factory, [this](BookId book) { return findPath(book); })
{
    static const NoSearchRuns runs;
    m_factory.AddKind(".zid", [] { return std::make_shared<CLMZidBook>(runs); });
}

std::string BooksFolder::findPath(BookId book) const
{
    const QDir folder(m_folder);
    for (const QString& name : folder.entryList({"*.zid"}, QDir::Files)) {
        const QString path = folder.filePath(name);
        CCoreDeco reader;
        if (reader.BookOpen(path) == CCoreDeco::Result::Ok && static_cast<std::int32_t>(reader.ReadVHID()) == book)
            return path.toStdString();
    }
    return {};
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
