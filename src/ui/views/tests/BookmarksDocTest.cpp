/*
 * Fills the annotation store with marks, opens the list over them, works it mostly by keyboard,
 * and reads the outcome from the store, the list or the clipboard. The marks have to be added
 * before openList(), which waits for a first row. The store is shared by the tests: init() empties
 * it of marks but leaves the categories, so a test that adds a category deletes it again at its
 * end. Two tests work on a dialog directly, without the list.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "userdata/AnnotationStore.h"
#include "userdata/HighlightColors.h"
#include "views/BookDoc.h"
#include "views/BookmarkDialog.h"
#include "views/bookmarks/BookmarksDoc.h"
#include "views/bookmarks/CategoriesDialog.h"

#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTest>

using namespace lm;

namespace
{

// Also the key to the expected colour, by way of GetHighlightColorFromCommand.
constexpr int green = 463; // a command

} // namespace

/// The list of bookmarks and highlights, as the reader uses it.
class BookmarksDocTest : public DeskTest
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and each of its data rows. It hides the method
    // of the base class, so that one is called by name, and first, because the store belongs to
    // the program it prepares.
    void init()
    {
        DeskTest::init();
        for (const CLMBookMark& mark : store().GetAllBookmarks())
            store().DeleteBookmark(mark);
    }

    // Follows a highlight from the list to its page: the book must open at the marked words,
    // another open book must come along, and the way back must lead to the list.
    void enterLeadsToTheVeryWords()
    {
        // Counted in the section that the page shows at John 3:1. The highlight begins in verse
        // 16, which is why the titles below say Jn 3:16 and not 3:1.
        constexpr int wordOfVerse16 = 93;
        CLMBookDoc* const follower = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 1));
        CLMBookMark highlight(*bible->GetSectionLocation(), {wordOfVerse16, wordOfVerse16 + 2}, 0);
        QVERIFY(store().UpdateBookmark(highlight));
        // The book is closed so that Enter has to open it again instead of finding it.
        QVERIFY(m_program->documents().close(bible));

        openList();
        QTest::keyClick(m_view->table(), Qt::Key_Return);
        const auto* const opened = dynamic_cast<CLMBookDoc*>(FindOpenBookDocument(kingJames));
        QVERIFY(opened);
        QTRY_COMPARE(opened->GetTitle(), "KJV - Jn 3:16");
        QTRY_COMPARE(follower->GetTitle(), "WBS - Jn 3:16");
        // The title alone would not show that the words are in sight. The top edge of the
        // highlight has to lie between the upper and lower edge of the window.
        QTRY_VERIFY(askPage(*opened, "((top) => top > 0 && top < innerHeight)"
                                     "(document.querySelector('.highlight').getBoundingClientRect().top)")
                        .toBool());
        // The comparison is by pointer, so the list itself must come back and not a new one.
        m_program->commands().run(lm::backCommand);
        QCOMPARE(FindDocView<CLMBookmarksView>(GetActiveDocument()), m_view);
        // As from other lists, the key for notes leads there, too.
        m_program->commands().run(lm::addNoteCommand);
        QCOMPARE(GetActiveDocument(), opened);
    }

    // A row holds the choices for the boxes in their order, the column to sort by, with -1 for
    // none, the direction, and the names expected from top to bottom. The marks themselves are
    // added in the test below and are the same for each row.
    void showsWhatIsAskedFor_data()
    {
        QTest::addColumn<QStringList>("choices");
        QTest::addColumn<int>("column");
        QTest::addColumn<Qt::SortOrder>("order");
        QTest::addColumn<QStringList>("names");
        const QString both = "Bookmarks & Highlights", books = "All Books", all = "All Categories";
        // The local name hides the global id, hence the colons. In its box the book is chosen by
        // that id in digits.
        const QString webster = QString::number(::webster);
        constexpr auto up = Qt::AscendingOrder, down = Qt::DescendingOrder;
        QTest::newRow("as they were made")
            << QStringList{both, books, all} << -1 << up << QStringList{"John 10", "John 3:2", "well", "John 3:1"};
        QTest::newRow("bookmarks") << QStringList{"Bookmarks", books, all} << -1 << up
                                   << QStringList{"John 10", "well"};
        QTest::newRow("highlights of a book")
            << QStringList{"Highlights", webster, all} << -1 << up << QStringList{"John 3:1"};
        QTest::newRow("a category") << QStringList{both, books, "Sermons"} << -1 << up << QStringList{"well"};
        // Descending order turns the books round, not what is in them. In kingJames, John 3:2 at 1
        // still precedes John 10 at 5, and in webster section 9 precedes section 40.
        QTest::newRow("books, each from its beginning")
            << QStringList{both, books, all} << 0 << down << QStringList{"John 3:2", "John 10", "John 3:1", "well"};
        // The digits are compared as numbers: 3 comes before 10, whereas letter by letter John 10
        // would precede John 3:1.
        QTest::newRow("numbers in names")
            << QStringList{both, books, all} << 1 << up << QStringList{"John 3:1", "John 3:2", "John 10", "well"};
        // The two bookmarks come first, by category, and the highlights, which were added without
        // one, stand behind them.
        QTest::newRow("categories, then highlights")
            << QStringList{both, books, all} << 2 << up << QStringList{"John 10", "well", "John 3:1", "John 3:2"};
    }
    void showsWhatIsAskedFor()
    {
        QFETCH(QStringList, choices);
        QFETCH(int, column);
        QFETCH(Qt::SortOrder, order);
        QFETCH(QStringList, names);
        const std::int32_t standard = store().GetCategories().front().id;
        const std::int32_t sermons = store().AddCategory("Sermons");
        add(CLMBookMark({kingJames, 9}, 5), "John 10", standard);
        add(CLMBookMark({kingJames, 9}, {1, 2}, GetHighlightColorFromCommand(green)), "John 3:2");
        add(CLMBookMark({webster, 40}, 5), "well", sermons);
        add(CLMBookMark({webster, 9}, {8, 9}, 0), "John 3:1");
        // No book has this id here. The mark is in the store but must not show up, and none of the
        // expected lists names it.
        add(CLMBookMark({BookId(999), 9}, 1), "a book that is gone", standard);

        openList();
        // Choices and boxes are matched by position, so the data rows depend on the order in which
        // findChildren meets the boxes.
        const QList<QComboBox*> boxes = m_view->findChildren<QComboBox*>();
        for (int i = 0; i < choices.size(); ++i)
            boxes[i]->setCurrentText(choices[i]);
        // With column -1 Qt returns the model to its unsorted order, which here is the order of
        // adding.
        m_view->table()->sortByColumn(column, order);
        const QAbstractItemModel& rows = *m_view->table()->model();
        QStringList shown;
        for (int row = 0; row < rows.rowCount(); ++row)
            shown += rows.index(row, BookmarkModel::nameColumn).data().toString();
        QCOMPARE(shown, names);

        m_view->table()->selectAll();
        // Copying gives a line per mark with tabs between the fields. The name must stand in the
        // same column as in the list, and the lines in the order shown.
        QTest::keySequence(m_view->table(), QKeySequence::Copy);
        const QStringList copied = QGuiApplication::clipboard()->text().split(u'\n');
        QCOMPARE(copied.size(), names.size());
        for (int row = 0; row < names.size(); ++row)
            QCOMPARE(copied[row].split(u'\t').value(BookmarkModel::nameColumn), names[row]);
        // As many tabs as columns means one field more than the list has: with three columns,
        // three tabs and four fields.
        QCOMPARE(copied[0].count(u'\t'), rows.columnCount()); // the words stand behind
        QVERIFY(store().DeleteCategory(sermons));
    }

    // The verse proposed as the name must not get lost when the reader types another. The shepherd
    // no longer says it, so it moves to the notes; Psalm 23:1, sung still does, so the notes stay
    // empty.
    void aNewBookmarkWithANameStillSaysItsVerse()
    {
        for (const auto& [name, notes] : {std::pair("The shepherd", "Psalm 23:1"), std::pair("Psalm 23:1, sung", "")}) {
            CLMBookMark mark({kingJames, 9}, 5);
            mark.SetName("Psalm 23:1");
            CLMBookmarkDialog dialog(nullptr, store(), mark);
            // The keys go to whatever has the focus, so this also requires that the dialog starts
            // in the name field with the proposal selected, ready to be typed over.
            QTest::keyClicks(dialog.focusWidget(), name);
            // Accepting writes into the mark that was handed over, which is read straight
            // afterwards; the store is not asked.
            dialog.accept();
            QCOMPARE(mark.GetName(), name);
            QCOMPARE(mark.GetText(), notes);
        }
    }

    void marksAreRecolouredAndDeleted()
    {
        add(CLMBookMark({kingJames, 9}, {1, 2}, 0), "first");
        add(CLMBookMark({kingJames, 9}, {5, 6}, 0), "second");
        openList();
        // Nothing has been selected by the test, so the command can become available only if the
        // list selects a row by itself when it opens.
        QTRY_VERIFY(m_program->commands().action(green)->isEnabled());
        m_program->commands().run(green);
        QCOMPARE(store().GetAllBookmarks().front().GetColor(), GetHighlightColorFromCommand(green));

        // No must leave both marks in place. Yes then removes the selected one, which is still the
        // first.
        answerDialog([](QDialog& dialog) { dialog.done(idNo); });
        QTest::keyClick(m_view->table(), Qt::Key_Delete);
        QCOMPARE(store().GetAllBookmarks().size(), size_t(2));
        answerDialog([](QDialog& dialog) { dialog.done(idYes); });
        QTest::keyClick(m_view->table(), Qt::Key_Delete);
        QCOMPARE(store().GetAllBookmarks().size(), size_t(1));
        // The next one is at hand.
        QTRY_VERIFY(m_view->GetSelectedBookmark() && m_view->GetSelectedBookmark()->GetName() == "second");
    }

    // One highlight and two bookmarks are selected together, and a change has to reach just those
    // it suits: the colour goes to the highlight, the category to the bookmarks.
    void severalAreChangedAtOnce()
    {
        const std::int32_t sermons = store().AddCategory("Sermons");
        add(CLMBookMark({kingJames, 9}, {1, 2}, 0), "highlight");
        add(CLMBookMark({kingJames, 9}, 5), "one");
        add(CLMBookMark({webster, 9}, 5), "two");
        openList();
        // The highlight was added first, so it is at the front of the store.
        const auto colorOfFirst = [] { return store().GetAllBookmarks().front().GetColor(); };
        QTest::keyClick(m_view->table(), Qt::Key_A, Qt::ControlModifier);
        QTRY_VERIFY(m_program->commands().action(green)->isEnabled());
        m_program->commands().run(green);
        QCOMPARE(colorOfFirst(), GetHighlightColorFromCommand(green));

        // Work off what the recolouring has left in the event queue, so that the count shows
        // whether the selection of three outlives the change.
        QCoreApplication::processEvents();
        QCOMPARE(m_view->table()->selected().size(), size_t(3));
        answerDialog([](QDialog& dialog) {
            auto* const category = dialog.findChild<QComboBox*>();
            // The old text is selected so that typing replaces it. Ser has to be completed to
            // Sermons, and a single Return has to take it and close the dialog.
            category->lineEdit()->selectAll();
            QTest::keyClicks(category, "Ser");
            QTest::keyClick(category, Qt::Key_Return);
            if (dialog.isVisible()) // a second Enter was needed
                dialog.reject();
        });
        QTest::keyClick(m_view->table(), Qt::Key_F2);
        // Two and not three: the highlight was selected as well but gets no category.
        QCOMPARE(store().GetBookmarksInCategory(sermons).size(), size_t(2));
        QCOMPARE(store().GetBookmarksInCategory(sermons).back().GetName(), "two");

        QCoreApplication::processEvents();
        // One answer is arranged for three marks, so the question may be put once for the lot.
        answerDialog([](QDialog& dialog) { dialog.done(idYes); });
        QTest::keyClick(m_view->table(), Qt::Key_Delete);
        QVERIFY(store().GetAllBookmarks().empty());
        QVERIFY(store().DeleteCategory(sermons));
    }

    void escapeLosesNoNotes()
    {
        add(CLMBookMark({kingJames, 9}, 5), "one");
        openList();
        // Opens the first mark with F2, types into its notes, leaves with Escape and returns the
        // notes that the store then holds. The answer to the question is arranged inside the first
        // one, after the typing and before the Escape that raises it.
        const auto writeAndEscape = [this](const QString& words, int answer) {
            QCoreApplication::processEvents();
            answerDialog([&](QDialog& dialog) {
                QTest::keyClicks(dialog.findChild<QPlainTextEdit*>(), words);
                answerDialog([answer](QDialog& question) { question.done(answer); });
                QTest::keyClick(&dialog, Qt::Key_Escape);
            });
            QTest::keyClick(m_view->table(), Qt::Key_F2);
            return store().GetAllBookmarks().front().GetText();
        };
        // Yes keeps what was typed. No drops it, so the second round must still find storm.
        QCOMPARE(writeAndEscape("storm", idYes), "storm");
        QCOMPARE(writeAndEscape("wind", idNo), "storm");
    }

    void categoriesKeepTheirNamesApart()
    {
        const std::int32_t prayers = store().AddCategory("Prayer");
        const std::int32_t sermons = store().AddCategory("Sermons");
        CategoriesDialog dialog(nullptr, store());
        auto* const list = dialog.findChild<QListWidget*>();
        // The last row is Sermons, the category added last. Without the space at its end and
        // regardless of capitals, the new name equals Prayer, so it gets a number: prayer 2.
        list->item(list->count() - 1)->setText("prayer ");
        QCOMPARE(store().GetCategories().back().name, "prayer 2");
        QVERIFY(store().DeleteCategory(prayers) && store().DeleteCategory(sermons));
    }

private:
    static CLMAnnotationStore& store() { return *LM::services().m_annotations; }
    // The mark is taken by value, so a temporary can be passed and completed here. A category of
    // -1 stands for none, as the highlights have it.
    static void add(CLMBookMark mark, const std::string& name, std::int32_t category = -1)
    {
        mark.SetName(name);
        mark.SetCategory(category);
        QVERIFY(store().UpdateBookmark(mark));
    }
    // Chapter and verse are in John, which is book 43.
    static CLMLocationPtr verse(std::uint32_t chapter, std::uint32_t verse)
    {
        return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, chapter, verse)));
    }
    // The rows may come after the view does, hence the wait; with an empty store it would time out
    // and fail. A failed check leaves this helper, not the test that called it.
    void openList()
    {
        m_view = FindDocView<CLMBookmarksView>(OpenDocumentByType(dtBookmarks, nullptr));
        QVERIFY(m_view);
        QTRY_VERIFY(m_view->table()->model()->rowCount() > 0);
    }

    // Set by openList() and not owned here. A test that does not open the list must not use it.
    CLMBookmarksView* m_view = nullptr;
};

int main(int argc, char** argv)
{
    return runTest<BookmarksDocTest>(argc, argv);
}
#include "BookmarksDocTest.moc"
