/*
 * Holds what searches in a book have in common: the range of sections to search, the match of
 * words to sections and the search for references to a passage. SetSearchRange turns passages into
 * pairs of first and last section, and KeepInRange and LimitToRange go by the pairs that were set
 * last. Lists of sections and tables of words are walked side by side, which needs both in
 * ascending order of section.
 */
#include "books/WordFinder.h"

#include "books/BookInformation.h"
#include "books/BookStructure.h"
#include "locations/BookLookup.h"
#include "locations/Versification.h"

#include <set>

namespace
{

constexpr std::uint32_t revelation = 66;

void addSections(SectionList& sections, std::int32_t first, std::int32_t last)
{
    for (; first <= last; ++first)
        sections.push_back(first);
}

void sortOnce(SectionList& sections)
{
    // Equal sections must be neighbours before unique can drop them.
    std::sort(sections.begin(), sections.end());
    sections.erase(std::unique(sections.begin(), sections.end()), sections.end());
}

void unite(WordHits& hits, const WordHits& others)
{
    hits.sections = UniteSorted(hits.sections, others.sections);
    hits.words = UniteSorted(hits.words, others.words);
}

} // namespace

WordHits WordHits::Of(PositionTable words)
{
    WordHits hits;
    // Expects the words grouped by section, since only a repeat of the last section is dropped.
    for (const WordHit& word : words) {
        if (hits.sections.empty() || hits.sections.back() != word.section)
            hits.sections.push_back(word.section);
    }
    hits.words = std::move(words);
    return hits;
}

CLMSearchWordFinder::CLMSearchWordFinder(std::shared_ptr<const CLMBookInformation> information,
                                         std::shared_ptr<const CLMBookStructure> structure)
    : m_information(std::move(information))
    , m_structure(std::move(structure))
{
}

bool CLMSearchWordFinder::IsBible() const
{
    return m_information && m_structure && m_information->GetCategory() == ebcBibles;
}

void CLMSearchWordFinder::SetSearchRange(const std::vector<BCVRange>& scope)
{
    constexpr std::int32_t end = std::numeric_limits<std::int32_t>::max();
    m_range.clear();
    // An empty scope means the whole book, and so does any scope in a book that isn't a Bible.
    if (scope.empty() || !IsBible())
        m_range.emplace_back(0, end);
    for (const auto& [start, stop] : IsBible() ? scope : std::vector<BCVRange>()) {
        // A Bible that lacks some of the books is searched in the others.
        auto first = FindStart(start);
        // For books 1 to 45 in a text that begins with 40, this tries 2, 3 and so on until 40
        // answers.
        for (std::uint32_t book = start.b + 1; !first && book <= stop.b; ++book)
            first = FindSection({book, 1, 1});
        auto last = FindSection(stop);
        // Where the end is absent, the range stops above the headings of the next book that is
        // there; if none follows, it stays open.
        for (std::uint32_t book = stop.b + 1; !last && book <= revelation; ++book) {
            if (const auto next = FindSection({book, 1, 1}))
                last = FindHeading({book, 1, 1}, *next) - 1;
        }
        // A passage without any section adds no range, and with no range at all KeepInRange keeps
        // nothing.
        if (first)
            m_range.emplace_back(FindHeading(start, *first), last ? FindLastWords(*last) : end);
    }
}

SectionList CLMSearchWordFinder::KeepInRange(const SectionList& sections) const
{
    // With one range around the first and the last section of a sorted list, all between them lie
    // in it, too.
    if (m_range.size() == 1 && !sections.empty() && m_range.front().first <= sections.front() &&
        m_range.front().second >= sections.back())
        return sections;
    SectionList kept;
    std::ranges::copy_if(sections, std::back_inserter(kept), [this](std::int32_t section) {
        return std::ranges::any_of(
            m_range, [section](const Sections& range) { return range.first <= section && section <= range.second; });
    });
    return kept;
}

WordHits CLMSearchWordFinder::LimitToRange(WordHits hits) const
{
    SectionList kept = KeepInRange(hits.sections);
    if (kept.size() == hits.sections.size())
        return hits;
    PositionTable words = GetWordsIn(kept, hits.words);
    return {std::move(kept), std::move(words)};
}

/// What stands above a verse belongs to it, such as the title of a psalm, and the names of chapter and book above their
/// first one.
std::int32_t CLMSearchWordFinder::FindHeading(const BCV& verse, std::int32_t section) const
{
    const auto isAbove = [&](const BCV& start, std::int32_t heading) {
        if (start.b != verse.b)
            return false;
        if (start.v != 0)
            return start.c == verse.c && start.v == verse.v && m_structure->IsHeading(heading);
        return verse.v <= 1 && (start.c == verse.c || (start.c == 0 && verse.c == 1));
    };
    std::int32_t first = section;
    // From 3:1 this goes back over its headings and the name of chapter 3 and stops at the verses
    // of chapter 2; from 3:2 the chapter's name is no longer taken in.
    while (--section > 0) {
        const auto reference = m_structure->GetReference(section);
        if (reference->GetKind() != CLMBookReference::Kind::Verses)
            continue;
        if (!isAbove(reference->GetRange().start, section))
            break;
        first = section;
    }
    return first;
}

/// What stands below the last verse of a letter, such as where it was written, belongs to it.
std::int32_t CLMSearchWordFinder::FindLastWords(std::int32_t section) const
{
    const BCV verse = m_structure->GetReference(section)->GetRange().start;
    // A heading that bears another verse ends this, as it doesn't belong to the one above.
    while (verse.v != 0 && m_structure->IsHeading(section + 1) &&
           m_structure->GetReference(section + 1)->GetRange().start == verse)
        ++section;
    return section;
}

PositionTable CLMSearchWordFinder::GetWordsIn(const SectionList& sections, const PositionTable& words) const
{
    PositionTable found;
    auto section = sections.begin();
    // One pass over both lists. The section isn't moved on after a hit, because more of its words
    // may follow.
    for (const WordHit& word : words) {
        while (section != sections.end() && *section < word.section)
            ++section;
        if (section == sections.end())
            break;
        if (*section == word.section)
            found.push_back(word);
    }
    return found;
}

std::optional<std::int32_t> CLMSearchWordFinder::FindSection(const BCV& verse) const
{
    return m_structure->FindKey(CLMBookReference(verse), true);
}

/// A passage whose first verse is left out doesn't begin with the one before.
std::optional<std::int32_t> CLMSearchWordFinder::FindStart(const BCV& verse) const
{
    const auto section = FindSection(verse);
    // If an absent verse 37 is answered with the section of 36, the passage starts right behind
    // that section.
    return section && m_structure->IsLeftOut(verse) ? *section + 1 : section;
}

WordHits CLMSearchWordFinder::FindReferences(const std::vector<BCVRange>& passages, const CLMBookMap& map,
                                             const std::string& defaultTranslation)
{
    std::set<std::uint32_t> books;
    for (const auto& [start, end] : passages) {
        for (std::uint32_t book = start.b; book <= end.b; ++book)
            books.insert(book);
    }
    const bool isNamed = IsBible() && !m_information->GetAbbreviation().empty();
    std::string translation = isNamed ? m_information->GetAbbreviation() : defaultTranslation;
    if (map.GetBookList(translation).empty())
        translation = "KJV"; // whose names queries use

    WordHits named;
    for (const std::uint32_t book : books) {
        for (const std::string& name : map.GetBookNames(translation, book)) {
            // "1 John" is two words.
            unite(named, FindWord(QString::fromStdString(name).section(u' ', -1), CLMSearchTerm::Kind::Word));
        }
    }

    WordHits hits;
    hits.sections = FindLinks(passages);
    // Names of the books are marked only in sections that link to the passages. This comes before
    // the Bible's own verses are added, as these can stand out of order until sortOnce has run.
    hits.words = GetWordsIn(hits.sections, named.words);
    if (isNamed) {
        for (const BCVRange& passage : passages) {
            // One passage may become several where the translation numbers its verses otherwise;
            // each is looked up by that numbering.
            for (BCVRange& own : map.InTranslation(passage, translation)) {
                map.ResolveRange(own);
                const auto first = FindStart(own.start);
                const auto last = FindSection(own.end);
                if (first && last)
                    addSections(hits.sections, *first, *last);
            }
        }
        sortOnce(hits.sections);
    }
    return hits;
}
