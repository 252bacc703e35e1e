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
    samples_[count_++ % samples_.size()] = sample;
    if (count_ <= samples_.size())
        return sample;
    return std::accumulate(samples_.begin(), samples_.end(), 0.0) / double(samples_.size());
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
