/*
 * Checks the help window from outside, through ShowHelpTopic() and ShowHelpContents(), and the
 * help files themselves. As the tests get no window back from those calls, shownPage() looks the
 * text browser up among the application's top-level windows. The tests that need a window each
 * open their own page first, so they don't depend on what an earlier one left behind. The link
 * test opens no window and goes through the files with read().
 */
#include "kit/Help.h"
#include "base/Resources.h"
#include "kit/TypedAhead.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QTest>
#include <QTextBrowser>

// An empty text also stands for a file that can't be opened, which is how
// everyLinkLeadsSomewhere() notices a missing page.
static QString read(const QString& page)
{
    QFile file(GetResourceFile(QStringLiteral("help/") + page));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

// Hidden windows are looked through too, and the first with a browser anywhere inside it counts.
// Callers use the result unchecked, so help must have been opened before.
static QTextBrowser* shownPage()
{
    for (const QWidget* const window : QApplication::topLevelWidgets()) {
        if (auto* const pages = window->findChild<QTextBrowser*>())
            return pages;
    }
    return nullptr;
}

class HelpTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { new lm::TypedAhead(this); }

    void topicOpensItsPage_data()
    {
        QTest::addColumn<int>("topic");
        QTest::addColumn<QString>("page");
        QTest::newRow("its place in a page") << 517 << "searching.html#notes";
        // 517 begins with 51, so this row fails if a topic is matched by its first digits alone.
        QTest::newRow("the beginning of another number") << 51 << "index";
        QTest::newRow("unknown") << 99999 << "index";
    }

    void topicOpensItsPage()
    {
        QFETCH(int, topic);
        QFETCH(QString, page);
        ShowHelpTopic(nullptr, topic);
        QCOMPARE(shownPage()->source().toString(), page);
        QVERIFY(!shownPage()->toPlainText().isEmpty());
    }

    void theKeysLeadThroughThePages()
    {
        ShowHelpContents(nullptr);
        QTextBrowser* const pages = shownPage();
        QVERIFY(QTest::qWaitForWindowActive(pages->window()));
        pages->setTextInteractionFlags(pages->textInteractionFlags() | Qt::TextSelectableByKeyboard);
        QTextCursor line = pages->document()->find("Reading");
        // find() leaves the word selected. Without the selection, Return has only the caret just
        // behind the word to tell the link by.
        line.clearSelection();
        pages->setTextCursor(line);
        QTest::keyClick(pages, Qt::Key_Return);
        QVERIFY(pages->source() != QUrl("contents.html"));
        // Qt runs neither of two actions whose shortcut is ambiguous, so Alt+Left must lead back
        // in spite of this one.
        QAction global; // as the main window has one
        global.setShortcut(QKeySequence::Back);
        global.setShortcutContext(Qt::ApplicationShortcut);
        pages->window()->addAction(&global);
        QTest::keyClick(pages, Qt::Key_Left, Qt::AltModifier);
        QCOMPARE(pages->source(), QUrl("contents.html"));
        const qreal size = pages->font().pointSizeF();
        QTest::keyClick(pages, Qt::Key_Plus, Qt::ControlModifier);
        QVERIFY(pages->font().pointSizeF() > size);
        QTest::keyClick(pages, Qt::Key_0, Qt::ControlModifier);
        QCOMPARE(pages->font().pointSizeF(), size);
    }

    void whoClosesItIsBackWhereHeWas()
    {
        QWidget book, other;
        other.show();
        book.show();
        book.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&book));
        ShowHelpTopic(nullptr, 517);
        QWidget* const help = shownPage()->window();
        QVERIFY(QTest::qWaitForWindowActive(help));
        // Now the wrong window lies above the book, so uppermost and last used are not the same.
        other.raise();
        help->close();
        QVERIFY(QTest::qWaitForWindowActive(&book));
    }

    void everyLinkLeadsSomewhere()
    {
        QString links = read(QStringLiteral("topics.map"));
        // "= searching.html#notes" in the map and the same target in an href both give
        // "searching.html" and "notes". Targets with a colon or slash before the name don't match.
        static const QRegularExpression link(QStringLiteral("(?:= |href=\")([\\w-]+\\.html)(?:#([\\w-]+))?"));
        for (const QString& page : QDir(GetResourceFile(QStringLiteral("help"))).entryList({QStringLiteral("*.html")}))
            links += read(page);
        int count = 0;
        for (const QRegularExpressionMatch& match : link.globalMatch(links)) {
            const QString page = read(match.captured(1));
            QVERIFY2(!page.isEmpty(), qPrintable(match.captured()));
            QVERIFY2(match.captured(2).isEmpty() || page.contains(QStringLiteral(" id=\"%1\"").arg(match.captured(2))),
                     qPrintable(match.captured()));
            ++count;
        }
        // A pattern or folder that yields nothing would otherwise pass, as the loop would never
        // run.
        QCOMPARE_GT(count, 20);
    }
};

QTEST_MAIN(HelpTest)
#include "HelpTest.moc"
