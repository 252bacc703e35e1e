#include "tavolin/colour/mixer_strokes.h"

#include <algorithm>
#include <optional>

// Paint between two places of the brush.

namespace
{

std::optional<FloatPoint> crossing(const PadSection& one, const PadSection& other)
{
    const FloatPoint a = one.right - one.left, b = other.right - other.left, between = other.left - one.left;
    const float area = cross(a, b);
    if (area == 0)
        return {};
    const float on_one = cross(between, b) / area, on_other = cross(between, a) / area;
    if (on_one < 0 || on_one > 1 || on_other < 0 || on_other > 1)
        return {};
    return one.left + a * on_one;
}

// Where a row of pixels meets the outline.
struct Meeting {
    float x, along, across;
};

// The pixel's distance from a side, level or upright, whichever is shorter. Beside its ends that is the distance from
// them: where the brush turns, the line through a short side runs across the whole brush.
class SideDistance
{
public:
    SideDistance(FloatPoint from, FloatPoint to) : m_from(from), m_way(to - from)
    {
        const float longer = std::max(std::abs(m_way.x), std::abs(m_way.y));
        m_factor = longer > 0 ? 1 / longer : 0;
    }
    float Coverage(FloatPoint pixel) const
    {
        if (m_factor == 0)
            return 1;
        const FloatPoint offset = pixel - m_from;
        const float along = dot(m_way, offset), whole = dot(m_way, m_way);
        if (along < 0 || along > whole)
            return std::min((along < 0 ? offset : offset - m_way).Length(), 1.0f);
        return std::min(std::abs(cross(m_way, offset)) * m_factor, 1.0f);
    }

private:
    FloatPoint m_from, m_way;
    float m_factor;
};

// Four corners; the brush moves from `from` to `to`.
class Quad
{
public:
    Quad(const PadSection& from, const PadSection& to)
        : from(from), to(to), m_left_side(from.left, to.left), m_right_side(from.right, to.right)
    {
    }

    // False: the row passes by.
    bool Meet(float y, Meeting& first, Meeting& last) const
    {
        bool met = false;
        const auto note = [&](FloatPoint start, FloatPoint end, auto&& place) {
            if (start.y == end.y || y < std::min(start.y, end.y) || y > std::max(start.y, end.y))
                return;
            const float t = (y - start.y) / (end.y - start.y);
            Meeting meeting = place(t);
            meeting.x = start.x + t * (end.x - start.x);
            if (!met || meeting.x < first.x)
                first = meeting;
            if (!met || meeting.x > last.x)
                last = meeting;
            met = true;
        };
        note(from.left, from.right, [](float t) { return Meeting{0, 0, t}; });
        note(to.left, to.right, [](float t) { return Meeting{0, 1, t}; });
        note(from.left, to.left, [](float t) { return Meeting{0, t, 0}; });
        note(from.right, to.right, [](float t) { return Meeting{0, t, 1}; });
        return met;
    }

    float WidthAt(float along) const
    {
        return (from.right - from.left + (to.right - to.left - from.right + from.left) * along).Length();
    }
    float CoverageAt(FloatPoint pixel) const
    {
        return std::min(m_left_side.Coverage(pixel), m_right_side.Coverage(pixel));
    }

    const PadSection from, to;

private:
    const SideDistance m_left_side, m_right_side;
};

// The first whole number above `edge`, within the pad: quads that share an edge share no pixel.
int first_above(float edge)
{
    return int(std::clamp(std::floor(edge) + 1, 0.0f, float(mixer_side)));
}

} // namespace

bool CColorMixToolBase::FillQuad(Pad pad, const PadSection& from, const PadSection& to)
{
    const Quad quad(from, to);
    const auto [top, bottom] = std::minmax({from.left.y, from.right.y, to.left.y, to.right.y});
    bool changed = false;
    for (int y = first_above(top), end = first_above(bottom); y < end; ++y) {
        Meeting first{}, last{};
        if (!quad.Meet(float(y), first, last))
            continue;
        const float run = last.x - first.x;
        for (int x = first_above(first.x), row_end = first_above(last.x); x < row_end; ++x) {
            const float t = run < 0.0005f ? 0 : (float(x) - first.x) / run;
            const float along = std::clamp(first.along + t * (last.along - first.along), 0.0f, 1.0f);
            const float across = std::clamp(first.across + t * (last.across - first.across), 0.0f, 1.0f);
            DepositPixel(pad[size_t(y) * mixer_side + size_t(x)],
                         {along, across, quad.WidthAt(along), quad.CoverageAt({float(x), float(y)})});
            changed = true;
        }
    }
    return changed;
}

bool CColorMixToolBase::LayQuad(Pad pad, const PadSection& to)
{
    constexpr float turning = 1.99f, sliver = 0.0001f;
    const PadSection from = m_section_before;
    m_section_before = to;
    const std::optional<FloatPoint> meeting = crossing(from, to);
    if (!meeting)
        return FillQuad(pad, from, to);
    const bool left_inside = cross(from.right - to.right, *meeting - to.right) < 0;
    if (Straightness() < turning) // a fan about the end that hardly moves
        return left_inside ? FillQuad(pad, {to.left, from.right}, {from.left, to.right})
                           : FillQuad(pad, {from.left, to.right}, {to.left, from.right});
    if (left_inside) {
        m_section_before = {(from.left + to.left) * 0.5f, from.right};
        const FloatPoint moved = m_section_before.left - from.left;
        return FillQuad(pad, from, {m_section_before.left, from.right + moved * sliver});
    }
    m_section_before = {from.left, (from.right + to.right) * 0.5f};
    const FloatPoint moved = m_section_before.right - from.right;
    return FillQuad(pad, from, {from.left + moved * sliver, m_section_before.right});
}
