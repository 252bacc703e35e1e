#pragma once

#include "nxcore/memory/thread_errors.h"

#include <cstdint>

namespace bristlon
{

// Below this many pixels of a dab a team of threads costs more than it gains.
constexpr int64_t pixels_worth_a_team = 400000;

// Calls `store(row)` for every row, in any order, and on several threads for a large dab.
template <class Store>
void fork_rows(int top, int bottom, int64_t dab_pixels, const Store& store)
{
    if (dab_pixels < pixels_worth_a_team) {
        for (int row = top; row < bottom; ++row)
            store(row);
        return;
    }
    ThreadErrors errors;
#pragma omp parallel for schedule(static)
    for (int row = top; row < bottom; ++row)
        errors.Try([&] { store(row); });
    errors.Rethrow();
}

} // namespace bristlon
