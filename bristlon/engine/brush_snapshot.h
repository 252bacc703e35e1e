#pragma once

#include "bristlon/engine/plugin_suite.h"

namespace bristlon
{

BrushSnapshot snapshot_brush_state();

} // namespace bristlon
