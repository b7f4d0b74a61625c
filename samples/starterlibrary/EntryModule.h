#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

namespace lm
{

/// A dictionary, as Debian packages carry it: articles with their keys.
class EntryModule
{
public:
    struct Entry {
        QString key;
        QByteArrayView text; ///< with its marks
    };

    /// Reads the files that begin with a path; throws FileError when one is missing or damaged.
    explicit EntryModule(const QString& path);

    /// In the order of the keys. They live as long as the module.
    const std::vector<Entry>& entries() const { return m_entries; }

private:
    std::vector<QByteArray> m_blocks;
    std::vector<Entry> m_entries;
};

} // namespace lm
