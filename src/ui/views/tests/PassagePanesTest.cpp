/*
 * Checks the panes that follow the verse being read: the commentary pane with its tabs and page,
 * and the base class lm::PassagePane through small subclasses that note what showPassage()
 * receives. Places reach the panes by the global sync object, by the verseRead event or through a
 * Bible that moves, and the tests then look at the tabs, the address of the page or the noted
 * values. Each test makes its own desk before its program, so the program is gone before the desk.
 */
#include "ReadingDesk.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "views/BookDoc.h"
#include "views/panes/CommentaryPane.h"
#include "web/HtmlCtrl.h"
#include "zidwriter/ZidWriter.h"

#include <QTabBar>
#include <QtTest>

namespace
{

// Without a translation the numbers stand by themselves; the tests that compare numberings name
// one.
CLMLocationPtr verse(std::uint32_t book, std::uint32_t chapter, std::uint32_t number, const char* translation = "")
{
    const BCV place(book, chapter, number, translation);
    return std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(place));
}

// Announces a place through the sync object directly, with no book window taking part.
void goTo(const CLMLocationPtr& place)
{
    LM::services().m_syncObject->SyncLocation(place);
}

} // namespace

/// Panes that tell about the verse that is being read.
class PassagePanesTest : public QObject
{
    Q_OBJECT

private slots:
    void commentariesFollowTheReader()
    {
        ReadingDesk desk;
        Program program;
        lm::addCommentaryPane(program);
        // The Bible is at John 3:16 before the pane is shown, so the pane has to find out by
        // itself where the reader is.
        program.open(kingJames)->OnSync(verse(43, 3, 16), true);
        program.showPane(lm::commentaryPane);

        QWidget* const pane = program.pane(lm::commentaryPane)->widget();
        const auto* const tabs = pane->findChild<QTabBar*>();
        auto* const page = pane->findChild<CLMHtmlCtrl*>();
        QCOMPARE(tabs->count(), 1);
        const std::string first = page->GetURL();

        // A reference made of a word names no verse. The pane keeps what it shows, unlike for a
        // verse on which no commentary speaks, where the tab goes away.
        goTo(std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(QStringLiteral("Grace"))));
        QCOMPARE(tabs->count(), 1);
        goTo(verse(66, 1, 1));
        QCOMPARE(tabs->count(), 0);

        // While it isn't seen it loads nothing.
        program.showPane(lm::commentaryPane, false);
        // There is a commentary on this chapter, but the tab may come only when the pane is shown
        // again and catches up.
        goTo(verse(43, 4, 1));
        QCOMPARE(tabs->count(), 0);
        program.showPane(lm::commentaryPane);
        QCOMPARE(tabs->count(), 1);
        QTRY_VERIFY(page->GetURL() != first);

        // Who only reads on finds a text on several verses where he has scrolled it.
        QTRY_VERIFY(!page->IsLoading());
        // Reading on from 4:1 to 4:2 must not load the page again, while going to 4:3 by goTo()
        // does.
        emit LM::services().m_events->verseRead(BCV(43, 4, 2), nullptr, false);
        QVERIFY(!page->IsLoading());
        goTo(verse(43, 4, 3));
        QVERIFY(page->IsLoading());

        // Reading on isn't ignored altogether: at a verse without a commentary the tab goes away
        // this way too.
        emit LM::services().m_events->verseRead(BCV(66, 1, 1), nullptr, false);
        QCOMPARE(tabs->count(), 0);
    }

    void theChosenCommentaryIsInFront()
    {
        ReadingDesk desk;
        // Starts with fresh settings, so a commentary chosen earlier can't decide which tab is in
        // front.
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        QTemporaryDir folder;
        LMLibrary::_sBook other = *LM::services().m_library->FindBook(henry);
        // Copied from Henry's record, so the key is cleared and the id changed to make it a book
        // of its own.
        other.PKID = 0;
        other.BOOKID = lm::BookId(henry + 1);
        other.TITLE = "Other";
        other.LOCATION = folder.filePath("other.zid");
        lm::ZidWriter book({.id = other.BOOKID, .title = "Other", .category = "Commentaries", .syncType = "verse"});
        book.beginNode({.level = 0, .title = "Other", .startsPage = true});
        // The written file counts the books differently: what is 61 here is 43 in verse().
        constexpr std::uint8_t john = 61;
        // Only these two chapters are covered, so going to 66, 1, 1 takes away both tabs.
        for (const std::uint8_t chapter : {3, 4})
            book.beginNode({.level = 1, .sync = {john, chapter}, .startsPage = true});
        book.write(other.LOCATION);
        QVERIFY(LM::services().m_library->AddBook(other));
        int chosen = 0;
        // The first round chooses a tab. The second has a new program with the same settings and
        // must find that choice without choosing again.
        for (const bool isRestarted : {false, true}) {
            Program program;
            lm::addCommentaryPane(program);
            program.open(kingJames)->OnSync(verse(43, 3, 16), true);
            program.showPane(lm::commentaryPane);
            auto* const tabs = program.pane(lm::commentaryPane)->widget()->findChild<QTabBar*>();
            QCOMPARE(tabs->count(), 2);
            QVERIFY(tabs->tabText(0) < tabs->tabText(1)); // as in the library
            if (!isRestarted)
                tabs->setCurrentIndex(chosen = 1 - tabs->currentIndex());
            goTo(verse(66, 1, 1)); // of which none speaks
            // The tabs were removed by the step before and are made anew, and the chosen one must
            // be in front again.
            goTo(verse(43, 4, 1));
            QCOMPARE(tabs->currentIndex(), chosen);
        }
    }

    void aCommentaryIsAboutTheBibleInFront()
    {
        ReadingDesk desk;
        Program program;
        lm::addCommentaryPane(program);
        program.open(kingJames)->OnSync(verse(43, 3, 16), true);
        program.showPane(lm::commentaryPane);
        const auto* const page = program.pane(lm::commentaryPane)->widget()->findChild<CLMHtmlCtrl*>();
        const std::string before = page->GetURL();
        // The first Bible stays open at chapter 3. The page has to change because the Bible now in
        // front is at chapter 4.
        program.open(webster)->OnSync(verse(43, 4, 1), true);
        QTRY_VERIFY(page->GetURL() != before);
    }

    void theSameNumbersMayBeAnotherVerse()
    {
        ReadingDesk desk;
        // Counts the calls only, to show when the base class takes a place for a new one.
        struct Pane : lm::PassagePane {
            void showPassage(const std::shared_ptr<CLMBookLocation>&) override { ++shown; }
            int shown = 0;
        } pane;
        pane.show();
        goTo(verse(32, 2, 1, "KJV"));
        goTo(verse(32, 2, 2, "RV1909")); // the same
        QCOMPARE(pane.shown, 1);
        // The numbers equal those of the first place, but in this translation they mean another
        // verse, so the pane is told again. Comparing numbers alone would leave the count at 1.
        goTo(verse(32, 2, 1, "RV1909"));
        QCOMPARE(pane.shown, 2);
        // Places of other kinds must be turned into a passage too, each for one more call.
        goTo(std::make_shared<CLMParallelLocation>(BCV(43, 3, 16)));
        QCOMPARE(pane.shown, 3);
        goTo(std::make_shared<CLMDrpRangeLocation>(std::vector{BCVRange{BCV(19, 9, 1), BCV(19, 9, 20)}}, lm::BookId()));
        QCOMPARE(pane.shown, 4);
    }

    void notesAndBookmarksLeadToPassages()
    {
        ReadingDesk desk;
        Program program;
        struct Pane : lm::PassagePane {
            void showPassage(const std::shared_ptr<CLMBookLocation>& place) override
            {
                // Of a range only the chapter of the first verse is kept.
                chapter = place->GetReference()->GetRange().start.c;
            }
            std::uint32_t chapter = 0;
        } pane;
        pane.show();
        CLMBookDoc* const bible = program.open(kingJames);
        const auto structure = bible->GetBook()->GetStructure();
        // Chapter 4 comes first, so each step changes the value, from 0 to 4 and from 4 to 3, and
        // an old one can't pass.
        for (const std::uint32_t chapter : {4, 3}) {
            const auto key = structure->FindKey(CLMBookReference(BCV(43, chapter, 1)), true);
            // This location holds a book and a key within it, not a reference. The pane can name
            // the chapter only if the key is translated back into a passage.
            QVERIFY(GoToPlace(std::make_shared<CLMBookLocation>(*bible->GetBookId(), *key)));
            QTRY_COMPARE(pane.chapter, chapter);
        }
    }
};

int main(int argc, char** argv)
{
    return runTest<PassagePanesTest>(argc, argv);
}
#include "PassagePanesTest.moc"
