/*
 * Puts the information pane into a real main window, gives it addresses of verses and words, and
 * checks which tab, title and pages follow. A stand-alone page handler answers the web view and
 * notes each content address, so a test can tell a tab that is merely selected from one that has
 * loaded. The services borrow the fixture's small library and have to be set before a window is
 * made, since its constructor uses them. Each test makes its own window, and a word shown in one
 * can come back in the next.
 */
#include "SmallLibrary.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/InternalUrl.h"
#include "locations/Versification.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "shell/MainWindow.h"
#include "shell/SyncObject.h"
#include "views/information/InfoPane.h"
#include "web/WebScheme.h"

#include <QApplication>
#include <QTabBar>
#include <QtTest>

namespace
{

/// Remembers what the pane asked for.
class AskedPages : public ILMProtocolHandler
{
public:
    CLMMemBufPtr GetPage(std::string_view url) override
    {
        const QString address = QString::fromUtf8(url.data(), url.size());
        if (address.startsWith("lm://internal/"))
            return nullptr;
        asked += address;
        return std::make_shared<CLMMemBuf>("<html><body>What it means</body></html>");
    }

    QStringList asked;
};

struct Program : lm::MainWindow {
    Program()
        : MainWindow(*LM::services().m_syncObject)
    {
        lm::addInformationPane(*this);
        resize(900, 600);
        show();
    }

    // The tests call this before they ask for tabs() or shownTab(), which reach into the pane's
    // widget.
    CLMInfoPane* openPane()
    {
        showPane(CLMInfoPane::paneId);
        return static_cast<CLMInfoPane*>(pane(CLMInfoPane::paneId)->widget());
    }
    QTabBar* tabs() { return pane(CLMInfoPane::paneId)->widget()->findChild<QTabBar*>(); }
    QString shownTab() { return tabs()->tabText(tabs()->currentIndex()); }
};

std::string passage(std::uint32_t book, std::uint32_t verse)
{
    return MakeBcvUrl({}, {BCV(book, 1, verse), {}}, "");
}

} // namespace

class InfoPaneTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        LM::CLMGlobalObjects& services = LM::CLMGlobalObjects::Instance();
        services.m_syncObject = std::make_shared<CLMSyncObject>();
        services.m_bookMap = std::make_shared<CLMBookMap>();
        // Both live in the fixture.
        services.m_library = {std::shared_ptr<void>(), &m_books.library};
        // An empty owner with a bare pointer makes a shared_ptr that deletes nothing, so Release()
        // leaves the fixture's objects alone.
        services.m_bookCache = {std::shared_ptr<void>(), &m_books.books};
        lm::serveWebPages(m_pages, m_store);
    }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }
    void init() { m_pages.asked.clear(); }

    void staysWithTheChosenBookWhileItHasThePlace()
    {
        Program program;
        CLMInfoPane* const pane = program.openPane();
        QVERIFY(pane->ShowLocationUrl(passage(1, 1)));
        QCOMPARE(program.shownTab(), "WEB");
        QTRY_COMPARE(m_pages.asked.size(), 1);

        // Tab 0 is the KJV and tab 1 the WEB. Choosing one by hand counts as the reader's wish, so
        // the next verse stays in the KJV though the WEB has it too.
        program.tabs()->setCurrentIndex(0);
        QTRY_COMPARE(m_pages.asked.size(), 2);
        QVERIFY(pane->ShowLocationUrl(passage(1, 2)));
        QCOMPARE(program.shownTab(), "KJV");

        // The WEB is chosen now but lacks the second book, so the KJV has to step in.
        program.tabs()->setCurrentIndex(1);
        QVERIFY(pane->ShowLocationUrl(passage(2, 1)));
        QCOMPARE(program.shownTab(), "KJV");
        QTRY_VERIFY(!m_pages.asked.isEmpty());
    }

    void anotherDefaultBibleIsTheFirstToBeSeen()
    {
        Program program;
        CLMInfoPane* const pane = program.openPane();
        QVERIFY(pane->ShowLocationUrl(passage(1, 1)));
        QCOMPARE(program.shownTab(), "WEB");
        CLMSettings::Instance()->m_masterBible = SmallLibrary::kjv;
        // The result is kept until the setting is back, because a failing QVERIFY returns at once
        // and would leave the KJV as default for later tests.
        const bool isShown = pane->ShowLocationUrl(passage(1, 2));
        CLMSettings::Instance()->m_masterBible = SmallLibrary::web;
        QVERIFY(isShown);
        QCOMPARE(program.shownTab(), "KJV");
    }

    void theDefaultBibleComesBackWhereItHasThePlace()
    {
        Program program;
        CLMInfoPane* const pane = program.openPane();
        QVERIFY(pane->ShowLocationUrl(passage(2, 1)));
        QCOMPARE(program.shownTab(), "KJV");
        // The KJV was shown for want of the verse in the WEB, not by choice, so it doesn't stay.
        QVERIFY(pane->ShowLocationUrl(passage(1, 1)));
        QCOMPARE(program.shownTab(), "WEB");
    }

    void nothingToShowLeavesItAsItIs()
    {
        Program program;
        CLMInfoPane* const pane = program.openPane();
        QVERIFY(pane->ShowLocationUrl(MakeQuickDefineUrl("Grace")));
        const QString title = program.pane(CLMInfoPane::paneId)->windowTitle();
        QCOMPARE(title, "Quick Define \"Grace\"");
        // The first is no location at all, the second a proper verse that no book here has; both
        // have to be refused.
        for (const std::string& url : {std::string("nonsense"), passage(66, 1)})
            QVERIFY(!pane->ShowLocationUrl(url));
        QCOMPARE(program.shownTab(), "Easton");
        QCOMPARE(program.pane(CLMInfoPane::paneId)->windowTitle(), title);
    }

    void theLastWordIsThereAtTheNextStart()
    {
        {
            Program program;
            QVERIFY(program.openPane()->ShowLocationUrl(MakeQuickDefineUrl("Peace")));
        }
        {
            Program program; // that is never asked anything
            program.openPane();
            // The ampersand is doubled because Qt takes a single one in a tab's text as the mark
            // of a shortcut key.
            QTRY_COMPARE(program.shownTab(), "Smith && Sons");
            QTRY_VERIFY(!m_pages.asked.isEmpty());
        }
        Program program;
        // Opened to show something, it doesn't show the old word first.
        m_pages.asked.clear();
        QVERIFY(program.openPane()->ShowLocationUrl(MakeQuickDefineUrl("Zion")));
        QTRY_VERIFY(!m_pages.asked.isEmpty());
        // A late request for the old word would make two, so it gets time to arrive before the
        // count.
        QTest::qWait(50);
        QCOMPARE(m_pages.asked.size(), 1);
        QCOMPARE(program.shownTab(), "Easton");
    }

    void aWordThatNobodyKnewIsForgottenByTheNextStart()
    {
        // The first round asks for the unknown word, the second for nothing. Its plain title shows
        // that the new window didn't take the word up.
        for (const char* const title : {"Quick Define \"Unknown\"", "Quick Information"}) {
            Program program;
            CLMInfoPane* const pane = program.openPane();
            if (QString(title).contains("Unknown"))
                QVERIFY(pane->ShowLocationUrl(MakeQuickDefineUrl("Unknown")));
            QTest::qWait(50);
            QCOMPARE(program.pane(CLMInfoPane::paneId)->windowTitle(), title);
        }
    }

    void itsButtonTakesItOutOfTheWindowAndBack()
    {
        Program program;
        program.openPane();
        auto* const dock = program.pane(CLMInfoPane::paneId);
        auto* const button = dock->findChild<QAbstractButton*>("dockButton");
        const QSize size = dock->size();
        button->click();
        QVERIFY(dock->isFloating());
        QVERIFY(dock->allowedAreas() != Qt::NoDockWidgetArea); // else it would be gone after a restart
        QVERIFY(!button->isChecked());
        QCOMPARE(dock->size(), size);
        button->click();
        QVERIFY(!dock->isFloating());
        QVERIFY(button->isChecked());
        QCOMPARE(program.dockWidgetArea(dock), Qt::RightDockWidgetArea);
    }

private:
    SmallLibrary m_books;
    AskedPages m_pages;
    CLMMemBufMap m_store;
};

int main(int argc, char** argv)
{
    // Qt WebEngine wants custom schemes registered before the application object exists, so main()
    // is written out here.
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    InfoPaneTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "InfoPaneTest.moc"
