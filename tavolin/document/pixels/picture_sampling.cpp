#include "tavolin/document/pixels/picture_sampling.h"

#include "bristlon/host/functions.h"
#include "riplib/picture_database.h"
#include "tavolin/document/pixels/picture_wrap.h"

#include <algorithm>

namespace
{

IPictureDatabase* database_of(const PictureRecord* source, int index)
{
    const picture_database* plane = plane_of(source, index);
    return plane ? database_ref_get(*plane) : nullptr;
}

constexpr uint32_t dry = 0xFFFFFFFF; // white and clear

// Copies a square of pixels that lies inside the picture.
template <int size>
void read_square(const IPictureDatabase& database, int x, int y, uint32_t (&out)[size][size])
{
    const int column = x / tile_size, row = y / tile_size;
    if ((x + size - 1) / tile_size != column || (y + size - 1) / tile_size != row) {
        for (int v = 0; v < size; ++v)
            database.pb_get(y + v, x, size, out[v]);
        return;
    }
    const LockedTile tile(database, column, row, false);
    for (int v = 0; tile && v < size; ++v)
        std::copy_n(tile->GetRow(y - row * tile_size + v) + x - column * tile_size, size, out[v]);
}

Point wrapped_pixel(const PictureRecord& source, int x, int y)
{
    wrap_or_clamp_pixel_position(x, y, source);
    return {int16_t(y), int16_t(x)};
}

// The square whose first pixel lies at a whole position; pixels beyond the edge continue the picture.
template <int size>
void gather(const PictureRecord& source, const IPictureDatabase& database, const SampleArea& area, int x, int y,
            uint32_t (&out)[size][size])
{
    if (area.Holds(x, y, size)) {
        read_square(database, x, y, out);
        return;
    }
    for (int v = 0; v < size; ++v)
        for (int h = 0; h < size; ++h) {
            const Point at = size == 2 ? area.Neighbour(source, x, y, h, v) : wrapped_pixel(source, x + h, y + v);
            out[v][h] = database.GetPixel(at.v, at.h);
        }
}

} // namespace

const picture_database* plane_of(const PictureRecord* source, int index)
{
    if (!source)
        return nullptr;
    switch (index) {
    case kPixelDatabase:
        return &source->pixels;
    case kSecondDatabase:
        return &source->wet_plane;
    case kWetDatabase:
        return &source->digital_wet_plane;
    case kDepthDatabase:
        return &source->depth_plane;
    default:
        return nullptr;
    }
}

uint32_t picture_get_pixel(const PictureRecord* source, int x, int y)
{
    return picture_get_database_pixel_raw(source, kPixelDatabase, x, y);
}

uint32_t picture_get_database_pixel_raw(const PictureRecord* source, int index, int x, int y)
{
    const IPictureDatabase* database = database_of(source, index);
    if (!database)
        return 0;
    wrap_or_clamp_pixel_position(x, y, *source);
    return database->GetPixel(y, x);
}

uint32_t picture_get_database_pixel(const PictureRecord* source, int index, int x, int y)
{
    const uint32_t pixel = picture_get_database_pixel_raw(source, index, x, y);
    return index == kWetDatabase && pixel == 0 ? dry : pixel;
}

bool picture_set_database_pixel(PictureRecord* target, int index, int x, int y, uint32_t value)
{
    const IPictureDatabase* database = database_of(target, index);
    if (!database)
        return false;
    wrap_or_clamp_pixel_position(x, y, *target);
    const LockedTile tile(*database, x / tile_size, y / tile_size, true);
    if (tile)
        tile->GetRow(y % tile_size)[x % tile_size] = value;
    return bool(tile);
}

PixelQuad gather_quad_fixed(const PictureRecord& source, int index, Fixed x, Fixed y, const TNxRect* rect, Fixed shift)
{
    PixelQuad quad;
    const IPictureDatabase* database = database_of(&source, index);
    if (!database)
        return quad;
    const SampleArea area(source, rect, shift);
    const FixedPosition first = area.FirstOf(source, x, y, 2);
    uint32_t square[2][2] = {};
    gather(source, *database, area, first.x >> 16, first.y >> 16, square);
    std::copy_n(square[0], 2, quad.row0);
    std::copy_n(square[1], 2, quad.row1);
    quad.fx = int16_t(first.x >> 1 & 0x7FFF);
    quad.fy = int16_t(first.y >> 1 & 0x7FFF);
    return quad;
}

PixelBlock gather_block4x4_fixed(const PictureRecord& source, int index, Fixed x, Fixed y, const TNxRect* rect,
                                 Fixed shift)
{
    PixelBlock block;
    const IPictureDatabase* database = database_of(&source, index);
    if (!database)
        return block;
    const SampleArea area(source, rect, shift);
    const FixedPosition first = area.FirstOf(source, x, y, 4);
    gather(source, *database, area, first.x >> 16, first.y >> 16, block.rows);
    block.fx = uint16_t(first.x);
    block.fy = uint16_t(first.y);
    return block;
}
