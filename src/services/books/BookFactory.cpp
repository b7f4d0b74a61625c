/*
 * Keeps the kinds of books as name and maker, and turns a path into an opened book. FindKind()
 * compares the last part of the path with the kinds in the order they were entered, and the first
 * match wins. OpenBook() has that kind's maker build the object, which then opens the location
 * itself.
 */
#include "books/BookFactory.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"

void CLMBookFactory::AddKind(const QString& name, Maker maker)
{
    m_kinds.push_back({name, std::move(maker)});
}

QString CLMBookFactory::FindMainFile(const QString& folder) const
{
    for (const Kind& kind : m_kinds) {
        const QString file = kind.isFolder() ? lm::findBookFile(folder, kind.name) : QString();
        if (!file.isEmpty())
            return file;
    }
    return {};
}

QStringList CLMBookFactory::GetNamePatterns() const
{
    QStringList patterns;
    for (const Kind& kind : m_kinds)
        patterns.append(kind.isFolder() ? kind.name : u'*' + kind.name);
    return patterns;
}

const CLMBookFactory::Kind* CLMBookFactory::FindKind(const QString& path) const
{
    // "x/KJV.ZID" matches ".zid" by its end, while "x/book.dat" has to match "book.dat" whole, so
    // "mybook.dat" doesn't.
    const QString file = path.section(u'/', -1);
    const auto kind = std::find_if(m_kinds.begin(), m_kinds.end(), [&file](const Kind& kind) {
        return kind.isFolder() ? file.compare(kind.name, Qt::CaseInsensitive) == 0
                               : file.endsWith(kind.name, Qt::CaseInsensitive);
    });
    // Points into m_kinds, so it holds only until the next AddKind().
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
