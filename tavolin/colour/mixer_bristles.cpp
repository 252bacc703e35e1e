#include "tavolin/colour/mixer_bristles.h"

#include "bristlon/shared/value_noise.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/mixer_pixels.h"

#include <algorithm>

namespace
{

int nearest(float value)
{
    return int(std::lround(value));
}

float noise(int32_t x, int32_t y)
{
    return bristlon::noise_at(x, y);
}

float gauss_falloff(float x)
{
    return std::exp(-(3.5f * x) * (3.5f * x) / 2);
}

// Alike from both ends of the brush.
template <class Value>
BristleProfile profile(Value&& value)
{
    BristleProfile result;
    for (int i = 0; i < bristle_count / 2; ++i)
        result[size_t(i)] = result[size_t(bristle_count - 1 - i)] = value(i);
    return result;
}

const BristleProfile& oil_contact()
{
    static const BristleProfile contact =
        profile([](int i) { return i < 12 ? gauss_falloff(1 - float(i) / 12) : 1.0f; });
    return contact;
}

const BristleProfile& smear_contact()
{
    static const BristleProfile contact = profile([next = 0.0f](int i) mutable {
        const float value = next;
        next = i < 20 ? value + (1 - value) * 0.2f : 1;
        return value;
    });
    return contact;
}

// The outer bristles take up little.
const BristleProfile& resistance()
{
    static const BristleProfile values = profile([next = 0.7f](int i) mutable {
        const float value = next;
        next = i < 30 ? value + (0.05f - value) * 0.4f : 0.05f;
        return value;
    });
    return values;
}

// The paint of some neighbouring bristles.
struct Mixture {
    float alpha = 0, load = 0;
    float channels[3] = {}; // times alpha

    void Add(uint32_t colour, int bristle_load, float weight)
    {
        const float share = std::round(float(alpha_of(colour)) * weight);
        alpha += share;
        load += float(bristle_load) * weight;
        for (int i = 0; i < 3; ++i)
            channels[i] += share * float(channel(colour, channel_shifts[i]));
    }
    float Channel(int i) const { return alpha > 0 ? channels[i] / alpha : 0; }
};

int paint_amount(uint32_t paint)
{
    constexpr int opaque_pad = 20000;
    return int(alpha_of(paint)) * opaque_pad >> 11;
}

} // namespace

const CColorMixOilPaint::Temper& CColorMixOilPaint::Nature() const
{
    static const Temper temper = {oil_contact(), 10000, 400000, 0.5f * 0.95f};
    return temper;
}

const CColorMixOilPaint::Temper& CColorMixSmearTool::Nature() const
{
    static const Temper temper = {smear_contact(), 100000, 4000000, 0.5f * 0.95f * 65535 / 1048575};
    return temper;
}

bool CColorMixOilPaint::BeginStroke(Pad pad, const PenPoint& point)
{
    if (!mixer_strip(m_now.colours, m_reversed))
        m_now.colours.fill(0xFF000000 | current_colors().selected->rgb);
    m_now.loads.fill(full_load);
    m_before = m_now;
    const float half = BrushSize() / 2;
    constexpr float straight_on = 1.4142f;
    const bool changed = [&] {
        if (Straightness() < straight_on || (point.place - m_previous.place).Length() <= half)
            return LayFirstDab(pad, point);
        m_section_before = SectionAt(m_previous.place, m_start_direction).Moved(m_direction * -BrushSize());
        ++m_segments;
        m_phase = Phase::FirstSegment;
        return LayQuad(pad, SectionAt(point.place, m_start_direction));
    }();
    m_noise_phase = bristlon::nearest_noise_place(m_noise_phase + double(half) * 5000);
    return changed;
}

bool CColorMixOilPaint::LayFirstDab(Pad pad, const PenPoint& point)
{
    const PadSection section = SectionAt(point.place, m_start_direction);
    const float quarter = BrushSize() / 4;
    m_section_before = section.Moved(m_direction * -quarter);
    m_phase = Phase::FirstDab;
    return LayQuad(pad, section.Moved(m_start_direction * quarter));
}

bool CColorMixSmearTool::BeginStroke(Pad, const PenPoint&)
{
    m_now = m_before = {};
    return false;
}

bool CColorMixOilPaint::LaySegment(Pad pad, const PenPoint& point)
{
    constexpr float turned_back = 1.42f;
    const PadSection section = SectionAt(point.place, m_start_direction);
    m_phase = Phase::Segment;
    if (m_segments == 1) {
        m_phase = Phase::FirstSegment;
        m_section_before = section.Moved(m_direction * -BrushSize());
        m_previous_direction = m_direction;
    }
    bool changed = false;
    const auto lay = [&] {
        PickUp(pad, section);
        DiffuseBristles();
        changed |= LayQuad(pad, section);
    };
    if (Straightness() < turned_back) {
        m_reversed = !m_reversed;
        m_phase = Phase::Turn;
        m_section_before = section.Moved(m_direction * (-BrushSize() / 2));
        lay();
    }
    lay();
    m_noise_phase = bristlon::nearest_noise_place(m_noise_phase + 500.0 * (m_last.place - m_previous.place).Length() +
                                                  500.0 * point.pressure);
    return changed;
}

bool CColorMixOilPaint::FinishStroke(Pad pad, const PenPoint& point)
{
    constexpr float turned_back = 1.4142f;
    bool changed = false;
    if (m_segments > 0) {
        m_phase = Phase::End;
        if (Straightness() < turned_back) {
            std::swap(m_section_before.left, m_section_before.right);
            m_reversed = !m_reversed;
        }
        changed = LayQuad(pad, SectionAt(point.place, m_direction).Moved(m_direction * (BrushSize() / 2)));
        m_noise_phase = bristlon::nearest_noise_place(
            m_noise_phase + 100.0 * (m_last.place - m_previous.place).Length() + 100.0 * point.pressure);
    }
    if (dirty_brush_mode())
        publish_bristles(m_now.colours, m_reversed, m_direction);
    return changed;
}

const uint32_t* CColorMixOilPaint::PixelUnder(Pad pad, const PadSection& section, int bristle)
{
    const FloatPoint way = section.right - section.left;
    const float steps = way.Length();
    const float share = (float(bristle_count - 1 - bristle) + 0.5f) / bristle_count;
    const FloatPoint place = section.left + way * std::min(std::ceil(share * steps) / steps, 1.0f);
    const int x = nearest(place.x), y = nearest(place.y);
    if (x < 0 || y < 0 || x >= mixer_side || y >= mixer_side)
        return nullptr;
    return &pad[size_t(y) * mixer_side + size_t(x)];
}

float CColorMixOilPaint::Readiness(int bristle)
{
    return 1 - resistance()[size_t(bristle)];
}

void CColorMixOilPaint::Take(int bristle, uint32_t paint, int amount, int load)
{
    uint32_t& colour = m_now.colours[size_t(bristle)];
    colour = paint_over(colour, (paint & 0xFFFFFF) | uint32_t(std::max(amount, 0)) << 24);
    m_now.loads[size_t(bristle)] = std::clamp(load, 0, full_load);
}

void CColorMixOilPaint::PickUp(Pad pad, const PadSection& section)
{
    m_before = m_now;
    const float width = (section.right - section.left).Length();
    if (width < 0.00001f)
        return;
    const float spread = (width * 500 + 20000) * (1 + m_last.pressure) + 150;
    for (int j = 0; j < bristle_count; ++j) {
        const uint32_t* const paint = PixelUnder(pad, section, j);
        if (!paint)
            continue;
        const float chance = noise(m_noise_phase, bristlon::nearest_noise_place(double(spread) * j)),
                    ready = chance * Readiness(j);
        const int there = paint_amount(*paint);
        int load = m_now.loads[size_t(j)], amount = 0;
        if (load < there) {
            load = std::min(load + nearest(ready * 0.25f * float(there - load)), full_load);
            amount = std::min(nearest(ready * float(load) * 30 / float(there)), 158);
        } else {
            if (there > 0)
                amount = std::min(nearest(ready * float(load) * 10 / float(there)), 128);
            load -= nearest(chance * 200);
        }
        Take(j, *paint, amount, load);
    }
}

void CColorMixSmearTool::PickUp(Pad pad, const PadSection& section)
{
    m_before = m_now;
    if ((section.right - section.left).Length() < 0.00001f)
        return;
    for (int j = 0; j < bristle_count; ++j) {
        const uint32_t* const paint = PixelUnder(pad, section, j);
        if (!paint)
            continue;
        const float ready = Readiness(j);
        const int there = paint_amount(*paint);
        int load = m_now.loads[size_t(j)], amount = 0;
        if (load < there) {
            load = std::min(load + nearest(float(there - load) * ready * 0.25f), full_load);
            amount = std::min(nearest(float(load) * ready * 45 / float(there)), 208);
        } else {
            if (there > 0)
                amount = std::min(nearest(ready * float(load) * 20 / float(there)), 188);
            load -= 100;
        }
        Take(j, *paint, amount, load);
    }
}

// Neighbouring bristles share their paint.
void CColorMixOilPaint::DiffuseBristles()
{
    const BristleColours old = m_now.colours;
    for (int i = 0; i < bristle_count; ++i) {
        const uint32_t own = old[size_t(i)], left = old[size_t(std::max(i - 1, 0))],
                       right = old[size_t(std::min(i + 1, bristle_count - 1))];
        const uint32_t weights[] = {alpha_of(left) / 2, alpha_of(own), alpha_of(right) / 2};
        const uint32_t sum = std::max(weights[0] + weights[1] + weights[2], 1u);
        uint32_t mixed = sum / 2 << 24;
        for (const int shift : channel_shifts)
            mixed |= (channel(left, shift) * weights[0] + channel(own, shift) * weights[1] +
                      channel(right, shift) * weights[2]) /
                         sum
                     << shift;
        m_now.colours[size_t(i)] = mixed;
    }
}

// Strokes begin and end in streaks.
int CColorMixOilPaint::Streaked(int alpha, const Deposit& deposit) const
{
    const auto thinned = [alpha](float strength, float none, float all) {
        if (strength <= none)
            return 0;
        return strength < all ? nearest(float(alpha) * (strength - none) / (all - none)) : alpha;
    };
    if (m_phase == Phase::Segment)
        return alpha;
    if (m_phase == Phase::FirstDab) {
        const double spread = double(deposit.width) * 20000 + 800000;
        const float grain =
            noise(bristlon::nearest_noise_place(m_noise_phase + std::round(deposit.along * spread * 0.5)),
                  bristlon::nearest_noise_place(deposit.across * spread));
        const float shape = gauss_falloff(deposit.along - 0.5f) * gauss_falloff(deposit.across - 0.5f);
        return thinned(shape + grain * 0.3f * 0.8f, 0.3f, 0.63f);
    }
    const Temper& temper = Nature();
    const double spread = double(deposit.width) * temper.streak_width + temper.streak_base;
    const float grain =
        noise(bristlon::nearest_noise_place(m_noise_phase + std::round(deposit.along * spread * 0.0001)),
              bristlon::nearest_noise_place((2 * deposit.across - 1) * spread));
    const float shape = gauss_falloff(m_phase == Phase::End ? deposit.along : 1 - deposit.along);
    return thinned(shape + grain * temper.streak_strength, 0.5f, 0.73f);
}

void CColorMixOilPaint::DepositPixel(uint32_t& pixel, const Deposit& deposit)
{
    // The ends of a stroke are pointed.
    float across = 1 - deposit.across;
    if (m_phase == Phase::FirstSegment || m_phase == Phase::End) {
        const float narrowing = gauss_falloff(m_phase == Phase::End ? deposit.along : 1 - deposit.along);
        across = (across - 0.5f) / narrowing + 0.5f;
        if (across < 0 || across > 1)
            return;
    }

    // The bristles that touch the pixel
    constexpr float last_bristle = bristle_count - 1;
    const float centre = across * last_bristle, reach = bristle_count / std::max(deposit.width, 0.01f) / 2;
    const float low = std::max(centre - reach, 0.0f), high = std::min(centre + reach, last_bristle);
    const BristleProfile& contact = Nature().contact;
    Mixture current, start;
    float touch = 0;
    for (int i = int(low); i < bristle_count && float(i) < high; ++i) {
        const size_t bristle = size_t(i);
        const float weight = std::min(high, float(i + 1)) - std::max(low, float(i));
        touch += weight * contact[bristle];
        current.Add(m_now.colours[bristle], m_now.loads[bristle], weight);
        start.Add(m_before.colours[bristle], m_before.loads[bristle], weight);
    }

    float share = deposit.along; // of the segment's end
    if (current.alpha == 0)
        share = 0;
    else if (start.alpha == 0)
        share = 1;
    const float a_bristle = deposit.width / bristle_count;
    const float paint = current.alpha * share + start.alpha * (1 - share);
    int alpha = Streaked(nearest(paint * a_bristle * deposit.coverage * a_bristle * touch), deposit);
    constexpr int running_dry = 1000;
    const int load = nearest(a_bristle * (current.load * share + start.load * (1 - share)));
    if (load < running_dry)
        alpha = alpha * load / running_dry;
    if (alpha <= 0)
        return;
    uint32_t colour = uint32_t(std::min(alpha, 255)) << 24;
    for (int i = 0; i < 3; ++i) {
        const int mixed = nearest(start.Channel(i) * (1 - share) + current.Channel(i) * share);
        colour |= uint32_t(std::min(mixed, 255)) << channel_shifts[i];
    }
    pixel = paint_over(pixel, colour);
}
