#include "tavolin/shapes/frisket_curves.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/document/curve_flattening.h"
#include "tavolin/document/frisket.h"

#include <algorithm>
#include <cstdlib>

namespace
{

bool are_close(TNxPoint a, TNxPoint b)
{
    constexpr Fixed sixteenth = 0x1000;
    return std::abs(a.x - b.x) <= sixteenth && std::abs(a.y - b.y) <= sixteenth;
}

bool are_in_line(TNxPoint a, TNxPoint b, TNxPoint c)
{
    return FixMul(b.x - a.x, c.y - b.y) == FixMul(c.x - b.x, b.y - a.y);
}

} // namespace

void points_from_control_points(frisket& path, Fixed tolerance)
{
    const auto& anchors = path.control_points;
    if (!anchors.empty()) {
        path.points.clear();
        for (size_t i = 0; i < anchors.size(); ++i) {
            const TNxPoint next = anchors[(i + 1) % anchors.size()].anchor;
            const auto line = flatten_segment({anchors[i].anchor, anchors[i].c1, anchors[i].c2, next}, tolerance);
            for (size_t k = 0; k + 1 < line.size(); ++k)
                path.points.push_back(line[k].point);
        }
        path.points.push_back(path.points.front());
        path.flags &= uint16_t(~(frisket_flag::doomed | frisket_flag::control_points));
    }
    for (frisket& child : list_members<frisket>(path.children))
        points_from_control_points(child, tolerance);
}

void clean_frisket_polygon(frisket& path)
{
    std::vector<TNxPoint>& points = path.points;
    if (points.size() < 3)
        return;
    std::vector<TNxPoint> apart;
    for (size_t i = 0; i + 1 < points.size(); ++i)
        if (!are_close(points[i], points[i + 1]))
            apart.push_back(points[i]);
    if (apart.empty())
        apart.push_back(points.front());

    points.clear();
    apart.push_back(apart.front());
    for (const TNxPoint& point : apart) {
        const size_t count = points.size();
        if (count >= 2 && are_in_line(points[count - 2], points[count - 1], point))
            points.back() = point;
        else
            points.push_back(point);
    }
}
