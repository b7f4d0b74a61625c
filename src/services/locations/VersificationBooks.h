#pragma once

#include <cstdint>

/// The books of the Bible have one numbering throughout the program, that of DODI books: 1 to 66 from Genesis to
/// Revelation, and above them the deuterocanonical books and other forms of books, such as a Daniel of 14 chapters.
/// ZID books count otherwise: the deuterocanonical books are 40 to 57, Matthew is 58.
namespace lm
{

/// 0 for what is no book of the Bible: months, title pages, chapters of a novel.
std::uint32_t bookOfZid(std::uint32_t zidBook);
/// The number in ZID books; other forms of a book have the number of that book. 0 when there is none.
std::uint32_t zidOfBook(std::uint32_t book);

} // namespace lm
