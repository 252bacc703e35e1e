#include "tavolin/painting/variant_swap.h"

#include "bristlon/engine/engine.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/painting/brush_controls.h"
#include "tavolin/painting/dab_preview.h"
#include "tavolin/painting/tool_brush_sources.h"

VariantSwap& get_variant_swap()
{
    static VariantSwap swap;
    return swap;
}

void VariantSwap::Bind(BrushVariant* tool_variant)
{
    const bool was_in = swapped_in;
    SwapOut();
    if (bound != tool_variant)
        waiting.applied_variant = {}; // dabs of another tool
    bound = tool_variant;
    if (bound && was_in)
        SwapIn();
    show_brush_size(ToolVariantOrCurrent().radius);
    RedrawObjects(objects::brush_opacity, false);
    show_brush_controls();
    tell_brush_listeners();
    publish_tool_brush();
    refresh_dab_preview(false);
}

void VariantSwap::ExchangeDabs()
{
    EngineState& engine = engine_state();
    std::swap(engine.dabs, waiting.dabs);
    std::swap(engine.captured_dab, waiting.captured_dab);
    std::swap(engine.well_rect, waiting.well_rect);
    std::swap(engine.applied_variant, waiting.applied_variant);
}

void VariantSwap::SwapIn()
{
    if (swapped_in || !bound)
        return;
    user_variant = current_variant();
    current_variant() = *bound;
    ExchangeDabs();
    swapped_in = true;
    apply_current_variant(false);
}

void VariantSwap::SwapOut()
{
    if (!std::exchange(swapped_in, false))
        return;
    *bound = current_variant();
    current_variant() = user_variant;
    ExchangeDabs();
    apply_current_variant(false);
    allocate_brush_buffers();
}

BrushVariant* VariantSwap::ToolVariant()
{
    return swapped_in ? &current_variant() : bound;
}

BrushVariant& VariantSwap::ToolVariantOrCurrent()
{
    return bound && !swapped_in ? *bound : current_variant();
}

BrushVariant& VariantSwap::SavedUserVariant()
{
    return swapped_in ? user_variant : current_variant();
}
