#pragma once

#include "platform/toolbox/types.h"

#include <optional>

// What scripts tell about the paint bucket: its options, the rectangle that a fill stays in, and the click. Places are
// those of the picture that is filled.

inline constexpr int16_t bucket_click_name = 117; // also of the undo step

void record_bucket_click(Point place, const std::optional<Rect>& limit); // with the options
