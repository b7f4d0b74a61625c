/*
 * Checks the tree that lists notes below their books: its order, its names for books that are
 * missing, stepping, finding by letters and deleting. The tests get a new note store, library and
 * tree in a temporary folder. They write with add, expand with open and compare the whole tree as
 * one line of text from shown. Many of them don't reload after a change, because the tree has to
 * follow the store by itself.
 */
#include "libraryui/AnnotLibTree.h"

#include "books/BookCache.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "kit/MenuSearch.h"
#include "library/Library.h"
#include "userdata/OwnBookNotes.h"
#include "words/SearchRuns.h"

#include <QAbstractButton>
#include <QApplication>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

using lm::BookId;

class AnnotLibTreeTest : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function, so the notes and books of one test aren't seen
    // by the next.
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_notes = std::make_unique<CLMAnnotationStore>();
        QVERIFY(m_notes->Open(m_folder->filePath("userdata.db3")));
        m_library = std::make_unique<LMLibrary::CLibrary>();
        m_library->Open(m_folder->filePath("lib.db3"));
        // Books 1, 2 and 3 are not in the order of their titles, which lets the tests tell sorting
        // by title from sorting by id.
        for (const auto& [id, title] : {std::pair(1, "Webster"), std::pair(2, "Easton"), std::pair(3, "Smith")}) {
            LMLibrary::_sBook book;
            book.BOOKID = lm::BookId(id);
            book.TITLE = title;
            book.LOCATION = title;
            m_library->AddBook(book);
        }
        m_books = std::make_unique<CLMBookCache>(m_factory, *m_library);
        m_tree = std::make_unique<CLMAnnotLibTree>(*m_notes, *m_library, *m_books);
    }

    void followsWhatIsWrittenAndDeleted()
    {
        // Written first but lying between the two that follow. The notes must appear by section,
        // 10, 20, 30, and not in the order in which they were written.
        const CLMNote second = add(1, 20);
        add(2, 5);
        QCOMPARE(shown(), "Easton, Webster");
        // Opened before the next notes are added, so that they have to find their places in a list
        // that is already there.
        open("Webster");
        const CLMNote third = add(1, 30), first = add(1, 10);
        QCOMPARE(shown(),
                 QString("Easton, Webster [%1 %2 %3]").arg(first.GetId()).arg(second.GetId()).arg(third.GetId()));
        open("Easton");
        // With its last note the book has to leave the tree as well, even while it is open.
        QVERIFY(m_notes->DeleteNotes(BookId(2)));
        QVERIFY(m_notes->DeleteNote(second));
        QCOMPARE(shown(), QString("Webster [%1 %2]").arg(first.GetId()).arg(third.GetId()));
    }

    void lettersFindNotesInClosedBooks()
    {
        // The two notes lie in different books, neither of them opened, and their names differ in
        // nothing but the number.
        add(1, 10);
        const CLMNote note = add(2, 20);
        const QString name = QString("Note %1").arg(note.GetId());
        // Installed as a filter, it sees the keys before the tree does.
        lm::ListSearch search;
        m_tree->installEventFilter(&search);
        QTest::keyClicks(m_tree.get(), name);
        QVERIFY(m_tree->currentItem());
        QCOMPARE(m_tree->currentItem()->text(0), name);
    }

    void booksStandAsInTheLibrary()
    {
        // Compared letter by letter, "Volume 10" would come first. The numbers in the titles have
        // to count as numbers.
        for (const auto& [id, title] : {std::pair(11, "Volume 10"), std::pair(12, "Volume 9")}) {
            m_library->AddBook({0, BookId(id), 0, title, title});
            add(id, 1);
        }
        QCOMPARE(shown(), "Volume 9, Volume 10");
        // The order must be the same whether the books came in one by one or were loaded together.
        m_tree->Reload();
        QCOMPARE(shown(), "Volume 9, Volume 10");
    }

    void keepsTheNotesOfABookThatIsGone()
    {
        // Agrees with book 3 except for the high byte, and is expected under that book's title,
        // Smith.
        add(0x01000003, 1);
        add(77, 1);
        // Deleting goes by PKID, while the notes know the book by its BOOKID, hence the way
        // through FindBook.
        m_library->DeleteBook(m_library->FindBook(3)->PKID);
        m_tree->Reload();
        // Smith's title is still known after the deletion. Number 77 was never in the library, so
        // there is no title to show.
        QCOMPARE(shown(), "A book that is not in the library, Smith (not in the library)");
    }

    void notesOnAnItemThatIsGoneSayWhatItWas()
    {
        LMUserBook::CSummaryInfo header(m_folder->path());
        header.SetBookId(BookId(0xFF0001));
        header.SetBookName("Handouts");
        header.SetUserBookType(LMUserBook::Organisation::Dates);
        LMUserBook::CreateUserBook(header);
        const lm::SearchRuns runs;
        m_factory.AddKind("KD4.udf", [&runs] { return std::make_shared<CLMUserBook>(runs); });
        m_library->AddBook({0, header.GetBookId(), 0, "Handouts", header.GetDatabasePath(), "", 0, ebcUserBooks});
        LMUserBook::CLMUserBookManager writer(header.GetDatabasePath());
        const std::int32_t item = writer.InsertSection(0, "Psalm 8");
        add(header.GetBookId(), item);
        const CLMBookPtr book = m_books->GetBook(header.GetBookId());
        // Has to happen while the book still has the item: the checks below rely on the notes
        // knowing its name once the book or the item is gone.
        lm::followOwnBook(*m_notes, *book);
        m_notes->Finish();
        LMLibrary::CLibrary colleagues; // who gets the notes without the book
        // An empty SQLite database in memory, so this library knows none of the books.
        colleagues.Open(":memory:");
        CLMBookCache none(m_factory, colleagues);
        CLMAnnotLibTree hers(*m_notes, colleagues, none);
        QTreeWidgetItem* const unknown = hers.topLevelItem(0)->child(0);
        // Without a title the book is named after an item that a note in it belongs to.
        QCOMPARE(unknown->text(0), "\"Psalm 8\", of a book that is not in the library");
        unknown->setExpanded(true);
        QCOMPARE(unknown->child(0)->text(0), "Psalm 8");
        m_tree->Reload();
        open("Handouts");
        // Nothing reloads the tree after this. Showing it must be enough to bring in the deletion.
        QVERIFY(writer.DeleteItem(item));
        m_tree->show(); // he comes back to it
        QCOMPARE(m_tree->topLevelItem(0)->child(0)->child(0)->text(0), "Psalm 8 (deleted)");
    }

    void callsABookByTheEditionThatIsHere()
    {
        // The note carries a number with another high byte than the library's book 2, and still
        // has to appear under that book's title.
        add(0x01000002, 1);
        QCOMPARE(shown(), "Easton");
    }

    void stepsThroughBooksAndNotes()
    {
        const CLMNote first = add(1, 10), last = add(1, 20);
        add(2, 1);
        add(3, 1);
        QSignalSpy selected(m_tree.get(), &CLMAnnotLibTree::noteSelected);
        // Moves the choice without the signal: whoever calls it knows the note already.
        m_tree->SyncToNote(first);
        QCOMPARE(m_tree->GetSelectedNote()->GetId(), first.GetId());
        QVERIFY(selected.isEmpty());

        // Steps go round within the book: before the first of Webster's two notes comes the last,
        // and after the last the first.
        m_tree->GoToPreviousNote();
        QCOMPARE(selected.last().first().toInt(), last.GetId());
        m_tree->GoToNextNote();
        QCOMPARE(selected.last().first().toInt(), first.GetId());
        // Webster is the last of the three titles, so the next book is Easton again, and the way
        // back leads to Webster.
        m_tree->GoToNextBook(); // from the last one shown
        QCOMPARE(m_tree->currentItem()->text(0), "Easton");
        m_tree->GoToPreviousBook();
        QCOMPARE(m_tree->currentItem()->text(0), "Webster");
        // From the book itself, the step back leads to its last note.
        m_tree->GoToPreviousNote();
        QCOMPARE(selected.last().first().toInt(), last.GetId());
    }

    /// The reader may mean a letter in the note that he has just chosen.
    void theDeleteKeyAsks()
    {
        const CLMNote note = add(1, 10);
        m_tree->SyncToNote(note);
        // "No" comes first, because the note has to survive it for "Yes" to have something to
        // delete.
        for (const auto& [answer, isKept] : {std::pair("No", true), std::pair("Yes", false)}) {
            // The key press returns once the question is answered, so the answer has to be
            // arranged beforehand. The timer fires in the dialog's own event loop. The & that
            // marks a shortcut is taken out before the texts are compared.
            QTimer::singleShot(0, this, [answer = QString(answer)] {
                for (auto* const button : QApplication::activeModalWidget()->findChildren<QAbstractButton*>())
                    if (button->text().remove('&') == answer)
                        return button->click();
            });
            QTest::keyClick(m_tree.get(), Qt::Key_Delete);
            QCOMPARE(m_notes->GetNote(note.GetId()).has_value(), isKept);
        }
    }

private:
    CLMNote add(int book, std::int32_t section)
    {
        CLMNote note({BookId(book), section}, "text");
        m_notes->UpdateNote(note);
        return note;
    }

    void open(const QString& book)
    {
        // Books lie below a root item, which a search without MatchRecursive wouldn't go beneath.
        for (QTreeWidgetItem* const item : m_tree->findItems(book, Qt::MatchRecursive))
            item->setExpanded(true);
    }

    /// "Easton, Webster [1 2]", with the numbers of the notes where a book is open.
    QString shown() const
    {
        QStringList books;
        const QTreeWidgetItem* const root = m_tree->topLevelItem(0);
        for (int i = 0; i < root->childCount(); ++i) {
            QStringList notes;
            // The last word of a note's text is its number: "Note 7" gives "7". A closed book
            // gives none and appears without brackets.
            for (int j = 0; j < root->child(i)->childCount(); ++j)
                notes += root->child(i)->child(j)->text(0).section(' ', -1);
            books += root->child(i)->text(0) + (notes.isEmpty() ? "" : " [" + notes.join(' ') + "]");
        }
        return books.join(", ");
    }

    // Members are destroyed from the last to the first. The tree goes before the books, library
    // and notes it was made with, and the folder goes after the databases that lie in it.
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<CLMAnnotationStore> m_notes;
    std::unique_ptr<LMLibrary::CLibrary> m_library;
    CLMBookFactory m_factory;
    std::unique_ptr<CLMBookCache> m_books;
    std::unique_ptr<CLMAnnotLibTree> m_tree;
};

QTEST_MAIN(AnnotLibTreeTest)
#include "AnnotLibTreeTest.moc"
