#pragma once

#include <algorithm>
#include <cmath>

namespace theme
{

// How large the interface is drawn, in quarters, for the size of letters that the user asks of all programs. The
// largest dialogs stay on the monitor whole, so that their buttons can be reached.
inline double fitting_scale(double pixels_per_inch, int monitor_width, int monitor_height)
{
    constexpr double dialogs_wide = 960, dialogs_high = 600; // at scale 1
    const double most = std::min(monitor_width / dialogs_wide, monitor_height / dialogs_high);
    const double wanted = std::round(pixels_per_inch / 96 * 4) / 4;
    return std::max(1.0, std::min(wanted, std::floor(most * 4) / 4));
}

} // namespace theme
