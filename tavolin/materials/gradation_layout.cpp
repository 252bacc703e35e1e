#include "tavolin/materials/gradation_layout.h"

#include "bristlon/shared/pixels.h"
#include "platform/drawing/bitmap.h"

#include <algorithm>
#include <cmath>
#include <numbers>

void fill_gradation_ramp(const Gradation& gradation, GradationRamp& ramp)
{
    for (int i = 0; i < gradation_ramp_size; ++i)
        ramp[size_t(i)] = gradation.ColourAt(i << 4);
}

GradationLayout::GradationLayout(const Gradation& gradation, Point centre)
    : m_type(gradation.type),
      m_centre(centre),
      m_cos(std::cos(gradation.angle / 65536.0)),
      m_sin(std::sin(gradation.angle / 65536.0)),
      m_turn(double(gradation.angle) / Gradation::full_turn),
      m_spirality(gradation.spirality / 65536.0)
{
}

void GradationLayout::Include(int h, int v)
{
    const double place = Projected(h, v);
    m_first = m_any ? std::min(m_first, place) : place;
    m_last = m_any ? std::max(m_last, place) : place;
    m_radius = std::max(m_radius, std::hypot(h - m_centre.h, v - m_centre.v));
    m_any = true;
}

void GradationLayout::IncludeCorners(const Rect& area)
{
    for (const int h : {area.left, area.right})
        for (const int v : {area.top, area.bottom})
            Include(h, v);
}

// Angles grow downwards, from the right.
double GradationLayout::Position(double h, double v) const
{
    const double dh = h - m_centre.h, dv = v - m_centre.v;
    const double distance = m_radius > 0 ? std::hypot(dh, dv) / m_radius : 0;
    if (m_type == GradationType::Radial)
        return distance;
    double turns = std::atan2(dv, dh) / (2 * std::numbers::pi) + m_turn;
    if (m_type == GradationType::Spiral)
        turns += distance * m_spirality;
    return turns - std::floor(turns);
}

// Whether the last colour meets the first within a pixel.
bool GradationLayout::IsAtSeam(int h, int v, double position) const
{
    constexpr double half_diagonal = std::numbers::sqrt2 / 2;
    if (m_type == GradationType::Radial || m_radius <= 0)
        return false;
    const double distance = std::hypot(h - m_centre.h, v - m_centre.v);
    if (distance < 1)
        return true;
    const double outwards = m_type == GradationType::Spiral ? m_spirality / m_radius : 0;
    const double reach = half_diagonal * std::hypot(1 / (2 * std::numbers::pi * distance), outwards);
    return position < reach || position > 1 - reach;
}

uint32_t GradationLayout::MeanWithin(const GradationRamp& ramp, int h, int v) const
{
    constexpr int side = 4, count = side * side;
    int red = count / 2, green = count / 2, blue = count / 2;
    for (int i = 0; i < count; ++i) {
        const double place = Position(h + (i % side + 0.5) / side - 0.5, v + (i / side + 0.5) / side - 0.5);
        const uint32_t colour = ramp[size_t(place * (gradation_ramp_size - 1))];
        red += red_of(colour);
        green += green_of(colour);
        blue += blue_of(colour);
    }
    return pack_pixel(0, red / count, green / count, blue / count);
}

void GradationLayout::GetRun(const GradationRamp& ramp, int row, int column, int count, uint32_t* pixels) const
{
    constexpr double last = gradation_ramp_size - 1;
    const auto colour_at = [&](double place) { return ramp[size_t(std::clamp(place, 0.0, last))]; };
    if (m_type == GradationType::Linear) {
        constexpr double rounding = 1e-6; // the first corner is not just before the start
        const double scale = m_last > m_first ? last / (m_last - m_first) : 0;
        const double start = (Projected(column, row) - m_first) * scale + rounding;
        for (int i = 0; i < count; ++i)
            pixels[i] = colour_at(start + i * m_cos * scale);
        return;
    }
    for (int i = 0; i < count; ++i) {
        const double position = Position(column + i, row);
        pixels[i] =
            IsAtSeam(column + i, row, position) ? MeanWithin(ramp, column + i, row) : colour_at(position * last);
    }
}

std::shared_ptr<const NativeBitmap> gradation_picture(const Gradation& gradation, int width, int height)
{
    auto picture = std::make_shared<NativeBitmap>(width, height);
    GradationRamp ramp;
    fill_gradation_ramp(gradation, ramp);
    GradationLayout layout(gradation, {int16_t(height / 2), int16_t(width / 2)});
    layout.IncludeCorners({0, 0, int16_t(height), int16_t(width)});
    for (int v = 0; v < height; ++v) {
        uint32_t* const row = picture->Row(v);
        layout.GetRun(ramp, v, 0, width, row);
        std::for_each_n(row, width, [](uint32_t& pixel) { pixel |= 0xFF000000; });
    }
    return picture;
}
