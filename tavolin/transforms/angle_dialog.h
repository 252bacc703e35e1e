#pragma once

#include <functional>
#include <optional>

// Asks for an angle in degrees, which counts against the clock; from -180 to 180. `preview` follows what is typed.
// None: the painter cancelled.
std::optional<double> angle_dialog(double start, const std::function<void(double angle)>& preview = {});
