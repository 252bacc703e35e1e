#pragma once

#include "platform/toolbox/types.h"

struct PictureRecord;

// What the application hands to the engine with every pen point.

// One pen sample. Pressure, tilt and wheel run from 0 to 0x10000; bearing and rotation are turns, 0x10000 a full one.
struct BrushSavePnt {
    Fixed x = 0; // pixels of the picture that is painted on
    Fixed y = 0;
    int32_t time = 0; // ticks
    Fixed pressure = 0;
    Fixed tilt = 0;
    Fixed bearing = 0;
    Fixed wheel = 0;
    Fixed rotation = 0;
};

// Where along the stroke a dab stands.
struct BrushTrackingState {
    BrushSavePnt* point = nullptr;
    Fixed distance = 0; // length of the segment that led here, interpolated
    Fixed step_x = 0;   // unit direction of the segment; 0, 0 before any movement
    Fixed step_y = 0;
};

// The stroke direction before any movement.
constexpr Fixed no_stroke_direction = 100 << 16;

struct StrokeParams {
    Fixed offset_x = 0; // moves every point while a recorded list is replayed
    Fixed offset_y = 0;
    Fixed dab_offset_x = 0; // moves a dab of a sub-stroke, in dab sizes
    Fixed dab_offset_y = 0;
    uint32_t dab_color = 0;     // colour of a sub-stroke
    Fixed* direction = nullptr; // radians, written by the engine
    bool add_offset = false;    // playback mode
    bool sub_stroke = false;    // a recorded list is being painted
    bool skip_undo = false;     // the stroke follows a selection, whose undo step exists already
};

// The image hose: a picture that holds a grid of equal cells, and where each of its ranks stands.
struct StructuredCloneParams {
    int16_t columns = 0;
    int16_t width = 0; // of a cell
    int16_t height = 0;
    int16_t rank_counts[3] = {};
    int16_t rank_dimensions = 0; // ranks in use, 1 to 3
    bool align_to_grid = false;
    int16_t* rank_counters[3] = {};  // the next cell of a sequential rank; kept by the application
    PictureRecord* nozzle = nullptr; // null: no dab
};
