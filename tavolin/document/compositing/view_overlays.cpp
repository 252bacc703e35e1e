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
        : mapping_(document.view_state.mapping),
          window_(widened_rect(document.view_state.content_rect, 4)),
          drawer_(pixels, area)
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
    void Draw(uint32_t colour, uint16_t opacity = 0xFFFF) { drawer_.Draw(colour, opacity); }

private:
    static bool IsUpright(const PlanePoint& a, const PlanePoint& b) { return std::abs(a.x - b.x) < 0.01; }
    static bool IsLevel(const PlanePoint& a, const PlanePoint& b) { return std::abs(a.y - b.y) < 0.01; }

    // Upright and level lines fill whole pixels. The view's place is rounded, anew with each step of scrolling.
    void AddSegment(PlanePoint a, PlanePoint b)
    {
        constexpr double rounding = 1.0 / 1024;
        if (!cut_segment(a, b, window_))
            return;
        if (IsUpright(a, b))
            a.x = b.x = std::floor(a.x + rounding);
        if (IsLevel(a, b))
            a.y = b.y = std::floor(a.y + rounding);
        drawer_.Add(a.x, a.y, b.x, b.y);
    }

    PlanePoint ToWindow(PlanePoint point) const
    {
        double place[2] = {point.x * 65536, point.y * 65536};
        mapping_.picture_to_window.MapRealPoint(place);
        return {place[0] / 65536, place[1] / 65536};
    }

    const view_mapping& mapping_;
    const Rect window_;
    SegmentDrawer drawer_;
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
        : grid_(grid),
          shown_(shown),
          lines_(lines),
          size_(std::max<int>(grid.size, 1)),
          half_width_(document.width / 2),
          width_(document.width),
          columns_(3 * (document.width / size_)),
          steps_(DepthSteps(document.height / size_))
    {
    }

    void Draw() const
    {
        const double horizon = grid_.vanishing_v, base = grid_.corner_v;
        lines_.Add({double(shown_.left), horizon}, {double(shown_.right), horizon});
        const bool has_planes = columns_ > 0 && steps_ > 0 && half_width_ > 0;
        if (grid_.horizontal_plane && has_planes)
            AddHorizontalPlane();
        else if (!grid_.horizontal_plane)
            lines_.Add({double(shown_.left), base}, {double(shown_.right), base});
        lines_.Draw(grid_.horizontal_color);

        constexpr int mark = 10;
        lines_.Add({double(grid_.vanishing_h), horizon},
                   {double(grid_.vanishing_h), horizon + (base < horizon ? mark : -mark)});
        if (grid_.vertical_plane && has_planes)
            AddVerticalPlane();
        lines_.Draw(grid_.vertical_color);
    }

private:
    static int DepthSteps(int rows) { return int(std::ceil((rows <= 10 ? 3.5 : 2.5) * rows)); }

    PlanePoint InDepth(PlanePoint near, int step) const
    {
        const double left = half_width_ / (half_width_ + double(size_) * step); // of the way from the vanishing point
        const PlanePoint vanishing = {double(grid_.vanishing_h), double(grid_.vanishing_v)};
        return vanishing + (near - vanishing) * left;
    }

    void AddHorizontalPlane() const
    {
        const double first = (width_ - size_) / 2.0 - double(columns_) * size_;
        const double last = first + 2.0 * columns_ * size_;
        for (int step = 0; step < steps_; ++step)
            lines_.Add(InDepth({first, double(grid_.corner_v)}, step), InDepth({last, double(grid_.corner_v)}, step));
        lines_.Draw(grid_.horizontal_color);
        for (int column = 0; column <= 2 * columns_; ++column)
            AddReceding({first + double(column) * size_, double(grid_.corner_v)});
    }

    void AddVerticalPlane() const
    {
        const int up = grid_.corner_v >= grid_.vanishing_v ? -size_ : size_;
        const double foot = grid_.corner_v, top = foot + double(columns_) * up;
        for (int step = 0; step < steps_; ++step)
            lines_.Add(InDepth({double(grid_.corner_h), foot}, step), InDepth({double(grid_.corner_h), top}, step));
        lines_.Draw(grid_.vertical_color);
        for (int row = 0; row <= columns_; ++row)
            AddReceding({double(grid_.corner_h), foot + double(row) * up});
    }

    void AddReceding(PlanePoint near) const { lines_.Add(near, InDepth(near, steps_ - 1)); }

    const PerspectiveGrid& grid_;
    const Rect& shown_;
    OverlayLines& lines_;
    const int size_;
    const double half_width_;
    const int width_;
    const int columns_;
    const int steps_;
};

void draw_canvas_grid(const canvas& document, uint32_t* pixels, const Rect& area)
{
    constexpr int line_reach = 2;
    const view_mapping& mapping = document.view_state.mapping;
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
