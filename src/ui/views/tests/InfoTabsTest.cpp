/*
 * Checks, without a window, which tabs are offered for an address and which of them is the
 * default. Each row of the table holds an address and the expected tabs written as one line; the
 * test turns the address into a location, has the tabs built from the small library and writes
 * them in the same form. A second test follows one tab to the book, verse and anchor behind it.
 */
#include "SmallLibrary.h"

#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "views/information/InfoTabs.h"

#include <QtTest>

using lm::BookId;

class InfoTabsTest : public QObject
{
    Q_OBJECT

private slots:
    void offersWhatTheBooksSay_data()
    {
        QTest::addColumn<QByteArray>("url");
        QTest::addColumn<QString>("tabs"); ///< the default one in brackets
        const auto row = [](const char* name, const std::string& url, const QString& tabs) {
            QTest::newRow(name) << QByteArray::fromStdString(url) << tabs;
        };
        const auto passage = [](std::uint32_t book) { return MakeBcvUrl({}, {BCV(book, 1, 2), {}}, ""); };
        // The section number is looked up in the book, so the rows don't depend on how its
        // sections are numbered.
        const auto section = [this](SmallLibrary::Book book, const CLMBookReference& reference) {
            return MakeBookUrl(BookId(book), m_books.section(book, reference), "page.htm");
        };
        // The reader chose the default Bible after he had ticked others.
        CLMSettings::Instance()->m_booksettings.m_refbibles = {{SmallLibrary::kjv, true}};
        // Order and default are separate: the ticked KJV comes first, yet the default Bible is the
        // one to be opened.
        row("verse", passage(1), "KJV, [WEB]");
        row("verse that the default Bible lacks", passage(2), "[KJV]");
        // A Bible that is neither ticked nor the default is offered when those two lack the verse.
        row("verse that no chosen Bible has", passage(40), "[GSP]");
        row("verse that no Bible has", passage(66), "");
        row("section of a Bible", section(SmallLibrary::kjv, CLMBookReference(BCV(1, 1, 2))), "KJV, [WEB]");
        row("section of the default Bible", section(SmallLibrary::web, CLMBookReference(BCV(1, 1, 2))), "[WEB], KJV");
        row("word", MakeWordUrl({}, "Grace", ""), "Smith & Sons, [Easton]");
        row("section of a dictionary that isn't ticked",
            section(SmallLibrary::easton, CLMBookReference(QString("Grace"))), "[Easton], Smith & Sons");
        row("section of a book that is gone", MakeBookUrl(BookId(99), 4, "page.htm"), "[Unknown]");
        row("Strong's number", MakeStrongUrl({}, "G25", "25"), "[Strong's Numbers]");
        row("quick definition", MakeQuickDefineUrl("Grace"), "Smith & Sons, [Easton]");
        row("only the default dictionary has it", MakeQuickDefineUrl("Zion"), "[Easton]");
        row("it lacks the word", MakeQuickDefineUrl("Peace"), "[Smith & Sons]");
        row("another form of it", MakeQuickDefineUrl("graces"), "Smith & Sons, [Easton]");
        // Unlike a verse that no Bible has, an unknown word still gets one tab, with a general
        // name.
        row("unknown word", MakeQuickDefineUrl("xyzzy"), "[Quick Define]");
        row("its Strong's number is known", MakeQuickDefineUrl("xyzzy", "G25"), "[Strong's Numbers]");
        row("both are known", MakeQuickDefineUrl("Zion", "G25"), "[Easton], Strong's Numbers");
        row("Hebrew word without a number", MakeQuickDefineUrl("אֱלֹהִים"), "[Strong's Numbers]");
        row("footnote", MakeGlossaryUrl(BookId(SmallLibrary::kjv), 3, "a"), "[Glossary]");
        row("Greek word", MakeMorphoUrl("λόγος", "N-NSM", "λόγος"), "[Morphology]");
        row("picture", MakeMediaUrl(BookId(SmallLibrary::kjv), "a.jpg", "", ""), "");
    }
    void offersWhatTheBooksSay()
    {
        QFETCH(QByteArray, url);
        const InfoTabs found = BuildInfoTabs(*CreateLocationFromUrl(url.toStdString()), m_books.library, m_books.books);
        QStringList names;
        // The size of names is the index of the tab about to be added. With defaultIndex 1 the
        // first tab meets size 0 and stays plain, the second meets 1 and gets brackets: "KJV,
        // [WEB]".
        for (const TabLocation& tab : found.tabs)
            names += found.defaultIndex == names.size() ? '[' + tab.name + ']' : tab.name;
        QTEST(names.join(", "), "tabs");
    }

    void aTabLeadsToThePlaceInItsBook()
    {
        const auto place = CreateLocationFromUrl(MakeBcvUrl({}, {BCV(1, 1, 2), {}}, ""));
        const InfoTabs found = BuildInfoTabs(*place, m_books.library, m_books.books);
        QCOMPARE(found.tabs.size(), size_t(2));
        // The second tab is the default Bible's, after the ticked KJV.
        const auto* const page = dynamic_cast<const CLMInfoLocation*>(found.tabs[1].location.get());
        QVERIFY(page);
        // The tab's location wraps another address, which has to be parsed in turn to reach the
        // book and the verse.
        const auto target = ParseBookLocationUrl(page->GetTarget());
        QVERIFY(target);
        QCOMPARE(target->GetBookId(), SmallLibrary::web);
        QCOMPARE(target->GetReference()->GetRange().start.v, 2U);
        QCOMPARE(page->GetAnchor(), *m_books.anchor(target->GetBookId(), target->GetSection()));
    }

private:
    SmallLibrary m_books;
};

QTEST_GUILESS_MAIN(InfoTabsTest)
#include "InfoTabsTest.moc"
