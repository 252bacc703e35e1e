#pragma once

#include "platform/toolbox/types.h"
#include "riplib/rip.h"

#include <cstdint>

struct picture;
struct shape;

// Chooses the combine procedure that lays a layer's pixels onto those below it. The choice, with the layer's opacity,
// is state of the thread and holds until the next one: reading a composited row or pixel chooses, too. So choose after
// all that is read, right before the run is laid.

// `transparent_destination`: what lies below may be clear, and the result keeps that. `show_transparency` gives grey
// levels instead of the layer's colours; only views of a mask want that.
void layer_float_combine_setup(const picture* object, bool transparent_destination, bool show_transparency = false);
void layer_shape_combine_setup(const shape* object, bool stroke, bool transparent_destination = false);

// For runs of a colour with its coverage, by the numbers of a layer.
void colour_combine_setup(int method, uint16_t opacity, bool transparent_destination);

// Lays a run onto what is below by the procedure that was chosen. Dissolve has its pattern in the document, so that
// every view and file shows the same: `place_of`(i) tells which pixel of it the i-th one shows.
bool combines_by_pattern();
void combine_by_pattern(uint32_t& below, uint32_t pixel, Point place);
template <class PlaceOf>
void combine_run(uint32_t* below, const uint32_t* pixels, int count, const PlaceOf& place_of)
{
    if (!combines_by_pattern()) {
        RIP_instance().GetFloatCombineProc()(below, pixels, int16_t(count));
        return;
    }
    for (int i = 0; i < count; ++i)
        combine_by_pattern(below[i], pixels[i], place_of(i));
}

// Paint with density, the usual method of painted layers: its thin pixels show dark.
inline constexpr int16_t dye_method = 1;
inline constexpr int16_t dissolve_method = 9;

bool is_normal_method(int number); // paint covers what is below

// Lays a run of normal paint onto pixels that may be clear, rounded to the nearest colour: each layer is laid on the
// result of those before it.
void lay_paint_on_clear(uint32_t* below, const uint32_t* paint, int count, uint16_t opacity);

// Lays a run of dye onto pixels that may be clear. There it gets such colours and transparency that everybody sees on
// white paper what the dye would make of it. The procedure for opaque pixels has been chosen.
void lay_dye_on_clear(uint32_t* below, const uint32_t* dye, int count);

// The same onto pixels that are dye themselves, and stay it: nothing of their densities is lost.
void lay_dye_on_dye(uint32_t* below, const uint32_t* dye, int count, uint16_t opacity);

// A run of dye as other programs, which know no density, can show it.
void take_look_on_paper(uint32_t* dye, int count, uint16_t opacity = 0xFFFF);

// One pixel, laid over `destination`, which is that pixel of the document.
void combine_layer_pixel(const picture* object, uint32_t* destination, const uint32_t* source, Point at = {});
void combine_shape_pixel(const shape* object, uint32_t* destination, const uint32_t* source, bool stroke,
                         Point at = {});
