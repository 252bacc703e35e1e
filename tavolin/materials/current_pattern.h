#pragma once

#include "platform/toolbox/types.h"

struct picture;

// The pattern that fills and cloning use; null when there is none.
picture* get_current_pattern();
Fixed get_pattern_scale();
