#include "tavolin/document/canvas.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double full_turn = 2 * std::numbers::pi;

struct OrientationFlip {
    uint8_t horizontal, vertical;
};
constexpr OrientationFlip orientation_flips[] = {{4, 6}, {5, 7}, {6, 4}, {7, 5}, {0, 2}, {1, 3}, {2, 0}, {3, 1}};

// What a change of canvas size adds, or by negative numbers cuts off.
struct Margins {
    double top, left, bottom, right;
};

// The factor and shift that positions and sizes in a picture take when its canvas changes.
struct Rescaling {
    double width_factor, height_factor;
    Margins margins;
    double width, height;

    Rescaling(const canvas& document, const Margins& change)
        : width_factor((document.width - change.left - change.right) / document.width),
          height_factor((document.height - change.top - change.bottom) / document.height),
          margins(change),
          width(document.width),
          height(document.height)
    {
    }

    double MovedX(double x) const { return (width * width_factor * (x + 0.5) + margins.left) / width - 0.5; }
    double MovedY(double y) const { return (height * height_factor * (y + 0.5) + margins.top) / height - 0.5; }
};

// The longer side of the largest golden rectangle in a picture.
double golden_length(const GoldenGridParam& guide, double width, double height)
{
    return guide.orientation & 1 ? std::min(height, width * std::numbers::phi)
                                 : std::min(width, height * std::numbers::phi);
}

void rescale(GoldenGridParam& guide, const Rescaling& by)
{
    guide.size *= golden_length(guide, by.width * by.width_factor, by.height * by.height_factor) /
                  golden_length(guide, by.width, by.height);
    guide.offset_x = by.MovedX(guide.offset_x);
    guide.offset_y = by.MovedY(guide.offset_y);
}

void rescale(LayoutGridParam& guide, const Rescaling& by)
{
    guide.horizontal_size *= by.width_factor;
    guide.vertical_size *= by.height_factor;
    guide.sizes_linked = guide.sizes_linked && guide.horizontal_size == guide.vertical_size;
    guide.offset_x = by.MovedX(guide.offset_x);
    guide.offset_y = by.MovedY(guide.offset_y);
}

// Turns the guide with the picture, whose canvas grew or shrank evenly on both sides. The guide's own angle counts the
// other way round, against the clock.
template <class Guide>
void rotate(Guide& guide, const canvas& document, double angle, int previous_width, int previous_height)
{
    const double x = guide.offset_x * previous_width;
    const double y = guide.offset_y * previous_height;
    const double side = (document.width - previous_width) / 2.0;
    const double end = (document.height - previous_height) / 2.0;
    rescale(guide, Rescaling(document, {end, side, end, side}));
    guide.offset_x = (x * std::cos(angle) - y * std::sin(angle)) / document.width;
    guide.offset_y = (x * std::sin(angle) + y * std::cos(angle)) / document.height;
    guide.angle = normalised_angle(guide.angle - angle);
}

template <class Guide>
void mirror(Guide& guide, bool horizontal)
{
    double& offset = horizontal ? guide.offset_x : guide.offset_y;
    offset = -offset;
    guide.angle = normalised_angle(-guide.angle);
}

} // namespace

double normalised_angle(double radians)
{
    if (!std::isfinite(radians))
        return 0;
    const double rest = std::fmod(radians, full_turn);
    return rest < 0 ? rest + full_turn : rest;
}

void canvas::SetDivineProportion(const GoldenGridParam& guide)
{
    divine_proportion = guide;
    divine_proportion.angle = normalised_angle(guide.angle);
}

void canvas::SetLayoutGrid(const LayoutGridParam& guide)
{
    layout_grid = guide;
    layout_grid.angle = normalised_angle(guide.angle);
}

void canvas::FlipDivineProportion(bool horizontal)
{
    GoldenGridParam& guide = divine_proportion;
    if (!guide.shown)
        return;
    mirror(guide, horizontal);
    if (guide.orientation < std::size(orientation_flips)) {
        const OrientationFlip& flip = orientation_flips[guide.orientation];
        guide.orientation = horizontal ? flip.horizontal : flip.vertical;
    }
    update_divine_proportion_controls(false);
}

void canvas::FlipLayoutGrid(bool horizontal)
{
    if (!layout_grid.shown)
        return;
    mirror(layout_grid, horizontal);
    update_layout_grid_controls(false);
}

void canvas::ResizeDivineProportion(int top, int left, int bottom, int right)
{
    if (!divine_proportion.shown)
        return;
    rescale(divine_proportion, Rescaling(*this, {double(top), double(left), double(bottom), double(right)}));
    update_divine_proportion_controls(false);
}

void canvas::ResizeLayoutGrid(int top, int left, int bottom, int right)
{
    if (!layout_grid.shown)
        return;
    rescale(layout_grid, Rescaling(*this, {double(top), double(left), double(bottom), double(right)}));
    update_layout_grid_controls(false);
}

void canvas::RotateDivineProportion(double angle, int previous_width, int previous_height)
{
    if (!divine_proportion.shown)
        return;
    rotate(divine_proportion, *this, angle, previous_width, previous_height);
    update_divine_proportion_controls(false);
}

void canvas::RotateLayoutGrid(double angle, int previous_width, int previous_height)
{
    if (!layout_grid.shown)
        return;
    rotate(layout_grid, *this, angle, previous_width, previous_height);
    update_layout_grid_controls(false);
}
