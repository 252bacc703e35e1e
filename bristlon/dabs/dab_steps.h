#pragma once

#include "bristlon/dabs/dab_transform.h"

struct BrushVariant;

namespace bristlon
{

// Factors of the dab's two axes.
struct Squeeze {
    Fixed x, y;

    Fixed Smaller() const { return x < y ? x : y; }
    Fixed Larger() const { return x < y ? y : x; }
};

struct DabTransforms {
    DabMatrix inverse, forward;
};

// Which sizes, angles and squeezes of its dab a variant needs ahead of a stroke.
class DabSteps
{
public:
    explicit DabSteps(const BrushVariant& brush);

    int sizes = 1; // from the smallest
    int angles = 1;
    int squeezes = 1; // from the largest factors
    int64_t Count() const { return int64_t(sizes) * angles * squeezes; }

    Fixed Radius(int size) const;
    Fixed Angle(int angle) const;
    Squeeze SqueezeAt(int squeeze) const;
    DabTransforms Transforms(Fixed angle, Squeeze squeeze) const;

    bool squeezed = false; // the squeeze takes the place of the thinness
    Fixed thinness;

private:
    void ChooseSizes(const BrushVariant& brush);
    void ChooseAngles(const BrushVariant& brush);
    void ChooseSqueezes(const BrushVariant& brush);

    Fixed m_smallest_radius = 0;
    Fixed m_size_log = 0; // of the ratio between neighbouring sizes
    Fixed m_base_angle = 0;
    Fixed m_angle_step = 0;
    Squeeze m_largest{};
    Squeeze m_squeeze_step{};
};

// A squeeze never makes a dab of this radius thinner than a pixel.
Fixed clamp_squeeze_to_pixel(Fixed factor, Fixed radius);

} // namespace bristlon
