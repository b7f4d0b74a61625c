/*
 * Clicks, hovers over and opens links on a desk of test books, then checks which document is
 * active and at which section it stands. verse() and section() build the program's own URLs, the
 * tests send them straight into a view's signals, and placeOf() reads the outcome back as a title
 * and a section. Where the check follows the emit without waiting, the link has to be followed
 * before the signal returns. Policies reach the program through the shared CLMSettings instance,
 * so they are set before the click.
 */
#include "ReadingDesk.h"

#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "views/BookDoc.h"
#include "views/Links.h"

#include <QTest>
#include <QTreeWidget>

// Test columns are kept as QVariant, so the policy must be a known metatype before addColumn and
// QFETCH use it.
Q_DECLARE_METATYPE(CLMLinkPolicy)

/// What a link in a page does, as the user wishes.
class LinksTest : public DeskTest
{
    Q_OBJECT

private slots:
    /// The books that are open, each with the section that it is at; the active one first.
    void aClickLeadsWhereTheUserWants_data()
    {
        QTest::addColumn<QList<int>>("open"); // the last one has the link
        QTest::addColumn<QByteArray>("link");
        QTest::addColumn<CLMLinkPolicy>("policy"); // of verses
        QTest::addColumn<QStringList>("places");
        // Taken from a new CLMSettings, not from the shared instance, so the rows don't depend on
        // what another test has set there.
        const CLMLinkPolicy usual = CLMSettings().m_VerseLinkPolicy;
        CLMLinkPolicy inPlace = usual;
        inPlace.m_bSyncCurrentBook = true;
        CLMLinkPolicy onlyOthers = usual;
        onlyOthers.m_bOpenDefaultBook = false;

        // Henry keeps its title section, as the link moves a Bible and not the commentary that
        // holds it.
        QTest::newRow("verse, from a commentary: the Bible opens")
            << QList<int>{henry} << verse(4, 2) << usual << QStringList{"King James: John 4:2", "Henry: Henry"};
        // With the default book switched off, the open Webster has to take the verse; a King James
        // in the result would mean that the policy was passed over.
        QTest::newRow("verse, from a commentary beside a Bible")
            << QList<int>{webster, henry} << verse(4, 2) << onlyOthers
            << QStringList{"Webster: John 4:2", "Henry: Henry"};
        QTest::newRow("verse, from the only Bible")
            << QList<int>{webster} << verse(4, 2) << usual << QStringList{"Webster: John 4:2"};
        // Webster is opened last and so has the link. It stays active, and the King James beside
        // it goes to the same verse.
        QTest::newRow("verse, from one of two Bibles") << QList<int>{kingJames, webster} << verse(4, 2) << usual
                                                       << QStringList{"Webster: John 4:2", "King James: John 4:2"};
        QTest::newRow("verse, in the same window") << QList<int>{kingJames, webster} << verse(4, 2) << inPlace
                                                   << QStringList{"Webster: John 4:2", "King James: John 4:2"};
        QTest::newRow("Strong's number") << QList<int>{kingJames} << QByteArray("linktostrongs:data//G25;vhid//1;")
                                         << usual << QStringList{"Strong: G25", "King James: King James"};
        QTest::newRow("section of this book")
            << QList<int>{henry} << section(henry, 2) << usual << QStringList{"Henry: John 4"};
        QTest::newRow("section of another book")
            << QList<int>{henry} << section(easton, 2) << usual << QStringList{"Easton: Love", "Henry: Henry"};
    }
    void aClickLeadsWhereTheUserWants()
    {
        QFETCH(QList<int>, open);
        QFETCH(QByteArray, link);
        QFETCH(CLMLinkPolicy, policy);
        QFETCH(QStringList, places);
        CLMSettings::Instance()->m_VerseLinkPolicy = policy;
        for (const int book : open)
            m_program->open(lm::BookId(book));
        // The places are read right below without waiting, so the whole jump has to happen inside
        // this emit.
        emit FindDocView<CLMView>(GetActiveDocument())->linkClicked(link);

        // The active document goes first and the others follow in the order of documents().all().
        // The comparison depends on the order, so it also checks which window is in front.
        QStringList found{placeOf(GetActiveDocument())};
        for (CLMDocBase* const document : m_program->documents().all())
            if (document != GetActiveDocument())
                found += placeOf(document);
        QCOMPARE(found, places);
    }

    void aLinkToARemovedBookSaysSo()
    {
        CLMBookDoc* const commentary = m_program->open(henry);
        bool isTold = false;
        // The answer is arranged before the click because isTold is checked straight after it: the
        // dialog has to come and go while the signal is handled.
        answerDialog([&isTold](QDialog& dialog) {
            isTold = true;
            dialog.reject();
        });
        emit FindDocView<CLMView>(commentary)->linkClicked(section(daily, 1));
        QVERIFY(isTold);
    }

    void theBookOfALinkStaysWhereHeLeftIt()
    {
        CLMBookDoc* const source = m_program->open(webster);
        source->ShowLocation(CreateLocationFromUrl(verse(3, 16).toStdString()));
        CLMBookDoc* const bible = m_program->open(kingJames);
        // The source has to be hidden behind the King James first, as the test is about a book
        // that is out of sight.
        QTRY_VERIFY(!FindDocView<CLMView>(source)->isVisible());
        // Reports a verse of John 3 as read in the King James and returns where the source stands
        // directly afterwards.
        const auto read = [source, bible](int verse) {
            emit LM::services().m_events->verseRead(BCV(43, 3, verse), bible, true);
            return source->GetLocation()->GetSection();
        };
        // The source follows to verse 17, to 18 and back to 17. After ComeFrom() it keeps the
        // section of verse 17 although 18 is read, so that call alone makes the difference.
        const std::int32_t left = read(17);
        QVERIFY(read(18) != left);
        QCOMPARE(read(17), left);
        bible->ComeFrom(source);
        QCOMPARE(read(18), left);
    }

    void backLeadsToTheLink()
    {
        CLMBookDoc* const bible = m_program->open(kingJames);
        bible->ShowLocation(CreateLocationFromUrl(verse(3, 16).toStdString()));
        QTRY_VERIFY(pageText(*bible).contains("chapter 3"));
        // Gives the keys to the contents, so that the later check of the focus shows that
        // following a link takes them to the text.
        bible->GetMainView()->findChild<QTreeWidget*>()->setFocus();
        CLMBookDoc* const commentary = m_program->open(henry);
        emit FindDocView<CLMView>(commentary)->linkClicked(verse(4, 2));
        QCOMPARE(placeOf(GetActiveDocument()), "King James: John 4:2");
        QVERIFY(FindDocView<CLMView>(bible)->isAncestorOf(m_program->focusWidget())); // to read on
        QCOMPARE(LM::services().m_history->GetEvents().back().m_address, "John 4:2");
        // Done twice, since going back and forward must not use up or alter the steps it walks
        // through.
        for (int time = 0; time < 2; ++time) {
            m_program->commands().run(lm::backCommand);
            QCOMPARE(GetActiveDocument(), commentary);
            m_program->commands().run(lm::forwardCommand);
            QCOMPARE(placeOf(GetActiveDocument()), "King James: John 4:2");
        }
        // Back leads to the commentary, which then moves to another section. That drops the step
        // forward, so the next command leaves the commentary active.
        m_program->commands().run(lm::backCommand);
        commentary->ShowLocation(CreateLocationFromUrl(section(henry, 2).toStdString()));
        m_program->commands().run(lm::forwardCommand); // he has gone on
        QCOMPARE(GetActiveDocument(), commentary);
        // The Bible still stands at John 4:2 from the link; going back inside it leads to 3:16,
        // where it was before.
        m_program->open(kingJames);
        m_program->commands().run(lm::backCommand);
        QCOMPARE(placeOf(GetActiveDocument()), "King James: John 3:16");
    }

    void aRestingPointerShowsWhatIsThere()
    {
        CLMBookDoc* const commentary = m_program->open(henry);
        commentary->ShowLocation(CreateLocationFromUrl(section(henry, 1).toStdString()));
        QTRY_VERIFY(pageText(*commentary).contains("On chapter 3"));
        // Sends the page a mouseover event while the real pointer stays where it is, which is how
        // a page looks that scrolls under a resting pointer.
        const auto pointAt = [commentary](const QString& element) {
            askPage(*commentary, "document.querySelector('" + element +
                                     "').dispatchEvent(new MouseEvent('mouseover', {bubbles: true}))");
        };
        // The page has moved, not the pointer.
        pointAt("#BookView a[href]");
        // Waits 200 ms longer than the delay for hovering, so that a window that was wrongly on
        // its way would have come by now.
        QTest::qWait(CLMSettings::Instance()->m_quickinfodelay + 200);
        QCOMPARE(m_program->shown, "");
        // Leaves the link, moves the real pointer by one pixel and enters the link again; this
        // time the information has to appear.
        pointAt("#BookView");
        QCursor::setPos(QCursor::pos() + QPoint(1, 1));
        pointAt("#BookView a[href]");
        QTRY_VERIFY(!m_program->shown.empty());
        // What was shown is a word, a blank and a URL. section(' ', 1) takes what follows the
        // first blank.
        const auto place =
            CreateLocationFromUrl(QString::fromStdString(m_program->shown).section(' ', 1).toStdString());
        QCOMPARE(dynamic_cast<const CLMBookLocation&>(*place).GetReference()->GetRange().start, BCV(43, 4, 2, "ZID"));

        m_program->shown.clear();
        CLMSettings::Instance()->m_VerseLinkPolicy.m_bHoverInformationWindow = false;
        emit FindDocView<CLMView>(commentary)->linkRested(verse(4, 2));
        QCOMPARE(m_program->shown, "");
    }

    void pagesWithoutABookLeadToBooksAndTheWeb()
    {
        QVERIFY(OpenUrl("JavaScript:history.back()"));
        // With the external browser off, a web address has to open in a document of this program.
        // The address is a local one, so the test needs no network.
        CLMSettings::Instance()->m_useexternalbrowser = false;
        QVERIFY(!OpenUrl("http://127.0.0.1:1/"));
        QCOMPARE(GetActiveDocument()->GetDocumentKind(), dtOnlinePage);
        QCOMPARE(GetActiveDocument()->GetURL(), "http://127.0.0.1:1/");
        QVERIFY(!OpenUrl(verse(3, 16).toStdString()));
        QCOMPARE(placeOf(GetActiveDocument()), "King James: John 3:16");
    }

    void aBrowserThatDoesNotStartLeavesThePageToThisProgram()
    {
        const QTemporaryDir desktop;
        // Two small scripts take the place of the desktop's tools: one names a browser, the other
        // fails with exit code 4. Each QFile ends with its turn of the loop, which writes and
        // closes the script before it is run.
        for (const auto& [name, command] : {std::pair("xdg-settings", "echo a.desktop"), {"xdg-open", "exit 4"}}) {
            QFile script(desktop.filePath(name));
            QVERIFY(script.open(QIODevice::WriteOnly) && script.write("#!/bin/sh\n") && script.write(command));
            QVERIFY(script.setPermissions(QFile::ReadOwner | QFile::ExeOwner));
        }
        // Keeps the old PATH before it is replaced and puts it back also when a check fails and
        // returns early.
        const auto back = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
        // The scripts' directory becomes the whole PATH, so the real tools can't be found. The
        // scripts still run, as /bin/sh is given in full and echo and exit are built into it.
        qputenv("PATH", QFile::encodeName(desktop.path()));
        CLMSettings::Instance()->m_useexternalbrowser = true;
        OpenWebPage("http://127.0.0.1:1/");
        // The failure shows only after the script has ended, so this polls, and until then there
        // may be no active document.
        QTRY_COMPARE(GetActiveDocument() ? GetActiveDocument()->GetURL() : "", "http://127.0.0.1:1/");
    }

private:
    // Gives the URL of a single verse of John, a range that starts and ends at the same place,
    // with an empty book id so that no book is named.
    static QByteArray verse(std::uint32_t chapter, std::uint32_t verse)
    {
        const BCV place(43, chapter, verse, "KJV");
        return QByteArray::fromStdString(MakeBcvUrl(lm::BookId(), {place, place}, {}));
    }
    static QByteArray section(lm::BookId book, int key)
    {
        return QByteArray::fromStdString(MakeBookUrl(book, key, "x"));
    }
    // The document must have a CLMView, as the view is used without a check.
    static QString placeOf(const CLMDocBase* document)
    {
        const CLMView& view = *FindDocView<CLMView>(document);
        return QString::fromStdString(view.GetBook()->GetInformation()->GetTitle()) + ": " + view.GetSectionTitle();
    }
};

int main(int argc, char** argv)
{
    return runTest<LinksTest>(argc, argv);
}
#include "LinksTest.moc"
