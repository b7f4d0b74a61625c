#pragma once

class CLMAnnotationStore;
class CLMBook;

namespace lm
{

/// Takes the reader's notes, bookmarks and highlights along when a book has been printed anew and its sections have
/// other keys: each goes to the section that is about the same. Called whenever a book has been opened or has got new
/// ones, of which it then keeps in mind what their sections are about.
void followNewPrinting(CLMAnnotationStore& marks, const CLMBook& book);

} // namespace lm
