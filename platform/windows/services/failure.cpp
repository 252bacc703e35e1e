#include "platform/windows/services/failure.h"

#include "platform/screen/back_end.h"

#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <exception>

// What a failing program does last may fail, too, or wait for ever on what it has broken: it gets a minute.

namespace
{

constexpr unsigned longest_rescue = 60; // seconds
constexpr size_t stack_size = 16 << 20;

void (*rescue)() = nullptr;
bool ends_regularly = false;

void rescue_once()
{
    static std::atomic_flag begun;
    if (begun.test_and_set())
        return;
    alarm(longest_rescue);
    give_screen_up();
    rescue();
}

void fail(int signal)
{
    rescue_once();
    raise(signal); // whose handler is gone: the program ends as it would have
}

} // namespace

void when_program_fails(void (*save)())
{
    rescue = save;
    std::set_terminate([] {
        rescue_once();
        std::abort();
    });
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // they have better handlers
    // The thread's own stack may be what is full.
    void* const memory = mmap(nullptr, stack_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory != MAP_FAILED) {
        const stack_t stack = {memory, 0, stack_size};
        sigaltstack(&stack, nullptr);
    }
    struct sigaction action = {};
    action.sa_handler = fail;
    action.sa_flags = int(SA_RESETHAND) | SA_ONSTACK | SA_NODEFER;
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP})
        sigaction(signal, &action, nullptr);
#endif
}

void expect_no_exit()
{
    std::atexit([] {
        if (!ends_regularly)
            rescue_once();
    });
}

void expect_exit()
{
    ends_regularly = true;
}
