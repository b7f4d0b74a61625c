#pragma once

#include "books/Book.h"

namespace lm
{

/// The text of a book's place as a page, or as the part of one that the request asks for. What is no place of the book
/// itself, such as a hit of a search, has a plain frame. Null for an empty text.
CLMMemBufPtr frameBookText(const QByteArray& text, const CLMLocation& location, const CLMBookInformation& book,
                           CLMPageRequest request);

} // namespace lm
