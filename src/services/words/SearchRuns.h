#pragma once

#include "locations/Ids.h"
#include "words/SearchParams.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace lm
{

/// The searches that were run, as far as a page needs them to mark what was found. By itself it knows of none.
class SearchRuns
{
public:
    virtual ~SearchRuns() = default;

    /// What the run looked for; nothing when there is no such run.
    virtual std::optional<CLMSearchParams> request(RunKey /*run*/) const { return {}; }
    /// The numbers of the words found in the section, ascending. For notes the book is 0 and the section the note's id;
    /// books whose words are counted through the whole book have them all in section 0.
    virtual std::vector<std::int32_t> sectionHits(RunKey /*run*/, BookId /*book*/, std::int32_t /*section*/) const
    {
        return {};
    }
};

} // namespace lm
