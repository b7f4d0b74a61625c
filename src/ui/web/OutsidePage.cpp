/*
 * Shows pages of the web and local files, and reports to the view's CLMExternal what the reader
 * does in them. Pages open at the same time share one profile, whose script renames links into the
 * program so that the engine asks about them; acceptNavigationRequest() then turns them back and
 * hands them on. Hits and copies are got by scripts whose answers come later, when the page may
 * have gone. For a load that failed, explainFailure() gives the words for the reader.
 */
#include "web/OutsidePage.h"

#include "web/PageOutput.h"

#include <QAuthenticator>
#include <QDir>
#include <QWebEngineContextMenuRequest>
#include <QWebEngineLoadingInfo>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>

namespace lm
{

namespace
{

/// The page's own scripts can't change what these use.
constexpr quint32 ownWorld = QWebEngineScript::ApplicationWorld;

// %1 and %2 are the point in the page's own pixels. The engine gives the nearest place in a text,
// which can lie beside the letters, hence the last check against the word's boxes. In "don't stop"
// with the place at 2, start goes to 0 and end to 5, which gives "don't". Past either end of the
// text a blank stands in and stops the search.
const QString wordAtPoint = QStringLiteral(R"((() => {
    const place = document.caretRangeFromPoint(%1, %2);
    if (place?.startContainer.nodeType != Node.TEXT_NODE)
        return "";
    const text = place.startContainer.data;
    const isLetter = at => /[\p{L}\p{M}\p{N}'’-]/u.test(text[at] ?? " ");
    let start = place.startOffset;
    let end = start;
    while (isLetter(start - 1))
        --start;
    while (isLetter(end))
        ++end;
    place.setStart(place.startContainer, start);
    place.setEnd(place.startContainer, end);
    const isAtPoint = box => box.left <= %1 && %1 <= box.right && box.top <= %2 && %2 <= box.bottom;
    return [...place.getClientRects()].some(isAtPoint) ? text.slice(start, end) : "";
})())");

/// The engine goes nowhere when a link leads to the program, and asks nobody. By this name it asks.
const QString followProgramLinks = QStringLiteral(R"(addEventListener("click", event => {
    const link = event.target.closest?.("a[href^='lm://']");
    if (link)
        link.href = link.href.replace("lm://", "http://lanternist/");
}, true))");

/// A page may ask before it is left. Nobody answers, and the engine would go nowhere.
const QString leaveAtOnce =
    QStringLiteral(R"(addEventListener("beforeunload", event => event.stopImmediatePropagation(), true);)");

/// Other programs know neither the page's address nor its pictures.
const QString selectionAsHtml = QStringLiteral(R"((() => {
    const holder = document.createElement("div");
    const selection = getSelection();
    if (selection.rangeCount)
        holder.append(selection.getRangeAt(0).cloneContents());
    for (const link of holder.querySelectorAll("a[href]"))
        link.setAttribute("href", link.href);
    for (const picture of holder.querySelectorAll("img")) {
        const shown = [...document.images].find(other => other.src === picture.src);
        picture.setAttribute("src", shown?.currentSrc || picture.src);
        if (!shown?.naturalWidth || !shown.width)
            continue;
        picture.width = shown.width;
        const canvas = document.createElement("canvas");
        canvas.width = Math.min(shown.naturalWidth, 2 * shown.width); // fine enough for paper
        canvas.height = canvas.width * shown.naturalHeight / shown.naturalWidth;
        canvas.getContext("2d").drawImage(shown, 0, 0, canvas.width, canvas.height);
        try {
            picture.src = canvas.toDataURL();
        } catch {
            // The site that it comes from doesn't give it to others.
        }
    }
    return holder.innerHTML;
})())");

} // namespace

OutsideProfile::OutsideProfile()
{
    // Held weakly, so the profile ends with the last OutsideProfile that holds it, and not as late
    // as the statics do. The next one makes it anew under the same name, and finds what was stored
    // on the disk.
    static std::weak_ptr<QWebEngineProfile> shared;
    m_outside = shared.lock();
    if (m_outside)
        return;
    // What sites remember of the reader stays from one day to the next, as in any browser.
    m_outside = std::make_shared<QWebEngineProfile>(QStringLiteral("web"));
    shared = m_outside;
    QWebEngineSettings* const settings = m_outside->settings();
    settings->setAttribute(QWebEngineSettings::LocalContentCanAccessFileUrls, false);
    settings->setAttribute(QWebEngineSettings::JavascriptCanOpenWindows, false);
    settings->setAttribute(QWebEngineSettings::ErrorPageEnabled, false);
    QWebEngineScript script;
    script.setSourceCode(leaveAtOnce + followProgramLinks);
    // Before any script of the page, so that this listener for beforeunload is the first and can
    // keep the page's own from being called.
    script.setInjectionPoint(QWebEngineScript::DocumentCreation);
    script.setWorldId(ownWorld);
    m_outside->scripts()->insert(script);
}

OutsidePage::OutsidePage(CLMExternalImpl& view, QObject* parent)
    : HtmlPage(view, parent, *m_outside)
{
    connect(this, &QWebEnginePage::linkHovered, &external(), &CLMExternal::HoverLink);
    // Else the engine tries an empty name thirty times, and servers lock out who does.
    connect(this, &QWebEnginePage::authenticationRequired, this,
            [](const QUrl&, QAuthenticator* login) { *login = QAuthenticator(); });
    // The hit is set first, so that whoever hears of the change finds the new selection there. It
    // has no link and no word, since no point was asked about.
    connect(this, &QWebEnginePage::selectionChanged, this, [this] {
        external().SetHitInfo({{"selection", selectedText()}});
        external().FireSelectionChange();
    });
}

/// The program may load anything. From there on the web leads to the web, and a file to files; all other links are the
/// program's to follow.
bool OutsidePage::acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame)
{
    if (!isMainFrame || type == NavigationTypeTyped || type == NavigationTypeReload ||
        type == NavigationTypeBackForward)
        return true;
    const QString scheme = url.scheme();
    // The host that followProgramLinks puts in. It comes as http and has to be kept from the next
    // test, or the engine would look for such a site.
    const bool isProgram = url.host() == u"lanternist";
    if (!isProgram && (scheme == u"http" || scheme == u"https" || scheme == u"about" || scheme == u"blob"))
        return true;
    if (url.isLocalFile())
        return this->url().isLocalFile();
    // A link to book/default/1/2/x in the program arrives with the path /book/default/1/2/x, and
    // "lm:/" before it makes the two slashes whole again. Redirects and forms that get this far
    // aren't clicks, and are dropped without a word.
    if (type == NavigationTypeLinkClicked)
        external().OpenLink(isProgram ? "lm:/" + url.path(QUrl::FullyEncoded) : url.toString());
    return false;
}

void OutsidePage::FindHit(const QWebEngineContextMenuRequest& request, std::function<void()> done)
{
    // The request counts in the view's pixels, the script in those of the page: at a zoom of 2,
    // the point 300, 200 is 150, 100 there.
    const QPointF point = QPointF(request.position()) / zoomFactor();
    QJsonObject hit{{"link", request.linkUrl().toString()}, {"selection", request.selectedText()}};
    runJavaScript(wordAtPoint.arg(point.x()).arg(point.y()), ownWorld,
                  [this, life = std::weak_ptr(m_life), hit, done = std::move(done)](const QVariant& word) mutable {
                      // Without the page there is nobody to tell. done() isn't called then, so
                      // callers can't count on it.
                      if (life.expired())
                          return;
                      hit.insert("word", word.toString());
                      external().SetHitInfo(hit);
                      done();
                  });
}

void OutsidePage::CopySelection()
{
    awaitCopy();
    // The plain text is taken now, the formatted one comes with the answer. The callback holds
    // nothing of the page, and can run after that has gone.
    runJavaScript(selectionAsHtml, ownWorld,
                  [text = selectedText()](const QVariant& html) { copyToClipboard(html.toString(), text); });
}

/// Where it was sought tells the reader whether he can bring it back there.
static QString explainLostFile(const QString& file)
{
    const QString text = OutsidePage::tr("%1 isn't there. It may have been moved or deleted.").arg(file);
    return file.endsWith(u".pdf", Qt::CaseInsensitive)
               ? text +
                     OutsidePage::tr(" If you have it elsewhere, close this window. \"Edit PDF Book\", in the menu of "
                                     "a book in the library, takes its new place.")
               : text;
}

// Empty when there is nothing to tell, as after a stop. The domain is looked at first, since a
// number has its meaning only within one. The table keeps the source texts, and tr() translates
// them at the time of the call.
QString explainFailure(const QWebEngineLoadingInfo& loading)
{
    // The engine's numbers for what happens most.
    static const QHash<int, const char*> reasons{
        {-3, ""}, // stopped, or another page was wanted meanwhile
        {-7, QT_TR_NOOP("The server takes too long to answer.")},
        {-100, QT_TR_NOOP("The server has ended the connection.")},
        {-101, QT_TR_NOOP("The server has ended the connection.")},
        {-102, QT_TR_NOOP("The server doesn't accept connections. It may be down for the moment.")},
        {-105, QT_TR_NOOP("There is no such site, or no connection to the internet.")},
        {-106, QT_TR_NOOP("There is no connection to the internet.")},
        {-109, QT_TR_NOOP("The site can't be reached.")},
        {-118, QT_TR_NOOP("The server takes too long to answer.")},
        {-137, QT_TR_NOOP("There is no such site, or no connection to the internet.")},
        {-310, QT_TR_NOOP("The site sends visitors round in circles.")},
        {-324, QT_TR_NOOP("The server has sent nothing.")},
        {-375, QT_TR_NOOP("The page wants a name and a password, which only your browser can give it.")},
    };
    if (loading.errorDomain() == QWebEngineLoadingInfo::CertificateErrorDomain)
        return OutsidePage::tr("The site can't prove that it is the one that it claims to be: its certificate is not "
                               "valid.");
    if (loading.errorDomain() == QWebEngineLoadingInfo::HttpStatusCodeDomain)
        return OutsidePage::tr("The site has no such page, or doesn't give it out (%1).").arg(loading.errorCode());
    constexpr int noFile = -6;
    if (loading.errorCode() == noFile)
        return explainLostFile(QDir::toNativeSeparators(loading.url().toLocalFile()));
    const auto reason = reasons.constFind(loading.errorCode());
    // The engine's numbers are negative: -200 is shown as 200.
    if (reason == reasons.cend())
        return OutsidePage::tr("The page can't be shown (error %1).").arg(-loading.errorCode());
    // The first character of "" is zero, so the entry for -3 gives an empty text.
    return **reason ? OutsidePage::tr(*reason) : QString();
}

} // namespace lm
