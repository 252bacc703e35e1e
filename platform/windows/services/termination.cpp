#include "platform/windows/services.h"
#include "platform/windows/services/background.h"

#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <thread>

// A signal may come in the middle of anything, so its handler only wakes a thread. Whoever stops a program and its
// whole group sends two at once; only one that comes later ends it without another chance to save.

namespace
{
constexpr int signals[] = {SIGTERM, SIGINT, SIGHUP};
constexpr auto time_for_saving = std::chrono::seconds(2), longest_silence = std::chrono::seconds(8);

std::atomic<int> told = -1; // wakes the thread that ends the program
std::atomic<bool> order_is_taken = false;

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
    const bool is_waiting = run_in_background([end, waker, caller = pthread_self()] {
        uint64_t count;
        if (read(waker, &count, sizeof count) != sizeof count)
            return;
        end();
        std::this_thread::sleep_for(time_for_saving);
        for (const int signal : signals)
            ::signal(signal, SIG_DFL);
        std::this_thread::sleep_for(longest_silence);
        if (!order_is_taken && told == waker)
            pthread_kill(caller, SIGABRT);
    });
    if (!is_waiting) { // they end the program as they would without this
        close(waker);
        return;
    }
    told = waker;
    struct sigaction action = {};
    action.sa_handler = wake;
    action.sa_flags = SA_RESTART;
    for (const int signal : signals)
        sigaction(signal, &action, nullptr);
}

void take_order_to_end()
{
    order_is_taken = true;
}
