#include "app/Notices.h"

#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"

#include <QApplication>
#include <QTimer>

namespace lm
{

/// Between two looks whether a question is answered, in milliseconds.
static constexpr int patience = 200;

void Notices::tell(const QString& text)
{
    if (text.isEmpty() || m_waiting.contains(text) || m_shown.contains(text))
        return;
    m_waiting.append(text);
    // Whoever failed goes on first.
    if (m_window)
        QTimer::singleShot(0, this, [this] { show(Keys::stay); });
}

void Notices::setWindow(QWidget* window)
{
    m_window = window;
    m_looks = 10;
    m_shown.clear(); // with the former window
    QTimer::singleShot(0, this, [this] { show(Keys::come); });
}

void Notices::show(Keys keys)
{
    if (!m_window || !m_shown.isEmpty() || m_waiting.isEmpty())
        return;
    // A message that comes before its window has the keys never gets them.
    const bool isEarly = keys == Keys::come && !m_window->isActiveWindow() && m_looks-- > 0;
    if (isEarly || QApplication::activeModalWidget()) {
        QTimer::singleShot(patience, this, [this, keys] { show(keys); });
        return;
    }
    m_shown.swap(m_waiting);
    auto* const message = new TaskDialog(m_window);
    message->setContent(m_shown.join(QStringLiteral("\n\n")));
    message->setIcon(TaskIcon::warning);
    message->addTaskButton(TaskDialog::tr("OK"), idOk, true);
    message->setAttribute(Qt::WA_DeleteOnClose);
    // What the reader is typing isn't meant for it.
    message->setAttribute(Qt::WA_ShowWithoutActivating, keys == Keys::stay);
    connect(message, &QDialog::finished, this, [this] {
        m_shown.clear();
        show(Keys::stay);
    });
    message->show();
    if (keys == Keys::come)
        message->activateWindow();
    else // once the dialog in which it happened has gone
        QTimer::singleShot(500, message, [message] { sayNow(*message); });
}

} // namespace lm
