/*
 * Checks what lm::applyTheme() changes for the whole application: the pictures and colors of its
 * style, and how Qt's own menus, lists, trees, fields and dialogs answer keys and the wheel. Most
 * tests apply a theme, show a plain Qt widget, send it events and read what is then current or
 * chosen. Many concern finding an entry by typing, where it matters which keys carry a word on and
 * which begin a new one. The theme belongs to the application and outlasts the test that set it.
 */
#include "kit/Theme.h"

#include "core/DocColorSettings.h"
#include "kit/MenuSearch.h"
#include "kit/Tree.h"

#include <QComboBox>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QMessageBox>
#include <QRadioButton>
#include <QRegularExpression>
#include <QScreen>
#include <QSpinBox>
#include <QTabWidget>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QtTest>

class ThemeTest : public QObject
{
    Q_OBJECT

private slots:
    void picturesOfControlsAreThere_data();
    void picturesOfControlsAreThere();
    void theWheelChangesNoField();
    void lettersFindEntriesOfMenus_data();
    void lettersFindEntriesOfMenus();
    void backIsNoStepInATree();
    void greekLettersFindEntriesOfMenus();
    void enterTakesNoOtherEntryThanTheOneTyped();
    void aStepEndsTheWord();
    void listsHaveTheirMenuOnEveryKeyboard();
    void aNumberMeansJustThatOne();
    void greekWordsNeedNoAccents();
    void theMarkedNameMayBeTypedAgain();
    void suggestionsTakeNothingFromTheirField();
    void blanksBelongToWhatIsTypedInAClosedList();
    void keysReachNothingBehindAnOpenList();
    void menusHaveOneColumn();
    void aKeyLetterActsAtOnce();
    void buttonsOfLargeDialogsStayOnTheScreen();
    void aLongQuestionStandsOverItsWindow();
    void allTextCanBeRead();
};

void ThemeTest::picturesOfControlsAreThere_data()
{
    QTest::addColumn<lm::Theme>("theme");
    QTest::newRow("light") << lm::Theme::blue;
    QTest::newRow("dark") << lm::Theme::black;
}

void ThemeTest::picturesOfControlsAreThere()
{
    QFETCH(lm::Theme, theme);
    lm::applyTheme(theme);
    // Catches only paths that begin with a colon, which are resources built into the program:
    // "url(:/a.png)" yields ":/a.png".
    static const QRegularExpression picture("url\\((:[^)]+)\\)");
    auto pictures = picture.globalMatch(qApp->styleSheet());
    // Without this a style sheet that names no picture at all would pass.
    QVERIFY(pictures.hasNext());
    while (pictures.hasNext()) {
        const QString file = pictures.next().captured(1);
        QVERIFY2(QFile::exists(file), qPrintable(file));
    }
}

void ThemeTest::theWheelChangesNoField()
{
    lm::applyTheme(lm::Theme::blue);
    QWidget page;
    auto* const list = new QComboBox(&page);
    list->addItems({"one", "two"});
    auto* const number = new QSpinBox(&page);
    page.show();
    for (QWidget* const field : {static_cast<QWidget*>(list), static_cast<QWidget*>(number)}) {
        // Even the field with the focus must leave the wheel alone, as Qt's own fields would take
        // it.
        field->setFocus();
        const QPointF place(5, 5);
        // One notch down, which would take the list from "one" to "two". The number already stands
        // at its lowest value, so for it the event left unaccepted is what tells.
        QWheelEvent turn(place, field->mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(field, &turn);
        QVERIFY(!turn.isAccepted()); // so that it goes on to what holds the field
    }
    QCOMPARE(list->currentIndex(), 0);
    QCOMPARE(number->value(), 0);
}

// Each row gives the keys typed and the entry then marked. For example, "dd" goes to "Dock Left"
// with the first letter and on to "Dock Right" with the second, while "dock r" gets there as one
// word with a blank in it. "x" fits nothing and marks nothing.
void ThemeTest::lettersFindEntriesOfMenus_data()
{
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("found");
    QTest::newRow("first letter, not any") << "r"
                                           << "Regroup Windows";
    QTest::newRow("what can't be chosen") << "e"
                                          << "Edit Item";
    QTest::newRow("words") << "dock r"
                           << "Dock Right";
    QTest::newRow("a letter again") << "dd"
                                    << "Dock Right";
    QTest::newRow("marked letter") << "u"
                                   << "Undo";
    QTest::newRow("a book by its title") << "ki"
                                         << "KJV - Jn 3:16";
    QTest::newRow("nothing") << "x"
                             << "";
}

void ThemeTest::lettersFindEntriesOfMenus()
{
    QFETCH(QString, typed);
    lm::applyTheme(lm::Theme::blue);
    QMenu menu;
    // Stands first and begins with E, so "e" finds "Edit Item" only if entries that can't be
    // chosen are passed over.
    menu.addAction("Enhanced Copy")->setEnabled(false);
    for (const char* const entry : {"Dock Left", "Dock Right", "Edit Item", "&Undo", "Regroup Windows"})
        menu.addAction(entry);
    // The entry shows a short name but can be found by the title in this property, even without
    // its "The".
    menu.addAction("KJV - Jn 3:16")->setProperty(lm::MenuSearch::names, "The King James Version");
    menu.popup({});
    QTest::keyClicks(&menu, typed);
    QTEST(menu.activeAction() ? menu.activeAction()->text().remove('&') : QString(""), "found");
}

void ThemeTest::enterTakesNoOtherEntryThanTheOneTyped()
{
    lm::applyTheme(lm::Theme::blue);
    QMenu menu;
    const QSignalSpy closed(menu.addAction("Close"), &QAction::triggered);
    // The only entry that fits "r" can't be chosen. Return then has to close the menu without
    // falling back on "Close".
    menu.addAction("Regroup Windows")->setEnabled(false);
    menu.popup({});
    QTest::keyClicks(&menu, "r");
    QTest::keyClick(&menu, Qt::Key_Return);
    QVERIFY(!menu.isVisible());
    QVERIFY(closed.isEmpty());
}

void ThemeTest::aStepEndsTheWord()
{
    lm::applyTheme(lm::Theme::blue);
    QMenu menu;
    for (const char* const entry : {"Copy", "Cut", "Mail"})
        menu.addAction(entry);
    menu.popup({});
    QTest::keyClicks(&menu, "cu");
    // Goes from "Cut" to "Copy" and ends the word. Otherwise the next letter would make "cum",
    // which fits no entry.
    QTest::keyClick(&menu, Qt::Key_Up);
    QTest::keyClicks(&menu, "m");
    QCOMPARE(menu.activeAction()->text(), "Mail");
    menu.close();

    QTreeWidget library;
    auto* const folder = new QTreeWidgetItem(&library, {"Commentaries"});
    for (const char* const book : {"Illustrations", "Matthew Henry"})
        new QTreeWidgetItem(folder, {book});
    library.show();
    QTest::keyClicks(&library, "comm");
    // Opens the folder found by "comm" and ends that word, so "mat" is looked for by itself among
    // the books inside.
    QTest::keyClick(&library, Qt::Key_Right);
    QTest::qWait(2); // Qt counts whole milliseconds
    QTest::keyClicks(&library, "mat");
    QCOMPARE(library.currentItem()->text(0), "Matthew Henry");
    QTest::keyClick(&library, Qt::Key_Return); // opens it
    QTest::qWait(2);
    QTest::keyClicks(&library, "ill");
    QCOMPARE(library.currentItem()->text(0), "Illustrations");

    // Setting a state gives each book a check box, which the blanks below can then switch.
    for (QTreeWidgetItem* const book : {folder->child(0), folder->child(1)})
        book->setCheckState(0, Qt::Unchecked);
    // Comes straight after "ill", where no name goes on with a blank, so it checks
    // "Illustrations". In the same way the blank after "matt" checks "Matthew Henry".
    QTest::keyClicks(&library, " ");
    QTest::qWait(2);
    QTest::keyClicks(&library, "matt ");
    QCOMPARE(folder->child(0)->checkState(0), Qt::Checked);
    QCOMPARE(folder->child(1)->checkState(0), Qt::Checked);
}

void ThemeTest::backIsNoStepInATree()
{
    lm::applyTheme(lm::Theme::blue);
    QTreeWidget results;
    auto* const book = new QTreeWidgetItem(&results, {"King James Version"});
    auto* const verse = new QTreeWidgetItem(book, {"John 3:16"});
    results.show();
    results.setCurrentItem(verse);
    // Alt+Left must leave the marked verse alone, while Left without Alt goes up to its book.
    QTest::keyClick(&results, Qt::Key_Left, Qt::AltModifier);
    QCOMPARE(results.currentItem(), verse);
    QTest::keyClick(&results, Qt::Key_Left);
    QCOMPARE(results.currentItem(), book);
}

void ThemeTest::greekLettersFindEntriesOfMenus()
{
    QMenu menu;
    for (const char* const entry : {"Close", "Detach Window", "δόξα", "δοῦλος"})
        menu.addAction(entry);
    menu.popup({});
    // Sends the place of the key along with the Greek letter it writes, which a plain simulated
    // key press doesn't do, and returns the entry then marked.
    const auto press = [&menu](int place, const char* text) {
        QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, place, 0, 0, QString::fromUtf8(text));
        QCoreApplication::sendEvent(&menu, &key);
        return menu.activeAction()->text();
    };
    QCOMPARE(press(54, "ψ"), "Close"); // where C is on other keyboards
    QTest::keyClick(&menu, Qt::Key_Up);
    // Entries that begin with the Greek letter itself are found by it, and the same letter again
    // goes on to the next of them.
    QCOMPARE(press(40, "δ"), "δόξα");
    QCOMPARE(press(40, "δ"), "δοῦλος");
}

void ThemeTest::listsHaveTheirMenuOnEveryKeyboard()
{
    lm::applyTheme(lm::Theme::blue);
    QListWidget books;
    books.setContextMenuPolicy(Qt::CustomContextMenu);
    books.show();
    books.setFocus();
    QVERIFY(QTest::qWaitForWindowActive(&books));
    const QSignalSpy asked(&books, &QWidget::customContextMenuRequested);
    // Shift+F10 stands in for the menu key that some keyboards lack. It has to ask for the menu
    // just once.
    QTest::keyClick(&books, Qt::Key_F10, Qt::ShiftModifier);
    QCOMPARE(asked.size(), 1);
}

void ThemeTest::greekWordsNeedNoAccents()
{
    lm::applyTheme(lm::Theme::blue);
    lm::Tree lexicon;
    for (const auto& [letter, words] :
         {std::pair<const char*, QStringList>("Ε", {"ἐάν", "ἐξουσία", "ἔχιδνα"}), {"Λ", {"λόγος"}}}) {
        auto* const item = new QTreeWidgetItem(&lexicon, {QString::fromUtf8(letter)});
        for (const QString& word : words)
            new QTreeWidgetItem(item, {word});
    }
    // Only the first letter is open. The mark starts on the second, so the search has to go on
    // past the end and begin again at the top.
    lexicon.topLevelItem(0)->setExpanded(true);
    lexicon.setCurrentItem(lexicon.topLevelItem(1));
    lexicon.show();
    const auto type = [&lexicon](const QString& letters) {
        for (const QChar letter : letters) {
            // The key has no code, only its text, since the simulated typing of QTest knows no
            // Greek letters.
            QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, letter);
            QCoreApplication::sendEvent(&lexicon, &press);
        }
        return lexicon.currentItem()->text(0);
    };
    QCOMPARE(type("εξ"), "ἐξουσία");
    // Goes to the top and ends the word, else the next letters would be added to those already
    // typed.
    QTest::keyClick(&lexicon, Qt::Key_Home);
    QCOMPARE(type("εχι"), "ἔχιδνα");
    QTest::keyClick(&lexicon, Qt::Key_Home);
    // The word itself is hidden in a closed branch, so the mark stays on the letter that holds it.
    QCOMPARE(type("λογ"), "Λ"); // closed
}

void ThemeTest::aNumberMeansJustThatOne()
{
    lm::applyTheme(lm::Theme::blue);
    lm::Tree contents;
    QComboBox verses;
    for (int i = 1; i <= 12; ++i) {
        new QTreeWidgetItem(&contents, {QString("John %1").arg(i)});
        verses.addItem(QString::number(i));
    }
    contents.setCurrentItem(contents.topLevelItem(1));
    contents.show();
    // Starts from "John 2", from where "John 10" is the next name that begins so. The one whose
    // number ends there is wanted, and only one more digit leads on to "John 12".
    QTest::keyClicks(&contents, "john 1");
    QCOMPARE(contents.currentItem()->text(0), "John 1");
    QTest::keyClicks(&contents, "2");
    QCOMPARE(contents.currentItem()->text(0), "John 12");

    QListWidget bibles;
    bibles.addItems({"B1 - First", "B2 - Second", "B7 - Seventh", "B20 - Twentieth"});
    // From "B7" the next name with "B2" at its start would be "B20", yet "B2" has to be found
    // first.
    bibles.setCurrentRow(2);
    bibles.show();
    QTest::keyClicks(&bibles, "b2");
    QCOMPARE(bibles.currentItem()->text(), "B2 - Second");
    QTest::keyClicks(&bibles, "0");
    QCOMPARE(bibles.currentItem()->text(), "B20 - Twentieth");

    verses.show();
    QTest::keyClicks(&verses, "1");
    QCOMPARE(verses.currentText(), "1");
    QTest::keyClicks(&verses, "2");
    QCOMPARE(verses.currentText(), "12");
    // Once the input interval is over, a new number begins: without the pause this would be "121",
    // and by the next match "10".
    QTest::qWait(QApplication::keyboardInputInterval() + 1);
    QTest::keyClicks(&verses, "1");
    QCOMPARE(verses.currentText(), "1");
}

/// Its first letter alone would lead to the next one.
void ThemeTest::theMarkedNameMayBeTypedAgain()
{
    lm::applyTheme(lm::Theme::blue);
    lm::Tree topics;
    for (const char* const name : {"Meat", "Mercy", "Mercy-seat"})
        new QTreeWidgetItem(&topics, {name});
    topics.setCurrentItem(topics.topLevelItem(1));
    topics.show();
    // The mark already stands on "Mercy" and has to be there at the end of the word, though
    // "Mercy-seat" begins the same way. Only the hyphen tells the two apart.
    QTest::keyClicks(&topics, "mercy");
    QCOMPARE(topics.currentItem()->text(0), "Mercy");
    QTest::keyClicks(&topics, "-");
    QCOMPARE(topics.currentItem()->text(0), "Mercy-seat");
}

void ThemeTest::suggestionsTakeNothingFromTheirField()
{
    lm::applyTheme(lm::Theme::blue);
    QLineEdit file;
    file.setCompleter(new QCompleter({"Notes 26.12.db3"}, &file));
    file.show();
    QTest::keyClicks(&file, "Notes ");
    QTRY_VERIFY(file.completer()->popup()->isVisible());
    // An open list of suggestions gets the keys first. The "2" still fits the name suggested and
    // the "7" no longer does, and all of them have to arrive in the field unchanged.
    QTest::keyClicks(file.completer()->popup(), "27.12");
    QCOMPARE(file.text(), "Notes 27.12");
}

void ThemeTest::blanksBelongToWhatIsTypedInAClosedList()
{
    lm::applyTheme(lm::Theme::blue);
    QComboBox sources;
    sources.addItems({"Current Book", "All Bibles", "All Open Bibles", "Bible List"});
    sources.show();
    // A blank would open a closed list, but within a word it is part of what is looked for, so
    // "all o" passes over "All Bibles".
    QTest::keyClicks(&sources, "all o");
    QCOMPARE(sources.currentText(), "All Open Bibles");
    // Lets the first word run out, so that "all b" begins anew and isn't added to it.
    QTest::qWait(QApplication::keyboardInputInterval() + 1);
    QTest::keyClicks(&sources, "all b");
    QCOMPARE(sources.currentText(), "All Bibles");
}

void ThemeTest::keysReachNothingBehindAnOpenList()
{
    lm::applyTheme(lm::Theme::blue);
    QComboBox sizes;
    sizes.addItems({"12", "18"});
    sizes.show();
    sizes.showPopup();
    QKeyEvent selectAll(QEvent::ShortcutOverride, Qt::Key_A, Qt::ControlModifier);
    // Cleared first, so that if the event is accepted afterwards, the list has done it. Qt then
    // treats the key as an ordinary one and not as a shortcut.
    selectAll.ignore();
    QApplication::sendEvent(sizes.view(), &selectAll);
    QVERIFY(selectAll.isAccepted()); // else it would be a command of the window
    // The keys of the list itself still have to work: Down goes from "12" to "18" and Return takes
    // it.
    QTest::keyClick(sizes.view(), Qt::Key_Down);
    QTest::keyClick(sizes.view(), Qt::Key_Return);
    QCOMPARE(sizes.currentText(), "18");
}

void ThemeTest::menusHaveOneColumn()
{
    lm::applyTheme(lm::Theme::blue);
    QMenu menu;
    // So many entries don't fit on a screen at once, where a menu might otherwise be set in
    // several columns.
    for (int i = 0; i < 100; ++i)
        menu.addAction(QStringLiteral("Highlight Selection"));
    menu.popup({});
    // A change to an entry makes the open menu arrange itself again, and it has to keep to one
    // column then, too.
    menu.actions().front()->setEnabled(false); // such as what the page tells late
    QVERIFY(menu.height() <= menu.screen()->geometry().height());
    QCOMPARE(menu.actionGeometry(menu.actions().back()).x(), menu.actionGeometry(menu.actions().front()).x());
}

void ThemeTest::aKeyLetterActsAtOnce()
{
    lm::applyTheme(lm::Theme::blue);
    QWidget dialog;
    // This button and the pages below stand on the stack after their parent, so they are destroyed
    // first and take themselves out of it. In the other order the parent would try to delete them.
    QRadioButton verses("&Verses", &dialog);
    QTabWidget pages(&dialog);
    pages.addTab(new QLineEdit, "&Words");
    pages.addTab(new QListWidget, "&Books");
    dialog.show();
    QVERIFY(QTest::qWaitForWindowActive(&dialog));
    QTest::keyClick(&dialog, Qt::Key_V, Qt::AltModifier);
    QVERIFY(verses.isChecked());
    // Has to open the second page and put the focus into its list, not just on the tab.
    QTest::keyClick(&dialog, Qt::Key_B, Qt::AltModifier);
    QCOMPARE(QApplication::focusWidget(), pages.widget(1));
}

void ThemeTest::aLongQuestionStandsOverItsWindow()
{
    lm::applyTheme(lm::Theme::blue);
    QWidget window;
    window.setGeometry(500, 400, 200, 150);
    window.show();
    // The text has 192 characters, so the box is much wider than its window of 200 pixels. It has
    // to cover the middle of that window, at 599, 474, all the same.
    QMessageBox question(QMessageBox::Question, "Print", QString("A file with a long name ").repeated(8),
                         QMessageBox::Yes | QMessageBox::No, &window);
    question.show();
    QVERIFY(question.geometry().contains(window.geometry().center()));
}

void ThemeTest::buttonsOfLargeDialogsStayOnTheScreen()
{
    lm::applyTheme(lm::Theme::blue);
    QDialog dialog; // as the toolkit has them
    auto* const layout = new QVBoxLayout(&dialog);
    auto* const line = new QHBoxLayout;
    layout->addLayout(line);
    auto* const more = new QLabel;
    // Higher than common screens, but hidden at first, so the dialog opens small and grows only
    // later.
    more->setMinimumSize(200, 3000);
    more->hide();
    line->addWidget(new QLineEdit);
    layout->addWidget(more);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    layout->addWidget(buttons);
    const auto areInSight = [&] {
        const QRect room = dialog.screen()->availableGeometry();
        return room.contains(QRect(buttons->mapToGlobal(QPoint()), buttons->size()));
    };
    dialog.show();
    // Puts the dialog at the lower edge of the screen, where growing downwards would push its
    // buttons out of sight.
    dialog.move(dialog.screen()->availableGeometry().bottomLeft() - QPoint(0, dialog.height()));
    more->show();
    // The new size comes only with later events, so the test waits. The height is asked for as
    // well because the buttons are in sight before the dialog has grown, too.
    QTRY_VERIFY(dialog.height() > 300 && areInSight());
}

void ThemeTest::allTextCanBeRead()
{
    // Packs a color with red in the lowest byte, as GetContrast() is given it here: red 16, green
    // 32 and blue 48 become 0x302010.
    const auto toSetting = [](const QColor& c) { return c.red() | c.green() << 8 | c.blue() << 16; };
    const auto contrast = [&](const QColor& one, const QColor& other) {
        return LMColors::GetContrast(toSetting(one), toSetting(other));
    };
    for (const lm::Theme theme : {lm::Theme::blue, lm::Theme::black, lm::Theme::aqua, lm::Theme::silver}) {
        lm::applyTheme(theme);
        // Read after the theme is applied, so that these are its own colors. Three kinds of text
        // on five grounds make fifteen pairs for each of the four themes.
        const lm::Colors& c = lm::colors();
        for (const QColor& text : {c.text, c.dim, c.accent})
            for (const QColor& ground : {c.window, c.base, c.frame, c.hover, c.selected})
                QVERIFY2(contrast(text, ground) >= 4.5, qPrintable(text.name() + " on " + ground.name()));
        // Text on the accent color has a color of its own, so it is checked apart from the pairs
        // above.
        QVERIFY(contrast(c.onAccent, c.accent) >= 4.5);
    }
}

QTEST_MAIN(ThemeTest)
#include "ThemeTest.moc"
