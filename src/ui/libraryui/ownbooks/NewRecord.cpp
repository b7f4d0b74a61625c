/*
 * Enters the user's own books in the library and changes their records. addRecord fills a record
 * and adds it, then announces the book or shows why it failed, both only with a parent.
 * changeRecord hands the library a changed copy.
 */
#include "libraryui/ownbooks/NewRecord.h"

#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "shell/UIEvents.h"

using namespace lm;

bool lm::addRecord(QWidget* parent, const NewRecord& record)
{
    const LM::CLMGlobalObjects& services = LM::services();
    LMLibrary::CLibrary& library = *services.m_library;
    LMLibrary::_sBook book;
    book.BOOKID = record.id;
    book.TITLE = record.title;
    book.LOCATION = record.location;
    book.CATEGORY = record.category;
    book.PARENTID = record.folder ? record.folder->PKID : library.CategoryFolder(record.category);
    // An id or a folder of 0 counts as failure, and AddBook isn't tried then.
    if (book.BOOKID && book.PARENTID && library.AddBook(book)) {
        if (parent)
            emit services.m_events->bookAdded(book.BOOKID);
        return true;
    }
    if (parent) {
        const QString reason = library.GetProblem();
        ShowAppTaskDialogWithContent(parent, QStringLiteral("LibraryError"),
                                     reason.isEmpty() ? GetTaskDialogContent(QStringLiteral("LibraryError")) : reason);
    }
    return false;
}

bool lm::changeRecord(const LMLibrary::BookPtr& book, const QString& title, const QString& location)
{
    const LM::CLMGlobalObjects& services = LM::services();
    // The change is made in a copy, so a refused update doesn't leave the caller's record half
    // changed.
    LMLibrary::_sBook changed = *book;
    changed.TITLE = title;
    changed.LOCATION = location;
    return services.m_library->UpdateBook(changed);
}
