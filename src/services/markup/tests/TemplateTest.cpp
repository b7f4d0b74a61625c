/*
 * Fills small templates from one set of values and compares the whole result, then checks that
 * malformed ones throw. The values have a text, an empty text and a loop of three rows, so that
 * each kind of tag can be tried with something, with nothing and with names that were never set.
 */
#include "markup/Template.h"

#include <QTest>

using lm::TemplateValues;

class TemplateTest : public QObject
{
    Q_OBJECT

private slots:
    void fills_data();
    void fills();
    void refuses_data();
    void refuses();
};

void TemplateTest::fills_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("page");

    QTest::newRow("text of a name, tags in any case") << "<b><TMPL_var TITLE></b><tmpl_VAR TITLE >"
                                                      << "<b>Psalms</b>Psalms";
    QTest::newRow("a name that is not set") << "[<TMPL_var NOTHING>]"
                                            << "[]";
    QTest::newRow("if") << "<TMPL_if TITLE>yes<TMPL_else>no</TMPL_if>"
                        << "yes";
    // EMPTY is set, but an empty text counts as no.
    QTest::newRow("else for an empty text") << "<TMPL_if EMPTY>yes<TMPL_else>no</TMPL_if>"
                                            << "no";
    // The else belongs to the inner if, so the outer one still adds c: "b" and then "c".
    QTest::newRow("if nested") << "<TMPL_if TITLE><TMPL_if EMPTY>a<TMPL_else>b</TMPL_if>c</TMPL_if>"
                               << "bc";
    QTest::newRow("if a loop has rows") << "<TMPL_if VERSES>yes</TMPL_if><TMPL_if NONE>no</TMPL_if>"
                                        << "yes";
    // TITLE is set outside the loop only and gives nothing within a row.
    QTest::newRow("a row sees its own values only") << "<TMPL_loop VERSES>(<TMPL_var TEXT><TMPL_var TITLE>)</TMPL_loop>"
                                                    << "(one)(two)(three)";
    QTest::newRow("a row sees the outer values")
        << "<TMPL_loop VERSES __GLOBAL_VARS__><TMPL_var TITLE> <TMPL_var TEXT>;</TMPL_loop>"
        << "Psalms one;Psalms two;Psalms three;";
    // The first row gives "[1,", the second "2," and the last "3]", because the else of __LAST__
    // writes the comma.
    QTest::newRow("counted rows")
        << "<TMPL_loop VERSES __CONTEXT_VARS__><TMPL_if __FIRST__>[</TMPL_if><TMPL_var __COUNTER__>"
           "<TMPL_if __LAST__>]<TMPL_else>,</TMPL_if></TMPL_loop>"
        << "[1,2,3]";
}

void TemplateTest::fills()
{
    QFETCH(QString, text);
    TemplateValues values;
    values.set("TITLE", "Psalms");
    values.set("EMPTY", "");
    for (const char* verse : {"one", "two", "three"}) {
        TemplateValues row;
        row.set("TEXT", verse);
        // addRow() takes the row by value, so the loop starts each time with a fresh one.
        values.addRow("VERSES", row);
    }
    QTEST(QString::fromStdString(lm::fillTemplate(text.toStdString(), values)), "page");
}

void TemplateTest::refuses_data()
{
    QTest::addColumn<QString>("text");
    QTest::newRow("loop never closed") << "<TMPL_loop VERSES>";
    QTest::newRow("closed by another tag") << "<TMPL_if A></TMPL_loop>";
    QTest::newRow("closed without being open") << "</TMPL_if>";
    QTest::newRow("unknown tag") << "<TMPL_call A>";
    QTest::newRow("tag cut off") << "<TMPL_var A";
}

void TemplateTest::refuses()
{
    QFETCH(QString, text);
    // No values are needed: an if whose name isn't set, or a loop without rows, must still be
    // closed properly.
    QVERIFY_EXCEPTION_THROWN(lm::fillTemplate(text.toStdString(), {}), lm::TemplateError);
}

QTEST_GUILESS_MAIN(TemplateTest)
#include "TemplateTest.moc"
