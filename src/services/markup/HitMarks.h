#pragma once

#include "locations/BibleReference.h"

#include <string>
#include <vector>

/// Marks what a search has found in the texts that the user writes: sections of user books, and notes. HTML in UTF-8.

/// Marks the words with these numbers, which ascend; lm::HtmlWords counts them.
std::string MarkPlainWordHits(const std::string& html, const std::vector<std::int32_t>& words);

/// Marks the links that lead into one of the passages.
std::string MarkReferenceHits(const std::string& html, const std::vector<BCVRange>& passages);
