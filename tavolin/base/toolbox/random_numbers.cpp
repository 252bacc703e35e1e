#include "tavolin/base/toolbox/random_numbers.h"

#include <cstdlib>

int32_t random_spread()
{
    const int32_t mean = (random_u16() + random_u16() + random_u16()) / 3;
    return 2 * std::abs(mean - 32768);
}

double random_real()
{
    random_u16();
    return random_state() / 2147483647.0;
}
