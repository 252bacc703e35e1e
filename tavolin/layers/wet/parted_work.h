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
    PartedWork(PartedWork&& other) noexcept : m_work(std::exchange(other.m_work, nullptr)) {}
    PartedWork& operator=(PartedWork&& other) noexcept
    {
        std::swap(m_work, other.m_work);
        return *this;
    }
    ~PartedWork()
    {
        if (m_work)
            m_work.destroy();
    }

    // False when that was the last one. After an error there is no other.
    bool DoPart()
    {
        if (!m_work || m_work.done())
            return false;
        m_work.resume();
        if (m_work.promise().error)
            std::rethrow_exception(std::exchange(m_work.promise().error, nullptr));
        return !m_work.done();
    }

    void Finish()
    {
        while (DoPart()) {
        }
    }

private:
    using Handle = std::coroutine_handle<promise_type>;
    explicit PartedWork(Handle work) : m_work(work) {}

    Handle m_work;
};
