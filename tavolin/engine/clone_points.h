#pragma once

#include <cstdint>

struct picture;

// Which point of the clone source belongs to which point of the document; see materials/clone_source.h.

inline constexpr int max_clone_points = 4;

// The brush engine reads and writes these variables too.
struct ClonePointState {
    picture* clone_source = nullptr; // not owned

    int16_t point_count = 0;          // pairs that the clone type uses
    int16_t source_index = 0;         // source points set in this cycle
    int16_t destinations_pending = 0; // still expected

    int16_t source_h[max_clone_points] = {}; // pixels of the source
    int16_t source_v[max_clone_points] = {};
    int16_t destination_h[max_clone_points] = {}; // pixels of the document
    int16_t destination_v[max_clone_points] = {};
    double source_points[max_clone_points][2] = {}; // the same, finer; h first
    double destination_points[max_clone_points][2] = {};

    int16_t base_offset_h = 0; // source minus destination, set by the engine
    int16_t base_offset_v = 0;
    int16_t offset_h = 0; // with the clone jitter
    int16_t offset_v = 0;

    friend bool operator==(const ClonePointState&, const ClonePointState&) = default;
};
ClonePointState& clone_points();
