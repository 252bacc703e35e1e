#include "platform/windows/services.h"

#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdint>
#include <thread>

// A signal may come in the middle of anything, so its handler only wakes a thread.

namespace
{
std::atomic<int> told = -1; // wakes the thread that ends the program

void wake(int)
{
    const int error_of_interrupted_code = errno;
    const uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(told, &one, sizeof one);
    errno = error_of_interrupted_code;
}
} // namespace

void when_told_to_end(void (*end)())
{
    const int waker = eventfd(0, EFD_CLOEXEC);
    std::thread([end, waker] {
        uint64_t count;
        while (read(waker, &count, sizeof count) == sizeof count)
            end();
    }).detach();
    told = waker;
    struct sigaction action = {};
    action.sa_handler = wake;
    action.sa_flags = int(SA_RESETHAND) | SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaction(signal, &action, nullptr);
}
