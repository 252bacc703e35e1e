#pragma once

#include "bristlon/host/stroke.h"

// The paint well: a brush may carry colours, and depths, of its own for every place of its dab.

// What the current variant uses.
bool use_pixel_well();
bool use_pixel_well_depth();
bool use_multi_color_loading();
bool use_deformable_brush();
bool clones(); // its method copies the clone source

// A brush without any paint of its own moves what lies on its layer, clear places too: the colours that it takes up and
// lays down, `current_color` among them, have their transparency in the top byte. (On the document, or together with
// the layers below, there is paint everywhere.)
bool smears_layer();

// Each dab has new paint alone, whatever the brush took up. `resat` is the share of new paint, which an expression may
// lower.
bool lays_new_paint_alone(float resat);

// The stroke leaves the transparency of its layer as it is: it raises no relief on clear pixels.
bool keeps_clear_pixels();

// Clear pixels have no paint to take up, and thin paint has little: whatever colour they hold, nobody sees it. (Layers
// below may complete them, and a brush without a colour of its own sees them on white.)
bool meets_clear_pixels();

// What a brush of the colour `own` has after it met a pixel: the more paint there is, the more of it.
uint32_t taken_up(uint32_t own, uint32_t pixel);

// The area that the well covers around the dab's centre.
Rect* GetWellBuffRect();

// Lets strokes fill their well from `point` of a document instead of where they start. Null: the one that they paint.
void multi_color_loading_setup(Point point, PictureRecord* document = nullptr);
void forget_loading_point(const PictureRecord* ended);

// Fill the well from the picture around `point`. To be called before the first point of a stroke.
void pixel_well_init(Point point);
void pixel_well_depth_init(Point point);

// The colour that a stroke starts with: the brush's own mixed with what lies at its first point, or, with
// `sample_clone`, the clone source's. A clone point that waits for its place gets it here.
uint32_t well_init(const BrushSavePnt* point, uint32_t color, bool sample_clone);
