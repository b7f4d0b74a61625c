#include "web/HtmlEditing.h"

#include "base/Resources.h"
#include "web/HtmlView.h"

#include <QPointer>

HtmlEditing::HtmlEditing(CLMHtmlView& view)
    : QObject(&view)
    , m_view(view)
{
    connect(&view, &QWebEngineView::loadStarted, this, [this] { m_isLoaded = m_isReady = false; });
    connect(&view, &QWebEngineView::loadFinished, this, [this](bool isLoaded) {
        m_isLoaded = isLoaded;
        if (isLoaded && (m_isOn || !m_wanted.isNull()))
            startInPage();
        else
            becomeReady();
    });
    connect(&view.GetExternal(), &CLMExternal::editorStateChanged, this, [this](const QJsonObject& state) {
        if (std::exchange(m_state, state) != state)
            emit stateChanged();
    });
    connect(&view.GetExternal(), &CLMExternal::editorTextChanged, this, [this](const QString& html, int text) {
        if (text != m_text) {
            emit lateTextChanged(html, text);
            return;
        }
        m_html = html;
        if (!m_wanted.isNull())
            m_wanted = html;
        m_isModified = true;
        emit textChanged();
    });
}

void HtmlEditing::SetDesignMode(bool isOn)
{
    if (isOn == m_isOn)
        return;
    m_isOn = isOn;
    // A page on its way would take letters before it has the text that they belong to.
    if (isOn && !m_view.page()->isLoading()) {
        startInPage();
    } else if (!isOn) {
        startText();
        m_view.CallPageScript("setEditable", {false});
    }
    emit stateChanged();
}

int HtmlEditing::ShowText(const QString& html)
{
    startText();
    m_wanted = html.isNull() ? QString("") : html;
    if (m_isLoaded) {
        addScript();
        m_view.CallPageScript("showEditorText", {html, m_text});
    }
    return m_text;
}

void HtmlEditing::Execute(const QString& command, const QString& value)
{
    // The reader goes on writing.
    m_view.setFocus();
    // Pages may not read the clipboard.
    if (command == u"paste")
        m_view.triggerPageAction(QWebEnginePage::Paste);
    else
        m_view.CallPageScript("runEditorCommand", {command, value});
}

void HtmlEditing::startText()
{
    ++m_text;
    m_isModified = false;
    m_html.clear();
    m_wanted.clear();
}

void HtmlEditing::addScript()
{
    const QByteArray script = LoadResourceByName("lmedit.js")->bytes();
    m_view.page()->runJavaScript("if (!window.runEditorCommand) {" + QString::fromUtf8(script) + "}");
}

void HtmlEditing::startInPage()
{
    const QString wanted = m_wanted;
    const bool isModified = m_isModified;
    startText();
    addScript();
    m_view.CallPageScript("setEditable", {m_isOn, m_text});
    if (!wanted.isNull()) {
        ShowText(wanted);
        // What the reader wrote before the page was loaded is still to be stored.
        m_html = wanted;
        m_isModified = isModified;
    }
    // The page has done all this when it answers.
    m_view.page()->runJavaScript("true", [editing = QPointer(this)](const QVariant& answer) {
        if (editing && answer.toBool() && editing->m_isLoaded)
            editing->becomeReady();
    });
}

void HtmlEditing::becomeReady()
{
    if (!std::exchange(m_isReady, true))
        emit ready();
}
