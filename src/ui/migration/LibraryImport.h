#pragma once

#include "migration/ImportReport.h"

class CLMAppPaths;
class CLMBookFactory;
class ILMProgressHandler;
namespace LMLibrary
{
class CLibrary;
}

namespace lm
{

/// The reader's own books that a folder is or holds: their folders.
QStringList findOwnBooks(const QString& folder);

/// Copies the books of another catalogue into the library, with their titles and folders. What the library has already
/// stays as it is. In the place of a catalogue, a folder gives its own books. Any thread may call it.
ImportPart importLibrary(const QString& catalogue, LMLibrary::CLibrary& library, const CLMBookFactory& factory,
                         const CLMAppPaths& paths, ILMProgressHandler& progress);

/// The books of another catalogue by their numbers there, with those that they have here, or would get if they came.
/// For notes that come without them. Own books of which only an earlier state is here are left out, and of a folder
/// with own books all that aren't here.
std::map<std::int32_t, std::int32_t> findBookNumbers(const QString& catalogue, LMLibrary::CLibrary& library,
                                                     const CLMBookFactory& factory, const CLMAppPaths& paths);

} // namespace lm
