/*
 * A timeout has a thread ask the drives, and its end emits `due`.
 */
#include "base/DriveTimer.h"

#include "base/Drive.h"

namespace lm
{

DriveTimer::DriveTimer(QObject* parent)
    : QTimer(parent)
{
    connect(this, &QTimer::timeout, this, &DriveTimer::ask);
    connect(&m_answer, &QFutureWatcherBase::finished, this, &DriveTimer::due);
}

void DriveTimer::ask()
{
    // A timeout is dropped while a sleeping drive still holds up the last question.
    if (!m_answer.isRunning())
        m_answer.setFuture(askInThread([files = m_files] { askForDrives(files); }));
}

} // namespace lm
