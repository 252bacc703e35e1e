#include "tavolin/colour/colour_choice.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/current_colours.h"

namespace
{

RGBColor wide_channels(uint32_t rgb)
{
    const auto channel = [rgb](int shift) { return uint16_t((rgb >> shift & 0xFF) * 257); };
    return {channel(16), channel(8), channel(0)};
}

void choose_color(bool main)
{
    const uint32_t present = main ? current_colors().main.chosen : current_colors().additional.chosen;
    uint32_t chosen = 0;
    if (!pick_color_dialog(present, chosen) || chosen == present)
        return;
    select_main_color(main);
    set_selected_color_rgb(chosen);
}

const DataBinding::ClickResponder color_click("current-color-click", [](const std::wstring&) { choose_main_color(); });

} // namespace

bool pick_color_dialog(uint32_t initial, uint32_t& chosen, ConstPascal prompt, Point where)
{
    constexpr uint8_t no_prompt[1] = {0};
    const RGBColor before = wide_channels(initial);
    RGBColor after = before;
    set_cursor(cursor_arrow);
    if (!GetColor(where, prompt ? prompt : no_prompt, &before, &after))
        return false;
    chosen = uint32_t(after.red / 257) << 16 | uint32_t(after.green / 257) << 8 | uint32_t(after.blue / 257);
    return true;
}

void choose_main_color()
{
    choose_color(true);
}

void choose_additional_color()
{
    choose_color(false);
}
