#pragma once

#include "bristlon/dabs/dab_table.h"
#include "bristlon/host/stroke.h"

struct PictureRecord;

namespace bristlon
{

// Lays one dab at a point of the stroke: shape, place, colour and strength as the variant's expressions say.
void lay_dab(const BrushTrackingState& state, const StrokeParams& params, const StructuredCloneParams& hose);

// The prebuilt dab for the point, or null.
const DabRecord* pick_dab(const BrushTrackingState& state);
const DabRecord* dab_by_steps(int size, int angle, int squeeze); // null outside the table
int step_of(Fixed fraction, int steps);
bool dab_sizes_change(); // along a stroke

// The pixel that a dab's centre falls on, and the mask for its place within that pixel.
struct DabPlace {
    Point where;
    const DabMask* mask;
};
DabPlace dab_phase_position(const DabRecord& dab, const Fixed* position);
Point painted_pixel(const Fixed* position); // that a dab of a single one paints

// Stores a dab's colour and depth. False when it lies outside the layer; else `rect` is what it covers there.
bool store_dab_at(Rect* rect, PictureRecord* layer, const DabMask& mask, Point where, const Fixed* position);

// Strengths of the brush state as they come, without the variant's range.
void set_grain_amount(Fixed amount);
void set_depth_amount(Fixed amount);

// What a stroke or a single dab starts with: selection, depth options, paper colour.
void prepare_brush_state();

// Gives the stroke's layer its wet layer when the method paints there.
void prepare_wet_layer();

// Keeps the brush's colours while a dab varies them.
class DabColors
{
public:
    DabColors();
    ~DabColors();
    DabColors(const DabColors&) = delete;
    DabColors& operator=(const DabColors&) = delete;

private:
    const uint32_t m_current, m_hls, m_main;
};

// Chooses the dab's colour from the clone source and the variability in force, and may move the dab. False when the
// variant clones and there is no source. `state` is null for a dab outside a stroke.
bool choose_dab_color(Fixed* position, const BrushTrackingState* state);

// The brush takes up colour from the picture, and loses its own. `carried` is what it held after the last dab.
void bleed_step(Point where, Fixed size, uint32_t carried, float resat, const BrushTrackingState& state);
uint32_t carry_color(const BrushTrackingState& state); // after the dab

} // namespace bristlon
