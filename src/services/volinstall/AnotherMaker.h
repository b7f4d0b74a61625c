#pragma once

#include "books/Book.h"

namespace LMVolinstall
{

/// Two makers may have given their books one number. A new edition may have another title, and some other headings and
/// words, but not both another title and mostly other headings, or mostly other words beneath them: all Bibles have the
/// same headings, and all books for the days of the year.
bool isOfAnotherMaker(const CLMBook& one, const CLMBook& other);

} // namespace LMVolinstall
