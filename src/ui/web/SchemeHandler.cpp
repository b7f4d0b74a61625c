#include "web/SchemeHandler.h"

#include "core/Settings.h"
#include "locations/InternalUrl.h"
#include "markup/DocumentStyleSheet.h"
#include "markup/PageFrames.h"
#include "pages/ProtocolHandler.h"
#include "web/WebScheme.h"

#include <QBuffer>
#include <QMimeDatabase>
#include <QWebEngineUrlRequestJob>

namespace lm
{

namespace
{

/// "book" of lm://book/default/1/2
QString kindOf(const std::string& url)
{
    return QString::fromStdString(url).section(u'/', 2, 2).toLower();
}

/// A window without a word in it looks broken.
CLMMemBufPtr makeEmptyPage()
{
    return makeMessagePage(
        SchemeHandler::tr("There is nothing to show here"),
        SchemeHandler::tr("The text may have been deleted, or its book may be missing from the library."));
}

/// The engine drops a style sheet that isn't called one. The common endings spare the start a look into the system's
/// table of types.
QByteArray contentType(const std::string& url, const QByteArray& bytes)
{
    static const QHash<QString, QByteArray> types{
        {"css", "text/css"}, {"js", "text/javascript"}, {"png", "image/png"}, {"bmp", "image/bmp"}};
    const QString kind = kindOf(url);
    if (kind == u"internal")
        return types.value(QString::fromStdString(url).section(u'.', -1).toLower(), "text/html; charset=utf-8");
    if (kind != u"file" && kind != u"media")
        return "text/html; charset=utf-8";
    const QString name = QString::fromStdString(UrlDecode(url));
    const QByteArray type = QMimeDatabase().mimeTypeForFileNameAndData(name, bytes).name().toLatin1();
    // Text that doesn't say what it is written in would be taken for Latin.
    return type == "text/plain" && QUtf8StringView(bytes).isValidUtf8() ? type + "; charset=utf-8" : type;
}

constexpr QByteArrayView styleSheet = "html_lmstyle.css";

/// The engine keeps a style sheet as long as it runs. With other colours it has another address.
void addressStyleSheet(QByteArray& page)
{
    constexpr int longestHead = 2000;
    const qsizetype at = QByteArrayView(page).first(std::min<qsizetype>(page.size(), longestHead)).indexOf(styleSheet);
    if (at < 0)
        return;
    page.insert(at + styleSheet.size(), '?' + QByteArray::number(styleSheetVersion(), 16));
}

/// Only pages of the program, and the program itself, may read files of the disk.
bool mayRead(const QUrl& initiator)
{
    return initiator.isEmpty() || initiator.scheme() == u"lm";
}

} // namespace

std::size_t styleSheetVersion()
{
    return qHash(BuildDocumentStyleSheet(*CLMSettings::Instance())->bytes());
}

SchemeHandler::SchemeHandler(ILMProtocolHandler& pages, QObject* parent)
    : QWebEngineUrlSchemeHandler(parent)
    , m_pages(pages)
{
}

void SchemeHandler::requestStarted(QWebEngineUrlRequestJob* job)
{
    if (!mayRead(job->initiator())) {
        job->fail(QWebEngineUrlRequestJob::RequestDenied);
        return;
    }
    QUrl address = job->requestUrl().adjusted(QUrl::RemoveFragment);
    if (address.path().endsWith(QLatin1StringView(styleSheet)))
        address.setQuery(QString());
    const std::string url = fromWebAddress(address);
    CLMMemBufPtr page = m_pages.GetPage(url);
    if (!page || page->GetSize() == 0) {
        if (kindOf(url) == u"internal") {
            job->fail(QWebEngineUrlRequestJob::UrlNotFound);
            return;
        }
        page = makeEmptyPage();
    }
    // The engine reads on another thread, after this page may have gone: the buffer has its own share of the bytes.
    auto* reply = new QBuffer(job);
    const QByteArray type = contentType(url, page->bytes());
    QByteArray bytes = page->bytes();
    if (type.startsWith("text/html"))
        addressStyleSheet(bytes);
    reply->setData(bytes);
    reply->open(QIODevice::ReadOnly);
    job->reply(type, reply);
    emit answered(kindOf(url) == u"internal");
}

} // namespace lm
