/*
 * Settles how a page is cut at its anchors, how the links of a section are matched with passages,
 * and when two passages overlap. Passages are ranges of book, chapter and verse with both ends
 * included. The link search rests on the other two ideas: it stops where the next section begins,
 * and a link counts if its range touches one of the passages asked for.
 */
#include "words/PageSections.h"

#include <QTest>

class PageSectionsTest : public QObject
{
    Q_OBJECT

private slots:
    void aSectionIsCutOutOfItsPage_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<QString>("anchor");
        QTest::addColumn<QString>("section");
        const QString head = "<html><head></head>";
        const QString one = "<a name=\"12\">one";
        const QString two = "<a name=\"13\">two</body></html>";
        // Pages without named anchors are cut at their links instead, where the address ends in
        // the number asked for.
        const QString linked = "<a href=\"lmb://0/anchor/12\">one<a href=\"lmb://0/anchor/13\">two";
        // A section keeps the head of its page but not the body tag. Cut off by the next anchor,
        // it gets closing tags of its own; the last one, in the next row, already has those of the
        // page.
        QTest::newRow("in the middle") << head + "<body>" + one + two << "12" << head + one + "</BODY></html>";
        QTest::newRow("the last") << head + "<body>" + one + two << "13" << head + two;
        QTest::newRow("by a link") << linked << "13"
                                   << "<a href=\"lmb://0/anchor/13\">two";
        QTest::newRow("by the first link") << linked << ""
                                           << "<a href=\"lmb://0/anchor/12\">one</BODY></html>";
        // With an anchor that isn't there, what stands before the first anchor is returned. A null
        // name does the same here, while the empty name above finds the first link.
        QTest::newRow("unknown") << "text" + one << "99"
                                 << "text</BODY></html>";
        QTest::newRow("no name") << "head<body>text" + one << QString() << "head<body>text</BODY></html>";
        QTest::newRow("nothing") << ""
                                 << "12"
                                 << "";
    }

    void aSectionIsCutOutOfItsPage()
    {
        QFETCH(QString, html);
        QFETCH(QString, anchor);
        QFETCH(QString, section);
        QCOMPARE(ExtractSection(html, anchor), section);
    }

    void linksLeadToPassages_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<bool>("found");
        // The visible text names another passage than the addresses do, so a match made on the
        // text would fail the rows that expect a link.
        const auto link = [](const char* address) {
            return QStringLiteral("<a href=\"%1\">21 22:23</a>").arg(address);
        };
        QTest::newRow("into the passage") << link("dirilinkto4 43 3:16") << true;
        QTest::newRow("another chapter") << link("dirilinkto4 43 4:1") << false;
        // One shared verse is enough: the range ends at 3:1, where the passage begins.
        QTest::newRow("range") << link("lm://dirilinkto4 43 2:1-43 3:1") << true;
        // A range may start in one book and end in the next. Ending at 43 1:1 it stays short of
        // chapter 3; ending at 43 3:2, in the next row, it reaches into it.
        QTest::newRow("from the book before") << link("dirilinkto4 42 24:50 - 43 1:1") << false;
        QTest::newRow("into this book") << link("dirilinkto4 42 24:50 - 43 3:2") << true;
        QTest::newRow("escaped") << link("lm://dirilinkto4%2043%203:16") << true;
        QTest::newRow("of the program itself") << link("lm://bcv/default/7/43/3/16/43/3/18/KJV/x") << true;
        // The number before the passage is the id of a book and may be negative, so the minus sign
        // must not end the reading of the address.
        QTest::newRow("of the program, in a book with a negative id")
            << link("lm://bcv/default/-16711933/43/3/16/43/3/18/KJV/x") << true;
        QTest::newRow("of the program to another chapter") << link("lm://bcv/default/43/43/4/3/43/4/16/KJV/x") << false;
        // A link without a verse is passed over and must not end the search.
        QTest::newRow("behind a link without a verse") << link("dirilinkto4 43") + link("dirilinkto4 43 3:16") << true;
        QTest::newRow("cut off") << "dirilinkto4 43" << false;
        QTest::newRow("in the next section") << "text<a name=\"2\">" + link("dirilinkto4 43 3:16") << false;
    }

    void linksLeadToPassages()
    {
        QFETCH(QString, html);
        QFETCH(bool, found);
        // The passage that can match stands second, so a search that looked at the first alone
        // would fail. With no passages at all, nothing is found.
        const BCVRange passage{{43, 3, 1}, {43, 3, 21}};
        QCOMPARE(FindReferenceLinksInText(html, {{{1, 1, 1}, {1, 1, 1}}, passage}), found);
        QCOMPARE(FindReferenceLinksInText(html, {}), false);
    }

    void passagesOverlap_data()
    {
        QTest::addColumn<BCVRange>("a");
        QTest::addColumn<BCVRange>("b");
        QTest::addColumn<bool>("overlap");
        const BCVRange verses{{43, 3, 16}, {43, 3, 18}};
        QTest::newRow("last verse") << verses << BCVRange{{43, 3, 18}, {43, 4, 1}} << true;
        QTest::newRow("next verse") << verses << BCVRange{{43, 3, 19}, {43, 4, 1}} << false;
        // Verse 0 stands for the whole chapter and chapter 0 for the whole book, so neither may be
        // compared as a plain number: 3:0 would end before 3:16.
        QTest::newRow("whole chapter") << verses << BCVRange{{43, 3, 0}, {43, 3, 0}} << true;
        QTest::newRow("whole book") << verses << BCVRange{{43, 0, 0}, {}} << true;
        QTest::newRow("next chapter") << verses << BCVRange{{43, 4, 0}, {43, 4, 0}} << false;
        QTest::newRow("around it") << verses << BCVRange{{1, 1, 1}, {66, 22, 21}} << true;
    }

    void passagesOverlap()
    {
        QFETCH(BCVRange, a);
        QFETCH(BCVRange, b);
        QFETCH(bool, overlap);
        // Asked both ways round, because a check of one range's ends against the other can miss
        // the case where one lies wholly inside the other.
        QCOMPARE(a.Overlaps(b), overlap);
        QCOMPARE(b.Overlaps(a), overlap);
    }
};

QTEST_GUILESS_MAIN(PageSectionsTest)
#include "PageSectionsTest.moc"
