/*
 * Gives locations their addresses in two ways. Glossary, info, quick definition, map and
 * morphology locations make theirs from their fields at each GetURL(), while parallel and reading
 * plan locations make it once, in the constructor, and leave it to the base class. These last two
 * also fill in how their verses are numbered, but only in the fields, after the address is made.
 */
#include "locations/LocationKinds.h"

#include "locations/InternalUrl.h"
#include "locations/Versification.h"

CLMGlossaryLocation::CLMGlossaryLocation(lm::BookId book, std::int32_t entry, std::string word)
    : m_book(book)
    , m_entry(entry)
    , m_word(std::move(word))
{
}

std::string CLMGlossaryLocation::GetURL() const
{
    // Made with the simple style, whatever SetContent() has set.
    return MakeGlossaryUrl(m_book, m_entry, m_word, CLMSimpleContent());
}

CLMInfoLocation::CLMInfoLocation(std::string target, std::string anchor, std::string_view style)
    : m_target(std::move(target))
    , m_anchor(std::move(anchor))
{
    SetContent(MakeContentStyle(style));
}

std::string CLMInfoLocation::GetURL() const
{
    return MakeInfoUrl(m_target, m_anchor, CLMSimpleContent());
}

std::string CLMQuickDefineLocation::GetURL() const
{
    return MakeQuickDefineUrl(m_word, m_strongsNumber, CLMSimpleContent());
}

namespace
{

/// The addresses of parallel pages and of readings don't say how they count.
BCV countedAsUsual(BCV verse)
{
    // A BCV without a book, as for a parallel location given by a word alone, keeps its empty
    // translation.
    if (verse.b && verse.translation.empty())
        verse.translation = CLMBookMap::usualNumbering;
    return verse;
}

} // namespace

// The base class is initialised before the members, so the address is made before the verse is
// moved from.
CLMParallelLocation::CLMParallelLocation(BCV verse)
    : CLMLocation(MakeParallelUrl(verse))
    , m_BCV(countedAsUsual(std::move(verse)))
    , m_lBookId(-1)
{
}

CLMParallelLocation::CLMParallelLocation(lm::BookId book, BCV verse, std::string word)
    : CLMLocation(MakeParallelPlusUrl(book, verse, word))
    , m_BCV(countedAsUsual(std::move(verse)))
    , m_word(std::move(word))
    , m_lBookId(book)
{
}

CLMParallelLocation::CLMParallelLocation(lm::BookId book, std::string word)
    : CLMParallelLocation(book, BCV(), std::move(word))
{
}

std::string CLMMapLocation::GetURL() const
{
    return MakeMapUrl(m_latitude, m_longitude, m_zoom, m_interactive, m_place);
}

std::string CLMMorphoLocation::GetURL() const
{
    return MakeMorphoUrl(m_inflected, m_code, m_lemma);
}

CLMDrpRangeLocation::CLMDrpRangeLocation(std::vector<BCVRange> passages, lm::BookId book,
                                         std::vector<std::int32_t> furtherBooks)
    : CLMLocation(MakeDrpRangeUrl(passages, book))
    , m_passages(std::move(passages))
    , m_book(book)
    , m_furtherBooks(std::move(furtherBooks))
{
    // The address was made from the passages as they came; this changes the kept ones only.
    for (BCVRange& passage : m_passages)
        passage = {countedAsUsual(std::move(passage.start)), countedAsUsual(std::move(passage.end))};
}
