#pragma once

#include "voldata/IndexFile.h"

#include <vector>

namespace lm::dodi
{

/// The words of a book by language, each with the sections where it stands, and its places there.
class Concordance
{
public:
    Concordance(IndexFile file, int sections);

    std::vector<quint16> languages() const;
    int wordCount(quint16 language) const;
    QString word(quint16 language, int index) const;

    struct Section {
        int key = 0;
        quint32 positions = 0; ///< where their list stands
    };
    std::vector<Section> sections(quint16 language, int word) const;
    /// No more than the section has words: damaged lists seem endless.
    std::vector<int> positions(quint16 language, const Section& section, int words) const;

private:
    const Language* find(quint16 language) const;
    template <class Record>
    Record wordRecord(const Language& language, int index) const;
    std::vector<Section> plainSections(const Word& word, qint64 keys) const;
    std::vector<Section> packedSections(const GolombWord& word, qint64 keys) const;

    IndexFile m_file;
    int m_sections;
    bool m_packed = false;
    quint32 m_keyRange = 0; ///< of packed lists
    std::vector<Language> m_languages;
};

} // namespace lm::dodi
