/*
 * Declares the search in ZID books, in which a section is a node of the book's tree and a word is
 * known by its position in the index. The reader supplies the raw hits, and the structure converts
 * passages and joins nodes that share an anchor.
 */
#pragma once

#include "books/WordFinder.h"
#include "books/zid/ZidBookStructure.h"

/// Searches in a ZID book, by the index that the file has.
class CLMSearchWordFinderZID : public CLMSearchWordFinder
{
public:
    CLMSearchWordFinderZID(const CCoreDeco& reader, std::shared_ptr<const CLMBookInformation> information,
                           std::shared_ptr<const CLMZidBookStructure> structure);

    // Counts all nodes, including node 0, since section numbers are node numbers.
    std::int32_t GetSectionCount() const override { return m_reader.TreeSize(); }
    WordHits FindWord(const QString& word, CLMSearchTerm::Kind kind) override;
    WordHits FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind) override;
    SectionList FindInTitles(const QString& word) override;
    WordHits FindReferences(const std::vector<BCVRange>& passages, const CLMBookMap& map,
                            const std::string& defaultTranslation) override;
    std::optional<WordHits> FindPhrase(const std::vector<QStringList>& words) override;
    PositionTable GetWordsIn(const SectionList& sections, const PositionTable& words) const override;

private:
    FindFlags GetFlags() const;
    WordHits GetHits(const RFindInfo& found) const;

    CCoreDeco m_reader;
    // The base class gets the same structure. It is kept here too under its full type, because
    // InOwnNumbers is particular to ZID books.
    const std::shared_ptr<const CLMZidBookStructure> m_structure;
};
