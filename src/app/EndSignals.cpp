#include "app/EndSignals.h"

#include <QSocketNotifier>
#include <QTimer>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace lm
{

namespace
{

constexpr int endingSignals[] = {SIGTERM, SIGINT, SIGHUP};
// A handler may do little more than write to a pipe.
int ends[2] = {-1, -1};

void pass(int)
{
    const int error = errno;
    [[maybe_unused]] const ssize_t written = ::write(ends[1], "!", 1);
    errno = error;
}

} // namespace

EndSignals::EndSignals()
{
    if (::pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* const notifier = new QSocketNotifier(ends[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [this] {
        char signal;
        while (::read(ends[0], &signal, 1) == 1) {
        }
        // Letters typed just before are still on their way to their text.
        QTimer::singleShot(100, this, &EndSignals::endRequested);
    });
    for (const int signal : endingSignals)
        std::signal(signal, pass);
}

EndSignals::~EndSignals()
{
    for (const int signal : endingSignals)
        std::signal(signal, SIG_DFL);
    for (const int end : ends)
        ::close(end);
}

} // namespace lm
