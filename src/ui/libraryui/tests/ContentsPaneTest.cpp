/*
 * Checks the panes that lead from a table of contents into a book: one tree of Bible books,
 * chapters and verses, and one of topics under their first letters. Before each test, new services
 * get a library of three empty files, and the window gets a kind of book document that merely
 * remembers where it was sent. A test then chooses, clicks or types in the pane's tree and reads
 * the result from the current item or from the active document. The services are global, so each
 * test ends by dropping the window first and releasing them after it.
 */
#include "SmallBook.h"
#include "books/BookCache.h"
#include "core/Settings.h"
#include "kit/Theme.h"
#include "library/Library.h"
#include "libraryui/contents/BCVTree.h"
#include "libraryui/contents/TOCTree.h"
#include "libraryui/contents/TopicTree.h"
#include "locations/BookLocation.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/tests/SharedServices.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QtTest>

namespace
{

constexpr lm::BookId bible{1};
constexpr lm::BookId greek{2};
constexpr lm::BookId topics{0x011900FB}; // an edition of the one that the program knows

// Turns a place into the number that the tests expect as a section: book * 1'000'000 + chapter *
// 1000 + verse. Book 29 counts as 1, book 30 as 2 and the others as 3. So Amos 7:2 gives
// 2'007'002, while Jonah 2 and 1 John 2 both give 3'002'000, with verse 0 for a whole chapter.
struct BibleStructure : SmallStructure {
    std::optional<std::int32_t> FindKey(const CLMBookReference& place, bool) const override
    {
        const BCV& verse = place.GetRange().start;
        const std::int32_t book = verse.b == 29 ? 1 : verse.b == 30 ? 2 : 3;
        return book * 1'000'000 + std::int32_t(verse.c * 1000 + verse.v);
    }
};

/// Remembers the last section it was sent to.
struct BookDoc : CLMDocBase {
    BookDoc()
        : CLMDocBase(new QWidget)
    {
    }
    void OnSync(const CLMLocationPtr& location, bool force) override
    {
        // Once set, the flag stays set, so a test that wants to see an unforced sync has to look
        // before the first forced one.
        isForced = isForced || force;
        section = dynamic_cast<const CLMBookLocation&>(*location).GetSection();
    }
    // Only the book is compared, so a document counts as being at each place of its own book.
    bool IsAt(const CLMLocation& location) const override
    {
        return GetBookId() == dynamic_cast<const CLMBookLocation&>(location).GetBookId();
    }
    // Below zero until the first sync comes; tests take a value of zero or more as proof that the
    // document was led somewhere.
    std::int32_t section = -1;
    bool isForced = false;
};

// Looks through all levels of the pane's tree for exactly this text. The answer is the first
// match, or null when the tree doesn't have it, which tests use to show that something is absent.
QTreeWidgetItem* itemOf(const QWidget& pane, const QString& text)
{
    return pane.findChild<CLMTOCTree*>()->findItems(text, Qt::MatchExactly | Qt::MatchRecursive).value(0);
}

} // namespace

class ContentsPaneTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        const LM::CLMGlobalObjects& services = makeServices();
        // Kinds are told by the end of the file name. Of the three files below, "king.bible" and
        // "a.topics" have one of these endings, and "new.testament" has neither.
        services.m_bookFactory->AddKind(".bible", [] {
            return std::make_shared<SmallBook<BibleStructure>>(
                lm::BookFacts{.id = bible, .category = ebcBibles, .abbreviation = "KJV"});
        });
        services.m_bookFactory->AddKind(
            ".topics", [] { return std::make_shared<SmallBook<TopicStructure>>(lm::BookFacts{.id = topics}); });

        m_folder = std::make_unique<QTemporaryDir>();
        for (const auto& [id, name, category] :
             {std::tuple(bible, "king.bible", ebcBibles), std::tuple(greek, "new.testament", ebcBibles),
              std::tuple(topics, "a.topics", ebcDictionaries)}) {
            const QString path = m_folder->filePath(name);
            // This only makes an empty file. The structure of a book comes from the classes above,
            // not from what is on the disk.
            QVERIFY(QFile(path).open(QFile::WriteOnly));
            services.m_library->AddBook({0, id, 1, name, path, "", 1, category});
        }
        m_window = std::make_unique<lm::MainWindow>(*services.m_syncObject);
        m_window->documents().add(
            {.type = dtBook, .title = "Book", .create = [] { return std::make_unique<BookDoc>(); }});
    }
    void cleanup()
    {
        // The window was built on an object of the services, so it has to go while they still
        // exist.
        m_window.reset();
        LM::CLMGlobalObjects::Release();
    }

    void aVerseOpensTheBible()
    {
        CLMBCVTree pane(LM::services());
        CLMTOCTree* const tree = pane.findChild<CLMTOCTree*>();
        QVERIFY(!itemOf(pane, "Foreword to the Reader"));
        // Building the pane must not open a book; only a choice in it does.
        QVERIFY(m_window->documents().all().empty());

        pane.ExpandLevel(CLMBCVTree::Level::verses);
        // Children count from zero, so child(6) is chapter 7 and child(1) is verse 2. With Amos as
        // book 2 that makes 2'007'002.
        tree->chooseItem(itemOf(pane, "Amos")->child(6)->child(1));
        const auto* const document = dynamic_cast<BookDoc*>(m_window->documents().active());
        QVERIFY(document);
        QCOMPARE(document->GetBookId(), bible);
        QCOMPARE(document->section, 2'007'002);
        // One choice leaves one entry in the history, not one for opening the book and another for
        // going to the verse.
        QCOMPARE(LM::services().m_history->GetEvents().size(), size_t(1));

        // A shallower level also closes what was open below it: first the chapters close while the
        // books stay open, then the books close too.
        pane.ExpandLevel(CLMBCVTree::Level::chapters);
        QVERIFY(itemOf(pane, "Amos")->isExpanded());
        QVERIFY(!itemOf(pane, "Amos")->child(6)->isExpanded());
        pane.ExpandLevel(CLMBCVTree::Level::books);
        QVERIFY(!itemOf(pane, "Amos")->isExpanded());

        // With a book of topics in front, the place can't be sent to the active document. The
        // Bible has to come forward again.
        OpenBookById(topics);
        tree->chooseItem(itemOf(pane, "Amos"));
        QCOMPARE(m_window->documents().active()->GetBookId(), bible);
    }

    void aWholePlaceMayBeTyped()
    {
        CLMBCVTree pane(LM::services());
        CLMTOCTree* const tree = pane.findChild<CLMTOCTree*>();
        // The second place has no verse, so its key ends in 000.
        const std::pair<const char*, std::int32_t> places[] = {{"Amos 7:2", 2'007'002}, {"jonah 2", 3'002'000}};
        for (const auto& [typed, section] : places) {
            QTest::keyClicks(tree, typed);
            QTest::keyClick(tree, Qt::Key_Return);
            QCOMPARE(dynamic_cast<BookDoc&>(*m_window->documents().active()).section, section);
        }
        QTest::keyClicks(tree, "Amos 7:99");
        QVERIFY(!tree->currentItem()); // and not 7:9
    }

    void anotherPlaceMayFollowAtOnce()
    {
        lm::applyTheme(lm::Theme::blue);
        CLMBCVTree pane(LM::services());
        pane.show();
        CLMTOCTree* const tree = pane.findChild<CLMTOCTree*>();
        // Neighbours in this list have different sections, so an item left over from the step
        // before can't pass for the new one. "1 john 2" must also not be taken for a number alone
        // or for "jonah 2" typed wrongly, though both end at the same key here.
        const std::pair<const char*, std::int32_t> places[] = {{"jonah 2", 3'002'000},
                                                               {"amos 7:2", 2'007'002},
                                                               {"1 john 2", 3'002'000},
                                                               {"amos", 2'000'000},
                                                               {"jonah 2", 3'002'000}};
        for (const auto& [typed, section] : places) {
            QTest::keyClicks(tree, typed);
            QVERIFY(tree->currentItem());
            QCOMPARE(CLMTOCTree::KeyOf(tree->currentItem()), section);
            // Letters typed within this interval belong to one text. After the pause the next
            // place starts afresh, without Return or Escape.
            QTest::qWait(QApplication::keyboardInputInterval() + 1);
        }
    }

    void topicsComeLetterByLetter()
    {
        CLMTopicTree pane(LM::services());
        QVERIFY(itemOf(pane, "Abel"));
        // The letters are buttons of the pane, found by their text. Choosing C replaces the topics
        // of A, so Abel is gone from the tree.
        for (QAbstractButton* const letter : pane.findChildren<QAbstractButton*>())
            if (letter->text() == "C")
                letter->click();
        QVERIFY(itemOf(pane, "Cain") && !itemOf(pane, "Abel"));
        // Asking for B leaves the topics of C in place.
        pane.ShowLetter(u'B');
        QVERIFY(itemOf(pane, "Cain"));

        pane.findChild<CLMTOCTree*>()->chooseItem(itemOf(pane, "Cain"));
        QCOMPARE(m_window->documents().active()->GetBookId(), topics);
        QCOMPARE(dynamic_cast<BookDoc*>(m_window->documents().active())->section, 3001);
    }

    void theTextThatOneWritesStaysInFrontUntilATopicIsChosen()
    {
        auto* const pane = new CLMTopicTree(LM::services());
        // The pane is made beforehand so that the test can keep a pointer to it. The function only
        // hands over that same pane, so it serves for a single creation.
        m_window->addPane({.id = 1, .title = "Topics", .create = [=] { return pane; }});
        m_window->showPane(1);
        const CLMDocBase* const written = OpenBookById(bible);
        // The field lies inside the document's view but belongs to this function. It goes at the
        // end of the test, before cleanup destroys the view, and so is not deleted twice.
        QLineEdit text(written->GetMainView());
        text.show();
        m_window->show();
        // Keyboard focus needs an active window, so the test waits for it before it sets the
        // focus.
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
        text.setFocus();
        CLMTOCTree* const tree = pane->findChild<CLMTOCTree*>();
        tree->setFocus();
        // The key goes to the window, not to the tree, and so takes the way of a real key to
        // whatever has the focus. Down moves the choice but leaves the written text in front; only
        // Return brings the topics forward.
        QTest::keyClick(m_window->windowHandle(), Qt::Key_Down);
        QVERIFY(tree->currentItem());
        QCOMPARE(m_window->documents().active(), written);
        QTest::keyClick(m_window->windowHandle(), Qt::Key_Return);
        QCOMPARE(m_window->documents().active()->GetBookId(), topics);
        QVERIFY(tree->hasFocus());
    }

    void theBibleInWhichOneWritesIsLedByReturnOnly()
    {
        auto* const pane = new CLMBCVTree(LM::services());
        m_window->addPane({.id = 1, .title = "BCV", .create = [=] { return pane; }});
        m_window->showPane(1);
        const auto* const written = dynamic_cast<BookDoc*>(OpenBookById(bible));
        QLineEdit text(written->GetMainView());
        text.show();
        m_window->show();
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
        text.setFocus();
        CLMTOCTree* const tree = pane->findChild<CLMTOCTree*>();
        tree->setFocus();
        // The order matters, because isForced doesn't fall back to false. Down must lead the
        // document without force, and Return after it with force.
        for (const auto key : {Qt::Key_Down, Qt::Key_Return}) {
            QTest::keyClick(m_window->windowHandle(), key);
            QVERIFY(written->section >= 0);
            QCOMPARE(written->isForced, key == Qt::Key_Return);
        }
    }

    /// The first letters may lead to a book that it lacks.
    void anotherBibleThatOneReadsStaysInFrontWhileOneTypes()
    {
        auto* const pane = new CLMBCVTree(LM::services());
        m_window->addPane({.id = 1, .title = "BCV", .create = [=] { return pane; }});
        m_window->showPane(1);
        const CLMDocBase* const other = OpenBookById(bible);
        // Opened last, this one is in front when the typing begins.
        const auto* const read = dynamic_cast<BookDoc*>(OpenBookById(greek));
        m_window->show();
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
        pane->setFocus();
        // One letter already leads the Bible that is being read to a place, yet doesn't change
        // which document is active. Return then brings the other one forward.
        QTest::keyClick(m_window->windowHandle(), Qt::Key_A);
        QVERIFY(read->section >= 0);
        QCOMPARE(m_window->documents().active(), read);
        QTest::keyClick(m_window->windowHandle(), Qt::Key_Return);
        QCOMPARE(m_window->documents().active(), other);
    }

    void aTypedTopicIsFoundUnderItsLetter()
    {
        lm::applyTheme(lm::Theme::blue);
        CLMTopicTree pane(LM::services());
        pane.show();
        CLMTOCTree* const tree = pane.findChild<CLMTOCTree*>();
        // The pane starts at A, so typing "Cain" has to switch to the letter C before the topic
        // can be found. "Abel" then has to lead back.
        for (const QString topic : {"Cain", "Abel"}) {
            QTest::keyClicks(tree, topic);
            QVERIFY(tree->currentItem());
            QCOMPARE(tree->currentItem()->text(0), topic);
            QTest::qWait(QApplication::keyboardInputInterval() + 1);
        }
    }

    void aLibraryMayHaveNoTopics()
    {
        // New services take the place of those from init, and no books are added to them, so the
        // tree has only its notice to show.
        makeServices();
        const CLMTopicTree pane(LM::services());
        QVERIFY(itemOf(pane, "No topics in your library"));
    }

    void lettersCanBeReadInANarrowPane()
    {
        CLMTopicTree pane(LM::services());
        pane.resize(110, 400);
        pane.show();
        // The layout may settle only after some events, hence the repeated check. Each button must
        // be wider than its own text, or the letter would be cut off at a pane width of 110.
        for (const QAbstractButton* const letter : pane.findChildren<QAbstractButton*>())
            QTRY_VERIFY(letter->width() > letter->fontMetrics().horizontalAdvance(letter->text()));
    }

private:
    // Replaced by each init, which removes the folder of the test before.
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<lm::MainWindow> m_window;
};

QTEST_MAIN(ContentsPaneTest)
#include "ContentsPaneTest.moc"
