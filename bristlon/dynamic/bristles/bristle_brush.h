#pragma once

#include "bristlon/deform/brush_tips.h"
#include "bristlon/dynamic/bristles/bristle_ways.h"
#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/ink_stroke.h"
#include "nxcore/geometry/plane_point.h"

#include <optional>
#include <vector>

// A brush of many bristles. Each follows the pen in its place, takes up what lies under it, and draws a thin line from
// where it was to where it is; on a layer of liquid ink it lays stamps of ink.
class CBristleBrush : public CBrush
{
public:
    using CBrush::CBrush;

    void Reload() override;
    void BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel) override;
    void StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool sample_only,
                  bool option_key) override;
    void EndStroke(TNxRect& dirty) override;

    uint32_t GetColor() const override; // the mean of all bristles
    void ResetColors() override;
    void Rebuild() override;

    void PreparePoints(const BrushTrackingState* previous, const BrushTrackingState* current, bool option_key) override;
    void FirstDab(const BrushTrackingState* previous, const BrushTrackingState* current) override;
    void StrokeSegment(const BrushTrackingState* previous, const BrushTrackingState* current, bool sample_only,
                       TNxRect& dirty) override;

    const std::vector<bristlon::BrushBristle>& bristles() const { return m_bristles; }

protected:
    bool IsFlatType() const;
    bool IsLiquidInkType() const;

    // How the brush is turned, as a part of a whole turn. One that follows its way does not turn over when it is drawn
    // back: its other side leads.
    float TurnAt(const BrushTrackingState& current);

    // Lets the bristles lag behind the pen and tremble.
    void MoveBristles(const BrushTrackingState& current);

    // Loads a bristle for the stroke from what lies under it.
    void LoadFromCanvas(bristlon::BrushBristle& bristle);
    void StartInk(const BrushTrackingState& current);
    virtual void KeepPaint() {} // the stroke is done, and its bristles will be made anew

    bristlon::BristleTip m_tip; // places the bristles while the variant deforms its tip

    std::vector<bristlon::BrushBristle> m_bristles;

private:
    std::vector<bristlon::BristleWays::Paint> ChoosePaints(const BrushTrackingState& previous,
                                                           const BrushTrackingState& current) const;
    void MixColors(const std::vector<uint32_t>& canvas, const BrushTrackingState& current);
    void StartAgain(const BrushTrackingState& first, const BrushTrackingState& second, bool option_key);
    void PaintWithTip(const BrushTrackingState* previous, const BrushTrackingState* current, bool sample_only,
                      TNxRect& dirty);
    void FollowPen(const BrushTrackingState& pen, bool first);
    void LayInk(const BrushTrackingState& current, TNxRect& dirty);
    void TouchDown(const BrushTrackingState* previous, const BrushTrackingState& current); // once a stroke
    bool HasPainted() const;
    void MarkTouch(); // of a brush that only came down
    // Even washes end as they are in their middle: moves a place of each bristle to the brush's rim, straight ahead
    // (1) or behind it (-1).
    void MoveToRim(const BrushSavePnt& middle, float radius, float side, float bristlon::BrushBristle::*x,
                   float bristlon::BrushBristle::*y);
    bool FillsItsEnds() const;
    void KeepFirmPlaces(const BrushTrackingState& pen, bool anew); // for the end, before the pen lifts
    void LandOnTheSpot(); // of a wash without a way: it begins at one side of the brush and ends at the other
    void FillEnd();
    void ArriveAtPen();
    void PaintLastStep(const BrushTrackingState& at); // all the way, however the bristles lag

    BrushSavePnt m_first_point, m_last_point;
    std::optional<float> m_turn;      // since the stroke has a direction
    bool m_is_down = false;           // the bristles have their paint
    bool m_has_moved = false;         // since then
    Fixed m_step_x = 0, m_step_y = 0; // where the pen was going last
    float m_way = 0;                  // that the pen has gone
    std::vector<FloatPoint> m_firm_places;
    float m_firm_radius = 0, m_firm_way = 0;
    std::vector<bristlon::InkTrail> m_ink_trails; // of liquid ink types, by bristle
};
