#include "tavolin/shapes/shape_marks.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

namespace
{

class MarkPainter
{
public:
    explicit MarkPainter(const canvas& document) : m_document(document) {}

    void DrawOutline(const shape& outline)
    {
        UseColour(m_preferences.anchor_colour);
        const Fixed tolerance = std::clamp<Fixed>(m_document.InverseZoom() / 2, 0x100, 0x100000);
        for (int i = 0; i < segment_count(outline); ++i) {
            const std::vector<CurveVertex> line = flatten_segment(outline_segment(outline, i), tolerance);
            Start(line.front().point);
            for (const CurveVertex& vertex : line)
                LineTo(vertex.point);
        }
    }

    // The anchor, and the control points beside it that are shown.
    void DrawPoint(const shape& outline, int index)
    {
        const ShapePoint& point = outline.points[size_t(index)];
        for_each_control_point_at(outline, index, [&](TNxPoint control, const ShapePoint& segment) {
            if (segment.flags & point_flag::segment_selected)
                DrawControl(point.anchor, control);
        });
        DrawAnchor(point);
    }

private:
    void UseColour(uint32_t colour) { rgb_fore_color(colour); }

    void Start(TNxPoint place)
    {
        const Point at = m_document.PictureFixedToWindowPoint(place);
        MoveTo(at.h, at.v);
    }
    void LineTo(TNxPoint place)
    {
        const Point at = m_document.PictureFixedToWindowPoint(place);
        MacLineTo(at.h, at.v);
    }

    Rect MarkAt(TNxPoint place) const
    {
        const Point at = m_document.PictureFixedToWindowPoint(place);
        const int before = theme::scaled(m_preferences.large_handles ? 3 : 2);
        const int behind = before + (m_preferences.large_handles ? 2 : 1);
        return {to_short(at.v - before), to_short(at.h - before), to_short(at.v + behind), to_short(at.h + behind)};
    }

    void DrawControl(TNxPoint anchor, TNxPoint control)
    {
        if (m_document.PictureFixedToWindowPoint(anchor) == m_document.PictureFixedToWindowPoint(control))
            return;
        UseColour(m_preferences.handle_colour);
        Start(anchor);
        LineTo(control);
        const Rect dot = MarkAt(control);
        PaintOval(&dot);
    }

    void DrawAnchor(const ShapePoint& point)
    {
        const Rect square = MarkAt(point.anchor);
        if (point.flags & point_flag::selected) {
            UseColour(m_preferences.selected_anchor_colour);
            PaintRect(&square);
            return;
        }
        UseColour(0xFFFFFF);
        PaintRect(&square);
        UseColour(m_preferences.anchor_colour);
        MacFrameRect(&square);
    }

    const canvas& m_document;
    const ShapePreferences& m_preferences = shape_preferences();
};

} // namespace

void draw_edit_marks_of_picture(canvas& document)
{
    PenNormal();
    MarkPainter painter(document);
    const std::vector<shape*> shapes = selected_shapes(document);
    const std::unordered_set<const shape*> selected(shapes.begin(), shapes.end()); // also by their groups
    for_each_shape_in(document, [&](shape& layer) {
        const bool is_visible = layer.IsFilled() || layer.IsStroked();
        const bool is_selected = selected.contains(&layer);
        if (layer.IsHidden() || (is_visible && !is_selected))
            return;
        for_each_outline(layer, [&](const shape& outline) { painter.DrawOutline(outline); });
        if (!is_selected)
            return;
        for_each_outline(layer, [&](const shape& outline) {
            for (int i = 0; i < int(outline.points.size()); ++i)
                painter.DrawPoint(outline, i);
        });
    });
    rgb_fore_color(0);
    PenNormal();
}

static void invalidate_marks_of(canvas& document, const shape& layer)
{
    constexpr int mark_size = 5; // in the window
    if (!document.view || layer.points.empty())
        return;
    TNxRect bounds = shape_control_bounds(layer);
    bounds.Union(layer.extent);
    Rect shown = {INT16_MAX, INT16_MAX, INT16_MIN, INT16_MIN};
    for (const TNxPoint corner : {bounds.TopLeft(), bounds.TopRight(), bounds.BottomLeft(), bounds.BottomRight()}) {
        const Point place = document.PictureFixedToWindowPoint(corner);
        shown = united_rects(shown, {place.v, place.h, place.v, place.h});
    }
    document.view->InvalidateWindowRect(widened_rect(shown, mark_size));
}

void invalidate_point_marks(canvas& document, cruiser& changed)
{
    if (changed.type == CruiserType::Shape)
        invalidate_marks_of(document, static_cast<shape&>(changed));
    else if (is_container(changed) && is_shape_tool(current_tool_kind()))
        for_each_shape_in(static_cast<cruiser_group&>(changed),
                          [&](const shape& member) { invalidate_marks_of(document, member); });
}
