#pragma once

#include "books/Book.h"

#include <functional>

class CLMBookMap;
class CLMSearchParams;

namespace lm
{

/// Opens a book of the library; null when it can't be.
using FindBook = std::function<CLMBookPtr(BookId)>;

} // namespace lm

/// The text of a section that a search for a subject has found: each link to a passage becomes the passage itself, in
/// the first of the Bibles that the search names. Without one the text stays as it is. HTML in UTF-8.
QByteArray BuildVerseListPage(const CLMSearchParams& request, const QByteArray& text, const lm::FindBook& findBook,
                              const CLMBookMap& map);
