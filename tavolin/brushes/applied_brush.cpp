#include "tavolin/brushes/applied_brush.h"

#include "bristlon/engine/engine.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_tracking.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/brushes/plugin_brushes.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/clone_source.h"

namespace
{

constexpr int16_t kMissingPlugIn = 566;

} // namespace

void show_brush_size(float radius)
{
    const double size = radius > 0 ? std::log(double(radius)) * 65536 + 0.5 : INT32_MIN;
    SetObjectsValue(objects::brush_size, Fixed(size), true);
}

int16_t apply_current_variant(bool light)
{
    const BrushVariant& variant = current_variant();
    set_brush_plugin_locked();
    if (is_plugin_variant(variant) && !plugin_brush_active()) {
        show_alert_message(kMissingPlugIn);
        return -1;
    }
    if (variant.dab_type == DabType::Captured && engine_state().captured_dab.pixels.empty())
        load_current_dab_image(); // otherwise it may be one that no file has yet
    set_clone_type(uint8_t(variant.clone_type), true, false);
    apply_variant_to_controls();

    int16_t result = 0;
    if (brush_dab_is_stale())
        result = build_variant_dab(light);
    allocate_brush_buffers();
    set_pen_pressure_curve(variant);
    unpack_plugin_brush_data(current_variant());
    unpack_plugin_floater_data(current_variant());
    return result;
}

int16_t apply_chosen_variant(bool light)
{
    const BrushVariant& variant = current_variant();
    if (variant.pen_control_flags & PenControlFlags::SaveColors)
        set_main_and_additional_colors(variant.foreground_color, variant.background_color);
    set_clone_type(uint8_t(variant.clone_type), true, true);
    reset_clone_point_state();
    const int16_t result = apply_current_variant(light);
    refresh_dab_preview(false);
    return result;
}
