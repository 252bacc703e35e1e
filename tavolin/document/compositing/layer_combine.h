#pragma once

#include "platform/toolbox/types.h"
#include "riplib/combine.h"
#include "riplib/combine_methods.h"

#include <cstdint>

struct picture;
struct shape;

// Lays paint onto what is below it, by a method and an opacity. Threads may share one.
class PaintCombiner
{
public:
    // Dissolve has its pattern in the document, so that every view and file shows the same: `place_of`(i) tells which
    // pixel of it the i-th one shows.
    template <class PlaceOf>
    void Lay(uint32_t* below, const uint32_t* pixels, int count, const PlaceOf& place_of) const
    {
        if (!m_has_pattern) {
            LayRun(below, pixels, count);
            return;
        }
        for (int i = 0; i < count; ++i)
            LayGrain(below[i], pixels[i], place_of(i));
    }

    // A part of a row, from that pixel of the document on.
    void Lay(uint32_t* below, const uint32_t* pixels, int count, Point first) const
    {
        Lay(below, pixels, count, [first](int i) { return Point{first.v, int16_t(first.h + i)}; });
    }

private:
    friend PaintCombiner layer_float_combine_setup(const picture*, bool, bool);
    friend PaintCombiner colour_combine_setup(int, uint16_t, bool);
    PaintCombiner(int method, bool transparent_destination); // by what the picture library has chosen

    void LayRun(uint32_t* below, const uint32_t* pixels, int count) const;
    void LayGrain(uint32_t& below, uint32_t pixel, Point place) const;

    CombineProc m_procedure;
    uint16_t m_opacity;
    bool m_has_pattern;
    bool m_pattern_covers; // makes what was clear opaque
};

// `transparent_destination`: what lies below may be clear, and the result keeps that. `show_transparency` gives grey
// levels instead of the layer's colours; only views of a mask want that. The thread's choice in the picture library is
// the same afterwards, for the brush engine.
PaintCombiner layer_float_combine_setup(const picture* object, bool transparent_destination,
                                        bool show_transparency = false);
PaintCombiner layer_shape_combine_setup(const shape* object, bool stroke, bool transparent_destination = false);

// For runs of a colour with its coverage, by the numbers of a layer.
PaintCombiner colour_combine_setup(int method, uint16_t opacity, bool transparent_destination);

bool is_normal_method(int number); // paint covers what is below

// Lays a run of normal paint onto pixels that may be clear, rounded to the nearest colour: each layer is laid on the
// result of those before it.
void lay_paint_on_clear(uint32_t* below, const uint32_t* paint, int count, uint16_t opacity);

// Lays a run of dye onto pixels that may be clear. There it gets such colours and transparency that everybody sees on
// white paper what the dye would make of it.
void lay_dye_on_clear(uint32_t* below, const uint32_t* dye, int count, uint16_t opacity);

// The same onto pixels that are dye themselves, and stay it: nothing of their densities is lost.
void lay_dye_on_dye(uint32_t* below, const uint32_t* dye, int count, uint16_t opacity);

// A run of dye as other programs, which know no density, can show it.
void take_look_on_paper(uint32_t* dye, int count, uint16_t opacity = 0xFFFF);

// One pixel, laid over `destination`, which is that pixel of the document.
void combine_layer_pixel(const picture* object, uint32_t* destination, const uint32_t* source, Point at = {});
void combine_shape_pixel(const shape* object, uint32_t* destination, const uint32_t* source, bool stroke,
                         Point at = {});
