#pragma once

#include <QTimer>

#include <atomic>
#include <string>
#include <thread>
#include <vector>

namespace longday
{

struct Process {
    int id;
    std::string name;
};
/// And theirs.
std::vector<Process> childrenOf(int process);

/// What the program and the processes of the engine hold, as a line to print.
std::string describeUse();

/// Notices when the window's thread stands still or the program crashes, and prints where it was.
class Watch
{
public:
    Watch();
    ~Watch();

private:
    void run();

    QTimer m_beat;
    std::atomic<std::int64_t> m_lastBeat;
    std::atomic<bool> m_isOver = false;
    std::thread m_thread;
};

} // namespace longday
