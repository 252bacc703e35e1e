#include "tavolin/selection/selection_shapes.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/selection/path_records.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_records.h"
#include "tavolin/selection/vanishing_selection.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace
{

constexpr int16_t selection_name = 26; // of undo steps
constexpr int band_rows = 64;
constexpr uint32_t smooth_segment = 0x10000;

Rect pixels_of(const Path& outline, const canvas& document)
{
    const FRect bounds = outline.Bounds();
    const auto edge = [](double value) { return int16_t(std::clamp(value, 0.0, 32767.0)); };
    return common_rect({edge(std::floor(bounds.y)), edge(std::floor(bounds.x)),
                        edge(std::ceil(bounds.y + bounds.height)), edge(std::ceil(bounds.x + bounds.width))},
                       document.Whole());
}

// An outline, filled in a few rows at a time.
class OutlineCoverage
{
public:
    OutlineCoverage(const Path& outline, const Rect& area)
        : m_outline(outline), m_area(area), m_band(rect_width(area), band_rows), m_top(area.top - band_rows)
    {
    }

    void Read(int row, int column, int count, uint8_t* coverage)
    {
        if (row >= m_top + band_rows)
            FillBand(row);
        const uint32_t* const pixels = m_band.Row(row - m_top) + (column - m_area.left);
        std::transform(pixels, pixels + count, coverage, [](uint32_t pixel) { return uint8_t(pixel >> 24); });
    }

private:
    void FillBand(int top)
    {
        m_top = top;
        Graphics graphics(m_band);
        graphics.Clear(0);
        graphics.Translate(-float(m_area.left), -float(top));
        graphics.FillPath(m_outline, 0xFFFFFFFF);
    }

    const Path& m_outline;
    const Rect m_area;
    NativeBitmap m_band;
    int m_top;
};

// The mask holds 0 where pixels are selected, 255 where they are protected.
uint32_t combined(uint32_t mask, uint32_t inside, SelectionMode mode)
{
    switch (mode) {
    case SelectionMode::Subtract:
        return std::max(mask, inside);
    case SelectionMode::Intersect:
        return std::max(mask, 255 - inside);
    default:
        return std::min(mask, 255 - inside);
    }
}

void combine_row(canvas& document, int row, const Rect& area, const uint8_t* coverage, SelectionMode mode)
{
    const int width = rect_width(area);
    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    document.pixels->pb_get(row, area.left, width, pixels.data());
    for (int h = 0; h < width; ++h) {
        const uint32_t old = pixels[size_t(h)] >> 24, inside = coverage[h];
        pixels[size_t(h)] = combined(old, inside, mode) << 24;
    }
    document.pixels->pb_put_alpha(row, area.left, width, pixels.data());
}

void deselect_around(canvas& document, const Rect& area)
{
    Rect whole = document.Whole();
    if (is_empty_rect(area))
        return clear_selection_mask_rect(&document, whole, false);
    for (Rect side : {Rect{0, 0, area.top, whole.right}, Rect{area.bottom, 0, whole.bottom, whole.right},
                      Rect{area.top, 0, area.bottom, area.left}, Rect{area.top, area.right, area.bottom, whole.right}})
        clear_selection_mask_rect(&document, side, false);
}

OwnedFrisket polygon_path(std::vector<TNxPoint> points)
{
    OwnedFrisket path(new frisket);
    path->opacity = 0xFFFF;
    path->points = std::move(points);
    return path;
}

void select_recorded(canvas* document, OwnedFrisket path, SelectionMode mode, PathStep step)
{
    const OwnedFrisket recorded(frisket_clone(*path));
    if (!select_path(document, std::move(path), mode, step))
        return;
    const RecordedAsOneStep named{int16_t(step)};
    record_frisket_increment(*recorded, mode);
}

} // namespace

SelectionMode& usual_selection_mode()
{
    static SelectionMode mode = SelectionMode::Replace;
    return mode;
}

SelectionMode& usual_wand_selection_mode()
{
    static SelectionMode mode = SelectionMode::Replace;
    return mode;
}

void make_rectangle_selection(canvas* document, const Rect& area, SelectionMode mode)
{
    const auto fixed = [](int v, int h) { return TNxPoint{h * 65536, v * 65536}; };
    const TNxPoint corner = fixed(area.top, area.left);
    OwnedFrisket path = polygon_path(
        {{corner, fixed(area.top, area.right), fixed(area.bottom, area.right), fixed(area.bottom, area.left), corner}});
    if (mode == SelectionMode::Intersect) // which rectangles in scripts cannot tell
        return select_recorded(document, std::move(path), mode, PathStep::Rectangle);
    if (!select_path(document, std::move(path), mode, PathStep::Rectangle))
        return;
    record_rectangle_selection(area, mode);
}

void make_oval_selection(canvas* document, const Rect& area, SelectionMode mode)
{
    // Four arcs; control points this far along the tangents keep them round.
    constexpr double arm = 0.5522847498;
    const double x = (area.left + area.right) / 2.0, y = (area.top + area.bottom) / 2.0;
    const double half_width = rect_width(area) / 2.0, half_height = rect_height(area) / 2.0;
    const auto at = [&](double h, double v) {
        return TNxPoint{nearest_fixed(x + h * half_width), nearest_fixed(y + v * half_height)};
    };
    OwnedFrisket path(new frisket);
    path->opacity = 0xFFFF;
    path->flags = frisket_flag::bezier_closed;
    for (const auto& [h, v] : {std::pair(0, -1), {1, 0}, {0, 1}, {-1, 0}})
        path->control_points.push_back(
            {smooth_segment, at(h, v), at(h - arm * v, v + arm * h), at(-v + arm * h, h + arm * v)});
    points_from_control_points(*path);
    select_recorded(document, std::move(path), mode, PathStep::Oval);
}

void select_outline(canvas* document, std::span<const TNxPoint> corners, SelectionMode mode, PathStep step)
{
    std::vector<TNxPoint> points(corners.begin(), corners.end());
    if (points.empty())
        return;
    if (points.front() != points.back())
        points.push_back(points.front());
    OwnedFrisket path = polygon_path(std::move(points));
    clean_frisket_polygon(*path);
    select_recorded(document, std::move(path), mode, step);
}

bool select_shape(canvas* document, const Path& outline, SelectionMode mode)
{
    const Rect area = pixels_of(outline, *document);
    std::optional<OutlineCoverage> coverage;
    const auto read = [&](int row, int column, int count, uint8_t* to) {
        if (!coverage)
            coverage.emplace(outline, area);
        coverage->Read(row, column, count, to);
    };
    return select_covered(document, area, read, mode);
}

bool select_covered(canvas* document, const Rect& area, const CoverageRow& read, SelectionMode mode)
{
    const bool had_selection = picture_has_selection(document);
    if (mode == SelectionMode::Intersect && !had_selection)
        mode = SelectionMode::Replace;
    const bool leaves_nothing = is_empty_rect(area) && mode != SelectionMode::Intersect;
    if (leaves_nothing || (mode == SelectionMode::Subtract && !had_selection)) {
        if (mode == SelectionMode::Replace)
            select_nothing(document);
        return false;
    }
    const SmallChange small(*document, UnsavedWork::Selection);
    DocumentChange change(*document);
    std::optional<VanishingSelection> before;
    if (mode == SelectionMode::Subtract || mode == SelectionMode::Intersect)
        before.emplace(*document);
    prepare_undo_selection(document, selection_name);
    clear_picture_friskets(document);
    const bool starts_anew = mode == SelectionMode::Replace || !had_selection;
    if (starts_anew) {
        Rect whole = document->Whole();
        clear_selection_mask_rect(document, whole, false);
    }
    if (mode == SelectionMode::Intersect)
        deselect_around(*document, area);
    bool fills_area = true;
    std::vector<uint8_t> coverage(size_t(std::max(rect_width(area), 0)));
    for (int row = area.top; row < area.bottom; ++row) {
        read(row, area.left, rect_width(area), coverage.data());
        fills_area = fills_area && std::ranges::all_of(coverage, [](uint8_t inside) { return inside == 255; });
        combine_row(*document, row, area, coverage.data(), mode);
    }
    document->selection_is_rect = starts_anew && fills_area;
    if (document->selection_is_rect)
        document->op_rect = area;
    show_new_selection(document);
    if (before)
        before->Finish();
    change.IsDrawn();
    change.Finish();
    return true;
}
