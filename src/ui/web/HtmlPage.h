#pragma once

#include "web/External.h"

#include <QWebEnginePage>

namespace lm
{

/// The engine's side of a view: answers its scripts, and lets it load nothing but what the program asked for.
class HtmlPage : public QWebEnginePage
{
    Q_OBJECT

public:
    HtmlPage(CLMExternalImpl& view, QObject* parent);
    HtmlPage(CLMExternalImpl& view, QObject* parent, QWebEngineProfile& profile);

    CLMExternal& external() { return m_external; }
    /// What can be seen until a page of the program is there has its colour.
    void setReadersBackground();
    /// Whether a script of some page waits for its answer. Its process drops all keys meanwhile.
    static bool isAnswering() { return s_answers > 0; }
    /// The view goes. The page may still be printed, and stays until its scripts ask nothing more: the engine forgets
    /// to answer one whose page has gone, and all pages of that process would wait with it.
    void leaveView();

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override;
    bool javaScriptPrompt(const QUrl& origin, const QString& method, const QString& arguments,
                          QString* answer) override;
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel level, const QString& message, int line,
                                  const QString& source) override;

private:
    CLMExternal m_external;
    bool m_hasView = true;
    static inline int s_answers = 0;
};

} // namespace lm
