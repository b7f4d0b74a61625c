/*
 * Unpacks a book's package into its own temporary folder and opens it there.
 */
#include "dodibooks/ZippedBook.h"

#include "library/BookPackage.h"

void CLMZippedBook::Open(const CLMLibraryLocation& location)
{
    lm::unpackBook(QString::fromStdString(location.BookPath()), m_unpacked.path());
    OpenFolder(m_unpacked.path());
}
