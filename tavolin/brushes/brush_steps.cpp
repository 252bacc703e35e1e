#include "tavolin/brushes/brush_steps.h"

#include "platform/windows/messages.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_values.h"

#include <algorithm>
#include <cwchar>

namespace
{

constexpr UINT last_step_delay = 250; // milliseconds

uintptr_t step_timer = 0;

void finish_size_steps()
{
    KillTimer(nullptr, std::exchange(step_timer, 0));
    commit_brush_radius();
}

void last_step_is_over(HWND, UINT, uintptr_t, uint32_t)
{
    finish_suspended_dab();
}

float stepped(float value, int steps)
{
    return std::clamp(value + float(steps) / 100, 0.f, 1.f);
}

// 0 when the text is no number; the brush keeps it within its limits.
long number_in(const std::wstring& text)
{
    constexpr long most = 100000;
    return std::clamp(std::wcstol(text.c_str(), nullptr, 10), 0L, most);
}

const DataBinding::ClickResponder size_click("brush-size-selector-click", [](const std::wstring& text) {
    if (text.empty())
        return;
    set_brush_radius(float(number_in(text)) / 2);
    commit_brush_radius();
});
const DataBinding::ClickResponder opacity_click("brush-opacity-selector-click", [](const std::wstring& text) {
    if (!text.empty())
        choose_brush_opacity(int(number_in(text)));
});

} // namespace

void step_brush_size(int direction)
{
    const auto* const increment = DataBinding::find_source<int16_t>("Dialog-Prefs-BrushSizeIncrement");
    change_brush_size(direction * (increment ? increment->GetValue() : 1));
}

void change_brush_size(int pixels)
{
    KillTimer(nullptr, step_timer);
    suspend_dab_rebuild(finish_size_steps);
    set_brush_radius(brush_radius() + float(pixels) / 2);
    step_timer = SetTimer(nullptr, 0, last_step_delay, last_step_is_over);
}

void step_brush_opacity(int steps)
{
    set_brush_opacity(stepped(brush_opacity(), steps));
    commit_brush_opacity();
}

void step_brush_grain(int steps)
{
    set_brush_grain(stepped(brush_grain(), steps));
    commit_brush_grain();
}

void toggle_clone_color()
{
    const uint16_t control = find_brush_control("use_clone_color");
    set_brush_control(control, !brush_control_value(control));
    commit_brush_control(control);
}

void choose_brush_opacity(int percent)
{
    set_brush_opacity(float(percent) / 100);
    commit_brush_opacity();
}
