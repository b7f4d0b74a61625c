/*
 * Watches over the thread that runs the event loop, and tells what the program uses. A timer in
 * that loop notes the time of its last beat, and a second thread compares it with the clock: it
 * has the stack printed when the beat stays away, tells how long the halt was, and aborts if it
 * doesn't end. Handlers print the stack on a crash. The figures on memory, processes, files and
 * threads come from /proc, so this part needs Linux.
 */
#include "longday/Watch.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include <execinfo.h>
#include <pthread.h>
#include <unistd.h>

namespace longday
{

namespace
{

using namespace std::chrono_literals;

// In milliseconds, like the one below.
constexpr std::int64_t longestHalt = 1'000;
constexpr std::int64_t endlessHalt = 60'000;

// The steady clock doesn't jump when the system time is set, which would look like a halt.
std::int64_t now()
{
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

// Shows the thread that the signal was delivered to. The frames go straight to the descriptor,
// without the memory that backtrace_symbols() would allocate.
void printStack(int)
{
    void* frames[60];
    backtrace_symbols_fd(frames, backtrace(frames, std::size(frames)), STDOUT_FILENO);
}

[[noreturn]] void printCrash(int signal)
{
    std::printf("! crashed with signal %d\n", signal);
    // The stack bypasses the buffer of stdout, so the line above has to be out first.
    std::fflush(stdout);
    printStack(signal);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
    _exit(signal);
}

// Gives 0 if the thread's clock can't be had.
double processorSeconds(pthread_t thread)
{
    clockid_t clock;
    timespec time{};
    if (pthread_getcpuclockid(thread, &clock) == 0)
        clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

/// The named field of /proc/ID/status.
std::string status(int process, const std::string& field)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/status");
    // From "PPid:", a tab and 1234 it returns "1234". A process that has ended has no file, and
    // the answer is empty.
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(field + ":"))
            return line.substr(line.find_first_not_of(" \t", field.size() + 1));
    return {};
}

long ownMegabytes(int process)
{
    // The field is in kB, and atol stops at the unit: "204800 kB" gives 200. An empty field gives
    // 0.
    return std::atol(status(process, "RssAnon").c_str()) / 1024;
}

} // namespace

std::vector<Process> childrenOf(int process)
{
    std::vector<Process> children;
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        // Entries that are no processes give 0 and are skipped.
        const int id = std::atoi(entry.path().filename().c_str());
        if (id > 0 && status(id, "PPid") == std::to_string(process)) {
            children.push_back({id, status(id, "Name")});
            for (Process& child : childrenOf(id))
                children.push_back(std::move(child));
        }
    }
    return children;
}

std::string describeUse()
{
    const std::vector<Process> engine = childrenOf(getpid());
    long memory = 0;
    for (const Process& process : engine)
        memory += ownMegabytes(process.id);
    // For /proc/self/fd this includes the descriptor with which the folder itself is read.
    const auto count = [](const char* folder) {
        return std::distance(std::filesystem::directory_iterator(folder), std::filesystem::directory_iterator());
    };
    std::ostringstream text;
    text << "program " << ownMegabytes(getpid()) << " MB, engine " << memory << " MB in " << engine.size()
         << " processes, " << count("/proc/self/fd") << " files, " << count("/proc/self/task") << " threads";
    return text.str();
}

Watch::Watch()
    : m_lastBeat(now())
{
    // The first call loads a library, which a signal handler mustn't.
    void* frame;
    backtrace(&frame, 1);
    std::signal(SIGUSR1, printStack);
#ifndef __SANITIZE_ADDRESS__
    // AddressSanitizer brings crash handlers of its own, which these would replace.
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGTRAP})
        std::signal(signal, printCrash);
#endif
    // Beats in the loops of dialogs and menus too, so an open dialog is no halt.
    QObject::connect(&m_beat, &QTimer::timeout, [this] { m_lastBeat = now(); });
    m_beat.start(50);
    // The constructor has to run in the thread that is to be watched, as pthread_self() is taken
    // here.
    m_thread = std::thread([this, window = pthread_self()] {
        double processor = 0;
        std::int64_t halted = 0;
        while (!m_isOver) {
            // If the sleep of 50 ms took 300, the 250 too many are added to the last beat and not
            // blamed on the window. That can put the beat ahead of the clock, hence the 0 as the
            // least halt.
            const std::int64_t before = now();
            std::this_thread::sleep_for(50ms);
            // The machine had no time for anybody.
            if (const std::int64_t lost = now() - before - 50; lost > 50)
                m_lastBeat += lost;
            const std::int64_t halt = std::max<std::int64_t>(now() - m_lastBeat, 0);
            if (halt < halted)
                std::printf("! halted for %.1f s, %.1f s of them at work\n", static_cast<double>(halted) / 1000,
                            processorSeconds(window) - processor);
            // Kept from the last time the beat was fresh, so the difference above is the processor
            // time spent in the halt: near 0 it waited, near the whole it was busy.
            if (halt < 100)
                processor = processorSeconds(window);
            // Once per halt, because halted is no longer 0 in the next round. The signal goes to
            // the halted thread, whose stack is the one of interest.
            if (halt > longestHalt && halted == 0)
                pthread_kill(window, SIGUSR1);
            if (halt > endlessHalt)
                std::abort();
            halted = halt > longestHalt ? halt : 0;
        }
    });
}

Watch::~Watch()
{
    // The thread uses the members, so it has to be over before they go. It sees the flag after its
    // current sleep.
    m_isOver = true;
    m_thread.join();
}

} // namespace longday
