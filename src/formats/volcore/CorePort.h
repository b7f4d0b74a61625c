#pragma once

#include <QFile>

#include <span>

/// What a ZID book needs of the system.
class CCorePort
{
public:
    /// Opens for reading; the file closes with the object. Throws lm::FileError.
    void fileopen(const QString& path);
    QString filename() const { return m_file.fileName(); }
    qint64 filesize() const { return m_file.size(); }
    /// Fills the buffer with what stands at `offset`, and returns how much that was. Threads may read at the same time.
    std::size_t fileread(std::span<char> buffer, qint64 offset) const;

private:
    QFile m_file;
};
