#include "tavolin/materials/new_papers.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>

namespace
{

constexpr double pi = std::numbers::pi;
constexpr int largest_side = 2048; // of a made texture

PaperTexture grey_texture(int width, int height)
{
    return {width, height, false, std::vector<uint8_t>(size_t(width) * size_t(height))};
}

uint8_t grey_of(uint32_t pixel)
{
    return uint8_t((green_of(pixel) * 59 + red_of(pixel) * 30 + blue_of(pixel) * 11 + 50) / 100);
}

// How much of the far edge shows at each pixel from the near one on, in 16.16: all of it at first.
std::vector<int64_t> edge_weights(int blend)
{
    std::vector<int64_t> weights;
    for (int k = 0; k < blend; ++k) {
        const double part = std::cos(k * pi / 2 / blend);
        weights.push_back(int64_t(part * part * 0x10000 + 0.5));
    }
    return weights;
}

void blend_into(uint8_t& near_edge, uint8_t far_edge, int64_t weight)
{
    near_edge = uint8_t(near_edge + (((far_edge - near_edge) * weight + 0x8000) >> 16));
}

// --- Screens

// Both in [-1, 1), around the middle of a cell.
float rings(double x, double y)
{
    const double inside = std::hypot(x, y) - 1;
    if (inside <= -0.1)
        return float(inside);
    const auto to_corner = [](double place) { return place > 0 ? 1 - place : place + 1; };
    return float(1.1 - std::hypot(to_corner(x), to_corner(y)));
}

float height_of(ScreenShape shape, double x, double y)
{
    switch (shape) {
    case ScreenShape::Waves:
        return float((std::sin(pi * x) + std::sin(pi * y)) * 0.5);
    case ScreenShape::Rings:
        return rings(x, y);
    case ScreenShape::Lines:
        return float(1 - std::abs(y));
    case ScreenShape::Diamonds:
        return float(1 - (std::abs(x) + std::abs(y)) * 0.5);
    case ScreenShape::Squares:
        return float(1 - std::max(std::abs(x), std::abs(y)));
    case ScreenShape::Dots:
        return float(1 - std::hypot(x, y));
    case ScreenShape::Ellipses:
        return float((0.9 * std::sin(pi * x) + 1.1 * std::sin(pi * y)) * 0.5);
    case ScreenShape::Diagonals:
        return float(x + y);
    }
    return 0;
}

int floor_divided(int value, int divisor)
{
    return value / divisor - (value % divisor < 0 ? 1 : 0);
}

// The lattice whose first step goes `along` pixels down and `across` pixels to the right. It repeats after `side`
// pixels both ways, and has as many kinds of places as a cell has pixels.
class Lattice
{
public:
    Lattice(int along, int across)
        : f(along),
          e(across),
          cells(f * f + e * e),
          common(std::gcd(std::abs(f), std::abs(e))),
          side(cells / common),
          m_d(f / common),
          m_D(e / common)
    {
        m_b0 = m_d - (m_d + m_D) / 2 - 1;
        m_c0 = (m_d + m_D) / 2 * common;
    }

    struct Place {
        int index; // among the pixels of a cell
        int g, h;  // within the cell
    };
    Place At(int row, int column) const
    {
        const int B = m_c0 + row * f + column * e, C = common * m_b0 - row * e + column * f;
        const int E = floor_divided(B, cells), F = floor_divided(C, cells);
        int index = B - cells * E;
        if (common != 1) {
            const int I = floor_divided(m_b0 + column * m_d - row * m_D, m_d * m_d + m_D * m_D);
            index += wrapped(I, common);
        }
        return {index, row + e * F - f * E, column - f * F - e * E};
    }

    const int f, e, cells, common, side;

private:
    const int m_d, m_D;
    int m_b0, m_c0;
};

struct RankedPlace {
    int index;
    float height;
    double angle;
};

// The rank of each place: high ones first, equally high ones around the middle.
std::vector<int> ranks_of(const Lattice& lattice, ScreenShape shape, const std::vector<Lattice::Place>& places)
{
    const double turn = std::atan2(lattice.e, lattice.f), length = std::sqrt(double(lattice.cells));
    std::vector<RankedPlace> sorted;
    for (const Lattice::Place& place : places) {
        const double h = (place.h + 0.5) / length, g = (place.g + 0.5) / length;
        const double x = (h * std::cos(turn) - g * std::sin(turn)) * 2 - 1;
        const double y = (h * std::sin(turn) + g * std::cos(turn)) * 2 - 1;
        sorted.push_back({place.index, height_of(shape, x, y), x == 0 && y == 0 ? 0 : std::atan2(y, x)});
    }
    // Heights within a step count as equal. In whole steps the order has no cycles.
    const auto step_of = [](float height) { return std::lround(height * 1000); };
    std::ranges::stable_sort(sorted, [&](const RankedPlace& a, const RankedPlace& b) {
        const long first = step_of(a.height), second = step_of(b.height);
        return first != second ? first > second : a.angle > b.angle;
    });
    std::vector<int> ranks(sorted.size());
    for (size_t rank = 0; rank < sorted.size(); ++rank)
        ranks[size_t(sorted[rank].index)] = int(rank);
    return ranks;
}

PaperTexture build_screen_texture(const Lattice& lattice, ScreenShape shape)
{
    std::vector<Lattice::Place> places(size_t(lattice.cells), {-1, 0, 0});
    std::vector<int> indices;
    for (int row = 0; row < lattice.side; ++row)
        for (int column = 0; column < lattice.side; ++column) {
            const Lattice::Place place = lattice.At(row, column);
            indices.push_back(place.index);
            if (places[size_t(place.index)].index < 0)
                places[size_t(place.index)] = place;
        }
    const std::vector<int> ranks = ranks_of(lattice, shape, places);
    PaperTexture texture = grey_texture(lattice.side, lattice.side);
    std::ranges::transform(indices, texture.pixels.begin(),
                           [&](int index) { return uint8_t(256 * (ranks[size_t(index)] + 1) / (lattice.cells + 1)); });
    return texture;
}

// The nearest one whose texture is small. A step of a pixel or two leads to it.
Lattice lattice_for(double spacing, double angle)
{
    constexpr int reach = 3;
    const double along = spacing * std::cos(angle), across = spacing * std::sin(angle);
    const int f = int(std::lround(along)), e = int(std::lround(across));
    int best_f = f == 0 && e == 0 ? 1 : f, best_e = e;
    if (Lattice(best_f, best_e).side <= largest_side)
        return {best_f, best_e};
    double least = INFINITY;
    for (int near_f = f - reach; near_f <= f + reach; ++near_f)
        for (int near_e = e - reach; near_e <= e + reach; ++near_e) {
            const double distance = std::hypot(near_f - along, near_e - across);
            if (distance < least && Lattice(near_f, near_e).side <= largest_side) {
                least = distance;
                best_f = near_f;
                best_e = near_e;
            }
        }
    return {best_f, best_e};
}

} // namespace

std::optional<PaperTexture> capture_paper_texture(canvas& document, const Rect& area, int blend)
{
    const int width = rect_width(area), height = rect_height(area);
    blend = std::clamp(blend, 0, std::min(width, height) / 2);
    if (width - blend < 1 || height - blend < 1)
        return {};
    const std::vector<int64_t> weights = edge_weights(blend);
    std::vector<uint32_t> row(size_t(width), 0);
    std::vector<uint8_t> grey(size_t(width) * size_t(height));
    for (int v = 0; v < height; ++v) {
        composite_row(&document, area.top + v, area.left, width, row.data());
        uint8_t* const out = &grey[size_t(v) * size_t(width)];
        std::ranges::transform(row, out, grey_of);
        for (int k = 0; k < blend; ++k)
            blend_into(out[k], out[k + width - blend], weights[size_t(k)]);
    }
    for (int k = 0; k < blend; ++k)
        for (int h = 0; h < width; ++h)
            blend_into(grey[size_t(k) * size_t(width) + size_t(h)],
                       grey[size_t(k + height - blend) * size_t(width) + size_t(h)], weights[size_t(k)]);

    PaperTexture texture = grey_texture(width - blend, height - blend);
    for (int v = 0; v < texture.height; ++v)
        std::copy_n(&grey[size_t(v) * size_t(width)], texture.width,
                    &texture.pixels[size_t(v) * size_t(texture.width)]);
    return texture;
}

std::optional<PaperTexture> make_paper_texture(ScreenShape shape, float spacing, float angle)
{
    if (!(spacing >= 1 && spacing <= 100) || shape < ScreenShape::Waves || shape > ScreenShape::Diagonals)
        return {};
    return build_screen_texture(lattice_for(double(spacing), double(angle)), shape);
}
