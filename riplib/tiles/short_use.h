#pragma once

#include <atomic>
#include <cstdint>

#include "riplib/tile.h"

// Reading or writing a run takes less time than locking its tiles one by one. For as long as a ShortUse lasts, no
// tile that it has found leaves its place: who wants to move one waits for the short uses that go on. In return the
// thread may not wait for anything meanwhile, nor fetch tiles that are not in memory.
class ShortUse
{
public:
    ShortUse() : m_uses(OfThisThread()) { Begin(); }
    ShortUse(const ShortUse&) = delete;
    ShortUse& operator=(const ShortUse&) = delete;
    ~ShortUse() { End(); }

    // The tile of a cell, or null when it is not in memory, about to leave it, or may not be changed without asking.
    ITile* Find(ITileControl& control, bool for_write) const
    {
        ITile* const tile = control.m_tile.load();
        if (!tile || (tile->m_holds.load() & ITile::claimed) || control.m_tile.load() != tile ||
            (for_write && !tile->MayChange()))
            return nullptr;
        tile->Stamp();
        if (for_write)
            control.DirtyTile(tile);
        return tile;
    }

    // Interrupts the use for an operation that may wait. Tiles found before it are to be found again.
    template <class Operation>
    void Pause(Operation operation)
    {
        struct Resume {
            ShortUse& paused;
            ~Resume() { paused.Begin(); }
        };
        End();
        const Resume resume{*this};
        operation();
    }

    // Returns when every use has ended that had begun before the call.
    static void WaitForOthers();

private:
    using Count = std::atomic<uint32_t>; // of beginnings and ends: odd while a use goes on

    static Count& OfThisThread();

    void Begin() { m_uses.exchange(m_uses.load(std::memory_order_relaxed) + 1); }
    void End() { m_uses.store(m_uses.load(std::memory_order_relaxed) + 1, std::memory_order_release); }

    Count& m_uses;
};
