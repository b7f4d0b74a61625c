#pragma once

#include "books/Book.h"
#include "library/Library.h"

#include <string>
#include <vector>

namespace LMVolinstall
{

/// References, links and the names of books go by the name of a translation. So a Bible gets another one, such as
/// "LUT-2", when the library has, or ever had, one with the same abbreviation that counts its verses otherwise.
QString nameTranslation(LMLibrary::CLibrary& library, const CLMBook& bible);

/// What is written with the name of a translation counts like the first Bible that had it: false when this one doesn't.
bool keepCounting(LMLibrary::CLibrary& library, const std::string& translation, std::vector<BCV> lastVerses);

/// Whether it is such a name for that abbreviation.
bool isNamedAfter(const std::string& name, const std::string& abbreviation);

} // namespace LMVolinstall
