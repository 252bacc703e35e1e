#include "bristlon/dynamic/deposit.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/pixels.h"

namespace bristlon
{

namespace
{

uint32_t deposit_on_layer(uint32_t color, uint32_t pixel, int32_t amount)
{
    const int32_t coverage = (amount - (amount >> 8)) >> 8;
    if (coverage == 0)
        return pixel;
    const OverWhite seen = split_pixel_over_white(pixel);
    return encode_over_white(
        {transparency_under_paint(seen.transparency, coverage), moved_toward(seen.red, red_of(color), amount),
         moved_toward(seen.green, green_of(color), amount), moved_toward(seen.blue, blue_of(color), amount)});
}

bool smooths_depth(DabType type)
{
    switch (type) {
    case DabType::CamelHair:
    case DabType::Flat:
    case DabType::PaletteKnife:
    case DabType::BristleSpray:
    case DabType::LineAirbrush:
    case DabType::BlendCamelHair:
    case DabType::BlendFlat:
        return true;
    default:
        return false;
    }
}

} // namespace

uint32_t deposit_pixel(uint32_t color, uint32_t pixel, int32_t amount, bool paints_transparency,
                       SelectionKind by_own_byte)
{
    amount = std::clamp(amount, 0, full_amount);
    if (paints_transparency)
        return deposit_on_layer(color, pixel, amount);
    const int32_t top = int32_t(pixel >> 24);
    if (by_own_byte == SelectionKind::ByMask)
        amount = weighed_by_byte(amount, top);
    else if (by_own_byte != SelectionKind::None)
        amount = weighed_by_byte(amount, 255 - top);
    return (pixel & 0xFF000000) |
           change_colors(pixel, color, [=](int32_t from, int32_t to) { return moved_toward(from, to, amount); });
}

uint32_t mix_paint_transparent(uint32_t color, uint32_t pixel, int32_t amount)
{
    amount = std::clamp(amount, 0, full_amount);
    const int32_t coverage = (amount - (amount >> 8)) >> 8;
    if (coverage == 0)
        return pixel;
    const uint32_t colors = color & 0xFFFFFF;
    if (pixel >> 24 == 255 || (pixel & 0xFFFFFF) == colors)
        return uint32_t(transparency_under_paint(int32_t(pixel >> 24), coverage)) << 24 | colors;
    return deposit_on_layer(color, pixel, amount);
}

uint32_t deposit_depth(uint32_t level, uint32_t depth, int32_t amount, const BrushStateRec& state)
{
    if (amount <= 0)
        return depth;
    amount = std::min(amount, full_amount);
    int64_t changed = depth;
    if (state.smoothing > 0 && smooths_depth(variant().dab_type))
        changed += state.smoothing_8 * (amount * (int64_t(level) - changed) >> 16) >> 8;
    const int64_t raise = int64_t(amount) * state.depth_amount_8 >> 15;
    changed += state.z_drawing_mask & ImpastoDrawFlags::Subtract ? -raise : raise;
    return uint32_t(std::clamp<int64_t>(changed, 0, 0xFFFF));
}

uint32_t add_wet_density(uint32_t color, int32_t amount, uint32_t cell, const BrushStateRec& state)
{
    constexpr int64_t highest = 1023;
    amount = std::clamp(amount, 0, full_amount);
    // A hair leaves less than one level of pale paint: rounded by lot, many hairs keep its hue.
    const int64_t lot = (uint32_t(amount) ^ cell) * 0x9E3779B1u >> 16;
    const auto density = [&](int shift, int32_t channel) {
        const int64_t added = (int64_t(amount) * state.absorption_table[channel] + lot) >> 16;
        return uint32_t(std::clamp<int64_t>((cell >> shift & 0x3FF) + added, 0, highest)) << shift;
    };
    return density(20, red_of(color)) | density(10, green_of(color)) | density(0, blue_of(color));
}

float add_wetness(float water, float wetness, int32_t amount)
{
    return water + wetness * float(std::clamp(amount, 0, full_amount)) / 65536;
}

uint32_t add_wash_density(uint32_t color, int32_t amount, uint32_t cell, float enough, const BrushStateRec& state)
{
    uint32_t full = 0; // the densities that have enough
    const auto look = [&](int shift, int32_t channel) {
        if (float(cell >> shift & 0x3FF) > enough * float(state.absorption_table[channel]))
            full |= 0x3FFu << shift;
    };
    look(20, red_of(color));
    look(10, green_of(color));
    look(0, blue_of(color));
    const uint32_t more = add_wet_density(color, amount, cell, state);
    return full ? (more & ~full) | (add_wet_density(color, amount / 3, cell, state) & full) : more;
}

float add_wash_water(float water, float wetness, int32_t amount, float enough)
{
    const int32_t spreading = amount * 3 / 5; // new paint brings water enough to flow apart in the old one
    return add_wetness(water, wetness, water > enough * wetness ? spreading : amount);
}

} // namespace bristlon
