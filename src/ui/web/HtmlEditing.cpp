#include "web/HtmlEditing.h"

#include "base/Resources.h"
#include "kit/SlippedKeys.h"
#include "kit/SpokenText.h"
#include "kit/TextKeys.h"
#include "web/HtmlPage.h"
#include "web/HtmlView.h"
#include "web/PageOutput.h"
#include "words/HtmlWords.h"

#include <QApplication>
#include <QEventLoop>
#include <QGuiApplication>
#include <QInputMethod>
#include <QJsonDocument>
#include <QKeyEvent>
#include <QMetaMethod>
#include <QMimeData>
#include <QPointer>
#include <QRegularExpression>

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
        return key.key() < Qt::Key_F1 && key.key() != Qt::Key_Escape && key.key() != Qt::Key_Insert;
    // As in word processors. Readers come to other verses by them, and what a writer typed would go there.
    const bool isForParagraph =
        key.modifiers() == Qt::ControlModifier && (key.key() == Qt::Key_Up || key.key() == Qt::Key_Down);
    return isForParagraph || lm::isTextCommand(key) || key.matches(QKeySequence::Copy) ||
           key.matches(QKeySequence::SelectAll);
}

/// The knock, which a keyboard may have after all, Ctrl+K and Ctrl+D: the engine would delete the rest of the line, or
/// a letter, as terminals do. Ctrl+Shift+A would take the caret away. All its other keys with Ctrl leave the text as it
/// is, or do what they do in every program.
bool isForNobody(const QKeyEvent& key)
{
    return key.key() == knockKey || key.matches(QKeySequence::DeleteEndOfLine) || key.matches(QKeySequence::Deselect) ||
           (key.key() != Qt::Key_Delete && key.matches(QKeySequence::Delete));
}

/// That the reader sees.
int countLetters(QString html)
{
    static const QRegularExpression markup("<[^>]*>|&\\w+;");
    return int(html.remove(markup).size());
}

} // namespace

HtmlEditing::HtmlEditing(CLMHtmlView& view)
    : QObject(&view)
    , m_view(view)
    , m_firstKey(view)
{
    s_all.push_back(this);
    connect(&view, &QWebEngineView::loadStarted, this, [this] {
        m_firstKey.forget();
        leavePage();
    });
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
        emit textTouched();
    });
    connect(&view.GetExternal(), &CLMExternal::editorStarted, this, &HtmlEditing::becomeReady);
    view.m_addEditorPicture = [this](const QString& source) {
        s_sinceAnswer.start(); // many photos take the page seconds
        return m_shown->AddPicture(source);
    };
    view.m_changeEditor = [this](const QJsonArray& made) { change(made); };
    view.m_nextForEditor = [this](int knock) { return takeOrders(knock); };

    m_askTimer.setSingleShot(true);
    connect(&m_askTimer, &QTimer::timeout, this, [this] {
        if (isTold())
            return;
        Ask();
        constexpr std::size_t mostUnheard = 4;
        if (m_sent.size() < mostUnheard) // it may miss that, as while something is dropped
            m_askTimer.start(longestPause);
    });
    connect(&m_startTimer, &QTimer::timeout, this, &HtmlEditing::knockUntilHeard);

    // Letters with accents go past the widget that has the keys, to the engine's own object in it.
    connect(qGuiApp, &QGuiApplication::focusObjectChanged, this, [this](QObject* object) {
        if (!object || object->isWidgetType() || object->isWindowType() || !keysOf(m_view)->hasFocus())
            return;
        object->installEventFilter(this);
        QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    });
    // The engine makes a new widget for the keys whenever it likes.
    view.installEventFilter(this);
    for (QObject* const child : view.children())
        child->installEventFilter(this);
}

HtmlEditing::~HtmlEditing()
{
    std::erase(s_all, this);
}

void HtmlEditing::SetDesignMode(bool isOn)
{
    if (isOn == m_isOn)
        return;
    m_isOn = isOn;
    lm::tellWhetherWritten(m_view, isOn);
    m_firstKey.expectHere();
    give({.call = {"setEditable", isOn}});
    QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    emit stateChanged();
}

void HtmlEditing::EndText()
{
    // Others may wait for what was asked here, and for those for whom this one waits.
    for (Step& step : m_stream)
        step = {.order = {.answered = std::move(step.order.answered)}, .waits = std::move(step.waits)};
    for (Order& order : m_sent)
        order = {.answered = std::move(order.answered), .knock = order.knock};
    m_told = m_typed;
    m_isTouched = false;
    m_isBegun = false;
    m_text = std::make_shared<WrittenText>();
    showNow(m_text);
    m_html = QString();
    m_version = m_text->GetVersion();
    m_isEditable = false; // in the page that comes now
    SetDesignMode(false);
}

void HtmlEditing::ShowText(WrittenText::Place place)
{
    // A word that is still being composed belongs to the text before. The accent of a letter that begins the writing
    // doesn't.
    if (m_isBegun && m_view.hasFocus())
        QGuiApplication::inputMethod()->commit();
    m_text = WrittenText::Open(std::move(place));
    m_isBegun = false;
    give({.text = m_text});
}

void HtmlEditing::ShowText(const QString& html)
{
    ShowText({.read = [html] { return html; }});
}

void HtmlEditing::Execute(const QString& command, const QString& value)
{
    // The reader goes on writing.
    m_view.setFocus();
    ++m_typed;
    m_isBegun = m_isBegun || command != "copy";
    if (command == u"copy" || command == u"cut")
        lm::awaitCopy();
    askSoon();
    // Pages may not read the clipboard.
    if (command == u"paste")
        paste([this] { m_view.triggerPageAction(QWebEnginePage::Paste); });
    else
        give({.call = {"runEditorCommand", command, value}});
}

void HtmlEditing::Ask(std::function<void()> answered)
{
    give({.answered = std::move(answered)});
}

bool HtmlEditing::IsEmpty() const
{
    const QString html = GetHtml();
    return lm::countedWords(html).isEmpty() && !html.contains(u"<img");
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

bool HtmlEditing::Finish()
{
    const bool isAllTold = isTold();
    if (m_isOn && m_isBegun) {
        give({.call = {"finishWriting"}});
        ++m_typed; // what that changes has yet to be told
    }
    return Settle() || isAllTold;
}

void HtmlEditing::WaitForOthers()
{
    std::vector<HtmlEditing*> others;
    std::ranges::copy_if(s_all, std::back_inserter(others),
                         [this](const HtmlEditing* other) { return other != this && !other->isTold(); });
    const auto waits = std::make_shared<int>(others.size());
    give({}, waits);
    s_sinceAnswer.start();
    for (HtmlEditing* const other : others) {
        auto* const look = new QTimer(this);
        const auto isOver = std::make_shared<bool>(false);
        const auto end = [this, waits, isOver, look = QPointer(look)] {
            if (!look || std::exchange(*isOver, true))
                return;
            look->deleteLater();
            --*waits;
            flow();
        };
        connect(look, &QTimer::timeout, other, [other, end] {
            if (other->isStuck())
                end();
        });
        connect(other, &QObject::destroyed, look, end);
        look->start(lookInterval);
        other->Ask(end);
    }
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
    const int pause = std::min(shortestPause + int(m_html.size() / lettersPerMoment), longestPause);
    if (!m_askTimer.isActive() || m_askTimer.remainingTime() > pause) // it may wait for an answer to the last question
        m_askTimer.start(pause);
}

bool HtmlEditing::eventFilter(QObject* object, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (!object->isWidgetType() && type != QEvent::InputMethod && type != QEvent::InputMethodQuery)
        return false;
    switch (type) {
    case QEvent::ChildAdded:
    case QEvent::ChildPolished: // then others have it, too, and keys that wait here mustn't reach them twice
        static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
        return false;
    case QEvent::InputMethodQuery:
        return answerInputMethod(*static_cast<QInputMethodQueryEvent*>(event));
    case QEvent::DragEnter:
    case QEvent::DragMove:
        return takeDropped(*static_cast<QDropEvent*>(event));
    case QEvent::Drop:
        return takeDropped(*static_cast<QDropEvent*>(event)) || hear(*event);
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        return hear(*event);
    default:
        return false;
    }
}

bool HtmlEditing::canBegin() const
{
    static const QMetaMethod wanted = QMetaMethod::fromSignal(&HtmlEditing::writingWanted);
    return isSignalConnected(wanted);
}

/// What the reader does. Answers whether the page doesn't get it, or gets it later.
bool HtmlEditing::hear(QEvent& event)
{
    const QEvent::Type type = event.type();
    const auto* const key = dynamic_cast<const QKeyEvent*>(&event);
    if (m_isPassing)
        return false;
    if (key && isForNobody(*key))
        return true;
    // Behind an early click, all that he does waits.
    const bool isBehindOthers = m_page != ready && !m_stream.empty();
    if (type == QEvent::MouseButtonPress && (m_page == away || isBehindOthers)) // else he would go on at the text's end
        give({.call = callAt("goToEarlyPlace", static_cast<const QMouseEvent&>(event).position()),
              .address = m_view.GetTarget()}); // he may have clicked a link to another text
    if (!m_isOn && isForNoShownText(event))
        return true;
    if (!m_isOn && !beginWriting(event) && !(key && isBehindOthers))
        return false;

    if (lm::isWriting(event) && isForLostText()) {
        event.accept();
        if (type == QEvent::KeyPress || type == QEvent::InputMethod)
            m_view.AnswerTypist();
        return true;
    }
    const bool isStanding = (key && isEarly(*key)) || m_page != ready || !m_stream.empty();
    if (type == QEvent::ShortcutOverride) {
        if (m_isOn && isForText(*key))
            event.accept();
        // Told of this key, the engine would paste at the next one.
        return isStanding || key->matches(QKeySequence::Paste);
    }
    if (type == QEvent::KeyPress || type == QEvent::InputMethod || type == QEvent::Drop)
        countStep(event);
    if (type == QEvent::Drop) {
        comeToDropped(*static_cast<const QDropEvent&>(event).mimeData());
        return false;
    }
    const bool isPaste = type == QEvent::KeyPress && key->matches(QKeySequence::Paste);
    if (type == QEvent::KeyPress && (key->matches(QKeySequence::Copy) || key->matches(QKeySequence::Cut)))
        lm::awaitCopy();
    if (!(isStanding || isPaste) || (event.isPointerEvent() && !isWaiting()))
        return false;
    const auto passLate = [this, late = std::shared_ptr<QEvent>(event.clone())] { pass(*late); };
    isPaste ? paste(passLate) : put({.pass = passLate});
    return true;
}

void HtmlEditing::countStep(const QEvent& event)
{
    const bool isWriting = lm::isWriting(event);
    ++m_typed;
    m_isBegun = m_isBegun || isWriting || event.type() != QEvent::KeyPress;
    if (isWriting)
        s_written = {this, m_text->GetName()};
    askSoon();
}

/// What the engine would do wrongly in a text that is only shown.
bool HtmlEditing::isForNoShownText(const QEvent& event) const
{
    // Whoever clicks a link twice would choose a word of what it has led to, and what he types would take its place.
    if (event.type() == QEvent::MouseButtonDblClick)
        return m_firstKey.isOnLink();
    // It would make an end of an accent that waits for its letter.
    return event.type() == QEvent::InputMethod && canBegin() &&
           static_cast<const QInputMethodEvent&>(event).commitString().isEmpty();
}

/// Who types on when the window of his text has closed doesn't mean the one that has come into sight for it. The same
/// text may be open elsewhere, or again.
bool HtmlEditing::isForLostText() const
{
    return lm::SlippedKeys::hasLostText() && (m_text->GetName().isEmpty() || m_text->GetName() != s_written.text);
}

/// Whoever clicks into a text that is only shown, and types, means to write there.
bool HtmlEditing::beginWriting(const QEvent& event)
{
    const lm::FirstKey::Meaning meaning = m_firstKey.hear(event);
    if (meaning == lm::FirstKey::reading)
        return false;
    if (isForLostText()) {
        m_view.AnswerTypist();
        return false;
    }
    emit writingWanted();
    if (m_isOn && meaning == lm::FirstKey::writingBehindBlank)
        put({.pass = [this] {
            QKeyEvent blank(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier, " ");
            pass(blank);
        }});
    return m_isOn;
}

/// The page counts in pixels of its own.
QJsonArray HtmlEditing::callAt(const char* function, const QPointF& place) const
{
    return {function, place.x() / m_view.zoomFactor(), place.y() / m_view.zoomFactor()};
}

/// A screen reader holds keys back, but not what the engine is told before each. It would take that for another key,
/// which it gets first, and do without its letter. When such a key is handed on, the engine is told once more.
bool HtmlEditing::isEarly(const QKeyEvent& key)
{
    if (key.type() == QEvent::ShortcutOverride) {
        m_isAnnounced = !m_isHeldBack || !key.spontaneous();
        return !m_isAnnounced;
    }
    return key.type() == QEvent::KeyPress && std::exchange(m_isHeldBack, !key.spontaneous()) && !m_isAnnounced;
}

/// Accents and whole scripts need it from the first letter on. A page that isn't there yet would say no, and so would
/// one that is told to let him write, for a moment.
bool HtmlEditing::answerInputMethod(QInputMethodQueryEvent& query) const
{
    const bool isEarly = m_page != ready || query.queries() == Qt::ImEnabled;
    if (!(m_isOn ? isEarly : canBegin()))
        return false;
    query.setValue(Qt::ImEnabled, true);
    query.setValue(Qt::ImCursorRectangle, QRect(0, 0, 1, m_view.fontMetrics().height()));
    query.accept();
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

void HtmlEditing::give(Order order, std::shared_ptr<int> waits)
{
    order.typed = m_typed;
    put({.order = std::move(order), .waits = std::move(waits)});
}

void HtmlEditing::put(Step step)
{
    m_stream.push_back(std::move(step));
    startInPage();
    flow();
}

void HtmlEditing::send(Order order)
{
    constexpr int knocks = 8;
    m_knock = (m_knock + 1) % knocks;
    order.knock = m_knock;
    m_sent.push_back(std::move(order));
    Qt::KeyboardModifiers number; // of this knock
    number.setFlag(Qt::ControlModifier, m_knock & 1)
        .setFlag(Qt::AltModifier, m_knock & 2)
        .setFlag(Qt::MetaModifier, m_knock & 4);
    QKeyEvent key(QEvent::KeyPress, knockKey, number);
    pass(key);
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
    while (m_page == ready && !m_stream.empty() && (!m_stream.front().waits || *m_stream.front().waits == 0)) {
        Step next = std::move(m_stream.front());
        m_stream.pop_front();
        if (next.pass)
            next.pass();
        else
            send(std::move(next.order));
    }
}

void HtmlEditing::offerLineOfCaret(CLMHtmlView& view)
{
    if (QAccessible::isActive())
        view.CallPageScript("getLineToComeBackTo", {},
                            [&view](const QVariant& line) { lm::offerLineOfCaret(view, line.toString()); });
}

void HtmlEditing::later(std::function<void()> what)
{
    QMetaObject::invokeMethod(this, std::move(what), Qt::QueuedConnection);
}

/// From which letter on, how many letters, and what stands there now. Whoever comes back takes back one thing after the
/// other: what he wrote at one place, of a long text its last lines, and what came or went at once.
void HtmlEditing::change(const QJsonArray& change)
{
    if (change.isEmpty())
        return;
    constexpr int many = 20;
    constexpr int wholeWord = 5; // a slip of the fingers is no thing of its own
    constexpr int someLines = 250;
    constexpr int mostByKey = 50; // before the page tells
    const int start = change[0].toInt();
    const int length = change[1].toInt();
    const QString written = change[2].toString();
    const int letters = countLetters(written);
    const int added = letters - countLetters(m_html.mid(start, length));
    const bool isByCommand = std::exchange(m_isCommanded, false);
    const QString step = change[3].toString();
    const bool isAtOnce = isByCommand || !step.isEmpty() || added >= many || added <= -wholeWord;
    // Whoever holds the key that deletes does one thing. A blank at the new end is written in another way.
    const bool isDeleting = !isByCommand && step.isEmpty() && letters <= 1 && added < 0 && added > -mostByKey;
    const bool isGoingOn = std::exchange(m_isDeleting, isDeleting) && isDeleting &&
                           std::min(std::abs(start - m_changedAt), std::abs(start + length - m_changedAt)) < many;
    if (!isGoingOn && (isAtOnce || std::abs(start - m_changedAt) >= many || m_writtenAtOnce >= someLines)) {
        m_shown->KeepFormer();
        m_writtenAtOnce = 0;
    }
    m_changedAt = start + int(written.size());
    // Where a letter took the place of other words, he goes on writing.
    m_writtenAtOnce = isByCommand || (isAtOnce && (added > 0 || letters == 0)) ? someLines : m_writtenAtOnce + letters;
    const QString before = m_html;
    m_html.replace(start, length, written);
    const bool isOnlyPage = m_changes == m_shown->GetChanges();
    m_shown->Change(m_version, before, m_html, isOnlyPage);
    m_changes += isOnlyPage;
    m_shown->FollowStep(step, change[4].toInt() > 1);
}

/// Called when the page has told what is new. Should it have missed a knock, it gets what that was for by the next one.
QJsonArray HtmlEditing::takeOrders(int knock)
{
    m_isTouched = false;
    s_sinceAnswer.start();
    const auto last = std::ranges::find(m_sent, knock, &Order::knock);
    if (m_page != ready || last == m_sent.end()) // it goes, and the next one takes the order
        return {};
    const bool isMissed = last != m_sent.begin();
    Order order = std::move(m_sent.front());
    m_sent.pop_front();
    m_told = std::max(m_told, order.typed);
    if (order.answered)
        later(order.answered);
    if (order.lateCall && !isMissed) // else the engine has pasted by now
        order.call = order.lateCall();
    if (!order.address.empty() && order.address != m_view.GetTarget())
        order.call = {};
    if (order.call.at(0) == "setEditable")
        m_isEditable = order.call.at(1).toBool();
    if (!order.call.isEmpty())
        m_isCommanded = order.call.at(0) == "runEditorCommand";
    QJsonArray calls;
    if (order.text && order.text != m_shown) {
        if (!m_shown->GetShortHtml().isNull())
            calls += QJsonArray{"leaveText"};
        WrittenText::Leave(m_shown);
        showNow(order.text);
    }
    if (m_version != m_shown->GetVersion()) {
        calls += takeText("showEditorText");
        later([this] { offerLineOfCaret(m_view); });
    }
    if (!order.call.isEmpty())
        calls += order.call;
    if (isMissed)
        calls += QJsonArray{"followOrders", knock};
    return calls;
}

void HtmlEditing::showNow(WrittenTextPtr text)
{
    m_shown->disconnect(this);
    m_shown = std::move(text);
    m_version = 0;
    connect(m_shown.get(), &WrittenText::renewed, this, [this] {
        if (m_version != m_shown->GetVersion())
            Ask(); // and so get it
        emit textStored();
    });
    later([this] { emit textStored(); });
}

QJsonArray HtmlEditing::takeText(const QJsonValue& first)
{
    const WrittenText::Formers formers = m_shown->TakeFormers();
    const bool isByOthers = m_version > 0 && m_changes == m_shown->GetChanges();
    m_changes = m_shown->GetChanges();
    m_html = m_shown->GetShortHtml();
    m_version = m_shown->GetVersion();
    return {first,
            m_html.isNull() ? QJsonValue() : m_html,
            QJsonArray::fromStringList(m_shown->GetPictures()),
            QJsonArray::fromStringList(formers.before),
            QJsonArray::fromStringList(formers.takenBack),
            isByOthers};
}

// --- pages

/// What the page was still to do, the next one does.
void HtmlEditing::leavePage()
{
    m_startTimer.stop();
    m_page = away;
    for (; !m_sent.empty(); m_sent.pop_back())
        m_stream.push_front({.order = std::move(m_sent.back())});
}

void HtmlEditing::startInPage()
{
    if (m_page != loaded || !(m_isEditable || !m_shown->GetShortHtml().isNull() || !m_stream.empty()))
        return;
    m_page = starting;
    m_version = 0; // where the text is newer than this page, he has written it
    const QByteArray script = LoadResourceByName("lmedit.js")->bytes();
    m_view.page()->runJavaScript("if (!window.startEditing) {" + QString::fromUtf8(script) + "} startEditing(..." +
                                     QString::fromUtf8(QJsonDocument(takeText(m_isEditable)).toJson()) + "); true",
                                 [editing = QPointer(this)](const QVariant& isThere) {
                                     if (!editing || !isThere.toBool())
                                         return;
                                     editing->knockUntilHeard();
                                     offerLineOfCaret(editing->m_view);
                                 });
}

/// A new page may still drop keys.
void HtmlEditing::knockUntilHeard()
{
    constexpr int moment = 20;
    if (m_page != starting)
        return;
    m_startTimer.start(moment);
    QKeyEvent key(QEvent::KeyPress, knockKey, Qt::ShiftModifier);
    pass(key);
}

void HtmlEditing::becomeReady()
{
    if (m_page != starting)
        return;
    m_startTimer.stop();
    m_page = ready;
    QGuiApplication::inputMethod()->update(Qt::ImQueryAll);
    if (std::exchange(m_isLost, false))
        emit lettersLost();
    flow();
}
