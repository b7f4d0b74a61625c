#pragma once

#include "locations/Ids.h"
#include "locations/Location.h"

/// An event of the gospel harmony, and one of the passages that tell it.
struct CLMGospelPair {
    friend bool operator==(const CLMGospelPair&, const CLMGospelPair&) = default;

    std::int32_t section = 0;
    std::int32_t entry = 0; ///< -1: all of them
};

/// A place in the gospel harmony, or in that of a parallel book.
class CLMGospelLocation : public CLMLocation
{
public:
    explicit CLMGospelLocation(CLMGospelPair pair);
    CLMGospelLocation(lm::BookId book, CLMGospelPair pair);

    const CLMGospelPair& GetPair() const { return m_pair; }
    /// 0 for the program's own harmony.
    lm::BookId GetBookId() const { return m_book; }

private:
    CLMGospelPair m_pair;
    lm::BookId m_book;
};
