#pragma once

#include "books/parallel/ParallelBookFile.h"
#include "library/Library.h"
#include "locations/Ids.h"

class CLMDocBase;
class QWidget;

// What the user adds to the library himself, and changes in it. Each asks in a dialog, writes the files of the book,
// and enters it into the catalogue; everybody who shows the library hears of it. When something goes wrong the user is
// told, and nothing is left behind. Without a folder, new books go into that of their kind.

void AddRssFeed(QWidget* parent, const LMLibrary::FolderPtr& folder = nullptr);
void AddPdfBook(QWidget* parent, const LMLibrary::FolderPtr& folder = nullptr);
/// Address and title are proposed, when there are some.
void AddWebPage(QWidget* parent, const QString& url = {}, const QString& title = {},
                const LMLibrary::FolderPtr& folder = nullptr);
void NewUserBook(QWidget* parent, const LMLibrary::FolderPtr& folder = nullptr);
void NewParallelBook(QWidget* parent, const LMLibrary::FolderPtr& folder = nullptr);

void EditRssFeed(QWidget* parent, lm::BookId book);
void EditPdfBook(QWidget* parent, lm::BookId book);
void EditWebPage(QWidget* parent, lm::BookId book);
void RenameUserBook(QWidget* parent, lm::BookId book);
/// These answer whether the book shows something else now.
bool EditParallelBook(QWidget* parent, lm::BookId book);
bool RenameParallelBook(QWidget* parent, lm::BookId book);

/// Takes the feeds of a list that other readers export (OPML), its groups as folders. False when there is none in the
/// file, or the user cancels.
bool ImportFeeds(QWidget* parent);

/// Without asking or telling anybody. True as well when the library has a book of this title.
bool CreateParallelBook(const std::string& title, _ParallelBookType kind, const std::vector<std::int32_t>& books);
/// What a new user finds in the folder of parallel books.
bool CreateDefaultParallelBooks();
/// The reader's own parallel view, whatever other parallel books are open. Null when he chooses no Bibles for it.
CLMDocBase* OpenParallelView();
/// The book that it shows. Asks for its Bibles the first time; false when the user cancels.
bool EnsureDefaultParallelBook(QWidget* parent);
/// Asks for them again. False when the book stays as it is.
bool ChooseParallelBibles(QWidget* parent);
