#pragma once

#include <functional>

// Finds everything connected to a pixel, run by run.

// Whether a pixel belongs to the fill and has not been reported yet.
using FillInside = std::function<bool(int x, int y)>;
// A run of pixels, both ends included. It marks them, so that they are not found again.
using FillRun = std::function<void(int x1, int x2, int y)>;

// False when it was stopped or ran out of memory; the runs reported so far stay.
bool seed_fill(int x, int y, const FillInside& inside, const FillRun& consume);
void seed_fill_stop(); // from inside a callback
