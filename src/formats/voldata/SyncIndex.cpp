/*
 * Finds the section for a verse, or lists the keys that lead to sections, from one of four files
 * chosen by the kind of sync. The verse file has a sorted list of verses for each book, which
 * section searches; the other three hold texts with their sections, which keys reads in full. Each
 * of these two methods gives nothing for the other's files, and an unknown kind leaves the file
 * empty.
 */
#include "voldata/SyncIndex.h"

#include "voldata/TaggedText.h"

#include <algorithm>
#include <ranges>

namespace lm::dodi
{

namespace
{

QString fileFor(QStringView syncType)
{
    for (const QStringView type : {u"verse", u"word", u"strongs", u"date"}) {
        // In any letter case, verse gives vsync.idx and strongs gives ssync.idx.
        if (syncType.compare(type, Qt::CaseInsensitive) == 0)
            return type.first(1).toString() + QStringLiteral("sync.idx");
    }
    return {};
}

} // namespace

SyncIndex::SyncIndex(const QString& folder, const Version& book, QStringView syncType)
    : m_hasVerses(fileFor(syncType) == u"vsync.idx")
{
    if (const QString name = fileFor(syncType); !name.isEmpty())
        m_file = IndexFile(folder, name, book);
}

std::optional<int> SyncIndex::section(int book, int chapter, int verse) const
{
    const auto header = m_file.header<VerseSyncHeader>();
    // An absent file reads as first and last book 0, so any higher book ends here.
    if (!m_hasVerses || book < header.firstBook || book > header.lastBook)
        return {};
    const qint64 books = m_file.headerOffset() + header.size;
    // Books stand without holes, so no search is needed: when the first is 40, book 42 is at index
    // 2.
    const auto found =
        m_file.record<VerseSyncBook>(books + qint64(book - header.firstBook) * header.bookSize, header.bookSize);
    const auto entry = [&](int i) {
        return m_file.record<VerseEntry>(found.entries + qint64(i) * header.entrySize, header.entrySize);
    };
    const auto isBefore = [&](int i) {
        return std::pair<int, int>(entry(i).chapter, entry(i).verse) < std::pair(chapter, verse);
    };
    const auto numbers = std::views::iota(0, int(found.count));
    // The entries have to ascend by chapter, then by verse, which is how pairs compare: 3:16 comes
    // before 4:1.
    const auto at = std::ranges::partition_point(numbers, isBefore);
    if (found.entries == 0 || at == numbers.end())
        return {};
    const VerseEntry match = entry(*at);
    // The search may have stopped at a later verse, and just an exact match counts.
    return match.chapter == chapter && match.verse == verse ? std::optional(int(match.section)) : std::nullopt;
}

std::vector<std::pair<QString, int>> SyncIndex::keys() const
{
    std::vector<std::pair<QString, int>> keys;
    if (m_hasVerses || !m_file)
        return keys;
    const auto header = m_file.header<KeysHeader>();
    qint64 at = m_file.headerOffset() + header.size;
    // With an entry size of 0 the loop would read the same entry again and again.
    for (quint32 i = 0; i < header.count && at < m_file.size() && header.entrySize > 0; ++i, at += header.entrySize) {
        const auto entry = m_file.record<KeyEntry>(at, header.entrySize);
        // Skips this key alone, since the others have text offsets of their own.
        if (m_file.number<quint16>(entry.text) > longestWord)
            continue;
        keys.emplace_back(TaggedStringToLang(m_file.text(entry.text)), int(entry.section));
    }
    return keys;
}

} // namespace lm::dodi
