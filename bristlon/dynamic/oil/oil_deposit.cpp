#include "bristlon/dynamic/oil/oil_deposit.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/shared/value_noise.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/pixels.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

namespace
{

constexpr float nothing = 1e-6f;
constexpr int32_t bare_canvas = 0x8000;

float gauss(float x)
{
    return std::exp(-0.5f * (3.5f * x) * (3.5f * x));
}

struct ColorSum {
    float weight = 0, red = 0, green = 0, blue = 0;

    void Add(uint32_t color, float share)
    {
        const float part = share * float(color >> 24);
        weight += part;
        red += part * float(red_of(color));
        green += part * float(green_of(color));
        blue += part * float(blue_of(color));
    }
};

} // namespace

struct OilDeposit::Mixture {
    float red = 0, green = 0, blue = 0;
    float strength = 0; // 0 to 255
    float amount = 0, depth = 0;
    float length = 0;   // of the bristles here
    float edge = 0;     // 0 at the brush's ends
    float place = 0;    // in samples
    bool faded = false; // a streak ends here
    float streak = 0;   // strength after the streaks
};

OilDeposit::OilDeposit(const CBrush& brush, const OilRib& rib, const OilValues& values, OilPart part, float edge_length,
                       int number)
    : m_rib(rib),
      m_values(values),
      m_part(part),
      m_edge_length(edge_length),
      m_samples_per_pixel(float(rib.count) / std::max(edge_length, 1e-3f)),
      m_number(number),
      m_edits_mask(brush.node && brush.node->kind >= ChannelKind::DocumentChannel),
      m_transparent(!m_edits_mask && brush.target != brush.source),
      m_keeps_clear(!brush_state().transparency_mode),
      m_selects(brush_state().selection_kind != SelectionKind::None)
{
}

bool OilDeposit::MixSamples(const OilPixel& pixel, Mixture& paint) const
{
    const float last = float(m_rib.count - 1);
    const float centre = last * (m_rib.reversed ? 1 - pixel.across : pixel.across), half = m_samples_per_pixel * 0.5f;
    const float low = std::max(0.0f, centre - half), high = std::min(last, centre + half);
    const int from = std::clamp(int(std::lrint(low + 0.5f)), 0, m_rib.count - 1);
    const int to = std::clamp(int(std::lrint(high - 0.5f)), 0, m_rib.count - 1), first = std::max(0, from - 1);
    paint.place = (std::max(0.0f, low - 0.5f) + high - 0.5f) * 0.5f;

    ColorSum now, before;
    float factor = 0, amount = 0, amount_before = 0, depth = 0, depth_before = 0;
    const auto add = [&](int sample, float share) {
        const size_t i = size_t(sample);
        paint.length += share * m_rib.profile[i];
        paint.edge += share * m_rib.edge_shade[i];
        factor += share * m_rib.bristle_factor[i];
        amount += share * float(m_rib.now.amounts[i]);
        amount_before += share * float(m_rib.before.amounts[i]);
        depth += share * float(m_rib.now.depths[i]);
        depth_before += share * float(m_rib.before.depths[i]);
        now.Add(m_rib.now.colors[i], share);
        before.Add(m_rib.before.colors[i], share);
    };
    if (m_samples_per_pixel <= 1) {
        add(first, 0.5f);
        add(to, 0.5f);
    } else {
        add(first, 1 - (low - float(first)));
        for (int sample = from; sample < to; ++sample)
            add(sample, 1);
        add(to, high - float(to));
    }
    const float scale = m_samples_per_pixel > 1 ? 1 / m_samples_per_pixel : 1;
    paint.length *= scale;
    paint.edge *= scale;
    factor *= scale;
    if (now.weight < nothing || paint.edge < nothing)
        return false;

    const float t = pixel.along, rest = 1 - t;
    paint.strength = pixel.coverage * paint.edge * scale * (t * now.weight + rest * before.weight);
    if (!pixel.depth)
        paint.strength *= std::max(factor, 0.0f);
    if (paint.strength < nothing)
        return false;
    paint.strength = std::min(255.0f, paint.strength);

    // Before the first pick-up there may have been no colour.
    const bool has_before = before.weight >= nothing;
    const float new_share = has_before ? t / now.weight : 1 / now.weight,
                old_share = has_before ? rest / before.weight : 0;
    paint.red = new_share * now.red + old_share * before.red;
    paint.green = new_share * now.green + old_share * before.green;
    paint.blue = new_share * now.blue + old_share * before.blue;
    paint.amount = scale * (has_before ? t * amount + rest * amount_before : amount);
    paint.depth = scale * (has_before ? t * depth + rest * depth_before : depth);
    return paint.amount >= nothing;
}

// Where a stroke starts, turns and ends, long bristles reach farther than short ones.
bool OilDeposit::BreakIntoStreaks(const OilPixel& pixel, Mixture& paint) const
{
    paint.streak = paint.strength;
    const float t = pixel.along, s = pixel.across;
    const auto noise = [&](double across, double along) {
        return noise_at(nearest_noise_place(double(m_rib.noise_offset) + std::rint(across)),
                        nearest_noise_place(along)) -
               0.5f;
    };
    float reach, least, full;
    if (m_part == OilPart::Middle) {
        return true;
    } else if (m_part == OilPart::Dab) {
        const float density = m_edge_length * 20000 + 800000;
        reach = gauss(t - 0.5f) * gauss(s - 0.5f) +
                0.24f * (0.5f + 1.5f * m_values.bristling * noise(t * density * 0.5f, density * s));
        least = 0.3f;
        full = 0.65f;
    } else {
        const float density = m_edge_length * std::max(0.01f, 1 - m_values.clumpiness) * 40000 + 400000;
        const float longer = 0.25f * paint.length - 0.45f;
        const float place = std::clamp(m_part == OilPart::End ? t - longer : t + longer, 0.0f, 1.0f);
        const float grain = 0.5f + 0.75f * m_values.bristling * noise(place * density * 0.0001f, (2 * s - 1) * density);
        least = 0.5f - 0.15f * m_values.bristling;
        full = 0.6f;
        reach = gauss(m_part == OilPart::End ? place : 1 - place) + 0.8f * least * grain;
    }
    if (reach <= least)
        return false;
    if (reach < full) {
        paint.strength *= (reach - least) / (full - least);
        paint.faded = true;
    }
    paint.streak = paint.strength;
    return paint.strength >= nothing;
}

// Less paint where it runs out, where the selection holds it back, and where the paper is low.
bool OilDeposit::Fade(const OilPixel& pixel, Mixture& paint) const
{
    float& strength = paint.strength;
    if (paint.amount < m_values.trail_length)
        strength *= paint.amount / m_values.trail_length;
    if (strength < nothing)
        return false;
    if (m_selects)
        strength -= float(pixel.selection);
    if (strength < nothing)
        return false;

    const bool bare =
        !pixel.depth || float(int32_t(*pixel.depth) - bare_canvas) * m_values.depth_scale_inverse < nothing;
    if (!(m_values.grain_inverse < 1) || !bare)
        return true;
    const float whole = m_values.load > 0 ? float(m_values.load) : float(m_values.wet_amount);
    const float fullness = whole > nothing ? std::min(1.0f, paint.amount / whole) : 0;
    const float height = float(255 - pixel.grain) / 255;
    const float on_paper = m_values.grain_inverse <= 0
                               ? 0
                               : std::min(255.0f, height * strength * m_values.grain_curve * m_values.grain_factor);
    strength += (1 - fullness) * (1 - fullness) * (on_paper - strength);
    return strength >= nothing;
}

void OilDeposit::WriteColor(uint32_t& pixel, const Mixture& paint, float opacity) const
{
    if (opacity < nothing)
        return;
    const float share = opacity / 255;
    const auto rounded = [](float channel) { return int32_t(std::lrint(std::clamp(channel, 0.0f, 255.0f))); };
    const auto blended = [&](const auto& mix) {
        return pack_pixel(0, rounded(mix(float(red_of(pixel)), paint.red)),
                          rounded(mix(float(green_of(pixel)), paint.green)),
                          rounded(mix(float(blue_of(pixel)), paint.blue)));
    };
    const auto over = [share](float old, float paint_channel) { return (1 - share) * old + share * paint_channel; };
    if (m_edits_mask) { // the mask's value lies where red does
        const float value = (1 - share) * float(red_of(pixel)) + share * paint.blue;
        pixel = (pixel & 0xFF00FFFF) | uint32_t(rounded(value)) << 16;
        return;
    }
    if (!m_transparent || m_keeps_clear) {
        pixel = (pixel & 0xFF000000) | blended(over);
        return;
    }
    const float old_share = float(255 - (pixel >> 24)) / 255;
    if (old_share == 0 || 255 - opacity < nothing) {
        pixel =
            uint32_t(255 - rounded(opacity)) << 24 | blended([](float, float paint_channel) { return paint_channel; });
        return;
    }
    const float whole = old_share + share - old_share * share;
    const uint32_t colors = blended([=](float old, float paint_channel) {
        return (old_share * old + share * paint_channel - old_share * share * old) / whole;
    });
    pixel = uint32_t(255 - rounded(whole * 255)) << 24 | colors;
}

void OilDeposit::WriteDepth(const OilPixel& pixel, const Mixture& paint) const
{
    const float there = float(int32_t(*pixel.depth) - bare_canvas);
    const float paint_there = there * m_values.depth_scale_inverse, paint_share = std::min(1.0f, paint.amount * 1e-6f);
    float relief;
    if (m_part == OilPart::Dab) {
        const double density = m_edge_length * 400 + 20000;
        relief = 0.5f + 0.5f * noise_at(nearest_noise_place(pixel.column * density + m_rib.noise_offset),
                                        nearest_noise_place(pixel.row * density + m_rib.noise_offset));
    } else {
        const double across = std::trunc((60000 - m_values.clumpiness * 50000.0) * paint.place);
        relief = 0.75f + 0.5f *
                             noise_at(nearest_noise_place(m_number * 5000.0 + m_rib.noise_offset),
                                      nearest_noise_place(across + m_rib.noise_offset)) *
                             (0.25f * m_values.bristling + 0.75f);
    }
    const float strength = relief * paint.strength, fresh = strength * paint_share * variant().depth;
    const int32_t base = there < 0 ? std::max(0, int32_t(*pixel.depth)) : bare_canvas;
    float height = fresh * m_values.depth_factor;
    if (m_part != OilPart::Dab) {
        const float carried = m_part == OilPart::Middle ? paint.depth : there;
        float pressed = std::min(there, m_values.depth_scale * std::min(1.0f, paint_there + paint_share) *
                                            (1 - paint.length * paint.edge));
        pressed = carried + (pressed - carried) * m_values.wetness * m_values.pressure;
        height = std::max(pressed, fresh) * m_values.depth_factor;
        if (pixel.on_side && there > 0 && there < height)
            height = there;
    }
    if (paint.faded && there > 0 && height > 0 && fresh < there)
        height = std::min(there, there + (height - there) * strength / 255);
    constexpr float highest = 0x7FFF;
    *pixel.depth = uint32_t(std::max<int64_t>(std::lrint(std::clamp(height, -highest, highest)) + base, 0));
}

bool OilDeposit::Paint(const OilPixel& pixel) const
{
    const float opacity = variant().opacity * m_values.opacity;
    if (!(pixel.coverage >= nothing && variant().opacity >= nothing && m_values.opacity >= nothing))
        return false;
    if (m_transparent) {
        const bool clear = pixel.color && *pixel.color >> 24 == 255;
        if ((clear && m_keeps_clear) || (m_selects && pixel.selection == 255))
            return false;
    }
    Mixture paint;
    if (!MixSamples(pixel, paint))
        return false;
    constexpr float inside = 0.8f, well = 0.2f;
    if (!BreakIntoStreaks(pixel, paint))
        return paint.edge > inside; // a gap between bristles is as it should be
    if (!Fade(pixel, paint))
        return paint.edge > inside && well * paint.streak < paint.strength;

    const float strength = std::clamp(opacity * paint.strength, 0.0f, 255.0f);
    if (pixel.color && stroke.paints_color)
        WriteColor(*pixel.color, paint, strength);
    if (pixel.depth)
        WriteDepth(pixel, paint);
    return paint.edge > inside && well * paint.streak < strength;
}

} // namespace bristlon
