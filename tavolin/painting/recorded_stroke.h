#pragma once

#include "tavolin/engine/stroke_points.h"

#include <optional>

struct canvas;

// A stroke that is kept to be painted again: at a click, at random places, or only for its pressure and tilt.
struct RecordedStroke {
    StrokePointList list;
    bool record_next_stroke = false; // the next stroke replaces the list
    bool playback_mode = false;      // a click of the brush paints the list
    bool use_stroke_data = false;    // strokes take their pen values from the list
    size_t replay_index = 0;         // of the next point to take them from

    bool IsReady() const { return !list.IsEmpty() && !record_next_stroke; }
};
RecordedStroke& recorded_stroke();

struct ListPainting {
    Fixed offset_h = 0;
    Fixed offset_v = 0;
    Fixed displace_h = 0; // in dab sizes
    Fixed displace_v = 0;
    uint32_t colour = 0;
    bool check_abort = false; // Escape ends it
    int step = 1;             // points to advance
    int32_t duration = 0;     // ticks that it may take, skipping points; 0: any
};

// Paints a list as one stroke of the engine; false when it could not be painted, or gave up.
bool paint_point_list(const StrokePointList& list, const ListPainting& how);

// Paints the copies of a Multi stroke, each at random within the variant's jitter and in a colour of its own.
void paint_multi_stroke(const StrokePointList& list, Fixed h, Fixed v, bool wait_cursor);

// Paints the recorded stroke at a point of the document: its centre there, or its beginning.
bool paint_at_point(BrushSavePnt point, bool centred, const ListPainting& how);

// The same for a click of the brush in playback mode, which scripts hear of.
void play_stroke_at_click(const BrushSavePnt& point, bool centred);

// Ahead of records that paint the recorded stroke: scripts may not know it yet.
void tell_recorded_stroke();

// A point of a live stroke, with the recorded one's pen values while strokes take them from there.
BrushSavePnt with_stroke_data(const BrushSavePnt& point, bool first);

// --- Commands of the brush menu
void start_stroke_recording();
void toggle_stroke_playback();
void toggle_use_stroke_data();

// Paints the recorded stroke at random places of the selection, all as one undo step. Without a count they cover
// it closely, unless the painter stops them by Escape or a click.
void auto_playback(std::optional<int32_t> count = std::nullopt);

// As many as cover a picture of the clone source's size, or the document, closely.
int32_t strokes_of_a_pass(const canvas& document);
