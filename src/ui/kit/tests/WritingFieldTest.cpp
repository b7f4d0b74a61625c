/*
 * Types, clicks and drags in a WritingField to check its undo steps and its selection. The undo
 * check runs for both QTextEdit and QPlainTextEdit through one template, the other tests for
 * QTextEdit alone. Keys go to the field, mouse events to its viewport, which is where a scroll
 * area receives them.
 */
#include "kit/WritingField.h"

#include <QPlainTextEdit>
#include <QTextEdit>
#include <QtTest>

class WritingFieldTest : public QObject
{
    Q_OBJECT

private slots:
    void undoTakesBackSomeWords()
    {
        check<QTextEdit>();
        check<QPlainTextEdit>();
    }

    void whoComesBackToATextUndoesOnlyWhatHeTypesThen()
    {
        lm::WritingField<QTextEdit> field;
        QTextDocument* const first = field.document();
        first->setParent(this); // else it goes with the next one
        QTest::keyClicks(&field, "Blessed");
        field.setDocument(new QTextDocument(this));
        QTest::keyClicks(&field, "Woe");
        field.setDocument(first);
        // Makes sure that the x lands behind "Blessed", whatever place the cursor has after the
        // change of document.
        field.moveCursor(QTextCursor::End);
        QTest::keyClicks(&field, "x");
        // If the x had joined the earlier typing as one step, this would empty the field.
        field.undo();
        QCOMPARE(field.toPlainText(), "Blessed");
        QTest::keyClick(&field, Qt::Key_Y, Qt::ControlModifier);
        QCOMPARE(field.toPlainText(), "Blessedx");
    }

    void threeClicksBelowTheTextMarkNothing()
    {
        lm::WritingField<QTextEdit> field;
        field.setPlainText("Two sentences. And more.");
        field.resize(300, 200);
        field.show();
        const QPoint below(100, 150);
        QTest::mouseClick(field.viewport(), Qt::LeftButton, {}, below);
        // Press, double click and press again are what QTextEdit takes for a triple click, which
        // normally selects the paragraph.
        QTest::mouseDClick(field.viewport(), Qt::LeftButton, {}, below);
        QTest::mouseClick(field.viewport(), Qt::LeftButton, {}, below);
        QVERIFY(!field.textCursor().hasSelection());
        QVERIFY(field.textCursor().atEnd());

        QTest::mousePress(field.viewport(), Qt::LeftButton, {}, below);
        // A drag from below the text to its very start must still select it whole.
        QTest::mouseMove(field.viewport(), {1, 5});
        QTest::mouseRelease(field.viewport(), Qt::LeftButton, {}, {1, 5});
        QCOMPARE(field.textCursor().selectedText(), "Two sentences. And more.");
    }

private:
    template <class Edit>
    static void check()
    {
        lm::WritingField<Edit> field;
        const QString text = QString("Blessed are they that mourn: for they shall be comforted. ").repeated(3);
        QTest::keyClicks(&field, text);
        field.undo();
        const QString left = field.toPlainText();
        // The text has 3 times 58, so 174 characters; more than 114 must be left, so one undo may
        // take 59 at most.
        QVERIFY2(text.startsWith(left) && left.size() > text.size() - 60, qPrintable(left));
        while (field.document()->isUndoAvailable())
            field.undo();
        QCOMPARE(field.toPlainText(), "");
        while (field.document()->isRedoAvailable())
            field.redo();
        QCOMPARE(field.toPlainText(), text);
    }
};

QTEST_MAIN(WritingFieldTest)
#include "WritingFieldTest.moc"
