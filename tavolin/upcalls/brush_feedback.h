#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>

struct BrushVariant;

// What painting asks of the view and of the brush tool, and what others ask of the brush.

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

// The brush that paints next: the current tool's own, or the one that the painter chose. Whatever shows or changes "the
// brush" means this one; the engine paints with `current_variant()`.
BrushVariant& brush_in_hand();

// While a slider moves: the brush, its preview and whatever shows the value follow.
void set_brush_control(uint16_t id, Fixed value);

// When it is let go: the engine takes the value over, and it is written into scripts.
void commit_brush_control(uint16_t id);

// Runs after another brush became current, or brushes came, went or look different.
int listen_to_brush_selection(std::function<void()> listener);
void stop_listening_to_brush_selection(int number);

// Chooses the target of the next stroke and gives it the databases that the variant needs.
bool prepare_paint_target();
