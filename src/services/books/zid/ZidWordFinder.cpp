/*
 * Turns search terms and passages into calls on the reader of the book, and the nodes and word
 * positions it returns into WordHits. Searches for words, phrases and references all pass through
 * GetHits, which limits them to the chosen range; title searches add matches from the node names.
 * GetFlags reads the search parameters anew each time. Sections are node numbers throughout, and
 * they have to stay in ascending order for lists to be united.
 */
#include "books/zid/ZidWordFinder.h"

#include "locations/Versification.h"
#include "words/Matching.h"

// The base class is initialised first, so it gets its copy of the structure before the pointer is
// moved into the member.
CLMSearchWordFinderZID::CLMSearchWordFinderZID(const CCoreDeco& reader,
                                               std::shared_ptr<const CLMBookInformation> information,
                                               std::shared_ptr<const CLMZidBookStructure> structure)
    : CLMSearchWordFinder(std::move(information), structure)
    , m_reader(reader)
    , m_structure(std::move(structure))
{
}

WordHits CLMSearchWordFinderZID::FindWord(const QString& word, CLMSearchTerm::Kind kind)
{
    using Kind = CLMSearchTerm::Kind;
    // Other kinds of term find nothing here. The result of FindPhrase can be dereferenced
    // unchecked because the version below always returns a value.
    const bool isWord = kind == Kind::Word || kind == Kind::GreekWord || kind == Kind::HebrewWord;
    return isWord ? *FindPhrase({{word}}) : WordHits();
}

WordHits CLMSearchWordFinderZID::FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind)
{
    // Nothing is expanded here: the pattern reaches the reader's phrase search unchanged.
    return FindWord(pattern, kind);
}

/// Books and chapters may have no other title than their place, such as "Matthew 23".
SectionList CLMSearchWordFinderZID::FindInTitles(const QString& word)
{
    const lm::WordMatching matching{m_params.caseSensitive, m_params.diacritics};
    SectionList places;
    // Node 0 is left out. Counting upwards leaves the places sorted, as UniteSorted needs them.
    for (int node = 1; node < m_reader.TreeSize(); ++node) {
        if (m_reader.TreeNode(node) && ContainsWord(QString::fromStdString(m_reader.TreeName(node)), word, matching))
            places.push_back(node);
    }
    // These hits have been limited to the range by GetHits, so only the places from the loop still
    // need KeepInRange.
    const WordHits written = GetHits(m_reader.FindPhrase({{word}}, GetFlags() | FindFlag::Titles));
    return UniteSorted(written.sections, KeepInRange(places));
}

WordHits CLMSearchWordFinderZID::FindReferences(const std::vector<BCVRange>& passages, const CLMBookMap& map,
                                                const std::string&)
{
    const auto toZid = [&map](BCVRange range) {
        // Has to come first, because the test below is about the resolved verses. Verses 1 to 17
        // then become 0 to 17, while verse 1 alone stays as it is.
        map.ResolveRange(range);
        // A chapter from its first verse on includes what is about the whole of it, but this verse alone doesn't.
        if (range.start.v == 1 && range.start != range.end)
            range.start.v = 0;
        return RSyncRange{lm::zidPassage(range.start), lm::zidPassage(range.end)};
    };
    WordHits hits;
    for (const BCVRange& passage : passages) {
        std::vector<RSyncRange> own;
        // One passage may become several ranges in the book's own count. The reader gets these
        // together with the passage as it was asked for.
        std::ranges::transform(m_structure->InOwnNumbers(passage), std::back_inserter(own), toZid);
        const WordHits found = GetHits(m_reader.FindPassages(own, toZid(passage)));
        hits.sections = UniteSorted(hits.sections, found.sections);
        hits.words = UniteSorted(hits.words, found.words);
    }
    // Where a commentary explains several verses together, that is one hit.
    for (std::int32_t& section : hits.sections)
        section = m_structure->ParseAnchor(m_structure->GetAnchor(section), section).value_or(section);
    // Only equal neighbours are removed. If nodes 12, 13 and 14 share an anchor that leads to 12,
    // the loop makes them 12, 12, 12 and one remains. A node whose anchor leads nowhere keeps its
    // own number.
    hits.sections.erase(std::unique(hits.sections.begin(), hits.sections.end()), hits.sections.end());
    return hits;
}

std::optional<WordHits> CLMSearchWordFinderZID::FindPhrase(const std::vector<QStringList>& words)
{
    // The flag for red letters is added here and not in GetFlags, so a search in titles doesn't
    // get it.
    return GetHits(m_reader.FindPhrase(words, GetFlags().setFlag(FindFlag::RedLetters, m_params.jesusWords)));
}

// Walks through both lists once, and the position in the words only moves forward, so sections and
// words must both be ascending. A section owns the words from its own start up to the start of the
// next node: with starts at 100 and 140, words 100 to 139 are its own.
PositionTable CLMSearchWordFinderZID::GetWordsIn(const SectionList& sections, const PositionTable& words) const
{
    PositionTable found;
    auto word = words.begin();
    for (const std::int32_t section : sections) {
        const WordHit start{0, static_cast<std::int32_t>(m_reader.TreeIndx(section))};
        word = std::lower_bound(word, words.end(), start);
        // The last node before the glossary takes no end from the node behind it; its words run on
        // to the largest number.
        const bool isLast = section + 1 >= m_reader.TreeGlos();
        const WordHit end{0, isLast ? std::numeric_limits<std::int32_t>::max()
                                    : static_cast<std::int32_t>(m_reader.TreeIndx(section + 1))};
        for (; word != words.end() && *word < end; ++word)
            found.push_back(*word);
    }
    return found;
}

FindFlags CLMSearchWordFinderZID::GetFlags() const
{
    FindFlags flags;
    flags.setFlag(FindFlag::MatchCase, m_params.caseSensitive);
    flags.setFlag(FindFlag::MatchAccents, m_params.diacritics);
    flags.setFlag(FindFlag::ParentNodes, !IsBible()); // a chapter has its heading, a sermon may have its beginning
    return flags;
}

WordHits CLMSearchWordFinderZID::GetHits(const RFindInfo& found) const
{
    WordHits hits;
    for (const RFindList& hit : found.nodes)
        hits.sections.push_back(hit.node);
    hits.words.reserve(found.words.size());
    // The first part is 0 for every word, just as in the bounds that GetWordsIn compares with, so
    // the token position alone decides the order.
    for (const TokenPosition word : found.words)
        hits.words.push_back({0, static_cast<std::int32_t>(word)});
    return LimitToRange(std::move(hits));
}
