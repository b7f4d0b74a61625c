#pragma once

#include "locations/Ids.h"
#include "userdata/Outline.h"
#include "userdata/SameSections.h"

#include <optional>
#include <string>

class CLMAnnotationStore;
class CLMBook;

namespace lm
{

/// Takes the reader's notes, bookmarks and highlights along when a book has been printed anew: each goes to where its
/// section is now, and there to the same words. Called in the window's thread whenever a book has been opened or has
/// got new marks, of which it then keeps in mind what they stand at. Each printing has another name.
///
/// True while the store lacks the outline of this printing, without which the next one can only go by numbers and
/// titles.
bool followNewPrinting(CLMAnnotationStore& marks, const CLMBook& book, const std::string& printing);

/// What stands where in a printing of a book. Read once, and then kept with its marks.
Outline outlineOf(CLMAnnotationStore& marks, const CLMBook& book, const std::string& printing);

/// Where the sections of a former printing are now. Nothing where nobody has kept what stood in that, which may have
/// been another edition.
std::optional<SameSections> findFormerSections(CLMAnnotationStore& marks, BookId edition, const std::string& former,
                                               const CLMBook& book, const std::string& printing);

} // namespace lm
