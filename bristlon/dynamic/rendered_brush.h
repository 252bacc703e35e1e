#pragma once

#include "bristlon/deform/brush_tips.h"
#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/ribbon.h"

// Draws the stroke as one ribbon, as wide as the dabs would be, filled with a colour, a gradient or a pattern.
class CRenderedBrush : public CBrush
{
public:
    using CBrush::CBrush;

    void Reload() override { Rebuild(); }
    void Rebuild() override;
    void BeginStroke(picture_record* layer, picture_record* document, channel_item* channel) override;
    void StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool sample_only,
                  bool option_key) override;
    void Touch(const BrushTrackingState& at) override;
    void EndStroke(TNxRect& dirty) override;

    void FirstDab(const BrushTrackingState* previous, const BrushTrackingState* current) override;
    void StrokeSegment(const BrushTrackingState* previous, const BrushTrackingState* current, bool sample_only,
                       TNxRect& dirty) override;

private:
    bristlon::RibbonEnd EndAt(const BrushTrackingState& state) const;
    void MixColor(const BrushTrackingState& current);
    void PaintRibbon(TNxRect& dirty);

    bristlon::BitmapTip tip_;
    bristlon::Ribbon ribbon_;
    bristlon::RibbonEnd end_; // of the last segment; not every pen point makes one
    uint32_t loaded_color_ = 0;
    uint32_t color_ = 0;       // of the next segment
    uint32_t trail_color_ = 0; // what it carries on
};
