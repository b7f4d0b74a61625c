/*
 * Tests the contents tree of a book: which item it selects for a key, how it names and marks
 * items, and when it tells others of a choice. Each test loads a small structure into a tree of
 * its own, moves by SyncToSection or by simulated input, and reads the current item or a spy on
 * sectionSelected. The structures answer by key, so the tree can ask for one level at a time.
 */
#include "libraryui/contents/TOCTree.h"

#include "SmallBook.h"
#include "kit/MenuSearch.h"
#include "shell/tests/SharedServices.h"
#include "userdata/AnnotationStore.h"

#include <QTemporaryDir>
#include <QtTest>

namespace
{

constexpr lm::BookId bible{7};

/// A book of a German Bible, whose verses have no title of their own.
struct GermanStructure : CLMBookStructure {
    // The key is the index of its list of children: 0 gives the book, 1 its chapter, 2 the three
    // verses. HasKey limits this to keys below 3; a verse key would reach past the array.
    std::vector<Child> GetChildKeys(std::int32_t key) const override
    {
        const std::vector<Child> levels[] = {{{1, "2. Könige"}},
                                             {{2, "2. Könige 5"}},
                                             {{3, "2 Kings 5:1"}, {4, "2 Kings 15:1"}, {5, "Healed, 2 Kings 5:14"}}};
        return levels[key];
    }
    bool HasKey(std::int32_t key) const override { return key < 3; }
};

// Closed branches with two words under P that differ in their second letter, so that typing must
// find 5 and not stop at 4.
struct Dictionary : CLMBookStructure {
    std::vector<Child> GetChildKeys(std::int32_t key) const override
    {
        const std::vector<Child> levels[] = {{{1, "A"}, {2, "P"}}, {{3, "Abel"}}, {{4, "Paarai"}, {5, "Prodigal Son"}}};
        return levels[key];
    }
    bool HasKey(std::int32_t key) const override { return key < 3; }
};

} // namespace

class TOCTreeTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { makeServices(); }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }

    void followsTheReaderAndTellsNobody_data()
    {
        QTest::addColumn<int>("key");
        QTest::addColumn<int>("shown");
        QTest::newRow("a verse three levels down") << 2'007'002 << 2'007'002;
        QTest::newRow("a chapter") << 3'020'000 << 3'020'000;
        QTest::newRow("the book itself") << 0 << 0;
        // Verse 9 doesn't exist, so the nearest item before it, the chapter's last verse, is
        // shown.
        QTest::newRow("a verse that has no item") << 2'007'009 << 2'007'002;
    }
    void followsTheReaderAndTellsNobody()
    {
        QFETCH(int, key);
        QFETCH(int, shown);
        const auto structure = std::make_shared<SmallStructure>();
        CLMTOCTree tree;
        tree.LoadBook("KJV", structure);
        // Made after LoadBook, so it records only what following the reader causes.
        QSignalSpy chosen(&tree, &CLMTOCTree::sectionSelected);
        tree.SyncToSection(key);
        QCOMPARE(CLMTOCTree::KeyOf(tree.currentItem()), shown);
        QCOMPARE(chosen.size(), 0);
        // Only the levels on the way are read.
        QVERIFY(structure->questions <= 4);
    }

    void lettersFindTopicsInClosedBranches()
    {
        CLMTOCTree tree;
        lm::ListSearch search;
        tree.installEventFilter(&search);
        tree.LoadBook("Topics", std::make_shared<Dictionary>());
        tree.show();
        // The branch P hasn't been opened, so the search has to look into levels that aren't shown
        // yet.
        QTest::keyClicks(&tree, "pro");
        QCOMPARE(CLMTOCTree::KeyOf(tree.currentItem()), 5);
        // Nothing matches these letters, and the selection stays where it was.
        QTest::keyClicks(&tree, "xy");
        QCOMPARE(CLMTOCTree::KeyOf(tree.currentItem()), 5);
    }

    void versesAreCalledAsTheirChapterIs()
    {
        CLMTOCTree tree;
        tree.LoadBook("DHB", std::make_shared<GermanStructure>());
        tree.SyncToSection(3);
        // The chapter is called "2. Könige 5", so the book's name in "2 Kings 5:1" gives way to
        // the chapter's own.
        QCOMPARE(tree.currentItem()->text(0), "2. Könige 5:1");
        QCOMPARE(tree.currentItem()->parent()->child(1)->text(0), "2 Kings 15:1");         // isn't of that chapter
        QCOMPARE(tree.currentItem()->parent()->child(2)->text(0), "Healed, 2 Kings 5:14"); // somebody called it so
    }

    void theReaderChoosesByMouseAndKeys()
    {
        CLMTOCTree tree;
        tree.LoadBook("KJV", std::make_shared<SmallStructure>());
        tree.resize(300, 400);
        tree.show();
        QSignalSpy chosen(&tree, &CLMTOCTree::sectionSelected);
        // Focus that arrives by the Tab key mustn't count as a choice, or passing through the tree
        // would move the reader.
        QFocusEvent passesBy(QEvent::FocusIn, Qt::TabFocusReason);
        QCoreApplication::sendEvent(&tree, &passesBy);
        QCOMPARE(chosen.size(), 0);
        // Child 2 is Amos, as the foreword is child 0 and Joel child 1.
        const QRect amos = tree.visualItemRect(tree.topLevelItem(0)->child(2));
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, amos.center());
        QTest::keyClick(&tree, Qt::Key_Right); // opens it
        QTest::keyClick(&tree, Qt::Key_Down);
        // The click and the Down key each choose a section. The Right key between them only opens
        // the branch and sends nothing.
        QCOMPARE(chosen.size(), 2);
        QCOMPARE(chosen[0][0].toInt(), 2'000'000);
        QCOMPARE(chosen[1][0].toInt(), 2'001'000);
        tree.CollapseChildren(tree.topLevelItem(0), true);
        QVERIFY(!tree.topLevelItem(0)->child(2)->isExpanded());
    }

    void sectionsWithNotesStandOut()
    {
        QTemporaryDir folder;
        CLMAnnotationStore notes;
        QVERIFY(notes.Open(folder.filePath("userdata.db3")));
        CLMNote first(CLMBookLocation(bible, 1'000'000), "note");
        notes.UpdateNote(first);
        CLMTOCTree tree;
        // The notes are connected before the book is loaded; the changes further down must reach
        // items that already exist.
        tree.MarkNotes(notes, bible);
        tree.LoadBook("KJV", std::make_shared<SmallStructure>());
        // Icons are compared by their cache keys, and the item is looked up anew each time because
        // a change may have given it another icon.
        const auto icon = [&](int book) { return tree.topLevelItem(0)->child(book)->icon(0).cacheKey(); };
        const qint64 with = lm::treeIcon(lm::TreeIcon::sectionsWithNotes).cacheKey();
        const qint64 without = lm::treeIcon(lm::TreeIcon::sections).cacheKey();
        QCOMPARE(icon(1), with);
        QCOMPARE(icon(2), without);

        CLMNote second(CLMBookLocation(bible, 2'000'000), "note");
        // The key belongs to Jonah, but in another book, so Jonah must stay unmarked in this tree.
        CLMNote elsewhere(CLMBookLocation(lm::BookId(8), 3'000'000), "note");
        notes.UpdateNote(second);
        notes.UpdateNote(elsewhere);
        notes.DeleteNote(first);
        QCOMPARE(icon(1), without);
        QCOMPARE(icon(2), with);
        QCOMPARE(icon(3), without);

        // As after an import.
        CLMAnnotationStore other;
        // A second store writes to the same file, which the first one isn't told of. Opening the
        // first again must refresh the tree's marks.
        QVERIFY(other.Open(notes.GetPath()));
        CLMNote again(CLMBookLocation(bible, 1'000'000), "note");
        other.UpdateNote(again);
        QVERIFY(notes.Open(notes.GetPath()));
        QCOMPARE(icon(1), with);
    }
};

QTEST_MAIN(TOCTreeTest)
#include "TOCTreeTest.moc"
