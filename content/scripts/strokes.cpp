// Strokes that the painter can try brushes with at once: short gestures of a pen, around their own centre.

#include "bristlon/shared/fixed_math.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <vector>

namespace
{

constexpr double pi = std::numbers::pi;
constexpr int points_a_stroke = 60;

struct Place {
    double h, v; // pixels
};

struct Gesture {
    const char* name;
    Place (*at)(double t); // from 0 to 1
};
constexpr Gesture gestures[] = {
    {"Line",
     [](double t) {
         return Place{200 * t - 100, 0};
     }},
    {"Arc",
     [](double t) {
         return Place{-100 * std::cos(pi * t), 25 - 50 * std::sin(pi * t)};
     }},
    {"Wave",
     [](double t) {
         return Place{240 * t - 120, 30 * std::sin(4 * pi * t)};
     }},
    {"Zigzag",
     [](double t) {
         return Place{200 * t - 100, 60 * std::abs(std::fmod(6 * t, 2) - 1) - 30};
     }},
    {"Loop",
     [](double t) {
         return Place{160 * t - 80 - 45 * std::sin(2 * pi * t), 50 * std::cos(2 * pi * t)};
     }},
    {"Spiral",
     [](double t) {
         return Place{80 * t * std::cos(6 * pi * t), 80 * t * std::sin(6 * pi * t)};
     }},
    {"Dot",
     [](double t) {
         return Place{2 * t, 0};
     }},
};

// The pen is set down softly and lifted the same way.
double pressure_at(double t)
{
    return std::min(1.0, 0.15 + 1.1 * std::sin(pi * t));
}

} // namespace

int main(int, char** arguments)
{
    std::ofstream out(std::filesystem::path(arguments[1]) / "strokes.xml");
    out << "<resources file=\"Strokes.rsr\">\n";
    int id = 1000;
    for (const Gesture& gesture : gestures) {
        out << "<data type=\"STRK\" id=\"" << id++ << "\" name=\"" << gesture.name << "\"><i16>" << points_a_stroke
            << "</i16>\n";
        for (int i = 0; i < points_a_stroke; ++i) {
            const double t = double(i) / (points_a_stroke - 1);
            const Place place = gesture.at(t);
            out << "<i32>" << nearest_fixed(place.h) << ' ' << nearest_fixed(place.v) << ' ' << i << ' '
                << nearest_fixed(pressure_at(t)) << " 0 0 65536 0</i32>\n"; // tilt, bearing, wheel, rotation
        }
        out << "</data>\n";
    }
    out << "</resources>\n";
    return out.flush() ? 0 : 1;
}
