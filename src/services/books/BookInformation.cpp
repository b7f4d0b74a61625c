#include "books/BookInformation.h"

#include "locations/BibleChapters.h"
#include "locations/Versification.h"

std::string numberingOf(const CLMBookInformation& book, const CLMBookMap* map)
{
    const std::string& translation = book.GetAbbreviation();
    if (book.GetCategory() == ebcCommentaries && map && !map->Lists(translation))
        return lm::nameCounting(book.GetBookId());
    return translation.empty() ? CLMBookMap::usualNumbering : translation;
}
