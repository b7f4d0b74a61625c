#include "kit/VistaDialog.h"

#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

class VistaDialogTest : public QObject
{
    Q_OBJECT

private slots:
    void detailsComeAndGoWithoutATrace()
    {
        CLMVistaDialog dialog;
        dialog.SetMainInstruction(QStringLiteral("Heading"));
        dialog.SetFooterText(
            QStringLiteral("Enter a name of several words, which then wraps over some lines. ").repeated(4));
        dialog.SetExpandoTexts(QStringLiteral("Show Details"), QStringLiteral("Hide Details"));
        dialog.form()->addRow(QStringLiteral("&Name:"), new QLineEdit);
        dialog.addOkCancel();
        dialog.resize(420, 300);
        dialog.show();
        const QSize collapsed = dialog.size();

        QPushButton* expander = nullptr;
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
