#pragma once

#include "tavolin/document/cruiser.h"

struct picture;

// Bits of `cruiser::flags` that only shapes have.
namespace shape_flag
{
inline constexpr uint32_t open_path = 0x1;
inline constexpr uint32_t filled = 0x2;
inline constexpr uint32_t stroked = 0x4;
inline constexpr uint32_t even_odd = 0x8;
inline constexpr int fill_method_shift = 20;   // six bits: composite method of the fill
inline constexpr int stroke_method_shift = 26; // six bits: that of the stroke
} // namespace shape_flag

// A vector outline with its fill and stroke. Coordinates are 16.16 picture pixels.
struct shape : cruiser {
    shape() { type = CruiserType::Shape; }

    int FillMethod() const { return flags >> shape_flag::fill_method_shift & 0x3F; }
    int StrokeMethod() const { return flags >> shape_flag::stroke_method_shift & 0x3F; }

    uint16_t render_mode = 0;
    uint8_t cap_and_join = 0; // cap in the low four bits, join in the high ones
    uint8_t spare = 0;        // stored and copied
    uint32_t fill_color = 0;  // 0x00RRGGBB
    uint32_t stroke_color = 0;
    Fixed stroke_width = 0;
    Fixed miter_limit = 0;
    int16_t flatness = 0;
    int16_t point_count = 0;
    Handle points = nullptr; // point_count + 1 records; owned
    ListHead children;       // shapes: the holes, and the islands in them; owned
    Fixed outline_left = 0, outline_top = 0, outline_right = 0, outline_bottom = 0;
    uint16_t fill_opacity = 0;
    uint16_t stroke_opacity = 0;
    picture* rendered = nullptr;        // cached fill; owned
    picture* rendered_stroke = nullptr; // cached stroke; owned

protected:
    ~shape() override;
};
