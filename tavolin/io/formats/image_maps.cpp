#include "tavolin/io/formats/image_maps.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/output_file.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <string>
#include <vector>

namespace
{

constexpr int64_t expected_size = 1028;

struct LinkedArea {
    enum Form { none, rectangle, oval, polygon };

    std::string name;
    std::string url;
    Form shape = none;
    Rect bounds = {};
    std::vector<Point> points; // of a polygon

    int centre_h() const { return (bounds.left + bounds.right) / 2; }
    int centre_v() const { return (bounds.top + bounds.bottom) / 2; }
    int half_width() const { return (bounds.right - bounds.left) / 2; }
    int half_height() const { return std::abs(bounds.bottom - bounds.top) / 2; }
    int radius() const { return std::min(half_width(), half_height()); }
};

struct LinkedAreas {
    std::string picture;
    std::vector<LinkedArea> areas; // from the bottom of the stack
    int layers = 0;
    std::string default_url; // empty for none
};

// A text that stays on its line.
std::string one_line(const TNxStringUTF8& text)
{
    std::string line = text.GetUTF8();
    std::ranges::replace_if(
        line, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return line;
}

std::string for_page(const std::string& text)
{
    std::string escaped;
    for (const char c : text)
        escaped += c == '"' ? "&quot;" : c == '<' ? "&lt;" : c == '>' ? "&gt;" : std::string(1, c);
    return escaped;
}

// Of its outline. Maps know straight lines only: curves get as many as they need.
std::vector<Point> points_of(const shape& object)
{
    constexpr Fixed one_pixel = 0x10000;
    const auto whole = [](Fixed v) { return int16_t((int64_t(v) + 0x8000) >> 16); };
    std::vector<Point> points;
    const auto add = [&](TNxPoint point) { points.push_back({.v = whole(point.y), .h = whole(point.x)}); };
    for (int i = 0; i < segment_count(object); ++i) {
        std::vector<CurveVertex> line = flatten_segment(outline_segment(object, i), one_pixel);
        line.pop_back(); // the next one begins there
        for (const CurveVertex& vertex : line)
            add(vertex.point);
    }
    if (object.IsOpen() && !object.points.empty())
        add(object.points.back().anchor);
    return points;
}

LinkedArea area_of(const canvas& document, cruiser& object)
{
    LinkedArea area;
    area.name = one_line(object.name);
    area.url = one_line(object.link_url);
    area.bounds = painted_bounds(document, object);
    area.shape = object.flags & cruiser_flag::link_rectangle ? LinkedArea::rectangle
                 : object.flags & cruiser_flag::link_circle  ? LinkedArea::oval
                 : object.flags & cruiser_flag::link_polygon ? LinkedArea::polygon
                                                             : LinkedArea::none;
    if (object.type == CruiserType::Shape)
        area.points = points_of(static_cast<const shape&>(object));
    return area;
}

LinkedAreas collect_areas(canvas& document, const TNxStringUTF8& picture_name)
{
    LinkedAreas found;
    found.picture = one_line(picture_name);
    cruiser_iterator walk(document.members, true, true);
    while (cruiser* const object = walk.next()) {
        found.layers++;
        if (object->flags & cruiser_flag::has_link && object->link_url.Length() > 0)
            found.areas.push_back(area_of(document, *object));
    }
    if (document.flags & cruiser_flag::link_rectangle)
        found.default_url = one_line(document.link_url);
    return found;
}

class MapFile
{
public:
    explicit MapFile(std::ostream& stream) : m_stream(stream) {}

    template <class... Parts>
    void Line(const Parts&... parts)
    {
        ((m_stream << parts), ...);
        m_stream << "\r\n";
    }

private:
    std::ostream& m_stream;
};

std::string list_points(const LinkedArea& area, const char* before, const char* after)
{
    std::string list;
    for (const Point point : area.points)
        list += before + std::to_string(point.h) + "," + std::to_string(point.v) + after;
    return list;
}

void write_ncsa_image_map(const LinkedAreas& map, MapFile& file)
{
    file.Line("#");
    file.Line("# WWW NCSA Image Map file for '", map.picture, "'");
    for (const char* line : {"#", "# Created by Tavolin", "#", "#"})
        file.Line(line);
    for (const LinkedArea& area : map.areas) {
        const Rect& at = area.bounds;
        file.Line("# " + area.name);
        if (area.shape == LinkedArea::rectangle)
            file.Line("rect ", area.url, " ", at.left, ",", at.top, " ", at.right, ",", at.bottom);
        else if (area.shape == LinkedArea::oval)
            file.Line("circle ", area.url, " ", area.centre_h(), ",", area.centre_v(), " ",
                      area.centre_h() + area.radius(), ",", area.centre_v());
        else if (area.shape == LinkedArea::polygon)
            file.Line("poly ", area.url, " ", list_points(area, "", " "));
    }
    if (!map.default_url.empty())
        file.Line("default " + map.default_url);
    file.Line();
    file.Line("# ", map.layers, " total floaters, ", map.areas.size(), " have URLs");
    file.Line();
}

void write_cern_image_map(const LinkedAreas& map, MapFile& file)
{
    file.Line("#");
    file.Line("# WWW CERN Image Map file for '", map.picture, "'");
    for (const char* line : {"#", "# Created by Tavolin", "#", "#", "", "default"})
        file.Line(line);
    for (const LinkedArea& area : map.areas) {
        const Rect& at = area.bounds;
        file.Line("# " + area.name);
        if (area.shape == LinkedArea::rectangle)
            file.Line("rectangle (", at.left, ",", at.top, ") (", at.right, ",", at.bottom, ") ", area.url);
        else if (area.shape == LinkedArea::oval)
            file.Line("circle (", area.centre_h(), ",", area.centre_v(), ") ", area.radius(), " ", area.url);
        else if (area.shape == LinkedArea::polygon)
            file.Line("polygon ", list_points(area, "(", ") "), area.url);
    }
    if (!map.default_url.empty())
        file.Line("default " + map.default_url);
    file.Line("# ", map.layers, " total floaters, ", map.areas.size(), " have URLs");
    file.Line();
}

bool is_nearly_round(const LinkedArea& area)
{
    return area.half_height() > 0 && std::abs(1 - double(area.half_width()) / area.half_height()) < 0.2;
}

void write_client_side_image_map(const LinkedAreas& map, MapFile& file)
{
    const std::string picture = for_page(map.picture);
    file.Line("<!--");
    file.Line(" WWW Client Side Image Map file for '", picture, "'");
    for (const char* line : {"", " Created by Tavolin", "", "-->"})
        file.Line(line);
    file.Line("<img src=\"", picture, "\" usemap=\"#", picture, "\">");
    file.Line();
    file.Line();
    file.Line("<map name=\"", picture, "\">");
    for (const LinkedArea& area : map.areas | std::views::reverse) { // what lies on top comes first
        const Rect& at = area.bounds;
        const std::string url = for_page(area.url);
        if (area.shape == LinkedArea::oval && is_nearly_round(area))
            file.Line("<area shape=\"circle\" href=\"", url, "\" coords=\"", area.centre_h(), ",", area.centre_v(), ",",
                      area.radius(), "\">");
        else if (area.shape == LinkedArea::rectangle || area.shape == LinkedArea::oval)
            file.Line("<area shape=\"rect\" href=\"", url, "\" coords=\"", at.left, ",", at.top, ",", at.right, ",",
                      at.bottom, "\">");
        else if (area.shape == LinkedArea::polygon) {
            file.Line("<area shape=\"poly\" href=\"", url, "\" coords=\"", list_points(area, "", ","), "\">");
            file.Line();
        }
    }
    if (!map.default_url.empty())
        file.Line("<area shape=\"default\" href=\"", for_page(map.default_url), "\">");
    file.Line("</map>");
    file.Line();
    file.Line("<!-- ", map.layers, " total floaters, ", map.areas.size(), " have URLs -->");
    file.Line();
}

using MapWriter = void (*)(const LinkedAreas& map, MapFile& file);

SaveResult write_map(const LinkedAreas& map, const TNxStringUTF8& path, MapWriter write)
{
    const auto output = OutputFile::Create(path, expected_size);
    if (!output) {
        show_alert_message(message_out_of_memory);
        return SaveResult::Failed;
    }
    MapFile file(output->stream());
    write(map, file);
    if (output->Commit())
        return SaveResult::Saved;
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}

} // namespace

ImageMapKinds& chosen_image_maps()
{
    static ImageMapKinds kinds;
    return kinds;
}

SaveResult write_image_maps(canvas& document, const TNxStringUTF8& picture_name, const ImageMapKinds& kinds)
{
    const struct {
        bool wanted;
        const char* ending;
        MapWriter write;
    } maps[] = {
        {kinds.ncsa, "NCSA.map", write_ncsa_image_map},
        {kinds.cern, "CERN.map", write_cern_image_map},
        {kinds.client_side, "CS.htm", write_client_side_image_map},
    };
    const LinkedAreas areas = collect_areas(document, picture_name);
    for (const auto& map : maps) {
        if (!map.wanted)
            continue;
        const TNxStringUTF8 path = document.GetFolder() + picture_name + map.ending;
        if (const SaveResult result = write_map(areas, path, map.write); result != SaveResult::Saved)
            return result;
    }
    return SaveResult::Saved;
}
