#include "app/Notices.h"

#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"

#include <QApplication>
#include <QTimer>

namespace lm
{

/// Between two looks whether a question is answered, in milliseconds.
static constexpr int patience = 200;
/// Until what a dialog was to do has failed, at most.
static constexpr int answerTime = 5000;

/// Null when there is none, or a question or progress in its place, which end by themselves.
static QWidget* findForm()
{
    QWidget* const modal = QApplication::activeModalWidget();
    return dynamic_cast<CLMVistaDialog*>(modal) && !dynamic_cast<TaskDialog*>(modal) ? modal : nullptr;
}

Notices::Notices()
{
    qApp->installEventFilter(this);
}

bool Notices::eventFilter(QObject* object, QEvent* event)
{
    if (m_isComing && (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride))
        return true;
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        m_sinceAnswer.invalidate();
    else if (event->type() == QEvent::Hide && dynamic_cast<CLMVistaDialog*>(object))
        m_sinceAnswer.start();
    return false;
}

void Notices::tell(const QString& text)
{
    if (text.isEmpty() || m_waiting.contains(text) || (m_shown.contains(text) && !isCovered()))
        return;
    m_waiting.append(text);
    // Whoever failed goes on first. Whoever has just pressed "OK" isn't typing yet, and what he types next was meant
    // for what has failed: the text behind the message must not get it.
    const bool hasAnswered = m_sinceAnswer.isValid() && !m_sinceAnswer.hasExpired(answerTime);
    m_isComing = m_window && hasAnswered;
    if (m_window)
        QTimer::singleShot(0, this, [this, keys = hasAnswered ? Keys::wait : Keys::stay] { show(keys); });
}

void Notices::setWindow(QWidget* window)
{
    m_window = window;
    m_looks = 10;
    m_shown.clear(); // with the former window
    QTimer::singleShot(0, this, [this] { show(Keys::come); });
}

bool Notices::isCovered() const
{
    const QWidget* const form = findForm();
    return form && m_message && m_message->parent() != form;
}

void Notices::show(Keys keys)
{
    const bool isAwaited = std::exchange(m_isComing, false);
    if (!m_window || m_waiting.isEmpty() || (!m_shown.isEmpty() && !isCovered()))
        return;
    QWidget* const form = findForm();
    // A message that comes before its window has the keys never gets them. Behind a form, they may be in another one.
    const QWidget* const active = QApplication::activeWindow();
    const bool isReady = m_window->isActiveWindow() || (keys == Keys::wait && active && active->isVisible());
    const bool isEarly = !form && keys != Keys::stay && !isReady && m_looks-- > 0;
    // What the start asks is answered first: with its form, a message of the start would go unread.
    const bool isAsked = QApplication::activeModalWidget() && (!form || keys != Keys::stay);
    if (isEarly || isAsked) {
        m_isComing = isAwaited && !isAsked;
        QTimer::singleShot(patience, this, [this, keys] { show(keys); });
        return;
    }
    if (m_message)
        m_message->disconnect(this);
    delete m_message;
    for (const QString& text : std::exchange(m_shown, {}))
        if (!m_waiting.contains(text))
            m_waiting.prepend(text);
    m_shown.swap(m_waiting);
    // Whoever has just pressed "OK" there isn't typing.
    if (form)
        keys = Keys::come;
    auto* const message = new TaskDialog(form ? form : m_window.data());
    m_message = message;
    message->setContent(m_shown.join(QStringLiteral("\n\n")));
    message->setIcon(TaskIcon::warning);
    message->addTaskButton(TaskDialog::tr("OK"), idOk, true);
    message->setAttribute(Qt::WA_DeleteOnClose);
    // What the reader is typing isn't meant for it.
    message->setAttribute(Qt::WA_ShowWithoutActivating, keys == Keys::stay);
    if (keys == Keys::wait)
        message->setWindowModality(Qt::WindowModal);
    // It may also go with its form.
    connect(message, &QObject::destroyed, this, [this] {
        m_shown.clear();
        QTimer::singleShot(0, this, [this] { show(Keys::stay); });
    });
    message->show();
    if (keys != Keys::stay)
        message->activateWindow();
    else // once the dialog in which it happened has gone
        QTimer::singleShot(500, message, [message] { sayNow(*message); });
}

} // namespace lm
