#include "markup/DocumentStyleSheet.h"
#include "core/DocColorSettings.h"

#include <QTest>

class DocumentStyleSheetTest : public QObject
{
    Q_OBJECT

private slots:
    void colours();
    void followsTheSettings();
};

void DocumentStyleSheetTest::colours()
{
    QCOMPARE(ColorToHtml(255), "#FF0000");
    QCOMPARE(ColorToHtml(19 | 112 << 8 | 171 << 16), "#1370AB");
}

void DocumentStyleSheetTest::followsTheSettings()
{
    CLMDocColorSettings settings;
    settings.m_color_background = 0x00E0F0FF;
    settings.m_color_link_media = 0x00008000;
    settings.m_decoration_link_media = static_cast<LMColors::_TextDecoration>(5);
    const QByteArray rules = BuildDocumentStyleSheet(settings)->bytes();
    QVERIFY(rules.startsWith("body { background-color:#FFF0E0; margin: 0px; }a.GlossaryLink { color:#2F5D7C;"));
    QVERIFY(rules.contains("a.MediaLink { color:#008000; text-decoration:none; }"));
    QVERIFY(rules.contains(".normaltext { color:#0000C0; }"));
    QVERIFY(!rules.contains(".overridecolor"));

    settings.m_color_background = 0x00201000;
    QVERIFY(BuildDocumentStyleSheet(settings)->bytes().contains("body, .bookView { color:#E8E4DA; }"));

    settings.m_override_text_color = true;
    QVERIFY(BuildDocumentStyleSheet(settings)->bytes().contains("body, .bookView { color:#0000C0; }"));
    QVERIFY(BuildDocumentStyleSheet(settings)->bytes().contains(".overridecolor { color:#0000C0; }"));
}

QTEST_GUILESS_MAIN(DocumentStyleSheetTest)
#include "DocumentStyleSheetTest.moc"
