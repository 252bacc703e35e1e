// The shipped selections: paths of about 200 pixels.

#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/frisket.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/shapes/frisket_curves.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numbers>

namespace
{

constexpr double size = 200, middle = size / 2;
constexpr uint32_t smooth_segment = 0x10000;

struct Place {
    double x, y;
};

TNxPoint fixed(Place place)
{
    return {nearest_fixed(place.x), nearest_fixed(place.y)};
}

frisket* new_path(const char* name)
{
    auto* const path = new frisket;
    path->name = TNxStringUTF8(name);
    path->opacity = 0xFFFF;
    path->flags = frisket_flag::active;
    return path;
}

frisket* polygon(const char* name, const std::vector<Place>& corners)
{
    frisket* const path = new_path(name);
    for (const Place& corner : corners)
        path->points.push_back(fixed(corner));
    path->points.push_back(path->points.front());
    return path;
}

// Corners on a circle; for a star every second one lies further in.
frisket* star(const char* name, int corners, double depth = 1)
{
    std::vector<Place> places;
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners, radius = i % 2 ? middle * depth : middle;
        places.push_back({middle + radius * std::sin(angle), middle - radius * std::cos(angle)});
    }
    return polygon(name, places);
}

struct Curve {
    Place anchor, c1, c2;
};

frisket* outline(const char* name, const std::vector<Curve>& curves)
{
    frisket* const path = new_path(name);
    path->flags |= frisket_flag::bezier_closed;
    for (const Curve& curve : curves)
        path->control_points.push_back({smooth_segment, fixed(curve.anchor), fixed(curve.c1), fixed(curve.c2)});
    points_from_control_points(*path);
    return path;
}

frisket* circle(const char* name, double radius)
{
    const double arm = radius * 0.5522847498, low = middle - radius, high = middle + radius;
    return outline(name, {{{middle, low}, {middle + arm, low}, {high, middle - arm}},
                          {{high, middle}, {high, middle + arm}, {middle + arm, high}},
                          {{middle, high}, {middle - arm, high}, {low, middle + arm}},
                          {{low, middle}, {low, middle - arm}, {middle - arm, low}}});
}

frisket* ring(const char* name)
{
    frisket* const outer = circle(name, middle);
    list_append(&outer->children, circle("", middle * 0.6));
    frisket_set_winding(*outer, false);
    return outer;
}

frisket* heart(const char* name)
{
    return outline(name, {{{100, 50}, {120, 0}, {200, 5}},
                          {{200, 65}, {200, 115}, {130, 150}},
                          {{100, 190}, {70, 150}, {0, 115}},
                          {{0, 65}, {0, 5}, {80, 0}}});
}

frisket* leaf(const char* name)
{
    return outline(name, {{{100, 0}, {185, 60}, {165, 150}}, {{100, 200}, {35, 150}, {15, 60}}});
}

frisket* cloud(const char* name)
{
    return outline(name, {{{40, 150}, {-10, 150}, {-5, 85}},
                          {{38, 85}, {35, 35}, {100, 25}},
                          {{115, 62}, {145, 40}, {180, 65}},
                          {{168, 95}, {210, 95}, {210, 150}},
                          {{165, 150}, {165, 150}, {40, 150}}});
}

} // namespace

int main(int, char** arguments)
{
    const std::filesystem::path folder = arguments[1];
    std::ofstream records(folder / "selections.xml");
    records << "<resources file=\"Paths.selections\">\n";
    int id = 128;
    for (frisket* const path :
         {circle("Circle", middle), ring("Ring"), polygon("Square", {{0, 0}, {size, 0}, {size, size}, {0, size}}),
          star("Triangle", 3), star("Diamond", 4), star("Hexagon", 6), star("Star", 10, 0.4), star("Sun", 32, 0.75),
          heart("Heart"), leaf("Leaf"), cloud("Cloud")}) {
        frisket_list one;
        list_append(&one, path);
        const std::string file = "selection" + std::to_string(id) + ".bin";
        std::ofstream data(folder / file, std::ios::binary);
        for (const uint32_t word : build_frisket_block(one, 0))
            for (const int shift : {24, 16, 8, 0})
                data.put(char(word >> shift));
        records << "<data type=\"QWKT\" id=\"" << id++ << "\" name=\"" << std::string(path->name) << "\" file=\""
                << file << "\"/>\n";
    }
    records << "</resources>\n";
    return records.flush() ? 0 : 1;
}
