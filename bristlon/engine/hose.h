#pragma once

#include "bristlon/dabs/nozzle.h"
#include "bristlon/engine/pattern_copies.h"

namespace bristlon
{

// Lays one picture of the image hose, chosen, turned and scaled as the variant's expressions say.
void lay_hose_dab(const BrushTrackingState& state, const Fixed* position, const StructuredCloneParams& hose);

// The radius at a fraction of the variant's range, and the scale at which a cell is as large.
Fixed hose_dab_size(Fixed fraction);
Fixed hose_scale(const StructuredCloneParams& hose, Fixed fraction);

// The angle at a fraction of the variant's range, as the view shows it.
uint16_t hose_angle(Fixed fraction);

// Lays a cell at a position and at its copies in a pattern. `report` gets the area of each.
template <class Report>
void lay_hose_copies(const Fixed* position, const HoseChoice& choice, const StructuredCloneParams& hose,
                     const Report& report)
{
    PictureRecord* layer = context.stroke_layer();
    const Point where = {int16_t(position[1] >> 16), int16_t(position[0] >> 16)};
    bool next_cell = true; // copies show the same one
    for_pattern_copies(layer, where, position, [&](Point, const Fixed* there) {
        Rect covered;
        if (nozzle_dab(layer, there, choice, hose, std::exchange(next_cell, false), &covered))
            report(covered);
    });
}

} // namespace bristlon
