#include "tavolin/views/tools/clone_point_marks.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/cloning/clone_scripts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

namespace Tools
{

namespace
{

using Kind = ClonePointMarks::Kind;

int points_of(Kind kind)
{
    const ClonePointState& points = clone_points();
    const int set = kind == Kind::Source ? points.source_index : points.point_count - points.destinations_pending;
    return std::clamp(set, 0, int(std::min<int16_t>(points.point_count, max_clone_points)));
}

const double (&place_of(Kind kind, int index))[2]
{
    const ClonePointState& points = clone_points();
    return (kind == Kind::Source ? points.source_points : points.destination_points)[index];
}

Point in_window(const canvas& document, Kind kind, int index)
{
    const auto& place = place_of(kind, index);
    return document.PictureFixedToWindowPoint({Fixed(place[0] * 65536), Fixed(place[1] * 65536)});
}

// In a box of 4 by 8.
std::span<const Point> digit(int number)
{
    static constexpr Point one[] = {{2, 1}, {0, 2}, {8, 2}};
    static constexpr Point two[] = {{1, 0}, {0, 1}, {0, 3}, {1, 4}, {3, 4}, {8, 0}, {8, 4}};
    static constexpr Point three[] = {{0, 0}, {0, 4}, {3, 2}, {4, 4}, {7, 4}, {8, 3}, {8, 1}, {7, 0}};
    static constexpr Point four[] = {{8, 3}, {0, 3}, {5, 0}, {5, 4}};
    const std::span<const Point> digits[] = {one, two, three, four};
    return digits[number];
}

void draw_digit(int number, Point corner, int width)
{
    PenSize(int16_t(width), int16_t(width));
    bool first = true;
    for (const Point place : digit(number)) {
        const auto h = int16_t(corner.h + theme::scaled(2 * place.h) - width / 2);
        const auto v = int16_t(corner.v + theme::scaled(2 * place.v) - width / 2);
        if (std::exchange(first, false))
            MoveTo(h, v);
        else
            MacLineTo(h, v);
    }
}

} // namespace

ClonePointMarks& ClonePointMarks::Instance()
{
    static ClonePointMarks marks;
    return marks;
}

void ClonePointMarks::Show(Kind kind)
{
    if (std::exchange(m_shown, kind) != kind)
        redraw_all_documents();
}

void ClonePointMarks::Draw(const DbryEditArea& area) const
{
    const canvas& document = *area.GetPicture();
    const picture* const source = clone_points().clone_source;
    const bool has_them = m_shown == Kind::Destination || current_tool_kind() == ToolKind::RubberStamp
                              ? &document == current_document()
                              : &document == source;
    const int count = m_shown == Kind::None || !has_them ? 0 : points_of(m_shown);
    if (count == 0)
        return;
    {
        const InvertingPen pen(document, area.GetToolRect());
        for (int i = 0; count > 1 && i < count; ++i)
            pen.WindowLine(in_window(document, m_shown, i), in_window(document, m_shown, (i + 1) % count));
    }
    const CurrentPort port(area.GetWindow());
    const ClipScope clip(area.GetToolRect());
    PenNormal();
    for (int i = 0; i < count; ++i) {
        const Point place = in_window(document, m_shown, i);
        const auto half = int16_t(theme::scaled(3));
        const Rect dot = {int16_t(place.v - half), int16_t(place.h - half), int16_t(place.v + half + 1),
                          int16_t(place.h + half + 1)};
        rgb_fore_color(m_shown == Kind::Source ? 0x00FF00 : 0xFF0000);
        PaintOval(&dot);
        rgb_fore_color(0);
        FrameOval(&dot);
        const Point beside = {int16_t(place.v - theme::scaled(8)), int16_t(place.h + theme::scaled(8))};
        draw_digit(i, beside, theme::scaled(5));
        rgb_fore_color(0xFFFFFF);
        draw_digit(i, beside, theme::scaled(2));
        rgb_fore_color(0);
    }
    PenNormal();
}

int ClonePointMarks::PointAt(const DocMouseEvent& event, Kind kind)
{
    int found = -1;
    int best = theme::scaled(10);
    const picture* const holder = kind == Kind::Destination || current_tool_kind() == ToolKind::RubberStamp
                                      ? event.picture
                                      : clone_points().clone_source;
    for (int i = 0; holder == event.picture && i < points_of(kind); ++i) {
        const Point place = in_window(*event.picture, kind, i), pointer = event.WindowPoint();
        const auto distance = int(std::hypot(place.h - pointer.h, place.v - pointer.v));
        if (distance <= best) {
            best = distance;
            found = i;
        }
    }
    return found;
}

bool ClonePointMarks::BeginDrag(const DocMouseEvent& event, Kind kind)
{
    m_dragged = PointAt(event, kind);
    if (m_dragged < 0)
        return false;
    Show(kind);
    std::ranges::copy(place_of(kind, m_dragged), m_start);
    return true;
}

void ClonePointMarks::MoveBy(double dh, double dv) const
{
    move_clone_point(m_shown == Kind::Source, m_dragged, dh, dv);
}

void ClonePointMarks::Drag(const DocMouseEvent& event)
{
    const auto& now = place_of(m_shown, m_dragged);
    const TNxPoint place = event.picture->WindowToPictureFixed(event.WindowPoint());
    MoveBy(place.x / 65536.0 - now[0], place.y / 65536.0 - now[1]);
}

void ClonePointMarks::EndDrag()
{
    const auto& now = place_of(m_shown, m_dragged);
    record_clone_move(m_shown == Kind::Source, m_dragged, now[0] - m_start[0], now[1] - m_start[1]);
    m_dragged = -1;
}

void ClonePointMarks::CancelDrag()
{
    if (m_dragged < 0)
        return;
    const auto& now = place_of(m_shown, m_dragged);
    MoveBy(m_start[0] - now[0], m_start[1] - now[1]);
    m_dragged = -1;
}

} // namespace Tools
