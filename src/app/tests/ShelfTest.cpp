/*
 * Plays a long random game with the library and compares it after reads and restarts with a model
 * kept in the test. One step changes the disk, installs, re-scans, removes, sorts, takes a note or
 * restarts, and the random numbers come from one seeded generator, so a seed replays its game.
 * booksIn() finds out what lies on the disk by comparing files with the printings made so far,
 * without asking the library. expectNew() enters new books into the model, and check() holds the
 * library's records against model and disk. A timer answers the dialogs that come up meanwhile, as
 * the steps would block in them.
 */
#include "app/Notices.h"
#include "app/Stores.h"
#include "base/SafeFile.h"
#include "books/BookCache.h"
#include "books/user/UserBookManager.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "dodiwriter/DodiWriter.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "libraryui/LibMan.h"
#include "libraryui/LibraryTree.h"
#include "libraryui/LibraryUi.h"
#include "locations/BookLocation.h"
#include "shell/MainWindow.h"
#include "userdata/AnnotationStore.h"
#include "volinstall/tests/StandIns.h"
#include "zidwriter/ZidWriter.h"

#include <QAction>
#include <QCryptographicHash>
#include <QDirIterator>
#include <QLabel>
#include <QRandomGenerator>
#include <QtTest>

#include <set>

using lm::BookId;
using LM::CLMGlobalObjects;

namespace
{

/// A book as it was printed once. Its word stands in no other printing.
struct Printing {
    BookId id;
    // 1 to 3 by chance for the single files, 1 for the books that DodiWriter makes, and 0 for the
    // reader's own.
    int edition = 0;
    QString title;
    QString word;
    std::map<QString, QByteArray> files; ///< those of its folder, or the one without a name
    QByteArray package = {};             ///< the same in one file
};

// Holds the word of the printing, so booksIn() can tell which book a folder holds without opening
// its main file.
constexpr const char* wordFile = "word.txt"; // in books of several files

} // namespace

/// Books are installed, moved, renamed, replaced, damaged and restored by chance, while disks come and go. The library
/// is compared with what lies on the disk: it has each book once, in the reader's folder, and opens what it says.
///
///     LM_SEED=7 LM_STEPS=5000 build/release/tests/app-ShelfTest
class ShelfTest : public QObject
{
    Q_OBJECT

private slots:
    void theLibraryKnowsItsBooks();

private:
    static int number(const char* name, int otherwise)
    {
        return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
    }
    // From 0 to below - 1, so below has to be greater than 0. Choices that bypass m_chance would
    // keep a seed from replaying its run.
    int chance(int below) { return int(m_chance.bounded(below)); }
    // Returns a reference into the container, which must not be empty.
    template <class Things>
    auto& any(Things& things)
    {
        return *std::next(things.begin(), chance(int(things.size())));
    }

    void start();
    void end();
    void answer();
    const Printing& print(int book);
    void put(const Printing& printing, const QString& folder, const QString& name);
    /// The books that lie in a folder, by their paths; null for damaged ones.
    std::map<QString, const Printing*> booksIn(const QString& folder) const;
    // What lies in the two folders that a re-scan is expected to read by itself.
    std::map<QString, const Printing*> scannedBooks() const;
    QStringList places() const;
    QString freeName(const QString& folder, const QString& ending);
    void takeStep();
    void touchDisk();
    void install(const QStringList& paths);
    void rescan();
    void expectNew(const std::map<QString, const Printing*>& found, bool isEach = true);
    void check(const std::map<QString, const Printing*>& read);
    void say(const QString& what) { m_log += what; }

    QRandomGenerator m_chance;
    std::unique_ptr<QTemporaryDir> m_home;
    std::unique_ptr<lm::Notices> m_notices;
    std::unique_ptr<lm::MainWindow> m_window;
    // Belongs to m_window. It is invalid after end() until start() has looked it up again.
    CLMLibMan* m_pane = nullptr;
    // A list, because booksIn() hands out pointers to its elements and print() goes on adding to
    // it. A vector would move them.
    std::list<Printing> m_printings;
    // The model of the library. An entry keeps the folder in which the book was first seen, and
    // just the sorting step changes it.
    std::map<BookId, std::uint32_t> m_known; ///< the folders of the library's books
    std::set<BookId> m_noted;                ///< the reader has a note in them
    std::int32_t m_bible = 0;                ///< his default one
    LMBookSelect::BookList m_ticked;
    std::set<QString> m_changed; ///< files that hold another book now
    // The texts of the answered dialogs, and what the library and the user data had to say when
    // they were opened.
    QStringList m_told;
    QStringList m_log;
};

// Opens the library and the user data in this process, as at a start of the program, and builds a
// window around them. Serves for the first start of a seed and for the restart step.
void ShelfTest::start()
{
    m_notices = std::make_unique<lm::Notices>();
    m_told += lm::openLibrary(*m_notices);
    m_told += lm::openUserData(*m_notices);
    CLMGlobalObjects& objects = CLMGlobalObjects::Instance();
    m_window = std::make_unique<lm::MainWindow>(*objects.m_syncObject);
    lm::addLibraryUi(*m_window, objects);
    m_window->showPane(4000);
    m_pane = m_window->findChild<CLMLibMan*>();
    QVERIFY(m_pane);
}

// Takes things down against the order of start(): the window uses the global objects, and these
// were opened with the Notices.
void ShelfTest::end()
{
    m_window.reset();
    CLMGlobalObjects::Release();
    m_notices.reset();
}

/// Reads what comes up, and agrees.
void ShelfTest::answer()
{
    // Called by the timer of theLibraryKnowsItsBooks(), also from within the event loop of a modal
    // dialog. Mostly there is none, and nothing happens.
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (!dialog)
        return;
    QStringList texts;
    for (const QLabel* const label : dialog->findChildren<QLabel*>())
        texts += label->text();
    texts.removeAll(QString());
    // One entry for each dialog, its labels joined by a bar without the empty ones. rescan() looks
    // for the beginnings and parts of these texts.
    m_told += texts.join(u'|');
    // Ends the dialog with Yes as its result, whichever buttons it has.
    dialog->done(lm::idYes);
}

/// The next printing of one of ten books: single files, folders or packages, and some of the reader's own.
const Printing& ShelfTest::print(int book)
{
    // Counts the printings and makes the word unique: each digit of the serial becomes a letter,
    // so number 12 gets "wordbc".
    const auto serial = int(m_printings.size());
    Printing printing;
    printing.word = "word";
    for (const QChar digit : QString::number(serial))
        printing.word += QChar('a' + digit.digitValue());
    printing.title = QString("Book %1 %2").arg(book).arg(printing.word);
    if (book < 5) {
        // Books 0 to 4 get the ids 100 to 104, the first three as Bibles. The edition is drawn
        // anew, so a later printing may be an older edition.
        printing.id = BookId(100 + book);
        printing.edition = 1 + chance(3);
        lm::ZidWriter writer({.id = printing.id,
                              .edition = printing.edition,
                              .title = printing.title,
                              .abbreviation = QString("B%1").arg(book),
                              .category = book < 3 ? "Bibles" : "Dictionaries",
                              .syncType = book < 3 ? "verse" : "word"});
        writer.beginNode({.title = "One"});
        writer.text(printing.word);
        printing.files[{}] = writer.bytes();
    } else if (book < 8) {
        lm::DodiWriter writer(
            {.publisher = 7, .book = quint16(200 + book), .syncType = "word", .title = printing.title});
        writer.beginPage();
        writer.beginSection(1, "One", {}, "one");
        writer.text(printing.word);
        writer.addFile(wordFile, printing.word.toUtf8());
        const QTemporaryDir folder;
        writer.write(folder.path());
        for (const QFileInfo& file : QDir(folder.path()).entryInfoList(QDir::Files))
            printing.files[file.fileName()] = lm::readFile(file.filePath());
        printing.edition = 1;
        // The publisher and the book number from above, packed into one number: book 5 gives 1 <<
        // 24 | 7 << 16 | 205, which is 17236173.
        printing.id = BookId(1 << 24 | 7 << 16 | (200 + book));
        std::vector<PackedFile> files;
        for (const auto& [file, bytes] : printing.files)
            files.push_back({"X/" + file.toUtf8(), bytes});
        // Written after the folder has been listed, so the package isn't one of its own files.
        writePackage(folder.filePath("x.lm"), files);
        printing.package = lm::readFile(folder.filePath("x.lm"));
    } else {
        const QTemporaryDir folder;
        // The serial fills the lower 16 bits. booksIn() knows the reader's own books by the 0xFF
        // above them, which holds for fewer than 65,536 printings.
        printing.id = BookId(0xFF0000 + serial); // each of them is another one
        LMUserBook::CSummaryInfo header(folder.path());
        header.SetBookName(printing.title);
        header.SetBookId(printing.id);
        LMUserBook::CreateUserBook(header);
        {
            // The manager has its own block, so that it is gone before the files of the database
            // are read below.
            LMUserBook::CLMUserBookManager own(header.GetDatabasePath());
            own.SetSectionData(own.InsertSection(own.GetTopics().front().key, "One"), printing.word.toStdString());
        }
        lm::writeFile(folder.filePath(wordFile), printing.word.toUtf8());
        for (const QFileInfo& file : QDir(folder.path()).entryInfoList(QDir::Files))
            printing.files[file.fileName()] = lm::readFile(file.filePath());
    }
    m_printings.push_back(std::move(printing));
    return m_printings.back();
}

// A printing of one file becomes name.zid. One with a package becomes name.lm or a folder, by
// chance, and one without a package a folder.
void ShelfTest::put(const Printing& printing, const QString& folder, const QString& name)
{
    QDir().mkpath(folder);
    const QString path = folder + u'/' + name;
    if (printing.files.contains({}))
        return lm::writeFile(path + ".zid", printing.files.at({}));
    if (!printing.package.isEmpty() && chance(2))
        return lm::writeFile(path + ".lm", printing.package);
    for (const auto& [file, bytes] : printing.files)
        lm::writeFile(path + u'/' + file, bytes);
}

std::map<QString, const Printing*> ShelfTest::booksIn(const QString& folder) const
{
    const auto find = [this](const auto& test) -> const Printing* {
        const auto found = std::ranges::find_if(m_printings, test);
        return found == m_printings.end() ? nullptr : &*found;
    };
    std::map<QString, const Printing*> books;
    QDirIterator entries(folder, QDir::Files, QDirIterator::Subdirectories);
    while (entries.hasNext()) {
        const QFileInfo file(entries.next());
        if (file.suffix() == "zid") {
            const QByteArray bytes = lm::readFile(file.filePath());
            // The whole content has to match. A file that was cut short equals no printing and
            // comes out as null, which means damaged.
            books[file.filePath()] = find([&](const Printing& printing) {
                const auto whole = printing.files.find({});
                return whole != printing.files.end() && whole->second == bytes;
            });
        } else if (file.suffix() == "lm") {
            const QByteArray bytes = lm::readFile(file.filePath());
            books[file.filePath()] = find([&](const Printing& printing) { return printing.package == bytes; });
        } else if (file.fileName() == wordFile) {
            const QString word = QString::fromUtf8(lm::readFile(file.filePath()));
            // There has to be a match, as the pointer is used at once. That holds because the
            // steps cut single files and leave those inside a book's folder whole.
            const Printing* const printing = find([&](const Printing& printing) { return printing.word == word; });
            const QString main = (printing->id >> 16) == 0xFF ? "KD4.udf" : "book.dat";
            const QString path = file.dir().filePath(main);
            // The database of the reader's own book isn't compared and counts as whole, while a
            // book.dat has to equal the printed one. The path of the main file is the key, since
            // check() looks for a record's LOCATION among these keys.
            const bool isWhole = main == "KD4.udf" || lm::readFile(path) == printing->files.at(main);
            books[path] = isWhole ? printing : nullptr;
        }
    }
    return books;
}

std::map<QString, const Printing*> ShelfTest::scannedBooks() const
{
    std::map<QString, const Printing*> books = booksIn(m_home->filePath("books"));
    books.merge(booksIn(m_home->filePath("lmbooks")));
    return books;
}

QStringList ShelfTest::places() const
{
    QStringList folders{m_home->filePath("books"), m_home->filePath("books/Mine/Deep"), m_home->filePath("lmbooks"),
                        m_home->filePath("Downloads")};
    // While the disk is away its folder must not be offered. mkpath() would make a new "usb", and
    // the real one couldn't be renamed back.
    if (QFile::exists(m_home->filePath("usb")))
        folders += m_home->filePath("usb/books");
    return folders;
}

/// Each folder has the same names.
QString ShelfTest::freeName(const QString& folder, const QString& ending)
{
    // Draws from n0 to n29 until neither the name nor the name with an ending is taken, so one of
    // the thirty has to be free. With so few names, books of different folders often have the same
    // one.
    QString name;
    do
        name = QString("n%1").arg(chance(30));
    while (!QDir(folder).entryList({name, name + ".*"}).isEmpty());
    return name + ending;
}

/// What the reader does with his file manager.
void ShelfTest::touchDisk()
{
    const auto thingOf = [](const QString& main) { // the file or the folder that is the book
        const QFileInfo file(main);
        return file.fileName() == "book.dat" || file.fileName() == "KD4.udf" ? file.path() : main;
    };
    std::map<QString, const Printing*> all = booksIn(m_home->path());
    // The reader can't reach books on a disk that is away.
    std::erase_if(all, [&](const auto& book) { return book.first.contains("/usb.away/"); });
    // 0 to 2 make a new book, as does any number while there is none; 3 and 4 move one, 5 deletes,
    // 6 damages, 7 swaps, 8 replaces. 9 takes the disk away or brings it back, and so do 6 and 8
    // when the drawn book doesn't suit them.
    const int choice = chance(10);
    if (choice < 3 || all.empty()) {
        const Printing& printing = print(chance(10));
        const QStringList folders = places();
        const QString& folder = folders[chance(int(folders.size()))];
        const QString name = freeName(folder, {});
        put(printing, folder, name);
        // put() may choose the form by chance, so several possible main files are noted. check()
        // accepts a book it didn't expect if its record points to a noted path.
        for (const char* const ending : {".zid", "/KD4.udf", "/book.dat"})
            m_changed.insert(folder + u'/' + name + ending);
        return say("put " + printing.title + " in " + folder + u'/' + name);
    }
    const auto& [main, printing] = any(all);
    const QString thing = thingOf(main);
    const QStringList folders = places();
    const QString folder = folders[chance(int(folders.size()))];
    QDir().mkpath(folder);
    if (choice < 5) {
        const QString ending = QFileInfo(thing).isFile() ? u'.' + QFileInfo(thing).suffix() : QString();
        const QString to = folder + u'/' + freeName(folder, ending);
        QVERIFY(QFile::rename(thing, to));
        // For a folder the main file is noted too: with thing "/a/n1" and main "/a/n1/book.dat",
        // mid() leaves "/book.dat" to be added to the new place. For a single file both entries
        // are the same.
        m_changed.insert({to, to + main.mid(thing.size())});
        return say("move " + thing + " to " + to);
    }
    if (choice == 5) {
        // One of the two calls fits: the first does nothing for a single file, and the second
        // can't remove a folder.
        QDir(thing).removeRecursively();
        QFile::remove(thing);
        return say("delete " + thing);
    }
    if (choice == 6 && QFileInfo(thing).isFile()) {
        QFile file(thing);
        // A third of a file matches no printing, so booksIn() gives null for it from now on.
        QVERIFY(file.resize(file.size() / 3));
        return say("damage " + thing);
    }
    if (choice == 7) {
        const QString other = thingOf(any(all).first);
        // Only things with the same ending change places, so a .zid stays a .zid and a folder
        // stays a folder.
        if (other == thing || QFileInfo(other).suffix() != QFileInfo(thing).suffix())
            return;
        QVERIFY(QFile::rename(thing, thing + "~") && QFile::rename(other, thing) && QFile::rename(thing + "~", other));
        m_changed.insert({main, thing, other});
        return say("swap " + thing + " and " + other);
    }
    if (choice == 8 && QFileInfo(thing).suffix() == "zid") {
        // Numbers below 5 give a single file, which can take the place of another one. It may be
        // another book or another edition of the same.
        const Printing& other = print(chance(5));
        lm::writeFile(thing, other.files.at({}));
        m_changed.insert(thing);
        return say("replace " + thing + " by " + other.title);
    }
    const QString usb = m_home->filePath("usb");
    const QString away = m_home->filePath("usb.away");
    // If the disk is there it goes, otherwise it comes back. Its books keep their paths that way.
    if (QFile::exists(usb) && QFile::rename(usb, away))
        say("disk goes");
    else if (QFile::rename(away, usb))
        say("disk comes");
}

// Takes over into the model what the library has just read. Damaged files are passed over, and
// books already known keep their entry, so that check() notices when one has changed its folder.
// Without isEach a book may be missing from the library, and then it isn't entered.
void ShelfTest::expectNew(const std::map<QString, const Printing*>& found, bool isEach)
{
    for (const auto& [path, printing] : found) {
        if (!printing || m_known.contains(printing->id))
            continue;
        const LMLibrary::BookPtr record = LM::services().m_library->FindBook(printing->id);
        QVERIFY2(record || !isEach, qPrintable(path + " isn't in the library"));
        if (record)
            m_known[printing->id] = record->PARENTID;
    }
}

void ShelfTest::install(const QStringList& paths)
{
    std::map<QString, const Printing*> found;
    for (const QString& path : paths) {
        // A folder stands for the books in and below it, a file just for itself. This is read
        // before InstallBooks(), so the pane's work can't change what is expected.
        if (QFileInfo(path).isDir())
            found.merge(booksIn(path));
        else
            found[path] = booksIn(QFileInfo(path).path())[path];
    }
    m_told.clear();
    say("install " + paths.join(u' '));
    m_pane->InstallBooks(paths);
    expectNew(found);
    // A failed QVERIFY leaves only the method it stands in, so the failure has to be asked for
    // here before going on.
    if (QTest::currentTestFailed())
        return;
    check(found);
}

void ShelfTest::rescan()
{
    say("re-scan");
    m_told.clear();
    LMLibrary::CLibrary& library = *LM::services().m_library;
    // The books that the library already has at their present paths, wherever they lie. They are
    // gathered before the scan, because it may change the locations.
    std::map<QString, const Printing*> elsewhere = booksIn(m_home->path());
    std::erase_if(elsewhere, [&library](const auto& book) { return !library.FindBookByLocation(book.first); });
    for (QAction* const action : m_pane->findChildren<QAction*>())
        if (action->text() == "Re-scan library folder")
            action->trigger();
    std::map<QString, const Printing*> found = scannedBooks();
    found.merge(elsewhere);
    // answer() has agreed to let the missing books go. The model gives up those that the library
    // no longer has and that no whole file found here holds. A book dropped although its file is
    // there stays in the model, and check() reports it.
    if (m_told.removeIf([](const QString& text) { return text.startsWith("These books are no longer on the disk"); }))
        std::erase_if(m_known, [&](const auto& book) {
            const auto isThere = [&book](const auto& file) { return file.second && file.second->id == book.first; };
            return !library.FindEdition(book.first) && std::ranges::none_of(found, isThere);
        });
    expectNew(found);
    if (QTest::currentTestFailed())
        return;
    check(found);
    // These three messages may come up without any damaged file, so they are taken out before the
    // rest is judged.
    m_told.removeIf([](const QString& text) { return text.startsWith("You have removed"); }); // and wants them back
    m_told.removeIf([](const QString& text) { return text.contains("|Your library has another printing"); });
    m_told.removeIf([](const QString& text) { return text.contains("it can't take the place of the book in"); });
    const QString told = m_told.join(u'\n');
    int damaged = 0;
    for (const auto& [path, printing] : found) {
        // A damaged file has to be named once, neither passed over nor told twice. If none is
        // damaged, nothing may be left over.
        if (!printing) {
            ++damaged;
            QVERIFY2(told.count(path) == 1, qPrintable(path + " is told " + told));
        }
    }
    QVERIFY2(damaged || told.isEmpty(), qPrintable(told));
}

/// After these books have been read.
void ShelfTest::check(const std::map<QString, const Printing*>& read)
{
    const CLMGlobalObjects& objects = LM::services();
    const std::map<QString, const Printing*> disk = booksIn(m_home->path());
    std::set<BookId> ids;
    std::set<QString> locations;
    for (const LMLibrary::BookPtr& record : objects.m_library->GetBooks()) {
        // try_emplace() leaves an entry that is already there alone, so a book the model knows is
        // still held to its folder.
        if (m_changed.contains(record->LOCATION)) // it comes in the place of the one that was there
            m_known.try_emplace(record->BOOKID, record->PARENTID);
        QVERIFY2(m_known.contains(record->BOOKID), qPrintable(record->TITLE + " came by itself"));
        QVERIFY2(ids.insert(record->BOOKID).second, qPrintable(record->TITLE + " is there twice"));
        // Several records may have no location, but two must not share one.
        QVERIFY2(record->LOCATION.isEmpty() || locations.insert(record->LOCATION).second,
                 qPrintable(record->LOCATION + " is there twice"));
        QVERIFY2(record->PARENTID == m_known[record->BOOKID], qPrintable(record->TITLE + " has left its folder"));
    }
    // The other direction: what the model knows has to be in the library, also while its disk is
    // away.
    for (const auto& [id, folder] : m_known)
        QVERIFY2(ids.contains(id), qPrintable(QString("%1 is gone").arg(id)));

    // A note has to outlast the removal of its book, since takeStep() doesn't take the id out of
    // m_noted.
    for (const BookId id : m_noted)
        QCOMPARE(int(objects.m_annotations->GetNotePlaces(id).size()), 1);
    QCOMPARE(std::int32_t(CLMSettings::Instance()->m_masterBible), m_bible);
    QCOMPARE(CLMSettings::Instance()->m_booksettings.m_parallelbibles, m_ticked);

    // The highest edition of each book among those just read. If 1 and 3 were read, a record that
    // points to edition 2 fails below, while a newer one from an earlier read would do.
    std::map<BookId, int> newest;
    for (const auto& [path, printing] : read)
        if (printing)
            newest[printing->id] = std::max(newest[printing->id], printing->edition);
    for (const auto& [id, edition] : newest) {
        // There is a record: expectNew() has put these ids into the model, and the loop over
        // m_known has found them in the library.
        const LMLibrary::BookPtr record = objects.m_library->FindBook(id);
        const auto found = disk.find(record->LOCATION);
        QVERIFY2(found != disk.end(), qPrintable(record->LOCATION + " isn't there"));
        const Printing* const printing = found->second;
        QVERIFY2(printing && printing->id == id, qPrintable(record->LOCATION + " is another or damaged"));
        QVERIFY2(printing->edition >= edition, qPrintable(record->LOCATION + " is an old edition"));
        QCOMPARE(record->TITLE, printing->title);
        const CLMBookPtr book = objects.m_bookCache->GetBook(id);
        QVERIFY2(book, qPrintable(record->LOCATION + " doesn't open"));
        std::int32_t key = 0;
        // Goes down by the first child from the root until a section has none. Its key is that of
        // the page with the word.
        for (auto below = book->GetStructure()->GetChildKeys(0); !below.empty();
             below = book->GetStructure()->GetChildKeys(key))
            key = below.front().key;
        const CLMMemBufPtr page = book->GetContent(CLMBookLocation(id, key), {});
        QVERIFY2(page && page->ToString().find(printing->word.toStdString()) != std::string::npos,
                 qPrintable(record->LOCATION + " opens another text"));
    }
}

void ShelfTest::takeStep()
{
    // Out of 20: 0 to 8 touch the disk, 9 to 12 install, 13 to 15 re-scan, and one number each
    // removes, sorts, restarts or takes a note. Without a known book the removing, sorting and
    // noting steps do nothing.
    const int choice = chance(20);
    LMLibrary::CLibrary& library = *LM::services().m_library;
    if (choice < 9) {
        touchDisk();
    } else if (choice < 13) {
        const auto all = booksIn(m_home->path());
        QStringList paths;
        // One or two books are drawn, perhaps the same one twice, which removeDuplicates()
        // settles. One time in five the whole download folder takes their place.
        for (int i = 1 + chance(2); i > 0 && !all.empty(); --i)
            paths += any(all).first;
        if (chance(5) == 0)
            paths = {m_home->filePath("Downloads")};
        paths.removeDuplicates();
        if (!paths.filter("/usb.away/").isEmpty() || paths.isEmpty())
            return;
        if (booksIn(m_home->filePath("Downloads")).empty() && paths.front().endsWith("Downloads"))
            return;
        install(paths);
    } else if (choice < 16) {
        rescan();
    } else if (choice == 16 && !m_known.empty()) {
        // A copy and not a reference, because the entry itself is erased below.
        const BookId id = any(m_known).first;
        say(QString("remove %1").arg(id));
        // Otherwise a removed book that came back at this path would pass as a replacement in
        // check().
        m_changed.erase(library.FindBook(id)->LOCATION);
        m_pane->SelectBook(id);
        for (QAction* const action : m_pane->findChildren<QAction*>())
            if (action->text() == "Remove")
                action->trigger();
        m_known.erase(id);
        QVERIFY(!library.FindBook(id));
    } else if (choice == 17 && !m_known.empty()) {
        // References into the model, so setting folder below changes what check() expects of this
        // book.
        auto& [id, folder] = any(m_known);
        const LMLibrary::BookPtr record = library.FindBook(id);
        const QString name = QString("Mine %1").arg(chance(5));
        const std::uint32_t parent = library.CategoryFolder(_EBookCategory(record->CATEGORY));
        library.AddFolder(name, parent);
        // One of five names is drawn, so the folder may exist already. It is looked up by name and
        // parent to get its key.
        folder = library.FindFolder(name, parent)->PKID;
        library.MoveBook(record->PKID, folder);
        say(QString("sort %1").arg(id));
    } else if (choice == 19 && !m_known.empty()) {
        const BookId id = any(m_known).first;
        CLMNote note({id, 0}, "mine");
        // A book gets a note only the first time, as check() expects exactly one place in it.
        if (m_noted.insert(id).second)
            QVERIFY(LM::services().m_annotations->UpdateNote(note));
        CLMSettings& settings = *CLMSettings::Instance();
        settings.m_masterBible = m_bible = 100 + chance(3);
        m_ticked = {{100 + chance(3), true}, {103, false}};
        settings.m_booksettings.m_parallelbibles = m_ticked;
        say(QString("note in %1").arg(id));
    } else if (choice == 18) {
        say("restart");
        // Where each book was before the restart, to compare with what the opened library says.
        std::map<BookId, QString> before;
        for (const LMLibrary::BookPtr& record : library.GetBooks())
            before[record->BOOKID] = record->LOCATION;
        end();
        start();
        const std::map<QString, const Printing*> disk = booksIn(m_home->path());
        for (const LMLibrary::BookPtr& record : LM::services().m_library->GetBooks()) {
            const auto there = disk.find(record->LOCATION);
            // After a start a record may have no location, its old one, or a new one at which that
            // very book lies whole.
            QVERIFY2(record->LOCATION.isEmpty() || before[record->BOOKID] == record->LOCATION ||
                         (there != disk.end() && there->second && there->second->id == record->BOOKID),
                     qPrintable(record->TITLE + " is looked for in " + record->LOCATION));
        }
        // The start may take in books from this folder but needn't, so none is demanded. The empty
        // map below means that no book is opened, and records, notes and settings are still
        // compared.
        expectNew(booksIn(m_home->filePath("lmbooks")), false);
        check({});
    }
}

void ShelfTest::theLibraryKnowsItsBooks()
{
    QTimer reader;
    // With an interval of 0 it fires whenever an event loop runs, also that of a dialog. Without
    // it the first modal dialog would hold the test up for good.
    reader.callOnTimeout(this, &ShelfTest::answer);
    reader.start(0);
    const int first = number("LM_SEED", 1);
    const int seeds = number("LM_SEEDS", 1);
    // LM_SEED=7 with LM_SEEDS=3 plays the seeds 7, 8 and 9, each in a new folder and with an empty
    // model.
    for (int seed = first; seed < first + seeds; ++seed) {
        m_chance.seed(seed);
        m_home = std::make_unique<QTemporaryDir>();
        QVERIFY(QDir(m_home->path()).mkdir("usb"));
        qputenv("LANTERNIST_SHARED", m_home->path().toUtf8());
        qputenv("LANTERNIST_DATA", m_home->filePath("data").toUtf8());
        m_known.clear();
        m_noted.clear();
        m_changed.clear();
        // The settings belong to the process and not to a seed, so the expected values start from
        // what they hold now.
        m_bible = CLMSettings::Instance()->m_masterBible;
        m_ticked = CLMSettings::Instance()->m_booksettings.m_parallelbibles;
        m_printings.clear();
        m_log.clear();
        start();
        const int steps = number("LM_STEPS", 100);
        for (int step = 0; step < steps; ++step) {
            // An exception becomes a test failure here, so that the seed, the step and the log are
            // still printed.
            try {
                takeStep();
            } catch (const std::exception& error) {
                QTest::qFail(error.what(), __FILE__, __LINE__);
            }
            if (QTest::currentTestFailed()) {
                qWarning("seed %d, step %d", seed, step);
                // The last 12 lines, or as many as LM_LOG says. last() must not be asked for more
                // than there are. The path of the temporary folder is cut out to keep the lines
                // short.
                for (const QString& line : m_log.last(std::min<qsizetype>(m_log.size(), number("LM_LOG", 12))))
                    qWarning("  %s", qPrintable(QString(line).remove(m_home->path())));
                // With LM_KEEP set the folder stays on the disk and can be looked at afterwards.
                m_home->setAutoRemove(!qEnvironmentVariableIsSet("LM_KEEP"));
                // The window and the global objects have to go before main() ends the application.
                end();
                return;
            }
        }
        end();
    }
}

// Written out in place of QTEST_MAIN, because the theme is applied between the making of the
// application and the test.
int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    lm::applyTheme(lm::Theme::blue);
    ShelfTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "ShelfTest.moc"
