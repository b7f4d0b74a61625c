#pragma once

#include "books/WordFinder.h"
#include "dodibooks/PageWords.h"
#include "dodibooks/WordIndex.h"
#include "volumectl/DiriDocument.h"

/// Searches in a DODI book: by its index, and in the text for what that doesn't tell, such as capitals.
class CLMSearchWordFinderDIRI : public CLMSearchWordFinder
{
public:
    CLMSearchWordFinderDIRI(DIRIDocument document, std::shared_ptr<const lm::WordIndex> index,
                            std::shared_ptr<const CLMBookInformation> information,
                            std::shared_ptr<const CLMBookStructure> structure);

    std::int32_t GetSectionCount() const override { return m_document.SectionCount(); }
    WordHits FindWord(const QString& word, CLMSearchTerm::Kind kind) override;
    WordHits FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind) override;
    SectionList FindInTitles(const QString& word) override;

protected:
    SectionList FindLinks(const std::vector<BCVRange>& passages) override;

private:
    lm::WordMatching Matching() const { return {m_params.caseSensitive, m_params.diacritics}; }
    using Look = std::vector<int> (lm::WordIndex::*)(lm::BookLanguage, const QString&, lm::WordMatching) const;
    WordHits FindInIndex(const QString& word, CLMSearchTerm::Kind kind, Look look);
    /// Where the words with these numbers stand, within the search range.
    WordHits GetHits(lm::BookLanguage language, const std::vector<int>& words) const;
    /// Drops hits that differ in letter case, or aren't words of Jesus, when the search wants them to be. Without a
    /// pattern, letter case doesn't matter.
    void CheckText(WordHits& hits, const QString& pattern = {});

    const DIRIDocument m_document;
    const std::shared_ptr<const lm::WordIndex> m_index;
    int m_block = -1; ///< whose words are these
    std::map<int, std::vector<lm::PageWord>> m_words;
};
