/*
 * Gives tests books that are one line of text instead of real ones, a factory that opens them
 * under the usual file names, and zip packages to carry them.
 */
#include "StandIns.h"

#include "base/SafeFile.h"

#include <csignal>
#include <zip.h>

void SmallBook::Open(const CLMLibraryLocation& location)
{
    const QString path = QString::fromStdString(location.BookPath());
    const QByteArray text = lm::readFile(path);
    // SIGKILL can't be caught, so the process ends here without running destructors, as in an
    // installation that was killed.
    if (text == "kill")
        std::raise(SIGKILL);
    const qsizetype blank = text.indexOf(' ');
    if (blank < 0)
        throw lm::FileError(path, QStringLiteral("the file is damaged"));
    // "12.3 Genesis" gives id 12, edition 3 and title "Genesis"; without a dot the edition is 0.
    const QList<QByteArray> numbers = text.left(blank).split('.');
    SetFacts({.id = lm::BookId(numbers[0].toInt()),
              .edition = numbers.value(1).toInt(),
              .category = ebcBibles,
              .title = text.mid(blank + 1).toStdString()});
}

CLMBookFactory standInFactory()
{
    CLMBookFactory factory;
    for (const char* kind : {".zid", ".lm", "book.dat", "KD4.udf"})
        factory.AddKind(QLatin1String(kind), [] { return std::make_shared<SmallBook>(); });
    return factory;
}

void writePackage(const QString& path, const std::vector<PackedFile>& files)
{
    zip_t* archive = zip_open(path.toUtf8(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const PackedFile& file : files) {
        // The 0 leaves the bytes with the caller: libzip reads them only in zip_close, so `files`
        // must live until then.
        zip_source_t* source = zip_source_buffer(archive, file.bytes.constData(), file.bytes.size(), 0);
        const auto index = zip_file_add(archive, file.name, source, ZIP_FL_ENC_CP437);
        if (file.password)
            zip_file_set_encryption(archive, index, ZIP_EM_TRAD_PKWARE, file.password);
    }
    if (zip_close(archive) != 0)
        qFatal("%s", zip_strerror(archive));
}
