#include "web/WebScheme.h"

#include "core/Settings.h"
#include "pages/ProtocolHandler.h"
#include "web/PageOutput.h"
#include "web/SchemeHandler.h"

#include <QEventLoop>
#include <QFontDatabase>
#include <QPointer>
#include <QTimer>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineUrlScheme>

#include <array>

namespace lm
{

namespace
{

const QByteArray scheme = QByteArrayLiteral("lm");
const QString pageHost = QStringLiteral("page");
const QString aliasHost = QStringLiteral("lanternist");

/// Whether it belongs to a service that the reader has chosen for maps of the web.
bool isMapService(const QUrl& address)
{
    const std::shared_ptr<CLMSettings> settings = CLMSettings::Instance();
    return std::ranges::any_of(std::array{&settings->m_mapservice, &settings->m_mapsearch}, [&](const auto* service) {
        const QUrl chosen(QString::fromStdString(*service));
        return chosen.scheme() == address.scheme() && chosen.authority() == address.authority();
    });
}

/// Whoever follows a feed asks its owner for the articles already.
bool isFeedPicture(const QWebEngineUrlRequestInfo& request)
{
    return request.resourceType() == QWebEngineUrlRequestInfo::ResourceTypeImage &&
           request.firstPartyUrl().path().startsWith(u"/rss/");
}

/// Pages of the web map are loaded from http://lanternist, which is the program too. But for the pictures of that map
/// and of feeds, its pages get nothing from outside: a text with a style sheet or picture from there would tell its
/// owner who reads it, and wait for him.
class ProgramOnly : public QWebEngineUrlRequestInterceptor
{
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;

    void interceptRequest(QWebEngineUrlRequestInfo& request) override
    {
        const QUrl address = request.requestUrl();
        if (address.scheme() != u"http" || address.host() != aliasHost) {
            request.block(address.scheme().startsWith(u"http") && request.firstPartyUrl().scheme() == scheme &&
                          !isMapService(address) && !isFeedPicture(request));
            return;
        }
        QUrl page = address;
        page.setScheme(scheme);
        page.setHost(pageHost);
        request.redirect(page);
    }
};

ILMProtocolHandler* source = nullptr;
CLMMemBufMap* store = nullptr;
QPointer<SchemeHandler> server;

/// Until that was answered, and then nothing more for `pause` milliseconds.
void letEngineAsk(bool forParts, int pause)
{
    constexpr int moment = 40;
    if (!server)
        return;
    QEventLoop loop;
    QTimer end;
    end.setSingleShot(true);
    QObject::connect(&end, &QTimer::timeout, &loop, &QEventLoop::quit);
    QObject::connect(server, &SchemeHandler::answered, &end, [&end, forParts, pause](bool isPart) {
        if (isPart || !forParts)
            end.start(pause);
    });
    end.start(moment);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}

} // namespace

void registerWebScheme()
{
    QWebEngineUrlScheme lm(scheme);
    lm.setSyntax(QWebEngineUrlScheme::Syntax::Host);
    lm.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::LocalAccessAllowed |
                QWebEngineUrlScheme::CorsEnabled);
    QWebEngineUrlScheme::registerScheme(lm);
    // A page would drop all keys until it has been drawn. One that the reader has left or closed before never is.
    const char flags[] = "QTWEBENGINE_CHROMIUM_FLAGS";
    qputenv(flags, "--allow-pre-commit-input " + qgetenv(flags));
}

void serveWebPages(ILMProtocolHandler& handler, CLMMemBufMap& pages)
{
    source = &handler;
    store = &pages;
    QWebEngineProfile* profile = QWebEngineProfile::defaultProfile();
    profile->removeUrlScheme(scheme);
    server = new SchemeHandler(handler, profile);
    profile->installUrlSchemeHandler(scheme, server);
    profile->setUrlRequestInterceptor(new ProgramOnly(profile));

    // Books leave the face of their text to the reader's system: here it is one made for reading.
    const QString face = QStringLiteral("Gentium Book Plus");
    if (QFontDatabase::hasFamily(face)) {
        profile->settings()->setFontFamily(QWebEngineSettings::StandardFont, face);
        profile->settings()->setFontFamily(QWebEngineSettings::SerifFont, face);
    }
}

void letEngineAskForPage()
{
    letEngineAsk(false, 0);
}

void letEngineAskForParts()
{
    letEngineAsk(true, 10);
}

void stopServingWebPages()
{
    finishPrinting();
    QWebEngineProfile::defaultProfile()->removeUrlScheme(scheme);
    source = nullptr;
    store = nullptr;
}

CLMMemBufPtr makeWebPage(const std::string& url)
{
    return source ? source->GetPage(url) : nullptr;
}

CLMMemBufMap& pageStore()
{
    Q_ASSERT(store);
    return *store;
}

QUrl toWebAddress(const std::string& url)
{
    const QByteArray address = QByteArray::fromStdString(url);
    const QByteArray start = scheme + "://";
    if (!address.toLower().startsWith(start))
        return QUrl::fromEncoded(address);
    return QUrl::fromEncoded(start + pageHost.toLatin1() + '/' + address.mid(start.size()));
}

std::string fromWebAddress(const QUrl& address)
{
    QByteArray url = address.toEncoded();
    const QByteArray start = scheme + "://" + pageHost.toLatin1() + '/';
    if (url.startsWith(start))
        url.replace(0, start.size(), scheme + "://");
    return url.toStdString();
}

} // namespace lm
