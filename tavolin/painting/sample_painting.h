#pragma once

#include "bristlon/engine/brushes_aside.h"
#include "bristlon/host/brush_variant.h"
#include "bristlon/host/stroke.h"
#include "tavolin/colour/colour_return.h"

#include <array>
#include <span>
#include <vector>

struct canvas;

// Paints with a brush on a picture that nobody sees: for previews. The painter's own document, brush and colours come
// back when it ends; nothing is recorded and nothing can be undone.
class SamplePainting
{
public:
    // The picture is filled with `ground`; erasers bring back the paper.
    SamplePainting(const BrushVariant& brush, int width, int height, uint32_t ground, uint32_t paper, uint32_t ink);
    ~SamplePainting();
    SamplePainting(const SamplePainting&) = delete;

    bool IsReady() const { return m_document != nullptr; } // false: no memory

    // Something to spread, for brushes without colour of their own: upright stripes.
    void FillStripes(uint32_t colour, int width);
    void Stroke(std::span<const BrushSavePnt> points);
    std::vector<uint32_t> Pixels(); // row by row, 0x00RRGGBB; what is wet has dried

private:
    SamplePainting(); // remembers what the painter has
    void GiveBack();

    const BrushesAside m_painters_brushes;
    const ColourLoan m_colours;
    const bool m_had_nozzle; // hoses take the first one
    std::array<int16_t, 3> m_nozzle_counters;
    canvas* const m_before;
    BrushVariant m_brush_before;
    uint32_t m_main_before;
    uint32_t m_additional_before;
    const Fixed m_fringe_before;
    canvas* m_document = nullptr;
};

// An S-shaped stroke through a rectangle, whose pressure swells and fades.
std::vector<BrushSavePnt> sample_stroke(int left, int top, int width, int height, int points = 60);
