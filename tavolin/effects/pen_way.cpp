#include "tavolin/effects/pen_way.h"

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/interface/pen_drag.h"

#include <cmath>
#include <optional>
#include <vector>

namespace
{

constexpr double one = 65536;

// Samples that hardly moved do not count, above all when they come at once.
bool is_new_place(const BrushSavePnt& before, uint32_t before_time, const BrushSavePnt& now)
{
    constexpr double least = 2, least_at_once = 10; // squares of window pixels
    constexpr uint32_t at_once = 3;                 // ticks
    const double h = (now.x - before.x) / one, v = (now.y - before.y) / one;
    const double square = h * h + v * v;
    return square >= least && (square >= least_at_once || TickCount() - before_time >= at_once);
}

BrushSavePnt in_picture(const canvas& document, BrushSavePnt sample)
{
    const TNxPoint place = document.WindowFixedToPictureFixed({sample.x, sample.y});
    sample.x = place.x;
    sample.y = place.y;
    return sample;
}

// The middle one of three, moved towards the others unless it is a corner.
BrushSavePnt smoothed(const BrushSavePnt& first, const BrushSavePnt& middle, const BrushSavePnt& last)
{
    constexpr double corner = 5; // pixels beside the way from the first to the last
    const auto mixed = [](Fixed a, Fixed b, Fixed c) { return Fixed((int64_t(a) + 2 * int64_t(b) + c) / 4); };
    const PlanePoint from = plane_point({first.x, first.y});
    const PlanePoint way = plane_point({last.x, last.y}) - from;
    const double beside = std::abs(cross(way.Unit(), plane_point({middle.x, middle.y}) - from));
    BrushSavePnt place = middle;
    place.pressure = mixed(first.pressure, middle.pressure, last.pressure);
    if (beside < corner * one) {
        place.x = mixed(first.x, middle.x, last.x);
        place.y = mixed(first.y, middle.y, last.y);
    }
    return place;
}

// The way of the pen in the window, until the end of the scope.
class DrawnTrail
{
public:
    DrawnTrail(const canvas& document, Point first) : m_document(document), m_places{first} {}
    ~DrawnTrail()
    {
        const InvertingPen pen(m_document);
        for (size_t i = 1; i < m_places.size(); ++i)
            InvertLine(pen, i);
    }
    DrawnTrail(const DrawnTrail&) = delete;
    DrawnTrail& operator=(const DrawnTrail&) = delete;

    void Add(const BrushSavePnt& sample)
    {
        const Point place = {int16_t(sample.y >> 16), int16_t(sample.x >> 16)};
        m_places.push_back(place);
        InvertLine(InvertingPen(m_document), m_places.size() - 1);
    }

private:
    void InvertLine(const InvertingPen& pen, size_t to) const
    {
        const Point from = m_places[to - 1];
        pen.WindowLine(from, m_places[to]);
        if (to > 1)
            pen.WindowLine(from, from); // the line before has inverted it, too
    }

    const canvas& m_document;
    std::vector<Point> m_places;
};

} // namespace

void follow_pen_way(const canvas& document, Point press, const std::function<void(const BrushSavePnt& place)>& use,
                    PenTrail trail)
{
    const CurrentPort port(document.window);
    const ClipScope clip(document.view_state.content_rect);
    std::optional<DrawnTrail> drawn;
    if (trail == PenTrail::Shown)
        drawn.emplace(document, press);
    PenDrag drag(press);
    BrushSavePnt kept = drag.Where();
    uint32_t kept_time = TickCount();
    BrushSavePnt recent[2] = {in_picture(document, kept)};
    int count = 1;
    use(recent[0]);
    while (drag.Follow([&](const BrushSavePnt& sample) {
        if (!is_new_place(kept, kept_time, sample))
            return;
        kept = sample;
        kept_time = TickCount();
        if (drawn)
            drawn->Add(sample);
        const BrushSavePnt place = in_picture(document, sample);
        if (++count > 2) {
            use(smoothed(recent[0], recent[1], place));
            recent[0] = recent[1];
        }
        recent[1] = place;
    })) {
    }
    if (count > 1)
        use(recent[1]);
}
