/*
 * Checks that notes lose letter sizes which only repeat the chosen size, and that other sizes
 * become percentages of what surrounds them. The chosen size is read from the program-wide
 * settings, so the test sets it for each row and puts the old value back afterwards.
 */
#include "markup/NoteLetters.h"

#include "core/Settings.h"

#include <QTest>

class NoteLettersTest : public QObject
{
    Q_OBJECT

private slots:
    void notesAreAsLargeAsWhatStandsAroundThem_data();
    void notesAreAsLargeAsWhatStandsAroundThem();
};

void NoteLettersTest::notesAreAsLargeAsWhatStandsAroundThem_data()
{
    QTest::addColumn<int>("chosen"); // 168 is huge, 171 normal, 173 the smallest
    QTest::addColumn<QByteArray>("note");
    QTest::addColumn<QByteArray>("fitted");
    const auto row = [](const char* name, int chosen, const char* note, const char* fitted) {
        QTest::newRow(name) << chosen << QByteArray(note) << QByteArray(fitted);
    };
    // Size 3 is dropped although 168 is huge: the note takes on the size around it.
    row("written before letters were huge", 168, "<p><font face=\"Default\" size=\"3\">Loved</font></p>",
        "<p><font face=\"Default\">Loved</font></p>");
    row("written since", 168, "<font size=5>See <a href=\"x\">Psalm 91</a></font><p>and more</p>",
        "<font>See <a href=\"x\">Psalm 91</a></font><p>and more</p>");
    row("small letters", 173, "<font size=\"1\">Loved</font>", "<font>Loved</font>");
    // The percentages multiply when nested: 133% for the title, then 75% within it, brings "so"
    // back to about 100%, the size of the text behind the title.
    row("a title, and words in it", 168,
        "<font size=6>He <font size=5 color=red>so</font></font><font size=5>loved us</font>",
        "<font><span style=\"font-size: 133%\">He <font color=red><span style=\"font-size: "
        "75%\">so</span></font></span>"
        "</font><font>loved us</font>");
    // The same size 5 that vanishes at 168 is larger than normal letters at 171, so it stays as
    // 150%.
    row("all of it large on purpose", 171, "<font size=5>PRAY!</font>",
        "<font><span style=\"font-size: 150%\">PRAY!</span></font>");
    // x-large is the CSS name for size 5 and goes the same way; the smaller "large" becomes 75%.
    // The emptied style attributes remain.
    row("lines that were joined", 168,
        "<p><font size=5>First.</font><span style=\"font-size: x-large;\">See <b>all</b> </span>"
        "<a href=\"x\" style=\"font-size: x-large;\">Ps 23</a><span style=\"font-size: large;\">!</span></p>",
        "<p><font>First.</font><span style=\"\">See <b>all</b> </span><a href=\"x\" style=\"\">Ps 23</a>"
        "<span style=\"\"><span style=\"font-size: 75%\">!</span></span></p>");
    // An end tag with nothing open must not upset the bookkeeping of nested sizes.
    row("ends without starts", 171, "</font><b>Loved</font>", "</font><b>Loved</font>");
}

void NoteLettersTest::notesAreAsLargeAsWhatStandsAroundThem()
{
    QFETCH(const int, chosen);
    QFETCH(const QByteArray, note);
    // Runs even when the comparison fails and leaves the function early; it has to stand before
    // the change to catch the old value.
    const auto restore = qScopeGuard([before = CLMSettings::Instance()->m_bookfontsize.m_value] {
        CLMSettings::Instance()->m_bookfontsize = before;
    });
    CLMSettings::Instance()->m_bookfontsize = chosen;
    QTEST(QByteArray::fromStdString(lm::fitLetters(note.toStdString())), "fitted");
}

QTEST_GUILESS_MAIN(NoteLettersTest)
#include "NoteLettersTest.moc"
