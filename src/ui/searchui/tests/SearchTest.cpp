/*
 * Drives searches as a reader does, with keys, clicks and commands over a small library, and looks
 * at what the list, the page beside it, the clipboard and the store then have. A dialog holds up
 * the command that opens it, so its answer is handed to answerDialog or press beforehand. Searches
 * and pages finish later; results are therefore waited for, often by asking canRun for a command
 * that needs a finished search. Tests that save searches delete them again, because others count
 * what is in the store.
 */
#include "searchui/Search.h"

#include "books/BookCache.h"
#include "books/BookFactory.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "core/GlobalObjects.h"
#include "kit/ProblemLine.h"
#include "kit/SlippedKeys.h"
#include "kit/TaskDialog.h"
#include "kit/TypedAhead.h"
#include "libraryui/LibMan.h"
#include "libraryui/LibrarySelectCtrl.h"
#include "libraryui/LibraryUi.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "search/SearchStore.h"
#include "searchui/BookSearchDialog.h"
#include "searchui/QueryReading.h"
#include "searchui/SearchDialog.h"
#include "searchui/SearchPane.h"
#include "searchui/SearchResultDoc.h"
#include "searchui/SearchResultView.h"
#include "searchui/WordListPanel.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "userdata/AnnotationStore.h"
#include "userdata/NotesManager.h"
#include "views/BookDoc.h"
#include "views/BookSearch.h"
#include "views/tests/ReadingDesk.h"
#include "web/tests/Answer.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QPushButton>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

#include <xcb/xcb.h>

using namespace lm;

namespace
{

// No book of the library has this number; it stands for one that was removed after it had been
// chosen.
constexpr BookId lost(77);

LM::CLMGlobalObjects& services()
{
    return LM::services();
}

/// A button of the next dialog.
void press(const QString& button)
{
    // The first button whose text or accessible name begins with the given words is clicked, with
    // ampersands left out, so "Delete" fits "&Delete" as well. When none fits, the dialog is
    // rejected before the failure is reported, or the command that opened it would not return.
    answerDialog([button](QDialog& dialog) {
        for (auto* const candidate : dialog.findChildren<QAbstractButton*>())
            if (candidate->text().remove('&').startsWith(button) || candidate->accessibleName().startsWith(button))
                return candidate->click();
        dialog.reject();
        QFAIL(qPrintable("no button " + button));
    });
}

/// Whether the active window can do it now.
bool canRun(int command)
{
    // The active document is read at each call, so a waiting macro also notices a document that
    // opens in the meantime.
    return GetActiveDocument()->GetCommands().at(command).isEnabled();
}

/// Books and what was found in them, as the list shows it.
QStringList rows(const CLMDocBase* document)
{
    // The tree is flattened: a book, its hits, the next book. One book with two hits gives three
    // rows. A document without a list gives none, so this can be asked before the window is ready.
    const auto* const list = FindDocView<CLMSearchResultView>(document);
    if (!list)
        return {};
    const QAbstractItemModel& model = *list->model();
    QStringList texts;
    for (int book = 0; book < model.rowCount(); ++book) {
        const QModelIndex group = model.index(book, 0);
        texts += group.data().toString();
        for (int hit = 0; hit < model.rowCount(group); ++hit)
            texts += model.index(hit, 0, group).data().toString();
    }
    return texts;
}

// The row may be a hit or a book; without a current row the text is empty. The document must have
// a list of hits.
QString current(const CLMDocBase* document)
{
    return FindDocView<CLMSearchResultView>(document)->currentIndex().data().toString();
}

} // namespace

class SearchTest : public DeskTest
{
    Q_OBJECT

private slots:
    void init()
    {
        // Runs before each test. The desk makes the program first, and only then can the search be
        // added to it.
        DeskTest::init();
        addSearch(*m_program);
    }

    void aWordLeadsToAllItsPlaces()
    {
        // Opened first, to see further down that a Bible beside the search follows it to the
        // verse.
        const CLMDocBase* const beside = OpenBookById(webster);
        SearchWord("grace", {webster, kingJames});
        CLMDocBase* const search = GetActiveDocument();
        QCOMPARE(search->GetTitle(), "Search for \"grace\"");
        QTRY_COMPARE(rows(search), QStringList({"Webster (ZID)", "John 3:16", "John 4:16", "King James (ZID)",
                                                "John 3:16", "John 4:16"}));
        QCOMPARE(current(search), "John 3:16");
        QTRY_COMPARE(marked(search), "grace");

        // Runs a command and tells where it led, as book and verse, because both Bibles have the
        // same verses. Without a current hit it gives 0 and an empty text, which no step below
        // expects.
        const auto stepTo = [&](int command) {
            m_program->commands().run(command);
            const auto hit = FindDocView<CLMSearchResultView>(search)->GetCurrentHit();
            return hit ? std::pair(std::int32_t(hit->book), current(search)) : std::pair(0, QString());
        };
        // Stepping is possible once the hits are there.
        QTRY_VERIFY(canRun(nextSectionCommand));
        // The list starts at John 3:16 of book 2. One step leads to 4:16, and the next wraps round
        // to 3:16 of the same book. The chapter command changes the book, and one step back from
        // its first hit wraps to its last.
        QCOMPARE(stepTo(nextSectionCommand), std::pair(2, QString("John 4:16")));
        QCOMPARE(stepTo(nextSectionCommand), std::pair(2, QString("John 3:16")));
        QCOMPARE(stepTo(nextChapterCommand), std::pair(std::int32_t(kingJames), QString("John 3:16")));
        QCOMPARE(stepTo(previousSectionCommand), std::pair(std::int32_t(kingJames), QString("John 4:16")));

        // A chapter leaves the program the same way from here and from its book.
        const auto copied = [](const CLMDocBase* document) {
            // Emptied first, so that any text found afterwards comes from this copy, which reaches
            // the clipboard late. If the wait runs out, the text is empty and the comparison of
            // the caller fails.
            QGuiApplication::clipboard()->clear();
            ask(document, "document.getSelection().selectAllChildren(document.body)");
            FindDocView<CLMHtmlView>(document)->CopySelection();
            std::ignore = QTest::qWaitFor([] { return !QGuiApplication::clipboard()->text().isEmpty(); });
            return QGuiApplication::clipboard()->text().simplified();
        };
        // The page has to show the chapter before it can be selected.
        QTRY_VERIFY(pageShows(search, "KJV verse 16 of chapter 4"));
        const QString chapter = copied(search);
        QVERIFY2(chapter.startsWith("Chapter 4 KJV verse 1 of chapter 4 KJV verse 2"), qPrintable(chapter));
        QCOMPARE(dynamic_cast<CLMSearchResultDoc*>(search)->GetPaperTitle(), "John 4");

        m_program->commands().run(goToSourceCommand);
        QCOMPARE(GetActiveDocument()->GetTitle(), "KJV - Jn 4:16");
        // Going to the source moved King James, and the other Bible came along.
        QVERIFY2(beside->GetTitle().endsWith("Jn 4:16"), qPrintable(beside->GetTitle())); // it follows
        QTRY_VERIFY(pageShows(GetActiveDocument(), "KJV verse 16 of chapter 4"));
        QCOMPARE(copied(GetActiveDocument()), chapter);
        m_program->commands().run(backCommand);
        QCOMPARE(GetActiveDocument(), search);

        // Puts the selection behind the number of verse 15, one character into its text, while the
        // current hit is verse 16. The note then goes to where the selection is.
        ask(search, "document.getSelection().collapse([...document.querySelectorAll('a[name]')]"
                    ".find(verse => verse.textContent.trim() === '15').nextSibling, 1)");
        m_program->commands().run(addNoteCommand);
        QTRY_COMPARE(GetActiveDocument()->GetTitle(), "KJV - Jn 4:15");
        m_program->documents().activate(search);
        const auto* const list = FindDocView<CLMSearchResultView>(search); // whoever clicks there since means the hit
        // A click on the row that is already current changes no index, yet it has to turn the next
        // note from the selection back to the hit.
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->currentIndex()).center());
        m_program->commands().run(addNoteCommand);
        QTRY_COMPARE(GetActiveDocument()->GetTitle(), "KJV - Jn 4:16");
    }

    void aHitInAnArticleLeadsToItsWord()
    {
        SearchWord("means", {easton});
        const CLMDocBase* const search = GetActiveDocument();
        QTRY_COMPARE(current(search), "Aaron");
        auto* const list = FindDocView<CLMSearchResultView>(search);
        // Leaves the first hit, "Aaron", for the next one, which has the word in its title.
        QTest::keyClick(list, Qt::Key_Down);
        QTest::keyClick(list, Qt::Key_Return);
        QVERIFY(GetActiveDocument() != search);
        // Reads the word five pixels inside the corner of the frame on the screen, to show that
        // the frame lies on the right word. The outer braces keep left and top local: the script
        // runs again at each try, and a second const of the same name would be an error.
        const QString framed =
            "{ const { left, top } = document.querySelector('html > .onScreen').getBoundingClientRect();"
            "[destination.textContent.trim(), getWordAt(left + 5, top + 5)].join() }";
        QTRY_COMPARE(ask(GetActiveDocument(), framed), "What Love means,means");
    }

    void returnPressedTwiceStaysInTheListAndAfterAnArrowLeadsToTheBook()
    {
        // Bound to the scope, so the interval is put back even when a check fails and leaves the
        // method early.
        const auto asBefore = qScopeGuard(
            [before = QApplication::doubleClickInterval()] { QApplication::setDoubleClickInterval(before); });
        // A whole minute, so that on a slow machine too the Return below counts as the second of a
        // double press.
        QApplication::setDoubleClickInterval(60'000);
        SearchWord("grace", {webster});
        CLMDocBase* const search = GetActiveDocument();
        QTRY_COMPARE(current(search), "John 3:16");
        auto* const list = FindDocView<CLMSearchResultView>(search);
        // Taken for the echo of the Return that started the search, so it opens nothing.
        QTest::keyClick(list, Qt::Key_Return);
        QCOMPARE(GetActiveDocument(), search);
        // After an arrow key the reader has plainly looked at the list, and Return opens the book
        // within the same interval.
        QTest::keyClick(list, Qt::Key_Down);
        QTest::keyClick(list, Qt::Key_Return);
        QVERIFY2(GetActiveDocument()->GetTitle().endsWith("Jn 4:16"), qPrintable(GetActiveDocument()->GetTitle()));
    }

    void returnPressedTwiceLeadsToTheBookWhereOneTypesOn()
    {
        const auto asBefore = qScopeGuard(
            [before = QApplication::doubleClickInterval()] { QApplication::setDoubleClickInterval(before); });
        QApplication::setDoubleClickInterval(60'000);
        // Watches the keys typed ahead for as long as this object lives.
        const TypedAhead typed(m_program.get());
        SearchWord("grace", {webster});
        CLMDocBase* const search = GetActiveDocument();
        QTRY_COMPARE(current(search), "John 3:16");
        QTest::keyClick(FindDocView<CLMSearchResultView>(search), Qt::Key_Return);
        QCOMPARE(GetActiveDocument(), search);
        // A raw key press as the X server sends it, given to the native event filters directly. It
        // shows that the reader types on after the Return, and so the Return that was held back
        // leads to the book after all.
        xcb_key_press_event_t letter{.response_type = XCB_KEY_PRESS, .detail = 38};
        QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &letter, nullptr);
        QTRY_VERIFY2(GetActiveDocument()->GetTitle().endsWith("Jn 3:16"), qPrintable(GetActiveDocument()->GetTitle()));
    }

    void keysWaitForTheFirstHit()
    {
        const auto isKeyHeld = [] {
            xcb_key_press_event_t key{.response_type = XCB_KEY_PRESS};
            // True means that a filter has taken the event, so the key doesn't reach any window
            // yet.
            return QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", &key, nullptr);
        };
        // The first round asks right after the search begins, the second once a hit is listed.
        // Keys are held in the first and let through in the second. Each round has its own
        // TypedAhead, so nothing held is carried over.
        for (const bool isListed : {false, true}) {
            const TypedAhead typed(m_program.get());
            SearchWord("grace", {webster});
            if (isListed)
                QTRY_COMPARE(current(GetActiveDocument()), "John 3:16");
            QCOMPARE(isKeyHeld(), !isListed);
        }
    }

    void hitsOfOnePageAreScrolledTo()
    {
        // So small that the later hits lie below the edge of the page; otherwise nothing would
        // have to scroll.
        m_program->resize(600, 300);
        SearchWord("verse", {webster});
        CLMDocBase* const search = GetActiveDocument();
        QTRY_VERIFY(marked(search).contains("verse"));
        // The answer is made a string in the page, to be compared as text.
        const auto isFarDown = [search] { return ask(search, "String(scrollY > 100)"); };
        QCOMPARE(isFarDown(), "false");

        auto* const list = FindDocView<CLMSearchResultView>(search);
        // The twelfth hit of the first book, far enough down to need more than 100 pixels.
        const QModelIndex later = list->model()->index(11, 0, list->model()->index(0, 0));
        list->setCurrentIndex(later);
        QTRY_COMPARE(isFarDown(), "true");
        // The reader looks around, and comes back by a click.
        ask(search, "scrollTo(0, 0)");
        // Brings the row into view, so that the click meets it.
        list->scrollTo(later);
        // The row is current already, so no change of the index can do the scrolling; the click
        // itself has to.
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(later).center());
        QTRY_COMPARE(isFarDown(), "true");
    }

    void booksWithoutHitsStandBelowTheOthers()
    {
        // Webster is asked for first but doesn't have the word, so Henry moves above it.
        SearchWord("see", {webster, henry});
        QTRY_VERIFY(canRun(nextSectionCommand));
        QCOMPARE(rows(GetActiveDocument()).first(), "Henry (ZID)");
        QCOMPARE(rows(GetActiveDocument()).last(), "Webster (ZID)");
        const QString first = current(GetActiveDocument());
        // There is no book with hits before this one, so the command leaves the hit as it is.
        m_program->commands().run(previousChapterCommand);
        QCOMPARE(current(GetActiveDocument()), first);

        auto* const list = FindDocView<CLMSearchResultView>(GetActiveDocument());
        list->setCurrentIndex(list->model()->index(1, 0));
        // A book without hits can still be chosen, and its page says why it has none.
        QTRY_VERIFY(pageShows(GetActiveDocument(), "Nothing found"));
        list->setCurrentIndex(list->model()->index(0, 0)); // with what the book has first
        QTRY_VERIFY(!marked(GetActiveDocument()).isEmpty());
        QTRY_VERIFY(canRun(goToSourceCommand));
        // The row is the book, but the page shows its first hit. The step counts from there and
        // leads to the second hit, not to the first again.
        list->GoToNextSection(1);
        QVERIFY(current(GetActiveDocument()) != first);
    }

    void anOwnBookWhoseTitlesHaveTheWordsSaysSo()
    {
        LM::CLMGlobalObjects& program = services();
        // The kind goes by the name of the file, the same one that the record below gives as its
        // place.
        program.m_bookFactory->AddKind("KD4.udf", [&program] {
            return std::make_shared<CLMUserBook>(*program.m_searches, program.m_bookMap.get());
        });
        const QTemporaryDir folder;
        LMUserBook::CSummaryInfo header(folder.path());
        header.SetBookId(BookId(0xFF0001));
        header.SetBookName("Sermons");
        header.SetUserBookType(LMUserBook::Organisation::Verses);
        // The file has to exist before the record is added and the book is opened through the
        // cache.
        LMUserBook::CreateUserBook(header);
        LMLibrary::_sBook record;
        record.BOOKID = header.GetBookId();
        record.CATEGORY = ebcUserBooks;
        record.TITLE = "Sermons";
        record.LOCATION = folder.filePath("KD4.udf");
        QVERIFY(program.m_library->AddBook(record));
        const CLMBookPtr sermons = program.m_bookCache->GetBook(header.GetBookId());
        const auto contents = std::dynamic_pointer_cast<CLMUserBook>(sermons)->GetUserBookStructure();
        // The word stands in the title of the entry alone; its text has none, so the search in the
        // text counts 0.
        contents->AddItem(*contents->FindKey(CLMBookReference(BCV(43, 3, 0)), true), "Full of grace",
                          CLMBookReference(BCV(43, 3, 16)));

        SearchWord("grace", {kingJames, header.GetBookId()}); // the Bible has it
        QTRY_VERIFY(canRun(nextSectionCommand));
        auto* const list = FindDocView<CLMSearchResultView>(GetActiveDocument());
        // The second row, because King James has hits and books without any stand below.
        const QModelIndex own = list->model()->index(1, 0);
        // The count is still 0, and "+ title" tells the reader that the word is to be found there.
        QVERIFY(own.data(ResultModel::countRole).toString().endsWith("0 + title"));
        list->setCurrentIndex(own);
        QTRY_VERIFY(pageShows(GetActiveDocument(), "Full of grace"));
    }

    void whoTypesWhereNothingWasFoundIsToldWhereToWrite()
    {
        SearchWord("nowhere", {webster});
        QTRY_VERIFY(pageShows(GetActiveDocument(), "Nothing found"));
        // Called directly in place of typing into the page, which can only be read.
        FindDocView<CLMHtmlView>(GetActiveDocument())->AnswerTypist();
        const auto lines = GetActiveDocument()->GetMainView()->findChildren<QLabel*>();
        QVERIFY(
            std::ranges::any_of(lines, [](const QLabel* line) { return line->text().contains("can only be read"); }));
    }

    void whatIsTypedBehindAClosedTextLeadsToNoOtherHit()
    {
        SearchWord("grace", {webster});
        CLMDocBase* const search = GetActiveDocument();
        QTRY_COMPARE(current(search), "John 3:16");
        // Sets a state that belongs to the whole program, hence the guard on the next line that
        // takes it back for later tests.
        SlippedKeys::loseText();
        const auto asBefore = qScopeGuard(SlippedKeys::findText);
        // A list would usually jump to the row that begins with these letters, here John 4:16.
        // Typed right after a text was closed, they were meant for that text.
        QTest::keyClicks(FindDocView<CLMSearchResultView>(search), "john 4");
        QCOMPARE(current(search), "John 3:16");
        const auto lines = search->GetMainView()->findChildren<QLabel*>();
        QVERIFY(std::ranges::any_of(lines, [](const QLabel* line) { return line->text().contains("is gone"); }));
    }

    void aBookThatIsGoneCostsOnlyItsOwnHits()
    {
        SearchWord("grace", {lost, webster});
        CLMDocBase* const search = GetActiveDocument();
        // Webster, its two hits and the lost book, which comes last although it was named first.
        QTRY_COMPARE(rows(search).size(), 4);
        QCOMPARE(rows(search).last(), "A book that is gone");
        const QAbstractItemModel& model = *FindDocView<CLMSearchResultView>(search)->model();
        FindDocView<CLMSearchResultView>(search)->setCurrentIndex(model.index(1, 0));
        // The page gives the same reason as the tooltip. pageShows is false for an empty text, so
        // this also proves that there is a tooltip.
        QTRY_VERIFY(pageShows(search, model.index(1, 0).data(Qt::ToolTipRole).toString()));

        QTRY_VERIFY(canRun(copyResultsCommand));
        m_program->commands().run(copyResultsCommand);
        // The texts of the hits are fetched first, so they are waited for; the line about the lost
        // book comes with the same copy.
        QTRY_VERIFY(QGuiApplication::clipboard()->text().contains("WBS verse 16 of chapter 4"));
        QVERIFY(QGuiApplication::clipboard()->text().contains("A book that is gone"));

        SearchWord("grace", {lost});
        // With no other book to show, the page says at once that nothing was searched.
        QTRY_VERIFY(pageShows(GetActiveDocument(), "A book that is gone was not searched"));

        // Kept with a study view, it still says what was looked for.
        QVERIFY(saveSearches(*m_program));
        // Address and title are kept before the document closes, because they are all that a study
        // view has to go by.
        const std::string address = GetActiveDocument()->GetURL();
        const QString title = GetActiveDocument()->GetTitle();
        QVERIFY(m_program->documents().close(GetActiveDocument()));
        auto* const later = dynamic_cast<CLMSearchResultDoc*>(OpenDocumentFile(GetDocTypePseudoName(dtSearchResults)));
        later->ShowLocation(CreateLocationFromUrl(address));
        QCOMPARE(later->GetTitle(), title);
        // Takes every run out of the store, since a later test expects to find exactly one saved
        // search.
        for (const auto& [run, request] : services().m_searches->LoadAllResults())
            services().m_searches->DeleteResultRows(run);
    }

    /// Pasted into a text of his own, they mean the verse of the Bible that was searched.
    void copiedHitsKnowTheirVerses()
    {
        SearchWord("grace", {kingJames});
        QTRY_VERIFY(canRun(copyResultsCommand));
        // Emptied first, so the wait below can't be satisfied by what an earlier test has copied.
        QGuiApplication::clipboard()->clear();
        m_program->commands().run(copyResultsCommand);
        const auto copied = [] { return QGuiApplication::clipboard()->mimeData()->html(); };
        QTRY_VERIFY(!copied().isEmpty());
        // The reader's own text gets this mark with each verse, and it names the verse and not the
        // book's page.
        QVERIFY2(copied().contains("data-lm-verse=\"lm://bcv/default/"), qPrintable(copied()));
    }

    void passagesAreNamedWhereTheyCount()
    {
        CLMSearchParams request("Romans 8");
        // Holds the request by reference, so each call reads the books as they are set at that
        // moment.
        const auto place = [&request] { return readOutPlace(request, *services().m_library); };
        request.books = {kingJames, henry};
        // With a Bible among the books the passage limits the search and is named. With the
        // commentary alone it is left out.
        QVERIFY(place().contains("Romans 8"));
        request.books = {henry};
        QVERIFY(!place().contains("Romans 8"));
    }

    /// As people tell them apart in a list.
    void differentSearchesAreCalledDifferently_data()
    {
        QTest::addColumn<SearchKind>("kind");
        QTest::addColumn<bool>("lemma");
        QTest::addColumn<QString>("place");
        const auto row = [](const char* query, SearchKind kind, bool lemma, const char* place) {
            // The next method takes the query from this name, up to the first comma. A query
            // therefore must not have a comma of its own.
            QTest::addRow("%s, %d, %d", query, int(kind), lemma) << kind << lemma << place;
        };
        row("δικαι*", SearchKind::Greek, false, "");
        // Same query and kind as the row before; only the lemma differs, and the names must show
        // it.
        row("δικαι*", SearchKind::Greek, true, " in all its forms");
        row("λόγος:N-GSM", SearchKind::Greek, false, "");
        // A word with a tag asks for certain forms, so it would be wrong to say "all its forms".
        row("λόγος:N-GSM", SearchKind::Greek, true, " in these forms");
        row("ἐκ πίστις OR διά πίστις", SearchKind::Greek, true, " in all its forms");
        // The last two rows have the same words and differ in the kind alone, which adds "in a
        // row".
        row("ἐκ πίστις OR διά πίστις", SearchKind::GreekPhrase, true, " in a row, in all its forms");
    }
    void differentSearchesAreCalledDifferently()
    {
        QFETCH(SearchKind, kind);
        QFETCH(bool, lemma);
        CLMSearchParams request;
        request.kind = kind;
        request.lemma = lemma;
        // Cuts the query out of the row's name, which is stored as UTF-8 bytes.
        request.AdjustDiacritics(QString::fromUtf8(QTest::currentDataTag()).section(u',', 0, 0));
        QCOMPARE(request.Prepare(*services().m_bookMap, "KJV"), SearchError::None);
        QTEST(readOutPlace(request, *services().m_library), "place");
    }

    void aSavedSearchComesBack()
    {
        SearchWord("truth", {webster});
        QTRY_VERIFY(canRun(saveResultsCommand));
        // Saving makes the search appear in the pane; the key of the run is what finds it again
        // after its window has closed.
        m_program->commands().run(saveResultsCommand);
        const RunKey run = searchWindow()->GetRun();
        QVERIFY(searchWindow()->CreateStudyViewEntry());
        QVERIFY(m_program->documents().close(GetActiveDocument()));

        m_program->showPane(searchPane);
        auto* const pane = m_program->findChild<CLMSearchPane*>();
        QCOMPARE(pane->model()->rowCount(), 1);
        pane->OpenSavedSearch(run);
        QCOMPARE(rows(searchWindow()), QStringList({"Webster (ZID)", "John 3:17", "John 4:17"}));

        // What the user deletes in it is asked about.
        auto* const list = FindDocView<CLMSearchResultView>(searchWindow());
        list->setFocus();
        // Takes the current hit, John 3:17, out of the list. The search now differs from what was
        // saved, and closing has to ask.
        QTest::keyClick(list, Qt::Key_Delete);
        QCOMPARE(rows(searchWindow()), QStringList({"Webster (ZID)", "John 4:17"}));
        // The answer waits for the question that close will put. Cancel keeps the window, so close
        // says false.
        press("Cancel");
        QVERIFY(!m_program->documents().close(searchWindow()));
        // Now the change is written, and the search opened again below has one hit less.
        press("Save");
        QVERIFY(m_program->documents().close(searchWindow()));
        pane->OpenSavedSearch(run);
        QCOMPARE(rows(searchWindow()), QStringList({"Webster (ZID)", "John 4:17"}));

        // With all of it deleted, it isn't one that never found anything.
        services().m_searches->RemoveBookHits(run, webster);
        QVERIFY(services().m_searches->SaveResult(run));
        QVERIFY(m_program->documents().close(searchWindow()));
        pane->OpenSavedSearch(run);
        // "Nothing left" rather than "Nothing found": the search had hits, and the reader removed
        // them.
        QTRY_VERIFY(pageShows(searchWindow(), "Nothing left"));

        // Two questions follow each other. The first answer is ready at once. The second is set up
        // by a timer that fires while DeleteSavedSearch is still waiting, because each answer
        // serves the next dialog.
        press("Delete");
        QTimer::singleShot(400, qApp, [] { press("Close and Delete"); });
        pane->DeleteSavedSearch(run);
        QVERIFY(!searchWindow());
        // After the window has gone the keys belong to the pane again, so one can go on deleting
        // from there.
        QCOMPARE(pane->window()->focusWidget(), pane);
        QCOMPARE(pane->model()->rowCount(), 0);
    }

    /// There may be hundreds of them.
    void booksOfASavedSearchAreOpenedWhenTheirHitsAreLookedAt()
    {
        CLMSearchStore& store = *services().m_searches;
        // Tells the store how to learn which printing of a book it deals with; the guard below
        // puts back a function that knows none.
        store.SetPrintingOf([](BookId id) { return services().m_bookCache->GetPrinting(id); });
        SearchWord("grace", {webster, kingJames});
        QTRY_VERIFY(canRun(saveResultsCommand));
        const RunKey run = searchWindow()->GetRun();
        QVERIFY(store.SaveResult(run));
        const std::string address = searchWindow()->GetURL();
        QVERIFY(m_program->documents().close(searchWindow()));
        const QString path = services().m_library->FindBook(kingJames)->LOCATION;
        // The real file is moved aside and an unreadable one takes its place, to see at which
        // moment the book is opened.
        QVERIFY(QFile::rename(path, path + ".whole"));
        // The false file has to be removed first, as rename doesn't write over an existing one.
        // All this runs also when a check fails, or the tests that follow would have no King
        // James.
        const auto bringBack = qScopeGuard([&] {
            QFile::remove(path);
            QFile::rename(path + ".whole", path);
            store.SetPrintingOf([](BookId) { return std::string(); });
            store.DeleteResultRows(run);
        });
        QFile damaged(path);
        // As large as the real file, so the size doesn't give it away and only reading it shows
        // the damage.
        QVERIFY(damaged.open(QFile::WriteOnly) && damaged.resize(QFileInfo(path + ".whole").size()));
        // A copy that is already open would hide the damage.
        services().m_bookCache->Forget(kingJames);

        auto* const later = dynamic_cast<CLMSearchResultDoc*>(OpenDocumentFile(GetDocTypePseudoName(dtSearchResults)));
        later->ShowLocation(CreateLocationFromUrl(address));
        auto* const list = FindDocView<CLMSearchResultView>(later);
        const QModelIndex book = list->model()->index(1, 0);
        // The number comes from the saved search. A program that opened the books at once would
        // already say "Not searched" here.
        QCOMPARE(book.data(ResultModel::countRole), "Sections - 2");
        list->setCurrentIndex(list->model()->index(0, 0, book));
        // Looking at a hit opens the book, which fails; the page says why, and the count of the
        // book changes with it.
        QTRY_VERIFY(pageShows(later, "no ZID book"));
        QCOMPARE(book.data(ResultModel::countRole), "Not searched");
        QVERIFY(m_program->documents().close(later));
    }

    void savedSearchesStaySorted()
    {
        m_program->showPane(searchPane);
        auto* const pane = m_program->findChild<CLMSearchPane*>();
        // Sorted before anything is saved, so the pane has to put new searches in their places by
        // itself. "truth" is saved first and "grace" second, yet "grace" has to be on top.
        pane->sortByColumn(0, Qt::AscendingOrder);
        for (const char* const word : {"truth", "grace"}) {
            SearchWord(word, {webster});
            QTRY_VERIFY(canRun(saveResultsCommand));
            m_program->commands().run(saveResultsCommand);
        }
        QCOMPARE(pane->model()->rowCount(), 2);
        // Read before the store is emptied and checked afterwards: if the check fails, no saved
        // search is left for the other tests.
        const QString first = pane->model()->index(0, 0).data().toString();
        for (const auto& [run, request] : services().m_searches->LoadAllResults())
            services().m_searches->DeleteResultRows(run); // other tests begin without
        QVERIFY(first.startsWith("grace"));
    }

    void savedSearchesAreNamedByAllTheyAskFor()
    {
        CLMSearchParams request(wholeBible);
        request.books = {webster};
        // The proximity is what sets this search apart, and the query alone doesn't show it.
        request.proximity = SearchProximity::Chapter;
        QVERIFY(SearchBooks(request, "grace AND truth"));
        QTRY_VERIFY(canRun(saveResultsCommand));
        m_program->commands().run(saveResultsCommand);
        m_program->showPane(searchPane);
        const auto* const pane = m_program->findChild<CLMSearchPane*>();
        // The name is taken out before the clean-up, and the check waits until after it.
        const QString name = pane->model()->index(0, 0).data().toString();
        for (const auto& [run, saved] : services().m_searches->LoadAllResults())
            services().m_searches->DeleteResultRows(run);
        QVERIFY2(name.contains("anywhere in a chapter"), qPrintable(name));
    }

    void unsavedSearchesOutliveTheProgram()
    {
        SearchWord("truth", {webster});
        QTRY_VERIFY(canRun(saveResultsCommand));
        auto* const list = FindDocView<CLMSearchResultView>(searchWindow());
        list->setFocus();
        // One of two hits is removed and the search is not saved, so there is something that could
        // be lost.
        QTest::keyClick(list, Qt::Key_Delete);
        QCOMPARE(rows(searchWindow()), QStringList({"Webster (ZID)", "John 4:17"}));
        // From here on the search is kept for the study view, without being listed as saved.
        QVERIFY(searchWindow()->CreateStudyViewEntry());
        // Done as at the end of the program, so that all is in the file before a second store
        // reads it.
        services().m_searches->Finish();

        const RunKey run = searchWindow()->GetRun();
        // Plays the part of the next start: it knows nothing but the file.
        CLMSearchStore later;
        QVERIFY(later.Open(services().m_searches->GetPath()));
        // Not listed among the saved ones, yet found by its key, and without the hit that was
        // deleted.
        QVERIFY(later.LoadAllResults().empty());
        QVERIFY(later.LoadResult(run, *services().m_bookMap));
        QCOMPARE(later.GetHits(run, webster)->sections.size(), 1u);

        QVERIFY(m_program->documents().close(searchWindow()));
        // Closing the window ends the keeping; otherwise unsaved searches would pile up in the
        // file.
        QVERIFY(!services().m_searches->IsKept(run));

        SearchWord("nowhere", {webster}); // has nothing to lose
        QTRY_VERIFY(!canRun(saveResultsCommand));
        // A search without hits can be made again at any time, so there is no entry to keep.
        QVERIFY(!GetActiveDocument()->CreateStudyViewEntry());
    }

    void aSearchThatCantBeReadAtTheStartIsNotForgotten()
    {
        SearchWord("truth", {webster});
        QTRY_VERIFY(canRun(saveResultsCommand));
        // Holds the address under which the search is to be found again.
        const std::optional<CLMStudyViewEntry> before = searchWindow()->CreateStudyViewEntry();
        QVERIFY(before);
        CLMSearchStore& store = *services().m_searches;
        const RunKey run = searchWindow()->GetRun();
        const QString path = store.GetPath();
        // Closed before the removal, so that RemoveResult takes the search out of memory and can't
        // reach the file.
        store.Close();
        store.RemoveResult(run); // from memory, as at the next start
        auto* const later = dynamic_cast<CLMSearchResultDoc*>(OpenDocumentFile(GetDocTypePseudoName(dtSearchResults)));
        QVERIFY(later);
        later->ShowLocation(CreateLocationFromUrl(before->m_strURL));
        // The document can't show its search now, but it has to write the same address again.
        // Otherwise saving the study view at this moment would lose it.
        const std::optional<CLMStudyViewEntry> meanwhile = later->CreateStudyViewEntry();
        QVERIFY(meanwhile);
        QCOMPARE(meanwhile->m_strURL, before->m_strURL);
        // With the file back, the document finds its run: one book and two hits, three rows.
        QVERIFY(store.Open(path));
        QCOMPARE(later->GetRun(), run);
        QCOMPARE(rows(later).size(), 3);
    }

    void theFormAsksForWhatItShows()
    {
        // The open book is the one that the form has ticked.
        m_program->open(kingJames);
        answerDialog([](QDialog& dialog) {
            QCOMPARE(dialog.findChild<CLMLibrarySelectCtrl*>()->GetCheckedBooks(), std::vector{kingJames});
            // NOT lacks its second side, so Return is refused and the form stays open with the
            // words in it.
            QTest::keyClicks(dialog.focusWidget(), "(grace OR truth) NOT");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(dialog.isVisible()); // the query has an error
            // The focus is still in the field with the cursor at the end, so this completes the
            // query.
            QTest::keyClicks(dialog.focusWidget(), " webster");
            box(dialog, "Match &Case")->click();
            // The two options exclude each other, and the form shows it by switching one off.
            QVERIFY(!box(dialog, "T&hesaurus Search")->isEnabled());
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchBooksCommand);
        QTRY_COMPARE(rows(GetActiveDocument()),
                     QStringList({"King James (ZID)", "John 3:16", "John 3:17", "John 4:16", "John 4:17"}));

        // The form comes back as it was, and a repeated search has one entry in the history.
        const std::size_t history = services().m_searches->LoadAllParams().size();
        answerDialog([](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "(grace OR truth) NOT webster");
            QVERIFY(box(dialog, "Match &Case")->isChecked());
            QCOMPARE(dialog.findChild<CLMLibrarySelectCtrl*>()->GetCheckedBooks(), std::vector{kingJames});
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchBooksCommand);
        QTRY_COMPARE(rows(GetActiveDocument()).size(), 5);
        QCOMPARE(services().m_searches->LoadAllParams().size(), history);

        // Within what was found.
        QTRY_VERIFY(canRun(searchWithinCommand));
        // The form searches within the four hits of before, and the two with "truth" remain.
        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "truth");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchWithinCommand);
        QTRY_COMPARE(rows(GetActiveDocument()), QStringList({"King James (ZID)", "John 3:17", "John 4:17"}));
        // The title goes on with the name of the search within which this one was made.
        QVERIFY(GetActiveDocument()->GetTitle().startsWith("Search for \"truth\" in \""));

        // And within that; each step has its name.
        QTRY_VERIFY(canRun(searchWithinCommand));
        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "came");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchWithinCommand);
        // Three steps, newest first. "capitals as typed" comes from the box that was ticked for
        // the first.
        QCOMPARE(GetActiveDocument()->GetTitle(),
                 "Search for \"came\" in \"truth\" in \"(grace OR truth) NOT webster\", capitals as typed");
    }

    void allBooksAreAlsoThoseThatComeLater_data()
    {
        QTest::addColumn<bool>("isTicked");
        // Two ways to ask for all books: the choice in the box, and a tick at each folder. Both
        // have to include a book that is added later.
        QTest::newRow("chosen") << false;
        QTest::newRow("each folder ticked") << true;
    }
    void allBooksAreAlsoThoseThatComeLater()
    {
        QFETCH(bool, isTicked);
        const auto choose = [isTicked](QDialog& dialog) {
            const auto& books = *dialog.findChild<CLMLibrarySelectCtrl*>();
            for (int folder = 0; isTicked && folder < books.topLevelItemCount(); ++folder)
                books.topLevelItem(folder)->setCheckState(0, Qt::Checked);
            // The box has no name of its own and is recognised by its first entry; row 2 is then
            // chosen in it.
            for (auto* const box : dialog.findChildren<QComboBox*>())
                if (box->itemText(0) == "Active Book" && !isTicked)
                    box->setCurrentIndex(2);
        };
        const auto search = [&](bool isFirst) {
            answerDialog([&](QDialog& dialog) {
                QTest::keyClicks(dialog.focusWidget(), "grace");
                // The second search chooses nothing and relies on what the form has kept from the
                // first.
                if (isFirst)
                    choose(dialog);
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            });
            m_program->commands().run(searchBooksCommand);
            // The result of the wait is dropped, because the books are stored in the request
            // whether or not hits have come.
            std::ignore = QTest::qWaitFor([] { return canRun(searchWithinCommand); });
            const auto* const found = dynamic_cast<const CLMSearchResultDoc*>(GetActiveDocument());
            const std::vector<BookId> books = services().m_searches->request(found->GetRun())->books;
            // Says whether Henry was searched. The empty number may not be among the books; the
            // damaged record below has no number and would bring it in.
            return std::ranges::count(books, henry) > 0 && !std::ranges::count(books, BookId());
        };
        m_program->open(kingJames);
        const std::uint32_t damaged = services().m_library->AddBook({.TITLE = "Damaged"});
        // A copy, because the record in the library goes with the next line and is needed again to
        // add the book.
        const LMLibrary::_sBook later = *services().m_library->FindBook(henry);
        QVERIFY(services().m_library->DeleteBook(later.PKID));
        // Henry isn't in the library at this moment, so he can't be among all books yet.
        QVERIFY(!search(true));
        QVERIFY(services().m_library->AddBook(later));
        // Nothing was chosen anew, and the book is there: the form has kept "all" and not a list
        // of those present then.
        QVERIFY(search(false));
        QVERIFY(services().m_library->DeleteBook(damaged));
    }

    void theActiveBookIsTheOneInFront()
    {
        // Opens a book and searches. The active book is chosen in the first call alone; the second
        // has to follow the book that is then in front.
        const auto search = [this](BookId book, bool isFirst) {
            m_program->open(book);
            answerDialog([isFirst](QDialog& dialog) {
                QTest::keyClicks(dialog.focusWidget(), "grace");
                for (auto* const box : dialog.findChildren<QComboBox*>())
                    if (box->itemText(0) == "Active Book" && isFirst)
                        box->setCurrentIndex(0);
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            });
            m_program->commands().run(searchBooksCommand);
            std::ignore = QTest::qWaitFor([] { return canRun(searchWithinCommand); });
            const auto* const found = dynamic_cast<const CLMSearchResultDoc*>(GetActiveDocument());
            return services().m_searches->request(found->GetRun())->books;
        };
        QCOMPARE(search(kingJames, true), std::vector{kingJames});
        CLMDocBase* const found = GetActiveDocument();
        // The choice has stayed the same, but it now means Webster and no longer the book of the
        // first search.
        QCOMPARE(search(webster, false), std::vector{webster});
        m_program->documents().activate(found);
        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "truth");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchWithinCommand);
        // The search within had books of its own. It must not change what the usual form has kept,
        // so the active book is still what is searched.
        QCOMPARE(search(webster, false), std::vector{webster});
    }

    void selectedBooksComeBackAfterOtherSearches()
    {
        // Each call opens the form, lets the caller choose in the list and in the scope box, types
        // the word and gives back the books that were searched.
        const auto search = [this](const std::function<void(CLMLibrarySelectCtrl&, QComboBox&)>& choose) {
            m_program->open(kingJames);
            answerDialog([choose](QDialog& dialog) {
                const QList<QComboBox*> boxes = dialog.findChildren<QComboBox*>();
                // The first star takes the box out of the iterator, the second turns the pointer
                // into a reference. The entry "Active Book" has to exist, as the result is not
                // checked.
                choose(
                    *dialog.findChild<CLMLibrarySelectCtrl*>(),
                    **std::ranges::find(boxes, "Active Book", [](const QComboBox* box) { return box->itemText(0); }));
                QTest::keyClicks(dialog.focusWidget(), "grace");
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            });
            m_program->commands().run(searchBooksCommand);
            std::ignore = QTest::qWaitFor([] { return canRun(searchWithinCommand); });
            const auto* const found = dynamic_cast<const CLMSearchResultDoc*>(GetActiveDocument());
            return services().m_searches->request(found->GetRun())->books;
        };
        const std::vector ticked = {webster};
        QCOMPARE(search([&](auto& books, auto&) { books.SetCheckedBooks(ticked); }), ticked);
        std::vector<BookId> shown; // the list tells which one is searched
        // Home leads to the first entry, the active book. The ticks are read right after it,
        // because the list has to follow the choice while the form is still open.
        const auto chooseActive = [&shown](auto& books, auto& scope) {
            QTest::keyClick(&scope, Qt::Key_Home);
            shown = books.GetCheckedBooks();
        };
        QCOMPARE(search(chooseActive), std::vector{kingJames});
        QCOMPARE(shown, std::vector{kingJames});
        // End leads to the last entry, the reader's own selection, and Webster is ticked again
        // although another search lay between.
        QCOMPARE(search([](auto&, auto& scope) { QTest::keyClick(&scope, Qt::Key_End); }), ticked);

        // Who has ticked a folder has also what comes into it later.
        search([](auto& books, auto&) {
            books.findItems("Bibles", Qt::MatchExactly).front()->setCheckState(0, Qt::Checked);
        });
        LMLibrary::CLibrary& library = *services().m_library;
        const LMLibrary::BookPtr later = library.FindBook(easton);
        // Moves the dictionary among the Bibles; the guard puts it back in its old folder for the
        // tests that count them.
        QVERIFY(library.MoveBook(later->PKID, library.CategoryFolder(ebcBibles)));
        const auto back = qScopeGuard([&] { library.MoveBook(later->PKID, later->PARENTID); });
        // Nothing is chosen here, and the two Bibles have become three.
        QCOMPARE(search([](auto&, auto&) {}).size(), 3u);
        QCOMPARE(search([](auto&, auto& scope) { QTest::keyClick(&scope, Qt::Key_Home); }), std::vector{kingJames});
        // Going to the active book and back must not turn the ticked folder into a list of books.
        QCOMPARE(search([](auto&, auto& scope) { QTest::keyClick(&scope, Qt::Key_End); }).size(), 3u);
    }

    void aChapterThatNoBibleHasIsNamed()
    {
        m_program->open(kingJames);
        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "grace");
            for (auto* const box : dialog.findChildren<QComboBox*>())
                if (box->itemText(0) == "All Books")
                    box->setEditText("Gen 60");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            const QList<QLabel*> labels = dialog.findChildren<QLabel*>();
            QVERIFY(std::ranges::any_of(labels,
                                        [](const QLabel* label) { return label->text().contains("no Genesis 60"); }));
            dialog.reject();
        });
        m_program->commands().run(searchBooksCommand);
    }

    void passagesAreCountedAsInTheBooksThatAreSearched()
    {
        // Gives Webster's record a translation, which decides how the verses of a passage are
        // counted.
        const auto countAs = [](const QString& translation) {
            LMLibrary::_sBook record = *services().m_library->FindBook(webster);
            record.TRANSLATION = translation;
            QVERIFY(services().m_library->UpdateBook(record));
        };
        const auto search = [this](int command, const QString& range) {
            // Ticks Webster alone and types a passage when one is given. An empty range leaves the
            // box as the form brings it.
            answerDialog([range](QDialog& dialog) {
                QTest::keyClicks(dialog.focusWidget(), "grace");
                dialog.findChild<CLMLibrarySelectCtrl*>()->SetCheckedBooks({webster});
                for (auto* const box : dialog.findChildren<QComboBox*>()) {
                    if (box->itemText(0) == "Active Book")
                        box->setCurrentIndex(3);
                    else if (box->itemText(0) == "All Books" && !range.isEmpty())
                        box->setEditText(range);
                }
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            });
            m_program->commands().run(command);
            std::ignore = QTest::qWaitFor([] { return canRun(searchWithinCommand); });
            const auto* const found = dynamic_cast<const CLMSearchResultDoc*>(GetActiveDocument());
            return services().m_searches->request(found->GetRun())->numbering;
        };
        m_program->open(kingJames);
        countAs("RV1909");
        // Bibles don't all begin Jonah 2 at the same verse, so the request has to remember by
        // which count the passage was typed.
        QCOMPARE(search(searchBooksCommand, "Jonah 2:1-5; John 3"), "RV1909");
        // What was asked before stays the same passage, until another one is typed.
        countAs("KJV");
        // The book is counted otherwise by now, but the passage wasn't typed again. Taking the new
        // count would move it to other verses.
        QCOMPARE(search(searchWithinCommand, {}), "RV1909");
        QCOMPARE(search(searchWithinCommand, "Jonah 2:1-6; John 3"), "KJV");
        // Empties the translation again, as it was not part of the small library's record for the
        // other tests.
        countAs({});
    }

    void aNewSearchIsForWordsInTheVersesOfAllBooks()
    {
        m_program->open(kingJames);
        // Finds a box by its first entry. The entry has to exist, because the iterator is read
        // without a check.
        const auto choice = [](const QDialog& dialog, const char* first) {
            const QList<QComboBox*> boxes = dialog.findChildren<QComboBox*>();
            return *std::ranges::find(boxes, first, [](const QComboBox* box) { return box->itemText(0); });
        };
        answerDialog([choice](QDialog& dialog) {
            // A choice for this one search; the form must not bring it back the next time.
            choice(dialog, "Words In Verse")->setCurrentText("Words In Chapter");
            QTest::keyClicks(dialog.focusWidget(), "grace AND world");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchBooksCommand);
        QVERIFY(GetActiveDocument()->GetTitle().contains("anywhere in a chapter"));
        // The second passage is "john 3" typed while the keyboard was set to Greek: j, o, h, n
        // give ξ, ο, η, ν. It has to be understood all the same.
        for (const auto& [typed, range] : {std::pair("nt", "in the New Testament"), std::pair("ξοην 3", "in Jn 3")}) {
            answerDialog([choice, typed](QDialog& dialog) {
                choice(dialog, "All Books")->setEditText(typed);
                QTest::keyClicks(dialog.focusWidget(), "grace");
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            });
            m_program->commands().run(searchBooksCommand);
            const QString title = GetActiveDocument()->GetTitle();
            QVERIFY2(title.contains(range), qPrintable(title));
        }
        answerDialog([choice](QDialog& dialog) {
            // The words are kept, but the wider reach of the first search is back at the verse.
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "grace");
            QCOMPARE(choice(dialog, "Words In Verse")->currentText(), "Words In Verse");
            choice(dialog, "Text Expression")->setCurrentText("Verse Reference");
            QTest::keyClicks(dialog.focusWidget(), "John 3:16");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchBooksCommand);
        answerDialog([choice](QDialog& dialog) {
            // A reference is no text to look for. After such a search the form starts empty and
            // asks for words again.
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "");
            QCOMPARE(choice(dialog, "Text Expression")->currentText(), "Text Expression");
            dialog.reject();
        });
        m_program->commands().run(searchBooksCommand);
    }

    void aWordsBookIsSearched()
    {
        m_program->open(kingJames);
        answerDialog([](QDialog& dialog) {
            auto* const books = dialog.findChild<CLMLibrarySelectCtrl*>();
            // King James alone is ticked before the word is taken, so the second book further down
            // can only come from the word list.
            books->SetCheckedBooks({kingJames});
            const auto* const words = dialog.findChild<CLMWordListDialog*>();
            auto* const book = words->findChild<QComboBox*>();
            // Choosing the book fills languages and words at once, so Enter in the next line
            // already has a current word to take.
            book->setCurrentIndex(book->findData(int(webster)));
            QTest::keyClick(words->findChild<QLineEdit*>("start"), Qt::Key_Return);
            dialog.reject();
            QVERIFY(!dialog.findChild<QLineEdit*>()->text().isEmpty());
            // The book of the word joins those that were ticked and doesn't replace them. The
            // order is that of the library and not of the ticking.
            QCOMPARE(books->GetCheckedBooks(), std::vector({webster, kingJames}));
        });
        m_program->commands().run(searchBooksCommand);
    }

    void theFormTakesTheWordsThatNoBookHas()
    {
        m_program->open(kingJames);
        const auto type = [](const QDialog& dialog) {
            const QList<QComboBox*> boxes = dialog.findChildren<QComboBox*>();
            return *std::ranges::find(boxes, "Text Expression", [](const QComboBox* box) { return box->itemText(0); });
        };
        answerDialog([type](QDialog& dialog) {
            // A search for a reference comes first, so that the form has another kind to turn away
            // from.
            type(dialog)->setCurrentText("Verse Reference");
            QTest::keyClicks(dialog.focusWidget(), "John 3:16");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchBooksCommand);
        answerDialog([type](QDialog& dialog) {
            auto* const query = dialog.findChild<QLineEdit*>();
            // The words were handed over from outside, and they come as a phrase, whatever the
            // search before was.
            QCOMPARE(query->text(), "grace and peace");
            QCOMPARE(type(dialog)->currentText(), "Phrase");
            // Who looks for an earlier search keeps the words until he chooses it.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Down);
            QCOMPARE(query->text(), "grace and peace");
            // The open list of earlier searches has to go before the dialog is rejected.
            dialog.findChild<QComboBox*>()->hidePopup();
            dialog.reject();
        });
        // Opens the form itself, so the answer above has to be in place already.
        services().m_query->AskForSearch("grace and peace");
    }

    void notesAreFoundByTheirWords()
    {
        answerDialog([](QDialog& dialog) { dialog.reject(); });
        // Without notes there is nothing to search, and the first answer closes the message.
        m_program->commands().run(searchNotesCommand); // There are none, and the reader is told.
        // Long enough that "wisdom" at its end doesn't fit in a short preview, and with a link
        // whose target is looked for in the copy below.
        CLMNote note(
            {webster, 3},
            "<p>Happy is the man that getteth <a href=\"lm://book/default/7/3\">understanding</a>, and more so "
            "he that seeks <b>wisdom</b></p>");
        CLMNote other({henry, 1}, "Wisdom as well");
        // Belongs to section 2, before the first note's section 3, though it is stored after it.
        CLMNote later({webster, 2}, "Wisdom, written later on an earlier verse");
        QVERIFY(services().m_annotations->UpdateNote(note));
        QVERIFY(services().m_annotations->UpdateNote(later));
        QVERIFY(services().m_annotations->UpdateNote(other));

        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "wisdom");
            auto* const books = dialog.findChild<CLMLibrarySelectCtrl*>();
            // Webster and Henry, the two books that have notes.
            QCOMPARE(books->GetCheckedBooks().size(), 2);
            books->SetCheckedBooks({});
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            // With no book ticked the form stays open instead of searching nothing.
            QVERIFY(dialog.isVisible());
            books->SetCheckedBooks({webster});
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchNotesCommand);
        // Webster and its two notes. Henry's note has the word too, but his book was not ticked.
        QTRY_COMPARE(rows(GetActiveDocument()).size(), 3);
        QCOMPARE(rows(GetActiveDocument()).first(), "Webster (ZID)");
        QVERIFY(!canRun(searchWithinCommand));
        // The preview shows what was found, however far down.
        const QModelIndex first = FindDocView<CLMSearchResultView>(GetActiveDocument())->currentIndex();
        // Notes stand in the order of their places in the book and not of their writing.
        QVERIFY(first.data(ResultModel::previewRole).toString().startsWith("Wisdom, written later"));
        const QModelIndex hit = first.siblingAtRow(1);
        const QString preview = hit.data(ResultModel::previewRole).toString();
        const auto marks = hit.data(ResultModel::marksRole).value<std::vector<TextSpan>>();
        // The beginning is cut away and replaced by dots, so the found word is seen in a short
        // line.
        QVERIFY2(preview.startsWith("...") && preview.size() < 50, qPrintable(preview));
        QCOMPARE(marks.size(), 1u);
        // The marks count from the start of the shortened preview, dots included, and not from the
        // start of the note.
        QCOMPARE(preview.sliced(marks[0].begin, marks[0].end - marks[0].begin), "wisdom");
        QGuiApplication::clipboard()->clear();
        m_program->commands().run(copyResultsCommand);
        const auto copied = [] { return QGuiApplication::clipboard()->mimeData()->html(); };
        QTRY_VERIFY(!copied().isEmpty());
        QVERIFY2(copied().contains("data-lm-verse=\"lm://bcv/"), qPrintable(copied()));
        // A link inside the note keeps its own target when it is copied.
        QVERIFY2(copied().contains("data-lm-verse=\"lm://book/default/7/3\">understanding<"), qPrintable(copied()));
        // What was found is the note, and there he goes on.
        LM::CLMGlobalObjects::Instance().m_notes = std::make_shared<lmnotes::CNotesManager>(*services().m_annotations);
        m_program->commands().run(goToSourceCommand);
        QCOMPARE(GetActiveDocument()->GetBookId(), webster);
        QTRY_VERIFY(FindDocView<CLMLanternistView>(GetActiveDocument())->IsReaderInNotes());
    }

    void notesOnABookThatIsGoneAreFound()
    {
        // No book has this number. The note is still the reader's own and must be found.
        CLMNote note({BookId(999), 3}, "<p>For Saturday</p>");
        QVERIFY(services().m_annotations->UpdateNote(note));
        answerDialog([](QDialog& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "saturday");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(searchNotesCommand);
        // The title of the book is replaced by a remark, and the place has no name, hence the
        // empty row. The preview is what tells the notes apart.
        QTRY_COMPARE(rows(GetActiveDocument()), (QStringList{"A book that is not in the library", ""}));
        const QModelIndex hit = FindDocView<CLMSearchResultView>(GetActiveDocument())->currentIndex();
        QCOMPARE(hit.data(ResultModel::previewRole).toString(), "For Saturday");
        // Deleted, because another test looks at which books have notes.
        QVERIFY(services().m_annotations->DeleteNote(note));
    }

    void subjectsAreSearchedForInOneBook()
    {
        answerDialog([](QDialog& dialog) {
            // Return in an empty field is refused, so the same form takes the word afterwards.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(dialog.isVisible()); // nothing to look for
            QTest::keyClicks(dialog.focusWidget(), "grace");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(subjectSearchCommand);
        // The newest entry of the history tells from which form the search came.
        QTRY_COMPARE(services().m_searches->LoadAllParams().back().origin, SearchOrigin::SubjectDialog);
    }

    void booksAreFoundByTitleAndKind()
    {
        addLibraryUi(*m_program, services());
        const auto search = [this](const QString& title, std::function<void(QDialog&)> go) {
            // Types a title and presses Return, which searches; what is done with the result is
            // left to the caller, while the form is still open.
            answerDialog([=](QDialog& dialog) {
                auto* const field = dialog.findChild<QLineEdit*>();
                field->selectAll();
                QTest::keyClicks(field, title);
                QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
                go(dialog);
            });
            m_program->commands().run(findBookCommand);
        };
        search("no such book", [](QDialog& dialog) {
            QVERIFY(dialog.findChild<ProblemLine*>()->isVisible());
            dialog.reject();
        });
        search("355", [](QDialog& dialog) { // as the small library calls its commentary
            // The second Return opens the book that the first one has found.
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(!dialog.isVisible());
        });
        QCOMPARE(GetActiveDocument()->GetBookId(), henry);
        search("355", [](QDialog& dialog) {
            // Another way out of the same form: it leads to the book in the library and not into
            // its text, so the focus has to be inside the library.
            for (auto* const button : dialog.findChildren<QPushButton*>())
                if (button->text() == "&Go to")
                    button->click();
        });
        const auto* const library = m_program->findChild<CLMLibMan*>();
        QVERIFY(library->isAncestorOf(library->window()->focusWidget()));
        // Typing nothing leaves the field as it came up, so this shows that the last title is
        // kept.
        search("", [](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "355");
            dialog.reject();
        });
    }

    void anotherProgramGetsWhatIsChosen()
    {
        // The dialog stands by itself here, without a command of the program, and searches the one
        // book it is given.
        CLMSTSearchDialog dialog(services().m_bookCache->GetBook(kingJames));
        dialog.show();
        const auto button = [&dialog](const QString& text) {
            const QList<QPushButton*> all = dialog.findChildren<QPushButton*>();
            return *std::ranges::find(all, text, &QPushButton::text);
        };
        // There is nothing to insert until a search has found a passage.
        QVERIFY(!button("&Insert")->isEnabled());
        QTest::keyClicks(dialog.focusWidget(), "grace");
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        QTRY_VERIFY(button("&Insert")->isEnabled());
        button("&Insert")->click();
        QTRY_COMPARE(dialog.result(), int(QDialog::Accepted));
        // The first hit was current, so its verse is what the other program receives.
        QVERIFY2(dialog.GetResultHtml().contains("verse 16 of chapter 3"), qPrintable(dialog.GetResultHtml()));
    }

    void booksAreChosenByTheirFolders()
    {
        CLMLibrarySelectCtrl all(*services().m_library);
        const auto folder = [](const QTreeWidget& tree, const QString& title) {
            // Gives null when there is no such folder, and the checks below use that to show which
            // folders are absent.
            return tree.findItems(title, Qt::MatchExactly).value(0);
        };
        folder(all, "Bibles")->setCheckState(0, Qt::Checked);
        // A tick at the folder counts for the books in it.
        QCOMPARE(all.GetCheckedBooks(), std::vector({webster, kingJames}));
        all.SetCheckedBooks({webster, easton, lost});
        // The lost book is passed over without harm to the others.
        QCOMPARE(all.GetCheckedBooks(), std::vector({webster, easton}));
        // One of the two Bibles is ticked, so the folder stands between on and off.
        QCOMPARE(folder(all, "Bibles")->checkState(0), Qt::PartiallyChecked);
        // The small library has no such books, and a folder without any is not offered.
        QVERIFY(!folder(all, "PDF Books"));

        CLMNote note({henry, 1}, "On the page");
        QVERIFY(services().m_annotations->UpdateNote(note));
        // Offers only what has notes. Henry's note brings the commentaries in, and no dictionary
        // has one.
        CLMAnnotSelectCtrl noted(*services().m_library, *services().m_annotations);
        QVERIFY(folder(noted, "Commentaries"));
        QVERIFY(!folder(noted, "Dictionaries"));
    }

private:
    // Null when no search is open, which is how one test learns that its window was closed.
    CLMSearchResultDoc* searchWindow() const { return m_program->documents().find<CLMSearchResultDoc>(); }

    static QCheckBox* box(const QDialog& dialog, const QString& text)
    {
        for (auto* const box : dialog.findChildren<QCheckBox*>())
            if (box->text() == text)
                return box;
        // Null when no box has exactly this text, ampersand included; the callers use the result
        // without a check.
        return nullptr;
    }

    /// What the page beside the list answers.
    static QString ask(const CLMDocBase* document, const QString& script)
    {
        // The page answers by a callback. waitForAnswer waits for it, and no answer in time comes
        // out as an empty text, so a waiting macro simply asks again.
        const auto ask = [&](const auto& take) {
            FindDocView<CLMHtmlView>(document)->page()->runJavaScript(script, take);
        };
        return waitForAnswer<QVariant>(ask).value_or(QVariant()).toString();
    }
    static bool pageShows(const CLMDocBase* document, const QString& text)
    {
        // An empty text is part of any page and would prove nothing, so it counts as not shown.
        // The question mark in the script lets a page without a body answer nothing instead of
        // failing.
        return !text.isEmpty() && ask(document, "document.body?.innerText").contains(text);
    }
    /// The marked words, first to last.
    static QString marked(const CLMDocBase* document)
    {
        // Marked words are known by a background in their own style attribute. Without any, the
        // result is empty.
        return ask(document,
                   "[...document.querySelectorAll('*')].filter(e => /background/.test(e.getAttribute('style')))"
                   ".map(e => e.innerText).join(' ')");
    }
};

int main(int argc, char** argv)
{
    return runTest<SearchTest>(argc, argv);
}
#include "SearchTest.moc"
