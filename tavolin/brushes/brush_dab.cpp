#include "tavolin/brushes/brush_dab.h"

#include "bristlon/dabs/build.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr uint16_t build_control = 33;

void (*finish_suspension)() = nullptr; // while dabs are not rebuilt
bool auto_build = true;

template <class... Field>
bool any_differs(const BrushVariant& a, const BrushVariant& b, Field BrushVariant::*... fields)
{
    return (!(a.*fields == b.*fields) || ...);
}

using V = BrushVariant;

// Wet methods give dabs a rim of their own.
enum class DabRim { None, OfWashes, OfLifting, OfMarkers };

DabRim rim_of(const V& brush)
{
    if (is_marker_method(brush.pen_type))
        return DabRim::OfMarkers;
    if (brush.pen_type == PaintMethod::DigitalWetRemoveDensity)
        return DabRim::OfLifting;
    return is_digital_wet_method(brush.pen_type) ? DabRim::OfWashes : DabRim::None;
}

bool dab_shape_differs(const V& a, const V& b)
{
    return rim_of(a) != rim_of(b) ||
           any_differs(a, b, &V::min_radius_fraction, &V::radius, &V::radius_log, &V::base_angle, &V::delta_angle,
                       &V::min_angle, &V::thinness, &V::profile, &V::dab_type, &V::factor, &V::rand_rad,
                       &V::speckle_scale, &V::scale_size, &V::use_feature_map, &V::min_feature_map, &V::max_feature_map,
                       &V::min_feature_rad, &V::max_feature_rad, &V::min_x_squeeze, &V::min_y_squeeze,
                       &V::max_x_squeeze, &V::max_y_squeeze, &V::squeeze_log);
}

BrushVariant& outline_variant()
{
    static BrushVariant variant;
    return variant;
}

// Scripts build the dab where the painter's hand made it necessary.
bool build_command(const ScriptCall& call)
{
    int16_t unused = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("build", build_command);
        register_script_control(build_control, build_command, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_control_short(*call.session, build_control, 0);
        return true;
    case ScriptMode::PrintText:
        return session_get_short(*call.session, unused) && script_print_line("build");
    case ScriptMode::PlayBack:
        return session_get_short(*call.session, unused) && rebuild_brush_dab_if_stale(true) >= 0;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {build_command};

} // namespace

bool brush_dab_is_stale()
{
    const BrushVariant& variant = current_variant();
    if (!is_classic_dab(variant.dab_type) || variant.stroke_type == StrokeType::DuridAzar)
        return false;
    return dab_shape_differs(variant, engine_state().applied_variant);
}

int16_t build_variant_dab(bool show_progress)
{
    constexpr int16_t progress_text = 3;
    uint8_t title[256] = {};
    if (show_progress)
        get_ind_string(title, 1, progress_text);
    const std::string text(reinterpret_cast<const char*>(title + 1), title[0]);
    return build_brush(captured_dab_in_use(), show_progress ? text.c_str() : nullptr);
}

int16_t rebuild_brush_dab_if_stale(bool show_progress)
{
    if (finish_suspension)
        return 1;
    int16_t result = 0;
    if (brush_dab_is_stale()) {
        result = build_variant_dab(show_progress);
        if (show_progress)
            set_cursor(cursor_arrow);
        if (result == 0)
            record_control_short(build_control, 0);
    }
    EnableObjects(false, objects::brush_build, true);
    return result;
}

void rebuild_brush_dab()
{
    build_variant_dab(true);
    set_cursor(cursor_arrow);
    if (brush_dab_is_stale())
        return;
    record_control_short(build_control, 0);
    EnableObjects(false, objects::brush_build, true);
}

void suspend_dab_rebuild(void (*finish)())
{
    finish_suspension = finish;
}

void finish_suspended_dab()
{
    if (const auto finish = std::exchange(finish_suspension, nullptr))
        finish();
}

bool is_dab_rebuild_enabled()
{
    return !finish_suspension;
}

bool builds_dabs_automatically()
{
    return auto_build;
}

void toggle_auto_build_brush()
{
    auto_build = !auto_build;
    set_ui_state(kDabsFollowSettings, auto_build);
}

bool brush_outline_differs()
{
    constexpr uint32_t outline_flags = DabFlags::SinglePixel | DabFlags::PenSpeckle | DabFlags::PenPicture;
    const V& now = current_variant();
    const V& noted = outline_variant();
    return any_differs(now, noted, &V::min_radius_fraction, &V::radius, &V::radius_log, &V::base_angle, &V::delta_angle,
                       &V::min_angle, &V::thinness, &V::profile, &V::factor, &V::rand_rad, &V::speckle_scale,
                       &V::scale_size) ||
           ((now.dab_flags ^ noted.dab_flags) & outline_flags);
}

void note_brush_outline()
{
    outline_variant() = current_variant();
}
