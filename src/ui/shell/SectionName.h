#pragma once

#include <QString>

#include <cstdint>

class CLMBookStructure;

/// The section's title as lists show it. Most Bibles have titles for their chapters only, and what stands in for those
/// of the verses is English: here it is "Römer 5:12", as on the page.
QString GetSectionName(const CLMBookStructure& structure, std::int32_t key);

/// That of the chapter or the item, of which the section is a part.
QString GetPageName(const CLMBookStructure& structure, std::int32_t key);
