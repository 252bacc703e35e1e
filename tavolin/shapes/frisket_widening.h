#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/frisket.h"

#include <span>
#include <vector>

using FrisketSpan = std::span<const frisket* const>;

// All that paths select together, one laid over the other, and inverted ones cut out of those before them: wider by so
// many pixels on all sides, or narrower when it is below 0. The outlines neither touch nor cross each other, and have
// their holes as children. Corners stay sharp down to right angles. Each is as soft as the old path there whose size
// and place are most like its own. What lies far beyond the picture is cut off.
std::vector<OwnedFrisket> widened_friskets(FrisketSpan paths, double distance, const Rect& picture);

// What lies around all that they select, up to so many pixels away: in the outer outlines, but not in the inner ones.
// It ends at the picture's edge; soft ones go on there as far as their softness reaches. No inner ones: the paths are
// that.
struct FrisketBorder {
    std::vector<OwnedFrisket> outer, inner;
};
FrisketBorder border_of_friskets(FrisketSpan paths, double distance, const Rect& picture);

// The same as it is, in as few outlines as can be.
std::vector<OwnedFrisket> united_friskets(FrisketSpan paths, const Rect& picture);

bool friskets_cover(FrisketSpan paths, const Rect& area); // every pixel at least by half
