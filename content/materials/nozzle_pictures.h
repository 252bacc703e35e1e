#pragma once

#include "bristlon/host/stroke.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"

#include <random>
#include <vector>

inline layer* layer_of(const NativeBitmap& picture)
{
    const int width = picture.Width(), height = picture.Height();
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    read_straight(picture, pixels.data(), width);
    layer* const made = new_layer(height, width, clear_pixel);
    if (made)
        made->bounds = {0, 0, int16_t(height), int16_t(width)};
    for (int v = 0; made && v < height; ++v) {
        uint32_t* const row = &pixels[size_t(v) * size_t(width)];
        for (int h = 0; h < width; ++h)
            row[h] ^= 0xFF000000; // from opacity to transparency
        made->pixels->pb_put(v, 0, width, row);
    }
    return made;
}

// What the image hose sprays: rows of small things, each a little different. Drawn around the middle of its cell, which
// reaches from -1 to 1.
struct NozzlePictures {
    const char* name;
    int16_t columns, rows;
    int16_t side; // of a cell, pixels
    void (*draw)(Graphics& cell, std::mt19937& random);

    StructuredCloneParams Cells() const
    {
        return {.width = side, .height = side, .rank_counts = {int16_t(columns * rows), 1, 1}, .rank_dimensions = 1};
    }

    layer* Paint() const
    {
        NativeBitmap sheet(columns * side, rows * side);
        Graphics graphics(sheet);
        std::mt19937 random(7);
        for (int i = 0; i < columns * rows; ++i) {
            graphics.Save();
            graphics.Translate((float(i % columns) + 0.5f) * side, (float(i / columns) + 0.5f) * side);
            graphics.Scale(side / 2.1f, side / 2.1f);
            draw(graphics, random);
            graphics.Restore();
        }
        return layer_of(sheet);
    }
};

inline float between(std::mt19937& random, float from, float to)
{
    return from + (to - from) * float(random() % 1024) / 1023;
}

inline uint32_t one_of(std::mt19937& random, std::initializer_list<uint32_t> colours)
{
    return colours.begin()[random() % colours.size()];
}

// A blade with its veins.
inline void draw_leaf(Graphics& cell, std::mt19937& random)
{
    cell.Rotate(between(random, 0, 360));
    const float wide = between(random, 0.34f, 0.52f), bend = between(random, -0.12f, 0.12f);
    const uint32_t green = one_of(random, {0xFF5E7F34, 0xFF7C9A3C, 0xFFA8A23C, 0xFFC98B2E, 0xFFB85C2A, 0xFF8E3B26});
    const uint32_t dark = 0x50201408;
    const Path blade = Path()
                           .MoveTo(-0.72f, 0)
                           .CurveTo(-0.4f, -wide, 0.3f, -wide + bend, 0.92f, bend)
                           .CurveTo(0.3f, wide + bend, -0.4f, wide, -0.72f, 0)
                           .Close();
    cell.FillPath(blade, Fill::Linear(0, -wide, 0, wide, green, (green & 0xFEFEFEFE) / 2 + 0x80302010, false));
    cell.StrokePath(blade, {dark, 0.03f, true, {}});
    cell.StrokePath(Path().MoveTo(-0.98f, 0).CurveTo(-0.4f, 0, 0.3f, bend / 2, 0.86f, bend),
                    {0x90402C14, 0.05f, true, {}});
    for (float at = -0.45f; at < 0.4f; at += 0.25f)
        for (const float side : {-1.0f, 1.0f})
            cell.Line(at, bend * 0.2f, at + 0.2f, bend * 0.3f + side * wide * 0.5f, {dark, 0.025f, true, {}});
}

inline void draw_blossom(Graphics& cell, std::mt19937& random)
{
    constexpr int petals = 5;
    const uint32_t tint = one_of(random, {0xFFF3C6D4, 0xFFF6DCE4, 0xFFE9A9C0, 0xFFFBEFF0, 0xFFD9C3EC});
    cell.Rotate(between(random, 0, 360));
    for (int i = 0; i < petals; ++i) {
        cell.Rotate(360.0f / petals);
        const float wide = between(random, 0.27f, 0.34f);
        const FRect petal = {0.08f, -wide, 0.86f, 2 * wide};
        cell.FillPath(Path().Ellipse(petal), Fill::Linear(0, 0, 0.94f, 0, 0xFFC96A8C, tint, false));
        cell.StrokePath(Path().Ellipse(petal), {0x38803050, 0.02f, true, {}});
    }
    cell.FillPath(Path().Ellipse({-0.17f, -0.17f, 0.34f, 0.34f}), 0xFFE8B93A);
    for (int i = 0; i < 7; ++i) {
        const float h = between(random, -0.13f, 0.1f), v = between(random, -0.13f, 0.1f);
        cell.FillPath(Path().Ellipse({h, v, 0.05f, 0.05f}), 0xFFA8701C);
    }
}

inline void draw_pebble(Graphics& cell, std::mt19937& random)
{
    const float wide = between(random, 0.7f, 0.9f), high = between(random, 0.5f, 0.72f);
    const uint32_t stone = one_of(random, {0xFF9A968E, 0xFFB8AE9C, 0xFF7D8288, 0xFFC9C2B4, 0xFF8C7A6A});
    cell.FillPath(Path().Ellipse({-wide + 0.06f, -high + 0.12f, 2 * wide, 2 * high}), 0x48000000);
    cell.Rotate(between(random, -14, 14));
    const FRect body = {-wide, -high, 2 * wide, 2 * high};
    cell.FillPath(Path().Ellipse(body), Fill::Radial(body, (stone & 0xFEFEFEFE) / 2 + 0x807F7F7F, stone, -0.3f, -0.4f));
    for (int i = 0; i < 9; ++i) {
        const float h = between(random, -0.6f, 0.6f) * wide, v = between(random, -0.6f, 0.6f) * high;
        cell.FillPath(Path().Ellipse({h, v, 0.06f, 0.05f}), one_of(random, {0x50000000, 0x60FFFFFF}));
    }
}

constexpr NozzlePictures shipped_nozzles[] = {
    // libraries list what came last first
    {"Pebbles", 4, 3, 48, draw_pebble},
    {"Blossoms", 3, 3, 56, draw_blossom},
    {"Leaves", 4, 3, 64, draw_leaf},
};
