#include "tavolin/transforms/transform_handles.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/fixed.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/shape_transforms.h"
#include "tavolin/text/text_drags.h"
#include "tavolin/text/text_undo.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/layer_marks.h"

#include <algorithm>
#include <cmath>

namespace
{

// By their numbers. Even ones are corners.
enum Handle8 : int {
    kBottomLeft = 0,
    kLeft = 1,
    kTopLeft = 2,
    kTop = 3,
    kTopRight = 4,
    kRight = 5,
    kBottomRight = 6,
    kBottom = 7,
};

bool is_side(int handle)
{
    return handle % 2 != 0;
}

// The first one under a place of the window, or -1.
int handle_at(const canvas& document, const transform_quad& frame, Point place)
{
    struct Spot {
        int handle;
        bool is_corner;
        size_t index; // in the frame
    };
    constexpr Spot in_order[] = {{kTopLeft, true, 0},     {kTopRight, true, 1}, {kBottomLeft, true, 3},
                                 {kBottomRight, true, 2}, {kTop, false, 0},     {kLeft, false, 3},
                                 {kRight, false, 1},      {kBottom, false, 2}};
    const quad_handles handles = quad_to_window(frame, document);
    const int half = theme::scaled(3);
    const auto away = [place](quad_point point) { return std::hypot(place.h - point.x, place.v - point.y); };
    const double from_middle = away((handles.corners[0] + handles.corners[2]) * 0.5);
    for (const Spot& spot : in_order) {
        const quad_point centre = spot.is_corner ? handles.corners[spot.index] : handles.sides[spot.index];
        const int h = int(std::floor(centre.x)), v = int(std::floor(centre.y));
        const Rect square = {to_short(v - half), to_short(h - half), to_short(v + half + 1), to_short(h + half + 1)};
        if (MacPtInRect(place, &square) && away(centre) < from_middle) // what is small can be taken hold of, too
            return spot.handle;
    }
    return -1;
}

// --- What a drag makes of a transform. Places are those of the document, 16.16.

struct HandleDrag {
    layer_transform before;
    Rect source = {}; // bounds of the picture that is shown
    int handle = 0;
    TNxPoint start, now;
    bool constrained = false;
};

TNxPoint place_on_source(int handle, const Rect& source)
{
    return place_of_handle(handle,
                           {source.left * 65536, source.top * 65536, source.right * 65536, source.bottom * 65536});
}

// The corner or side opposite stays.
layer_transform scaled(const HandleDrag& drag)
{
    const Rect& source = drag.source;
    const bool across = drag.handle != kTop && drag.handle != kBottom;
    const bool down = drag.handle != kLeft && drag.handle != kRight;
    const TNxPoint anchor = place_on_source(opposite_handle(drag.handle), source);
    const TNxPoint from = transform_unmap_point(drag.before, drag.start);
    const TNxPoint to = transform_unmap_point(drag.before, drag.now);
    const auto factor = [](Fixed before, Fixed after, bool scales) {
        return scales && before != 0 ? FixDiv(after, before) : Fixed(0x10000);
    };
    Fixed x = factor(from.x - anchor.x, to.x - anchor.x, across), y = factor(from.y - anchor.y, to.y - anchor.y, down);
    if (x == 0 || y == 0)
        return drag.before;
    if (across && down && drag.constrained) {
        const auto as_large_as = [](Fixed size, Fixed sign) { return sign < 0 ? -std::abs(size) : std::abs(size); };
        if (rect_height(source) < rect_width(source))
            y = as_large_as(x, y);
        else
            x = as_large_as(y, x);
    }
    layer_transform after = drag.before;
    const TNxPoint origin = {anchor.x + FixMul(drag.before.source_x - anchor.x, x),
                             anchor.y + FixMul(drag.before.source_y - anchor.y, y)};
    const TNxPoint place = transform_map_point(drag.before, origin);
    after.dest_x = place.x;
    after.dest_y = place.y;
    after.forwards_xx = FixMul(after.forwards_xx, x);
    after.forwards_yx = FixMul(after.forwards_yx, x);
    after.forwards_xy = FixMul(after.forwards_xy, y);
    after.forwards_yy = FixMul(after.forwards_yy, y);
    return after;
}

// About the middle of the source.
layer_transform turned(const HandleDrag& drag)
{
    const TNxPoint centre = transform_map_point(drag.before, {(drag.source.left + drag.source.right) * 0x8000,
                                                              (drag.source.top + drag.source.bottom) * 0x8000});
    const auto angle_to = [centre](TNxPoint place) { return FixATan2(place.x - centre.x, place.y - centre.y); };
    const Fixed angle = angle_to(drag.now) - angle_to(drag.start);
    const Fract cosine = FracCos(angle), sine = FracSin(angle);
    const auto turn = [&](Fixed& x, Fixed& y) {
        const Fixed old_x = x, old_y = y;
        x = FracMul(old_x, cosine) - FracMul(old_y, sine);
        y = FracMul(old_x, sine) + FracMul(old_y, cosine);
    };
    layer_transform after = drag.before;
    Fixed dx = after.dest_x - centre.x, dy = after.dest_y - centre.y;
    turn(dx, dy);
    after.dest_x = centre.x + dx;
    after.dest_y = centre.y + dy;
    turn(after.forwards_xx, after.forwards_yx);
    turn(after.forwards_xy, after.forwards_yy);
    return after;
}

// The grabbed side follows the pointer.
layer_transform slanted(const HandleDrag& drag)
{
    const bool is_upright = drag.handle == kLeft || drag.handle == kRight;
    const bool is_first = drag.handle == kLeft || drag.handle == kTop;
    const int length = std::max(is_upright ? rect_width(drag.source) : rect_height(drag.source), 1);
    const TNxPoint by = {drag.now.x - drag.start.x, drag.now.y - drag.start.y};
    layer_transform after = drag.before;
    const int sign = is_first ? -1 : 1;
    (is_upright ? after.forwards_xx : after.forwards_xy) += sign * by.x / length;
    (is_upright ? after.forwards_yx : after.forwards_yy) += sign * by.y / length;
    // The opposite side stays, wherever the origin lies.
    const TNxPoint fixed = {(drag.handle == kLeft ? drag.source.right : drag.source.left) * 65536,
                            (drag.handle == kTop ? drag.source.bottom : drag.source.top) * 65536};
    const TNxPoint wanted = transform_map_point(drag.before, fixed), found = transform_map_point(after, fixed);
    after.dest_x += wanted.x - found.x;
    after.dest_y += wanted.y - found.y;
    return after;
}

struct DragKind {
    layer_transform (*change)(const HandleDrag&);
    int16_t undo_name;
    int16_t cursor;
};

DragKind kind_of_drag(int handle, bool command)
{
    constexpr int16_t size_cursors[] = {120, 118, 117, 119, 116, 118, 121, 119};
    constexpr int16_t turn_cursor = 217, upright_side = 123, level_side = 122;
    if (!command)
        return {scaled, 180, size_cursors[handle]};
    if (!is_side(handle))
        return {turned, 181, turn_cursor};
    return {slanted, 182, handle == kLeft || handle == kRight ? upright_side : level_side};
}

void drag_reference_layer(canvas& document, layer& object, int handle, const EventRecord& press)
{
    const bool scales = !(press.modifiers & cmdKey);
    const DragKind kind = kind_of_drag(handle, !scales);
    Point pointer = press.where;
    GlobalToLocal(&pointer);
    HandleDrag drag;
    drag.before = object.transform;
    drag.source = source_of_reference(object)->bounds;
    drag.handle = handle;
    drag.start = scales ? transform_map_point(drag.before, place_on_source(handle, drag.source))
                        : snap_point_to_guides(&document, pointer);
    const HeldHandle held(document, drag.start, pointer);
    set_cursor(kind.cursor, true);
    layer_transform changed = drag.before;
    bool is_rough = false;
    {
        ReferencePreview preview(document, object);
        while (wait_click_or_drag(pointer) == MouseWait::Moved) {
            drag.now = scales ? held.PlaceAt(pointer) : snap_point_to_guides(&document, pointer);
            drag.constrained = current_modifiers() & shiftKey;
            layer_transform next = kind.change(drag);
            if (next == changed || transform_is_singular(next))
                continue;
            transform_invert(next);
            changed = next;
            preview.Show(changed);
            is_rough = true;
            redraw_layer_marks(document);
        }
    }
    if (changed == drag.before) { // pulled back to where it was
        if (is_rough) {
            rerender_reference_layer(document, object);
            note_layer_changed(&document, &object);
        }
        return;
    }
    ReferenceSettings settings = settings_of_reference(object);
    settings.transform = changed;
    set_reference(document, object, settings, kind.undo_name);
}

// Under a step of its own, unless nothing comes of it.
void drag_text(canvas& document, text_cruiser& object, int handle, const EventRecord& press)
{
    constexpr int16_t text_name = 314;
    DocumentChange change(document);
    prepare_undo_layers(text_name, &document);
    undo_entry_save_text_style(object);
    undo_entry_save_text_content(object); // its curve turns with it
    const bool changed = !(press.modifiers & cmdKey) ? scale_text_drag(object, press, handle)
                         : is_side(handle)           ? skew_text_drag(object, press, handle)
                                                     : rotate_text_drag(object, press);
    change.IsDrawn();
    if (changed)
        change.Finish();
}

// Of the current layer, or -1.
int handle_of_current_layer(const canvas& document, Point place)
{
    cruiser* const current = document.current_layer;
    if (!current || current->IsHidden() || current->flags & cruiser_flag::locked)
        return -1;
    const bool is_text = current->type == CruiserType::Text;
    if (!is_text && count_selected_layers(document) > 1) // the handles do not show
        return -1;
    const std::optional<transform_quad> frame =
        is_text ? std::optional(quad_init_from_rect(get_layer_bounds(*current))) : reference_frame(*current);
    return frame ? handle_at(document, *frame, place) : -1;
}

} // namespace

int16_t transform_handle_cursor(const canvas& document, Point place, bool command)
{
    const int handle = handle_of_current_layer(document, place);
    return handle < 0 ? 0 : kind_of_drag(handle, command).cursor;
}

bool transform_handle_mouse_down(canvas& document, const EventRecord& press)
{
    Point place = press.where;
    GlobalToLocal(&place);
    const int handle = handle_of_current_layer(document, place);
    if (handle < 0)
        return false;
    cruiser* const current = document.current_layer;
    if (current->type == CruiserType::Text)
        drag_text(document, static_cast<text_cruiser&>(*current), handle, press);
    else
        drag_reference_layer(document, static_cast<layer&>(*current), handle, press);
    return true;
}
