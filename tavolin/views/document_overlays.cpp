#include "tavolin/views/document_overlays.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/view_overlays.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_marks.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/dialog_overlay.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layer_marks.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

namespace
{

bool indicators_shown = true, marquee_shown = true, path_handles_shown = true;

// An angle whose corner lies outside of the layer's.
void draw_corner(const InvertingPen& pen, Point corner, int towards_h, int towards_v)
{
    const int arm = theme::scaled(7);
    const int h = corner.h - (towards_h > 0 ? 2 : -1), v = corner.v - (towards_v > 0 ? 2 : -1);
    pen.WindowLine({to_short(v), to_short(h)}, {to_short(v), to_short(h + towards_h * arm)});
    pen.WindowLine({to_short(v + towards_v), to_short(h)}, {to_short(v + towards_v * arm), to_short(h)});
}

void draw_corners(const InvertingPen& pen, const Point (&corners)[4])
{
    draw_corner(pen, corners[0], 1, 1);
    draw_corner(pen, corners[1], -1, 1);
    draw_corner(pen, corners[2], 1, -1);
    draw_corner(pen, corners[3], -1, -1);
}

void draw_handle(const InvertingPen& pen, int h, int v)
{
    const int half = theme::scaled(3);
    pen.WindowFrame({to_short(v - half), to_short(h - half), to_short(v + half + 1), to_short(h + half + 1)});
}

// At the corners, and in the middle of the sides.
void add_handles(const Point (&corners)[4], std::vector<Point>& handles)
{
    constexpr int sides[4][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}};
    handles.insert(handles.end(), std::begin(corners), std::end(corners));
    for (const auto [from, to] : sides)
        handles.push_back(
            {to_short((corners[from].v + corners[to].v) / 2), to_short((corners[from].h + corners[to].h) / 2)});
}

// Those of many small paths lie in the same places. Two of them would take each other away: neither is drawn.
void draw_handles(const InvertingPen& pen, std::vector<Point> handles)
{
    std::ranges::sort(handles, {}, [](Point place) { return std::pair(place.v, place.h); });
    for (auto place = handles.begin(); place != handles.end();) {
        const auto next = std::find_if(place, handles.end(), [&](Point other) { return other != *place; });
        if ((next - place) % 2 == 1)
            draw_handle(pen, place->h, place->v);
        place = next;
    }
}

// Where marks may show. The view is often drawn in small parts.
Rect area_of_marks()
{
    const RgnHandle clip = NewRgn();
    GetClip(clip);
    const Rect drawn = (*clip)->bounds;
    DisposeRgn(clip);
    return widened_rect(drawn, theme::scaled(10));
}

bool reaches(const Point (&corners)[4], const Rect& area)
{
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &Point::v);
    const auto [left, right] = std::ranges::minmax(corners, {}, &Point::h);
    return top.v < area.bottom && bottom.v >= area.top && left.h < area.right && right.h >= area.left;
}

void draw_marks(const canvas& document, std::span<const LayerMark> marks)
{
    const InvertingPen pen(document);
    const Rect drawn = area_of_marks();
    std::vector<Point> handles;
    for (const LayerMark& mark : marks) {
        if (mark.points_of)
            continue;
        Point corners[4];
        std::ranges::transform(mark.corners, corners,
                               [&](TNxPoint corner) { return document.PictureFixedToWindowPoint(corner); });
        if (!reaches(corners, drawn))
            continue;
        if (mark.has_handles)
            add_handles(corners, handles);
        else
            draw_corners(pen, corners);
    }
    draw_handles(pen, std::move(handles));
}

std::array<TNxPoint, 4> corners_of(const TNxRect& area)
{
    return {area.TopLeft(), area.TopRight(), area.BottomLeft(), {area.right, area.bottom}};
}

std::array<TNxPoint, 4> corners_of(const transform_quad& frame)
{
    const auto fixed = [](quad_point place) { return TNxPoint{Fixed(place.x * 65536), Fixed(place.y * 65536)}; };
    const auto& [top_left, top_right, bottom_right, bottom_left] = frame.corners;
    return {fixed(top_left), fixed(top_right), fixed(bottom_left), fixed(bottom_right)};
}

std::vector<LayerMark> chosen_layers(canvas& document)
{
    std::vector<LayerMark> marked;
    const Point dragged = shown_drag_offset(document);
    if (!document.current_layer || dragged.h || dragged.v) // what is dragged stands elsewhere
        return marked;
    const bool several = count_selected_layers(document) > 1;
    const auto add = [&](cruiser& object) {
        if (object.IsHidden())
            return;
        if (const std::optional<transform_quad> frame = reference_frame(object)) {
            if (!several)
                marked.push_back({corners_of(*frame), true});
            return;
        }
        const bool shapes = holds_only_shapes(object);
        if (!(shapes ? marquee_shown : indicators_shown))
            return;
        const bool is_shape = object.type == CruiserType::Shape; // there may be thousands: none is measured again
        const Rect layer = is_shape ? object.bounds : known_painted_bounds(document, object);
        const TNxRect area = {layer.left * 65536, layer.top * 65536, layer.right * 65536, layer.bottom * 65536};
        marked.push_back({corners_of(area), shapes || object.type == CruiserType::Text});
    };
    for_each_selected_layer_in(document, add, false);
    std::ranges::sort(marked, {}, [](const LayerMark& mark) {
        const auto& [top_left, top_right, bottom_left, bottom_right] = mark.corners;
        return std::tuple(top_left.y, top_left.x, bottom_right.y, bottom_right.x, mark.has_handles);
    });
    const auto again = std::ranges::unique(marked); // inverted twice, neither would be seen
    marked.erase(again.begin(), again.end());
    return marked;
}

std::vector<LayerMark> shapes_with_points(canvas& document)
{
    std::vector<LayerMark> marked = {{.points_of = &document}}; // for outlines that nothing else shows
    for (const shape* const shown : selected_shapes(document))
        marked.push_back({.points_of = shown});
    return marked;
}

std::vector<LayerMark> picked_paths(const canvas& document)
{
    std::vector<LayerMark> marked;
    if (path_handles_shown && document.marquee_shown && picture_has_selection(&document))
        for_each_picked_item(document.friskets, [&](const frisket& path) {
            marked.push_back({corners_of(path.bounds), true});
        });
    return marked;
}

void refresh_marks()
{
    if (DbryEditArea* const area = get_current_edit_area())
        area->RefreshLayerMarks();
}

} // namespace

std::vector<LayerMark> layers_to_mark(canvas& document)
{
    if (&document != current_document())
        return {};
    if (is_shape_tool(current_tool_kind()))
        return shapes_with_points(document);
    switch (current_tool_kind()) {
    case ToolKind::LayerAdjuster:
        return chosen_layers(document);
    case ToolKind::PathAdjuster:
        return picked_paths(document);
    default:
        return {};
    }
}

void redraw_layer_marks(canvas& document)
{
    auto* const area = dynamic_cast<DbryEditArea*>(document.view);
    if (!area)
        return;
    area->RefreshLayerMarks();
    UpdateWindow(area->GetWindow()->native);
}

void set_frisket_outline_shown(DocumentView* view, bool shown)
{
    path_handles_shown = shown;
    if (auto* const area = dynamic_cast<DbryEditArea*>(view))
        area->RefreshLayerMarks();
}

void draw_document_marks(DbryEditArea& area)
{
    canvas& document = *area.GetPicture();
    draw_annotations(document);
    if (&document == current_document() && is_shape_tool(current_tool_kind()))
        draw_edit_marks_of_picture(document);
    draw_marks(document, area.MarkedLayers());
    Tools::ToolHolder::Instance().DrawFeedback(area);
    draw_dialog_overlay(document);
}

bool window_marks_need_whole_view(const canvas& document)
{
    return document.current_layer || (annotations_shown() && picture_has_annotations(document)) ||
           overlays_leave_picture(document);
}

bool layer_indicators_shown()
{
    return indicators_shown;
}

void toggle_layer_indicators()
{
    constexpr uint16_t indicators_control = 65;
    indicators_shown = !indicators_shown;
    record_control_short(indicators_control, indicators_shown);
    set_ui_state(kLayerIndicatorsShown, indicators_shown);
    refresh_marks();
}

bool shape_marquee_shown()
{
    return marquee_shown;
}

void toggle_shape_marquee()
{
    marquee_shown = !marquee_shown;
    set_ui_state(kShapeMarqueeShown, marquee_shown);
    refresh_marks();
}
