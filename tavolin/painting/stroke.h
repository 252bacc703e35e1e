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
