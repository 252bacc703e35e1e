#include "bristlon/engine/engine.h"

#include "bristlon/dabs/static_bristles.h"
#include "bristlon/dynamic/dynamic_brushes.h"
#include "bristlon/engine/buffers.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/colorize_table.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/store_row.h"

#include <algorithm>

using namespace bristlon;

namespace bristlon
{

DauberyGlobalContext context;
DauberyGlobalFunctions host;
IRIP* engine_irip;

} // namespace bristlon

namespace
{

// What the brush is before the first variant is chosen.
void reset_variant()
{
    BrushVariant& brush = variant();
    brush.version_number = 0;
    brush.variant_name.clear();
    brush.dab_type = DabType::Circular;
    brush.dab_flags = 0;
    brush.brush_source = BrushSource::Color;
    brush.stroke_type = StrokeType::Single;
    brush.pen_type = PaintMethod(0);
    brush.behavior_flags = 0;
    brush.pen_control_flags = 0;
    brush.radius_log = 1.01f;
    brush.thinness = 1;
    brush.min_radius_fraction = 1;
    brush.radius = 4;
}

ScaledAmount scaled(Fixed value)
{
    const auto times = [=](int64_t factor) { return int16_t((value * factor + 0x8000) >> 16); };
    ScaledAmount amount;
    amount.x16447 = times(16447);
    amount.x516 = times(516);
    amount.x258 = times(258);
    amount.x257 = times(257);
    amount.clamped = uint16_t(std::clamp(value, 0, 0xFFFF));
    amount.value = value;
    return amount;
}

} // namespace

void bristlon::set_grain_amount(Fixed grain)
{
    brush_state().grain = scaled(grain);
}

void BEInit(const DauberyGlobalContext& application_context, const DauberyGlobalFunctions& application_functions)
{
    context = application_context;
    host = application_functions;
    if (!*context.store_dab_proc)
        *context.store_dab_proc = paint_no_dab;
}

bool Bristlon_brush_init(IRIP& rip)
{
    engine_irip = &rip;
    if (!load_static_bristle_points())
        return false;
    create_dynamic_brushes();
    reset_variant();
    set_pen_type();
    return true;
}

void Bristlon_brush_terminate()
{
    dispose_dynamic_brushes();
    buffers = {};
}

void set_brush_state_grain(int32_t grain)
{
    const double low = variant().min_grain;
    set_grain_amount(to_fixed(low + (variant().max_grain - low) * grain / 65536));
}

void set_brush_state_opacity(int32_t opacity)
{
    brush_state().opacity = scaled(opacity);
}

void set_brush_state_cur_color(uint32_t color)
{
    brush_state().current_color = color;
}

void set_brush_state_bkg_color(uint32_t color)
{
    brush_state().background_color = color;
}

void brush_color_change()
{
    const PaintMethod method = variant().pen_type;
    if (method == PaintMethod::MaskColorize || method == PaintMethod::GrainColorize)
        build_colorize_table();
    reload_dynamic_brush(*context.main_color);
    host.clear_mixer_pickup();
}
