/*
 * These tests run the copy commands of the main window as a reader would: open books, go to a
 * passage with QuickFind(), run the command, answer its dialog and look at the clipboard. The
 * answer to a dialog is prepared with answerDialog() before the command that brings it up. Copying
 * ends some time after the command, so the clipboard is first filled with a marker word and then
 * polled until the expected text is there. Whether a command is enabled is checked too, as it
 * depends on the book in front and on the selection.
 */
#include "ReadingDesk.h"

#include "core/Settings.h"
#include "shell/CommandIds.h"
#include "views/BookDoc.h"
#include "views/Passages.h"
#include "views/QuickFind.h"

#include <QClipboard>
#include <QComboBox>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>

/// What readers take along from the books in the main window.
class PassageCommandsTest : public DeskTest
{
    Q_OBJECT

private slots:
    // The number is the position in the combo box of the dialog, and the names are those that
    // stand before the verses in the copied text.
    void passagesAreCopiedFromTheChosenBibles_data()
    {
        QTest::addColumn<int>("source");
        QTest::addColumn<QStringList>("bibles");
        QTest::newRow("this book") << 0 << QStringList{"KJV"};
        QTest::newRow("all") << 1 << QStringList{"KJV", "WBS"};
        QTest::newRow("the ticked ones") << 3 << QStringList{"WBS"};
    }
    void passagesAreCopiedFromTheChosenBibles()
    {
        QFETCH(int, source);
        QFETCH(QStringList, bibles);
        // Only Webster is ticked, while the King James is the book that is open. So "the ticked
        // ones" and "this book" can't give the same result by chance.
        CLMSettings::Instance()->m_booksettings.m_passagebibles = {{webster, true}};
        m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:16"));
        QGuiApplication::clipboard()->setText("before");
        answerDialog([source](QDialog& dialog) {
            auto* const references = dialog.findChild<QLineEdit*>();
            QCOMPARE(references->text(), "John 3:16");
            dialog.findChild<QComboBox*>()->setCurrentIndex(source);
            // With a reference that can't be read accept() must leave the dialog open, which the
            // check of its visibility shows.
            references->setText("nowhere");
            dialog.accept();
            QVERIFY(dialog.isVisible());
            // Two kinds of mistakes: "John 3;16" can't be read and is quoted whole, although a
            // semicolon also separates passages. "Gen 60" can be read, but Genesis ends with
            // chapter 50.
            for (const auto& [typed, problem] : {std::pair("John 3:16; John 3;16", "\"John 3;16\" can't be read."),
                                                 std::pair("Gen 60", "There is no")}) {
                references->setText(typed);
                dialog.accept();
                const auto labels = dialog.findChildren<QLabel*>();
                QVERIFY2(
                    std::ranges::any_of(labels, [=](const QLabel* label) { return label->text().contains(problem); }),
                    typed);
            }
            // "3:40" takes its book from the passage before it, and John 3 ends with verse 36. One
            // good passage in the list isn't enough to close the dialog.
            references->setText("John 3:16; 3:40");
            dialog.accept();
            QVERIFY(dialog.isVisible());
            // A line break separates passages as a semicolon does, and "4:2" again belongs to
            // John. That makes three verses: 3:16, 3:17 and 4:2.
            references->setText("John 3:16-17\n4:2"); // as pasted from a list
            dialog.accept();
        });
        m_program->commands().run(lm::copyPassageCommand);
        QTRY_VERIFY(QGuiApplication::clipboard()->text() != "before");
        const QString copied = QGuiApplication::clipboard()->text();
        // Checks both ways: each chosen Bible gives all three verses, and a Bible that wasn't
        // chosen gives none of them.
        for (const QString name : {"KJV", "WBS"})
            for (const char* text : {"%1 verse 16 of chapter 3", "%1 verse 17 of chapter 3", "%1 verse 2 of chapter 4"})
                QCOMPARE(copied.contains(QString(text).arg(name)), bibles.contains(name));
    }

    // The dictionary is in front and holds no passages itself. Of the two Bibles behind it the one
    // used last is taken, not the one opened first.
    void passagesForOtherTextsComeFromTheBibleInWhichOneReads()
    {
        m_program->open(kingJames);
        m_program->open(webster);
        QVERIFY(QuickFind("John 3:16"));
        m_program->open(easton);
        QCOMPARE(lm::findPassageBook()->BOOKID, webster);
    }

    // Without QuickFind() the Bible is still at its beginning, where no verse has been chosen. The
    // dialog must propose a passage nevertheless; it is read and then dismissed.
    void fromTheCoverTheFirstVersesAreCopied()
    {
        m_program->open(kingJames);
        QString proposed;
        answerDialog([&proposed](QDialog& dialog) {
            proposed = dialog.findChild<QLineEdit*>()->text();
            dialog.reject();
        });
        m_program->commands().run(lm::copyPassageCommand);
        QTRY_COMPARE(proposed, "John 1:1");
    }

    void selectedVersesAreCopiedWhole()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        // Nothing is selected yet, so there is nothing for this command to copy.
        QVERIFY(!m_program->commands().action(lm::enhancedCopyCommand)->isEnabled());
        // From the middle of one verse into another.
        askPage(*bible, "find('verse 3 of'); start = getSelection().getRangeAt(0).cloneRange(); find('verse 5 of');"
                        "getSelection().setBaseAndExtent(start.startContainer, start.startOffset,"
                        "                                getSelection().focusNode, getSelection().focusOffset)");
        // The selection is made in the page and becomes known to the window a little later, so
        // both the command and the view are awaited before anything is copied.
        QTRY_VERIFY(m_program->commands().action(lm::enhancedCopyCommand)->isEnabled());
        QTRY_VERIFY(FindDocView<CLMView>(bible)->HtmlHasTextSelection());
        QString proposed;
        answerDialog([&proposed](QDialog& dialog) {
            proposed = dialog.findChild<QLineEdit*>()->text();
            dialog.reject();
        });
        m_program->commands().run(lm::copyPassageCommand);
        // The selection begins inside verse 3 and ends inside verse 5; the proposal names all the
        // verses that it touches.
        QTRY_COMPARE(proposed, "John 3:3-5");

        QGuiApplication::clipboard()->setText("before");
        m_program->commands().run(lm::enhancedCopyCommand);
        // "KJV" stands before the point where the selection began, and "chapter 3" behind the
        // point where it ended. Both can be in the copy only if whole verses are taken.
        QTRY_VERIFY(QGuiApplication::clipboard()->text().contains("KJV verse 3 of chapter 3"));
        const QString copied = QGuiApplication::clipboard()->text();
        QVERIFY(copied.contains("KJV verse 5 of chapter 3"));
        QVERIFY(!copied.contains("verse 6"));
    }

    void whoSelectsCanCopyAtOnce()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        auto* const view = FindDocView<CLMView>(bible);
        // Created before the command runs, so that the change can't slip by.
        const QSignalSpy changed(view, &CLMView::selectionChanged);
        m_program->commands().run(lm::selectAllCommand);
        QTRY_VERIFY_WITH_TIMEOUT(m_program->commands().action(lm::copyCommand)->isEnabled(),
                                 20); // before the page tells
        // Now the page itself has confirmed the selection that the command had assumed.
        QTRY_VERIFY(!changed.isEmpty() && view->hasSelection());
        QVERIFY(m_program->commands().action(lm::enhancedCopyCommand)->isEnabled());

        // He means the page that he is about to see.
        QSignalSpy comes(view, &CLMView::loadFinished);
        // The command follows the reload at once, while the old page may still be shown. The
        // selection has to be made in the page that comes.
        view->Reload();
        m_program->commands().run(lm::selectAllCommand);
        QVERIFY(comes.wait());
        // The view and the page are both asked, since the view alone might still remember the
        // selection from before the reload.
        QTRY_VERIFY(view->selectedText().contains("chapter 3") && askPage(*bible, "getSelection().toString()") != "");
        QVERIFY(m_program->commands().action(lm::copyCommand)->isEnabled());
    }

    void otherBooksGiveTheSelectedTextItself_data()
    {
        QTest::addColumn<lm::BookId>("book");
        QTest::addColumn<QString>("word");
        QTest::addColumn<QString>("text");
        QTest::newRow("dictionary") << easton << "love"
                                    << "What Love means";
        QTest::newRow("commentary") << henry << "John 3:16"
                                    << "On chapter 3 see";
    }
    void otherBooksGiveTheSelectedTextItself()
    {
        QFETCH(lm::BookId, book);
        QFETCH(QString, word);
        QFETCH(QString, text);
        CLMBookDoc* const document = m_program->open(book);
        QVERIFY(QuickFind(word));
        QTRY_VERIFY(pageText(*document).contains(text));
        // A dictionary or commentary can't be the source of this command, yet sending a passage
        // stays possible.
        QVERIFY(!m_program->commands().action(lm::copyPassageCommand)->isEnabled());
        QVERIFY(m_program->commands().action(lm::sendPassageCommand)->isEnabled());
        // find() selects what it finds, so exactly the expected words are selected.
        askPage(*document, QString("find('%1')").arg(text));
        QTRY_VERIFY(m_program->commands().action(lm::enhancedCopyCommand)->isEnabled());
        QGuiApplication::clipboard()->setText("before");
        m_program->commands().run(lm::enhancedCopyCommand);
        QTRY_VERIFY(QGuiApplication::clipboard()->text() != "before");
        // Once and no more: the selected words themselves, without a second copy from a heading or
        // a verse.
        QCOMPARE(QGuiApplication::clipboard()->text().count(text), 1);
    }
};

int main(int argc, char** argv)
{
    return runTest<PassageCommandsTest>(argc, argv);
}
#include "PassageCommandsTest.moc"
