#pragma once

#include "bristlon/deform/brush_tips.h"
#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/oil/oil_trails.h"

#include <array>

// A flat brush loaded with oil paint: a row of samples is swept along the stroke, takes up paint from the canvas and
// lays its own.
class CDigitalOilTool : public CBrush
{
public:
    using CBrush::CBrush;

    void Reload() override { Rebuild(); }
    void Rebuild() override;
    void BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel) override;
    void StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool sample_only,
                  bool option_key) override;
    void EndStroke(TNxRect& dirty) override;

    void PreparePoints(const BrushTrackingState* previous, const BrushTrackingState* current, bool option_key) override;
    void FirstDab(const BrushTrackingState* previous, const BrushTrackingState* current) override;
    void StrokeSegment(const BrushTrackingState* previous, const BrushTrackingState* current, bool sample_only,
                       TNxRect& dirty) override;
    void SetSeed(int32_t seed) override;

private:
    using OilPoint = bristlon::OilPoint;
    using OilPart = bristlon::OilPart;
    using OilRibLine = bristlon::OilRibLine;

    static constexpr int step = 6; // pixels from rib to rib at least

    float radius() const { return m_diameter / 2; }
    OilPoint Orientation(const OilPoint& direction) const;
    OilRibLine RibAt(const OilPoint& centre) const;

    void LoadPaint(const OilPoint& start);
    void WarmUp(const OilPoint& point);
    void PaintFirstWay(const OilPoint& point, TNxRect& dirty);
    bool PaintStart(const OilPoint& start, const OilPoint& point, TNxRect& dirty);
    void FollowPath(const OilPoint& point, TNxRect& dirty);
    void PaintSegment(const OilPoint& point, TNxRect& dirty);
    void TurnBack(const OilPoint& point, TNxRect& dirty);
    void PaintDab(const OilPoint& point, TNxRect& dirty);
    void PaintEnd(const OilPoint& point, TNxRect& dirty);

    void PickUp(const OilRibLine& line, int smoothings);
    int SmoothingsOfWholeBrush() const;
    void SweepTo(const OilRibLine& line, OilPart part, TNxRect& dirty);
    void AdvanceNoise(float rate);

    bristlon::BitmapTip m_tip;
    bristlon::OilValues m_values;
    bristlon::OilRib m_rib;
    bristlon::OilTrails m_trail;
    float m_diameter = 25;

    OilPoint m_start_point, m_last_point;
    OilPoint m_current_point, m_previous_point; // on the smoothed path
    OilPoint m_direction, m_previous_direction; // unit length
    OilPoint m_orientation;                     // the brush lies across it
    std::array<OilPoint, 4> m_path;             // newest first
    bool m_path_started = false;
    bool m_started = false; // the stroke has painted
    int m_rib_number = 0;
};
