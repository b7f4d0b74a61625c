#include "migration/LibraryImport.h"

#include "base/BookPath.h"
#include "base/DatabaseCopy.h"
#include "base/Progress.h"
#include "base/SafeFile.h"
#include "books/BookFactory.h"
#include "books/parallel/ParallelBookFile.h"
#include "core/AppPaths.h"
#include "library/Library.h"
#include "volinstall/BookWorkshop.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QTemporaryDir>

#include <map>

using LMLibrary::_sBook;
using LMLibrary::BookPtr;
using LMLibrary::CLibrary;

namespace lm
{

namespace
{

QString tr(const char* text)
{
    return QCoreApplication::translate("Import", text);
}

bool isAddress(const std::string& location)
{
    return location.find("://") != std::string::npos;
}

/// Catalogues hold the whole paths of their day. The folder may have moved since, or lie on a disk that is mounted
/// somewhere else. Empty when the file is gone.
QString findBook(const QString& dataFolder, const QString& location)
{
    const QStringList steps = QDir::cleanPath(location).split(u'/', Qt::SkipEmptyParts);
    for (qsizetype first = 0; first < steps.size(); ++first) {
        const QString file = findBookFile(dataFolder, steps.mid(first).join(u'/'));
        if (!file.isEmpty())
            return file;
    }
    for (QDir above(dataFolder); above.cdUp();) {
        const QString file = findBookFile(above.path(), steps.join(u'/'));
        if (!file.isEmpty())
            return file;
    }
    return {};
}

void copyFile(const QString& from, const QString& to)
{
    QFile file(from);
    if (!file.copy(to))
        throw FileError(from, QCoreApplication::translate("Import", "it can't be copied: %1").arg(file.errorString()));
    // It may come from a disk that can only be read.
    QFile::setPermissions(to, QFile::permissions(to) | QFile::ReadOwner | QFile::WriteOwner);
}

void copyFolder(const QString& from, const QString& to)
{
    QDirIterator entries(from, QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks,
                         QDirIterator::Subdirectories);
    QDir().mkpath(to);
    while (entries.hasNext()) {
        entries.next();
        const QString copy = to + entries.filePath().mid(from.size());
        if (entries.fileInfo().isDir())
            QDir().mkpath(copy);
        else
            copyFile(entries.filePath(), copy);
    }
}

class BookImport
{
public:
    BookImport(CLibrary& old, QString dataFolder, CLibrary& library, const CLMBookFactory& factory,
               const CLMAppPaths& paths)
        : m_old(old)
        , m_dataFolder(std::move(dataFolder))
        , m_library(library)
        , m_factory(factory)
        , m_paths(paths)
    {
    }

    bool isKnown(const _sBook& book) const
    {
        const BookPtr present = m_library.FindBook(book.BOOKID);
        if (present)
            return isAddress(present->LOCATION) || QFile::exists(QString::fromStdString(present->LOCATION));
        if (isAddress(book.LOCATION))
            return m_library.FindBookByLocation(book.LOCATION) != nullptr;
        return book.CATEGORY == ebcParallelBooks && isParallelBookKnown(book);
    }

    /// Throws a std::exception whose text tells the user why the book stays behind.
    void add(_sBook book)
    {
        const QString place = isAddress(book.LOCATION) ? QString() : bring(book);
        if (!place.isEmpty())
            book.LOCATION = place.toStdString();
        const BookPtr present = m_library.FindBook(book.BOOKID);
        book.PKID = present ? present->PKID : 0;
        book.PARENTID = folderFor(book.PARENTID, _EBookCategory(book.CATEGORY));
        if (present ? m_library.UpdateBook(book) : m_library.AddBook(book) != 0)
            return;
        throw std::runtime_error("The library can't be changed now. Another program may be using it.");
    }

private:
    /// Every installation makes the same ones for a new user, with numbers of their own.
    bool isParallelBookKnown(const _sBook& book) const
    {
        CLMParallelBookFile old(findBook(m_dataFolder, QString::fromStdString(book.LOCATION)));
        const std::vector<BookPtr> present = m_library.FindBooksByCategory(ebcParallelBooks);
        return old.Load() && std::ranges::any_of(present, [&](const BookPtr& other) {
                   CLMParallelBookFile file(QString::fromStdString(other->LOCATION));
                   return other->TITLE == book.TITLE && file.Load() &&
                          file.GetDescriptor().m_eType == old.GetDescriptor().m_eType &&
                          file.GetSettings().m_TranslationList == old.GetSettings().m_TranslationList;
               });
    }

    /// Where the book's own main file lies now.
    QString bring(const _sBook& book) const
    {
        const QString location = QString::fromStdString(book.LOCATION);
        const QString file = findBook(m_dataFolder, location);
        if (file.isEmpty())
            throw FileError(location, tr("there is no such file any longer"));
        // Books that the reader keeps in places of his own stay there.
        if (file == location && !file.startsWith(m_dataFolder + u'/')) {
            check(file);
            return file;
        }

        const QFileInfo main(file);
        const bool isFolder = m_factory.FindMainFile(main.path()) == file;
        const QString original = isFolder ? main.path() : file;
        const QString target =
            freeName(book.CATEGORY == ebcParallelBooks ? m_paths.GetParallelFolder() : m_paths.GetBooksFolder(),
                     QFileInfo(original));
        const BookWorkshop workshop(m_paths.GetBooksFolder());
        const QString copy = workshop.folder() + u'/' + QFileInfo(target).fileName();
        isFolder ? copyFolder(original, copy) : copyFile(original, copy);
        const QString inFolder = isFolder ? u'/' + main.fileName() : QString();
        check(copy + inFolder);
        if (!QDir().rename(copy, target))
            throw FileError(target, tr("it can't be written"));
        return target + inFolder;
    }

    /// Other kinds, such as PDF files, are opened by other programs.
    void check(const QString& file) const
    {
        if (m_factory.HasKind(file))
            m_factory.OpenBook(CLMLibraryLocation(file));
    }

    static QString freeName(const QString& folder, const QFileInfo& original)
    {
        QString name = folder + u'/' + original.fileName();
        for (int number = 2; QFile::exists(name); ++number)
            name = QStringLiteral("%1/%2-%3").arg(folder, original.completeBaseName()).arg(number) +
                   (original.suffix().isEmpty() ? QString() : u'.' + original.suffix());
        return name;
    }

    /// The folder of the same titles; that of the category for one that the old catalogue lacks itself.
    std::uint32_t folderFor(std::uint32_t old, _EBookCategory category)
    {
        if (const auto known = m_folders.find(old); known != m_folders.end())
            return known->second;
        const LMLibrary::FolderPtr folder = m_old.GetFolderInfo(old);
        if (folder->PKID == 0)
            return m_library.CategoryFolder(category);
        m_folders[old] = m_library.CategoryFolder(category); // in case the old folders go round in a circle
        const std::uint32_t parent = folder->PARENTID ? folderFor(folder->PARENTID, category) : 0;
        const LMLibrary::FolderPtr present = m_library.FindFolder(folder->TITLE, parent);
        return m_folders[old] = present ? present->PKID : m_library.AddFolder(folder->TITLE, parent);
    }

    CLibrary& m_old;
    const QString m_dataFolder;
    CLibrary& m_library;
    const CLMBookFactory& m_factory;
    const CLMAppPaths& m_paths;
    std::map<std::uint32_t, std::uint32_t> m_folders;
};

/// Opens a copy, as the file has to stay as it is.
QString openCatalogue(CLibrary& old, const QString& catalogue, const QString& folder)
{
    const QString copy = folder + QStringLiteral("/lib.db3");
    if (!copyDatabase(catalogue, copy))
        return tr("%1 can't be read.").arg(catalogue);
    if (QFileInfo(copy).size() == 0 || old.Open(copy) == CLibrary::State::notACatalogue)
        return tr("%1 is no library of Lanternist, or it is damaged.").arg(catalogue);
    return old.GetProblem().replace(copy, catalogue);
}

} // namespace

ImportPart importLibrary(const QString& catalogue, CLibrary& library, const CLMBookFactory& factory,
                         const CLMAppPaths& paths, ILMProgressHandler& progress)
{
    ImportPart part{tr("Books")};
    const QTemporaryDir folder;
    CLibrary old;
    const QString problem = QFileInfo(catalogue) == QFileInfo(paths.GetLibraryFile())
                                ? tr("%1 is the library that you have open.").arg(catalogue)
                                : openCatalogue(old, catalogue, folder.path());
    if (!problem.isEmpty()) {
        part.problems.push_back(problem);
        return part;
    }

    BookImport import(old, QFileInfo(catalogue).absolutePath(), library, factory, paths);
    const std::vector<BookPtr> books = old.GetBooks();
    for (std::size_t i = 0; i < books.size(); ++i) {
        const QString title = QString::fromStdString(books[i]->TITLE);
        if (!progress.OnProgress(100.0F * float(i) / float(books.size()), books[i]->TITLE)) {
            part.problems.push_back(tr("You stopped the import. Start it again for the books that are left."));
            break;
        }
        if (import.isKnown(*books[i])) {
            ++part.known;
            continue;
        }
        try {
            import.add(*books[i]);
            part.came.push_back(title);
        } catch (const std::exception& error) {
            part.problems.push_back(title + QStringLiteral(": ") + QString::fromUtf8(error.what()));
        }
    }
    return part;
}

} // namespace lm
