#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/pixels/picture_sampling.h"

struct canvas;
struct picture;

// What a document looks like at one point: its own pixel with all visible layers over it, or only those below a
// layer. On the main thread; results are opaque unless said.

uint32_t get_composited_pixel(canvas* document, int x, int y);
uint32_t get_composited_pixel_below(canvas* document, const picture* stop_layer, int x, int y);
uint32_t get_layers_pixel(canvas* document, int x, int y); // without the document's own pixels
uint32_t combine_layer_pixel_over(canvas* document, const picture* object, int x, int y); // over the paper

uint32_t sample_composited_bilinear(canvas* document, Fixed x, Fixed y);
uint32_t sample_composited_bilinear_below(canvas* document, const picture* stop_layer, Fixed x, Fixed y);
PixelQuad gather_composited_quad(canvas* document, Fixed x, Fixed y);
PixelQuad gather_composited_quad_below(canvas* document, const picture* stop_layer, Fixed x, Fixed y);

// A picture's own pixel with the paint that is still wet on it.
uint32_t picture_get_wet_pixel(const picture* source, int x, int y);

// The mean of a point and its four neighbours at half the radius, which is 16.16; below 1.5 the point alone.
uint32_t average_pixel_cross(const PictureRecord* source, int x, int y, Fixed radius);
uint32_t average_composited_cross(canvas* document, int x, int y, Fixed radius);
uint32_t average_depth_cross(const PictureRecord* source, int x, int y, Fixed radius);
