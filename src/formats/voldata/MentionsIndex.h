#pragma once

#include "voldata/DodiBook.h"
#include "voldata/IndexFile.h"

namespace lm::dodi
{

/// Where a book speaks of the verses, chapters and books of the Bible.
class MentionsIndex
{
public:
    MentionsIndex(IndexFile file, int sections);

    std::vector<int> sections(int book, int chapter, int verse, cMention mention) const;
    std::vector<int> allSections(int book, int chapter) const;

private:
    template <class Record>
    struct Table {
        qint64 start = 0;
        int recordSize = 0;
        int count = 0;
    };
    /// No more records than the file can hold.
    template <class Record>
    Table<Record> table(qint64 start, int recordSize, int count) const;
    Table<MentionedBook> books() const;
    Table<MentionedChapter> chapters(const MentionedBook& book) const;
    Table<MentionedVerse> verses(const MentionedChapter& chapter) const;
    template <class Record>
    Record record(const Table<Record>& table, int index) const;
    template <class Record>
    std::vector<Record> all(const Table<Record>& table) const;
    /// A record without lists when there is none with the number.
    template <class Record>
    Record find(const Table<Record>& table, int number) const;

    std::vector<int> list(quint32 offset) const;

    IndexFile m_file;
    MentionsHeader m_header;
    int m_sections;
};

} // namespace lm::dodi
