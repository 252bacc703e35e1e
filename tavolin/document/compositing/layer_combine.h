#pragma once

#include <cstdint>

struct layer;
struct picture;
struct shape;

// Chooses the combine procedure that lays a layer's pixels onto those below it. The choice holds for the process
// until the next one, so it is made before threads start and rows follow at once.

// `transparent_destination`: what lies below may be clear, and the result keeps that. `show_transparency` gives grey
// levels instead of the layer's colours; only views of a mask want that.
void layer_float_combine_setup(const picture* object, bool transparent_destination, bool show_transparency = false);
void layer_shape_combine_setup(const shape* object, bool stroke, bool transparent_destination = false);

// For runs of a colour with its coverage, by the numbers of a layer.
void colour_combine_setup(int method, uint16_t opacity, bool transparent_destination);

// One pixel, laid over `destination`.
void combine_layer_pixel(const picture* object, uint32_t* destination, const uint32_t* source);
void combine_shape_pixel(const shape* object, uint32_t* destination, const uint32_t* source, bool stroke);
