#pragma once

#include "bristlon/dynamic/brush.h"

// Projects a cone of paint: every pixel gets as much as its direction from the nozzle is close to the cone's axis.
class CPureAirbrush : public CBrush
{
public:
    using CBrush::CBrush;

    void Reload() override {}
    void StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool sample_only,
                  bool option_key) override;
    void Touch(const BrushTrackingState& at) override { StrokeTo(&at, &at, false, false, false); }
    void EndStroke(TNxRect&) override {}

private:
    uint32_t m_cones = 0; // that the stroke has projected
};
