#pragma once

#include <QFile>

#include <span>

/// What a ZID book needs of the system. Failures are thrown as lm::FileError.
class CCorePort
{
public:
    /// Opens for reading; the file closes with the object.
    void fileopen(const QString& path);
    qint64 filesize() const { return m_file.size(); }
    /// Fills the whole buffer with what stands at `offset`.
    void fileread(std::span<char> buffer, qint64 offset);

private:
    QFile m_file;
};
