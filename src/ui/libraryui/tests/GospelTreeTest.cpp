/*
 * Checks the steps from passage to passage in a tree whose top items are events and whose children
 * are their passages. The first test runs the step functions on a small tree made by hand, one run
 * for each row of its table. The second uses the gospel tree with the program's own files and
 * checks that it tells of steps the reader takes, but not of places set by the program.
 */
#include "libraryui/contents/GospelTree.h"

#include "books/BookCache.h"
#include "books/parallel/GospelList.h"
#include "core/AppPaths.h"
#include "library/Library.h"
#include "libraryui/contents/TreeMoves.h"
#include "locations/Versification.h"

#include <QSignalSpy>
#include <QtTest>

class GospelTreeTest : public QObject
{
    Q_OBJECT

private slots:
    void stepsLeadThroughAllEvents_data()
    {
        QTest::addColumn<CLMGospelPair>("from");
        QTest::addColumn<QByteArray>("step");
        QTest::addColumn<CLMGospelPair>("to");
        const auto row = [](const char* name, CLMGospelPair from, const char* step, CLMGospelPair to) {
            QTest::newRow(name) << from << QByteArray(step) << to;
        };
        const int storm = 1; // of three passages, in the tree below
        // In a pair the event comes first and the passage second, both counted from zero. A
        // passage of -1 means the event itself, from which the next section is its own first
        // passage.
        row("into an event", {storm, -1}, "next section", {storm, 0});
        row("on to the next event", {storm, 2}, "next section", {storm + 1, 0});
        row("back to the event before", {storm, 0}, "previous section", {storm - 1, 0});
        // A chapter step leaves out the passages that remain and goes to the first one of the next
        // event.
        row("chapter", {storm, 1}, "next chapter", {storm + 1, 0});
        row("back to its first passage at the start", {0, 0}, "previous chapter", {0, 0});
        // At either end a step leaves the choice as it is and doesn't start again from the other
        // end.
        row("no further back", {0, 0}, "previous section", {0, 0});
        row("no further on", {2, 0}, "next section", {2, 0});
    }
    void stepsLeadThroughAllEvents()
    {
        QFETCH(CLMGospelPair, from);
        QFETCH(QByteArray, step);
        QFETCH(CLMGospelPair, to);
        lm::Tree tree;
        // Three events with 1, 3 and 1 passages. So {1, 2} is the last passage of the storm and
        // {2, 0} the last of all.
        for (const int passages : {1, 3, 1}) {
            auto* const event = new QTreeWidgetItem(&tree);
            for (int i = 0; i < passages; ++i)
                new QTreeWidgetItem(event);
        }
        const auto find = [&tree](CLMGospelPair place) {
            QTreeWidgetItem* const event = tree.topLevelItem(place.section);
            return place.entry < 0 ? event : event->child(place.entry);
        };
        tree.chooseItem(find(from));
        const std::map<QByteArray, void (*)(lm::Tree&)> steps{{"next section", TreeGoToNextSection},
                                                              {"previous section", TreeGoToPreviousSection},
                                                              {"next chapter", TreeGoToNextChapter},
                                                              {"previous chapter", TreeGoToPreviousChapter}};
        steps.at(step)(tree);
        QCOMPARE(tree.currentItem(), find(to));
    }

    void onlyTheReadersChoiceIsTold()
    {
        LMLibrary::CLibrary library;
        const CLMBookFactory factory;
        // The book cache refers to neither a known kind nor a book; the list of events comes from
        // its own file and the map. These objects are declared before the tree and so outlive it.
        CLMBookCache books(factory, library);
        CLMBookMap map;
        QVERIFY(map.Open(CLMAppPaths().GetBookMapFile()));
        CLMGospelList gospels(books, map);
        QVERIFY(gospels.Load(CLMAppPaths().GetGospelFile()));
        CLMGospelTree tree(gospels, map);
        const QSignalSpy told(&tree, &CLMGospelTree::chosen);
        // This is how the program sets a place. It changes the choice but must send no signal, or
        // a view that follows the text would lead the text in turn.
        tree.SelectLocation({5, 0});
        QCOMPARE(told.count(), 0);
        QCOMPARE(tree.GetSelectedPair(), (CLMGospelPair{5, 0}));
        // A step counts as a choice of the reader: one signal, and the event goes from 5 to 6.
        TreeGoToNextChapter(tree);
        QCOMPARE(told.count(), 1);
        QCOMPARE(tree.GetSelectedPair()->section, 6);
    }
};

QTEST_MAIN(GospelTreeTest)
#include "GospelTreeTest.moc"
