#pragma once

#include <algorithm>

#include "riplib/picture_database.h"
#include "riplib/tiles/short_use.h"

// Runs of pixels, cut where tiles meet.

struct PixelRun {
    enum Direction { to_the_right, downwards };

    int v, h, count;
    Direction direction = to_the_right;
    int values_per_row = tile_size; // of a tile: four times as many for mask values
};

// What one tile has of a run: `count` values from `row` and `column` of the tile, `offset` values into the run.
struct RunPart {
    int offset, count;
    int row, column;
};

// The part of a run that lies between 0 and `limit`.
struct ClippedRun {
    int before, inside;

    ClippedRun(int start, int count, int limit)
        : before(std::clamp(-start, 0, count)), inside(std::clamp(limit - std::max(start, 0), 0, count - before))
    {
    }
};

// Calls visit(tile column, tile row, part) for every cell of the grid that the run meets, in order.
template <class Visit>
void for_each_cell(const IPictureDatabase& picture, const PixelRun& run, Visit visit)
{
    const int width = picture.GetXTiles() * run.values_per_row;
    const int height = picture.GetYTiles() * tile_size;
    const bool down = run.direction == PixelRun::downwards;
    const int across = down ? run.h : run.v;
    if (!picture.IsValid() || run.count <= 0 || across < 0 || across >= (down ? width : height))
        return;
    const int start = down ? run.v : run.h;
    const int cell_length = down ? tile_size : run.values_per_row;
    const ClippedRun clipped(start, run.count, down ? height : width);
    const int end = clipped.before + clipped.inside;
    const int across_cell = across / (down ? run.values_per_row : tile_size);
    const int across_place = across % (down ? run.values_per_row : tile_size);
    int cell = (start + clipped.before) / cell_length;
    int place = (start + clipped.before) % cell_length;
    for (int offset = clipped.before; offset < end; cell++, place = 0) {
        const int count = std::min(end - offset, cell_length - place);
        if (down)
            visit(across_cell, cell, RunPart{offset, count, place, across_place});
        else
            visit(cell, across_cell, RunPart{offset, count, across_place, place});
        offset += count;
    }
}

// Calls use(tile, part) for one cell of a run; not at all when its tile cannot be had.
template <class Use>
void use_tile(const IPictureDatabase& picture, const PixelRun& run, int column, int row, const RunPart& part,
              bool for_write, ShortUse& short_use, Use use)
{
    ITileControl& control = *picture.GetTileControl(row * picture.GetXTiles() + column);
    if (ITile* const tile = short_use.Find(control, for_write)) {
        use(*tile, part);
        return;
    }
    short_use.Pause([&] {
        // The next cell begins to come from disk while this one does.
        const bool down = run.direction == PixelRun::downwards;
        if (part.offset + part.count < run.count)
            picture.preload_tile(column + !down, row + down);
        if (const LockedTile tile(picture, column, row, for_write); tile)
            use(*tile.get(), part);
    });
}

// Calls from_constant(offset, count, value) for cells without pixels of their own and for all that lies outside
// the grid, from_tile(tile, part) for the others.
template <class FromConstant, class FromTile>
void read_run(const IPictureDatabase& picture, const PixelRun& run, FromConstant from_constant, FromTile from_tile)
{
    ShortUse short_use;
    int done = 0;
    for_each_cell(picture, run, [&](int column, int row, const RunPart& part) {
        if (part.offset > done)
            from_constant(done, part.offset - done, picture.GetConstValue());
        done = part.offset + part.count;
        const ITileControl& control = *picture.GetTileControl(row * picture.GetXTiles() + column);
        if (control.IsConstant()) {
            from_constant(part.offset, part.count, control.GetConstValue());
            return;
        }
        use_tile(picture, run, column, row, part, false, short_use, from_tile);
    });
    if (done < run.count)
        from_constant(done, run.count - done, picture.GetConstValue());
}

// Calls into_tile(tile, part) for every cell that the run meets. A cell without pixels of its own needs none either
// while all that comes is what it has: has_only(value, part) tells.
template <class IntoTile, class HasOnly>
void write_run(IPictureDatabase& picture, const PixelRun& run, IntoTile into_tile, HasOnly has_only)
{
    ShortUse short_use;
    for_each_cell(picture, run, [&](int column, int row, const RunPart& part) {
        const ITileControl& control = *picture.GetTileControl(row * picture.GetXTiles() + column);
        if (control.IsConstant() && has_only(control.GetConstValue(), part))
            return;
        use_tile(picture, run, column, row, part, true, short_use, into_tile);
    });
}

template <class IntoTile>
void write_run(IPictureDatabase& picture, const PixelRun& run, IntoTile into_tile)
{
    write_run(picture, run, into_tile, [](uint32_t, const RunPart&) { return false; });
}
