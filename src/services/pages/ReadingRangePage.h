#pragma once

#include "base/MemBuf.h"

class CLMBookCache;
class CLMBookMap;
class CLMDrpRangeLocation;

/// A day's reading in the Bible of its plan, or in the translations that the user prefers for readings: one below
/// another or side by side, as in the parallel view. Null when none of them has the passage.
CLMMemBufPtr BuildReadingRangePage(const CLMDrpRangeLocation& reading, CLMBookCache& books, const CLMBookMap& map);
