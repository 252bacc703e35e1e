#pragma once

#include "bristlon/host/stroke.h"

struct picture_record;

namespace bristlon
{

// A brush plug-in may take over the stroke; null: the engine's own.
struct StrokeHooks {
    void (*first_point)(picture_record* layer, const BrushTrackingState& state) = nullptr;
    void (*next_point)(const BrushTrackingState& state) = nullptr;
    void (*draw_end)() = nullptr;
};
extern StrokeHooks stroke_hooks;

} // namespace bristlon
