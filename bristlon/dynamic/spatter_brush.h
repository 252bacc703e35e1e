#pragma once

#include "bristlon/dynamic/brush.h"

#include <vector>

// An airbrush: at every step a spray can throws droplets along random rays. The dab type says what a droplet becomes:
// a soft dot, a pixel, a streak that points away from the nozzle, or ink.
class CSpatterBrush : public CBrush
{
public:
    using CBrush::CBrush;

    void Reload() override {}
    void BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel) override;
    void StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool sample_only,
                  bool option_key) override;
    void Touch(const BrushTrackingState& at) override { StrokeTo(&at, &at, false, false, false); }
    void EndStroke(TNxRect&) override {}

private:
    struct Drop {
        float x, y;
        float dx, dy; // from the ground below the nozzle
        float radius;
        float opacity;
        uint32_t color;
    };

    std::vector<Drop> Spray(const BrushTrackingState& previous, const BrushTrackingState& current, bool turned);
    uint32_t DropColor(float x, float y) const;

    void LayDots(const std::vector<Drop>& drops, TNxRect& dirty) const;
    void LayPixels(const std::vector<Drop>& drops, TNxRect& dirty) const;
    void LayStreaks(const std::vector<Drop>& drops, TNxRect& dirty) const;
    void LayInk(const std::vector<Drop>& drops, TNxRect& dirty) const;
};
