#include "tavolin/document/canvas.h"
#include "tavolin/document/document_view.h"
#include "tavolin/upcalls/document_looks.h"

#include "platform/toolbox/fixed.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/rects.h"

#include <cstdio>

namespace
{

Rect outer_bounds(const WindowRecord& window)
{
    return (*window.strucRgn)->bounds;
}

// Moves a rectangle onto the monitors, and cuts off what is larger than they are.
Rect constrained_to_screens(Rect rect)
{
    const Rect screens = (*GetGrayRgn())->bounds;
    const int dv = std::max(std::min(0, screens.bottom - rect.bottom), screens.top - rect.top);
    const int dh = std::max(std::min(0, screens.right - rect.right), screens.left - rect.left);
    return common_rect(moved_rect(rect, dh, dv), screens);
}

// The frame stays as wide as it is.
void set_outer_bounds(WindowRecord& window, const Rect& wanted)
{
    const Rect outer = outer_bounds(window);
    const Rect inner = (*window.contRgn)->bounds;
    MacMoveWindow(&window, int16_t(wanted.left + inner.left - outer.left), int16_t(wanted.top + inner.top - outer.top),
                  false);
    SizeWindow(&window, int16_t(rect_width(wanted) - rect_width(outer) + rect_width(inner)),
               int16_t(rect_height(wanted) - rect_height(outer) + rect_height(inner)), true);
}

} // namespace

TNxStringUTF8 canvas::GetWindowBoundsText() const
{
    if (!window)
        return "0,0,0,0";
    const Rect bounds = outer_bounds(*window);
    char text[64];
    std::snprintf(text, sizeof text, "%d %d %d %d", bounds.left, bounds.top, bounds.right, bounds.bottom);
    return text;
}

Rect canvas::SetWindowBoundsFromText(const TNxStringUTF8& text)
{
    int left, top, right, bottom;
    if (std::sscanf(text.GetUTF8(), "%d %d %d %d", &left, &top, &right, &bottom) != 4)
        return {};
    const Rect bounds = constrained_to_screens({to_short(top), to_short(left), to_short(bottom), to_short(right)});
    if (window && !is_empty_rect(bounds))
        set_outer_bounds(*window, bounds);
    return bounds;
}

bool canvas::UpdateView()
{
    return view && view->Invalidate();
}

void canvas::RefreshViewRect(const Rect& rect)
{
    canvas_render_rect(this, &rect);
}

void canvas::UpdateWindowTitle()
{
    if (view)
        view->UpdateTitle();
}

TNxPoint canvas::PictureFixedToWindowFixed(TNxPoint point) const
{
    return view_picture_fixed_to_window_fixed(view_state.mapping, point);
}

TNxPoint canvas::PictureToWindowFixed(Point point) const
{
    return view_picture_point_to_window_fixed(view_state.mapping, point);
}

Point canvas::PictureFixedToWindowPoint(TNxPoint point) const
{
    return view_picture_fixed_to_window_point(view_state.mapping, point);
}

Point canvas::PictureToWindowPoint(Point point) const
{
    return view_picture_point_to_window_point(view_state.mapping, point);
}

Rect canvas::PictureToWindowRect(const Rect& rect) const
{
    return view_picture_rect_to_window_rect(view_state.mapping, rect);
}

ViewCorners canvas::PictureRectToWindowCorners(const Rect& rect) const
{
    return view_picture_rect_to_window_corners(view_state.mapping, rect);
}

TNxPoint canvas::WindowFixedToPictureFixed(TNxPoint point) const
{
    return view_window_fixed_to_picture_fixed(view_state.mapping, point);
}

TNxPoint canvas::WindowVectorToPicture(TNxPoint vector) const
{
    return view_window_vector_to_picture(view_state.mapping, vector);
}

TNxPoint canvas::WindowToPictureFixed(Point point) const
{
    return view_window_point_to_picture_fixed(view_state.mapping, point);
}

Point canvas::WindowToPicturePoint(Point point) const
{
    return view_window_point_to_picture_point(view_state.mapping, point);
}

Rect canvas::WindowToPictureRect(const Rect& rect) const
{
    return view_window_rect_to_picture_rect(view_state.mapping, rect);
}

Point canvas::ScaleToView(Point lengths) const
{
    const auto scaled = [this](int length) {
        return to_short(int((int64_t(length) * view_state.zoom + 0x8000) >> 16));
    };
    return {scaled(lengths.v), scaled(lengths.h)};
}

Fixed canvas::InverseZoom() const
{
    return FixDiv(0x10000, view_state.zoom);
}

Fixed canvas::InverseZoomAtLeastOne() const
{
    return view_state.zoom >= 0x10000 ? 0x10000 : InverseZoom();
}

TNxPoint canvas::PictureToCenteredWindowPoint(TNxPoint point) const
{
    // 24.8 leaves room for the whole of an enlarged picture.
    TNxPoint from_centre = {(point.x >> 8) - width * 128, (point.y >> 8) - height * 128};
    from_centre = view_picture_vector_to_window(view_state.mapping, from_centre);
    const TNxRect& range = view_state.scroll_range;
    return {(from_centre.x + range.GetWidth() * 128 + 128) >> 8, (from_centre.y + range.GetHeight() * 128 + 128) >> 8};
}

ViewCorners canvas::PictureRectToCenteredWindowCorners(const Rect& rect) const
{
    const auto corner = [this](int v, int h) { return PictureToCenteredWindowPoint({h * 65536, v * 65536}); };
    return {corner(rect.top, rect.left), corner(rect.bottom, rect.left), corner(rect.top, rect.right),
            corner(rect.bottom, rect.right)};
}

TNxRect canvas::PictureRectToWindowBounds(const Rect* rect) const
{
    const Rect whole = {0, 0, height, width};
    return quad_bounds_fixed(PictureRectToCenteredWindowCorners(rect ? *rect : whole));
}

Rect canvas::PictureRectToVisibleWindowRect(const Rect* rect) const
{
    const Rect whole = {0, 0, height, width};
    const Rect shown = PictureToWindowRect(rect ? *rect : whole);
    Rect visible;
    SectRect(&shown, &view_state.content_rect, &visible);
    return visible;
}

uint32_t& view_background_color()
{
    static uint32_t color = 0x606060;
    return color;
}
