#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// A gradient: colours from 0 to 1, and how they lie in an area.

enum class GradationType : int16_t { // stored numbers, like the next
    Linear = 0,
    Circular = 1, // by the angle around the centre
    Radial = 2,   // by the distance from it
    Spiral = 3,   // by both
};

enum class GradationOrder : int16_t {
    Normal = 0,
    Mirror = 1, // there and back
    Repeat = 2, // twice
    Reverse = 3,
    ReverseMirror = 4,
    ReverseRepeat = 5,
};

enum class GradationBlend : uint16_t { Rgb = 1, HueIncreasing = 2, HueDecreasing = 3 };

struct GradationPoint {
    Fixed position = 0; // 0 to 1.0; the first is at 0 and the last at 1.0
    uint32_t colour = 0;
    Fixed slope = 0; // 0 to 3.0: how fast the colours change here

    friend bool operator==(const GradationPoint&, const GradationPoint&) = default;
};

// Between two points.
struct GradationSegment {
    GradationBlend blend = GradationBlend::Rgb;
    bool linear = true;      // regardless of slopes
    Fixed midpoint = 0x8000; // where the editor shows its handle

    friend bool operator==(const GradationSegment&, const GradationSegment&) = default;
};

struct Gradation {
    static constexpr size_t most_points = 24;
    static constexpr Fixed full_turn = 0x64880;

    GradationType type = GradationType::Linear;
    GradationOrder order = GradationOrder::Normal;
    Fixed angle = 0;           // radians
    Fixed spirality = 0x10000; // turns of the colours from the centre of a spiral to its edge

    // Points with a segment between each two; or, without points, colours with equal distances.
    std::vector<GradationPoint> points;
    std::vector<GradationSegment> segments;
    std::vector<uint32_t> colours;
    bool of_current_colours = false; // `colours` are the two current ones, the additional first

    // The colour at 0 to 1.0, 0x00RRGGBB, without and with regard to the order.
    uint32_t PlainColourAt(Fixed position) const;
    uint32_t ColourAt(Fixed position) const;

    void TakeLayout(const Gradation& other); // how the other one lies, not its colours

    friend bool operator==(const Gradation&, const Gradation&) = default;
};

// The record 'QWRA' of a library; nothing when it does not hold what it claims.
std::optional<Gradation> read_gradation(std::span<const uint8_t> record);
std::vector<uint8_t> write_gradation(const Gradation& gradation); // with high bytes first, as files have it
