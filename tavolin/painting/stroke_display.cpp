#include "tavolin/painting/stroke_display.h"

#include "bristlon/wet/digital_wet.h"
#include "platform/toolbox/events.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/script_playback.h"

namespace
{

constexpr uint32_t ticks_between_flushes = 1;

// The look of a pixel depends on the ink to its right and below, too.
void render_liquid_ink(liquid_ink_layer& target, DirtyRect& area)
{
    const Rect painted = area.rect;
    area.Add({to_short(painted.top - 1), to_short(painted.left - 1), painted.bottom, painted.right});
    target.RenderRect(&area.rect);
}

// Its pixels show what it holds.
void render_wet_layer(picture* target, DirtyRect& area)
{
    if (water_color_layer* const painted = as_water_color(target))
        painted->RenderDensity(&area.rect, true);
    else if (target->type == CruiserType::LiquidInk)
        render_liquid_ink(static_cast<liquid_ink_layer&>(*target), area);
}

// A layer whose pixels the stroke changes: not those of a mask or channel, which leave it as it is.
bool paints_layer_itself()
{
    const StrokeState& stroke = stroke_state();
    return !stroke.PaintsChannel() && stroke.paint_picture != stroke.stroke_document;
}

// The layer whose water the stroke adds to.
water_color_layer* layer_under_wet_brush()
{
    const BrushVariant& brush = current_variant();
    return paints_layer_itself() && (brush.wet || is_water_color_variant(brush))
               ? as_water_color(stroke_state().paint_picture)
               : nullptr;
}

// Takes up what is there, or clones from where it paints.
bool looks_at_canvas(const BrushVariant& brush)
{
    return brush.bleed != 0 || brush.resat != 1 || brush.clone_sample || is_cloning_method(brush);
}

void wet_water_color(water_color_layer& painted, const Rect& area)
{
    const BrushVariant& brush = current_variant();
    painted.AddWetArea(area);
    painted.last_paint_ticks = TickCount();
    if (!painted.wet.is_dry && is_water_color_variant(brush)) // and not an eraser
        painted.TakeWayOf(brush);
}

// What the next dab hangs on happens with each one: what waits for the display hangs on the clock.
void prepare_next_dab(picture* target, const Rect& painted)
{
    if (water_color_layer* const flowing = layer_under_wet_brush())
        wet_water_color(*flowing, painted);
    if (!looks_at_canvas(current_variant()) || !paints_layer_itself())
        return;
    DirtyRect area;
    area.Add(painted);
    render_wet_layer(target, area);
    grow_layer_bounds(*target, area.rect); // nothing is seen beyond them
}

void flush_pending()
{
    StrokeState& stroke = stroke_state();
    picture* const target = stroke.paint_picture;
    canvas* const document = stroke.stroke_document;
    const bool on_layer = target != document;
    if (paints_layer_itself()) {
        render_wet_layer(target, stroke.pending_rect);
        grow_layer_bounds(*target, stroke.pending_rect.rect);
    }
    Rect area = stroke.pending_rect.rect;
    MacOffsetRect(&area, paint_target_origin_h(target), paint_target_origin_v(target));
    update_plugin_layers_rect(document, on_layer ? target : nullptr, &area, false, false);
    canvas_render_rect(document, &area);

    stroke.flushed_rect.Add(stroke.pending_rect.rect);
    stroke.pending_rect = {};
    stroke.last_flush_ticks = TickCount();
}

} // namespace

void begin_stroke_display()
{
    StrokeState& stroke = stroke_state();
    stroke.pending_rect = {};
    stroke.flushed_rect = {};
    stroke.stroke_rect = {};
    stroke.last_flush_ticks = stroke.last_flow_ticks = TickCount();
    stroke.abort_requested = false;
}

void stroke_dab_painted(const Rect* rect, bool, bool force)
{
    StrokeState& stroke = stroke_state();
    if (!stroke.paint_picture)
        return;
    prepare_next_dab(stroke.paint_picture, *rect);
    stroke.stroke_rect.Add(*rect);
    stroke.pending_rect.Add(*rect);
    if (!stroke.flush_enabled || stroke.pending_rect.empty)
        return;
    if (force || TickCount() > stroke.last_flush_ticks + ticks_between_flushes)
        flush_pending();
}

void stroke_flow_between_points()
{
    StrokeState& stroke = stroke_state();
    water_color_layer* const flowing = layer_under_wet_brush();
    if (!flowing || flowing->delay_step || stroke.stroke_rect.empty || is_script_playing() ||
        TickCount() <= stroke.last_flow_ticks + ticks_between_flushes)
        return;
    Rect changed;
    if (!flowing->DiffuseStep(changed))
        return;
    flowing->RenderStep(true);
    grow_layer_bounds(*flowing, changed);
    stroke.pending_rect.Add(changed);
    stroke.last_flow_ticks = TickCount();
}

void stroke_show_painted()
{
    const StrokeState& stroke = stroke_state();
    if (stroke.paint_picture && stroke.flush_enabled && !stroke.pending_rect.empty)
        flush_pending();
}

void stroke_flush_display()
{
    StrokeState& stroke = stroke_state();
    if (!stroke.paint_picture)
        return;
    if (!stroke.pending_rect.empty)
        flush_pending();
    DigitalWet* const wet = stroke.paint_picture->digital_wet;
    if (wet && wet->effects_pending && !stroke.flushed_rect.empty)
        wet->ApplyEffects(stroke.paint_picture, stroke.stroke_document, stroke.flushed_rect.rect, true, true);
}
