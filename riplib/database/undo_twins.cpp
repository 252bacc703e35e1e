#include <algorithm>
#include <climits>
#include <cstring>

#include "riplib/database/runs.h"
#include "riplib/tile_manager.h"
#include "riplib/tiles/paging_file.h"

// Copies a cell into the twin's. Where the paging file has the same pixels, both share that copy.
bool IPictureDatabase::SaveCell(int column, int row, IPictureDatabase& twin)
{
    ITileManager& tiles = ITileManager::instance();
    ITileControl& cell = Control(column, row);
    ITileControl& saved = twin.Control(column, row);
    const uint32_t lost = cell.GetFlags() & ITileControl::lost;
    {
        std::lock_guard lock(tiles.state_);
        const ITile* tile = cell.GetTile();
        const bool is_on_disk = cell.disk_address_ > 0 && !(tile && tile->dirty_);
        if (cell.IsConstant() || is_on_disk) {
            tiles.ClearCell(saved);
            if (cell.IsConstant()) {
                saved.MakeConstant(cell.GetConstValue());
            } else {
                tiles.paging_file_->ShareSlot(cell.disk_address_);
                saved.disk_address_ = cell.disk_address_;
                saved.ClearFlag(ITileControl::constant);
                saved.SetFlag(ITileControl::owns_slot);
            }
            saved.SetFlag(ITileControl::undone | lost);
            return true;
        }
    }
    const LockedTile from(*this, column, row, false);
    const LockedTile to(twin.lock_tile(column, row, true, true));
    if (!from || !to)
        return false;
    std::memcpy(to->GetData(), from->GetData(), tile_bytes);
    saved.SetFlag(ITileControl::undone | lost);
    return true;
}

bool IPictureDatabase::TouchTile(IPictureDatabase* twin, int column, int row)
{
    if (!twin || !valid_ || !twin->valid_ || !Contains(column, row) || !twin->Contains(column, row))
        return false;
    return twin->Control(column, row).IsUndone() || SaveCell(column, row, *twin);
}

void IPictureDatabase::LeaveTwins()
{
    if (undo_twin_)
        std::exchange(undo_twin_, nullptr)->aliased_database_ = nullptr;
    if (aliased_database_)
        std::exchange(aliased_database_, nullptr)->undo_twin_ = nullptr;
}

bool IPictureDatabase::alias_db(bool alias, IPictureDatabase* twin, int top, int left, int bottom, int right)
{
    if (!Contains(left, top) || !Contains(right, bottom) || !twin->Contains(right, bottom))
        return false;
    if (alias && undo_twin_ != twin) {
        LeaveTwins();
        twin->LeaveTwins();
        undo_twin_ = twin;
        twin->aliased_database_ = this;
        for (int i = 0; i < columns_ * rows_; i++)
            controls_[i].ClearFlag(ITileControl::aliased);
    }
    if (alias) {
        // A large part of memory: copies would only push each other to disk.
        const ITileManager& tiles = ITileManager::instance();
        if (3 * (bottom - top + 1) * (right - left + 1) > tiles.get_tile_budget() && tiles.GetTempFileOpen())
            flush_database();
    }
    for (int row = top; row <= bottom; row++) {
        for (int column = left; column <= right; column++) {
            if (twin->Control(column, row).IsUndone())
                continue;
            if (!SaveCell(column, row, *twin))
                return false;
            if (alias)
                Control(column, row).SetFlag(ITileControl::aliased);
        }
    }
    return true;
}

int32_t IPictureDatabase::cleanup_aliased_pdb()
{
    IPictureDatabase* const current = aliased_database_;
    if (!current || current->undo_twin_ != this)
        return 0;
    LeaveTwins();
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.state_);
    for (int i = 0; i < std::min(columns_ * rows_, current->columns_ * current->rows_); i++) {
        if (!current->controls_[i].IsAliased())
            continue;
        current->controls_[i].ClearFlag(ITileControl::aliased);
        tiles.ClearCell(controls_[i]);
        controls_[i].MakeConstant(constant_value_);
        controls_[i].ClearUndone();
    }
    return 0;
}

void IPictureDatabase::swap_tile_identities(int column, int row, IPictureDatabase* other, int other_column,
                                            int other_row)
{
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.state_);
    ITileControl& here = Control(column, row);
    ITileControl& there = other->Control(other_column, other_row);
    tiles.ExchangeCells(here, there);
    tiles.PlaceTile(here, *this, GetCellBounds(column, row));
    tiles.PlaceTile(there, *other, GetCellBounds(other_column, other_row));
}

void IPictureDatabase::SwapTileArrays(IPictureDatabase* twin, bool mask, Rect& changed)
{
    const int width = mask ? tile_mask_width : tile_size;
    for (int row = 0; row < std::min(rows_, twin->rows_); row++) {
        for (int column = 0; column < std::min(columns_, twin->columns_); column++) {
            if (!twin->Control(column, row).IsUndone())
                continue;
            swap_tile_identities(column, row, twin, column, row);
            const Rect cell = {int16_t(row * tile_size), int16_t(column * width), int16_t((row + 1) * tile_size),
                               int16_t((column + 1) * width)};
            MacUnionRect(&changed, &cell, &changed);
        }
    }
}

bool IPictureDatabase::IsAsSavedIn(const IPictureDatabase& twin, bool clear_pixels_are_alike) const
{
    const auto is_alike = [clear_pixels_are_alike](uint32_t a, uint32_t b) {
        return a == b || (clear_pixels_are_alike && (a & b) >> 24 == 0xFF);
    };
    for (int row = 0; row < std::min(rows_, twin.rows_); row++) {
        for (int column = 0; column < std::min(columns_, twin.columns_); column++) {
            const ITileControl &cell = Control(column, row), &saved = twin.Control(column, row);
            const bool is_plain = cell.IsConstant() && saved.IsConstant();
            if (!saved.IsUndone() || (is_plain && is_alike(cell.GetConstValue(), saved.GetConstValue())))
                continue;
            if (is_plain)
                return false;
            const LockedTile now(*this, column, row, false), before(twin, column, row, false);
            if (!now || !before ||
                !std::equal(now->GetData(), now->GetData() + tile_words, before->GetData(), is_alike))
                return false;
        }
    }
    return true;
}

Rect IPictureDatabase::GetUndoneRect() const
{
    Rect saved = {SHRT_MAX, SHRT_MAX, -SHRT_MAX, -SHRT_MAX};
    for (int row = 0; row < rows_; row++) {
        for (int column = 0; column < columns_; column++) {
            const Rect cell = GetCellBounds(column, row);
            if (Control(column, row).IsUndone())
                MacUnionRect(&saved, &cell, &saved);
        }
    }
    return saved;
}

void IPictureDatabase::pb_get_combined(const IPictureDatabase* current, int v, int h, int count, uint32_t* pixels) const
{
    int done = 0;
    const auto read_current = [&](int end) {
        if (done < end)
            current->pb_get(v, h + done, end - done, pixels + done);
    };
    for_each_cell(*this, {v, h, count}, [&](int column, int row, const RunPart& part) {
        if (!Control(column, row).IsUndone())
            return;
        read_current(part.offset);
        pb_get(v, h + part.offset, part.count, pixels + part.offset);
        done = part.offset + part.count;
    });
    read_current(count);
}
