#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct PixMap;

// Small images in a handle: a rectangle, then its pixels, 0xTTRRGGBB row by row. They belong to whoever made them.
//
// Rectangles count from the first pixel. Nothing happens when a handle is null, a rectangle leaves its image, or two
// rectangles differ in size. Amounts run from 0 to 0xFFFF.

Handle new_pixel_handle(int height, int width);                  // pixels undefined; null when there is no room
Handle resize_pixel_handle(Handle image, int height, int width); // the same handle when the size stays
void pixel_handle_get_bounds(Handle image, Rect* bounds);

void pixel_handle_copy_rect(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect);
void pixel_handle_blend_rect(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect, uint16_t amount);
void pixel_handle_composite_rect(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect);
void pixel_handle_composite_rect_amount(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect,
                                        uint16_t amount);

// `mask` holds bytes after its rectangle: 0 darkens, 255 leaves alone.
void pixel_handle_shade_by_mask(Handle mask, const Rect* mask_rect, Handle to, const Rect* to_rect, uint16_t amount);
void pixel_handle_fill_rect(Handle image, const Rect* rect, uint32_t value);
void pixel_handle_tint_rect(Handle image, const Rect* rect, uint32_t colour, uint16_t amount);

// Into the current port.
void pixel_handle_draw(Handle image, const Rect* to);
void draw_pixmap_handle_masked(PixMap** image, const Rect* to, Handle mask, bool dispose_mask);

// One work image for everybody, lent to one at a time; null when it is lent out or too small.
Handle get_scratch_pixel_handle(int height, int width);
void release_scratch_pixel_handle();

// With room made for them first.
Handle duplicate_handle_prepared(Handle original);
bool load_purged_resource(Handle resource);

uint32_t get_palette_background_color();
