#pragma once

#include "base/MemBuf.h"

#include <QString>

class CLMAnnotationStore;
class CProgressWnd;

namespace lm
{

class ResultModel;

/// All hits with their texts as one page, to copy or to print, under the name of the search. It names the books that
/// couldn't be opened. Null when the user cancels, or nothing was found.
CLMMemBufPtr makeResultsPage(const ResultModel& results, const QString& search, const CLMAnnotationStore& notes,
                             CProgressWnd& progress);

} // namespace lm
