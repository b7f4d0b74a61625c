/*
 * Unpacks a zip archive into one flat folder. The sizes stated in its directory are added up
 * first, so a package that claims too much is refused before anything is written. Then the entries
 * are extracted and written one by one, and the first failure ends the work with an exception.
 */
#include "library/BookPackage.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"
#include "library/ZipReader.h"

#include <QFileInfo>

namespace lm
{

namespace
{

// Books shrink to a tenth at best. A package that claims to hold far more is made to fill the disk.
constexpr qint64 credibleRatio = 100;
constexpr qint64 alwaysCredible = 16 << 20;

} // namespace

void unpackBook(const QString& package, const QString& folder)
{
    CZipReader archive;
    if (!archive.ReadZipDirectory(package))
        throw FileError(package, QStringLiteral("this is no book package, or a part of it is missing"));
    const std::vector<ZipEntryInfo> entries = archive.FindZipEntries();
    qint64 size = 0;
    for (const ZipEntryInfo& entry : entries)
        size += entry.uncompressedSize;
    // The larger limit counts: a package of 1 MiB may claim 100 MiB, one of 10 KiB still 16 MiB.
    if (size > std::max(alwaysCredible, QFileInfo(package).size() * credibleRatio))
        throw FileError(package, QStringLiteral("the package claims to hold more than it can"));

    // Made where letter case makes no difference: "Book.dat" replaces an earlier "BOOK.DAT".
    QHash<QString, QString> names;
    for (const ZipEntryInfo& entry : entries) {
        if (entry.encrypted)
            throw FileError(package, QStringLiteral("the package is encrypted"));
        const std::optional<QByteArray> bytes = archive.ExtractZipEntry(entry.index);
        if (!bytes)
            throw FileError(package, QStringLiteral("the package is damaged"));
        // Entries without content, such as those of folders, leave no file.
        if (bytes->isEmpty())
            continue;
        const QString name = relativeBookPath(entry.name).section(u'/', -1);
        if (name.isEmpty())
            throw FileError(package, QStringLiteral("the package reaches for files outside of its own folder"));
        // The first spelling stays the file's name, and the later content overwrites the earlier.
        QString& written = names[name.toLower()];
        if (written.isEmpty())
            written = name;
        QFile file(QDir(folder).filePath(written));
        if (!file.open(QIODevice::WriteOnly) || !writeAll(file, *bytes))
            throw FileError(package, QStringLiteral("the book can't be unpacked. ") + file.errorString());
    }
}

} // namespace lm
