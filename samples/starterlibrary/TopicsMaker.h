#pragma once

#include "zidwriter/ZidWriter.h"

namespace lm
{

class EntryModule;

/// The pictures of maps that show a place, by its name.
using MapsOfPlaces = std::multimap<QString, QString>;

/// Makes a topical Bible: for each topic a page with the verses that speak of it, and for a place links to its maps.
ZidWriter makeTopicalBible(const ZidWriter::About& about, const EntryModule& topics, const MapsOfPlaces& maps);

} // namespace lm
