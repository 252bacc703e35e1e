#pragma once

#include <cstdint>

namespace bristlon
{

// Below this many pixels a team of threads costs more than it gains.
constexpr int64_t pixels_worth_a_team = 24000;

// Calls `store(row)` for every row, in any order, when there is enough to do on several threads.
template <class Store>
void fork_rows(int top, int bottom, int width, const Store& store)
{
    if (int64_t(bottom - top) * width < pixels_worth_a_team) {
        for (int row = top; row < bottom; ++row)
            store(row);
        return;
    }
#pragma omp parallel for schedule(static)
    for (int row = top; row < bottom; ++row)
        store(row);
}

} // namespace bristlon
