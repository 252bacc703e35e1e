#include "tavolin/cloning/faded_edges.h"

#include "tavolin/document/rects.h"
#include "tavolin/shapes/polygon_coverage.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{

struct Corner {
    double h, v;
};
using Outline = std::vector<Corner>; // closed

// The same amount always tears the same edge.
class TearRandom
{
public:
    explicit TearRandom(uint32_t seed) : m_low(seed), m_high(0) {}

    double Next() // from -0.5 to 0.5
    {
        m_low = 36969 * (m_low & 0xFFFF) + (m_low >> 16) + 214013;
        m_high = 18000 * (m_high & 0xFFFF) + (m_high >> 16) + 0x9E3779B9;
        return ((m_low ^ m_high) & 0xFFFF) / 65535.0 - 0.5;
    }

private:
    uint32_t m_low, m_high;
};

int inset_of(const Rect& document, double amount)
{
    return int(std::lround(amount * 0.25 * std::min(rect_width(document), rect_height(document))));
}

Outline rectangle_in(const Rect& area)
{
    const double left = area.left, top = area.top, right = area.right, bottom = area.bottom;
    return {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
}

Outline oval_in(const Rect& area)
{
    constexpr int corners = 180;
    const double h = (area.left + area.right) / 2.0, v = (area.top + area.bottom) / 2.0;
    Outline outline;
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners;
        outline.push_back(
            {h + rect_width(area) / 2.0 * std::cos(angle), v + rect_height(area) / 2.0 * std::sin(angle)});
    }
    return outline;
}

// Each side gets corners that lie up to half the inset off it.
Outline torn_rectangle_in(const Rect& area, int inset, double amount)
{
    constexpr int teeth = 10;
    constexpr Corner across[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
    TearRandom random(uint32_t(std::lround(amount * 65535)));
    const Outline corners = rectangle_in(area);
    Outline outline;
    for (size_t side = 0; side < corners.size(); ++side) {
        const Corner &from = corners[side], &to = corners[(side + 1) % corners.size()];
        outline.push_back(from);
        Outline torn(teeth);
        for (int tooth = teeth; tooth >= 1; --tooth) {
            const double along = double(tooth) / (teeth + 1), off = random.Next() * inset;
            torn[size_t(tooth - 1)] = {from.h + along * (to.h - from.h) + off * across[side].h,
                                       from.v + along * (to.v - from.v) + off * across[side].v};
        }
        outline.insert(outline.end(), torn.begin(), torn.end());
    }
    return outline;
}

void fill_outline(ByteArea& mask, const Outline& outline)
{
    std::vector<TNxPoint> polygon;
    for (const Corner& corner : outline)
        polygon.push_back({Fixed(corner.h * 65536), Fixed(corner.v * 65536)});
    cover_pixels(polygon, mask.bounds, [&mask](int row, int left, std::span<const uint16_t> samples) {
        std::ranges::transform(samples, mask.Row(row) + left - mask.bounds.left,
                               [](uint16_t inside) { return uint8_t(inside * 255 / samples_of_pixel); });
    });
}

} // namespace

ByteArea mask_of_edge(const Rect& document, FadedEdge edge, double amount)
{
    const int inset = inset_of(document, amount);
    const Rect inner = {to_short(document.top + inset), to_short(document.left + inset),
                        to_short(document.bottom - inset), to_short(document.right - inset)};
    ByteArea mask(document, 0);
    fill_outline(mask, edge == FadedEdge::Oval     ? oval_in(inner)
                       : edge == FadedEdge::Jagged ? torn_rectangle_in(inner, inset, amount)
                                                   : rectangle_in(inner));
    soften_edge(mask, amount);
    return mask;
}

void soften_edge(ByteArea& mask, double amount)
{
    constexpr int softest = 181;
    box_blur(mask, mask.bounds, std::min(inset_of(mask.bounds, amount), softest) * 65536);
}

EffectWork fade_by_mask(const ByteArea& mask, uint32_t paper_colour)
{
    return [&mask, paper_colour](EffectSurface& surface) {
        const Point origin = surface.Origin();
        const bool fades_to_nothing = surface.HasTransparency();
        const auto faded = [&](uint32_t pixel, uint32_t kept) {
            if (fades_to_nothing)
                return (pixel & 0xFFFFFF) | (255 - ((255 - (pixel >> 24)) * kept + 127) / 255) << 24;
            uint32_t result = pixel & 0xFF000000;
            for (const int shift : {0, 8, 16}) {
                const uint32_t level = pixel >> shift & 0xFF, paper = paper_colour >> shift & 0xFF;
                result |= (level * kept + paper * (255 - kept) + 127) / 255 << shift;
            }
            return result;
        };
        const Rect& all = mask.bounds;
        return change_rows(surface, [&](const EffectRow& row) {
            const int v = row.v + origin.v;
            if (v < all.top || v >= all.bottom)
                return;
            const uint8_t* const kept = &mask.values[size_t(v - all.top) * size_t(rect_width(all))];
            for (size_t i = 0; i < row.pixels.size(); ++i)
                if (const int h = row.h + int(i) + origin.h; h >= all.left && h < all.right)
                    row.pixels[i] = faded(row.pixels[i], kept[h - all.left]);
        });
    };
}
