#pragma once

#include "base/MemBuf.h"
#include "locations/Ids.h"

#include <string>

class CLMBookCache;
class CLMLocation;
enum class SyncType;
namespace LMLibrary
{
class CLibrary;
}

/// Pages about books of the library.

/// What a book has at a place, for the information panes. Empty, never null, when it has nothing.
CLMMemBufPtr BuildBookInfoPage(const CLMLocation& place, LMLibrary::CLibrary& library, CLMBookCache& books);

/// What the catalogue knows of a book, and what the book says about itself when it can be opened. Null for a book that
/// the catalogue lacks.
CLMMemBufPtr BuildBookPropertiesPage(lm::BookId id, LMLibrary::CLibrary& library, CLMBookCache& books);

/// "Verse", "Word" …
std::string GetSyncTypeName(SyncType type);
