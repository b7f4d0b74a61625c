#include "PageTester.h"

#include "markup/PageFrames.h"
#include "web/HtmlEditing.h"

#include <QSignalSpy>
#include <QTest>

class HtmlEditingTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void knowsWhetherTheTextWasChanged();
    void keepsTheTextWithoutItsPage();
    void buttonsFollowTheCaret();
    void noticesATypedReference_data();
    void noticesATypedReference();

private:
    class View : public CLMHtmlView
    {
    public:
        void LinkReferenceAtCaret() override { ++references; }
        int references = 0;
    };

    void type(const QString& text)
    {
        for (const QChar letter : text)
            evaluate(*m_view, QString("document.execCommand('insertText', false, '%1')").arg(letter));
    }

    TestPages m_pages;
    std::unique_ptr<View> m_view;
    HtmlEditing* m_editing = nullptr;
};

void HtmlEditingTest::init()
{
    m_view = std::make_unique<View>();
    m_view->show();
    m_editing = new HtmlEditing(*m_view);
    m_editing->SetDesignMode(true);
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + "<p id=first>Peace</p>" + MakeHtmlPageTail()->bytes()));
    evaluate(*m_view, "document.getSelection().selectAllChildren(first)");
}

void HtmlEditingTest::knowsWhetherTheTextWasChanged()
{
    QVERIFY(!m_editing->IsModified());
    type("x");
    QVERIFY(m_editing->IsModified());
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + "another" + MakeHtmlPageTail()->bytes()));
    QVERIFY2(!m_editing->IsModified(), "loading a page changes no text");
}

void HtmlEditingTest::keepsTheTextWithoutItsPage()
{
    m_editing->Execute("bold");
    QTRY_COMPARE(m_editing->GetHtml().trimmed(), "<p id=\"first\"><b>Peace</b></p>");
    m_editing->Execute("undo");
    QTRY_COMPARE(m_editing->GetHtml().trimmed(), "<p id=\"first\">Peace</p>");
}

void HtmlEditingTest::buttonsFollowTheCaret()
{
    QTRY_VERIFY(!m_editing->IsOn("bold"));
    m_editing->Execute("bold");
    m_editing->Execute("fontSize", "5");
    m_editing->Execute("createLink", "lm://x");
    QTRY_VERIFY(m_editing->IsOn("link"));
    QVERIFY(m_editing->IsOn("bold"));
    QCOMPARE(m_editing->GetValue("fontSize"), "5");
}

void HtmlEditingTest::noticesATypedReference_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<int>("references");
    QTest::newRow("verse") << "John 3:16 " << 1;
    QTest::newRow("verses") << "John 3:16-18." << 1;
    QTest::newRow("not finished") << "John 3:16-18" << 0;
    QTest::newRow("no reference") << "at 3:pm " << 0;
}

void HtmlEditingTest::noticesATypedReference()
{
    QFETCH(QString, text);
    type(text);
    QCoreApplication::processEvents();
    QTEST(m_view->references, "references");
}

WEB_TEST_MAIN(HtmlEditingTest)
#include "HtmlEditingTest.moc"
