#include "tavolin/shapes/shape_transforms.h"

#include "bristlon/shared/fixed_math.h"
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
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/reshaped_masks.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/upcalls/layer_marks.h"
#include "tavolin/upcalls/position_readouts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <optional>

namespace
{

enum ShapeHandle : int {
    kBottomLeft = 0,
    kLeft = 1,
    kTopLeft = 2,
    kTop = 3,
    kTopRight = 4,
    kRight = 5,
    kBottomRight = 6,
    kBottom = 7,
};

constexpr ScriptNumberField scale_fields[] = {
    {"x_apply", ScriptNumber::Short, 0, 1}, {"y_apply", ScriptNumber::Short, 0, 1}, {"x_factor", ScriptNumber::Fixed},
    {"y_factor", ScriptNumber::Fixed},      {"anchor_x", ScriptNumber::Fixed},      {"anchor_y", ScriptNumber::Fixed},
};
constexpr ScriptNumberField rotate_fields[] = {
    {"matrix_xx", ScriptNumber::Fraction}, {"matrix_xy", ScriptNumber::Fraction}, {"matrix_yx", ScriptNumber::Fraction},
    {"matrix_yy", ScriptNumber::Fraction}, {"anchor_x", ScriptNumber::Fixed},     {"anchor_y", ScriptNumber::Fixed},
};
constexpr ScriptNumberField skew_fields[] = {
    {"matrix_xx", ScriptNumber::Fixed}, {"matrix_xy", ScriptNumber::Fixed}, {"matrix_yx", ScriptNumber::Fixed},
    {"matrix_yy", ScriptNumber::Fixed}, {"anchor_x", ScriptNumber::Fixed},  {"anchor_y", ScriptNumber::Fixed},
};
constexpr NumberScriptCommand scale_record = {"adjust_shape_handles", 203, ScriptNeeds::Picture, scale_fields};
constexpr NumberScriptCommand rotate_record = {"rotate_shapes", 204, ScriptNeeds::Picture, rotate_fields};
constexpr NumberScriptCommand skew_record = {"skew_shapes", 205, ScriptNeeds::Picture, skew_fields};

// About a point that stays: x' = xx x + xy y, y' = yx x + yy y.
struct ShapeMap {
    double xx = 1, xy = 0, yx = 0, yy = 1;
    TNxPoint fixed;

    TNxPoint operator()(TNxPoint point) const
    {
        const double x = double(point.x) - fixed.x, y = double(point.y) - fixed.y;
        const auto to = [](double value) { return Fixed(std::clamp(std::round(value), -2147483647.0, 2147483647.0)); };
        return {to(fixed.x + xx * x + xy * y), to(fixed.y + yx * x + yy * y)};
    }
    bool IsSingular() const { return xx * yy == xy * yx; }

    ShapeMap InStepsOf(double step) const
    {
        const auto rounded = [step](double value) { return std::round(value / step) * step; };
        return {rounded(xx), rounded(xy), rounded(yx), rounded(yy), fixed};
    }
};

template <class Extent>
TNxRect united(const std::vector<shape*>& shapes, const Extent& extent)
{
    TNxRect all;
    all.SetInvalid();
    for (const shape* const object : shapes)
        all.Union(std::invoke(extent, *object));
    return all;
}

TNxRect extent_with_strokes(const std::vector<shape*>& shapes)
{
    return united(shapes, &shape::extent);
}

TNxRect extent_of_outlines(const std::vector<shape*>& shapes)
{
    return united(shapes, shape_extent_without_stroke);
}

Fixed middle(Fixed a, Fixed b)
{
    return Fixed((int64_t(a) + b) / 2);
}

class TransformDrag : public OutlineDrag
{
protected:
    TransformDrag(canvas& document, TNxPoint start, uint16_t undo_name)
        : OutlineDrag(document, start, undo_name),
          m_shapes(unlocked_selected_shapes(document)),
          m_box(extent_with_strokes(m_shapes)),
          m_masks(document, {m_shapes.begin(), m_shapes.end()})
    {
        for (shape* const object : m_shapes)
            Keep(*object);
        Begin();
    }

    virtual ShapeMap MapTo(TNxPoint to) const = 0;
    virtual double RecordedStep() const { return 1 / 65536.0; } // playing it has to lead to the same points

    void Change(TNxPoint to) override
    {
        const ShapeMap map = MapTo(to).InStepsOf(RecordedStep());
        if (!map.IsSingular()) // else the shape keeps the size that it had a moment ago
            m_map = map;
        for (shape* const object : m_shapes)
            change_shape_points(*object, m_map);
        m_masks.Follow(m_map);
    }
    void AddToStep() override { m_masks.Keep(); }

    const std::vector<shape*> m_shapes;
    const TNxRect m_box;
    ShapeMap m_map; // the last one

private:
    ReshapedMasks m_masks;
};

// Strokes keep their width: what is scaled are the outlines, whose opposite corner stays.
class ScaleDrag : public TransformDrag
{
public:
    ScaleDrag(canvas& document, TNxPoint start, int handle, bool proportional)
        : TransformDrag(document, start, scale_record.opcode),
          m_fixed(place_of_handle(opposite_handle(handle), extent_of_outlines(m_shapes))),
          m_across(handle != kTop && handle != kBottom),
          m_down(handle != kLeft && handle != kRight),
          m_proportional(proportional && m_across && m_down)
    {
    }

private:
    ShapeMap MapTo(TNxPoint to) const override
    {
        const auto factor = [](Fixed fixed, Fixed from, Fixed now, bool scales) {
            return scales && from != fixed ? (double(now) - fixed) / (double(from) - fixed) : 1.0;
        };
        double x = factor(m_fixed.x, m_start.x, to.x, m_across), y = factor(m_fixed.y, m_start.y, to.y, m_down);
        if (m_proportional && m_box.GetHeight() < m_box.GetWidth())
            y = std::copysign(x, y);
        else if (m_proportional)
            x = std::copysign(y, x);
        return {x, 0, 0, y, m_fixed};
    }

    void Record() const override
    {
        record_script_numbers(
            scale_record, {m_across, m_down, nearest_fixed(m_map.xx), nearest_fixed(m_map.yy), m_fixed.x, m_fixed.y});
    }

    const TNxPoint m_fixed;
    const bool m_across, m_down, m_proportional;
};

constexpr double fraction_one = 1 << 30;

class RotateDrag : public TransformDrag
{
public:
    RotateDrag(canvas& document, TNxPoint start) : TransformDrag(document, start, rotate_record.opcode) {}

private:
    ShapeMap MapTo(TNxPoint to) const override
    {
        const TNxPoint centre = {middle(m_box.left, m_box.right), middle(m_box.top, m_box.bottom)};
        const auto angle_of = [centre](TNxPoint place) {
            return std::atan2(double(place.y) - centre.y, double(place.x) - centre.x);
        };
        const double angle = angle_of(to) - angle_of(m_start), c = std::cos(angle), s = std::sin(angle);
        return {c, -s, s, c, centre};
    }

    double RecordedStep() const override { return 1 / fraction_one; }

    // The record's matrix is the other way round.
    void Record() const override
    {
        const auto fraction = [](double value) { return Fract(std::lround(value * fraction_one)); };
        record_script_numbers(rotate_record, {fraction(m_map.xx), fraction(m_map.yx), fraction(m_map.xy),
                                              fraction(m_map.yy), m_map.fixed.x, m_map.fixed.y});
    }
};

// The side follows the pointer, the opposite one stays.
class SkewDrag : public TransformDrag
{
public:
    SkewDrag(canvas& document, TNxPoint start, int side)
        : TransformDrag(document, start, skew_record.opcode), m_side(side)
    {
    }

private:
    ShapeMap MapTo(TNxPoint to) const override
    {
        const bool upright = m_side == kLeft || m_side == kRight, first = m_side == kLeft || m_side == kTop;
        const double length = (upright ? double(m_box.right) - m_box.left : double(m_box.bottom) - m_box.top);
        ShapeMap map;
        map.fixed = {m_side == kLeft ? m_box.right : m_box.left, m_side == kTop ? m_box.bottom : m_box.top};
        if (length == 0)
            return map;
        const double x = (double(to.x) - m_start.x) / length * (first ? -1 : 1);
        const double y = (double(to.y) - m_start.y) / length * (first ? -1 : 1);
        (upright ? map.xx : map.xy) += x;
        (upright ? map.yx : map.yy) += y;
        return map;
    }

    void Record() const override
    {
        record_script_numbers(skew_record, {nearest_fixed(m_map.xx), nearest_fixed(m_map.xy), nearest_fixed(m_map.yx),
                                            nearest_fixed(m_map.yy), m_map.fixed.x, m_map.fixed.y});
    }

    const int m_side;
};

// --- Playback

void map_selected_shapes(const NumberScriptCommand& record, const ShapeMap& map)
{
    canvas& document = *current_document();
    ShapeEdit edit(document, record.opcode);
    const std::vector<shape*> shapes = unlocked_selected_shapes(document);
    ReshapedMasks masks(document, {shapes.begin(), shapes.end()});
    for (shape* const object : shapes) {
        edit.Change(*object);
        change_shape_points(*object, map);
    }
    masks.Follow(map);
    masks.Keep();
}

bool script_adjust_shape_handles(const ScriptCall& call)
{
    return run_number_script_command(call, scale_record, script_adjust_shape_handles, [](ScriptNumbers v) {
        map_selected_shapes(scale_record,
                            {v[0] ? v[2] / 65536.0 : 1, 0, 0, v[1] ? v[3] / 65536.0 : 1, TNxPoint{v[4], v[5]}});
        record_script_numbers(scale_record, {v[0], v[1], v[2], v[3], v[4], v[5]});
    });
}

bool script_rotate_shapes(const ScriptCall& call)
{
    return run_number_script_command(call, rotate_record, script_rotate_shapes, [](ScriptNumbers v) {
        map_selected_shapes(rotate_record, {v[0] / fraction_one, v[2] / fraction_one, v[1] / fraction_one,
                                            v[3] / fraction_one, TNxPoint{v[4], v[5]}});
        record_script_numbers(rotate_record, {v[0], v[1], v[2], v[3], v[4], v[5]});
    });
}

bool script_skew_shapes(const ScriptCall& call)
{
    return run_number_script_command(call, skew_record, script_skew_shapes, [](ScriptNumbers v) {
        map_selected_shapes(skew_record,
                            {v[0] / 65536.0, v[1] / 65536.0, v[2] / 65536.0, v[3] / 65536.0, TNxPoint{v[4], v[5]}});
        record_script_numbers(skew_record, {v[0], v[1], v[2], v[3], v[4], v[5]});
    });
}

const ScriptCommands commands = {script_adjust_shape_handles, script_rotate_shapes, script_skew_shapes};

// --- The handles in the window

// Of the frame that the layer adjuster shows; -1: none.
int handle_at(const canvas& document, const Rect& frame, Point place)
{
    const Fixed left = frame.left * 65536, top = frame.top * 65536, right = frame.right * 65536,
                bottom = frame.bottom * 65536;
    const auto in_window = [&](Fixed x, Fixed y) { return document.PictureFixedToWindowPoint({x, y}); };
    const Point corners[] = {in_window(left, bottom), in_window(left, top), in_window(right, top),
                             in_window(right, bottom)};
    const int reach = theme::scaled(4);
    const double middle_h = (corners[0].h + corners[2].h) / 2.0, middle_v = (corners[0].v + corners[2].v) / 2.0;
    const double from_middle = std::hypot(place.h - middle_h, place.v - middle_v);
    const auto is_near = [=](int h, int v) { // what is small has room to be taken hold of, too
        return std::abs(place.h - h) <= reach && std::abs(place.v - v) <= reach &&
               std::hypot(place.h - h, place.v - v) < from_middle;
    };
    for (int corner = 0; corner < 4; ++corner)
        if (is_near(corners[corner].h, corners[corner].v))
            return 2 * corner;
    for (int side = 0; side < 4; ++side) {
        const Point a = corners[side], b = corners[(side + 1) % 4];
        if (is_near((a.h + b.h) / 2, (a.v + b.v) / 2))
            return 2 * side + 1;
    }
    return -1;
}

struct PressedHandle {
    int number;
    TNxPoint place, on_outline; // with strokes, and without
};

PressedHandle handle_of(cruiser& object, int number)
{
    std::vector<shape*> shapes;
    if (object.type == CruiserType::Shape)
        shapes = {&static_cast<shape&>(object)};
    else
        for_each_shape_in(static_cast<cruiser_group&>(object), [&](shape& member) { shapes.push_back(&member); });
    return {number, place_of_handle(number, extent_with_strokes(shapes)),
            place_of_handle(number, extent_of_outlines(shapes))};
}

std::optional<PressedHandle> handle_of_selection(canvas& document, Point place)
{
    std::optional<PressedHandle> found;
    if (!document.current_layer)
        return found;
    const auto look_at = [&](cruiser& object) {
        if (found || object.IsHidden() || object.flags & cruiser_flag::locked || !holds_only_shapes(object))
            return;
        if (const int number = handle_at(document, get_layer_bounds(object), place); number >= 0)
            found = handle_of(object, number);
    };
    for_each_selected_layer_in(document, look_at, false);
    return found;
}

// With the handles at their new places.
void show_now(canvas& document)
{
    update_layer_position_readout(true);
    redraw_layer_marks(document);
}

int16_t cursor_of_drag(int handle, bool command)
{
    constexpr int16_t size_cursors[] = {120, 118, 117, 119, 116, 118, 121, 119};
    constexpr int16_t turn = 217, upright_side = 123, level_side = 122;
    if (!command)
        return size_cursors[handle];
    return handle % 2 == 0 ? turn : handle == kLeft || handle == kRight ? upright_side : level_side;
}

} // namespace

int opposite_handle(int handle)
{
    return (handle + 4) % 8;
}

TNxPoint place_of_handle(int handle, const TNxRect& frame)
{
    const bool on_left = handle <= kTopLeft, on_right = handle >= kTopRight && handle <= kBottomRight;
    const bool on_top = handle >= kTopLeft && handle <= kTopRight;
    const bool on_bottom = handle == kBottomLeft || handle >= kBottomRight;
    return {on_left    ? frame.left
            : on_right ? frame.right
                       : middle(frame.left, frame.right),
            on_top      ? frame.top
            : on_bottom ? frame.bottom
                        : middle(frame.top, frame.bottom)};
}

std::unique_ptr<OutlineDrag> begin_handle_drag(canvas& document, TNxPoint start, int handle, uint32_t modifiers)
{
    if (!(modifiers & cmdKey))
        return std::make_unique<ScaleDrag>(document, start, handle, modifiers & shiftKey);
    if (handle % 2 == 0)
        return std::make_unique<RotateDrag>(document, start);
    return std::make_unique<SkewDrag>(document, start, handle);
}

int16_t shape_handle_cursor(canvas& document, Point place, bool command)
{
    const std::optional<PressedHandle> handle = handle_of_selection(document, place);
    return handle ? cursor_of_drag(handle->number, command) : int16_t(0);
}

bool shape_handle_mouse_down(canvas& document, const EventRecord& press)
{
    Point place = press.where;
    GlobalToLocal(&place);
    const std::optional<PressedHandle> handle = handle_of_selection(document, place);
    if (!handle)
        return false;
    const bool command = press.modifiers & cmdKey;
    set_cursor(cursor_of_drag(handle->number, command), true);
    const HeldHandle held(document, handle->place, place);
    const TNxPoint inwards = delta_between(handle->place, handle->on_outline);
    const auto dragged_to = [&](Point pointer) {
        return command ? snap_point_to_guides(&document, pointer) : moved_point(held.PlaceAt(pointer), inwards);
    };
    const TNxPoint start = command ? dragged_to(place) : handle->on_outline;
    const std::unique_ptr<OutlineDrag> drag = begin_handle_drag(document, start, handle->number, press.modifiers);
    while (wait_click_or_drag(place) == MouseWait::Moved) {
        drag->Move(dragged_to(place));
        show_now(document);
    }
    drag->End();
    return true;
}
