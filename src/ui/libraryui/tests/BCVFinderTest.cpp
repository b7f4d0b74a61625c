/*
 * Tests the dialog in which a book, a chapter and a verse are chosen one after another, by mouse,
 * by keys or by typing. A finder for the KJV is made for each test, and a follower registered with
 * the sync object records the verses it sends out. Clicks and keys go to the list on the current
 * tab, which changes with each choice, so listOf is asked again at each step. Further tests check
 * the caption, the layout with small windows and large letters, and the pointer.
 */
#include "libraryui/contents/BCVFinder.h"

#include "kit/Theme.h"
#include "libraryui/contents/NumberList.h"
#include "locations/BookLocation.h"
#include "locations/Versification.h"
#include "shell/SyncObject.h"
#include "shell/tests/GermanBible.h"
#include "shell/tests/SharedServices.h"

#include <QLabel>
#include <QPushButton>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTabWidget>
#include <QtTest>

namespace
{

/// Keeps where it was sent.
struct Follower : CLMSyncable {
    void OnSync(const CLMLocationPtr& location, bool) override
    {
        // Other kinds of locations are passed over. Of a range just the first verse is kept, which
        // is enough for places that are single verses.
        if (const auto* place = dynamic_cast<const CLMBookLocation*>(location.get()))
            verses.push_back(place->GetReference()->GetRange().start);
    }
    std::vector<BCV> verses;
};

lm::NumberList* listOf(const CLMBCVFinder& finder)
{
    // The cast isn't checked, so each tab has to hold a NumberList. The answer is good until the
    // next choice brings another tab to the front.
    return static_cast<lm::NumberList*>(finder.findChild<QTabWidget*>()->currentWidget());
}

QPoint placeOf(const lm::NumberList& list, const QString& text)
{
    // In coordinates of the viewport, where the mouse events are sent. A text that isn't in the
    // list gives the point 0, 0.
    QListWidgetItem* const item = list.findItems(text, Qt::MatchExactly).value(0);
    return item ? list.visualItemRect(item).center() : QPoint();
}

void click(const CLMBCVFinder& finder, const QString& text)
{
    lm::NumberList* const list = listOf(finder);
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, placeOf(*list, text));
}

} // namespace

class BCVFinderTest : public QObject
{
    Q_OBJECT

private slots:
    // The services and the follower serve all tests of the class; init renews just the finder.
    void initTestCase() { makeServices().m_syncObject->Register(&m_follower); }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }

    void init()
    {
        // The follower outlives the single test, so the verses of the one before have to go.
        m_follower.verses.clear();
        m_finder = std::make_unique<CLMBCVFinder>(nullptr, *LM::services().m_bookMap, "KJV");
        m_finder->show();
    }

    void threeClicksGoToAVerse()
    {
        click(*m_finder, "John");
        click(*m_finder, "Chapter 3");
        click(*m_finder, "Verse 16");
        // The third click closes the dialog without a button, and the verse is sent exactly once.
        QCOMPARE(m_finder->result(), int(QDialog::Accepted));
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(43, 3, 16, "KJV")}));
    }

    void keysGoThereToo()
    {
        // The lists start at their first entry. Down goes from Genesis to Exodus, Right from
        // chapter 1 to 2, and Down from verse 1 to 11, as the verses stand ten in a row.
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Down}) {
            QTest::keyClick(listOf(*m_finder), key);
            QTest::keyClick(listOf(*m_finder), Qt::Key_Return);
        }
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(2, 2, 11, "KJV")}));
    }

    void chaptersInASingleRowAreReachedDownwards()
    {
        click(*m_finder, "Ruth");
        // Ruth has four chapters in one row, where Down goes on to the next: 1, 2, 3, and Up back
        // to 2. The first Return takes chapter 2, the second verse 1.
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Up, Qt::Key_Return, Qt::Key_Return})
            QTest::keyClick(listOf(*m_finder), key);
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(8, 2, 1, "KJV")}));
    }

    void numbersAreTyped()
    {
        // Each list takes what is typed into it: a name for the book, then numbers of two digits,
        // which must not be taken apart into 1 and 3.
        for (const char* const typed : {"john", "13", "34"}) {
            QTest::keyClicks(listOf(*m_finder), typed);
            QTest::keyClick(listOf(*m_finder), Qt::Key_Return);
        }
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(43, 13, 34, "KJV")}));
    }

    void aWholePlaceIsTyped_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<int>("book");
        QTest::addColumn<int>("chapter");
        QTest::addColumn<int>("verse");
        // The expected numbers are those of the books in the Bible, 23 for Isaiah. The other rows
        // add a second short name and small letters, and a place without a verse, which leads to
        // verse 1.
        QTest::newRow("verse") << "Isa 55:11" << 23 << 55 << 11;
        QTest::newRow("another name") << "1 Jn 4:8" << 62 << 4 << 8;
        QTest::newRow("chapter") << "ps 23" << 19 << 23 << 1;
    }
    void aWholePlaceIsTyped()
    {
        QFETCH(QString, typed);
        // Everything is typed into the list of books, and a single Return has to finish the
        // choice.
        QTest::keyClicks(listOf(*m_finder), typed);
        QTest::keyClick(listOf(*m_finder), Qt::Key_Return);
        QCOMPARE(m_finder->result(), int(QDialog::Accepted));
        QFETCH(int, book);
        QFETCH(int, chapter);
        QFETCH(int, verse);
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(book, chapter, verse, "KJV")}));
    }

    void aPlaceThatIsNoneLeavesTheChoiceOpen()
    {
        // Isaiah has 66 chapters, so 99 can't be reached. The dialog has to stay open and offer
        // those there are.
        QTest::keyClicks(listOf(*m_finder), "isa 99");
        QTest::keyClick(listOf(*m_finder), Qt::Key_Return);
        QVERIFY(m_finder->isVisible());
        QCOMPARE(listOf(*m_finder)->count(), 66); // chapters
    }

    void booksAreCalledAsInTheBible()
    {
        const GermanBible german;
        CLMBCVFinder finder(nullptr, *LM::services().m_bookMap, "LUT");
        finder.show();
        QCOMPARE(listOf(finder)->findItems("Römer", Qt::MatchExactly).size(), 1);
    }

    void aDoubleClickChoosesOnce()
    {
        lm::NumberList* const books = listOf(*m_finder);
        // Taken before the first click, because the second half of a double click falls on the
        // same spot, where the chapters have appeared by then.
        const QPoint place = placeOf(*books, "Genesis");
        click(*m_finder, "Genesis");
        lm::NumberList* const chapters = listOf(*m_finder);
        QVERIFY(chapters != books);
        // The second click.
        for (const QEvent::Type type : {QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease}) {
            // At the release no button is held down any more, so the state of the buttons is
            // empty.
            QMouseEvent event(type, place, chapters->viewport()->mapToGlobal(place), Qt::LeftButton,
                              type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
            QApplication::sendEvent(chapters->viewport(), &event);
        }
        QCOMPARE(listOf(*m_finder), chapters);
    }

    void goNeverLeadsToAVerseThatDoesNotExist()
    {
        click(*m_finder, "Psalm");
        click(*m_finder, "Chapter 119");
        // Back to the books while Psalm 119 is still chosen.
        m_finder->findChild<QTabWidget*>()->setCurrentIndex(0);
        click(*m_finder, "Jude");
        m_finder->accept();
        // Jude has a single chapter. Keeping 119 from the Psalms would give a place that doesn't
        // exist, so a new book has to start again at 1:1.
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(65, 1, 1, "KJV")}));
    }

    void theCaptionSaysWhereAClickLeads()
    {
        // Looks through all labels of the dialog, so the test doesn't depend on which of them
        // holds the caption.
        const auto has = [this](const QString& caption) {
            const QList<QLabel*> labels = m_finder->findChildren<QLabel*>();
            return std::ranges::any_of(labels, [&](const QLabel* label) { return label->text() == caption; });
        };
        click(*m_finder, "Psalm");
        click(*m_finder, "Chapter 119");
        m_finder->findChild<QTabWidget*>()->setCurrentIndex(0);
        // Stands in for the pointer over Jude, book 65. The caption has to follow it although
        // nothing was clicked.
        emit listOf(*m_finder)->pointedAt(65);
        QVERIFY(has("KJV - Jude 1:1"));
        // When the pointer has left the list, the caption must return to the place that is really
        // chosen.
        QEvent leave(QEvent::Leave);
        QApplication::sendEvent(listOf(*m_finder), &leave);
        QVERIFY(has("KJV - Psalm 119:1"));
    }

    void goLeadsWhereTheCaptionSays()
    {
        click(*m_finder, "Joel");
        click(*m_finder, "Chapter 3");
        // Goes from verse 1 to verse 3 without Return: the marked entry alone has to count when
        // the dialog is accepted.
        for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Right})
            QTest::keyClick(listOf(*m_finder), key);
        m_finder->accept();
        m_finder->findChild<QTabWidget*>()->setCurrentIndex(0);
        // From Joel, book 29, to Amos, book 30. Chapter 3 and verse 3 must not be carried over, so
        // the second place is 30, 1:1.
        QTest::keyClick(listOf(*m_finder), Qt::Key_Down);
        m_finder->accept();
        QCOMPARE(m_follower.verses, std::vector<BCV>({BCV(29, 3, 3, "KJV"), BCV(30, 1, 1, "KJV")}));
    }

    void aSmallWindowShowsAllBooks()
    {
        // Many heights from 640 down to 402, as the number of rows that fit changes along the way.
        for (int height = 640; height > 400; height -= 7) {
            m_finder->resize(860, height);
            // Lets the layout settle before the list is measured.
            QCoreApplication::processEvents();
            lm::NumberList* const books = listOf(*m_finder);
            QCOMPARE(books->horizontalScrollBar()->maximum(), 0);
            // If the last book lies wholly within the viewport and there is nothing to scroll
            // sideways, the books before it have found room too.
            QVERIFY(books->viewport()->rect().contains(books->visualItemRect(books->item(books->count() - 1))));
        }
    }

    void namesOfBooksAreNeverCut()
    {
        QFont large = m_finder->font();
        large.setPointSize(2 * large.pointSize());
        listOf(*m_finder)->setFont(large);
        m_finder->resize(600, 400);
        const lm::NumberList& books = *listOf(*m_finder);
        // One of the longest names stands for the rest. The cell has to be wider than its text
        // even when the letters are twice as large.
        QVERIFY(books.gridSize().width() > books.fontMetrics().horizontalAdvance("2 Thessalonians"));
    }

    void largeLettersLeaveTheBookInSight()
    {
        // Starts at Psalm 23, so the chosen book lies well inside the list. Font and size are set
        // before the dialog is shown.
        CLMBCVFinder finder(nullptr, *LM::services().m_bookMap, "KJV", BCV(19, 23, 1, "KJV"));
        QFont large = listOf(finder)->font();
        large.setPointSize(3 * large.pointSize());
        listOf(finder)->setFont(large);
        finder.resize(800, 560);
        finder.show();
        const lm::NumberList& books = *listOf(finder);
        // Makes sure that the letters are large enough for the list to scroll; otherwise the next
        // check would prove nothing.
        QVERIFY(books.horizontalScrollBar()->maximum() > 0);
        QVERIFY(books.viewport()->rect().contains(books.visualItemRect(books.currentItem())));
    }

    void aPointerThatRestsChoosesNothing()
    {
        lm::NumberList* const books = listOf(*m_finder);
        const QSignalSpy pointedAt(books, &lm::NumberList::pointedAt);
        // The counts add up over both rounds. A shift of one pixel is taken for rest and signals
        // nothing, while one of 90 pixels is a real movement and signals once.
        for (const auto& [moved, count] : {std::pair(QPoint(1, 0), 0), std::pair(QPoint(90, 90), 1)}) {
            const QPoint place = QCursor::pos() + moved; // rounded where pixels are scaled
            QMouseEvent move(QEvent::MouseMove, placeOf(*books, "Ruth"), place, Qt::NoButton, {}, {});
            QApplication::sendEvent(books->viewport(), &move);
            QCOMPARE(pointedAt.size(), count);
        }
    }

    void largeLettersLeaveTheNumbers()
    {
        m_finder->resize(1200, 640);
        click(*m_finder, "Psalm");
        lm::NumberList* const list = listOf(*m_finder);
        const auto* const cells = qobject_cast<const QStyledItemDelegate*>(list->itemDelegate());
        // Asks the delegate for the text it would draw. The item itself keeps "Chapter 150", so
        // its own text wouldn't show the difference.
        const auto shown = [cells] { return cells->displayText("Chapter 150", {}); };
        QCOMPARE(shown(), "Chapter 150");
        QFont large = list->font();
        large.setPointSize(2 * large.pointSize());
        list->setFont(large);
        // Where the word no longer fits, the number alone must remain, not a cut-off text.
        QCOMPARE(shown(), "150");
    }

    void aCallerMayWantTheChoiceOnly()
    {
        // Switches off the sending, so accepting leaves the verse in GetSelection() and the
        // follower hears nothing.
        m_finder->m_bNavigateOnFinish = false;
        click(*m_finder, "Ruth");
        m_finder->accept();
        QCOMPARE(m_finder->GetSelection(), BCV(8, 1, 1, "KJV"));
        QVERIFY(m_follower.verses.empty());
    }

private:
    Follower m_follower;
    std::unique_ptr<CLMBCVFinder> m_finder;
};

// Written out in place of QTEST_MAIN, because the theme has to be applied after the application
// exists and before the first finder is made.
int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    lm::applyTheme(lm::Theme::blue);
    BCVFinderTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "BCVFinderTest.moc"
