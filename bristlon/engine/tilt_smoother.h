#pragma once

#include <array>

namespace bristlon
{

// The mean of the last 25 samples; as they come until there are so many.
class PointSmoother
{
public:
    double Smooth(double sample);

private:
    std::array<double, 25> m_samples{};
    size_t m_count = 0;
};

double smooth_tilt(double tilt);
void restart_tilt();

} // namespace bristlon
