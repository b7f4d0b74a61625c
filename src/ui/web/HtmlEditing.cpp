#include "web/HtmlEditing.h"

#include "base/Resources.h"
#include "web/HtmlPage.h"
#include "web/HtmlView.h"

#include <QEventLoop>
#include <QGuiApplication>
#include <QInputMethod>
#include <QJsonDocument>
#include <QKeyEvent>
#include <QPointer>

namespace
{

/// No keyboard has it; lmedit.js knows it. With Shift it only asks whether the page hears the keys by now.
constexpr Qt::Key knockKey = Qt::Key_F24;
/// When no page has answered for so long, one has broken down, or is busy with far too much.
constexpr int patience = 5000;
/// Between two looks at that.
constexpr int lookInterval = 100;
/// From a letter to the question for it. Long texts take longer to answer, and are asked less often.
constexpr int shortestPause = 100;
constexpr int longestPause = 2000;
constexpr int lettersPerMoment = 1000;

QWidget* keysOf(CLMHtmlView& view)
{
    return view.focusProxy() ? view.focusProxy() : &view;
}

/// Whether a text takes the key, and not a command of the window.
bool isForText(const QKeyEvent& key)
{
    if (!(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)))
        return key.key() < Qt::Key_F1;
    constexpr QKeySequence::StandardKey others[] = {QKeySequence::Undo, QKeySequence::Redo,   QKeySequence::Cut,
                                                    QKeySequence::Copy, QKeySequence::Paste,  QKeySequence::SelectAll,
                                                    QKeySequence::Bold, QKeySequence::Italic, QKeySequence::Underline};
    return std::ranges::any_of(others, [&](QKeySequence::StandardKey other) { return key.matches(other); });
}

} // namespace

QString HtmlEditing::Text::GetHtml() const
{
    QString text = html;
    for (qsizetype i = 0; i < pictures.size(); ++i)
        text.replace(QString("src=\"<%1>\"").arg(i), "src=\"" + pictures[i].toHtmlEscaped() + '"');
    return text;
}

bool HtmlEditing::Text::Store(bool isWriting)
{
    if (!isModified || !place.keep)
        return true;
    const QString now = GetHtml();
    const bool isKept = place.keep(now, known, isWriting);
    if (isKept)
        known = now;
    isModified = isWriting || !isKept; // only the last time is sure
    return isKept;
}

HtmlEditing::HtmlEditing(CLMHtmlView& view)
    : QObject(&view)
    , m_view(view)
{
    connect(&view, &QWebEngineView::loadStarted, this, &HtmlEditing::leavePage);
    connect(&view, &QWebEngineView::loadFinished, this, [this](bool isLoaded) {
        if (m_view.IsLoading()) // the next one is wanted already
            return;
        leavePage();
        m_page = isLoaded ? loaded : away;
        startInPage();
    });
    connect(view.page(), &QWebEnginePage::renderProcessTerminated, this, [this] {
        m_isLost = m_isLost || (m_page == ready && !isTold());
        leavePage();
    });
    connect(&view.GetExternal(), &CLMExternal::editorStateChanged, this, [this](const QJsonObject& state) {
        if (std::exchange(m_state, state) != state)
            emit stateChanged();
    });
    connect(&view.GetExternal(), &CLMExternal::editorTextTouched, this, [this] {
        m_isTouched = true;
        askSoon();
    });
    connect(&view.GetExternal(), &CLMExternal::editorStarted, this, &HtmlEditing::becomeReady);
    connect(&view.GetExternal(), &CLMExternal::editorPictureAdded, this,
            [this](const QString& source) { m_shown->pictures += source; });
    view.m_changeEditor = [this](const QJsonArray& made) { change(made); };
    view.m_nextForEditor = [this] { return takeOrder(); };

    m_askTimer.setSingleShot(true);
    connect(&m_askTimer, &QTimer::timeout, this, [this] {
        if (!isTold())
            Ask();
    });
    connect(&m_startTimer, &QTimer::timeout, this, &HtmlEditing::knockUntilHeard);

    // The engine makes a new widget for the keys whenever it likes.
    view.installEventFilter(this);
    for (QObject* const child : view.children())
        child->installEventFilter(this);
}

void HtmlEditing::SetDesignMode(bool isOn)
{
    if (isOn == m_isOn)
        return;
    m_isOn = isOn;
    give({.call = {"setEditable", isOn}});
    emit stateChanged();
}

void HtmlEditing::EndText()
{
    for (Order& order : m_orders)
        if (order.answered) // others may wait for it
            later(std::move(order.answered));
    m_orders.clear();
    m_stream.clear();
    m_knocks = 0;
    m_told = m_typed;
    m_isTouched = false;
    m_text = m_shown = std::make_shared<Text>();
    SetDesignMode(false);
}

void HtmlEditing::ShowText(Place place)
{
    // A word that is still being composed belongs to the text before.
    if (m_view.hasFocus())
        QGuiApplication::inputMethod()->commit();
    m_text = std::make_shared<Text>(Text{.place = std::move(place)});
    give({.text = m_text});
}

void HtmlEditing::ShowText(const QString& html)
{
    ShowText({.read = [html] { return html; }, .keep = {}});
}

void HtmlEditing::RenewText()
{
    // A text on its way is read when the page gets there.
    if (m_text != m_shown || m_shown->isModified || !isTold() || m_page != ready || !m_stream.empty())
        return;
    m_stream.push_back({[this] { readAgain(); }});
    flow();
}

/// Unless nobody else has changed the text. What was written here meanwhile is stored before.
void HtmlEditing::readAgain()
{
    if (!m_shown->place.read || m_shown->place.read() == m_shown->known)
        return;
    const auto text = std::make_shared<Text>(Text{.place = m_shown->place});
    if (m_text == m_shown)
        m_text = text;
    m_orders.push_front({.text = text, .typed = m_told});
    knock();
}

void HtmlEditing::Execute(const QString& command, const QString& value)
{
    // The reader goes on writing.
    m_view.setFocus();
    ++m_typed;
    askSoon();
    // Pages may not read the clipboard.
    if (command != u"paste")
        return give({.call = {"runEditorCommand", command, value}});
    m_stream.push_back({[this] { m_view.triggerPageAction(QWebEnginePage::Paste); }});
    flow();
}

void HtmlEditing::Ask(std::function<void()> answered)
{
    give({.answered = std::move(answered)});
}

bool HtmlEditing::Settle()
{
    if (isTold())
        return true;
    QEventLoop loop;
    const auto isAnswered = std::make_shared<bool>(false);
    Ask([isAnswered, loop = QPointer(&loop)] {
        *isAnswered = true;
        if (loop)
            loop->quit();
    });
    s_sinceAnswer.start();
    QTimer look;
    connect(&look, &QTimer::timeout, &loop, [this, &loop] {
        if (isStuck())
            loop.quit();
    });
    look.start(lookInterval);
    connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    return *isAnswered;
}

void HtmlEditing::WaitFor(HtmlEditing& other)
{
    // It may itself wait for a third one.
    if (&other == this || (other.isTold() && !other.IsModified() && other.m_stream.empty()))
        return;
    const auto isOpen = std::make_shared<bool>(false);
    m_stream.push_back({[this] { readAgain(); }, isOpen});
    auto* const look = new QTimer(this);
    const auto goOn = [this, isOpen, look = QPointer(look)] {
        if (!look || std::exchange(*isOpen, true))
            return;
        look->deleteLater();
        flow();
    };
    s_sinceAnswer.start();
    connect(look, &QTimer::timeout, &other, [&other, goOn] {
        if (other.isStuck())
            goOn();
    });
    connect(&other, &QObject::destroyed, look, goOn);
    look->start(lookInterval);
    other.Ask(goOn);
}

/// While pages answer anybody, they come to this one too. One that is being loaded may take its time.
bool HtmlEditing::isStuck() const
{
    if (m_view.IsLoading())
        s_sinceAnswer.start();
    return s_sinceAnswer.hasExpired(patience);
}

// --- the stream of keys and orders

void HtmlEditing::askSoon()
{
    const int pause = shortestPause + int(m_shown->html.size() / lettersPerMoment);
    if (!m_askTimer.isActive())
        m_askTimer.start(std::min(pause, longestPause));
}

bool HtmlEditing::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::ChildAdded)
        static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
    const bool isKey = type == QEvent::KeyPress || type == QEvent::KeyRelease || type == QEvent::ShortcutOverride;
    const bool isMouse = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
                         type == QEvent::MouseButtonDblClick || type == QEvent::MouseMove;
    if (m_isPassing || !(isKey || isMouse || type == QEvent::InputMethod || type == QEvent::Drop))
        return false;
    if (isKey && static_cast<QKeyEvent*>(event)->key() == knockKey) // a keyboard has it after all
        return true;
    if (!m_isOn)
        return false;

    const bool isStanding = m_page != ready || !m_stream.empty();
    if (type == QEvent::ShortcutOverride) {
        if (isForText(*static_cast<QKeyEvent*>(event)))
            event->accept();
        return isStanding;
    }
    if (type == QEvent::KeyPress || type == QEvent::InputMethod || type == QEvent::Drop) {
        ++m_typed;
        askSoon();
    }
    if (!isStanding || type == QEvent::Drop || (isMouse && !isWaiting()))
        return false;
    m_stream.push_back({[this, late = std::shared_ptr<QEvent>(event->clone())] { pass(*late); }});
    return true;
}

void HtmlEditing::pass(QEvent& event)
{
    m_isPassing = true;
    QWidget* const page = keysOf(m_view);
    // The engine knows by this what the key does in a text.
    if (event.type() == QEvent::KeyPress) {
        const auto& key = static_cast<const QKeyEvent&>(event);
        QKeyEvent before(QEvent::ShortcutOverride, key.key(), key.modifiers(), key.text(), key.isAutoRepeat());
        QCoreApplication::sendEvent(page, &before);
    }
    QCoreApplication::sendEvent(page, &event);
    m_isPassing = false;
}

void HtmlEditing::knock()
{
    ++m_knocks;
    QKeyEvent key(QEvent::KeyPress, knockKey, Qt::NoModifier);
    pass(key);
}

void HtmlEditing::give(Order order)
{
    order.typed = m_typed;
    m_orders.push_back(std::move(order));
    m_stream.push_back({[this] { knock(); }});
    startInPage();
    flow();
}

void HtmlEditing::flow()
{
    if (m_isPassing || m_page != ready)
        return;
    if (lm::HtmlPage::isAnswering()) {
        constexpr int moment = 10;
        QTimer::singleShot(moment, this, &HtmlEditing::flow);
        return;
    }
    while (m_page == ready && !m_stream.empty() && (!m_stream.front().isOpen || *m_stream.front().isOpen)) {
        const Event next = std::move(m_stream.front());
        m_stream.pop_front();
        next.pass();
    }
}

void HtmlEditing::later(std::function<void()> what)
{
    QMetaObject::invokeMethod(this, std::move(what), Qt::QueuedConnection);
}

/// From which letter on, how many letters, and what stands there now.
void HtmlEditing::change(const QJsonArray& change)
{
    if (change.isEmpty())
        return;
    m_shown->html.replace(change[0].toInt(), change[1].toInt(), change[2].toString());
    m_shown->isModified = true;
    later([this] { emit textChanged(); });
}

QJsonArray HtmlEditing::takeOrder()
{
    m_isTouched = false;
    s_sinceAnswer.start();
    if (m_page != ready) // it goes, and the next one takes the order
        return {};
    m_knocks = std::max(0, m_knocks - 1);
    if (m_orders.empty())
        return {};
    Order order = std::move(m_orders.front());
    m_orders.pop_front();
    m_told = std::max(m_told, order.typed);
    if (order.answered)
        later(std::move(order.answered));
    if (order.call.at(0) == "setEditable")
        m_isEditable = order.call.at(1).toBool();
    if (!order.text)
        return order.call;
    if (!m_shown->Store())
        later([this, text = m_shown] { emit textUnkept(text); });
    m_shown = std::move(order.text);
    m_shown->html = m_shown->known = m_shown->place.read();
    return {"showEditorText", m_shown->html};
}

// --- pages

/// What the page was still to do, the next one does.
void HtmlEditing::leavePage()
{
    m_startTimer.stop();
    m_page = away;
    for (; m_knocks > 0; --m_knocks)
        m_stream.push_front({[this] { knock(); }});
}

void HtmlEditing::startInPage()
{
    if (m_page != loaded || !(m_isEditable || !m_shown->html.isNull() || !m_orders.empty()))
        return;
    m_page = starting;
    if (!m_shown->html.isNull())
        m_shown->html = m_shown->GetHtml();
    m_shown->pictures.clear();
    const QByteArray script = LoadResourceByName("lmedit.js")->bytes();
    const QJsonValue text = m_shown->html.isNull() ? QJsonValue() : m_shown->html;
    m_view.page()->runJavaScript("if (!window.startEditing) {" + QString::fromUtf8(script) + "} startEditing(..." +
                                     QString::fromUtf8(QJsonDocument(QJsonArray{m_isEditable, text}).toJson()) +
                                     "); true",
                                 [editing = QPointer(this)](const QVariant& isThere) {
                                     if (editing && isThere.toBool())
                                         editing->knockUntilHeard();
                                 });
}

/// A page drops all keys until it has been drawn for the first time.
void HtmlEditing::knockUntilHeard()
{
    constexpr int moment = 20;
    constexpr int whileHidden = 500;
    if (m_page != starting)
        return;
    m_startTimer.start(m_view.isVisible() ? moment : whileHidden);
    QKeyEvent key(QEvent::KeyPress, knockKey, Qt::ShiftModifier);
    pass(key);
}

void HtmlEditing::becomeReady()
{
    if (m_page != starting)
        return;
    m_startTimer.stop();
    m_page = ready;
    if (std::exchange(m_isLost, false))
        emit lettersLost();
    flow();
}
