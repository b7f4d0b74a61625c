/*
 * Tests the settings dialog from outside: it finds the fields by their widget type, works them as
 * a user would and compares what is shown or set afterwards. Each test first puts fresh settings
 * in the place of the shared ones, while the library of six books is made once for all tests. One
 * test makes random changes and compares the texts of all fields from one dialog to the next; the
 * others check single promises, such as that Cancel restores what was there.
 */
#include "studytools/SettingsDialog.h"

#include "core/SettingsFile.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "library/Library.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/tests/SharedServices.h"
#include "studytools/DisplayPages.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QRandomGenerator>
#include <QSpinBox>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QtTest>

namespace
{

// Counts over the whole run and is never set back. The test that compares it with 0 and 1 relies
// on being the only one that opens such a window.
int refreshed = 0;

// The least that can be opened as a document: an empty widget that counts how often it is told to
// refresh.
struct Window : CLMDocBase {
    Window()
        : CLMDocBase(new QWidget)
    {
    }
    void OnSync(const CLMLocationPtr&, bool) override {}
    void Refresh() override { ++refreshed; }
};

// Colour buttons have no text, only a name for screen readers, and that tells them from the
// others.
bool showsColor(const QPushButton& button)
{
    return button.text().isEmpty() && !button.accessibleName().isEmpty();
}

/// What the reader sees chosen on all pages, a line each.
QStringList readChoices(const QWidget& dialog)
{
    QStringList choices;
    // The search goes through all levels, so pages out of sight are read too, as are the line
    // edits inside spin boxes.
    for (const QWidget* const field : dialog.findChildren<QWidget*>()) {
        if (const auto* const box = qobject_cast<const QCheckBox*>(field)) {
            choices += box->text() + (box->isChecked() ? " [x]" : " [ ]");
        } else if (const auto* const number = qobject_cast<const QSpinBox*>(field)) {
            choices += number->text();
        } else if (const auto* const list = qobject_cast<const QComboBox*>(field)) {
            choices += list->currentText();
        } else if (const auto* const text = qobject_cast<const QLineEdit*>(field)) {
            choices += text->text();
        } else if (const auto* const table = qobject_cast<const QTableWidget*>(field)) {
            for (int row = 0; row < table->rowCount(); ++row)
                choices +=
                    QString::number(row) + ' ' + table->item(row, 0)->text() + " = " + table->item(row, 1)->text();
        } else if (const auto* const items = qobject_cast<const QListWidget*>(field)) {
            // Of books, the ticked ones come first the next time.
            const bool isOrdered = items->accessibleName().endsWith("in this order");
            // The row counts only where the order is itself a choice. Elsewhere the number is 0,
            // so "0 Bible 1 [x]" stays the same line wherever the book stands.
            for (int row = 0; row < items->count(); ++row)
                choices += QString::number(isOrdered ? row : 0) + ' ' + items->item(row)->text() +
                           (items->item(row)->checkState() ? " [x]" : " [ ]");
        } else if (const auto* const button = qobject_cast<const QPushButton*>(field)) {
            // The colour is nowhere in the button's texts, so it is read from the middle pixel of
            // its picture. grab() isn't const, hence the cast.
            if (showsColor(*button))
                choices +=
                    button->accessibleName() + ' ' +
                    const_cast<QPushButton*>(button)->grab().toImage().pixelColor(button->rect().center()).name();
        }
    }
    choices.sort(); // the page in sight comes last
    return choices;
}

QString tellDifference(const QStringList& shown, const QStringList& expected, int seed)
{
    QString text = QStringLiteral("seed %1:").arg(seed);
    // value() gives an empty string past the end, so lists of unequal length can be compared. As
    // both are sorted, one change may shift several lines: "a, b" against "b, c" differs in both.
    for (qsizetype i = 0; i < std::max(shown.size(), expected.size()); ++i)
        if (shown.value(i) != expected.value(i))
            text += QStringLiteral("\n%1 in place of %2").arg(shown.value(i), expected.value(i));
    return text;
}

void chooseColor(QPushButton& button, QRgb color)
{
    // click() doesn't return before the modal colour dialog is closed. The answer has to be queued
    // first, so that the dialog's own event loop runs it.
    QTimer::singleShot(0, [color] {
        auto* const dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
        dialog->setCurrentColor(QColor(color));
        dialog->accept();
    });
    button.click();
}

/// As a reader does it who tries whatever there is.
void changeAnything(const QWidget& dialog, QRandomGenerator& chance)
{
    const QList<QWidget*> fields = dialog.findChildren<QWidget*>();
    // Any widget may be drawn, even a label or a frame; then nothing is changed in this step.
    QWidget* const field = fields[chance.bounded(fields.size())];
    if (auto* const box = qobject_cast<QCheckBox*>(field)) {
        box->click();
    } else if (qobject_cast<QSpinBox*>(field) || qobject_cast<QComboBox*>(field)) {
        // At the end of a range or list the key may change nothing, which is fine here.
        QTest::keyClick(field, chance.bounded(2) ? Qt::Key_Up : Qt::Key_Down);
    } else if (auto* const table = qobject_cast<QTableWidget*>(field)) {
        if (table->rowCount())
            table->item(chance.bounded(table->rowCount()), chance.bounded(2))
                ->setText("Mine " + QString::number(chance.bounded(100)));
    } else if (auto* const items = qobject_cast<QListWidget*>(field)) {
        QListWidgetItem* const item = items->item(chance.bounded(items->count()));
        items->setCurrentItem(item);
        // Items carry the checkable flag by default, so only a valid check state shows that there
        // is a box to tick.
        if (item->flags() & Qt::ItemIsUserCheckable && item->data(Qt::CheckStateRole).isValid())
            item->setCheckState(item->checkState() ? Qt::Unchecked : Qt::Checked);
    } else if (auto* const button = qobject_cast<QPushButton*>(field)) {
        // The upper byte is the opacity and is forced to full: 0x12345678 becomes 0xFF345678. Of
        // the buttons with text only the three named here are pressed, so no random click on
        // another can end the dialog.
        if (showsColor(*button))
            chooseColor(*button, chance.generate() | 0xFF000000);
        else if (button->text() == "&Up" || button->text() == "&Down" || button->text() == "Remove")
            button->click();
    } else if (auto* const text = qobject_cast<QLineEdit*>(field); text && !text->placeholderText().isEmpty()) {
        // Only fields with a placeholder are typed into, which leaves out the line edits inside
        // spin boxes.
        QTest::keyClicks(text, "a/");
    }
}

} // namespace

class SettingsDialogTest : public QObject
{
    Q_OBJECT

private slots:
    // The books get the numbers 1 to 6 in this order, so "Bible 2" has the number 2, which tests
    // below expect as the default Bible. Two books in each category leave something else to
    // choose.
    void initTestCase()
    {
        const LM::CLMGlobalObjects& services = makeServices();
        int id = 0;
        for (const auto& [title, category] :
             {std::pair("Bible 1", ebcBibles), std::pair("Bible 2", ebcBibles),
              std::pair("Dictionary 1", ebcDictionaries), std::pair("Dictionary 2", ebcDictionaries),
              std::pair("Commentary 1", ebcCommentaries), std::pair("Commentary 2", ebcCommentaries)}) {
            LMLibrary::_sBook book;
            book.BOOKID = lm::BookId(++id);
            book.TITLE = QString::fromLatin1(title);
            book.CATEGORY = category;
            book.PARENTID = services.m_library->CategoryFolder(category);
            services.m_library->AddBook(book);
        }
    }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }

    void openWindowsHearOfAnotherDefaultBible()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        lm::MainWindow window(*LM::services().m_syncObject);
        // Registers a factory for the type, so that opening a document of that type creates the
        // counting window.
        window.documents().add(
            {.type = dtBookmarks, .name = "window.lanternist", .create = [] { return std::make_unique<Window>(); }});
        QVERIFY(OpenDocumentByType(dtBookmarks, nullptr));
        CLMSettingsDialog dialog(nullptr);
        dialog.findChild<QCheckBox*>()->click(); // no page is made of that
        dialog.accept();
        QCOMPARE(refreshed, 0);

        CLMSettingsDialog again(nullptr);
        // Only lists that offer "Bible 2" are touched. setCurrentIndex() doesn't send activated(),
        // which Qt keeps for choices by the user, so the test sends it itself.
        for (QComboBox* const list : again.findChildren<QComboBox*>())
            if (const int bible = list->findText("Bible 2", Qt::MatchContains); bible >= 0) {
                list->setCurrentIndex(bible);
                emit list->activated(bible);
            }
        again.accept();
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 2);
        // Exactly one refresh for the whole dialog, not one for each list that was changed.
        QCOMPARE(refreshed, 1);
    }

    void twoClicksMarkTheNumberBesideItsUnit()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        CLMSettingsDialog dialog(nullptr);
        auto* const number = dialog.findChild<QSpinBox*>();
        auto* const field = number->findChild<QLineEdit*>();
        // From the lowest value, one more is sure to differ and, given a range of at least two
        // values, to be allowed.
        number->setValue(number->minimum());
        // Clicks two pixels from the right edge, beside the number rather than on it. The digits
        // typed next must replace the number: with 8 marked, "9" gives 9, while unmarked it would
        // be added to the 8.
        QTest::mouseDClick(field, Qt::LeftButton, {}, {field->width() - 2, field->height() / 2});
        QTest::keyClicks(field, QString::number(number->minimum() + 1));
        QCOMPARE(number->value(), number->minimum() + 1);
    }

    /// Who chooses larger letters for the library sees them there at once.
    void openListsFollowTheirLetters()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        // Exists before the dialog does, since the test is about lists that are already open.
        lm::Tree library;
        const int before = library.fontInfo().pointSize();
        CLMSettingsDialog dialog(nullptr);
        auto* const size = dialog.findChild<CLMAppearanceDialog*>()->findChild<QSpinBox*>();
        size->setValue(before + 7);
        // Waits, as the letters may change only once events have run. After reject() the old size
        // has to be back at once.
        QTRY_COMPARE(library.fontInfo().pointSize(), before + 7);
        dialog.reject();
        QCOMPARE(library.fontInfo().pointSize(), before);
    }

    /// Whatever was chosen, the dialog shows it the next time, and nothing of what was cancelled.
    void choicesHoldAsTheyWereMade()
    {
        // Settings are saved into this folder, which is deleted with the variable, so it has to
        // outlive the loop.
        const QTemporaryDir folder;
        qputenv("LANTERNIST_DATA", folder.path().toUtf8());
        // Without the variable the count is 0 and is raised to 1. The same seed makes the same
        // choices again, but the loop starts at 1, so repeating seed 37 takes a count of at least
        // 37.
        const int seeds = std::max(qEnvironmentVariableIntValue("SETTINGS_SEEDS"), 1);
        for (int seed = 1; seed <= seeds; ++seed) {
            QRandomGenerator chance(seed);
            CLMSettings::Reset(std::make_unique<CLMSettings>());
            QStringList expected;
            for (int time = 0; time < 10; ++time) {
                lm::applyTheme(lm::themeOf(CLMSettings::Instance()->m_ribbontheme)); // as each start does
                CLMSettingsDialog dialog(nullptr);
                const QStringList shown = readChoices(dialog);
                // The first round has nothing to compare with, since each seed begins with fresh
                // settings.
                if (time > 0)
                    QVERIFY2(shown == expected, qPrintable(tellDifference(shown, expected, seed)));
                // Holds for the rounds that aren't accepted: the next dialog must show what this
                // one showed before the changes.
                expected = shown;
                for (int change = chance.bounded(60); change > 0; --change)
                    changeAnything(dialog, chance);
                // Two rounds in three are accepted. The rest are split evenly between Cancel and a
                // dialog that is destroyed without an answer, which must also leave nothing
                // behind.
                if (chance.bounded(3)) {
                    dialog.accept();
                    expected = readChoices(dialog);
                } else if (chance.bounded(2)) {
                    dialog.reject();
                }
                if (chance.bounded(2))
                    continue;
                QCOMPARE(SaveSettings(), QString());
                // Drops the settings in memory, so that what the next dialog shows can come only
                // from the file. About half of the rounds skip this and go on with those in
                // memory.
                CLMSettings::Reset(nullptr);
                QCOMPARE(LoadSettings(), QString());
            }
        }
    }

    void cancelTakesEverythingBack_data()
    {
        // The two ways a dialog goes without being accepted: reject(), or deletion while it is
        // still open.
        QTest::addColumn<bool>("isAnswered");
        QTest::newRow("Cancel") << true;
        QTest::newRow("end of the program") << false;
    }

    /// Every field of every page: a change is in the settings at once, and Cancel takes it back.
    void cancelTakesEverythingBack()
    {
        QFETCH(bool, isAnswered);
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        CLMSettings& settings = *CLMSettings::Instance();
        auto dialog = std::make_unique<CLMSettingsDialog>(nullptr);
        // Changes the fields by kind, so a field added to a page later is covered without a change
        // here, as long as it is of one of these kinds.
        for (QCheckBox* const box : dialog->findChildren<QCheckBox*>())
            box->click();
        for (QSpinBox* const number : dialog->findChildren<QSpinBox*>())
            number->stepUp();
        for (QComboBox* const list : dialog->findChildren<QComboBox*>())
            if (list->count() > 1) {
                list->setCurrentIndex(list->count() - 1);
                emit list->activated(list->currentIndex());
            }
        for (QTableWidget* const table : dialog->findChildren<QTableWidget*>())
            table->item(0, 0)->setText("Mine");
        // Nothing has been accepted yet: these checks show that the changes take effect while the
        // dialog is open.
        QCOMPARE(settings.m_masterBible.m_value, 2);
        QCOMPARE(settings.m_ribbontheme.m_value, int(lm::Theme::silver));
        QCOMPARE(settings.m_rssrefreshtime.m_value, 35791); // never
        QCOMPARE(settings.m_webdefine.m_dictionaries.front().title, "Mine");
        QVERIFY(settings.m_VerseLinkPolicy.m_bHoverInformationWindow == false);
        QVERIFY(settings.m_enhanced.BibleSettings.bAttributesItalic.value.second);

        // Changed behind the open dialog's back. Cancel may take back only the dialog's own
        // changes, so putting the whole old settings back would fail below.
        settings.m_drpsettings.m_planId = 7; // by another window
        if (isAnswered)
            dialog->reject();
        dialog.reset();
        // Freshly made settings equal those the test began with, so they serve as the measure of
        // what has to be restored.
        const CLMSettings delivered;
        QCOMPARE(settings.m_drpsettings.m_planId.m_value, 7u);
        QCOMPARE(settings.m_masterBible.m_value, delivered.m_masterBible.m_value);
        QCOMPARE(settings.m_ribbontheme.m_value, delivered.m_ribbontheme.m_value);
        QCOMPARE(settings.m_rssrefreshtime.m_value, delivered.m_rssrefreshtime.m_value);
        QCOMPARE(settings.m_webdefine.m_dictionaries.front().title, delivered.m_webdefine.m_dictionaries.front().title);
        QVERIFY(settings.m_VerseLinkPolicy.m_bHoverInformationWindow);
        QVERIFY(!settings.m_enhanced.BibleSettings.bAttributesItalic.value.second);
    }
};

QTEST_MAIN(SettingsDialogTest)
#include "SettingsDialogTest.moc"
