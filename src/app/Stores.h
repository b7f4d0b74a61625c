#pragma once

#include <QStringList>

namespace lm
{

class SearchRuns;

// The services of LM::CLMGlobalObjects, opened in the order in which they need each other. The answers tell the user
// what could not be opened; everything else works without it.

/// All that a window needs to show a page. A new library takes in the books on the disk.
QStringList openLibrary();
/// The rest: numberings of verses, reading plans, notes and bookmarks.
QStringList openUserData();

/// The searches whose hits are marked in books and notes.
const SearchRuns& searchRuns();

} // namespace lm
