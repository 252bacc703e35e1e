#pragma once

#include "tavolin/colour/mixer_strokes.h"

// The two brushes of the mixer. Each bristle has a colour and some paint; along a stroke it takes paint up from the pad
// and lays it down again, so that colours drag, mix and run out.

inline constexpr int bristle_count = 100;
using BristleColours = std::array<uint32_t, bristle_count>; // as on the pad; bristle 0 is at the right end
using BristleProfile = std::array<float, bristle_count>;

// Lays the current colour, or the colours that were picked up together.
class CColorMixOilPaint : public CColorMixToolBase
{
protected:
    // How the brushes differ.
    struct Temper {
        const BristleProfile& contact; // how much a bristle lays down
        float streak_width, streak_base;
        float streak_strength;
    };
    virtual const Temper& Nature() const;
    virtual void PickUp(Pad pad, const PadSection& section);

    bool BeginStroke(Pad pad, const PenPoint& point) override;
    bool LaySegment(Pad pad, const PenPoint& point) override;
    bool FinishStroke(Pad pad, const PenPoint& point) override;
    void DepositPixel(uint32_t& pixel, const Deposit& deposit) override;

    struct Bristles {
        BristleColours colours{};
        std::array<int, bristle_count> loads{}; // up to full_load
    };
    static constexpr int full_load = 20000;

    // Where a bristle touches the pad; null outside of it.
    static const uint32_t* PixelUnder(Pad pad, const PadSection& section, int bristle);
    static float Readiness(int bristle); // to take paint up, 0 to 1
    void Take(int bristle, uint32_t paint, int amount, int load);

    Bristles m_now, m_before; // at the end of a segment and at its start

private:
    enum class Phase { FirstDab, FirstSegment, Segment, Turn, End };

    bool LayFirstDab(Pad pad, const PenPoint& point);
    void DiffuseBristles();
    int Streaked(int alpha, const Deposit& deposit) const;

    Phase m_phase = Phase::FirstDab;
    int32_t m_noise_phase = 0; // the streaks go on with the way that was painted
};

// Begins clean and dry: it only moves what lies on the pad.
class CColorMixSmearTool : public CColorMixOilPaint
{
protected:
    const Temper& Nature() const override;
    void PickUp(Pad pad, const PadSection& section) override;
    bool BeginStroke(Pad pad, const PenPoint& point) override;
};
