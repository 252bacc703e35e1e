#pragma once

#include <cstdint>

namespace bristlon
{

// Where the paper lies under the next dab: where the user put it, or, if the variant says so, anywhere.
void update_paper_offset();

// The grain under a run of the picture that is painted on: a pointer into the paper where that holds the run, else
// into `scratch`, which has room for it. Without a paper the grain is 255.
const uint8_t* paper_run(int h, int v, int count, uint8_t* scratch);

// The paper's own value, without any offset.
uint8_t paper_grain_at(int h, int v);

} // namespace bristlon
