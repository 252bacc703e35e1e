#include "tavolin/interface/method_pop_up.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/quickdraw.h"
#include "riplib/combine_methods.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/pop_up_menu.h"

#include <algorithm>
#include <span>

namespace
{

struct NamedMethod {
    int16_t method;
    const wchar_t* key;
};
constexpr NamedMethod colours[] = {
    {normal_method, L"Default"},
    {dye_method, L"Dye Absorption"},
    {multiply_method, L"Multiply"},
    {darken_method, L"Darken"},
    {screen_method, L"Screen"},
    {lighten_method, L"Lighten"},
    {overlay_method, L"Overlay"},
    {soft_light_method, L"Soft Light"},
    {hard_light_method, L"Hard Light"},
    {difference_method, L"Difference"},
    {dissolve_method, L"Dissolve"},
    {hue_method, L"Hue"},
    {saturation_method, L"Saturation"},
    {color_method, L"Color"},
    {luminosity_method, L"Luminosity"},
    {colorize_method, L"Colorize"},
    {lightness_to_hue_method, L"Lightness to Hue"},
    {highlights_method, L"Highlights"},
    {negative_method, L"Negative"},
    {dye_blend_method, L"Dye Blend"},
};
constexpr NamedMethod reliefs[] = {{0, L"No Relief"}, {1, L"Add Relief"}, {2, L"Lower Relief"}, {3, L"Replace Relief"}};
constexpr auto first_relief = int16_t(std::size(colours) + 2); // in the menu, below a line

std::wstring text_of(const NamedMethod& method)
{
    return StringTable::Instance().Lookup(L"Layers Palette", method.key);
}

// The first stands for numbers without a name. Multiplying has a second number, which older files use.
size_t row_of(std::span<const NamedMethod> methods, int16_t method)
{
    const int16_t named = method == second_multiply_method ? int16_t(multiply_method) : method;
    const auto found = std::ranges::find(methods, named, &NamedMethod::method);
    return found == methods.end() ? 0 : size_t(found - methods.begin());
}

} // namespace

void MethodPopUp::Draw(Graphics& graphics)
{
    PartState state;
    state.disabled = !IsEnabled();
    draw_pop_up(graphics, Place(), text_of(colours[row_of(colours, Method())]), state);
}

void MethodPopUp::Click(const EventRecord&)
{
    const auto chosen = int16_t(row_of(colours, Method()) + 1);
    int16_t item = 0;
    {
        PopUpMenu menu;
        for (const NamedMethod& method : colours)
            menu.Add(text_of(method));
        menu.Check(chosen);
        if (const std::optional<int16_t> relief = ReliefMethod()) {
            menu.AddLine();
            for (const NamedMethod& method : reliefs)
                menu.Add(text_of(method));
            menu.Check(int16_t(first_relief + *relief));
        }
        Point corner = {int16_t(Place().top), int16_t(Place().left)};
        LocalToGlobal(&corner);
        item = menu.Choose(corner, chosen);
    }
    if (item >= first_relief)
        ChooseRelief(reliefs[item - first_relief].method);
    else if (item > 0 && size_t(item) <= std::size(colours))
        Choose(colours[item - 1].method);
    Redraw(true);
}
