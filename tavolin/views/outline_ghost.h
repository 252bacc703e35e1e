#pragma once

#include "tavolin/views/brush_ghost.h"

#include <cstdint>
#include <vector>

// The outline of the current dab, inverted in the document's window.
class OutlineGhost : public CBrushGhost
{
public:
    using CBrushGhost::CBrushGhost;

    bool Track(Point window_point) override;
    void Hide() override;
    void Invalidate() override;
    bool IsDrawnInWindow() const override { return true; }

private:
    static constexpr int largest_side = 4000;

    bool Build();
    void Invert() const;

    std::vector<uint32_t> m_mask; // white inverts
    int m_side = 0;
    Point m_at = {};     // of the pen
    Point m_offset = {}; // of the dab from it
    bool m_built = false;
    bool m_shown = false;
};
