#pragma once

#include "platform/toolbox/types.h"

// What painting asks of the view and of the brush tool.

bool is_brush_line_mode(); // strokes are straight lines from click to click
void set_brush_line_mode(bool on);

// Strokes keep to the outlines of shapes near to them. That needs shapes, and strokes by hand.
bool brushes_follow_outlines();
void set_brushes_follow_outlines(bool on);
void check_followed_outlines(); // after layers came or went

// The outline of the brush under the pointer follows what the engine makes of the pen; all 0 resets it.
void brush_ghost_call(int size, int angle, int squeeze, int tilt, int bearing, int rotation);

// How the pen's pressure becomes that of the brush; 16.16.
void set_pressure_curve(Fixed scale, Fixed power);

void invalidate_brush_ghost(); // the brush has another size or shape

// The brush keeps clear pixels clear.
bool preserves_transparency();

bool brush_creator_is_active(); // its room covers the documents
