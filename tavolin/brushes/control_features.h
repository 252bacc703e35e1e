#pragma once

#include "bristlon/host/brush_variant.h"

// What a brush has, and so which of its controls mean anything.
namespace brush_features
{

using V = BrushVariant;

// Its dabs
bool is_classic(const V& v);
bool is_no_classic(const V& v);
bool is_oil(const V& v);
bool is_no_oil(const V& v);
bool is_spray(const V& v);
bool has_static_bristles(const V& v);
bool has_loose_hairs(const V& v);
bool has_features(const V& v);
bool has_volume(const V& v);
bool has_tip(const V& v);
bool scales_bitmaps(const V& v);
bool is_squeezed_evenly(const V& v); // whatever the tilt
bool turns(const V& v);
bool varies_in_size(const V& v);
bool varies_in_steps(const V& v);

// Its strokes
bool is_hose(const V& v);
bool is_no_hose(const V& v);
bool is_rake(const V& v);
bool paints_several_lines(const V& v);
bool lays_spaced_dabs(const V& v);
bool scatters(const V& v);
bool ranks_by_direction(const V& v);

// Its paint
bool chooses_its_method(const V& v);
bool chooses_its_source(const V& v);
bool catches_grain(const V& v);
bool changes_colour(const V& v);
bool varies_in_colour(const V& v);
bool is_refilled(const V& v);
bool bleeds(const V& v);
bool runs_dry(const V& v);
bool is_loaded(const V& v); // with a colour for each hair
bool flows(const V& v);
bool is_digital_wet(const V& v);
bool draws_depth(const V& v);
bool shapes_depth(const V& v);
bool clones(const V& v);

} // namespace brush_features
