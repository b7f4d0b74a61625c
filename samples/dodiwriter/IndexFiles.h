#pragma once

#include "voldata/Records.h"

#include <QString>

#include <array>
#include <map>
#include <vector>

/// The small files of a book, which say where its sections stand and what leads to them.
namespace lm::dodi
{

struct WrittenSection {
    int level = 0;
    int block = 0;
    int ordinal = 0; ///< among the sections of its block
    QString name = {};
    std::array<quint16, 3> verse{};
    QString syncKey = {};
    int wordCount = 0;
};
using WrittenSections = std::vector<WrittenSection>;

QByteArray writeVerses(const Version& version, const WrittenSections& sections);

struct WrittenKeys {
    QByteArray file;
    std::map<quint32, quint32> texts; ///< where the key of a section stands
};
WrittenKeys writeKeys(const Version& version, const WrittenSections& sections);

/// The last sections are the glossary's.
QByteArray writeSections(const Version& version, const WrittenSections& sections, quint32 glossary,
                         const WrittenKeys& keys);

} // namespace lm::dodi
