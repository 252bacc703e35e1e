#pragma once

#include "bristlon/dynamic/bristles/bristle_brush.h"

// Bristles that are thrown from a spray can: each lands where its ray meets the paper.
class CSprayBrush : public CBristleBrush
{
public:
    using CBristleBrush::CBristleBrush;

    void PreparePoints(const BrushTrackingState* previous, const BrushTrackingState* current, bool option_key) override;
};
