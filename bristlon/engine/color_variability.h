#pragma once

#include "bristlon/host/context.h"

namespace bristlon
{

// Vary the colour from dab to dab. One of them is in force: `context.color_variability_proc`, or null.
bool jitter_hsvcolor(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color);
bool jitter_rgbcolor(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color);
bool random_gradation_color(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color);
bool random_color_set_color(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color);
bool gradation_color(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color);

// Moves a dab by up to the variant's jitter times its size.
void jitter_dab_position(Fixed* position, const BrushTrackingState& state);

using DabJitterProc = void (*)(Fixed* position, const BrushTrackingState& state);
extern DabJitterProc dab_jitter_proc; // null: dabs stay in their places

} // namespace bristlon
