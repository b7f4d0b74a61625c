#include "web/HtmlEditing.h"

#include "base/Resources.h"
#include "web/HtmlView.h"

HtmlEditing::HtmlEditing(CLMHtmlView& view)
    : QObject(&view)
    , m_view(view)
{
    connect(&view, &QWebEngineView::loadFinished, this, [this](bool isLoaded) {
        if (m_isOn && isLoaded)
            startInPage();
    });
    connect(&view.GetExternal(), &CLMExternal::editorStateChanged, this, [this](const QJsonObject& state) {
        m_state = state;
        emit stateChanged();
    });
    connect(&view.GetExternal(), &CLMExternal::editorTextChanged, this, [this](const QString& html) {
        m_html = html;
        m_isModified = true;
        emit textChanged();
    });
}

void HtmlEditing::SetDesignMode(bool isOn)
{
    if (isOn == m_isOn)
        return;
    m_isOn = isOn;
    if (isOn)
        startInPage();
    else
        m_view.CallPageScript("setEditable", {false});
}

void HtmlEditing::Execute(const QString& command, const QString& value)
{
    // Pages may not read the clipboard.
    if (command == u"paste")
        m_view.triggerPageAction(QWebEnginePage::Paste);
    else
        m_view.CallPageScript("runEditorCommand", {command, value});
}

void HtmlEditing::startInPage()
{
    m_isModified = false;
    m_html.clear();
    const QByteArray script = LoadResourceByName("lmedit.js")->bytes();
    m_view.page()->runJavaScript("if (!window.runEditorCommand) {" + QString::fromUtf8(script) + "}");
    m_view.CallPageScript("setEditable", {true});
}
