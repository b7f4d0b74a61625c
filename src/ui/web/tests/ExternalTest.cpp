/*
 * Checks how calls that a page makes by name are answered. A name and its JSON arguments go to
 * CLMExternal, which turns to a view for the marks and for changes. That view is either a small
 * one that keeps marks and notes what it was asked, or the base class with its defaults. Questions
 * are answered at once, while messages such as GoNextPage reach the view only when the loop of
 * events runs.
 */
#include "web/External.h"

#include <QTest>

namespace
{

class View : public CLMExternalImpl
{
public:
    void GoNextPage() override { ++pages; }
    std::vector<lm::PageMark> GetBookmarks() override { return marks; }
    bool CreateBookmark(int word) override
    {
        // The fixed id lets a test recognise this mark when EditBookmark gets it.
        marks.push_back({.id = 50, .position = word});
        return true;
    }
    bool EditBookmark(std::int32_t id) override
    {
        edited = id;
        return true;
    }
    void SetCommentBarVisible(bool visible) override { commentBar = visible; }

    std::vector<lm::PageMark> marks;
    int pages = 0;
    std::int32_t edited = 0;
    // Empty until the view is called, so that a missing call differs from one with false.
    std::optional<bool> commentBar;
};

} // namespace

class ExternalTest : public QObject
{
    Q_OBJECT

private slots:
    void answers_data();
    void answers();
    void aViewWithoutRecords_data();
    void aViewWithoutRecords();
    void aWordHasOneBookmark();
    void messagesAreHandedOnLater();
};

void ExternalTest::answers_data()
{
    QTest::addColumn<QString>("method");
    QTest::addColumn<QJsonArray>("arguments");
    QTest::addColumn<QJsonValue>("answer");
    // The view has two marks: index 1 is at word 7, and index 0, which "abc" and a missing
    // argument become, goes from 3 to 5. So -1 and 2 are outside the list.
    QTest::newRow("any letter case") << "getBOOKMARKpos" << QJsonArray{1} << QJsonValue(7);
    QTest::newRow("number as text") << "GetBookmarkPos" << QJsonArray{"1"} << QJsonValue(7);
    QTest::newRow("text that is no number is 0") << "GetHighlightStartPos" << QJsonArray{"abc"} << QJsonValue(3);
    QTest::newRow("no argument is 0") << "GetHighlightEndPos" << QJsonArray{} << QJsonValue(5);
    QTest::newRow("index below the list") << "GetBookmarkPos" << QJsonArray{-1} << QJsonValue(-1);
    QTest::newRow("index behind the list") << "GetBookmarkPos" << QJsonArray{2} << QJsonValue(-1);
    QTest::newRow("date") << "GetBookmarkDatetime" << QJsonArray{1} << QJsonValue("Monday January 5, 2009 14:03:00");
    QTest::newRow("unknown method") << "DeleteEverything" << QJsonArray{} << QJsonValue();
    // Every QObject has this slot, and a lookup by name through Qt could find it. The answer must
    // be null, as for an unknown name.
    QTest::newRow("what Qt objects have is not for pages") << "deleteLater" << QJsonArray{} << QJsonValue();
}

void ExternalTest::answers()
{
    QFETCH(QString, method);
    QFETCH(QJsonArray, arguments);
    View view;
    view.marks = {{.id = 1, .start = 3, .end = 5},
                  {.id = 2, .position = 7, .created = QDateTime({2009, 1, 5}, {14, 3})}};
    CLMExternal external(view);
    external.Call("GetPageMarks", {});
    QTEST(external.Call(method, arguments), "answer");
}

void ExternalTest::aViewWithoutRecords_data()
{
    QTest::addColumn<QJsonValue>("answer");
    QTest::newRow("GetBookmarkCount") << QJsonValue(0);
    QTest::newRow("GetNotesCount") << QJsonValue(0);
    QTest::newRow("GetNotePos") << QJsonValue(-1);
    QTest::newRow("GetHighlightColor") << QJsonValue(-1);
    QTest::newRow("AddBookmark") << QJsonValue(-1);
    QTest::newRow("AddHighlight") << QJsonValue(-1);
    QTest::newRow("CommentsEnabled") << QJsonValue(false);
    QTest::newRow("GetBookmarkName") << QJsonValue("");
}

void ExternalTest::aViewWithoutRecords()
{
    CLMExternalImpl view;
    // The name of the row is the method, and each gets the same three arguments.
    QTEST(CLMExternal(view).Call(QTest::currentDataTag(), {0, 0, ""}), "answer");
}

void ExternalTest::aWordHasOneBookmark()
{
    View view;
    CLMExternal external(view);
    QCOMPARE(external.Call("AddBookMark", {12}), QJsonValue(0));
    // Word 12 has a mark by now: its id 50 goes to EditBookmark, and no second one is made.
    QCOMPARE(external.Call("AddBookMark", {12}), QJsonValue(-1));
    QCOMPARE(view.marks.size(), 1u);
    QCOMPARE(view.edited, 50);
}

/// The view may want to ask the page, which waits until this call is answered.
void ExternalTest::messagesAreHandedOnLater()
{
    View view;
    CLMExternal external(view);
    external.Call("GoNextPage", {});
    external.Call("FireToggleCommentBar", {"TRUE"});
    QCOMPARE(view.pages, 0);
    QCoreApplication::processEvents();
    QCOMPARE(view.pages, 1);
    QCOMPARE(view.commentBar, std::optional(true));
}

QTEST_GUILESS_MAIN(ExternalTest)
#include "ExternalTest.moc"
