/*
 * Runs the library's commands against a real catalogue in a temporary folder, answering their
 * modal dialogs by timer, then compares the catalogue records and parallel book files with what
 * was typed. A test hands a command to fillIn, which returns once the dialog has closed, so the
 * checks after it see the finished result. Before each test init builds new settings, services and
 * three Bibles with the ids 1, 2 and 3, which the tests rely on by number and title. The catalogue
 * is reached through m_library, which is borrowed from the services and valid only until cleanup
 * releases them.
 */
#include "libraryui/LibraryCommands.h"

#include "books/BookCache.h"
#include "books/parallel/ParallelBook.h"
#include "books/user/UserBook.h"
#include "core/Settings.h"
#include "kit/CheckListBox.h"
#include "locations/InternalUrl.h"
#include "locations/Versification.h"
#include "shell/tests/SharedServices.h"
#include "userdata/tests/WebServer.h"
#include "words/SearchRuns.h"

#include <QLineEdit>
#include <QtTest>

using namespace lm;

namespace
{

const SearchRuns noRuns;

/// Writes into the enabled fields of the next dialog and presses its default button; then Escape, should it stay open.
/// The answer is what the dialog said beside its fields.
QString fillIn(const std::function<void()>& open, const QStringList& texts)
{
    QString problem;
    QTimer timer;
    // The dialog blocks inside open(), so this runs from the dialog's own event loop. Until a
    // modal dialog is up, it returns and tries again at the next tick.
    timer.callOnTimeout([&] {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog)
            return;
        // Stopped before the click, because a command that runs an event loop of its own would let
        // the timer fire again and fill in the dialog twice.
        timer.stop();
        // Texts go to the enabled fields in the order findChildren gives them. Fields left over
        // keep what the dialog put there, so an empty list accepts the dialog as it opened.
        QStringList left = texts;
        for (QLineEdit* const field : dialog->findChildren<QLineEdit*>())
            if (field->isEnabled() && !left.isEmpty())
                field->setText(left.takeFirst());
        for (QPushButton* const button : dialog->findChildren<QPushButton*>())
            if (button->isDefault())
                button->click();
        // Read after the click, which is what triggers the check of the entries, and before the
        // dialog is closed.
        for (const QLabel* const text : dialog->findChildren<QLabel*>("problem"))
            problem += text->text();
        // A dialog that refused its entries is still open; without this, open() would not return
        // and the test would hang.
        if (dialog->isVisible())
            dialog->reject();
    });
    timer.start(5);
    open();
    return problem;
}

} // namespace

// Qt Test calls init and cleanup around each test function and around each data row, so nothing
// entered by one row is there for the next.
class LibraryCommandsTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_folder = std::make_unique<QTemporaryDir>();
        // Set before makeServices, so that the new folder is in place for whatever the services
        // read as they start. Replacing m_folder also deletes the folder of the test before, whose
        // services cleanup has already released.
        qputenv("LANTERNIST_SHARED", m_folder->path().toUtf8());
        qputenv("LANTERNIST_DATA", m_folder->path().toUtf8());
        LM::CLMGlobalObjects& services = makeServices();
        services.m_bookFactory->AddKind(".udf", [] { return std::make_shared<CLMUserBook>(noRuns); });
        services.m_bookFactory->AddKind(".lmp", [&services] {
            return std::make_shared<CLMParallelBook>(*services.m_bookCache, *services.m_gospels);
        });
        m_library = services.m_library.get();
        for (const auto& [id, title] : {std::pair(1, "Young"), std::pair(2, "Authorised"), std::pair(3, "Spanish")})
            addBible(id, title);
    }
    void cleanup() { LM::CLMGlobalObjects::Release(); }

    void entriesAreChecked_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QStringList>("texts");
        QTest::addColumn<QString>("location"); // of the new book; empty when it is refused
        QTest::newRow("PDF file") << int(ebcPdfBooks) << QStringList{"Sermons", "/tmp/a.pdf"} << "/tmp/a.pdf";
        // The leading ~ becomes the home folder. Nothing here creates the file, so a path is
        // accepted without it.
        QTest::newRow("PDF file at home")
            << int(ebcPdfBooks) << QStringList{"Sermons", "~/no/a.pdf"} << QDir::homePath() + "/no/a.pdf";
        QTest::newRow("no PDF file") << int(ebcPdfBooks) << QStringList{"Sermons", "/etc/passwd"} << "";
        // A title of blanks counts as no title.
        QTest::newRow("PDF without a title") << int(ebcPdfBooks) << QStringList{" ", "/tmp/a.pdf"} << "";
        // "Young" is a Bible added by init: a title is taken even if its owner is in another
        // category.
        QTest::newRow("PDF of a known title") << int(ebcPdfBooks) << QStringList{"Young", "/tmp/a.pdf"} << "";
        QTest::newRow("page") << int(ebcWebPages) << QStringList{"Home", "example.org"} << "http://example.org";
        QTest::newRow("page with scheme") << int(ebcWebPages) << QStringList{"F", "FTP://a.org"} << "FTP://a.org";
        // The title is new, but known.org was entered at the start of the test, and the address
        // alone is enough to refuse it.
        QTest::newRow("page that is there") << int(ebcWebPages) << QStringList{"Other", "known.org"} << "";
        QTest::newRow("page without address") << int(ebcWebPages) << QStringList{"Other", ""} << "";
    }
    void entriesAreChecked()
    {
        QFETCH(int, kind);
        QFETCH(QStringList, texts);
        QFETCH(QString, location);
        fillIn([] { AddWebPage(nullptr); }, {"Known", "known.org"});
        QVERIFY(m_library->FindBookByLocation("http://known.org"));
        const QString problem = fillIn([&] { kind == ebcPdfBooks ? AddPdfBook(nullptr) : AddWebPage(nullptr); }, texts);
        QCOMPARE(problem.isEmpty(), !location.isEmpty());
        const auto books = m_library->FindBooksByCategory(_EBookCategory(kind));
        const bool isThere = !books.empty() && books.back()->LOCATION == location;
        QCOMPARE(isThere, !location.isEmpty());
    }

    void aFeedBringsItsTitle()
    {
        WebServer server;
        server.page("feed", "<rss version='2.0'><channel><title>Morning</title></channel></rss>");
        const QString address = server.address("feed").section("//", 1); // as people type it
        QCOMPARE(fillIn([] { AddRssFeed(nullptr); }, {address}), "");
        const auto feed = m_library->FindBook("Morning");
        QVERIFY(feed);
        QCOMPARE(feed->LOCATION.toStdString(), MakeRssUrl("http://" + address.toStdString(), 0));
        // Neither a feed that is already there nor one that can't be fetched may leave an entry,
        // so the count below stays at one.
        QVERIFY(!fillIn([] { AddRssFeed(nullptr); }, {address}).isEmpty());
        QVERIFY(!fillIn([] { AddRssFeed(nullptr); }, {"127.0.0.1:1/none"}).isEmpty());
        QCOMPARE(m_library->FindBooksByCategory(ebcRssFeeds).size(), 1u);

        fillIn([&] { EditRssFeed(nullptr, feed->BOOKID); }, {"Evening"});
        QCOMPARE(m_library->FindBook(feed->BOOKID)->TITLE, "Evening");
        QCOMPARE(m_library->FindBook(feed->BOOKID)->LOCATION, feed->LOCATION);
    }

    void aUserBookIsMadeAndRenamed()
    {
        fillIn([] { NewUserBook(nullptr); }, {"My Thoughts"});
        const auto record = m_library->FindBook("My Thoughts");
        QVERIFY(record && QFile::exists(record->LOCATION));
        QVERIFY(!fillIn([] { NewUserBook(nullptr); }, {"My Thoughts"}).isEmpty());
        fillIn([&] { RenameUserBook(nullptr, record->BOOKID); }, {"Old Thoughts"});
        QCOMPARE(m_library->FindBook(record->BOOKID)->TITLE, "Old Thoughts");
    }

    void nothingStaysBehindWhenTheCatalogueRefuses()
    {
        const auto filesBelow = [&](const char* folder) {
            return QDir(m_folder->filePath(folder)).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
        };
        // With the catalogue closed the book can't be registered, while its folder can still be
        // written to. A file left over would show up in the second listing.
        m_library->Close();
        const QStringList before = filesBelow("books/parallel");
        QVERIFY(!CreateParallelBook("Mine", ParallelBibles, {1, 2}));
        QCOMPARE(filesBelow("books/parallel"), before);
    }

    void aNewUserFindsParallelBooks()
    {
        QVERIFY(CreateDefaultParallelBooks());
        // The second call must succeed without adding anything: there are still three books, not
        // six.
        QVERIFY(CreateDefaultParallelBooks());
        const auto books = m_library->FindBooksByCategory(ebcParallelBooks);
        QCOMPARE(books.size(), 3u);
        const auto two = m_library->FindBook("Two Bibles");
        CLMParallelBookFile file(two->LOCATION);
        QVERIFY(file.Load());
        QCOMPARE(file.GetSettings().m_TranslationList, (std::vector<std::int32_t>{2, 3}));

        // Its own name is no duplicate of itself, and its Bibles stay ticked.
        QVERIFY(fillIn([&] { QVERIFY(EditParallelBook(nullptr, two->BOOKID)); }, {"Two Bibles"}).isEmpty());
        // Loaded again because the dialog wrote to the disk, while this object still holds what it
        // read earlier.
        QVERIFY(file.Load());
        QCOMPARE(file.GetSettings().m_TranslationList.size(), 2u);
        QVERIFY(!fillIn([&] { EditParallelBook(nullptr, two->BOOKID); }, {"Spanish"}).isEmpty());

        // A Bible that is gone today may be there tomorrow.
        m_library->DeleteBook(m_library->FindBook(3)->PKID);
        // Bible 3 is no longer in the catalogue, yet the saved list must keep both entries, 2 and
        // 3.
        fillIn([&] { QVERIFY(EditParallelBook(nullptr, two->BOOKID)); }, {"Both"});
        QVERIFY(file.Load());
        QCOMPARE(file.GetDescriptor().m_cTitle, "Both");
        QCOMPARE(file.GetSettings().m_TranslationList.size(), 2u);

        // Somebody else, who has the same library, gives it another name while its Bibles are chosen.
        QTimer::singleShot(0, [&] {
            LMLibrary::_sBook renamed = *m_library->FindBook(two->BOOKID);
            renamed.TITLE = "Duet";
            m_library->UpdateBook(renamed);
        });
        // Nothing is typed, so the title field still holds the name from before the change.
        // Accepting the dialog must not write that over "Duet".
        fillIn([&] { QVERIFY(EditParallelBook(nullptr, two->BOOKID)); }, {});
        QCOMPARE(m_library->FindBook(two->BOOKID)->TITLE, "Duet");
    }

    void aSetOfBiblesThatHasANameStays()
    {
        // A missing book or a file that doesn't load gives an empty list, so the comparison fails
        // instead of a null record being followed.
        const auto biblesOf = [&](const char* title) {
            const auto record = m_library->FindBook(title);
            CLMParallelBookFile file(record ? record->LOCATION : QString());
            return file.Load() ? file.GetSettings().m_TranslationList : std::vector<std::int32_t>();
        };
        CLMSettings::Instance()->m_parallel.m_TranslationList = {1, 2};
        QVERIFY(EnsureDefaultParallelBook(nullptr));
        fillIn([&] { RenameParallelBook(nullptr, m_library->FindBook("Default")->BOOKID); }, {"English"});
        QCOMPARE(biblesOf("English"), (std::vector<std::int32_t>{1, 2}));

        fillIn([] { QVERIFY(ChooseParallelBibles(nullptr)); }, {}); // changes nothing
        // The chosen set {1, 2} already exists as "English", so accepting it unchanged must not
        // create a new "Default".
        QVERIFY(!m_library->FindBook("Default"));
        // Queued before the dialog opens and due at once, so it ticks the box before fillIn's 5 ms
        // timer presses the button. Rows count from 0: item 2 is the third Bible, Spanish.
        QTimer::singleShot(0, [] {
            QApplication::activeModalWidget()->findChild<QListWidget*>()->item(2)->setCheckState(Qt::Checked);
        });
        fillIn([] { QVERIFY(ChooseParallelBibles(nullptr)); }, {});
        // The changed choice goes into a new "Default", and the set that was given a name keeps
        // its two Bibles.
        QCOMPARE(biblesOf("English"), (std::vector<std::int32_t>{1, 2}));
        QCOMPARE(biblesOf("Default"), (std::vector<std::int32_t>{1, 2, 3}));
    }

    void biblesStaySideBySideInTheirNewEditions()
    {
        constexpr std::int32_t newer = 0x1000002;
        QVERIFY(CreateParallelBook("Mine", ParallelBibles, {1, 2}));
        CLMSettings::Instance()->m_parallel.m_TranslationList = {1, 2};
        QVERIFY(EnsureDefaultParallelBook(nullptr));
        // Both saved lists now name an edition that the catalogue no longer has; the newer one
        // takes its place under another id.
        QVERIFY(m_library->DeleteBook(m_library->FindEdition(2)->PKID));
        addBible(newer, "Authorised");

        const auto mine = m_library->FindBook("Mine");
        fillIn([&] { QVERIFY(EditParallelBook(nullptr, mine->BOOKID)); }, {"Mine"});
        QTimer::singleShot(0, [] {
            QApplication::activeModalWidget()->findChild<QListWidget*>()->item(2)->setCheckState(Qt::Checked);
        });
        fillIn([] { QVERIFY(ChooseParallelBibles(nullptr)); }, {});
        // Order counts here as well as content. In both books 2 has given way to the newer id, and
        // "Default" has also gained the Bible ticked above, as {1, newer, 3}.
        for (const auto& [book, bibles] : {std::pair(mine, std::vector<std::int32_t>{newer, 1}),
                                           std::pair(m_library->FindBook("Default"), std::vector{1, newer, 3})}) {
            CLMParallelBookFile file(book->LOCATION);
            QVERIFY(file.Load());
            QCOMPARE(file.GetSettings().m_TranslationList, bibles);
        }
    }

private:
    // Needs m_library, so init calls it only after the services are made. The record is filed
    // under the folder of its category.
    void addBible(int id, const char* title)
    {
        LMLibrary::_sBook book;
        book.BOOKID = lm::BookId(id);
        book.TITLE = title;
        book.TRANSLATION = title;
        book.CATEGORY = ebcBibles;
        book.PARENTID = m_library->CategoryFolder(ebcBibles);
        m_library->AddBook(book);
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    LMLibrary::CLibrary* m_library = nullptr;
};

QTEST_MAIN(LibraryCommandsTest)
#include "LibraryCommandsTest.moc"
