#pragma once

#include "bristlon/dabs/dab_transform.h"
#include "bristlon/host/stroke.h"

#include <optional>

namespace bristlon
{

// Where the stroke in progress stands.
struct StrokeState {
    BrushSavePnt cursor; // where the last dab was laid, then the newest point
    BrushSavePnt newest_dab;
    Fixed spacing = 0;      // way between the newest dabs
    Fixed spacing_left = 0; // way to go before the next dab
    bool spacing_started = false;
    Fixed tracking_distance = 0; // length of the newest segment
    float angle = 100;           // radians, 0 to 2 pi; 100 before any movement
    Fixed pressure = 0;          // of the newest point
    Fixed clone_distance = 0;    // when the clone offset follows the stroke
    Fixed resat_distance = 0;    // way since the start
    float resat = 1;             // how much new paint dabs get, which may run out
    DabMatrix dab_matrix{};      // forward transform of the dab in use

    // Ticks of the pen, which recordings keep, not of the clock.
    std::optional<int32_t> time;            // of the newest point; single dabs have none
    std::optional<int32_t> clone_jitter_at; // the last one of this stroke

    // What a dynamic brush lays down in this stroke.
    bool paints_color = true;
    bool paints_depth = false;
};
extern StrokeState stroke;

} // namespace bristlon
