#include "studytools/SettingsDialog.h"

#include "kit/Theme.h"
#include "library/Library.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/tests/SharedServices.h"

#include <QCheckBox>
#include <QComboBox>
#include <QListWidget>
#include <QSpinBox>
#include <QTableWidget>
#include <QtTest>

namespace
{

int refreshed = 0;

struct Window : CLMDocBase {
    Window()
        : CLMDocBase(new QWidget)
    {
    }
    void OnSync(const CLMLocationPtr&, bool) override {}
    void Refresh() override { ++refreshed; }
};

} // namespace

class SettingsDialogTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        const LM::CLMGlobalObjects& services = makeServices();
        for (const int id : {1, 2}) {
            LMLibrary::_sBook book;
            book.BOOKID = lm::BookId(id);
            book.TITLE = "Bible " + QString::number(id);
            book.CATEGORY = ebcBibles;
            book.PARENTID = services.m_library->CategoryFolder(ebcBibles);
            services.m_library->AddBook(book);
        }
    }
    void cleanupTestCase() { LM::CLMGlobalObjects::Release(); }

    void openWindowsHearOfAnotherDefaultBible()
    {
        CLMSettings::Reset(std::make_unique<CLMSettings>());
        lm::MainWindow window(*LM::services().m_syncObject);
        window.documents().add({.type = dtBookmarks, .name = "window.lanternist", .create = [] {
                                    return std::make_unique<Window>();
                                }});
        QVERIFY(OpenDocumentByType(dtBookmarks, nullptr));
        CLMSettingsDialog dialog(nullptr);
        dialog.findChild<QCheckBox*>()->click(); // no page is made of that
        dialog.accept();
        QCOMPARE(refreshed, 0);

        CLMSettingsDialog again(nullptr);
        for (QComboBox* const list : again.findChildren<QComboBox*>())
            if (const int bible = list->findText("Bible 2", Qt::MatchContains); bible >= 0) {
                list->setCurrentIndex(bible);
                emit list->activated(bible);
            }
        again.accept();
        QCOMPARE(CLMSettings::Instance()->m_masterBible.m_value, 2);
        QCOMPARE(refreshed, 1);
    }

    void cancelTakesEverythingBack_data()
    {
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
        QCOMPARE(settings.m_masterBible.m_value, 2);
        QCOMPARE(settings.m_ribbontheme.m_value, int(lm::Theme::silver));
        QCOMPARE(settings.m_rssrefreshtime.m_value, 35791); // never
        QCOMPARE(settings.m_webdefine.m_dictionaries.front().title, "Mine");
        QVERIFY(settings.m_VerseLinkPolicy.m_bHoverInformationWindow == false);
        QVERIFY(settings.m_enhanced.BibleSettings.bAttributesItalic.value.second);

        settings.m_drpsettings.m_planId = 7; // by another window
        if (isAnswered)
            dialog->reject();
        dialog.reset();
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
