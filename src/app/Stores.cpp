#include "app/Stores.h"

#include "app/Notices.h"
#include "base/DatabasePlace.h"
#include "base/Drive.h"
#include "base/DriveTimer.h"
#include "base/Sqlite.h"
#include "books/BookCache.h"
#include "books/BookSelection.h"
#include "books/DefaultBooks.h"
#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBook.h"
#include "books/sounds/Pronunciation.h"
#include "books/user/UserBook.h"
#include "books/zid/ZidBook.h"
#include "core/GlobalObjects.h"
#include "core/Unread.h"
#include "core/UserArchive.h"
#include "dodibooks/ZippedBook.h"
#include "kit/ProgressWnd.h"
#include "kit/TaskDialog.h"
#include "locations/InternalUrl.h"
#include "locations/Versification.h"
#include "pages/PageStore.h"
#include "search/SearchStore.h"
#include "shell/Document.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"
#include "shell/SyncObject.h"
#include "shell/UIEvents.h"
#include "userdata/NewPrinting.h"
#include "userdata/NotesManager.h"
#include "userdata/Outline.h"
#include "userdata/OwnBookNotes.h"
#include "userdata/PlanDatabase.h"
#include "userdata/UserData.h"
#include "userdata/UserDataBackup.h"
#include "volinstall/LibraryScanner.h"
#include "web/OfflineDocument.h"

#include <QDirIterator>
#include <QElapsedTimer>
#include <QFile>
#include <QThread>
#include <QTimer>

#include <set>

namespace lm
{

namespace
{

/// From one look to the next whether somebody has replaced the file of an open book, in milliseconds.
constexpr int watchingTime = 5'000;
/// Until the page of a window that has just been opened is there.
constexpr int openingTime = 2'000;

/// Somebody else may have removed it from a shared library meanwhile. Whoever writes in it would miss it.
void bringBack(const CLMUserBook& book, const LM::CLMGlobalObjects& objects)
{
    const BookId id = book.GetInformation()->GetBookId();
    LMLibrary::CLibrary& library = *objects.m_library;
    if (!library.FindEdition(id) && library.FindRemovedBook(id))
        LMVolinstall::CLMVolinstall(library, *objects.m_bookFactory, objects.m_paths.GetBooksFolder())
            .InstallBook(book.GetFile());
}

std::shared_ptr<CLMBookFactory> makeBookFactory(const LM::CLMGlobalObjects& objects, Notices& notices)
{
    const SearchRuns& runs = *objects.m_searches;
    const CLMDiriBookModule::Program program{runs, *objects.m_bookMap,
                                             [&objects](BookId id) { return objects.m_bookCache->GetBook(id); }};
    auto factory = std::make_shared<CLMBookFactory>();
    factory->AddKind(QStringLiteral(".zid"),
                     [&runs, map = objects.m_bookMap.get()] { return std::make_shared<CLMZidBook>(runs, map); });
    factory->AddKind(QStringLiteral(".lm"), [program] { return std::make_shared<CLMZippedBook>(program); });
    factory->AddKind(QStringLiteral("book.dat"), [program] { return std::make_shared<CLMDiriBookModule>(program); });
    factory->AddKind(QStringLiteral("KD4.udf"), [&runs, &notices, &objects] {
        auto book = std::make_shared<CLMUserBook>(runs, objects.m_bookMap.get());
        QObject::connect(book.get(), &CLMUserBook::failed, &notices, &Notices::tell);
        QObject::connect(book.get(), &CLMUserBook::rewritten, [&own = *book, &objects] { bringBack(own, objects); });
        return book;
    });
    return factory;
}

/// The window of an edition that was opened from a file beside the library, which has another one.
const CLMDocBase* findGuest(BookId edition, LMLibrary::CLibrary& library)
{
    const CLMDocBase* const window = FindOpenBookDocument(edition);
    const bool isGuest =
        window && QFile::exists(window->GetPathName()) && !library.FindBookByLocation(window->GetPathName());
    return isGuest ? window : nullptr;
}

/// Small books are read at once: a new edition may come at any moment. A Bible takes some seconds: a little at a time
/// while the reader is at work, unless marks wait for it.
void keepOutline(CLMAnnotationStore& marks, const CLMBookCache& books, const CLMBookPtr& book,
                 const std::string& printing, bool isWaitedFor)
{
    const BookId id = book->GetInformation()->GetBookId();
    const QString name = QString::number(id) + u' ' + QString::fromStdString(printing);
    if (marks.findChild<QTimer*>(name)) // being read
        return;
    const auto reader = std::make_shared<OutlineReader>(*book);
    const auto readOn = [=, &marks, &books](std::chrono::milliseconds time) {
        if (!reader->readOn(time))
            return false;
        const Outline outline = reader->take();
        const auto isKnown = [&] { return !Outline::unpack(marks.GetOutline(id, printing)).sections.empty(); };
        if (books.IsReplaced(id) || (outline.sections.empty() && isKnown()))
            return true; // who knows what was read, if the disk was there at all
        marks.KeepOutline(id, printing, outline.pack());
        return true;
    };
    if (readOn(std::chrono::milliseconds(50)))
        return;
    if (isWaitedFor) {
        CProgressWnd progress(MainWindow::get(), QObject::tr("Reading your books"), false);
        do
            progress.OnProgress(reader->percentage(), QString::fromStdString(book->GetInformation()->GetTitle()));
        while (!readOn(std::chrono::milliseconds(100)));
        return;
    }
    auto* const timer = new DriveTimer(&marks);
    timer->setObjectName(name);
    timer->setInterval(50);
    QObject::connect(timer, &DriveTimer::due, &marks, [book, readOn, timer] { // which the reader needs
        if (readOn(std::chrono::milliseconds(10)))
            timer->deleteLater();
    });
    timer->start();
}

void placeMarks(CLMAnnotationStore& marks, CLMBookCache& books, BookId id)
{
    static std::set<BookId> beingRead; // the window of progress lets events through
    const CLMBookPtr book = books.GetBook(id);
    if (!book || beingRead.contains(id))
        return;
    if (book->GetInformation()->GetCategory() == ebcUserBooks)
        return followOwnBook(marks, *book);
    const std::string printing = books.GetPrinting(book->GetInformation()->GetBookId());
    const std::vector<CLMAnnotationStore::Mark> others = marks.GetMarksOfOtherPrintings(id, printing);
    if (!std::ranges::all_of(others, &CLMAnnotationStore::Mark::isNew) && marks.GetOutline(id, printing).isEmpty()) {
        beingRead.insert(id);
        keepOutline(marks, books, book, printing, true);
        beingRead.erase(id);
    }
    if (followNewPrinting(marks, *book, printing))
        keepOutline(marks, books, book, printing, false);
}

/// A new edition may come after the window was closed with the program, and it is to open at the same text. A Bible is
/// long, and the same verse is found without that.
void keepOutlineOfWindow(CLMAnnotationStore& marks, CLMBookCache& books, BookId id)
{
    const CLMBookPtr book = books.GetBook(id);
    const std::string printing = books.GetPrinting(id); // what the reader writes has none
    if (book && book->GetInformation()->GetCategory() != ebcBibles && !printing.empty() &&
        marks.GetOutline(id, printing).isEmpty())
        keepOutline(marks, books, book, printing, false);
}

/// Whether the book's file holds another one than the library knows, or another edition. Those in folders tell their
/// edition by their number, and may have got their titles from a list of volumes.
bool isReplaced(const LMLibrary::_sBook& known, const CLMBookPtr& book)
{
    if (!book || known.CATEGORY == ebcUserBooks || known.CATEGORY == ebcParallelBooks)
        return false;
    const auto present = book->GetInformation();
    const bool isFolder = known.LOCATION.endsWith(QStringLiteral("book.dat"), Qt::CaseInsensitive);
    return known.BOOKID != present->GetBookId() ||
           (!isFolder &&
            (known.EDITIONID != present->GetEditionId() || known.TITLE != QString::fromStdString(present->GetTitle())));
}

/// Notes, bookmarks and highlights stay with what they are about when a book is printed anew. An edition that the
/// library doesn't have, or has no longer, leaves its marks to the one that it has, once its window is closed. Notes
/// that meet there are joined.
void followPrintings(const LM::CLMGlobalObjects& objects)
{
    CLMAnnotationStore& marks = *objects.m_annotations;
    lmnotes::CNotesManager& notes = *objects.m_notes;
    CLMBookCache& books = *objects.m_bookCache;
    LMLibrary::CLibrary& library = *objects.m_library;
    const auto leaveOldEditions = [&marks, &library] {
        for (const BookId marked : marks.GetMarkedBooks()) {
            const LMLibrary::BookPtr present = library.FindBook(marked);
            if (!present || present->BOOKID == marked)
                continue;
            if (const CLMDocBase* const guest = findGuest(marked, library))
                QObject::connect(guest, &QObject::destroyed, &marks, &CLMAnnotationStore::opened,
                                 Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
            else
                marks.MoveMarks(marked, BookId(present->BOOKID));
        }
    };
    const auto place = [&marks, &books](BookId id) { placeMarks(marks, books, id); };
    const auto follow = [=, &marks, &notes, &books, &library](BookId id) {
        if (library.FindEdition(id))
            marks.ReturnMarks(id, books.GetPrinting(id));
        place(id); // new ones are known by the edition that they were made in
        leaveOldEditions();
        const LMLibrary::BookPtr present = library.FindBook(id);
        place(present ? BookId(present->BOOKID) : id);
        notes.JoinNotes();
    };
    // There may be many marks that an older program has made, and the reader is already at work.
    const auto followAll = [=, &marks, &notes, &books] {
        leaveOldEditions();
        for (const BookId id : marks.GetMarkedBooks())
            if (const std::string printing = books.GetPrinting(id);
                LMUserBook::isUserBookNumber(id) ||
                (!printing.empty() &&
                 (marks.NeedsOutline(id, printing) || !marks.GetMarksOfOtherPrintings(id, printing).empty())))
                QMetaObject::invokeMethod(
                    &marks, [=] { follow(id); }, Qt::QueuedConnection);
        QMetaObject::invokeMethod(&notes, &lmnotes::CNotesManager::JoinNotes, Qt::QueuedConnection);
    };
    for (const BookId id : books.GetOpenBooks())
        marks.SetPrinting(id, books.GetPrinting(id));
    books.SetOpened([=, &marks, &books, &library, &objects](BookId id, const std::string& path) {
        marks.SetPrinting(id, books.GetPrinting(id));
        QMetaObject::invokeMethod(&marks, [=, &marks, &books, &library, &objects] {
            const LMLibrary::BookPtr record = library.FindBookByLocation(QString::fromStdString(path));
            if (record && isReplaced(*record, books.OpenBook(CLMLibraryLocation(path))))
                LMVolinstall::CLMVolinstall(library, *objects.m_bookFactory, objects.m_paths.GetBooksFolder())
                    .InstallBook(record->LOCATION);
            follow(id);
            if (record && books.IsReplaced(id)) // whoever opens the book is still at it
                QTimer::singleShot(0, &marks, [id] { ShowNewPrinting(id); });
        });
    });
    // Thousands of marks may change at once, and each section tells it.
    const auto waiting = std::make_shared<std::set<BookId>>();
    const auto followOnce = [=, &marks](BookId id) {
        if (waiting->insert(id).second)
            QMetaObject::invokeMethod(
                &marks,
                [=] {
                    waiting->erase(id);
                    follow(id);
                },
                Qt::QueuedConnection);
    };
    QObject::connect(&marks, &CLMAnnotationStore::noteAdded, &marks,
                     [=](const CLMNote& note) { followOnce(note.GetBookId()); });
    QObject::connect(&marks, &CLMAnnotationStore::bookmarksChanged, &marks, followOnce);
    QObject::connect(objects.m_events.get(), &LMUI::CEventsManager::bookShown, &marks, [&marks, &books](BookId id) {
        QTimer::singleShot(openingTime, &marks, [=, &marks, &books] { keepOutlineOfWindow(marks, books, id); });
    });
    QObject::connect(&marks, &CLMAnnotationStore::opened, &marks, followAll);
    QObject::connect(objects.m_events.get(), &LMUI::CEventsManager::libraryChanged, &marks, followAll);
    followAll();
}

void watchBooks(const LM::CLMGlobalObjects& objects)
{
    auto* const timer = new DriveTimer(objects.m_events.get());
    timer->setSingleShot(true);
    QObject::connect(timer, &DriveTimer::due, timer, [timer, &objects] {
        ShowReplacedBooks();
        QStringList files; // may lie on drives of their own
        for (const BookId id : objects.m_bookCache->GetOpenBooks())
            if (const LMLibrary::BookPtr book = objects.m_library->FindBook(id))
                files += book->LOCATION;
        timer->SetFiles(files);
        timer->start();
    });
    timer->start(watchingTime);
}

/// Where in the user's archive it stands which library was open last.
std::string placeEntry()
{
    return (CLMAppPaths::GetSettingsFolder() + QStringLiteral("/library.place")).toStdString();
}

/// The library that was open last.
bool isCatalogueGone(const CLMAppPaths& paths)
{
    const QString file = paths.GetLibraryFile();
    return !QFile::exists(file) && ReadUserArchiveText(placeEntry()) == file.toStdString();
}

/// Its drive may not be connected yet. Whoever has taken only a damaged catalogue away still has his books there.
bool isLibraryAway(const CLMAppPaths& paths)
{
    return isCatalogueGone(paths) &&
           !QDirIterator(paths.GetBooksFolder(), QDir::Files, QDirIterator::Subdirectories).hasNext();
}

/// A new library in the place of one that only isn't there yet would hide in its turn when that is back. False when the
/// reader begins without any.
bool waitForLibrary(const CLMAppPaths& paths)
{
    while (isLibraryAway(paths)) {
        removeMadeFolders();
        TaskDialog question(nullptr);
        question.SetMainInstruction(QObject::tr("Your library isn't where it was"));
        question.setContent(QObject::tr("%1 isn't there. If it lies on a drive of its own, connect that first.")
                                .arg(QDir::toNativeSeparators(paths.GetLibraryFile())));
        question.setIcon(TaskIcon::warning);
        question.addCommandLink(QObject::tr("Try again"), QObject::tr("The drive is connected now."), idRetry, true);
        question.addCommandLink(QObject::tr("Begin without the library"),
                                QObject::tr("You can read your notes, but add no books. The next start looks for it "
                                            "again."),
                                idCancel, false);
        question.addCommandLink(QObject::tr("Begin a new library"),
                                QObject::tr("The old one won't come back, or you don't need it."), idYes, false);
        const int choice = question.exec();
        if (choice == idYes) {
            makeFolder(paths.GetBaseFolder());
            CLMAppPaths(); // makes the others
        }
        if (choice != idRetry)
            return choice == idYes;
    }
    return true;
}

/// They may lie anywhere, the default Bible among them.
QStringList enterBooksOfWindows(LMLibrary::CLibrary& library, LMVolinstall::CLMVolinstall installer)
{
    QStringList problems;
    CLMStudyView last;
    last.Load();
    for (const CLMStudyViewEntry& window : last.m_documents) {
        const QString file = QString::fromStdString(window.m_strFileName);
        const bool isBook = window.m_eDocType == dtBook || window.m_eDocType == dtPdf;
        if (isBook && QFile::exists(file) && !library.FindBookByLocation(file))
            problems += installer.InstallBook(file).problems;
    }
    return problems;
}

/// The file of the notes knows them, too, with those that the reader has given up. So they come only if all are gone.
void enterFeeds(LMLibrary::CLibrary& library, const QString& userData)
try {
    if (!library.FindBooksByCategory(ebcRssFeeds).empty())
        return;
    sqlite3x::sqlite3_connection notes(userData, sqlite3x::sqlite3_connection::Access::readOnly);
    sqlite3x::sqlite3_statement feeds(notes, "select URL, TITLE from RSSCHANNEL");
    for (sqlite3x::sqlite3_cursor feed = feeds.execute_reader(); feed.read();) {
        const QString address = QString::fromStdString(MakeRssUrl(feed.get_string(0), 0));
        library.AddBook({0,
                         library.CreateBookId(ebcRssFeeds),
                         0,
                         feed.get_qstring(1),
                         address,
                         {},
                         library.CategoryFolder(ebcRssFeeds),
                         ebcRssFeeds});
    }
} catch (const std::exception& error) { // the reader hears of it when his notes are opened
    qWarning("%s: %s", qPrintable(userData), error.what());
}

QStringList openCatalogue(LMLibrary::CLibrary& library, const CLMBookFactory& factory, const CLMAppPaths& paths)
{
    const QString file = paths.GetLibraryFile();
    putBackDeletedFile(file); // while it was open, perhaps with all books
    QString replaced = tellReplaced(file);
    if (!replaced.isEmpty())
        replaced += u' ' + QObject::tr("For what is missing here now, choose \"Import Books\" under \"Library\", and "
                                       "that file.");
    QStringList problems{keepUntilRead(replaced)};
    const bool isLost = isCatalogueGone(paths) && !isLibraryAway(paths);
    const bool isWanted = waitForLibrary(paths);
    // What is made in a catalogue that nobody keeps would be gone at the next start.
    QString refusal = isWanted ? QString()
                               : QObject::tr("Your library isn't there, so nothing can be added or changed in it. "
                                             "Connect its drive, then start the program again.");
    bool isRepaired = false;
    if (library.Open(isWanted ? file : QStringLiteral(":memory:")) == LMLibrary::CLibrary::State::notACatalogue) {
        if (const QString kept = LMLibrary::CLibrary::Rescue(file); !kept.isEmpty()) {
            problems.append(keepUntilRead(
                QObject::tr("The library was damaged. The books in your books folder are entered anew; your own "
                            "folders, feeds and web pages are there as far as they could be read. The damaged file is "
                            "kept as %1.")
                    .arg(kept)));
            library.Open(file);
            isRepaired = true;
        }
    }
    const auto isReadOnly = [&library] { return library.state() == LMLibrary::CLibrary::State::readOnly; };
    if (!isReadOnly()) // as a shared one may always be: who changes something is told
        problems.append(library.GetProblem());
    if (!library.isOpen()) {
        // The file stays as it is; this catalogue lasts as long as the program runs.
        library.Open(QStringLiteral(":memory:"));
        problems.append(QObject::tr("You can read your books, but add or change nothing in the library until you start "
                                    "the program again."));
        refusal = QObject::tr("Your library couldn't be opened when the program started, so nothing can be added or "
                              "changed in it. Start the program again.");
    }
    if (QFile::exists(file) && ReadUserArchiveText(placeEntry()) != file.toStdString())
        WriteUserArchiveEntry(placeEntry(), file.toStdString());
    CLMLibraryScanner scanner(library, factory, paths);
    if (library.state() == LMLibrary::CLibrary::State::created) {
        CProgressWnd progress(nullptr, QObject::tr("Reading your books"), false);
        problems += scanner.Rescan(progress).problems;
        if (isLost) {
            problems += enterBooksOfWindows(library, {library, factory, paths.GetBooksFolder()});
            problems.append(
                QObject::tr("%1, the list of your library, is missing. The books in your books folder and in your "
                            "windows are entered anew; other books, your own folders and web pages are not. If you "
                            "have that file elsewhere, end the program and put it back.")
                    .arg(QDir::toNativeSeparators(file)));
        }
    }
    if (isRepaired || isLost) {
        scanner.RestoreParallelBooks();
        enterFeeds(library, paths.GetUserDataFile());
    }
    scanner.FollowMovedBooks();
    scanner.RestoreHeaders();
    if (!isReadOnly())
        problems += scanner.AddNewBooks().problems;
    library.RefuseChanges(refusal);
    problems.removeAll(QString());
    return problems;
}

/// Whether the file is free, for which another program gets a moment. The reader sees what the start waits for.
bool waitForUserData(const QString& file)
{
    constexpr int patience = 5000, pause = 50;
    LateProgress progress(nullptr, QObject::tr("Opening your notes"));
    QElapsedTimer time;
    for (time.start(); isLocked(file); QThread::msleep(pause))
        if (time.hasExpired(patience) || !progress.OnProgress(100.0F * float(time.elapsed()) / patience,
                                                              QObject::tr("Another program is using them")))
            return false;
    return true;
}

} // namespace

QString findFolderProblem(const CLMAppPaths& paths)
{
    // The place of a drive may go with it, and only the system can make it again.
    const bool isAsked =
        !paths.GetProblem().isEmpty() && QFileInfo(paths.GetDataFolder()).isWritable() && isLibraryAway(paths);
    return isAsked ? QString() : paths.GetProblem();
}

QStringList openLibrary(Notices& notices)
{
    LM::CLMGlobalObjects& objects = LM::CLMGlobalObjects::Instance();
    objects.m_events = std::make_shared<LMUI::CEventsManager>();
    objects.m_query = std::make_shared<LMUI::CUIQuery>();
    objects.m_pageStore = std::make_shared<CLMMemBufMap>();
    objects.m_syncObject = std::make_shared<CLMSyncObject>();
    objects.m_history = std::make_shared<CLMHistoryManager>();
    objects.m_htmlQueue = std::make_shared<CLMMSHtmlQueue>();

    objects.m_library = std::make_shared<LMLibrary::CLibrary>();
    objects.m_searches = std::make_shared<CLMSearchStore>();
    objects.m_searches->SetPrintingOf([&objects](BookId id) { return objects.m_bookCache->GetPrinting(id); });
    objects.m_bookMap = std::make_shared<CLMBookMap>();
    objects.m_bookFactory = makeBookFactory(objects, notices);
    const QStringList problems = openCatalogue(*objects.m_library, *objects.m_bookFactory, objects.m_paths);
    QObject::connect(objects.m_library.get(), &DatabaseOwner::failed, &notices, &Notices::tell);
    objects.m_events->Follow(*objects.m_library);
    objects.m_bookCache = std::make_shared<CLMBookCache>(*objects.m_bookFactory, *objects.m_library);
    return problems;
}

QStringList openUserData(Notices& notices)
{
    LM::CLMGlobalObjects& objects = LM::CLMGlobalObjects::Instance();
    RefreshBibleCatalogueRecords(*objects.m_library, *objects.m_bookCache);
    const QString userData = objects.m_paths.GetUserDataFile();
    bool isFree = waitForUserData(userData);
    const QString damage = isFree ? rescueUserData(userData) : QString();
    QStringList problems{damage};
    // The reader's archive tells that there were notes.
    const std::string notesEntry = (CLMAppPaths::GetSettingsFolder() + QStringLiteral("/notes.place")).toStdString();
    const bool isLost = damage.isEmpty() && !QFile::exists(userData) && FindUserArchiveEntry(notesEntry);
    if (const QString map = objects.m_paths.GetBookMapFile(); !objects.m_bookMap->Open(map))
        problems.append(QObject::tr("\"%1\" is missing or damaged. Without it no passage of the Bible can be found. It "
                                    "comes with the program: keep the two together, or install the program again.")
                            .arg(map));
    objects.m_pronunciations = std::make_shared<CLMPronunciationDatabase>();
    objects.m_pronunciations->Open(objects.m_paths.GetPronunciationFile());
    objects.m_gospels = std::make_shared<CLMGospelList>(*objects.m_bookCache, *objects.m_bookMap);
    objects.m_gospels->Load(objects.m_paths.GetGospelFile());
    objects.m_bookFactory->AddKind(QStringLiteral(".lmp"), [&objects] {
        return std::make_shared<CLMParallelBook>(*objects.m_bookCache, *objects.m_gospels);
    });
    objects.m_plans = std::make_shared<LMDRP::CLMPlanDatabase>(*objects.m_bookMap);
    objects.m_annotations = std::make_shared<CLMAnnotationStore>();
    objects.m_notes = std::make_shared<lmnotes::CNotesManager>(*objects.m_annotations);

    for (UserDataStore* const store : std::initializer_list<UserDataStore*>{
             objects.m_plans.get(), objects.m_annotations.get(), objects.m_searches.get()}) {
        // Each tells once that it can't be read, and that may be now.
        QObject::connect(store, &UserDataStore::failed, &notices, &Notices::tell);
        isFree = store->Open(userData, isFree);
        if (!isFree && damage.isEmpty() && !problems.contains(store->GetProblem()))
            problems.append(store->GetProblem());
    }
    if (isLost && isFree) // else its disk may only be away
        problems.append(QObject::tr("%1, which holds your notes, bookmarks and reading plans, is missing, and an empty "
                                    "one takes its place. If you have that file elsewhere, end the program and put it "
                                    "back.")
                            .arg(QDir::toNativeSeparators(userData)));
    if (isFree && !FindUserArchiveEntry(notesEntry))
        WriteUserArchiveEntry(notesEntry, userData.toStdString());
    followPrintings(objects);
    watchBooks(objects);
    const auto followEditions = [&objects] {
        LMBookSelect::FollowEditions(*CLMSettings::Instance(), *objects.m_library);
    };
    followEditions();
    QObject::connect(objects.m_events.get(), &LMUI::CEventsManager::libraryChanged, objects.m_events.get(),
                     followEditions);
    problems.removeAll(QString());
    return problems;
}

} // namespace lm
