/*
 * Both constructors write the address at once and hand it to the base class; without a book, the
 * id stays 0.
 */
#include "locations/GospelLocation.h"

#include "locations/InternalUrl.h"

CLMGospelLocation::CLMGospelLocation(CLMGospelPair pair)
    : CLMLocation(MakeGospelUrl(pair))
    , m_pair(pair)
{
}

CLMGospelLocation::CLMGospelLocation(lm::BookId book, CLMGospelPair pair)
    : CLMLocation(MakeGospelPlusUrl(book, pair))
    , m_pair(pair)
    , m_book(book)
{
}
