#include "voldata/DodiBook.h"

#include "voldata/BookText.h"
#include "voldata/Concordance.h"
#include "voldata/SectionsIndex.h"
#include "voldata/SyncIndex.h"

#include <mutex>

using namespace lm::dodi;

/// Nothing changes here after opening but the concordance, which the first search reads.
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
        std::call_once(m_isRead, [this] {
            m_concordance.emplace(IndexFile(m_folder, QStringLiteral("concord.idx"), text.version()),
                                  sections.sectionCount());
        });
        return *m_concordance;
    }

    const BookText text;
    const SyncIndex sync;
    const SectionsIndex sections;

private:
    const QString m_folder;
    mutable std::once_flag m_isRead;
    mutable std::optional<Concordance> m_concordance;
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

QByteArray cDodiBook::GetViewableArea(int block) const
{
    return m_files->text.page(block);
}

std::optional<int> cDodiBook::GetVSyncKey(int book, int chapter, int verse) const
{
    return m_files->sync.section(book, chapter, verse);
}

std::vector<std::pair<QString, int>> cDodiBook::GetSyncKeys() const
{
    return m_files->sync.keys();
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
    std::vector<int> keys;
    std::ranges::transform(m_files->concordance().sections(language, word), std::back_inserter(keys),
                           &Concordance::Section::key);
    return keys;
}

std::vector<int> cDodiBook::GetWordPositionList(quint16 language, int word, int section) const
{
    const auto sections = m_files->concordance().sections(language, word);
    const auto found = std::ranges::find(sections, section, &Concordance::Section::key);
    return found == sections.end() ? std::vector<int>() : m_files->concordance().positions(language, *found);
}

std::vector<std::pair<int, std::vector<int>>> cDodiBook::GetWordPlaces(quint16 language, int word) const
{
    std::vector<std::pair<int, std::vector<int>>> places;
    for (const auto& section : m_files->concordance().sections(language, word))
        places.emplace_back(section.key, m_files->concordance().positions(language, section));
    return places;
}
