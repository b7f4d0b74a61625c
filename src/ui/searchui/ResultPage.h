#pragma once

#include "base/MemBuf.h"

class CLMAnnotationStore;
class CLMSearchParams;
class CProgressWnd;

namespace lm
{

class ResultModel;

/// All hits with their texts as one page, to copy or to print. It names the books that couldn't be opened. Null when
/// the user cancels, or nothing was found.
CLMMemBufPtr makeResultsPage(const ResultModel& results, const CLMSearchParams& request,
                             const CLMAnnotationStore& notes, CProgressWnd& progress);

} // namespace lm
