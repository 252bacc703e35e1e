#include "tavolin/document/compositing/view_overlays.h"

#include "nxcore/geometry/plane_point.h"
#include "tavolin/base/content/features.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/compositing/guide_lines.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/segment_drawer.h"
#include "tavolin/text/text_marks.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

// Takes lines in the picture's pixels. They end a little outside of the window, whatever part of it is drawn: so parts
// that are drawn anew look as before.
class OverlayLines
{
public:
    OverlayLines(const canvas& document, uint32_t* pixels, const Rect& area)
        : m_mapping(document.view_state.mapping),
          m_window(widened_rect(document.view_state.content_rect, 4)),
          m_drawer(pixels, area)
    {
    }

    void Add(PlanePoint from, PlanePoint to) { AddSegment(ToWindow(from), ToWindow(to)); }

    // From one side of the picture to the other. In upright views it ends with the picture's last pixel.
    void AddAcross(PlanePoint from, PlanePoint to)
    {
        constexpr double to_border = 0.5; // lines run from the middle of a pixel to that of another
        PlanePoint a = ToWindow(from), b = ToWindow(to);
        for (PlanePoint* const end : {&a, &b}) {
            end->x -= IsLevel(a, b) ? to_border : 0;
            end->y -= IsUpright(a, b) ? to_border : 0;
        }
        AddSegment(a, b);
    }
    void Draw(uint32_t colour, uint16_t opacity = 0xFFFF) { m_drawer.Draw(colour, opacity); }

private:
    static bool IsUpright(const PlanePoint& a, const PlanePoint& b) { return std::abs(a.x - b.x) < 0.01; }
    static bool IsLevel(const PlanePoint& a, const PlanePoint& b) { return std::abs(a.y - b.y) < 0.01; }

    // Upright and level lines fill whole pixels. The view's place is rounded, anew with each step of scrolling.
    void AddSegment(PlanePoint a, PlanePoint b)
    {
        constexpr double rounding = 1.0 / 1024;
        if (!cut_segment(a, b, m_window))
            return;
        if (IsUpright(a, b))
            a.x = b.x = std::floor(a.x + rounding);
        if (IsLevel(a, b))
            a.y = b.y = std::floor(a.y + rounding);
        m_drawer.Add(a.x, a.y, b.x, b.y);
    }

    PlanePoint ToWindow(PlanePoint point) const
    {
        double place[2] = {point.x * 65536, point.y * 65536};
        m_mapping.picture_to_window.MapRealPoint(place);
        return {place[0] / 65536, place[1] / 65536};
    }

    const ViewMapping& m_mapping;
    const Rect m_window;
    SegmentDrawer m_drawer;
};

double first_line(double from, double offset, double spacing)
{
    return std::ceil((from - offset) / spacing) * spacing + offset;
}

// Lines run across the whole picture, so that parts which are drawn anew join. Each direction is drawn by itself: the
// pixels where lines cross would depend a little on which others reach the part.
void draw_grid(const GridSpec& grid, const Rect& shown, const Rect& whole, OverlayLines& lines)
{
    const double left = first_line(shown.left, grid.offset_x, grid.spacing_x);
    const double top = first_line(shown.top, grid.offset_y, grid.spacing_y);
    const bool dots = grid.kind == GridKind::Dots;
    for (double y = top; y < shown.bottom && grid.kind != GridKind::Vertical; y += grid.spacing_y) {
        if (!dots)
            lines.AddAcross({double(whole.left), y}, {double(whole.right), y});
        for (double x = left; dots && x < shown.right; x += grid.spacing_x)
            lines.Add({x, y}, {x, y});
    }
    lines.Draw(grid.color);
    for (double x = left; x < shown.right && !dots && grid.kind != GridKind::Horizontal; x += grid.spacing_x)
        lines.AddAcross({x, double(whole.top)}, {x, double(whole.bottom)});
    lines.Draw(grid.color);
}

// Planes that meet at the near corner and run away to the vanishing point. A step into the depth brings every point
// nearer to that by a growing part of the way.
class PerspectiveLines
{
public:
    PerspectiveLines(const PerspectiveGrid& grid, const canvas& document, const Rect& shown, OverlayLines& lines)
        : m_grid(grid),
          m_shown(shown),
          m_lines(lines),
          m_size(std::max<int>(grid.size, 1)),
          m_half_width(document.width / 2),
          m_width(document.width),
          m_columns(3 * (document.width / m_size)),
          m_steps(DepthSteps(document.height / m_size))
    {
    }

    void Draw() const
    {
        const double horizon = m_grid.vanishing_v, base = m_grid.corner_v;
        m_lines.Add({double(m_shown.left), horizon}, {double(m_shown.right), horizon});
        const bool has_planes = m_columns > 0 && m_steps > 0 && m_half_width > 0;
        if (m_grid.horizontal_plane && has_planes)
            AddHorizontalPlane();
        else if (!m_grid.horizontal_plane)
            m_lines.Add({double(m_shown.left), base}, {double(m_shown.right), base});
        m_lines.Draw(m_grid.horizontal_color);

        constexpr int mark = 10;
        m_lines.Add({double(m_grid.vanishing_h), horizon},
                    {double(m_grid.vanishing_h), horizon + (base < horizon ? mark : -mark)});
        if (m_grid.vertical_plane && has_planes)
            AddVerticalPlane();
        m_lines.Draw(m_grid.vertical_color);
    }

private:
    static int DepthSteps(int rows) { return int(std::ceil((rows <= 10 ? 3.5 : 2.5) * rows)); }

    PlanePoint InDepth(PlanePoint near, int step) const
    {
        const double left =
            m_half_width / (m_half_width + double(m_size) * step); // of the way from the vanishing point
        const PlanePoint vanishing = {double(m_grid.vanishing_h), double(m_grid.vanishing_v)};
        return vanishing + (near - vanishing) * left;
    }

    void AddHorizontalPlane() const
    {
        const double first = (m_width - m_size) / 2.0 - double(m_columns) * m_size;
        const double last = first + 2.0 * m_columns * m_size;
        for (int step = 0; step < m_steps; ++step)
            m_lines.Add(InDepth({first, double(m_grid.corner_v)}, step),
                        InDepth({last, double(m_grid.corner_v)}, step));
        m_lines.Draw(m_grid.horizontal_color);
        for (int column = 0; column <= 2 * m_columns; ++column)
            AddReceding({first + double(column) * m_size, double(m_grid.corner_v)});
    }

    void AddVerticalPlane() const
    {
        const int up = m_grid.corner_v >= m_grid.vanishing_v ? -m_size : m_size;
        const double foot = m_grid.corner_v, top = foot + double(m_columns) * up;
        for (int step = 0; step < m_steps; ++step)
            m_lines.Add(InDepth({double(m_grid.corner_h), foot}, step), InDepth({double(m_grid.corner_h), top}, step));
        m_lines.Draw(m_grid.vertical_color);
        for (int row = 0; row <= m_columns; ++row)
            AddReceding({double(m_grid.corner_h), foot + double(row) * up});
    }

    void AddReceding(PlanePoint near) const { m_lines.Add(near, InDepth(near, m_steps - 1)); }

    const PerspectiveGrid& m_grid;
    const Rect& m_shown;
    OverlayLines& m_lines;
    const int m_size;
    const double m_half_width;
    const int m_width;
    const int m_columns;
    const int m_steps;
};

void draw_canvas_grid(const canvas& document, uint32_t* pixels, const Rect& area)
{
    constexpr int line_reach = 2;
    const ViewMapping& mapping = document.view_state.mapping;
    OverlayLines lines(document, pixels, area);
    if (current_grid().perspective) {
        constexpr int beyond = 8; // ends of lines must not be scrolled into the view
        const Rect window =
            view_window_rect_to_picture_rect(mapping, widened_rect(document.view_state.content_rect, beyond));
        PerspectiveLines(current_grid().perspective_grid, document, window, lines).Draw();
        return;
    }
    const Rect whole = document.Whole(), shown = view_shown_part(mapping, widened_rect(area, line_reach), whole);
    if (!is_empty_rect(shown))
        draw_grid(current_grid().lines, shown, whole, lines);
}

// Lines of one colour are drawn together, so that they cross without a knot.
void draw_composition_guides(const canvas& document, uint32_t* pixels, const Rect& area)
{
    OverlayLines lines(document, pixels, area);
    std::optional<GuideLine> last;
    const auto draw = [&](const GuideLine& line) {
        if (last && last->colour != line.colour)
            lines.Draw(last->colour, last->opacity);
        lines.Add({line.from_x, line.from_y}, {line.to_x, line.to_y});
        last = line;
    };
    draw_layout_grid(document.layout_grid, document.Whole(), draw);
    draw_divine_proportion(document.divine_proportion, document.Whole(), draw);
    if (last)
        lines.Draw(last->colour, last->opacity);
}

bool shows_composition_guides(const canvas& document)
{
    return (document.layout_grid.shown || document.divine_proportion.shown) && !feature_enabled("Drafton-UI");
}

} // namespace

bool overlays_leave_picture(const canvas& document)
{
    return (grid_is_shown() && current_grid().perspective) || shows_composition_guides(document);
}

void draw_view_overlays(const canvas& document, uint32_t* pixels, const Rect& area)
{
    if (grid_is_shown())
        draw_canvas_grid(document, pixels, area);
    if (shows_composition_guides(document))
        draw_composition_guides(document, pixels, area);
    draw_text_marks(document, pixels, area);
}
