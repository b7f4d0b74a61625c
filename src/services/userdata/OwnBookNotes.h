#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class CLMAnnotationStore;
class CLMBook;

namespace lm
{

/// In the place of the printing in which a note was made: there is but one, which changes all the time.
inline constexpr char ownBook[] = "own";

/// A book that the reader writes keeps the keys of its items. But a colleague who has it, too, gives the same ones to
/// what he adds. So each note on it knows the name and some words of its item, and one that has come from elsewhere is
/// put where both are the same. Where there is no such item, it waits.
///
/// Called at the start, and whenever the library has changed or the book has been opened or has got new notes: an item
/// that is written later gets its notes then. `anew`: also the old ones learn what stands there now, before they go
/// out.
void followOwnBook(CLMAnnotationStore& notes, const CLMBook& book, bool anew = false);

/// How many of these notes have their items in the book, by what each knows of its own, and by its key.
std::ptrdiff_t countItems(const CLMBook& book, const std::vector<std::pair<std::string, std::int32_t>>& notes);

} // namespace lm
