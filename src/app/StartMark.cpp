/*
 * Looks for an old mark, then leaves its own until destroyed.
 */
#include "app/StartMark.h"

#include <QFile>

namespace lm
{

StartMark::StartMark(const QString& dataFolder)
    : m_file(dataFolder + QStringLiteral("/starting"))
    , m_wasThere(QFile::exists(m_file))
{
    // Made any earlier, it would itself set m_wasThere.
    QFile(m_file).open(QIODevice::WriteOnly);
}

StartMark::~StartMark()
{
    QFile::remove(m_file);
}

} // namespace lm
