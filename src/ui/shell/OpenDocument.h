#pragma once

#include "library/Library.h"
#include "locations/Ids.h"
#include "shell/StudyViewEntry.h"
#include "volinstall/Volinstall.h"

#include <QString>

class CLMBookLocation;
class CLMBookReference;
class CLMDocBase;
struct BCV;

// The main window's documents, for whoever wants one open. Null answers: there is no such document, or no main window.

CLMDocBase* GetActiveDocument();
CLMDocBase* FindOpenBookDocument(lm::BookId book);

/// Where he reads: in the window in front, else in the first that is about verses. Empty when none is.
BCV GetReadersPassage();
/// The Bible in front, else the one that he went to last, else one that is open; null when there is none.
LMLibrary::BookPtr FindReadersBible();
/// The translation whose books and verses he means when he names some: that of the window in front, else of the Bible
/// where he reads, to which he is led, else of the default one. When it's known which book of the Bible he names, those
/// without it don't count, but a commentary on it that is in front.
std::string GetReadersNumbering(std::uint32_t part = 0);
/// The same for what he writes: that of his own book, or of the Bible beside which he notes it, else of the default
/// one, which the links in it open.
std::string GetWritersNumbering();
/// What he knows the place by, wherever a book has it.
QString GetPlaceName(const CLMBookReference& place);

/// Opens a file or a name such as "bookmarks.lanternist", and tells the user when that fails.
CLMDocBase* OpenDocumentFile(const QString& path);
/// The same for what the reader chose on his disks. A book is in the library from then on: notes, searches and study
/// views know it by its record there, and would take it for the edition that the library has.
/// Where the library can't take it, it opens all the same, and the reasons are added.
CLMDocBase* OpenChosenFile(const QString& path, QStringList& reasons);
/// The same for several at once. Of a whole shelf only the first ones open; the others are in the library, too.
void OpenChosenFiles(const QStringList& paths);
/// Takes the books of that file or folder into the library. Open windows show what they are now.
LMVolinstall::Installed EnterBooks(const QString& path);
/// Who has opened a copy of his own book may want to send that back, while his library's one is open.
void SayWhereTextsGo(const QString& path, const LMLibrary::_sBook& book);
/// A window of that kind, told to show the record's book.
CLMDocBase* OpenDocumentByType(_DocType type, const LMLibrary::BookPtr& record);
/// Whoever opens the closed document's book again goes on there.
void KeepLinesLeft(const CLMDocBase* document);
/// The window that shows the book, opened if there is none.
CLMDocBase* OpenBookById(lm::BookId book, bool activate = true);
/// The same for the default Bible or dictionary, unless the active document is a book of that category.
CLMDocBase* OpenDefaultBook(_EBookCategory category, bool activate = true);

/// The reader goes to a place, whatever he chose it in. Windows that follow go along; and he sees it: in a window that
/// is in sight, in `source`, which has the link to it, in one that comes forward for it, or in the book that opens for
/// it, whichever is first. The history leads back. False when no book has the place, which he is told.
bool GoToPlace(const std::shared_ptr<CLMBookLocation>& place, CLMDocBase* source = nullptr);
/// The same for a place that he named himself: the window in front goes there even if it doesn't follow others.
bool GoToReference(const CLMBookReference& place);

/// Whether that is for another program. Pages of the web are when the reader has set it so, and has a browser; other
/// addresses, such as that of a letter, always.
bool IsOpenedOutside(const QString& address);
/// There, or in a window of its own.
void OpenWebPage(const QString& address);

/// The name that opens a kind of window without a file; empty for kinds that show files.
QString GetDocTypePseudoName(_DocType type);
/// What a window of that kind for the record's book is opened with; the record may be null.
QString GetDocTypePath(_DocType type, const LMLibrary::BookPtr& record);
/// What shows the books of a category.
_DocType GetDocumentTypeForCategory(std::int32_t category);

/// The book's file was replaced: open windows go on in what it holds now.
void ShowNewPrinting(lm::BookId book);
/// The same for all books whose files somebody has replaced; to be asked again and again.
void ShowReplacedBooks();
void RefreshActiveDocumentViews();
void RefreshAllDocumentViews();
