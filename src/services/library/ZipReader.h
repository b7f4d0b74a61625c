#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

typedef struct zip zip_t;

struct ZipEntryInfo {
    QString name; ///< with "/" between its steps; not to be trusted, see base/BookPath.h
    int index = 0;
    std::uint64_t compressedSize = 0;
    std::uint64_t uncompressedSize = 0;
    bool encrypted = false;
    QDateTime modified;
};

struct CloseZip {
    void operator()(zip_t* archive) const;
};

/// Reads book packages: ZIP archives without a comment, whose entries are not encrypted.
class CZipReader
{
public:
    /// False, and the reader is closed, when the file isn't such an archive.
    bool ReadZipDirectory(const QString& path);
    void Close() { m_archive.reset(); }

    /// The entries whose name fits a file pattern such as "*.dat"; "*.*" fits all.
    std::vector<ZipEntryInfo> FindZipEntries(const QString& pattern = QStringLiteral("*.*")) const;
    /// The entry's bytes, checked against its size and checksum.
    std::optional<QByteArray> ExtractZipEntry(int index);

private:
    std::unique_ptr<zip_t, CloseZip> m_archive;
};
