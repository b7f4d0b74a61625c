#include "volcore/CorePort.h"

#include "base/SafeFile.h"

void CCorePort::fileopen(const QString& path)
{
    m_file.close();
    m_file.setFileName(path);
    if (!m_file.open(QIODevice::ReadOnly))
        throw lm::FileError(path, m_file.errorString());
}

void CCorePort::fileread(std::span<char> buffer, qint64 offset)
{
    const auto length = static_cast<qint64>(buffer.size());
    if (!m_file.seek(offset) || m_file.read(buffer.data(), length) != length)
        throw lm::FileError(m_file.fileName(), QStringLiteral("the file is shorter than it should be"));
}
