#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// A window point moves to ruler guides that are near it.
Point snap_point_to_guides(canvas* document, Point window_point);
