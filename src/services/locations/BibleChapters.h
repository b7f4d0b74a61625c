#pragma once

#include "locations/BibleReference.h"

#include <string>
#include <vector>

namespace lm
{

/// How the Bibles of the library are divided. A BookLookup that can tell is one of these, too; any thread may ask.
class BibleChapters
{
public:
    virtual ~BibleChapters() = default;

    /// The last verse of each chapter, in the Bible's own numbers; empty when the library has no such Bible.
    virtual std::vector<BCV> lastVerses(const std::string& translation) const = 0;
    /// Another one once the Bible was replaced; null as long as it isn't open.
    virtual const void* bible(const std::string& translation) const = 0;
};

} // namespace lm
