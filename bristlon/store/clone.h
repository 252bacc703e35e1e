#pragma once

#include "platform/toolbox/types.h"

// Where cloned pixels come from.

// To be called when the clone source, a clone point or the clone type changes.
void refigure_clone_mapping();

// From a point of the document to its point in the clone source.
void map_clone_point(const Point* from, Point* to);
void map_clone_short_short(int16_t h, int16_t v, int16_t* source_h, int16_t* source_v);
void map_clone_fixed(const Fixed* from, Fixed* to); // x, y

// The source pixels for a run of document pixels: a document as it looks, its selection in the top bytes. Where the
// source has none, `clone_get` gives its paper colour (a document) or 0xFFFFFFFF, `clone_get_lum` gives 0. Row first.
void clone_get(int16_t v, int16_t h, int16_t count, uint32_t* pixels);
void clone_get_lum(int16_t v, int16_t h, int16_t count, uint32_t* pixels);

// Takes a run of the source itself unless the mapping needs more than one point. Pixels that the source does not have
// stay as they were.
void clone_get_composited(int16_t v, int16_t h, int16_t count, uint32_t* pixels);
