#pragma once

#include "words/SearchParams.h"

namespace lm
{

// The passages that searches offer by name.
inline constexpr char wholeBible[] = "Genesis 1:1-Revelation 22:21";
inline constexpr char oldTestament[] = "Genesis 1:1-Malachi 4:6";
inline constexpr char newTestament[] = "Matthew 1:1-Revelation 22:21";

/// Reads what was typed. Passages are counted as in the Bible that the reader is at, when it is searched, else as in
/// the first that is.
SearchError PrepareSearch(CLMSearchParams& request);
/// Opens a window with all that the request finds in its books. False when it can't be searched for; the user then
/// knows why.
bool SearchBooks(CLMSearchParams request, const QString& query);
/// All places where the books have the word.
void SearchWord(const QString& word, std::vector<BookId> books, const QString& range = wholeBible);

/// Empty when the library has none.
std::vector<BookId> GetDefaultBible();
/// The books that the active window is about, else the default Bible.
std::vector<BookId> GetActiveBooks();
/// Those of all windows that show books.
std::vector<BookId> GetOpenBooks();

/// What is wrong with the request, and how to write it.
QString ExplainSearchError(SearchError error, const CLMSearchParams& request);

} // namespace lm
