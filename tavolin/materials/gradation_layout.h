#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/materials/gradation.h"

#include <array>
#include <cstdint>
#include <memory>

class NativeBitmap;

// The colours of a gradient from end to end, ready for pixels.
inline constexpr int gradation_ramp_size = 4097;
using GradationRamp = std::array<uint32_t, gradation_ramp_size>;
void fill_gradation_ramp(const Gradation& gradation, GradationRamp& ramp);

// A gradient laid over an area: it runs once from end to end over all the places that were included.
class GradationLayout
{
public:
    GradationLayout(const Gradation& gradation, Point centre);

    void Include(int h, int v);
    void IncludeCorners(const Rect& area);

    void GetRun(const GradationRamp& ramp, int row, int column, int count, uint32_t* pixels) const;

private:
    double Projected(double h, double v) const { return m_cos * h - m_sin * v; }
    double Position(double h, double v) const; // 0 to 1
    bool IsAtSeam(int h, int v, double position) const;
    uint32_t MeanWithin(const GradationRamp& ramp, int h, int v) const;

    GradationType m_type;
    Point m_centre;
    double m_cos, m_sin;
    double m_turn, m_spirality; // in turns
    bool m_any = false;
    double m_first = 0, m_last = 0; // projections, of linear gradients
    double m_radius = 0;            // of the farthest place
};

// What a gradient looks like over a rectangle of its own.
std::shared_ptr<const NativeBitmap> gradation_picture(const Gradation& gradation, int width, int height);
