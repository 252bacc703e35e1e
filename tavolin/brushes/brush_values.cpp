#include "tavolin/brushes/brush_values.h"

#include "bristlon/engine/engine.h"
#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_sources.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/brushes/tool_brush_sources.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_commands.h"

namespace
{

enum Control : uint16_t { kGrain = 1, kOpacity = 2, kSizeCentre = 25, kSizeRange = 26, kFeature = 103, kRadius = 105 };

constexpr float least_radius = 0.5f;
constexpr float usual_max_radius = 1000; // when the shipped defaults name none

bool is_current(const BrushVariant& variant)
{
    return &variant == &current_variant();
}

} // namespace

float brush_radius()
{
    return brush_in_hand().radius;
}

float brush_opacity()
{
    return brush_in_hand().opacity;
}

float brush_grain()
{
    return brush_in_hand().grain;
}

float greatest_brush_radius()
{
    return max_brush_radius() > 0 ? max_brush_radius() : usual_max_radius;
}

// Scripts keep values in 16.16: what is painted now and what they paint is the same.
static float as_recorded(float value)
{
    return float(to_fixed(value) / 65536.0);
}

void set_brush_radius(float radius)
{
    brush_in_hand().radius = as_recorded(std::clamp(radius, least_radius, greatest_brush_radius()));
    show_brush_size(brush_in_hand().radius);
    SetObjectsValue(objects::feature_size, brush_control_value(kFeature), false); // it may follow the size
    publish_tool_brush();
    refresh_dab_preview(true);
}

void set_brush_opacity(float opacity)
{
    brush_in_hand().opacity = as_recorded(std::clamp(opacity, 0.0f, 1.0f));
    SetObjectsValue(objects::brush_opacity, to_fixed(brush_opacity()), false);
    publish_tool_brush();
}

void set_brush_grain(float grain)
{
    brush_in_hand().grain = as_recorded(std::clamp(grain, 0.0f, 1.0f));
    SetObjectsValue(objects::brush_grain, to_fixed(brush_grain()), false);
}

void commit_brush_radius()
{
    record_control_long(kRadius, to_fixed(brush_radius()));
    publish_brush_previews();
    if (!is_current(brush_in_hand()))
        return;
    rebuild_brush_dab_if_stale(false);
    select_dynamic_brush(); // its hairs depend on the size
}

void commit_brush_opacity()
{
    record_control_long(kOpacity, to_fixed(brush_opacity()));
    publish_brush_previews();
    if (is_current(brush_in_hand()))
        set_brush_state_opacity(to_fixed(brush_opacity()));
}

void commit_brush_grain()
{
    record_control_long(kGrain, to_fixed(brush_grain()));
    if (is_current(brush_in_hand()))
        set_brush_state_grain(to_fixed(brush_grain()));
}

// --- Older scripts

static float half_size_range(const BrushVariant& variant)
{
    const float least = variant.min_radius_fraction;
    return least > 0 ? -std::log(least) / 2 : 0;
}

static float size_centre(const BrushVariant& variant)
{
    return std::log(variant.radius) - half_size_range(variant);
}

Fixed brush_size_centre(const BrushVariant& variant)
{
    return to_fixed(size_centre(variant));
}

void set_brush_size_centre(float centre)
{
    set_brush_radius(std::exp(centre + half_size_range(brush_in_hand())));
}

void commit_brush_size_centre()
{
    record_control_long(kSizeCentre, brush_size_centre(brush_in_hand()));
    if (is_current(brush_in_hand()))
        rebuild_brush_dab_if_stale(false);
}

Fixed half_brush_size_range(const BrushVariant& variant)
{
    return to_fixed(half_size_range(variant));
}

void set_half_brush_size_range(float half)
{
    const float centre = size_centre(brush_in_hand());
    brush_in_hand().min_radius_fraction = as_recorded(std::exp(-2 * std::max(half, 0.0f)));
    set_brush_size_centre(centre);
}

void commit_half_brush_size_range()
{
    record_control_long(kSizeRange, half_brush_size_range(brush_in_hand()));
    if (is_current(brush_in_hand()))
        rebuild_brush_dab_if_stale(false);
}
