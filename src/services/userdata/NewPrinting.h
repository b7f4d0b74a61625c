#pragma once

#include <string>

class CLMAnnotationStore;
class CLMBook;

namespace lm
{

/// Takes the reader's notes, bookmarks and highlights along when a book has been printed anew: each goes to the section
/// that is about the same, and there to the same words. Called in the window's thread whenever a book has been opened
/// or has got new marks, of which it then keeps in mind what they stand at. Each printing has another name.
///
/// Older programs didn't note with what words a section begins. Of their many marks, each call looks at some, while the
/// reader is at work; true when others wait.
bool followNewPrinting(CLMAnnotationStore& marks, const CLMBook& book, const std::string& printing);

} // namespace lm
