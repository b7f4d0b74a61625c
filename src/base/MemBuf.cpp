#include "base/MemBuf.h"

#include "base/SafeFile.h"

bool CLMMemBuf::Write(QByteArrayView block)
{
    if (block.isEmpty())
        return false;
    m_bytes.append(block);
    return true;
}

bool CLMMemBuf::WriteString(std::string_view text)
{
    m_bytes.append(text.data(), static_cast<qsizetype>(text.size()));
    m_bytes.append('\0');
    return true;
}

void CLMMemBuf::Append(const std::shared_ptr<const CLMMemBuf>& other)
{
    if (other)
        m_bytes.append(other->m_bytes);
}

bool CLMMemBuf::WriteToFile(const QString& path) const
{
    try {
        lm::writeFile(path, m_bytes);
        return true;
    } catch (const lm::FileError&) {
        return false;
    }
}
