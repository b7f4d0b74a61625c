/*
 * Takes Greek searches from the form to the list of hits, and checks the advice given when nothing
 * is found, on a Testament of four words written to a temporary folder. The slots run in the order
 * in which they are declared and build on each other: the first needs a library without a Greek
 * book, the second adds one and searches it, and the next ones find the earlier search in the
 * form. An answer is handed to answerDialog before the command or click that opens its dialog.
 * Hits and pages come later than the command, so they are waited for.
 */
#include "books/BookCache.h"
#include "books/BookFactory.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "dodibooks/DiriBookModule.h"
#include "dodiwriter/DodiWriter.h"
#include "kit/ProblemLine.h"
#include "search/SearchStore.h"
#include "searchui/QueryReading.h"
#include "searchui/Search.h"
#include "searchui/SearchResultView.h"
#include "searchui/SearchTextView.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "views/BookSearch.h"
#include "views/tests/ReadingDesk.h"
#include "web/tests/Answer.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QTest>

using namespace lm;

namespace
{

// Its digits hold the publisher 3F and the book 1F0 under which writeGreekTestament writes the
// file, so these numbers change together.
constexpr BookId greekTestament(0x013F01F0);

/// Verse by verse: said; having said, said; having taken.
void writeGreekTestament(const QString& folder)
{
    struct Word {
        quint16 verse;
        const char* form;
        const char* lemma;
        const char* tag;
    };
    // Verse 2 alone has λέγω as an aorist participle, and a finite form right behind it. Verse 1
    // has the finite form alone, and verse 3 a participle of another lemma, so a search that
    // ignores tag, lemma or order finds too much.
    constexpr Word words[] = {{1, "εἶπεν", "λέγω", "VIAA--3S"},
                              {2, "εἰπών", "λέγω", "VPAANM-S"},
                              {2, "εἶπεν", "λέγω", "VIAA--3S"},
                              {3, "λαβών", "λαμβάνω", "VPAANM-S"}};
    DodiWriter book({.publisher = 0x3F, .book = 0x1F0, .syncType = "verse", .title = "Greek", .translation = "GNT"});
    book.beginPage();
    book.beginSection(1, "John", {43, 1, 1});
    book.beginSection(2, "John 1", {43, 1, 1});
    for (quint16 verse = 0; const Word& word : words) {
        // exchange stores the new number and gives back the old one. Verses 1, 2, 2, 3 after the
        // starting 0 thus begin three sections, and both words of verse 2 stand in one.
        if (std::exchange(verse, word.verse) != word.verse)
            book.beginSection(3, QStringLiteral("John 1:%1").arg(word.verse), {43, 1, word.verse});
        book.greekWord(word.form, word.lemma, word.tag);
        book.text(". ");
    }
    book.write(folder);
}

void click(QWidget& parent, const QString& text)
{
    // The text has to match whole, with its ampersand. Hidden buttons are passed over, as those on
    // other tabs or pages may have the same text.
    for (auto* const button : parent.findChildren<QAbstractButton*>())
        if (button->isVisible() && button->text() == text)
            return button->click();
    // Ends this helper alone: the test is marked as failed but goes on behind the call.
    QFAIL(qPrintable("no button " + text));
}

/// The places that the newest search has found.
QStringList found()
{
    const auto* const list = FindDocView<CLMSearchResultView>(GetActiveDocument());
    QStringList places;
    // Without a list the answer is empty rather than a crash, so QTRY_COMPARE can ask again until
    // the search has its window.
    if (!list)
        return places;
    // Only the first book of the list is read, which is enough while one Greek book is searched.
    const QModelIndex book = list->model()->index(0, 0);
    for (int hit = 0; hit < list->model()->rowCount(book); ++hit)
        places += list->model()->index(hit, 0, book).data().toString();
    return places;
}

} // namespace

class GreekSearchTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // Settings come first, then the desk, then the kind of book and last the program, since
        // each step uses what the ones before have put in place.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        m_library = std::make_unique<ReadingDesk>();
        LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
        // The last member looks up other books, and here it finds none.
        const CLMDiriBookModule::Program program{*services.m_searches, *services.m_bookMap,
                                                 [](BookId) { return CLMBookPtr(); }};
        // Books are told apart by their file name, so the record added later has to point to a
        // "book.dat". The program is captured by value, because the factory calls this after the
        // method has returned.
        services.m_bookFactory->AddKind("book.dat", [program] { return std::make_shared<CLMDiriBookModule>(program); });
        m_program = std::make_unique<Program>();
        addSearch(*m_program);
    }
    void cleanupTestCase()
    {
        // In the reverse order of their making, so the window is gone before the desk under it.
        m_program.reset();
        m_library.reset();
    }

    void theReaderIsToldWhichBookIsMissing()
    {
        // No tabs means that this is not the search form. It works only as long as the Testament
        // has not been added, so this test stays first.
        answerDialog([](QDialog& dialog) {
            QVERIFY(!dialog.findChild<QTabWidget*>());
            dialog.reject();
        });
        m_program->commands().run(greekSearchCommand);
    }

    void aFormIsPutTogetherByTickingBoxes()
    {
        writeGreekTestament(m_folder.path());
        LMLibrary::_sBook record;
        record.BOOKID = greekTestament;
        record.CATEGORY = ebcBibles;
        record.TITLE = "Greek";
        record.LOCATION = m_folder.filePath("book.dat");
        QVERIFY(LM::services().m_library->AddBook(record));

        answerDialog([](QDialog& dialog) {
            // Latin letters become Greek ones in the field that was used last, and write over what is selected there.
            auto* const query = dialog.findChild<QLineEdit*>();
            // With a space at the end the tag stands for a word of its own, "N"; behind a word it
            // is joined by a colon, as in "λεγω:VPA" below.
            query->setText("ἐν ὁ "); // the form of the next word
            // Set up inside the first answer, because the click on the next line opens the second
            // dialog while the first is still open.
            answerDialog([](QDialog& tags) { tags.accept(); });
            click(dialog, "Friberg T&ag...");
            QCOMPARE(query->text(), "ἐν ὁ N");
            query->setText("λόγος");
            // The selected word has to give way to what is typed in the other field, although that
            // field has the focus by then.
            query->selectAll();
            dialog.findChild<QTabWidget*>()->setCurrentIndex(1);
            auto* const latin = dialog.findChild<QLineEdit*>("latin");
            latin->setFocus();
            // The s at the end of the word becomes ς and not σ.
            QTest::keyClicks(latin, "logos");
            QCOMPARE(query->text(), "λογος");
            latin->selectAll();
            // A slip is typed and taken back: x goes, w becomes ω, and the Greek word has to
            // follow both steps.
            QTest::keyClicks(latin, "legx");
            QTest::keyClick(latin, Qt::Key_Backspace);
            QTest::keyClicks(latin, "w");
            QCOMPARE(query->text(), "λεγω");
            // AND is an operator and stays Latin, while the unfinished AN is still taken for Greek
            // capitals.
            QTest::keyClicks(latin, " AND AN");
            QCOMPARE(query->text(), "λεγω AND ΑΝ");
            // " AND AN" has seven characters, so seven steps back leave λεγω.
            for (int i = 0; i < 7; ++i)
                QTest::keyClick(latin, Qt::Key_Backspace);
            QCOMPARE(query->text(), "λεγω");

            // Each click adds a letter: V for the verb, P for the participle, A for the aorist.
            answerDialog([](QDialog& tags) {
                click(tags, "&Verb");
                click(tags, "Participle");
                click(tags, "Aorist");
                QTest::keyClick(tags.focusWidget(), Qt::Key_Return);
            });
            click(dialog, "Friberg T&ag...");
            QCOMPARE(query->text(), "λεγω:VPA");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(greekSearchCommand);
        // Verse 2 is found by εἰπών, whose lemma is λέγω, although the query has no accents.
        QTRY_COMPARE(found(), QStringList({"John 1:2"}));
    }

    void aWordIsChosenFromTheBook()
    {
        answerDialog([](QDialog& dialog) {
            auto* const query = dialog.findChild<QLineEdit*>();
            // The query of the test before, which the form has kept.
            QCOMPARE(query->text(), "λεγω:VPA");
            // The last search is selected, so the first word takes its place, whatever was ticked before.
            dialog.findChild<QCheckBox*>()->setFocus();
            auto* const start = dialog.findChild<QLineEdit*>("start");
            // The first round replaces the old search, the second adds to the word that the first
            // has left.
            for (const char* const words : {"λαμβάνω", "λαμβάνω λαμβάνω"}) {
                start->setFocus();
                start->selectAll();
                // "la" is heard as λα and leads to λαμβάνω, and Enter takes the current row.
                QTest::keyClicks(start, "la");
                QTest::keyClick(start, Qt::Key_Return);
                QCOMPARE(query->text(), words);
            }
            // Who comes by to hear what he has so far loses none of it.
            dialog.findChild<QCheckBox*>()->setFocus();
            // Arriving by Tab selects the whole text. That selection must not count as a wish to
            // replace it, so the next word is added as the third.
            query->setFocus(Qt::TabFocusReason);
            QVERIFY(query->hasSelectedText());
            start->setFocus();
            QTest::keyClick(start, Qt::Key_Return);
            QCOMPARE(query->text(), "λαμβάνω λαμβάνω λαμβάνω");
            query->setText("λόγος OR (logos)"); // Latin letters are tags here
            QTest::keyClick(query, Qt::Key_Return);
            // Still open, so the query was refused and not searched.
            QVERIFY(dialog.isVisible());
            // The start field still says "la", so Enter alone takes the first fitting word of
            // whichever list is shown.
            const auto choose = [&] {
                query->clear();
                QTest::keyClick(start, Qt::Key_Return);
                return query->text();
            };
            QCOMPARE(choose(), "λαμβάνω"); // a form is no lemma
            // Unticks the box, and the list changes from lemmas to the forms in the text; of these
            // λαβών is the one that begins with "la".
            click(dialog, "Search &Lemma");
            QCOMPARE(choose(), "λαβών");
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        m_program->commands().run(greekSearchCommand);
        QTRY_COMPARE(found(), QStringList({"John 1:3"}));
    }

    void formsAreFoundInARow()
    {
        answerDialog([](QDialog& dialog) {
            auto* const query = dialog.findChild<QLineEdit*>();
            auto* const problem = dialog.findChild<ProblemLine*>();
            // A small "and" is no operator, and the message names the one in capitals.
            query->setText("λέγω and λαμβάνω");
            QTest::keyClick(query, Qt::Key_Return);
            QVERIFY(problem->findChild<QLabel*>("problem")->text().contains("AND"));
            click(dialog, "Search &whole phrase");
            click(dialog, "Search &Lemma");
            // Changing what is searched for takes the old message away.
            QVERIFY(!problem->isVisible());
            // A participle of a lemma with λ, then an indicative of λέγω right behind it. In verse
            // 2 εἰπών εἶπεν fits; in verse 3 nothing follows λαβών.
            query->setText("λ*:VPA λέγω:VI");
            QTest::keyClick(query, Qt::Key_Return);
        });
        m_program->commands().run(greekSearchCommand);
        QTRY_COMPARE(found(), QStringList({"John 1:2"}));
        QVERIFY(GetActiveDocument()->GetTitle().contains("in a row"));
        answerDialog([](QDialog& dialog) {
            // The entry shown in the list says how the search was made, while the text it gives to
            // the field is the bare query.
            const auto* const earlier = dialog.findChild<QComboBox*>();
            QVERIFY(earlier->model()->index(0, 0).data().toString().contains("in a row"));
            QCOMPARE(earlier->itemText(0), dialog.findChild<QLineEdit*>()->text());
            dialog.reject();
        });
        m_program->commands().run(greekSearchCommand);
    }

    void whoFindsNothingIsToldHowToWriteGreek()
    {
        // Latin letters for a Greek word find nothing, and the page names the Greek spelling.
        SearchWord("labon", {greekTestament});
        // Hands the callback on to the page, which gives its text later; waitForAnswer turns that
        // into a value, or nothing when none comes.
        const auto read = [](const auto& take) {
            FindDocView<CLMSearchTextView>(GetActiveDocument())->page()->toPlainText(take);
        };
        QTRY_VERIFY(waitForAnswer<QString>(read).value_or(QString()).contains("λαβών"));

        const LM::CLMGlobalObjects& services = LM::services();
        // The request is changed step by step from here on, and what an earlier step has set still
        // holds in the later ones, until it is emptied below.
        CLMSearchParams request;
        request.kind = SearchKind::Greek;
        request.lemma = true;
        // A genitive, which can't be found among lemmas.
        request.AdjustDiacritics("λόγου");
        request.Prepare(*services.m_bookMap, "KJV");
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).startsWith("A lemma is"));
        // The narrow range now outweighs the advice about the lemma.
        request.range = "Jude";
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("only in Jude"));
        request.diacritics = true; // the likelier reason
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("accents"));
        request.diacritics = false;
        // A tag pattern. The range is still Jude, and the advice about deponent verbs is given all
        // the same.
        request.AdjustDiacritics("V??D");
        request.Prepare(*services.m_bookMap, "KJV");
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("deponent"));
        request.kind = SearchKind::References;
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("longer passage"));

        request = {};
        request.kind = SearchKind::Greek;
        request.AdjustDiacritics("λαμβάνω");
        request.Prepare(*services.m_bookMap, "KJV");
        // λαμβάνω is in the book as a lemma but not as a form, so ticking the box would find it.
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("tick \"Search Lemma\""));
        // "Search whole phrase" stays ticked for days.
        request.kind = SearchKind::GreekPhrase;
        request.lemma = true;
        request.AdjustDiacritics("λαμβάνω λαβών");
        request.Prepare(*services.m_bookMap, "KJV");
        // One word of the two is a lemma and the other a form, and the advice names the form.
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("find λαβών as it stands"));
        request.AdjustDiacritics("λαμβάνω AND λόγος");
        QCOMPARE(PrepareSearch(request), SearchError::None);
        // With AND between the words it is no longer a phrase, yet the kind stays as ticked for
        // the next query.
        QVERIFY(!request.IsPhrase());
        QCOMPARE(request.kind, SearchKind::GreekPhrase);
        request.lemma = false;
        request.kind = SearchKind::Phrase;
        request.AdjustDiacritics("Who is my neighbour?");
        request.Prepare(*services.m_bookMap, "KJV");
        // In a query ? stands for one letter, so "neighbour?" asks for a longer word than the one
        // meant.
        QVERIFY(adviseAfter(request, *services.m_library, *services.m_bookCache).contains("question mark"));

        SearchWord("G25", {greekTestament});
        QTRY_VERIFY(waitForAnswer<QString>(read).value_or(QString()).contains("no Strong's numbers"));
    }

private:
    // Declared first and so destroyed last: the folder with the book outlives the library that
    // reads it.
    QTemporaryDir m_folder;
    std::unique_ptr<ReadingDesk> m_library;
    std::unique_ptr<Program> m_program;
};

int main(int argc, char** argv)
{
    return runTest<GreekSearchTest>(argc, argv);
}
#include "GreekSearchTest.moc"
