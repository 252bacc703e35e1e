#pragma once

#include "bristlon/dabs/dab_steps.h"
#include "bristlon/dabs/dab_table.h"
#include "bristlon/dabs/profiles.h"
#include "bristlon/host/brush_variant.h"

namespace bristlon
{

// An 8-bit image that serves as a dab.
struct CapturedDab {
    const uint8_t* pixels = nullptr; // null: a disc instead
    int height = 0, width = 0;
};

// A disc, or a captured image, with everything that shapes it.
struct RoundShape {
    Fixed radius = 0;
    Squeeze squeeze{};
    bool squeezed = false;
    Fixed angle = 0;
    Fixed thinness = 0;
    DabMatrix inverse{}; // to the unit dab
    DabProfile profile{};
    PencilTip pencil;
    const WaterColorEdge* edge = nullptr;
    CapturedDab captured;
};

// Half the side of the mask, less the border of two pixels; too large a dab has more than `largest_half_side`. An image
// that may turn needs room for its corners.
int64_t round_mask_half_side(Fixed radius, Squeeze squeeze, bool has_corners);
constexpr int64_t largest_half_side = 16381;

// The profile that a disc gets: the method may want another than the variant's.
DabProfile painted_profile(const BrushVariant& brush);

DabMask render_round_mask(const RoundShape& shape, Fixed phase_x, Fixed phase_y);

} // namespace bristlon
