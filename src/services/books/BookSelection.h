#pragma once

#include "core/Settings.h"
#include "library/Library.h"

/// The lists of books that the user ticks for the Bible, commentary, dictionary and comparison views. They lie in the
/// settings; here they are filled from the library.
namespace LMBookSelect
{

// Each adds all books of its kind, and ticks those that a new user starts with.
void InitBibleSelection(CLMBookSettings& settings, LMLibrary::CLibrary& library);
void InitSecondBibleSelection(CLMBookSettings& settings, LMLibrary::CLibrary& library);
void InitDictionarySelection(CLMBookSettings& settings, LMLibrary::CLibrary& library);
void InitCommentarySelection(CLMBookSettings& settings, LMLibrary::CLibrary& library);
void InitCompareSelection(CLMBookSettings& settings, LMLibrary::CLibrary& library);

/// Preferences go on with the edition of a book that the library has now.
void FollowEditions(CLMSettings& settings, LMLibrary::CLibrary& library);

/// Adds the Bibles, commentaries or dictionaries that the list lacks, not ticked. Entries of books that are gone stay.
void MergeCatalogue(CLMBookSettings& settings, LMLibrary::CLibrary& library, _EBookCategory category);

/// The ticked Bibles or dictionaries that the library has; a list that is empty is filled first. Other categories have
/// none.
std::vector<LMLibrary::BookPtr> GetSelection(CLMBookSettings& settings, LMLibrary::CLibrary& library,
                                             _EBookCategory category);
BookList GetCompareSelection(const CLMBookSettings& settings);

/// Adds the books of that category that the list lacks, not ticked.
void AppendNewBooksToSelection(BookList& selection, LMLibrary::CLibrary& library, _EBookCategory category);
/// Adds books, not ticked.
void AppendCatalogueBooksToSelection(BookList& selection, const std::vector<LMLibrary::BookPtr>& books);
void AppendCategoryToSelection(BookList& selection, LMLibrary::CLibrary& library, _EBookCategory category);
/// The ticked books that the library has in that category, in its order.
std::vector<LMLibrary::BookPtr> GetSelectedCatalogueBooks(LMLibrary::CLibrary& library, _EBookCategory category,
                                                          const BookList& selection);
BookList GetSelectedEntries(const BookList& selection);

} // namespace LMBookSelect
