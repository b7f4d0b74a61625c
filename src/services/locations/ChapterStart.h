#pragma once

#include "locations/BibleReference.h"

#include <string>

class CLMBookMap;

namespace lm
{

/// Where a book opens for a place of another numbering: as CLMBookMap::InTranslation says, but at a chapter's first
/// verse where the chapters don't begin at the same one, as in Joel 3.
BCV startIn(const CLMBookMap& map, const BCV& place, const std::string& translation);

} // namespace lm
