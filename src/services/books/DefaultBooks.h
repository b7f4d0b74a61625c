#pragma once

#include "library/Library.h"

#include <vector>

class CLMBookCache;
class CLMBookReference;

/// The books that fill a role in the program: what the user chose, else the library's first of that kind. Null when the
/// library has none. Window thread only, where the settings live.

LMLibrary::BookPtr FindLibraryBookOrFirst(LMLibrary::CLibrary& library, std::int32_t id, _EBookCategory category);

/// While its file is missing, as on a disk that isn't there today, the first one that the reader
/// compares, or any, whose file is there.
LMLibrary::BookPtr FindDefaultBible(LMLibrary::CLibrary& library);
/// Where to look for what the default one lacks: first those in its language, and among them what the reader compares.
std::vector<LMLibrary::BookPtr> GetOtherBibles(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindDefaultDictionary(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindDefaultGreekStrongDictionary(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindDefaultHebrewStrongDictionary(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindDefaultTopicalBook(LMLibrary::CLibrary& library);
/// The one among them that tells of what the reference names.
LMLibrary::BookPtr FindDefaultBookFor(LMLibrary::CLibrary& library, const CLMBookReference& reference);

// These are certain books, whatever the user chose.
LMLibrary::BookPtr FindIllustrationBook(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindMapBook(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindTaggedGreekNewTestament(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindGreekMorphologyText(LMLibrary::CLibrary& library);
LMLibrary::BookPtr FindLemmaDictionary(LMLibrary::CLibrary& library);

/// The ids of those books, in any edition, among which the user can choose for a role.
std::vector<std::int32_t> GetHebrewStrongDictionaryIds(LMLibrary::CLibrary& library);
std::vector<std::int32_t> GetGreekStrongDictionaryIds(LMLibrary::CLibrary& library);
std::vector<std::int32_t> GetTopicalBookIds(LMLibrary::CLibrary& library);

/// Enters the abbreviation of each Bible that the library lists without one. False when some can't be opened.
bool RefreshBibleCatalogueRecords(LMLibrary::CLibrary& library, CLMBookCache& books);
