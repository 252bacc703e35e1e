#pragma once

#include <bitset>
#include <cstdint>
#include <vector>

// A set of colours that grows: by a tolerance, and softly by a feather. Neighbouring colours share a cell, 64 for red
// and green and 32 for blue.
class WandColours
{
public:
    void Clear() { m_clicked.reset(); }
    void Add(uint32_t rgb);
    bool IsEmpty() const { return m_clicked.none(); }

    // 0 to 255 a side. To be called before colours are looked up.
    void Grow(int tolerance, int feather);

    // 0 outside, 255 in the set, between them in the feather.
    uint8_t Membership(uint32_t rgb) const;

private:
    static constexpr int cells = 64 * 32 * 64;

    std::bitset<cells> m_clicked;
    std::vector<uint8_t> m_membership;
    bool m_soft = false;
};
