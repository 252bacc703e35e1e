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
    ITileControl& control = *tile.m_control;
    const int64_t old_address = control.m_disk_address;
    if (all_equal(tile.m_data)) {
        control.MakeConstant(tile.m_data[0]);
        m_paging_file->LeaveSlot(old_address);
        control.m_disk_address = 0;
        control.ClearFlag(ITileControl::owns_slot);
        tile.m_dirty = false;
        return WriteResult::written;
    }

    int64_t address = old_address;
    if (address == 0 || m_paging_file->IsShared(address)) {
        address = m_paging_file->TakeSlot();
        if (address == 0) {
            if (!m_paging_file->IsOpen() && !m_creation_reported) {
                m_creation_reported = true;
                m_pending_error = error_no_paging_file;
            }
            m_disk_full = true;
            return WriteResult::no_room;
        }
        m_disk_full = m_overflow_reported = m_creation_reported = false;
        ITile::changes_stay_in_memory = false;
    }
    if (!m_paging_file->Write(address, tile.m_data)) {
        if (address != old_address)
            m_paging_file->LeaveSlot(address);
        if (!m_disk_error_reported)
            m_disk_error = m_disk_error_reported = true;
        tile.Stamp(); // others are tried before it from now on
        return WriteResult::failed;
    }
    if (address != old_address)
        m_paging_file->LeaveSlot(old_address);
    control.m_disk_address = address;
    control.SetFlag(ITileControl::owns_slot);
    tile.m_dirty = false;
    m_disk_error_reported = false;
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
    if (const int16_t code = m_pending_error.exchange(0); code != 0 && m_report_error)
        m_report_error(code);
}

ITile* ITileManager::OldestChangedTile(bool needs_no_slot)
{
    ITile* oldest = nullptr;
    for (int i = 0; i < m_committed_end; i++) {
        ITile& tile = m_tiles[i];
        if (!tile.m_control || !tile.m_dirty || tile.IsLocked() || (oldest && tile.m_last_use >= oldest->m_last_use))
            continue;
        const int64_t slot = tile.m_control->m_disk_address;
        if (!needs_no_slot || (slot > 0 && !m_paging_file->IsShared(slot)))
            oldest = &tile;
    }
    return oldest;
}

bool ITileManager::GetTempFileOverflow() const
{
    return m_overflow;
}

void ITileManager::SetTempFileOverflow(bool overflow)
{
    m_overflow = overflow;
}

bool ITileManager::GetPixelsLost() const
{
    return m_pixels_lost;
}

void ITileManager::SetPixelsLost(bool lost)
{
    m_pixels_lost = lost;
}

bool ITileManager::GetDiskError() const
{
    return m_disk_error;
}

void ITileManager::SetDiskError(bool error)
{
    m_disk_error = error;
}

bool ITileManager::GetTempFileOpen() const
{
    StateLock lock(m_state);
    return m_paging_file->IsOpen();
}

void ITileManager::SetTempFileFolder(const std::wstring& folder)
{
    StateLock lock(m_state);
    m_paging_file->SetFolder(to_path(folder));
}

void ITileManager::SetTempFileName(const std::wstring& name)
{
    StateLock lock(m_state);
    m_paging_file->SetName(to_path(name));
}

void ITileManager::SetFreeMemoryRequestCallback(bool (*callback)())
{
    m_free_memory = callback;
}

void ITileManager::SetReportErrorCallback(void (*callback)(int16_t code))
{
    m_report_error = callback;
}
