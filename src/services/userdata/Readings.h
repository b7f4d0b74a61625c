#pragma once

#include "locations/BibleReference.h"

#include <span>
#include <vector>

namespace lm
{

using Verses = std::span<const BCV>;

/// Cuts verses into parts of like length, where a chapter ends if one does so nearby. No part is empty as long as there
/// are enough verses.
std::vector<Verses> splitReadings(Verses verses, int parts);

} // namespace lm
