#include "app/Notices.h"

#include "core/Unread.h"
#include "kit/TaskDialog.h"
#include "kit/TextKeys.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTimer>

namespace lm
{

/// Between two looks whether the message can come, in milliseconds.
static constexpr int patience = 200;
static constexpr int mostLooks = 10;
/// Whoever writes has paused after this time.
static constexpr int writingPause = 1'500;

/// Null when there is none, or a question or progress in its place, which end by themselves.
static QWidget* findForm()
{
    QWidget* const modal = QApplication::activeModalWidget();
    return dynamic_cast<CLMVistaDialog*>(modal) && !dynamic_cast<TaskDialog*>(modal) ? modal : nullptr;
}

/// Such as Shift, an accent or an arrow: after it he writes on.
static bool isForWriting(int key)
{
    return (key >= Qt::Key_Home && key <= Qt::Key_ScrollLock) ||
           (key >= Qt::Key_AltGr && key <= Qt::Key_Dead_Longsolidusoverlay);
}

Notices::Notices()
{
    qApp->installEventFilter(this);
}

bool Notices::eventFilter(QObject* object, QEvent* event)
{
    if (object == m_window && event->type() == QEvent::Close)
        showAtEnd();
    const bool isKey = event->type() == QEvent::KeyPress;
    if (isKey || event->type() == QEvent::ShortcutOverride) {
        if (!isReadersKey(*object, *event))
            return false;
        if (m_isComing)
            return true;
    }
    if (isKey)
        m_sinceKey.start();
    else if (event->type() == QEvent::MouseButtonPress)
        m_sinceKey.invalidate();
    const auto* const key = isKey ? static_cast<const QKeyEvent*>(event) : nullptr;
    if (key && !key->text().isEmpty() && !(key->modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
        m_sinceLetter.start();
    else if ((key && !isForWriting(key->key())) || event->type() == QEvent::MouseButtonPress ||
             (event->type() == QEvent::Hide && dynamic_cast<CLMVistaDialog*>(object)))
        m_sinceLetter.invalidate();
    return false;
}

void Notices::awaitLetters()
{
    if (m_sinceLetter.isValid())
        m_sinceLetter.start();
}

bool Notices::isTyping() const
{
    return m_sinceKey.isValid() && !m_sinceKey.hasExpired(writingPause);
}

bool Notices::isWriting() const
{
    return !findForm() && m_sinceLetter.isValid() && !m_sinceLetter.hasExpired(writingPause);
}

void Notices::tell(const QString& text)
{
    awaitLetters();
    if (text.isEmpty() || m_waiting.contains(text) || (m_shown.contains(text) && !isCovered()))
        return;
    m_waiting.append(text);
    m_looks = mostLooks;
    if (!m_window)
        return;
    // Whoever failed goes on first. What is typed next was meant for what has failed: the text behind the message must
    // not get it.
    m_isComing = !isWriting();
    QTimer::singleShot(0, this, [this] { show(); });
}

void Notices::setWindow(QWidget* window)
{
    m_window = window;
    m_looks = mostLooks;
    m_shown.clear(); // with the former window
    if (window)
        for (const QString& text : findUnread())
            if (!m_waiting.join(u'\n').contains(text))
                m_waiting.append(text);
    QTimer::singleShot(0, this, [this] { show(true); });
}

bool Notices::isCovered() const
{
    const QWidget* const form = findForm();
    return form && m_message && m_message->parent() != form;
}

void Notices::show(bool isStart)
{
    if (m_sinceLook.hasExpired(2 * patience)) // as after waiting for a file
        awaitLetters();
    m_sinceLook.start();
    const bool isAwaited = std::exchange(m_isComing, false);
    if (!m_window || m_waiting.isEmpty() || (!m_shown.isEmpty() && !isCovered()))
        return;
    QWidget* const form = findForm();
    // A message that comes before a window has the keys never gets them.
    const QWidget* const active = QApplication::activeWindow();
    const bool isHere = active && active->isVisible();
    const bool isEarly = !form && !isHere && m_looks-- > 0;
    // What the start asks is answered first: with its form, a message of the start would go unread.
    const bool isAsked = QApplication::activeModalWidget() && (!form || isStart);
    if (isEarly || isAsked || isWriting()) {
        m_isComing = isAwaited && !isAsked;
        QTimer::singleShot(patience, this, [this, isStart] { show(isStart); });
        return;
    }
    if (m_message)
        m_message->disconnect(this);
    delete m_message;
    for (const QString& text : std::exchange(m_shown, {}))
        if (!m_waiting.contains(text))
            m_waiting.prepend(text);
    m_shown.swap(m_waiting);
    auto* const message = new TaskDialog(form ? form : m_window.data());
    m_message = message;
    message->setContent(m_shown.join(QStringLiteral("\n\n")));
    message->setIcon(TaskIcon::warning);
    message->addTaskButton(TaskDialog::tr("OK"), idOk, true);
    message->setAttribute(Qt::WA_DeleteOnClose);
    // Otherwise the next click would leave it in front of everything, without the keys.
    message->setWindowModality(Qt::WindowModal);
    connect(message, &QDialog::finished, this, [this] { forgetRead(m_shown.join(u'\n')); });
    // It may also go with its form.
    connect(message, &QObject::destroyed, this, [this] {
        m_shown.clear();
        QTimer::singleShot(0, this, [this] { show(); });
    });
    // Who is in another program by now writes on there. The system gives it the keys when he comes back.
    message->setAttribute(Qt::WA_ShowWithoutActivating, !isHere);
    message->show();
    if (isHere)
        message->activateWindow();
}

void Notices::showAtEnd()
{
    if (m_waiting.isEmpty())
        return;
    m_sinceLetter.invalidate();
    m_looks = 0;
    show();
    if (m_message)
        m_message->exec();
}

} // namespace lm
