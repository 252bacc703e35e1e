#include <algorithm>
#include <cstring>

#include "riplib/database/runs.h"

namespace
{

constexpr uint32_t top_byte = 0xFF000000;

// The library's memmove is faster than what the compiler puts in place of a memcpy of unknown length.
void copy_pixels(uint32_t* to, const uint32_t* from, int count)
{
    std::memmove(to, from, size_t(count) * sizeof *to);
}

// Takes the bits of `mask` from `from` and keeps the others.
void copy_bits(uint32_t* to, const uint32_t* from, int count, uint32_t mask)
{
    for (int i = 0; i < count; i++)
        to[i] = (to[i] & ~mask) | (from[i] & mask);
}

// Writes these bits only. Where they are what they were, a constant cell goes without pixels.
void put_bits(IPictureDatabase& picture, const PixelRun& run, const uint32_t* pixels, uint32_t mask)
{
    write_run(
        picture, run,
        [=](ITile& tile, const RunPart& part) {
            copy_bits(tile.GetRow(part.row) + part.column, pixels + part.offset, part.count, mask);
        },
        [=](uint32_t value, const RunPart& part) {
            return std::all_of(pixels + part.offset, pixels + part.offset + part.count,
                               [=](uint32_t pixel) { return ((pixel ^ value) & mask) == 0; });
        });
}

} // namespace

uint32_t IPictureDatabase::GetPixel(int v, int h) const
{
    uint32_t pixel = 0;
    pb_get(v, h, 1, &pixel);
    return pixel;
}

void IPictureDatabase::pb_get(int v, int h, int count, uint32_t* pixels) const
{
    read_run(
        *this, {v, h, count},
        [&](int offset, int length, uint32_t value) { std::fill_n(pixels + offset, length, value); },
        [&](const ITile& tile, const RunPart& part) {
            copy_pixels(pixels + part.offset, tile.GetRow(part.row) + part.column, part.count);
        });
}

void IPictureDatabase::pb_get_extended(int v, int h, int count, uint32_t* pixels) const
{
    pb_get(v, h, count, pixels);
}

void IPictureDatabase::pb_put(int v, int h, int count, const uint32_t* pixels)
{
    if (!pixels || h < 0 || h + count > m_columns * tile_size)
        return;
    write_run(
        *this, {v, h, count},
        [&](ITile& tile, const RunPart& part) {
            copy_pixels(tile.GetRow(part.row) + part.column, pixels + part.offset, part.count);
        },
        [&](uint32_t value, const RunPart& part) {
            return std::all_of(pixels + part.offset, pixels + part.offset + part.count,
                               [value](uint32_t pixel) { return pixel == value; });
        });
}

void IPictureDatabase::pb_put_alpha(int v, int h, int count, const uint32_t* pixels)
{
    put_bits(*this, {v, h, count}, pixels, top_byte);
}

void IPictureDatabase::pb_put_nomask(int v, int h, int count, const uint32_t* pixels)
{
    put_bits(*this, {v, h, count}, pixels, ~top_byte);
}

void IPictureDatabase::pb_get_column(int v, int h, int count, uint32_t* pixels) const
{
    read_run(
        *this, {v, h, count, PixelRun::downwards},
        [&](int offset, int length, uint32_t value) { std::fill_n(pixels + offset, length, value); },
        [&](const ITile& tile, const RunPart& part) {
            for (int i = 0; i < part.count; i++)
                pixels[part.offset + i] = tile.GetRow(part.row + i)[part.column];
        });
}

void IPictureDatabase::pb_get_column_extended(int v, int h, int count, uint32_t* pixels) const
{
    pb_get_column(v, h, count, pixels);
}

void IPictureDatabase::pb_put_column(int v, int h, int count, const uint32_t* pixels)
{
    write_run(*this, {v, h, count, PixelRun::downwards}, [&](ITile& tile, const RunPart& part) {
        for (int i = 0; i < part.count; i++)
            tile.GetRow(part.row + i)[part.column] = pixels[part.offset + i];
    });
}

// --- Rectangles go tile by tile: each tile is brought in once.

namespace
{

// Ends with false when visit(tile column, tile row, part of the area) does.
template <class Visit>
bool for_each_tile(const IPictureDatabase& picture, const Rect& area, Visit visit)
{
    const Rect clipped = {std::max<int16_t>(area.top, 0), std::max<int16_t>(area.left, 0),
                          int16_t(std::min<int>(area.bottom, picture.GetYTiles() * tile_size)),
                          int16_t(std::min<int>(area.right, picture.GetXTiles() * tile_size))};
    if (!picture.IsValid() || clipped.top >= clipped.bottom || clipped.left >= clipped.right)
        return true;
    for (int row = clipped.top / tile_size; row <= (clipped.bottom - 1) / tile_size; row++) {
        for (int column = clipped.left / tile_size; column <= (clipped.right - 1) / tile_size; column++) {
            const int top = std::max<int>(clipped.top, row * tile_size);
            const int left = std::max<int>(clipped.left, column * tile_size);
            const int bottom = std::min<int>(clipped.bottom, (row + 1) * tile_size);
            const int right = std::min<int>(clipped.right, (column + 1) * tile_size);
            if (!visit(column, row, Rect{int16_t(top), int16_t(left), int16_t(bottom), int16_t(right)}))
                return false;
        }
    }
    return true;
}

} // namespace

bool IPictureDatabase::pb_get_rect(const Rect* area, uint32_t* pixels) const
{
    const ptrdiff_t stride = area->right - area->left;
    return for_each_tile(*this, *area, [&](int column, int row, const Rect& part) {
        const int width = part.right - part.left;
        uint32_t* out = pixels + (part.top - area->top) * stride + (part.left - area->left);
        const ITileControl& control = Control(column, row);
        const bool constant = control.IsConstant();
        const LockedTile tile = constant ? LockedTile() : LockedTile(*this, column, row, false);
        if (!constant && !tile)
            return false;
        for (int v = part.top; v < part.bottom; v++, out += stride) {
            if (constant)
                std::fill_n(out, width, control.GetConstValue());
            else
                copy_pixels(out, tile->GetRow(v % tile_size) + part.left % tile_size, width);
        }
        return true;
    });
}

bool IPictureDatabase::pb_put_rect(const Rect* area, const uint32_t* pixels)
{
    const ptrdiff_t stride = area->right - area->left;
    return for_each_tile(*this, *area, [&](int column, int row, const Rect& part) {
        const LockedTile tile(*this, column, row, true);
        if (!tile)
            return false;
        const uint32_t* in = pixels + (part.top - area->top) * stride + (part.left - area->left);
        for (int v = part.top; v < part.bottom; v++, in += stride)
            copy_pixels(tile->GetRow(v % tile_size) + part.left % tile_size, in, part.right - part.left);
        return true;
    });
}
