#include "bristlon/dynamic/oil/oil_rib.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/shared/value_noise.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/selected_area.h"
#include "riplib/picture_database.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

namespace
{

constexpr int mixer_samples = 100;
constexpr int32_t highest_paint = 1024; // above the bare canvas

int nearest(float value)
{
    return int(std::lround(std::clamp(value, -1e9f, 1e9f)));
}

// `paint` over `color`, by what their top bytes say.
uint32_t pixel_over_alpha(uint32_t color, uint32_t paint)
{
    const uint32_t under = color >> 24, over = paint >> 24;
    if (over == 0)
        return color;
    if (over == 255 || under == 0)
        return paint;
    const uint32_t paint_weight = over * 257;
    const uint32_t color_weight = uint32_t((uint64_t(65535 - paint_weight) * under * 257) >> 16);
    const uint32_t whole = color_weight + paint_weight;
    const auto mix = [=](int32_t a, int32_t b) {
        return int32_t((uint64_t(a) * color_weight + uint64_t(b) * paint_weight + whole / 2) / whole);
    };
    return std::min(whole >> 8, 255u) << 24 | change_colors(color, paint, mix);
}

float smooth_step(float t)
{
    return t * t * (3 - 2 * t);
}

// Bristles in groups of nine, as of a rake.
float tooth(int k)
{
    const float place = float((k + 4) % 9 - 4) / 6;
    return place * place;
}

constexpr float shortest = 0.35f, rest = 0.65f; // of the bristles

float bump(int k, int wide, int flat)
{
    const auto slope = [=](int from) { return float(from) / float(std::max(wide, 1)); };
    if (k < wide)
        return 0.3f * slope(k) * slope(k) + 0.7f;
    if (k < wide + flat)
        return 1;
    const int left = 2 * wide + flat - k;
    return left > 0 ? 0.3f * slope(left) * slope(left) + 0.7f : 0.7f;
}

// The length of bristle k of n. Most brushes are the same on both sides: their ends are k = 0, the middle n / 2.
float bristle_length(DabProfile shape, int k, int n)
{
    const int from_end = std::min(k, n - 1 - k);
    const float t = float(from_end) / float(n / 2), outward = 1 - t;
    const float edge = float(std::max(nearest(float(n) * 0.18f), 1)), in_edge = std::min(float(from_end) / edge, 1.0f);
    switch (shape) {
    case DabProfile::Cusp:
        return rest * t * t + shortest;
    case DabProfile::Cubic:
        return rest * smooth_step(t) + shortest;
    case DabProfile::Linear:
        return rest * t + shortest;
    case DabProfile::Rounded:
        return rest * (1 - outward * outward) + shortest;
    case DabProfile::WaterColor:
        return bump(from_end, nearest(float(n) * 0.12f), nearest(float(n) * 0.06f));
    case DabProfile::Trapezoid:
        return rest * in_edge + shortest;
    case DabProfile::PointedRake:
        return std::clamp(smooth_step(t) * 0.5f + 0.4f + 0.25f * tooth(from_end), shortest, 1.0f);
    case DabProfile::FlatRake:
        return std::min(1.0f, 0.3f * tooth(k) + 0.87f);
    case DabProfile::Flat:
        return 1;
    case DabProfile::Chisel: {
        const int longest = int(float(n) * 0.65f);
        return k < longest ? rest * float(k) / float(longest - 1) + shortest
                           : rest * float(n - k) / float(n - longest) + shortest;
    }
    case DabProfile::Wedge:
        return rest * float(k) / float(n) + shortest;
    default:
        return rest * (1 - (1 - in_edge) * (1 - in_edge)) + shortest;
    }
}

} // namespace

void OilRib::SetSize(float radius)
{
    constexpr float small = 50;
    radius = std::clamp(radius, 1.0f, std::max(*host.max_brush_radius(), 1.0f));
    count = radius < small ? 100 : std::min(2 * nearest(radius * 1.1f), most_samples);
}

float OilRib::BristleNoise(int sample, const OilValues& values, float diameter) const
{
    const double place = (1250 - values.clumpiness * 1000.0) * sample * diameter + noise_offset + 250000;
    const float noise = float(value_noise(cut_noise_place(place))) / 65535 - 0.5f;
    return noise * (stroke.paints_depth ? values.bristling * 0.25f + 0.75f : values.bristling * 0.75f);
}

void OilRib::BuildProfile(const OilValues& values, float diameter)
{
    const int half = count / 2;
    const int soft_end = std::max(0, half - nearest(float(count) * 0.2f));
    constexpr float at_end = 0.7f, inside = 0.05f;
    float falloff = at_end;
    for (int k = 0; k < half; ++k) {
        m_edge_falloff[size_t(k)] = m_edge_falloff[size_t(count - 1 - k)] = falloff;
        falloff = k < soft_end ? falloff + (inside - falloff) * 0.4f : inside;
        constexpr int shaded = 10;
        const float outward = 3.5f * (1 - float(k) / shaded);
        edge_shade[size_t(k)] = edge_shade[size_t(count - 1 - k)] =
            k < shaded ? std::exp(-0.5f * outward * outward) : 1;
    }
    for (int k = 0; k < count; ++k) {
        const float length = bristle_length(variant().oil_profile, k, count);
        bristle_factor[size_t(k)] = std::min(1.0f, length * BristleNoise(k, values, diameter) + 1);
        profile[size_t(k)] = std::clamp(length, 0.0f, 1.0f);
    }
}

bool OilRib::FillFromMixer()
{
    Samples<uint32_t> paint{}, copy{};
    uint8_t turned = reversed;
    if (!host.get_mixer_pickup(paint.data(), copy.data(), &turned))
        return false;
    reversed = turned;
    const int each = (count + mixer_samples - 1) / mixer_samples;
    for (int k = 0; k < count; ++k)
        now.colors[size_t(k)] = paint[size_t(std::min(k / each, mixer_samples - 1))];
    return true;
}

bool OilRib::FillFromClone(const CBrush& brush, const OilPoint& at)
{
    const float radius = variant().radius;
    const OilPoint aside = {std::sin(at.bearing) * radius, std::cos(at.bearing) * radius};
    const OilRibLine line = {at - aside, at + aside};
    const float length = line.Length();
    if (!(length > 0))
        return false;
    const CanvasReach reach(*brush.target, brush.source, painted_origin());
    now.colors = {}; // what lies outside the picture fills itself as soon as it comes in
    for (int k = 0; k < count; ++k) {
        const OilPoint there = line.left + (float(k) + 0.5f) / float(count) * (line.right - line.left);
        const auto [v, h] = reach.Repeated({int16_t(nearest(there.y)), int16_t(nearest(there.x))});
        if (h >= 0 && v >= 0 && h < brush.target->width && v < brush.target->height)
            now.colors[size_t(k)] = 0xFF000000 | clone_pixel_at({v, h});
    }
    return true;
}

void OilRib::Fill(const CBrush& brush, const OilValues& values, const OilPoint* clone_at)
{
    now.depths = {};
    if (values.load == 0) {
        now = {};
    } else {
        const bool dirty = variant().oil_dirty_mode && m_is_kept;
        now.amounts.fill(values.load);
        const bool mixed = !clone_at && !dirty && FillFromMixer();
        if (dirty)
            now.colors = m_kept_colors;
        else if (!mixed && !(clone_at && FillFromClone(brush, *clone_at)))
            now.colors.fill(0xFF000000 | brush.shared.color);
    }
    before = now;
}

void OilRib::KeepLoad()
{
    if (!variant().oil_dirty_mode)
        return;
    m_kept_colors = now.colors;
    m_is_kept = true;
    std::array<uint32_t, mixer_samples> paint;
    for (int i = 0; i < mixer_samples; ++i)
        paint[size_t(i)] = now.colors[size_t(i * count / mixer_samples)];
    host.set_mixer_pickup(paint.data(), reversed);
}

void OilRib::MixIn(int sample, uint32_t paint, int32_t depth, int32_t offered, float wetness, float noise_step,
                   const OilValues& values)
{
    const size_t i = size_t(reversed ? count - 1 - sample : sample);
    const bool cloned = takes_clone_color();
    if (stroke.paints_depth)
        now.depths[i] = depth;

    const float noise = noise_at(noise_offset, cut_noise_place(double(i) * noise_step)) + 1;
    int32_t amount = now.amounts[i];
    constexpr float empty_brush = 64;
    const float hunger = values.load == 0 ? empty_brush : amount > 0 ? float(values.load) / float(amount) : 1;
    const int mixed = 2 * nearest((1 - m_edge_falloff[i]) * wetness * hunger * noise * values.blend);
    int weight;
    if (offered > amount) { // the canvas is wetter than the brush
        const int taken = nearest(profile[i] * noise * 0.25f * float(offered - amount));
        amount = std::min(values.wet_amount, amount + taken);
        weight = std::min(64, mixed);
    } else {
        weight = offered != 0 ? std::min(32, mixed) : 0;
        int loss = nearest(noise * values.viscosity * (2 - profile[i]));
        if (offered > 0 && loss > offered >> 4)
            loss -= offered >> 4;
        amount = std::max(0, amount - loss);
    }
    if (!cloned)
        now.amounts[i] = amount;
    if (now.colors[i] == 0)
        weight = int(paint >> 24);
    now.colors[i] = pixel_over_alpha(now.colors[i], uint32_t(std::max(weight, 0)) << 24 | (paint & 0xFFFFFF));
}

void OilRib::PickUp(const CBrush& brush, const OilValues& values, const OilRibLine& line)
{
    before = now;
    const float length = line.Length();
    constexpr float no_length = 1e-6f, endless = 1e5f;
    if (!(length >= no_length && length < endless))
        return;
    const float noise_step = (length * 500 + 20000) * 2 + 150;
    const bool cloned = takes_clone_color(), smears_layers = brush_state().pick_up_on_layer;
    const int32_t wettest = int32_t(int64_t(values.wet_amount) * 255 >> 11);
    const OilPoint step = 1 / length * (line.right - line.left);
    const CanvasReach reach(*brush.target, brush.source, painted_origin());
    for (int done = 0, pixel = 1; done < count; ++pixel) {
        const int end = std::min(count, nearest(float(count) * float(pixel) / length));
        const OilPoint at = line.left + float(pixel) * step;
        const auto [v, h] = reach.Repeated({int16_t(nearest(at.y)), int16_t(nearest(at.x))});
        const bool lies_inside = h >= 0 && v >= 0 && h < brush.target->width && v < brush.target->height;
        if (end > done && lies_inside && (cloned || values.load == 0 || is_in_reach(h, v))) {
            const uint32_t paint = cloned ? 0xFF000000 | clone_pixel_at({v, h}) : paint_at(brush, h, v);
            int32_t depth = 0, offered = int32_t(int64_t(values.wet_amount) * (paint >> 24) >> 11);
            if (stroke.paints_depth) {
                depth = std::clamp(int32_t(brush.target->depth_plane->GetPixel(v, h)) - 0x8000, 0, highest_paint);
                if (!cloned && !smears_layers)
                    offered = nearest(values.depth_scale_inverse * float(depth) * 1000000 * values.wetness);
            }
            const float wetness = wettest > 0 ? float(offered) / float(wettest) : 1;
            for (int sample = done; sample < end; ++sample)
                MixIn(sample, paint, depth, offered, wetness, noise_step, values);
        }
        done = std::max(done, end);
    }
}

void OilRib::Smooth()
{
    const auto smooth = [this](Samples<int32_t>& values) {
        int32_t left = values[0];
        for (int k = 0; k < count; ++k) {
            const int32_t here = values[size_t(k)], right = values[size_t(std::min(k + 1, count - 1))];
            values[size_t(k)] = int32_t((int64_t(left) + 2 * int64_t(here) + right) >> 2);
            left = here;
        }
    };
    smooth(now.amounts);
    if (stroke.paints_depth)
        smooth(now.depths);
}

} // namespace bristlon
