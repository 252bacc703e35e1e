#include "riplib/tile.h"

void ITile::Lock()
{
    holds_.fetch_add(1, std::memory_order_acquire);
}

void ITile::Unlock()
{
    uint32_t holds = holds_.load(std::memory_order_relaxed);
    while ((holds & ~claimed) > 0 && !holds_.compare_exchange_weak(holds, holds - 1, std::memory_order_release))
        ;
}

bool ITile::IsLocked() const
{
    return (holds_.load(std::memory_order_relaxed) & ~claimed) > 0;
}

bool ITile::TryLock(const ITileControl& owner)
{
    const uint32_t before = holds_.fetch_add(1, std::memory_order_acquire);
    if (!(before & claimed) && owner.GetTile() == this)
        return true;
    holds_.fetch_sub(1, std::memory_order_release);
    return false;
}

bool ITile::TryClaim()
{
    uint32_t unused = 0;
    return holds_.compare_exchange_strong(unused, claimed, std::memory_order_acq_rel);
}

void ITile::EndClaim(bool keep_locked)
{
    holds_.fetch_sub(keep_locked ? claimed - 1 : claimed, std::memory_order_release);
}

void ITileControl::DirtyTile(ITile* tile)
{
    if (GetFlag(constant | aliased))
        ClearFlag(constant | aliased);
    if (!tile->dirty_.load(std::memory_order_relaxed))
        tile->dirty_.store(true, std::memory_order_relaxed);
}

void ITileControl::MakeConstant(uint32_t value)
{
    constant_value_.store(value, std::memory_order_relaxed);
    SetFlag(constant);
}
