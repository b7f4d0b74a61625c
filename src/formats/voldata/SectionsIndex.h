#pragma once

#include "voldata/DodiBook.h"
#include "voldata/IndexFile.h"

namespace lm::dodi
{

/// The contents of a book: a tree whose sections stand in reading order, and the entries of the glossary behind them.
class SectionsIndex
{
public:
    /// Throws a FileError when the file makes no sense.
    SectionsIndex(const QString& folder, const Version& book, bool hasVerses);

    int sectionCount() const { return m_sections; }
    bool hasEntry(int key) const { return key >= 0 && key < m_entries; }
    std::optional<cSectionsData> entry(int key) const;
    std::optional<int> wordCount(int key) const;
    std::vector<int> notBible() const;

private:
    Section record(int key) const;
    /// The key that a link leads to, when it lies in the given range. So nobody walks in circles.
    int linked(quint32 link, int first, int end) const;

    IndexFile m_file;
    SectionsHeader m_header;
    qint64 m_records = 0;
    int m_sections = 0;
    int m_entries = 0; ///< with those of the glossary
    bool m_hasVerses = false;
    std::vector<int> m_blockStarts; ///< the first entry of each block, and the end
};

} // namespace lm::dodi
