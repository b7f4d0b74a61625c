#pragma once

#include "base/MemBuf.h"

class CLMAnnotationStore;
class CLMRssFeedStore;
class CLMRssLocation;
class CLMSearchLocation;
namespace lm
{
class SearchRuns;
}

/// Pages of what the user keeps.

/// A note; what a search run has found in it is marked. An empty page when there is no such note.
CLMMemBufPtr BuildAnnotationPage(const CLMSearchLocation& note, const CLMAnnotationStore& notes,
                                 const lm::SearchRuns& runs);

/// An item of a feed, whose text is HTML that nobody has checked: the head of the page forbids its scripts.
CLMMemBufPtr BuildRssItemPage(const CLMRssLocation& place, const CLMRssFeedStore& feeds);
