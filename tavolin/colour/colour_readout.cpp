#include "tavolin/colour/colour_readout.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/shown_colours.h"

namespace
{

ColourReadout mode = ColourReadout::HueSaturationValue;

std::wstring two_hexadecimal_digits(uint32_t byte)
{
    constexpr wchar_t digits[] = L"0123456789ABCDEF";
    return {digits[byte >> 4], digits[byte & 15]};
}

void show_color_as(ColourReadout readout)
{
    mode = readout;
    redraw_color_objects();
    for (const UiCondition state : {kColourDisplayMode, kColourSetAsRgb})
        set_ui_state(state, mode == ColourReadout::HueSaturationValue);
}

} // namespace

ColourReadout color_readout_mode()
{
    return mode;
}

void display_as_hsv_command(uint16_t modifiers)
{
    if (modifiers & shiftKey && mode != ColourReadout::Hexadecimal)
        show_color_as(ColourReadout::Hexadecimal);
    else
        toggle_color_slider_mode();
}

void toggle_color_slider_mode()
{
    show_color_as(mode == ColourReadout::HueSaturationValue ? ColourReadout::Decimal
                                                            : ColourReadout::HueSaturationValue);
}

std::wstring color_readout_text(int which)
{
    const PaintColour* const selected = current_colors().selected;
    if (!selected)
        return {};
    if (mode == ColourReadout::HueSaturationValue)
        return std::to_wstring((selected->hls >> (24 - 8 * which) & 0xFF) * 100 / 255) + L"%";
    const uint32_t channel = selected->chosen >> (16 - 8 * which) & 0xFF;
    return mode == ColourReadout::Decimal ? std::to_wstring(channel) : two_hexadecimal_digits(channel);
}

std::wstring hexadecimal_color(uint32_t rgb)
{
    return two_hexadecimal_digits(rgb >> 16 & 0xFF) + L' ' + two_hexadecimal_digits(rgb >> 8 & 0xFF) + L' ' +
           two_hexadecimal_digits(rgb & 0xFF);
}

std::wstring color_readout_label(int which)
{
    constexpr const wchar_t* hue_labels[] = {L"Hue", L"Saturation", L"Value"};
    constexpr const wchar_t* rgb_labels[] = {L"Red", L"Green", L"Blue"};
    return StringTable::Instance().Lookup(L"Color Readout",
                                          (mode == ColourReadout::HueSaturationValue ? hue_labels : rgb_labels)[which]);
}
