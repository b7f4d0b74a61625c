#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

#include <optional>
#include <vector>

namespace lm
{

/// A file that holds folders and streams of its own, as older programs wrote them ("structured storage"). The only
/// place where its bytes are looked at: nothing outside the file is read, however wrong its tables are.
class CompoundFile
{
public:
    /// Throws FileError when the file can't be read, or is none of this kind.
    explicit CompoundFile(const QString& path);

    /// As much of it as the file has; nothing when there is no such stream. Names are separated by "/"; letter case
    /// doesn't matter.
    std::optional<QByteArray> stream(const QString& path) const;

private:
    struct Entry {
        bool isFolder = false;
        quint32 firstSector = 0;
        quint64 size = 0;
    };

    QByteArray sector(quint32 number) const;
    QByteArray readChain(quint32 first) const;
    void readAllocation(const QByteArray& header);
    void readFolders();

    QByteArray m_bytes;
    int m_sectorSize = 0;
    /// For each sector the one that follows it.
    std::vector<quint32> m_next;
    /// Short streams lie in small sectors of a stream that all of them share.
    std::vector<quint32> m_smallNext;
    QByteArray m_smallSectors;
    QHash<QString, Entry> m_entries;
};

} // namespace lm
