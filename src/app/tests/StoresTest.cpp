/*
 * Tests how the catalogue of books, the notes and the book cache come up and work together, on
 * real files in a temporary home that is made anew for each test. Many tests play several runs of
 * the program: they open the stores, change something, call Release, alter the files on the disk,
 * and open again to see what becomes of it. Where a test opens both stores, openLibrary comes
 * before openUserData. Both give back a list of what the user is to be told, empty if nothing is
 * wrong. Notes move to another edition only after a while, so such results are awaited with the
 * QTRY macros.
 */
#include "app/Stores.h"

#include "app/Bookshelf.h"
#include "app/Notices.h"
#include "base/DatabaseCopy.h"
#include "base/SafeFile.h"
#include "base/Sqlite.h"
#include "books/BookCache.h"
#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "core/UserArchive.h"
#include "kit/TaskDialog.h"
#include "library/Library.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/Versification.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"
#include "shell/UIEvents.h"
#include "userdata/AnnotationStore.h"
#include "userdata/NewPrinting.h"
#include "volinstall/Volinstall.h"
#include "zidwriter/ZidWriter.h"

#include <QtTest>

#include <sys/mount.h>

using LM::CLMGlobalObjects;

class StoresTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();
    void aNewLibraryTakesInTheBooksOnTheDisk();
    void aLibraryThatIsntThereIsWaitedFor();
    void aMissingCatalogueIsTold();
    void aCatalogueDeletedWhileItWasOpenIsThereAgain();
    void missingNotesAreTold();
    void booksAreReadSideBySide();
    void anotherEditionInTheSameFileTakesOver_data();
    void anotherEditionInTheSameFileTakesOver();
    void aReplacedBookGetsItsNewTitle();
    void notesOfTwoEditionsMeet();
    void notesComeBackWithTheirEdition();
    void notesOnAnEditionBesideTheLibraryKeepTheirVerse();
    void aNewEditionMayComeRightAfterTheFirstNote();
    void notesWaitWhileAFullDiskKeepsThemFromTheirPlace();
    void whatStandsInABookInAWindowIsKeptForItsNextEdition();
    void notesStayWhenItIsKnownHowTheirBookCounts_data();
    void notesStayWhenItIsKnownHowTheirBookCounts();
    void eachVolumeOfACommentaryCountsInItsOwnWay();
    void biblesOfOneNameCountEachInItsOwnWay_data();
    void biblesOfOneNameCountEachInItsOwnWay();
    void anEditionThatCountsOtherwiseGetsAnotherNameAtOnce();
    void ownReferencesCountLikeABibleThatIsGone();
    void outlinesStayWhileTheirBookCantBeRead();
    void onlyBiblesTellWhatBooksAreCalled();
    void aFirstStartThatWasKilledIsNothingToTell();
    void whoWritesInARemovedBookBringsItBack_data();
    void whoWritesInARemovedBookBringsItBack();
    void damagedFilesAreSetAside();
    void feedsComeBackWithTheirArticles();
    void notesThatCantBeReadAreMissedAloud();
    void booksCanBeReadWithoutTheCatalogue_data();
    void booksCanBeReadWithoutTheCatalogue();

private:
    static void writeBook(lm::BookId number, const QString& name, const QString& title = "Small");
    static void writePsalms(lm::BookId number, const QString& name, bool hasTitles);
    static void writeSongs(std::initializer_list<const char*> texts);

    static constexpr lm::BookId book{4711};
    static constexpr lm::BookId songs{0x01005d02};
    // Goes through the book cache, so a library must have been opened before; without it there are
    // no services to ask.
    static bool canRead() { return LM::services().m_bookCache->GetBook(book) != nullptr; }

    lm::Notices m_notices;
    // A pointer, so that init can put a new folder in its place; the former one is then deleted
    // with what the last test left in it.
    std::unique_ptr<QTemporaryDir> m_home;
    QString m_catalogue;
};

// The two variables must be set before the paths are asked for. Shared and own data lie in one
// folder here, and the book is written before a store is opened, so the first openLibrary finds it
// on the disk and no catalogue yet.
void StoresTest::init()
{
    m_home = std::make_unique<QTemporaryDir>();
    qputenv("LANTERNIST_SHARED", m_home->path().toUtf8());
    qputenv("LANTERNIST_DATA", m_home->path().toUtf8());
    const CLMAppPaths paths;
    m_catalogue = paths.GetLibraryFile();

    writeBook(book, "small.zid");
}

// The book has a single node, the one with key 0, which is why notes on it are put at section 0.
// The name is joined to the books folder as it is, so "../elsewhere.zid" leads out of it.
void StoresTest::writeBook(lm::BookId number, const QString& name, const QString& title)
{
    lm::ZidWriter writer(
        {.id = number, .title = title, .abbreviation = "S", .category = "Bibles", .syncType = "verse"});
    writer.beginNode({});
    writer.text("In the beginning");
    writer.write(CLMAppPaths().GetBooksFolder() + u'/' + name);
}

// Runs after a failed test too, so that the next one doesn't meet its open stores. Several tests
// have called Release themselves by then, so a second call must do no harm.
void StoresTest::cleanup()
{
    CLMGlobalObjects::Release();
}

void StoresTest::aNewLibraryTakesInTheBooksOnTheDisk()
{
    QCOMPARE(lm::openLibrary(m_notices), QStringList());
    QCOMPARE(lm::openUserData(m_notices), QStringList());
    QVERIFY(canRead());
}

void StoresTest::aLibraryThatIsntThereIsWaitedFor()
{
    const CLMAppPaths paths;
    const QString books = paths.GetBooksFolder();
    lm::openLibrary(m_notices);
    CLMGlobalObjects::Release();
    const auto away = [](const QString& path) { return path + ".away"; };
    // Has to be called before openLibrary, which doesn't return while its question is open. The
    // timer fires in the event loop of that dialog and finds it as the active one. The answer is
    // copied, since this function has long returned by then.
    const auto answer = [](const std::function<void(QDialog&)>& give) {
        QTimer::singleShot(0, qApp, [give] {
            auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            QVERIFY(question);
            give(*question);
        });
    };
    QVERIFY(QFile::rename(m_catalogue, away(m_catalogue)) && QDir().rename(books, away(books)));

    // Whoever declines goes on without his library: AddFolder gives 0, which means refused, and no
    // new catalogue is written where the old one belongs.
    answer([](QDialog& question) { question.reject(); });
    lm::openLibrary(m_notices);
    QVERIFY2(LM::services().m_library->AddFolder("Mine", 0) == 0, "it wouldn't be kept");
    CLMGlobalObjects::Release();
    QVERIFY2(!QFile::exists(m_catalogue), "it would hide behind the old one");

    // Where the drive isn't there, its place can't be made.
    const QString drive = m_home->filePath("drive"), file = drive + "/lib.db3";
    // A plain file stands where the folder should be, so nothing can be made below it. That is a
    // problem as long as no place of the library is noted; once library.place names a file there,
    // it is a library to be waited for, and findFolderProblem is silent.
    lm::writeFile(drive, "");
    qputenv("LANTERNIST_SHARED", drive.toUtf8());
    QVERIFY(!lm::findFolderProblem(CLMAppPaths()).isEmpty());
    const std::string entry = (CLMAppPaths::GetSettingsFolder() + "/library.place").toStdString();
    WriteUserArchiveEntry(entry, file.toStdString());
    QCOMPARE(lm::findFolderProblem(CLMAppPaths()), QString());
    // The noted place and the shared folder are set back before the last start, which has to look
    // for the true catalogue again.
    WriteUserArchiveEntry(entry, m_catalogue.toStdString());
    qputenv("LANTERNIST_SHARED", m_home->path().toUtf8());

    answer([&](QDialog& question) {
        // A folder can't be renamed to a name that is taken, so one that was made at the old place
        // in the meantime goes first. Retry then lets the same call of openLibrary look again and
        // find both.
        QVERIFY(QDir(books).removeRecursively());
        QVERIFY(QFile::rename(away(m_catalogue), m_catalogue) && QDir().rename(away(books), books));
        question.done(lm::idRetry);
    });
    lm::openLibrary(m_notices);
    QVERIFY(canRead());
}

void StoresTest::aMissingCatalogueIsTold()
{
    constexpr lm::BookId bible(0x03190114);
    // This Bible lies outside the books folder, so a look through that folder can't find it. Only
    // the saved window leads to it once the catalogue is gone.
    writeBook(bible, "../elsewhere.zid");
    const QString file = QDir::cleanPath(CLMAppPaths().GetBooksFolder() + "/../elsewhere.zid");
    lm::openLibrary(m_notices);
    CLMStudyView windows;
    windows.m_documents.push_back({.m_strFileName = file.toStdString(), .m_eDocType = dtBook});
    QVERIFY(windows.Save());
    CLMGlobalObjects::Release();
    QVERIFY(QFile::remove(m_catalogue));
    const QStringList told = lm::openLibrary(m_notices);
    QVERIFY(told.size() == 1 && told.front().contains(m_catalogue));
    QVERIFY2(LM::services().m_library->FindBook(bible), "he has it in a window");
    QVERIFY(LM::services().m_library->FindBook(book));
    CLMGlobalObjects::Release();
    // The loss is told once; the catalogue made in its place is then as good as another, and the
    // next start is silent.
    QCOMPARE(lm::openLibrary(m_notices), QStringList());
}

void StoresTest::aCatalogueDeletedWhileItWasOpenIsThereAgain()
{
    lm::openLibrary(m_notices);
    QVERIFY(LM::services().m_library->AddFolder("Mine", 0));
    // On Linux an open file lives on without its name until it is closed. The folder "Mine" shows
    // that its contents were saved: a catalogue put together from the books on the disk wouldn't
    // have it.
    QVERIFY(QFile::remove(m_catalogue));
    CLMGlobalObjects::Release();
    QCOMPARE(lm::openLibrary(m_notices), QStringList());
    QVERIFY(LM::services().m_library->FindFolder("Mine"));
}

void StoresTest::missingNotesAreTold()
{
    const QString notes = CLMAppPaths().GetUserDataFile();
    // The first round makes the notes, the second finds them deleted and must name the file in one
    // message, and the third shows that the loss isn't told again.
    for (const bool areLost : {false, true, false}) {
        QVERIFY(!areLost || QFile::remove(notes));
        lm::openLibrary(m_notices);
        const QStringList told = lm::openUserData(m_notices);
        QCOMPARE(told.size(), areLost ? 1 : 0);
        QVERIFY(!areLost || told.front().contains(notes));
        CLMGlobalObjects::Release();
    }
    // A disk that is away has them still.
    QVERIFY(QFile::remove(notes) && QFile::link(QStringLiteral("/nowhere/notes"), notes));
    lm::openLibrary(m_notices);
    const QStringList told = lm::openUserData(m_notices);
    QVERIFY2(told.size() == 1 && !told.front().contains("missing"), qPrintable(told.join(u'\n')));
    CLMGlobalObjects::Release();
    QVERIFY(QFile::remove(notes));
}

void StoresTest::booksAreReadSideBySide()
{
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    QVERIFY(CreateDefaultParallelBookFile());
    // The arrangement is opened by its path and not by a number, yet through the same cache as
    // other books.
    const CLMBookPtr parallel = LM::services().m_bookCache->OpenBook(CLMLibraryLocation(GetDefaultParallelBookPath()));
    QVERIFY(parallel);
    QCOMPARE(parallel->GetInformation()->GetTitle(), "Default");
    QVERIFY(LM::services().m_gospels->GetSectionCount() > 0);
}

void StoresTest::anotherEditionInTheSameFileTakesOver_data()
{
    QTest::addColumn<bool>("isReadAgain");
    QTest::addColumn<bool>("isOpened");
    // In the last case nobody touches the book after the start, so the exchange has to be noticed
    // without help.
    QTest::newRow("the reader has his books read again") << true << true;
    QTest::newRow("he opens it") << false << true;
    QTest::newRow("he does neither") << false << false;
}

void StoresTest::anotherEditionInTheSameFileTakesOver()
{
    QFETCH(bool, isReadAgain);
    QFETCH(bool, isOpened);
    // The two numbers differ only in their first byte, 03 and 04, which makes them two editions of
    // one book. A question for the third may therefore be answered with the fourth.
    constexpr lm::BookId third(0x03190114);
    constexpr lm::BookId fourth(0x04190114);
    writeBook(third, "king.zid");
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    // Counted to show later that the new edition took the place of the old one and wasn't added
    // beside it.
    const qsizetype books = LM::services().m_library->GetBooks().size();
    CLMNote note({third, 0}, "mine");
    QVERIFY(LM::services().m_annotations->UpdateNote(note));
    CLMSettings::Instance()->m_masterBible = std::int32_t(third);
    // Lets the work run that the note and the setting have queued, before the stores are closed.
    QCoreApplication::processEvents();
    CLMGlobalObjects::Release();

    writeBook(fourth, "king.zid");
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    if (isReadAgain)
        LMVolinstall::CLMVolinstall(*objects.m_library, *objects.m_bookFactory, objects.m_paths.GetBooksFolder())
            .InstallBook(objects.m_paths.GetBooksFolder() + "/king.zid");
    if (isOpened)
        QCOMPARE(objects.m_bookCache->GetBook(third)->GetInformation()->GetBookId(), fourth); // old links lead there
    // From here on nothing more is asked of the program but to turn its event loop. The library's
    // entry, the master Bible in the settings and the notes must all pass from the third to the
    // fourth, and the note stays at section 0.
    QTRY_COMPARE(objects.m_library->FindBook(third)->BOOKID, fourth);
    QCOMPARE(objects.m_library->GetBooks().size(), books);
    QTRY_COMPARE(CLMSettings::Instance()->m_masterBible, std::int32_t(fourth));
    QTRY_COMPARE(objects.m_annotations->GetNotedBooks(), std::vector{fourth});
    QCOMPARE(objects.m_annotations->GetNotePlaces(fourth).size(), 1u);
    QCOMPARE(objects.m_annotations->GetNotePlaces(fourth).front().section, 0);
}

/// Whoever replaced it, while it is open.
void StoresTest::aReplacedBookGetsItsNewTitle()
{
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    // Reading it puts the book into the cache, so that its file is exchanged while it is in use.
    // The number stays the same and only the title tells the two apart.
    QVERIFY(canRead());
    QCoreApplication::processEvents();
    writeBook(book, "small.zid", "Small, and corrected");
    ShowReplacedBooks();
    ShowReplacedBooks();
    QTRY_COMPARE(LM::services().m_library->FindBook(book)->TITLE, "Small, and corrected");
}

void StoresTest::notesOfTwoEditionsMeet()
{
    constexpr lm::BookId third(0x03190114);
    constexpr lm::BookId fourth(0x04190114);
    writeBook(third, "third.zid");
    writeBook(fourth, "fourth.zid");
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMNote one({third, 0}, "<p>one</p>"), other({fourth, 0}, "<p>other</p>");
    QVERIFY(LM::services().m_annotations->UpdateNote(one) && LM::services().m_annotations->UpdateNote(other));
    QCoreApplication::processEvents();
    CLMGlobalObjects::Release();

    // The file goes as well as the entry, since openLibrary takes in what it finds in the folder.
    // The entry is deleted before the notes are opened, so these find only the fourth edition.
    QVERIFY(QFile::remove(CLMAppPaths().GetBooksFolder() + "/third.zid"));
    lm::openLibrary(m_notices);
    LM::services().m_library->DeleteBook(LM::services().m_library->FindBook(third)->PKID);
    lm::openUserData(m_notices);
    const CLMAnnotationStore& notes = *LM::services().m_annotations;
    QTRY_COMPARE(notes.GetNotedBooks(), std::vector{fourth});
    // Both notes were at section 0, so they become one, with the text of the third edition first.
    // What is put between them is left open.
    QTRY_COMPARE(notes.GetNotesInRange(fourth).size(), 1u);
    const std::string text = notes.GetNotesInRange(fourth).front().GetText();
    QVERIFY(text.starts_with("<p>one</p>") && text.ends_with("<p>other</p>"));
}

/// Who removes it by mistake has an older one beside it, which counts no titles as verses.
void StoresTest::notesComeBackWithTheirEdition()
{
    constexpr lm::BookId third(0x03190114), fourth(0x04190114);
    for (const lm::BookId id : {third, fourth}) {
        lm::ZidWriter writer(
            {.id = id, .title = "Psalms", .abbreviation = "P", .category = "Bibles", .syncType = "verse"});
        writer.beginNode({.startsPage = true});
        std::uint8_t verse = 1;
        for (const char* const text : {"A psalm of David when he fled", "Lord how are they increased that trouble me",
                                       "Many there be which say of my soul", "But thou art a shield for me my glory"})
            if (id == fourth || text[0] != 'A') {
                writer.beginNode({.level = 1, .sync = {19, 3, verse}, .startsPage = verse == 1});
                writer.text(text);
                ++verse;
            }
        writer.write(CLMAppPaths().GetBooksFolder() + (id == third ? "/third.zid" : "/fourth.zid"));
    }
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    CLMAnnotationStore& marks = *objects.m_annotations;
    constexpr int many = 3;
    CLMNote note({fourth, many}, "<p>on many</p>");
    QVERIFY(objects.m_bookCache->GetBook(fourth) && marks.UpdateNote(note));
    // Gives the stores time to finish what the note and the opened book have set going, before the
    // edition is taken away.
    QTest::qWait(100);
    // A copy, since the entry is deleted in the next step and is needed again to put the edition
    // back.
    const LMLibrary::_sBook book = *objects.m_library->FindEdition(fourth);
    QVERIFY(objects.m_library->DeleteBook(book.PKID));
    // The cache would go on giving the deleted edition if it weren't told to forget it.
    objects.m_bookCache->Forget(fourth);
    QTRY_COMPARE(marks.GetNotedBooks(), std::vector{third});
    QVERIFY(objects.m_bookCache->GetBook(third));
    // The note follows its text and not its number: from 3 it goes to 2, and back to 3 when the
    // fourth edition returns.
    QTRY_COMPARE(marks.GetNotePlaces(third).front().section, many - 1);
    QVERIFY(objects.m_library->AddBook(book));
    QVERIFY(objects.m_bookCache->GetBook(fourth));
    QTRY_COMPARE(marks.GetNotedBooks(), std::vector{fourth});
    QTRY_COMPARE(marks.GetNotePlaces(fourth).front().section, many);
}

void StoresTest::notesOnAnEditionBesideTheLibraryKeepTheirVerse()
{
    constexpr lm::BookId third(0x03190114);
    constexpr lm::BookId fourth(0x04190114);
    // Prefaces come between the root and the first verse and push the keys back. Verse 5 has key 5
    // without them and key 8 with three, so a note that kept its bare number would land on the
    // wrong place.
    const auto write = [](lm::BookId number, const QString& path, int prefaces) {
        lm::ZidWriter writer(
            {.id = number, .title = "King", .abbreviation = "K", .category = "Bibles", .syncType = "verse"});
        writer.beginNode({.startsPage = true});
        for (int i = 0; i < prefaces; ++i)
            writer.beginNode({.level = 1, .title = "Preface", .startsPage = true});
        for (std::uint8_t verse = 1; verse < 9; ++verse) {
            writer.beginNode({.level = 1, .sync = {1, 1, verse}, .startsPage = verse == 1});
            writer.text("words");
        }
        writer.write(path);
    };
    write(third, CLMAppPaths().GetBooksFolder() + "/king.zid", 0);
    write(fourth, m_home->filePath("received.zid"), 3);
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    const auto keyOf = [](const CLMBookPtr& book) {
        return book->GetStructure()->FindKey(CLMBookReference(BCV(1, 1, 5)), true).value();
    };
    // Opened by its path, this edition is in the cache but not in the library. The note made in it
    // must go to the edition that the library has, from section 8 to section 5.
    const CLMBookPtr received =
        objects.m_bookCache->OpenBook(CLMLibraryLocation(m_home->filePath("received.zid").toStdString()));
    CLMNote note({fourth, keyOf(received)}, "on verse 5");
    QVERIFY(objects.m_annotations->UpdateNote(note));
    QTRY_COMPARE(objects.m_annotations->GetNotedBooks(), std::vector{third});
    QTRY_COMPARE(objects.m_annotations->GetNotePlaces(third).front().section,
                 keyOf(objects.m_bookCache->GetBook(third)));
}

// The songs have no verses, and their titles only count them, so "Song 1" may be another song in
// the next edition. Only the text tells where a note belongs. The root has key 0, thus the first
// song has key 1. A second call replaces the file under the same number.
void StoresTest::writeSongs(std::initializer_list<const char*> texts)
{
    lm::ZidWriter writer({.id = songs, .title = "Songs", .abbreviation = "S", .category = "Dictionaries"});
    writer.beginNode({});
    for (int number = 1; const char* const text : texts) {
        writer.beginNode({.level = 1, .title = QStringLiteral("Song %1").arg(number++)});
        writer.text(text);
    }
    writer.write(CLMAppPaths().GetBooksFolder() + "/songs.zid");
}

void StoresTest::aNewEditionMayComeRightAfterTheFirstNote()
{
    writeSongs({"The Lord is my shepherd I shall not want", "Make a joyful noise unto the Lord all ye lands"});
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMNote note({songs, 1}, "on the shepherd");
    QVERIFY(LM::services().m_annotations->UpdateNote(note));
    // One turn of the event loop is all the time there is between the note and the end of the
    // program. What is kept by then must suffice to find the song again.
    QCoreApplication::processEvents();
    CLMGlobalObjects::Release();

    writeSongs({"I will lift up mine eyes unto the hills from whence cometh my help",
                "Make a joyful noise unto the Lord all ye lands", "The Lord is my shepherd I shall not want"});
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    // The shepherd was the first song and is now the third, while the first place holds a text
    // that the old edition didn't have.
    QTRY_COMPARE(LM::services().m_annotations->GetNotePlaces(songs).front().section, 3);
}

void StoresTest::notesWaitWhileAFullDiskKeepsThemFromTheirPlace()
{
    const QByteArray disk = QFile::encodeName(m_home->path());
    // The small disk is laid over the home and hides what init wrote there, so the books folder
    // has to be made anew. Only root may do this; for others the test is skipped.
    if (mount("none", disk, "tmpfs", 0, "size=6m") != 0)
        QSKIP("only root has a small disk made");
    // The stores are closed first, since a disk with open files can't be unmounted. This happens
    // on an early return too, so that the temporary folder can be deleted afterwards.
    const auto remove = qScopeGuard([&] {
        CLMGlobalObjects::Release();
        umount(disk);
    });
    QVERIFY(QDir().mkpath(CLMAppPaths().GetBooksFolder()));
    writeSongs({"The Lord is my shepherd I shall not want", "Make a joyful noise unto the Lord all ye lands"});
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMAnnotationStore& marks = *LM::services().m_annotations;
    CLMNote note({songs, 1}, "on the shepherd");
    QVERIFY(marks.UpdateNote(note));
    CLMBookMark bookmark({songs, 0}, 1);
    QVERIFY(marks.UpdateBookmark(bookmark));
    CLMBookCache& books = *LM::services().m_bookCache;
    QVERIFY(books.GetBook(songs));
    QTest::qWait(100);
    // The outline of the old edition has to be on the disk before it is filled; without it the
    // notes couldn't be led to their new place.
    marks.Finish();

    // Written before the disk is filled, as the new edition needs room itself. The shepherd moves
    // from 1 to 2.
    writeSongs({"Make a joyful noise unto the Lord all ye lands", "The Lord is my shepherd I shall not want"});
    // Without a buffer a write that finds no room fails at once. The loop ends with the first one
    // that doesn't take all 4096 bytes.
    QFile filling(m_home->filePath("filling"));
    QVERIFY(filling.open(QFile::WriteOnly | QFile::Unbuffered));
    while (filling.write(QByteArray(4096, 'x')) == 4096)
        ;
    books.Forget(songs);
    QVERIFY(books.GetBook(songs));
    for (int look = 0; look < 2; ++look) {
        // Until they can be moved, the marks show nowhere: the note has section -1 and the
        // bookmark is left out. At its old number the note would stand on the wrong song.
        QCOMPARE(marks.GetNotePlaces(songs).front().section, -1);
        QCOMPARE(marks.GetNotesInRange(songs, 0, 2).size(), 0u);
        QVERIFY(!marks.GetSectionNotes(songs, 1));
        QCOMPARE(marks.GetBookmarks(songs, 0, 2).size(), 0u);
        QTest::qWait(200); // it is tried, and fails
    }
    // This frees the disk, and nothing else is called: the move must be tried again by itself. The
    // note then appears at 2, and the bookmark is there again.
    filling.resize(0);
    QTRY_COMPARE_WITH_TIMEOUT(marks.GetNotePlaces(songs).front().section, 2, 10'000);
    QVERIFY(marks.GetSectionNotes(songs, 2));
    QCOMPARE(marks.GetBookmarks(songs, 0, 2).size(), 1u);
}

/// The window may be left open in this one.
void StoresTest::whatStandsInABookInAWindowIsKeptForItsNextEdition()
{
    writeSongs({"The Lord is my shepherd I shall not want"});
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    QVERIFY(objects.m_bookCache->GetBook(songs));
    // The printing tells this state of the file from later ones that have the same number. The
    // outline is kept under both.
    const std::string printing = objects.m_bookCache->GetPrinting(songs);
    const auto isKept = [&] { return !objects.m_annotations->GetOutline(songs, printing).isEmpty(); };
    // The signal stands for a window that shows the book; the outline must be kept because of it,
    // without a note in the book.
    emit objects.m_events->bookShown(songs);
    QTRY_VERIFY(isKept());
    constexpr int many = 8;
    for (int later = 1; later <= many; ++later) {
        // A different number of Amens makes each file differ from those before it, so that each
        // counts as a new printing.
        writeSongs({"Make a joyful noise unto the Lord all ye lands", qPrintable(QString("Amen ").repeated(later))});
        objects.m_bookCache->Forget(songs);
        lm::outlineOf(*objects.m_annotations, *objects.m_bookCache->GetBook(songs),
                      objects.m_bookCache->GetPrinting(songs));
        objects.m_annotations->Finish();
        // The first outline outlasts seven later printings and is dropped with the eighth. Finish
        // comes first, so that the answer isn't asked for while work is pending.
        QCOMPARE(isKept(), later < many);
    }
}

constexpr lm::BookId hebrewBible(0x01005d03);

/// "HB" counts Joel as in Hebrew, which can be known only from its text.
void writeHebrewJoel(const QString& category, int prefaces, const QString& abbreviation = "HB")
{
    lm::ZidWriter writer(
        {.id = hebrewBible, .title = "Bibel", .abbreviation = abbreviation, .category = category, .syncType = "verse"});
    writer.beginNode({.startsPage = true});
    for (int i = 0; i < prefaces; ++i)
        writer.beginNode({.level = 1, .title = "Vorwort", .startsPage = true});
    // Joel has four chapters here, with 20, 27, 5 and 21 verses. The King James Version has three:
    // its 2:28 to 32 is chapter 3 here, and its chapter 3 is chapter 4. Prefaces come before these
    // verses and raise their keys. The text names verse and chapter, so no two verses are alike.
    for (std::uint8_t chapter = 1; const int verses : {20, 27, 5, 21}) {
        for (std::uint8_t verse = 1; verse <= verses; ++verse) {
            writer.beginNode({.level = 1, .sync = {29, chapter, verse}, .startsPage = verse == 1});
            writer.text(QStringLiteral("Vers%1 aus%2").arg(verse).arg(chapter));
        }
        ++chapter;
    }
    writer.write(CLMAppPaths().GetBooksFolder() + "/bibel.zid");
}

void StoresTest::notesStayWhenItIsKnownHowTheirBookCounts_data()
{
    QTest::addColumn<QString>("category");
    for (const char* category : {"Bibles", "Commentaries/Study Bibles"})
        QTest::newRow(category) << category;
}

void StoresTest::notesStayWhenItIsKnownHowTheirBookCounts()
{
    QFETCH(QString, category);
    // Asks for the book anew each time, so it answers for the edition that is open at the moment.
    // Without prefaces 4:1 has key 20 + 27 + 5 + 1 = 53.
    const auto keyOf = [](const BCV& verse) {
        return LM::services().m_bookCache->GetBook(hebrewBible)->GetStructure()->FindKey(CLMBookReference(verse), true);
    };
    writeHebrewJoel(category, 0);
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMNote note({hebrewBible, *keyOf({29, 4, 1, "HB"})}, "on chapter 4"); // nobody can tell yet
    QVERIFY(LM::services().m_annotations->UpdateNote(note));
    QCoreApplication::processEvents();
    CLMGlobalObjects::Release();

    writeHebrewJoel(category, 3);
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    const lm::Bookshelf books(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
    lm::BookLookup::setCurrent(&books);
    // Declared after the bookshelf and so run before it is destroyed; otherwise the lookup would
    // for a moment point to something that is gone.
    const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
    // Three prefaces push the verse from 53 to 56. The note must follow, and 4:1 in the Hebrew
    // count and 3:1 in that of the King James Version must both lead there.
    QTRY_COMPARE(objects.m_annotations->GetNotePlaces(hebrewBible).front().section, 20 + 27 + 5 + 1 + 3);
    QCOMPARE(keyOf({29, 4, 1, "HB"}), 20 + 27 + 5 + 1 + 3);
    QCOMPARE(keyOf({29, 3, 1, "KJV"}), 20 + 27 + 5 + 1 + 3);
}

/// Its volumes have one abbreviation, and most have none.
void StoresTest::eachVolumeOfACommentaryCountsInItsOwnWay()
{
    const QString commentaries = QStringLiteral("Commentaries/Study Bibles");
    // This volume has the same abbreviation but only one verse of Jonah, so it can't tell how Joel
    // is counted.
    lm::ZidWriter other(
        {.id = book, .title = "Jonah", .abbreviation = "HB", .category = commentaries, .syncType = "verse"});
    other.beginNode({.startsPage = true});
    other.beginNode({.level = 1, .sync = {32, 1, 1}, .startsPage = true});
    other.text("Jonah");
    other.write(CLMAppPaths().GetBooksFolder() + "/a.zid");
    // The second round writes Joel again without an abbreviation, so its way of counting can't be
    // looked up by a name and has to belong to the volume itself.
    for (const char* const abbreviation : {"HB", ""}) {
        writeHebrewJoel(commentaries, 0, abbreviation);
        lm::openLibrary(m_notices);
        const CLMGlobalObjects& objects = LM::services();
        QVERIFY(objects.m_bookMap->Open(objects.m_paths.GetBookMapFile()));
        const lm::Bookshelf books(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
        lm::BookLookup::setCurrent(&books);
        const auto joel = objects.m_bookCache->GetBook(hebrewBible)->GetStructure();
        // 2:28 in the King James Version is 3:1 here: after the 20 and 27 verses of two chapters
        // comes key 48.
        QCOMPARE(joel->FindKey(CLMBookReference({29, 2, 28, "KJV"}), true), 20 + 27 + 1);
        // The bookshelf refers to objects that Release takes away, so it mustn't be asked after
        // that.
        lm::BookLookup::setCurrent(nullptr);
        CLMGlobalObjects::Release();
    }
}

void StoresTest::biblesOfOneNameCountEachInItsOwnWay_data()
{
    QTest::addColumn<bool>("isOlderGone");
    QTest::newRow("beside each other") << false;
    QTest::newRow("one after the other") << true;
}

// Writes Psalms 3 to 8. The numbers are those of the King James Version; with titles each psalm
// has one verse more, so Psalm 3 has 9 instead of 8. The abbreviation is the same for all that are
// written here, which makes Bibles of one name.
void StoresTest::writePsalms(lm::BookId number, const QString& name, bool hasTitles)
{
    lm::ZidWriter writer({.id = number,
                          .title = QString::number(number),
                          .abbreviation = "LUT",
                          .category = "Bibles",
                          .syncType = "verse"});
    writer.beginNode({.startsPage = true});
    for (std::uint8_t psalm = 3; const int verses : {8, 8, 12, 10, 17, 9}) {
        for (std::uint8_t verse = 1; verse <= verses + hasTitles; ++verse) {
            writer.beginNode({.level = 1, .sync = {19, psalm, verse}, .startsPage = verse == 1});
            writer.text(QStringLiteral("Vers%1 aus%2").arg(verse).arg(psalm));
        }
        ++psalm;
    }
    writer.write(CLMAppPaths().GetBooksFolder() + u'/' + name);
}

/// The older one counts the psalms' titles not as verses, like the King James Version.
void StoresTest::biblesOfOneNameCountEachInItsOwnWay()
{
    QFETCH(bool, isOlderGone);
    // Here the last byte differs and not the first: these are two Bibles and not two editions of
    // one.
    constexpr lm::BookId older(0x01005d04), newer(0x01005d05);
    const QString folder = CLMAppPaths().GetBooksFolder();
    writePsalms(older, "a.zid", false);
    if (!isOlderGone)
        writePsalms(newer, "b.zid", true);
    lm::openLibrary(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    if (isOlderGone) {
        QVERIFY(objects.m_library->DeleteBook(objects.m_library->FindBook(older)->PKID));
        writePsalms(newer, "b.zid", true);
        LMVolinstall::CLMVolinstall(*objects.m_library, *objects.m_bookFactory, folder).InstallBook(folder + "/b.zid");
    }
    QVERIFY(objects.m_bookMap->Open(objects.m_paths.GetBookMapFile()));
    const lm::Bookshelf books(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
    lm::BookLookup::setCurrent(&books);
    const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
    // The number serves as both verse and key, as Psalm 3 comes right after the root. Its first
    // verse in the King James Version is verse 1 in the older Bible but verse 2 in the newer,
    // where the title is verse 1.
    for (const auto& [id, name, verse] : {std::tuple(older, "LUT", 1), std::tuple(newer, "LUT-2", 2)}) {
        const BCV usual(19, 3, 1, "KJV");
        QCOMPARE(objects.m_bookMap->InTranslation(BCV(19, 3, verse, name), "KJV"), usual);
        // The deleted Bible can't be opened, but its name has been checked above: references with
        // "LUT" must count as before, so the newer one doesn't inherit the name.
        if (id == older && isOlderGone)
            continue;
        const CLMBookPtr bible = objects.m_bookCache->GetBook(id);
        QCOMPARE(bible->GetInformation()->GetAbbreviation(), name);
        QCOMPARE(bible->GetStructure()->FindKey(CLMBookReference(usual), true), verse);
    }
}

void StoresTest::anEditionThatCountsOtherwiseGetsAnotherNameAtOnce()
{
    // Three editions of one Bible, each written over the one before. The second counts otherwise
    // than the first and gets a new name; the third counts like the second and keeps "LUT-2"
    // instead of getting yet another.
    constexpr lm::BookId first(0x01005d04), second(0x02005d04), third(0x03005d04);
    writePsalms(first, "a.zid", false);
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    const lm::Bookshelf books(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
    lm::BookLookup::setCurrent(&books);
    const auto after = qScopeGuard([] { lm::BookLookup::setCurrent(nullptr); });
    const auto nameOf = [&](lm::BookId id) {
        return objects.m_bookCache->GetBook(id)->GetInformation()->GetAbbreviation();
    };
    QCOMPARE(nameOf(first), "LUT");
    for (const lm::BookId edition : {second, third}) {
        writePsalms(edition, "a.zid", true);
        ShowReplacedBooks();
        ShowReplacedBooks();
        QTRY_COMPARE(nameOf(edition), "LUT-2");
    }
}

void StoresTest::ownReferencesCountLikeABibleThatIsGone()
{
    const QString file = QDir(m_home->path()).filePath(QStringLiteral("lent/KD4.udf"));
    // Plays one run: opens the library and the user book, lets the caller look at the library, and
    // checks that Hebrew 4:1 is 3:1 in the King James Version. It is called with the Bible there,
    // then without its file, then without the catalogue as well.
    const auto openBooks = [this, &file](auto work) {
        lm::openLibrary(m_notices);
        const CLMGlobalObjects& objects = LM::services();
        QVERIFY(objects.m_bookMap->Open(objects.m_paths.GetBookMapFile()));
        const lm::Bookshelf books(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
        lm::BookLookup::setCurrent(&books);
        objects.m_bookFactory->OpenBook(CLMLibraryLocation(file));
        work(*objects.m_library);
        QCOMPARE(objects.m_bookMap->InTranslation(BCV(29, 4, 1, "HB"), "KJV"), BCV(29, 3, 1, "KJV"));
        lm::BookLookup::setCurrent(nullptr);
        CLMGlobalObjects::Release();
    };
    LMUserBook::CSummaryInfo header(QFileInfo(file).path());
    QVERIFY(QDir().mkpath(header.GetFolder()));
    header.SetNumbering("HB");
    LMUserBook::CreateUserBook(header);
    writeHebrewJoel(QStringLiteral("Bibles"), 0);
    openBooks([](LMLibrary::CLibrary&) {});
    // Its disk isn't there.
    QVERIFY(QFile::remove(CLMAppPaths().GetBooksFolder() + "/bibel.zid"));
    openBooks([](LMLibrary::CLibrary&) {});
    // Somebody else never had it.
    QVERIFY(QFile::remove(m_catalogue));
    // The check makes sure that the new catalogue doesn't know the Bible, or the last round would
    // prove no more than the second.
    openBooks([](LMLibrary::CLibrary& library) { QVERIFY(!library.FindBook(hebrewBible)); });
}

/// Those of an earlier version are read anew.
void StoresTest::outlinesStayWhileTheirBookCantBeRead()
{
    QFile file(CLMAppPaths().GetBooksFolder() + "/small.zid");
    QVERIFY(file.open(QFile::ReadWrite));
    const QByteArray bytes = file.readAll();
    // The number at byte 164 is taken as the place of the text, and the bytes are written two
    // behind it. This depends on how ZidWriter lays out its files; if that changes, the test would
    // damage something else.
    file.seek(qFromLittleEndian<qint32>(bytes.data() + 4 * 41) + 2);
    file.write("\xFF\xFF\xFF"); // a word that the book doesn't have
    file.close();
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMAnnotationStore& marks = *LM::services().m_annotations;
    CLMNote note({book, 0}, "note");
    QVERIFY(marks.UpdateNote(note));
    QCoreApplication::processEvents();
    const std::string printing = LM::services().m_bookCache->GetPrinting(book);
    // The outline is empty because the text can't be read, yet the note could be made.
    QVERIFY(lm::Outline::unpack(marks.GetOutline(book, printing)).sections.empty());
    // Packed outlines begin with a mark. Without it this one passes for one of an earlier version,
    // which is why NeedsOutline asks for a new one.
    const QByteArray old = lm::Outline{.sections = {{.key = 0}}}.pack().mid(lm::Outline::mark.size());
    marks.KeepOutline(book, printing, old);
    marks.Finish();
    QVERIFY(marks.NeedsOutline(book, printing));
    // The signal is sent by hand to set the reading anew going, as if the notes had just been
    // opened. The book can't be read, so the old outline must stay as it is and not be replaced by
    // an empty one.
    emit marks.opened();
    QCoreApplication::processEvents();
    QCOMPARE(marks.GetOutline(book, printing), old);
}

void StoresTest::onlyBiblesTellWhatBooksAreCalled()
{
    const auto write = [](int id, const char* category, std::initializer_list<std::pair<int, const char*>> titles) {
        lm::ZidWriter writer({.id = lm::BookId(id),
                              .title = category,
                              .abbreviation = category,
                              .category = category,
                              .syncType = "verse"});
        writer.beginNode({.startsPage = true});
        std::uint8_t book = 0;
        for (const auto& [level, title] : titles) {
            // The number goes up at titles of level 2 and at the very first title. "Altes
            // Testament" thus gets 1, the three books of Moses 2 to 4, and "Markus", on level 1,
            // stays at 4.
            book += level == 2 || book == 0;
            writer.beginNode({.level = level, .title = title, .sync = {book, 1, 0}, .startsPage = true});
            writer.text("Text");
        }
        writer.write(CLMAppPaths().GetBooksFolder() + '/' + category + ".zid");
    };
    write(0x01005d04, "Bibles",
          {{1, "Altes Testament"}, {2, "1. Mose"}, {2, "2. Mose"}, {2, "3. Mose"}, {1, "Markus"}});
    write(0x02005d05, "Commentaries", {{1, "Kapitel Eins"}});
    lm::openLibrary(m_notices);
    const CLMGlobalObjects& objects = LM::services();
    const lm::Bookshelf books(*objects.m_library, *objects.m_bookFactory, *objects.m_bookCache);
    // Shows that the commentary is known by this abbreviation; otherwise the empty list below
    // might only mean that it wasn't found.
    QVERIFY(objects.m_library->FindBookByTrans("Commentaries"));
    QVERIFY(books.bookNames("Commentaries").empty());
    // Asked twice, as the second answer must be the same as the first even if it was kept from it.
    for (int time = 0; time < 2; ++time) {
        const auto names = books.bookNames("Bibles");
        QCOMPARE(names.size(), 1u);
        QCOMPARE(names[0].name, "Markus");
    }
}

void StoresTest::aFirstStartThatWasKilledIsNothingToTell()
{
    for (const QString& file : {m_catalogue, CLMAppPaths().GetUserDataFile()})
        lm::beginDatabase(file);
    QCOMPARE(lm::openLibrary(m_notices), QStringList());
    QCOMPARE(lm::openUserData(m_notices), QStringList());
    QVERIFY(canRead());
}

void StoresTest::whoWritesInARemovedBookBringsItBack_data()
{
    QTest::addColumn<bool>("isDeleted");
    QTest::newRow("from the library") << false;
    QTest::newRow("with its folder") << true;
}

void StoresTest::whoWritesInARemovedBookBringsItBack()
{
    QFETCH(const bool, isDeleted);
    LMUserBook::CSummaryInfo header(CLMAppPaths().GetBooksFolder() + "/sermons");
    constexpr lm::BookId sermons{0xFF0010};
    header.SetBookId(sermons);
    header.SetBookName("Sermons");
    header.SetUserBookType(LMUserBook::Organisation::Words);
    LMUserBook::CreateUserBook(header);
    lm::openLibrary(m_notices);
    LMLibrary::CLibrary& library = *LM::services().m_library;
    const std::uint32_t mine = library.AddFolder("Mine", library.CategoryFolder(ebcUserBooks));
    // The book is moved out of the folder where user books are put, so that its return to "Mine"
    // can be told from a mere new entry.
    QVERIFY(library.MoveBook(library.FindEdition(sermons)->PKID, mine));
    const auto book = std::dynamic_pointer_cast<CLMUserBook>(LM::services().m_bookCache->GetBook(sermons));
    QVERIFY(book);
    const CLMBookLocation item(sermons, LMUserBook::CLMUserBookManager(header.GetDatabasePath()).InsertSection(0, "1"));

    // A second connection to the same catalogue plays another program. It removes the book behind
    // the back of the first one and gives the name "Sermons" to another book.
    LMLibrary::CLibrary others;
    others.Open(m_catalogue);
    LMLibrary::_sBook another = *others.FindEdition(sermons);
    QVERIFY(others.DeleteBook(another.PKID));
    // Sets both numbers at once, so that the copied entry is a book of its own and not an edition
    // of the deleted one.
    another.BOOKID = lm::BookId(another.EDITIONID = 0xFF0011);
    another.LOCATION = "another";
    QVERIFY(others.AddBook(another));
    const LMUserBook::CLMUserBookManager stillOpen(header.GetDatabasePath());
    // In one case only the entry is gone, in the other the files are too, and saving has to make
    // them again.
    QVERIFY(!isDeleted || QDir(header.GetFolder()).removeRecursively());
    QString text = "<p>Grace</p>";
    // An empty answer means that it was saved. As the name is taken by now, the book comes back as
    // "Sermons (2)", in the folder "Mine" and at its old path.
    QCOMPARE(book->SaveSection(item, text, {}), QString());
    QCOMPARE(header.GetBookName(), "Sermons (2)");
    QCOMPARE(stillOpen.GetSectionData(item.GetSection()), "<p>Grace</p>");
    const LMLibrary::BookPtr back = others.FindEdition(sermons);
    QVERIFY(back && back->PARENTID == mine);
    QCOMPARE(back->LOCATION, header.GetDatabasePath());
}

void StoresTest::damagedFilesAreSetAside()
{
    const QByteArray damaged(5000, '?');
    for (const QString& file : {m_catalogue, CLMAppPaths().GetUserDataFile()})
        lm::writeFile(file, damaged);
    // The two calls stand in braces, which makes sure that the library is opened before the notes.
    // Each must tell one thing and name the file under which the damaged one is kept, byte for
    // byte.
    for (const QStringList& problems : {lm::openLibrary(m_notices), lm::openUserData(m_notices)}) {
        QCOMPARE(problems.size(), 1);
        const QString kept = QRegularExpression("\\S+\\.damaged-\\d+-\\d+").match(problems[0]).captured();
        QCOMPARE(lm::readFile(QDir(m_home->path()).filePath(kept)), damaged);
    }
    QVERIFY(canRead());
    // A note can be made, so new stores have taken the place of the damaged ones.
    CLMNote note({book, 1}, "goes on");
    QVERIFY(LM::services().m_annotations->UpdateNote(note));
}

void StoresTest::feedsComeBackWithTheirArticles()
{
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMGlobalObjects::Release();
    // The feed is put straight into the notes file while the program has it closed. The catalogue
    // never heard of it, and is then damaged as well.
    sqlite3x::sqlite3_connection(CLMAppPaths().GetUserDataFile())
        .run_script("insert into RSSCHANNEL (URL, TITLE, LINK, REFRESHED) values ('http://example.org/feed', "
                    "'Morning', '', '')");
    lm::writeFile(m_catalogue, QByteArray(5000, '?'));
    // The notes aren't opened in this run: openLibrary alone must fetch the feed from their file
    // when it makes the new catalogue.
    lm::openLibrary(m_notices);
    const auto feed = LM::services().m_library->FindBook("Morning");
    QVERIFY(feed && feed->CATEGORY == ebcRssFeeds);
    QCOMPARE(feed->LOCATION.toStdString(), MakeRssUrl("http://example.org/feed", 0));
}

void StoresTest::notesThatCantBeReadAreMissedAloud()
{
    lm::openLibrary(m_notices);
    lm::openUserData(m_notices);
    CLMGlobalObjects::Release();
    const QString file = CLMAppPaths().GetUserDataFile();
    QByteArray bytes = lm::readFile(file);
    constexpr int page = 4096; // the second one holds the notes
    // The length stays the same and the first page is whole, so the file still looks like a
    // database at its beginning. The damage shows only when the notes are read.
    lm::writeFile(file, bytes.replace(page, page, QByteArray(page, '?')));

    lm::openLibrary(m_notices);
    const QString told = lm::openUserData(m_notices).join(u'\n');
    QVERIFY2(told.contains("userdata.db3.damaged-"), qPrintable(told));
    CLMNote note({book, 1}, "goes on");
    QVERIFY(LM::services().m_annotations->UpdateNote(note));
    CLMGlobalObjects::Release();
    lm::openLibrary(m_notices);
    // The file set aside is told of once. The new one, with a note in it already, opens without a
    // word.
    QCOMPARE(lm::openUserData(m_notices), QStringList());
}

void StoresTest::booksCanBeReadWithoutTheCatalogue_data()
{
    QTest::addColumn<QByteArray>("sql");
    QTest::addColumn<QString>("told");
    QTest::newRow("written by a newer version") << QByteArray("PRAGMA user_version = 1000") << "newer";
    QTest::newRow("locked") << QByteArray("BEGIN EXCLUSIVE") << "another program";
}

void StoresTest::booksCanBeReadWithoutTheCatalogue()
{
    QFETCH(QByteArray, sql);
    QFETCH(QString, told);
    sqlite3x::sqlite3_connection other;
    other.open(m_catalogue);
    // The table makes the file a real database, so that it is refused for the version or the lock
    // and not as a damaged one. The connection stays open, and with it the lock in the second
    // case.
    other.run_script("CREATE TABLE OTHER (A); " + sql.toStdString());
    const QByteArray before = lm::readFile(m_catalogue);

    // Gives an empty text if nothing was told, so the check below fails with a message instead of
    // reaching into an empty list.
    const QString problem = lm::openLibrary(m_notices).value(0);
    QVERIFY2(problem.contains(told), qPrintable(problem));
    QVERIFY(canRead());
    // The catalogue belongs to somebody else for now: books are read without it, and not a byte of
    // it may change.
    QCOMPARE(lm::readFile(m_catalogue), before);
    other.close(); // which changes nothing for this program
    // The lock is gone, but the choice made at the start holds until the program ends. Changes are
    // still refused with 0, and GetRefusal gives the reason.
    QVERIFY2(LM::services().m_library->AddFolder("Mine", 0) == 0, "it wouldn't be kept");
    QVERIFY2(!LM::services().m_library->GetRefusal().isEmpty(), "New User Book asks for it");
}

QTEST_MAIN(StoresTest)
#include "StoresTest.moc"
