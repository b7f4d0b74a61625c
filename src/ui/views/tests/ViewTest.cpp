/*
 * Runs a CLMView against small ZID books written to a temporary folder, and checks both the place
 * the view reports and the text its page shows. The books, factory and protocol handler are set up
 * once and shared, while a fresh view is put up for each test. Tests steer that view by address,
 * page and section commands, page scripts and key presses. The view gives its place at once, but
 * page content arrives asynchronously through waitForAnswer, so checks on it are usually retried
 * with the QTRY macros.
 */
#include "views/View.h"
#include "pages/PageStore.h"
#include "pages/ProtocolHandler.h"
#include "web/WebScheme.h"

#include "books/ContentFormat.h"
#include "books/zid/ZidBook.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/InternalUrl.h"
#include "userdata/AnnotationStore.h"
#include "web/tests/Answer.h"
#include "words/SearchRuns.h"
#include "zidwriter/ZidWriter.h"

#include <QApplication>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

namespace
{

// Book numbers double as file names: the cache looks for 7.zid, 8.zid and 9.zid. The first is the
// whole Bible, the second its first half, and nothing is written for the third.
constexpr lm::BookId bible(7);
constexpr lm::BookId torn(8);
constexpr lm::BookId missing(9);

/// Genesis with chapters of three verses.
QByteArray writeBible()
{
    lm::ZidWriter writer({.id = bible,
                          .kind = lm::ZidWriter::Kind::Verses,
                          .title = "Small Bible",
                          .abbreviation = "KJV",
                          .category = "Bibles",
                          .syncType = "verse"});
    writer.beginNode({.level = 0, .title = "Small Bible", .startsPage = true});
    writer.text("Small Bible");
    // Sections are numbered in the order of the beginNode calls: the title is 0, Genesis 1,
    // chapter 1 is 2 with verses 3 to 5, and chapter 2 is 6. Adding a node shifts those behind it.
    writer.beginNode({.level = 1, .title = "Genesis", .sync = {1}, .startsPage = true});
    writer.text("Genesis");
    for (std::uint8_t chapter = 1; chapter <= 3; ++chapter) {
        // Chapter 1 stays on the page that Genesis began, while chapters 2 and 3 begin their own.
        // So two pages back from chapter 3 is chapter 1.
        writer.beginNode({.level = 2, .sync = {1, chapter}, .startsPage = chapter > 1});
        writer.text("Chapter " + QString::number(chapter));
        for (std::uint8_t verse = 1; verse <= 3; ++verse) {
            writer.beginNode({.level = 3, .sync = {1, chapter, verse}});
            writer.text(QString("verse %1 of chapter %2.").arg(verse).arg(chapter));
        }
    }
    return writer.bytes();
}

} // namespace

class ViewTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void showsThePassage();
    void turnsPages();
    void followsTheMarker();
    void staysWhereTheReaderWent();
    void whoListensMissesNoVerse_data();
    void whoListensMissesNoVerse();
    void showsOtherLettersWhereverTheReaderIs();
    void staysWithItsWordsInANewEdition();
    void theWayBackLeadsToTheLinkOfALongTopic();
    void saysWhyThereIsNoPage_data();
    void saysWhyThereIsNoPage();

private:
    // A range whose two ends are the same verse. The leading 1 is Genesis, so chapter 2 and verse
    // 3 give 1,2,3 to 1,2,3.
    static std::string verse(lm::BookId book, std::uint32_t chapter, std::uint32_t verse)
    {
        return MakeBcvUrl(book, {BCV(1, chapter, verse), BCV(1, chapter, verse)}, {});
    }
    // Asks the page and waits for its reply. Runs of white space become single spaces, so a match
    // doesn't depend on line breaks, and a page that stays silent yields "no answer", which fails
    // the comparisons.
    QString text()
    {
        const auto ask = [this](const auto& take) { m_view->page()->toPlainText(take); };
        return waitForAnswer<QString>(ask).value_or("no answer").simplified();
    }

    // The order of these members matters: they are destroyed from last to first, so the view goes
    // while the handler, pages and books still exist, and the folder goes last.
    QTemporaryDir m_folder;
    lm::SearchRuns m_runs;
    CLMBookFactory m_factory;
    CLMBookCache m_books{
        m_factory, [this](lm::BookId book) { return m_folder.filePath(QString::number(book) + ".zid").toStdString(); }};
    CLMMemBufMap m_pages;
    CLMProtocolHandler m_handler{m_books, m_pages};
    std::unique_ptr<CLMView> m_view;
};

// Runs once before the tests. If a file can't be written, the failed QVERIFY makes Qt Test skip
// them.
void ViewTest::initTestCase()
{
    LM::CLMGlobalObjects::Instance().m_annotations = std::make_shared<CLMAnnotationStore>();
    const QByteArray book = writeBible();
    QVERIFY(CLMMemBuf(book).WriteToFile(m_folder.filePath("7.zid")));
    QVERIFY(CLMMemBuf(book.left(book.size() / 2)).WriteToFile(m_folder.filePath("8.zid")));
    m_factory.AddKind(".zid", [this] { return std::make_shared<CLMZidBook>(m_runs); });
    lm::serveWebPages(m_handler, m_pages);
}

// Qt Test calls this before each test function and each data row, so place and history don't carry
// over. The book cache and the global settings do.
void ViewTest::init()
{
    m_view = std::make_unique<CLMView>(m_books);
    m_view->show();
}

void ViewTest::showsThePassage()
{
    m_view->Open(verse(bible, 2, 3));
    QTRY_VERIFY(text().contains("verse 3 of chapter 2."));
    QCOMPARE(m_view->GetSectionTitle(), "Genesis 2:3");
    // The address leads back to the same place.
    const std::string address = m_view->GetAddress();
    m_view->Open(verse(bible, 1, 1));
    QTRY_VERIFY(text().contains("chapter 1."));
    m_view->Open(address);
    // Compared without waiting: the view has to know its place before the page has loaded.
    QCOMPARE(m_view->GetSectionTitle(), "Genesis 2:3");
}

void ViewTest::turnsPages()
{
    m_view->Open(verse(bible, 2, 2));
    m_view->GoNextPage();
    QTRY_VERIFY(text().contains("verse 1 of chapter 3."));
    QVERIFY(!m_view->HasNextPage());
    // On the last page this changes nothing, so the title stays at chapter 3, with no verse
    // because a turned page starts at the chapter itself.
    m_view->GoNextPage();
    QCOMPARE(m_view->GetSectionTitle(), "Genesis 3");
    m_view->GoPrevPage();
    m_view->GoPrevPage();
    QTRY_VERIFY(text().contains("verse 1 of chapter 1."));
}

void ViewTest::followsTheMarker()
{
    m_view->Open(verse(bible, 2, 1));
    QTRY_VERIFY(text().contains("chapter 2."));
    m_view->CallPageScript("moveMarker", {3}); // the anchors of the chapter, then of its verses
    // Anchor 0 is the chapter, so 3 is its third verse. The title follows only when the page has
    // reported back, hence the wait.
    QTRY_COMPARE(m_view->GetSectionTitle(), "Genesis 2:3");
}

/// Of the verse before, the page tells when the reader has gone on already.
void ViewTest::staysWhereTheReaderWent()
{
    m_view->Open(verse(bible, 2, 1));
    QTRY_VERIFY(text().contains("chapter 2."));
    m_view->CallPageScript("moveMarker", {3});
    // Goes to 2:2 while the page's report of 2:3 may still be on its way. That late report must
    // not pull the reader along.
    m_view->GoToSection(m_view->GetSection() + 1);
    text(); // the page has answered all by then
    // Without this and the round trip above, the comparison could pass before the outdated report
    // had arrived.
    QCoreApplication::processEvents();
    QCOMPARE(m_view->GetSectionTitle(), "Genesis 2:2");
    // What it tells afterwards counts again.
    m_view->CallPageScript("moveMarker", {3});
    QTRY_COMPARE(m_view->GetSectionTitle(), "Genesis 2:3");
}

void ViewTest::whoListensMissesNoVerse_data()
{
    QTest::addColumn<QList<Qt::Key>>("keys");
    QTest::addColumn<QString>("place");
    using enum Qt::Key;
    // Rows start at 2:1, so two steps down pass 2:2 and end at 2:3.
    QTest::newRow("on") << QList{Key_Down, Key_Down} << "Genesis 2:3";
    QTest::newRow("on and back") << QList{Key_Down, Key_Down, Key_Up} << "Genesis 2:2";
    QTest::newRow("from the end") << QList{Key_End, Key_Up} << "Genesis 2:2";
    QTest::newRow("from the start") << QList{Key_End, Key_Home, Key_Down} << "Genesis 2:2";
    QTest::newRow("in a window without room") << QList{Key_PageDown} << "Genesis 2:2";
    QTest::newRow("to the next chapter") << QList{Key_End, Key_Down} << "Genesis 3";
    // End leads to 2:3, the first Down to the start of chapter 3, and the second straight to 3:2:
    // the chapter's start counts as its first verse.
    QTest::newRow("over the next chapter's first verse") << QList{Key_End, Key_Down, Key_Down} << "Genesis 3:2";
    QTest::newRow("to the chapter before") << QList{Key_Up} << "Genesis 1:3";
    // The program's own command leads on in a moment.
    QTest::newRow("on from another chapter") << QList{Key_F3, Key_Down} << "Genesis 3:2";
    QTest::newRow("on from another verse") << QList{Key_F2, Key_Down} << "Genesis 2:3";
}

/// However quickly the keys come.
void ViewTest::whoListensMissesNoVerse()
{
    QFETCH(const QList<Qt::Key>, keys);
    QFETCH(const QString, place);
    m_view->Open(verse(bible, 2, 1));
    QTRY_VERIFY(text().contains("chapter 2."));
    m_view->setAccessibleName("KJV"); // without a screen reader it has none
    // Has to be listening before the first key, or an early signal would be lost.
    QSignalSpy moved(m_view.get(), &CLMView::readerMoved);
    for (const Qt::Key key : keys) {
        if (key == Qt::Key_F3)
            m_view->GoNextChapter();
        else if (key == Qt::Key_F2)
            m_view->GoNextSection();
        else
            QTest::keyClick(m_view->focusProxy(), key);
    }
    QTRY_COMPARE(m_view->GetSectionTitle(), place);
    QTRY_VERIFY(!moved.empty()); // other windows follow
    // Waiting for the signal may let further reports in, so the place is checked again.
    QCOMPARE(m_view->GetSectionTitle(), place);
}

/// The engine takes an anchor in the page that it has for a place to scroll to, and loads nothing.
void ViewTest::showsOtherLettersWhereverTheReaderIs()
{
    const auto letters = [this] {
        const auto ask = [this](const auto& take) {
            // Reads the inline font size of the first element in the book view that has one. If
            // there is none, the result is an empty string.
            m_view->page()->runJavaScript("document.querySelector('#BookView [style*=font-size]')?.style.fontSize",
                                          take);
        };
        return waitForAnswer<QVariant>(ask).value_or("no answer").toString();
    };
    m_view->Open(verse(bible, 2, 2));
    QTRY_VERIFY(text().contains("chapter 2."));
    const QString usual = letters();
    const auto show = [this](std::int32_t size) {
        CLMSettings::Instance()->m_bookfontsize = size;
        m_view->Refresh();
    };
    m_view->SetReadingPlace("3,10"); // as if he had scrolled
    show(CLMContentFormat::Huge);
    QTRY_VERIFY(letters() != usual);
    // The first change of size began at a scrolled place, this one begins at the start of a
    // section, so both ways of keeping the place are tried.
    m_view->GoToSection(m_view->GetSection());
    // Also puts the global setting back for the tests that follow.
    show(CLMContentFormat::Normal);
    QTRY_COMPARE(letters(), usual);
}

void ViewTest::staysWithItsWordsInANewEdition()
{
    const auto write = [this](const QString& name, const QStringList& sermons) {
        lm::ZidWriter writer(
            {.id = lm::BookId(11), .title = "Sermons", .category = "Dictionaries", .syncType = "word"});
        writer.beginNode({.title = "Sermons", .startsPage = true});
        for (qsizetype i = 0; i < sermons.size(); ++i) {
            writer.beginNode({.level = 1, .title = QString("Sermon %1").arg(i + 1), .startsPage = true});
            writer.text(sermons[i]);
        }
        writer.write(m_folder.filePath(name));
        // Opened through the factory, since both editions share number 11 and the cache would look
        // for 11.zid.
        return m_factory.OpenBook(CLMLibraryLocation(m_folder.filePath(name).toStdString()));
    };
    const QString sower = "Behold, a sower went forth to sow, and some seeds fell by the way side.";
    const QString vine = "I am the vine, ye are the branches: without me ye can do nothing.";
    m_view->SetBook(write("old.zid", {sower, vine}));
    m_view->GoToSection(2);
    // The vine is section 2 in the old edition and 3 in the new one, which has a sermon more in
    // front. Keeping the number or the title would land on the sower instead.
    m_view->SetPrinting(
        write("new.zid", {"I am the door: by me if any man enter in, he shall be saved.", sower, vine}));
    QCOMPARE(m_view->GetSectionTitle(), "Sermon 3");
}

void ViewTest::theWayBackLeadsToTheLinkOfALongTopic()
{
    lm::ZidWriter writer({.id = lm::BookId(12), .title = "Topics", .category = "Dictionaries", .syncType = "word"});
    writer.beginNode({.title = "Topics", .startsPage = true});
    for (const char* const topic : {"Ark", "Zion"}) {
        writer.beginNode({.level = 1, .title = topic, .startsPage = true});
        for (int line = 0; line < 200; ++line) {
            writer.beginLink(lm::ZidWriter::Link::Verse, "[1,1,1]");
            writer.text(QString("%1%2").arg(topic).arg(line));
            writer.endLink();
            writer.newParagraph();
        }
    }
    writer.write(m_folder.filePath("12.zid"));
    const auto ask = [this](const QString& script) {
        return waitForAnswer<QVariant>([&](const auto& take) { m_view->page()->runJavaScript(script, take); })
            .value_or(QVariant());
    };
    // In a window this low, 200 paragraphs reach far beyond its height, which leaves room to
    // scroll to 2000.
    m_view->resize(600, 400);
    m_view->SetBook(m_books.GetBook(lm::BookId(12)));
    m_view->GoToSection(1);
    QTRY_VERIFY(m_view->ShowsBook() && text().startsWith("Ark"));
    QTRY_COMPARE(m_view->GetReadingPlace(), "0,0"); // the next start shows its heading again
    ask("window.scrollTo(0, 2000)");
    QTRY_VERIFY(m_view->GetReadingPlace() != "0,0");
    const std::string place = m_view->GetReadingPlace();
    // Finds the first link whose lower edge is not above the top of the window, so one cut off by
    // that edge still counts.
    const QString firstInSight = "[...document.querySelectorAll('#BookView a')]"
                                 ".find(link => link.getBoundingClientRect().bottom >= 0).textContent";
    const QVariant link = ask(firstInSight);
    m_view->GoToSection(2);
    QTRY_VERIFY(m_view->ShowsBook() && text().startsWith("Zion"));
    // The other topic must start at its top, so that the position after going back can't be one
    // left over from before.
    QTRY_COMPARE(ask("window.scrollY").toInt(), 0);

    m_view->GoBack();
    QTRY_VERIFY(m_view->ShowsBook() && text().startsWith("Ark"));
    QTRY_COMPARE(ask(firstInSight), link);
    QCOMPARE(m_view->GetReadingPlace(), place);
    m_view->setFocus();
    // Tab must reach the link in sight. Starting from the top of the topic it would reach the
    // first one, Ark0.
    QTest::keyClick(m_view->focusProxy(), Qt::Key_Tab);
    QTRY_COMPARE(ask("document.activeElement.textContent"), link);
}

void ViewTest::saysWhyThereIsNoPage_data()
{
    QTest::addColumn<QByteArray>("url");
    QTest::addColumn<QString>("message");
    const auto url = [](const std::string& text) { return QByteArray::fromStdString(text); };
    QTest::newRow("missing book") << url(verse(missing, 1, 1)) << "This book can't be opened";
    QTest::newRow("torn book") << url(verse(torn, 1, 1)) << "This book can't be opened";
    // The book opens, but it holds only book 1, and this address asks for book 40.
    QTest::newRow("passage that the book lacks")
        << url(MakeBcvUrl(bible, {BCV(40, 1, 1), {}}, {})) << "This book doesn't have the passage";
    QTest::newRow("no address") << QByteArray("lm://nonsense") << "This address is not known";
    QTest::newRow("footnote that the book lacks")
        << url(MakeGlossaryUrl(bible, 0, "x")) << "There is nothing to show here";
}

void ViewTest::saysWhyThereIsNoPage()
{
    QFETCH(QByteArray, url);
    QFETCH(QString, message);
    // Opening a bad address still brings up a page, and the reason is read from its text. On
    // failure the macro prints what was there instead.
    m_view->Open(url.toStdString());
    QTRY_VERIFY2(text().startsWith(message), qPrintable(text()));
}

int main(int argc, char** argv)
{
    // Qt WebEngine needs custom schemes registered before the application object is created.
    lm::registerWebScheme();
    const QApplication application(argc, argv);
    ViewTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "ViewTest.moc"
