/*
 * Settles what a translation is called in the library, and whose verse numbers a book follows.
 */
#include "books/BookInformation.h"

#include "locations/BibleChapters.h"
#include "locations/BookLookup.h"
#include "locations/Versification.h"

lm::BookFacts lm::asInLibrary(BookFacts facts)
{
    if (facts.category == ebcBibles && !facts.abbreviation.empty())
        facts.abbreviation = BookLookup::current().translation(facts.id, facts.abbreviation);
    return facts;
}

std::string numberingOf(const CLMBookInformation& book, const CLMBookMap* map)
{
    const std::string& translation = book.GetAbbreviation();
    // Only a commentary whose map lacks its translation counts under a name made from its own id;
    // without a map the translation decides.
    if (book.GetCategory() == ebcCommentaries && map && !map->Lists(translation))
        return lm::nameCounting(book.GetBookId());
    return translation.empty() ? CLMBookMap::usualNumbering : translation;
}
