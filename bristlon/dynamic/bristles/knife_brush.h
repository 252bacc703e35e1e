#pragma once

#include "bristlon/dynamic/bristles/bristle_brush.h"

// A palette knife: bristles in one straight edge, which starts at the pen.
class CKnifeBrush : public CBristleBrush
{
public:
    using CBristleBrush::CBristleBrush;

    void Rebuild() override;
    void PreparePoints(const BrushTrackingState* previous, const BrushTrackingState* current, bool option_key) override;
    void FirstDab(const BrushTrackingState* previous, const BrushTrackingState* current) override;

private:
    float m_spacing = 1; // of the bristles, pixels
};
