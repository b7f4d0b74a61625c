#pragma once

#include "zidwriter/ZidWriter.h"

namespace lm
{

class EntryModule;

/// Makes a topical Bible: for each topic a page with the places that speak of it.
ZidWriter makeTopicalBible(const ZidWriter::About& about, const EntryModule& topics);

} // namespace lm
