#pragma once

#include "tavolin/effects/vintrel/vintrel_token.h"

#include <array>

// The eight newest programs, to step back through.
class VintrelHistory
{
public:
    void Remember(VintrelTokens program); // nothing when it is empty, or the newest already

    void StartAtNewest(); // when a program is begun

    // Exchanges a program with the one before it; after the oldest one comes what was there at first. False: there is
    // none.
    bool StepBack(VintrelTokens& program);

private:
    static constexpr int most = 8;
    int Before(int slot) const { return (slot + most - 1) % most; }

    std::array<VintrelTokens, most> m_slots;
    int m_next = 0, m_count = 0;
    int m_cursor = 0;
};

bool is_same_vintrel(const VintrelTokens& a, const VintrelTokens& b); // whatever is selected in them
