/*
 * Opens books, files and web pages in the main window and leads the reader to places in them. A
 * request to open goes from a book id to its library record, then to a path, and then to the
 * window's documents. A request to go somewhere first looks for a window that shows the place, and
 * a book is opened only when none does. What the reader is using, such as his Bible, passage or
 * verse numbering, is worked out from the active document, then from other windows, and after that
 * from history or defaults. Two statics carry state from the closing of a book to its next
 * opening: the lines left in each book and the book closed last.
 */
#include "shell/OpenDocument.h"

#include "base/Drive.h"
#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/parallel/ParallelBook.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ProgressWnd.h"
#include "kit/ScreenReader.h"
#include "kit/ShellOpen.h"
#include "kit/TaskDialog.h"
#include "kit/TypedAhead.h"
#include "library/Editions.h"
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/UIEvents.h"
#include "volinstall/LibraryScanner.h"

#include <QLocale>

#include <ranges>

using lm::MainWindow;

namespace
{

LMLibrary::CLibrary& library()
{
    return *LM::services().m_library;
}

// Both tests are needed. The prefix ignores case and takes in https as well, while "://" keeps out
// a file whose name merely begins that way, such as "httpd.txt".
bool isWebAddress(const QString& address)
{
    return address.startsWith("http", Qt::CaseInsensitive) && address.contains("://");
}

/// Why the book can't be opened from where the library has it; empty when it is there.
QString findLoss(const LMLibrary::_sBook& record)
{
    const QString file = record.LOCATION;
    if (file.isEmpty())
        return MainWindow::tr("Nobody knows where its file is.");
    if (!QFile::exists(file))
        return MainWindow::tr("There is no file \"%1\".").arg(file);
    // Opened by its path and not by its id, so that the id compared below is the one in the file
    // now.
    const CLMBookPtr book = LM::services().m_bookCache->OpenBook(CLMLibraryLocation(file));
    // A book that the cache can't open counts as no loss; only one that opens and bears another id
    // does.
    return !book || lm::isSameBook(book->GetInformation()->GetBookId(), record.BOOKID)
               ? QString()
               : MainWindow::tr("The file \"%1\" holds another book now.").arg(file);
}

/// The book as the library has it now. One that was renamed or moved is looked for, if the reader wants it; null when
/// it isn't there.
LMLibrary::BookPtr findMoved(const LMLibrary::BookPtr& record)
{
    const LM::CLMGlobalObjects& services = LM::services();
    MainWindow* const window = MainWindow::get();
    // A location that is neither empty nor of a kind the book factory knows passes unchecked,
    // because findLoss() tests for a book file. Without a window there is nobody to ask, so the
    // record passes then too, and a null one stays null.
    if (!record || !window || !(record->LOCATION.isEmpty() || services.m_bookFactory->HasKind(record->LOCATION)))
        return record;
    const QString loss = findLoss(*record);
    if (loss.isEmpty())
        return record;
    const QString title = record->TITLE;
    // Tested before the offer to search, so with the drive away the reader gets an explanation and
    // no scan starts.
    if (lm::isDriveAway(record->LOCATION)) {
        ShowMessageTaskDialog(window, lm::explainDriveAway(record->LOCATION),
                              MainWindow::tr("\"%1\" isn't where it was").arg(title), OkButton, lm::TaskIcon::warning);
        return nullptr;
    }
    if (ShowMessageTaskDialog(window,
                              loss + MainWindow::tr(" If the book lies on a disc or drive that isn't there, connect "
                                                    "that first. If its file was renamed or moved within your books "
                                                    "folder, the program can find it.\n\nLook for it now?"),
                              MainWindow::tr("\"%1\" isn't where it was").arg(title), YesButton | NoButton,
                              lm::TaskIcon::warning) != lm::idYes)
        return nullptr;
    LMVolinstall::Installed installed;
    {
        // The braces destroy the progress window as soon as the scan returns, before windows are
        // refreshed or another message appears.
        CProgressWnd progress(window, MainWindow::tr("Reading your books"), false);
        installed = CLMLibraryScanner(*services.m_library, *services.m_bookFactory, services.m_paths).Rescan(progress);
    }
    for (const LMLibrary::_sBook& book : installed.books)
        ShowNewPrinting(book.BOOKID);
    // Looked up again by id, since `record` was fetched before the scan, and tested again, since
    // the scan may end without having found the file.
    const LMLibrary::BookPtr found = library().FindBook(record->BOOKID);
    if (found && findLoss(*found).isEmpty())
        return found;
    ShowMessageTaskDialog(window,
                          MainWindow::tr("It is not in your books folder either. If you have a backup of your books, "
                                         "choose \"Import Books\" under \"Library\", and that backup."),
                          MainWindow::tr("\"%1\" was not found").arg(title), OkButton, lm::TaskIcon::warning);
    return nullptr;
}

// Null when there is no document or it has no book id, so callers may pass the active document
// untested. The record is looked up at each call and nothing is kept here.
LMLibrary::BookPtr findShown(const CLMDocBase* document)
{
    return document && document->GetBookId() ? library().FindBook(*document->GetBookId()) : nullptr;
}

/// Whether the book has, or is about, that book of the Bible; 0 is in every one.
bool hasPart(const LMLibrary::_sBook& record, std::uint32_t part)
{
    // A book that the cache can't give counts as having the part. The answer is false only when a
    // structure is there and FindKey() finds nothing in it.
    const CLMBookPtr book = part ? LM::services().m_bookCache->GetBook(record.BOOKID) : nullptr;
    return !book || book->GetStructure()->FindKey(CLMBookReference(BCV(part, 0, 0)), true);
}

// False for null as well. When it is true, findShown() has just given a record for the same
// document, which GetReadersNumbering() relies on when it dereferences one untested.
bool isCommentary(const CLMDocBase* document)
{
    const LMLibrary::BookPtr book = findShown(document);
    return book && book->CATEGORY == ebcCommentaries;
}

// Converts each verse of the part and compares chapter and verse. One that moves is enough for
// false, say 3:1 in the usual numbering that is 2:11 in the other. A part for which the map has no
// verses gives true.
bool countsAsUsual(const std::string& translation, std::uint32_t part)
{
    const CLMBookMap& map = *LM::services().m_bookMap;
    const BCV whole(part, 0, 0);
    return std::ranges::all_of(map.GetVerses(CLMBookMap::usualNumbering, {whole, whole}), [&](BCV verse) {
        verse.translation = CLMBookMap::usualNumbering;
        const BCV there = map.InTranslation(verse, translation);
        return there.c == verse.c && there.v == verse.v;
    });
}

/// A commentary only tells about a verse, and so does a book that the reader writes, unless the place lies in it.
bool isOnlyAbout(const CLMDocBase* document, const CLMBookLocation& place)
{
    const LMLibrary::BookPtr book = findShown(document);
    const bool isVerse = place.GetReference()->GetKind() == CLMBookReference::Kind::Verses;
    // For a commentary this holds whatever the place is. For the reader's own book it holds only
    // for verses, so a date is a proper place in it, and a verse is one too if the place names
    // this very book.
    return isCommentary(document) ||
           (book && book->CATEGORY == ebcUserBooks && isVerse && place.GetBookId() != book->BOOKID);
}

/// The translation whose verses a book counts that the reader writes; empty for others.
std::string findOwnNumbering(const CLMDocBase* document)
{
    const LMLibrary::BookPtr record = findShown(document);
    const CLMBookPtr book =
        record && record->CATEGORY == ebcUserBooks ? LM::services().m_bookCache->GetBook(record->BOOKID) : nullptr;
    // The first section below the root speaks for the whole book: the translation at the start of
    // its range is the answer. A book without sections gives an empty string, as does a null
    // document.
    const auto parts = book ? book->GetStructure()->GetChildKeys(0) : std::vector<CLMBookStructure::Child>();
    return parts.empty() ? std::string()
                         : book->GetStructure()->GetReference(parts.front().key)->GetRange().start.translation;
}

/// The book that the place names, else the reader's own for what it points at.
lm::BookId homeOf(const CLMBookLocation& place)
{
    if (place.GetBookId())
        return place.GetBookId();
    // The id is empty when no default book suits the reference, so callers must allow for an id
    // that belongs to no book.
    const LMLibrary::BookPtr book = FindDefaultBookFor(library(), *place.GetReference());
    return book ? book->BOOKID : lm::BookId();
}

/// The window that shows the place best: in sight rather than behind, the one in front rather than others, the book
/// that the place names rather than others, a book rather than several side by side, in which nobody can write, the
/// Bible that he reads rather than another. What is only about a verse is enough for whoever reads in it.
CLMDocBase* findWindowAt(const CLMBookLocation& place, const CLMDocBase* except)
{
    const CLMDocBase* const active = GetActiveDocument();
    const lm::BookId home = homeOf(place);
    const LMLibrary::BookPtr read = FindReadersBible();
    // Tuples compare from left to right, and a later entry counts only when the earlier ones are
    // equal. A window in sight that has nothing else for it, (1,0,0,0,0,0), therefore beats an
    // active one out of sight, (0,1,1,1,1,1). Reordering the entries changes which window a link
    // leads to.
    const auto rank = [&](const CLMDocBase* document) {
        return std::tuple(lm::isInSight(*document->GetMainView()), document == active,
                          document->GetBookId() == place.GetBookId(), document->GetDocumentKind() == dtBook,
                          read && document->GetBookId() == read->BOOKID, document->GetBookId() == home);
    };
    CLMDocBase* best = nullptr;
    // Needs a main window. A tie keeps the window that came first, because a later one must rank
    // strictly higher. `except` is left out before the ranking, so bringToSight() doesn't get its
    // own source back.
    for (CLMDocBase* const document : MainWindow::get()->documents().all())
        if (document != except && document->IsAt(place) && (document == active || !isOnlyAbout(document, place)) &&
            (!best || rank(document) > rank(best)))
            best = document;
    return best;
}

// Success is judged by where the document stands afterwards, so one that stays elsewhere after
// OnSync() counts as a failure. Null gives false, which lets callers pass the result of an opening
// straight in.
bool lead(CLMDocBase* document, const std::shared_ptr<CLMBookLocation>& place)
{
    if (document)
        document->OnSync(place, true);
    return document && document->IsAt(*place);
}

/// First the one in which he reads: in sight rather than behind, and where he was last.
std::vector<CLMDocBase*> findBibleWindows()
{
    const MainWindow* const window = MainWindow::get();
    std::vector<CLMDocBase*> bibles = window ? window->documents().recent() : std::vector<CLMDocBase*>();
    // What remains has a record of category ebcBibles. GetReadersNumbering() depends on that, as
    // it uses these records without a test for null.
    std::erase_if(bibles, [](const CLMDocBase* document) {
        const LMLibrary::BookPtr book = findShown(document);
        return !book || book->CATEGORY != ebcBibles;
    });
    // The partition must be stable to keep the recent order within both halves. If the recent
    // windows are one behind, a second in sight and a third in sight, the result is second, third,
    // first.
    std::ranges::stable_partition(bibles, [](const CLMDocBase* bible) { return lm::isInSight(*bible->GetMainView()); });
    return bibles;
}

/// Who has the place: its home, or another Bible for a passage that this one lacks, or the lexicon for a Greek word.
CLMBookPtr findBookWith(const CLMBookLocation& place)
{
    CLMBookCache& books = *LM::services().m_bookCache;
    const CLMBookReference& reference = *place.GetReference();
    const CLMBookPtr home = books.GetBook(homeOf(place));
    // A section of 0 or more already is a position in the home book, so only a place known by its
    // reference alone is looked up in the structure.
    if (home && (place.GetSection() >= 0 || home->GetStructure()->FindKey(reference, false)))
        return home;
    // The Bibles are loaded through the cache one by one in the order given, and the first that
    // has the verse ends the search.
    if (reference.GetKind() == CLMBookReference::Kind::Verses)
        for (const LMLibrary::BookPtr& record : GetOtherBibles(library()))
            if (CLMBookPtr bible = books.GetBook(record->BOOKID);
                bible && bible->GetStructure()->FindKey(reference, true))
                return bible;
    if (const LMLibrary::BookPtr record =
            reference.GetKind() == CLMBookReference::Kind::Word ? FindGreekMorphologyText(library()) : nullptr)
        if (CLMBookPtr lexicon = books.GetBook(record->BOOKID);
            lexicon && lexicon->GetStructure()->FindKey(reference, true))
            return lexicon;
    return nullptr;
}

/// Whoever is led to a window reads there, also when a note beside the text had the keys last.
void readIn(CLMDocBase* document)
{
    MainWindow::get()->documents().activate(document);
    document->GetMainView()->setFocus();
}

/// Where the reader sees the place from now on.
CLMDocBase* bringToSight(const std::shared_ptr<CLMBookLocation>& place, CLMDocBase* source)
{
    // The attempts run in a fixed order and end with the first that works: a window in sight, the
    // source itself, a window behind others, a book opened for it. The source moves before a
    // hidden window comes forward, so a link leads on where it was clicked. A commentary is not
    // moved away from its text.
    CLMDocBase* const window = findWindowAt(*place, source);
    if (window && lm::isInSight(*window->GetMainView())) {
        // Others may lie over one that is detached. The keys stay in the main window, which lies below them all.
        QWidget* const frame = window->GetMainView()->window();
        if (MainWindow::get()->isActiveWindow() && frame != MainWindow::get())
            lm::TypedAhead::raiseOnly(*frame);
        return window;
    }
    if (source && !isCommentary(source) && lead(source, place))
        return source;
    if (window) {
        readIn(window);
        return window;
    }
    // OpenBookById() may return a window that is open already but stands elsewhere, and lead()
    // then moves it. The result is null if the place still isn't shown, even though a window may
    // have been opened.
    const CLMBookPtr book = findBookWith(*place);
    CLMDocBase* const opened = book ? OpenBookById(book->GetInformation()->GetBookId()) : nullptr;
    return lead(opened, place) ? opened : nullptr;
}

// The section decides first: a place with section 0 or more is entered as htBook even when its
// reference is a verse. The kind of the reference counts only below 0.
CLMHistoryType typeOf(const CLMBookLocation& place)
{
    if (place.GetSection() >= 0)
        return htBook;
    switch (place.GetReference()->GetKind()) {
    case CLMBookReference::Kind::Verses:
        return htVerse;
    case CLMBookReference::Kind::Date:
        return htDate;
    case CLMBookReference::Kind::Strong:
        return htStrong;
    default:
        return htWord;
    }
}

/// Where he was in this book before he closed it; null when that was its beginning, or he hasn't read in it since the
/// program started.
CLMLocationPtr findLastPlace(lm::BookId book)
{
    // The walk goes from the end of the history and stops at the first hit. With sections 7 and
    // then 0 the result is null, as the reader had gone back to the beginning; with 0 and then 7
    // it is the place in 7. Events of type htOpenBook are skipped, because opening isn't reading.
    for (const CLMHistoryEvent& event : LM::services().m_history->GetEvents() | std::views::reverse)
        if (const auto* const place = dynamic_cast<const CLMBookLocation*>(event.m_location.get());
            place && place->GetBookId() == book && place->GetSection() >= 0 && event.m_lType != htOpenBook)
            return place->GetSection() ? event.m_location : nullptr;
    return nullptr;
}

/// Of books that he has closed, the address of the section and the lines that he had before him.
std::map<lm::BookId, std::pair<std::string, std::string>>& linesLeft()
{
    // KeepLinesLeft() writes here and OpenDocumentByType() reads. The address is kept beside the
    // lines because they fit that section only. The map lives as long as the program and isn't
    // stored.
    static std::map<lm::BookId, std::pair<std::string, std::string>> lines;
    return lines;
}

/// The book that he has closed last, maybe by mistake, until he reads elsewhere.
std::optional<lm::BookId>& justClosed()
{
    // Set by KeepLinesLeft(), emptied by the next verseRead event or by a GoToPlace() that found a
    // window.
    static std::optional<lm::BookId> book;
    return book;
}

/// Where he left the book, if nothing has led it to a place, or to no other than the day of which he was writing.
CLMLocationPtr findPlaceToReadOn(const CLMBookLocation& shown)
{
    const CLMLocationPtr last = findLastPlace(shown.GetBookId());
    // The book is loaded only if there is a last place and the window stands elsewhere than at
    // section 0. At section 0 nothing has led it anywhere, and the last place is returned as it
    // is, null included.
    const CLMBookPtr book =
        last && shown.GetSection() ? LM::services().m_bookCache->GetBook(shown.GetBookId()) : nullptr;
    if (!book)
        return shown.GetSection() == 0 ? last : nullptr;
    // A book closed a moment ago returns to its last place even if it was opened at another. One
    // that goes by date is excepted, and has to pass the test of the day below.
    if (justClosed() == shown.GetBookId() && book->GetInformation()->GetSyncType() != SyncType::Date)
        return last;
    // This cast can't throw, as findLastPlace() returns only locations that have passed the same
    // cast.
    const std::int32_t section = dynamic_cast<const CLMBookLocation&>(*last).GetSection();
    // Only direct children of the shown section count as the same day. If the window shows section
    // 40 with the children 41 and 42, a reader who left at 42 returns there, while one who left at
    // 17 stays at 40.
    const auto ofDay = book->GetStructure()->GetChildKeys(shown.GetSection());
    return std::ranges::find(ofDay, section, &CLMBookStructure::Child::key) == ofDay.end() ? nullptr : last;
}

/// When that fails, the user is told the reason that is known already, else what the document says.
CLMDocBase* openFile(const QString& path, const QString& knownReason)
{
    MainWindow* const window = MainWindow::get();
    if (!window)
        return nullptr;
    QString reason;
    CLMDocBase* const document = window->documents().open(path, &reason);
    if (!document)
        ShowMessageTaskDialog(window, knownReason.isEmpty() ? reason : knownReason,
                              MainWindow::tr("This can't be opened"), OkButton, lm::TaskIcon::warning);
    return document;
}

} // namespace

CLMDocBase* GetActiveDocument()
{
    MainWindow* const window = MainWindow::get();
    return window ? window->documents().active() : nullptr;
}

// A document without a book doesn't match, whatever id is asked for, because an empty optional
// equals no value. Of several windows with the book, the first in all() is taken.
CLMDocBase* FindOpenBookDocument(lm::BookId book)
{
    if (MainWindow* const window = MainWindow::get())
        for (CLMDocBase* const document : window->documents().all())
            if (document->GetBookId() == book)
                return document;
    return nullptr;
}

BCV GetReadersPassage()
{
    const MainWindow* const window = MainWindow::get();
    // The order of this list is the order of preference: the active document, the Bible windows,
    // then whatever was used recently. A document may stand in it twice, which does no harm, since
    // one that gave no verse is merely asked again.
    std::vector<CLMDocBase*> documents{GetActiveDocument()};
    std::ranges::copy(findBibleWindows(), std::back_inserter(documents)); // others may only be about the chapter
    if (window)
        std::ranges::copy(window->documents().recent(), std::back_inserter(documents));
    // The active document was put in untested and may be null, so this must come before the loop.
    std::erase(documents, nullptr);
    for (const CLMDocBase* const document : documents) {
        const CLMLocationPtr location = CreateLocationFromUrl(document->GetMeantURL());
        // Stays without a book of the Bible for other kinds of location and for a reading without
        // passages, and the loop then goes on to the next document. Only the start of a range
        // counts: 3:16-18 gives 3:16.
        BCV verse;
        if (const auto* const place = dynamic_cast<const CLMBookLocation*>(location.get()))
            verse = place->GetReference()->GetRange().start;
        else if (const auto* const parallel = dynamic_cast<const CLMParallelLocation*>(location.get()))
            verse = parallel->GetBCV();
        else if (const auto* const reading = dynamic_cast<const CLMDrpRangeLocation*>(location.get()))
            verse = reading->GetPassages().empty() ? BCV() : reading->GetPassages().front().start;
        if (verse.b)
            return verse;
    }
    return {};
}

// Goes through the ids of the active document, of the recent windows and then of the history from
// its end, and returns the first that is a Bible in the library. Unlike findBibleWindows() it
// doesn't ask what is in sight, and it can find a Bible whose window is closed, even without a
// main window.
LMLibrary::BookPtr FindReadersBible()
{
    std::vector<lm::BookId> books;
    const auto add = [&books](const CLMDocBase* document) {
        books.push_back(document ? document->GetBookId().value_or(lm::BookId()) : lm::BookId());
    };
    add(GetActiveDocument());
    if (const MainWindow* const window = MainWindow::get())
        std::ranges::for_each(window->documents().recent(), add);
    for (const CLMHistoryEvent& event : LM::services().m_history->GetEvents() | std::views::reverse)
        if (const auto* const place = dynamic_cast<const CLMBookLocation*>(event.m_location.get()))
            books.push_back(place->GetBookId());
    for (const lm::BookId book : books)
        if (const LMLibrary::BookPtr found = library().FindBook(book); found && found->CATEGORY == ebcBibles)
            return found;
    return nullptr;
}

// The sources in falling order are a parallel view, a commentary, the reader's own book, the Bible
// windows, the default translation and other Bibles. One that lacks the part is passed over, and a
// part of 0 switches that test off. The default is returned even if it lacks the part, when no
// other Bible has it either.
std::string GetReadersNumbering(std::uint32_t part)
{
    const CLMDocBase* const active = GetActiveDocument();
    const CLMLocationPtr shown = active ? CreateLocationFromUrl(active->GetURL()) : nullptr;
    const auto hasVerses = [part](const std::string& translation) {
        return !part || !LM::services().m_bookMap->GetBookNames(translation, part).empty();
    };
    if (const auto* const parallel = dynamic_cast<const CLMParallelLocation*>(shown.get());
        parallel && parallel->GetBCV().b) {
        // A `parallel` that isn't null means that `active` isn't null either, since `shown` was
        // made from its address. A CLMParallelBook states its numbering itself; for anything else
        // the verse in the address brings it.
        const CLMBookPtr book = LM::services().m_bookCache->GetBook(active->GetBookId().value_or(lm::BookId()));
        const auto* const several = dynamic_cast<const CLMParallelBook*>(book.get());
        const std::string numbering = several ? several->GetNumbering() : parallel->GetBCV().translation;
        if (hasVerses(numbering))
            return numbering;
    }
    if (part && isCommentary(active) && hasPart(*findShown(active), part)) { // as its sections are headed
        const std::string own = findShown(active)->TRANSLATION.toStdString();
        // The commentary's own translation is returned only where it makes a difference in this
        // part. If it names none, or the two agree verse for verse, the usual numbering stands for
        // it.
        return own.empty() || countsAsUsual(own, part) ? CLMBookMap::usualNumbering : own;
    }
    if (const std::string own = findOwnNumbering(active); !own.empty() && hasVerses(own))
        return own;
    for (const CLMDocBase* const document : findBibleWindows())
        if (const LMLibrary::BookPtr bible = findShown(document);
            !bible->TRANSLATION.isEmpty() && hasPart(*bible, part))
            return bible->TRANSLATION.toStdString();
    const std::string usual = lm::BookLookup::current().defaultTranslation();
    if (!hasVerses(usual))
        for (const LMLibrary::BookPtr& bible : GetOtherBibles(library()))
            if (const std::string other = bible->TRANSLATION.toStdString(); !other.empty() && hasVerses(other))
                return other;
    return usual;
}

// Unlike GetReadersNumbering() this looks at the active document alone and not at the windows
// around it. A Bible gives its translation, a book that the reader writes that of its first
// section. The default serves when the result is empty, as for a Bible that names no translation.
std::string GetWritersNumbering()
{
    const CLMDocBase* const active = GetActiveDocument();
    const LMLibrary::BookPtr book = findShown(active);
    const std::string own =
        book && book->CATEGORY == ebcBibles ? book->TRANSLATION.toStdString() : findOwnNumbering(active);
    return own.empty() ? lm::BookLookup::current().defaultTranslation() : own;
}

QString GetPlaceName(const CLMBookReference& place)
{
    switch (place.GetKind()) {
    case CLMBookReference::Kind::Verses:
        return QString::fromStdString(FormatBCVRange(*LM::services().m_bookMap, place.GetRange()));
    case CLMBookReference::Kind::Date:
        // The C locale gives the month in English whatever language the system has, so the 25th of
        // the twelfth month becomes "December 25".
        return QLocale::c().toString(place.GetDate(), "MMMM d");
    default:
        return place.GetWord();
    }
}

CLMDocBase* OpenDocumentFile(const QString& path)
{
    return openFile(path, {});
}

/// The file itself, or its folder or one above that.
static bool isIn(const QString& path, const QString& file)
{
    // The added slash keeps out neighbours with a longer name: "/books/a" holds "/books/a/x", but
    // not "/books/ab/x". The folder test compares text, so `file` has to be an absolute path with
    // forward slashes.
    return QFileInfo(path) == QFileInfo(file) || file.startsWith(QFileInfo(path).absoluteFilePath() + u'/');
}

void SayWhereTextsGo(const QString& path, const LMLibrary::_sBook& book)
{
    // Silent when the chosen path is the library's own file or a folder above it, as there is no
    // second copy then that he could take for the one he writes in.
    if (book.CATEGORY == ebcUserBooks && !isIn(path, book.LOCATION))
        lm::sayInStatusBar(*MainWindow::get(), MainWindow::tr("What you write here stands in your library's copy, %1")
                                                   .arg(QFileInfo(book.LOCATION).path()));
}

CLMDocBase* OpenChosenFile(const QString& path, QStringList& reasons)
{
    const CLMBookFactory& factory = *LM::services().m_bookFactory;
    // What is no book by its kind and has no main file either is opened as a plain document and
    // doesn't enter the library.
    if (!factory.HasKind(path) && factory.FindMainFile(path).isEmpty())
        return OpenDocumentFile(path);
    const LMVolinstall::Installed installed = EnterBooks(path);
    if (installed.books.empty()) { // it may be sound, and the library one that can't be changed
        const bool isReadOnly = library().state() == LMLibrary::CLibrary::State::readOnly;
        // The installer's problems reach the user once: as the reason if the file can't be opened,
        // otherwise through `reasons`, which the caller shows. With a read-only library they are
        // dropped, and a failure is explained by what the document says.
        CLMDocBase* const document = openFile(path, isReadOnly ? QString() : installed.problems.join(u'\n'));
        if (document && !isReadOnly)
            reasons += installed.problems;
        return document;
    }
    if (!installed.problems.isEmpty())
        ShowMessageTaskDialog(MainWindow::get(), installed.problems.join(u'\n'),
                              MainWindow::tr("Your library has another one"), OkButton, lm::TaskIcon::information);
    // A path can bring in several books, but only the first gets a window.
    const LMLibrary::_sBook& book = installed.books.front();
    CLMDocBase* const document = OpenBookById(book.BOOKID);
    if (document)
        SayWhereTextsGo(path, book);
    return document;
}

/// A single one is chosen in the library then.
static LMVolinstall::Installed enterBooks(const QStringList& paths)
{
    const LM::CLMGlobalObjects& services = LM::services();
    LMVolinstall::CLMVolinstall installer(*services.m_library, *services.m_bookFactory,
                                          services.m_paths.GetBooksFolder());
    lm::LateProgress progress(MainWindow::get(), MainWindow::tr("Installing books"));
    LMVolinstall::Installed installed;
    for (qsizetype i = 0; i < paths.size(); ++i) {
        // Progress is counted in paths and reported before each: 0, 25, 50 and 75 percent for four
        // of them. A false answer ends the loop, but what was installed by then is kept, shown and
        // returned.
        if (!progress.OnProgress(100.0F * float(i) / float(paths.size()), paths[i]))
            break;
        installed.append(installer.InstallBook(paths[i], &progress));
    }
    // An installed file may have taken the place of one that is open, so its windows are brought
    // up to date before a caller opens anything.
    for (const LMLibrary::_sBook& book : installed.books)
        ShowNewPrinting(book.BOOKID);
    if (installed.books.size() == 1)
        emit services.m_events->bookAdded(installed.books.front().BOOKID);
    return installed;
}

void OpenChosenFiles(const QStringList& paths)
{
    constexpr qsizetype mostWindows = 10;
    // Of 13 paths the last three are entered here without windows, before the first ten are opened
    // below. With ten or fewer this list is empty and installs nothing.
    const LMVolinstall::Installed others = enterBooks(paths.mid(mostWindows));
    QStringList problems = others.problems;
    for (const QString& path : paths.mid(0, mostWindows))
        OpenChosenFile(path, problems);
    if (!others.books.empty()) // he'd miss their windows
        lm::sayInStatusBar(*MainWindow::get(),
                           MainWindow::tr("Not opened, but in your library: %1 more").arg(others.books.size()));
    problems.removeDuplicates(); // a library that can't be changed is one for all books
    if (!problems.isEmpty())
        ShowMessageTaskDialog(MainWindow::get(), problems.join(QStringLiteral("\n\n")),
                              MainWindow::tr("Some books are not in the library"), OkButton, lm::TaskIcon::warning);
}

LMVolinstall::Installed EnterBooks(const QString& path)
{
    return enterBooks({path});
}

CLMDocBase* OpenDocumentByType(_DocType type, const LMLibrary::BookPtr& noted)
{
    const LMLibrary::BookPtr record = findMoved(noted);
    // When a record went in and none came back, findMoved() has already spoken to the reader, so
    // no further message is due.
    if (noted && !record)
        return nullptr;
    const QString path = GetDocTypePath(type, record);
    // Has to be found out before the file is opened. Afterwards the new window itself would be
    // found, and the book would look as if it had been open before.
    const bool isNew = record && !FindOpenBookDocument(record->BOOKID);
    CLMDocBase* const document = path.isEmpty() ? nullptr : OpenDocumentFile(path);
    if (!document || !record)
        return document;
    document->SetBookRecord(record);
    const QString folder = QFileInfo(record->LOCATION).path();
    const bool isElsewhere = !folder.startsWith(LM::services().m_paths.GetBooksFolder() + u'/'); // such as on a stick
    if (isNew && record->CATEGORY == ebcUserBooks && isElsewhere)
        lm::sayInStatusBar(*MainWindow::get(), MainWindow::tr("What you write here stands only in %1").arg(folder));
    // Null unless the window is new, so a book that was open already stays where it is: neither
    // its last place nor its lines are restored.
    const auto shown = isNew ? ParseBookLocationUrl(document->GetURL()) : nullptr;
    if (const CLMLocationPtr last = shown ? findPlaceToReadOn(*shown) : nullptr)
        document->OnSync(last, true);
    // Must follow OnSync() above, because the kept lines count only if the address after that jump
    // is the one they were kept for. For a book that hasn't been closed yet the operator makes an
    // empty entry, which brings no lines.
    const auto& [address, lines] = linesLeft()[record->BOOKID];
    if (auto* const view = shown ? FindDocView<CLMLanternistView>(document) : nullptr)
        view->SetReadingPlace(address == document->GetURL() ? lines : std::string());
    return document;
}

// Reads the address and the view, so it must be called while the document still has both.
// `document` must not be null.
void KeepLinesLeft(const CLMDocBase* document)
{
    const auto* const view = FindDocView<CLMLanternistView>(document);
    if (const std::optional<lm::BookId> book = view ? document->GetBookId() : std::nullopt)
        linesLeft()[*book] = {document->GetURL(), view->GetReadingPlace()};
    // Also done when there is no view to take lines from. A document without a book empties the
    // note about the one closed before.
    justClosed() = document->GetBookId();
    const LMUI::CEventsManager* const events = LM::services().m_events.get();
    // Each connection fires once and is gone. If several books are closed before anything is read,
    // several resets follow, and those after the first do nothing. With `events` as its context,
    // the connection ends along with it.
    QObject::connect(
        events, &LMUI::CEventsManager::verseRead, events, [] { justClosed().reset(); }, Qt::SingleShotConnection);
}

// `activate` matters only for a window that is open already; a book that has to be opened goes
// through OpenDocumentByType() regardless. Null when the library has no record and no window shows
// the book, or when the opening fails.
CLMDocBase* OpenBookById(lm::BookId book, bool activate)
{
    const LMLibrary::BookPtr record = library().FindBook(book);
    CLMDocBase* document = FindOpenBookDocument(book);
    if (!document && record) // a new edition has another number
        document = FindOpenBookDocument(record->BOOKID);
    if (document) {
        if (activate)
            readIn(document);
        return document;
    }
    return record ? OpenDocumentByType(GetDocumentTypeForCategory(record->CATEGORY), record) : nullptr;
}

// The active document is preferred when its book has the category, even if another book is the
// default. Categories other than Bibles and dictionaries give null.
CLMDocBase* OpenDefaultBook(_EBookCategory category, bool activate)
{
    if (category != ebcBibles && category != ebcDictionaries)
        return nullptr;
    CLMDocBase* const active = GetActiveDocument();
    const LMLibrary::BookPtr shown = findShown(active);
    if (shown && shown->CATEGORY == category)
        return active;
    const LMLibrary::BookPtr record =
        category == ebcBibles ? FindDefaultBible(library()) : FindDefaultDictionary(library());
    return record ? OpenBookById(record->BOOKID, activate) : nullptr;
}

bool GoToPlace(const std::shared_ptr<CLMBookLocation>& place, CLMDocBase* source)
{
    const LM::CLMGlobalObjects& services = LM::services();
    // Comes before the search for a window, as one that moves in answer to it can then be found at
    // the place already. It is also sent when there is no main window.
    services.m_syncObject->SyncLocation(place, source);
    if (!MainWindow::get())
        return false;
    const CLMDocBase* const window = bringToSight(place, source);
    if (!window) {
        ShowMessageTaskDialog(
            MainWindow::get(),
            MainWindow::tr("Open a book that has it, or choose other default books in the preferences."),
            MainWindow::tr("Your default books don't have this place"), OkButton, lm::TaskIcon::information);
        return false;
    }
    const lm::BookId book = window->GetBookId().value_or(lm::BookId());
    // He reads elsewhere now, so the book closed last loses its claim to return to its last place.
    justClosed().reset();
    // A place without a section gets the id of the book in which it was shown, so that history
    // leads back to that book even if another is the default by then. A place with a section is
    // entered unchanged.
    services.m_history->AddEvent({.m_lType = typeOf(*place),
                                  .m_location = place->GetSection() < 0
                                                    ? std::make_shared<CLMBookLocation>(book, place->GetReference())
                                                    : place});
    return true;
}

bool GoToReference(const CLMBookReference& place)
{
    const auto location = std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(place));
    // From elsewhere he means the Bible that he reads, also when he has begun a note in it.
    const std::vector<CLMDocBase*> bibles = findBibleWindows();
    // The Bible moves only if the active document can't show the verse. GoToPlace() then finds
    // whichever window has moved through IsAt() and needn't open another.
    if (!lead(GetActiveDocument(), location) && place.GetKind() == CLMBookReference::Kind::Verses && !bibles.empty())
        lead(bibles.front(), location);
    if (!GoToPlace(location))
        return false;
    // He reads on there, and Back leads on from there, also when it is a window beside the one in front.
    const CLMDocBase* const active = GetActiveDocument();
    if (CLMDocBase* const window = active && active->IsAt(*location) ? nullptr : findWindowAt(*location, nullptr))
        readIn(window);
    return true;
}

// What isn't a web address goes outside whatever the settings say, for instance one that begins
// with "mailto:". A web address does so only if the user wants an external browser and there is
// one.
bool IsOpenedOutside(const QString& address)
{
    return !isWebAddress(address) || (CLMSettings::Instance()->m_useexternalbrowser && HasWebBrowser());
}

void OpenWebPage(const QString& address)
{
    // Holds a copy of the address, so it doesn't depend on the argument should ShellOpen() run it
    // later. The page is opened by its pseudo name first and is then sent to the address.
    const auto openHere = [address] {
        if (CLMDocBase* const document = OpenDocumentFile(GetDocTypePseudoName(dtOnlinePage)))
            document->ShowLocation(std::make_shared<CLMInternetLocation>(address.toStdString()));
    };
    if (!IsOpenedOutside(address))
        openHere();
    else if (isWebAddress(address))
        ShellOpen(address, openHere); // a browser may not start
    else
        ShellOpen(address);
}

// Only kinds without a file have such a name. The result is empty for the others and when there is
// no main window, and GetDocTypePath() then falls back on the record's own file.
QString GetDocTypePseudoName(_DocType type)
{
    if (MainWindow* const window = MainWindow::get())
        for (const lm::DocumentKind& kind : window->documents().kinds())
            if (kind.type == type && !kind.hasFile())
                return kind.name;
    return {};
}

QString GetDocTypePath(_DocType type, const LMLibrary::BookPtr& record)
{
    const QString name = GetDocTypePseudoName(type);
    return name.isEmpty() && record ? record->LOCATION : name;
}

_DocType GetDocumentTypeForCategory(std::int32_t category)
{
    switch (category) {
    case ebcOtherBooks:
    case ebcBibles:
    case ebcCommentaries:
    case ebcDevotionals:
    case ebcDictionaries:
    case ebcUserBooks:
    case ebcParallelBooks:
        return dtBook;
    case ebcOnlineBooks:
        return dtOnlineBible;
    case ebcPdfBooks:
        return dtPdf;
    case ebcRssFeeds:
        return dtRss;
    case ebcWebPages:
        return dtOnlinePage;
    case ebcDailyReadingPlans:
        return dtReadingPlan;
    // A category that isn't listed ends here, so a new one has to be entered above to get a type
    // of its own.
    default:
        return dtNone;
    }
}

void RefreshActiveDocumentViews()
{
    if (CLMDocBase* const document = GetActiveDocument())
        document->Refresh();
}

void ShowNewPrinting(lm::BookId book)
{
    MainWindow* const window = MainWindow::get();
    std::vector<CLMDocBase*> windows = window ? window->documents().all() : std::vector<CLMDocBase*>();
    const LMLibrary::BookPtr present = library().FindBook(book);
    // Both ids come from library records, so a window that was opened under an older number of the
    // same book is kept in the list too.
    std::erase_if(windows, [&present](const CLMDocBase* document) {
        const LMLibrary::BookPtr shown = findShown(document);
        return !shown || !present || shown->BOOKID != present->BOOKID;
    });
    LM::services().m_bookCache->FollowFile(book);
    // The steps depend on their order. The windows settle what was written while the cache still
    // has the old book, then the cache lets go of it, and only then do the windows refresh, so
    // that they don't show the old text again.
    if (LM::services().m_bookCache->IsReplaced(book)) {
        for (CLMDocBase* const document : windows)
            document->CanClose(); // what was written belongs to the sections that it has now
        LM::services().m_bookCache->Forget(book);
    }
    for (CLMDocBase* const document : windows)
        document->Refresh();
}

void ShowReplacedBooks()
{
    CLMBookCache& books = *LM::services().m_bookCache;
    // The list is complete before the loop starts, because ShowNewPrinting() changes what the
    // cache holds while the loop runs.
    const std::vector<lm::BookId> replaced = books.FindReplaced();
    for (const lm::BookId book : replaced) {
        ShowNewPrinting(book);
        books.GetBook(book); // the library shows at once what it is now
    }
    if (!replaced.empty())
        emit LM::services().m_events->libraryChanged(); // searches have found what stood in the old ones
}

void RefreshAllDocumentViews()
{
    if (MainWindow* const window = MainWindow::get())
        for (CLMDocBase* const document : window->documents().all())
            document->Refresh();
}
