#pragma once

// About 1 / sqrt(x) for x above 0, to single precision. `half` is 0.5 and `three` 3; the second argument plays no part.
double sqrtinv_(double x, double unused, float half, float three);
