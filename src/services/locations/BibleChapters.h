#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lm
{

/// How the Bibles of the library are divided. A BookLookup that can tell is one of these, too; any thread may ask.
class BibleChapters
{
public:
    virtual ~BibleChapters() = default;

    /// The last verse of each chapter, in the Bible's own numbers; empty when the library never had such a Bible.
    virtual std::vector<BCV> lastVerses(const std::string& translation) const = 0;
    /// Tells the Bible's file from the one it replaced; empty when nothing is known of such a Bible.
    virtual std::string printing(const std::string& translation) const = 0;
    /// What somebody else knows of a Bible that may not be here.
    virtual void learn(const std::string& /*translation*/, const std::vector<BCV>& /*lastVerses*/) const {}
};

/// What the way is called in which one book alone counts: the volumes of a commentary have one abbreviation, or none.
std::string nameCounting(BookId book);
/// The book that is meant; nothing for the name of a translation.
std::optional<BookId> findCountingBook(std::string_view name);

/// The last verses of chapters as a line of text, which outlives the Bible: "1:31,25,24;2:22,25".
std::string writeLastVerses(const std::vector<BCV>& ends);
std::vector<BCV> readLastVerses(std::string_view text);

} // namespace lm
