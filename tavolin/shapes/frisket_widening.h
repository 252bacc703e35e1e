#pragma once

#include "platform/toolbox/types.h"

struct frisket;

enum class WidenResult { Done, Vanished, OutOfRange };

// Moves an outline that runs clockwise on the screen outwards, and its holes with it, by 16.16 pixels; inwards when
// the distance is negative. Corners stay sharp down to right angles. A path that is not done is left as it was.
WidenResult widen_frisket(frisket& path, Fixed distance);
