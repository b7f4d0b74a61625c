#pragma once

#include "books/Book.h"

#include <functional>

/// Opens a file as the kind of book that its name says. Each room enters the kinds it has when the program starts.
class CLMBookFactory
{
public:
    using Maker = std::function<CLMBookPtr()>;

    /// `ending` is that of the path, such as ".zid", in any letter case.
    void AddKind(const QString& ending, Maker maker);
    /// Whether there is a kind for the file's name; the file itself isn't looked at.
    bool HasKind(const QString& path) const { return FindKind(path) != nullptr; }

    /// Throws a std::exception whose text tells the user why there is no such book.
    CLMBookPtr OpenBook(const CLMLibraryLocation& location) const;

private:
    struct Kind {
        QString ending;
        Maker maker;
    };
    const Kind* FindKind(const QString& path) const;

    std::vector<Kind> m_kinds;
};
