#pragma once

#include <QStringList>

class CLMAppPaths;

namespace lm
{

class Notices;

// The services of LM::CLMGlobalObjects, opened in the order in which they need each other. The answers tell the user
// what could not be opened; everything else works without it.

/// Why the program can't begin. Where only the drive of the library isn't there, openLibrary() asks for it.
QString findFolderProblem(const CLMAppPaths& paths);
/// All that a window needs to show a page. A new library takes in the books on the disk. The notices live as long as
/// the services: what fails later is told there.
QStringList openLibrary(Notices& notices);
/// The rest: numberings of verses, reading plans, notes and bookmarks.
QStringList openUserData(Notices& notices);

} // namespace lm
