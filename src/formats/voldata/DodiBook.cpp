/*
 * Answers questions about a DODI book by handing them to the classes that read its files. Text,
 * sync index and sections are read when the book is opened, while the concordance and the index of
 * mentions wait for the first question that needs them. Copies of a book share one constant
 * DodiFiles. The sections index also tells the search indexes how many sections there are, and the
 * concordance how many words a section has.
 */
#include "voldata/DodiBook.h"

#include "voldata/BookText.h"
#include "voldata/Concordance.h"
#include "voldata/MentionsIndex.h"
#include "voldata/SectionsIndex.h"
#include "voldata/SyncIndex.h"

#include <mutex>

using namespace lm::dodi;

namespace
{

// Positions ascend and fit into 16 bits, so there can't be more than this and no sound list is
// cut.
constexpr int mostWords = 0x10000; ///< of a section whose words nobody has counted

/// An index that only searches need: read when the first one asks, whichever thread that is.
template <class Index>
class AtFirstUse
{
public:
    const Index& get(const QString& folder, const QString& name, const Version& book, int sections) const
    {
        // Other threads wait here until the index is complete. If reading throws, the flag stays
        // unset and the next caller tries again. Name, version and section count matter only in
        // the call that reads.
        std::call_once(m_isRead, [&] { m_index.emplace(IndexFile(folder, name, book), sections); });
        return *m_index;
    }

private:
    mutable std::once_flag m_isRead;
    mutable std::optional<Index> m_index;
};

} // namespace

class DodiFiles
{
public:
    explicit DodiFiles(const QString& folder)
        : text(folder)
        , sync(folder, text.version(), text.headerWord("SyncType"))
        , sections(folder, text.version(), sync.hasVerses())
        , m_folder(folder)
    {
    }

    const Concordance& concordance() const
    {
        return m_concordance.get(m_folder, QStringLiteral("concord.idx"), text.version(), sections.sectionCount());
    }
    const MentionsIndex& mentions() const
    {
        return m_mentions.get(m_folder, QStringLiteral("verses.idx"), text.version(), sections.sectionCount());
    }

    std::vector<int> places(quint16 language, const Concordance::Section& section) const
    {
        // The default stands in only where the count is missing; a count of 0 remains 0 and gives
        // no places.
        return concordance().positions(language, section, sections.wordCount(section.key).value_or(mostWords));
    }

    // Members are set up in the order of their declaration, and this one must hold: sync needs the
    // version and header of text, and sections needs to know from sync whether there are verses.
    const BookText text;
    const SyncIndex sync;
    const SectionsIndex sections;

private:
    const QString m_folder;
    const AtFirstUse<Concordance> m_concordance;
    const AtFirstUse<MentionsIndex> m_mentions;
};

cDodiBook::cDodiBook(const QString& folder)
    : m_files(std::make_shared<const DodiFiles>(folder))
{
}

QString cDodiBook::GetHeaderControlWordData(const char* name) const
{
    return m_files->text.headerWord(name);
}

int cDodiBook::GetSectionCount() const
{
    return m_files->sections.sectionCount();
}

std::optional<cSectionsData> cDodiBook::GetEntry(int key) const
{
    return m_files->sections.entry(key);
}

QString cDodiBook::GetFormattedPathFromKey(int key, const QString& separator) const
{
    QStringList names;
    // Climbs from the section to its parents. The root, key 0, is named only when it was asked for
    // itself: key 12 under 5 under 0 gives the names of 5 and 12. The climb ends at the root or
    // where a parent has no entry; an unknown key gives an empty string.
    for (auto entry = GetEntry(key); entry && (entry->key > 0 || names.isEmpty()); entry = GetEntry(entry->parent))
        names.prepend(entry->name);
    return names.join(separator);
}

std::optional<int> cDodiBook::SectionWordCount(int key) const
{
    return m_files->sections.wordCount(key);
}

int cDodiBook::GetTranslationID() const
{
    return m_files->text.version().translation;
}

std::vector<int> cDodiBook::GetNonBibleSections() const
{
    return m_files->sections.notBible();
}

QByteArray cDodiBook::GetViewableArea(int block) const
{
    return m_files->text.page(block);
}

std::optional<int> cDodiBook::GetVSyncKey(int book, int chapter, int verse) const
{
    const std::optional<int> key = m_files->sync.section(book, chapter, verse);
    // The sync index may name a section that the sections index lacks. Such a key is dropped here,
    // and in GetSyncKeys too, so that callers can pass what they get to GetEntry.
    return key && m_files->sections.hasEntry(*key) ? key : std::nullopt;
}

std::vector<std::pair<QString, int>> cDodiBook::GetSyncKeys() const
{
    auto keys = m_files->sync.keys();
    std::erase_if(keys, [this](const auto& key) { return !m_files->sections.hasEntry(key.second); });
    return keys;
}

std::vector<int> cDodiBook::GetOccurrences(int book, int chapter, int verse, cMention mention) const
{
    return m_files->mentions().sections(book, chapter, verse, mention);
}

std::vector<int> cDodiBook::GetAllOccurrences(int book, int chapter) const
{
    return m_files->mentions().allSections(book, chapter);
}

std::vector<quint16> cDodiBook::ListLanguages() const
{
    return m_files->concordance().languages();
}

int cDodiBook::WordCount(quint16 language) const
{
    return m_files->concordance().wordCount(language);
}

QString cDodiBook::GetWord(quint16 language, int word) const
{
    return m_files->concordance().word(language, word);
}

std::vector<int> cDodiBook::GetKeysForWord(quint16 language, int word) const
{
    // Only the keys are taken; the position lists stay unread.
    std::vector<int> keys;
    std::ranges::transform(m_files->concordance().sections(language, word), std::back_inserter(keys),
                           &Concordance::Section::key);
    return keys;
}

std::vector<int> cDodiBook::GetWordPositionList(quint16 language, int word, int section) const
{
    // Each call decodes the word's whole list of sections to find one of them. For a word in 500
    // sections, asking for each would decode that list 500 times, where GetWordPlaces does it
    // once.
    const auto sections = m_files->concordance().sections(language, word);
    const auto found = std::ranges::find(sections, section, &Concordance::Section::key);
    return found == sections.end() ? std::vector<int>() : m_files->places(language, *found);
}

std::vector<std::pair<int, std::vector<int>>> cDodiBook::GetWordPlaces(quint16 language, int word) const
{
    std::vector<std::pair<int, std::vector<int>>> places;
    // Sections keep the order of the concordance, and one whose positions can't be decoded still
    // appears, with an empty list.
    for (const auto& section : m_files->concordance().sections(language, word))
        places.emplace_back(section.key, m_files->places(language, section));
    return places;
}
