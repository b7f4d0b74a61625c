/*
 * Opens a page with an editor for tests, types into it by script, and waits until the program has
 * taken over what was written.
 */
#include "EditingTester.h"

#include "markup/PageFrames.h"

#include <QTest>

void EditingTester::open()
{
    m_view = std::make_unique<CLMHtmlView>();
    m_view->show();
    m_editing = new HtmlEditing(*m_view);
    m_editing->SetDesignMode(true);
    QVERIFY(showPage(*m_view, LoadHtmlPageHead()->bytes() + "<p id=first>Peace</p>" + MakeHtmlPageTail()->bytes()));
    QVERIFY(settle()); // by now the page can be written in
    evaluate(*m_view, "document.getSelection().selectAllChildren(first)");
}

void EditingTester::type(const QString& text)
{
    // The letter goes unescaped between quotes, so the text must hold no apostrophe or backslash.
    for (const QChar letter : text)
        evaluate(*m_view, QString("document.execCommand('insertText', false, '%1')").arg(letter));
}

bool EditingTester::settle()
{
    bool isShown = false;
    m_editing->Ask([&isShown] { isShown = true; });
    // After a timeout Settle() isn't called any more, but the waiting texts are stored all the
    // same.
    const bool isSettled = waitFor([&isShown] { return isShown; }, 30000) && m_editing->Settle();
    for (const WrittenTextPtr& text : WrittenText::GetWaiting())
        text->Store();
    return isSettled;
}

QString EditingTester::html()
{
    settle();
    return m_editing->GetHtml().trimmed();
}
