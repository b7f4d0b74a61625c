#pragma once

#include "words/SearchParams.h"
#include "words/SortedLists.h"

#include <memory>

class CLMBookInformation;
class CLMBookMap;
class CLMBookStructure;

/// Where something stands in a book: the sections that hold it, and the words to mark in them. Not every search knows
/// the words. Some books number their words right through; those all count as words of section 0.
struct WordHits {
    SectionList sections;
    PositionTable words;

    /// Words of books that count them section by section.
    static WordHits Of(PositionTable words);
};

/// Searches one book for one term at a time; the caller combines the hits. What a kind of book can't look for, it
/// doesn't find. For one thread: every search has a finder of its own.
class CLMSearchWordFinder
{
public:
    virtual ~CLMSearchWordFinder() = default;
    CLMSearchWordFinder(const CLMSearchWordFinder&) = delete;
    CLMSearchWordFinder& operator=(const CLMSearchWordFinder&) = delete;

    /// What the search asks for beside its words: letter case, accents, words of Jesus.
    void SetParams(CLMSearchParams params) { m_params = std::move(params); }
    /// Limits the search to some passages. Books other than Bibles are searched whole, as all are without passages.
    virtual void SetSearchRange(const std::vector<BCVRange>& scope);
    /// Those of the sections that are searched.
    virtual SectionList KeepInRange(const SectionList& sections) const;
    /// Those of the hits that lie in the sections that are searched.
    WordHits LimitToRange(WordHits hits) const;
    /// One more than the highest number of a section.
    virtual std::int32_t GetSectionCount() const = 0;

    virtual WordHits FindWord(const QString& word, CLMSearchTerm::Kind kind) = 0;
    /// A word with "*" and "?".
    virtual WordHits FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind) = 0;
    virtual SectionList FindInTitles(const QString& word) = 0;
    /// The passages themselves, and whatever links to them. The words there that name their books are hits; books
    /// without a translation of their own use the names that the map has for the default Bible's.
    virtual WordHits FindReferences(const std::vector<BCVRange>& passages, const CLMBookMap& map,
                                    const std::string& defaultTranslation);
    /// Words that follow each other; for each of them several may be given, of which any will do. Nothing when the
    /// finder leaves this to the caller, who then looks for one word after the other.
    virtual std::optional<WordHits> FindPhrase(const std::vector<QStringList>&) { return {}; }
    /// Those of the words that stand in the sections.
    virtual PositionTable GetWordsIn(const SectionList& sections, const PositionTable& words) const;

protected:
    /// Notes have neither of the two, and are searched whole.
    explicit CLMSearchWordFinder(std::shared_ptr<const CLMBookInformation> information = nullptr,
                                 std::shared_ptr<const CLMBookStructure> structure = nullptr);

    /// The sections with a link into one of the passages, whatever its text says.
    virtual SectionList FindLinks(const std::vector<BCVRange>&) { return {}; }

    bool IsBible() const;

    CLMSearchParams m_params;

private:
    /// From the first section to the last.
    using Sections = std::pair<std::int32_t, std::int32_t>;

    std::optional<std::int32_t> FindSection(const BCV& verse) const;
    std::optional<std::int32_t> FindStart(const BCV& verse) const;
    std::int32_t FindHeading(const BCV& verse, std::int32_t section) const;
    std::int32_t FindLastWords(std::int32_t section) const;

    std::shared_ptr<const CLMBookInformation> m_information;
    std::shared_ptr<const CLMBookStructure> m_structure;
    std::vector<Sections> m_range;
};
