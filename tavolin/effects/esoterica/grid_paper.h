#pragma once

#include "tavolin/document/canvas_grid.h"
#include "tavolin/effects/effect_surface.h"

// Ruled paper: lines or dots in the picture, at the same places of the document on every layer.
void grid_paper_command();

EffectWork rule_with(const GridSpec& grid);
