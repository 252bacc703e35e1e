#pragma once

#include <algorithm>

#include "riplib/picture_database.h"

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

// The tiles of a run, each with its part. Several are locked before any is used, and let go after all of them: the
// processor would otherwise finish each copy before it goes on.
template <class Use>
class LockedParts
{
public:
    explicit LockedParts(Use use) : use_(use) {}
    LockedParts(const LockedParts&) = delete;
    LockedParts& operator=(const LockedParts&) = delete;
    ~LockedParts() { UseAll(); }

    void Add(ITile* locked, const RunPart& part)
    {
        if (!locked)
            return;
        if (count_ == capacity)
            UseAll();
        tiles_[count_] = locked;
        parts_[count_++] = part;
    }

private:
    static constexpr int capacity = 10;

    void UseAll()
    {
        for (int i = 0; i < count_; i++)
            use_(*tiles_[i], parts_[i]);
        for (int i = 0; i < count_; i++)
            tiles_[i]->EndLock();
        count_ = 0;
    }

    Use use_;
    int count_ = 0;
    ITile* tiles_[capacity];
    RunPart parts_[capacity];
};

// The next cell of the run, if any, begins to come from disk while this one is used.
inline void preload_next(const IPictureDatabase& picture, const PixelRun& run, int column, int row, const RunPart& part)
{
    const bool down = run.direction == PixelRun::downwards;
    if (part.offset + part.count < run.count)
        picture.preload_tile(column + !down, row + down);
}

// Calls from_constant(offset, count, value) for cells without pixels of their own and for all that lies outside
// the grid, from_tile(tile, part) for the others.
template <class FromConstant, class FromTile>
void read_run(const IPictureDatabase& picture, const PixelRun& run, FromConstant from_constant, FromTile from_tile)
{
    LockedParts parts(from_tile);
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
        preload_next(picture, run, column, row, part);
        parts.Add(picture.lock_tile(column, row, false), part);
    });
    if (done < run.count)
        from_constant(done, run.count - done, picture.GetConstValue());
}

// Calls into_tile(tile, part) for every cell that the run meets.
template <class IntoTile>
void write_run(IPictureDatabase& picture, const PixelRun& run, IntoTile into_tile)
{
    LockedParts parts(into_tile);
    for_each_cell(picture, run, [&](int column, int row, const RunPart& part) {
        preload_next(picture, run, column, row, part);
        parts.Add(picture.lock_tile(column, row, true), part);
    });
}
