#include "tavolin/io/psd/methods.h"

#include "tavolin/document/compositing/layer_combine.h"

#include <algorithm>
#include <iterator>

namespace
{

// The first row of a key tells the method that it is read as.
constexpr struct MethodRow {
    int16_t method;
    uint32_t key;
} rows[] = {
    {second_normal_method, 'norm'}, {dissolve_method, 'diss'},
    {multiply_method, 'mul '},      {screen_method, 'scrn'},
    {overlay_method, 'over'},       {soft_light_method, 'sLit'},
    {hard_light_method, 'hLit'},    {darken_method, 'dark'},
    {lighten_method, 'lite'},       {difference_method, 'diff'},
    {hue_method, 'hue '},           {saturation_method, 'sat '},
    {color_method, 'colr'},         {luminosity_method, 'lum '},
    {dye_method, 'dark'},           {colorize_method, 'colr'},
    {negative_method, 'norm'},      {second_multiply_method, 'mul '},
    {highlights_method, 'lite'},    {lightness_to_hue_method, 'norm'},
    {highlights_method, 'lgCl'},
};

} // namespace

std::optional<int16_t> method_of_psd_key(uint32_t key)
{
    const auto* const found = std::ranges::find(rows, key, &MethodRow::key);
    return found == std::end(rows) ? std::nullopt : std::optional(found->method);
}

uint32_t psd_key_of_method(int method)
{
    if (is_normal_method(method)) // also numbers that no method has
        return 'norm';
    const auto* const found = std::ranges::find(rows, method, &MethodRow::method);
    return found == std::end(rows) ? 0 : found->key;
}

bool psd_keeps_method(int method)
{
    return method == dye_method || method == second_multiply_method || is_normal_method(method) ||
           method_of_psd_key(psd_key_of_method(method)) == method;
}
