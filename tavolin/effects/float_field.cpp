#include "tavolin/effects/float_field.h"

#include "tavolin/document/rects.h"

#include <array>
#include <bit>
#include <cmath>

template <class Work>
void FloatField::ForEachRow(const Work& work) const
{
#pragma omp parallel for schedule(static)
    for (int v = m_area.top; v < m_area.bottom; ++v)
        work(v);
}

FloatField::Values FloatField::NewValues(const Rect& area)
{
    return std::make_unique_for_overwrite<float[]>(size_t(rect_width(area)) * size_t(rect_height(area)));
}

FloatField::FloatField(const Rect& area, float value)
    : m_area(is_empty_rect(area) ? Rect{} : area), m_values(NewValues(m_area))
{
    ForEachRow([&](int v) { std::ranges::fill(Row(v), value); });
}

FloatField::FloatField(const FloatField& other) : m_area(other.m_area), m_values(NewValues(m_area))
{
    ForEachRow([&](int v) { std::ranges::copy(other.Row(v), Row(v).begin()); });
}

// Passes double their reach; a part of the last one makes up for what is missing. The reach of the widest pass stays
// within half of the rectangle.
FloatField::Smoothing FloatField::SmoothingFor(float radius) const
{
    const int smaller_side = std::min(Width(), rect_height(m_area));
    if (!(radius >= 1) || smaller_side < 2)
        return {0, 0};
    const double doublings = std::log2(double(radius));
    const int most_passes = int(std::bit_width(unsigned(smaller_side / 2))) - 1;
    const int passes = int(std::min(doublings, double(most_passes)));
    return {passes, std::min(doublings - passes, 1.0)};
}

// Weights 1, 2, 1 for pixels `step` apart, downwards and then across. The field goes that way by `amount`.
void FloatField::SmoothPass(float* columns, int step, float amount)
{
    const size_t width = size_t(Width());
    ForEachRow([&](int v) {
        const std::span<const float> above = Row(std::max(v - step, int(m_area.top)));
        const std::span<const float> below = Row(std::min(v + step, m_area.bottom - 1)), here = Row(v);
        float* const smoothed = &columns[Place(v)];
        for (size_t h = 0; h < width; ++h)
            smoothed[h] = (above[h] + 2 * here[h] + below[h]) / 4;
    });
    ForEachRow([&](int v) {
        const float* const from = &columns[Place(v)];
        float* const to = &m_values[Place(v)];
        const int last = int(width) - 1, inner = std::min(step, last + 1);
        const auto smooth = [&](int h, int left, int right) {
            to[h] += amount * ((from[left] + 2 * from[h] + from[right]) / 4 - to[h]);
        };
        for (int h = 0; h < inner; ++h)
            smooth(h, 0, std::min(h + step, last));
        for (int h = inner; h <= last - step; ++h)
            smooth(h, h - step, h + step);
        for (int h = std::max(inner, last - step + 1); h <= last; ++h)
            smooth(h, h - step, last);
    });
}

void FloatField::Smooth(const Smoothing& smoothing)
{
    const Values columns = NewValues(m_area);
    for (int pass = 0; pass < smoothing.full_passes; ++pass)
        SmoothPass(columns.get(), 1 << pass, 1);
    if (smoothing.last_amount != 0)
        SmoothPass(columns.get(), 1 << smoothing.full_passes, float(smoothing.last_amount));
}

void FloatField::Blur(float radius)
{
    Smooth(SmoothingFor(radius));
}

void FloatField::RaiseLocalContrast(float radius, float amount)
{
    if (radius == 0)
        return;
    const FloatField original = *this;
    Blur(radius);
    ForEachRow([&](int v) {
        std::ranges::transform(original.Row(v), Row(v), Row(v).begin(),
                               [amount](float before, float blurred) { return before + amount * (0.5f - blurred); });
    });
}

template <class Change>
void FloatField::ChangeByNeighbours(const Change& change)
{
    const FloatField before = *this;
    const int last = Width() - 1;
    ForEachRow([&](int v) {
        const std::array<std::span<const float>, 3> rows = {before.Row(std::max(v - 1, int(m_area.top))), before.Row(v),
                                                            before.Row(std::min(v + 1, m_area.bottom - 1))};
        for (int h = 0; h <= last; ++h) {
            const float pixel = rows[1][size_t(h)];
            float sum = -pixel, least = HUGE_VALF;
            for (int row = 0; row < 3; ++row)
                for (int column = h - 1; column <= h + 1; ++column) {
                    const float value = rows[size_t(row)][size_t(std::clamp(column, 0, last))];
                    sum += value;
                    if (row != 1 || column != h)
                        least = std::min(least, value);
                }
            Row(v)[size_t(h)] = change(pixel, sum, least);
        }
    });
}

void FloatField::FindEdges(float amount)
{
    if (amount == 0)
        return;
    ChangeByNeighbours([amount](float pixel, float neighbours, float) {
        const float edge = amount * (8 * pixel - neighbours);
        return std::clamp(edge <= 0.62f ? edge + 1 : edge, 0.0f, 1.0f);
    });
}

void FloatField::FillSurrounded(float pixel_threshold, float neighbour_threshold)
{
    ChangeByNeighbours([=](float pixel, float, float least) {
        return pixel > pixel_threshold && least > neighbour_threshold ? 1.0f : pixel;
    });
}

void FloatField::Stretch(float low, float high)
{
    const float range = high - low;
    ForEachRow([&](int v) {
        for (float& value : Row(v))
            value = range > 0 ? std::clamp((value - low) / range, 0.0f, 1.0f) : value > low ? 1.0f : 0.0f;
    });
}

namespace
{

// Of the way from one corner to another, the part before the field is 0.
float part_before_zero(float here, float there)
{
    return here / (here - there);
}

// The part of a cell where a field is above 0 that has these values at its corners: top left, top right, bottom left,
// bottom right. The border runs straight through the cell.
float covered_part(float c, float b, float e, float d)
{
    const auto corner = [](float here, float one_side, float other_side) { // which are both on the other side of 0
        return part_before_zero(here, one_side) * part_before_zero(here, other_side) / 2;
    };
    const auto half = [](float first, float first_outside, float second, float second_outside) {
        return (part_before_zero(first, first_outside) + part_before_zero(second, second_outside)) / 2;
    };
    switch ((c > 0) | (b > 0) << 1 | (e > 0) << 2 | (d > 0) << 3) {
    case 0:
        return 0;
    case 1:
        return corner(c, e, b);
    case 2:
        return corner(b, d, c);
    case 3:
        return half(b, d, c, e);
    case 4:
        return corner(e, d, c);
    case 5:
        return half(e, d, c, b);
    case 6:
        return corner(e, d, c) + corner(b, d, c);
    case 7:
        return 1 - corner(d, e, b);
    case 8:
        return corner(d, e, b);
    case 9:
        return corner(d, e, b) + corner(c, e, b);
    case 10:
        return half(b, c, d, e);
    case 11:
        return 1 - corner(e, d, c);
    case 12:
        return half(e, c, d, b);
    case 13:
        return 1 - corner(b, d, c);
    case 14:
        return 1 - corner(c, e, b);
    default:
        return 1;
    }
}

} // namespace

void FloatField::ReadCoverage(int v, int h, float threshold, std::span<uint8_t> coverage) const
{
    const std::span<const float> here = Row(v, h), below = Row(std::min(v + 1, m_area.bottom - 1), h);
    for (size_t i = 0; i < coverage.size(); ++i) {
        const size_t next = std::min(i + 1, here.size() - 1);
        coverage[i] = uint8_t(std::lround(255 * covered_part(here[i] - threshold, here[next] - threshold,
                                                             below[i] - threshold, below[next] - threshold)));
    }
}
