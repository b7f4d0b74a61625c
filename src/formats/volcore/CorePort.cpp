/*
 * Opens a book's file without buffering and reads pieces of it with pread, which takes its own
 * offset and leaves the shared file position alone.
 */
#include "volcore/CorePort.h"

#include "base/SafeFile.h"

#include <unistd.h>

void CCorePort::fileopen(const QString& path)
{
    m_file.close();
    m_file.setFileName(path);
    if (!m_file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        throw lm::FileError(path, m_file.errorString());
}

std::size_t CCorePort::fileread(std::span<char> buffer, qint64 offset) const
{
    std::size_t done = 0;
    while (done < buffer.size()) {
        const ssize_t size = pread(m_file.handle(), buffer.data() + done, buffer.size() - done, offset + done);
        if (size < 0 && errno == EINTR)
            continue;
        // At the end of the file or on an error the count falls short.
        if (size <= 0)
            break;
        done += size;
    }
    return done;
}
