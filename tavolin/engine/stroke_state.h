#pragma once

#include "tavolin/engine/stroke_points.h"
#include "tavolin/upcalls/ended_pictures.h"

struct canvas;
struct channel_item;
struct layer_mask_channel;
struct picture;

// A rectangle that grows with what is put into it.
struct DirtyRect {
    Rect rect = {};
    bool empty = true;

    void Add(const Rect& part);
};

// The stroke being painted. The engine holds pointers to several of these fields. Rectangles are in pixels of
// `paint_picture` unless said otherwise.
struct StrokeState {
    bool active = false; // between an accepted stroke_begin_at and stroke_finish

    picture* paint_picture = nullptr; // a layer, the owner of a channel or the document itself
    picture* mask_frame = nullptr;    // stands for it where only a mask has pixels (below)
    canvas* stroke_document = nullptr;
    channel_item* edit_channel = nullptr; // a channel or mask takes the stroke when its kind is 2 to 4
    bool PaintsChannel() const;
    picture* PictureForEngine() const { return mask_frame ? mask_frame : paint_picture; }
    bool undo_prepared = false;
    int16_t shared_undo_name = 0; // not 0: the first stroke makes a step of this name, the others add to it
    BrushSavePnt last_point;      // of the document
    bool wash_dries = false;      // as soon as the stroke has its step
    bool misses_layer = false;    // a point lay where the layer cannot grow to

    uint32_t last_flush_ticks = 0;
    uint32_t last_flow_ticks = 0; // of watercolour
    DirtyRect stroke_rect;        // all dabs of the stroke
    DirtyRect pending_rect;       // dabs not shown yet
    DirtyRect flushed_rect;       // shown during the stroke
    bool flush_enabled = false;
    bool abort_requested = false; // Escape, or Control and the period key

    bool along_selection = false;
    bool replaying_list = false;
    Fixed offset_x = 0;
    Fixed offset_y = 0;
    Fixed displace_x = 0;
    Fixed displace_y = 0;
    uint32_t stroke_colour = 0;
    uint32_t well_colour = 0;
    Fixed direction = no_stroke_direction; // written by the engine

    bool capture_points = false; // the points also go to the recorded stroke
    bool multi_collect = false;  // a Multi stroke is painted when the pen lifts
    Rect preview_line_rect = {}; // window coordinates
    StrokePointList collected;   // of the Multi stroke
    uint32_t clone_colour = 0;
    uint32_t clone_colour_hls = 0;
};

StrokeState& stroke_state();

// Where the paint target's databases lie in the document: of the mask while it is painted, else of the picture.
int16_t paint_target_origin_h(const picture* target);
int16_t paint_target_origin_v(const picture* target);

// Shapes and texts have no pixels. While their mask is painted, a frame of its size and place stands for them: the mask
// may begin outside of the document and reach beyond it.
picture* frame_of_painted_mask(const layer_mask_channel& mask);

// A layer reaches as far as it was painted. In its own pixels.
void grow_layer_bounds(picture& target, Rect painted);
