#pragma once

#include "bristlon/shared/pixels.h"
#include "content/materials/nozzle_pictures.h"

#include <cmath>
#include <functional>
#include <vector>

// Pictures that repeat without seams: some are drawn, some are computed pixel by pixel.

class TilePainter
{
public:
    TilePainter(int width, int height) : width(width), height(height), m_picture(width, height), m_graphics(m_picture)
    {
    }

    void Fill(uint32_t colour) { m_graphics.Clear(0xFF000000 | colour); }

    // Around the middle of a thing; what leaves at one edge comes in at the opposite one.
    void Put(float x, float y, const std::function<void(Graphics&)>& draw)
    {
        for (const int dx : {-width, 0, width})
            for (const int dy : {-height, 0, height}) {
                m_graphics.Save();
                m_graphics.Translate(x + float(dx), y + float(dy));
                draw(m_graphics);
                m_graphics.Restore();
            }
    }

    // The same across only: for rows of things that lie on each other, in the order of the rows.
    void PutInRow(float x, float y, const std::function<void(Graphics&)>& draw)
    {
        for (const int dx : {-width, 0, width}) {
            m_graphics.Save();
            m_graphics.Translate(x + float(dx), y);
            draw(m_graphics);
            m_graphics.Restore();
        }
    }

    // Things of the image hose, drawn with the same chances wherever they come in again.
    void Scatter(void (*thing)(Graphics&, std::mt19937&), float x, float y, float size, uint32_t seed)
    {
        Put(x, y, [&](Graphics& graphics) {
            std::mt19937 random(seed);
            graphics.Scale(size / 2, size / 2);
            thing(graphics, random);
        });
    }

    // From 0 to 1 across and down, and what is there already.
    void Shade(const std::function<uint32_t(float u, float v, uint32_t pixel)>& colour)
    {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                uint32_t& pixel = m_picture.Row(y)[x];
                pixel = 0xFF000000 | colour((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height), pixel);
            }
    }

    const NativeBitmap& Picture() const { return m_picture; }

    const int width, height;

private:
    NativeBitmap m_picture;
    Graphics m_graphics;
};

// --- What pixels are computed from. Everything meets itself at the edges.

inline float chance(int x, int y, uint32_t seed)
{
    uint32_t hash = seed * 0x9E3779B9u + uint32_t(x) * 0x85EBCA6Bu + uint32_t(y) * 0xC2B2AE35u;
    hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
    hash = (hash ^ hash >> 12) * 0x297A2D39u;
    return float((hash ^ hash >> 15) & 0xFFFF) / 65535;
}

inline int wrapped_cell(int at, int count)
{
    return (at % count + count) % count;
}

// Soft values of 0 to 1 that change from cell to cell.
inline float clouds(float u, float v, int across, int down, uint32_t seed)
{
    const float x = u * float(across), y = v * float(down);
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const auto eased = [](float at) { return at * at * (3 - 2 * at); };
    const float h = eased(x - float(left)), w = eased(y - float(top));
    const auto at = [&](int dx, int dy) {
        return chance(wrapped_cell(left + dx, across), wrapped_cell(top + dy, down), seed);
    };
    return std::lerp(std::lerp(at(0, 0), at(1, 0), h), std::lerp(at(0, 1), at(1, 1), h), w);
}

// The same with finer and finer detail.
inline float detailed_clouds(float u, float v, int across, int down, uint32_t seed, int levels = 5)
{
    float sum = 0, weight = 0.5f, all = 0;
    for (int i = 0; i < levels; ++i, weight /= 2) {
        sum += weight * clouds(u, v, across << i, down << i, seed + uint32_t(i));
        all += weight;
    }
    return sum / all;
}

// Cells around scattered points: how far the nearest point and the edge to the next cell are, in cells.
struct Cell {
    float centre = 9, edge = 9;
    float own = 0; // a chance of its own
    float dx = 0, dy = 0;
};
inline Cell cell_at(float u, float v, int across, int down, uint32_t seed, float order = 0.1f)
{
    const float x = u * float(across), y = v * float(down);
    const int column = int(std::floor(x)), row = int(std::floor(y));
    Cell cell;
    float second = 9;
    for (int i = column - 2; i <= column + 2; ++i)
        for (int j = row - 2; j <= row + 2; ++j) {
            const int h = wrapped_cell(i, across), w = wrapped_cell(j, down);
            const float dx = float(i) + order + (1 - 2 * order) * chance(h, w, seed) - x;
            const float dy = float(j) + order + (1 - 2 * order) * chance(h, w, seed + 1) - y;
            const float distance = std::hypot(dx, dy);
            if (distance < cell.centre) {
                second = cell.centre;
                cell = {distance, 0, chance(h, w, seed + 2), dx, dy};
            } else if (distance < second) {
                second = distance;
            }
        }
    cell.edge = second - cell.centre;
    return cell;
}

inline uint32_t mix(uint32_t from, uint32_t to, float part)
{
    return blend_pixels_clamped_f(from & 0xFFFFFF, to & 0xFFFFFF, part);
}

inline uint32_t ramp(float at, std::initializer_list<uint32_t> colours)
{
    const float place = std::clamp(at, 0.0f, 1.0f) * float(colours.size() - 1);
    const auto i = std::min(size_t(place), colours.size() - 2);
    return mix(colours.begin()[i], colours.begin()[i + 1], place - float(i));
}

inline float smooth_step(float from, float to, float at)
{
    const float part = std::clamp((at - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

// --- Ornaments

inline void paint_dots(TilePainter& tile)
{
    tile.Fill(0x35556B);
    const Path dot = Path().Ellipse({-8.5f, -8.5f, 17, 17});
    for (const float at : {0.0f, 0.5f})
        tile.Put(at * float(tile.width), at * float(tile.height), [&](Graphics& g) { g.FillPath(dot, 0xFFF4EBDD); });
}

inline void paint_stripes(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float at = u + v - std::floor(u + v);
        const float wide = std::min(smooth_step(0.04f, 0.055f, at), 1 - smooth_step(0.54f, 0.555f, at));
        const float thin = std::min(smooth_step(0.72f, 0.735f, at), 1 - smooth_step(0.80f, 0.815f, at));
        return mix(mix(0xF5EFE2, 0xC9574A, wide), 0x2F4858, thin);
    });
}

inline void paint_chevrons(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float at = v + 0.5f * std::abs(2 * u - 1);
        const float place = at - std::floor(at);
        return mix(0xF2E9D8, 0x3D7A78, std::min(smooth_step(0.02f, 0.05f, place), 1 - smooth_step(0.5f, 0.53f, place)));
    });
}

// Rings behind rings, like waves on old cloth.
inline void paint_waves(TilePainter& tile)
{
    tile.Fill(0xF1EBDC);
    const float radius = float(tile.width) / 2;
    for (int row = -2; row < 8; ++row)
        tile.PutInRow(row % 2 ? radius : 0, float(row) * radius / 2, [&](Graphics& g) {
            for (int ring = 0; ring < 4; ++ring) {
                const float r = radius * (1 - 0.25f * float(ring)), line = radius * 0.075f;
                g.FillPath(Path().Ellipse({-r, -r, 2 * r, 2 * r}), 0xFF27476B);
                g.FillPath(Path().Ellipse({-r + line, -r + line, 2 * (r - line), 2 * (r - line)}), 0xFFF1EBDC);
            }
        });
}

inline void paint_hemp_leaves(TilePainter& tile)
{
    tile.Fill(0x8C2F39);
    const auto width = float(tile.width), height = float(tile.height);
    const Stroke line = {0xFFF3E3CF, 1.6f, true, {}};
    const float half = width / 2, down = height / 2; // triangles, each with its corners joined to the middle
    for (const float at : {0.0f, 0.5f})
        tile.Put(at * width, at * height, [&](Graphics& g) {
            for (const auto& [x, y] : {std::pair{width, 0.0f}, {half, down}, {-half, down}})
                g.Line(0, 0, x, y, line);
            for (const auto& [x, y] : {std::pair{0.0f, 0.0f}, {width, 0.0f}, {half, down}})
                g.Line(half, down / 3, x, y, line);
            for (const auto& [x, y] : {std::pair{0.0f, 0.0f}, {half, down}, {-half, down}})
                g.Line(0, down * 2 / 3, x, y, line);
        });
}

inline void paint_quatrefoils(TilePainter& tile)
{
    tile.Fill(0x1F5E66);
    const auto width = float(tile.width);
    const auto draw = [&](Graphics& g) {
        for (const auto& [grow, colour] :
             {std::pair{0.0f, 0xFFF4E9D2u}, {-4.0f, 0xFF2E8488u}, {-9.0f, 0xFFF4E9D2u}, {-11.0f, 0xFF1F5E66u}}) {
            const float r = width * 0.19f + grow, away = width * 0.16f;
            for (int i = 0; i < 4; ++i) {
                g.FillPath(Path().Ellipse({away - r, -r, 2 * r, 2 * r}), colour);
                g.Rotate(90);
            }
        }
        g.FillPath(Path().MoveTo(0, -7).LineTo(7, 0).LineTo(0, 7).LineTo(-7, 0).Close(), 0xFFE0A84B);
    };
    tile.Put(0, 0, draw);
    tile.Put(width / 2, float(tile.height) / 2, draw);
}

// Painted in blue on white, four to a flower.
inline void paint_azulejos(TilePainter& tile)
{
    const auto width = float(tile.width);
    tile.Fill(0xF3F1E8);
    constexpr uint32_t blue = 0xFF2B4F93, pale = 0xFF8FA9D2, yellow = 0xFFE1B04A;
    const auto petal = [&](Graphics& g, float length, float wide, uint32_t colour) {
        g.FillPath(Path()
                       .MoveTo(0, 0)
                       .CurveTo(wide, -length * 0.35f, wide, -length * 0.8f, 0, -length)
                       .CurveTo(-wide, -length * 0.8f, -wide, -length * 0.35f, 0, 0),
                   colour);
    };
    tile.Put(width / 2, width / 2, [&](Graphics& g) {
        for (int i = 0; i < 8; ++i) {
            petal(g, width * (i % 2 ? 0.25f : 0.36f), width * 0.09f, i % 2 ? pale : blue);
            g.Rotate(45);
        }
        g.FillPath(Path().Ellipse({-8, -8, 16, 16}), yellow);
        g.StrokePath(Path().Ellipse({-8, -8, 16, 16}), {blue, 2, false, {}});
    });
    tile.Put(0, 0, [&](Graphics& g) {
        g.StrokePath(Path().Ellipse({-width * 0.27f, -width * 0.27f, width * 0.54f, width * 0.54f}),
                     {blue, 4, false, {}});
        g.StrokePath(Path().Ellipse({-width * 0.23f, -width * 0.23f, width * 0.46f, width * 0.46f}),
                     {pale, 2, false, {}});
        for (int i = 0; i < 4; ++i) {
            petal(g, width * 0.18f, width * 0.06f, blue);
            g.Rotate(90);
        }
        g.FillPath(Path().Ellipse({-5, -5, 10, 10}), yellow);
    });
    tile.Shade([](float u, float v, uint32_t pixel) { // glaze, and joints
        const float joint = std::min({u, v, 1 - u, 1 - v});
        const uint32_t glazed = mix(pixel, 0xFFFFFF, 0.10f * detailed_clouds(u, v, 4, 4, 31));
        return mix(0xB9B4A6, glazed, smooth_step(0.003f, 0.009f, joint));
    });
}

inline void paint_confetti(TilePainter& tile)
{
    tile.Fill(0xFBF6EC);
    std::mt19937 random(5);
    for (int i = 0; i < 70; ++i) {
        const float x = float(i % 10) * float(tile.width) / 10 + between(random, -8, 8);
        const float y = float(i / 10) * float(tile.height) / 7 + between(random, -10, 10);
        const float turn = between(random, 0, 180), length = between(random, 8, 15);
        const uint32_t colour = one_of(random, {0xFFE4572E, 0xFF17BEBB, 0xFFFFC914, 0xFF2E5B88, 0xFFF29AA3});
        tile.Put(x, y, [&](Graphics& g) {
            g.Rotate(turn);
            g.FillPath(Path().RoundRectangle({-length / 2, -2.5f, length, 5}, 2.5f), colour);
        });
    }
}

inline void paint_knitting(TilePainter& tile)
{
    tile.Shade([&](float u, float v, uint32_t) {
        constexpr int across = 6, down = 8;
        const float x = u * across - std::floor(u * across), side = x < 0.5f ? x * 2 : 2 - x * 2;
        const float lean = v * down + 0.9f * (1 - side); // two legs that lean on each other
        const float y = lean - std::floor(lean);
        const float round =
            std::sin(std::numbers::pi_v<float> * y) * std::sin(std::numbers::pi_v<float> * (0.12f + 0.84f * side));
        const float fibres = 0.14f * (clouds(u + 0.013f * y, v, 96, 24, 4) - 0.5f);
        return ramp(0.12f + 0.8f * std::clamp(round, 0.0f, 1.0f) + fibres, {0x5B1F24, 0xA63A3C, 0xD8675C, 0xEE9A88});
    });
}

// --- Nature

inline void paint_sky(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float x = u + 0.05f * (detailed_clouds(u, v, 6, 6, 91, 4) - 0.5f);
        const float y = v + 0.05f * (detailed_clouds(u, v, 6, 6, 57, 4) - 0.5f);
        const float here = detailed_clouds(x, y, 4, 6, 12, 7),
                    above = detailed_clouds(x - 0.02f, y - 0.035f, 4, 6, 12, 4);
        const float cover = smooth_step(0.46f, 0.66f, here);
        return mix(0x5E9CD0, ramp(0.62f + 2.2f * (here - above), {0xB4C4D4, 0xE6EDF3, 0xFFFFFF}), cover);
    });
}

// Light on the ground of a pool.
inline void paint_water(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float bend = 0.05f;
        const float x = u + bend * (clouds(u, v, 5, 5, 3) - 0.5f), y = v + bend * (clouds(u, v, 5, 5, 8) - 0.5f);
        const float net = 1 - smooth_step(0, 0.30f, cell_at(x, y, 5, 5, 21).edge);
        const float fine = 1 - smooth_step(0, 0.34f, cell_at(x, y, 9, 9, 47).edge);
        const float depth = detailed_clouds(u, v, 3, 3, 17, 3);
        return mix(ramp(depth, {0x14708F, 0x2896AD, 0x4CB7BF}), 0xEFFFF6, 0.62f * net * net + 0.25f * fine * fine);
    });
}

inline void paint_grass(TilePainter& tile)
{
    tile.Fill(0x2C4A1E);
    std::mt19937 random(11);
    const int blades = tile.width * tile.height / 40;
    for (int i = 0; i < blades; ++i) {
        const float x = between(random, 0, float(tile.width)), y = between(random, 0, float(tile.height));
        const float length = between(random, 12, 30), lean = between(random, -10, 10);
        const float light = float(i) / float(blades);
        const uint32_t colour = 0xFF000000 | mix(ramp(light, {0x2F5220, 0x54802E, 0x86AD45, 0xAFCB66}), 0xC8C86A,
                                                 between(random, 0, 0.22f));
        tile.Put(x, y, [&](Graphics& g) {
            g.FillPath(Path()
                           .MoveTo(-1.3f, 0)
                           .CurveTo(-1, -length / 2, lean / 2, -length * 0.8f, lean, -length)
                           .CurveTo(lean / 2 + 1.4f, -length * 0.7f, 1.3f, -length / 3, 1.3f, 0),
                       colour);
        });
    }
}

inline void paint_meadow(TilePainter& tile)
{
    paint_grass(tile);
    std::mt19937 random(23);
    for (int i = 0; i < 16; ++i) {
        const float x = (float(i % 4) + between(random, 0.1f, 0.9f)) * float(tile.width) / 4;
        const float y = (float(i / 4) + between(random, 0.1f, 0.9f)) * float(tile.height) / 4;
        const uint32_t seed = uint32_t(random()); // before the size with every compiler
        tile.Scatter(draw_blossom, x, y, between(random, 20, 36), seed);
    }
}

inline void paint_fallen_leaves(TilePainter& tile)
{
    tile.Fill(0x3A2417);
    std::mt19937 random(3);
    constexpr int across = 16, leaves = across * across;
    for (int i = 0; i < leaves; ++i) {
        const int place = i * 89 % leaves; // neighbours do not lie on each other in a row
        const float x = (float(place % across) + between(random, 0, 1)) * float(tile.width) / across;
        const float y = (float(place / across) + between(random, 0, 1)) * float(tile.height) / across;
        const uint32_t seed = uint32_t(random()); // before the size with every compiler
        tile.Scatter(draw_leaf, x, y, between(random, 44, 66), seed);
    }
}

inline void paint_cobblestones(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const Cell stone = cell_at(u, v, 8, 8, 5, 0.16f);
        const float round = smooth_step(0.04f, 0.42f, stone.edge);
        const uint32_t colour = ramp(stone.own, {0x77736C, 0x9C9488, 0xB9AE9C, 0x8A8F92, 0xC9C3B6, 0x93806D});
        const float speckles = 0.16f * (detailed_clouds(u, v, 40, 40, 66, 2) - 0.5f);
        const float light = 0.5f + 0.55f * (stone.dx * 0.6f + stone.dy * 0.8f) + speckles;
        const uint32_t lit = light > 0.5f ? mix(colour, 0xFFFFFF, light - 0.5f) : mix(colour, 0x000000, 0.5f - light);
        return mix(0x2A2520, lit, round);
    });
}

inline void paint_marble(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float bend = detailed_clouds(u, v, 3, 3, 5, 5) - 0.5f;
        const auto vein = [&](float turns, float strength, uint32_t seed) {
            const float at = u * turns + v + strength * bend + 0.35f * detailed_clouds(u, v, 4, 4, seed, 4);
            return std::pow(1 - std::abs(std::sin(std::numbers::pi_v<float> * at)), 7.0f);
        };
        const float cloudy = detailed_clouds(u, v, 4, 4, 71, 5);
        const uint32_t ground = ramp(cloudy, {0xD9D6D1, 0xEFEDE8, 0xFBFAF7});
        return mix(ground, 0x6E6A6B, 0.62f * vein(1, 2.6f, 9) + 0.30f * vein(2, 3.4f, 40));
    });
}

inline void paint_boards(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        constexpr int boards = 4;
        const int board = int(v * boards);
        const float across = v * boards - float(board), own = chance(board, 0, 8);
        const float joint_at = chance(board, 1, 8), end = std::abs(u - joint_at);
        const float run = clouds(u, v, 3, 16, 40 + uint32_t(board));
        const float rings = std::sin((across * 5 + 3.2f * run + own * 9) * 6.283f) * 0.5f + 0.5f;
        const float fibres = detailed_clouds(u, v, 6, 128, 9, 2);
        const uint32_t wood = ramp(0.15f + 0.42f * rings + 0.36f * fibres + 0.18f * (own - 0.5f),
                                   {0x6E4526, 0x9A673A, 0xBE8A55, 0xD9AE7A});
        const float gap = std::min(std::min(across, 1 - across) * 8, std::min(end, 1 - end) * 50);
        return mix(0x2E1B0E, wood, smooth_step(0.08f, 0.34f, gap));
    });
}

inline void paint_bricks(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        constexpr int across = 4, down = 8;
        const int row = int(v * down);
        const float x = u * across + (row % 2 ? 0.5f : 0), y = v * down - float(row);
        const int column = wrapped_cell(int(std::floor(x)), across);
        const float at = x - std::floor(x), rough = 0.05f * (detailed_clouds(u, v, 24, 24, 3, 3) - 0.5f);
        const float edge = std::min(std::min(at, 1 - at) * 2, std::min(y, 1 - y)) + rough;
        const float own = chance(column, row, 14), grain = detailed_clouds(u, v, 30, 30, 50, 3);
        const uint32_t clay = mix(ramp(own, {0x7E3524, 0x9E4A30, 0xB4603F, 0x8B4030, 0xC07650}), 0x2A1510,
                                  0.5f * (1 - grain) * (1 - grain));
        const uint32_t mortar = mix(0xB8AEA0, 0x8B8277, grain);
        return mix(mortar, mix(clay, 0xFFFFFF, 0.10f * (1 - y)), smooth_step(0.06f, 0.10f, edge));
    });
}

inline void paint_terrazzo(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float ground_grain = detailed_clouds(u, v, 48, 48, 7, 2);
        uint32_t colour = mix(0xEEE7DC, 0xD8CFC1, ground_grain);
        for (const auto& [count, seed, least] : {std::tuple{16, 60u, 0.55f}, {9, 80u, 0.42f}}) {
            const Cell chip = cell_at(u, v, count, count, seed, 0.12f);
            const float inside = smooth_step(0.20f, 0.24f, chip.edge);
            if (chip.own > least)
                colour = mix(colour,
                             ramp((chip.own - least) / (1 - least),
                                  {0x3F4A50, 0xC98B6B, 0x8FA39B, 0xDDB892, 0x6E7F88, 0xB5624A}),
                             inside);
        }
        return colour;
    });
}

inline void paint_leopard(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float hairs = 0.12f * (detailed_clouds(u, v, 20, 120, 2, 2) - 0.5f);
        const Cell spot = cell_at(u, v, 7, 7, 34, 0.2f);
        const float wobble = 0.22f * (clouds(u, v, 22, 22, 6) - 0.5f);
        const float size = 0.30f + 0.10f * spot.own, from_ring = std::abs(spot.centre + wobble - size);
        const float gaps = clouds(u, v, 18, 18, 77);
        const float ring = (1 - smooth_step(0.06f, 0.10f, from_ring)) * smooth_step(0.30f, 0.40f, gaps);
        const float inside = 1 - smooth_step(size - 0.05f, size + 0.02f, spot.centre + wobble);
        const uint32_t fur = mix(ramp(0.5f + hairs * 3, {0xC98F48, 0xDDAE68, 0xECC88B}), 0xB5732F, 0.75f * inside);
        return mix(fur, 0x2B1A10, ring);
    });
}

inline void paint_scales(TilePainter& tile)
{
    const auto width = float(tile.width), height = float(tile.height);
    constexpr int rows = 8, columns = 4;
    const float radius = width / columns / 2 * 1.02f;
    tile.Fill(0x0F3B3D);
    for (int row = rows + 2; row-- > -2;) // upper ones lie on those below
        for (int column = 0; column < columns; ++column) {
            const float light = chance(column, wrapped_cell(row, rows), 9);
            const uint32_t top = 0xFF000000 | mix(0x1E6E6A, 0x2F8F7E, light),
                           tip = 0xFF000000 | mix(0x8FD0A4, 0xD8E6A0, light);
            const float x = (float(column) + (row % 2 ? 0.5f : 0)) * width / columns, y = float(row) * height / rows;
            tile.PutInRow(x, y, [&](Graphics& g) {
                const FRect scale = {-radius, -radius, 2 * radius, 2 * radius};
                g.FillPath(Path().Ellipse(scale), Fill::Linear(0, -radius * 0.2f, 0, radius, top, tip, false));
                g.StrokePath(Path().Ellipse(scale), {0xC00C3032, 1.4f, false, {}});
            });
        }
}

inline void paint_stars(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const float milky = detailed_clouds(u, v, 3, 3, 19, 6);
        return ramp(milky * milky * 1.5f, {0x0A1026, 0x141C42, 0x2D2C62, 0x5B4A85});
    });
    std::mt19937 random(8);
    for (int i = 0; i < 260; ++i) {
        const float x = between(random, 0, float(tile.width)), y = between(random, 0, float(tile.height));
        const float size = i < 12 ? between(random, 1.4f, 2.2f) : between(random, 0.4f, 1.1f);
        const uint32_t colour = one_of(random, {0xFFFFFFFF, 0xFFDCE6FF, 0xFFFFF0D2, 0xFFFFFFFF});
        tile.Put(x, y, [&](Graphics& g) {
            const float glow = size * 5;
            if (size > 1.3f)
                g.FillPath(Path().Ellipse({-glow, -glow, 2 * glow, 2 * glow}),
                           Fill::Radial({-glow, -glow, 2 * glow, 2 * glow}, 0x70BFD2FF, 0x00BFD2FF));
            g.FillPath(Path().Ellipse({-size, -size, 2 * size, 2 * size}), colour);
        });
    }
}

// --- Ink

inline void paint_hatching(TilePainter& tile)
{
    tile.Fill(0xF6F1E6);
    std::mt19937 random(2);
    for (const float turn : {-45.0f, 45.0f})
        for (int i = 0; i < 16 * 16; ++i) {
            const float x = float(i % 16) * float(tile.width) / 16 + between(random, -1.5f, 1.5f);
            const float y = float(i / 16) * float(tile.height) / 16 + between(random, -1.5f, 1.5f);
            const float length = between(random, 9, 13), width = between(random, 0.7f, 1.5f);
            tile.Put(x, y, [&](Graphics& g) {
                g.Rotate(turn);
                g.Line(-length, 0, length, 0, {0xFF23262B, width, true, {}});
            });
        }
}

inline void paint_stippling(TilePainter& tile)
{
    tile.Shade([](float u, float v, uint32_t) {
        const Cell dot = cell_at(u, v, 40, 40, 90, 0.2f);
        const float size = 0.10f + 0.17f * dot.own;
        return mix(0x26292E, 0xF6F1E6, smooth_step(size, size + 0.14f, dot.centre));
    });
}

struct PatternPicture {
    const char* name;
    int16_t width, height;
    void (*paint)(TilePainter& tile);
};

constexpr PatternPicture shipped_patterns[] = {
    // libraries list what came last first
    {"Stippling", 256, 256, paint_stippling},
    {"Hatching", 256, 256, paint_hatching},
    {"Night Sky", 384, 384, paint_stars},
    {"Dragon Scales", 256, 256, paint_scales},
    {"Leopard", 320, 320, paint_leopard},
    {"Terrazzo", 384, 384, paint_terrazzo},
    {"Bricks", 384, 384, paint_bricks},
    {"Boards", 512, 384, paint_boards},
    {"Marble", 512, 512, paint_marble},
    {"Cobblestones", 384, 384, paint_cobblestones},
    {"Fallen Leaves", 320, 320, paint_fallen_leaves},
    {"Meadow", 320, 320, paint_meadow},
    {"Grass", 256, 256, paint_grass},
    {"Water", 384, 384, paint_water},
    {"Clouds", 512, 512, paint_sky},
    {"Knitting", 192, 192, paint_knitting},
    {"Confetti", 256, 256, paint_confetti},
    {"Blue Tiles", 192, 192, paint_azulejos},
    {"Quatrefoils", 128, 128, paint_quatrefoils},
    {"Hemp Leaves", 84, 146, paint_hemp_leaves},
    {"Waves", 72, 72, paint_waves},
    {"Chevrons", 64, 48, paint_chevrons},
    {"Stripes", 96, 96, paint_stripes},
    {"Dots", 60, 60, paint_dots},
};
