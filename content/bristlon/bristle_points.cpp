#include <algorithm>
#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <random>
#include <vector>

// Spreads the bristles of static bristle dabs over a square: without order, but evenly, also across its edges, since
// dabs are tiled with it. Each new point is the candidate that lies farthest from all others.

namespace
{

constexpr int point_count = 256;
constexpr int candidates_for_each = 10;

struct PlacePoint {
    double x, y;
};

double wrapped_distance(PlacePoint a, PlacePoint b)
{
    const double dx = std::abs(a.x - b.x), dy = std::abs(a.y - b.y);
    return std::hypot(std::min(dx, 1 - dx), std::min(dy, 1 - dy));
}

double room_at(PlacePoint place, const std::vector<PlacePoint>& points)
{
    double room = 1;
    for (const PlacePoint& point : points)
        room = std::min(room, wrapped_distance(place, point));
    return room;
}

std::vector<PlacePoint> spread_points()
{
    std::mt19937 random(1);
    const auto fraction = [&] { return random() / 4294967296.0; };
    std::vector<PlacePoint> points;
    while (points.size() < point_count) {
        PlacePoint best{};
        double most_room = -1;
        for (size_t i = 0; i <= candidates_for_each * points.size(); ++i) {
            const PlacePoint candidate = {fraction(), fraction()};
            if (const double room = room_at(candidate, points); room > most_room) {
                most_room = room;
                best = candidate;
            }
        }
        points.push_back(best);
    }
    return points;
}

} // namespace

int main(int, char** arguments)
{
    constexpr uint32_t square_spacing = 0x1000000; // of 256 points in a square of 2^32
    std::ofstream file(std::filesystem::path(arguments[1]) / "bristle_points.xml");
    file << "<resources>\n  <data type=\"PST2\" id=\"1\">\n    <u16>" << point_count << "</u16>\n";
    for (const PlacePoint& point : spread_points())
        file << "    <u32>" << uint32_t(point.x * 4294967296.0) << ' ' << uint32_t(point.y * 4294967296.0) << ' '
             << square_spacing << "</u32>\n";
    file << "  </data>\n</resources>\n";
    return file.flush() ? 0 : 1;
}
