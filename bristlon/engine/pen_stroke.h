#pragma once

#include "bristlon/host/stroke.h"

// A stroke is one first point, any number of next points, one end. `option_key` goes to the dynamic brushes.
void Bristlon_brush_first_point(const BrushSavePnt* point, const StrokeParams& params,
                                const StructuredCloneParams& hose, bool option_key);
void Bristlon_brush_next_point(const BrushSavePnt* point, const StrokeParams& params, const StructuredCloneParams& hose,
                               bool option_key);
void Bristlon_brush_draw_end();

// What a dab outside a stroke follows in place of the pen; 0 to 0x10000 each.
struct SingleDab {
    Fixed size = 0x10000;
    Fixed angle = 0;
    Fixed grain = 0x10000; // times the variant's
    Fixed opacity = 0x10000;
    Fixed hose_ranks[3] = {};
    bool keep_angle = false; // even when the clone source's brightness drives the variant's angle
};

// Lays one dab at `position` (x, y; 16.16). `rect` becomes what was painted, empty when nothing was.
void dab_of_paint(const Fixed* position, Rect* rect, const SingleDab& dab, const StructuredCloneParams& hose);

// A marker's paint is wet until its stroke ends. So it is after dabs outside a stroke, until this is called.
void dry_marker_paint();

// The reach of the largest dab around its centre; for the image hose, a rectangle of the given size.
void dab_max_rect(Rect* rect, int16_t width, int16_t height);

// Chooses how dabs are scattered and coloured. To be called when one of the variant's jitter, colour
// variability or colour expression values changes.
void set_standard_store_level_procs();
