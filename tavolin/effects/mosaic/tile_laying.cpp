#include "tavolin/effects/mosaic/tile_laying.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/colour/colour_variation.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double one = 65536;
constexpr double hair = 1.0 / 256; // between the ends of tiles, in pixels

double varied(Fixed value, Fixed variation)
{
    return value / one * (1 + (random_real() - 0.5) * variation / one);
}

// What is left of a tile beside another one with its grout: the largest piece.
TilePolygon cut_by(const TilePolygon& shape, const TilePolygon& outline)
{
    const std::vector<TilePolygon> pieces = tile_polygon_subtract(shape, outline);
    const auto size = [](const TilePolygon& piece) {
        const TNxRect& bounds = piece.Bounds();
        return (double(bounds.right) - bounds.left) * (double(bounds.bottom) - bounds.top);
    };
    const auto largest = std::ranges::max_element(pieces, {}, size);
    return largest == pieces.end() ? TilePolygon() : *largest;
}

// Tiles must not be twisted.
bool are_on_one_side(PlanePoint a, PlanePoint b, PlanePoint p, PlanePoint q)
{
    const double first = cross(b - a, p - a), second = cross(b - a, q - a);
    return (first < 0 && second < 0) || (first > 0 && second > 0);
}

} // namespace

MosaicTool& mosaic_tool()
{
    static MosaicTool tool;
    return tool;
}

uint32_t clone_source_colour_at(picture& source, TNxPoint place)
{
    const int h = std::clamp((place.x + 0x8000) >> 16, 0, source.width - 1);
    const int v = std::clamp((place.y + 0x8000) >> 16, 0, source.height - 1);
    auto* const document = dynamic_cast<canvas*>(&source);
    return (document ? get_composited_pixel(document, h, v) : source.pixels->GetPixel(v, h)) & 0xFFFFFF;
}

std::optional<uint32_t> tile_colour_at(TNxPoint place)
{
    if (!clone_colour_in_use())
        return varied_color(current_colors().main.rgb) & 0xFFFFFF;
    picture* const source = clone_points().clone_source;
    if (!source)
        return {};
    return varied_color(clone_source_colour_at(*source, place)) & 0xFFFFFF;
}

void lay_cut_tile(MosaicStep& step, TilePolygon shape, uint32_t colour)
{
    constexpr double least_area = 2;
    Mosaic& mosaic = mosaic_of(step.Document());
    for (const MosaicTile* const other : step.TilesAround(shape.Bounds())) {
        if (!bounds_meet(other->outline.Bounds(), shape.Bounds()))
            continue;
        shape = cut_by(shape, other->outline);
        if (shape.Area() < least_area)
            return;
    }
    const TileSettings& settings = mosaic_tool().settings;
    const auto outline = tile_polygon_outline(shape, settings.grout);
    if (!outline)
        return;
    auto tile = std::make_shared<MosaicTile>();
    tile->shape = std::move(shape);
    tile->outline = *outline;
    tile->colour = colour;
    tile->settings = mosaic.IdOf(settings);
    step.Lay(std::move(tile));
}

TileStroke::TileStroke(MosaicStep& step, TNxPoint start)
    : m_step(step),
      m_place(in_pixels(start)),
      m_to_next(varied(m_tool.settings.grout, m_tool.settings.grout_variation) + hair)
{
}

void TileStroke::To(TNxPoint place, Fixed pressure)
{
    const TileSettings& settings = m_tool.settings;
    const PlanePoint target = in_pixels(place), way = target - m_place, along = way.Unit();
    double left = way.Length();
    while (settings.width > 0 && settings.length > 0 && left > 0 && left >= m_to_next) {
        left -= m_to_next;
        m_place = m_place + along * m_to_next;
        End end = EndAt(m_place, along, pressure);
        if (!m_start) {
            m_start = end;
            m_to_next = varied(settings.length, settings.length_variation) - hair;
        } else {
            if (std::exchange(m_is_first, false) && m_tool.begins_with_triangle)
                m_start->width = 0;
            Lay(*m_start, end);
            m_start.reset();
            m_to_next = varied(settings.grout, settings.grout_variation) + hair;
        }
        m_to_next = std::max(m_to_next, hair);
    }
    m_to_next -= left;
    m_place = target;
}

TileStroke::End TileStroke::EndAt(PlanePoint place, PlanePoint along, Fixed pressure) const
{
    const TileSettings& settings = m_tool.settings;
    const double turn = (random_real() - 0.5) * settings.cut_variation / one;
    const double lacking = 1 - std::clamp(pressure / one, 0.0, 1.0);
    const double width = varied(settings.width, settings.width_variation);
    return {
        place,
        {-std::cos(turn) * along.y - std::sin(turn) * along.x, -std::sin(turn) * along.y + std::cos(turn) * along.x},
        width * (1 + lacking * (settings.pressure / one - 1))};
}

void TileStroke::Lay(const End& start, const End& end)
{
    const PlanePoint half_start = start.normal * (start.width / 2), half_end = end.normal * (end.width / 2);
    const PlanePoint a = start.place + half_start, b = end.place + half_end;
    const PlanePoint c = end.place - half_end, d = start.place - half_start;
    const bool is_triangle = start.width <= 0;
    if (!is_triangle && !(are_on_one_side(a, b, c, d) && are_on_one_side(a, d, b, c)))
        return;
    const auto colour = tile_colour_at(fixed_point((a + b + c + d) * 0.25));
    if (!colour)
        return;
    TilePoints points = {fixed_point(a), fixed_point(b), fixed_point(c)};
    if (!is_triangle)
        points.push_back(fixed_point(d));
    lay_cut_tile(m_step, TilePolygon(std::move(points)), *colour);
}

void mosaic_repair_outlines(canvas& document)
{
    const Fixed grout = mosaic_tool().settings.grout;
    const auto suits = [grout](const MosaicTile& tile) {
        const TNxRect &inner = tile.shape.Bounds(), &outer = tile.outline.Bounds();
        const auto fits = [grout](int64_t inside, int64_t outside) {
            return outside >= inside && outside <= inside + 3 * int64_t(grout);
        };
        return fits(int64_t(inner.right) - inner.left, int64_t(outer.right) - outer.left) &&
               fits(int64_t(inner.bottom) - inner.top, int64_t(outer.bottom) - outer.top);
    };
    for (const OwnedTile& tile : mosaic_of(document).Tiles())
        if (!suits(*tile))
            if (const auto outline = tile_polygon_outline(tile->shape, grout))
                tile->outline = *outline;
}
