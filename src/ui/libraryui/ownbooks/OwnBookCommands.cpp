// The commands of the library that make books of the user's own.

#include "libraryui/LibraryCommands.h"

#include "books/BookCache.h"
#include "books/BookSelection.h"
#include "books/DefaultBooks.h"
#include "books/parallel/ParallelBook.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "libraryui/BookChoiceDialog.h"
#include "libraryui/ownbooks/ItemDialogs.h"
#include "libraryui/ownbooks/NewRecord.h"
#include "libraryui/ownbooks/NewUserBookDialog.h"
#include "libraryui/ownbooks/ParallelBookDialog.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"

#include <filesystem>

using LM::services;
using namespace lm;
using LMLibrary::BookPtr;
using LMLibrary::FolderPtr;

namespace
{

LMLibrary::CLibrary& library()
{
    return *services().m_library;
}

/// What lies at the bottom of it, such as a full disk.
QString reasonOf(const std::exception& error)
{
    // rethrow_if_nested throws the inner error if there is one, and the recursion goes on from
    // there. An error "can't be stored" that holds "disk full" gives "disk full"; one that holds
    // nothing gives its own text.
    try {
        std::rethrow_if_nested(error);
    } catch (const std::exception& reason) {
        return reasonOf(reason);
    }
    return QString::fromUtf8(error.what());
}

/// A New Testament doesn't say how the verses before it are counted.
bool hasWholeBible(const LMLibrary::_sBook& bible)
{
    const CLMBookPtr book = services().m_bookCache->GetBook(bible.BOOKID);
    // Two things are needed: Genesis 1:1 in the text, and names for book 1 in the translation's
    // numbering. A book that the cache can't supply is judged by the names alone.
    const bool hasGenesis = !book || book->GetStructure()->FindKey(CLMBookReference(BCV(1, 1, 1)), true);
    return hasGenesis && !services().m_bookMap->GetBookNames(bible.TRANSLATION.toStdString(), 1).empty();
}

/// As the default Bible has them.
std::vector<LMUserBook::BiblicalBook> listBiblicalBooks(const std::string& translation)
{
    // The usual numbering decides which books there are and in what order; the translation only
    // decides how many chapters each has. So a book that the translation lacks still gets an
    // entry.
    const CLMBookMap& map = *services().m_bookMap;
    std::vector<LMUserBook::BiblicalBook> books;
    for (const CLMBookMap::Book& book : map.GetBookList(CLMBookMap::usualNumbering)) {
        const BCV whole(book.number, 0, 0);
        std::vector<BCV> verses = map.GetVerses(translation, {whole, whole});
        if (verses.empty()) // that Bible lacks the book
            verses = map.GetVerses(CLMBookMap::usualNumbering, {whole, whole});
        // The highest chapter is the number of chapters: verses from chapters 1 to 4 give 4.
        // Without verses in either numbering max_element returns end(), which must not be read,
        // and the book gets one chapter.
        const auto last = std::ranges::max_element(verses, {}, &BCV::c);
        books.push_back({FormatReadingRange(map, whole), last == verses.end() ? 1 : int(last->c)});
    }
    return books;
}

} // namespace

// Makes the files first and enters the record last, so the library doesn't list a book that isn't
// there. Each failure after the folder was begun removes the folder again.
void NewUserBook(QWidget* parent, const FolderPtr& given)
{
    // Asked before the dialog, so that nobody fills it in for nothing.
    if (const QString& refusal = library().GetRefusal(); !refusal.isEmpty()) {
        ShowMessageTaskDialog(parent, refusal, {}, OkButton, TaskIcon::warning);
        return;
    }
    const FolderPtr folder = given ? given : library().GetFolderInfo(library().CategoryFolder(ebcUserBooks));
    // A name is taken only if the target folder already has it. The lambda holds references to
    // local variables, which outlive the dialog.
    CLMNewUserBookDialog dialog(parent, [&](const QString& name) {
        return library().FindBook(name, folder) ? GetTaskDialogContent(QStringLiteral("UserBookExists")) : QString();
    });
    if (dialog.exec() != QDialog::Accepted)
        return;

    // The id also names the folder, in hexadecimal: 6699 gives "1A2B_u".
    const BookId id = library().CreateBookId(ebcUserBooks);
    const QString path =
        QStringLiteral("%1/%2_u").arg(services().m_paths.GetBooksFolder(), QString::number(id, 16).toUpper());
    LMUserBook::CSummaryInfo header(path);
    try {
        // create_directories also answers false when the folder exists already, so only a set
        // error code counts as failure.
        if (std::error_code error; !std::filesystem::create_directories(path.toStdString(), error) && error)
            throw std::runtime_error(QObject::tr("The folder \"%1\" can't be made: %2.")
                                         .arg(path, QString::fromLocal8Bit(error.message()))
                                         .toStdString());
        header.SetBookId(id);
        header.SetBookName(dialog.GetBookName());
        header.SetUserBookType(dialog.GetOrganisation());
        // Without a default Bible that has Genesis the header keeps the numbering it began with.
        if (const BookPtr bible = FindDefaultBible(library()); bible && hasWholeBible(*bible))
            header.SetNumbering(bible->TRANSLATION.toStdString());
        // The numbering is read back from the header, so the list of books agrees with it whether
        // or not a Bible has set it.
        LMUserBook::CreateUserBook(header, listBiblicalBooks(header.GetNumbering()));
    } catch (const std::exception& error) {
        QDir(path).removeRecursively();
        ShowMessageTaskDialog(parent, reasonOf(error), QObject::tr("The book can't be made"), OkButton,
                              TaskIcon::warning);
        return;
    }
    // With a parent, addRecord has told the user why it failed, so only the files are left to
    // clear away.
    if (!addRecord(parent, {ebcUserBooks, id, dialog.GetBookName(), header.GetDatabasePath(), folder})) {
        QDir(path).removeRecursively();
        return;
    }
    // To be written in, which begins with a new item. Letters typed among the days of a diary would lead away from
    // today.
    const CLMDocBase* const book = OpenBookById(id);
    if (dialog.GetOrganisation() == LMUserBook::Organisation::Dates)
        return;
    // The book is null when it couldn't be opened, and then there is nothing to focus.
    if (auto* const contents = book ? book->GetMainView()->findChild<CLMUserBookTOCView*>() : nullptr)
        contents->setFocus();
}

void RenameUserBook(QWidget* parent, BookId id)
{
    const BookPtr record = library().FindBook(id);
    // The cache is asked only for ids that the library lists. The cast gives null for a book of
    // another kind, so the command does nothing for either.
    const auto book = std::dynamic_pointer_cast<CLMUserBook>(record ? services().m_bookCache->GetBook(id) : nullptr);
    if (!book)
        return;
    const QString oldName = QString::fromStdString(book->GetInformation()->GetTitle());
    CLMRenameUserBookDialog dialog(parent, oldName);
    // An unchanged name ends here, without writing to the book or the library.
    if (dialog.exec() != QDialog::Accepted || dialog.GetName() == oldName)
        return;
    try {
        // The book comes first: if it throws, the record keeps the old title and the two still
        // agree.
        book->Rename(dialog.GetName());
        changeRecord(record, dialog.GetName(), record->LOCATION);
    } catch (const LMUserBook::CSummaryInfo::userbook_error& error) {
        ShowMessageTaskDialog(parent,
                              QObject::tr("Cannot change User Book Name in the database descriptor file.") + u'\n' +
                                  reasonOf(error),
                              QObject::tr("User Book Error"), OkButton, TaskIcon::warning);
    }
}

// --- parallel books

namespace
{

/// Stores the file and its record; what was written goes again when the catalogue refuses.
bool store(QWidget* parent, CLMParallelBookFile& file, const FolderPtr& folder = nullptr)
{
    // The file is saved before the record is added, so that the library doesn't point to a file
    // that was never written.
    if (!file.Save()) {
        if (parent)
            ShowAppTaskDialog(parent, QStringLiteral("ErrorParallelFile"));
        return false;
    }
    const CLMParallelBookDesc& descriptor = file.GetDescriptor();
    if (addRecord(parent, {ebcParallelBooks, BookId(descriptor.m_lBookId), QString::fromStdString(descriptor.m_cTitle),
                           file.GetFileName(), folder}))
        return true;
    QFile::remove(file.GetFileName());
    return false;
}

void fill(CLMParallelBookFile& file, const std::string& title, _ParallelBookType kind,
          const std::vector<std::int32_t>& books)
{
    // Keeps the id that the file already has, as the library finds the record by it. Of the
    // settings only the list of books is replaced.
    file.SetDescriptor({title, kind, file.GetDescriptor().m_lBookId});
    CLMParallelSettings settings = file.GetSettings();
    settings.m_TranslationList = books;
    file.SetSettings(std::move(settings));
}

/// The Bibles that the parallel view shows; a new user begins with those that he compares.
std::vector<std::int32_t>& parallelBibles()
{
    // The answer is a reference into the settings. Filling the empty list therefore stores it
    // there, and later calls find it filled.
    CLMSettings& settings = *CLMSettings::Instance();
    std::vector<std::int32_t>& books = settings.m_parallel.m_TranslationList;
    if (books.empty()) {
        if (settings.m_booksettings.m_parallelbibles.empty())
            LMBookSelect::InitCompareSelection(settings.m_booksettings, library());
        // Each Bible of the comparison is taken, ticked or not.
        for (const auto& [book, isTicked] : LMBookSelect::GetCompareSelection(settings.m_booksettings))
            books.push_back(book);
    }
    return books;
}

std::shared_ptr<CLMParallelBook> findParallelBook(BookId id)
{
    const bool isThere = library().FindBook(id) != nullptr;
    // Null stands both for an id that the library doesn't list and for a book of another kind, so
    // callers need a single test.
    return std::dynamic_pointer_cast<CLMParallelBook>(isThere ? services().m_bookCache->GetBook(id) : nullptr);
}

bool saveChanges(QWidget* parent, CLMParallelBookFile& file)
{
    if (!file.Save()) {
        ShowAppTaskDialog(parent, QStringLiteral("ErrorParallelFile"));
        return false;
    }
    // The title is kept in the file and in the record, so both are written. Without a record the
    // answer is false, although the file has been saved.
    const BookPtr record = library().FindBook(file.GetDescriptor().m_lBookId);
    return record && changeRecord(record, QString::fromStdString(file.GetDescriptor().m_cTitle), record->LOCATION);
}

} // namespace

void NewParallelBook(QWidget* parent, const FolderPtr& folder)
{
    CLMNewParallelBookAlt dialog(parent, library());
    dialog.SetSelection(parallelBibles());
    if (dialog.exec() != QDialog::Accepted)
        return;
    const auto file = CreateParallelBookFile(library());
    fill(*file, dialog.GetName().toStdString(), dialog.GetKind(), dialog.GetSelection());
    // The result isn't needed, because store shows a failure itself when it has a parent.
    store(parent, *file, folder);
}

bool EditParallelBook(QWidget* parent, BookId id)
{
    const auto book = findParallelBook(id);
    if (!book)
        return false;
    CLMParallelBookFile& file = *book->GetParallelBookFile();
    CLMEditParallelBookAlt dialog(parent, library(), file);
    // Taken from the dialog and not from the file, so that the comparison below finds only what
    // the user has changed.
    const std::vector<std::int32_t> before = dialog.GetSelection();
    const QString formerName = dialog.GetName();
    if (dialog.exec() != QDialog::Accepted)
        return false;
    // Somebody else may have renamed it meanwhile.
    const BookPtr record = library().FindBook(id);
    // If the dialog opened with "A" and the book was renamed to "B" meanwhile, a name left at "A"
    // is saved as "B". A name that the user has changed wins over both.
    const QString name = record && dialog.GetName() == formerName ? record->TITLE : dialog.GetName();
    std::vector<std::int32_t> books = dialog.GetSelection();
    // Books that the library can't find are kept as long as the selection wasn't touched. If the
    // file lists 1, 2 and 3, and the dialog showed 1 and 2 because 3 is missing, 3 is appended
    // again. After a change only the new selection counts.
    if (books == before) // some may be missing just now
        std::ranges::copy_if(file.GetSettings().m_TranslationList, std::back_inserter(books),
                             [](std::int32_t book) { return !library().FindBook(book); });
    // Must follow the step above, which still reads the old list from the file.
    fill(file, name.toStdString(), dialog.GetKind(), books);
    return saveChanges(parent, file);
}

bool RenameParallelBook(QWidget* parent, BookId id)
{
    const auto book = findParallelBook(id);
    if (!book)
        return false;
    CLMParallelBookFile& file = *book->GetParallelBookFile();
    // Works on a copy, so that canceling changes nothing and the kind and the id stay as they are.
    CLMParallelBookDesc descriptor = file.GetDescriptor();
    CLMRenameParallelBookDialog dialog(parent, QString::fromStdString(descriptor.m_cTitle));
    if (dialog.exec() != QDialog::Accepted)
        return false;
    descriptor.m_cTitle = dialog.GetName().toStdString();
    file.SetDescriptor(std::move(descriptor));
    return saveChanges(parent, file);
}

bool CreateParallelBook(const std::string& title, _ParallelBookType kind, const std::vector<std::int32_t>& books)
{
    // A title that the library knows counts as done, whatever books are given, so making the same
    // book again does no harm to the first.
    if (library().FindBook(QString::fromStdString(title)))
        return true;
    const auto file = CreateParallelBookFile(library());
    fill(*file, title, kind, books);
    // Without a parent neither a message nor the bookAdded signal comes from this.
    return store(nullptr, *file);
}

bool CreateDefaultParallelBooks()
{
    const BookPtr first = FindDefaultBible(library());
    if (!first)
        return false;
    std::vector<BookPtr> bibles = library().FindBooksByCategory(ebcBibles);
    // Sorted by title, so that the Bibles chosen below don't depend on the order in which the
    // library returns them.
    std::stable_sort(bibles.begin(), bibles.end(),
                     [](const BookPtr& a, const BookPtr& b) { return a->TITLE < b->TITLE; });
    CreateParallelBook("Parallel Gospels", ParallelGospels, {first->BOOKID});
    std::vector<std::int32_t> books;
    // Each round adds one Bible, and the empty title stands for the first round, as one Bible
    // makes no comparison. With the Bibles A, B and C this makes "Two Bibles" of A and B, then
    // "Three Bibles" of all three, and the fourth round stops for want of another.
    for (const char* title : {"", "Two Bibles", "Three Bibles", "Four Bibles"}) {
        if (books.size() == bibles.size())
            break;
        books.push_back(bibles[books.size()]->BOOKID);
        if (*title)
            CreateParallelBook(title, ParallelBibles, books);
    }
    return true;
}

bool ChooseParallelBibles(QWidget* parent)
{
    const BookPtr record = library().FindBookByLocation(GetDefaultParallelBookPath());
    const auto book = record ? findParallelBook(record->BOOKID) : nullptr;
    // A reference to the list in the settings, so the choice made in the dialog shows up here.
    std::vector<std::int32_t>& bibles = CLMSettings::Instance()->m_parallel.m_TranslationList;
    if (book) {
        // The book's own list replaces the one in the settings, so that the dialog starts from
        // what the book really shows.
        bibles = book->GetParallelBookFile()->GetSettings().m_TranslationList;
        LMBookSelect::FollowEditions(*CLMSettings::Instance(), library());
    }
    // Has to be a copy, because the dialog changes the list that the reference stands for. It is
    // taken after the lines above, so that only the user's changes count as a difference.
    const std::vector<std::int32_t> before = bibles;
    if (!ShowSelectParallelBiblesDialog(parent) || bibles.empty())
        return false;
    // Without a book yet, the view makes it of them when it first opens.
    if (!book)
        return true;
    CLMParallelBookFile& file = *book->GetParallelBookFile();
    // Copied as well, since fill() gives the file another descriptor while the former kind is
    // still needed.
    const CLMParallelBookDesc former = file.GetDescriptor();
    if (bibles == before)
        return true;
    // Whoever gave it a name means the Bibles that it has. They stay together, in a book of their own.
    if (former.m_cTitle != defaultParallelBookTitle) {
        // The new file keeps its own id and takes the title, kind and settings of the old one. It
        // has to be stored before fill() overwrites the Bibles; if that fails, the old book stays
        // as it was.
        const auto own = CreateParallelBookFile(library());
        own->SetDescriptor({former.m_cTitle, former.m_eType, own->GetDescriptor().m_lBookId});
        own->SetSettings(file.GetSettings());
        if (!store(parent, *own, library().GetFolderInfo(record->PARENTID)))
            return false;
    }
    fill(file, defaultParallelBookTitle, former.m_eType, bibles);
    return saveChanges(parent, file);
}

bool EnsureDefaultParallelBook(QWidget* parent)
{
    std::vector<std::int32_t>& bibles = CLMSettings::Instance()->m_parallel.m_TranslationList;
    // The list is tested again after the dialog, because the user can confirm it without choosing
    // a Bible.
    if (bibles.empty() && (!ShowSelectParallelBiblesDialog(parent) || bibles.empty()))
        return false;
    std::unique_ptr<CLMParallelBookFile> file;
    if (QFileInfo::exists(GetDefaultParallelBookPath())) {
        // A file that can be loaded is used again, which preserves its id, title and kind.
        file = std::make_unique<CLMParallelBookFile>(GetDefaultParallelBookPath());
        if (!file->Load())
            file = nullptr; // A damaged one holds nothing that isn't made anew.
    }
    if (!file)
        file = CreateDefaultParallelBookFile();
    if (!file) {
        ShowAppTaskDialog(parent, QStringLiteral("ErrorParallelFile"));
        return false;
    }
    // Only the Bibles change here; title and kind are passed back as they were.
    fill(*file, file->GetDescriptor().m_cTitle, file->GetDescriptor().m_eType, bibles);
    // With a record in place saving the file is enough. Otherwise store adds the record too, and
    // removes the file if that fails.
    if (library().FindBook(file->GetDescriptor().m_lBookId))
        return file->Save();
    return store(parent, *file);
}

CLMDocBase* OpenParallelView()
{
    const QString path = GetDefaultParallelBookPath();
    // A book that the library lists is opened without any question. Otherwise it is made first,
    // which may ask for Bibles, and null is returned if that is canceled or fails.
    const bool isThere = library().FindBookByLocation(path) || EnsureDefaultParallelBook(MainWindow::get());
    return isThere ? OpenDocumentFile(path) : nullptr;
}
