#include "tavolin/document/inverting_pen.h"

#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

using WindowPlace = std::array<double, 2>; // x, y

// The part of a line between two places that lies in an area around the window. False: none does. Ends that were only
// stopped at the greatest coordinate would turn the line.
bool clip_line(WindowPlace& from, WindowPlace& to, const Rect& window)
{
    constexpr double margin = 100;
    const double least[] = {window.left - margin, window.top - margin};
    const double greatest[] = {window.right + margin, window.bottom + margin};
    double begin = 0, end = 1;
    for (size_t i = 0; i < 2; ++i) {
        const double length = to[i] - from[i];
        if (length == 0) {
            if (from[i] < least[i] || from[i] > greatest[i])
                return false;
            continue;
        }
        const auto [enters, leaves] = std::minmax({(least[i] - from[i]) / length, (greatest[i] - from[i]) / length});
        begin = std::max(begin, enters);
        end = std::min(end, leaves);
    }
    if (begin > end)
        return false;
    const WindowPlace start = from;
    for (size_t i = 0; i < 2; ++i) {
        const double length = to[i] - start[i];
        if (end < 1)
            to[i] = start[i] + end * length;
        if (begin > 0)
            from[i] = start[i] + begin * length;
    }
    return true;
}

WindowPlace window_place(const canvas& document, TNxPoint place)
{
    double mapped[] = {double(place.x), double(place.y)};
    document.view_state.mapping.picture_to_window.MapRealPoint(mapped);
    return {mapped[0] / 65536, mapped[1] / 65536};
}

Point pixel_at(WindowPlace place)
{
    constexpr double whole = 15.0 / 65536; // as the view's own points are rounded
    return {int16_t(std::floor(place[1] + whole)), int16_t(std::floor(place[0] + whole))};
}

} // namespace

InvertingPen::InvertingPen(const canvas& document) : InvertingPen(document, document.view_state.content_rect) {}

InvertingPen::InvertingPen(const canvas& document, const Rect& inside, const Pattern* pattern)
    : m_document(document), m_port(document.window), m_clip(inside)
{
    GetPenState(&m_pen_before);
    PenNormal();
    PenMode(patXor);
    if (pattern)
        PenPat(pattern);
}

InvertingPen::~InvertingPen()
{
    SetPenState(&m_pen_before);
}

void InvertingPen::Line(TNxPoint from, TNxPoint to) const
{
    WindowPlace start = window_place(m_document, from), end = window_place(m_document, to);
    if (clip_line(start, end, m_document.view_state.content_rect))
        WindowLine(pixel_at(start), pixel_at(end));
}

void InvertingPen::Lines(std::span<const TNxPoint> places) const
{
    const bool is_closed = places.size() > 2 && places.front() == places.back();
    for (size_t i = 1; i < places.size(); ++i) {
        WindowPlace start = window_place(m_document, places[i - 1]), end = window_place(m_document, places[i]);
        if (!clip_line(start, end, m_document.view_state.content_rect))
            continue;
        const Point from = pixel_at(start);
        WindowLine(from, pixel_at(end));
        if (i > 1 || is_closed)
            WindowLine(from, from); // the line before has inverted it, too
    }
}

void InvertingPen::Frame(const Rect& area) const
{
    const Fixed window_pixel = m_document.InverseZoom();
    const Fixed left = area.left * 65536, right = area.right * 65536 - window_pixel;
    const Fixed top = area.top * 65536, bottom = area.bottom * 65536 - window_pixel;
    const TNxPoint corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
    Lines(corners);
}

void InvertingPen::WindowLine(Point from, Point to) const
{
    MoveTo(from.h, from.v);
    MacLineTo(to.h, to.v);
}

void InvertingPen::WindowFrame(const Rect& frame) const
{
    MacFrameRect(&frame);
}

void InvertingPen::WindowRect(const Rect& area) const
{
    PaintRect(&area);
}

void InvertingPen::WindowOval(const Rect& frame) const
{
    FrameOval(&frame);
}
