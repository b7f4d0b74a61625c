#include "books/BookFactory.h"

#include "base/SafeFile.h"

void CLMBookFactory::AddKind(const QString& ending, Maker maker)
{
    m_kinds.push_back({ending, std::move(maker)});
}

const CLMBookFactory::Kind* CLMBookFactory::FindKind(const QString& path) const
{
    const auto kind = std::find_if(m_kinds.begin(), m_kinds.end(),
                                   [&](const Kind& kind) { return path.endsWith(kind.ending, Qt::CaseInsensitive); });
    return kind == m_kinds.end() ? nullptr : &*kind;
}

CLMBookPtr CLMBookFactory::OpenBook(const CLMLibraryLocation& location) const
{
    const auto path = QString::fromStdString(location.BookPath());
    const Kind* kind = FindKind(path);
    if (!kind)
        throw lm::FileError(path, QStringLiteral("this is no kind of book"));

    auto book = kind->maker();
    book->Open(location);
    return book;
}
