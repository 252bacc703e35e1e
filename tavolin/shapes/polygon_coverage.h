#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <span>

struct frisket;

// How many of the 16 samples of each pixel lie inside a path and outside its holes. `take` gets the rows that the path
// touches within `area`, from the top down, as the pixels from `left` on.
using TakeCoverage = std::function<void(int row, int left, std::span<const uint16_t> samples)>;
inline constexpr int samples_of_pixel = 16;

void cover_pixels(const frisket& path, const Rect& area, const TakeCoverage& take);

// The same for a polygon whose last point is joined to its first; where it overlaps itself, it has holes.
void cover_pixels(std::span<const TNxPoint> polygon, const Rect& area, const TakeCoverage& take);

Rect pixels_around(const TNxRect& bounds); // that something within 16.16 bounds can touch
