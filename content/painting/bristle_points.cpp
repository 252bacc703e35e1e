// The hairs of bristle brushes: points spread evenly over a square that repeats without seams.

#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <random>
#include <vector>

namespace
{

struct Place {
    double x, y;
};

constexpr int point_count = 512;
constexpr int candidates_per_point = 12;

// Across the edges, too.
double squared_distance(const Place& a, const Place& b)
{
    const auto along = [](double from, double to) {
        const double direct = std::abs(from - to);
        return std::min(direct, 1 - direct);
    };
    return along(a.x, b.x) * along(a.x, b.x) + along(a.y, b.y) * along(a.y, b.y);
}

double squared_spacing(const Place& place, const std::vector<Place>& others)
{
    double nearest = 1;
    for (const Place& other : others) {
        if (&other != &place)
            nearest = std::min(nearest, squared_distance(place, other));
    }
    return nearest;
}

// Of a few random places, the one farthest from all others.
std::vector<Place> spread_points()
{
    std::mt19937 random(20);
    std::uniform_real_distribution<double> anywhere(0, 1);
    std::vector<Place> points;
    while (points.size() < point_count) {
        Place best = {anywhere(random), anywhere(random)};
        double spacing = squared_spacing(best, points);
        for (size_t i = 0; i < candidates_per_point * (points.size() + 1) / 4; ++i) {
            const Place candidate = {anywhere(random), anywhere(random)};
            const double other = squared_spacing(candidate, points);
            if (other > spacing) {
                best = candidate;
                spacing = other;
            }
        }
        points.push_back(best);
    }
    return points;
}

uint32_t fraction(double value)
{
    return uint32_t(value * 4294967295.0);
}

} // namespace

int main(int, char** arguments)
{
    const std::vector<Place> points = spread_points();
    std::ofstream out(std::filesystem::path(arguments[1]) / "bristle_points.xml");
    out << "<resources>\n<data type=\"PST2\" id=\"1\"><u16>" << points.size() << "</u16>\n";
    for (const Place& point : points)
        out << "<u32>" << fraction(point.x) << ' ' << fraction(point.y) << ' '
            << fraction(squared_spacing(point, points)) << "</u32>\n";
    out << "</data>\n</resources>\n";
    return out.flush() ? 0 : 1;
}
