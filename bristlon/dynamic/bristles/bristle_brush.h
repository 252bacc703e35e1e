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
    void BeginStroke(picture_record* layer, picture_record* document, channel_item* channel) override;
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

    const std::vector<bristlon::BrushBristle>& bristles() const { return bristles_; }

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

    bristlon::BristleTip tip_; // places the bristles while the variant deforms its tip

    std::vector<bristlon::BrushBristle> bristles_;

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

    BrushSavePnt first_point_, last_point_;
    std::optional<float> turn_;     // since the stroke has a direction
    bool is_down_ = false;          // the bristles have their paint
    bool has_moved_ = false;        // since then
    Fixed step_x_ = 0, step_y_ = 0; // where the pen was going last
    float way_ = 0;                 // that the pen has gone
    std::vector<FloatPoint> firm_places_;
    float firm_radius_ = 0, firm_way_ = 0;
    std::vector<bristlon::InkTrail> ink_trails_; // of liquid ink types, by bristle
};
