#include "riplib/tile_manager.h"

#include "platform/toolbox/paths.h"
#include <algorithm>

#include "riplib/tiles/paging_file.h"

// What the tile manager has to do with the disk.

namespace
{

constexpr int16_t error_no_paging_file = 603;

bool all_equal(const uint32_t* pixels)
{
    return std::equal(pixels + 1, pixels + tile_words, pixels);
}

} // namespace

// The tile is claimed, or nobody else knows it.
ITileManager::WriteResult ITileManager::WriteTile(ITile& tile)
{
    ITileControl& control = *tile.control_;
    const int64_t old_address = control.disk_address_;
    if (all_equal(tile.data_)) {
        control.MakeConstant(tile.data_[0]);
        paging_file_->LeaveSlot(old_address);
        control.disk_address_ = 0;
        control.ClearFlag(ITileControl::owns_slot);
        tile.dirty_ = false;
        return WriteResult::written;
    }

    int64_t address = old_address;
    if (address == 0 || paging_file_->IsShared(address)) {
        address = paging_file_->TakeSlot();
        if (address == 0) {
            if (!paging_file_->IsOpen() && !creation_reported_) {
                creation_reported_ = true;
                pending_error_ = error_no_paging_file;
            }
            disk_full_ = true;
            return WriteResult::no_room;
        }
        disk_full_ = overflow_reported_ = creation_reported_ = false;
        ITile::changes_stay_in_memory = false;
    }
    if (!paging_file_->Write(address, tile.data_)) {
        if (address != old_address)
            paging_file_->LeaveSlot(address);
        if (!disk_error_reported_)
            disk_error_ = disk_error_reported_ = true;
        tile.Stamp(); // others are tried before it from now on
        return WriteResult::failed;
    }
    if (address != old_address)
        paging_file_->LeaveSlot(old_address);
    control.disk_address_ = address;
    control.SetFlag(ITileControl::owns_slot);
    tile.dirty_ = false;
    disk_error_reported_ = false;
    return WriteResult::written;
}

bool ITileManager::WriteUnlockedTile(ITile& tile)
{
    if (!tile.TryClaim())
        return false;
    const bool written = WriteTile(tile) == WriteResult::written;
    tile.EndClaim(false);
    return written;
}

void ITileManager::ReportPendingError()
{
    if (const int16_t code = pending_error_.exchange(0); code != 0 && report_error_)
        report_error_(code);
}

ITile* ITileManager::OldestChangedTile(bool needs_no_slot)
{
    ITile* oldest = nullptr;
    for (int i = 0; i < committed_end_; i++) {
        ITile& tile = tiles_[i];
        if (!tile.control_ || !tile.dirty_ || tile.IsLocked() || (oldest && tile.last_use_ >= oldest->last_use_))
            continue;
        const int64_t slot = tile.control_->disk_address_;
        if (!needs_no_slot || (slot > 0 && !paging_file_->IsShared(slot)))
            oldest = &tile;
    }
    return oldest;
}

bool ITileManager::GetTempFileOverflow() const
{
    return overflow_;
}

void ITileManager::SetTempFileOverflow(bool overflow)
{
    overflow_ = overflow;
}

bool ITileManager::GetPixelsLost() const
{
    return pixels_lost_;
}

void ITileManager::SetPixelsLost(bool lost)
{
    pixels_lost_ = lost;
}

bool ITileManager::GetDiskError() const
{
    return disk_error_;
}

void ITileManager::SetDiskError(bool error)
{
    disk_error_ = error;
}

bool ITileManager::GetTempFileOpen() const
{
    StateLock lock(state_);
    return paging_file_->IsOpen();
}

void ITileManager::SetTempFileFolder(const std::wstring& folder)
{
    StateLock lock(state_);
    paging_file_->SetFolder(to_path(folder));
}

void ITileManager::SetTempFileName(const std::wstring& name)
{
    StateLock lock(state_);
    paging_file_->SetName(to_path(name));
}

void ITileManager::SetFreeMemoryRequestCallback(bool (*callback)())
{
    free_memory_ = callback;
}

void ITileManager::SetReportErrorCallback(void (*callback)(int16_t code))
{
    report_error_ = callback;
}
