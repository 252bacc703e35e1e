#include <algorithm>

#include "riplib/database/runs.h"

// Mask values lie four to a word, in memory order.

namespace
{

uint8_t* mask_row(const ITile& tile, int row)
{
    return reinterpret_cast<uint8_t*>(tile.GetRow(row));
}

uint8_t& byte_of(uint32_t& word, int place)
{
    return reinterpret_cast<uint8_t*>(&word)[place & 3];
}

uint8_t byte_of(const uint32_t& word, int place)
{
    return reinterpret_cast<const uint8_t*>(&word)[place & 3];
}

PixelRun mask_run(int v, int h, int count, PixelRun::Direction direction = PixelRun::to_the_right)
{
    return {v, h, count, direction, tile_mask_width};
}

// Hands every value of a run to store(index, value).
template <class Store>
void read_mask_run(const IPictureDatabase& picture, const PixelRun& run, Store store)
{
    const bool down = run.direction == PixelRun::downwards;
    read_run(
        picture, run,
        [&](int offset, int count, uint32_t value) {
            for (int i = offset; i < offset + count; i++)
                store(i, byte_of(value, down ? run.h : run.h + i));
        },
        [&](const ITile& tile, const RunPart& part) {
            const uint8_t* values = mask_row(tile, part.row) + part.column;
            if (down)
                for (int i = 0; i < part.count; i++)
                    store(part.offset + i, values[i * tile_mask_width]);
            else
                for (int i = 0; i < part.count; i++)
                    store(part.offset + i, values[i]);
        });
}

// Fills a run with what fetch(index) gives.
template <class Fetch>
void write_mask_run(IPictureDatabase& picture, const PixelRun& run, Fetch fetch)
{
    write_run(
        picture, run,
        [&](ITile& tile, const RunPart& part) {
            uint8_t* values = mask_row(tile, part.row) + part.column;
            const int step = run.direction == PixelRun::downwards ? tile_mask_width : 1;
            for (int i = 0; i < part.count; i++)
                values[i * step] = fetch(part.offset + i);
        },
        [&](uint32_t four_values, const RunPart& part) {
            const auto value = uint8_t(four_values);
            int same = 0;
            while (same < part.count && fetch(part.offset + same) == value)
                same++;
            return same == part.count && four_values == value * 0x01010101u;
        });
}

} // namespace

uint32_t IPictureDatabase::GetMaskPixel(int v, int h) const
{
    uint8_t value = 0;
    pb_get_mask_packed(v, h, 1, &value, false);
    return uint32_t(value) << 24;
}

void IPictureDatabase::pb_get_mask(int v, int h, int count, uint32_t* words, int byte, bool invert) const
{
    const uint8_t flip = invert ? 0xFF : 0;
    read_mask_run(*this, mask_run(v, h, count), [&](int i, uint8_t value) { byte_of(words[i], byte) = value ^ flip; });
}

void IPictureDatabase::pb_put_mask(int v, int h, int count, const uint32_t* words, int byte, bool invert)
{
    const uint8_t flip = invert ? 0xFF : 0;
    write_mask_run(*this, mask_run(v, h, count), [&](int i) -> uint8_t { return byte_of(words[i], byte) ^ flip; });
}

void IPictureDatabase::pb_get_mask_column(int v, int h, int count, uint32_t* words, int byte) const
{
    read_mask_run(*this, mask_run(v, h, count, PixelRun::downwards),
                  [&](int i, uint8_t value) { byte_of(words[i], byte) = value; });
}

void IPictureDatabase::pb_put_mask_column(int v, int h, int count, const uint32_t* words, int byte)
{
    write_mask_run(*this, mask_run(v, h, count, PixelRun::downwards), [&](int i) { return byte_of(words[i], byte); });
}

void IPictureDatabase::pb_get_mask_packed(int v, int h, int count, uint8_t* values, bool invert) const
{
    const uint8_t flip = invert ? 0xFF : 0;
    read_mask_run(*this, mask_run(v, h, count), [&](int i, uint8_t value) { values[i] = value ^ flip; });
}

void IPictureDatabase::pb_put_mask_packed(int v, int h, int count, const uint8_t* values)
{
    write_mask_run(*this, mask_run(v, h, count), [&](int i) { return values[i]; });
}

void IPictureDatabase::invert_mask_database(int rows, int mask_columns)
{
    for (int row = 0; row < rows; row++) {
        write_run(*this, mask_run(row, 0, mask_columns), [](ITile& tile, const RunPart& part) {
            uint8_t* values = mask_row(tile, part.row) + part.column;
            std::transform(values, values + part.count, values, [](uint8_t value) { return uint8_t(~value); });
        });
    }
}
