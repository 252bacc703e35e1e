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
        if (failed_.load(std::memory_order_relaxed))
            return;
        try {
            piece();
        } catch (...) {
            if (!failed_.exchange(true))
                first_ = std::current_exception();
        }
    }

    void Rethrow() const
    {
        if (first_)
            std::rethrow_exception(first_);
    }

private:
    std::atomic<bool> failed_ = false;
    std::exception_ptr first_;
};
