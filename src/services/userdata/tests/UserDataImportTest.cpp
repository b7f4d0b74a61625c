#include "userdata/UserDataImport.h"

#include "base/SafeFile.h"
#include "userdata/AnnotationStore.h"

#include <QTemporaryDir>
#include <QTest>

using lm::BookId;

/// Another installation has a note, a bookmark in a category of its own, and a highlight.
class UserDataImportTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note(place, "<p>Old thought</p>");
        QVERIFY(old.UpdateNote(note));
        CLMBookMark bookmark(place, 12);
        bookmark.SetCategory(old.AddCategory("Sermons"));
        QVERIFY(old.UpdateBookmark(bookmark));
        CLMBookMark highlight(place, {5, 9}, 0xFF);
        QVERIFY(old.UpdateBookmark(highlight));
        QVERIFY(m_store.Open(own()));
    }

    void cleanup() { m_store.Close(); }

    void everythingComesOnce()
    {
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes + merged.bookmarks + merged.highlights, 3);
        QCOMPARE(m_store.FindNoteWord("thought", {}).size(), 1u);
        QCOMPARE(m_store.GetBookmarksInCategory(m_store.GetCategories().back().id).size(), 1u);
        QCOMPARE(m_store.GetCategories().back().name, "Sermons");

        // What was changed here since stays.
        CLMNote note = m_store.GetNotesInRange(BookId(7)).front();
        note.SetText("<p>New thought</p>");
        QVERIFY(m_store.UpdateNote(note));
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.notes + merged.bookmarks + merged.highlights, 0);
        QCOMPARE(merged.known, 2);
        QCOMPARE(merged.differs, 1);
        QCOMPARE(m_store.GetNotesInRange(BookId(7)).size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(BookId(7)).front().GetText(), "<p>New thought</p>");
        QCOMPARE(m_store.GetAllBookmarks().size(), 2u);
    }

    void marksFollowTheirBook()
    {
        CLMAnnotationStore old;
        QVERIFY(old.Open(other()));
        CLMNote note = old.GetNotesInRange(BookId(7)).front();
        note.SetText("<a href=\"lm://book/default/7/7/\">7</a>");
        QVERIFY(old.UpdateNote(note));
        old.Close();
        lm::MergedUserData merged;
        for (int time = 0; time < 2; ++time)
            QCOMPARE(lm::mergeUserData(other(), own(), merged, {{7, 8}, {8, 7}}), QString());
        QCOMPARE(merged.known, 3);
        QCOMPARE(m_store.GetNotesInRange(BookId(8)).size(), 1u);
        QCOMPARE(m_store.GetNotesInRange(BookId(8)).front().GetText(), "<a href=\"lm://book/default/8/7/\">7</a>");
        QCOMPARE(m_store.GetAllBookmarks().front().GetLocation().GetBookId(), BookId(8));
    }

    void highlightedWordsKeepTheirColour()
    {
        CLMBookMark mine(place, {8, 20}, 0xFF00);
        QVERIFY(m_store.UpdateBookmark(mine));
        lm::MergedUserData merged;
        QCOMPARE(lm::mergeUserData(other(), own(), merged), QString());
        QCOMPARE(merged.highlights, 0);
        QCOMPARE(m_store.CountOverlappingHighlights(place, {0, 100}), 1);
    }

    void otherFilesChangeNothing()
    {
        lm::MergedUserData merged;
        const QString text = m_folder->filePath("list.db3");
        lm::writeFile(text, "my shopping list");
        for (const QString& file : {text, own(), m_folder->filePath("missing.db3")}) {
            const QString problem = lm::mergeUserData(file, own(), merged);
            QVERIFY2(problem.contains(file), qPrintable(problem));
        }
        QVERIFY(m_store.GetAllBookmarks().empty());
    }

private:
    QString other() const { return m_folder->filePath("other.db3"); }
    QString own() const { return m_folder->filePath("userdata.db3"); }

    const CLMBookLocation place{BookId(7), 1};
    std::unique_ptr<QTemporaryDir> m_folder;
    CLMAnnotationStore m_store;
};

QTEST_GUILESS_MAIN(UserDataImportTest)
#include "UserDataImportTest.moc"
