#pragma once

#include "library/Library.h"
#include "locations/Ids.h"

class QWidget;

namespace lm
{

/// What a command of the library enters for a book that the user makes. Without a folder it goes into that of its kind.
struct NewRecord {
    _EBookCategory category;
    BookId id;
    QString title;
    QString location;
    LMLibrary::FolderPtr folder = nullptr;
};

/// Everybody who shows the library hears of it, and the user when it fails. Without a parent this is quiet: whoever
/// adds several says so at the end.
bool addRecord(QWidget* parent, const NewRecord& record);
bool changeRecord(const LMLibrary::BookPtr& book, const QString& title, const QString& location);

} // namespace lm
