/*
 * Plays random steps on a real main window with three generated books and compares what it shows
 * with a model of its own. print() writes a book file and notes its section titles in m_books,
 * while typing and deleting in the windows are repeated in m_notes. compare() reads the pages,
 * note panes and tree back and returns the first difference as text, or nothing when all agree. As
 * views catch up late, a difference counts only when it outlasts the patience. The random choices
 * come from one seeded generator. start() has to run before the first step, and end() takes
 * everything down before the services go.
 */
#include "app/Bookshelf.h"
#include "app/Notices.h"
#include "app/Stores.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "libraryui/AnnotLibTree.h"
#include "libraryui/LibMan.h"
#include "libraryui/LibraryUi.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/AnnotationStore.h"
#include "userdata/NotesManager.h"
#include "views/AnnotLibDoc.h"
#include "views/BookDoc.h"
#include "views/HtmlEditorPane.h"
#include "views/QuickFind.h"
#include "views/Views.h"
#include "web/WebScheme.h"
#include "zidwriter/ZidWriter.h"

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QtTest>

#include <unistd.h>

using namespace lm;

/// A reader writes, changes and deletes notes in the windows of books and in the annotation library, while the books
/// are printed anew with other sections. Each note stays under its title, and all say the same of it.
///
///     LM_SEED=7 LM_STEPS=5000 build/release/tests/app-AnnotationsTest
class AnnotationsTest : public QObject
{
    Q_OBJECT

private slots:
    void notesStayUnderTheirTitles();

private:
    static constexpr int patience = 20000; ///< the machine may be busy with other tests
    using Place = std::pair<int, QString>; ///< number of the book, title of the section
    // The titles stand in the order in which print() writes the sections, and compareTree()
    // expects the library to list notes in that order.
    struct Book {
        QStringList titles; ///< of the sections in the present printing
        int printing = 0;
        // Goes into the bits above the lowest 24 of the book's id, so two editions of a book have
        // different ids but the same number.
        int edition = 1;
        QString path;
    };

    // A variable that is set but holds no number gives 0, not the other value.
    static int number(const char* name, int otherwise)
    {
        return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
    }
    // From 0 to below - 1, so chance(3) == 0 is true once in three times. The argument has to be
    // positive: lists are checked or known to have entries before one is picked.
    int chance(int below) { return m_chance.bounded(below); }
    void say(const QString& step) { m_steps += step; }

    void start();
    void end();
    void print(int book);
    std::vector<CLMBookDoc*> windows() const;
    CLMHtmlEditorPane* notesOf(const CLMBookDoc* window) const { return FindDocView<CLMHtmlEditorPane>(window); }
    std::optional<Place> placeOf(const CLMBookDoc* window) const;
    std::optional<Place> placeInLibrary() const;
    // Drops the edition: book 101 in edition 2 has the id 2 << 24 | 101 = 33554533, and its lowest
    // 24 bits are 101 again.
    static int bookOf(BookId id) { return id & 0xFFFFFF; }
    void write(CLMHtmlEditorPane* pane, const Place& place);
    void takeStep();
    QString compare();
    QString compareTree();
    QString compareWindow(const CLMBookDoc* window);
    QString comparePane(CLMHtmlEditorPane* pane, const Place& place);
    QVariant ask(const CLMBookDoc* window, const QString& script);

    // Outlives each restart, so that the next session finds the books and notes of the last one.
    // Being declared first, it is also destroyed last, after the window and the services that use
    // its files.
    QTemporaryDir m_home;
    std::unique_ptr<Notices> m_notices;
    std::unique_ptr<Bookshelf> m_shelf;
    std::unique_ptr<CLMProtocolHandler> m_pages;
    std::unique_ptr<MainWindow> m_window;
    // Found anew in each start(), since it belongs to the window and goes with it.
    CLMLibMan* m_pane = nullptr;
    // Null while the annotation library is closed. Whoever closes it has to clear this, for
    // annotations() opens a new one only then.
    CLMAnnotLibDoc* m_library = nullptr;
    // Belongs to the view of m_library and may be used only while that is set.
    CLMAnnotLibTree* m_tree = nullptr;

    QRandomGenerator m_chance;
    std::map<int, Book> m_books;
    // What each note has to say, without tags and spaces. Notes whose section is missing from the
    // present printing stay in here, as the library has to go on listing them.
    std::map<Place, QString> m_notes;
    QStringList m_steps;
    // Counts on through the whole test, so that each word written is a different one and a lost or
    // misplaced word can be told from the others.
    int m_words = 0;
};

// Runs at the beginning and again after each restart, then with the books and notes that are
// already in the folders. A failed check leaves only this method, so the caller has to ask whether
// the test has failed.
void AnnotationsTest::start()
{
    m_notices = std::make_unique<Notices>();
    QCOMPARE(openLibrary(*m_notices), QStringList());
    QCOMPARE(openUserData(*m_notices), QStringList());
    LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
    m_shelf = std::make_unique<Bookshelf>(*services.m_library, *services.m_bookFactory, *services.m_bookCache);
    // The shelf is found through this pointer, which end() has to clear before it destroys the
    // shelf.
    BookLookup::setCurrent(m_shelf.get());
    m_pages = std::make_unique<CLMProtocolHandler>(*services.m_bookCache, *services.m_pageStore);
    serveWebPages(*m_pages, *services.m_pageStore);
    m_window = std::make_unique<MainWindow>(*services.m_syncObject);
    addBookViews(*m_window);
    addLibraryUi(*m_window, services);
    m_window->resize(1500, 900);
    m_window->show();
    QApplication::setActiveWindow(m_window.get());
    m_window->showPane(4000);
    m_pane = m_window->findChild<CLMLibMan*>();
    QVERIFY(m_pane);
}

// Takes down in the reverse order of start(): the window, pages and shelf were given references to
// the services, so they have to be gone before Release(). Serving stops before the handler it was
// given is destroyed.
void AnnotationsTest::end()
{
    QVERIFY(m_window->documents().closeAll());
    m_window.reset();
    stopServingWebPages();
    m_pages.reset();
    BookLookup::setCurrent(nullptr);
    m_shelf.reset();
    LM::CLMGlobalObjects::Release();
    m_notices.reset();
    // The document was closed with all the others. m_books and m_notes stay, because the next
    // session has to show the same.
    m_library = nullptr;
}

/// The same book with other sections before and between those that it had.
void AnnotationsTest::print(int id)
{
    // The first call for a number creates its entry with printing 0, which the next lines take for
    // a book that has no file yet.
    Book& book = m_books[id];
    const bool isBible = id < 200;
    // One reprint in three replaces the file in its place. The first printing never does, as there
    // is nothing to replace.
    const bool isSameFile = book.printing && chance(3) == 0;
    // A reprint in another file is always a new edition, one in the same file only half the time.
    // So the program also meets a file whose sections have changed while its id has not.
    if (book.printing && (!isSameFile || chance(2)))
        ++book.edition;
    ++book.printing;
    book.titles.clear();
    // For book 201 in edition 3 the id is 3 << 24 | 201, which bookOf() turns back into 201.
    ZidWriter writer({.id = book.edition << 24 | id,
                      .edition = book.edition,
                      .kind = isBible ? ZidWriter::Kind::Verses : ZidWriter::Kind::Plain,
                      .title = QString("Book %1").arg(id),
                      .abbreviation = isBible ? QString("B%1").arg(id) : QString(),
                      .category = isBible ? "Bibles" : "Dictionaries",
                      .syncType = isBible ? "verse" : "word"});
    writer.beginNode({.level = 0, .title = "All", .startsPage = true});
    writer.text(QString("printing %1").arg(book.printing));
    // Adds none, one or two pages, which moves the sections behind them to other places in the
    // book. A note that was bound to the place instead of the title would then turn up under the
    // wrong section. The titles of prefaces aren't kept in the model, so placeOf() finds no place
    // there and nothing is written.
    const auto addPrefaces = [&](int level) {
        for (int i = chance(3); i > 0; --i) {
            writer.beginNode({.level = level, .title = QString("Preface %1").arg(i), .startsPage = true});
            writer.text("by somebody");
        }
    };
    addPrefaces(1);
    if (isBible) {
        for (const auto& [number, name] : {std::pair(1, "Genesis"), std::pair(61, "John")}) {
            writer.beginNode({.level = 1, .sync = {std::uint8_t(number)}, .startsPage = true});
            writer.text(name);
            addPrefaces(2);
            for (std::uint8_t chapter = 1; chapter <= 3; ++chapter) {
                writer.beginNode({.level = 2, .sync = {std::uint8_t(number), chapter}, .startsPage = true});
                writer.text("chapter");
                for (std::uint8_t verse = 1; verse <= 6; ++verse) {
                    // About one verse in fifteen is missing. A note on it has to wait in the
                    // library as one without a section until a later printing has the verse again.
                    if (chance(15) == 0)
                        continue;
                    writer.beginNode({.level = 3, .sync = {std::uint8_t(number), chapter, verse}});
                    writer.text(QString("words of %1").arg(verse));
                    // The verse is written without a title, only with its numbers. The program has
                    // to make the same title of them, such as Genesis 2:5.
                    book.titles += QString("%1 %2:%3").arg(name).arg(chapter).arg(verse);
                }
            }
        }
    } else {
        for (const char* const word : {"Ark", "Bread", "Candle", "Door", "Earth", "Fire"}) {
            if (chance(10) == 0)
                continue;
            writer.beginNode({.level = 1, .title = word, .startsPage = true});
            writer.text("what it means");
            book.titles += word;
        }
    }
    // Looked up before the new file is installed, as afterwards the same number could lead to the
    // new edition.
    const LMLibrary::BookPtr former = LM::services().m_library->FindBook(BookId(id));
    // Windows stay open when the file is replaced in its place, so that they have to cope with the
    // change. For a new file they are closed, since the former book is removed below.
    for (CLMBookDoc* const window : windows())
        if (!isSameFile && bookOf(*window->GetBookId()) == id)
            QVERIFY(m_window->documents().close(window));
    if (!isSameFile)
        book.path = m_home.filePath(QString("Downloads/b%1-%2.zid").arg(id).arg(book.printing));
    QDir().mkpath(m_home.filePath("Downloads"));
    say(QString("print %1 edition %2 in %3").arg(id).arg(book.edition).arg(QFileInfo(book.path).fileName()));
    // The new file is written beside the old one and then takes its name, so a program that still
    // has the old one open goes on reading its old contents. QFile::rename() doesn't overwrite,
    // hence the removal in between.
    writer.write(book.path + "~");
    QFile::remove(book.path);
    QVERIFY(QFile::rename(book.path + "~", book.path));
    m_pane->InstallBooks({book.path});
    // The former edition goes only after the new one is there. A question that this raises is
    // answered by the timer of the test.
    if (former && !isSameFile) {
        m_pane->SelectBook(former->BOOKID);
        for (QAction* const action : m_pane->findChildren<QAction*>())
            if (action->text() == "Remove")
                action->trigger();
    }
}

// The annotation library is among the documents, too, and is left out by the cast.
std::vector<CLMBookDoc*> AnnotationsTest::windows() const
{
    std::vector<CLMBookDoc*> all;
    for (CLMDocBase* const document : m_window->documents().all())
        if (auto* const window = dynamic_cast<CLMBookDoc*>(document))
            all.push_back(window);
    return all;
}

// Runs the script in the page of the window and handles events until it answers. After five
// seconds without an answer the result is an invalid value, which reads as an empty list.
QVariant AnnotationsTest::ask(const CLMBookDoc* window, const QString& script)
{
    // Shared with the callback, because an answer that comes after the time is up would otherwise
    // be written into a variable that no longer exists.
    const auto answer = std::make_shared<std::optional<QVariant>>();
    FindDocView<CLMView>(window)->page()->runJavaScript(script, [answer](const QVariant& value) { *answer = value; });
    [[maybe_unused]] const bool isThere = QTest::qWaitFor([&] { return answer->has_value(); }, 5000);
    return answer->value_or(QVariant());
}

namespace
{

/// As the reader sees it above the text.
QString titleOf(const CLMHtmlEditorPane* pane)
{
    // Cuts off the first word and writes the short names of the two Bible books in full:
    // "Annotation Gen 1:2" becomes "Genesis 1:2", as the model has it.
    return pane->windowTitle().mid(QString("Annotation ").size()).replace("Gen ", "Genesis ").replace("Jn ", "John ");
}

QString wordsOf(QString html)
{
    // Blanks go as well, as the editor may store them in several ways: "<p>b,&nbsp;c,</p>" becomes
    // "b,c,". The words written by the test contain none.
    static const QRegularExpression tags("<[^>]*>|&nbsp;|\\s");
    return html.remove(tags);
}

} // namespace

std::optional<AnnotationsTest::Place> AnnotationsTest::placeOf(const CLMBookDoc* window) const
{
    const CLMHtmlEditorPane* const pane = notesOf(window);
    // Without a visible pane that has a location there is nowhere to write.
    if (!pane || !pane->isVisible() || !pane->GetLocation() || !window->GetBookId())
        return {};
    const Place place(bookOf(*window->GetBookId()), titleOf(pane));
    // Prefaces, chapters and the first page aren't in the model, so they count as no place.
    return m_books.at(place.first).titles.contains(place.second) ? std::optional(place) : std::nullopt;
}

std::optional<AnnotationsTest::Place> AnnotationsTest::placeInLibrary() const
{
    const QTreeWidgetItem* const item = m_library ? m_tree->currentItem() : nullptr;
    // Only items on the third level are notes: above them are the book and the root.
    if (!item || !item->parent() || !item->parent()->parent())
        return {};
    // Takes the number from the three digits after "Book " and cuts the remark from the title:
    // "Bread (not in this printing of the book)" gives "Bread", the title under which m_notes has
    // it.
    return Place(item->parent()->text(0).section("Book ", 1).left(3).toInt(), item->text(0).section(" (", 0, 0));
}

void AnnotationsTest::write(CLMHtmlEditorPane* pane, const Place& place)
{
    QString word;
    // Spells the counter with 26 letters, lowest digit first: 1 gives "b", 26 gives "ab" and 27
    // gives "bb". The comma keeps neighbouring words apart.
    for (int rest = ++m_words; rest > 0; rest /= 26)
        word += QChar('a' + rest % 26);
    word += ',';
    QApplication::setActiveWindow(pane->window());
    QTest::mouseClick(pane->findChild<QLabel*>(), Qt::LeftButton); // behind a closed window he chooses where he writes
    pane->setFocus();
    // The keys go to whatever has the focus. Typed before the page has it, they would be lost or
    // land in another view.
    QTRY_VERIFY_WITH_TIMEOUT(pane->GetPage()->hasFocus(), patience);
    say(QString("write %1 in %2 %3").arg(word).arg(place.first).arg(place.second));
    QTest::keyClicks(QApplication::focusWidget(), word);
    // The model appends the word, so the text has to grow at its end.
    m_notes[place] += word;
    // Half the time the text is left in the editor, so that the next step can meet a note that
    // isn't stored yet.
    if (chance(2))
        QVERIFY(pane->GetEditor()->Save());
}

void AnnotationsTest::takeStep()
{
    const std::vector<CLMBookDoc*> open = windows();
    // Out of 24 numbers, each case gets as many as it should be frequent: six write in a book, one
    // deletes. Number 0 opens a book while fewer than three are open and otherwise falls to the
    // default, together with 23.
    const int choice = chance(24);
    // No window is open at the beginning and after a restart. The steps below need one, so a book
    // is opened whatever was drawn.
    if (open.empty() || (choice == 0 && open.size() < 3)) {
        const int book = std::next(m_books.begin(), chance(int(m_books.size())))->first;
        say(QString("open %1").arg(book));
        // Asks for the exact edition, so this also fails when the last printing wasn't installed.
        const auto record = LM::services().m_library->FindBook(BookId(m_books[book].edition << 24 | book));
        QVERIFY(record);
        m_window->documents().open(record->LOCATION);
        return;
    }
    CLMBookDoc* const window = open[chance(int(open.size()))];
    const auto annotations = [&] {
        // The tree is looked up together with the document, since it is a part of its view. Half
        // the time the library floats in a window of its own, where activation and focus take
        // another way.
        if (!m_library) {
            m_library = dynamic_cast<CLMAnnotLibDoc*>(OpenDocumentByType(dtAnnotationLibrary, nullptr));
            m_tree = m_library->GetMainView()->findChild<CLMAnnotLibTree*>();
            if (chance(2))
                m_window->floatView(m_library);
        }
        m_window->documents().activate(m_library);
    };
    // Needs an open library and a command that it knows. A command without a condition can always
    // be run; one whose condition isn't met is left out, as a reader couldn't choose it either.
    const auto run = [&](int command) {
        const auto found = m_library->GetCommands().find(command);
        if (!found->second.isEnabled || found->second.isEnabled())
            found->second.run();
    };
    switch (choice) {
    case 1:
    case 2:
    case 3:
    case 4: {
        const Book& book = m_books.at(bookOf(*window->GetBookId()));
        const QString title = book.titles[chance(int(book.titles.size()))];
        say("go to " + title);
        // QuickFind() is given no window, so the one that was chosen has to be the active one
        // before.
        m_window->documents().activate(window);
        QuickFind(title);
        break;
    }
    case 5:
    case 6:
    case 7:
    case 8:
    case 9:
    case 10: {
        m_window->documents().activate(window);
        if (!notesOf(window) || !notesOf(window)->isVisible()) {
            say("F4");
            window->GetCommands().at(addNoteCommand).run();
            QTest::qWait(100);
        }
        // The window may show a preface or the beginning of a chapter, and then nothing is
        // written.
        if (const auto place = placeOf(window))
            write(notesOf(window), *place);
        break;
    }
    case 11:
    case 12:
    case 13: {
        annotations();
        const int commands[]{nextSectionCommand, previousSectionCommand, nextChapterCommand, previousChapterCommand};
        // Without a selection there is nothing to step from, so one of the books is selected, if
        // the library lists any.
        if (!m_tree->HasSelection() && m_tree->topLevelItem(0)->childCount())
            m_tree->setCurrentItem(m_tree->topLevelItem(0)->child(chance(m_tree->topLevelItem(0)->childCount())));
        const int command = commands[chance(4)];
        run(command);
        // Said after the command has run, so that the log tells where it led.
        say(QString("step %1 to %2").arg(command).arg(m_tree->currentItem() ? m_tree->currentItem()->text(0) : "-"));
        break;
    }
    case 14:
    case 15:
    case 16:
        annotations();
        if (const auto place = placeInLibrary())
            write(m_library->GetMainView()->findChild<CLMHtmlEditorPane*>(), *place);
        break;
    case 17:
        annotations();
        if (const auto place = placeInLibrary()) {
            say("delete " + place->second);
            // What was typed is stored first, so that none of it is still waiting in the editor
            // when the note is deleted.
            QVERIFY(m_library->GetMainView()->findChild<CLMHtmlEditorPane*>()->GetEditor()->Save());
            QApplication::setActiveWindow(m_tree->window());
            m_tree->setFocus();
            QTest::keyClick(m_tree, Qt::Key_Delete);
            // The title goes from the model with the text: a deleted note may no longer be listed,
            // not even as an empty one.
            m_notes.erase(*place);
        }
        break;
    case 18:
    case 19:
        // Two numbers of 24, and half of those: about one step in 24 prints a book anew.
        if (chance(2))
            print(std::next(m_books.begin(), chance(int(m_books.size())))->first);
        break;
    case 20:
        if (chance(4) == 0) {
            say("restart");
            end();
            start();
        }
        break;
    case 21:
        // This step leaves the last window open, though a new printing may still close it.
        if (open.size() > 1) {
            say("close");
            QVERIFY(m_window->documents().close(window));
        }
        break;
    case 22:
        if (m_library && chance(4) == 0) {
            say("close annotations");
            QVERIFY(m_window->documents().close(m_library));
            m_library = nullptr;
        }
        break;
    default:
        annotations();
        if (placeInLibrary()) {
            say("go to source of " + placeInLibrary()->second);
            run(sourceBookCommand);
        }
    }
}

QString AnnotationsTest::comparePane(CLMHtmlEditorPane* pane, const Place& place)
{
    // Stores the text before reading it, so comparing changes the state, too. A place without a
    // note has to show an empty text.
    pane->GetEditor()->Save();
    const QString shown = wordsOf(pane->GetEditor()->GetEditing().GetHtml());
    const QString expected = m_notes.contains(place) ? m_notes.at(place) : QString();
    return shown == expected
               ? QString()
               : QString("%1 %2 shows \"%3\", not \"%4\"").arg(place.first).arg(place.second, shown, expected);
}

QString AnnotationsTest::compareWindow(const CLMBookDoc* window)
{
    // A window behind another one isn't compared until it is in front again.
    if (!window->GetMainView()->isVisible())
        return {};
    if (const auto place = placeOf(window))
        if (const QString difference = comparePane(notesOf(window), *place); !difference.isEmpty())
            return difference;
    const auto structure = window->GetBook()->GetStructure();
    const std::int32_t page = window->GetSectionLocation()->GetSection();
    QStringList shown, expected;
    // The page keeps the places of its signs as anchors, which are turned into sections relative
    // to the page shown and then into titles.
    for (const QVariant& name : ask(window, "notePlaces").toList())
        shown += structure->GetTitle(structure->ParseAnchor(name.toString().toStdString(), page).value_or(-1));
    const auto [first, last] = structure->GetPageRange(page);
    // Goes through the sections of the page in their order, so the signs have to be complete and
    // in the same order. Sections on other pages don't count.
    for (std::int32_t key = first; key <= last; ++key)
        if (m_notes.contains({bookOf(*window->GetBookId()), structure->GetTitle(key)}))
            expected += structure->GetTitle(key);
    return shown == expected ? QString() : "signs at " + shown.join(", ") + ", not at " + expected.join(", ");
}

QString AnnotationsTest::compareTree()
{
    std::map<int, QStringList> expected, shown;
    for (const auto& [id, book] : m_books) {
        for (const auto& [place, text] : m_notes)
            if (place.first == id && !book.titles.contains(place.second))
                expected[id] += place.second + " (not in this printing of the book)";
        // Sorted while the list holds nothing but notes without a section. Those that have one
        // follow in the order of the book.
        expected[id].sort();
        for (const QString& title : book.titles)
            if (m_notes.contains({id, title}))
                expected[id] += title;
        // A book without notes may not appear in the library at all. Asking for its list has
        // created an empty one, which has to go again.
        if (expected[id].isEmpty())
            expected.erase(id);
    }
    QTreeWidgetItem* const root = m_tree->topLevelItem(0);
    for (int i = 0; i < root->childCount(); ++i) {
        QTreeWidgetItem* const book = root->child(i);
        book->setExpanded(true);
        QStringList& titles = shown[book->text(0).section("Book ", 1).left(3).toInt()];
        // Notes without a section have to stand first, but their order among themselves is left
        // open. With "Fire (not...", "Ark (not..." and "Bread" this counts two, and only those two
        // are sorted before the comparison.
        qsizetype lost = 0;
        for (int j = 0; j < book->childCount(); ++j) {
            titles += book->child(j)->text(0);
            lost += titles.back().contains(" (not");
        }
        std::sort(titles.begin(), titles.begin() + lost);
    }
    // Goes through both, so that a book missing on either side is found. The brackets then add an
    // empty list for it, which a std::map allows while it is gone through.
    for (const auto* const some : {&expected, &shown})
        for (const auto& [id, titles] : *some)
            if (expected[id] != shown[id])
                return QString("the library lists in %1: %2, not %3")
                    .arg(id)
                    .arg(shown[id].join(", "), expected[id].join(", "));
    return {};
}

QString AnnotationsTest::compare()
{
    // The books come before the tree: comparing a pane stores its text, and the library has to
    // list what was stored.
    for (const CLMBookDoc* const window : windows())
        if (const QString difference = compareWindow(window); !difference.isEmpty())
            return difference;
    if (!m_library)
        return {};
    if (const QString difference = compareTree(); !difference.isEmpty())
        return difference;
    const auto place = placeInLibrary();
    auto* const pane = m_library->GetMainView()->findChild<CLMHtmlEditorPane*>();
    // The pane beside the tree has a location exactly when a note is selected, not when a book or
    // nothing is.
    if (pane->GetLocation().operator bool() != place.has_value())
        return "the library shows " + titleOf(pane) + ", but selected is " + (place ? place->second : "nothing");
    return place && pane->isVisible() ? comparePane(pane, *place) : QString();
}

void AnnotationsTest::notesStayUnderTheirTitles()
{
    // Set before start(), so that the program works in the temporary folder from the beginning.
    qputenv("LANTERNIST_SHARED", m_home.path().toUtf8());
    qputenv("LANTERNIST_DATA", m_home.filePath("data").toUtf8());
    m_chance.seed(number("LM_SEED", 1));
    // Answers each dialog with yes while the dialog waits in its own event loop. Without it the
    // first question, such as one about removing a book, would stop the test.
    QTimer reader;
    reader.callOnTimeout(this, [&] {
        if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            dialog->done(idYes);
    });
    reader.start(10);
    start();
    for (const int book : {101, 102, 201})
        print(book);
    const int steps = number("LM_STEPS", 50);
    for (int step = 0; step < steps; ++step) {
        takeStep();
        // A check that fails in a step leaves only the method it stands in, so the test has to
        // stop here itself.
        if (QTest::currentTestFailed())
            return;
        // The next step then meets a program that may still be busy with this one.
        if (chance(3) == 0)
            continue; // in haste
        QString difference = compare();
        // Compares again every 50 milliseconds until nothing differs. The clock starts at the
        // first difference, and after 20 seconds the test fails with the last twelve steps, or as
        // many as LM_LOG says.
        for (QElapsedTimer waited; !difference.isEmpty(); difference = compare()) {
            if (!waited.isValid())
                waited.start();
            const QStringList last = m_steps.mid(std::max<qsizetype>(0, m_steps.size() - number("LM_LOG", 12)));
            QVERIFY2(!waited.hasExpired(patience), qPrintable(difference + "\n" + last.join(u'\n')));
            QTest::qWait(50);
        }
    }
    end();
}

int main(int argc, char** argv)
{
    // The engine doesn't start as root with its sandbox. This and the flags have to be set before
    // the engine reads them.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-gpu");
    // The engine accepts schemes of its own only before it is set up, so this comes before the
    // application.
    registerWebScheme();
    const QApplication application(argc, argv);
    applyTheme(Theme::blue);
    AnnotationsTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "AnnotationsTest.moc"
