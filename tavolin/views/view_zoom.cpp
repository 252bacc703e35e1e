#include "tavolin/views/view_zoom.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/events.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/views/centered_rotation.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_rotation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

void view_has_new_scale(DbryEditArea& area)
{
    if (DbryDocWindow* const window = area.GetDocWindow()) {
        window->UpdateScrollBars();
        window->UpdateTitle();
    }
    RedrawObjects(objects::brush_dab_preview, true);
    invalidate_brush_ghost();
    sync_zoom_preset_index();
}

Fixed within_limits(int64_t scale)
{
    const Fixed zoom = Fixed(std::clamp<int64_t>(scale, smallest_zoom, largest_zoom));
    return zoom > 0x8000 && zoom < 0x8010 ? 0x8000 : zoom;
}

void set_zoom(DocumentViewState& state, Fixed zoom)
{
    state.zoom = zoom;
    state.zoom_slider = to_fixed(std::log10(zoom / 65536.0));
}

struct Size {
    double width, height;
};

// The box around the turned picture, at its actual size.
Size rotated_picture_extent(const canvas& document)
{
    CenteredRotation rotation;
    rotation.SetAngle(document.view_state.rotation / 65536.0);
    const double width = document.width, height = document.height;
    const auto [falling_h, falling_v] = rotation.Rotated({width, height});
    const auto [rising_h, rising_v] = rotation.Rotated({width, -height});
    return {std::ceil(std::max(std::abs(falling_h), std::abs(rising_h))),
            std::ceil(std::max(std::abs(falling_v), std::abs(rising_v)))};
}

bool shows_picture(const canvas& document)
{
    const Rect picture = document.PictureRectToVisibleWindowRect();
    return !is_empty_rect(common_rect(picture, document.view_state.content_rect));
}

} // namespace

Fixed zoom_up_to_step(Fixed from, Fixed to)
{
    Fixed reached = to;
    for (const Fixed step : zoom_steps()) {
        if (step > from && step < to)
            reached = step; // the largest
        if (step < from && step > to)
            return step; // the smallest
    }
    return reached;
}

void set_view_scale(Fixed scale, DbryEditArea& area, ZoomJump jump, const Point* centre)
{
    canvas& document = *area.GetPicture();
    DocumentViewState& state = document.view_state;
    if (centre)
        state.view_centre = {centre->h * 65536, centre->v * 65536};
    const Fixed wanted = within_limits(scale);
    set_zoom(state, jump == ZoomJump::Any ? wanted : zoom_up_to_step(state.zoom, wanted));
    redraw_edit_area(area);
    if (!shows_picture(document))
        center_view_on_picture(area);
    view_has_new_scale(area);
}

void zoom_view_about(DbryEditArea& area, Point window_point, Fixed scale)
{
    show_picture_point_at(area, area.GetPicture()->WindowToPictureFixed(window_point), window_point, scale);
}

void show_picture_point_at(DbryEditArea& area, TNxPoint picture_point, Point window_point, Fixed scale)
{
    canvas& document = *area.GetPicture();
    DocumentViewState& state = document.view_state;
    set_zoom(state, within_limits(scale));
    area.Recompute();
    const TNxPoint now = document.WindowToPictureFixed(window_point);
    state.view_centre = {fixed_sum(state.view_centre.x, int64_t(picture_point.x) - now.x),
                         fixed_sum(state.view_centre.y, int64_t(picture_point.y) - now.y)};
    redraw_edit_area(area);
    if (!shows_picture(document))
        center_view_on_picture(area);
    view_has_new_scale(area);
}

void zoom_view_to_fit(DbryEditArea& area, bool allow_enlarging)
{
    canvas& document = *area.GetPicture();
    DocumentViewState& state = document.view_state;
    const Size turned = rotated_picture_extent(document);
    const Rect beside_rulers = area.GetToolRect();
    double scale = std::min(rect_width(beside_rulers) / turned.width, rect_height(beside_rulers) / turned.height);
    if (!allow_enlarging)
        scale = std::min(scale, 1.0);
    set_zoom(state, within_limits(to_fixed(std::max(scale, 0.0))));
    area.Recompute();
    const Rect& content = state.content_rect;
    const TNxPoint to_middle = document.WindowVectorToPicture(
        {(content.left - beside_rulers.left) * 0x8000, (content.top - beside_rulers.top) * 0x8000});
    state.view_centre = {document.width * 0x8000 + to_middle.x, document.height * 0x8000 + to_middle.y};
    redraw_edit_area(area);
    view_has_new_scale(area);
}

void center_view_on_picture(DbryEditArea& area)
{
    canvas& document = *area.GetPicture();
    document.view_state.view_centre = {document.width * 0x8000, document.height * 0x8000};
    redraw_edit_area(area);
    if (DbryDocWindow* const window = area.GetDocWindow())
        window->UpdateScrollBars();
}

void scroll_view(DbryEditArea& area, int dx, int dy)
{
    area.ScrollBy(dx, dy, true);
    if (DbryDocWindow* const window = area.GetDocWindow())
        window->UpdateScrollBars();
}

void wheel_on_current_document(uint32_t modifiers, int notches)
{
    DbryEditArea* const area = get_current_edit_area();
    if (!area || Tools::current_tool().HasPainted())
        return;
    constexpr int line = 8; // steps of a scroll bar
    DocumentViewState& state = area->GetPicture()->view_state;
    const int by = -notches * line * state.scroll_divisor;
    switch (modifiers) {
    case cmdKey:
        scroll_view(*area, 0, by);
        return;
    case optionKey:
        scroll_view(*area, by, 0);
        return;
    case cmdKey | optionKey:
        set_view_rotation(*area, state.rotation / 65536.0 + notches * std::numbers::pi / 180);
        return;
    default:
        break;
    }
    int64_t zoom = state.zoom;
    for (; notches > 0 && zoom < largest_zoom; --notches)
        zoom = zoom * 10 / 9;
    for (; notches < 0 && zoom > smallest_zoom; ++notches)
        zoom = zoom * 9 / 10;
    set_view_scale(within_limits(zoom), *area);
}

void zoom_current_view(bool in)
{
    if (DbryEditArea* const area = get_current_edit_area())
        set_view_scale(area->NextZoomStep(in), *area);
}

void zoom_current_view_to_fit()
{
    if (DbryEditArea* const area = get_current_edit_area())
        zoom_view_to_fit(*area, true);
}

void sync_zoom_preset_index()
{
    constexpr Fixed tolerance = 33; // 0.0005
    const DbryEditArea* const area = get_current_edit_area();
    const std::span<const Fixed> presets = zoom_steps();
    const Fixed zoom = area ? area->GetPicture()->view_state.zoom : presets.front();
    const auto preset = std::ranges::find_if(presets, [zoom](Fixed step) { return std::abs(step - zoom) < tolerance; });
    if (preset != presets.end())
        SetObjectsShortValue(objects::zoom_factor, int16_t(preset - presets.begin()), false);
    RedrawObjects(objects::zoom_factor, true); // it shows the true zoom, whatever its value
}

void apply_zoom_preset(int index)
{
    DbryEditArea* const area = get_current_edit_area();
    const std::span<const Fixed> presets = zoom_steps();
    if (area && index >= 0 && index < int(presets.size()) && presets[index] != area->GetPicture()->view_state.zoom)
        set_view_scale(presets[index], *area);
}
