#include "riplib/picture_database.h"

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>
#include <new>

#include "riplib/tile_manager.h"

namespace
{

constexpr int most_tiles = INT16_MAX / tile_size; // a side: the places of tiles are 16-bit numbers

bool is_zero(double value)
{
    return std::abs(value) < 1e-32;
}

int tiles_for(int pixels)
{
    return (pixels + tile_size - 1) / tile_size;
}

} // namespace

IPictureDatabase::IPictureDatabase() = default;

Rect IPictureDatabase::GetCellBounds(int column, int row)
{
    const auto top = int16_t(row * tile_size);
    const auto left = int16_t(column * tile_size);
    return {top, left, int16_t(top + tile_size), int16_t(left + tile_size)};
}

bool IPictureDatabase::new_database(int width, int height, uint32_t constant, tile_data_type type, double min,
                                    double max)
{
    m_valid = false;
    m_undo_twin = m_aliased_database = nullptr;
    m_constant_value = constant;
    m_type = type;
    m_min = min;
    m_max = max;
    if (is_zero(min) && is_zero(max) && type == tile_data_integers) {
        m_min = -INT_MAX;
        m_max = INT_MAX;
    } else if (is_zero(min) && is_zero(max) && type == tile_data_floats) {
        m_min = -FLT_MAX;
        m_max = FLT_MAX;
    }
    if (width < 1 || height < 1 || tiles_for(width) > most_tiles || tiles_for(height) > most_tiles)
        return false;
    m_controls.reset(new (std::nothrow) ITileControl[size_t(tiles_for(width) * tiles_for(height))]);
    if (!m_controls)
        return false;
    m_columns = tiles_for(width);
    m_rows = tiles_for(height);
    for (int i = 0; i < m_columns * m_rows; i++)
        m_controls[i].MakeConstant(constant);
    m_valid = true;
    return true;
}

bool IPictureDatabase::new_database(int width, int height, const IPictureDatabase& model)
{
    return new_database(width, height, model.m_constant_value, model.m_type, model.m_min, model.m_max);
}

void IPictureDatabase::free_database()
{
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.m_state);
    for (int i = 0; i < m_columns * m_rows; i++) {
        tiles.ClearCell(m_controls[i]);
        m_controls[i].m_flags = 0;
        m_controls[i].MakeConstant(m_constant_value);
    }
}

void IPictureDatabase::dispose_database()
{
    free_database();
    LeaveTwins();
    delete this;
}

void IPictureDatabase::ClearTiles()
{
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.m_state);
    for (int i = 0; i < m_columns * m_rows; i++) {
        ITileControl& control = m_controls[i];
        if (control.IsConstant() && control.GetConstValue() == m_constant_value)
            continue;
        tiles.ClearCell(control);
        control.m_flags = 0;
        control.MakeConstant(m_constant_value);
    }
}

void IPictureDatabase::database_new_picture()
{
    std::lock_guard lock(ITileManager::instance().m_state);
    for (int i = 0; i < m_columns * m_rows; i++)
        if (ITile* tile = m_controls[i].GetTile())
            tile->m_database = this;
}

bool IPictureDatabase::resize_database(int top, int left, int bottom, int right)
{
    const int new_columns = m_columns + left + right;
    const int new_rows = m_rows + top + bottom;
    if (new_columns < 1 || new_rows < 1 || new_columns > most_tiles || new_rows > most_tiles)
        return false;
    std::unique_ptr<ITileControl[]> old_controls(new (std::nothrow) ITileControl[size_t(new_columns * new_rows)]);
    if (!old_controls)
        return false;
    std::swap(m_controls, old_controls);
    const int old_columns = std::exchange(m_columns, new_columns);
    const int old_rows = std::exchange(m_rows, new_rows);

    LeaveTwins(); // cells no longer meet

    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.m_state);
    for (int i = 0; i < m_columns * m_rows; i++)
        m_controls[i].MakeConstant(m_constant_value);
    for (int row = 0; row < old_rows; row++) {
        for (int column = 0; column < old_columns; column++) {
            ITileControl& from = old_controls[row * old_columns + column];
            if (!Contains(column + left, row + top)) {
                tiles.ClearCell(from);
                continue;
            }
            ITileControl& to = Control(column + left, row + top);
            tiles.ExchangeCells(from, to);
            tiles.PlaceTile(to, *this, GetCellBounds(column + left, row + top));
            if (from.IsUndone())
                to.SetUndone();
        }
    }
    return true;
}

void IPictureDatabase::flush_database()
{
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.m_state);
    std::vector<ITile*> dirty;
    for (int i = 0; i < m_columns * m_rows; i++)
        if (ITile* tile = m_controls[i].GetTile(); tile && tile->m_dirty)
            dirty.push_back(tile);
    std::sort(dirty.begin(), dirty.end(), [](const ITile* a, const ITile* b) {
        return a->m_control->m_disk_address < b->m_control->m_disk_address;
    });
    for (ITile* tile : dirty)
        tiles.WriteUnlockedTile(*tile);
}

bool IPictureDatabase::FindDatabaseTileBounds(int& top, int& left, int& bottom, int& right, uint32_t mask) const
{
    const auto is_empty = [&](int column, int row) {
        const ITileControl& control = Control(column, row);
        return control.IsConstant() && ((control.GetConstValue() ^ m_constant_value) & mask) == 0;
    };
    int found_top = m_rows, found_left = m_columns, found_bottom = -1, found_right = -1;
    for (int row = 0; row < m_rows; row++) {
        for (int column = 0; column < m_columns; column++) {
            if (is_empty(column, row))
                continue;
            found_top = std::min(found_top, row);
            found_bottom = row;
            found_left = std::min(found_left, column);
            found_right = std::max(found_right, column);
        }
    }
    top = found_top;
    if (found_bottom < 0)
        return false;
    left = found_left;
    bottom = found_bottom;
    right = found_right;
    return true;
}

bool IPictureDatabase::HasLostPixels() const
{
    return std::any_of(&m_controls[0], &m_controls[m_columns * m_rows], [](const ITileControl& cell) {
        return cell.GetFlag(ITileControl::lost | ITileControl::unread);
    });
}

void IPictureDatabase::ForgetLostPixels()
{
    for (int i = 0; i < m_columns * m_rows; i++)
        m_controls[i].ClearFlag(ITileControl::lost | ITileControl::unread);
}

void IPictureDatabase::FillExtraData(int width, int height, uint32_t value)
{
    for (int row = 0; row < m_rows; row++) {
        for (int column = 0; column < m_columns; column++) {
            const int inside_h = std::clamp(width - column * tile_size, 0, tile_size);
            const int inside_v = std::clamp(height - row * tile_size, 0, tile_size);
            const ITileControl& control = Control(column, row);
            if ((inside_h == tile_size && inside_v == tile_size) ||
                (control.IsConstant() && control.GetConstValue() == value))
                continue;
            const LockedTile tile(*this, column, row, true);
            for (int v = 0; tile && v < tile_size; v++)
                std::fill(tile->GetRow(v) + (v < inside_v ? inside_h : 0), tile->GetRow(v + 1), value);
        }
    }
}

// --- Tiles

ITile* IPictureDatabase::BringIn(int column, int row, bool for_write, bool no_read) const
{
    return ITileManager::instance().LockCell(const_cast<IPictureDatabase&>(*this), Control(column, row),
                                             GetCellBounds(column, row), for_write, no_read);
}

ITile* IPictureDatabase::load_tile(int column, int row, bool for_write, bool no_read) const
{
    return LockedTile(lock_tile(column, row, for_write, no_read)).get();
}

ITile* IPictureDatabase::GetLoadTile(int row, int column, bool for_write, ITile* keep) const
{
    if (keep)
        keep->Lock();
    ITile* tile = load_tile(column, row, for_write);
    if (keep)
        keep->Unlock();
    return tile;
}

void IPictureDatabase::ReadAhead(ITileControl& control) const
{
    ITileManager::instance().ReadAhead(control);
}

void IPictureDatabase::preload_tile(int left, int top, int right, int bottom) const
{
    for (int row = top; row <= bottom; row++)
        for (int column = left; column <= right; column++)
            preload_tile(column, row);
}
