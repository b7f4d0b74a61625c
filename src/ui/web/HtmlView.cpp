#include "web/HtmlView.h"

#include "core/LetterSizes.h"
#include "core/Settings.h"
#include "kit/DoubleClicks.h"
#include "kit/PartNames.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/SpokenText.h"
#include "kit/TaskDialog.h"
#include "kit/TextKeys.h"
#include "kit/TypedAhead.h"
#include "kit/WritersClicks.h"
#include "locations/InternalUrl.h"
#include "markup/PageFrames.h"
#include "pages/PageStore.h"
#include "web/HtmlEditing.h"
#include "web/HtmlPage.h"
#include "web/PageOutput.h"
#include "web/SchemeHandler.h"
#include "web/WebScheme.h"

#include <QAccessible>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDrag>
#include <QDragEnterEvent>
#include <QJsonDocument>
#include <QMimeData>
#include <QPainter>
#include <QQuickWidget>
#include <QQuickWindow>
#include <QWebEngineHistory>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>

#include <typeinfo>

namespace
{

/// Where a pixel of the program isn't one of the screen, the engine's picture may end a line before its widget does,
/// and that line would be black.
class PageEdge : public QWidget
{
public:
    explicit PageEdge(QQuickWidget& canvas)
        : QWidget(&canvas)
        , m_canvas(canvas)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        canvas.installEventFilter(this);
        fit();
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Resize)
            fit();
        return false;
    }

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), m_canvas.quickWindow()->color()); }

private:
    void fit()
    {
        const double ratio = devicePixelRatioF();
        setVisible(ratio != std::round(ratio));
        setGeometry(m_canvas.rect());
        setMask(QRegion(rect()) - rect().adjusted(1, 1, -1, -1));
    }

    const QQuickWidget& m_canvas;
};

/// Keys wait until this ends, at the latest together with the view.
class KeysHold : public QObject
{
public:
    explicit KeysHold(QObject& holds)
        : QObject(&holds)
    {
        lm::TypedAhead::hold(this);
    }
    ~KeysHold() override { lm::TypedAhead::release(this); }
};

constexpr int lookInterval = 1'000; ///< for the text of a page that is being loaded, in milliseconds

QString saidPlace; ///< the last one, in whichever window

/// A page opens its menu a moment after the key. What is pressed by then is for the menu.
void awaitMenu(const CLMExternalImpl& view, const QKeyEvent& key)
{
    constexpr int longestWait = 4'000; // in milliseconds
    const bool isF10 = key.key() == Qt::Key_F10 && key.modifiers() == Qt::ShiftModifier;
    if (key.key() == Qt::Key_Menu || isF10)
        lm::TypedAhead::hold(&view, longestWait);
}

/// Whether nobody takes what is typed.
bool isTypedInVain(const CLMHtmlView& view, QObject& canvas, const QKeyEvent& key)
{
    const bool isLetter =
        lm::typesLetter(key) && (lm::SlippedKeys::hasLostText() || key.text().front().isLetterOrNumber());
    const bool isOurs = view.GetURL().starts_with("lm:"); // pages of the web have keys of their own
    if (!isLetter || !isOurs)
        return false;
    QInputMethodQueryEvent field(Qt::ImEnabled);
    QCoreApplication::sendEvent(&canvas, &field);
    return !field.value(Qt::ImEnabled).toBool();
}

bool isOnScrollBar(const CLMHtmlView& view, const QMouseEvent& press)
{
    constexpr int width = 12; // as in lmstyle.css
    return press.position().x() >= view.width() - width * view.zoomFactor() &&
           view.page()->contentsSize().height() > view.height();
}

/// His own texts take letters then, too, but other keys turn the page that he scrolls.
bool isOnlyRead(const QWidget& text)
{
    const QWidget* view = &text;
    while (view && !qobject_cast<const CLMHtmlView*>(view))
        view = view->parentWidget();
    const auto* const editing = view ? view->findChild<HtmlEditing*>() : nullptr;
    return editing && !editing->IsDesignMode();
}

void offerTextToReadOn(CLMHtmlView& view)
{
    const auto follow = [&view](int letter) { view.CallPageScript("followVoice", {letter}); };
    view.CallPageScript("getTextToReadOn", {},
                        [&view, follow](const QVariant& text) { lm::offerTextOfPage(view, text.toString(), follow); });
}

/// When the Tab key reaches a page, the engine goes to its first line. A reader wants to go on where he was.
class PlaceKeeper : public QObject
{
public:
    using QObject::QObject;

    /// As a wheel does that is turned with the Ctrl key.
    void zoom(const QKeyEvent& key)
    {
        constexpr double step = 1.1;
        auto& view = *static_cast<CLMHtmlView*>(parent());
        if ((key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)) != Qt::ControlModifier)
            return;
        if (key.key() == Qt::Key_0)
            view.setZoomFactor(view.GetUsualZoom());
        else if (key.key() == Qt::Key_Plus || key.key() == Qt::Key_Equal)
            view.setZoomFactor(view.zoomFactor() * step);
        else if (key.key() == Qt::Key_Minus)
            view.setZoomFactor(view.zoomFactor() / step);
    }

    /// What is typed behind a link that Tab has led to is for the place that it leads to.
    void awaitLink(CLMHtmlView& view, const QKeyEvent& key)
    {
        const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        if (isReturn && m_isAtLink)
            view.AfterKeys([] {});
        m_isAtLink = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
    }

    /// Who scrolls another page by its bar, while he writes, writes on.
    void returnKeys(const QEvent& event)
    {
        if (event.type() == QEvent::MouseButtonPress)
            m_isScrolling = isOnScrollBar(*static_cast<CLMHtmlView*>(parent()), static_cast<const QMouseEvent&>(event));
        if (event.type() != QEvent::MouseButtonRelease || !std::exchange(m_isScrolling, false))
            return;
        if (const QWidget* const text = lm::WritersClicks::textLeft(); text && !isOnlyRead(*text))
            lm::WritersClicks::writeOn();
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        returnKeys(*event);
        // The engine makes a new widget for the keys whenever it likes.
        if (event->type() == QEvent::ChildAdded) {
            QObject* const child = static_cast<QChildEvent*>(event)->child();
            const auto* const widget = qobject_cast<QWidget*>(child);
            if (widget && widget->isWindow())
                return false; // a dialog over the page
            child->installEventFilter(this);
            // Until the page is painted, there is its background.
            if (auto* const canvas = qobject_cast<QQuickWidget*>(child)) {
                canvas->setClearColor(static_cast<QWebEngineView*>(parent())->page()->backgroundColor());
                new PageEdge(*canvas);
            }
        }
        if (event->type() == QEvent::KeyPress) {
            const auto& key = *static_cast<const QKeyEvent*>(event);
            auto& view = *static_cast<CLMHtmlView*>(parent());
            if (QWidget* const offer = key.key() == Qt::Key_Backtab ? view.GetOffer() : nullptr) {
                offer->setFocus(Qt::BacktabFocusReason);
                return true;
            }
            awaitMenu(view, key);
            awaitLink(view, key);
            zoom(key);
            if (isTypedInVain(view, *object, key)) {
                view.AnswerTypist();
                if (lm::SlippedKeys::hasLostText()) // a blank would turn the page
                    return true;
            }
        }
        if (event->type() != QEvent::FocusIn && event->type() != QEvent::FocusOut)
            return false;
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        // An engine that hears of a menu doesn't notice when the keys go elsewhere later, and its caret blinks on.
        const bool isForMenu = reason == Qt::PopupFocusReason;
        if (event->type() == QEvent::FocusOut)
            return isForMenu;
        if (!isForMenu && reason != Qt::ActiveWindowFocusReason)
            saidPlace.clear(); // after a menu or a dialog he knows where he is
        static_cast<CLMHtmlView*>(parent())->DescribePage();
        if (isForMenu)
            return true;
        if (reason != Qt::TabFocusReason && reason != Qt::BacktabFocusReason)
            return false;
        QFocusEvent quiet(QEvent::FocusIn, Qt::OtherFocusReason);
        QCoreApplication::sendEvent(object, &quiet);
        return true;
    }

private:
    bool m_isAtLink = false;
    bool m_isScrolling = false; ///< by the bar
};

} // namespace

CLMHtmlView::CLMHtmlView(QWidget* parent)
    : CLMHtmlView(parent, [](CLMHtmlView& view) { return new lm::HtmlPage(view, &view); })
{
}

CLMHtmlView::CLMHtmlView(QWidget* parent, MakePage makePage)
    : QWebEngineView(parent)
{
    installEventFilter(new PlaceKeeper(this));
    lm::HtmlPage* const page = makePage(*this);
    setPage(page);
    const CLMExternal* external = &page->external();
    connect(external, &CLMExternal::hitChanged, this, [this](const QJsonObject& hit) { m_hit = CLMHtmlHitInfo(hit); });
    connect(external, &CLMExternal::linkHovered, this, &CLMHtmlView::hoverLink);
    connect(this, &CLMHtmlView::selectionSettled, this, &CLMHtmlView::offerSelection);
    // What was pressed behind the menu key is for the menu, which opens now.
    connect(this, &CLMHtmlView::contextMenuRequested, this,
            [this] { lm::TypedAhead::release(static_cast<CLMExternalImpl*>(this)); });
    connect(external, &CLMExternal::linkClicked, this, [this](const QString& address) {
        m_hoverDelay.stop(); // who follows a link needn't be told where it leads
        emit linkClicked(address);
    });
    connect(external, &CLMExternal::ledElsewhere, this, [this] {
        QWidget* const canvas = focusProxy();
        if (!canvas || canvas->property(lm::DoubleClicks::isOneClick).toBool())
            return;
        canvas->setProperty(lm::DoubleClicks::isOneClick, true);
        QTimer::singleShot(QApplication::doubleClickInterval(), canvas,
                           [canvas] { canvas->setProperty(lm::DoubleClicks::isOneClick, false); });
    });
    // What the engine tells once the last picture is there comes late where the text was enough, and would disturb
    // whoever writes by then.
    disconnect(page, &QWebEnginePage::loadFinished, this, nullptr);
    // While it waits, it doesn't tell that it starts on the way back.
    connect(this, &QWebEngineView::urlChanged, this, [this] { m_isTextEnough = false; });
    connect(page, &QWebEnginePage::loadFinished, this, [this](bool isLoaded) {
        if (!std::exchange(m_isTextEnough, false))
            emit loadFinished(isLoaded);
    });
    m_textLook.setInterval(lookInterval);
    connect(&m_textLook, &QTimer::timeout, this, &CLMHtmlView::lookForText);
    connect(this, &QWebEngineView::loadStarted, this, [this] {
        m_isTextEnough = false;
        m_textSeen = 0;
        m_textLook.start();
        m_sinceStart.start();
    });
    connect(this, &QWebEngineView::loadFinished, this, [this] {
        m_textLook.stop();
        m_isLoading = false;
        forgetOldPages();
        DescribePage();
    });
    // A page that kills the process each time lets it rest longer and longer.
    auto* const rest = new QTimer(this);
    rest->setSingleShot(true);
    rest->setInterval(0);
    connect(page, &QWebEnginePage::renderProcessTerminated, this, [this, rest](auto status) {
        constexpr int soon = 5000;
        const bool isLoop = m_sinceDeath.isValid() && !m_sinceDeath.hasExpired(rest->interval() + soon);
        m_sinceDeath.start();
        rest->setInterval(isLoop ? 2 * rest->interval() + soon : 0);
        if (isLoop)
            rest->start();
        else
            onProcessEnd(status);
    });
    connect(rest, &QTimer::timeout, this, [this] { onProcessEnd(QWebEnginePage::CrashedTerminationStatus); });
    connect(this, &QWebEngineView::loadStarted, rest, &QTimer::stop);
    m_hoverDelay.setSingleShot(true);
    connect(&m_hoverDelay, &QTimer::timeout, this, [this] {
        if (QCursor::pos() != m_restingPointer && !QGuiApplication::mouseButtons()) // nor while text is selected
            emit linkRested(m_hit.m_link);
    });
    connect(page, &QWebEnginePage::scrollPositionChanged, this, &CLMHtmlView::letPointerRest);
    connect(this, &CLMHtmlView::selectionSettled, this, &CLMHtmlView::letPointerRest);
    connect(this, &CLMHtmlView::selectionSettled, this, &CLMHtmlView::saySelection);
    m_arrival.setSingleShot(true);
    m_arrival.setInterval(300);
    connect(&m_arrival, &QTimer::timeout, this, &CLMHtmlView::sayPlace);
}

CLMHtmlView::~CLMHtmlView()
{
    // What the page tells screen readers hangs on this view, and the engine needs it as long as the page is there.
    for (QObject* const part : QObjectList(children()))
        if (typeid(*part) == typeid(QObject))
            part->setParent(page());
    static_cast<lm::HtmlPage*>(page())->leaveView();
    for (const std::uint32_t id : m_storedPages)
        lm::pageStore().Take(id);
}

const CLMExternal& CLMHtmlView::GetExternal() const
{
    return static_cast<lm::HtmlPage*>(page())->external();
}

void CLMHtmlView::Navigate(const std::string& url)
{
    m_hit = {};
    m_target = url;
    m_colours = lm::styleSheetVersion();
    static_cast<lm::HtmlPage*>(page())->setReadersBackground();
    beginLoading();
    load(lm::toWebAddress(url));
}

void CLMHtmlView::Reload()
{
    beginLoading();
    reload();
}

void CLMHtmlView::DescribePage()
{
    if (!QAccessible::isActive())
        return;
    if (const QString title = lm::titleAbove(this); title != accessibleName()) // each time they are told
        setAccessibleName(title);
    const QWidget* whole = parentWidget();
    while (whole && whole->windowTitle().isEmpty())
        whole = whole->parentWidget();
    if (whole)
        connect(whole, &QWidget::windowTitleChanged, this, &CLMHtmlView::DescribePage, Qt::UniqueConnection);
    CallPageScript("describePage", {accessibleName(), GetLanguage()});
    if (hasKeys() || (m_isAwaited && !m_isLoading))
        m_arrival.start();
}

void CLMHtmlView::AnswerTypist()
{
    emit typedInVain();
    const bool isTold = isSignalConnected(QMetaMethod::fromSignal(&CLMHtmlView::typedInVain));
    if (!isTold && !accessibleName().isEmpty()) // letters that go nowhere sound like those that are written
        lm::sayAtPause(tr("Nothing can be written here.") + u' ' + accessibleName());
}

bool CLMHtmlView::hasKeys() const
{
    return isAncestorOf(QApplication::focusWidget());
}

/// Screen readers can't read on in a page by themselves.
void CLMHtmlView::sayPlace()
{
    if (m_isLoading)
        return; // then it isn't called anything yet
    CallPageScript("hasVoiceLedHere", {}, [this](const QVariant& isHeard) {
        if (isHeard.toBool())
            return;
        offerTextToReadOn(*this);
        sayText();
    });
}

void CLMHtmlView::sayText()
{
    CallPageScript("getPlaceText", {}, [this](const QVariant& text) {
        if (m_arrival.isActive()) // by now he is at another one
            return;
        const bool isAwaited = std::exchange(m_isAwaited, false);
        if (!isAwaited && (!hasKeys() || text.toString() == saidPlace))
            return;
        saidPlace = text.toString();
        lm::say(saidPlace);
    });
}

void CLMHtmlView::saySelection()
{
    if (!QAccessible::isActive() || !hasKeys())
        return;
    CallPageScript("getHeardSelection", {}, [this](const QVariant& text) {
        lm::say(text.toString());
        if (!text.toString().isEmpty())
            offerTextToReadOn(*this);
    });
    HtmlEditing::offerLineOfCaret(*this);
}

/// The engine's own signal comes later, and whoever types until then types into a page that goes.
void CLMHtmlView::beginLoading()
{
    m_isLoading = true;
    letPointerRest();
    emit loadStarted();
}

/// A page is there when its text is. A picture of it may come much later, or never, as from a drive that hangs. Until a
/// page of the web comes, the one before stays for as long as it takes, and is older than this load.
void CLMHtmlView::lookForText()
{
    constexpr int enoughLooks = 3;
    const QString isThere = QStringLiteral("document.readyState === 'interactive' && performance.now() < %1")
                                .arg(m_sinceStart.elapsed() + lookInterval);
    page()->runJavaScript(isThere, QWebEngineScript::ApplicationWorld,
                          [this, life = std::weak_ptr(m_life)](const QVariant& isThere) {
                              if (life.expired() || !m_textLook.isActive())
                                  return;
                              m_textSeen = isThere.toBool() ? m_textSeen + 1 : 0;
                              if (m_textSeen < enoughLooks)
                                  return;
                              m_isTextEnough = true;
                              emit loadFinished(true);
                          });
}

bool CLMHtmlView::CanExchangeText() const
{
    return !m_isLoading && !page()->isLoading() && m_colours == lm::styleSheetVersion() &&
           settings()->testAttribute(QWebEngineSettings::JavascriptEnabled);
}

void CLMHtmlView::GoOn(const std::string& url)
{
    // Windows that follow each other hear of a place more than once.
    if (m_isLoading && url == m_target)
        return;
    const CLMMemBufPtr next = CanExchangeText() ? lm::makeWebPage(url.substr(0, url.find('#'))) : nullptr;
    const std::optional<lm::FramedText> text = next ? lm::findText(next->bytes()) : std::nullopt;
    if (!text)
        return CLMHtmlView::Navigate(url);
    m_hit = {};
    m_target = url;
    // What the page of a book would ask for.
    const bool isBook = text->frame != "simple";
    const QJsonObject state = isBook ? static_cast<lm::HtmlPage*>(page())->external().GetPageState() : QJsonObject();
    const QString address = lm::toWebAddress(url).toString(QUrl::FullyEncoded);
    beginLoading();
    CallPageScript("showText", {address, QString::fromLatin1(text->frame), QString::fromUtf8(text->text), state},
                   [this, url](const QVariant& isShown) {
                       const auto end = [this, url, isShown] {
                           if (m_target != url) // by now the reader wants something else
                               return;
                           if (isShown.toBool())
                               emit loadFinished(true);
                           else
                               CLMHtmlView::Navigate(url);
                       };
                       if (isShown.isValid())
                           end();
                       else // the page has gone: maybe with this view
                           QTimer::singleShot(0, this, end);
                   });
}

void CLMHtmlView::ShowNewStyles()
{
    for (QWidget* const widget : QApplication::allWidgets())
        if (auto* const view = qobject_cast<CLMHtmlView*>(widget)) {
            // A wheel turned with the Ctrl key would go on changing the size that is chosen.
            view->setZoomFactor(view->GetUsualZoom());
            view->TakeNewStyles();
        }
}

void CLMHtmlView::GrowAsAWhole()
{
    m_growsAsAWhole = true;
    setZoomFactor(GetUsualZoom());
    // The style sheet has other pages grow by this.
    QWebEngineScript usual;
    usual.setSourceCode(QStringLiteral("document.documentElement.style.setProperty('--letters', 1)"));
    usual.setInjectionPoint(QWebEngineScript::DocumentReady);
    usual.setWorldId(QWebEngineScript::ApplicationWorld);
    page()->scripts().insert(usual);
}

double CLMHtmlView::GetUsualZoom() const
{
    return m_growsAsAWhole ? lm::letterScale(CLMSettings::Instance()->m_bookfontsize) : 1;
}

void CLMHtmlView::TakeNewStyles()
{
    const std::size_t now = lm::styleSheetVersion();
    if (std::exchange(m_colours, now) == now)
        return;
    static_cast<lm::HtmlPage*>(page())->setReadersBackground();
    for (QQuickWidget* const canvas : findChildren<QQuickWidget*>()) {
        canvas->setClearColor(page()->backgroundColor());
        canvas->update();
    }
    CallPageScript("takeNewStyles", {QString::number(now, 16)});
}

void CLMHtmlView::ShowPage(CLMMemBufPtr page)
{
    m_storedPages.push_back(lm::pageStore().Store(std::move(page)));
    Navigate(MakeMemoryUrl(m_storedPages.back()));
}

std::string CLMHtmlView::GetURL() const
{
    return lm::fromWebAddress(url());
}

void CLMHtmlView::CallPageScript(const QString& function, const QVariantList& arguments, Answer answer)
{
    const QString values = QString::fromUtf8(QJsonDocument::fromVariant(arguments).toJson(QJsonDocument::Compact));
    page()->runJavaScript(QString("window.%1?.(...%2)").arg(function, values),
                          [life = std::weak_ptr(m_life), answer = std::move(answer)](const QVariant& value) {
                              if (answer && !life.expired())
                                  answer(value);
                          });
}

void CLMHtmlView::AskPageScript(const QString& function, const QVariantList& arguments, Answer answer)
{
    CallPageScript(function, arguments, [this, answer = std::move(answer)](const QVariant& value) {
        QTimer::singleShot(0, this, [answer, value] { answer(value); });
    });
}

void CLMHtmlView::GetBodyInnerHtml(std::function<void(const QString&)> answer)
{
    page()->runJavaScript("document.body?.innerHTML",
                          [life = std::weak_ptr(m_life), answer = std::move(answer)](const QVariant& html) {
                              if (!life.expired())
                                  answer(html.toString());
                          });
}

void CLMHtmlView::SelectAll()
{
    const auto act = [this, keys = QPointer(new KeysHold(m_keysHolds))] { // what he presses now is for all of it
        delete keys.data();
        triggerPageAction(QWebEnginePage::SelectAll);
        if (m_hit.m_selectedText.isEmpty())
            m_hit.m_selectedText = QStringLiteral(" "); // the page tells in a moment, but who copies at once means it
        emit selectionSettled();
    };
    // A page of the web may never be there as a whole.
    m_target.starts_with("lm:") ? whenLoaded(act) : act();
}

/// The engine's own command leaves the clipboard as it was on some systems.
void CLMHtmlView::CopySelection()
{
    copyBy("getSelectionToCopy");
}

void CLMHtmlView::CopyText()
{
    copyBy("getTextToCopy");
}

void CLMHtmlView::copyBy(const char* getForms)
{
    lm::awaitCopy();
    AfterKeys([this, getForms] {
        // He may paste it into his text at once.
        CallPageScript(getForms, {}, [this, keys = QPointer(new KeysHold(m_keysHolds))](const QVariant& answer) {
            delete keys.data();
            if (const QVariantList forms = answer.toList(); forms.size() == 2) {
                lm::copyToClipboard(forms[0].toString(), forms[1].toString());
                lm::say(tr("copied"));
            } else { // what is being written, the page hands over itself
                triggerPageAction(QWebEnginePage::Copy);
            }
        });
    });
}

/// By now the engine has offered it with all that the page holds.
void CLMHtmlView::offerSelection()
{
    if (!hasSelection() || !lm::offersSelection())
        return;
    CallPageScript("getSelectionToCopy", {}, [](const QVariant& answer) {
        if (const QVariantList forms = answer.toList(); forms.size() == 2)
            lm::offerSelection(forms[1].toString());
    });
}

void CLMHtmlView::Print(const QString& title, const QString& source)
{
    lm::printView(*this, title, source, layOut(title));
}

void CLMHtmlView::PrintPreview(const QString& title, const QString& source)
{
    lm::previewView(*this, title, source, layOut(title));
}

std::function<void(const std::function<void()>&)> CLMHtmlView::layOut(const QString& title)
{
    return [=, this](const std::function<void()>& makeSheets) {
        whenLoaded([=, this] {
            CallPageScript("layOutForPaper", {title}); // the page is laid out for paper after that
            makeSheets();
        });
    };
}

void CLMHtmlView::AfterKeys(const std::function<void()>& act)
{
    constexpr int longestWait = 4'000; // in milliseconds, when the page doesn't answer; keys are held a little longer
    constexpr int partsOfDoubleClick = 4;
    const QPointer keys = new KeysHold(m_keysHolds);
    const auto go = [act, keys] {
        if (!keys) // it's done, or the view is gone
            return;
        delete keys.data(); // what is done now may open a window that waits for them
        act();
    };
    const auto goLater = [go](const QVariant&) { QTimer::singleShot(0, qApp, go); }; // the page waits until then
    QTimer::singleShot(longestWait, qApp, go);
    const auto ask = [this, goLater, keys] {
        if (keys)
            askForHit(partsOfDoubleClick, goLater);
    };
    // A page of the web may never be there as a whole.
    m_target.starts_with("lm:") ? whenLoaded(ask) : ask();
}

/// Keys and clicks go to a page by other ways than scripts, and each part of a click only when the page has answered
/// the one before. So it is asked as often.
void CLMHtmlView::askForHit(int times, const Answer& answer)
{
    page()->runJavaScript(times > 0 ? "0" : "window.reportHit?.()",
                          [=, this, life = std::weak_ptr(m_life)](const QVariant& value) {
                              times > 0 && !life.expired() ? askForHit(times - 1, answer) : answer(value);
                          });
}

/// Until then the view holds the page before.
void CLMHtmlView::whenLoaded(const std::function<void()>& act)
{
    if (!m_isLoading)
        return act();
    const auto go = [this, act] { whenLoaded(act); }; // he may have gone on
    connect(this, &CLMHtmlView::loadFinished, this, go,
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}

void CLMHtmlView::contextMenuEvent(QContextMenuEvent* event)
{
    emit contextMenuRequested(event->globalPos());
}

/// Files are for the window around the page.
void CLMHtmlView::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls())
        event->ignore();
    else
        QWebEngineView::dragEnterEvent(event);
}

/// The page says a moment later that text is being dragged. By then the reader may have let go, and the text would hang
/// on his pointer until the next click put it somewhere.
void CLMHtmlView::childEvent(QChildEvent* event)
{
    if (event->added())
        QTimer::singleShot(0, this, [] {
            if (QGuiApplication::mouseButtons() == Qt::NoButton)
                QDrag::cancel();
        });
    QWebEngineView::childEvent(event);
}

/// Closed by a key, it doesn't hear that the pointer leaves its link.
void CLMHtmlView::hideEvent(QHideEvent* event)
{
    if (m_hit.m_bOverLink)
        hoverLink({});
    QWebEngineView::hideEvent(event);
}

void CLMHtmlView::hoverLink(const QString& address)
{
    m_hit.m_link = address;
    m_hit.m_bOverLink = !address.isEmpty();
    if (m_hit.m_bOverLink)
        m_hoverDelay.start(CLMSettings::Instance()->m_quickinfodelay);
    else
        m_hoverDelay.stop();
    emit linkHovered(address);
}

void CLMHtmlView::letPointerRest()
{
    m_restingPointer = QCursor::pos();
}

/// The process that starts those of all pages has ended with them, so nobody knows why they did, and none comes again.
static void tellOfBlankPages(const CLMHtmlView& view)
{
    static bool isTold = false;
    if (view.isVisible() && view.page()->renderProcessPid() == 0 && !std::exchange(isTold, true))
        ShowMessageTaskDialog(
            view.window(),
            CLMHtmlView::tr("The part of it that does so was ended, perhaps because there was too little memory. End "
                            "the program and start it again; only words of the last seconds may be missing."),
            CLMHtmlView::tr("The program can't show texts any more"), OkButton, lm::TaskIcon::warning);
}

void CLMHtmlView::onProcessEnd(QWebEnginePage::RenderProcessTerminationStatus status)
{
    constexpr int endingTime = 3'000; // of the whole program
    if (status == QWebEnginePage::NormalTerminationStatus)
        QTimer::singleShot(endingTime, this, [this] { tellOfBlankPages(*this); });
    if (status != QWebEnginePage::NormalTerminationStatus)
        QTimer::singleShot(0, this, [this, hadKeys = hasKeys()] {
            // The engine gives the keys to its new page, also when the reader writes elsewhere.
            setEnabled(hadKeys);
            if (url().isEmpty() && !m_target.empty()) // it never came: the process was busy with another page
                CLMHtmlView::Navigate(m_target);
            else
                LoadAgain();
            setEnabled(true);
        });
}

void CLMHtmlView::forgetOldPages()
{
    const QList<QWebEngineHistoryItem> history = page()->history()->items();
    const auto isGone = [&](std::uint32_t id) {
        const QUrl address = lm::toWebAddress(MakeMemoryUrl(id));
        const auto showsIt = [&](const QWebEngineHistoryItem& item) { return item.url() == address; };
        if (std::any_of(history.begin(), history.end(), showsIt))
            return false;
        lm::pageStore().Take(id);
        return true;
    };
    std::erase_if(m_storedPages, isGone);
}
