#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <map>
#include <memory>
#include <string_view>

/// The bytes of a page, a picture or a download on their way through the program. Builders write a first block and
/// append further buffers; whoever consumes it reads it whole. Reading changes nothing and may be repeated.
class CLMMemBuf
{
public:
    CLMMemBuf() = default;
    explicit CLMMemBuf(QByteArray bytes)
        : m_bytes(std::move(bytes))
    {
    }

    /// The first block of an empty buffer. False, and nothing changes, for an empty one.
    bool Write(QByteArrayView block);
    /// Writes the text and the zero byte that ends it: "abc" gives a buffer of four bytes.
    bool WriteString(std::string_view text);
    void Append(const std::shared_ptr<const CLMMemBuf>& other);

    quint32 GetSize() const { return static_cast<quint32>(m_bytes.size()); }
    std::string ToString() const { return m_bytes.toStdString(); }
    const QByteArray& bytes() const { return m_bytes; }
    /// False when the file could not be written whole; an older file is then still there.
    bool WriteToFile(const QString& path) const;

private:
    QByteArray m_bytes;
};

using CLMMemBufPtr = std::shared_ptr<CLMMemBuf>;
