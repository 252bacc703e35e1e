#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "riplib/tile.h"

class LockedTile;
class ScanLineIter;

// A raster of 32-bit words, up to 136 tiles wide and high, kept in tiles that come into memory when they
// are used. IRIP::CreatePictureDatabase makes one, dispose_database ends it.
//
// Several threads may read and write one picture at a time. Making, resizing, swapping and disposing
// are for one thread while no other uses the picture. Pixels are named row first, tiles column first;
// where an operation differs its parameters say so.
class IPictureDatabase
{
public:
    IPictureDatabase();
    IPictureDatabase(const IPictureDatabase&) = delete;
    IPictureDatabase& operator=(const IPictureDatabase&) = delete;

    // All pixels start with the constant value. Integers and floats without a range get the full one.
    bool new_database(int width, int height, uint32_t constant, tile_data_type type, double min, double max);
    bool new_database(int width, int height, const IPictureDatabase& model);
    void dispose_database(); // frees the object too

    bool IsValid() const { return m_valid; }
    void SetValid(bool valid) { m_valid = valid; }
    tile_data_type GetType() const { return m_type; }
    void SetType(tile_data_type type) { m_type = type; }
    int GetXTiles() const { return m_columns; }
    int GetYTiles() const { return m_rows; }
    double GetMinVal() const { return m_min; }
    double GetMaxVal() const { return m_max; }
    void SetMinVal(double min) { m_min = min; }
    void SetMaxVal(double max) { m_max = max; }
    uint32_t GetConstValue() const { return m_constant_value; } // of cleared cells and of pixels outside
    void SetConstValue(uint32_t value) { m_constant_value = value; }
    ITileControl* GetTileControl(int index) const { return &m_controls[index]; } // row x columns + column

    // --- Runs of pixels. Reading outside the grid gives the constant value, writing there does nothing.
    // A tile that cannot be had is skipped, and its part of a buffer stays as it was.

    uint32_t GetPixel(int v, int h) const;
    uint32_t GetMaskPixel(int v, int h) const; // the value in the top byte

    void pb_get(int v, int h, int count, uint32_t* pixels) const;
    void pb_put(int v, int h, int count, const uint32_t* pixels);        // all or nothing: the run lies inside
    void pb_put_alpha(int v, int h, int count, const uint32_t* pixels);  // top bytes only
    void pb_put_nomask(int v, int h, int count, const uint32_t* pixels); // colours only
    void pb_get_column(int v, int h, int count, uint32_t* pixels) const;
    void pb_put_column(int v, int h, int count, const uint32_t* pixels);
    void pb_get_extended(int v, int h, int count, uint32_t* pixels) const;
    void pb_get_column_extended(int v, int h, int count, uint32_t* pixels) const;

    // `bottom` and `right` lie outside; rows of the buffer are right - left words long. What lies outside the
    // grid stays as it is in the buffer. Both end with false at the first tile that cannot be had.
    bool pb_get_rect(const Rect* area, uint32_t* pixels) const;
    bool pb_put_rect(const Rect* area, const uint32_t* pixels);

    // --- Runs of mask values; `h` counts mask values. `byte` tells, in memory order, which byte of each
    // word of the buffer takes part; packed buffers hold one value a byte.

    void pb_get_mask(int v, int h, int count, uint32_t* words, int byte, bool invert) const;
    void pb_put_mask(int v, int h, int count, const uint32_t* words, int byte, bool invert);
    void pb_get_mask_column(int v, int h, int count, uint32_t* words, int byte) const;
    void pb_put_mask_column(int v, int h, int count, const uint32_t* words, int byte);
    void pb_get_mask_packed(int v, int h, int count, uint8_t* values, bool invert) const;
    void pb_put_mask_packed(int v, int h, int count, const uint8_t* values);
    void invert_mask_database(int rows, int mask_columns);

    // A row without copying: the iterator gets pointers into locked tiles, and into `buffer`, which has
    // room for the run, for what lies outside the picture. With `for_write` the pixels may be changed in place.
    void pb_get_scanline(int v, int h, int count, uint32_t* buffer, ScanLineIter& line, bool for_write = true);

    // --- Tiles

    // A locked tile, or null: outside the grid, or without memory. With `no_read` the tile's old pixels
    // are not wanted. The caller unlocks it; LockedTile does that by itself.
    inline ITile* lock_tile(int column, int row, bool for_write, bool no_read = false) const;

    // The same without a lock, for as long as nothing else touches pictures.
    ITile* load_tile(int column, int row, bool for_write, bool no_read = false) const;
    ITile* GetLoadTile(int row, int column, bool for_write, ITile* keep = nullptr) const;

    // Starts reading from disk ahead of use.
    inline void preload_tile(int column, int row) const;
    void preload_tile(int left, int top, int right, int bottom) const; // tiles, inclusive

    // The pixels of a whole tile from any position (`top` and `left` count): the real tile where the
    // position fits one, else a copy. It stays until this thread asks for the next one.
    ITile* load_unaligned_tile(const Rect* position, bool force_copy) const;

    void free_database(); // gives up all tiles: every pixel has the constant value again
    void ClearTiles();    // the same, cell by cell
    bool resize_database(int top, int left, int bottom, int right); // tile rows and columns to add at each side
    void flush_database();                                          // writes changed tiles to the paging file
    void database_new_picture(); // after tiles were exchanged: they belong to this object now

    // The tiles, inclusive, around all that differs from the constant value in the bits of `mask`.
    // False for an empty picture; then only `top` is set, to the number of rows.
    bool FindDatabaseTileBounds(int& top, int& left, int& bottom, int& right, uint32_t mask) const;

    // Whether memory or disk failed it: changes that found no room, or pixels that could not be read the last time.
    bool HasLostPixels() const;
    void ForgetLostPixels();

    // Writes `value` into what the grid holds beyond the picture's width and height.
    void FillExtraData(int width, int height, uint32_t value);

    // --- Undo. A twin, a picture with the same grid, takes the old pixels of cells that a step changes.

    // Saves a cell before its first change. False when that failed: the change could not be undone.
    bool TouchTile(IPictureDatabase* twin, int column, int row);

    // Saves those cells of a rectangle (tiles, inclusive) that the step has not saved yet. With `alias`
    // cleanup_aliased_pdb can tell afterwards which of them were changed.
    bool alias_db(bool alias, IPictureDatabase* twin, int top, int left, int bottom, int right);

    // On the twin, when the step is done: keeps only the cells that were really changed. The number of failures.
    int32_t cleanup_aliased_pdb();

    // Undo and redo: exchanges the saved cells with the current ones and adds them to `changed`, which
    // the caller has set up.
    void SwapTileArrays(IPictureDatabase* twin, bool mask, Rect& changed);
    void swap_tile_identities(int column, int row, IPictureDatabase* other, int other_column, int other_row);

    // Whether all saved cells hold the same as now. The colours of clear pixels may not count.
    bool IsAsSavedIn(const IPictureDatabase& twin, bool clear_pixels_are_alike) const;

    // On the twin. Without saved cells: 32767, 32767, -32767, -32767.
    Rect GetUndoneRect() const;

    // On the twin: pixels as they were before the step.
    void pb_get_combined(const IPictureDatabase* current, int v, int h, int count, uint32_t* pixels) const;

    // Every tile in hexadecimal, or only the checksums.
    std::string GetDataAsText(int width, int height, bool checksum_only);

private:
    friend class ITileManager;

    ~IPictureDatabase() = default;

    bool Contains(int column, int row) const { return column >= 0 && row >= 0 && column < m_columns && row < m_rows; }
    ITileControl& Control(int column, int row) const { return m_controls[row * m_columns + column]; }
    static Rect GetCellBounds(int column, int row);
    void ReadAhead(ITileControl& control) const;
    ITile* BringIn(int column, int row, bool for_write, bool no_read) const;
    bool SaveCell(int column, int row, IPictureDatabase& twin);
    void LeaveTwins();

    bool m_valid = false;
    tile_data_type m_type = tile_data_colour;
    int m_columns = 0;
    int m_rows = 0;
    double m_min = 0;
    double m_max = 0;
    uint32_t m_constant_value = 0;
    std::unique_ptr<ITileControl[]> m_controls;
    // Two pictures always name each other here, or neither does.
    IPictureDatabase* m_undo_twin = nullptr;        // the twin that saved the cells of the running step
    IPictureDatabase* m_aliased_database = nullptr; // on the twin: whose cells those are
};

inline ITile* IPictureDatabase::lock_tile(int column, int row, bool for_write, bool no_read) const
{
    if (!m_valid || !Contains(column, row))
        return nullptr;
    ITileControl& control = Control(column, row);
    ITile* tile = control.GetTile();
    if (!tile || (for_write && !tile->MayChange()) || !tile->TryLock(control))
        return BringIn(column, row, for_write, no_read);
    tile->Stamp();
    if (for_write)
        control.DirtyTile(tile);
    return tile;
}

inline void IPictureDatabase::preload_tile(int column, int row) const
{
    if (Contains(column, row) && !Control(column, row).GetTile() && !Control(column, row).IsConstant())
        ReadAhead(Control(column, row));
}

// Keeps a tile in its place while its pixels are used. False when the tile could not be had.
class LockedTile
{
public:
    LockedTile() = default;
    LockedTile(const IPictureDatabase& picture, int column, int row, bool for_write)
        : m_tile(picture.lock_tile(column, row, for_write))
    {
    }
    explicit LockedTile(ITile* locked) : m_tile(locked) {}
    LockedTile(LockedTile&& other) noexcept : m_tile(std::exchange(other.m_tile, nullptr)) {}
    LockedTile& operator=(LockedTile&& other) noexcept
    {
        std::swap(m_tile, other.m_tile);
        return *this;
    }
    ~LockedTile()
    {
        if (m_tile)
            m_tile->EndLock();
    }

    explicit operator bool() const { return m_tile != nullptr; }
    ITile* get() const { return m_tile; }
    ITile* operator->() const { return m_tile; }

private:
    ITile* m_tile = nullptr;
};

// One row in segments, as pb_get_scanline hands it out, with a place in it. The tiles stay locked until the next
// row is put into it or it ends.
class ScanLineIter
{
public:
    struct Segment {
        uint32_t* begin;
        uint32_t* end;
    };

    ScanLineIter() = default;
    ScanLineIter(const ScanLineIter&) = delete;
    ScanLineIter& operator=(const ScanLineIter&) = delete;

    // Past the end of the row there is one more pixel; what is written to it is lost.
    uint32_t* Current() { return PixelAt(0); }
    uint32_t* PixelAt(int ahead);
    void Advance(int pixels);

    const std::vector<Segment>& segments() const { return m_segments; }

private:
    friend class IPictureDatabase;

    std::vector<Segment> m_segments;
    std::vector<LockedTile> m_tiles;
    size_t m_segment = 0; // the place: a segment, and pixels from its start
    ptrdiff_t m_offset = 0;
    uint32_t m_beyond = 0;
};
