/*
 * Checks what lm::correctSpeech and the helpers around it let a screen reader hear. Many tests
 * bring widgets or small fakes into some state, hand over an accessibility event as Qt would send
 * it, and compare what reaches the callback. speechAfter turns that into words, while tests of
 * speech that comes later or is merely counted bring callbacks of their own. What was told before
 * sways what is told next, so the order of events within a test is part of what it checks. Other
 * tests send no event and ask the accessible interfaces directly for names, roles, parents and
 * texts.
 */
#include "kit/ScreenReader.h"
#include "kit/ReportTable.h"
#include "kit/Ribbon.h"
#include "kit/SpokenText.h"

#include <QAccessibleObject>
#include <QComboBox>
#include <QDockWidget>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMainWindow>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>
#include <QToolBar>
#include <QTreeWidget>
#include <QVBoxLayout>

/// What a screen reader says after an event of Qt.
static QStringList speechAfter(QAccessibleEvent&& event)
{
    // The callback writes into this local list, so it fits speech that is told before
    // correctSpeech returns. For anything told later, a test needs a list that outlives the wait,
    // as in keysThatLeadPastPlacesAreHeardWhereTheyEnd.
    QStringList said;
    lm::correctSpeech(event, [&said](QAccessibleEvent&& told) {
        // A focus gives the bare name and an announcement (ObjectShow) the name with a '!' in
        // front, so "Exodus" and "!Exodus" are different results. A change of state gives its
        // checked flag. Events of other types leave no trace in the list.
        if (told.type() == QAccessible::Focus)
            said << told.accessibleInterface()->text(QAccessible::Name);
        else if (told.type() == QAccessible::ObjectShow)
            said << '!' + told.accessibleInterface()->text(QAccessible::Name);
        else if (told.type() == QAccessible::StateChanged)
            said << (told.accessibleInterface()->state().checked ? "checked" : "not checked");
    });
    return said;
}

/// As the engine describes one.
class SpokenPage : public QAccessibleObject
{
public:
    using QAccessibleObject::QAccessibleObject;
    QAccessibleInterface* parent() const override { return nullptr; }
    QAccessibleInterface* child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    // Whichever text is asked for, the name of the object is the answer, so a test changes what
    // the page says by renaming its object.
    QString text(QAccessible::Text) const override { return object()->objectName(); }
    QAccessible::Role role() const override { return QAccessible::WebDocument; }
    QAccessible::State state() const override { return {}; }
};

/// What the engine tells of a text that is being written.
class WrittenText : public QAccessibleTextInterface
{
public:
    // Has to agree with characterCount: "Joy." is 4 letters, the line break 1 and "Peace." 6,
    // which makes 11. The second line therefore runs from 5 to 11. textAtOffset is not overridden
    // here, so what it gives comes from the base class.
    QString text(int start, int end) const override { return QStringLiteral("Joy.\nPeace.").mid(start, end - start); }
    int characterCount() const override { return 11; }
    QString attributes(int, int* start, int* end) const override
    {
        *start = *end = 0;
        return {};
    }
    int cursorPosition() const override { return 0; }
    void setCursorPosition(int) override {}
    int selectionCount() const override { return 0; }
    void selection(int, int*, int*) const override {}
    void setSelection(int, int, int) override {}
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    QRect characterRect(int) const override { return {}; }
    int offsetAtPoint(const QPoint&) const override { return 0; }
    void scrollToSubstring(int, int) override {}
};

// QtTest runs each private slot as a test of its own, but all in one process. What the lm
// functions keep outside the widgets can last from one test to the next, so a test should first
// bring about the state it relies on.
class ScreenReaderTest : public QObject
{
    Q_OBJECT

private slots:
    void listsAreHeardWhileTheyHaveTheKeys()
    {
        QWidget window;
        auto* const field = new QLineEdit;
        auto* const tree = new QTreeWidget;
        auto* const layout = new QVBoxLayout(&window);
        layout->addWidget(field);
        layout->addWidget(tree);
        tree->setAccessibleName("Contents");
        for (const char* const book : {"Genesis", "Exodus"})
            new QTreeWidgetItem(new QTreeWidgetItem(tree, {book}), {book + QString(" 1")});
        // Kept as a pointer because the test changes its box later and expects the new state to be
        // heard. The box makes this row end in "not checked" or "checked"; Genesis has none.
        QTreeWidgetItem* const second = tree->topLevelItem(1);
        second->setCheckState(0, Qt::Unchecked);
        tree->expandAll();
        tree->setCurrentItem(second);
        window.show();
        window.activateWindow();
        // Which widget has the keys is only settled in an active window, and the expectations
        // below depend on it.
        QVERIFY(QTest::qWaitForWindowActive(&window));

        // The event comes from the tree while the field has the keys, so nothing may be heard,
        // although a row of the tree is current.
        field->setFocus();
        QAccessibleEvent follows(tree, QAccessible::Focus);
        follows.setChild(2);
        QCOMPARE(speechAfter(std::move(follows)), QStringList());

        tree->setFocus();
        // Three things in this order: the name of the list, its current row, and the state of that
        // row as an announcement. The change of name below repeats the first two without the
        // state.
        QCOMPARE(speechAfter(QAccessibleEvent(tree, QAccessible::Focus)),
                 QStringList({"Contents", "Exodus", "!not checked"}));
        QCOMPARE(speechAfter(QAccessibleEvent(tree, QAccessible::NameChanged)), QStringList({"Contents", "Exodus"}));
        second->setCheckState(0, Qt::Checked);
        // Names the top-level row 1, which is Exodus, as changed. The box is set before the event,
        // since the speech is made from the state the row has by then. It is told twice, as a
        // change of state and as an announcement.
        QAccessibleTableModelChangeEvent changed(tree, QAccessibleTableModelChangeEvent::DataChanged);
        changed.setFirstRow(1);
        changed.setLastRow(1);
        QCOMPARE(speechAfter(std::move(changed)), QStringList({"checked", "!checked"}));
        QAccessibleEvent moved(tree, QAccessible::Focus);
        moved.setChild(2);
        QCOMPARE(speechAfter(std::move(moved)).last(), "!checked");
        // Without a current row the name of the list is still told, followed by words that say so
        // instead of silence.
        tree->setCurrentItem(nullptr);
        QCOMPARE(speechAfter(QAccessibleEvent(tree, QAccessible::Focus)), QStringList({"Contents", "!nothing chosen"}));
    }

    /// Given the focus of such a row, they would ask for all that are below it first.
    void headingsOfManyRowsAreHeardWithoutTheirFocus()
    {
        QTreeWidget tree;
        tree.setAccessibleName("Found");
        auto* const heading = new QTreeWidgetItem(&tree, {"King James"});
        // Puts 2000 rows below a single heading and opens it further down, so that the tree shows
        // far more rows than the two books of the test before.
        for (int verse = 0; verse < 2000; ++verse)
            new QTreeWidgetItem(heading, {"Verse"});
        heading->setExpanded(true);
        tree.setCurrentItem(heading);
        tree.show();
        tree.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&tree));
        // -1 stands for the tree itself and 1 for a child of it. Both have to give the same: the
        // name of the tree as a focus, but the heading with its state only as an announcement,
        // recognised by the '!'.
        for (const int child : {-1, 1}) {
            QAccessibleEvent focus(&tree, QAccessible::Focus);
            focus.setChild(child);
            QCOMPARE(speechAfter(std::move(focus)), QStringList({"Found", "!King James expanded"}));
        }
    }

    /// A held key, or one that is pressed eight times: of more than they can take in, they would say nothing.
    void keysThatLeadPastPlacesAreHeardWhereTheyEnd()
    {
        QListWidget list;
        list.addItems({"Genesis", "Exodus", "Leviticus", "Numbers", "Deuteronomy"});
        list.setCurrentRow(0);
        list.show();
        list.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&list));
        QStringList said;
        // Plays one key press: the list handles the key, then the focus event for the row it led
        // to is passed on. The callback keeps a reference to the list of words in the test,
        // because some of it is told after press has returned.
        const auto press = [&](Qt::Key key, quint64 time, Qt::KeyboardModifiers modifiers = Qt::NoModifier) {
            QKeyEvent event(QEvent::KeyPress, key, modifiers);
            // Sets the time by hand, so the pace of the keys is that of the numbers in the test
            // and not that of the machine.
            event.setTimestamp(time);
            QCoreApplication::sendEvent(&list, &event);
            QAccessibleEvent focus(&list, QAccessible::Focus);
            // Read after the key was sent, so it is the row the key led to.
            focus.setChild(list.currentRow());
            lm::correctSpeech(focus, [&said](QAccessibleEvent&& told) {
                if (told.type() == QAccessible::Focus)
                    said << told.accessibleInterface()->text(QAccessible::Name);
            });
        };
        // The presses are 50 ms apart and lead from row 0 to rows 1, 2, 3 and 4. The first,
        // Exodus, is told at once. Leviticus and Numbers are passed over, and Deuteronomy, where
        // the keys stop, follows once the event loop runs, hence the QTRY_COMPARE.
        for (const quint64 time : {1000, 1050, 1100, 1150})
            press(Qt::Key_Down, time);
        QCOMPARE(said, QStringList("Exodus"));
        QTRY_COMPARE(said, QStringList({"Exodus", "Deuteronomy"}));
        // From row 4 up to rows 3 and 2. With 500 ms between them, neither press waits and both
        // places are told before the call returns.
        press(Qt::Key_Up, 2000);
        press(Qt::Key_Up, 2500); // no sooner than one can listen
        QCOMPARE(said.mid(2), QStringList({"Numbers", "Leviticus"}));
        // Even 300 ms is too fast for Ctrl+Tab: of three presses just the first adds to the four
        // entries so far. The one at 4500, 900 ms after the last, brings two more at once. Their
        // number is checked, not their words.
        for (const quint64 time : {3000, 3300, 3600}) // windows have more to tell
            press(Qt::Key_Tab, time, Qt::ControlModifier);
        QCOMPARE(said.size(), 5);
        press(Qt::Key_Tab, 4500, Qt::ControlModifier);
        QCOMPARE(said.size(), 7);
    }

    void pagesAreHeardWhenTheKeysComeToThem()
    {
        QObject object;
        object.setObjectName("Ruth 2:1");
        auto* const page = new SpokenPage(&object);
        // Hands the interface made by hand to the cache of QAccessible, which owns it from then
        // on, so the test must not delete it. It may be registered only once.
        QAccessible::registerAccessibleInterface(page);
        const auto say = [page] { return speechAfter(QAccessibleEvent(page, QAccessible::Focus)); };
        QCOMPARE(say(), QStringList("Ruth 2:1"));
        object.setObjectName("Ruth 2:2"); // the engine tells of the keys with each verse
        QCOMPARE(say(), QStringList());

        QWidget window;
        // The result is not needed: the event is sent so that the focus has been elsewhere. After
        // that the same page counts as newly reached and is heard again.
        speechAfter(QAccessibleEvent(&window, QAccessible::Focus));
        QCOMPARE(say(), QStringList("Ruth 2:2"));
        // In a state change event the flags mark which states have changed, not what they are now.
        // An activated window makes the page heard again just as a focus elsewhere does.
        QAccessible::State active;
        active.active = true;
        speechAfter(QAccessibleStateChangeEvent(&window, active));
        QCOMPARE(say(), QStringList("Ruth 2:2"));
    }

    void whatIsChosenIsHeardWithItsBox()
    {
        QWidget window;
        auto* const box = new QComboBox;
        auto* const other = new QComboBox;
        auto* const layout = new QVBoxLayout(&window);
        for (QComboBox* const one : {box, other}) {
            one->addItems({"Bibles", "Dictionaries"});
            layout->addWidget(one);
        }
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        box->setFocus();
        // Compares the last entry alone, so whatever is told before the choice is left open here.
        QCOMPARE(speechAfter(QAccessibleEvent(box, QAccessible::Focus)).last(), "!Bibles");
        box->setCurrentIndex(1);
        // The index is set before the event, as Qt would do it. The other box gets an event of the
        // same kind but stays silent, because it doesn't have the keys.
        QCOMPARE(speechAfter(QAccessibleValueChangeEvent(box, "Dictionaries")), QStringList("!Dictionaries"));
        QCOMPARE(speechAfter(QAccessibleValueChangeEvent(other, "Bibles")), QStringList());
    }

    void stepsOfLongWorkDrownNothing()
    {
        QProgressBar bar;
        int told = 0;
        // Sends 50 steps without a pause. At least one and at most nine may get through; the exact
        // number is left open.
        for (int step = 0; step < 50; ++step) {
            QAccessibleValueChangeEvent change(&bar, step);
            lm::correctSpeech(change, [&told](QAccessibleEvent&&) { ++told; });
        }
        QVERIFY(told > 0 && told < 10);
    }

    void textsToReadAreHeardWithTheirLinks()
    {
        QTextBrowser text;
        text.setHtml("<p>Choose: <a href='x'>Search</a></p>");
        text.show();
        text.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&text));
        // Has to last until the key below is handled: correctSpeech keeps the callback of the
        // focus event and tells of the link through it, though no further event is handed over
        // here.
        QStringList said;
        QAccessibleEvent focus(&text, QAccessible::Focus);
        lm::correctSpeech(focus, [&said](QAccessibleEvent&& told) {
            if (told.type() == QAccessible::ObjectShow)
                said << told.accessibleInterface()->text(QAccessible::Name);
        });
        QTest::keyClick(&text, Qt::Key_Tab);
        // The focus brings the whole text as it reads without its markup, and Tab then brings the
        // link it leads to.
        QCOMPARE(said, QStringList({"Choose: Search", "Search"}));
    }

    void buttonsThatFollowTheTextDrownNothing()
    {
        QPushButton button("Undo");
        int told = 0;
        bool isTakenIn = true;
        bool isOneByOne = true;
        // Counts what is told and checks that the event loop has run since the time before. Each
        // call clears isTakenIn and a timer of 0 ms sets it again; a second call before that finds
        // it cleared and turns isOneByOne to false for good.
        const auto tell = [&](QAccessibleEvent&&) {
            ++told;
            isOneByOne = isOneByOne && std::exchange(isTakenIn, false);
            QTimer::singleShot(0, qApp, [&] { isTakenIn = true; });
        };
        QAccessible::State enabled;
        // Marks the disabled state as the one that changed. Whether the button is enabled now has
        // to be asked of the button.
        enabled.disabled = true;
        // Goes off and on again without a run of the event loop in between. Each of the two steps
        // sends a change of state and one of name, and none of the four events may be told on the
        // spot.
        for (const bool isEnabled : {false, true}) {
            button.setEnabled(isEnabled);
            QAccessibleStateChangeEvent change(&button, enabled);
            lm::correctSpeech(change, tell);
            QAccessibleEvent name(&button, QAccessible::NameChanged);
            lm::correctSpeech(name, tell);
        }
        QCOMPARE(told, 0);

        // Of many at once, they would leave out the words that come among them.
        QPushButton others[3];
        for (QPushButton& other : others) {
            other.setEnabled(false);
            QAccessibleStateChangeEvent change(&other, enabled);
            lm::correctSpeech(change, tell);
        }
        QTRY_COMPARE(told, 3);
        // Waits for the timer of the last call as well. It writes to a local variable of this
        // test, so it has to fire before the test returns.
        QTRY_VERIFY(isTakenIn);
        QVERIFY(isOneByOne);
    }

    void pagesOfTheRibbonAreHeardOfOnceTheyAreKnown()
    {
        lm::helpScreenReaders();
        // Takes out whatever update handler is installed, so that the events Qt sends while the
        // ribbon is built don't pass through one. It has to come after helpScreenReaders, or a
        // handler put in there would stay.
        QAccessible::installUpdateHandler(nullptr);
        lm::Ribbon ribbon;
        lm::RibbonPage* const page = ribbon.addTab("Edit");
        page->addGroup("General");
        QWidget* const part = page->findChild<QLabel*>();
        QCOMPARE(speechAfter(QAccessibleEvent(part, QAccessible::ObjectShow)), QStringList());
        // More than a check: asking the page for a child is what makes its parts known. The same
        // event is silent before this line and heard after it.
        QVERIFY(QAccessible::queryAccessibleInterface(page)->child(0));
        QCOMPARE(speechAfter(QAccessibleEvent(part, QAccessible::ObjectShow)), QStringList("!General"));
    }

    /// Each window brings its own, with all their buttons.
    void toolBarsAreHeardOfOnceTheyAreKnown()
    {
        lm::helpScreenReaders();
        QAccessible::installUpdateHandler(nullptr);
        QToolBar bar;
        QWidget* const part = bar.widgetForAction(bar.addAction("Undo"));
        QCOMPARE(speechAfter(QAccessibleEvent(part, QAccessible::ObjectShow)), QStringList());
        // From here to the count of the children the bar is asked about itself, as a reader would
        // do. The event for its button, silent before, is heard afterwards.
        QAccessibleInterface* const heard = QAccessible::queryAccessibleInterface(&bar);
        QCOMPARE(heard->role(), QAccessible::ToolBar);
        QVERIFY(heard->childCount() > 0);
        QCOMPARE(speechAfter(QAccessibleEvent(part, QAccessible::ObjectShow)), QStringList("!Undo"));
    }

    /// Readers pass over what has the keys in a part of a window that hasn't.
    void partsThatFloatAreWindows()
    {
        lm::helpScreenReaders();
        QAccessible::installUpdateHandler(nullptr);
        QMainWindow window;
        auto* const dock = new QDockWidget("Recipes");
        window.addDockWidget(Qt::LeftDockWidgetArea, dock);
        // Fetched once and kept through all changes below, so the parent has to be worked out anew
        // at each call and not when the interface is made.
        const QAccessibleInterface* const heard = QAccessible::queryAccessibleInterface(dock);
        // Ends docked again, so the way back is covered too. While it floats, its parent is the
        // application, as for a window; while docked, it is the main window. The name stays the
        // same.
        for (const bool floats : {false, true, false}) {
            dock->setFloating(floats);
            QCOMPARE(heard->parent()->object(), floats ? static_cast<QObject*>(qApp) : &window);
            QCOMPARE(heard->text(QAccessible::Name), "Recipes");
        }
    }

    void caretsDontTellOfThePlaceOfTheKeys()
    {
        // Tells whether the move of a caret in this object reaches the reader at all. The place,
        // 0, is the same for all.
        const auto isHeard = [](QObject& object) {
            int told = 0;
            QAccessibleTextCursorEvent caret(&object, 0);
            lm::correctSpeech(caret, [&told](QAccessibleEvent&&) { ++told; });
            return told > 0;
        };
        QObject page;
        QVERIFY(!isHeard(page));

        QLineEdit field("https://example.org");
        field.show();
        field.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&field));
        field.setFocus();
        QVERIFY(!isHeard(field)); // its text is selected before it is told that it has the keys
        // Nothing about the field changes here. It is the focus event passing through
        // correctSpeech that lets its carets be heard from now on.
        speechAfter(QAccessibleEvent(&field, QAccessible::Focus));
        QVERIFY(isHeard(field));
    }

    void timesAreHeardAsTheyAreShown()
    {
        lm::ReportTable table({"Date"});
        // The seconds are 41 because no other part of this date and time contains these digits. If
        // "41" is heard, it can only come from the seconds.
        table.addRow({QDateTime(QDate(2026, 1, 2), QTime(10, 28, 41, 735))}, 1);
        const QString heard = table.model()->index(0, 0).data(Qt::AccessibleTextRole).toString();
        QVERIFY2(heard.contains("10:28") && !heard.contains("41"), qPrintable(heard));
    }

    void wordsAreAskedForAtBothEndsOfAText()
    {
        QLineEdit field("John 3:16 (a");
        const QAccessibleTextInterface* const text = QAccessible::queryAccessibleInterface(&field)->textInterface();
        // Gives the word around a place in the text. The bounds are asked for because the call
        // needs somewhere to write them, and are then dropped.
        const auto wordAt = [text](int place) {
            int start = 0;
            int end = 0;
            return text->textAtOffset(place, QAccessible::WordBoundary, &start, &end);
        };
        QCOMPARE(wordAt(0), "John");
        // Place 8 is the 6 of "3:16", so the word is found from its second letter too, and the
        // colon parts it from the 3.
        QCOMPARE(wordAt(8), "16");
        // This place, 12, is one past the last letter, where a caret at the end stands. It gives
        // an empty word rather than the "a" before it.
        QCOMPARE(wordAt(text->characterCount()), "");
        field.setText(" (a");
        // A text that doesn't begin with a letter: the blank and the bracket come as a piece of
        // their own, up to the "a".
        QCOMPARE(wordAt(0), " (");
    }

    /// The engine tells of the field in it only later.
    void aNoteIsHeardAsAFieldFromTheStart()
    {
        QWidget note;
        lm::tellWhetherWritten(note, true);
        // The text is fetched anew after each change, so this leaves open whether it is the same
        // interface both times.
        QCOMPARE(lm::getTextOfPage(note)->role(), QAccessible::EditableText);
        lm::tellWhetherWritten(note, false);
        QCOMPARE(lm::getTextOfPage(note)->role(), QAccessible::WebDocument);
    }

    /// They stay at the page while he writes the first letters in it, and the engine tells of a field then.
    void whatIsWrittenInAnEmptyTextIsRead()
    {
        QWidget page;
        auto* const field = new QLineEdit("Joy.", &page);
        page.show();
        page.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&page));
        field->setFocus();
        // Fetched once, so one and the same interface has to switch its source. While the page is
        // written in, it reads the field that has the keys; otherwise it gives a single blank, as
        // no text was offered for this page.
        const QAccessibleTextInterface* const heard = lm::getTextOfPage(page)->textInterface();
        for (const bool isWritten : {true, false}) {
            lm::tellWhetherWritten(page, isWritten);
            QCOMPARE(heard->text(0, heard->characterCount()), isWritten ? "Joy." : " ");
        }
    }

    /// Of a page they can ask the engine for nothing but its name.
    void pagesCanBeReadOn()
    {
        QWidget page;
        QAccessibleInterface* const text = lm::getTextOfPage(page);
        int letterRead = -1;
        lm::offerTextOfPage(page, "Joy. Peace.", [&letterRead](int letter) { letterRead = letter; });
        // Offering a text must not replace the interface, since a reader may still hold the one it
        // was given before.
        QCOMPARE(lm::getTextOfPage(page), text);
        int start = 0;
        int end = 0;
        // The text starts with an empty line of its own, and the offered words begin where that
        // line ends. This call leaves that place in end, and the next one starts from it.
        const QString line = text->textInterface()->textAtOffset(0, QAccessible::LineBoundary, &start, &end);
        QCOMPARE(line.trimmed(), ""); // is said whenever the keys come to it
        QCOMPARE(text->textInterface()->textAtOffset(end, QAccessible::SentenceBoundary, &start, &end), "Joy. ");
        // By now end is the end of the first sentence, as the call above has overwritten it. The
        // callback gets 5, the length of "Joy. ", because it counts from the start of the offered
        // words, without the empty line.
        text->textInterface()->setCursorPosition(end);
        QCOMPARE(letterRead, QString("Joy. ").size());
        for (const bool isWritten : {true, false}) {
            lm::tellWhetherWritten(page, isWritten);
            QCOMPARE(text->textInterface()->cursorPosition(), isWritten ? 0 : end); // from there they read on
        }
        // Else they take it for dead, or look for selected words in the whole program.
        const int place = text->parent()->indexOfChild(text);
        for (const int beside : {place - 1, place + 1}) {
            QAccessibleInterface* const part = text->parent()->child(beside);
            QVERIFY(part && part->textInterface()->characterCount() > 0);
            QCOMPARE(part->textInterface()->selectionCount(), 0);
        }
    }

    void whoComesBackToATextHearsWhereHeWrites()
    {
        QWidget window;
        auto* const keys = new QLineEdit(&window);
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        keys->setFocus();
        const WrittenText text;
        for (const auto& [known, said, readOn] : {std::tuple("", "Joy. \n", "Joy.\n"),
                                                  {"Peace.", "Peace. ", "Peace."},
                                                  {"\n", "\n", ""},
                                                  {"of another text", "Joy. \n", "Joy.\n"}}) {
            // Offers the line the caret is in. If it occurs in the text, it wins over the place 0
            // that is asked for: "Peace." is given although place 0 lies in "Joy.". If it is empty
            // or not found, the line at that place is given. A bare line break stands for an empty
            // line.
            lm::offerLineOfCaret(window, known);
            int start = 0;
            int end = 0;
            QCOMPARE(text.textAtOffset(0, QAccessible::LineBoundary, &start, &end), said);
            // The bounds have to fit the real text, where 5 to 11 gives "Peace.". Both sides are
            // trimmed because the spoken line has a blank that the text doesn't contain.
            QCOMPARE(text.text(start, end).trimmed(), QString(said).trimmed());
            QCOMPARE(text.textAtOffset(0, QAccessible::SentenceBoundary, &start, &end), readOn);
        }
    }

    void hintsAreHeardAsLongAsTheyAreSeen()
    {
        lm::correctSpokenTexts();
        QLineEdit field;
        field.setPlaceholderText("A bookmark needs a name");
        const QAccessibleInterface* const heard = QAccessible::queryAccessibleInterface(&field);
        // The hint serves as the description only while the field is empty. The same interface
        // gives none once there is a text.
        QCOMPARE(heard->text(QAccessible::Description), field.placeholderText());
        field.setText("Light");
        QCOMPARE(heard->text(QAccessible::Description), "");
    }

    void commandsAreHeardInEachOfTheirMenus()
    {
        // Outlives both menus. Anything still kept for it from the first round would belong to a
        // menu that is gone, so the second round checks that its item is valid and has the new
        // menu as parent.
        QAction copy("Copy");
        for (int time = 0; time < 2; ++time) {
            QMenu menu;
            menu.addAction(&copy);
            QCOMPARE(speechAfter(QAccessibleEvent(&menu, QAccessible::PopupMenuStart)), QStringList("!menu"));
            QAccessibleEvent chosen(&menu, QAccessible::Focus);
            chosen.setChild(0);
            // Taken before the event is moved away below.
            const QAccessibleInterface* const item = chosen.accessibleInterface();
            QVERIFY(item && item->isValid());
            QCOMPARE(item->parent()->object(), &menu);
            QCOMPARE(speechAfter(std::move(chosen)), QStringList("Copy"));
        }
    }

    void menusWithoutAChoiceSaySo()
    {
        QMenu menu;
        // Neither a separator nor a disabled command can be chosen, so the menu has entries and
        // still says that there is no choice.
        menu.addSeparator();
        menu.addAction("Copy")->setEnabled(false);
        QCOMPARE(speechAfter(QAccessibleEvent(&menu, QAccessible::PopupMenuStart)),
                 QStringList("!menu, nothing can be chosen"));
    }

    void theWindowBehindAMenuIsNotHeard()
    {
        QWidget window;
        QMenu menu;
        menu.addAction("Copy");
        window.show();
        QAccessible::State active;
        active.active = true;
        // Asking is itself an event and changes what comes next, so the number and order of the
        // calls below matter.
        const auto isHeard = [&] { return !speechAfter(QAccessibleStateChangeEvent(&window, active)).isEmpty(); };
        QVERIFY(isHeard());
        menu.show();
        QVERIFY(!isHeard());
        menu.hide();
        // One activation after the menu has closed is swallowed, and the one after it is heard
        // again.
        QVERIFY(!isHeard()); // nor when it has the keys again: it would be said over what has them
        QVERIFY(isHeard());
    }

    void whoLeavesAMenuUnusedHearsThatItIsGone()
    {
        QMenu menu;
        menu.addAction("Copy");
        for (const bool isUsed : {false, true}) {
            speechAfter(QAccessibleEvent(&menu, QAccessible::PopupMenuStart));
            QAccessibleEvent chosen(&menu, QAccessible::Focus);
            chosen.setChild(0);
            // An item counts as chosen when its focus event passes through correctSpeech. After
            // that the end of the menu is silent; without it "menu closed" is announced.
            if (isUsed)
                speechAfter(std::move(chosen));
            QCOMPARE(speechAfter(QAccessibleEvent(&menu, QAccessible::PopupMenuEnd)),
                     isUsed ? QStringList() : QStringList("!menu closed"));
        }
    }
};

// Makes the application object that widgets need and runs the slots. The moc file is included
// after it because a class with Q_OBJECT is declared in this source file and not in a header.
QTEST_MAIN(ScreenReaderTest)
#include "ScreenReaderTest.moc"
