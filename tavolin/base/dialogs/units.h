#pragma once

#include <cstdint>
#include <numbers>

// Lengths as dialogs show them. The codes are the choices of the unit pop-ups, and stand in documents.
enum LengthUnit : int16_t {
    kPixels = 1,
    kInches = 2,
    kCentimetres = 3,
    kPoints = 4,
    kPicas = 5,
    kColumns = 6, // of two inches
    kPercent = 7, // of a reference length
};

// `reference` is in pixels. Codes that are none count as pixels.
double pixels_to_units(double pixels, int16_t unit, double dpi, double reference);
double units_to_pixels(double length, int16_t unit, double dpi, double reference);

constexpr float degrees_to_radians(float degrees)
{
    return float(degrees * std::numbers::pi / 180);
}
constexpr float radians_to_degrees(float radians)
{
    return float(radians * 180 / std::numbers::pi);
}
