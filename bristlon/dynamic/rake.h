#pragma once

#include "bristlon/host/stroke.h"

namespace bristlon
{

// A stroke of several bristles side by side, each laying prebuilt dabs.
void rake_first_point(const BrushSavePnt& point, const StrokeParams& params);
void rake_next_point(const BrushSavePnt& point, const StrokeParams& params);

} // namespace bristlon
