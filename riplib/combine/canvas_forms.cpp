#include <cstdlib>

#include "platform/drawing/vectors.h"
#include "riplib/combine/colour_math.h"
#include "riplib/combine/density.h"
#include "riplib/combine/dissolve.h"
#include "riplib/combine/forms.h"
#include "riplib/combine/wide_mixing.h"
#include "riplib/combine_methods.h"
#include "riplib/rip.h"

// Every procedure is one loop, made from a form, which gives each pixel its weight, and a method, which gives it
// its new colour. This file is compiled for vectors: methods on single channels have no branches.

namespace
{

// --- Forms: the weight, 0 to 0xFFFF, from the opacity and the top bytes of source and destination

struct Flat {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t) { return opacity * (255 - source) * 257 >> 16; }
};
struct Norm {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t mask)
    {
        return opacity * (255 - source) * mask >> 16;
    }
};
struct Inv {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t mask)
    {
        return opacity * (255 - source) * (255 - mask) >> 16;
    }
};
struct FlatInverted {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t) { return opacity * source * 257 >> 16; }
};
struct NormInverted {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t mask) { return opacity * source * mask >> 16; }
};
struct InvInverted {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t mask)
    {
        return opacity * source * (255 - mask) >> 16;
    }
};
struct FlatIgnored {
    static uint32_t weight(uint32_t opacity, uint32_t, uint32_t) { return opacity; }
};
struct NormIgnored {
    static uint32_t weight(uint32_t opacity, uint32_t, uint32_t mask) { return opacity * mask * 257 >> 16; }
};
struct InvIgnored {
    static uint32_t weight(uint32_t opacity, uint32_t, uint32_t mask) { return opacity * (255 - mask) * 257 >> 16; }
};

// The normal method is exact where a pixel is opaque...
struct FlatExact {
    static uint32_t weight(uint32_t opacity, uint32_t source, uint32_t mask)
    {
        return source == 0 ? opacity : Flat::weight(opacity, source, mask);
    }
};

// ... and at full opacity, which does not enter then.
struct FullFlat {
    static uint32_t weight(uint32_t, uint32_t source, uint32_t) { return (255 - source) * 257; }
};
struct FullNorm {
    static uint32_t weight(uint32_t, uint32_t source, uint32_t mask) { return (255 - source) * mask; }
};
struct FullInv {
    static uint32_t weight(uint32_t, uint32_t source, uint32_t mask) { return (255 - source) * (255 - mask); }
};
struct FullFlatInverted {
    static uint32_t weight(uint32_t, uint32_t source, uint32_t) { return source * 257; }
};
struct FullNormInverted {
    static uint32_t weight(uint32_t, uint32_t source, uint32_t mask) { return source * mask; }
};
struct FullInvInverted {
    static uint32_t weight(uint32_t, uint32_t source, uint32_t mask) { return source * (255 - mask); }
};
struct FullFlatIgnored {
    static uint32_t weight(uint32_t, uint32_t, uint32_t) { return 0xFFFF; }
};
struct FullNormIgnored {
    static uint32_t weight(uint32_t, uint32_t, uint32_t mask) { return mask * 257; }
};
struct FullInvIgnored {
    static uint32_t weight(uint32_t, uint32_t, uint32_t mask) { return (255 - mask) * 257; }
};

// --- Methods: the new colour of the destination

// Mixes a target colour in, which Target finds channel by channel.
template <class Target>
struct ByChannel {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        const auto mixed = [&](int a, int b) { return mix_channel(a, Target::channel(a, b), weight); };
        return colour_from(mixed(red_of(below), red_of(above)), mixed(green_of(below), green_of(above)),
                           mixed(blue_of(below), blue_of(above)));
    }
};

struct SourceChannel {
    static int channel(int, int above) { return above; }
};
struct MultiplyChannel {
    static int channel(int below, int above) { return above * below >> 8; }
};
struct ScreenChannel {
    static int channel(int below, int above) { return 255 - divide_by_255((255 - above) * (255 - below)); }
};
// All ones for the upper half of a channel's values, the light ones. With it both halves are one formula, mirrored:
// a condition would keep the loops from using vectors.
int light_half(int channel)
{
    return (127 - channel) >> 31;
}

struct HardLightChannel {
    static int channel(int below, int above)
    {
        const int light = light_half(above);
        return divide_by_255(((2 * above) ^ (light & 511)) * (below ^ (light & 255))) ^ (light & 255);
    }
};
struct OverlayChannel {
    static int channel(int below, int above) { return HardLightChannel::channel(above, below); }
};
struct SoftLightChannel {
    static int channel(int below, int above)
    {
        const int light = light_half(above);
        const int change = divide_by_255(std::abs(above - 128) * (below ^ (light & 255)) >> 1);
        return below + ((change ^ ~light) - ~light);
    }
};
struct DarkenChannel {
    static int channel(int below, int above) { return std::min(below, above); }
};
struct LightenChannel {
    static int channel(int below, int above) { return std::max(below, above); }
};
struct InvertChannel {
    static int channel(int below, int) { return 255 - below; }
};

struct Difference {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        const auto apart = [&](int a, int b) { return std::abs(a - int(weight * uint32_t(b) >> 16)); };
        return colour_from(apart(red_of(below), red_of(above)), apart(green_of(below), green_of(above)),
                           apart(blue_of(below), blue_of(above)));
    }
};

struct LightenLuminance {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        return mix_colours(below, above, hundredfold_luminance(below) < hundredfold_luminance(above) ? weight : 0);
    }
};

// Mixes a whole target colour in.
template <uint32_t Target(uint32_t below, uint32_t above)>
struct ByColour {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        return weight == 0 ? below & 0xFFFFFF : mix_colours(below, Target(below, above), weight);
    }
};

struct Saturation {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        return hsv_from_rgb(above).saturation == 0 ? below & 0xFFFFFF
                                                   : ByColour<saturation_target>::combine(below, above, weight);
    }
};

struct DensityMultiply {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        return density_tables ? add_density(density_tables, below, above, weight) : mix_colours(below, above, weight);
    }
};

struct DensityBlend {
    static uint32_t combine(uint32_t below, uint32_t above, uint32_t weight)
    {
        return density_tables ? RIP_density_blend(density_tables, below, weight, above)
                              : mix_colours(below, above, weight);
    }
};

// --- Procedures

template <class Method, class Form>
[[FOR_WIDE_VECTORS]] void combine(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const uint32_t opacity = IRIP::float_combine_opacity;
    for (int i = 0; i < count; i++) {
        const uint32_t below = destination[i], above = source[i];
        const uint32_t weight = Form::weight(opacity, above >> 24, below >> 24);
        destination[i] = with_top_byte_of(below, Method::combine(below, above, weight));
    }
}

// Clear pixels keep the destination as it is, whatever the tables make of its colour.
void combine_density_multiply_flat(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const uint32_t opacity = IRIP::float_combine_opacity;
    for (int i = 0; i < count; i++) {
        const uint32_t below = destination[i], above = source[i];
        if (above >> 24 != 255)
            destination[i] =
                with_top_byte_of(below, DensityMultiply::combine(below, above, Flat::weight(opacity, above >> 24, 0)));
    }
}

template <class Form>
void dissolve(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const uint32_t opacity = IRIP::float_combine_opacity;
    const DissolvePlace place = dissolve_place;
    for (int i = 0; i < count; i++) {
        const uint32_t below = destination[i], above = source[i];
        const bool taken = dissolve_number(place.x + i, place.y) < Form::weight(opacity, above >> 24, below >> 24);
        destination[i] = with_top_byte_of(below, (taken ? above : below) & 0xFFFFFF);
    }
    dissolve_place.x += std::max<int>(count, 0);
}

template <class Method>
constexpr CombineFamily family = {{combine<Method, Flat>, nullptr, combine<Method, Norm>, combine<Method, Inv>,
                                   combine<Method, FlatInverted>, combine<Method, NormInverted>,
                                   combine<Method, InvInverted>, combine<Method, FlatIgnored>,
                                   combine<Method, NormIgnored>, combine<Method, InvIgnored>}};

using Normal = ByChannel<SourceChannel>;

constexpr CombineFamily normal_full = {{RIP_fc_max_mask_flat, nullptr, RIP_fc_max_mask_norm, RIP_fc_max_mask_inv,
                                        combine<Normal, FullFlatInverted>, combine<Normal, FullNormInverted>,
                                        combine<Normal, FullInvInverted>, combine<Normal, FullFlatIgnored>,
                                        combine<Normal, FullNormIgnored>, combine<Normal, FullInvIgnored>}};

constexpr CombineFamily normal_partial = {
    {RIP_fc_opacity_mask_flat, nullptr, RIP_fc_opacity_mask_norm, RIP_fc_opacity_mask_inv,
     combine<Normal, FlatInverted>, combine<Normal, NormInverted>, combine<Normal, InvInverted>,
     combine<Normal, FlatIgnored>, combine<Normal, NormIgnored>, combine<Normal, InvIgnored>}};

constexpr CombineFamily dissolve_family = {{dissolve<Flat>, nullptr, dissolve<Norm>, dissolve<Inv>,
                                            dissolve<FlatInverted>, dissolve<NormInverted>, dissolve<InvInverted>,
                                            dissolve<FlatIgnored>, dissolve<NormIgnored>, dissolve<InvIgnored>}};

constexpr CombineFamily density_multiply_family = [] {
    CombineFamily procedures = family<DensityMultiply>;
    procedures.procedures[form_flat] = combine_density_multiply_flat;
    return procedures;
}();

} // namespace

void RIP_fc_max_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const int done = mix_eights(destination, source, count);
    combine<Normal, FullFlat>(destination + done, source + done, int16_t(count - done));
}

void RIP_fc_max_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count)
{
    combine<Normal, FullNorm>(destination, source, count);
}

void RIP_fc_max_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count)
{
    combine<Normal, FullInv>(destination, source, count);
}

void RIP_fc_opacity_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count)
{
    combine<Normal, FlatExact>(destination, source, count);
}

void RIP_fc_opacity_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count)
{
    combine<Normal, Norm>(destination, source, count);
}

void RIP_fc_opacity_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count)
{
    combine<Normal, Inv>(destination, source, count);
}

const CombineFamily* canvas_family(int method, bool full_opacity)
{
    static constexpr const CombineFamily* families[method_count] = {
        nullptr,                                    // 0: normal, see below
        &density_multiply_family,                   // 1
        &family<ByColour<colour_hls_target>>,       // 2
        &family<ByChannel<InvertChannel>>,          // 3
        &family<ByChannel<MultiplyChannel>>,        // 4
        &family<LightenLuminance>,                  // 5
        &family<ByColour<lightness_to_hue_target>>, // 6
        nullptr,
        nullptr,          // 8: normal
        &dissolve_family, // 9
        nullptr,
        &family<ByChannel<MultiplyChannel>>,  // 11
        &family<ByChannel<ScreenChannel>>,    // 12
        &family<ByChannel<OverlayChannel>>,   // 13
        &family<ByChannel<SoftLightChannel>>, // 14
        &family<ByChannel<HardLightChannel>>, // 15
        nullptr,
        &family<ByChannel<DarkenChannel>>,  // 17
        &family<ByChannel<LightenChannel>>, // 18
        &family<Difference>,                // 19
        nullptr,
        &family<ByColour<hue_target>>,    // 21
        &family<Saturation>,              // 22
        &family<ByColour<colour_target>>, // 23
        &family<ByColour<value_target>>,  // 24
        &family<DensityBlend>,            // 25
    };
    if (method < 0 || method >= method_count)
        return nullptr;
    if (method == second_normal_method || method == normal_method)
        return full_opacity ? &normal_full : &normal_partial;
    return families[method];
}

void show_transparency_fully(uint32_t* destination, const uint32_t* source, int16_t count)
{
    for (int i = 0; i < count; i++)
        destination[i] = with_top_byte_of(destination[i], (source[i] >> 24) * 0x010101);
}

void show_transparency_partly(uint32_t* destination, const uint32_t* source, int16_t count)
{
    const uint32_t opacity = IRIP::float_combine_opacity;
    for (int i = 0; i < count; i++)
        destination[i] =
            with_top_byte_of(destination[i], mix_colours(destination[i], (source[i] >> 24) * 0x010101, opacity));
}
