#include "tavolin/painting/wash_drying.h"

#include "bristlon/host/brush_kinds.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/digital_wet_commands.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>
#include <vector>

namespace
{

constexpr int seen_difference = 48; // less, and a pencil line is as dark as it would be anyway

bool covers_pixels(const BrushVariant& variant)
{
    return !is_digital_wet_method(variant) && variant.dab_type != DabType::Eraser &&
           find_method(variant.pen_type).category != MethodCategory::Mask;
}

// Blenders and cloners take what they find, and hoses have images, so white stands for them.
uint32_t colour_of_stroke()
{
    const BrushVariant& variant = current_variant();
    const bool has_own_colour = variant.resat > 0 && !variant.clone_sample && !is_cloning_method(variant) &&
                                painted_stroke(variant) != StrokeType::DuridAzar;
    return has_own_colour ? current_colors().main.rgb & 0xFFFFFF : 0xFFFFFF;
}

// Most of the way to the edge of the brush; the hairs of a rake stand apart.
int reach_of_stroke()
{
    const BrushVariant& variant = current_variant();
    return int(variant.radius * (painted_stroke(variant) == StrokeType::Rake ? 1.5f * variant.bristle_scale : 0.7f));
}

bool differs(uint32_t colour, uint32_t seen)
{
    for (int shift = 0; shift < 24; shift += 8)
        if (int(colour >> shift & 255) - int(seen >> shift & 255) > seen_difference)
            return true;
    return false;
}

bool selection_lets_paint(const picture& target, int row, int column)
{
    const canvas* const document = stroke_state().stroke_document;
    if (!document->path_mode)
        return true;
    const uint32_t pixel =
        picture_get_pixel(document, column + paint_target_origin_h(&target), row + paint_target_origin_v(&target));
    return (pixel >> 24 < 128) == document->path_mode_alt;
}

bool wash_hides(uint32_t colour, const picture& target, int row, int column, int count = 1)
{
    thread_local std::vector<uint32_t> seen;
    seen.assign(size_t(count), colour);
    apply_wet_paint(target, row, column, count, seen.data());
    for (int i = 0; i < count; ++i)
        if (differs(colour, seen[size_t(i)]) && selection_lets_paint(target, row, column + i))
            return true;
    return false;
}

// The wash on which the brush in hand could be lost.
const picture* wash_below_brush()
{
    const StrokeState& stroke = stroke_state();
    const bool may_hide =
        !stroke.PaintsChannel() && has_wet_paint(*stroke.paint_picture) && covers_pixels(current_variant());
    return may_hide ? stroke.paint_picture : nullptr;
}

} // namespace

bool wash_hides_stroke(const BrushSavePnt& from, const BrushSavePnt& to)
{
    const picture* const target = wash_below_brush();
    if (!target)
        return false;
    const int reach = reach_of_stroke();
    const uint32_t colour = colour_of_stroke();
    const auto is_lost_at = [&](int row, int column) { // without gaps: thin lines lie there, too
        if (wash_hides(colour, *target, row, column - reach, 2 * reach + 1))
            return true;
        for (int i = -reach; i <= reach; ++i)
            if (wash_hides(colour, *target, row + i, column))
                return true;
        return false;
    };
    const double width = (to.x - double(from.x)) / 65536, height = (to.y - double(from.y)) / 65536;
    const int steps = 1 + int(std::hypot(width, height) / std::max(reach, 3));
    for (int i = 1; i <= steps; ++i) {
        const double part = double(i) / steps;
        if (is_lost_at(int(from.y / 65536.0 + part * height) - paint_target_origin_v(target),
                       int(from.x / 65536.0 + part * width) - paint_target_origin_h(target)))
            return true;
    }
    return false;
}

bool wash_hides_path(const std::vector<BrushSavePnt>& points)
{
    return !points.empty() && (wash_hides_stroke(points.front(), points.front()) ||
                               std::ranges::adjacent_find(points, wash_hides_stroke) != points.end());
}

bool wash_hides_strokes_in(const Rect& area)
{
    const picture* const target = wash_below_brush();
    if (!target)
        return false;
    const uint32_t colour = colour_of_stroke();
    const int left = area.left - paint_target_origin_h(target), up = paint_target_origin_v(target);
    for (int row = area.top; row < area.bottom; ++row)
        if (wash_hides(colour, *target, row - up, left, area.right - area.left))
            return true;
    return false;
}

void dry_wash_for_stroke()
{
    StrokeState& stroke = stroke_state();
    stroke.wash_dries = true;
    if (!stroke.active)
        return; // recorded with the stroke's start
    record_dry_command();
    if (!stroke.multi_collect)
        dry_waiting_wash();
}

void dry_waiting_wash()
{
    if (!std::exchange(stroke_state().wash_dries, false))
        return;
    try {
        dry_within_step(*stroke_state().paint_picture);
    } catch (const std::bad_alloc&) {
        // Undo has no room for it: the wash stays wet, and the stroke lies below.
    }
}
