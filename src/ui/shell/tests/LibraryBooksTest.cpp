/*
 * Checks how books come on the screen, by their id, as the default of a category or out of the
 * history, and whose verse numbers then count. The library is filled once for the whole run, with
 * records that point to empty files. A new window is made before each test and the shared history
 * is cleared; the window's book documents show nothing and merely note the place they were sent
 * to. The tests then call free functions such as OpenBookById(), which take no window, and look at
 * the active document.
 */
#include "GermanBible.h"
#include "SharedServices.h"

#include "books/BookStructure.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/SectionName.h"
#include "shell/StudyView.h"

#include <QTemporaryDir>
#include <QtTest>

namespace
{

// No record is added for lost, which makes it the book that can't be opened.
constexpr lm::BookId kingJames{1}, webster{2}, easton{3}, lost{4}, henry{5}, world{6};

/// Shows any book, and remembers the last place it was sent to.
struct BookDoc : CLMDocBase {
    BookDoc()
        : CLMDocBase(new QWidget)
    {
    }
    void OnSync(const CLMLocationPtr& location, bool) override { place = location; }
    // Compares the objects, not what they hold: an equal place in another object is not this one.
    bool IsAt(const CLMLocation& location) const override { return place.get() == &location; }

    CLMLocationPtr place;
};

/// One section with that title, about that verse.
struct Section : CLMBookStructure {
    Section(QString title, const BCV& verse)
        : m_title(std::move(title))
        , m_verse(verse)
    {
    }
    QString GetTitle(std::int32_t) const override { return m_title; }
    // The same verse whatever section is asked for, in a new object per call.
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t) const override
    {
        return std::make_shared<CLMBookReference>(m_verse);
    }

    const QString m_title;
    const BCV m_verse;
};

} // namespace

/// What the library, links and the history do to have a book on the screen.
class LibraryBooksTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        const LM::CLMGlobalObjects& services = makeServices();
        for (const auto& [id, title, category, translation] :
             {std::tuple(kingJames, "King James", ebcBibles, "KJV"),
              std::tuple(webster, "Webster", ebcBibles, "RV1909"), std::tuple(easton, "Easton", ebcDictionaries, ""),
              std::tuple(henry, "Henry", ebcCommentaries, ""), std::tuple(world, "World", ebcBibles, "WEB")}) {
            // Opening it for writing creates the file, and the temporary QFile closes it at once.
            // It stays empty, as BookDoc reads nothing.
            const QString path = m_folder.filePath(QString(title) + ".zid");
            QVERIFY(QFile(path).open(QFile::WriteOnly));
            LMLibrary::_sBook record;
            record.BOOKID = id;
            record.TITLE = title;
            record.LOCATION = path;
            record.CATEGORY = category;
            record.TRANSLATION = translation;
            services.m_library->AddBook(record);
        }
        CLMSettings::Instance()->m_masterBible = std::int32_t(webster);
        // No dictionary is chosen, so OpenDefaultBook() has to find one itself. easton is the only
        // one in the library.
        CLMSettings::Instance()->m_masterDictionary = 0;
    }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }

    void init()
    {
        m_window = std::make_unique<lm::MainWindow>(*LM::services().m_syncObject);
        // Bibles and a dictionary are open side by side here, hence severalWindows.
        m_window->documents().add({.type = dtBook, .title = "Book", .severalWindows = true, .create = [] {
                                       return std::make_unique<BookDoc>();
                                   }});
        // The history belongs to the services and outlives the window, and a test below counts its
        // events.
        LM::services().m_history->Clear();
    }

    // The window was built on the services' sync object, so it has to go before cleanupTestCase()
    // releases them.
    void cleanup() { m_window.reset(); }

    void aBookOfTheLibraryIsOpenedOnce()
    {
        CLMDocBase* const first = OpenBookById(kingJames);
        QVERIFY(first);
        CLMDocBase* const second = OpenBookById(easton);
        // With false the open book is found but not brought forward, and easton stays active.
        QCOMPARE(OpenBookById(kingJames, false), first);
        QCOMPARE(GetActiveDocument(), second);
        QCOMPARE(OpenBookById(kingJames), first);
        QCOMPARE(GetActiveDocument(), first);
        QVERIFY(!OpenBookById(lost));
        // Four calls succeeded, but for two books; the one that failed left no window behind.
        QCOMPARE(m_window->documents().all().size(), size_t(2));
    }

    void theDefaultBibleGivesWayToTheOneInUse()
    {
        QCOMPARE(OpenDefaultBook(ebcBibles)->GetBookId(), webster);
        QCOMPARE(OpenDefaultBook(ebcDictionaries)->GetBookId(), easton);
        CLMDocBase* const inUse = OpenBookById(kingJames);
        // webster is open as well, and is still the one set in m_masterBible; the Bible opened
        // last comes before it.
        QCOMPARE(OpenDefaultBook(ebcBibles), inUse);
        // henry is in the library, but a commentary isn't opened unless it is chosen.
        QVERIFY(!OpenDefaultBook(ebcCommentaries));
    }

    void typedPassagesAreThoseOfTheBibleThatIsRead()
    {
        OpenBookById(kingJames);
        QCOMPARE(GetReadersNumbering(), "KJV");
        OpenBookById(easton);
        QCOMPARE(GetReadersNumbering(), "KJV");
        // webster is opened without being brought forward. From then on it counts, and not
        // kingJames, though easton is the active document.
        OpenBookById(webster, false);
        m_window->documents().activate(FindOpenBookDocument(easton));
        QCOMPARE(GetReadersNumbering(), "RV1909");
        QVERIFY(GetWritersNumbering() != "RV1909"); // his links open the default one
        m_window->documents().activate(FindOpenBookDocument(webster));
        QCOMPARE(GetWritersNumbering(), "RV1909"); // in the notes beside its verses
        OpenBookById(henry);
        QCOMPARE(GetReadersNumbering(), "RV1909");
        // Here the two Bibles differ: 1:17 in "KJV" is 2:1 in "RV1909", as the history test below
        // shows.
        constexpr std::uint32_t jonah = 32;
        QCOMPARE(GetReadersNumbering(jonah), "KJV"); // as its sections are headed
        for (const lm::BookId book : {kingJames, easton}) {
            m_window->documents().activate(FindOpenBookDocument(book));
            QCOMPARE(GetReadersNumbering(), "KJV"); // which comes forward for the passage
        }
    }

    void afterAStartOneIsBackInTheBibleThatOneRead()
    {
        for (const lm::BookId book : {webster, kingJames, easton}) // the first is the default one
            OpenBookById(book);
        CLMStudyView view;
        // The view is applied to the window it was taken from, so what was open is replaced by
        // what was captured.
        view.Capture(*m_window);
        QStringList problems;
        QVERIFY(view.Apply(*m_window, problems));
        QCOMPARE(GetActiveDocument()->GetBookId(), easton);
        // Not webster, though it is the default and was opened first: the order in which they were
        // used has to survive as well.
        QCOMPARE(FindReadersBible()->BOOKID, kingJames);
        QVERIFY(m_window->documents().close(GetActiveDocument()));
        QCOMPARE(GetActiveDocument()->GetBookId(), kingJames);
    }

    void aBookThatNoOpenBibleHasIsCountedAsInTheOneThatHasIt()
    {
        constexpr std::uint32_t sirach = 73;
        // No book is open in this test, so the answer comes from the library alone.
        QCOMPARE(GetReadersNumbering(sirach), "WEB");
    }

    void historyOpensTheBookAndGoesToItsSection()
    {
        CLMHistoryManager& history = *LM::services().m_history;
        const auto place = std::make_shared<CLMBookLocation>(kingJames, 42);
        history.AddEvent({.m_lType = htBook, .m_location = place, .m_address = "Genesis 42"});
        history.AddEvent(
            {.m_lType = htBook, .m_location = std::make_shared<CLMBookLocation>(lost, 1), .m_address = "?"});
        // A copy, because replaying changes the list, and the sequence numbers are needed
        // afterwards.
        const std::vector<CLMHistoryEvent> events = history.GetEvents();

        QVERIFY(history.ReplayEvent(events[0].m_lSequence));
        QCOMPARE(GetActiveDocument()->GetBookId(), kingJames);
        // The very object that was put into the history arrives, as shared pointers are equal only
        // if they point to the same one.
        QCOMPARE(static_cast<BookDoc*>(GetActiveDocument())->place, place);
        QCOMPARE(history.GetEvents().back().m_address, QString("Genesis 42"));

        // A verse is called as in the Bible that showed it, and beside other books as most Bibles do.
        const auto fish = std::make_shared<CLMBookReference>(BCV(32, 1, 17, "KJV"));
        // The event brings no address, so the history has to make one from the verse and the book
        // beside which it was shown.
        history.AddEvent({.m_lType = htVerse, .m_location = std::make_shared<CLMBookLocation>(webster, fish)});
        QCOMPARE(history.GetEvents().back().m_address, QString("Jonah 2:1"));
        const auto pez = std::make_shared<CLMBookReference>(BCV(32, 2, 1, "RV1909"));
        history.AddEvent({.m_lType = htVerse, .m_location = std::make_shared<CLMBookLocation>(easton, pez)});
        QCOMPARE(history.GetEvents().back().m_address, QString("Jonah 1:17"));

        // A book that is gone: the event stays where it was.
        QVERIFY(!history.ReplayEvent(events[1].m_lSequence));
        // Two events for books and two for verses: the failed replay has neither added nor removed
        // one.
        QCOMPARE(history.GetEvents().size(), size_t(4));
    }

    void versesAreCalledAsTheirBibleDoes()
    {
        const GermanBible german;
        const BCV adam(45, 5, 12, "LUT");
        // The title is just the verse's usual name, so it gives way to the German one.
        QCOMPARE(GetSectionName(Section("Romans 5:12", adam), 1), "Römer 5:12");
        // GermanBible has no names for "KJV", so the title stays.
        QCOMPARE(GetSectionName(Section("Romans 5:12", BCV(45, 5, 12, "KJV")), 1), "Romans 5:12");
        // These say more than the verse, or something else. "Romans 5:1" is the beginning of
        // "Romans 5:12", so the whole title has to match.
        for (const char* const own : {"Faith, Romans 5:12", "Romans 5:1", "Sin"})
            QCOMPARE(GetSectionName(Section(own, adam), 1), own);
    }

private:
    // A member, so that the files last through the whole run; they are removed with the test
    // object.
    QTemporaryDir m_folder;
    std::unique_ptr<lm::MainWindow> m_window;
};

QTEST_MAIN(LibraryBooksTest)
#include "LibraryBooksTest.moc"
