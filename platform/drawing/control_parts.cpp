#include "platform/drawing/control_parts.h"

#include "platform/screen/clock.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cmath>

namespace
{
FRect frect(const RECT& rect)
{
    return {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)};
}

// The middle of the outermost pixels, where a line of one pixel has to run.
FRect outline(const RECT& rect, float inset = 0.5f)
{
    return {rect.left + inset, rect.top + inset, rect.right - rect.left - 2 * inset,
            rect.bottom - rect.top - 2 * inset};
}

float corner()
{
    return float(theme::scaled(theme::corner_radius));
}

float line_width()
{
    return float(std::max(1, int(theme::scale())));
}

NativeFont font_for(int height)
{
    NativeFont font;
    font.size =
        float(height < theme::scaled(16) ? theme::scaled(theme::small_text_size) : theme::scaled(theme::text_size));
    return font;
}

// Choices are texts of the painter's, too: an "&" marks no key there.
void draw_label(Graphics& graphics, const FRect& place, const std::wstring& text, uint32_t colour, Align align,
                bool mnemonic = true)
{
    graphics.SetFont(font_for(int(place.height)));
    if (float(graphics.MeasureString(text, 0, mnemonic).cx) > place.width) // rather small than cut
        graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    graphics.DrawString(text, place, colour, {align, Align::Centre, false, true, mnemonic});
}

void draw_box(Graphics& graphics, const RECT& rect, float radius, const Fill& ground, uint32_t border)
{
    if (rect.right - rect.left < 2 || rect.bottom - rect.top < 2)
        return;
    const float line = line_width();
    const Path shape = Path().RoundRectangle(outline(rect, line / 2), radius);
    graphics.FillPath(shape, ground);
    graphics.StrokePath(shape, {border, line, false, {}});
}

uint32_t button_ground(const PartState& state)
{
    if (state.disabled)
        return theme::button_disabled;
    if (state.pressed)
        return state.is_default ? theme::accent_pressed : theme::button_pressed;
    if (state.is_default)
        return theme::accent;
    return state.hot ? theme::button_hot : theme::button;
}

uint32_t ink(const PartState& state)
{
    return state.disabled ? theme::disabled_text : theme::text;
}

RECT glyph_box(const RECT& rect)
{
    const int size = std::min(theme::scaled(theme::check_size), int(rect.bottom - rect.top));
    const int top = rect.top + (rect.bottom - rect.top - size) / 2;
    return {rect.left, top, rect.left + size, top + size};
}

void draw_glyph_label(Graphics& graphics, const RECT& rect, const RECT& box, const std::wstring& title,
                      const PartState& state)
{
    const int left = box.right + theme::scaled(theme::padding);
    const RECT place{left, rect.top, rect.right, rect.bottom};
    draw_label(graphics, frect(place), title, ink(state), Align::Near);
    if (state.focused && !title.empty()) {
        const int width = std::min<int>(graphics.MeasureString(title, 0, true).cx, place.right - place.left);
        draw_focus_ring(graphics, {left - 3, rect.top, left + width + 3, rect.bottom});
    }
}
} // namespace

void draw_button_frame(Graphics& graphics, const RECT& rect, const PartState& state)
{
    const uint32_t border = state.disabled               ? theme::soft_border
                            : state.is_default           ? theme::accent_pressed
                            : state.focused || state.hot ? theme::accent
                                                         : theme::border;
    draw_box(graphics, rect, corner(), button_ground(state), border);
}

void draw_push_button(Graphics& graphics, const RECT& rect, const std::wstring& title, const PartState& state)
{
    draw_button_frame(graphics, rect, state);
    const uint32_t colour = state.is_default && !state.disabled ? theme::accent_text : ink(state);
    const int room = theme::scaled(3);
    draw_label(graphics, frect({rect.left + room, rect.top, rect.right - room, rect.bottom}), title, colour,
               Align::Centre);
    if (state.focused && !state.disabled)
        graphics.StrokePath(Path().RoundRectangle(outline(rect, 2.5f), corner() - 1),
                            {state.is_default ? 0xB0FFFFFF : 0xFF000000 | (theme::accent & 0xFFFFFF), 1, false, {}});
}

void draw_check_glyph(Graphics& graphics, const RECT& box, const PartState& state)
{
    const bool lit = state.checked && !state.disabled;
    const uint32_t ground = lit              ? (state.pressed ? theme::accent_pressed : theme::accent)
                            : state.disabled ? theme::button_disabled
                            : state.pressed  ? theme::button_pressed
                                             : theme::field;
    draw_box(graphics, box, corner() - 1, ground,
             state.disabled     ? theme::soft_border
             : lit || state.hot ? theme::accent_pressed
                                : theme::border);
    if (state.checked)
        draw_tick(graphics, box, lit ? theme::accent_text : theme::disabled_text);
}

void draw_radio_glyph(Graphics& graphics, const RECT& box, const PartState& state)
{
    const bool lit = state.checked && !state.disabled;
    const float line = line_width();
    const FRect circle = outline(box, line / 2);
    graphics.FillPath(Path().Ellipse(circle), lit              ? theme::accent
                                              : state.disabled ? theme::button_disabled
                                              : state.pressed  ? theme::button_pressed
                                                               : theme::field);
    graphics.StrokePath(Path().Ellipse(circle), {state.disabled     ? theme::soft_border
                                                 : lit || state.hot ? theme::accent_pressed
                                                                    : theme::border,
                                                 line,
                                                 false,
                                                 {}});
    if (state.checked) {
        const float inset = circle.width * 0.31f;
        graphics.FillPath(
            Path().Ellipse({circle.x + inset, circle.y + inset, circle.width - 2 * inset, circle.height - 2 * inset}),
            lit ? theme::accent_text : theme::disabled_text);
    }
}

void draw_check_box(Graphics& graphics, const RECT& rect, const std::wstring& title, const PartState& state)
{
    const RECT box = glyph_box(rect);
    draw_check_glyph(graphics, box, state);
    draw_glyph_label(graphics, rect, box, title, state);
}

void draw_radio_button(Graphics& graphics, const RECT& rect, const std::wstring& title, const PartState& state)
{
    const RECT box = glyph_box(rect);
    draw_radio_glyph(graphics, box, state);
    draw_glyph_label(graphics, rect, box, title, state);
}

void draw_pop_up(Graphics& graphics, const RECT& rect, const std::wstring& choice, const PartState& state)
{
    draw_button_frame(graphics, rect, state);
    const int arrow = std::min(theme::scaled(16), int(rect.right - rect.left));
    const RECT box{rect.right - arrow - theme::scaled(2), rect.top, rect.right - theme::scaled(2), rect.bottom};
    draw_arrow(graphics, box, Direction::Down, ink(state));
    const int left = rect.left + theme::scaled(theme::padding);
    if (box.left > left)
        draw_label(graphics, frect({left, rect.top, box.left, rect.bottom}), choice, ink(state), Align::Near, false);
}

void draw_field(Graphics& graphics, const RECT& rect, const PartState& state)
{
    draw_box(graphics, rect, corner() - 1, state.disabled ? theme::button_disabled : theme::field,
             state.disabled  ? theme::soft_border
             : state.focused ? theme::accent
                             : theme::border);
}

void draw_group_frame(Graphics& graphics, const RECT& rect, const std::wstring& title)
{
    graphics.SetFont(font_for(theme::scaled(20)));
    const SIZE size = title.empty() ? SIZE{} : graphics.MeasureString(title, 0, true);
    const RECT frame{rect.left, rect.top + size.cy / 2, rect.right, rect.bottom};
    const int left = rect.left + theme::scaled(8), room = theme::scaled(4);
    graphics.Save();
    if (!title.empty()) {
        NativeRegion around(rect);
        around.Subtract(NativeRegion({left - room, rect.top, left + size.cx + room, rect.top + size.cy}));
        graphics.Clip(around);
    }
    graphics.StrokePath(Path().RoundRectangle(outline(frame), corner()), {theme::soft_border, 1, false, {}});
    graphics.Restore();
    graphics.DrawString(title, {float(left), float(rect.top), float(size.cx), float(size.cy)}, theme::text,
                        {Align::Near, Align::Near, false, false, true});
}

void draw_focus_ring(Graphics& graphics, const RECT& rect)
{
    graphics.StrokePath(Path().RoundRectangle(outline(rect), corner()), {theme::accent, 1, false, {}});
}

void draw_size_grip(Graphics& graphics, const RECT& rect)
{
    const float step = float(theme::scaled(4));
    for (int i = 1; i <= 3; ++i)
        graphics.Line(rect.right - i * step, rect.bottom - 1.f, rect.right - 1.f, rect.bottom - i * step,
                      {theme::border, 1.2f, true, {}});
}

void draw_arrow(Graphics& graphics, const RECT& box, Direction direction, uint32_t colour)
{
    const float size = std::min({float(box.right - box.left), float(box.bottom - box.top), 16 * float(theme::scale())});
    const float x = (box.left + box.right) / 2.f, y = (box.top + box.bottom) / 2.f;
    const float long_side = size * 0.22f, short_side = size * 0.12f;
    const float along = direction == Direction::Down || direction == Direction::Right ? short_side : -short_side;
    Path path;
    if (direction == Direction::Up || direction == Direction::Down)
        path.MoveTo(x - long_side, y - along).LineTo(x, y + along).LineTo(x + long_side, y - along);
    else
        path.MoveTo(x - along, y - long_side).LineTo(x + along, y).LineTo(x - along, y + long_side);
    graphics.StrokePath(path, {colour, 1.5f * float(theme::scale()), true, {}});
}

void draw_close_glyph(Graphics& graphics, const RECT& box, uint32_t colour)
{
    const float reach = float(theme::scaled(4));
    const float x = float(box.left + box.right) / 2, y = float(box.top + box.bottom) / 2;
    const Stroke stroke{colour, 1.5f * float(theme::scale()), true, {}};
    graphics.Line(x - reach, y - reach, x + reach, y + reach, stroke);
    graphics.Line(x - reach, y + reach, x + reach, y - reach, stroke);
}

void draw_tick(Graphics& graphics, const RECT& box, uint32_t colour)
{
    const FRect place = frect(box);
    const auto point_x = [&](float share) { return place.x + share * place.width; };
    const auto point_y = [&](float share) { return place.y + share * place.height; };
    graphics.StrokePath(Path()
                            .MoveTo(point_x(0.26f), point_y(0.52f))
                            .LineTo(point_x(0.43f), point_y(0.69f))
                            .LineTo(point_x(0.75f), point_y(0.31f)),
                        {colour, place.height * 0.13f, true, {}});
}

// Scroll bars

namespace
{
// One side of a bar, measured along it.
struct Span {
    int start, end;
};

bool stands(const RECT& rect)
{
    return rect.bottom - rect.top >= rect.right - rect.left;
}

RECT across(const RECT& rect, Span span)
{
    return stands(rect) ? RECT{rect.left, span.start, rect.right, span.end}
                        : RECT{span.start, rect.top, span.end, rect.bottom};
}

struct BarLayout {
    Span back, track, thumb, forward;
};

BarLayout bar_layout(const RECT& rect, const ScrollBarState& state)
{
    const int start = stands(rect) ? rect.top : rect.left, end = stands(rect) ? rect.bottom : rect.right;
    const int thickness = stands(rect) ? rect.right - rect.left : rect.bottom - rect.top;
    const int button = std::min(thickness, (end - start) / 2);
    const Span track{start + button, end - button};
    const int64_t length = track.end - track.start, range = int64_t(state.maximum) - state.minimum;
    BarLayout layout{{start, track.start}, track, {track.start, track.start}, {track.end, end}};
    if (range <= 0 || state.disabled || length < thickness)
        return layout;
    const int64_t share = state.page > 0 ? length * state.page / (range + state.page) : thickness;
    const int64_t size = std::clamp<int64_t>(share, std::min<int64_t>(thickness, length), length);
    const int64_t position = std::clamp<int64_t>(int64_t(state.position) - state.minimum, 0, range);
    const int thumb = track.start + int((position * (length - size) + range / 2) / range);
    layout.thumb = {thumb, thumb + int(size)};
    return layout;
}
} // namespace

RECT scroll_thumb(const RECT& rect, const ScrollBarState& state)
{
    return across(rect, bar_layout(rect, state).thumb);
}

ScrollBarState::Part scroll_part(const RECT& rect, const ScrollBarState& state, POINT point)
{
    using Part = ScrollBarState::Part;
    if (state.disabled || state.maximum <= state.minimum || !contains(rect, point))
        return Part::None;
    const BarLayout layout = bar_layout(rect, state);
    const int at = stands(rect) ? point.y : point.x;
    if (at < layout.back.end)
        return Part::Back;
    if (at >= layout.forward.start)
        return Part::Forward;
    if (at < layout.thumb.start)
        return Part::PageBack;
    return at < layout.thumb.end ? Part::Thumb : Part::PageForward;
}

int32_t scroll_position(const RECT& rect, const ScrollBarState& state, int thumb_start)
{
    const BarLayout layout = bar_layout(rect, state);
    const int64_t room = (layout.track.end - layout.track.start) - (layout.thumb.end - layout.thumb.start);
    const int64_t range = int64_t(state.maximum) - state.minimum;
    if (room <= 0 || range <= 0)
        return state.minimum;
    const int64_t moved = std::clamp<int64_t>(thumb_start - layout.track.start, 0, room);
    return int32_t(state.minimum + (moved * range + room / 2) / room);
}

void draw_scroll_bar(Graphics& graphics, const RECT& rect, const ScrollBarState& state)
{
    using Part = ScrollBarState::Part;
    const bool idle = state.disabled || state.maximum <= state.minimum;
    const BarLayout layout = bar_layout(rect, state);
    graphics.FillRect(rect, idle ? theme::face : theme::trough);
    const auto arrow = [&](Span span, Part part, Direction direction) {
        if (state.active == part)
            graphics.FillRect(across(rect, span), theme::thumb);
        draw_arrow(graphics, across(rect, span), direction, idle ? theme::disabled_text : theme::text);
    };
    arrow(layout.back, Part::Back, stands(rect) ? Direction::Up : Direction::Left);
    arrow(layout.forward, Part::Forward, stands(rect) ? Direction::Down : Direction::Right);
    if (layout.thumb.end > layout.thumb.start) {
        const FRect thumb = outline(across(rect, layout.thumb), float(theme::scaled(3)));
        graphics.FillPath(Path().RoundRectangle(thumb, std::min(thumb.width, thumb.height) / 2),
                          state.active == Part::Thumb ? theme::thumb_hot : theme::thumb);
    }
}

void draw_slider(Graphics& graphics, const RECT& rect, const SliderState& state)
{
    const FRect place = frect(rect);
    const float knob = float(theme::scaled(12)), groove = float(theme::scaled(4));
    const float share = std::clamp(state.position, 0.f, 1.f);
    const auto part = [&](float from, float to, float thickness) -> FRect {
        if (state.vertical)
            return {place.x + (place.width - thickness) / 2, from, thickness, to - from};
        return {from, place.y + (place.height - thickness) / 2, to - from, thickness};
    };
    const float start = (state.vertical ? place.y : place.x) + knob / 2;
    const float length = (state.vertical ? place.height : place.width) - knob;
    const float at = start + length * (state.vertical ? 1 - share : share);
    graphics.FillPath(Path().RoundRectangle(part(start, start + length, groove), groove / 2),
                      state.disabled ? theme::soft_border : theme::thumb);
    if (!state.disabled)
        graphics.FillPath(Path().RoundRectangle(
                              state.vertical ? part(at, start + length, groove) : part(start, at, groove), groove / 2),
                          theme::accent);
    const Path circle = Path().Ellipse(part(at - knob / 2 + 0.5f, at + knob / 2 - 0.5f, knob - 1));
    graphics.FillPath(circle, state.disabled  ? theme::button_disabled
                              : state.pressed ? theme::button_pressed
                                              : theme::button_hot);
    graphics.StrokePath(circle, {state.disabled  ? theme::soft_border
                                 : state.focused ? theme::accent
                                                 : theme::border,
                                 line_width(),
                                 false,
                                 {}});
}

KnobDrag::KnobDrag(float position, float press, float length, float half_knob)
    : m_length(std::max(length, 1.f)),
      m_knob(std::clamp(position, 0.f, 1.f) * m_length),
      m_press(press),
      m_pressed_at(clock_milliseconds()),
      m_is_held(std::abs(press - m_knob) <= half_knob)
{
}

std::optional<float> KnobDrag::PositionAt(float pointer)
{
    constexpr uint64_t longest_click = 200;
    const float inside = std::clamp(pointer, 0.f, m_length);
    if (!m_is_held)
        return inside / m_length;
    m_moves |= !still_clicks(int(pointer - m_press), 0) || clock_milliseconds() - m_pressed_at > longest_click;
    if (!m_moves || pointer == m_press)
        return {};
    const float press = std::clamp(m_press, 0.f, m_length); // half of the knob may lie beyond the track
    if (pointer < m_press)
        return press > 0 ? m_knob * inside / press / m_length : 0;
    return press < m_length ? 1 - (m_length - m_knob) * (m_length - inside) / (m_length - press) / m_length : 1;
}

void draw_item(Graphics& graphics, const RECT& rect, const std::wstring& text, const std::wstring& shortcut,
               bool chosen, bool disabled)
{
    if (chosen && !disabled)
        graphics.FillRect(rect, theme::accent);
    const uint32_t colour = disabled ? theme::disabled_text : chosen ? theme::accent_text : theme::text;
    const int padding = theme::scaled(theme::padding);
    RECT place{rect.left + padding, rect.top, rect.right - padding, rect.bottom};
    if (!shortcut.empty()) {
        graphics.SetFont(font_for(theme::scaled(20)));
        const int width = graphics.MeasureString(shortcut).cx;
        graphics.DrawString(shortcut, frect({place.right - width, place.top, place.right, place.bottom}), colour,
                            {Align::Near, Align::Centre, false, false, false});
        place.right -= width + padding;
    }
    draw_label(graphics, frect(place), text, colour, Align::Near);
}
