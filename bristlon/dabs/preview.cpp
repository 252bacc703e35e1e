#include "bristlon/dabs/preview.h"

#include "bristlon/dabs/round_mask.h"
#include "bristlon/dabs/static_bristles.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

using namespace bristlon;

namespace
{

using std::numbers::pi;

constexpr double thinnest = 0.01;

// An ellipse by the transform to its unit circle.
struct Ellipse {
    double xx = 1, xy = 0, yx = 0, yy = 1;

    Ellipse() = default;
    Ellipse(double angle, double x_factor, double y_factor)
        : xx(std::cos(angle) / x_factor),
          xy(-std::sin(angle) / x_factor),
          yx(std::sin(angle) / y_factor),
          yy(std::cos(angle) / y_factor)
    {
    }
    explicit Ellipse(const DabMatrix& m)
        : xx(m[0] / 65536.0), xy(m[1] / 65536.0), yx(m[2] / 65536.0), yy(m[3] / 65536.0)
    {
    }
    double Radius(double x, double y) const { return std::hypot(xx * x + xy * y, yx * x + yy * y); }
    DabMatrix Matrix() const { return {to_fixed(xx), to_fixed(xy), to_fixed(yx), to_fixed(yy)}; }
};

// A factor that leaves a dab of this radius at least a pixel wide.
double visible_factor(double factor, double radius)
{
    return std::max(clamp_squeeze_to_pixel(to_fixed(factor), to_fixed(radius)) / 65536.0, thinnest);
}

// The dab as the pen's usual tilt squeezes it.
struct TiltSqueeze {
    Ellipse ellipse;
    double x, y;
};

TiltSqueeze tilt_squeeze_transform(double radius)
{
    const BrushVariant& brush = variant();
    const double tilt = host.map_tilt(brush.mouse_tilt);
    const double x = brush.max_x_squeeze + tilt * (brush.min_x_squeeze - brush.max_x_squeeze);
    const double y = brush.max_y_squeeze + tilt * (brush.min_y_squeeze - brush.max_y_squeeze);
    return {Ellipse(brush.base_angle, std::max(x, thinnest), std::max(y, thinnest)), visible_factor(x, radius),
            visible_factor(y, radius)};
}

// --- One dab

// Dynamic brushes paint no prebuilt dabs; these stand for them.
struct StandInShape {
    double turn;
    double thinness;
};

std::optional<StandInShape> stand_in_shape(DabType type)
{
    if (is_flat_dab(type))
        return StandInShape{pi / 2, 0.3};
    if (is_knife_dab(type))
        return StandInShape{pi, 0.05};
    if (type == DabType::BlendCamelHair || type == DabType::DigitalOilTool)
        return StandInShape{pi / 2, 0.5};
    return std::nullopt;
}

DabMask disc_mask(const CapturedDab& captured, Fixed radius, Fixed angle)
{
    const BrushVariant& brush = variant();
    const WaterColorEdge edge = watercolor_edge(usual_edge_radius);
    const std::optional<StandInShape> stand_in = stand_in_shape(brush.dab_type);
    RoundShape shape;
    shape.radius = radius;
    shape.squeeze = {fixed_one, fixed_one};
    shape.squeezed = variant_squeezed(brush);
    shape.angle = angle;
    shape.thinness = to_fixed(brush.thinness);
    shape.inverse = dab_inverse_transform;
    shape.profile = is_classic_dab(brush.dab_type)                     ? painted_profile(brush)
                    : stand_in || is_bristle_spray_dab(brush.dab_type) ? DabProfile::Trapezoid
                                                                       : brush.profile;
    shape.edge = &edge;
    if (brush.dab_type == DabType::Captured)
        shape.captured = captured;
    if (shape.squeezed) {
        const TiltSqueeze squeeze = tilt_squeeze_transform(radius / 65536.0);
        shape.squeeze = {to_fixed(squeeze.x), to_fixed(squeeze.y)};
        shape.inverse = squeeze.ellipse.Matrix();
    } else if (stand_in) {
        const double bearing = brush.mouse_bearing * 2 * pi + stand_in->turn;
        shape.angle = to_fixed(bearing);
        shape.thinness = to_fixed(stand_in->thinness);
        shape.inverse = Ellipse(bearing, 1, stand_in->thinness).Matrix();
    }
    return render_round_mask(shape, 0, 0);
}

// A line across, shorter for the softer profiles.
DabMask line_mask(Fixed radius)
{
    static constexpr double visible_part[] = {1, 0.63, 0.78, 0.88, 0.95};
    const size_t profile = size_t(variant().profile);
    const int whole = fixed_round(fixed_sum(radius, radius));
    const int length = profile < std::size(visible_part) ? int(whole * visible_part[profile]) : whole;
    const int side = std::max(length, 1) + 2;
    const int16_t centre = int16_t(side / 2);
    DabMask mask{int16_t(side), int16_t(side), centre, centre};
    std::fill_n(mask.row(side / 2) + side / 2 - length / 2, length, 255);
    return mask;
}

DabMask rendered_preview_mask(const CapturedDab& captured, Fixed radius, Fixed angle)
{
    switch (variant().dab_type) {
    case DabType::SinglePixel: {
        DabMask mask(1, 1, 0, 0);
        mask.coverage[0] = 255;
        return mask;
    }
    case DabType::StaticBristle:
        return render_static_bristle_mask(variant(), radius, 0, 0);
    case DabType::Rendered:
        return line_mask(radius);
    default:
        return disc_mask(captured, radius, angle);
    }
}

void draw_mask(const DabMask& mask, uint8_t* pixels, int height, int width, int row_bytes)
{
    const int top = height / 2 - mask.centre_row, left = width / 2 - mask.centre_column;
    for (int row = std::max(top, 0); row < std::min(top + mask.rows, height); ++row) {
        auto* to = reinterpret_cast<uint32_t*>(pixels + ptrdiff_t(row) * row_bytes);
        for (int column = std::max(left, 0); column < std::min(left + mask.columns, width); ++column)
            to[column] = (255u - mask.row(row - top)[column - left]) * 0x01010101;
    }
}

// --- Outlines

// What lies within the inner and the outer of two outlines, from black (0) to white (255).
constexpr double inner_grey = 0, middle_grey = 128, outer_grey = 255;

// An outline as a pixel sees it: how far inside it lies, from 0 (outside) to 1, with a soft rim one pixel wide.
double inside(const Ellipse& ellipse, double radius, double x, double y)
{
    const double distance = std::hypot(x, y);
    if (distance == 0)
        return 1;
    const double here = ellipse.Radius(x, y), rim = here / (2 * distance);
    return std::clamp((radius + rim - here) / (2 * rim), 0.0, 1.0);
}

struct Canvas {
    uint32_t* pixels;
    int height, width, row_bytes;

    // `shade(x, y)` gives a grey level, or nothing for the background.
    template <class Shade>
    void Draw(double centre_x, double centre_y, const Shade& shade) const
    {
        for (int row = 0; row < height; ++row) {
            auto* to = reinterpret_cast<uint32_t*>(reinterpret_cast<uint8_t*>(pixels) + ptrdiff_t(row) * row_bytes);
            for (int column = 0; column < width; ++column)
                if (const std::optional<double> grey = shade(column - centre_x, row - centre_y))
                    to[column] = uint32_t(std::clamp<int>(round_to_short(*grey), 0, 255)) * 0x010101;
        }
    }
};

std::optional<double> one_outline(double covered)
{
    if (covered <= 0)
        return std::nullopt;
    return outer_grey + covered * (inner_grey - outer_grey);
}

// Grey where only one of two sizes paints, black where both do.
std::optional<double> two_sizes(double outer, double inner)
{
    if (outer <= 0)
        return std::nullopt;
    return outer < 1 ? outer_grey + outer * (middle_grey - outer_grey)
                     : middle_grey + inner * (inner_grey - middle_grey);
}

} // namespace

bool variant_squeezed(const BrushVariant& brush)
{
    return std::min({brush.min_x_squeeze, brush.min_y_squeeze, brush.max_x_squeeze, brush.max_y_squeeze}) < 1;
}

void display_brush_dab(const uint8_t* captured_dab, Fixed radius, Fixed angle, uint8_t* pixels, int16_t height,
                       int16_t width, int16_t row_bytes)
{
    const BrushVariant& brush = variant();
    if (brush.thinness == 0 || brush.radius == 0 || radius <= 0 || brush.dab_type > DabType::DigitalOilTool ||
        round_mask_half_side(radius, {fixed_one, fixed_one}, true) > largest_half_side)
        return;
    const CapturedDab captured = {captured_dab, *context.captured_dab_height, *context.captured_dab_width};
    draw_mask(rendered_preview_mask(captured, radius, angle), pixels, height, width, row_bytes);
}

void display_brush_squeeze(uint32_t* pixels, int16_t height, int16_t width, int16_t row_bytes, Fixed zoom)
{
    const BrushVariant& brush = variant();
    const double radius = zoom / 65536.0 * brush.radius;
    const Canvas canvas = {pixels, height, width, row_bytes};
    const auto draw = [&](const auto& shade) { canvas.Draw(width * 0.5, height * 0.5, shade); };
    if (!variant_squeezed(brush)) {
        const Ellipse dab(brush.base_angle, 1, std::max(double(brush.thinness), thinnest));
        return draw([&](double x, double y) { return one_outline(inside(dab, radius, x, y)); });
    }
    const double max_x = visible_factor(brush.max_x_squeeze, radius),
                 max_y = visible_factor(brush.max_y_squeeze, radius);
    const double min_x = visible_factor(brush.min_x_squeeze, radius),
                 min_y = visible_factor(brush.min_y_squeeze, radius);
    const Ellipse largest(brush.base_angle, max_x, max_y), smallest(brush.base_angle, min_x, min_y);
    if (max_x == min_x && max_y == min_y)
        return draw([&](double x, double y) { return one_outline(inside(smallest, radius, x, y)); });
    if (max_x >= min_x && max_y >= min_y)
        return draw([&](double x, double y) -> std::optional<double> {
            const double outer = inside(largest, radius, x, y);
            if (outer < 1)
                return one_outline(outer);
            return inside(smallest, radius, x, y) * middle_grey;
        });
    draw([&](double x, double y) -> std::optional<double> {
        const double first = inside(largest, radius, x, y), second = inside(smallest, radius, x, y);
        return second > 0 ? two_sizes(std::max(first, second), first) : one_outline(first);
    });
}

void brush_fpu(uint32_t* pixels, int16_t height, int16_t width, int16_t row_bytes, Fixed zoom)
{
    const BrushVariant& brush = variant();
    const double outer = zoom / 65536.0 * brush.radius, inner = outer * brush.min_radius_fraction;
    const Ellipse dab =
        variant_squeezed(brush) ? tilt_squeeze_transform(outer).ellipse : Ellipse(dab_inverse_transform);
    const Canvas canvas = {pixels, height, width, row_bytes};
    canvas.Draw(width / 2, height / 2, [&](double x, double y) {
        const double covered = inside(dab, outer, x, y);
        return outer == inner ? one_outline(covered) : two_sizes(covered, inside(dab, inner, x, y));
    });
}
