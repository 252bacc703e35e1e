#include <cmath>

#include "platform/drawing/vectors.h"
#include "riplib/combine/colour_math.h"
#include "riplib/combine/density.h"
#include "riplib/combine/dissolve.h"
#include "riplib/combine/forms.h"
#include "riplib/combine_methods.h"
#include "riplib/rip.h"

// Combining onto pixels that have a transparency of their own: it changes along with their colour. Premultiplied,
// in single precision; only packing multiplies in double precision, so that whole values stay whole.

namespace
{

constexpr float unit = 1 / 255.0f;

struct Premultiplied {
    float alpha, red, green, blue;

    friend Premultiplied operator*(const Premultiplied& p, float factor)
    {
        return {p.alpha * factor, p.red * factor, p.green * factor, p.blue * factor};
    }
};

float alpha_of(uint32_t pixel)
{
    return 1 - float(pixel >> 24) * unit;
}

Premultiplied unpack(uint32_t pixel)
{
    const float alpha = alpha_of(pixel);
    return {alpha, alpha * (float(red_of(pixel)) * unit), alpha * (float(green_of(pixel)) * unit),
            alpha * (float(blue_of(pixel)) * unit)};
}

uint32_t pack_alpha(float alpha)
{
    return uint32_t(std::min(std::max(int(255 - 255 * alpha), 0), 255)) << 24;
}

float within_unit(float value)
{
    value = value > 0 ? value : 0;
    return value < 1 ? value : 1;
}

// Nothing is visible without alpha. The division is done all the same, so that the loops have no branches.
uint32_t pack(const Premultiplied& p)
{
    const float scale = 255 / (p.alpha > 0 ? p.alpha : 1);
    const uint32_t visible = p.alpha > 0 ? 0xFFFFFFFF : 0xFF000000;
    const auto channel = [&](float value) { return std::min(int(double(within_unit(value)) * double(scale)), 255); };
    return (pack_alpha(p.alpha) | colour_from(channel(p.red), channel(p.green), channel(p.blue))) & visible;
}

float combined_alpha(float a, float b)
{
    return a + b - a * b;
}

float published_opacity()
{
    return float(IRIP::float_combine_opacity) / 65536;
}

Premultiplied lay_over(const Premultiplied& s, const Premultiplied& d)
{
    const float through = 1 - s.alpha;
    return {combined_alpha(s.alpha, d.alpha), s.red + through * d.red, s.green + through * d.green,
            s.blue + through * d.blue};
}

// What each of two colours contributes where the other one is clear.
float alone(float s, float sa, float d, float da)
{
    return s * (1 - da) + d * (1 - sa);
}

// --- One channel; s and d are premultiplied by sa and da.

struct Normal {
    static float channel(float s, float sa, float d, float) { return s + (1 - sa) * d; }
};
struct Multiply {
    static float channel(float s, float sa, float d, float da) { return s * d + alone(s, sa, d, da); }
};
struct Screen {
    static float channel(float s, float, float d, float) { return s + d - s * d; }
};
struct Darken {
    static float channel(float s, float sa, float d, float da)
    {
        return sa * d > da * s ? s + d * (1 - sa) : d + s * (1 - da);
    }
};
struct Lighten {
    static float channel(float s, float sa, float d, float da)
    {
        return sa * d < da * s ? s + d * (1 - sa) : d + s * (1 - da);
    }
};
struct Difference {
    static float channel(float s, float sa, float d, float da) { return s + d - 2 * std::min(sa * d, da * s); }
};
struct Invert {
    static float channel(float s, float sa, float d, float da) { return d + sa * da - 2 * sa * d + s * (1 - da); }
};

float dark_or_light(bool dark, float s, float sa, float d, float da)
{
    return (dark ? 2 * s * d : sa * da - 2 * (da - d) * (sa - s)) + alone(s, sa, d, da);
}

struct HardLight {
    static float channel(float s, float sa, float d, float da) { return dark_or_light(2 * s < sa, s, sa, d, da); }
};
struct Overlay {
    static float channel(float s, float sa, float d, float da) { return dark_or_light(2 * d < da, s, sa, d, da); }
};
struct SoftLight {
    static float channel(float s, float sa, float d, float da)
    {
        const float rest = alone(s, sa, d, da);
        if (da <= 0)
            return rest;
        const float m = d / da;
        const float lift = 2 * s - sa;
        if (lift < 0)
            return d * (sa - lift * (1 - m)) + rest;
        if (da >= 8 * d)
            return d * (sa - lift * (1 - m) * (3 - 8 * m)) + rest;
        return (da * std::sqrt(m) - d) * lift + d * sa + rest;
    }
};

// --- Procedures

template <class Channel>
[[FOR_WIDE_VECTORS]] void combine_channels(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const float opacity = published_opacity();
    for (int i = 0; i < count; i++) {
        const Premultiplied s = unpack(source[i]) * opacity;
        const Premultiplied d = unpack(destination[i]);
        const auto channel = [&](float above, float below) { return Channel::channel(above, s.alpha, below, d.alpha); };
        destination[i] = pack({combined_alpha(s.alpha, d.alpha), channel(s.red, d.red), channel(s.green, d.green),
                               channel(s.blue, d.blue)});
    }
}

// Where both colours are, a target colour made from them as if they were opaque.
template <uint32_t Target(uint32_t below, uint32_t above)>
[[FOR_WIDE_VECTORS]] void combine_colours(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const float opacity = published_opacity();
    for (int i = 0; i < count; i++) {
        const Premultiplied s = unpack(source[i]) * opacity;
        const Premultiplied d = unpack(destination[i]);
        const uint32_t target = Target(destination[i], source[i]);
        const float both = s.alpha * d.alpha;
        const auto channel = [&](float above, float below, int wanted) {
            return alone(above, s.alpha, below, d.alpha) + both * (float(wanted) * unit);
        };
        destination[i] = pack({combined_alpha(s.alpha, d.alpha), channel(s.red, d.red, red_of(target)),
                               channel(s.green, d.green, green_of(target)), channel(s.blue, d.blue, blue_of(target))});
    }
}

void dissolve(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const uint32_t full = IRIP::float_combine_opacity;
    const float opacity = published_opacity();
    for (int i = 0; i < count; i++) {
        const uint32_t weight = full * (255 - (source[i] >> 24)) * 257 >> 16;
        if (dissolve_number(dissolve_place.x++, dissolve_place.y) <= weight)
            destination[i] = pack(lay_over(unpack(source[i]) * opacity, unpack(destination[i])));
    }
}

// The lighter pixel lies above, and is the one that the opacity thins.
void lighten_luminance(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const float opacity = published_opacity();
    for (int i = 0; i < count; i++) {
        const bool source_is_lighter = hundredfold_luminance(destination[i]) < hundredfold_luminance(source[i]);
        const uint32_t upper = source_is_lighter ? source[i] : destination[i];
        const uint32_t lower = source_is_lighter ? destination[i] : source[i];
        destination[i] = pack(lay_over(unpack(upper) * opacity, unpack(lower)));
    }
}

// --- Densities count in units of 1/1024 here.

constexpr float density_unit = 1 / 1024.0f;

int channel_of_density(float density)
{
    return density_tables.channel(int(std::clamp(density, 0.0f, float(DensityTables::largest_density))));
}

// Adds the densities where both colours are, and lets each stand alone where the other is clear.
float joined_density(float a, float a_alpha, float b, float b_alpha)
{
    return a_alpha * b_alpha * (a + b) + b * (1 - a_alpha) + a * (1 - b_alpha);
}

uint32_t multiply_density(uint32_t below, uint32_t above, float opacity)
{
    const float sa = alpha_of(above) * opacity;
    const float da = alpha_of(below);
    const float alpha = combined_alpha(sa, da);
    if (alpha <= 0)
        return 0xFF000000;
    const auto channel = [&](int a, int b) {
        const float u = sa * float(density_tables.density(a)) * density_unit;
        const float v = da * float(density_tables.density(b)) * density_unit;
        return channel_of_density(joined_density(u, sa, v, da) * (1024 / alpha));
    };
    return pack_alpha(alpha) |
           colour_from(channel(red_of(above), red_of(below)), channel(green_of(above), green_of(below)),
                       channel(blue_of(above), blue_of(below)));
}

uint32_t RIP_density_blend_premultiplied(uint32_t below, uint32_t above, float opacity)
{
    const float sa = alpha_of(above) * opacity;
    const float da = alpha_of(below);
    const float moved = sa * sa;
    const float mixed_alpha = combined_alpha(moved, da);
    const float ink = sa - moved;
    const float alpha = combined_alpha(mixed_alpha, ink);
    if (alpha <= 0 || mixed_alpha <= 0)
        return 0xFF000000;
    const auto channel = [&](int a, int b) {
        const float colour = (1 - moved) * (da * (float(b) * unit)) + moved * (float(a) * unit);
        const int mixed = std::clamp(int(colour * (255 / mixed_alpha)), 0, 255);
        const float base = mixed_alpha * float(density_tables.density(mixed)) * density_unit;
        const float added = ink * float(density_tables.density(a)) * density_unit;
        return channel_of_density(joined_density(added, ink, base, mixed_alpha) * (1024 / alpha));
    };
    return pack_alpha(alpha) |
           colour_from(channel(red_of(above), red_of(below)), channel(green_of(above), green_of(below)),
                       channel(blue_of(above), blue_of(below)));
}

template <uint32_t Combine(uint32_t below, uint32_t above, float opacity)>
void combine_densities(uint32_t* destination, const uint32_t* source, int16_t count)
{
    if (!density_tables)
        return combine_channels<Normal>(destination, source, count);
    const float opacity = published_opacity();
    for (int i = 0; i < count; i++)
        destination[i] = Combine(destination[i], source[i], opacity);
}

} // namespace

CombineProc transparent_destination_procedure(int method)
{
    switch (method) {
    case normal_method:
    case second_normal_method:
        return combine_channels<Normal>;
    case second_multiply_method:
    case multiply_method:
        return combine_channels<Multiply>;
    case dye_method:
        return combine_densities<multiply_density>;
    case dye_blend_method:
        return combine_densities<RIP_density_blend_premultiplied>;
    case negative_method:
        return combine_channels<Invert>;
    case highlights_method:
        return lighten_luminance;
    case dissolve_method:
        return dissolve;
    case screen_method:
        return combine_channels<Screen>;
    case overlay_method:
        return combine_channels<Overlay>;
    case soft_light_method:
        return combine_channels<SoftLight>;
    case hard_light_method:
        return combine_channels<HardLight>;
    case darken_method:
        return combine_channels<Darken>;
    case lighten_method:
        return combine_channels<Lighten>;
    case difference_method:
        return combine_channels<Difference>;
    case hue_method:
        return combine_colours<hue_target>;
    case saturation_method:
        return combine_colours<saturation_target>;
    case color_method:
        return combine_colours<colour_target>;
    case luminosity_method:
        return combine_colours<value_target>;
    case colorize_method:
        return combine_colours<colour_hls_target>;
    case lightness_to_hue_method:
        return combine_colours<lightness_to_hue_target>;
    }
    return nullptr;
}
