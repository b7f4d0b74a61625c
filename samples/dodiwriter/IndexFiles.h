#pragma once

#include "voldata/Records.h"

#include <QString>

#include <array>
#include <map>
#include <set>
#include <vector>

/// The small files of a book, which say where its sections stand and what leads to them.
namespace lm::dodi
{

/// Book, chapter and verse; 0 stands for all of them.
using Passage = std::array<quint16, 3>;
using Mentions = std::map<Passage, std::set<quint32>>; ///< with the sections

struct WrittenSection {
    int level = 0;
    int block = 0;
    int ordinal = 0; ///< among the sections of its block
    QString name = {};
    Passage verse{};
    QStringList syncKeys = {}; ///< the first one is the section's own
    int wordCount = 0;
};
using WrittenSections = std::vector<WrittenSection>;

QByteArray writeMentions(const Version& version, const Mentions& mentions, bool packed);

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
