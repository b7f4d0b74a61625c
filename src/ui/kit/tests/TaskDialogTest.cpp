/*
 * Opens the program's messages and answers them as a user would, by button, key or link. The
 * functions that show a message return only when it is closed, so each test first hands its answer
 * to onMessage() and then opens the message, whose own event loop runs that answer. The pauses
 * between keys matter: they tell a key meant for the message from one meant for the text the user
 * was just writing. Later tests also follow such typed text back into the field it was meant for.
 */
#include "kit/TaskDialog.h"
#include "base/XmlData.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

using namespace lm;

/// What the user does once a message shows.
static void onMessage(const std::function<void(QDialog&)>& act)
{
    // A timer of zero fires only when an event loop runs, here that of the message, so this has to
    // be called before the message is opened. The function is copied into the timer, but what it
    // refers to stays alive because the caller waits for the message to close.
    QTimer::singleShot(0, [act] {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        QVERIFY(dialog);
        act(*dialog);
    });
}

// Compares the whole text, with the ampersand that marks a key letter, so a button may have to be
// named "&Yes".
static void press(QDialog& dialog, const QString& text)
{
    for (auto* const button : dialog.findChildren<QAbstractButton*>()) {
        if (button->text() == text)
            return button->click();
    }
    // Ends only this helper, not the test that called it.
    QFAIL(qPrintable(QStringLiteral("no button ") + text));
}

class TaskDialogTest : public QObject
{
    Q_OBJECT

private slots:
    void everyMessageCanBeReadAndAnswered()
    {
        CLMXMLData resource;
        QVERIFY(resource.LoadResource(743));
        const CLMXMLNodeList messages(resource.GetRoot(), QStringLiteral("Dialog"));
        // Pins the number of messages, so that a list read only in part can't pass. Whoever adds
        // or removes a message has to change it here.
        QCOMPARE(messages.GetLength(), 74);
        for (xmlNode* const message : messages) {
            const QString name = GetXmlAttribute(message, QStringLiteral("Name"));
            TaskDialog dialog(nullptr, name);
            const auto* const heading = dialog.findChild<QLabel*>(QStringLiteral("mainInstruction"));
            QVERIFY2(!heading->text().isEmpty(), qPrintable(name));
            int buttons = 0;
            // Buttons without a text are left out, as nobody could tell what they answer.
            for (const auto* const button : dialog.findChildren<QAbstractButton*>())
                buttons += !button->text().isEmpty();
            QCOMPARE_GE(buttons, 1);
        }
    }

    // Each row names a message, the text of a button in it and the number expected back. A number
    // means something only within its message: 6 is "Close and Delete" in one and "Delete" in
    // another.
    void answersTheNumberOfTheButton_data()
    {
        QTest::addColumn<QString>("message");
        QTest::addColumn<QString>("button");
        QTest::addColumn<int>("number");

        QTest::newRow("first link") << "SearchPaneConfirmClose"
                                    << "Close and Delete" << 6;
        QTest::newRow("second link") << "SearchPaneConfirmClose"
                                     << "Don't Close" << 7;
        QTest::newRow("cancel") << "SearchPaneConfirmClose"
                                << "Cancel" << 2;
        QTest::newRow("button of its own") << "ConfirmDeleteFolder"
                                           << "Delete" << 6;
        QTest::newRow("close") << "TGNTNotFound"
                               << "Close" << 8;
        QTest::newRow("help") << "TGNTNotFound"
                              << "Help" << 57670;
        QTest::newRow("ok") << "FolderExists"
                            << "OK" << 1;
    }

    void answersTheNumberOfTheButton()
    {
        QFETCH(QString, message);
        QFETCH(QString, button);
        QFETCH(int, number);
        onMessage([&](QDialog& dialog) { press(dialog, button); });
        // Returns only after the queued press has closed the message.
        QCOMPARE(ShowAppTaskDialog(nullptr, message), number);
    }

    void keyboardEndsItSafely()
    {
        // Escape cancels even here, where Return after a quiet pause would say yes, as the next
        // part shows.
        onMessage([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
        QCOMPARE(ShowAppTaskDialog(nullptr, QStringLiteral("ConfirmDeleteBook")), idCancel);
        const auto pressReturn = [](QDialog& dialog) {
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return); // before anybody can have read it
            QVERIFY(dialog.isVisible());
            QTest::qWait(QApplication::doubleClickInterval() + 50);
            // The blank at the end matters: in a plain dialog it would press the button that has
            // the focus.
            QTest::keyClicks(dialog.focusWidget(), "my son "); // meant for his text
            QVERIFY(dialog.isVisible());
            QTest::qWait(QApplication::doubleClickInterval() + 50); // he writes slowly
            // A single blank after a pause is still taken as part of the text, since letters came
            // before it.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Space);
            QVERIFY(dialog.isVisible());
            // There and back again leaves the focus on the same button. The Return that follows at
            // once must still not answer.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Backtab);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            QTest::qWait(QApplication::doubleClickInterval() + 50);
            // Only this Return, after a pause with no key at all, ends the message.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        };
        onMessage(pressReturn);
        QCOMPARE(ShowAppTaskDialog(nullptr, QStringLiteral("ConfirmDeleteBook")), idYes);
        // This one has no default, and its first choice would throw the user's notes away.
        onMessage(pressReturn);
        QCOMPARE(ShowAppTaskDialog(nullptr, QStringLiteral("RestoreNotes")), idCancel);
    }

    void returnLosesNothing()
    {
        onMessage([](QDialog& dialog) {
            // The pause makes sure that Return counts as an answer, so what is tested is the
            // answer it gives: no. Only the Yes button itself agrees to the loss.
            QTest::qWait(QApplication::doubleClickInterval() + 50);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        QVERIFY(!isLossWanted(nullptr, "It can't be brought back.", "Delete it?"));
        onMessage([](QDialog& dialog) { press(dialog, "&Yes"); });
        QVERIFY(isLossWanted(nullptr, "It can't be brought back.", "Delete it?"));
    }

    void whoAnswersTooEarlyCanDoSoAgain()
    {
        onMessage([](QDialog& dialog) {
            // Tries up to three times, 800 milliseconds apart, and stops once a "y" has closed the
            // question. An early letter may be dropped, but it must not keep later ones from
            // counting.
            for (int time = 0; time < 3 && dialog.isVisible(); ++time) {
                QTest::keyClicks(dialog.focusWidget(), "y");
                QTest::qWait(800);
            }
            // Keeps the test from waiting forever; the comparison below then fails, as this is no
            // yes.
            if (dialog.isVisible())
                dialog.reject();
        });
        QCOMPARE(ShowMessageTaskDialog(nullptr, {}, QStringLiteral("Close all?"), YesButton + NoButton), idYes);
    }

    void whoHasReadAQuestionAnswersByALetter()
    {
        onMessage([](QDialog& dialog) {
            // The letter comes at once, so it is taken for writing. The message is then closed by
            // hand and its result is of no interest.
            QTest::keyClicks(dialog.focusWidget(), "n"); // he is still writing
            QVERIFY(dialog.isVisible());
            dialog.reject();
        });
        ShowMessageTaskDialog(nullptr, {}, QStringLiteral("Close all?"), YesButton + NoButton);
        onMessage([](QDialog& dialog) {
            // After such a pause without keys the question counts as read, and a single letter
            // answers it at once.
            QTest::qWait(1'600);
            QTest::keyClicks(dialog.focusWidget(), "n");
            QVERIFY(!dialog.isVisible());
        });
        QCOMPARE(ShowMessageTaskDialog(nullptr, {}, QStringLiteral("Close all?"), YesButton + NoButton), idNo);
    }

    void aMessageGoesWithTheFirstReturnAfterAPause()
    {
        onMessage([](QDialog& dialog) {
            QTest::qWait(QApplication::doubleClickInterval() + 50);
            QTest::keyClicks(dialog.focusWidget(), "and on"); // meant for his text
            // Follows the typed words without a pause, so it belongs to them and leaves the
            // message open.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            QTest::qWait(1'600);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Space); // he writes slowly
            QVERIFY(dialog.isVisible());
            // The blank just before was dropped but doesn't start the wait anew, so this Return
            // closes the message. A question is stricter: there a Return soon after a blank or a
            // Tab does nothing.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            if (dialog.isVisible())
                dialog.reject();
        });
        QCOMPARE(ShowAppTaskDialog(nullptr, QStringLiteral("FolderExists")), idOk);
    }

    // The field holds "Isa 20:8" before each row. Whole words typed into a message or question
    // replace it. A "y" with a blank fits the Yes of a question, and a lone blank fits the OK of a
    // message, so both leave the field as it was.
    void whatIsTypedIntoAMessageStandsInTheFieldBefore_data()
    {
        QTest::addColumn<int>("buttons");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("field");

        // The column is of type int and a row takes a value with just the type it has, so a single
        // button needs the cast, while a sum is an int already.
        QTest::newRow("message") << int(OkButton) << "Yes, my son. "
                                 << "Yes, my son. ";
        QTest::newRow("question") << YesButton + NoButton << "Yes, my son. "
                                  << "Yes, my son. ";
        QTest::newRow("letter of an answer") << YesButton + NoButton << "y "
                                             << "Isa 20:8";
        QTest::newRow("answer") << int(OkButton) << " "
                                << "Isa 20:8";
    }

    void whatIsTypedIntoAMessageStandsInTheFieldBefore()
    {
        QFETCH(int, buttons);
        QFETCH(QString, typed);
        QFETCH(QString, field);
        QComboBox box;
        box.setEditable(true);
        box.setEditText(QStringLiteral("Isa 20:8"));
        // Selected, so that text handed back takes the place of the old entry and isn't added to
        // it.
        box.lineEdit()->selectAll();
        box.show();
        box.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&box));
        onMessage([&](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), typed);
            // Typing alone must not close the message; only the call below does, and what was
            // typed has to survive that.
            QVERIFY(dialog.isVisible());
            dialog.reject();
        });
        ShowMessageTaskDialog(&box, {}, QStringLiteral("There is no such place"), buttons);
        QCOMPARE(box.currentText(), field);
    }

    // Goes round twice: "Psalm 201" typed into the first message reaches the field together with
    // its Return, the field reports it, and a second message refuses it. "John 3:16" typed there
    // takes the same way and is accepted.
    void whoTypesAnotherPlaceIntoAMessageGoesThere()
    {
        QComboBox box;
        box.setEditable(true);
        box.setEditText(QStringLiteral("Psalm 200"));
        box.lineEdit()->selectAll();
        box.show();
        box.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&box));
        const auto refuse = [&](const QString& next) {
            onMessage([next](QDialog& dialog) {
                QTest::keyClicks(dialog.focusWidget(), next);
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
                QVERIFY(!dialog.isVisible());
            });
            ShowMessageTaskDialog(&box, {}, QStringLiteral("There is no such place"), OkButton);
        };
        QStringList entered;
        connect(box.lineEdit(), &QLineEdit::returnPressed, this, [&] {
            entered += box.currentText();
            box.lineEdit()->selectAll();
            // Only the first entry is refused, which ends the round. The second message opens from
            // within this handler, so the handler runs again before its first call has returned.
            if (entered.size() == 1) // wrong again
                refuse(QStringLiteral("John 3:16"));
        });
        refuse(QStringLiteral("Psalm 201"));
        // Waits, because the last Return may reach the field only after the message has closed.
        QTRY_COMPARE(entered, QStringList({"Psalm 201", "John 3:16"}));
    }

    void showsTextAsItIs()
    {
        QString shown;
        onMessage([&](QDialog& dialog) {
            for (const auto* const label : dialog.findChildren<QLabel*>())
                shown += label->text();
            press(dialog, QStringLiteral("Close"));
        });
        // In the string itself the first backslash is followed by n and the second by m. Only the
        // pair with n becomes a line break; the other stays as it is, and the tags and the
        // ampersand are shown as plain characters.
        const QString text = QStringLiteral("A <b>bold\\nname</b> & \\more");
        QCOMPARE(ShowMessageTaskDialog(nullptr, text, QStringLiteral("Heading"), CloseButton), idClose);
        QVERIFY2(shown.contains(u"A &lt;b&gt;bold<br>name&lt;/b&gt; &amp; \\more"), qPrintable(shown));
    }

    void linkLeadsOn()
    {
        QString target;
        onMessage([](QDialog& dialog) {
            const auto texts = dialog.findChildren<QLabel*>();
            // Takes the label whose text holds a link. The heading is a label too, so the first
            // one found wouldn't do.
            QLabel* const text =
                *std::ranges::find_if(texts, [](auto* label) { return label->text().contains(u"<a "); });
            QVERIFY(QTest::qWaitForWindowActive(&dialog));
            // The focus comes as if by Tab, the way of a user without a mouse, and needs the
            // active window awaited above.
            text->setFocus(Qt::TabFocusReason);
            QTest::keyClick(text, Qt::Key_Return);
        });
        const int button =
            ShowTaskDialog(nullptr, QStringLiteral("TGNTNotFound"), [&](const QString& link) { target = link; });
        // Following the link closes the message as if cancelled, and the target is handed to the
        // function given.
        QCOMPARE(button, idCancel);
        QCOMPARE(target, QStringLiteral("downloadlibrary"));
    }
};

QTEST_MAIN(TaskDialogTest)
#include "TaskDialogTest.moc"
