#include "platform/drawing/path_shape.h"

#include <cmath>
#include <numbers>

Path::Shape::Shape()
{
    const CairoSurface nowhere(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1));
    cairo.reset(cairo_create(nowhere.get()));
    cairo_set_tolerance(cairo.get(), 0.1);
}

Path::Path() : m_shape(std::make_unique<Shape>()) {}
Path::~Path() = default;
Path::Path(Path&& other) noexcept = default;

Path::Path(const Path& other) : Path()
{
    cairo_path_t* copy = cairo_copy_path(other.m_shape->cairo.get());
    cairo_append_path(m_shape->cairo.get(), copy);
    cairo_path_destroy(copy);
}

Path& Path::operator=(Path other) noexcept
{
    std::swap(m_shape, other.m_shape);
    return *this;
}

Path& Path::MoveTo(float x, float y)
{
    cairo_move_to(m_shape->cairo.get(), x, y);
    return *this;
}

Path& Path::LineTo(float x, float y)
{
    cairo_line_to(m_shape->cairo.get(), x, y);
    return *this;
}

Path& Path::CurveTo(float x1, float y1, float x2, float y2, float x3, float y3)
{
    cairo_curve_to(m_shape->cairo.get(), x1, y1, x2, y2, x3, y3);
    return *this;
}

Path& Path::Arc(const FRect& oval, float start, float sweep)
{
    if (oval.width <= 0 || oval.height <= 0)
        return LineTo(oval.x, oval.y);
    cairo_t* cairo = m_shape->cairo.get();
    const double from = start * std::numbers::pi / 180, to = (start + sweep) * std::numbers::pi / 180;
    cairo_save(cairo);
    cairo_translate(cairo, oval.x + oval.width / 2, oval.y + oval.height / 2);
    cairo_scale(cairo, oval.width / 2, oval.height / 2);
    if (sweep >= 0)
        cairo_arc(cairo, 0, 0, 1, from, to);
    else
        cairo_arc_negative(cairo, 0, 0, 1, from, to);
    cairo_restore(cairo);
    return *this;
}

Path& Path::Pie(const FRect& oval, float start, float sweep)
{
    MoveTo(oval.x + oval.width / 2, oval.y + oval.height / 2);
    Arc(oval, start, sweep);
    return Close();
}

Path& Path::Rectangle(const FRect& rect)
{
    cairo_rectangle(m_shape->cairo.get(), rect.x, rect.y, rect.width, rect.height);
    return *this;
}

Path& Path::Ellipse(const FRect& rect)
{
    cairo_new_sub_path(m_shape->cairo.get());
    Arc(rect, 0, 360);
    return Close();
}

Path& Path::RoundRectangle(const FRect& rect, float radius)
{
    const float r = std::min({radius, rect.width / 2, rect.height / 2});
    if (r <= 0)
        return Rectangle(rect);
    const float right = rect.x + rect.width - 2 * r, bottom = rect.y + rect.height - 2 * r;
    cairo_new_sub_path(m_shape->cairo.get());
    Arc({rect.x, rect.y, 2 * r, 2 * r}, 180, 90);
    Arc({right, rect.y, 2 * r, 2 * r}, 270, 90);
    Arc({right, bottom, 2 * r, 2 * r}, 0, 90);
    Arc({rect.x, bottom, 2 * r, 2 * r}, 90, 90);
    return Close();
}

Path& Path::Close()
{
    cairo_close_path(m_shape->cairo.get());
    return *this;
}

FRect Path::Bounds() const
{
    double x1, y1, x2, y2;
    cairo_path_extents(m_shape->cairo.get(), &x1, &y1, &x2, &y2);
    return {float(x1), float(y1), float(x2 - x1), float(y2 - y1)};
}

bool Path::Contains(float x, float y) const
{
    cairo_set_fill_rule(m_shape->cairo.get(), CAIRO_FILL_RULE_WINDING);
    return cairo_in_fill(m_shape->cairo.get(), x, y);
}

namespace
{
// The runs of set bytes in a row.
void add_runs(const uint8_t* row, int width, int32_t left, int32_t y, std::vector<RECT>& runs)
{
    for (int x = 0; x < width; ++x) {
        if (row[x] < 128)
            continue;
        const int start = x;
        while (x < width && row[x] >= 128)
            ++x;
        runs.push_back({left + start, y, left + x, y + 1});
    }
}
} // namespace

NativeRegion region_from_runs(std::span<const RECT> runs)
{
    if (runs.empty())
        return {};
    if (runs.size() == 1)
        return NativeRegion(runs[0]);
    NativeRegion upper = region_from_runs(runs.first(runs.size() / 2));
    upper.Unite(region_from_runs(runs.subspan(runs.size() / 2)));
    return upper;
}

NativeRegion Path::Region(float degrees, POINT centre) const
{
    cairo_matrix_t turn;
    cairo_matrix_init_translate(&turn, centre.x, centre.y);
    cairo_matrix_rotate(&turn, degrees * std::numbers::pi / 180);
    cairo_matrix_translate(&turn, -centre.x, -centre.y);

    const FRect box = Bounds();
    double left = INFINITY, top = INFINITY, right = -INFINITY, bottom = -INFINITY;
    for (const auto& [dx, dy] : {std::pair{0.f, 0.f}, {1.f, 0.f}, {0.f, 1.f}, {1.f, 1.f}}) {
        double x = box.x + dx * box.width, y = box.y + dy * box.height;
        cairo_matrix_transform_point(&turn, &x, &y);
        left = std::min(left, std::floor(x));
        top = std::min(top, std::floor(y));
        right = std::max(right, std::ceil(x));
        bottom = std::max(bottom, std::ceil(y));
    }
    const int width = int(right - left), height = int(bottom - top);
    const CairoSurface mask(cairo_image_surface_create(CAIRO_FORMAT_A8, width, height));
    if (width <= 0 || height <= 0 || cairo_surface_status(mask.get()) != CAIRO_STATUS_SUCCESS)
        return {};

    const CairoContext cairo(cairo_create(mask.get()));
    cairo_set_antialias(cairo.get(), CAIRO_ANTIALIAS_NONE);
    cairo_translate(cairo.get(), -left, -top);
    cairo_transform(cairo.get(), &turn);
    cairo_path_t* copy = cairo_copy_path(m_shape->cairo.get());
    cairo_append_path(cairo.get(), copy);
    cairo_path_destroy(copy);
    cairo_fill(cairo.get());
    cairo_surface_flush(mask.get());

    std::vector<RECT> runs;
    const uint8_t* row = cairo_image_surface_get_data(mask.get());
    for (int y = 0; y < height; ++y, row += cairo_image_surface_get_stride(mask.get()))
        add_runs(row, width, int32_t(left), int32_t(top) + y, runs);
    return region_from_runs(runs);
}
