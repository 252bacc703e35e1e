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
    {8, 'norm'},  {9, 'diss'},  {11, 'mul '}, {12, 'scrn'}, {13, 'over'}, {14, 'sLit'}, {15, 'hLit'},
    {17, 'dark'}, {18, 'lite'}, {19, 'diff'}, {21, 'hue '}, {22, 'sat '}, {23, 'colr'}, {24, 'lum '},
    {1, 'dark'},  {2, 'colr'},  {3, 'norm'},  {4, 'mul '},  {5, 'lite'},  {6, 'norm'},  {5, 'lgCl'},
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
    constexpr int old_multiply = 4;
    return method == dye_method || method == old_multiply || is_normal_method(method) ||
           method_of_psd_key(psd_key_of_method(method)) == method;
}
