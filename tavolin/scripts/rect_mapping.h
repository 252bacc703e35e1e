#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

struct BrushSavePnt;
struct frisket_list;
struct frisket;

// Places recorded coordinates onto a picture of another size: what was done in one rectangle is done again in another.
// A mapping that is not active leaves everything as it is.
struct RectMapping {
    bool active = false;
    Fixed source_h = 0;
    Fixed source_v = 0;
    Fixed scale_h = 0x10000;
    Fixed scale_v = 0x10000;
    Fixed destination_h = 0;
    Fixed destination_v = 0;
};

// Inactive when one of them is empty.
RectMapping make_rect_mapping(const Rect& source, const Rect& destination);

// To the nearest pixel, never above or left of the picture.
void rect_mapping_map_point(const RectMapping& mapping, Point& point);
void rect_mapping_map_corner(const RectMapping& mapping, Point& corner); // of what may lie there: a layer, a paste
void rect_mapping_map_rect(const RectMapping& mapping, Rect& rect);
int16_t rect_mapping_scale_width(const RectMapping& mapping, int16_t width);
int16_t rect_mapping_scale_height(const RectMapping& mapping, int16_t height);

// Between pixels.
void rect_mapping_map_fixed_point(const RectMapping& mapping, TNxPoint& point);
void rect_mapping_map_brush_point(const RectMapping& mapping, BrushSavePnt& point);
void rect_mapping_map_double_point(const RectMapping& mapping, double& h, double& v);
void rect_mapping_map_path(const RectMapping& mapping, frisket& path);
void rect_mapping_map_frisket_list(const RectMapping& mapping, frisket_list& paths);
