#pragma once

#include "locations/BibleReference.h"

#include <cstdint>
#include <string>
#include <vector>

class CLMBookMap;

/// References as readers see them, in UTF-8: "John 3:16-18". Books are called as in the reference's translation; when
/// it names none, as in the default Bible. An empty reference gives no text.
///
/// With full names a chapter or a book stands for its first verse ("John 3:1"); with short names it stays what it is
/// ("Jn 3").

std::string FormatBCV(const CLMBookMap& map, const BCV& verse);
std::string FormatBCVEx(const CLMBookMap& map, const BCV& verse, bool shortNames);
std::string FormatBCVRange(const CLMBookMap& map, const BCVRange& range);
/// "Genesis 1-3; Matthew 1".
std::string FormatBCVRanges(const CLMBookMap& map, const std::vector<BCVRange>& ranges);
std::string FormatBCVRangeEx(const CLMBookMap& map, const BCVRange& range, bool shortNames);
/// The name of the book alone.
std::string FormatReadingRange(const CLMBookMap& map, const BCV& verse);

/// A chapter or verse of 0 is left out.
std::string FormatReferenceText(const std::string& book, std::uint32_t chapter, std::uint32_t verse);
std::string FormatChapterVerse(std::uint32_t chapter, std::uint32_t verse);
