/*
 * Checks the fixed HTML that is put before and behind the content of pages. Heads and tails are
 * loaded separately, so they are joined here to see that the tags match. The addresses inside the
 * Bible page and the style sheet are collected into rows, and each must lead to a resource that
 * can be loaded.
 */
#include "markup/PageFrames.h"

#include <QRegularExpression>
#include <QTest>

class PageFramesTest : public QObject
{
    Q_OBJECT

private slots:
    void tailHasFourteenBytes();
    void framesCloseWhatTheyOpen_data();
    void framesCloseWhatTheyOpen();
    void partsOfThePagesAreThere_data();
    void partsOfThePagesAreThere();
    void noInlineScript();
};

void PageFramesTest::tailHasFourteenBytes()
{
    // Seven bytes for each of the two end tags.
    QCOMPARE(MakeHtmlPageTail()->bytes(), QByteArray("</body></html>"));
}

void PageFramesTest::framesCloseWhatTheyOpen_data()
{
    QTest::addColumn<QByteArray>("page");
    QTest::newRow("simple") << LoadHtmlPageHead()->bytes() + MakeHtmlPageTail()->bytes();
    QTest::newRow("Bible") << LoadBookPageHeadBible()->bytes() + LoadBookPageTail()->bytes();
    QTest::newRow("other book") << LoadBookPageHeadNonBible()->bytes() + LoadBookPageTail()->bytes();
}

void PageFramesTest::framesCloseWhatTheyOpen()
{
    QFETCH(QByteArray, page);
    // Finds lower-case names only; a doctype is passed over because of its exclamation mark.
    static const QRegularExpression tag("<(/?)([a-z]+)");
    // These have no end tag and would otherwise stay on the stack of open ones. Another such tag
    // in a frame has to be added here.
    const QStringList withoutEnd{"meta", "link", "img"};
    QStringList open;
    for (auto tags = tag.globalMatch(QString::fromUtf8(page)); tags.hasNext();) {
        const QRegularExpressionMatch match = tags.next();
        if (match.captured(1).isEmpty()) {
            if (!withoutEnd.contains(match.captured(2)))
                open.append(match.captured(2));
        } else {
            // takeLast() must not be called on an empty list.
            QVERIFY2(!open.isEmpty(), qPrintable(match.captured()));
            QCOMPARE(match.captured(2), open.takeLast());
        }
    }
    // What is left was opened and never closed.
    QCOMPARE(open, QStringList());
}

void PageFramesTest::partsOfThePagesAreThere_data()
{
    QTest::addColumn<QString>("name");
    for (const auto& page :
         {LoadBookPageHeadBible()->bytes() + LoadBookPageTail()->bytes(), LoadResourceByName("LMSTYLE.CSS")->bytes()}) {
        static const QRegularExpression address("lm://internal/[a-z]+_([^\"')]+)");
        for (auto names = address.globalMatch(QString::fromUtf8(page)); names.hasNext();) {
            const QString name = names.next().captured(1);
            QTest::newRow(qPrintable(name)) << name;
        }
    }
}

void PageFramesTest::partsOfThePagesAreThere()
{
    QFETCH(QString, name);
    // A null pointer means there is no such resource.
    QVERIFY(LoadResourceByName(name));
}

/// The pages' policy refuses it, so it would only look as if it worked.
void PageFramesTest::noInlineScript()
{
    for (const CLMMemBufPtr& part :
         {LoadHtmlPageHead(), LoadBookPageHeadBible(), LoadBookPageHeadNonBible(), LoadBookPageTail()}) {
        // Meant for handlers such as onclick, but it matches whatever begins with "on" behind a
        // space, so these parts can't have such words either.
        QVERIFY(!part->bytes().contains(" on"));
        // A script tag with attributes, such as a src, still passes.
        QVERIFY(!part->bytes().contains("<script>"));
    }
}

QTEST_GUILESS_MAIN(PageFramesTest)
#include "PageFramesTest.moc"
