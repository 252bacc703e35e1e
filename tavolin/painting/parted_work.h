#pragma once

#include <coroutine>
#include <exception>
#include <utility>

// Long work that can rest between its parts: a coroutine that says `co_yield PartDone()` after each.
struct PartDone {
};

class PartedWork
{
public:
    struct promise_type {
        PartedWork get_return_object() { return PartedWork(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        std::suspend_always yield_value(PartDone) noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { error = std::current_exception(); }

        std::exception_ptr error;
    };

    PartedWork() = default;
    PartedWork(PartedWork&& other) noexcept : work_(std::exchange(other.work_, nullptr)) {}
    PartedWork& operator=(PartedWork&& other) noexcept
    {
        std::swap(work_, other.work_);
        return *this;
    }
    ~PartedWork()
    {
        if (work_)
            work_.destroy();
    }

    // False when that was the last one. After an error there is no other.
    bool DoPart()
    {
        if (!work_ || work_.done())
            return false;
        work_.resume();
        if (work_.promise().error)
            std::rethrow_exception(std::exchange(work_.promise().error, nullptr));
        return !work_.done();
    }

    void Finish()
    {
        while (DoPart()) {
        }
    }

private:
    using Handle = std::coroutine_handle<promise_type>;
    explicit PartedWork(Handle work) : work_(work) {}

    Handle work_;
};
