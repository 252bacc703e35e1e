#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/frisket.h"

#include <vector>

enum class WidenResult { Done, Vanished, OutOfRange };

// Moves an outline that runs clockwise on the screen outwards, and its holes with it, by 16.16 pixels; inwards when
// the distance is negative. Corners stay sharp down to right angles. A path that is not done is left as it was.
WidenResult widen_frisket(frisket& path, Fixed distance);

// An outline that crosses itself, as an 8 does, in paths that don't: their sides run either way round, and would not
// all move outwards. Where it runs around a place twice, that is a hole: a path of its own, inverted unless the whole
// is, behind the one that it lies in. Any other path comes back as it is.
std::vector<OwnedFrisket> parts_between_crossings(const frisket& path);
