#pragma once

#include "bristlon/dynamic/bristles/bristle_brush.h"

#include <optional>

// Bristles with oil paint: each holds an amount that runs out as it paints, takes up paint from where there is more,
// and mixes what it drags through into its own colour.
class CBristleBlendBrush : public CBristleBrush
{
public:
    using CBristleBrush::CBristleBrush;

    void FirstDab(const BrushTrackingState* previous, const BrushTrackingState* current) override;
    void StrokeSegment(const BrushTrackingState* previous, const BrushTrackingState* current, bool sample_only,
                       TNxRect& dirty) override;
    void SetSeed(int32_t seed) override { m_noise_offset = seed; }

protected:
    void KeepPaint() override;

private:
    // The variant's oil values, scaled for one step.
    struct Rates {
        float load, viscosity, blend, wetness, trailoff;
    };

    // Nothing where the selection keeps a bristle with paint off.
    std::optional<uint32_t> PaintUnder(const bristlon::BrushBristle& bristle) const;
    void PaintSubSteps(const BrushTrackingState& previous, const BrushTrackingState& current, int count,
                       bool sample_only, TNxRect& dirty);
    // `way` tells where the brush really goes, while `current` may still turn.
    void PaintStep(const BrushTrackingState& previous, const BrushTrackingState& current, const BrushTrackingState& way,
                   bool sample_only, TNxRect& dirty);
    void Clump(const PointGeometry& pen);
    void MixTrails();
    void ExchangePaint(bristlon::BrushBristle& bristle);
    void GiveColorsToMixer() const;

    Rates m_rates = {};
    int32_t m_noise_offset = 0; // every stroke clumps in its own way
};
