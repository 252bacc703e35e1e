#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/colour/mixer_pixels.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <span>

// Strokes on the mixer's pad, with a flat brush that lies across them. All places are in pixels of the pad.

struct PenPoint {
    FloatPoint place;
    float pressure = 0;
};

// One place of the brush. Seen along the stroke, "left" is where its last bristle is.
struct PadSection {
    FloatPoint left, right;

    PadSection Moved(FloatPoint way) const { return {left + way, right + way}; }
};

// How the pointer's way becomes sections of the brush, and paint between them. Subclasses know the paint.
class CColorMixToolBase
{
public:
    using Pad = std::span<uint32_t>; // rows of mixer_side

    virtual ~CColorMixToolBase() = default;

    // A stroke; true: it changed the pad.
    bool StrokeDown(Pad pad, const PenPoint& point);
    bool StrokeMove(Pad pad, const PenPoint& point);
    bool StrokeUp(Pad pad, const PenPoint& point);

    float BrushSize() const { return m_size; }
    void SetBrushSize(float new_size) { m_size = new_size; }
    bool IsSubtractive() const { return m_subtractive; }
    void ToggleSubtractive() { m_subtractive = !m_subtractive; }

protected:
    // A pixel between two sections.
    struct Deposit {
        float along;    // 0 at the first section, 1 at the second
        float across;   // 0 at the left end, 1 at the right one
        float width;    // of the brush there
        float coverage; // 0 to 1
    };

    virtual bool BeginStroke(Pad pad, const PenPoint& point) = 0;
    virtual bool LaySegment(Pad pad, const PenPoint& point) = 0;
    virtual bool FinishStroke(Pad pad, const PenPoint& point) = 0;
    virtual void DepositPixel(uint32_t& pixel, const Deposit& deposit) = 0;

    // Paints from the section before to this one, which then is the section before.
    bool LayQuad(Pad pad, const PadSection& to);

    PadSection SectionAt(FloatPoint place, FloatPoint towards) const;
    float Straightness() const { return (m_previous_direction + m_direction).Length(); } // 2 straight on, 0 back

    PenPoint m_last, m_previous;
    FloatPoint m_direction = {1, 0}, m_previous_direction = {1, 0}; // of length 1
    FloatPoint m_start_direction = {1, 0};                          // that the sections stand across
    PadSection m_section_before;
    int m_segments = 0;      // of this stroke
    bool m_reversed = false; // turns with every stroke that runs back on itself

private:
    void Approach(const PenPoint& point);
    void AddInputPoint(FloatPoint point);
    void Remember(FloatPoint point);
    void TurnAlong(FloatPoint way);
    void StepBack();
    bool FillQuad(Pad pad, const PadSection& from, const PadSection& to);

    float m_size = 40;
    bool m_subtractive = false;
    std::array<FloatPoint, 4> m_history; // of the pointer, the newest first
    bool m_has_history = false;
};
