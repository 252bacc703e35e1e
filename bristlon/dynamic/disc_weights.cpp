#include "bristlon/dynamic/disc_weights.h"

#include "riplib/combine/vectors.h"

#include <cmath>

namespace bristlon
{

[[FOR_WIDE_VECTORS]] void disc_weights(const SoftDisc& disc, int left, float place, float y, int count, float* weights)
{
    const bool sharp = disc.outer <= disc.inner; // nothing lies on the edge
    const float x = disc.x, inner = disc.inner, band = sharp ? 1 : disc.outer - disc.inner;
    const float near = inner * inner, far = sharp ? std::nextafter(near, 0.0f) : disc.outer * disc.outer;
    const float down = (y - disc.y) * (y - disc.y);
    const int padded = (count + weights_at_once - 1) / weights_at_once * weights_at_once;
    for (int i = 0; i < padded; ++i) {
        const float dx = float(left + i) + place - x;
        const float square = dx * dx + down;
        const float outward = (std::sqrt(square) - inner) / band;
        const float soft = 1 - (3 - 2 * outward) * outward * outward;
        const float within = square < near ? 1 : soft;
        weights[i] = square > far ? 0 : within;
    }
}

} // namespace bristlon
