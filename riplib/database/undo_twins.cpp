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
        std::lock_guard lock(tiles.m_state);
        const ITile* tile = cell.GetTile();
        const bool is_on_disk = cell.m_disk_address > 0 && !(tile && tile->m_dirty);
        if (cell.IsConstant() || is_on_disk) {
            tiles.ClearCell(saved);
            if (cell.IsConstant()) {
                saved.MakeConstant(cell.GetConstValue());
            } else {
                tiles.m_paging_file->ShareSlot(cell.m_disk_address);
                saved.m_disk_address = cell.m_disk_address;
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
    if (!twin || !m_valid || !twin->m_valid || !Contains(column, row) || !twin->Contains(column, row))
        return false;
    return twin->Control(column, row).IsUndone() || SaveCell(column, row, *twin);
}

void IPictureDatabase::LeaveTwins()
{
    if (m_undo_twin)
        std::exchange(m_undo_twin, nullptr)->m_aliased_database = nullptr;
    if (m_aliased_database)
        std::exchange(m_aliased_database, nullptr)->m_undo_twin = nullptr;
}

bool IPictureDatabase::alias_db(bool alias, IPictureDatabase* twin, int top, int left, int bottom, int right)
{
    if (!Contains(left, top) || !Contains(right, bottom) || !twin->Contains(right, bottom))
        return false;
    if (alias && m_undo_twin != twin) {
        LeaveTwins();
        twin->LeaveTwins();
        m_undo_twin = twin;
        twin->m_aliased_database = this;
        for (int i = 0; i < m_columns * m_rows; i++)
            m_controls[i].ClearFlag(ITileControl::aliased);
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
    IPictureDatabase* const current = m_aliased_database;
    if (!current || current->m_undo_twin != this)
        return 0;
    LeaveTwins();
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.m_state);
    for (int i = 0; i < std::min(m_columns * m_rows, current->m_columns * current->m_rows); i++) {
        if (!current->m_controls[i].IsAliased())
            continue;
        current->m_controls[i].ClearFlag(ITileControl::aliased);
        tiles.ClearCell(m_controls[i]);
        m_controls[i].MakeConstant(m_constant_value);
        m_controls[i].ClearUndone();
    }
    return 0;
}

void IPictureDatabase::swap_tile_identities(int column, int row, IPictureDatabase* other, int other_column,
                                            int other_row)
{
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.m_state);
    ITileControl& here = Control(column, row);
    ITileControl& there = other->Control(other_column, other_row);
    tiles.ExchangeCells(here, there);
    tiles.PlaceTile(here, *this, GetCellBounds(column, row));
    tiles.PlaceTile(there, *other, GetCellBounds(other_column, other_row));
}

void IPictureDatabase::SwapTileArrays(IPictureDatabase* twin, bool mask, Rect& changed)
{
    const int width = mask ? tile_mask_width : tile_size;
    for (int row = 0; row < std::min(m_rows, twin->m_rows); row++) {
        for (int column = 0; column < std::min(m_columns, twin->m_columns); column++) {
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
    for (int row = 0; row < std::min(m_rows, twin.m_rows); row++) {
        for (int column = 0; column < std::min(m_columns, twin.m_columns); column++) {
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
    for (int row = 0; row < m_rows; row++) {
        for (int column = 0; column < m_columns; column++) {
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
