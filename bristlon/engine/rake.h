#pragma once

#include "bristlon/host/stroke.h"

#include <cstdint>

// Where a bristle of the rake is, and what its dabs there are like.
struct BristleState {
    BrushSavePnt point;
    bool touching = false; // the paper
    Fixed size = 0;        // of the dab that was laid last
    Fixed grain = 0, opacity = 0;
    Fixed speed = 0;    // pixels a tick
    uint32_t color = 0; // that it carries from dab to dab
};

struct bristle {
    float angle = 0; // its place on the circle that the bristles stand on: 16.16 radians
    BristleState current;
    BristleState previous; // at the pen point before; moves along while dabs are laid
    uint32_t color = 0;
    bool started = false;       // since it touched down
    bool spacing_ready = false; // `spacing_left` holds
    Fixed spacing_left = 0;     // way to the next dab
};

// For the brush's outline: 30 bristles, of which the variant uses the first `njitter`, and how far the rake has turned
// (16.16 radians).
const bristle* GetBristles();
Fixed GetCurrentDirection();

namespace bristlon
{

// A stroke of several bristles side by side, each laying prebuilt dabs.
void rake_first_point(const BrushSavePnt& point, const StrokeParams& params);
void rake_next_point(const BrushSavePnt& point, const StrokeParams& params);
void rake_draw_end(); // a stroke that went nowhere leaves one dab of each bristle

} // namespace bristlon
