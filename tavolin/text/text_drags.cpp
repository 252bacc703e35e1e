#include "tavolin/text/text_drags.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/press.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_masks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_undo.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/position_readouts.h"

#include <cstdlib>
#include <numbers>
#include <optional>

namespace
{

constexpr double full_turn = 2 * std::numbers::pi;
constexpr int handle_reach = 10; // window pixels at scale 1
constexpr int16_t curve_point_step = 12;

enum DragCursor : int16_t { kSkewUpright = 122, kSkewLevel = 123, kRotate = 217 };

struct ScaleHandle {
    int side_h, side_v; // -1 left or top, 0 the middle, 1 right or bottom
    int16_t cursor;
};
constexpr ScaleHandle scale_handles[] = {
    {-1, 1, 120}, {-1, 0, 118}, {-1, -1, 117}, {0, -1, 119}, {1, -1, 116}, {1, 0, 118}, {1, 1, 121}, {0, 1, 119},
};

// A place of the text's rectangle, by its sides.
PlanePoint place_on(const TextRect& area, int side_h, int side_v)
{
    const PlanePoint middle = area.Middle();
    return {side_h < 0   ? area.left
            : side_h > 0 ? area.right
                         : middle.x,
            side_v < 0   ? area.top
            : side_v > 0 ? area.bottom
                         : middle.y};
}

Point window_place(const text_cruiser& layer, const EventRecord& press)
{
    const CurrentPort port(layer.text->document->window);
    Point place = press.where;
    GlobalToLocal(&place);
    return place;
}

PlanePoint document_place(const text_cruiser& layer, Point in_window)
{
    canvas& document = *layer.text->document;
    return in_pixels(snap_point_to_guides(&document, in_window));
}

// Tells `move` every new place of the pointer, until the release. It answers whether it changed anything.
template <class Move>
bool follow_pointer(text_cruiser& layer, Point pressed, const Move& move)
{
    const CurrentPort port(layer.text->document->window);
    Point pointer = pressed;
    Press press = {pressed};
    bool changed = false;
    while (wait_click_or_drag(pointer) == MouseWait::Moved) {
        if (!press.Moves(pointer))
            continue;
        const TextRedraw redraw(*layer.text);
        changed |= move(pointer);
        update_layer_position_readout(true);
    }
    return changed;
}

// The same with its place in the document.
template <class Move>
bool follow_drag(text_cruiser& layer, Point pressed, const Move& move)
{
    return follow_pointer(layer, pressed, [&](Point pointer) { return move(document_place(layer, pointer)); });
}

float wrapped_angle(double angle)
{
    angle = std::fmod(angle, full_turn);
    return float(angle < 0 ? angle + full_turn : angle);
}

// The size of a text as its width and height.
struct LetterSize {
    double width, height;

    explicit LetterSize(const LetterStyle& style)
        : width(double(style.ratio) * style.point_size), height((1 - double(style.ratio)) * style.point_size)
    {
    }
    LetterSize(double w, double h) : width(w), height(h) {}

    bool IsUsable() const { return width != 0 && height != 0 && std::abs(width + height) > 1e-3; }
    void ApplyTo(LetterStyle& style) const
    {
        style.point_size = float(width + height);
        style.ratio = float(width / (width + height));
    }
};

// What the handles of its frame do to a text, and to its mask.
class FrameDrag
{
public:
    explicit FrameDrag(text_cruiser& layer) : m_layer(layer), m_mask(layer) {}

    void Change(const LetterStyle& style, PlanePoint origin)
    {
        set_text_style(*m_layer.text, style);
        move_text_to(*m_layer.text, origin);
        m_mask.Follow();
        show_text_controls();
    }
    bool Finish(bool changed)
    {
        if (!changed)
            return false;
        m_mask.Keep();
        record_text_parameter_change(m_layer, TextChangeBy::Handles);
        if (m_layer.text->style.curve_mode != CurveMode::Straight)
            record_text_curve_change(m_layer);
        show_text_controls();
        return true;
    }

private:
    text_cruiser& m_layer;
    ReshapedTextMask m_mask;
};

void make_undo_step(text_cruiser& layer, int16_t name, void (*save)(text_cruiser&))
{
    prepare_undo_layers(name, layer.text->document);
    save(layer);
}

void finish_curve_change(DocumentChange& change, const text_cruiser& layer)
{
    change.IsDrawn();
    change.Finish();
    record_text_curve_change(layer);
}

int curve_handle_at(const text_block& text, PlanePoint place)
{
    return text.curve.FindHandleAt(place, theme::scaled(handle_reach) * view_pixel(text));
}

// Shift keeps both arms of a joint alike; Command or Control, pressed or let go, makes a corner of it or a smooth
// joint.
bool drag_curve_handle(text_cruiser& layer, Point pressed, int handle, bool has_undo_step)
{
    text_block& text = *layer.text;
    bool held = current_modifiers() & (cmdKey | controlKey);
    const bool changed = follow_drag(layer, pressed, [&](PlanePoint place) {
        if (!std::exchange(has_undo_step, true))
            make_undo_step(layer, int16_t(TextOpcode::Curve), undo_entry_save_text_content);
        const uint16_t keys = current_modifiers() & (cmdKey | controlKey | shiftKey);
        const bool holds = keys == cmdKey || keys == controlKey;
        text.curve.MoveHandleTo(handle, place, {keys == shiftKey, holds != std::exchange(held, holds)});
        lay_text_out(text);
        return true;
    });
    return changed;
}

} // namespace

bool rotate_text_drag(text_cruiser& layer, const EventRecord& press)
{
    text_block& text = *layer.text;
    const Point pressed = window_place(layer, press);
    const PlanePoint centre = layer_rect(layer).Middle();
    const auto angle_at = [&](PlanePoint place) { return std::atan2(centre.y - place.y, place.x - centre.x); };
    const double start_angle = text.style.angle - angle_at(document_place(layer, pressed));
    FrameDrag drag(layer);
    set_cursor(kRotate);
    const bool changed = follow_drag(layer, pressed, [&](PlanePoint place) {
        const uint16_t keys = current_modifiers() & (cmdKey | controlKey | shiftKey);
        double angle = start_angle + angle_at(place);
        if (keys & shiftKey)
            angle = std::round(angle / (std::numbers::pi / 4)) * (std::numbers::pi / 4);
        const double by = angle - text.style.angle;
        const PlanePoint origin = centre + (text.curve.Origin() - centre).Turned(by);
        if (text.style.curve_mode != CurveMode::Straight && keys != shiftKey)
            text.curve.RotateCurve(by);
        LetterStyle style = text.style;
        style.angle = wrapped_angle(angle);
        drag.Change(style, origin);
        return true;
    });
    return drag.Finish(changed);
}

bool scale_text_drag(text_cruiser& layer, const EventRecord& press, int handle)
{
    if (handle < 0 || handle >= int(std::size(scale_handles)))
        return false;
    const ScaleHandle& dragged = scale_handles[handle];
    text_block& text = *layer.text;
    const TextRect area = layer_rect(layer), letters = text.outline_bounds.IsEmpty() ? area : text.outline_bounds;
    const PlanePoint anchor = place_on(letters, -dragged.side_h, -dragged.side_v);
    const PlanePoint handle_place = place_on(area, dragged.side_h, dragged.side_v);
    const PlanePoint grabbed = place_on(letters, dragged.side_h, dragged.side_v), rim = handle_place - grabbed;
    const Point pressed = window_place(layer, press);
    const HeldHandle held(*text.document, {to_fixed(handle_place.x), to_fixed(handle_place.y)}, pressed);
    const PlanePoint start = grabbed - anchor, origin = text.curve.Origin() - anchor;
    const LetterStyle style_before = text.style;
    const DTCurveTransformation curve_before = text.curve;
    const bool keeps_shape = current_modifiers() & shiftKey && dragged.side_h && dragged.side_v;
    FrameDrag drag(layer);
    set_cursor(dragged.cursor);
    const bool changed = follow_pointer(layer, pressed, [&](Point pointer) {
        const PlanePoint now = in_pixels(held.PlaceAt(pointer)) - rim - anchor;
        double x = dragged.side_h && start.x != 0 ? now.x / start.x : 1;
        double y = dragged.side_v && start.y != 0 ? now.y / start.y : 1;
        if (keeps_shape) {
            const double both = area.right - area.left >= area.bottom - area.top ? std::abs(x) : std::abs(y);
            x = std::copysign(both, x);
            y = std::copysign(both, y);
        }
        const LetterSize before(style_before), size(before.width * x, before.height * y);
        if (!size.IsUsable())
            return false;
        LetterStyle style = style_before;
        size.ApplyTo(style);
        text.curve = curve_before;
        if (x > 0 && y > 0 && style.curve_mode != CurveMode::Straight) // mirrored letters stay on the curve that was
            text.curve.ScaleCurve(x, y);
        drag.Change(style, anchor + PlanePoint{origin.x * x, origin.y * y});
        return true;
    });
    return drag.Finish(changed);
}

bool skew_text_drag(text_cruiser& layer, const EventRecord& press, int handle)
{
    if (handle < 0 || handle >= int(std::size(scale_handles)) || handle % 2 == 0)
        return false;
    const ScaleHandle& dragged = scale_handles[handle];
    const bool level = dragged.side_h != 0; // of the left or the right side
    text_block& text = *layer.text;
    const PlanePoint anchor = place_on(layer_rect(layer), -dragged.side_h, -dragged.side_v);
    const Point pressed = window_place(layer, press);
    const PlanePoint pressed_at = document_place(layer, pressed), start = pressed_at - anchor;
    const PlanePoint origin = text.curve.Origin();
    const LetterStyle style_before = text.style;
    const double along = level ? start.x : start.y;
    if (along == 0)
        return false;
    const double part = (level ? origin.x - anchor.x : origin.y - anchor.y) / along;
    FrameDrag drag(layer);
    set_cursor(level ? kSkewLevel : kSkewUpright);
    const bool changed = follow_drag(layer, pressed, [&](PlanePoint place) {
        const PlanePoint now = place - anchor;
        const LetterSize before(style_before);
        LetterStyle style = style_before;
        LetterSize size = before;
        if (level) {
            if (now.Length() == 0)
                return false;
            const PlanePoint u = now.Unit(), v = start.Unit();
            const double s = cross(u, v), c = dot(u, v);
            if (c == 0)
                return false;
            style.angle = wrapped_angle(style_before.angle + std::asin(std::clamp(s, -1.0, 1.0)));
            style.slant = float(style_before.slant - s / c);
            size = {before.width * now.Length() / start.Length(), before.height * c};
        } else {
            style.slant = float(style_before.slant + (now.x - start.x) / start.y);
            size = {before.width, before.height * now.y / start.y};
        }
        if (!size.IsUsable())
            return false;
        size.ApplyTo(style);
        drag.Change(style, origin + (place - pressed_at) * part);
        return true;
    });
    return drag.Finish(changed);
}

void drag_text_shadow(text_cruiser& layer, const EventRecord& press)
{
    text_block& text = *layer.text;
    const Point pressed = window_place(layer, press);
    const PlanePoint start = document_place(layer, pressed);
    const LetterStyle style_before = text.style;
    DocumentChange change(*text.document);
    bool has_undo_step = false;
    const bool changed = follow_drag(layer, pressed, [&](PlanePoint place) {
        if (!std::exchange(has_undo_step, true))
            make_undo_step(layer, int16_t(TextOpcode::Parameters), undo_entry_save_text_style);
        LetterStyle style = text.style;
        style.shadow_x = float(style_before.shadow_x + place.x - start.x);
        style.shadow_y = float(style_before.shadow_y + place.y - start.y);
        return set_text_style(text, style);
    });
    if (!changed)
        return;
    change.IsDrawn();
    change.Finish();
    record_text_parameter_change(layer);
    show_text_controls();
}

bool drag_text_curve(text_cruiser& layer, const EventRecord& press)
{
    text_block& text = *layer.text;
    DocumentChange change(*text.document);
    const Point pressed = window_place(layer, press);
    const PlanePoint start = document_place(layer, pressed);
    const int handle = curve_handle_at(text, start);
    if (handle >= 0 && text.style.curve_mode != CurveMode::Straight) {
        if (handle <= int(text.curve.Nodes().size())) {
            const TextRedraw redraw(text);
            text.curve.SelectCurveNode(handle);
        }
        if (drag_curve_handle(layer, pressed, handle, false))
            finish_curve_change(change, layer);
        return true;
    }
    if (!(press.modifiers & (cmdKey | controlKey)) || !text_contains_point(text, start))
        return false;
    const PlanePoint origin = text.curve.Origin();
    bool has_undo_step = false;
    const bool changed = follow_drag(layer, pressed, [&](PlanePoint place) {
        if (!std::exchange(has_undo_step, true))
            make_undo_step(layer, int16_t(TextOpcode::Curve), undo_entry_save_text_content);
        move_text_to(text, origin + place - start);
        return true;
    });
    if (changed)
        finish_curve_change(change, layer);
    return true;
}

bool add_curve_point_and_drag(text_cruiser& layer, const EventRecord& press)
{
    text_block& text = *layer.text;
    const Point pressed = window_place(layer, press);
    const PlanePoint place = document_place(layer, pressed);
    if (text.style.curve_mode == CurveMode::Straight || curve_handle_at(text, place) >= 0)
        return false;
    DocumentChange change(*text.document);
    make_undo_step(layer, curve_point_step, undo_entry_save_text_content);
    int added;
    {
        const TextRedraw redraw(text);
        added = text.curve.InsertCurvePoint(place, theme::scaled(handle_reach) * view_pixel(text));
        text.curve.SelectCurveNode(added);
        lay_text_out(text);
    }
    drag_curve_handle(layer, pressed, added, true);
    finish_curve_change(change, layer);
    return true;
}

bool delete_curve_point_at(text_cruiser& layer, const EventRecord& press)
{
    text_block& text = *layer.text;
    const int handle = curve_handle_at(text, document_place(layer, window_place(layer, press)));
    if (text.style.curve_mode == CurveMode::Straight || handle < 0 || handle > int(text.curve.Nodes().size()) ||
        text.curve.Nodes().empty())
        return false;
    DocumentChange change(*text.document);
    make_undo_step(layer, curve_point_step, undo_entry_save_text_content);
    {
        const TextRedraw redraw(text);
        text.curve.DeleteCurvePoint(handle);
        lay_text_out(text);
    }
    finish_curve_change(change, layer);
    return true;
}

bool text_curve_click(const canvas& document, ToolKind tool, const EventRecord& press)
{
    text_cruiser* const layer = current_text_layer(&document);
    if (!layer || !layer->selected || text_is_locked(*layer))
        return false;
    switch (tool) {
    case ToolKind::AddPoint:
        return add_curve_point_and_drag(*layer, press);
    case ToolKind::RemovePoint:
        return delete_curve_point_at(*layer, press);
    case ToolKind::ShapeSelection:
        return drag_text_curve(*layer, press);
    default:
        return false;
    }
}
