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
    valid_ = false;
    undo_twin_ = aliased_database_ = nullptr;
    constant_value_ = constant;
    type_ = type;
    min_ = min;
    max_ = max;
    if (is_zero(min) && is_zero(max) && type == tile_data_integers) {
        min_ = -INT_MAX;
        max_ = INT_MAX;
    } else if (is_zero(min) && is_zero(max) && type == tile_data_floats) {
        min_ = -FLT_MAX;
        max_ = FLT_MAX;
    }
    if (width < 1 || height < 1 || tiles_for(width) > most_tiles || tiles_for(height) > most_tiles)
        return false;
    controls_.reset(new (std::nothrow) ITileControl[size_t(tiles_for(width) * tiles_for(height))]);
    if (!controls_)
        return false;
    columns_ = tiles_for(width);
    rows_ = tiles_for(height);
    for (int i = 0; i < columns_ * rows_; i++)
        controls_[i].MakeConstant(constant);
    valid_ = true;
    return true;
}

bool IPictureDatabase::new_database(int width, int height, const IPictureDatabase& model)
{
    return new_database(width, height, model.constant_value_, model.type_, model.min_, model.max_);
}

void IPictureDatabase::free_database()
{
    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.state_);
    for (int i = 0; i < columns_ * rows_; i++) {
        tiles.ClearCell(controls_[i]);
        controls_[i].flags_ = 0;
        controls_[i].MakeConstant(constant_value_);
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
    std::lock_guard lock(tiles.state_);
    for (int i = 0; i < columns_ * rows_; i++) {
        ITileControl& control = controls_[i];
        if (control.IsConstant() && control.GetConstValue() == constant_value_)
            continue;
        tiles.ClearCell(control);
        control.flags_ = 0;
        control.MakeConstant(constant_value_);
    }
}

void IPictureDatabase::database_new_picture()
{
    std::lock_guard lock(ITileManager::instance().state_);
    for (int i = 0; i < columns_ * rows_; i++)
        if (ITile* tile = controls_[i].GetTile())
            tile->database_ = this;
}

bool IPictureDatabase::resize_database(int top, int left, int bottom, int right)
{
    const int new_columns = columns_ + left + right;
    const int new_rows = rows_ + top + bottom;
    if (new_columns < 1 || new_rows < 1 || new_columns > most_tiles || new_rows > most_tiles)
        return false;
    std::unique_ptr<ITileControl[]> old_controls(new (std::nothrow) ITileControl[size_t(new_columns * new_rows)]);
    if (!old_controls)
        return false;
    std::swap(controls_, old_controls);
    const int old_columns = std::exchange(columns_, new_columns);
    const int old_rows = std::exchange(rows_, new_rows);

    LeaveTwins(); // cells no longer meet

    ITileManager& tiles = ITileManager::instance();
    std::lock_guard lock(tiles.state_);
    for (int i = 0; i < columns_ * rows_; i++)
        controls_[i].MakeConstant(constant_value_);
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
    std::lock_guard lock(tiles.state_);
    std::vector<ITile*> dirty;
    for (int i = 0; i < columns_ * rows_; i++)
        if (ITile* tile = controls_[i].GetTile(); tile && tile->dirty_)
            dirty.push_back(tile);
    std::sort(dirty.begin(), dirty.end(),
              [](const ITile* a, const ITile* b) { return a->control_->disk_address_ < b->control_->disk_address_; });
    for (ITile* tile : dirty)
        tiles.WriteUnlockedTile(*tile);
}

bool IPictureDatabase::FindDatabaseTileBounds(int& top, int& left, int& bottom, int& right, uint32_t mask) const
{
    const auto is_empty = [&](int column, int row) {
        const ITileControl& control = Control(column, row);
        return control.IsConstant() && ((control.GetConstValue() ^ constant_value_) & mask) == 0;
    };
    int found_top = rows_, found_left = columns_, found_bottom = -1, found_right = -1;
    for (int row = 0; row < rows_; row++) {
        for (int column = 0; column < columns_; column++) {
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
    return std::any_of(&controls_[0], &controls_[columns_ * rows_], [](const ITileControl& cell) {
        return cell.GetFlag(ITileControl::lost | ITileControl::unread);
    });
}

void IPictureDatabase::ForgetLostPixels()
{
    for (int i = 0; i < columns_ * rows_; i++)
        controls_[i].ClearFlag(ITileControl::lost | ITileControl::unread);
}

void IPictureDatabase::FillExtraData(int width, int height, uint32_t value)
{
    for (int row = 0; row < rows_; row++) {
        for (int column = 0; column < columns_; column++) {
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
