#pragma once

#include "books/Book.h"

#include <functional>

/// Opens a file as the kind of book that its name says. Each room enters the kinds it has when the program starts.
class CLMBookFactory
{
public:
    using Maker = std::function<CLMBookPtr()>;

    /// `name` is how the names of such files end, as ".zid"; or, where a book is a folder, the name of its main file,
    /// as "book.dat". Letter case makes no difference. This is all that the program has to be told of a kind.
    void AddKind(const QString& name, Maker maker);
    /// Whether there is a kind for the file's name; the file itself isn't looked at.
    bool HasKind(const QString& path) const { return FindKind(path) != nullptr; }
    /// The main file of a folder that is a book; empty for any other folder.
    QString FindMainFile(const QString& folder) const;
    /// What the names of books look like, as "*.zid" and "book.dat".
    QStringList GetNamePatterns() const;

    /// Throws a std::exception whose text tells the user why there is no such book.
    CLMBookPtr OpenBook(const CLMLibraryLocation& location) const;

private:
    struct Kind {
        QString name;
        Maker maker;
        bool isFolder() const { return !name.startsWith(u'.'); }
    };
    const Kind* FindKind(const QString& path) const;

    std::vector<Kind> m_kinds;
};
