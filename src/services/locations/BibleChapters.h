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
    /// Tells the Bible's file from the one it replaced; empty without such a Bible.
    virtual std::string printing(const std::string& translation) const = 0;
};

} // namespace lm
