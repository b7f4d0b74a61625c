/*
 * Drives a real window with simulated clicks and keys to check where the keyboard focus lies
 * afterwards and which text WritersClicks still remembers. The window holds a plain page and a
 * line edit; most tests focus the edit, click elsewhere, then compare the focused widget or
 * textLeft(). Each test makes its own WritersClicks first, so that it is there before the clicks
 * it has to see. Clicks go to the window's handle and not to a widget, so they take the normal way
 * through the application.
 */
#include "kit/WritersClicks.h"
#include "kit/Tree.h"

#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QScrollBar>
#include <QTest>
#include <QTreeWidget>

using namespace lm;

class WritersClicksTest : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // The note fills y 0 to 29 and the page y 50 to 99, so the centre of one never hits the
        // other.
        m_window.resize(300, 100);
        m_page.setGeometry(0, 50, 300, 50);
        // A plain QWidget takes no focus by default; without this a click on the page would leave
        // the focus in the note.
        m_page.setFocusPolicy(Qt::StrongFocus);
        m_note.setGeometry(0, 0, 300, 30);
        m_window.show();
        m_window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&m_window));
    }

    void theTextIsKnownUntilAKeyIsPressed()
    {
        const WritersClicks clicks(nullptr);
        m_note.setFocus();
        click(m_page);
        QCOMPARE(QApplication::focusWidget(), &m_page);
        QCOMPARE(WritersClicks::textLeft(), &m_note);
        QMenu menu;
        menu.addAction("Add Bookmark");
        menu.popup(m_window.mapToGlobal(QPoint(0, 60)));
        QTest::mouseClick(menu.windowHandle(), Qt::LeftButton, {}, {10, 10});
        QCOMPARE(WritersClicks::textLeft(), &m_note);
        // The click in the menu above had to leave the remembered text alone; a key press is what
        // clears it.
        QTest::keyClick(m_window.windowHandle(), Qt::Key_Down);
        QCOMPARE(WritersClicks::textLeft(), nullptr);
    }

    void whoScrollsAListByItsBarWritesOn()
    {
        const WritersClicks clicks(nullptr);
        QListWidget list(&m_window);
        // Fifty rows can't fit into 50 pixels, so the list must show its bar.
        for (int i = 0; i < 50; ++i)
            list.addItem(QString::number(i));
        list.setGeometry(m_page.geometry());
        list.show();
        m_note.setFocus();
        const QWidget& bar = *list.verticalScrollBar();
        QTRY_VERIFY(bar.isVisible());
        const QPoint place = bar.mapTo(&m_window, bar.rect().center());
        QTest::mousePress(m_window.windowHandle(), Qt::LeftButton, {}, place);
        QTest::mouseRelease(m_window.windowHandle(), Qt::LeftButton, {}, place);
        QTRY_VERIFY(m_note.hasFocus());
        click(list);
        // Gives a late return of the focus time to happen, so that it would be noticed.
        QTest::qWait(50);
        QVERIFY(list.hasFocus());
    }

    void whoOpensAFolderByItsArrowWritesOn()
    {
        const WritersClicks clicks(nullptr);
        QTreeWidget library(&m_window);
        library.setHeaderHidden(true);
        auto* const folder = new QTreeWidgetItem(&library, {"Bibles"});
        new QTreeWidgetItem(folder, {"King James"});
        library.setGeometry(m_page.geometry());
        library.show();
        const QRect name = library.visualItemRect(folder);
        // The arrow comes first: it opens the folder, and the click on the name must then leave it
        // open.
        for (const bool isArrow : {true, false}) {
            m_note.setFocus();
            // The item's rectangle starts after the indentation, so half its left edge falls in
            // the arrow's column.
            const QPoint place(isArrow ? name.left() / 2 : name.left() + 5, name.center().y());
            QTest::mouseClick(m_window.windowHandle(), Qt::LeftButton, {}, library.viewport()->mapTo(&m_window, place));
            QTest::qWait(50);
            QVERIFY(folder->isExpanded());
            QCOMPARE(QApplication::focusWidget(), isArrow ? static_cast<QWidget*>(&m_note) : &library);
        }
    }

    void aListIsNoText()
    {
        const WritersClicks clicks(nullptr);
        Tree contents(&m_window);
        contents.show();
        contents.setFocus();
        click(m_page);
        QCOMPARE(WritersClicks::textLeft(), nullptr);
    }

    void aClickThatClosesAMenuGoesOnToTheText()
    {
        const WritersClicks clicks(nullptr);
        for (QWidget* const hit : std::initializer_list<QWidget*>{&m_note, &m_page}) {
            QWidget* const before = hit == &m_note ? &m_page : static_cast<QWidget*>(&m_note);
            before->setFocus();
            QMenu menu;
            menu.setAttribute(Qt::WA_NoMouseReplay); // as on some systems
            menu.addAction("Open");
            menu.popup(m_window.mapToGlobal(QPoint(0, 200)));
            click(*hit);
            QVERIFY(!menu.isVisible());
            QTest::qWait(50);
            QCOMPARE(m_window.focusWidget(), &m_note); // a page stays as it is
        }
    }

private:
    // The centre is in the coordinates of the parent, so the part must be a direct child of
    // m_window.
    void click(const QWidget& part)
    {
        QTest::mouseClick(m_window.windowHandle(), Qt::LeftButton, {}, part.geometry().center());
    }

    // Declared before its children, so it is destroyed after them and doesn't try to delete
    // members itself.
    QWidget m_window;
    QWidget m_page{&m_window};
    QLineEdit m_note{&m_window};
};

QTEST_MAIN(WritersClicksTest)
#include "WritersClicksTest.moc"
