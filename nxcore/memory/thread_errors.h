#pragma once

#include <atomic>
#include <exception>

// An exception that leaves a parallel loop ends the program. Each piece of the loop runs in `Try` instead; what was
// thrown first is thrown again behind the loop, and what was not begun by then is left out.
class ThreadErrors
{
public:
    template <class Piece>
    void Try(const Piece& piece) noexcept
    {
        if (m_failed.load(std::memory_order_relaxed))
            return;
        try {
            piece();
        } catch (...) {
            if (!m_failed.exchange(true))
                m_first = std::current_exception();
        }
    }

    void Rethrow() const
    {
        if (m_first)
            std::rethrow_exception(m_first);
    }

private:
    std::atomic<bool> m_failed = false;
    std::exception_ptr m_first;
};
