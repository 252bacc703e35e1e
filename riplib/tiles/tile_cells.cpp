#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "riplib/tiles/paging_file.h"

#include <algorithm>
#include <chrono>

// The cells of pictures, and the tiles that they have at times.

namespace
{

// A cell that found no room is written again for each row of its pixels. Looking for room takes long once there is
// none, so that these writes wait for somebody to give some back, or for a while. Behind the manager's lock.
using Clock = std::chrono::steady_clock;
constexpr auto patience = std::chrono::milliseconds(200);
Clock::time_point last_refusal;

bool was_refused_just_now(const ITileControl& control)
{
    return control.GetFlag(ITileControl::lost) && Clock::now() - last_refusal < patience;
}

} // namespace

// Told once for each cell, and again when it was well meanwhile.
void ITileManager::NoteFailure(ITileControl& control, uint32_t flag)
{
    if (!control.GetFlag(flag))
        m_failures++;
    control.SetFlag(flag);
    if (flag == ITileControl::lost)
        m_pixels_lost = true;
}

void ITileManager::ClearCell(ITileControl& control)
{
    last_refusal = {};
    if (ITile* tile = control.GetTile())
        Detach(*tile);
    m_paging_file->LeaveSlot(control.m_disk_address);
    control.m_disk_address = 0;
    control.ClearFlag(ITileControl::owns_slot | ITileControl::lost | ITileControl::unread);
    control.NoteChange();
}

void ITileManager::ExchangeCells(ITileControl& a, ITileControl& b)
{
    constexpr uint32_t exchanged =
        ITileControl::constant | ITileControl::owns_slot | ITileControl::lost | ITileControl::unread;
    const uint32_t flags_a = a.GetFlags();
    const uint32_t flags_b = b.GetFlags();
    a.m_flags = (flags_a & ~exchanged) | (flags_b & exchanged);
    b.m_flags = (flags_b & ~exchanged) | (flags_a & exchanged);
    a.m_tile = b.m_tile.exchange(a.m_tile);
    a.m_constant_value = b.m_constant_value.exchange(a.m_constant_value);
    std::swap(a.m_disk_address, b.m_disk_address);
    a.NoteChange();
    b.NoteChange();
}

void ITileManager::PlaceTile(ITileControl& control, IPictureDatabase& picture, Rect bounds)
{
    if (ITile* tile = control.GetTile()) {
        tile->m_control = &control;
        tile->m_database = &picture;
        tile->m_bounds = bounds;
    }
}

ITile* ITileManager::WaitForTile(StateLock& lock, const ITileControl& control)
{
    ITile* tile = nullptr;
    m_tile_filled.wait(lock, [&] { return !(tile = control.GetTile()) || !(tile->m_holds & ITile::claimed); });
    return tile;
}

ITile* ITileManager::LockCell(IPictureDatabase& picture, ITileControl& control, Rect bounds, bool for_write,
                              bool no_read)
{
    StateLock lock(m_state);
    ITile* tile = WaitForTile(lock, control);
    if (for_write && !(tile && tile->m_dirty)) {
        if (was_refused_just_now(control))
            return nullptr;
        if (!HasRoomForChange(lock)) {
            last_refusal = Clock::now();
            NoteFailure(control, ITileControl::lost);
            return nullptr;
        }
    }
    tile = WaitForTile(lock, control);
    if (!tile) {
        ITile* const obtained = ObtainTile(lock);
        tile = WaitForTile(lock, control); // another thread may have brought it in while the lock was open
        if (tile && obtained)
            obtained->EndClaim(false);
        else if (obtained && AttachTile(lock, *obtained, picture, control, bounds, no_read))
            tile = obtained;
    }
    if (!tile) {
        NoteFailure(control, for_write ? ITileControl::lost : ITileControl::unread);
        return nullptr;
    }
    tile->Lock();
    tile->Stamp();
    if (for_write)
        control.DirtyTile(tile);
    return tile;
}

// Gives a cell a claimed tile, and ends the claim. While the pixels come, others may go on: the cell has its tile
// already, but nobody takes it as long as it is claimed.
bool ITileManager::AttachTile(StateLock& lock, ITile& tile, IPictureDatabase& picture, ITileControl& control,
                              Rect bounds, bool no_read)
{
    SetFree(tile, false);
    control.m_tile.store(&tile, std::memory_order_release);
    PlaceTile(control, picture, bounds);
    if (!no_read) {
        const bool is_constant = control.IsConstant();
        const uint32_t value = control.GetConstValue();
        const int64_t address = control.m_disk_address;
        lock.unlock();
        if (is_constant)
            std::fill_n(tile.m_data, tile_words, value);
        const bool is_filled = is_constant || m_paging_file->Read(address, tile.m_data);
        lock.lock();
        if (!is_filled) {
            if (!m_disk_error_reported)
                m_disk_error = m_disk_error_reported = true;
            Detach(tile);
            tile.EndClaim(false);
            m_tile_filled.notify_all();
            return false;
        }
    }
    control.ClearFlag(no_read ? ITileControl::unread | ITileControl::lost : ITileControl::unread);
    ITile::clock.fetch_add(1, std::memory_order_relaxed);
    tile.EndClaim(false);
    m_tile_filled.notify_all();
    return true;
}

void ITileManager::ReadAhead(ITileControl& control)
{
    StateLock lock(m_state);
    if (!control.GetTile() && !control.IsConstant())
        m_paging_file->ReadAhead(control.m_disk_address);
}
