#include "app/Notices.h"

#include "kit/TaskDialog.h"

#include <QTimer>

namespace lm
{

void Notices::tell(const QString& text)
{
    if (text.isEmpty() || m_waiting.contains(text) || m_shown.contains(text))
        return;
    m_waiting.append(text);
    // Whoever failed goes on first.
    QTimer::singleShot(0, this, &Notices::show);
}

void Notices::setWindow(QWidget* window)
{
    m_window = window;
    QTimer::singleShot(0, this, &Notices::show);
}

void Notices::show()
{
    while (m_window && m_shown.isEmpty() && !m_waiting.isEmpty()) {
        m_shown.swap(m_waiting);
        ShowMessageTaskDialog(m_window, m_shown.join(QStringLiteral("\n\n")), {}, OkButton, TaskIcon::warning);
        m_shown.clear();
    }
}

} // namespace lm
