#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/plugin_brushes.h"

#include "bristlon/engine/engine.h"
#include "bristlon/store/methods.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_kind_controls.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/control_features.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/string_commands.h"

#include <optional>

namespace
{

enum KindControl : uint16_t {
    kMethod = 3,
    kBrushTip = 32,
    kDabType = 57,
    kStrokeType = 58,
    kBrushSource = 107,
    kDrawTo = 119,
    kOilBrushTip = 178,
};
constexpr uint16_t plugin_method_opcode = 287;

constexpr DabProfile first_bristle_tip = DabProfile::SoftRound;
constexpr int16_t no_tip = 7; // behind the last entry of the menu

BrushSource nearest_source(DabType dab, BrushSource source)
{
    if (dab == DabType::LineAirbrush)
        return source <= BrushSource::Gradient ? source : BrushSource::Color;
    if (dab == DabType::Projection && source == BrushSource::PatternOpacity)
        return BrushSource::Pattern;
    return source;
}

void take_kind_over()
{
    if (withdraw_depth(current_variant()))
        record_control_short(kDrawTo, int16_t(current_variant().z_drawing_mask));
    apply_variant_to_controls();
    check_paint_target();
    tell_brush_listeners(); // other controls may have a meaning now
}

void show_tip(const BrushVariant& variant)
{
    const bool bristles = has_bristle_tip(variant);
    const DabProfile tip = bristles ? variant.oil_profile : variant.profile;
    const bool classic = tip < first_bristle_tip && brush_features::has_tip(variant);
    SetObjectsShortValue(objects::brush_tip, classic ? int16_t(int(tip) - 1) : no_tip, false);
    const bool oil = bristles && tip >= first_bristle_tip;
    SetObjectsShortValue(objects::artists_oils_brush_tip, oil ? int16_t(int(tip) - int(first_bristle_tip)) : no_tip,
                         false);
    RedrawObjects(objects::brush_dab_preview, false);
}

// Names a method of a brush plug-in. Plain paint stands in for one that is not installed.
bool plugin_method_command(const ScriptCall& call)
{
    return run_name_script_command(call, {"plugin_method", plugin_method_opcode}, plugin_method_command,
                                   [](const std::string& name) {
                                       if (!select_plugin_method(name))
                                           choose_method(PaintMethod::Opacity);
                                       return true;
                                   });
}

const ScriptCommands commands = {plugin_method_command};

} // namespace

bool suits_dab_type(const BrushVariant& variant, StrokeType stroke)
{
    return stroke == StrokeType::Single || is_classic_dab(variant.dab_type);
}

bool suits_stroke_type(const BrushVariant& variant, DabType dab)
{
    return is_classic_dab(dab) || variant.stroke_type == StrokeType::Single;
}

bool suits_dab_type(const BrushVariant& variant, BrushSource source)
{
    return nearest_source(variant.dab_type, source) == source;
}

bool choose_dab_type(DabType type)
{
    const ToolVariantInUse in_use;
    BrushVariant& variant = current_variant();
    const BrushVariant before = variant;
    variant.dab_type = type;
    select_dynamic_brush();
    if (is_dab_rebuild_enabled() && rebuild_brush_dab_if_stale(true) > 0) {
        variant = before;
        apply_current_variant(false);
        return false;
    }
    record_control_short(kDabType, int16_t(type));
    if (!suits_dab_type(variant, variant.brush_source)) {
        set_brush_control(kBrushSource, Fixed(nearest_source(type, variant.brush_source)));
        commit_brush_control(kBrushSource);
    }
    take_kind_over();
    return true;
}

void choose_stroke_type(StrokeType type)
{
    const ToolVariantInUse in_use;
    current_variant().stroke_type = type;
    rebuild_brush_dab_if_stale(true);
    record_control_short(kStrokeType, int16_t(type));
    take_kind_over();
}

void choose_method(PaintMethod method)
{
    const ToolVariantInUse in_use;
    const BrushVariant before = current_variant();
    current_variant().pen_type = method_at(find_method(method)).value_or(method);
    if (is_dab_rebuild_enabled() && rebuild_brush_dab_if_stale(true) > 0) {
        current_variant() = before;
        apply_current_variant(false);
        return;
    }
    pack_plugin_brush_data(current_variant());
    if (is_plugin_variant(current_variant()))
        record_script_pstring(plugin_method_opcode, current_variant().identifier);
    else
        record_control_short(kMethod, int16_t(current_variant().pen_type));
    set_brush_plugin_locked();
    take_kind_over();
}

static void take_bristle_tip(DabProfile tip)
{
    const ToolVariantInUse in_use;
    BrushVariant& variant = current_variant();
    variant.oil_profile = tip;
    if (has_bristle_tip(variant))
        select_dynamic_brush();
    show_tip(variant);
}

void choose_bristle_tip(DabProfile tip)
{
    take_bristle_tip(tip);
    record_control_short(kOilBrushTip, int16_t(tip));
}

void choose_brush_tip(DabProfile tip)
{
    const ToolVariantInUse in_use;
    if (tip < first_bristle_tip) {
        current_variant().profile = tip;
        rebuild_brush_dab_if_stale(true);
    }
    take_bristle_tip(tip);
    record_control_short(kBrushTip, int16_t(tip));
}

void show_brush_kind()
{
    const BrushVariant& variant = brush_in_hand();
    const MethodPlace method = find_method(variant.pen_type);
    SetObjectsShortValue(objects::dab_type, int16_t(variant.dab_type), false);
    SetObjectsShortValue(objects::stroke_type, int16_t(variant.stroke_type), false);
    SetObjectsShortValue(objects::brush_method, int16_t(method.category), false);
    SetObjectsShortValue(objects::brush_submethod, method.index, false);
    show_tip(variant);
    enable_brush_controls(variant);
}
