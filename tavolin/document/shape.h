#pragma once

#include "nxcore/geometry/rect.h"
#include "tavolin/document/cruiser.h"

#include <vector>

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

// All of them. The others tell how the layer stands in its document, which no change of the shape touches.
inline constexpr uint32_t all = 0xFFF0000F;
} // namespace shape_flag

// Bits of `ShapePoint::flags`. Others are kept.
namespace point_flag
{
inline constexpr uint32_t corner = 0x100000; // its control points move one by one
inline constexpr uint32_t selected = 0x200000;
inline constexpr uint32_t segment_selected = 0x800000; // shows the control points of its segment
inline constexpr uint32_t any_selection = selected | segment_selected;
} // namespace point_flag

// An anchor of an outline, with the segment that leaves it.
struct ShapePoint {
    uint32_t flags = 0;
    TNxPoint anchor;
    TNxPoint c1, c2; // control points of the segment: next to this anchor, and next to the following one
    uint32_t further[3] = {};

    friend bool operator==(const ShapePoint&, const ShapePoint&) = default;
};

// How the ends and corners of a stroke look.
enum class ShapeCap : uint8_t { Butt = 0, Round = 1, Square = 2 };
enum class ShapeJoin : uint8_t { Miter = 0, Round = 1, Bevel = 2 };

// A vector outline with its fill and stroke. Coordinates are 16.16 picture pixels.
struct shape : cruiser {
    shape() { type = CruiserType::Shape; }

    int FillMethod() const { return flags >> shape_flag::fill_method_shift & 0x3F; }
    int StrokeMethod() const { return flags >> shape_flag::stroke_method_shift & 0x3F; }

    bool IsOpen() const { return flags & shape_flag::open_path; }
    bool IsFilled() const { return flags & shape_flag::filled; }
    bool IsStroked() const { return flags & shape_flag::stroked && stroke_width > 0; } // visibly

    uint16_t render_mode = 0;
    uint8_t cap_and_join = 0; // cap in the low four bits, join in the high ones
    uint8_t spare = 0;        // stored and copied
    uint32_t fill_color = 0;  // 0x00RRGGBB
    uint32_t stroke_color = 0;
    Fixed stroke_width = 0;
    Fixed miter_limit = 0;
    int16_t flatness = 0;
    std::vector<ShapePoint> points;   // no more than most_points
    ListHead children;                // shapes: the holes, and the islands in them; owned
    TNxRect extent = TNxRect::kEmpty; // of outline and stroke; `bounds` are the pixels that it touches
    uint16_t fill_opacity = 0;
    uint16_t stroke_opacity = 0;
    picture* rendered = nullptr;        // cached fill; owned
    picture* rendered_stroke = nullptr; // cached stroke; owned

    static constexpr size_t most_points = 32766; // what documents can store

protected:
    ~shape() override;
};
