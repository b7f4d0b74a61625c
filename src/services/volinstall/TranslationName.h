#pragma once

#include "books/BookFactory.h"
#include "library/Library.h"

#include <string>

namespace LMVolinstall
{

/// References, links and the names of books go by the name of a translation. So a Bible gets another one, such as
/// "LUT-2", when the library has one with the same abbreviation that counts its verses otherwise.
QString nameTranslation(LMLibrary::CLibrary& library, const CLMBookFactory& factory, const CLMBook& bible);

/// Whether it is such a name for that abbreviation.
bool isNamedAfter(const std::string& name, const std::string& abbreviation);

} // namespace LMVolinstall
