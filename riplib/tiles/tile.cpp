#include "riplib/tile.h"

#include "riplib/tiles/short_use.h"

void ITile::Lock()
{
    m_holds.fetch_add(1, std::memory_order_acquire);
}

void ITile::Unlock()
{
    uint32_t holds = m_holds.load(std::memory_order_relaxed);
    while ((holds & ~claimed) > 0 && !m_holds.compare_exchange_weak(holds, holds - 1, std::memory_order_release))
        ;
}

bool ITile::IsLocked() const
{
    return (m_holds.load(std::memory_order_relaxed) & ~claimed) > 0;
}

bool ITile::TryClaim()
{
    uint32_t unused = 0;
    if (!m_holds.compare_exchange_strong(unused, claimed))
        return false;
    ShortUse::WaitForOthers();
    return true;
}

void ITile::EndClaim(bool keep_locked)
{
    m_holds.fetch_sub(keep_locked ? claimed - 1 : claimed, std::memory_order_release);
}

void ITileControl::MakeConstant(uint32_t value)
{
    m_constant_value.store(value, std::memory_order_relaxed);
    SetFlag(constant);
}
