#include "ReadingDesk.h"

#include "books/parallel/GospelList.h"
#include "books/parallel/ParallelBook.h"
#include "books/parallel/ParallelBookFile.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "shell/StudyView.h"
#include "userdata/AnnotationStore.h"
#include "views/BookDoc.h"
#include "views/QuickFind.h"
#include "views/parallel/ParaDoc.h"
#include "words/SearchRuns.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTest>

namespace
{

constexpr int green = 463, hugeSize = 168; // commands

class NoRuns : public lm::SearchRuns
{
public:
    std::optional<CLMSearchParams> request(lm::RunKey) const override { return {}; }
    std::vector<std::int32_t> sectionHits(lm::RunKey, lm::BookId, std::int32_t) const override { return {}; }
} const noRuns;

} // namespace

/// Books in the main window, as the reader uses them.
class BookDocTest : public DeskTest
{
    Q_OBJECT

private slots:
    void aTypedPassageMovesEveryWindowInItsOwnWay()
    {
        CLMBookDoc* const dictionary = m_program->open(easton);
        CLMBookDoc* const commentary = m_program->open(henry);
        CLMBookDoc* const second = m_program->open(webster);
        CLMBookDoc* const first = m_program->open(kingJames);
        second->SetSyncEnabled(false);
        first->SetSyncEnabled(false); // he types for the one in front

        QVERIFY(QuickFind("John 3:16"));
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");
        QCOMPARE(second->GetTitle(), "WBS");
        QTRY_VERIFY(pageText(*first).contains("KJV verse 16 of chapter 3"));

        // Pages behind others wait until they are seen.
        QVERIFY(!pageText(*commentary).contains("chapter"));
        m_program->documents().activate(commentary);
        QTRY_VERIFY(pageText(*commentary).contains("On chapter 3"));

        m_program->documents().activate(dictionary);
        QVERIFY(QuickFind("love"));
        QTRY_VERIFY(pageText(*dictionary).contains("What Love means"));
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");

        CLMHistoryManager& history = *LM::services().m_history;
        QCOMPARE(history.GetEvents().back().m_address, "love");
        const CLMHistoryEvent passage = *(history.GetEvents().end() - 2);
        QCOMPARE(passage.m_address, "John 3:16");
        first->GoToSection(0);
        QVERIFY(history.ReplayEvent(passage.m_lSequence));
        QCOMPARE(GetActiveDocument(), first);
        QCOMPARE(first->GetTitle(), "KJV - Jn 3:16");
    }

    void aPlaceComesToSightInTheBookThatHasIt()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        CLMBookDoc* const dictionary = m_program->open(easton);
        QVERIFY(QuickFind("jn 3,16"));
        QCOMPARE(GetActiveDocument(), bible);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");

        // The active one, too, when it lies behind another.
        m_program->dockView(bible);
        m_program->dockView(dictionary);
        m_program->tabifyDockWidget(dockOf(*bible), dockOf(*dictionary));
        m_program->documents().activate(bible);
        dockOf(*dictionary)->raise();
        QTRY_VERIFY(!lm::isInSight(*bible->GetMainView()));
        QVERIFY(QuickFind("John 4:2"));
        QTRY_VERIFY(lm::isInSight(*bible->GetMainView()));
    }

    /// As happens while other windows find their places.
    void aSqueezedPageStaysAtItsVerse()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        QWidget* const page = FindDocView<CLMView>(bible);
        page->setFixedWidth(0);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*bible).contains("KJV verse 16"));
        for (const int width : {99, 440}) {
            page->setFixedWidth(width);
            QTest::qWait(250);
            QCOMPARE(bible->GetTitle(), "KJV - Jn 3:16");
        }
    }

    void aPassageThatDoesNotExistIsNotFound()
    {
        m_program->open(kingJames);
        answerDialog([](QDialog& dialog) { dialog.accept(); });
        QVERIFY(!QuickFind("John 99:99"));
        QVERIFY(QuickFind("John 3:30-40"));
    }

    void aBookWithoutSectionsOpens()
    {
        QTemporaryDir folder;
        const LMUserBook::CSummaryInfo header(folder.path());
        auto book = header;
        book.SetBookName("Thoughts");
        book.SetUserBookType(LMUserBook::Organisation::None);
        book.SetBookId(lm::BookId(0xFF0001));
        LMUserBook::CreateUserBook(header);
        LM::CLMGlobalObjects::Instance().m_bookFactory->AddKind("KD4.udf",
                                                                [] { return std::make_shared<CLMUserBook>(noRuns); });
        auto* const document = dynamic_cast<CLMBookDoc*>(OpenDocumentFile(header.GetDatabasePath()));
        QVERIFY(document);
        for (const int command : {lm::nextChapterCommand, lm::previousSectionCommand, lm::backCommand})
            m_program->commands().run(command);
        QCOMPARE(document->GetTitle(), "Thoughts");
    }

    void booksStandSideBySide()
    {
        QTemporaryDir folder;
        auto& services = LM::CLMGlobalObjects::Instance();
        services.m_gospels = std::make_shared<CLMGospelList>(*services.m_bookCache, *services.m_bookMap);
        services.m_bookFactory->AddKind(".lmp", [&services] {
            return std::make_shared<CLMParallelBook>(*services.m_bookCache, *services.m_gospels);
        });
        CLMParallelBookFile file(folder.filePath("both.lmp"));
        file.SetDescriptor({"Both", ParallelBibles, 77});
        file.SetSettings({{kingJames}});
        QVERIFY(file.Save());

        CLMBookDoc* const bible = m_program->open(kingJames);
        QVERIFY(QuickFind("John 3:2"));
        auto* const parallel = dynamic_cast<CLMParaDoc*>(OpenDocumentFile(file.GetFileName()));
        QVERIFY(parallel);
        QTRY_COMPARE(parallel->GetCurrentBCV(), BCV(43, 3, 2, "KJV")); // where the reader was
        QTRY_VERIFY(m_program->commands().action(lm::nextSectionCommand)->isEnabled());
        m_program->commands().run(lm::nextSectionCommand);
        QCOMPARE(parallel->GetTitle(), "Parallel Bibles : Jn 3:3");
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:3");
        QVERIFY(QuickFind("John 4:1"));
        QCOMPARE(parallel->GetTitle(), "Parallel Bibles : Jn 4:1");
        m_program->commands().run(lm::horizontalLayoutCommand);
        QVERIFY(file.Load());
        QCOMPARE(file.GetSettings().m_layout.m_value, ParallelList);
    }

    void backAndForwardRetraceTheWay()
    {
        CLMBookDoc* const other = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        for (const char* chapter : {"3", "4"}) {
            QVERIFY(QuickFind(QString("John %1:2").arg(chapter)));
            QTRY_VERIFY(pageText(*bible).contains(QString("Chapter ") + chapter));
        }
        lm::Commands& commands = m_program->commands();
        commands.run(lm::backCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 3:2");
        QCOMPARE(other->GetTitle(), "WBS - Jn 3:2");
        commands.run(lm::forwardCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:2");
        commands.run(lm::forwardCommand);
        QCOMPARE(bible->GetTitle(), "KJV - Jn 4:2");
        commands.run(lm::previousChapterCommand);
        QCOMPARE(other->GetTitle(), "WBS - Jn 3:1");
    }

    void aStudyViewShowsTheSameLines()
    {
        m_program->open(kingJames)->ShowLocation(verse(3, 1));
        const auto view = [this] { return FindDocView<CLMView>(m_program->documents().active()); };
        QTRY_VERIFY(pageText(*m_program->open(kingJames)).contains("chapter 3"));
        askPage(*m_program->open(kingJames), "window.scrollTo(0, 400)");
        QTRY_VERIFY(!view()->GetReadingPlace().empty());
        const std::int32_t section = view()->GetSection();
        const std::string place = view()->GetReadingPlace();

        CLMStudyView study;
        study.Capture(*m_program);
        QStringList problems;
        QVERIFY(study.Apply(*m_program, problems));
        QCOMPARE(view()->GetSection(), section);
        QTRY_COMPARE(askPage(*m_program->open(kingJames), "readingPlace").toString().toStdString(), place);
    }

    void followsAsTheUserWishes_data()
    {
        QTest::addColumn<int>("mode");
        QTest::addColumn<bool>("own");
        QTest::addColumn<bool>("follows");
        QTest::newRow("individual, on") << 0 << true << true;
        QTest::newRow("individual, off") << 0 << false << false;
        QTest::newRow("all") << 1 << false << true;
        QTest::newRow("none") << 2 << true << false;
    }
    void followsAsTheUserWishes()
    {
        QFETCH(int, mode);
        QFETCH(bool, own);
        QFETCH(bool, follows);
        CLMBookDoc* const follower = m_program->open(webster);
        m_program->open(kingJames)->ShowLocation(verse(3, 16));
        follower->SetSyncEnabled(own);
        SetGlobalSyncMode(SyncMode(mode));
        m_program->commands().run(lm::nextSectionCommand);
        QCOMPARE(follower->GetTitle(), follows ? "WBS - Jn 3:17" : "WBS");
    }

    void highlightsShowInEveryWindowAtOnce()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 16));
        auto* const again = static_cast<CLMBookDoc*>(OpenDocumentFile(bible->GetPathName()));
        again->ShowLocation(verse(3, 1));
        m_program->tabs().MoveToNewWorkspace(again->GetMainView(), 1);
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        QTRY_VERIFY(pageText(*again).contains("chapter 3"));

        m_program->documents().activate(bible);
        askPage(*bible, "document.getSelection().selectAllChildren(document.getElementById('BookView'))");
        QTRY_VERIFY(FindDocView<CLMView>(bible)->HtmlHasTextSelection());
        m_program->commands().run(green);
        const QString colour =
            "getComputedStyle(document.querySelector('.highlight') ?? document.body).backgroundColor";
        QTRY_COMPARE(askPage(*bible, colour).toString(), "rgb(158, 255, 158)");
        QTRY_COMPARE(askPage(*again, colour).toString(), "rgb(158, 255, 158)");

        askPage(*bible, "document.getSelection().selectAllChildren(document.getElementById('BookView'))");
        QTRY_VERIFY(FindDocView<CLMView>(bible)->CanDeleteHighlight());
        m_program->commands().run(lm::deleteHighlightCommand);
        QTRY_VERIFY(askPage(*again, "document.querySelector('.highlight') === null").toBool());
    }

    void aBookmarkIsMadeChangedAndRemoved()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(4, 2));
        QTRY_VERIFY(pageText(*bible).contains("chapter 4"));

        answerDialog([](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "John 4:2");
            dialog.findChild<QPlainTextEdit*>()->setPlainText("At the well");
            dialog.accept();
        });
        m_program->commands().run(lm::addBookmarkCommand);
        const CLMAnnotationStore& store = *LM::services().m_annotations;
        QTRY_COMPARE(store.FindBookmarks("At the well").size(), size_t(1));
        QTRY_COMPARE(askPage(*bible, ribbons).toInt(), 1);

        CLMView& view = *FindDocView<CLMView>(bible);
        const std::int32_t id = view.GetBookmarks().front().id;
        answerDialog([](QDialog& dialog) { dialog.reject(); });
        QVERIFY(!view.DeleteBookmark(id));
        answerDialog([](QDialog& dialog) { dialog.done(lm::idYes); });
        QVERIFY(view.DeleteBookmark(id));
        QTRY_COMPARE(askPage(*bible, ribbons).toInt(), 0);
    }

    void theMenuOfAVerseProposesThatVerse()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(verse(3, 16));
        const auto key = bible->GetBook()->GetStructure()->FindKey(CLMBookReference(BCV(43, 4, 2)), true);
        emit FindDocView<CLMView>(bible)->verseMenuRequested(key.value());
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        QVERIFY(menu && captions(*menu).contains("Send Passage..."));
        menu->close();
        answerDialog([](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLineEdit*>()->text(), "John 4:2");
            dialog.reject();
        });
        m_program->commands().run(lm::sendVersesCommand);
    }

    void theMenuFitsWhatIsUnderThePointer()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        m_program->commands().add(lm::searchForCommand, "Search for");
        m_program->commands().add(lm::searchBibleCommand, "Search whole Bible");
        QTRY_VERIFY(askPage(*bible, "external.SetHitInfo?.({word: 'loved'})").toBool());
        QMenu ofWord;
        QVERIFY(bible->BuildContextMenu(ofWord));
        const QStringList word = captions(ofWord);
        QCOMPARE(word.first(), "Search for \"loved\"");
        QVERIFY(word.contains("Quick Define \"loved\""));
        QVERIFY(word.contains("Bible View"));
        QVERIFY(!word.contains("Morphological Information"));
        QVERIFY(!word.contains("")); // commands that nobody answers are left out
    }

    void fontsChangeInEveryWindowAtOnce()
    {
        CLMBookDoc* const behind = m_program->open(henry);
        CLMBookDoc* const beside = m_program->open(webster);
        CLMBookDoc* const bible = m_program->open(kingJames);
        m_program->tabs().MoveToNewWorkspace(bible->GetMainView(), 1);
        QVERIFY(QuickFind("John 3:16"));
        QTRY_VERIFY(pageText(*beside).contains("chapter 3"));

        const QString size = "parseFloat(getComputedStyle(document.querySelector('#BookView span span')).fontSize)";
        const double before = askPage(*beside, size).toDouble();
        m_program->commands().run(hugeSize);
        QTRY_VERIFY(askPage(*beside, size).toDouble() > before);
        QTRY_VERIFY(askPage(*bible, size).toDouble() > before);
        m_program->documents().activate(behind);
        QTRY_VERIFY(askPage(*behind, size).toDouble() > before);
        QVERIFY(m_program->commands().action(hugeSize)->isChecked());
    }

private:
    static QDockWidget* dockOf(const CLMBookDoc& document)
    {
        return qobject_cast<QDockWidget*>(document.GetMainView()->parent());
    }

    static constexpr const char* ribbons = "document.querySelectorAll('.bookmark').length";

    static QStringList captions(const QMenu& menu)
    {
        QStringList texts;
        for (const QAction* const action : menu.actions())
            if (!action->isSeparator() && action->isVisible())
                texts += action->text();
        return texts;
    }
    static CLMLocationPtr verse(std::uint32_t chapter, std::uint32_t verse)
    {
        return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(BCV(43, chapter, verse)));
    }
};

int main(int argc, char** argv)
{
    return runTest<BookDocTest>(argc, argv);
}
#include "BookDocTest.moc"
