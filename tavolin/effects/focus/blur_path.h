#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

struct canvas;

// Where a camera went while the shutter was open: places in the document, 16.16.
class BlurPath
{
public:
    static constexpr size_t most_points = 500;

    const std::vector<TNxPoint>& Points() const { return m_points; } // never empty
    const TNxPoint& At(double part) const;                           // the point nearest to that part of the path

    // Follows the pen from a press in the document's window, which shows its trail. A click leaves the path as it is.
    void Draw(const canvas& document, Point press);

    // As scripts keep it: x and y in turn. Too few numbers leave the path as it is.
    std::vector<int32_t> Numbers() const;
    void SetNumbers(const std::vector<int32_t>& numbers);

private:
    std::vector<TNxPoint> m_points = {{0, 0}};
};
