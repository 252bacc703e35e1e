#include "tavolin/framework/palettes/color_mixer.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/touch.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_bristles.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_panel.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/mixer_pixels.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace Framework
{

namespace
{

constexpr uint32_t white = 0xFFFFFFFF, frame = 0xFFA0A0A0;

CColorMixerPad& mixer()
{
    return CColorMixerPad::Instance();
}

} // namespace

int32_t ColorMixerControl::GetNormalWidth()
{
    return theme::scaled(100);
}

void ColorMixerControl::BindDataSource()
{
    MakeChildWindow(L"Static", WS_VISIBLE | SS_NOTIFY);
    if (GetWindow())
        RegisterTouchWindow(GetWindow(), 0);
    if (mixer().Create())
        mixer_load_saved();
    WindowElement::BindDataSource();
}

void ColorMixerControl::OnDataChanged(DataBinding::IDataSource* source)
{
    auto* const changed = dynamic_cast<DataBinding::TypedDataSource<bool>*>(source);
    if (changed && changed->GetValue()) {
        changed->SetValue(false);
        Invalidate();
    }
}

// A control that is larger than the pad shows it in its middle.
POINT ColorMixerControl::GetViewOffset()
{
    const Utility::Bounds area = GetClientRect();
    return {int32_t(std::lround((mixer_side - area.width) / 2.0)),
            int32_t(std::lround((mixer_side - area.height) / 2.0))};
}

// --- Painting on it

PenPoint ColorMixerControl::OnPad(POINT client_point, float pressure)
{
    const POINT offset = GetViewOffset();
    return {{float(client_point.x + offset.x), float(client_point.y + offset.y)}, pressure};
}

void ColorMixerControl::Pointer(int pointer, Phase phase, POINT client_point, float pressure)
{
    if (!mixer().Create())
        return;
    const PenPoint point = OnPad(client_point, pressure);
    const MixerTool tool = mixer().Tool();
    if (tool == MixerTool::PickColour || tool == MixerTool::PickMany) {
        if (!is_on_pad(point.place) || phase == Phase::Up)
            return;
        if (tool == MixerTool::PickColour)
            set_selected_color_rgb(
                blend_over_background(mixer().PixelAt(int(point.place.x), int(point.place.y)), white) & 0xFFFFFF);
        else
            sample_pad_grid(point.place, mixer().BrushSize() / 2);
        return;
    }
    Stroke& stroke = m_strokes[size_t(pointer)];
    if (phase == Phase::Down && is_on_pad(point.place))
        stroke = {mixer().NewStroke(), point};
    if (!stroke.tool || !is_on_pad(point.place))
        return;
    note_mixer_change();
    bool changed = phase == Phase::Down ? stroke.tool->StrokeDown(mixer().Pixels(), point) : MoveTo(stroke, point);
    if (phase == Phase::Up) {
        changed |= stroke.tool->StrokeUp(mixer().Pixels(), point);
        stroke.tool.reset();
    }
    if (changed)
        mixer().Changed();
}

// A quick finger tells few places: those between them are the mixer's to find, or it would paint nothing there.
bool ColorMixerControl::MoveTo(Stroke& stroke, const PenPoint& point)
{
    constexpr int most_steps = 5;
    const FloatPoint way = point.place - stroke.last.place;
    const int steps = std::clamp(int(way.Length()), 1, most_steps + 1);
    bool changed = false;
    for (int step = steps - 1; step >= 0; --step)
        changed |= stroke.tool->StrokeMove(mixer().Pixels(),
                                           {point.place - way * (float(step) / float(steps)), point.pressure});
    stroke.last = point;
    return changed;
}

// The system may make a mouse of a finger all the same.
bool ColorMixerControl::IsTouched() const
{
    constexpr uint32_t echo = 100; // milliseconds
    return (m_last_touch && GetTickCount() - *m_last_touch < echo) ||
           std::ranges::any_of(m_fingers, [](const auto& finger) { return finger.has_value(); });
}

// The paint of one brush cannot stay on several.
void ColorMixerControl::RestDirtyBrush(bool rest)
{
    if (rest ? dirty_brush_mode() : m_dirty_brush_rests)
        toggle_dirty_brush();
    else if (rest)
        return;
    m_dirty_brush_rests = rest;
}

// Fingers beyond the fifth do nothing.
void ColorMixerControl::TakeTouch(WPARAM w, LPARAM l)
{
    const TouchInput touch = touch_of(w, l);
    m_last_touch = GetTickCount();
    const bool begins = touch.flags & TOUCHEVENTF_DOWN;
    const auto slot = std::ranges::find(m_fingers, begins ? std::nullopt : std::optional(touch.finger));
    if (slot == m_fingers.end())
        return;
    POINT place = touch.place;
    ScreenToClient(GetWindow(), &place);
    const auto pointer = int(slot - m_fingers.begin());
    if (begins) {
        *slot = touch.finger;
        RestDirtyBrush(std::ranges::count_if(m_fingers, [](const auto& finger) { return finger.has_value(); }) > 1);
        Pointer(pointer, Phase::Down, place);
    } else if (touch.flags & TOUCHEVENTF_UP) {
        Pointer(pointer, Phase::Up, place);
        slot->reset();
    } else {
        Pointer(pointer, Phase::Move, place);
    }
}

bool ColorMixerControl::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    result = 0;
    const bool mouse = message >= WM_MOUSEFIRST && message <= WM_MOUSELAST;
    if (mouse && IsTouched())
        return true;
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        RestDirtyBrush(false);
        SetCapture(window);
        m_mouse = message_point(l);
        Pointer(0, Phase::Down, *m_mouse);
        return true;
    case WM_MOUSEMOVE:
        if (m_mouse) {
            m_mouse = message_point(l);
            Pointer(0, Phase::Move, *m_mouse);
        }
        return true;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
        if (m_mouse) {
            m_mouse = message_point(l);
            ReleaseCapture(); // ends the stroke
        }
        return true;
    case WM_CAPTURECHANGED:
        if (const std::optional<POINT> last = std::exchange(m_mouse, {}))
            Pointer(0, Phase::Up, *last);
        return false;
    case WM_TOUCH:
        TakeTouch(w, l);
        return true;
    case WM_SETCURSOR:
        set_cursor(CColorMixerBuddy().Cursor());
        return true;
    default:
        return PaintOnDemand(window, message, result);
    }
}

void ColorMixerControl::Paint(Graphics& graphics)
{
    const Utility::Bounds area = GetClientRect();
    const POINT offset = GetViewOffset();
    const RECT seen = intersection({0, 0, area.width, area.height}, graphics.ClipBox());
    std::vector<uint32_t> row(size_t(std::max(seen.right - seen.left, 0)), white);
    for (int y = seen.top; mixer().IsCreated() && y < seen.bottom; ++y) {
        for (int x = seen.left; x < seen.right; ++x) {
            const bool inside = is_on_pad({float(x + offset.x), float(y + offset.y)});
            row[size_t(x - seen.left)] =
                inside ? blend_over_background(mixer().PixelAt(x + offset.x, y + offset.y), white) | 0xFF000000 : white;
        }
        graphics.CopyPixels(seen.left, y, int(row.size()), 1, row.data(), ptrdiff_t(row.size()));
    }
    graphics.FrameRect({0, 0, area.width, area.height}, frame);
}

} // namespace Framework
