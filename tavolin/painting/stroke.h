#pragma once

#include "bristlon/host/stroke.h"

// One stroke, from pen samples to the screen. Points are in document coordinates.
void stroke_begin_at(BrushSavePnt point);
void stroke_continue_to(BrushSavePnt point);
void stroke_finish();

// The two calls into the engine, for those who paint a stroke of their own; points in pixels of the paint target.
void engine_first_point(const BrushSavePnt& point);
void engine_next_point(const BrushSavePnt& point, bool check_abort);
bool stroke_is_aborted(); // by Escape, until the next one begins

// The clone source's colour under a point of the document becomes that of a stroke painted from a list.
void sample_stroke_clone_color(Point document_point);

// Before the first dab of a stroke, or of painting without one.
void begin_stroke_display();

// The engine reports every dab, which is shown at most thirty times a second unless `force` is set.
void stroke_dab_painted(const Rect* rect, bool painted, bool force);
// One step of the flow of a watercolour layer when it is time, unless the water waits for the end of the stroke. Only
// between two points that are recorded: recordings tell of each step, and bring their own.
void stroke_flow_between_points();

void stroke_show_painted();  // what has waited for its turn
void stroke_flush_display(); // the same, and what the end of a stroke adds
