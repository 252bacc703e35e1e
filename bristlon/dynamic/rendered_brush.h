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
    void BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel) override;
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

    bristlon::BitmapTip m_tip;
    bristlon::Ribbon m_ribbon;
    bristlon::RibbonEnd m_end; // of the last segment; not every pen point makes one
    uint32_t m_loaded_color = 0;
    uint32_t m_color = 0;       // of the next segment
    uint32_t m_trail_color = 0; // what it carries on
};
