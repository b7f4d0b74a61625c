/*
 * Builds dialogs from CLMVistaDialog and its relatives, shows them for real and measures them.
 * Each test fills body() or form(), adds buttons, shows the dialog and then checks sizes, focus,
 * names or details. Sizes are mostly taken from the screen at hand, so that the dialogs are
 * pressed for room wherever the tests run. Layout and focus may settle only after show(), which is
 * why many checks wait for the window first or are tried repeatedly.
 */
#include "kit/VistaDialog.h"

#include "kit/LinkLabel.h"
#include "kit/ProblemLine.h"
#include "kit/Splash.h"
#include "kit/TaskDialog.h"

#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

class VistaDialogTest : public QObject
{
    Q_OBJECT

private slots:
    void theButtonsOfATallDialogStayOnTheScreen()
    {
        CLMVistaDialog dialog;
        auto* const tall = new QWidget;
        // Higher than most screens, so the dialog can't simply grow to fit its content.
        tall->setMinimumHeight(3000);
        dialog.body()->addWidget(tall);
        dialog.addOkCancel();
        dialog.layout()->activate(); // as by whoever asks for sizes before it is shown
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        QVERIFY(dialog.height() < dialog.screen()->availableSize().height());
        // The buttons may sit in nested widgets, so their place is mapped to the dialog. The whole
        // rectangle has to lie inside: a button cut off at the edge fails too.
        for (const auto* const each : dialog.findChildren<QPushButton*>())
            if (each->isVisible())
                QVERIFY(dialog.rect().contains(QRect(each->mapTo(&dialog, QPoint()), each->size())));
    }

    void thePictureOfTheStartHidesNoQuestion()
    {
        CLMSplash early;
        early.Show();
        QVERIFY(early.isVisible());
        CLMSplash late;
        CLMVistaDialog question;
        // Runs once exec() has started its event loop, so the question is already open. The early
        // picture must be gone by then, and the late one must not appear at all.
        QTimer::singleShot(0, &question, [&] {
            late.Show();
            QVERIFY(!early.isVisible() && !late.isVisible());
            question.accept();
        });
        QCOMPARE(question.exec(), int(QDialog::Accepted));
    }

    void enterPressesTheButtonThatHasTheKeys()
    {
        CLMVistaDialog dialog;
        auto* const add = new QPushButton(QStringLiteral("Add"));
        // Without this Qt itself would let the focused button take Enter. With it, QDialog would
        // give Enter to its default button.
        add->setAutoDefault(false);
        dialog.body()->addWidget(add);
        dialog.addOkCancel();
        dialog.show();
        add->setFocus();
        int clicks = 0;
        connect(add, &QPushButton::clicked, this, [&clicks] { ++clicks; });
        QTest::keyClick(add, Qt::Key_Return);
        QCOMPARE(clicks, 1);
        // Had Enter gone to OK as well, the dialog would be closed by now.
        QVERIFY(dialog.isVisible());
    }

    /// Such as what is wrong with a field.
    void growsForLinesThatComeLater()
    {
        CLMVistaDialog dialog;
        dialog.setExplanation(QString("What you have here stays. ").repeated(8));
        auto* const problem = new lm::ProblemLine;
        auto* const field = new QWidget;
        // Can't shrink below this size, so the line that comes later can't get its room from the
        // field.
        field->setMinimumSize(400, 50);
        dialog.body()->addWidget(field);
        dialog.body()->addWidget(problem);
        dialog.addOkCancel();
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        problem->tell(QString("There is no such folder. ").repeated(8));
        // The text wraps, so the height it needs depends on its width. The dialog is laid out
        // again only after events are processed, hence the repeated try.
        QTRY_VERIFY(problem->height() >= problem->heightForWidth(problem->width()));
    }

    void detailsOpenInSight()
    {
        CLMVistaDialog dialog;
        auto* const list = new QListWidget;
        // A list as high as the screen leaves the dialog hardly any room to spare when the details
        // open.
        list->setMinimumHeight(dialog.screen()->availableSize().height());
        dialog.body()->addWidget(list);
        dialog.SetFooterText(QStringLiteral("Choose a book.\nThen choose a chapter."));
        dialog.SetExpandoTexts(QStringLiteral("Show Details"), QStringLiteral("Hide Details"));
        dialog.addOkCancel();
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        const QRect screen = dialog.screen()->availableGeometry();
        // Puts the lower edge just above that of the screen. Details that open downwards would
        // leave the screen unless the dialog moves up or gives way.
        dialog.move(screen.left() + 50, screen.bottom() - dialog.height() - 2);
        dialog.ShowDetails(true);
        QVERIFY(screen.contains(dialog.geometry()));
    }

    void longListsGiveWayToTheFieldsBelow()
    {
        CLMVistaDialog dialog;
        auto* const list = new QTreeWidget;
        list->setMinimumHeight(dialog.screen()->availableSize().height());
        dialog.body()->addWidget(list);
        dialog.form()->addRow(QStringLiteral("&Name:"), new QLineEdit);
        dialog.addOkCancel();
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        // The list can scroll by itself. Its minimum height has to yield, rather than the whole
        // dialog with its fields being put into a scroll area.
        QVERIFY(!dialog.findChild<QScrollArea*>());
        QVERIFY(dialog.height() <= dialog.screen()->availableSize().height());
    }

    void longEntriesGiveWayAlsoOnPagesBehindOthers()
    {
        CLMVistaDialog dialog;
        const int screen = dialog.screen()->availableSize().width();
        auto* const behind = new QWidget;
        auto* const choice = new QComboBox(behind);
        // One entry a quarter wider than the screen: at 1920 pixels and 8 for an x, that is 2400 /
        // 8 = 300 letters.
        choice->addItem(QString(screen * 5 / 4 / dialog.fontMetrics().horizontalAdvance(u'x'), u'x'));
        auto* const row = new QHBoxLayout;
        // The choice lies in a row within a form on a page that isn't in front, so whatever limits
        // its width has to reach nested layouts and hidden pages.
        row->addWidget(choice);
        (new QFormLayout(behind))->addRow(row);
        auto* const pages = new QTabWidget;
        pages->addTab(new QWidget, QStringLiteral("Book List"));
        pages->addTab(behind, QStringLiteral("Keyboard"));
        dialog.body()->addWidget(pages);
        auto* const tall = new QWidget;
        // Forces the dialog to scroll up and down, so that there is a scroll area whose horizontal
        // bar can be checked.
        tall->setMinimumHeight(3000);
        dialog.body()->addWidget(tall);
        dialog.addOkCancel();
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        QTRY_VERIFY(!dialog.findChild<QScrollArea*>()->horizontalScrollBar()->isVisible());
    }

    void partsThatComeLaterLeaveTheButtonsOnTheScreen()
    {
        // Makes partsChanged() callable from the test, which otherwise only derived dialogs can
        // call.
        class Growing : public CLMVistaDialog
        {
        public:
            using CLMVistaDialog::partsChanged;
        } dialog;
        auto* const list = new QListWidget;
        const QRect screen = dialog.screen()->availableGeometry();
        list->setMinimumHeight(screen.height() * 3 / 4);
        // Hidden widgets take no room in a layout, so the dialog is first shown small and has to
        // find room for three quarters of the screen afterwards.
        list->hide();
        dialog.body()->addWidget(list);
        dialog.form()->addRow(QStringLiteral("&Name:"), new QLineEdit);
        // Six buttons in a row need much width, so they would be the first to be squeezed.
        for (int result = 0; result < 6; ++result)
            dialog.addButton(QStringLiteral("Search again"), result);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        list->show();
        dialog.partsChanged();
        QVERIFY(screen.contains(dialog.geometry()));
        // The list may give way, but not to nothing: on a screen 1080 high it asks for 810 and has
        // to keep more than 360.
        QCOMPARE_GT(list->height(), screen.height() / 3);
        for (const auto* const each : dialog.findChildren<QPushButton*>()) {
            if (!each->isVisible())
                continue;
            // Below this width the text of a button would be cut off.
            QCOMPARE_GE(each->width(), each->minimumSizeHint().width());
            QVERIFY(dialog.rect().contains(QRect(each->mapTo(&dialog, QPoint()), each->size())));
        }
    }

    void longMessagesScroll()
    {
        lm::TaskDialog dialog(nullptr);
        dialog.setContent(QStringLiteral("One of many books.\n").repeated(500));
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog));
        const auto* const scroller = dialog.findChild<QScrollArea*>();
        QVERIFY(scroller);
        const QScrollBar* const bar = scroller->verticalScrollBar();
        // Five hundred lines don't fit a usual screen, so the bar has to show, and it has to lie
        // inside the dialog to be of use.
        QTRY_VERIFY(bar->isVisible());
        QVERIFY(dialog.rect().contains(QRect(bar->mapTo(&dialog, QPoint()), bar->size())));
    }

    void keysReachFieldsFirstAndButtonsLast()
    {
        CLMVistaDialog dialog;
        // The buttons, help and heading are added before the fields on purpose: the order of the
        // keys must not follow the order in which parts were made.
        dialog.addOkCancel();
        dialog.setHelpTopic(1);
        dialog.SetMainInstruction(QStringLiteral("Heading"));
        auto* const first = new QLineEdit;
        auto* const second = new QLineEdit;
        dialog.form()->addRow(QStringLiteral("&Name:"), first);
        dialog.form()->addRow(QStringLiteral("&Place:"), second);
        dialog.form()->addRow(new QLabel(QStringLiteral("What the keyboard passes by")));
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));

        QStringList reached;
        // Notes who has the focus, then presses Tab. Five steps go through the five parts, and the
        // fifth Tab leads back to the first field, which the last check relies on. The label must
        // not turn up among them.
        for (int step = 0; step < 5; ++step) {
            QWidget* const focus = dialog.focusWidget();
            const auto* const button = qobject_cast<QPushButton*>(focus);
            reached << (focus == first ? "first" : focus == second ? "second" : button ? button->text() : "?");
            QTest::keyClick(focus, Qt::Key_Tab);
        }
        QCOMPARE(reached, QStringList({"first", "second", "Help", "OK", "Cancel"}));
        QCOMPARE(dialog.focusWidget(), first);
    }

    void keysPassTheLinksOfATextBothWays()
    {
        CLMVistaDialog dialog;
        auto* const text = new lm::LinkLabel(QStringLiteral("<a href='1'>Ruth 2</a> and <a href='2'>Ruth 3</a>"));
        // The flag for the keyboard makes a QLabel accept the focus by Tab and step through its
        // links.
        text->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
        auto* const field = new QLineEdit;
        dialog.body()->addWidget(text);
        dialog.body()->addWidget(field);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        field->setFocus();
        for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab}) {
            QStringList reached;
            for (int step = 0; step < 3; ++step) {
                QTest::keyClick(dialog.focusWidget(), key);
                // The label marks the link that has the focus as its selection, so the selected
                // text tells which one was reached.
                reached << (field->hasFocus() ? QStringLiteral("field") : text->selectedText());
            }
            const bool isBack = key == Qt::Key_Backtab;
            // Forward the keys go over Ruth 2 and Ruth 3 to the field, backward over Ruth 3 and
            // Ruth 2. Both rounds end in the field, so the second starts from the same place as
            // the first.
            QCOMPARE(reached, QStringList({isBack ? "Ruth 3" : "Ruth 2", isBack ? "Ruth 2" : "Ruth 3", "field"}));
        }
    }

    void readersWhoDontSeeHearWhatFieldsAreCalled()
    {
        CLMVistaDialog dialog;
        dialog.setWindowTitle(QStringLiteral("Dialog"));
        auto* const choice = new QComboBox;
        choice->setEditable(true);
        dialog.form()->addRow(QStringLiteral("&Find:"), choice);
        auto* const group = new QGroupBox(QStringLiteral("&Range"));
        auto* const tabs = new QTabWidget;
        tabs->addTab(new QTreeWidget, QStringLiteral("Word &List"));
        auto* const named = new QListWidget;
        named->setAccessibleName(QStringLiteral("Own name"));
        for (QWidget* const part : std::initializer_list<QWidget*>{group, tabs, named, new QListWidget})
            dialog.body()->addWidget(part);
        (new QVBoxLayout(group))->addWidget(new QComboBox);
        dialog.show();
        const auto nameOf = [](const QWidget* part) { return part ? part->accessibleName() : QString(); };
        QCOMPARE(nameOf(choice), QString()); // its label is read
        // The label belongs to the choice, but the keys go to the line edit within it, which needs
        // a name itself. The & of the label is left out.
        QCOMPARE(nameOf(choice->lineEdit()), "Find");
        QCOMPARE(nameOf(group->findChild<QComboBox*>()), "Range");
        QCOMPARE(nameOf(tabs->widget(0)), "Word List");
        // A name that was set by hand isn't replaced.
        QCOMPARE(nameOf(named), "Own name");
        // This list has no label, group, tab or name of its own, so the title of the window is
        // used. The index counts the items of the body: a part added above it in this test would
        // shift it.
        QCOMPARE(nameOf(dialog.body()->itemAt(4)->widget()), "Dialog");
    }

    void detailsComeAndGoWithoutATrace()
    {
        CLMVistaDialog dialog;
        dialog.SetMainInstruction(QStringLiteral("Heading"));
        // Long enough to wrap, so the height of the dialog depends on its width and rounding or a
        // second layout would show up as a changed size.
        dialog.SetFooterText(
            QStringLiteral("Enter a name of several words, which then wraps over some lines. ").repeated(4));
        dialog.SetExpandoTexts(QStringLiteral("Show Details"), QStringLiteral("Hide Details"));
        dialog.form()->addRow(QStringLiteral("&Name:"), new QLineEdit);
        dialog.addOkCancel();
        dialog.resize(420, 300);
        dialog.show();
        // Taken after show(), as the dialog may not keep the size that was asked for.
        const QSize collapsed = dialog.size();

        QPushButton* expander = nullptr;
        // The button is found by its text, which changes on each click, so the pointer is kept for
        // the second one.
        for (auto* const button : dialog.findChildren<QPushButton*>()) {
            if (button->text() == u"Show Details")
                expander = button;
        }
        QVERIFY(expander);
        expander->click();
        QVERIFY(dialog.detailsShown());
        QCOMPARE_GT(dialog.height(), collapsed.height());
        QCOMPARE(expander->text(), QStringLiteral("Hide Details"));
        expander->click();
        QVERIFY(!dialog.detailsShown());
        QCOMPARE(dialog.size(), collapsed);
    }
};

QTEST_MAIN(VistaDialogTest)
#include "VistaDialogTest.moc"
