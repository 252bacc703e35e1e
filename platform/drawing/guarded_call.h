#pragma once

#include <csetjmp>

// Codecs in C leave a call that goes wrong by a jump. Everything between the jump and its goal must be plain data.

template <class Call>
[[gnu::noinline]] void run_apart(const Call& call)
{
    call();
}

// False when the call was left.
template <class Call>
bool run_guarded(std::jmp_buf& back, const Call& call)
{
    if (setjmp(back))
        return false;
    run_apart(call);
    return true;
}
