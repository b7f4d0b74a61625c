#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QFile>
#include <QString>

#include <optional>
#include <vector>

struct ZipEntryInfo {
    QString name; ///< with "/" between its steps; not to be trusted, see base/BookPath.h
    int index = 0;
    std::uint32_t compressedSize = 0;
    std::uint32_t uncompressedSize = 0;
    bool encrypted = false;
    QDateTime modified;
};

/// Reads book packages: ZIP archives without a comment, whose entries are stored or deflated, not encrypted, and carry
/// their sizes in front of the data. Whatever else an archive claims is checked against the file.
class CZipReader
{
public:
    /// False, and the reader is closed, when the file isn't such an archive.
    bool ReadZipDirectory(const QString& path);
    void Close();

    /// The entries whose name fits a file pattern such as "*.dat"; "*.*" fits all.
    std::vector<ZipEntryInfo> FindZipEntries(const QString& pattern = QStringLiteral("*.*")) const;
    /// The entry's bytes, checked against its size and checksum.
    std::optional<QByteArray> ExtractZipEntry(int index);

private:
    struct Entry {
        ZipEntryInfo info;
        std::uint32_t localHeader = 0;
    };

    bool readDirectory();
    QByteArray read(qint64 offset, qint64 size);

    QFile m_file;
    std::vector<Entry> m_entries;
};
