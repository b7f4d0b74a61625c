#pragma once

#include "books/WordFinder.h"
#include "books/WordList.h"
#include "words/Matching.h"

namespace LMUserBook
{
class CLMUserBookManager;
}

/// Finds words in a user book.
class CLMSearchWordFinderDatabase : public CLMSearchWordFinder
{
public:
    CLMSearchWordFinderDatabase(std::shared_ptr<const CLMBookInformation> information,
                                std::shared_ptr<const LMUserBook::CLMUserBookManager> book, const CLMBookMap* map);

    std::int32_t GetSectionCount() const override;
    WordHits FindWord(const QString& word, CLMSearchTerm::Kind kind) override;
    WordHits FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind) override
    {
        return FindWord(pattern, kind);
    }
    SectionList FindInTitles(const QString& word) override;

private:
    SectionList FindLinks(const std::vector<BCVRange>& passages) override;
    lm::WordMatching GetMatching() const { return {m_params.caseSensitive, m_params.diacritics}; }
    /// Those of the hits in one section that have the letter case and accents asked for.
    PositionTable CheckInText(const QString& word, PositionTable hits) const;

    std::shared_ptr<const LMUserBook::CLMUserBookManager> m_book;
    const CLMBookMap* const m_map;
};

/// User books have no list of words to browse.
class CLMBookWordListDatabase : public CLMBookWordList
{
public:
    std::vector<int> GetLanguages() const override { return {1}; }
    int GetWordCount(int) const override { return 0; }
    QString GetWord(int, int) const override { return {}; }
};
