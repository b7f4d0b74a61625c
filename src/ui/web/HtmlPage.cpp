#include "web/HtmlPage.h"

#include "core/Settings.h"
#include "markup/DocumentStyleSheet.h"
#include "web/WebScheme.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QLoggingCategory>
#include <QRegularExpression>
#include <QThread>
#include <QTimer>
#include <QWebEngineProfile>
#include <QWebEngineSettings>

#include <csignal>

Q_LOGGING_CATEGORY(pageScript, "lanternist.pagescript", QtWarningMsg)

namespace lm
{

HtmlPage::HtmlPage(CLMExternalImpl& view, QObject* parent)
    : HtmlPage(view, parent, *QWebEngineProfile::defaultProfile())
{
    setReadersBackground();
}

HtmlPage::HtmlPage(CLMExternalImpl& view, QObject* parent, QWebEngineProfile& profile)
    : QWebEnginePage(&profile, parent)
    , m_external(view)
{
    // The engine's own view of PDF files counts as one.
    settings()->setAttribute(QWebEngineSettings::PluginsEnabled, true);
}

void HtmlPage::setReadersBackground()
{
    const CLMDocColorSettings colours = shownColours(*CLMSettings::Instance());
    if (profile() == QWebEngineProfile::defaultProfile())
        setBackgroundColor(QString::fromStdString(ColorToHtml(colours.m_color_background)));
}

void HtmlPage::leaveView()
{
    m_hasView = false;
    QCoreApplication::removePostedEvents(&m_external);
    const bool hasScripts = renderProcessPid() && settings()->testAttribute(QWebEngineSettings::JavascriptEnabled);
    const bool isEnding = QThread::currentThread()->loopLevel() == 0;
    if (!parent() || !hasScripts || isEnding) // without a parent, it is still being printed
        return;
    setParent(nullptr);
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { delete this; });
    connect(this, &QWebEnginePage::renderProcessTerminated, this, &QObject::deleteLater);
    // A picture of it may still be on its way, and the engine fails when one arrives for a page that is just going.
    constexpr std::chrono::milliseconds pause(500);
    // A script of the web that never ends doesn't hear of it, and all other pages of its process would wait for it.
    constexpr std::chrono::seconds patience(5);
    if (profile() != QWebEngineProfile::defaultProfile())
        QTimer::singleShot(patience, this, [this] {
            if (const qint64 process = renderProcessPid(); process > 0)
                ::kill(pid_t(process), SIGKILL);
        });
    runJavaScript("window.prompt = () => null",
                  [this, pause](const QVariant&) { QTimer::singleShot(pause, this, &QObject::deleteLater); });
}

/// Links are for the program to follow. Most are caught by the page's script, in the form that the book has. Forms and
/// redirections, which a feed may bring along, lead nowhere outside.
bool HtmlPage::acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame)
{
    if (!m_hasView)
        return false;
    // Files of the disk are from anywhere. Their scripts could ask for other files, and for the reader's notes.
    static const QRegularExpression file("^lm://(file|media)/", QRegularExpression::CaseInsensitiveOption);
    if (isMainFrame)
        settings()->setAttribute(QWebEngineSettings::JavascriptEnabled,
                                 !file.match(QString::fromStdString(fromWebAddress(url))).hasMatch());
    if (type != NavigationTypeLinkClicked || !isMainFrame)
        return url.scheme() == u"lm" || url.scheme() == u"about" || url.host() == u"lanternist";
    const bool staysOnPage = url.hasFragment() && url.matches(this->url(), QUrl::RemoveFragment);
    if (!staysOnPage)
        m_external.OpenLink(QString::fromStdString(fromWebAddress(url)));
    return staysOnPage;
}

/// A script asks the program by way of a prompt, the one call that waits for its answer.
bool HtmlPage::javaScriptPrompt(const QUrl& origin, const QString& method, const QString& arguments, QString* answer)
{
    if (origin.scheme() != u"lm" || !m_hasView)
        return false;
    ++s_answers;
    const QJsonValue value = m_external.Call(method, QJsonDocument::fromJson(arguments.toUtf8()).array());
    --s_answers;
    // A value alone is no JSON document.
    const QByteArray list = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
    *answer = QString::fromUtf8(list.mid(1, list.size() - 2));
    return true;
}

/// A script that fails never bothers the reader; QT_LOGGING_RULES="lanternist.pagescript=true" shows all.
void HtmlPage::javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString& message, int line,
                                        const QString& source)
{
    qCInfo(pageScript).noquote() << source << line << message;
}

} // namespace lm
