/*
 * Builds the style sheet of book pages from a local settings object and checks its text. The
 * colour tests read rules back from the bytes, so they depend on the order and spelling of the
 * sheet: the body rule comes first, and whatever is for printing stands behind an @. The
 * data-driven test turns the HTML colours back into setting values and measures their contrast
 * against the paper for several backgrounds and themes.
 */
#include "markup/DocumentStyleSheet.h"

#include "core/Settings.h"

#include <QRegularExpression>
#include <QTest>

class DocumentStyleSheetTest : public QObject
{
    Q_OBJECT

private slots:
    void colours();
    void followsTheSettings();
    void whiteLettersOfDarkPagesArePrinted();
    void allTextCanBeRead_data();
    void allTextCanBeRead();
};

void DocumentStyleSheetTest::colours()
{
    QCOMPARE(ColorToHtml(255), "#FF0000");
    // A setting holds red in its lowest byte, HTML writes red first: 19, 112 and 171 are 13, 70
    // and AB in hex.
    QCOMPARE(ColorToHtml(19 | 112 << 8 | 171 << 16), "#1370AB");
}

void DocumentStyleSheetTest::followsTheSettings()
{
    CLMSettings settings;
    // Read from the low byte up this is FF, F0, E0, hence #FFF0E0 in the body rule below.
    settings.m_doccolors.m_color_background = 0x00E0F0FF;
    settings.m_doccolors.m_color_link_media = 0x00006000;
    settings.m_doccolors.m_decoration_link_media = static_cast<LMColors::_TextDecoration>(5);
    const QByteArray rules = BuildDocumentStyleSheet(settings)->bytes();
    QVERIFY(rules.startsWith("body { background-color:#FFF0E0; margin: 0px; }a.GlossaryLink { color:#"));
    QVERIFY(rules.contains("a.MediaLink { color:#006000; text-decoration:none; }"));
    QVERIFY(rules.contains(".normaltext { color:#0000C0; }"));
    QVERIFY(!rules.contains(".overridecolor"));
    QVERIFY(!rules.contains("linkToStrongs"));

    // The size is a ratio to 12: the settings start at 12 / 12, and the value 168 makes it 20 /
    // 12.
    QVERIFY(rules.contains("--letters:calc(12 / 12)"));
    settings.m_bookfontsize = 168;
    QVERIFY2(BuildDocumentStyleSheet(settings)->bytes().contains("--letters:calc(20 / 12)"),
             "lines keep their letters");

    // The rule for linkToStrongs is there only while the numbers are switched off; the check above
    // found none with the default.
    settings.m_strongsnumbers = false;
    QVERIFY(BuildDocumentStyleSheet(settings)->bytes().contains("linkToStrongs"));

    settings.m_doccolors.m_override_text_color = true;
    const QByteArray overridden = BuildDocumentStyleSheet(settings)->bytes();
    QVERIFY(overridden.contains(".overridecolor { color:#0000C0; }"));
    QVERIFY(overridden.contains("--ink:#0000C0;"));
}

void DocumentStyleSheetTest::whiteLettersOfDarkPagesArePrinted()
{
    CLMSettings settings;
    settings.m_ribbontheme = 1;
    const QByteArray rules = BuildDocumentStyleSheet(settings)->bytes();
    const auto whiteLetters = rules.indexOf("[color='#ffffff' i]");
    // A missing selector gives -1, which fails here too.
    QVERIFY(whiteLetters > rules.indexOf("@media print"));
}

void DocumentStyleSheetTest::allTextCanBeRead_data()
{
    QTest::addColumn<int>("background");
    QTest::addColumn<int>("theme");
    QTest::addColumn<bool>("isPageDark");

    constexpr int white = 0xFFFFFF;
    QTest::newRow("white") << white << 0 << false;
    QTest::newRow("black theme") << white << 1 << true;
    // The theme darkens only the white background of the row before; a chosen colour stays as it
    // is.
    QTest::newRow("chosen in the black theme") << 0xD8ECF4 << 1 << false;
    QTest::newRow("gray") << 0x808080 << 0 << false;
    // Between this gray and the one before, the page goes from light to dark.
    QTest::newRow("dark gray") << 0x707070 << 0 << true;
    QTest::newRow("black") << 0 << 0 << true;
    QTest::newRow("pure red") << 0x0000FF << 0 << false;
}

void DocumentStyleSheetTest::allTextCanBeRead()
{
    QFETCH(int, background);
    QFETCH(int, theme);
    QFETCH(bool, isPageDark);
    CLMSettings settings;
    settings.m_doccolors.m_color_background = background;
    settings.m_ribbontheme = theme;

    // Swaps the outer bytes: FFF0E0 becomes 0xE0F0FF.
    const auto toSetting = [](const QString& html) {
        const int rgb = html.toInt(nullptr, 16);
        return rgb >> 16 | (rgb & 0xFF00) | (rgb & 0xFF) << 16;
    };
    // Cut at the first @, so that colours for print aren't measured against the paper of the
    // screen.
    const QString rules = QString::fromUtf8(BuildDocumentStyleSheet(settings)->bytes()).section(u'@', 0, 0);
    const int paper = toSetting(rules.section(u'#', 1, 1).first(6));
    QCOMPARE(LMColors::GetContrast(paper, 0xFFFFFF) > LMColors::GetContrast(paper, 0), isPageDark);
    static const QRegularExpression text("(\\S*(?: { color|--(?:ink|quiet|link|jesus|number|source))):#(\\w{6})");
    int count = 0;
    for (const QRegularExpressionMatch& found : text.globalMatch(rules)) {
        const double contrast = LMColors::GetContrast(toSetting(found.captured(2)), paper);
        QVERIFY2(contrast >= 4.5, qPrintable(QStringLiteral("%1: %2").arg(found.captured(1)).arg(contrast)));
        ++count;
    }
    // Keeps the loop from passing because the pattern found too little; a new text colour in the
    // sheet changes this number.
    QCOMPARE(count, 14);
    const auto colourOf = [&](const char* name) { return toSetting(rules.section(name, 1).first(6)); };
    QVERIFY(LMColors::GetContrast(colourOf("--ink:#"), colourOf("--selected:#")) >= 4.5);
}

QTEST_GUILESS_MAIN(DocumentStyleSheetTest)
#include "DocumentStyleSheetTest.moc"
