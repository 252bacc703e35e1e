#pragma once

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"

#include <optional>
#include <string>

// How controls look, wherever they stand: native ones, those of dialogs, menus and lists draw themselves with these.

struct PartState {
    bool disabled = false;
    bool pressed = false;
    bool hot = false;
    bool checked = false;
    bool focused = false;
    bool is_default = false; // the button that Return presses
};

void draw_push_button(Graphics& graphics, const RECT& rect, const std::wstring& title, const PartState& state);
void draw_button_frame(Graphics& graphics, const RECT& rect, const PartState& state);
void draw_check_box(Graphics& graphics, const RECT& rect, const std::wstring& title, const PartState& state);
void draw_radio_button(Graphics& graphics, const RECT& rect, const std::wstring& title, const PartState& state);
void draw_check_glyph(Graphics& graphics, const RECT& box, const PartState& state);
void draw_radio_glyph(Graphics& graphics, const RECT& box, const PartState& state);
void draw_pop_up(Graphics& graphics, const RECT& rect, const std::wstring& choice, const PartState& state);
void draw_field(Graphics& graphics, const RECT& rect, const PartState& state); // border and ground of an edit field
void draw_group_frame(Graphics& graphics, const RECT& rect, const std::wstring& title);
void draw_focus_ring(Graphics& graphics, const RECT& rect);
void draw_size_grip(Graphics& graphics, const RECT& rect);

enum class Direction : uint8_t { Up, Down, Left, Right };
void draw_arrow(Graphics& graphics, const RECT& box, Direction direction, uint32_t colour);
void draw_tick(Graphics& graphics, const RECT& box, uint32_t colour);
void draw_close_glyph(Graphics& graphics, const RECT& box, uint32_t colour);

// A scroll bar along the longer side of its rectangle: an arrow at each end, the thumb between them. Positions run from
// `minimum` to `maximum`; `page` is how much is seen at once, 0 when unknown.
struct ScrollBarState {
    enum class Part : uint8_t { None, Back, Forward, PageBack, PageForward, Thumb };

    int32_t minimum = 0, maximum = 0, position = 0, page = 0;
    bool disabled = false;
    Part active = Part::None; // pressed
};
void draw_scroll_bar(Graphics& graphics, const RECT& rect, const ScrollBarState& state);
RECT scroll_thumb(const RECT& rect, const ScrollBarState& state);
ScrollBarState::Part scroll_part(const RECT& rect, const ScrollBarState& state, POINT point);
int32_t scroll_position(const RECT& rect, const ScrollBarState& state, int thumb_start); // of a thumb dragged there

struct SliderState {
    float position = 0; // 0 to 1
    bool vertical = false;
    bool disabled = false, pressed = false, focused = false;
};
void draw_slider(Graphics& graphics, const RECT& rect, const SliderState& state);

// How a slider's knob follows the pointer, in pixels from where its middle is at position 0. One that is taken hold of
// stays until the pointer moves along the slider, farther or longer than a click slips, and reaches both ends together
// with it. From farther away than half a knob it jumps to the pointer.
class KnobDrag
{
public:
    KnobDrag() = default;
    KnobDrag(float position, float press, float length, float half_knob);

    std::optional<float> PositionAt(float pointer); // 0 to 1; nothing: where it was before the press

private:
    float m_length = 1, m_knob = 0, m_press = 0;
    uint64_t m_pressed_at = 0; // in milliseconds
    bool m_is_held = false, m_moves = false;
};

// One line of a menu or list; `shortcut` stands at the right.
void draw_item(Graphics& graphics, const RECT& rect, const std::wstring& text, const std::wstring& shortcut,
               bool chosen, bool disabled);
