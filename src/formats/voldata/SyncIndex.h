#pragma once

#include "voldata/IndexFile.h"

#include <optional>
#include <vector>

namespace lm::dodi
{

/// Where a book opens when another window moves: at a verse, or at a word, a Strong's number or a day.
class SyncIndex
{
public:
    SyncIndex(const QString& folder, const Version& book, QStringView syncType);

    bool hasVerses() const { return m_hasVerses; }
    std::optional<int> section(int book, int chapter, int verse) const;
    std::vector<std::pair<QString, int>> keys() const;

private:
    bool m_hasVerses = false;
    IndexFile m_file;
};

} // namespace lm::dodi
