#pragma once

#include "bristlon/shared/random.h"

#include <cstdint>

// From 0 to 65536; small values are far more likely than large ones.
int32_t random_spread();

// The next step of the program's generator, between 0 and 1.
double random_real();

// Numbers that come out the same each time, for as long as it lives; afterwards the sequence goes on where it was.
class RepeatableRandomNumbers
{
public:
    RepeatableRandomNumbers() : m_before(random_state()) { random_seed(0); }
    ~RepeatableRandomNumbers() { random_seed(m_before); }
    RepeatableRandomNumbers(const RepeatableRandomNumbers&) = delete;
    RepeatableRandomNumbers& operator=(const RepeatableRandomNumbers&) = delete;

private:
    const int32_t m_before;
};
