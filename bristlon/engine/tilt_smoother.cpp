#include "bristlon/engine/tilt_smoother.h"

#include <numeric>

namespace bristlon
{

namespace
{

PointSmoother tilt_smoother;

} // namespace

double PointSmoother::Smooth(double sample)
{
    m_samples[m_count++ % m_samples.size()] = sample;
    if (m_count <= m_samples.size())
        return sample;
    return std::accumulate(m_samples.begin(), m_samples.end(), 0.0) / double(m_samples.size());
}

double smooth_tilt(double tilt)
{
    return tilt_smoother.Smooth(tilt);
}

void restart_tilt()
{
    tilt_smoother = {};
}

} // namespace bristlon
